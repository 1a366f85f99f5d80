// What the selected text has in common.
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/selection_attr.h"
#include "wordproc/engine/edit/engine_edit.h"

namespace vexa {

bool TQXRTFEngineEdit::Selected() {
  // The cursor is asked only when there is data; without it the answer is false.
  return HasData() && Cursor()->IsSelected(true);
}

// Gives nothing without a selection, so callers can tell that apart from a selection in which
// nothing differs.
std::optional<TQXBlockAttribute> TQXRTFEngineEdit::GetBlockAttr() {
  if (!Selected()) return std::nullopt;
  const TQXSelectedTextAttrInterface& selected = Cursor()->SelectedTextAttr();
  const TQXSelectionContents contents = Cursor()->SelectionContents();
  // A flag is set where the query over the whole selection yields no value. The styles fall back
  // to an empty set in that case. The table flag is worked out differently: it needs both standard
  // text and table cells in the selection, so a selection of cells alone leaves it unset.
  return TQXBlockAttribute{
      .unionStyle = selected.GetStyles().value_or(WrtStyle{}),
      .fontDiffers = !selected.GetFont(),
      .sizeDiffers = !selected.GetFontSize(),
      .colorDiffers = !selected.GetColorNr(),
      .bkColorDiffers = !selected.GetBGColorNr(),
      .alignDiffers = !selected.AGet(attr::Alignment),
      .indentfirstDiffers = !selected.AGet(attr::IndentFirst),
      .indentleftDiffers = !selected.AGet(attr::IndentLeft),
      .indentrightDiffers = !selected.AGet(attr::IndentRight),
      .spacebeforeDiffers = !selected.AGet(attr::SpaceBefore),
      .spaceafterDiffers = !selected.AGet(attr::SpaceAfter),
      .spacebetweenDiffers = !selected.AGet(attr::SpaceBetween),
      .parcolorDiffers = !selected.AGet(attr::FGColor),
      .parshadingDiffers = !selected.AGet(attr::ShadingValue),
      .parstyleDiffers = !selected.AGetBaseStyle(),
      .parInTableDiffers = contents.Has(qxSelStandardText) && contents.Has(qxSelTableCells),
      .parIDDiffers = !selected.AGet(attr::ParID),
      .parBorderDiffers = !selected.AGet(attr::BorderFlags)};
}

}  // namespace vexa
