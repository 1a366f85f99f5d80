// The tags of paragraphs, lists and tables.
#include <algorithm>
#include <utility>

#include "formats/htmlwriter/harmless.h"
#include "formats/htmlwriter/html_writer.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/attributes/css_string.h"
#include "wordproc/core/basics/number_text.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/io/lone_cell.h"
#include "wordproc/core/io/number_format.h"
#include "wordproc/core/io/web_frames.h"
#include "wordproc/core/paragraph/frame.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/engine/base/shown_alignment.h"

namespace vexa {
namespace {

constexpr int kNumberLevelIndent = 360;  // twips
constexpr std::string_view kEndOfNumbers = "</ol>";
constexpr std::string_view kBreakBeforeCss = "page-break-before:always;";

// Neither a number nor a sign stands before its items.
bool IsBare(const TQXTextStyle& numbering) {
  if (const int mode = numbering.AGetDefInherited(attr::NumberMode, 0); mode != 0)
    return !IsSymbolNumberMode(mode) && QXNumberText(1, mode).empty();
  return numbering.AGetDefStringProp(attr::NumberTEXT, {}).empty() &&
         numbering.AGetDefStringProp(attr::NumberTEXTB, {}).empty() &&
         numbering.AGetDefStringProp(attr::NumberTEXTA, {}).empty();
}
constexpr std::pair<uint8_t, std::string_view> kPaddingNames[] = {{attr::PaddingLeft, "padding-left:"},
                                                                  {attr::PaddingTop, "padding-top:"},
                                                                  {attr::PaddingRight, "padding-right:"},
                                                                  {attr::PaddingBottom, "padding-bottom:"}};

std::string PixelsOf(int twips) {
  return IntToStr(MulDiv(twips, QXCSSPixelsPerInch, kTwipsPerInch));
}

bool ContinuesColumns(const TParagraph& cell) {
  return cell.Has(paprColMerge) && cell.PrevPar() && cell.IsEmpty();
}

bool ContinuesAnother(const TParagraph& cell) {
  return ContinuesColumns(cell) || (cell.Has(paprRowMerge) && cell.ParentPar()->PrevPar());
}

// The padding that a cell takes from its row or table, or has for all sides. Its class says what its styles
// do.
std::optional<int> SharedPadding(const TParagraph& cell, uint8_t side) {
  const bool ofClass = !cell.AHasAttrib(attr::PaddingAll) && PaddingOf(cell, side);
  return cell.AHasAttrib(side) || ofClass ? std::nullopt : PaddingOfCell(cell, side);
}

// The sides that all cells draw in one colour, where only the last row may add its lower side.
std::optional<int> UniformBorder(const TParagraph& table) {
  std::optional<int> sides, colour;
  for (const TParagraph* row = table.ChildPar(); row; row = row->NextPar()) {
    for (const TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar()) {
      const int flags = cell->AGetDefInherited(attr::BorderFlags, 0);
      if (!sides) sides = flags;
      const bool closes =
          !row->NextPar() && (flags & ~kBottomBorderFlag) == *sides && (flags & kRightBorderFlag);
      if (flags != *sides && !closes) return std::nullopt;
      for (uint8_t code : {attr::BorderColor, attr::BorderColorL, attr::BorderColorR, attr::BorderColorT,
                           attr::BorderColorB}) {
        const std::optional<int> own = row->NextPar() ? std::nullopt : cell->AGet(code);
        if (own && colour && own != colour) return std::nullopt;
        if (own) colour = own;
      }
    }
  }
  return sides.value_or(0);
}

}  // namespace

// In points * 100, of a paragraph or cell that says how high its lines are at least.
int TQXHTMLWriter::LargestLettersIn(const TParagraph& par) const {
  if (LineSpacingOf(par).twips <= 0) return 0;
  int largest = 0;
  for (const TParagraph* inner = &par; inner; inner = inner->NextWithin(&par)) {
    const int usual = inner->AGetDefInherited(attr::CharFontSize, UsualFontSize());
    uint32_t known = kNoCharAttr;
    for (int pos = 0; pos < inner->CharCount(); ++pos)
      if (const uint32_t index = CharAttrIndex(inner->CharAttr(pos)); std::exchange(known, index) != index) {
        const std::optional<int> size = RTFProps().Attributes().GetCharAttr(index).Get(attr::CharFontSize);
        largest = std::max(largest, size.value_or(usual));
      }
  }
  return largest;
}

bool HasLookOfItsOwn(const TParagraph& cell) {
  return cell.Has(paprIsTable) && cell.HasChildren() && cell.CharCount() > 0 && !StandsWithinIndents(cell);
}

bool TQXHTMLWriter::WriteParagraphStart(TParagraph& par, TQXParagraphType type) {
  CloseCharAttrTags();
  SuspendPairs(0);
  if (!open_.empty()) WriteString(std::exchange(open_.back().closesText, {}));
  lastChar_ = 0;
  lastCharAttrIndex_ = kNoCharAttr;
  UpdateCharAttrEx(par.CharCount() == 0 ? CharAttrIndex(par.LoadedCharAttr()) : 0, &par, -1);

  if (type == qxIsHTML_UOL) {
    CloseLists(OuterLists());
    const std::string_view closing = OpenList(par, par.GetNumberStyle());
    open_.push_back({.tag = std::string(closing.substr(2, 2)), .lists = lists_.size(), .isList = true});
  } else if (type == qxIsTable && par.HasChildren()) {
    open_.push_back(StartTable(par));
  } else if (type == qxIsTableRow) {
    open_.push_back(StartRow(par));
  } else if (IsWrittenAsCell(par, range_) && ContinuesAnother(par)) {
    open_.push_back({.lists = lists_.size()});
    ++lockWriting_;
  } else {
    open_.push_back(IsWrittenAsCell(par, range_) ? StartCell(par) : StartText(par));
    // Without it a browser gives an empty paragraph no height.
    const bool hiddenWhenEmpty = TakesNoRoomWhenEmpty(par) && !IsWrittenAsCell(par, range_);
    if (par.IsEmpty() && par.Next() && !hiddenWhenEmpty && !htmlOpt.noAutoNBSP && !Stores(spDontWriteNBSP))
      WriteChar(u'\u00A0');
  }
  return true;
}

bool TQXHTMLWriter::WriteParagraphEnd(TParagraph&, TQXParagraphType, bool) {
  if (open_.empty()) return true;
  CloseCharAttrTags();
  SuspendPairs(0);
  const OpenElement element = std::move(open_.back());
  open_.pop_back();
  WriteString(element.closesText);
  CloseLists(element.lists);
  lastChar_ = 0;
  if (!element.tag.empty()) return WriteString("</" + element.tag + ">\r\n");
  --lockWriting_;
  return true;
}

std::u16string TQXHTMLWriter::ClassName(TParagraph& par, std::optional<TQXCustomTextIORulesType> rule) const {
  const int number = par.Style() != 0 || !rtfData_ ? par.Style() : rtfData_->StyleNr();
  const TQXRTFStyleElement* style = RTFProps().ParStyles().GetStyle(number);
  std::u16string name = style ? style->NameNoSpace() : std::u16string();
  if (!name.empty() && rule && rules && rules->HandleTypes.Has(*rule)) rules->MapName(*rule, name, &par);
  return name;
}

// ---- Lists

namespace {

// Without the number itself; the whole text where that does not come first.
std::u16string EndOfNumber(const TParagraph& par) {
  const NumberText number = par.GetNumberText();
  const int mode = number.style ? number.style->AGetDefInherited(attr::NumberMode, 0) : 0;
  const std::u16string digits = QXNumberText(par.Number(), mode),
                       text(Trim(std::u16string_view(number.text)));
  return text.starts_with(digits) ? text.substr(digits.size()) : text;
}

}  // namespace

// Answers the closing tag.
std::string_view TQXHTMLWriter::OpenList(const TParagraph& par, const TQXTextStyle* numbering) {
  const int bullet = NumberModeOf(qx_bullet);
  const int mode = numbering ? numbering->AGetDefInherited(attr::NumberMode, bullet)
                             : par.AGetDef(attr::NumberMode, bullet);
  const bool counts = mode >= kNumberDecimal && mode <= kNumberLowerLetter;
  const bool isBare = numbering && IsBare(*numbering);
  if (mode == bullet || mode == NumberModeOf(qx_circle) || isBare || (htmlOpt.dontWriteListType && !counts)) {
    // Wingdings and its like are drawn by no browser, and have a usual bullet there.
    const NumberText sign = numbering && mode == bullet ? par.GetNumberText() : NumberText{};
    const std::u16string text(Trim(std::u16string_view(sign.text)));
    if (!htmlOpt.dontWriteListType && !text.empty() && text != u"\u2022" &&
        numbering->AGetFontName().empty()) {
      WriteString("<ul");
      WriteStyleParam("list-style-type:" + CssString(text + u' ') + ';');
      WriteString('>');
      return "</ul>\r\n";
    }
    WriteString(htmlOpt.dontWriteListType ? "<ul>\r\n"
                : isBare                  ? "<ul style=\"list-style-type:none;\">"
                : mode == bullet          ? "<ul style=\"list-style-type:disc;\">"
                                          : "<ul style=\"list-style-type:circle;\">");
    return "</ul>\r\n";
  }
  WriteString("<ol");
  if (!htmlOpt.dontWriteListType)
    WriteParam("type", std::string_view("1IiAa").substr(counts ? mode - 1 : 0, 1));
  // A list goes on counting behind the paragraphs that interrupt it.
  if (par.Number() > 1) WriteParam("start", IntToStr(par.Number()));
  if (!htmlOpt.dontWriteListType && !htmlOpt.dontWriteStyleParam && EndOfNumber(par) == u".")
    WriteStyleParam("-qx-behind-numbers:'.';");
  WriteString(htmlOpt.dontWriteListType ? ">\r\n" : ">");
  return kEndOfNumbers;
}

void TQXHTMLWriter::CloseLists(size_t staying) {
  for (; lists_.size() > staying; lists_.pop_back()) WriteString(lists_.back().closedTag);
}

// A deeper level leaves the list around it open.
void TQXHTMLWriter::ArrangeLists(const TParagraph& par, const TQXTextStyle* numbering, int group, int level) {
  const auto isOwn = [&](const TQXHTNumberRef& list) {
    return list.numStyle == numbering && list.numLevel == level;
  };
  while (lists_.size() > OuterLists() && !isOwn(lists_.back()) &&
         (!numbering || group != lists_.back().numGroup || level <= lists_.back().numLevel))
    CloseLists(lists_.size() - 1);
  if (numbering && (lists_.size() <= OuterLists() || !isOwn(lists_.back())))
    lists_.push_back({numbering, group, level, OpenList(par, numbering), par.Number()});
}

// ---- Paragraphs

TQXHTMLWriter::OpenElement TQXHTMLWriter::StartText(TParagraph& par) {
  const std::u16string className = ClassName(par, qxwriteruleStyle), ofStyle = SelectorOf(className).element;
  const std::u16string tag = IsTextBlockTag(ofStyle) ? ofStyle : par.AClass();

  const bool inList = !open_.empty() && open_.back().isList;
  const NumberingInfo numbering = inList || htmlOpt.writeNumbers ? NumberingInfo{} : par.GetNumberStyleEx();
  // The levels of items from web pages count numbered lists alone. Their indent tells how deep they lie.
  const int group = numbering.element ? std::max(numbering.element->Group(), 0) : 0;
  const bool isSimple = numbering.element && group == 0;
  ArrangeLists(par, numbering.style, group,
               isSimple ? std::max(numbering.level, par.AGetDef(attr::IndentLeft, 0) / kNumberLevelIndent)
                        : numbering.level);
  const bool isItem =
      numbering.style || (par.ParagraphType() == qxIsHTML_LI && (inList || !htmlOpt.writeNumbers));
  OpenElement element{.tag = isItem                ? "li"
                             : IsTextBlockTag(tag) ? ToUtf8(FoldAscii(tag))
                                                   : "div",
                      .lists = lists_.size()};
  // A browser ends a "p" at the first block inside it.
  if (element.tag == "p" && par.HasChildren()) element.tag = "div";

  WriteString('<' + element.tag);
  // A list can count anew without a paragraph between its items.
  if (numbering.style && !lists_.empty() && lists_.back().closedTag == kEndOfNumbers && par.Number() > 0) {
    if (par.Number() != lists_.back().next) WriteParam("value", IntToStr(par.Number()));
    lists_.back().next = par.Number() + 1;
  }
  if (!opt.noStyles)
    WriteTextAttributes(par, className, element.tag, isItem ? MarkOfItem(par, group > 0) : std::string());
  WriteString('>');
  if (htmlOpt.writeNumbers && !inList) WriteNumberText(par);
  return element;
}

// Paragraphs that follow each other in one frame: browsers draw a frame for each, and leave the room between
// them open. Null for all others.
std::unique_ptr<TQXTextStyle> TQXHTMLWriter::LookInFrame(const TParagraph& par) const {
  const FrameRun run = FrameRunOf(par);
  const bool beganBefore = run.beganBefore && &par != range_.startPar,
             goesOn = run.goesOn && &par != range_.endPar;
  if (!beganBefore && !goesOn) return nullptr;
  auto look = std::make_unique<TQXTextStyle>(&RTFProps());
  look->TakeLook(par);
  int sides = BorderFlagsOf(par);
  if (sides & kBoxBorderFlag) sides = kOuterBorderFlags;
  const auto join = [&](TOneBorderType side, uint8_t room, uint8_t padding) {
    sides &= ~static_cast<int>(QXBorderCodesOf(side).flag);
    look->ASet(padding, PaddingOf(par)[side] + par.AGetDefInherited(room, 0));
    look->ASet(room, 0);
  };
  if (beganBefore) join(BlTop, attr::SpaceBefore, attr::PaddingTop);
  if (goesOn) join(BLBottom, attr::SpaceAfter, attr::PaddingBottom);
  look->ASet(attr::BorderFlags, sides);
  return look;
}

void TQXHTMLWriter::WriteTextAttributes(TParagraph& par, std::u16string_view className, std::string_view tag,
                                        std::string_view moreCss) {
  WriteClassAttribute(className, tag);
  const bool numberInText = htmlOpt.writeNumbers && par.GetNumberStyle();
  const std::unique_ptr<TQXTextStyle> inFrame = par.Cell() ? nullptr : LookInFrame(par);
  std::string css = Css(inFrame ? *inFrame : par,
                        {.addBorderProps = !par.Cell(),
                         .ignoreMargins = tag == "li",
                         .ignoreIndentFirst = numberInText,
                         .basisIndent = numberInText ? par.NumberingLevel() * kNumberLevelIndent : 0,
                         .largestLetters = LargestLettersIn(par)});
  if (par.CharCount() == 0 && !htmlOpt.dontWriteFontParams) {
    const TQXCharAttr& mark = RTFProps().Attributes().GetCharAttr(par.LoadedCharAttr());
    if (mark.Has(attr::CharFont) && !par.AHasAttrib(attr::CharFont))
      css += "font-family:" + CssString(RTFProps().GetFontName(mark.Value(attr::CharFont))) + ';';
    if (mark.Has(attr::CharFontSize) && !par.AHasAttrib(attr::CharFontSize))
      css += "font-size:" + QXFloatToStr(mark.Value(attr::CharFontSize) / 100.0) + "pt;";
  }
  if (par.Cell() ? par.Has(paprNewPage) : AsksForNewPage(par)) css += kBreakBeforeCss;
  // The class may give it lines that are too low for letters of its own.
  if (const int least = par.AHasAttrib(attr::SpaceBetween) ? 0 : LineSpacingOf(par).twips;
      least > 0 && !IsHigherThanLetters(least, LargestLettersIn(par)) &&
      IsHigherThanLetters(least, par.AGetDefInherited(attr::CharFontSize, UsualFontSize())))
    css += "line-height:normal;-qx-least-line:" + CssLength(least) + ';';
  css += moreCss;
  css += WriteDirection(par);

  constexpr std::string_view kAlignments[] = {"left", "center", "right", "justify"};
  const int alignment = par.AGetDef(attr::Alignment, -1);
  if (!htmlOpt.dontWriteStyleParam)
    WriteStyleParam(css);
  else if (alignment >= 0 && alignment < std::ssize(kAlignments))
    WriteBareParam("align", kAlignments[alignment]);
  WriteParam("name", par.Name());
}

// Browsers count each level for itself, with a dot behind it. For "2.1." and "(a)" the item has a sign of its
// own. The "1)" of a simple list is what its reader makes of any number.
std::string TQXHTMLWriter::MarkOfItem(const TParagraph& par, bool isOfGroup) const {
  if (htmlOpt.dontWriteListType || par.Number() == 0 || lists_.empty() ||
      lists_.back().closedTag != kEndOfNumbers)
    return {};
  const std::u16string text(Trim(std::u16string_view(par.GetNumberText().text))), end = EndOfNumber(par);
  if (text.empty() || end == u"." || (end == u")" && !isOfGroup)) return {};
  return "list-style-type:" + CssString(text + u' ') + ';';
}

// Returns the alignment that it brings, which a browser would not give.
std::string TQXHTMLWriter::WriteDirection(const TParagraph& par) {
  const bool isRight = par.Has(paprRightToLeft);
  const TParagraph* cell = par.Cell();
  if (isRight)
    WriteParam("dir", "rtl");
  else if (cell && cell != &par && cell->Has(paprRightToLeft) && !HasLookOfItsOwn(*cell))
    WriteParam("dir", "ltr");
  const int shown = ShownAlignment(par);
  return isRight && shown == kAlignedRight && par.AGetDefInherited(attr::Alignment, kAlignedRight) != shown
             ? "text-align:right;"
             : "";
}

void TQXHTMLWriter::WriteNumberText(const TParagraph& par) {
  const NumberText number = par.GetNumberText();
  if (number.text.empty()) return;
  const std::u16string font = number.style ? number.style->AGetFontName() : std::u16string();
  if (!font.empty()) {
    WriteString("<span");
    WriteStyleParam("font-family:" + CssString(font));
    WriteString('>');
  }
  WriteSigns(number.text + u'\t', SymbolCharacters(font));
  if (!font.empty()) WriteString("</span>");
}

// ---- Tables

TQXHTMLWriter::OpenElement TQXHTMLWriter::StartTable(TParagraph& table) {
  CloseLists(OuterLists());
  OpenElement element{.tag = "table", .lists = lists_.size()};
  for (const TParagraph* row = table.ChildPar(); row; row = row->NextPar())
    element.maxCol = std::max(element.maxCol, row->ChildrenCount());
  if (table.ChildPar() && !FitsItsText(table))
    element.widths = std::make_shared<const SavedWidths>(*table.ChildPar());

  WriteString("<table");
  WriteClassAttribute(ClassName(table, qxreadruleStyle), "table");
  std::string css = Css(table, {.addBorderProps = true});
  if (css.empty())
    css = "padding:0px;margin:0px;";
  else if (css.find("padding") != css.npos)
    css += "padding:0;";  // its cells have it, and a browser would set them off from the frame
  if (const auto margin = table.AGet(attr::BoxMarginLeft)) css += "margin-left:" + CssLength(*margin) + ';';
  if (const int place = AlignmentOfBox(table.AGetDef(attr::Box_Align, 0)); place != 0) {
    // Margins hold against the parameter, which at the right would let text stand beside the table.
    WriteParam("align", place == kAlignedCentre ? "center" : "right");
    css += place == kAlignedCentre ? "margin-left:auto;margin-right:auto;" : "margin-left:auto;float:none;";
  }
  if (table.Has(paprNewPage)) css += kBreakBeforeCss;
  if (!xhtml_) WriteString(" cellpadding=\"0\" cellspacing=\"0\"");
  if (const std::optional<int> sides = htmlOpt.writeBorderAsStyle ? std::nullopt : UniformBorder(table)) {
    WriteBareParam("border", *sides < 1 ? "0" : "1");
    element.dontWriteCellBrd = true;
  }

  const int twips = table.AGetDef(attr::BoxWidth, 0), share = table.AGetDef(attr::BoxWidth_PC, 0);
  const std::string percent = IntToStr(share > 0 ? share / 100 : 100) + '%';
  // One from a web page that names no width is as wide as its text.
  const bool byText = twips <= 0 && share <= 0 && FitsItsText(table);
  if (!byText && (htmlOpt.dontWriteStyleParam || (twips <= 0 && share <= 0)))
    WriteParam("width", twips > 0 ? PixelsOf(twips) : percent);
  else if (!byText)
    css += "width:" + (twips > 0 ? CssLength(twips) : percent) + ';';
  if (!htmlOpt.dontWriteStyleParam) WriteStyleParam(css);
  WriteParam("name", table.Name());
  WriteString('>');
  return element;
}

void TQXHTMLWriter::WriteVerticalAlignment(int alignment) {
  constexpr std::string_view kNames[] = {"top", "middle", "bottom", "middle"};
  if (alignment >= 0 && alignment < std::ssize(kNames)) WriteParam("valign", kNames[alignment]);
}

TQXHTMLWriter::OpenElement TQXHTMLWriter::StartRow(TParagraph& row) {
  const OpenElement table = open_.empty() ? OpenElement{} : open_.back();
  WriteString("<tr");
  WriteClassAttribute(ClassName(row, std::nullopt), "tr");
  WriteVerticalAlignment(row.AGetDef(attr::VertAlignment, 0));
  std::string css = Css(row, {.addBorderProps = !table.dontWriteCellBrd});
  if (row.Has(paprNewPage)) css += kBreakBeforeCss;
  if (const int least = row.AGetDefInherited(attr::BoxMinHeight, 0); least > 0)
    htmlOpt.dontWriteStyleParam ? WriteParam("height", PixelsOf(least))
                                : void(css += "height:" + CssLength(least) + ';');
  if (!htmlOpt.dontWriteStyleParam) WriteStyleParam(css);
  WriteParam("name", row.Name());
  WriteString('>');
  return {.tag = "tr",
          .lists = lists_.size(),
          .cells = std::make_shared<const std::vector<SavedCell>>(CellsOf(row, table)),
          .dontWriteCellBrd = table.dontWriteCellBrd};
}

// A web page says again what it said, and its rows share their columns anyway. The last cell stretches over
// those that its row lacks.
std::vector<SavedCell> TQXHTMLWriter::CellsOf(const TParagraph& row, const OpenElement& table) {
  if (table.widths) return table.widths->CellsOf(row);
  std::vector<SavedCell> cells;
  for (const TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar()) {
    const int twips = cell->AGetDef(attr::COLWIDTH, 0), share = cell->AGetDef(attr::COLWIDTH_PC, 0);
    const bool hasWidth = twips > 0 || share > 0;
    cells.push_back({.cell = cell,
                     .twips = hasWidth ? std::max(twips, 0) : cell->IsWidthTw(),
                     .share = twips > 0 ? 0 : std::max(share, 0),
                     .hasWidth = hasWidth});
  }
  if (!cells.empty()) cells.back().columns += std::max<int>(table.maxCol - std::ssize(cells), 0);
  return cells;
}

void TQXHTMLWriter::WriteCellWidth(std::span<const SavedCell> parts, std::string& css) {
  int64_t twips = 0, share = 0;
  for (const SavedCell& part : parts) {
    if (part.hasWidth || htmlOpt.writeAllColWidths) twips += part.twips;
    share += part.share;
  }
  if (twips <= 0 && share <= 0) return;
  const int width = static_cast<int>(std::min<int64_t>(twips, INT32_MAX));
  const std::string percent = FormatGeneral(static_cast<double>(share) / 100, 4) + '%';
  if (htmlOpt.dontWriteStyleParam || htmlOpt.useSTDWidthHeight)
    WriteParam("width", share > 0 ? percent : PixelsOf(width));
  else
    css += "width:" + (share > 0 ? percent : CssLength(width)) + ';';
}

// Of a cell with more paragraphs, what belongs to the first alone: a browser ignores the margins of a cell,
// and gives the rest to all that is in it.
std::string TQXHTMLWriter::TakeLookOfText(const TParagraph& cell, TQXTextStyle& look) const {
  if (!HasLookOfItsOwn(cell) || opt.noStyles || htmlOpt.dontWriteStyleParam || cell.GetNumberStyle())
    return {};
  TQXTextStyle ofText(&RTFProps());
  for (uint8_t code = attr::kFirstPar; code <= attr::kLastLayout; ++code) {
    const AttrOwner owner = attr::OwnerOf(code);
    if (owner != AttrOwner::Lines && owner != AttrOwner::Margins) continue;
    if (const std::optional<int> value = cell.AGetInherited(code); value.value_or(0) != 0)
      ofText.ASet(code, *value);
    look.ADel(code);
  }
  return Css(ofText, {.largestLetters = LargestLettersIn(cell)});
}

TQXHTMLWriter::OpenElement TQXHTMLWriter::StartCell(TParagraph& cell) {
  const OpenElement row = open_.empty() ? OpenElement{} : open_.back();
  int columns = 1;
  const TParagraph* next = cell.NextPar();
  for (; next && ContinuesColumns(*next); next = next->NextPar()) ++columns;

  WriteString("<td");
  TQXTextStyle look(&RTFProps());
  look.TakeLook(cell);
  // All text in the cell would take it.
  if (cell.CharCount() == 0 && cell.HasChildren()) look.ADelAllIn({attr::LineHeight, attr::SpaceBetween});
  const std::string ofText = TakeLookOfText(cell, look);
  std::string css =
      Css(look, {.addBorderProps = !row.dontWriteCellBrd, .largestLetters = LargestLettersIn(cell)});
  // A browser pays no heed to the padding of a row.
  for (const auto& [side, name] : kPaddingNames)
    if (const std::optional<int> twips = SharedPadding(cell, side); twips > 0)
      css.append(name).append(CssLength(*twips)) += ';';
  if (row.cells) {
    const auto own =
        std::ranges::find(row.cells->begin() + row.passedCells, row.cells->end(), &cell, &SavedCell::cell);
    const std::span<const SavedCell> parts(own, std::min<size_t>(columns, row.cells->end() - own));
    open_.back().passedCells = own - row.cells->begin();
    WriteCellWidth(parts, css);
    columns = 0;
    for (const SavedCell& part : parts) columns += part.columns;
  }
  if (columns > 1) WriteParam("colspan", IntToStr(columns));
  WriteVerticalAlignment(cell.AGetDef(attr::VertAlignment, -1));
  if (const int below = cell.RowSpan(); below > 0) WriteParam("rowspan", IntToStr(below + 1));
  const bool isTextApart = HasLookOfItsOwn(cell) && (!ofText.empty() || cell.Has(paprRightToLeft));
  if (cell.CharCount() > 0 && !isTextApart) css += WriteDirection(cell);
  if (!htmlOpt.dontWriteStyleParam) WriteStyleParam(css);
  if (!HasLookOfItsOwn(cell)) WriteClassAttribute(ClassName(cell, qxreadruleStyle), "td");
  WriteParam("name", cell.Name());
  WriteString('>');

  OpenElement element{.tag = "td", .lists = lists_.size()};
  if (htmlOpt.writeNumbers) {
    WriteNumberText(cell);
  } else if (const NumberingInfo numbering = cell.GetNumberStyleEx(); numbering.style) {
    lists_.push_back({numbering.style, 0, numbering.level, OpenList(cell, numbering.style)});
    WriteString("<li>");
    element.closesText = "</li>";
  } else if (isTextApart) {
    WriteString("<div");
    const std::string aligned = WriteDirection(cell);
    WriteStyleParam(ofText + aligned);
    WriteString('>');
    element.closesText = "</div>";
  }
  return element;
}

}  // namespace vexa
