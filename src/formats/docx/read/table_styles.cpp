// Styles of tables, which give a look to the whole table and to parts of it:
//
//   <w:style w:type="table">  <w:tblPr/> <w:pPr/> <w:rPr/> <w:tcPr/>            all of it
//     <w:tblStylePr w:type="firstRow">  <w:trPr/> <w:pPr/> <w:rPr/> <w:tcPr/>   a part, where the table's
//                                                                               w:tblLook asks for it
//
// What a cell and its text say comes first.
#include <algorithm>

#include "formats/docx/read/reading.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/paragraph/ground.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa::docx {
namespace {

constexpr std::string_view kPartNames[kTableParts] = {"wholeTable", "band1Horz", "band2Horz", "firstCol",
                                                      "lastCol",    "firstRow",  "lastRow"};

// Unless the target says something of them itself.
void TakeLinesAndMargins(TQXTextStyle& target, const TQXTextStyle& look) {
  for (const TOneBorderType side : {BlTop, BlLeft, BLBottom, BlRight, BlInsideH, BlInsideV}) {
    TakeBorder(target, side, look, side);
    const uint8_t line = QXBorderCodesOf(side).type;
    if (look.AGet(line) == kLineNone && !target.AHasAttrib(line)) target.ASet(line, kLineNone);
  }
  for (const QXDOCXSide& side : QXDOCXSides)
    if (const auto padding = look.AGet(side.padding); padding && !target.AHasAttrib(side.padding))
      target.ASet(side.padding, *padding);
}

// Where neither the paragraph nor its style says otherwise.
void TakeText(TParagraph& par, const LookOfPart& look) {
  TQXCharAttr said;
  par.AGetCharProps(said);
  for (uint8_t code = 1; code <= attr::kLastChar; ++code) {
    const bool isStyles = code == attr::CharStyleMask || code == attr::CharStyleON;
    if (!isStyles && look.letters.Has(code) && !said.Has(code)) par.ASet(code, look.letters.Value(code));
  }
  if (const WrtStyle styles = look.letters.StyleMask() - said.StyleMask(); !styles.Empty()) {
    par.ASetAdd(attr::CharStyleMask, styles.ToBits());
    par.ASetAdd(attr::CharStyleON, (look.letters.StylesOn() & styles).ToBits());
  }
  if (look.alignment && !par.GiverOf({attr::Alignment})) par.ASet(attr::Alignment, *look.alignment);
}

void TakeLookOfPart(TParagraph& cell, LookOfPart look) {
  if (!cell.AHasAttrib(attr::FGColor))
    for (const uint32_t word : look.ground) cell.ASet(AttrCode(word), AttrValue(word));
  if (look.letters.Empty() && !look.alignment) return;
  // Letters as light as what lies behind them would not be seen.
  const Colour ground = GroundOf(cell);
  if (IsLightAsPaper(cell.RTFProps()->GetColor(look.letters.Value(attr::CharColor))) &&
      (ground == kNoColour || IsLightAsPaper(ground)))
    look.letters.Remove(attr::CharColor);
  for (TParagraph* par = cell.ChildPar(); par; par = par->NextPar())
    if (!par->IsTable()) TakeText(*par, look);
  TakeText(cell, look);
}

void TakeLookOfParts(TParagraph& table, const TableInMaking& making) {
  const int rowsOfBand = std::max(making.style->rowsOfBand.value_or(1), 1);
  int bandRow = 0;
  for (TParagraph* row = table.ChildPar(); row; row = row->NextPar()) {
    const bool isFirst = !row->PrevPar(), isLast = !row->NextPar();
    const bool inBand = !(isFirst && making.parts[FirstRow]) && !(isLast && making.parts[LastRow]);
    const bool isOdd = bandRow / rowsOfBand % 2 == 0;
    if (inBand) ++bandRow;
    for (TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar()) {
      if (making.gaps.contains(cell)) continue;
      const TableParts isIn = {true,    inBand && isOdd, inBand && !isOdd, !cell->PrevPar(), !cell->NextPar(),
                               isFirst, isLast};
      LookOfPart shown;
      for (size_t i = 0; i < kTableParts; ++i) {
        const LookOfPart& part = making.style->parts[i];
        if (!isIn[i] || !making.parts[i]) continue;
        if (!part.ground.empty()) shown.ground = part.ground;
        shown.letters = TQXAttrCache::MergeCharAttr(shown.letters, part.letters);
        if (part.alignment) shown.alignment = part.alignment;
      }
      TakeLookOfPart(*cell, std::move(shown));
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
    if (tag.kind != qxdocx_tblStylePr) return ReadLookOfPart(tag, read.parts[WholeTable]);
    const auto part = std::ranges::find(kPartNames, tag.Word("type"));
    if (part == std::end(kPartNames)) return;
    xml_->ForChildren(
        tag, [&](const Tag& child) { ReadLookOfPart(child, read.parts[part - std::begin(kPartNames)]); });
  });
  if (style.IsTrue("default")) defaultTableStyle_ = id;
}

void Reading::ReadLookOfPart(const Tag& parent, LookOfPart& part) {
  if (parent.kind == qxdocx_rPr) return void(ReadRunProperties(parent, part.letters));
  xml_->ForChildren(parent, [&](const Tag& tag) {
    if (parent.kind == qxdocx_pPr && tag.kind == qxdocx_jc) part.alignment = AlignmentOf(tag);
    if (parent.kind == qxdocx_trPr && tag.Is(qxdoc_prefix_w, "tblHeader")) part.repeatsRows = tag.IsOn();
    if (parent.kind != qxdocx_tcPr || tag.kind != qxdocx_shd) return;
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

void TableStyle::FillUp(const TableStyle& below) {
  TakeLinesAndMargins(look, below.look);
  for (size_t i = 0; i < kTableParts; ++i) {
    if (parts[i].ground.empty()) parts[i].ground = below.parts[i].ground;
    parts[i].letters = TQXAttrCache::MergeCharAttr(below.parts[i].letters, parts[i].letters);
    if (!parts[i].alignment) parts[i].alignment = below.parts[i].alignment;
    if (!parts[i].repeatsRows) parts[i].repeatsRows = below.parts[i].repeatsRows;
  }
  if (!rowsOfBand) rowsOfBand = below.rowsOfBand;
  formatsParagraphs |= below.formatsParagraphs;
}

const TableStyle& Reading::TableStyleOf(const std::u16string& id) {
  const std::u16string& known = tableStyles_.contains(id) ? id : defaultTableStyle_;
  TableStyle& style = tableStyles_.try_emplace(known, &props_).first->second;
  for (int i = 0; i < kMaxBaseStyles; ++i) {
    const auto base = tableStyles_.find(std::exchange(style.basedOn, {}));
    if (base == tableStyles_.end()) break;
    style.FillUp(base->second);
    style.basedOn = base->second.basedOn;
  }
  return style;
}

void TakeTableStyle(TParagraph& table, const TableInMaking& making) {
  TakeLinesAndMargins(table, making.style->look);
  constexpr int kUsualPadding = 108;  // 0.19 cm, where nobody says anything
  for (const uint8_t side : {attr::PaddingLeft, attr::PaddingRight})
    if (!table.AHasAttrib(side)) table.ASet(side, kUsualPadding);
  TakeLookOfParts(table, making);
}

}  // namespace vexa::docx
