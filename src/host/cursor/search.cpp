// Finding and replacing, and what is done to every occurrence of a word.
#include <algorithm>

#include "host/cursor/text_cursor.h"
#include "host/link/log.h"
#include "host/paragraph/tree_edits.h"
#include "host/references/host_values.h"
#include "platform/runtime/restored.h"
#include "platform/text/unicode.h"
#include "wordproc/core/cursor/finder.h"
#include "wordproc/core/paragraph/text_paragraph.h"

namespace vexa {
namespace {

// Nowhere is the start of the text.
TQXTextFinder& FinderFrom(TQXCustomRtfEdit& editor, TextPlace place, bool caseSensitive, bool wholeWord) {
  TQXTextFinder& finder = *editor.Finder();
  finder.ToStart();
  finder.SetPlace(place);
  finder.options.wholeWord = wholeWord;
  finder.options.wildCard = u'*';
  finder.options.caseSensitive = caseSensitive;
  return finder;
}

enum class UndoRecord { Written, None };

class WholeWord {
 public:
  WholeWord(std::u16string_view word, bool caseSensitive, bool displayedOnly)
      : word_(word), caseSensitive_(caseSensitive), displayedOnly_(displayedOnly) {}

  int Length() const { return static_cast<int>(word_.size()); }
  TParagraph* First(TQXCustomRtfEdit& editor) const {
    return displayedOnly_ ? editor.FirstPar() : editor.RTFData()->FirstPar();
  }
  TParagraph* After(const TParagraph& par) const { return displayedOnly_ ? par.Next() : par.GlobalNext(); }

  // -1 when there is no more.
  int Find(const TParagraph& par, int from) const {
    if (par.CharCount() == 0) return -1;
    auto same = [&](char16_t a, char16_t b) {
      return a == b || (!caseSensitive_ && ToLowerLetter(a) == ToLowerLetter(b));
    };
    for (int pos = std::max(from, 0); pos + Length() <= par.CharCount(); ++pos)
      if (par.IsWordDelimiter(pos - 1) && par.IsWordDelimiter(pos + Length()) &&
          std::ranges::equal(word_, par.CharItem().substr(pos, word_.size()), same))
        return pos;
    return -1;
  }

  void ChangeAll(TQXCustomRtfEdit& editor, uint32_t keptBits, uint32_t newBits, UndoRecord undo) const {
    for (TParagraph* par = First(editor); par; par = After(*par))
      for (int pos = Find(*par, 0); pos >= 0 && par->NeedAttr(); pos = Find(*par, pos + Length() + 1)) {
        if (undo == UndoRecord::Written) RecordChange(*par);
        for (uint32_t& word : par->CharAttr().subspan(pos, word_.size())) word = (word & keptBits) | newBits;
        par->MarkStale();
      }
  }

 private:
  std::u16string_view word_;
  bool caseSensitive_, displayedOnly_;
};

// The host may change or delete any paragraph during an event.
void TellOccurrences(TQXDllRichText& editor, const HostEvents& host, const WholeWord& word, int tag,
                     int& count) {
  bool abort = false;
  for (TParagraph* par = word.First(editor); par && !abort;) {
    const Watched<TParagraph> watched(par), behind(word.After(*par->LastInnerChild()));
    for (int pos = word.Find(*par, 0); pos >= 0 && !abort;) {
      const int lengthBefore = par->CharCount();
      {
        const EventBinding bound = editor.Interfaces().Bind(*par);
        host.EnumParOrStyle(!IsTextParagraph(*par), pos, word.Length(), bound.object, bound.attributes, tag,
                            abort);
      }
      ++count;
      pos = watched.Get() ? word.Find(*par, pos + par->CharCount() - lengthBefore + 1) : -1;
    }
    par = watched.Get() ? word.After(*par) : behind.Get();
  }
}

}  // namespace

Status TQXTextCursor::FindText(WideArgument text, WordBool fromStart, WordBool caseSensitive,
                               WordBool moveCursorOnly, WordBool wholeWord, WordBool* found) {
  const auto find = [&] {
    editor_.CheckHasBody();
    TextPlace from = Cursor().Place();
    // The cursor stands before the last match, but at the start of the text also before the first search.
    if (moveCursorOnly && from != TextPlace{Cursor().FirstPar(), 0}) ++from.pos;
    TQXTextFinder& finder = FinderFrom(editor_, fromStart ? TextPlace() : from, caseSensitive, wholeWord);
    if (!finder.Next(WideView(text))) return false;
    if (moveCursorOnly) {
      finder.MoveToFoundPositionStart();
    } else {
      RememberSelectedCells(Cursor());
      finder.SelectText();
    }
    editor_.Memo()->dBufferIsValid = false;
    editor_.ShowCursor();
    editor_.Invalidate();
    Reread();
    return true;
  };
  return moveCursorOnly ? Move(found, find) : Read(found, find);
}

Status TQXTextCursor::ReplaceText(WideArgument text, WideArgument newText, WordBool fromStart,
                                  WordBool caseSensitive, WordBool wholeWord, WordBool replaceAll) {
  return Edit([&] {
    editor_.CheckHasBody();
    TQXTextFinder& finder =
        FinderFrom(editor_, fromStart ? TextPlace() : Cursor().Place(), caseSensitive, wholeWord);
    const std::u16string replacement = WithLineBreaks(WideView(newText));
    if (replaceAll) return finder.ReplaceAll(WideView(text), replacement) > 0;
    if (!finder.Next(WideView(text))) return false;
    finder.SetFoundText(replacement);
    return true;
  });
}

Status TQXTextCursor::WordCharAttr(WideArgument word, WordBool caseSensitive, WordBool displayedTextOnly,
                                   int32_t charAttrIndex) {
  return Edit([&] {
    if (static_cast<uint32_t>(charAttrIndex) > kCharAttrIndexMask) throw Error("Unknown attribute index");
    WholeWord(WideView(word), caseSensitive, displayedTextOnly)
        .ChangeAll(editor_, kCharFlagsMask, HostAttrIndex(*editor_.RTFProps(), charAttrIndex),
                   UndoRecord::Written);
  });
}

Status TQXTextCursor::WordHighlight(WideArgument word, WordBool caseSensitive, WordBool displayedTextOnly,
                                    WordBool remove) {
  return Read([&] {
    WholeWord(WideView(word), caseSensitive, displayedTextOnly)
        .ChangeAll(editor_, ~kCharHot, remove ? 0 : kCharHot, UndoRecord::None);
    editor_.Repaint();
  });
}

Status TQXTextCursor::WordEnum(WideArgument word, WordBool caseSensitive, WordBool displayedTextOnly,
                               int32_t tag, int32_t* count) {
  return Read(count, [&] {
    int told = 0;
    const Restored locked(editor_.keyInLock, true);
    Logged(u"Exception WordEnum = ", [&] {
      if (const HostEvents host = editor_.OwnerObj().ParentEvents())
        TellOccurrences(editor_, host, WholeWord(WideView(word), caseSensitive, displayedTextOnly), tag,
                        told);
    });
    return told;
  });
}

}  // namespace vexa
