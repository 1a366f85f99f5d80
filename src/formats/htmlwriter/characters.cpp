// Text, and the tags around a run of it: those of styles outermost, then a span, then a font tag.
#include "wordproc/core/basics/characters.h"

#include <algorithm>
#include <utility>

#include "formats/htmlwriter/html_writer.h"
#include "platform/fonts/font_match.h"
#include "platform/fonts/substitutes.h"
#include "platform/fonts/symbol_codes.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/attributes/char_stack.h"
#include "wordproc/core/attributes/css_string.h"
#include "wordproc/core/basics/colours.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/document/headings.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/io/link_look.h"
#include "wordproc/core/io/number_format.h"
#include "wordproc/core/paragraph/ground.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/paragraph/shown_number.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/special_text.h"
#include "wordproc/core/properties/style_sheet.h"

namespace vexa {
namespace {

constexpr int kBlanksOfLeadingTab = 8;
// The tag of a paragraph does not have them, since no word in it could take them back.
constexpr WrtStyle kLinesOfText{afsUnderline, afsStrikeOut, afsDoubleStrikeOut};
constexpr TOneWrtStyle kTaggedStyles[] = {afsUnderline, afsStrikeOut, afsItalic, afsBold, afsSuper, afsSub};
constexpr std::string_view kStyleTagNames[] = {"b", "i", "u", "s", "sup", "sub"};  // as TOneWrtStyle counts
constexpr std::pair<TOneWrtStyle, std::string_view> kTakenBack[] = {
    {afsBold, "font-weight:normal;"},
    {afsItalic, "font-style:normal;"},
    {afsUppercaseStyle, "text-transform:none;"},
    {afsSmallCaps, "font-variant:normal;"}};

// Of a font tag, from 1 to 7; 0 for a size between two of them.
int FontSizeNumber(int hundredthsOfPoints) {
  constexpr std::pair<int, int> kPoints[] = {{0, 8},   {9, 10},  {11, 12}, {13, 16},
                                             {17, 22}, {23, 28}, {29, 255}};
  for (int i = 0; i < std::ssize(kPoints); ++i)
    if (hundredthsOfPoints >= kPoints[i].first * 100 && hundredthsOfPoints <= kPoints[i].second * 100)
      return i + 1;
  return 0;
}

// What its text takes from the paragraph. Those behind the first one of a cell take nothing from it, but the
// blocks of a web page do.
std::optional<int> OfParagraph(const TParagraph& par, uint8_t code) {
  const TParagraph* cell = par.Cell();
  if (!cell || cell == &par || !HasLookOfItsOwn(*cell)) return par.AGetInherited(code);
  TQXCharAttr own;
  par.AGetStyleCharAttr(own);
  return own.Get(code);
}

// Digits that are raised by a distance would become part of the number before them.
WrtStyle StylesOfDistance(const TQXCharAttr& attributes) {
  const auto halfPoints = static_cast<int16_t>(attributes.Value(attr::CharLevel));  // negative: lowered
  if (std::abs(halfPoints) < 2 || attributes.StylesOn().HasAny({afsSuper, afsSub})) return {};
  return halfPoints > 0 ? WrtStyle{afsSuper} : WrtStyle{afsSub};
}

}  // namespace

bool TQXHTMLWriter::WriteChar(char16_t c) {
  if (c == u'\r') return true;
  OpenCharAttrTags();
  const auto writeFixedBlanks = [this](int count) {
    for (int i = 0; i < count; ++i) WriteString(xhtml_ ? "&#160;" : "&nbsp;");
  };
  // Browsers drop a blank behind another one and at the start of a line.
  const bool wouldVanish = writingPosInPar_ == 0 || lastChar_ == u' ' || lastChar_ == u'\n';
  if (c == u'\n')
    WriteString("<br/>");
  else if (c == u'\u00A0' || (c == u' ' && wouldVanish && !htmlOpt.noAutoNBSP))
    writeFixedBlanks(1);
  else if (const std::string room = c == u'\t' ? StyleOfTab() : ""; !room.empty()) {
    WriteString("<span");
    WriteStyleParam(room);
    WriteString(">&#9;</span>");
  } else if (c == u'\t' && writingPosInPar_ == 0)
    writeFixedBlanks(kBlanksOfLeadingTab);
  else
    WriteSigns({&c, 1}, signs_);
  lastChar_ = c;
  return !error_;
}

// To a browser a tab is a blank. Here it leads to where the text behind it starts on our page; empty where
// there is none yet.
std::string TQXHTMLWriter::StyleOfTab() {
  constexpr int kNextToStop = 80, kWidthOfBlank = 60;  // twips
  constexpr std::string_view kFills[] = {"", "dotted", "dotted", "dashed", "solid", "solid", "double", ""};
  if (htmlOpt.dontWriteStyleParam || !runPar_ || runPar_->Has(paprRightToLeft)) return {};
  const TParagraph& par = *runPar_;
  const int pos = writingPosInPar_, resolution = RTFProps().XPixelsPerInch();
  if (par.Has(paprMustReformat) || par.LineCount() == 0 || pos >= std::ssize(par.CharPos())) return {};
  const int line = par.LineOfPos(pos), first = par.Lines()[line].charStart;
  if (pos < first || resolution <= 0) return {};

  const bool isItem = ShownNumbering(par).style != nullptr;  // whose text starts at the indent
  const int origin = line == 0 && !isItem ? IndentsOf(par, nullptr).first.value_or(0) : 0;
  const auto placeOf = [&](int column) {
    return origin +
           MulDiv(par.LineXFromPos(line, column) - par.CharPos()[first].xoff, kTwipsPerInch, resolution);
  };
  const int start = placeOf(pos - first), end = placeOf(pos - first + 1);
  if (end <= start) return {};
  // Its stops are the multiples of one length, counted from the indent, and one that is near is passed over.
  const bool isMultiple = end - start >= kNextToStop && (start >= 0 || end == 0);
  std::string css = isMultiple ? "white-space:pre;tab-size:" + CssLength(end != 0 ? end : -origin)
                               : "padding-left:" + CssLength(std::max(end - start - kWidthOfBlank, 0));
  std::string_view fill;
  if (const TQXTextStyle* giver = TabStopsOf(par)) {
    const int left = IndentsOf(par, ShownNumbering(par).style).left.value_or(0);
    const TabStop stop = giver->TabstopGet(giver->TabstopGetNext(left + start, kMaxTabPosition, end).index);
    fill = kFills[stop.fill];
  }
  if (std::ranges::count(styleTags_, afsUnderline) > 0) fill = "solid";  // browsers draw no line under it
  if (!fill.empty()) css.append(";border-bottom:1px ").append(fill);
  return css + ';';
}

// Most readers of a page have no font of signs, and would see the letters of their codes.
void TQXHTMLWriter::WriteSigns(std::u16string_view text, const SymbolCharacters& signs) {
  for (char16_t c : text) {
    const char32_t sign = signs.Of(c);
    sign == c ? WriteEscaped(c) : WriteEscaped(QXCodePointToString(sign));
  }
}

bool TQXHTMLWriter::WriteHyphen() {
  return WriteString(xhtml_ ? "&#173;" : "&shy;");
}

bool TQXHTMLWriter::UpdateCharAttrEx(uint32_t index, TParagraph* par, int) {
  runAttr_ = index;
  runPar_ = par;
  runIsOpen_ = false;
  return true;
}

bool TQXHTMLWriter::CloseCharAttrTags() {
  CloseFontTags();
  SwitchStyleTags({});
  runIsOpen_ = false;
  return true;
}

void TQXHTMLWriter::OpenCharAttrTags() {
  if (runIsOpen_) return;
  ResumePairs();
  TQXCharAttr attributes = CompletedAttributes();
  if (attributes.StylesOn().Has(afsDoubleStrikeOut)) attributes.DecideStyles({afsStrikeOut}, {afsStrikeOut});
  std::optional<int> font = attributes.Get(attr::CharFont);
  if (!font && runPar_) font = OfParagraph(*runPar_, attr::CharFont);
  signs_ = SymbolCharacters(font ? RTFProps().GetFontName(*font) : u"");
  CloseFontTags();
  SwitchStyleTags(attributes.StylesOn() | StylesOfDistance(attributes));
  // Nothing else would hide what nobody is to see.
  if (!htmlOpt.dontWriteFontParams || attributes.StylesOn().Has(afsHidden)) OpenFontTags(attributes);
  // The size of the run takes back that raised and lowered signs are small. Our reader passes over this tag.
  smallOpen_ = (fontOpen_ || spanOpen_) && attributes.Has(attr::CharFontSize) &&
               attributes.StylesOn().HasAny({afsSuper, afsSub});
  if (smallOpen_) WriteString("<small>");
  runIsOpen_ = true;
}

TQXCharAttr TQXHTMLWriter::CompletedAttributes() const {
  TQXCharAttr attributes = RTFProps().Attributes().GetCharAttr(runAttr_);
  if (const TQXTextStyle* style =
          RTFProps().ParStyles().GetTextStyle(attributes.Value(attr::CharStyleSheet))) {
    TQXCharAttr ofStyle;
    style->AGetCharProps(ofStyle);
    attributes = TQXAttrCache::MergeCharAttr(ofStyle, attributes);
  }
  const TQXCharAttr& standard = RTFDataCollection().ANSITextAttr()->CA();
  TQXCharAttrStack ofPairs(&RTFDataCollection());
  for (const OpenPair& pair : pairs_) {
    if (HasColourOfLinks(*pair.object, RTFDataCollection()))
      attributes.Set(attr::CharColor,
                     RTFProps().AddColor(RTFDataCollection().SpecialTextAttr(qxHyperlink)->TextColor()));
    if (!htmlOpt.dontWriteStyleParam) ofPairs.Handle(pair.object);
  }
  for (uint8_t code : {attr::CharFont, attr::CharFontSize, attr::CharColor, attr::CharBGColor}) {
    // What the style of a span or link says is written there, and must not be covered up.
    const std::optional<int> around = ofPairs.ca.Get(code);
    if (around && attributes.Get(code) == around) attributes.Remove(code);
    if (around || attributes.Has(code) || (htmlOpt.useDefaultFont && code != attr::CharBGColor)) continue;
    // To a browser, the ground of a paragraph's letters would be one of whole lines.
    std::optional<int> value = runPar_ ? OfParagraph(*runPar_, code) : std::nullopt;
    if (value || (value = standard.Get(code))) attributes.Set(code, *value);
  }
  TQXCharAttr ofStyle;
  if (runPar_) {
    runPar_->AGetStyleCharAttr(ofStyle);
    // No class hides anything.
    const WrtStyle written =
        HasLookOfItsOwn(*runPar_) ? WrtStyle{} : ofStyle.StyleMask() - kLinesOfText - WrtStyle{afsHidden};
    attributes.DecideStyles(ofStyle.StyleMask() - written - attributes.StyleMask(), ofStyle.StylesOn());
  }
  // Without the cell itself, those behind it would move up.
  if (runPar_ && runPar_->Has(paprIsTable) && runPar_->Has(paprHidden))
    attributes.DecideStyles({afsHidden}, {afsHidden});
  if (!htmlOpt.useDefaultFont)
    attributes.DecideStyles(standard.StyleMask() - attributes.StyleMask() - ofStyle.StyleMask(),
                            standard.StylesOn());
  return attributes;
}

// What a browser gives the text of a paragraph for its tag and those around it.
WrtStyle TQXHTMLWriter::StylesAround(const TParagraph& par) {
  if (std::exchange(styledPar_, &par) == &par) return stylesAround_;
  WrtStyle decided;
  stylesAround_ = {};
  for (const TParagraph* tag = &par; tag; tag = tag->ParentPar()) {
    TQXCharAttr look;
    HasLookOfItsOwn(*tag) ? tag->AGetCharProps(look, {.useInherited = false}) : tag->AGetStyleCharAttr(look);
    stylesAround_ = stylesAround_ | (look.StylesOn() - decided);
    decided = decided | look.StyleMask();
  }
  return stylesAround_;
}

// What keeps a browser from giving the text of a paragraph what it does not have: headings are bold there,
// and cells hand down their look. The CSS of the paragraph takes back that of its class.
std::string TQXHTMLWriter::CssAgainstTags(const TParagraph& par, std::string_view tag) {
  TQXCharAttr look, ofClass;
  par.AGetStyleCharAttr(look);
  if (const TQXTextStyle* style = par.ABaseStyle()) style->AGetStyleCharAttr(ofClass);
  WrtStyle given = par.ParentPar() ? StylesAround(*par.ParentPar()) : WrtStyle{};
  if (HeadingLevel(FromUtf8(tag)) > 0) given.Add(afsBold);
  const WrtStyle takenBack = given - look.StylesOn() - ofClass.StylesOn();
  std::string css;
  for (const auto& [style, declaration] : kTakenBack)
    if (takenBack.Has(style)) css += declaration;
  return css;
}

// On a dark ground our pages show text without a colour in white. A browser would show it in black.
bool TQXHTMLWriter::NeedsWhiteText(const TQXCharAttr& attributes) const {
  const auto givesColour = [this](const OpenPair& pair) {
    return (pair.object->ObjType() == qxobjHyperlink && !TextHasLook(*pair.object, RTFDataCollection())) ||
           AGetDef(pair.object->Style(), attr::CharColor, 0) != 0;
  };
  if (attributes.Value(attr::CharColor) != 0 || !runPar_ || std::ranges::any_of(pairs_, givesColour))
    return false;
  const int ofRun = attributes.Value(attr::CharBGColor);
  // Without its ground in the page, white text would not be seen.
  const TParagraph* written = htmlOpt.dontWriteStyleParam ? nullptr
                              : opt.noStyles              ? runPar_->Cell()
                                                          : runPar_;
  Colour ground = ofRun > 0 ? RTFProps().GetColor(ofRun) : written ? GroundOf(*written) : kNoColour;
  if (ground == kNoColour) ground = boxGround_;
  if (ground == kNoColour && !htmlOpt.dontWriteStyleParam && BodyExtra.empty())
    ground = RTFDataCollection().state.paper;
  return ground != kNoColour && IsDarkGround(ground);
}

void TQXHTMLWriter::SwitchStyleTags(WrtStyle styles) {
  const auto isOpen = [this](TOneWrtStyle style) { return std::ranges::count(styleTags_, style) > 0; };
  if (std::ranges::all_of(kTaggedStyles,
                          [&](TOneWrtStyle style) { return isOpen(style) == styles.Has(style); }))
    return;
  const auto ends = [&](TOneWrtStyle style) { return !styles.Has(style) || xhtml_ || Stores(soStrictXHTML); };
  for (; std::ranges::any_of(styleTags_, ends); styleTags_.pop_back())
    WriteString(std::string("</").append(kStyleTagNames[styleTags_.back()]) + '>');
  for (TOneWrtStyle style : kTaggedStyles) {
    if (!styles.Has(style) || isOpen(style)) continue;
    WriteString(std::string("<").append(kStyleTagNames[style]) + '>');
    styleTags_.push_back(style);
  }
}

void TQXHTMLWriter::CloseFontTags() {
  if (std::exchange(smallOpen_, false)) WriteString("</small>");
  if (std::exchange(fontOpen_, false)) WriteString("</font>");
  if (std::exchange(spanOpen_, false)) WriteString("</span>");
}

// With what stands in for the font where it is missing, as on our pages: without that word, a browser takes
// one with serifs. Our reader would take it for the font, unless that is a usual one or the word of ours is
// there.
const std::string& TQXHTMLWriter::CssFont(const std::u16string& name) {
  std::string& css = cssFonts_[name];
  if (!css.empty()) return css;
  css = CssString(name);
  const Substitute* usual = FindSubstitute(name);
  const bool isEverywhere = usual && usual->equal[0].starts_with(u"Liberation ");
  if (!isEverywhere && !FindSymbolFont(name))
    css.append(usual && !usual->isRare ? "," : ",'-qx-first',").append(KindOfFamily(name));
  return css;
}

void TQXHTMLWriter::OpenFontTags(const TQXCharAttr& attributes) {
  const auto colourOf = [&](uint8_t code) {
    return QXColorToString(RTFProps().GetColor(attributes.Value(code)));
  };
  const std::optional<int> size = attributes.Get(attr::CharFontSize);
  const std::string colour = NeedsWhiteText(attributes)        ? "white"
                             : attributes.Has(attr::CharColor) ? colourOf(attr::CharColor)
                                                               : "";
  std::u16string font =
      attributes.Has(attr::CharFont) ? RTFProps().GetFontName(attributes.Value(attr::CharFont)) : u"";
  const bool inSpan = htmlOpt.writeSPAN || Stores(soSPANInsteadOfFontTag);

  std::string css;
  if (attributes.Value(attr::CharBGColor) > 0) css = "background-color:" + colourOf(attr::CharBGColor) + ';';
  constexpr std::pair<TOneWrtStyle, std::string_view> kStylesWithoutTag[] = {
      {afsHidden, "visibility:hidden;display:none;"},  // the first alone keeps its room on the page
      {afsUppercaseStyle, "text-transform:uppercase;"},
      {afsLowercaseStyle, "text-transform:lowercase;"},
      {afsSmallCaps, "font-variant:small-caps;"}};
  for (const auto& [style, declaration] : kStylesWithoutTag)
    if (attributes.StylesOn().Has(style)) css += declaration;
  const WrtStyle off = attributes.StyleMask() - attributes.StylesOn();
  if (const WrtStyle takenBack = off.Empty() || !runPar_ || opt.noStyles ? off : StylesAround(*runPar_) & off;
      !takenBack.Empty() && runPar_ && !opt.noStyles) {
    for (const auto& [style, declaration] : kTakenBack)
      if (takenBack.Has(style)) css += declaration;
    if (takenBack.HasAny(kLinesOfText)) {  // of which only our reader knows
      css += "-qx-text-decoration:none";
      if (attributes.StylesOn().Has(afsUnderline)) css += " underline";
      if (attributes.StylesOn().Has(afsStrikeOut)) css += " line-through";
      css += ';';
    }
  }
  if (inSpan) {
    if (font.empty() && htmlOpt.writeAllFontNames) font = DefaultFontName();
    if (!colour.empty()) css += "color:" + colour + ';';
    if (!font.empty()) css += "font-family:" + CssFont(font) + ';';
    if (size) css += "font-size:" + QXFloatToStr(*size / 100.0) + "pt;";
  }
  if ((spanOpen_ = !css.empty())) {
    WriteString("<span");
    WriteStyleParam(css);
    WriteString('>');
  }
  const int sizeNumber = size ? FontSizeNumber(*size) : 0;
  if (!(fontOpen_ = !inSpan && (!font.empty() || sizeNumber > 0 || !colour.empty()))) return;
  WriteString("<font");
  WriteParam("face", font);
  if (sizeNumber > 0) WriteParam("size", IntToStr(sizeNumber));
  WriteParam("color", colour);
  WriteString('>');
}

}  // namespace vexa
