// The own attributes of a style as CSS declarations.
#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <span>

#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/attributes/code_values.h"
#include "wordproc/core/attributes/css_hooks.h"
#include "wordproc/core/attributes/css_string.h"
#include "wordproc/core/attributes/text_style.h"
#include "wordproc/core/basics/border_types.h"
#include "wordproc/core/basics/colours.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/basics/double_lines.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/paragraph/ground.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {
namespace {

using CssSides = std::array<std::optional<int>, 4>;  // by TOneBorderType
// The order must follow TOneBorderType, since a side is used as the index here and in CssSides.
constexpr std::array<std::string_view, 4> kCssSideNames{"-left", "-top", "-right", "-bottom"};
constexpr std::array kCssOuterSides{BlLeft, BlTop, BlRight, BLBottom};

// Underline and strike-out are left out because they share one CSS property. WriteLinesOfText
// joins them into a single declaration.
constexpr std::pair<TOneWrtStyle, std::string_view> kCssOfStyles[] = {
    {afsBold, "font-weight:bold;"},
    {afsItalic, "font-style:italic;"},
    {afsSmallCaps, "font-variant: small-caps;"},
    {afsUppercaseStyle, "text-transform: uppercase;"},
    {afsSuper, "vertical-align: super;"},
    {afsSub, "vertical-align: sub;"}};
// These undo what the class of a base style switched on. Lines of text are again left to
// WriteLinesOfText.
constexpr std::pair<TOneWrtStyle, std::string_view> kCssOfStylesTakenBack[] = {
    {afsBold, "font-weight:normal;"},
    {afsItalic, "font-style:normal;"},
    {afsSmallCaps, "font-variant:normal;"},
    {afsUppercaseStyle, "text-transform:none;"}};

// By QXBorderLine.
constexpr std::string_view kCssOfLines[] = {
    "solid",  "none",   "solid",  "solid",  "double", "dotted", "dashed", "solid",  "inset",  "dashed",
    "dashed", "dashed", "outset", "double", "double", "double", "double", "double", "double", "double",
    "double", "double", "double", "solid",  "double", "dashed", "solid",  "solid",  "solid"};
// WriteBorder checks a type only against kBorderLineCount, so a kind of line without an entry here
// would be read past the end of the table.
static_assert(std::size(kCssOfLines) == kBorderLineCount);

std::string TwoDecimals(double value) {
  return FormatFixed(value, 2);
}

// Turns one style into one string of declarations. Character words are written as they come, while
// margins, paddings and border flags are collected and written after the loop, when all sides are
// known. The object keeps references to the style and the options, so both must outlive it.
class CssDeclarations {
 public:
  // The basis indent is only a starting value: an IndentLeft word of the style replaces it and is
  // not added to it.
  CssDeclarations(const TQXTextStyle& style, const CSSWriting& options) : style_(style), options_(options) {
    if (options.basisIndent != 0) margins_[BlLeft] = options.basisIndent;
  }

  // Can be called once per object, as it moves the text out and the collected sides stay filled.
  // The order counts: in CSS the later of two equal properties wins, so what is taken back has to
  // follow the words.
  std::string Write() {
    WriteBackground();
    size_t beforeLastWord = css_.size();
    for (uint32_t word : style_.Words()) {
      beforeLastWord = css_.size();
      if (!IsCharAttrCode(AttrCode(word)))
        WriteParagraphWord(AttrCode(word), AttrValue(word));
      else if (options_.charAttr)
        WriteCharacterWord(AttrCode(word), AttrValue(word));
    }
    if (options_.forBrowsers) WriteWhatIsTakenBack();
    if (options_.forBrowsers && !style_.TabWords().empty())
      Declare("-qx-tabs", CssString(FromUtf8(style_.AGetQXSS({}, std::span<const uint8_t>()))));
    // PaddingAll fills only sides without a word of their own. With PaddingAll 100 and PaddingLeft
    // 0, the left side stays 0 and the other three become 100.
    if (const int all = style_.AGetDef(attr::PaddingAll, 0); all != 0)
      for (std::optional<int>& padding : paddings_) padding = padding.value_or(all);
    // The line break depends on text having been added since the last word began. If that word
    // only filled a margin and nothing followed it, there is no break.
    if (options_.createCRNL && css_.size() > beforeLastWord) css_ += "\r\n";
    if (!options_.ignoreMargins) WriteSides("margin", margins_, true);
    WriteSides("padding", paddings_, !options_.writePXValues);
    if (options_.addBorderProps) WriteBorders();
    return std::move(css_);
  }

 private:
  void Declare(std::string_view name, std::string_view value) {
    css_.append(name).append(":").append(value).append(";");
  }
  // An index outside the list writes nothing, so an unknown value leaves the property unset. For
  // text-align, 2 gives "right" and 4 gives no declaration.
  void DeclareOneOf(std::string_view name, int index, std::initializer_list<std::string_view> values) {
    if (index >= 0 && index < std::ssize(values)) Declare(name, values.begin()[index]);
  }
  std::string Length(int twips) const {
    if (!options_.writePXValues) return CssInches(twips);
    return TwoDecimals(static_cast<double>(twips) * QXCSSPixelsPerInch / kTwipsPerInch) + "px";
  }

  // The colour that the page shows, if the style itself says anything of it.
  std::optional<Colour> Ground() const {
    const bool speaks = std::ranges::any_of(std::array{attr::FGColor, attr::BGColor, attr::ShadingValue},
                                            [this](uint8_t code) { return style_.AHasAttrib(code); });
    if (!speaks || !style_.RTFProps()) return std::nullopt;
    if (const std::optional<Colour> mixed = MixedGroundOf(style_)) return mixed;
    const int share = style_.AGetDef(attr::ShadingValue, 0);
    // The foreground colour goes before the background colour, and index 0 counts as no colour. A
    // share of 0 leaves the colour as it is; otherwise it is shaded by that share.
    for (const uint8_t code : {attr::FGColor, attr::BGColor})
      if (style_.AGetDef(code, 0) != 0)
        return share == 0 ? style_.AGetColor(code) : QXShadeColor(style_.AGetColor(code), share);
    return std::nullopt;
  }

  // Has to run before the words: hasBackground_ keeps a CharBGColor word from declaring a second
  // background-color, which would override this one.
  void WriteBackground() {
    const std::optional<Colour> ground = Ground();
    if (ground) Declare("background-color", QXColorToString(*ground));
    hasBackground_ = ground.has_value();
  }

  void WriteCharacterWord(uint8_t code, int value) {
    const TQXRTFProps* props = style_.RTFProps();
    if (code == attr::CharFontSize) Declare("font-size", TwoDecimals(value / 100.0) + "pt");
    if (code == attr::CharEffect) Declare("font-kerning", value & kKerningBits ? "normal" : "none");
    if (code == attr::CharStyleON) WriteStyles(WrtStyle::FromBits(static_cast<uint16_t>(value)));
    // Fonts and colours are indexes into the tables of the props and have no name without them.
    // Size, kerning and styles need no table and are written above.
    if (!props) return;
    if (code == attr::CharFont) Declare("font-family", CssString(props->GetFontName(value)));
    if (code == attr::CharColor) Declare("color", props->GetColorName(value));
    if (code == attr::CharBGColor && value != 0 && !hasBackground_ && !options_.forBrowsers)
      Declare("background-color", props->GetColorName(value));
  }

  void WriteStyles(WrtStyle styles) {
    // Both would declare vertical-align, and sub comes later in the table, so it would win if both
    // bits stayed.
    if (styles.Has(afsSuper)) styles.Remove(afsSub);
    WriteLinesOfText(styles, {});
    for (const auto& [bit, declaration] : kCssOfStyles)
      if (styles.Has(bit)) css_ += declaration;
  }

  // In a browser no word can take back the lines of its paragraph. The words have them there, and the rest is
  // for our reader.
  void WriteLinesOfText(WrtStyle styles, WrtStyle takenBack) {
    // Each part ends in a blank, and the last one is cut off below. "none" can only appear for
    // browsers, where the property is our own. A style that underlines and takes back a strike-out
    // gives "none underline".
    std::string lines = takenBack.HasAny({afsUnderline, afsStrikeOut}) ? "none " : "";
    if (styles.Has(afsUnderline)) lines += "underline ";
    if (styles.Has(afsStrikeOut)) lines += "line-through ";
    if (lines.empty()) return;
    lines.pop_back();
    Declare(options_.forBrowsers ? "-qx-text-decoration" : "text-decoration", lines);
  }

  // A class goes on with what its style says.
  void WriteWhatIsTakenBack() {
    const TQXTextStyle* base = style_.ABaseStyle();
    if (!base) return;
    TQXCharAttr own, ofBase;
    style_.AGetCharProps(own, {.useInherited = false});
    base->AGetStyleCharAttr(ofBase);
    // Taken back is what the base has on and the style sets explicitly to off. If the base is bold
    // and italic, and the style's mask holds bold and underline with only underline on, then only
    // bold is taken back.
    if (const WrtStyle back =
            options_.charAttr ? ofBase.StylesOn() & (own.StyleMask() - own.StylesOn()) : WrtStyle{};
        !back.Empty()) {
      for (const auto& [bit, declaration] : kCssOfStylesTakenBack)
        if (back.Has(bit)) css_ += declaration;
      // The own lines are passed again because this declaration replaces the one that WriteStyles
      // may have made.
      WriteLinesOfText(own.StylesOn(), back);
    }
    // True if at least one of the codes is present and none has a value other than 0. A style with
    // none of the codes says nothing, and its base goes on showing.
    const auto saysNone = [this](std::initializer_list<uint8_t> codes) {
      return std::ranges::any_of(codes, [this](uint8_t code) { return style_.AHasAttrib(code); }) &&
             std::ranges::all_of(codes, [this](uint8_t code) { return style_.AGetDef(code, 0) == 0; });
    };
    if (saysNone({attr::BGColor, attr::FGColor}) && ShadingOf(*base)) Declare("background", "none");
    const LineSpacing lines = LineSpacingOf(*base);
    // WriteParagraphWord skips a line height of 0. It matters only here, where the base has a
    // height to be undone.
    if (saysNone({attr::LineHeight, attr::SpaceBetween}) && (lines.percent != 0 || lines.twips != 0))
      Declare("line-height", "normal");
  }

  void WriteParagraphWord(uint8_t code, int value) {
    switch (code) {
      case attr::IndentLeft: margins_[BlLeft] = value; break;
      case attr::IndentRight: margins_[BlRight] = value; break;
      case attr::SpaceBefore: margins_[BlTop] = value; break;
      case attr::SpaceAfter: margins_[BLBottom] = value; break;
      case attr::PaddingLeft: paddings_[BlLeft] = value; break;
      case attr::PaddingRight: paddings_[BlRight] = value; break;
      case attr::PaddingTop: paddings_[BlTop] = value; break;
      case attr::PaddingBottom: paddings_[BLBottom] = value; break;
      case attr::BorderFlags:
        // The box flag stands for all outer sides, so the rest of the code needs to test only the
        // flags of single sides.
        borderFlags_ = value & kBoxBorderFlag ? kOuterBorderFlags : value;
        // Read only if the style has border flags of its own. Without them this stays 0, and
        // WriteBorders switches off nothing that the base draws.
        if (const TQXTextStyle* base = style_.ABaseStyle()) baseBorderFlags_ = BorderFlagsOf(*base);
        break;
      case attr::IndentFirst:
        if (!options_.ignoreMargins && !options_.ignoreIndentFirst) Declare("text-indent", Length(value));
        break;
      case attr::LineHeight:
        // The value is a percentage: 150 becomes 1.5, or for browsers 1.5 times kUsualLineHeight,
        // because CSS multiplies the font size by this number.
        if (value != 0)
          Declare("line-height", TwoDecimals(value / 100.0 * (options_.forBrowsers ? kUsualLineHeight : 1)));
        break;
      case attr::SpaceBetween:
        if (value != 0) WriteLineHeight(value);
        break;
      case attr::Alignment: DeclareOneOf("text-align", value, {"left", "center", "right", "justify"}); break;
      case attr::VertAlignment: DeclareOneOf("vertical-align", value, {"top", "middle", "bottom"}); break;
      case attr::NextStyle: Declare("mso-style-next", CssString(style_.ANumberToString(value))); break;
      case attr::OpenBaseStyle: Declare("mso-style-parent", CssString(style_.ANumberToString(value))); break;
      default: break;
    }
  }

  // What lines have at least is a word of our own where a browser must not know it.
  void WriteLineHeight(int twips) {
    // Letter sizes are in hundredths of a point, hence the factor for the default, which is in
    // points.
    const int letters = options_.largestLetters > 0
                            ? options_.largestLetters
                            : style_.AGetDefInherited(attr::CharFontSize, Round(QXDefaultFontSize * 100));
    // A negative value is an exact height and is written without its sign. A positive one is a
    // least height, which browsers get only if it is higher than the letters need.
    if (!options_.forBrowsers || twips < 0 || IsHigherThanLetters(twips, letters))
      return Declare("line-height", Length(std::abs(twips)));
    const TQXTextStyle* base = style_.ABaseStyle();
    // Without this the line height from the base's class would still apply in the browser, as it
    // does not know the property below.
    if (base && base->GiverOf({attr::LineHeight, attr::SpaceBetween})) Declare("line-height", "normal");
    Declare("-qx-least-line", Length(twips));
  }

  // The short form needs all four sides, since it would also set a missing one. Otherwise each
  // known side gets its own declaration.
  void WriteSides(const std::string& name, const CssSides& sides, bool mayShorten) {
    const auto& [left, top, right, bottom] = sides;
    if (!left || !top || !right || !bottom) {
      for (TOneBorderType side : {BlLeft, BlRight, BlTop, BLBottom})
        if (sides[side]) Declare(name + std::string(kCssSideNames[side]), Length(*sides[side]));
    } else if (!mayShorten || left != right || top != bottom) {
      // CSS reads four values as top, right, bottom, left. Two values, as in the branch below, are
      // top with bottom, then left with right.
      Declare(name, Length(*top) + ' ' + Length(*right) + ' ' + Length(*bottom) + ' ' + Length(*left));
    } else {
      Declare(name, left == top ? Length(*top) : Length(*top) + ' ' + Length(*left));
    }
  }

  bool IsDrawn(TOneBorderType side) const { return (borderFlags_ & QXBorderCodesOf(side).flag) != 0; }
  // A side without its own value takes that for all sides and so follows it. With a common width
  // of 20, a left width of 30 does not follow.
  bool FollowsAllSides(uint8_t code, uint8_t allCode) const {
    const int all = style_.AGetDef(allCode, 0);
    return style_.AGetDef(code, all) == all;
  }

  // Works from the style's own flags. A side that they leave out, but the base draws, is declared
  // "none"; a side that neither draws is not mentioned.
  void WriteBorders() {
    const bool alike = std::ranges::all_of(kCssOuterSides, [&](TOneBorderType side) {
      const QXBorderCodes codes = QXBorderCodesOf(side);
      return IsDrawn(side) && FollowsAllSides(codes.colour, attr::BorderColor) &&
             FollowsAllSides(codes.width, attr::BorderWidth);
    });
    if (alike) return WriteBorder("border", BlTop);
    for (TOneBorderType side : kCssOuterSides)
      if (IsDrawn(side))
        WriteBorder("border" + std::string(kCssSideNames[side]), side);
      else if (baseBorderFlags_ & QXBorderCodesOf(side).flag)
        Declare("border" + std::string(kCssSideNames[side]) + "-style", "none");
  }

  void WriteBorder(const std::string& name, TOneBorderType side) {
    const int type = style_.AGetBorderType(side);
    // A type outside the table is drawn as the first entry, "solid".
    const std::string_view ofCss = kCssOfLines[type >= 0 && type < kBorderLineCount ? type : 0];
    // Several kinds of line become "double" in CSS, so their width is worked out as for a plain
    // double line.
    const int width =
        CssWidthOfLine(ofCss == "double" ? int{kLineDouble} : type, style_.AGetBorderWidth(side));
    Declare(name + "-style", ofCss);
    // A thinner line is raised to one CSS pixel, so that it does not vanish when browsers cut
    // widths to whole pixels.
    Declare(name + "-width", CssPixels(std::max(width, kPixelOfCss)));
    Declare(name + "-color", QXColorToString(style_.AGetBorderColor(side)));
  }

  const TQXTextStyle& style_;
  const CSSWriting& options_;
  std::string css_;
  // An empty side means that no word set it, which is not the same as 0: a 0 is written out.
  CssSides margins_, paddings_;
  int borderFlags_ = 0;
  int baseBorderFlags_ = 0;  // of the sides that the own flags decide anew
  bool hasBackground_ = false;
};

}  // namespace

// For 12 points the size is 1200, and the limit is 240 twips times kUsualLineHeight. A height
// equal to the limit counts as higher.
bool IsHigherThanLetters(int twips, int size) {
  return twips >= size * kUsualLineHeight * kTwipsPerPoint / 100;
}

// Tries two decimals, then three, and settles for four without a test, as a step there is only
// 0.144 twips. 720 twips stop at 0.5; 240 twips need 0.167, because 0.17 would be read as 245; 2
// twips need 0.0014.
std::string CssInches(int twips) {
  constexpr int kMostDecimals = 4;
  const double inches = static_cast<double>(twips) / kTwipsPerInch;
  int decimals = 2;
  for (double scale = 100; decimals < kMostDecimals; ++decimals, scale *= 10)
    if (std::lround(std::round(inches * scale) / scale * kTwipsPerInch) == twips) break;
  return FormatFixed(inches, decimals) + "in";
}

std::string CssPixels(int twips) {
  return FormatGeneral(static_cast<double>(twips) / kPixelOfCss, 4) + "px";
}

// Escapes are hexadecimal, and the blank after each ends it, so a following letter such as "b" is
// not read as another digit: a'b becomes 'a\27 b'. Bytes are compared unsigned, which lets the
// bytes of non-ASCII characters pass unchanged.
std::string CssString(std::u16string_view text) {
  std::string quoted = "'";
  for (char c : ToUtf8(text)) {
    const auto byte = static_cast<uint8_t>(c);
    if (byte < ' ' || std::string_view("'\"<&\\").find(c) != std::string_view::npos)
      quoted += '\\' + IntToHex(byte, 2) + ' ';
    else
      quoted += c;
  }
  return quoted + '\'';
}

// A CSS name may not start with a digit, nor with a hyphen and a digit, so such a digit is
// escaped: "1a b" becomes "\31 a\20 b". Units above 0x7F pass as they are, surrogates included.
std::u16string CssName(std::u16string_view name) {
  const auto isDigit = [](char16_t c) { return c >= u'0' && c <= u'9'; };
  std::u16string escaped;
  for (size_t i = 0; i < name.size(); ++i) {
    const char16_t c = name[i], folded = FoldAscii(c);
    const bool isFirst = i == 0 || (i == 1 && name[0] == u'-');
    const bool isPlain =
        (folded >= u'a' && folded <= u'z') || c > 0x7F || c == u'_' || c == u'-' || (isDigit(c) && !isFirst);
    escaped += isPlain ? std::u16string(1, c) : FromUtf8('\\' + IntToHex(c, 2) + ' ');
  }
  return escaped;
}

std::u16string TQXTextStyle::AGet_CSS(const CSSWriting& options) const {
  return FromUtf8(CssDeclarations(*this, options).Write());
}

// The hook takes the opposite flag: merging means not clearing first. Without a CSS reader
// installed this throws and leaves the style untouched.
int TQXTextStyle::ASet_CSS(std::u16string_view css, bool merge) {
  if (!QXCSSApplyToTextStyleHook) throw Error("CSS Support not available");
  return QXCSSApplyToTextStyleHook(!merge, *this, css);
}

}  // namespace vexa
