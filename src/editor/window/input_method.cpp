// Text that an input method composes, or that is chosen in a picker of symbols.
#include <algorithm>
#include <array>

#include "editor/window/keyboard.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/basics/units.h"

namespace vexa {
namespace {

// Chinese of Taiwan, Japanese, Korean, Indonesian, Vietnamese, Hindi, Chinese of the mainland.
constexpr std::array kComposingLanguages{0x404, 0x411, 0x412, 0x421, 0x42A, 0x439, 0x804};
// Only the low 12 bits of a keyboard language are compared, so 0x10411 counts as 0x411.
constexpr int kArabicLanguage = 0x401, kLanguageBits = 0xFFF;

}  // namespace

bool Keyboard::LanguageComposes() const {
  return std::ranges::count(kComposingLanguages, window_.KeyboardLanguage() & kLanguageBits) > 0;
}

void Keyboard::CompositionStarts() {
  constexpr float kUsualSize = 11;
  // Reset ahead of the return below, so that languages that need no composition window also begin
  // at zero.
  pickedCount_ = 0;
  if (!LanguageComposes() && (window_.KeyboardLanguage() & kLanguageBits) != kArabicLanguage) return;
  const float size =
      editor_.WritingAttr().GetFontSize().value_or(editor_.DefaultAttr().GetFontSize().value_or(kUsualSize));
  // By the Windows convention a negative height measures the characters without the extra leading.
  // With 72 points to the inch, 11 points at 96 pixels per inch and a zoom of 1 give 14.67, hence
  // -15.
  window_.SetComposition(
      {.place = {caret_.Rect().left, caret_.Rect().top},
       .fontName = editor_.WritingAttr().GetFontName().value_or(QXDefaultFontName()),
       .fontHeight = -Round(size * engine_.screenPixelsPerInch / kPointsPerInch * engine_.CurrentZooming())});
}

// What of it is not in the text yet.
void Keyboard::InputPicked(std::u16string_view text, bool skipLowUnicodes) {
  // Shorter text cannot continue what was taken, so it counts as new; without this substr would
  // throw for a start beyond the end. After "ab", the text "abc" adds only "c".
  if (text.size() < pickedCount_) pickedCount_ = 0;
  const std::u16string_view rest = text.substr(std::exchange(pickedCount_, text.size()));
  if (!rest.empty()) editor_.InputSymbol(rest, QXEmojiFontName(), skipLowUnicodes);
}

// Languages that compose get nothing here and wait for the result; for the others the text grows
// in the document as it comes.
void Keyboard::CompositionGrows(std::u16string_view soFar) {
  if (!LanguageComposes() && !Has(qxDisableDirectIMEInEditor) && !editor_.keyInLock && editor_.Changing())
    InputPicked(soFar, true);
}

void Keyboard::CompositionEnds(std::u16string_view result) {
  if (result.empty() || editor_.keyInLock || !editor_.CheckHasBody() || !editor_.Changing()) return;
  // A composing language has put nothing in the text yet and inserts the whole result. Otherwise
  // InputPicked adds just the tail that CompositionGrows has not delivered.
  if (LanguageComposes())
    engine_.InsertWideString(result);
  else
    InputPicked(result, false);
  // The next composition must not be measured against this one.
  pickedCount_ = 0;
  editor_.DelayedReformat(false);
  editor_.ChangeApplied();
}

}  // namespace vexa
