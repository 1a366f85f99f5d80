// The tags of tables.
#include <algorithm>
#include <utility>

#include "formats/htmlwriter/html_writer.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/io/number_format.h"
#include "wordproc/core/io/web_frames.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/paragraph/shown_number.h"
#include "wordproc/core/paragraph/text_paragraph.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/tables/turned_sides.h"

namespace vexa {
namespace {

constexpr std::pair<uint8_t, std::string_view> kPaddingNames[] = {{attr::PaddingLeft, "padding-left:"},
                                                                  {attr::PaddingTop, "padding-top:"},
                                                                  {attr::PaddingRight, "padding-right:"},
                                                                  {attr::PaddingBottom, "padding-bottom:"}};

std::string PixelsOf(int twips) {
  return IntToStr(MulDiv(twips, QXCSSPixelsPerInch, kTwipsPerInch));
}

// Neighbours share their lines, and those behind a merged cell stand at the last one that it covers.
void TakeLine(TOneBorderType side, const TParagraph& last, TQXTextStyle& look) {
  const QXBorderCodes codes = QXBorderCodesOf(side);
  if (BorderFlagsOf(look) & codes.flag || !(BorderFlagsOf(last) & codes.flag)) return;
  if (const TQXTextStyle* lines = look.GiverOf({attr::BorderFlags}); lines != &look)
    look.AMerge(lines, false, attr::kFirstBorder, attr::BorderFlags);
  look.ASet(codes.type, last.AGetBorderType(side));
  look.ASet(codes.width, last.AGetBorderWidth(side));
  look.ASetColor(codes.colour, last.AGetBorderColor(side));
  look.ASetAdd(attr::BorderFlags, codes.flag);
}

bool ContinuesColumns(const TParagraph& cell) {
  return cell.Has(paprColMerge) && cell.PrevPar() && cell.IsEmpty();
}

// The padding that a cell takes from its row or table, for a side of the page.
std::optional<int> SharedPadding(const TParagraph& cell, uint8_t side) {
  if (const bool isLeft = side == attr::PaddingLeft;
      cell.ParentPar()->Has(paprRightToLeft) && (isLeft || side == attr::PaddingRight))
    side = isLeft ? attr::PaddingRight : attr::PaddingLeft;
  return PaddingOf(cell, side) ? std::nullopt : PaddingOfCell(cell, side);
}

// Its cells have it.
std::unique_ptr<TQXTextStyle> WithoutSharedPadding(const TParagraph& par) {
  auto look = std::make_unique<TQXTextStyle>(par.RTFProps());
  look->TakeLook(par);
  look->ADel(attr::PaddingAll);
  return look;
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

bool ContinuesAnother(const TParagraph& cell) {
  return ContinuesColumns(cell) || (cell.Has(paprRowMerge) && cell.ParentPar()->PrevPar());
}

bool HasLookOfItsOwn(const TParagraph& cell) {
  return cell.Has(paprIsTable) && cell.HasChildren() && cell.CharCount() > 0 && !StandsWithinIndents(cell);
}

TQXHTMLWriter::OpenElement TQXHTMLWriter::StartTable(TParagraph& table) {
  CloseLists(OuterLists());
  OpenElement element{.tag = "table", .lists = lists_.size()};
  for (const TParagraph* row = table.ChildPar(); row; row = row->NextPar())
    element.maxCol = std::max(element.maxCol, row->ChildrenCount());
  if (table.ChildPar() && !FitsItsText(table))
    element.widths = std::make_shared<const SavedWidths>(*table.ChildPar());

  const bool runsToLeft = table.ChildPar() && table.ChildPar()->Has(paprRightToLeft);
  WriteString("<table");
  if (runsToLeft) WriteParam("dir", "rtl");
  WriteClassAttribute(ClassName(table, qxreadruleStyle), "table");
  // Only cells draw lines on our pages, and neighbours share them.
  std::string css = Css(*WithoutSharedPadding(table), {});
  if (css.empty())
    css = "padding:0px;margin:0px;";
  else if (css.find("padding") != css.npos)
    css += "padding:0;";  // its cells have it, and a browser would set them off from the frame
  const int left = table.AGetDef(attr::BoxMarginLeft, 0);
  const int right = StandsWithinIndents(table) ? table.AGetDef(attr::BoxMarginRight, 0) : 0;
  const std::string atLeft = "margin-left:", atRight = "margin-right:";
  if (table.AHasAttrib(attr::BoxMarginLeft)) css += (runsToLeft ? atRight : atLeft) + CssLength(left) + ';';
  if (right != 0) css += (runsToLeft ? atLeft : atRight) + CssLength(right) + ';';
  if (const int place = AlignmentOfBox(table.AGetDef(attr::Box_Align, 0)); place != 0) {
    // Margins hold against the parameter, which at the right would let text stand beside the table.
    WriteParam("align", place == kAlignedCentre ? "center" : "right");
    css += place == kAlignedCentre ? "margin-left:auto;margin-right:auto;" : "margin-left:auto;float:none;";
  } else if (runsToLeft) {
    css += "margin-left:auto;";
  }
  css += "border-collapse:collapse;";
  if (table.Has(paprNewPage)) css += kBreakBeforeCss;
  css += ClearCss(table);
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
  // To a browser, a share is one of the room with the margins. Who cannot reckon keeps the one before.
  if (twips <= 0 && share > 0 && left + right > 0 && StandsWithinIndents(table))
    css += "width:calc(" + percent + " - " + CssLength(MulDiv(left + right, share, kWholeWidthPC)) + ");";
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
  // The columns stand as the table says. Its text says itself where it runs to the left.
  if (row.Has(paprRightToLeft)) WriteParam("dir", "ltr");
  WriteClassAttribute(ClassName(row, std::nullopt), "tr");
  WriteVerticalAlignment(row.AGetDef(attr::VertAlignment, 0));
  std::string css = Css(*WithoutSharedPadding(row), {});
  if (row.Has(paprNewPage)) css += kBreakBeforeCss;
  if (IsHiddenRow(&row)) css += kHiddenCss;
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

// What belongs to the first paragraph of a cell alone: a browser ignores the margins of a cell, and gives the
// rest to all that is in it.
std::string TQXHTMLWriter::TakeLookOfText(const TParagraph& cell, TQXTextStyle& look) const {
  const bool isOneOfMany = HasLookOfItsOwn(cell);
  if (opt.noStyles || htmlOpt.dontWriteStyleParam || cell.CharCount() == 0 ||
      (cell.HasChildren() && !isOneOfMany) || (ShownNumbering(cell).style && !PlacesItem(cell)))
    return {};
  TQXTextStyle ofText(&RTFProps());
  for (uint8_t code = attr::kFirstPar; code <= attr::kLastLayout; ++code) {
    const AttrOwner owner = attr::OwnerOf(code);
    if (owner != AttrOwner::Margins && !(owner == AttrOwner::Lines && isOneOfMany)) continue;
    if (const std::optional<int> value = cell.AGetInherited(code); value.value_or(0) != 0)
      ofText.ASet(code, *value);
    look.ADel(code);
  }
  return Css(ofText, {.largestLetters = LargestLettersIn(cell)});
}

TQXHTMLWriter::OpenElement TQXHTMLWriter::StartCell(TParagraph& cell) {
  const OpenElement row = open_.empty() ? OpenElement{} : open_.back();
  int columns = 1;
  const TParagraph* last = &cell;
  for (; last->NextPar() && ContinuesColumns(*last->NextPar()); last = last->NextPar()) ++columns;

  WriteString("<td");
  // A browser would show a "th" in a look of its own.
  if (cell.IsHeaderCell()) WriteParam("scope", cell.HeadsRow() ? "row" : "col");
  TQXTextStyle look(&RTFProps());
  look.TakeLook(cell);
  TakeLine(BlRight, *last, look);
  if (const TParagraph* lowest = cell.EndSpanV()) TakeLine(BLBottom, *lowest, look);
  // All text in the cell would take it.
  if (cell.CharCount() == 0 && cell.HasChildren()) look.ADelAllIn({attr::LineHeight, attr::SpaceBetween});
  if (cell.ParentPar()->Has(paprRightToLeft)) SwapLeftAndRight(look);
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
  const bool isTextApart = !ofText.empty() || (HasLookOfItsOwn(cell) && cell.Has(paprRightToLeft));
  if (cell.CharCount() > 0 && !isTextApart) css += WriteDirection(cell);
  if (!htmlOpt.dontWriteStyleParam) WriteStyleParam(css);
  if (!HasLookOfItsOwn(cell)) WriteClassAttribute(ClassName(cell, qxreadruleStyle), "td");
  WriteParam("name", cell.Name());
  WriteString('>');

  OpenElement element{.tag = "td", .lists = lists_.size()};
  if (htmlOpt.writeNumbers) {
    WriteNumberText(cell);
  } else if (const NumberingInfo numbering = ShownNumbering(cell); numbering.style) {
    const bool placed = PlacesItem(cell);
    BeginList(cell, numbering.style, 0, numbering.level);
    lists_.back().next = cell.Number() + 1;
    WriteString("<li");
    if (placed)
      WriteStyleParam(ofText + PlaceOfItem(cell) +
                      MarkOfItem(cell, numbering.element && numbering.element->Group() > 0));
    WriteString('>');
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

// The text of the cells below follows that of the one that they are merged with, as on the page.
void TQXHTMLWriter::WriteTextOfMergedCells(const TParagraph& cell) {
  if (lockWriting_ > 0 || cell.RowSpan() <= 0) return;
  for (TParagraph* below = cell.RowNext(); below && below->Has(paprRowMerge); below = below->RowNext()) {
    if (below->IsEmpty() || (save.onlySelection && !below->Has(paprCellIsSelected))) continue;
    TParagraph& last = below->LastChild() ? *below->LastChild() : *below;
    const Restored range(range_, {below, 0, &last, last.CharCount()});
    const Restored outerElements(open_, {OpenElement{.lists = lists_.size()}});
    WriteParagraphs();
    CloseLists(OuterLists());
  }
}

}  // namespace vexa
