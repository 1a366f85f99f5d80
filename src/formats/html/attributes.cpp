// The parameters of tags, and what their looks mean where they stand.
#include <algorithm>

#include "formats/html/reading.h"
#include "platform/canvas/picture.h"
#include "platform/http/download.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/ascii_runs.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/characters.h"
#include "wordproc/core/basics/hex_data.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/paragraph/ground.h"
#include "wordproc/core/textobjects/object.h"

namespace vexa::html {
namespace {

// The mean of a picture on which light words would be seen. None for one that lets its ground through, or
// that is too large to be decoded for this alone.
Colour DarkColourOf(const TQXObject* picture) {
  constexpr int kSamples = 16, kMostPixels = 4'000'000;
  const TPicture* graphic = picture ? picture->Graphic() : nullptr;
  if (!graphic || int64_t{graphic->Width()} * graphic->Height() > kMostPixels || picture->Transparent())
    return kNoColour;
  const TBitmap& pixels = graphic->Bitmap();
  if (pixels.Empty() || pixels.HasAlpha()) return kNoColour;
  int red = 0, green = 0, blue = 0;
  for (int i = 0; i < kSamples * kSamples; ++i) {
    const Colour colour = pixels.Pixel(MulDiv(i % kSamples, pixels.Width() - 1, kSamples - 1),
                                       MulDiv(i / kSamples, pixels.Height() - 1, kSamples - 1));
    red += RedOf(colour);
    green += GreenOf(colour);
    blue += BlueOf(colour);
  }
  const auto mean = [](int sum) { return static_cast<uint8_t>(sum / (kSamples * kSamples)); };
  const Colour colour = Rgb(mean(red), mean(green), mean(blue));
  return IsLightAsPaper(colour) ? kNoColour : colour;
}

}  // namespace

int TwipsOfPixels(int pixels) {
  constexpr int kMostPixels = 100'000;
  return MulDiv(std::clamp(pixels, -kMostPixels, kMostPixels), kTwipsPerInch, QXCSSPixelsPerInch);
}

Extent ExtentOf(std::u16string_view text) {
  text = Trim(text);
  const size_t end = text.find_first_not_of(u"+-0123456789");
  const size_t unit = text.find_first_not_of(u".0123456789 ", end);
  const bool percent = text.ends_with(u'%');
  if (unit != text.npos && !percent && !SameText(text.substr(unit), u"px")) return {};
  return {StrToIntDef(text.substr(0, end), 0), percent};
}

std::u16string DecodedText(const TQXHTMLReader& reader, std::string_view bytes) {
  if (reader.opt.utf8) return FromUtf8(bytes);
  const bool ascii = std::ranges::all_of(bytes, [](char c) { return static_cast<uint8_t>(c) < 0x80; });
  return ascii ? std::u16string(bytes.begin(), bytes.end()) : QXMultiByteToString(reader.opt.codePage, bytes);
}

std::u16string ParamOf(const TQXHTMLReader& reader, const Tag& tag, std::u16string_view name) {
  const int index = tag.ParamIndex(name);
  if (index < 0) return {};
  // An apostrophe at one end only is part of the value: style="font-family:'Arial'".
  std::u16string value = tag.Params()[index].value;
  if (value.size() >= 2 && value.front() == u'\'' && value.back() == u'\'')
    value = value.substr(1, value.size() - 2);
  const auto isByte = [](char16_t c) { return c <= 0xFF; };
  if (!reader.opt.utf8 && !IsAscii(value) && std::ranges::all_of(value, isByte))
    value = DecodedText(reader, std::string(value.begin(), value.end()));
  if (value.find(u'&') == value.npos) return value;
  Tag quoted;
  quoted.AddParam(name, u'"' + value + u'"');
  return quoted.NormalizedParamString(name, {}, true);
}

std::u16string Reading::Param(const Tag& tag, std::u16string_view name) const {
  return ParamOf(reader_, tag, name);
}

std::u16string WithoutPercentEscapes(std::u16string_view url) {
  std::string bytes;
  const std::string text = ToUtf8(url);
  for (size_t i = 0; i < text.size(); ++i) {
    const bool room = text[i] == '%' && i + 2 < text.size();
    const int high = room ? QXHexDigit(text[i + 1]) : -1, low = room ? QXHexDigit(text[i + 2]) : -1;
    bytes += high < 0 || low < 0 ? text[i] : static_cast<char>(high << 4 | low);
    if (high >= 0 && low >= 0) i += 2;
  }
  return IsValidUtf8(bytes) ? FromUtf8(bytes) : FromSystem(bytes);
}

// An address on the web keeps its escapes: "%26" in a query is not "&".
std::u16string Reading::GetURLParam(const Tag& tag, std::u16string_view name) const {
  std::u16string url(Trim(std::u16string_view(Param(tag, name))));
  if (url.find(u'%') == url.npos || IsWebAddress(url) || StartsWithText(url, u"mailto:")) return url;
  return WithoutPercentEscapes(url);
}

// ---- Where an element stands

Cascade::Place Reading::PlaceOf(Element element) const {
  return {.around = open_,
          .fontSize = FontSizeAround(element),
          .block = InEmptyItem() ? flow_.text : flow_.LookOfBlock(),
          .text = flow_.text,
          .tablesTakeText = alignsTextInTables_};
}

std::optional<int> Reading::FontSizeAround(Element element) const {
  if (element >= Element::CharStyle && element <= Element::Image) {
    if (const std::optional<int> size = attr_.CA().Get(attr::CharFontSize)) return size;
    if (flow_.text && !flow_.ended)
      if (const std::optional<int> size = flow_.text->AGetInherited(attr::CharFontSize)) return size;
  }
  const TQXHTMLReaderTableDef* table = flow_.tables.empty() ? nullptr : &flow_.tables.back();
  if (table && table->table && !table->cell && !table->inCaption)
    return (table->row ? table->row : table->table)->AGetInherited(attr::CharFontSize);
  const TQXTextStyle* block = flow_.LookOfBlock();
  if (const std::optional<int> size = block ? block->AGetSaid(attr::CharFontSize) : std::nullopt) return size;
  return table && table->cell ? table->cell->AGetInherited(attr::CharFontSize) : std::nullopt;
}

void Reading::TakeLook(ElementLook& look, TParagraph& par) {
  par.TakeLook(*look.text);
  if (const int flags = par.AGetDef(attr::ParFlags, 0); flags & kPageBreakBefore) {
    par.SetIsNewPage(true);
    par.ASetNeutral(attr::ParFlags, flags & ~kPageBreakBefore);
  }
  if (look.box.picture.empty() || par.ParagraphType() == qxIsTable || par.ParagraphType() == qxIsTableRow)
    return;
  par.BackgroundImageLoad(&reader_, reader_.load.path, look.box.picture);
  par.SetBackgroundImageMode(
      {qxbkTile, qxbkFromCorner, par.Has(paprIsTable) ? qxbkPaintCellRect : qxbkFillAllLines});
  look.ground = par.BackgroundImage() ? CSSGround::Dark : CSSGround::Unseen;
  // Other formats do not hold the picture, and light words on it would not be seen there.
  const Colour dark = par.GiverOf({attr::BGColor}) ? kNoColour : DarkColourOf(par.BackgroundImage());
  if (dark == kNoColour) return;
  for (const uint8_t code : {attr::BGColor, attr::FGColor}) par.ASetColor(code, dark);
  par.ASet(attr::ShadingValue, 100);
}

Colour Reading::GroundAround() const {
  const TQXHTMLReaderTableDef* table = flow_.tables.empty() ? nullptr : &flow_.tables.back();
  const TQXTextStyle* block = flow_.LookOfBlock();
  if (const TQXTextStyle* giver = block ? block->GiverOf({attr::BGColor}) : nullptr)
    return giver->AGetColor(attr::BGColor);
  return !table || !table->row ? kNoColour : GroundOf(table->cell ? *table->cell : *table->row);
}

// On paper a thin ground is light, and light words on it are meant for the dark one around. That one is also
// what an element shows that takes away the ground of its own style.
void Reading::ShowThrough(Colour around, const BoxRule& box, TQXTextStyle& style) {
  const TQXTextStyle* own = style.GiverOf({attr::BGColor});
  if (!own) return;
  const bool isClear = own->AGet(attr::BGColor) == 0;
  if (around == kNoColour || (!isClear && (!box.isThin || IsLightAsPaper(around)))) return;
  for (const uint8_t code : {attr::BGColor, attr::FGColor}) style.ASetColor(code, around);
  style.ASet(attr::ShadingValue, 100);
}

Colour Reading::GroundBehindText() const {
  const Colour ground = GroundOf(*flow_.text), paper = document_.state.paper;
  return ground != kNoColour ? ground : paper != kNoColour ? paper : 0xFFFFFF;
}

// Whether words have the colour of their ground, as good as. In a link they are blue, whatever is around it.
bool Reading::TextIsUnseen(Colour ground) const {
  const std::optional<int> ofTags = attr_.CA().Get(attr::CharColor);
  const std::optional<int> ofText = ofTags ? ofTags : flow_.text->AGetInherited(attr::CharColor);
  const Colour colour = ofText ? props_.GetColorTable(*ofText) : 0;
  if (ground == kNoColour) ground = GroundBehindText();
  return colour == ground || (IsLightAsPaper(colour) && IsLightAsPaper(ground));
}

bool Reading::IsUnseen(CSSGround ground) const {
  return (ground == CSSGround::NotSaid ? cascade_.groundOfPage : ground) == CSSGround::Unseen;
}

// Words there are chosen for another ground than the one behind them. Those that would not be seen on it take
// the colour of words for which none is chosen.
void Reading::MakeTextSeen(TQXTextStyle* ofLink) {
  constexpr int kNotChosen = 0;  // dark, or light on a dark ground
  const Colour ground = GroundBehindText();
  const bool isOnLight = IsLightAsPaper(ground);
  if (!isOnLight && !IsDarkGround(ground)) return;
  const auto isUnseen = [&](int index) {
    const Colour colour = props_.GetColorTable(index);
    return index != kNotChosen && (isOnLight ? IsLightAsPaper(colour) : IsDarkGround(colour));
  };
  if (ofLink && isUnseen(ofLink->AGetDef(attr::CharColor, kNotChosen)))
    ofLink->ASet(attr::CharColor, kNotChosen);
  if (isUnseen(flow_.text->AGetDefInherited(attr::CharColor, kNotChosen)))
    flow_.text->ASet(attr::CharColor, kNotChosen);
  TQXCharAttr now = attr_.CA();
  if (!isUnseen(now.Value(attr::CharColor))) return;
  now.Set(attr::CharColor, kNotChosen);
  attr_.SetCA(now);
}

// Of a table, or a division that is one. 0 at the left.
int Reading::PlaceOfBox(const BoxRule& box, int ofParameter) const {
  int place = box.place == 0 ? ofParameter : box.place;
  if (box.place == 0 && place == kBoxLeft) return 0;
  if (place != kBoxCentred && place != kBoxRight) place = flow_.Block() ? flow_.Block()->tablesAt : 0;
  return place == kBoxLeft ? 0 : place;
}

}  // namespace vexa::html
