#include "wordproc/core/paragraph/look.h"

#include "wordproc/core/attributes/border.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {
namespace {

constexpr SideValues kPaddingCodes{attr::PaddingLeft, attr::PaddingTop, attr::PaddingRight,
                                   attr::PaddingBottom};

std::optional<int> PaddingOfSide(const TQXTextStyle& style, TOneBorderType side) {
  const auto code = static_cast<uint8_t>(kPaddingCodes[side]);
  const TQXTextStyle* giver = style.GiverOf({code, attr::PaddingAll});
  if (!giver) return std::nullopt;
  return giver->AGetDef(code, giver->AGetDef(attr::PaddingAll, 0));
}

std::optional<int> OfGiver(const TQXTextStyle& style, uint8_t code) {
  const TQXTextStyle* giver = style.GiverOf({code});
  return giver ? giver->AGet(code) : std::nullopt;
}

}  // namespace

SideValues PaddingOf(const TQXTextStyle& style) {
  SideValues padding{};
  for (const TOneBorderType side : {BlLeft, BlTop, BlRight, BLBottom})
    padding[side] = PaddingOfSide(style, side).value_or(0);
  return padding;
}

SideValues PaddingOfCell(const TParagraph& cell) {
  const TParagraph *row = cell.ParentRow(), *table = cell.ParentTable();
  const TQXRTFDataCollectionBase* document = cell.Document();
  if (document && document->Has(qxDontUseRowPadding)) row = nullptr;
  if (document && document->Has(qxDontUseTablePadding)) table = nullptr;
  SideValues padding{};
  for (const TOneBorderType side : {BlLeft, BlTop, BlRight, BLBottom}) {
    for (const TParagraph* place : {&cell, row, table}) {
      const std::optional<int> said = place ? PaddingOfSide(*place, side) : std::nullopt;
      if (!said) continue;
      padding[side] = *said;
      break;
    }
  }
  return padding;
}

int BorderFlagsOf(const TQXTextStyle& style) {
  return WithSidesOfBox(OfGiver(style, attr::BorderFlags).value_or(0));
}

bool ShareBox(const TParagraph* upper, const TParagraph* lower) {
  if (!upper || !lower || upper->Has(qxstLoadedFromHTML) || upper->Hidden() || lower->Hidden() ||
      upper->ParagraphType() != lower->ParagraphType() || BorderFlagsOf(*upper) & kLastOfBorderRun)
    return false;
  for (const uint8_t indent : {attr::IndentLeft, attr::IndentRight, attr::IndentFirst})
    if (upper->AGetDefInherited(indent, 0) != lower->AGetDefInherited(indent, 0)) return false;
  TBorder above, below;
  return upper->AGetBorder(above) && lower->AGetBorder(below) && above == below &&
         above.LineType.HasAny({BlLeft, BlRight}) && !above.LineType.Has(BlInsideH);
}

std::optional<ShadingColours> ShadingOf(const TQXTextStyle& style) {
  const TQXTextStyle* giver = style.GiverOf({attr::FGColor, attr::BGColor});
  if (!giver) return std::nullopt;
  return ShadingColours{giver->AGetDef(attr::FGColor, 0), giver->AGetDef(attr::BGColor, 0)};
}

LineSpacing LineSpacingOf(const TQXTextStyle& style) {
  const TQXTextStyle* giver = style.GiverOf({attr::LineHeight, attr::SpaceBetween});
  if (!giver) return {};
  const int percent = giver->AGetDef(attr::LineHeight, 0);
  return {percent, percent == 0 ? giver->AGetDef(attr::SpaceBetween, 0) : 0};
}

Indents IndentsOf(const TQXTextStyle& style, const TQXTextStyle* list) {
  const auto read = [&](uint8_t code, const TQXTextStyle* between) {
    std::optional<int> twips = style.AGet(code);
    if (!twips && between) twips = between->AGet(code);
    return twips ? twips : OfGiver(style, code);
  };
  return {read(attr::IndentFirst, list), read(attr::IndentLeft, list), read(attr::IndentRight, nullptr)};
}

const TQXTextStyle* TabStopsOf(const TQXTextStyle& style) {
  const TQXTextStyle* holder = &style;
  while (holder->HasSourceTemplate()) holder = holder->SourceTemplate();
  return holder->FindInChain([](const TQXTextStyle& link) { return link.TabstopCount() > 0; });
}

}  // namespace vexa
