// Tables. A cell that spans columns or rows is followed by empty cells in all the places that it covers.
#include <algorithm>
#include <utility>

#include "formats/html/reading.h"
#include "platform/runtime/limits.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/paragraph/ground.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/tables/turned_sides.h"

namespace vexa::html {
namespace {

constexpr int kMostSpannedColumns = 100;
constexpr int kTableRepairStatus = 20;
constexpr int kMostRoomBetweenCells = 300;  // twips
constexpr int kStandardPadding = 30;        // twips; as far as a browser keeps the texts of two cells apart
constexpr int kLevelsOfTable = 4;           // itself, its rows, their cells and their paragraphs

void SetExtent(TParagraph& par, Extent extent, uint8_t absolute, uint8_t relative) {
  if (extent.number <= 0) return;
  par.ASet(extent.percent ? relative : absolute,
           extent.percent ? std::min(extent.number, 100) * 100 : TwipsOfPixels(extent.number));
}

bool IsOfSpan(const TParagraph& cell) {
  return cell.Has(paprColMerge) || (cell.NextPar() && cell.NextPar()->Has(paprColMerge));
}

const TParagraph* CellAbove(const TParagraph& cell) {
  const TParagraph* row = cell.ParentPar();
  return row->PrevPar() ? row->PrevPar()->Children(row->ChildrenCount() - 1) : nullptr;
}

bool HasWidth(const TParagraph& cell) {
  return cell.AHasAttrib(attr::COLWIDTH) || cell.AHasAttrib(attr::COLWIDTH_PC);
}

// Other programs lay out each row by itself, so columns only line up there when every cell has its width. How
// that of a span divides is for the text to say. For a row's last cell.
void TakeWidthFromAbove(TParagraph& cell) {
  if (const TParagraph* above = CellAbove(cell); above && !HasWidth(cell) && !IsOfSpan(*above))
    cell.AMerge(above, true, attr::COLWIDTH_PC, attr::COLWIDTH);
}

void TakeWidthsFromBelow(TParagraph& table) {
  for (TParagraph* row = table.LastChild(); row && row->PrevPar(); row = row->PrevPar()) {
    TParagraph* above = row->PrevPar()->ChildPar();
    for (const TParagraph* cell = row->ChildPar(); cell && above;
         cell = cell->NextPar(), above = above->NextPar())
      if (!HasWidth(*above) && !IsOfSpan(*cell)) above->AMerge(cell, true, attr::COLWIDTH_PC, attr::COLWIDTH);
  }
}

void TakeBorder(const TQXTextStyle& from, TParagraph& cell, TOneBorderType side) {
  const QXBorderCodes codes = QXBorderCodesOf(side), all = QXBorderCodesOf(BLBox);
  if (!(from.AGetDef(attr::BorderFlags, 0) & codes.flag) || (cell.AGetDef(attr::BorderFlags, 0) & codes.flag))
    return;
  cell.ASetAdd(attr::BorderFlags, codes.flag);
  for (const auto code : {&QXBorderCodes::type, &QXBorderCodes::width, &QXBorderCodes::colour})
    cell.ASet(codes.*code, from.AGetDef(codes.*code, from.AGetDef(all.*code, 0)));
}

// Only cells draw borders, so those at the edge draw the ones of their row and table.
void HandBordersToCells(const TParagraph& table) {
  for (const TParagraph* row = table.ChildPar(); row; row = row->NextPar()) {
    for (const TParagraph* from : {row, &table}) {
      if (!from->AHasAttrib(attr::BorderFlags)) continue;
      TakeBorder(*from, *row->ChildPar(), BlLeft);
      for (TParagraph* cell = row->LastChild(); cell;
           cell = cell->Has(paprColMerge) ? cell->PrevPar() : nullptr)
        TakeBorder(*from, *cell, BlRight);
      for (TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar()) {
        if (from == row || !row->PrevPar()) TakeBorder(*from, *cell, BlTop);
        if (from == row || !row->NextPar()) TakeBorder(*from, *cell, BLBottom);
      }
    }
  }
}

// Between coloured cells one sees the table, which old pages give the colour of their lines.
void DrawRoomBetweenCells(const TParagraph& table, Colour paper) {
  const int room = std::min(table.AGetDef(attr::paresE, 0), kMostRoomBetweenCells);
  if (room <= 0) return;
  std::vector<TParagraph*> cells;
  for (const TParagraph* row = table.ChildPar(); row; row = row->NextPar())
    for (TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar()) cells.push_back(cell);
  if (std::ranges::any_of(cells, [](const TParagraph* cell) { return BorderFlagsOf(*cell) != 0; })) return;
  const Colour own = GroundOf(table), seen = own == kNoColour ? paper : own;
  const auto standsOut = [seen](const TParagraph* cell) {
    const Colour ground = GroundOf(*cell);
    return ground != kNoColour && ground != seen;
  };
  if (std::ranges::none_of(cells, standsOut)) return;
  for (TParagraph* cell : cells) {  // all, or the lines would cover the text of those beside them
    cell->ASet(attr::BorderFlags, kOuterBorderFlags);
    cell->ASet(attr::BorderWidth, room);
    cell->ASetColor(attr::BorderColor, seen);
  }
}

// The padding of a table lies around all its cells. Left on the table, it would be that of each one.
void HandPaddingToOuterCells(TParagraph& table) {
  const int ofCells = table.AGetDef(attr::PaddingAll, 0);
  for (const uint8_t side : {attr::PaddingLeft, attr::PaddingRight, attr::PaddingTop, attr::PaddingBottom}) {
    const int padding = table.AGetDef(side, 0);
    if (padding <= 0) continue;
    table.ASet(side, ofCells);
    const auto pad = [&](TParagraph& cell) {
      cell.ASet(side, padding + PaddingOfCell(cell, side).value_or(0));
    };
    for (TParagraph* row = table.ChildPar(); row; row = row->NextPar()) {
      TParagraph* last = row->LastChild();
      while (last->Has(paprColMerge) && last->PrevPar()) last = last->PrevPar();
      if (side == attr::PaddingLeft) pad(*row->ChildPar());
      if (side == attr::PaddingRight) pad(*last);
      const bool isOuter = side == attr::PaddingTop ? !row->PrevPar() : !row->NextPar();
      if (!isOuter || side == attr::PaddingLeft || side == attr::PaddingRight) continue;
      for (TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar()) pad(*cell);
    }
  }
}

// By a row or cell of such a height, in twips.
int HeightOfRow(const Tag& tag, const BoxRule& box) {
  if (box.height) return std::min(box.height->twips.value_or(0), kLargestAttrValue);
  const Extent stated = ExtentOf(tag.ParamString(u"height"));
  return stated.percent ? 0 : TwipsOfPixels(stated.number);
}

// That a cell covers. 0 in the tag stands for all that follow.
int RowsOf(const Tag& tag) {
  const int rows = tag.ParamValue(u"rowspan", 1);
  return rows == 0 ? INT16_MAX : std::max(rows, 1);
}

void MoveBehindCaptions(TParagraph& table) {
  TParagraph *first = table.NextPar(), *last = first;
  if (!first || table.Has(paprNewSection)) return;
  while (last->NextPar()) last = last->NextPar();
  if (table.Has(paprNewPage)) first->SetIsNewPage(true);
  table.Exclude(paprNewPage);
  last->SetNextPar(table.UnlinkParagraph());
}

}  // namespace

void TakeWidthOfRule(TParagraph& table) {
  if (const auto twips = table.AGet(attr::COLWIDTH)) table.ASet(attr::BoxWidth, *twips);
  if (const auto share = table.AGet(attr::COLWIDTH_PC)) table.ASet(attr::BoxWidth_PC, *share);
  table.ADelAllIn({attr::COLWIDTH, attr::COLWIDTH_PC});
}

bool Reading::OutsideTableStructure() const {
  return flow_.tables.empty() || !flow_.tables.back().table || flow_.tables.back().cell ||
         flow_.tables.back().inCaption;
}

void Reading::Repaired(std::u16string_view message) {
  document_.StatusMsg(kTableRepairStatus, message);
}

// ---- Tables

TQXHTMLReaderTableDef& Reading::StartTable() {
  if (!OutsideTableStructure()) StartCell();
  ++flow_.contentsBegun;
  TQXHTMLReaderTableDef def{.outerContainer = flow_.container, .blockStyles = flow_.blockStyles.size()};
  if (!flow_.container || flow_.container->Depth() + kLevelsOfTable <= kMaxNesting) {
    if (flow_.text && flow_.text->CharCount() > 0) flow_.unused = false;
    def.table = &StartBlock();
    def.table->SetParagraphType(qxIsTable);
    def.table->Exclude(qxstLoadedFromHTML);
    def.table->Include(paprReadFromHTML);
    flow_.text = nullptr;
  }
  EndBlock();
  return flow_.tables.emplace_back(std::move(def));
}

// Tables have no margins of their own. The text before one keeps away, or else an empty line stands there.
void Reading::LeaveRoomForTable(int margin) {
  KeepEmptyItem();
  flow_.paddingBelow = 0;
  margin = std::max(margin, std::exchange(flow_.roomAbove, 0));
  TParagraph* above = flow_.text == flow_.container ? nullptr : flow_.text;
  const bool isEmpty = above && flow_.unused;
  if (isEmpty) {  // the room above an empty paragraph remains
    margin = std::max(margin, above->AGetDefInherited(attr::SpaceBefore, 0));
    above->ClearProps();
  }
  if (margin <= 0 || divTree_ || !OutsideTableStructure()) return;
  if (isEmpty) above = above->PrevPar();
  if (above && !above->IsTable()) {
    if (margin > above->AGetDefInherited(attr::SpaceAfter, 0)) above->ASet(attr::SpaceAfter, margin);
    return;
  }
  TParagraph& gap = StartBlock();
  gap.Exclude(qxstLoadedFromHTML);
  gap.ASet(attr::SpaceBetween, -margin);  // exactly as high
  if (TParagraph* table = gap.PrevPar(); table && table->IsTable()) table->ASet(attr::SpaceAfter, 0);
  flow_.unused = false;
  EndBlock();
}

// It stands where the text of the block or item that holds it does, within margins of its own.
void Reading::KeepMargins(TParagraph& table, const TQXTextStyle* ofBox, const TQXTextStyle* own) const {
  const TQXTextStyle* around = flow_.LookOfBlock();
  int left = ofBox ? ofBox->AGetDefInherited(attr::IndentLeft, 0) : around ? StartOfText(*around) : 0;
  int right = AGetDefInherited(ofBox ? ofBox : around, attr::IndentRight, 0);
  if (!flow_.lists.empty() && flow_.lists.back().itemTables + 1 == flow_.tables.size())
    left = std::max(left, flow_.lists.back().itemIndent);
  if (own) {
    left += own->AGetDefInherited(attr::IndentLeft, 0);
    right += own->AGetDefInherited(attr::IndentRight, 0);
  }
  if (left > 0) table.ASet(attr::BoxMarginLeft, left);
  if (right > 0) table.ASet(attr::BoxMarginRight, right);
}

// The tables of mails fill a narrow window, and no more than this of a wide one.
void Reading::LimitWidth(TParagraph& table, const BoxRule& box) const {
  const int room = RoomForImages().width, most = InTwips(box.mostWidth, room).value_or(room);
  const int ofRoom = MulDiv(room, table.AGetDef(attr::BoxWidth_PC, kWholeWidthPC), kWholeWidthPC);
  if (most <= 0 || table.AGetDef(attr::BoxWidth, ofRoom) <= most) return;
  table.ADel(attr::BoxWidth_PC);
  table.ASet(attr::BoxWidth, most);
}

void Reading::OpenTable(const Tag& tag, ElementLook& look) {
  LeaveRoomForTable(look.text->AGetDefInherited(attr::SpaceBefore, 0));
  TQXHTMLReaderTableDef& def = StartTable();
  if (!def.table) return;
  TakeLook(look, *def.table);
  TakeWidthOfRule(*def.table);
  def.table->ADel(attr::VertAlignment);
  const BlockStyle* around = flow_.Block();
  const int ofTag = Has(loIgnoreStdHTMLParams) || tag.NameEqual(u"center") ? 0 : PlaceOfTablesIn(tag);
  def.runsToLeft = look.runsToLeft;
  const int place = PlaceOfBox(look.box, ofTag), usualPlace = def.runsToLeft ? kBoxRight : 0;
  if (place != 0 && place != usualPlace) def.table->ASet(attr::Box_Align, place);
  ReadTableParameters(tag, look.box, def);
  LimitWidth(*def.table, look.box);
  HandOpenCharactersTo(*def.table);
  if (around) {
    // The parameter "align" places the tables in an element, and not the text in them.
    InheritFrom(*around->style, *def.table,
                alignsTextInTables_ && around->tablesAt == 0 ? Inherit::Lines : Inherit::Text);
    // Light text needs the dark ground of the block around the table.
    const TQXTextStyle* ground = around->style->GiverOf({attr::BGColor, attr::FGColor, attr::ShadingValue});
    if (ground && !def.table->GiverOf({attr::BGColor, attr::FGColor, attr::ShadingValue}))
      def.table->AMerge(ground, true, attr::BGColor, attr::ShadingValue);
  }
  KeepMargins(*def.table, nullptr, look.text.get());
  FinishBorders(*def.table);
  if (def.runsToLeft) SwapLeftAndRight(*def.table);
  if (pendingClear_ != 0) def.table->ASetAdd(attr::ParFlags, std::exchange(pendingClear_, 0));
  // It has been left above. Saved, it would be there twice.
  if (!divTree_ && def.table->AGetDefInherited(attr::SpaceBefore, 0) > 0)
    def.table->ASet(attr::SpaceBefore, 0);
}

void Reading::ReadTableParameters(const Tag& tag, const BoxRule& box, TQXHTMLReaderTableDef& def) {
  TParagraph& table = *def.table;
  if (const std::u16string width = tag.ParamString(u"width"); !width.empty() && !box.width) {
    SetExtent(table, ExtentOf(width), attr::BoxWidth, attr::BoxWidth_PC);
    table.ASetAdd(attr::HTMLSyntax, kSyntaxWidth);
  }
  const auto setPixels = [&](std::u16string_view name, std::initializer_list<uint8_t> codes) {
    const int pixels = ExtentOf(tag.ParamString(name)).number;
    if (!tag.HasParam(name) || pixels < 0) return;
    for (uint8_t code : codes) table.ASet(code, TwipsOfPixels(pixels));
  };
  if (const std::u16string colour = Param(tag, u"bordercolor"); !colour.empty())
    table.ASetColorString(attr::BorderColor, colour);
  table.ASet(attr::PaddingAll, kStandardPadding);
  setPixels(u"cellspacing", {attr::paresE});
  if (box.joinsCells == true)
    table.ADel(attr::paresE);
  else if (box.roomBetweenCells)
    table.ASet(attr::paresE, std::clamp(*box.roomBetweenCells, 0, kMostRoomBetweenCells));
  setPixels(u"cellpadding", {attr::paresD, attr::PaddingAll});
  def.hasRules = tag.ParamEqual(u"rules", u"all");
  if (const int border = tag.ParamValue(u"border", 0); border > 0) {
    def.hasBorder = true;
    table.ASet(attr::BorderWidth, TwipsOfPixels(border));
    if (reader_.opt.useHTMLStruct) table.ASet(attr::BorderFlags, kOuterBorderFlags);
  }
}

// Its paragraphs are made behind the table, which moves behind them when it ends.
bool Reading::OpenCaption() {
  if (OutsideTableStructure()) return false;
  Table()->inCaption = true;
  return true;
}

// What stands between rows or cells is read as a caption that no tag names. The next row or cell closes it.
void Reading::AdmitStrayContent() {
  if (!IgnoresText() && OpenCaption())
    open_.Push({.name = u"#stray", .info = {Element::Caption}, .acted = true});
}

void Reading::CloseCaption() {
  EndBlock();
  if (Table() && std::exchange(Table()->inCaption, false)) flow_.text = nullptr;
}

void Reading::CloseTable() {
  while (Table() && Table()->implicit) EndTable();
  if (!Table()) return;
  if (Table()->cell) Repaired(u"</Table> is not in correct level");
  if (Table()->row) Repaired(u"</tr> is missing");
  EndTable();
}

void Reading::EndTable() {
  EndRow();
  EndTablePart();
  MoveFootToEnd();
  CutWideSpans();
  FillShortRows();
  TParagraph* table = Table()->table;
  const bool hasBorder = Table()->hasBorder;
  flow_.container = Table()->outerContainer;
  flow_.tables.pop_back();
  EndBlock();
  if (!table) return;
  flow_.text = nullptr;
  flow_.roomAbove = std::max(table->AGetDefInherited(attr::SpaceAfter, 0), 0);
  MoveBehindCaptions(*table);
  TakeWidthsFromBelow(*table);
  // The lines of the parameter "border" are those of the cells, and a frame where these have none.
  const bool hasFrame = hasBorder && !table->AHasAttrib(attr::BorderFlags);
  if (hasFrame) table->ASet(attr::BorderFlags, kOuterBorderFlags);
  HandBordersToCells(*table);
  if (hasFrame) table->ADel(attr::BorderFlags);
  if (!hasBorder)
    DrawRoomBetweenCells(*table, document_.state.paper == kNoColour ? 0xFFFFFF : document_.state.paper);
  HandPaddingToOuterCells(*table);
  if (table->HasChildren()) return;
  table->SetParagraphType(qxIsSTDPar);
  table->ClearProps();
  if (!options_.doNotSetHTMLParState) table->Include(qxstLoadedFromHTML);
  flow_.text = table;
  flow_.unused = true;
}

// A table that no tag opened has none that closes it: it ends with the first thing that is no row.
void Reading::LeaveImplicitTable() {
  if (Table() && Table()->implicit && !Table()->row) EndTable();
}

// ---- Rows

void Reading::ReadColumn(const Tag& tag, const ElementLook& look) {
  if (!Table() || OutsideTableStructure()) return;
  Extent width = ExtentOf(tag.ParamString(u"width"));
  if (const std::optional<BoxRule::Length> said = look.box.width; said && !said->IsAutomatic())
    width = said->percent ? Extent{Round(*said->percent), true} : Extent{*said->twips / TwipsOfPixels(1)};
  std::vector<Extent>& columns = Table()->columns;
  const size_t count = std::clamp(tag.ParamValue(u"span", 1), 1, kMostSpannedColumns);
  columns.resize(std::min<size_t>(columns.size() + count, kMostSpannedColumns), width);
  const TQXTextStyle* ground = look.text ? look.text->GiverOf({attr::BGColor}) : nullptr;
  Table()->groundsOfColumns.resize(columns.size(), ground ? ground->AGetColor(attr::BGColor) : kNoColour);
}

// Its rows have its look, and its lines stand around all of them.
void Reading::OpenTablePart(OpenTag& open) {
  const int table = open_.Innermost({Element::Table});
  const bool isOfHiddenTable = table != OpenTags::kNone && !open_.At(table).acted;
  if (!Table() || !Table()->table || isOfHiddenTable) return;
  if (open.look.text->ACountAttr() > 0 || open.look.text->Style() != 0)
    Table()->part = std::move(open.look.text);
  if (Table()->part) FinishBorders(*Table()->part);
}

void Reading::EndTablePart() {
  const std::unique_ptr<TQXTextStyle> part = std::exchange(Table()->part, nullptr);
  if (TParagraph* last = part ? Table()->table->LastChild() : nullptr) TakeBorder(*part, *last, BLBottom);
}

// A page can say it before the rows that it closes.
void Reading::MoveFootToEnd() {
  const TQXHTMLReaderTableDef& def = *Table();
  for (TParagraph* row : def.rowsOfFoot)
    if (TParagraph* last = def.table->LastChild(); last != def.rowsOfFoot.back())
      last->SetNextPar(row->UnlinkParagraph());
}

void Reading::StartRow() {
  EndRow();
  TQXHTMLReaderTableDef& def = *Table();
  // No cell reaches from a foot into other rows.
  const bool inFoot = open_.Innermost(u"tfoot") > open_.Innermost({Element::Table});
  if (std::exchange(def.inFoot, inFoot) != inFoot) std::ranges::fill(def.rowSpan, 0);
  def.row = &AppendParagraph(def.table);
  def.row->SetParagraphType(qxIsTableRow);
  def.row->Exclude(qxstLoadedFromHTML);
  def.row->Include(paprReadFromHTML);
  def.row->Put(paprRightToLeft, def.runsToLeft);
}

void Reading::OpenRow(const Tag& tag, ElementLook& look) {
  if (!Table()) StartTable().implicit = true;
  if (!Table()->table) return EndBlock();
  StartRow();
  TParagraph& row = *Table()->row;
  row.SetHidden(!look.isShown);
  TakeLook(look, row);
  ShowThrough(GroundOf(*Table()->table), look.box, row);
  Table()->tablesAt = look.tablesAt;
  if (const int height = HeightOfRow(tag, look.box); height > 0) row.ASet(attr::BoxMinHeight, height);
  if (TQXTextStyle* part = Table()->part.get()) {
    InheritFrom(*part, row, Inherit::All);
    for (const TOneBorderType side : {BlLeft, BlTop, BlRight}) TakeBorder(*part, row, side);
    const int top = QXBorderCodesOf(BlTop).flag;  // it is drawn
    if (const int lines = part->AGetDef(attr::BorderFlags, 0); lines & top)
      part->ASet(attr::BorderFlags, lines & ~top);
  }
  InheritFrom(*Table()->table, row, Inherit::Lines);
  FinishBorders(row);
  if (Table()->runsToLeft) SwapLeftAndRight(row);
}

void Reading::EndRow() {
  if (!Table() || !Table()->row) return;
  EndCell();
  SizeGrowingImages();
  AddRowSpanCells();
  TQXHTMLReaderTableDef& def = *Table();
  // Spans that lie beyond the end of a short row pass it by.
  for (size_t column = def.row->ChildrenCount(); column < def.rowSpan.size(); ++column)
    def.rowSpan[column] = 0;
  if (!def.row->HasChildren())
    def.row->UnlinkParagraph();
  else if (def.inFoot)
    def.rowsOfFoot.push_back(def.row);
  def.row = reader_.currentParagraph_ = nullptr;
}

// The formatter divides a row among pictures that want all of it, but would leave no room for text.
void Reading::SizeGrowingImages() {
  const auto images = std::exchange(Table()->growingImages, {});
  if (images.empty()) return;
  const auto hasText = [](const TParagraph& par) {
    return std::ranges::any_of(par.CharItem(), [](char16_t c) { return c > u' ' && c != u'\u00A0'; });
  };
  for (const TParagraph* cell = Table()->row->ChildPar(); cell; cell = cell->NextPar()) {
    if (hasText(*cell)) return;
    for (const TParagraph* par = cell->ChildPar(); par; par = par->NextPar())
      if (par->HasChildren() || hasText(*par)) return;
  }
  for (const auto& [image, size] : images) {
    image->SetWidth(size.cx);
    image->SetHeight(size.cy);
  }
}

// ---- Cells

TParagraph& Reading::StartCell() {
  EndCell();
  if (!Table()->row) StartRow();
  AddRowSpanCells();
  TQXHTMLReaderTableDef& def = *Table();
  def.cell = flow_.container = flow_.text = &AppendParagraph(def.row);
  def.cell->Include(paprIsTable);
  flow_.unused = true;
  flow_.ended = flow_.lineHasText = pendingSpace_ = false;
  flow_.roomAbove = 0;
  flow_.blockStyles.resize(std::min(flow_.blockStyles.size(), def.blockStyles));
  def.blockStyles = flow_.blockStyles.size();
  const ImageRoom images = RoomForImages();
  flow_.blockStyles.push_back({.style = std::make_unique<TQXTextStyle>(&props_), .images = images});
  return *def.cell;
}

void Reading::OpenCell(const Tag& tag, ElementLook& look) {
  attr_.Clear();
  if (!Table() || !Table()->table) return EndBlock();
  TQXHTMLReaderTableDef& def = *Table();
  if (!def.row) Repaired(def.table->HasChildren() ? u"Forgotten <TR>" : u"Wrong Table closings");
  TParagraph& cell = StartCell();
  cell.Put(paprIsHeader, tag.NameEqual(u"th") || tag.HasParam(u"scope"));
  TakeLook(look, cell);
  const int between = (cell.PrevPar() ? QXBorderCodesOf(def.runsToLeft ? BlRight : BlLeft).flag : 0) |
                      (def.row->PrevPar() ? QXBorderCodesOf(BlTop).flag : 0);
  if (const int sides = def.hasBorder ? kOuterBorderFlags : def.hasRules ? between : 0; sides != 0) {
    TQXTextStyle lines(&props_);
    lines.ASet(attr::BorderFlags, sides);
    lines.ASet(attr::BorderWidth, TwipsOfPixels(1));
    if (const std::optional<int> colour = def.table->AGet(attr::BorderColor); colour && *colour != 0)
      lines.ASet(attr::BorderColor, *colour);
    Underlay(lines, cell, {look.box.openSides});
  }

  if (const int column = def.row->ChildrenCount() - 1; column < kMostSpannedColumns) {
    def.colSpan = std::clamp(tag.ParamValue(u"colspan", 1), 1, kMostSpannedColumns - column) - 1;
    def.rowSpan.resize(std::max<size_t>(def.rowSpan.size(), column + def.colSpan + 1));
    std::fill_n(def.rowSpan.begin() + column, def.colSpan + 1, RowsOf(tag) - 1);
  }
  if (const int height = HeightOfRow(tag, look.box); height > def.row->AGetDef(attr::BoxMinHeight, 0))
    def.row->ASet(attr::BoxMinHeight, height);
  def.hasLowLines = look.box.hasLowLines == true;
  if (!look.box.width)
    SetExtent(cell, ExtentOf(tag.ParamString(u"width")), attr::COLWIDTH, attr::COLWIDTH_PC);
  ShowThrough(GroundOf(*def.row), look.box, cell);
  if (const size_t column = def.row->ChildrenCount() - 1; column < def.columns.size()) {
    if (def.colSpan == 0 && !HasWidth(cell))
      SetExtent(cell, def.columns[column], attr::COLWIDTH, attr::COLWIDTH_PC);
    const Colour ground = def.groundsOfColumns[column];
    if (ground != kNoColour && !cell.GiverOf({attr::BGColor}) && !def.row->GiverOf({attr::BGColor})) {
      for (const uint8_t code : {attr::BGColor, attr::FGColor}) cell.ASetColor(code, ground);
      cell.ASet(attr::ShadingValue, 100);
    }
  }
  LimitImagesInCell();
  if (!cell.GiverOf({attr::VertAlignment}))
    cell.ASet(attr::VertAlignment, def.row->AGetDef(attr::VertAlignment, kAlignedMiddle));
  InheritFrom(*def.row, cell, Inherit::Lines);
  if (!def.hasBorder) FinishBorders(cell);
  if (def.runsToLeft) SwapLeftAndRight(cell);
  if (tag.NameEqual(u"th")) {
    if (!(cell.AGetDefInherited(attr::CharStyleMask, 0) & 1 << afsBold)) cell.ASetAddCharStyle({afsBold});
    if (!cell.GiverOf({attr::Alignment})) cell.ASet(attr::Alignment, kAlignedCentre);
  }
  InheritFrom(cell, *flow_.blockStyles.back().style, Inherit::Lines);
  int& tablesAt = flow_.blockStyles.back().tablesAt;
  tablesAt = look.tablesAt != 0 ? look.tablesAt : def.tablesAt;
}

void Reading::EndCell() {
  EndBlock();
  if (!Table() || !Table()->cell) return;
  TQXHTMLReaderTableDef& def = *Table();
  if (const int padding = std::exchange(flow_.paddingBelow, 0); padding > 0)
    def.cell->ASet(attr::PaddingBottom, PaddingOfCell(*def.cell, attr::PaddingBottom).value_or(0) + padding);
  const auto isBlank = [](char16_t c) { return c == u' ' || c == u'\u00A0'; };
  if (std::exchange(def.hasLowLines, false) && !def.cell->HasChildren() &&
      std::ranges::all_of(def.cell->CharItem(), isBlank)) {
    def.cell->ADel(attr::LineHeight);
    def.cell->ASet(attr::SpaceBetween, -kTwipsPerPoint);
  }
  AddColSpanCells(*std::exchange(def.cell, nullptr));
  flow_.blockStyles.resize(std::min(flow_.blockStyles.size(), def.blockStyles));
  flow_.container = def.outerContainer;
  flow_.text = nullptr;
}

// ---- Spans

TParagraph* Reading::AppendSpanCell() {
  if (spanCellsLeft_ == 0) return nullptr;
  --spanCellsLeft_;
  TParagraph& cell = AppendParagraph(Table()->row);
  cell.Include(paprIsTable);
  return &cell;
}

// A browser gives no room to columns in which no cell begins. Pages write colspan="100%" for all there are,
// which means a hundred.
void Reading::CutWideSpans() {
  TParagraph* table = Table()->table;
  int columns = 0;
  for (const TParagraph* row = table ? table->ChildPar() : nullptr; row; row = row->NextPar())
    if (row->HasChildren() && !row->LastChild()->Has(paprColMerge))
      columns = std::max(columns, row->ChildrenCount());
  for (TParagraph* row = columns > 0 ? table->ChildPar() : nullptr; row; row = row->NextPar()) {
    if (row->ChildrenCount() <= columns) continue;
    int span = 1;
    TParagraph* first = row->LastChild();
    for (; first->Has(paprColMerge) && first->PrevPar(); first = first->PrevPar()) ++span;
    const int staying = std::max(span - (row->ChildrenCount() - columns), 1);
    for (int i = staying; i < span; ++i) row->LastChild()->DeleteParagraph();
    for (TParagraph* cell = first; cell; cell = cell->NextPar())
      for (const uint8_t code : {attr::COLWIDTH, attr::COLWIDTH_PC})
        if (const std::optional<int> width = cell->AGet(code))
          cell->ASet(code, MulDiv(*width, span, staying));
  }
}

// Each row is laid out by itself, so columns only line up in rows of the same number of cells.
void Reading::FillShortRows() {
  TParagraph* table = Table()->table;
  int columns = 0;
  for (const TParagraph* row = table ? table->ChildPar() : nullptr; row; row = row->NextPar())
    columns = std::max(columns, row->ChildrenCount());
  for (TParagraph* row = table ? table->ChildPar() : nullptr; row; row = row->NextPar()) {
    Table()->row = row;
    while (row->ChildrenCount() < columns) {
      TParagraph* cell = AppendSpanCell();
      if (!cell) break;
      TakeWidthFromAbove(*cell);
    }
  }
  Table()->row = nullptr;
}

void Reading::AddRowSpanCells() {
  TQXHTMLReaderTableDef& def = *Table();
  for (size_t column = def.row->ChildrenCount(); column < def.rowSpan.size() && def.rowSpan[column] > 0;
       ++column) {
    TParagraph* cell = AppendSpanCell();
    const TParagraph* above = cell ? CellAbove(*cell) : nullptr;
    if (!above) return;
    --def.rowSpan[column];
    cell->Include(paprRowMerge);
    cell->Put(paprColMerge, column > 0 && above->Has(paprColMerge));
    cell->AMerge(above, true, attr::kFirstBorder, attr::BorderFlags);
    TakeWidthFromAbove(*cell);
  }
}

void Reading::AddColSpanCells(TParagraph& first) {
  const int count = std::exchange(Table()->colSpan, 0);
  // A width of its own is that of all its columns together.
  const bool ownWidth = HasWidth(first);
  for (uint8_t code : {attr::COLWIDTH, attr::COLWIDTH_PC})
    if (const std::optional<int> width = first.AGet(code); width && count > 0)
      first.ASet(code, std::max(*width / (count + 1), 1));
  TakeWidthFromAbove(first);
  for (int i = 0; i < count; ++i) {
    TParagraph* cell = AppendSpanCell();
    if (!cell) return;
    cell->Include(paprColMerge);
    cell->SetStyleNr(first.Style());
    cell->AMerge(&first, true, attr::kFirstBorder, attr::BorderFlags);
    ownWidth ? cell->AMerge(&first, true, attr::COLWIDTH_PC, attr::COLWIDTH) : TakeWidthFromAbove(*cell);
  }
}

}  // namespace vexa::html
