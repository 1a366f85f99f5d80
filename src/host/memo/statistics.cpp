// Counts what a document holds.
#include <unordered_map>
#include <unordered_set>

#include "host/link/log.h"
#include "host/memo/memo.h"
#include "platform/text/unicode.h"
#include "wordproc/core/textobjects/object_blocks.h"

namespace vexa {

namespace {

struct TextCounts {
  int lines = 0, tables = 0, rows = 0, images = 0, words = 0, letters = 0, characters = 0;
};

// Footnotes and text boxes count where the text leads to them, and once however often it does.
class TextCounter {
 public:
  TextCounter(int options, TextCounts& counts) : options_(options), counts_(counts) {}

  void Count(const TQXRTFDataCollectionBase& document) {
    for (const auto& block : document.Blocks()) {
      if (block->Kind() == qxIsFootnote) footnotes_.emplace(FoldAscii(block->Name()), block.get());
      if (IsWanted(block->Kind())) Reach(block.get());
    }
    while (!waiting_.empty()) {
      const TQXRTFDataBlock* block = waiting_.back();
      waiting_.pop_back();
      for (const TParagraph* par = block->_FirstPar(); par; par = par->Next()) CountParagraph(*par);
    }
  }

 private:
  bool IsWanted(TQXPagePropertyKind kind) const {
    return (kind == qxIsBody && !(options_ & kCountNoBody)) ||
           (kind == qxIsHeader && !(options_ & kCountNoHeaders)) ||
           (kind == qxIsFooter && !(options_ & kCountNoFooters));
  }

  void Reach(const TQXRTFDataBlock* block) {
    if (block && !block->Empty() && reached_.insert(block).second) waiting_.push_back(block);
  }

  void CountParagraph(const TParagraph& par) {
    const TQXParagraphType type = par.ParagraphType();
    if (type == qxIsTable)
      ++counts_.tables;
    else if (type == qxIsTableRow)
      ++counts_.rows;
    else if (type < qxIsReportGroup || type > qxIsReportFooterBand)
      CountText(par);
  }

  void CountText(const TParagraph& par) {
    counts_.lines += par.LineCount();
    bool behindBlank = true, inWord = false;
    for (int pos = 0; pos < par.CharCount(); ++pos) {
      if (const TQXTextObj* object = par.GetObjectRef(pos)) CountObject(*object);
      const char16_t c = par.CharItem(pos);
      if (c < u'\t') continue;
      const bool blank = c <= u' ', letter = c == u'\'' || !par.IsWordDelimiter(pos);
      counts_.characters += !(blank && behindBlank && (options_ & kCountNoRepeatedBlanks));
      counts_.letters += letter;
      counts_.words += letter && !inWord;
      behindBlank = blank;
      inWord = letter;
    }
  }

  void CountObject(const TQXTextObj& object) {
    if (object.ObjType() == qxobjFootnote && !(options_ & kCountNoFootnotes))
      Reach(footnotes_[FoldAscii(object.Name())]);
    if (object.ObjType() != qxobjImage || !object.ObjRef()) return;
    const TQXRTFDataBlock* box = QXTextObjGetDataBlock(&object);
    if (!box) ++counts_.images;
    if (!(options_ & kCountNoTextBoxes)) Reach(box);
  }

  const int options_;
  TextCounts& counts_;
  std::unordered_map<std::u16string, const TQXRTFDataBlock*> footnotes_;
  std::unordered_set<const TQXRTFDataBlock*> reached_;
  std::vector<const TQXRTFDataBlock*> waiting_;
};

}  // namespace

Status TQXMemo::Statistic(int32_t options, int32_t* pages, int32_t* reserved, int32_t* lines, int32_t* tables,
                          int32_t* rows, int32_t* images, int32_t* words, int32_t* letters,
                          int32_t* characters) {
  return Read([&] {
    TextCounts counts;
    int pageCount = -1;
    Logged(u"", [&] {
      const int formatted = std::max(editor_.PageCount(), 1);
      TextCounter(options, counts).Count(Doc());
      pageCount = formatted;
    });
    const std::pair<int32_t*, int> results[] = {{pages, pageCount},
                                                {reserved, 0},
                                                {lines, counts.lines},
                                                {tables, counts.tables},
                                                {rows, counts.rows},
                                                {images, counts.images},
                                                {words, counts.words},
                                                {letters, counts.letters},
                                                {characters, counts.characters}};
    for (const auto& [result, count] : results)
      if (result) *result = count;
  });
}

}  // namespace vexa
