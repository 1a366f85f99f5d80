// What attributes and styles say of a box.
#include "formats/xmlpaint/box_tree.h"

#include <algorithm>

#include "formats/css/css_parser.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/basics/colours.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"

namespace vexa {
namespace {

constexpr int kLongestLength = 100 * kTwipsPerInch;
constexpr int kLargestFont = 1000;      // points
constexpr int kDefaultImageSide = 360;  // twips
constexpr int kHtmlBorderPadding = 36;  // twips

}  // namespace

// At 96 dpi 60 twips become 4 pixels. The resolution has to be positive, since other methods
// divide by it.
int QXBoxDevice::X(int twips) const {
  return MulDiv(twips, xres, kTwipsPerInch);
}

int QXBoxDevice::Y(int twips) const {
  return MulDiv(twips, yres, kTwipsPerInch);
}

// Only the upper end is limited. Negative values pass, and callers either clamp them or, like
// Padding, read them as absent.
int TQXPaintXMLNode::Length(std::string_view name, int fallback) const {
  return std::min(ParamValueDef(name, fallback), kLongestLength);
}

// An element with a class gets that style or none; an unknown class does not fall back to the
// group. Without a class, a title in the group "Card" looks for "Card.title", and if that is
// missing the style of "Card" is not used either.
void TQXPaintXMLNode::FindStyle() {
  parsty_.reset();
  const auto& tree = dynamic_cast<const TQXPaintXMLTree&>(*OwnerTree());
  TQXRTFProps* props = tree.DataCollection ? tree.DataCollection->RTFProps() : nullptr;
  const std::u16string name = FromUtf8(GetParamValue("class"));
  if (!props || (name.empty() && tree.ParStyleGroup.empty())) return;
  TQXRTFStyleCollection& styles = props->ParStyles();
  const TQXRTFStyleElement* own =
      styles.FindStyle(name.empty() ? tree.ParStyleGroup + u'.' + FromUtf8(Name()) : name);
  if (!own) return;
  parsty_ = std::make_unique<TQXTextStyle>(props);
  // The group goes in first, so that the element's own style is merged over it.
  if (const TQXRTFStyleElement* group = name.empty() ? styles.FindStyle(tree.ParStyleGroup) : nullptr)
    parsty_->AMerge(&group->TextStyle(), true);
  parsty_->AMerge(&own->TextStyle(), true);
}

// Later sources win: the inherited mode, then the style, then the attributes. Font styles are only
// added, so bold="0" inside a bold element does not switch bold off.
void TQXPaintXMLNode::UpdateMode(TQXXMLPaintMode& mode) {
  FindStyle();
  if (parsty_) {
    if (parsty_->AHasAttrib(attr::CharFont)) mode.FontName = parsty_->AGetFontName();
    if (parsty_->AHasAttrib(attr::CharColor)) mode.FontColor = parsty_->AGetColor(attr::CharColor);
    // Styles hold the size in hundredths of a point: 1150 gives 11.
    if (const std::optional<int> size = parsty_->AGet(attr::CharFontSize)) mode.FontSize = *size / 100;
  }
  if (NameEqual("b") || HasParam("bold", "1")) mode.FontStyle.Add(TFontStyle::Bold);
  if (NameEqual("i") || HasParam("italic", "1")) mode.FontStyle.Add(TFontStyle::Italic);
  if (NameEqual("u") || HasParam("underline", "1")) mode.FontStyle.Add(TFontStyle::Underline);
  if (HasParam("color")) mode.FontColor = QXStringToColor(GetParamValue("color"), kNoColour);
  mode.FontSize = std::clamp(ParamValueDef("fontsize", mode.FontSize), 1, kLargestFont);
  if (HasParam("ImageWidth")) mode.ImageWidth = Length("ImageWidth", kDefaultImageSide);
  if (HasParam("ImageHeight")) mode.ImageHeight = Length("ImageHeight", kDefaultImageSide);
}

// Whoever measures or draws text calls this just before, since children and siblings leave their
// own fonts on the shared canvas. A negative height means the height of the characters without
// their leading: 11 points at 96 dpi give -15.
void TQXPaintXMLNode::ApplyMode(const QXBoxDevice& device, const TQXXMLPaintMode& mode) {
  TFont& font = device.canvas.Font();
  font.SetName(mode.FontName);
  font.SetHeight(-MulDiv(mode.FontSize, device.yres, 72));
  font.SetStyle(mode.FontStyle);
  font.SetColour(mode.FontColor == kNoColour ? 0 : mode.FontColor);
}

// In XML the particular attribute beats "padding", which beats the style. As -1 stands for absent,
// an explicit 0 still overrides the style. FindStyle must have run.
int TQXPaintXMLNode::Padding(std::string_view name) const {
  if (IsHTML()) return Border() * kHtmlBorderPadding;
  int padding = Length(name, -1);
  if (padding < 0) padding = Length("padding", -1);
  return padding < 0 ? AGetDef(parsty_.get(), attr::PaddingAll, 0) : padding;
}

int TQXPaintXMLNode::CellPadding() const {
  return IsHTML() ? 0 : std::max(Length("cellpadding", 0), 0);
}

// In HTML only the value 1 counts. In XML the mere presence of the attribute is enough, because
// its value may be a colour.
int TQXPaintXMLNode::Border() const {
  return IsHTML() ? HasParam("border", "1") : NameEqual("box") || HasParam("border");
}

// In twips, and no larger than the box that was laid out.
int TQXPaintXMLNode::Shadow(const QXBoxDevice& device) const {
  const Pixels size =
      std::max({width_ * kTwipsPerInch / device.xres, height_ * kTwipsPerInch / device.yres, Pixels{0}});
  return static_cast<int>(std::clamp<Pixels>(Length("shadow", 0), 0, size));
}

// The attribute "background" wins over the CSS in "style", and that over the paragraph style.
Colour TQXPaintXMLNode::BackgroundColour() const {
  Colour colour = parsty_ ? parsty_->AGetColor(attr::BGColor) : kNoColour;
  if (HasParam("style")) {
    TQXCSSParserStyle style(FromUtf8(GetParamValue("style")));
    if (const auto* declaration = style.GetProperty(qxcss_background_color))
      colour = declaration->GetColorValue(colour);
  }
  return QXStringToColor(GetParamValue("background"), colour);
}

// The order is "border-color", then "border" read as a colour, then the paragraph style.
Colour TQXPaintXMLNode::BorderColour() const {
  const Colour ofStyle = parsty_ ? parsty_->AGetColor(attr::BorderColor) : kNoColour;
  return QXStringToColor(GetParamValue("border-color"), QXStringToColor(GetParamValue("border"), ofStyle));
}

// Content outside the listed elements is not shown, so the layout gives it no room either. In XML
// the text of an attribute comes before the content.
std::u16string TQXPaintXMLNode::GetElementText() const {
  const auto contentInside = [this](std::initializer_list<std::string_view> names) {
    const bool shown =
        !Content().empty() && std::ranges::any_of(names, [this](auto name) { return InsideName(name); });
    return shown ? Content() : std::string();
  };
  if (IsHTML()) return FromUtf8(contentInside({"p", "div", "li", "td", "th"}));
  return FromUtf8(GetParamValue(NameEqual("cell") ? "title" : "text") + contentInside({"title", "subtitle"}));
}

}  // namespace vexa
