// Borders and shading of paragraphs, styles, rows and cells.
#include <utility>

#include "formats/rtf/write/rtf_writer.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/colours.h"
#include "wordproc/core/basics/double_lines.h"
#include "wordproc/core/paragraph/ground.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {
namespace {

struct BorderSideWord {
  TOneBorderType side;
  std::string_view word;
  uint8_t padding = 0;
};
constexpr BorderSideWord kParagraphSides[] = {{BLBox, "\\box", attr::PaddingAll},
                                              {BlLeft, "\\brdrl", attr::PaddingLeft},
                                              {BlRight, "\\brdrr", attr::PaddingRight},
                                              {BlTop, "\\brdrt", attr::PaddingTop},
                                              {BLBottom, "\\brdrb", attr::PaddingBottom}};
constexpr BorderSideWord kTableSides[] = {{BlLeft, "\\qxtabbrdrl"},    {BlRight, "\\qxtabbrdrr"},
                                          {BlTop, "\\qxtabbrdrt"},     {BLBottom, "\\qxtabbrdrb"},
                                          {BlInsideV, "\\qxtabbrdrv"}, {BlInsideH, "\\qxtabbrdrh"}};
constexpr BorderSideWord kRowSides[] = {{BlLeft, "\\trbrdrl"},    {BlRight, "\\trbrdrr"},
                                        {BlTop, "\\trbrdrt"},     {BLBottom, "\\trbrdrb"},
                                        {BlInsideV, "\\trbrdrv"}, {BlInsideH, "\\trbrdrh"}};
constexpr BorderSideWord kCellSides[] = {{BLBottom, "\\clbrdrb"}, {BlRight, "\\clbrdrr"},
                                         {BlTop, "\\clbrdrt"},    {BlLeft, "\\clbrdrl"},
                                         {BlDiagLB, "\\cldglu"},  {BlDiagRB, "\\cldgll"}};

// By QXBorderLine, behind "\brdr".
constexpr std::string_view kLineWords[] = {"s",      "nil",        "th",     "sh",      "db",       "dot",
                                           "dash",   "hair",       "inset",  "dashsm",  "dashd",    "dashdd",
                                           "outset", "triple",     "tnthsg", "thtnsg",  "tnthtnsg", "tnthmg",
                                           "thtnmg", "tnthtnmg",   "tnthlg", "thtnlg",  "tnthtnlg", "wavy",
                                           "wavydb", "dashdotstr", "emboss", "engrave", "frame"};
static_assert(std::size(kLineWords) == kBorderLineCount);

// Some programs do not know all of them. They keep to the word before.
std::string LineWords(size_t line) {
  const std::string_view word = kLineWords[line < std::size(kLineWords) ? line : 0];
  const std::string_view usual = word.starts_with("tnth") || word.starts_with("thtn") || word == "triple"
                                     ? "db"
                                 : word.starts_with("wavy") || word == "dashdotstr" ? "s"
                                                                                    : "";
  return (usual.empty() ? "" : "\\brdr" + std::string(usual)) + "\\brdr" + std::string(word);
}

// By attr::ShadingType from 3, behind "\bg" or "\clbg".
constexpr std::string_view kPatternWords[] = {"bdiag",   "cross", "dcross", "dkbdiag", "dkcross", "dkdcross",
                                              "dkfdiag", "dkhor", "dkvert", "fdiag",   "horiz",   "vert"};

}  // namespace

std::string TQXRTFWriterEx::BorderWords(const TQXTextStyle& style, BorderOwner owner, int moreSides,
                                        int moreWidth) const {
  const TQXTextStyle* giver = style.GiverOf({attr::BorderFlags});
  if (!giver) giver = &style;
  const auto value = [&](uint8_t code, uint8_t ofAllSides) {
    return giver->AGetDef(code, giver->AGetDef(ofAllSides, 0));
  };
  int flags = giver->AGetDef(attr::BorderFlags, 0) | moreSides;
  const int ground = owner == BorderOwner::Paragraph ? PlainGroundOf(style) : 0;
  if (flags == 0 && ground == 0) return {};
  if (owner != BorderOwner::Paragraph) flags = WithSidesOfBox(flags);

  using Sides = std::span<const BorderSideWord>;
  std::string words;
  for (const auto& [side, word, padding] : owner == BorderOwner::Table  ? Sides(kTableSides)
                                           : owner == BorderOwner::Row  ? Sides(kRowSides)
                                           : owner == BorderOwner::Cell ? Sides(kCellSides)
                                                                        : Sides(kParagraphSides)) {
    const QXBorderCodes codes = QXBorderCodesOf(side);
    const int distance = padding != 0 ? PaddingOf(style, padding).value_or(0) : 0;
    if ((flags & (side == BLBox ? kBoxBorderFlag : codes.flag)) == 0) {
      // Other programs pad the ground of a paragraph only up to its lines.
      if (ground > 0 && distance > 0 && side != BLBox && !(flags & kBoxBorderFlag))
        words.append(word).append("\\qxbrdrno1\\brdrs\\brdrw5\\brdrcf" + IntToStr(MapColor(ground)) +
                                  "\\brsp" + IntToStr(distance));
      continue;
    }
    const auto line = static_cast<size_t>(value(codes.type, attr::BorderType));
    const int width = value(codes.width, attr::BorderWidth), colour = value(codes.colour, attr::BorderColor);
    words.append(word).append(LineWords(line));
    const int ofEach = WidthOfEachLine(static_cast<int32_t>(line), width) + moreWidth;
    if (ofEach != 0 || Stores(soWriteDefaultBorderProps)) words += "\\brdrw" + IntToStr(ofEach);
    if (ofEach != width) words += "\\qxbrdrw" + IntToStr(width);
    if (colour != 0 || Stores(soWriteDefaultBorderProps)) words += "\\brdrcf" + IntToStr(MapColor(colour));
    if (distance > 0) words += "\\brsp" + IntToStr(distance);
  }
  if (owner == BorderOwner::Paragraph && (flags & kLastOfBorderRun)) words += "\\qxbrdrlast";
  return words;
}

// Here one colour alone, of either kind, fills the area at the given percentage. In RTF the percentage is
// that of the foreground over the background.
std::string TQXRTFWriterEx::ShadingWords(const TQXTextStyle& style, bool ofCell) const {
  constexpr Colour kWhite = 0xFFFFFF;
  const ShadingColours colours = ShadingOf(style).value_or(ShadingColours{});
  int foreground = std::max(colours.foreground, 0), background = std::max(colours.background, 0);
  const std::optional<int> percent = style.AGetSaid(attr::ShadingValue);
  const int type = style.AGetSaid(attr::ShadingType).value_or(0);
  const bool pattern =
      type >= kFirstShadingPattern && type < kFirstShadingPattern + std::ssize(kPatternWords);
  if (!pattern && percent == 0) return {};
  if (!pattern && percent && background != 0 && (foreground == 0 || foreground == background))
    foreground = std::exchange(background, 0);
  // Other programs know a share only for cells.
  const std::optional<Colour> mixed = ofCell ? std::nullopt : MixedGroundOf(style);
  if (mixed)
    return (foreground != 0 ? "\\cfpat" + IntToStr(MapColor(foreground)) : "") + "\\cbpat" +
           IntToStr(MapColor(RTFProps().AddColorForFile(*mixed))) + "\\qxshading" + IntToStr(*percent);
  if (!pattern && foreground != 0 && background == 0)
    background = percent.value_or(100) < 100 ? RTFProps().AddColorForFile(kWhite) : foreground;

  std::string words;
  if (foreground != 0) words += (ofCell ? "\\clcfpat" : "\\cfpat") + IntToStr(MapColor(foreground));
  if (background != 0) words += (ofCell ? "\\clcbpat" : "\\cbpat") + IntToStr(MapColor(background));
  if (pattern) words.append(ofCell ? "\\clbg" : "\\bg").append(kPatternWords[type - kFirstShadingPattern]);
  if (type == kShadingClear && !percent) words += ofCell ? "\\clshdnil" : "\\bgbnil";
  // A ground of one colour needs no share, which other programs take for one of black.
  const bool wholeCell = ofCell && percent == 100 && background != 0 && !pattern;
  if (percent && !wholeCell) words += (ofCell ? "\\clshdng" : "\\shading") + IntToStr(*percent * 100);
  return words;
}

}  // namespace vexa
