// Styles of tables, which give grounds to the whole table and to parts of it:
//
//   <w:style w:type="table">  <w:tblPr/> <w:rPr/> <w:tcPr/>   all of it
//     <w:tblStylePr w:type="firstRow">  <w:rPr/> <w:tcPr/>    a part, where the table's w:tblLook asks for it
//
// What a cell and its text say comes first.
#include <algorithm>

#include "formats/docx/read/reading.h"
#include "platform/runtime/limits.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/paragraph/ground.h"

namespace vexa::docx {
namespace {

constexpr std::string_view kPartNames[kTableParts] = {"wholeTable", "band1Horz", "band2Horz", "firstCol",
                                                      "lastCol",    "firstRow",  "lastRow"};

void TakeGround(TParagraph& cell, const GroundOfPart& part) {
  for (const uint32_t word : part.ground) cell.ASet(AttrCode(word), AttrValue(word));
  if (!part.textColour || GroundOf(cell) == kNoColour) return;  // white would not be seen on bare paper
  const auto colour = [&](TParagraph& par) {
    if (!par.GiverOf({attr::CharColor})) par.ASet(attr::CharColor, *part.textColour);
  };
  for (TParagraph* par = cell.ChildPar(); par; par = par->NextPar())
    if (!par->IsTable()) colour(*par);
  colour(cell);
}

void TakeGroundsOfParts(TParagraph& table, const GroundsOfParts& grounds, int rowsOfBand,
                        const TableInMaking& making) {
  int bandRow = 0;
  for (TParagraph* row = table.ChildPar(); row; row = row->NextPar()) {
    const bool isFirst = !row->PrevPar(), isLast = !row->NextPar();
    const bool inBand = !(isFirst && making.parts[FirstRow]) && !(isLast && making.parts[LastRow]);
    const bool isOdd = bandRow / rowsOfBand % 2 == 0;
    if (inBand) ++bandRow;
    for (TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar()) {
      if (making.gaps.contains(cell) || cell->AHasAttrib(attr::FGColor)) continue;
      const TableParts isIn = {true,    inBand && isOdd, inBand && !isOdd, !cell->PrevPar(), !cell->NextPar(),
                               isFirst, isLast};
      const GroundOfPart* shown = nullptr;
      for (size_t part = 0; part < kTableParts; ++part)
        if (isIn[part] && making.parts[part] && !grounds[part].ground.empty()) shown = &grounds[part];
      if (!shown) continue;
      // A part that gives another ground only goes with the text of the whole table.
      const GroundOfPart& whole = grounds[WholeTable];
      const bool takesText = !shown->textColour && !whole.ground.empty();
      TakeGround(*cell, {shown->ground, takesText ? whole.textColour : shown->textColour});
    }
  }
}

}  // namespace

TableParts PartsThatShow(const Tag& tag) {
  struct Flag {
    std::string_view name;
    int bit;
    bool shows;
    std::initializer_list<TablePart> parts;
  };
  const Flag flags[] = {{"firstRow", 0x20, true, {FirstRow}},
                        {"lastRow", 0x40, true, {LastRow}},
                        {"firstColumn", 0x80, true, {FirstColumn}},
                        {"lastColumn", 0x100, true, {LastColumn}},
                        {"noHBand", 0x200, false, {OddRows, EvenRows}}};
  const int bits = StrToIntDef(u"$" + tag.Text("val"), 0);
  TableParts parts = {true};
  for (const Flag& flag : flags)
    for (const TablePart part : flag.parts)
      parts[part] = (tag.Raw(flag.name) ? tag.IsTrue(flag.name) : (bits & flag.bit) != 0) == flag.shows;
  return parts;
}

void Reading::ReadTableStyle(const Tag& style) {
  const std::u16string id = style.Text("styleId");
  if (id.empty() || tableStyles_.contains(id)) return;
  TableStyle& read = tableStyles_.try_emplace(id, &props_).first->second;
  xml_->ForChildren(style, [&](const Tag& tag) {
    if (tag.kind == qxdocx_basedOn) read.basedOn = tag.Text();
    read.formatsParagraphs |= tag.kind == qxdocx_pPr;
    if (tag.kind == qxdocx_tblPr)
      xml_->ForChildren(tag, [&](const Tag& property) {
        if (property.Is(qxdoc_prefix_w, "tblStyleRowBandSize")) read.rowsOfBand = property.Number();
        ReadTableLook(property, read.look);
      });
    if (tag.kind != qxdocx_tblStylePr) return ReadGroundOfPart(tag, read.grounds[WholeTable]);
    const auto part = std::ranges::find(kPartNames, tag.Word("type"));
    if (part == std::end(kPartNames)) return;
    xml_->ForChildren(
        tag, [&](const Tag& child) { ReadGroundOfPart(child, read.grounds[part - std::begin(kPartNames)]); });
  });
  if (style.IsTrue("default")) defaultTableStyle_ = id;
}

void Reading::ReadGroundOfPart(const Tag& parent, GroundOfPart& part) {
  if (parent.kind == qxdocx_rPr) {
    TQXCharAttr text;
    ReadRunProperties(parent, text);
    if (text.Has(attr::CharColor)) part.textColour = text.Value(attr::CharColor);
  }
  if (parent.kind != qxdocx_tcPr) return;
  xml_->ForChildren(parent, [&](const Tag& tag) {
    if (tag.kind != qxdocx_shd) return;
    TQXTextStyle look(&props_);
    ReadShading(tag, look, origin_);
    part.ground = look.Words();
  });
}

// What a style of tables can say too. Our tables name the margins of their cells for other programs.
void Reading::ReadTableLook(const Tag& tag, TQXTextStyle& target) {
  if (tag.kind == qxdocx_tblBorders) ReadBorders(tag, target);
  if (tag.kind != qxdocx_tblCellMar) return;
  if (!origin_.StatesTablesAsTheyAre()) return ReadPaddings(tag, target);
  xml_->ForChildren(tag, [&](const Tag& padding) {
    const QXDOCXSide* side = QXDOCXSideOf(padding.kind);
    if (side && padding.Number("ofTable")) target.ASet(side->padding, padding.Twips("w").value_or(0));
  });
}

bool Reading::FormatsParagraphs(const std::u16string& tableStyle) const {
  auto style = tableStyles_.find(tableStyle);
  if (style == tableStyles_.end()) style = tableStyles_.find(defaultTableStyle_);
  for (int i = 0; i < kMaxBaseStyles && style != tableStyles_.end(); ++i) {
    if (style->second.formatsParagraphs) return true;
    style = tableStyles_.find(style->second.basedOn);
  }
  return false;
}

void Reading::TakeTableStyle(TParagraph& table, std::u16string id, const TableInMaking& making) const {
  GroundsOfParts grounds;
  std::optional<int> rowsOfBand;
  auto style = tableStyles_.find(id);
  if (style == tableStyles_.end()) style = tableStyles_.find(defaultTableStyle_);
  for (int i = 0; i < kMaxBaseStyles && style != tableStyles_.end(); ++i) {
    const TQXTextStyle& look = style->second.look;
    for (const TOneBorderType side : {BlTop, BlLeft, BLBottom, BlRight, BlInsideH, BlInsideV}) {
      TakeBorder(table, side, look, side);
      const uint8_t line = QXBorderCodesOf(side).type;
      if (look.AGet(line) == kLineNone && !table.AHasAttrib(line)) table.ASet(line, kLineNone);
    }
    for (const QXDOCXSide& side : QXDOCXSides)
      if (const auto padding = look.AGet(side.padding); padding && !table.AHasAttrib(side.padding))
        table.ASet(side.padding, *padding);
    for (size_t i = 0; i < kTableParts; ++i)
      if (grounds[i].ground.empty()) grounds[i] = style->second.grounds[i];
    if (!rowsOfBand) rowsOfBand = style->second.rowsOfBand;
    style = tableStyles_.find(style->second.basedOn);
  }
  constexpr int kUsualPadding = 108;  // 0.19 cm, where nobody says anything
  for (const uint8_t side : {attr::PaddingLeft, attr::PaddingRight})
    if (!table.AHasAttrib(side)) table.ASet(side, kUsualPadding);
  TakeGroundsOfParts(table, grounds, std::max(rowsOfBand.value_or(1), 1), making);
}

}  // namespace vexa::docx
