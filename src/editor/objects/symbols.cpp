// Symbols: one character in a font of its own, or an emoji with its modifiers.
#include <utility>

#include "editor/editor.h"
#include "editor/objects/editor_change.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/basics/emoji.h"

namespace vexa {

namespace {

// Adds what follows an emoji and belongs to it, and moves the index behind that.
void TakeModifiers(TQXTextObj& symbol, char32_t emoji, std::u16string_view text, size_t& index) {
  bool joined = false;
  // The index moves only when a code has been taken. At the first one that does not belong here
  // the function returns with the index before it, and the caller reads that code again as a
  // character of its own.
  for (size_t next = index; next < text.size(); index = next) {
    const char32_t code = NextCodePoint(text, next);
    const bool isSkin = IsSkinTone(code);
    // Tells whether the code just before was a joiner, and notes for the next round whether this
    // one is.
    const bool afterJoiner = std::exchange(joined, code == kZeroWidthJoiner);
    if (code == kZeroWidthJoiner || code == kEmojiSelector) continue;
    // Skin tone and sex fit into CParam only while there are no extra codes. The tone is counted
    // from 1, so the third one is stored as 3 and 0 is never a tone.
    if (!symbol.Extra() && isSkin)
      symbol.SetCParam((symbol.CParam() & ~kSkinToneBits) | static_cast<int>(code - kFirstSkinTone + 1));
    else if (!symbol.Extra() && afterJoiner && (code == kFemaleSign || code == kMaleSign))
      symbol.SetCParam(symbol.CParam() | (code == kFemaleSign ? kFemaleBit : kMaleBit));
    else if ((afterJoiner && code > 0xFF) || CompletesFlag(code, emoji, symbol.Extra()))
      symbol.MakeExtra()->Add(IntToStr16(code));
    else
      return;
  }
}

}  // namespace

// The command holds the optional font and the code point in decimal: U+2603 in Arial gives \f
// "Arial" 9731, and without a font just 9731.
TQXTextObj* EditorObjects::PutSymbol(uint32_t codePoint, std::u16string_view fontName) {
  const std::u16string font = fontName.empty() ? u"" : u"\\f \"" + std::u16string(fontName) + u"\" ";
  TQXTextObj* symbol = PutSingle(qxobjTextObject, u"SYMBOL", font + IntToStr16(codePoint));
  if (symbol && fontName == QXEmojiFontName()) symbol->SetRenderMode({qxPrintTextUsingD2D});
  return symbol;
}

TQXTextObj* EditorObjects::InputSymbol(uint32_t codePoint, std::u16string_view fontName) {
  return InsertedSingle([&] { return PutSymbol(codePoint, fontName); });
}

TQXTextObj* EditorObjects::InputSymbol(std::u16string_view unicodes, std::u16string_view fontName,
                                       bool skipLowUnicodes) {
  if (unicodes.empty() || !CheckHasBody() || !Changing()) return nullptr;
  const std::u16string emojiFont = QXEmojiFontName();
  TQXTextObj* last = nullptr;
  {
    // Keys come this way too, so protection and overwriting hold for the plain characters.
    const UndoStep step(*RTFData(), Has(qxActivateUndo));
    // The loop has no step of its own: NextCodePoint and TakeModifiers move the index, by more
    // than one unit for surrogate pairs and modifiers.
    for (size_t index = 0; index < unicodes.size();) {
      const size_t start = index;
      const char32_t code = NextCodePoint(unicodes, index);
      // Other characters above U+FFFF count as emoji only if the caller names the emoji font.
      if (QXIsEmoji(code) || (code > 0xFFFF && fontName == emojiFont)) {
        last = PutSymbol(code, emojiFont);
        if (last) TakeModifiers(*last, code, unicodes, index);
      } else if (code != 0 && !skipLowUnicodes) {
        // Cut from start to index, so that both halves of a surrogate pair go in together. A code
        // of 0 is dropped, and with skipLowUnicodes so is all plain text.
        Memo()->InsertWideString(unicodes.substr(start, index - start), false);
        last = nullptr;
      }
    }
  }
  FinishChange();
  return last;
}

int EditorObjects::FixFontsOfText(std::span<const std::u16string> replacementFonts, int charset) {
  return Readonly() ? 0 : Memo()->FixFontsOfText(replacementFonts, charset);
}

}  // namespace vexa
