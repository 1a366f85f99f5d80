// Typed characters, the control characters among them, and addresses that become links while they are typed.
#include <utility>

#include "editor/window/keyboard.h"
#include "platform/text/unicode.h"
#include "wordproc/core/cursor/text_walk.h"

namespace vexa {
namespace {

// Filters each typed character, then either carries out a command or inserts text through Input.
// PrintableCharacter joins surrogate halves and decides, before inserting, whether the character
// starts or ends an automatic link. It relies on typedHistory, which at that moment holds only the
// characters before the new one. inAutomaticHyperlink_ connects the two link methods: creating a
// link sets it, and ending one clears it.
constexpr char16_t kCopyCharacter = 3, kPasteCharacter = 22, kCutCharacter = 24;

bool IsOneOf(char16_t c, std::u16string_view characters) {
  return characters.find(c) != characters.npos;
}

}  // namespace

bool Keyboard::EditLinkTakes(int key) {
  IQXEditLinkCheck* link = editor_.GetEditLink();
  // Without a link check the key is accepted.
  return !link || link->CheckKey(editor_, Cursor().ActiveParagraph(), Cursor().ActivePosInPar(), key);
}

void Keyboard::Input(std::u16string_view text, int codePage) {
  if (!engine_.InputString(text, true, codePage)) return;
  editor_.ChangeApplied();
  editor_.ShowCursor();
}

void Keyboard::KeyPress(char16_t character) {
  Fire(events_.OnKeyPress, character);
  // Cleared for each key, so that a set flag further on comes from completing a word during this
  // one.
  editor_.cursorWord.modified = false;
  if (editor_.keyInLock || !engine_.HasData() || !editor_.CheckHasBody()) return;
  // Copying comes before the test for read-only, since it changes nothing; Escape below passes it
  // for the same reason.
  if (character == kCopyCharacter && !Held(ssShift)) {
    editor_.CopyToClipboard();
    return;
  }
  if (character == kKeyEscape) return ControlCharacter(character);
  // Of the characters below the space only backspace, paste (22) and cut (24) go on; others, such
  // as 9 and 13, stop here.
  const bool changes = character >= u' ' ? character != kDeleteKey : IsOneOf(character, u"\b\x16\x18");
  if (!changes || editor_.Readonly() || !editor_.Changing() || !EditLinkTakes(character)) return;
  character < u' ' ? ControlCharacter(character) : PrintableCharacter(character);
  editor_.lastKeyTime = window_.Ticks();
}

void Keyboard::ControlCharacter(char16_t character) {
  switch (character) {
    case kPasteCharacter:
      if (!Held(ssShift) && editor_.PasteFromClipboard()) editor_.ShowCursor();
      break;
    case kCutCharacter:
      if (editor_.CutToClipboard()) editor_.ShowCursor();
      break;
    case kBackspaceKey:
      if (Held(ssAlt) || Held(ssCtrl)) break;
      Input({&character, 1});
      editor_.typedHistory.Add(character);
      break;
    case kKeyEscape:
      // Escape ends an active brush first and leaves the selection for another press.
      if (editor_.BrushActive()) return editor_.BrushEnd();
      editor_.HideSelection();
      engine_.pointer.mouseDown = false;
      break;
    default: break;
  }
}

void Keyboard::PrintableCharacter(char16_t character) {
  constexpr char16_t kLastDelimiter = 254;
  // The first half of a pair is only kept: U+1F600 arrives as D83D, which waits, and DE00, which
  // is inserted together with it. Another character in between clears the kept half, and a second
  // half on its own is dropped.
  const char16_t high = std::exchange(highSurrogate_, IsHighSurrogate(character) ? character : u'\0');
  if (IsHighSurrogate(character) || (IsLowSurrogate(character) && high == 0)) return;
  // Ending the link before the space goes in puts the space outside it.
  if (character == u' ') EndAutomaticHyperlink();
  if (Has(qxAutoDetectHyperlinks) && RecogniseAddress(character)) {
    // The link is made round the word before the character is inserted, so the character lands
    // inside.
    CreateAutomaticHyperlink();
  } else if (character <= kLastDelimiter && IsWordDelimiterChar(character) && !editor_.IsSelected()) {
    editor_.DoAfterCompleteWord(character);
    if (editor_.cursorWord.modified) editor_.typedHistory.Break();
    if (character < u' ') return;
  }
  if (IsOneOf(character, u"!),>")) EndAutomaticHyperlink();
  editor_.typedHistory.Add(character);
  if (!Has(qxDisableAutoCharsetSelection)) engine_.UpdateCodePage();
  Input(IsLowSurrogate(character) ? std::u16string{high, character} : std::u16string{character},
        engine_.codePage);
  // A new undo level after each space lets typing be undone in pieces of about a word.
  if (character == u' ') editor_.RTFData()->NewUndolevel();
}

// ---- Automatic hyperlinks ----

bool Keyboard::RecogniseAddress(char16_t next) {
  const std::u16string word = FoldAscii(editor_.GetHistoryChars(-TypedHistory::kLength));
  switch (next) {
    case u'.': return word.ends_with(u"www") || IsOneOf(u'@', word);
    case u':': return word.ends_with(u"mailto");
    case u'/':
      return word.ends_with(u"https:") || word.ends_with(u"http:") || word.ends_with(u"link:") ||
             word.ends_with(u"ftp:");
    default: return false;
  }
}

// Round the word before the cursor, which stays inside.
void Keyboard::CreateAutomaticHyperlink() {
  const auto [par, end] = Cursor().Place();
  if (editor_.IsSelected() || editor_.CodeInsideOf(qxobjHyperlink) ||
      !engine_.IsProtected(par, end, false).Empty())
    return;
  int start = end;
  while (par->CharItem(start - 1) > u' ' && !par->IsCharObject(start - 1)) --start;
  if (start == end) return;
  // The paragraph is saved before the objects go in, so undo brings back the plain word.
  if (Has(qxActivateUndo)) editor_.UndoBufferSaveTo(par, qxuReplaceParText, qxutInput);
  const uint32_t attributes = CharAttrIndex(par->CharAttr(start));
  // The closing half goes in first, because inserting at the end doesn't shift the start. For a
  // word from 4 to 7 it lands at 7, the opening half at 4 pushes it to 8, and the cursor is set to
  // 8, just before it.
  TQXTextObj* closing = par->InsertNewObject(end, qxobjHyperlink, ObjectHalf::Closing, attributes);
  TQXTextObj* opening = par->InsertNewObject(start, qxobjHyperlink, ObjectHalf::Opening, attributes);
  opening->Include(qxobjReadSourceFromEmbeddedText);
  closing->SetTag(opening->NewTag());
  Cursor().SetPlace({par, end + 1});
  editor_.SetInserting(true);
  editor_.DelayedReformat(false);
  inAutomaticHyperlink_ = true;
}

// The cursor leaves it, and so does punctuation at its end.
void Keyboard::EndAutomaticHyperlink() {
  // The flag is cleared even if nothing else happens, so each link is ended once at most.
  if (!std::exchange(inAutomaticHyperlink_, false) || editor_.Readonly()) return;
  const auto [par, pos] = Cursor().Place();
  const TQXTextObj* closing = Cursor().ObjAtCP();
  // The cursor must still stand right at the closing half of an automatic link; if it has moved
  // elsewhere, nothing is changed.
  const TQXTextObj* opening = IsEndTag(closing) ? closing->StartTag() : nullptr;
  if (!opening || opening->ObjType() != qxobjHyperlink || !opening->Has(qxobjReadSourceFromEmbeddedText))
    return;
  // A link with nothing but blanks in it is removed.
  if (opening->EmbeddedText().find_first_not_of(u" \t\n") == std::u16string::npos)
    return editor_.DeleteHyperlink(false);
  if (IsOneOf(par->CharItem(pos - 1), u",.!?)]}")) {
    if (Has(qxActivateUndo)) editor_.UndoBufferSaveTo(par, qxuReplaceParText, qxutInput);
    par->Exchange(pos - 1, pos);
    par->MarkStale();
    editor_.DelayedReformat(false);
  }
  Cursor().SetPlace({par, pos + 1});
}

}  // namespace vexa
