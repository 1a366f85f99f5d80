#include "wordproc/engine/paint/repeated_work.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "platform/runtime/error.h"
#include "wordproc/core/document/block_kinds.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/textobjects/shown_text.h"
#include "wordproc/core/textobjects/text_object.h"
#include "wordproc/engine/paint/engine_paint.h"
#include "wordproc/engine/paint/repeated_drawing.h"

namespace vexa {
namespace {

class RepeatedWork {
 public:
  int64_t Of(const TQXVirtPage& page) {
    int64_t work = 0;
    for (const PageLine& line : page.Lines())
      if (IsFirstLine(line) && line.Has(lineflag::Inactive)) work += Of(*line.par).work;
    for (int i = 0; i < page.RTFDataCount(); ++i)
      if (TQXRTFDataBlock* block = page.GetRTFData(i)->rtfData; IsHeaderOrFooter(block)) work += Of(*block);
    return work;
  }

 private:
  struct Text {
    int64_t work = 0;  // beyond placing it
    bool same = true;  // on all pages
  };

  // The box of a cell is a record of its own.
  static bool IsFirstLine(const PageLine& line) {
    return line.par && line.lineNr == 0 && !line.Has(lineflag::Box);
  }

  int64_t Of(TQXRTFDataBlock& header) {
    const auto [known, isNew] = headers_.try_emplace(&header, 0);
    if (!isNew) return known->second;
    std::vector<TQXRTFDataBlock*> blocks{&header};  // and its text boxes
    std::unordered_set<const TQXRTFDataBlock*> met{&header};
    for (size_t i = 0; i < blocks.size(); ++i) {
      const TQXVirtPage* page = blocks[i]->GetPages(0);
      if (!page) continue;
      bool same = page->RTFDataCount() == 0;
      for (const PageLine& line : page->Lines()) {
        if (!IsFirstLine(line)) continue;
        const Text& text = Of(*line.par);
        known->second += text.work;
        same &= text.same;
      }
      known->second += PlacingWork(*page) / (same ? repeated::kSharesOfSame : 1);
      for (int box = 0; box < page->RTFDataCount(); ++box)
        if (TQXRTFDataBlock* block = page->GetRTFData(box)->rtfData; block && met.insert(block).second)
          blocks.push_back(block);
    }
    return known->second;
  }

  const Text& Of(const TParagraph& par) {
    const auto [known, isNew] = texts_.try_emplace(&par);
    if (isNew && par.HasObjects()) known->second = Measure(par);
    return known->second;
  }

  // Lines without fields are drawn once for all pages, but each page has its own links.
  static Text Measure(const TParagraph& par) {
    Text text;
    const bool moves = HasFieldsThatMoveText(par);
    if (moves) text.work = MovingWork(par);
    bool inLink = false;
    for (int line = 0; line < par.LineCount(); ++line) {
      const int first = par.LineOffset(line), end = std::min(first + par.LineLength(line), par.CharCount());
      if (inLink) text.work += repeated::kLink;
      int64_t anew = end - first;
      bool same = !moves;
      for (int pos = first; pos < end; ++pos) {
        const TQXTextObj* object = par.GetObjectRef(pos);
        if (!object) {
          if (pos > first && par.HasAttr() && par.CharAttr()[pos] != par.CharAttr()[pos - 1])
            anew += repeated::kRun;
          continue;
        }
        same &= LooksTheSameOnAllPages(*object);
        anew += repeated::kRun;
        if (object->ObjType() == qxobjHyperlink) {
          inLink = !object->IsEndTag();
          if (inLink) text.work += repeated::kLink;
        } else if (object->ObjType() == qxobjTextObject) {
          anew += repeated::kField + std::ssize(TextShownBy(*object)) + std::ssize(object->Name()) +
                  std::ssize(InstructionOf(*object));
          if (object->NameIs(u"FORMEDITFIELD"))
            anew +=
                repeated::kLetterOfFormField * (std::ssize(object->Source()) + std::ssize(object->Params()));
        }
      }
      if (!same) text.work += anew;
      text.same &= same;
    }
    return text;
  }

  std::unordered_map<const TQXRTFDataBlock*, int64_t> headers_;
  std::unordered_map<const TParagraph*, Text> texts_;
};

}  // namespace

int64_t PlacingWork(const TQXVirtPage& header) {
  constexpr int kLine = 5, kSearchedForOne = 5;
  int64_t searched = 0;
  for (const PageLine& line : header.Lines())
    if (line.par && line.lineNr == 0 && line.par->HasObjects()) searched += line.par->CharCount();
  return kLine * int64_t{header.LineCount()} + searched / kSearchedForOne;
}

int64_t MovingWork(const TParagraph& par) {
  constexpr int64_t kCharacter = 10, kField = 50;
  // Each page may have the text in another place, and so draws it anew.
  return kCharacter * par.CharCount() + LengthAsPainted(par.CharItem()) + kField * par.ObjectSlotCount();
}

void CheckRepeatedWork(TQXRTFEnginePaint& engine, int firstPage, int lastPage) {
  RepeatedWork counted;
  int64_t work = 0;
  for (int page = firstPage; page <= lastPage; ++page)
    if (const TQXVirtPage* formatted = engine.GetPaintPage(page))
      if ((work += counted.Of(*formatted)) > repeated::kMost) ThrowTooMuchRepeated();
}

void ThrowTooMuchRepeated() {
  throw Error("The headers are too long, or have too many fields, for so many pages");
}

}  // namespace vexa
