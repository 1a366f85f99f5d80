// The attributes that the elements of HTML start with.
#include "platform/text/unicode.h"
#include "wordproc/core/attributes/text_style.h"
#include "wordproc/core/basics/number_text.h"
#include "wordproc/core/document/document.h"

namespace vexa {
namespace {

struct ElementStyle {
  std::u16string_view name;
  int spaceBefore, spaceAfter, indentLeft;  // twips
  int fontSize;                             // points * 100; 0 for none
  bool bold;
  int numberMode;  // 0 for none
};
constexpr ElementStyle kElementStyles[] = {{u"p", 0, 150, 0, 900, false, 0},
                                           {u"h1", 75, 0, 0, 2400, true, 0},
                                           {u"h2", 75, 75, 0, 1800, true, 0},
                                           {u"h3", 75, 75, 0, 1800, true, 0},
                                           {u"h4", 75, 0, 0, 1200, true, 0},
                                           {u"h5", 75, 0, 0, 1000, true, 0},
                                           {u"h6", 75, 0, 0, 1000, true, 0},
                                           {u"ul", 0, 0, 495, 0, false, kNumberBullet},
                                           {u"ol", 0, 0, 495, 0, false, kNumberDecimal}};

void ApplyElementStyle(TQXTextStyle& style, const ElementStyle& element) {
  style.ASet(attr::SpaceBefore, element.spaceBefore);
  style.ASet(attr::IndentLeft, element.indentLeft);
  style.ASet(attr::IndentRight, 0);
  style.ASet(attr::SpaceAfter, element.spaceAfter);
  if (element.fontSize != 0) style.ASet(attr::CharFontSize, element.fontSize);
  if (element.bold) style.ASetAddCharStyle({afsBold});
  if (element.numberMode != 0) style.ASet(attr::NumberMode, element.numberMode);
}

}  // namespace

std::unique_ptr<TQXTextStyle> TQXRTFDataCollectionBase::RequestStyle(std::u16string_view styleName,
                                                                     int numberLevel) {
  auto style = std::make_unique<TQXTextStyle>(props_);
  for (const ElementStyle& element : kElementStyles)
    if (SameText(styleName, element.name)) ApplyElementStyle(*style, element);
  if (SameText(styleName, u"center")) style->ASet(attr::Alignment, kAlignedCentre);
  if (OnRequestStyleEvent) OnRequestStyleEvent(*this, props_, styleName, numberLevel, style);
  return style;
}

}  // namespace vexa
