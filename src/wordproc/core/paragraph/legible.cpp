#include "wordproc/core/paragraph/legible.h"

#include <algorithm>
#include <cstdlib>

#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/attr_interface.h"
#include "wordproc/core/interfaces/record_attr.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {

namespace {

int PlainSize(const TParagraph& par) {
  const int usual = QXStoredFontSize(QXDefaultFontSize);
  const int plain = par.Document()->ANSITextAttr()->CA().GetDef(attr::CharFontSize, usual);
  return plain;
}

bool IsOfWord(char16_t c) {
  constexpr char16_t kNoBreakSpace = 0xA0;
  return c > u' ' && c != kNoBreakSpace;
}

// Twips, with room for accents. What is raised or lowered takes as much more.
int HeightOfLetters(const TQXCharAttr& look, const TParagraph& par) {
  constexpr int kTwipsOfHalfPoint = 10;
  const TQXCharAttr whole = WholeLook(look, par);
  return MulDiv(whole.GetDef(attr::CharFontSize, PlainSize(par)), 23, 100) +
         std::abs(QXHalfPointsRaised(whole.Value(attr::CharLevel))) * kTwipsOfHalfPoint;
}

}  // namespace

int HeightOfText(const TParagraph& par) {
  const TQXAttrCache& records = par.RTFProps()->Attributes();
  const auto isShown = [&](int pos) {
    const TQXTextObj* object = par.IsCharObject(pos) ? par.GetObjectRef(pos) : nullptr;
    return object ? object->ObjType() == qxobjTextObject : IsOfWord(par.CharItem(pos));
  };
  int height = par.AGetDefInherited(attr::NumberStyle, 0) > 0
                   ? HeightOfLetters(records.GetCharAttr(par.LoadedCharAttr()), par)
                   : 0;
  std::optional<uint32_t> latest;
  for (int pos = 0; pos < par.CharCount(); ++pos) {
    const uint32_t look = CharAttrIndex(par.CharAttr(pos));
    if (look == latest || !isShown(pos)) continue;
    height = std::max(height, HeightOfLetters(records.GetCharAttr(look), par));
    latest = look;
  }
  return height;
}

void MakeLinesHigher(TParagraph& par) {
  if (const int exact = LineSpacingOf(par).twips)
    par.ASet(attr::SpaceBetween, -exact);
  else
    par.ASet(attr::LineHeight, 100);
  par.MarkStale();
}

}  // namespace vexa
