// The template rows of a data-bound table.
#include "wordproc/core/paragraph/edit_tools.h"

namespace vexa {

using namespace paragraph_tools;

bool TParagraph::GridActivate(std::u16string_view name, int defaultRowHeight, int maxDataRowCount) {
  if (type_ != qxIsTable) return false;
  SetName(name);
  ASet(attr::ROWDefaultHeight, defaultRowHeight);
  Include(paprGridTable);
  SetTemplatePar(nullptr);
  for (TParagraph* row = ChildPar(); row; row = row->next_) {
    if (!IsRow(row) && row->type_ != qxIsTableRowGroup) continue;
    if (IsRow(row) && !row->prop_.HasAny({paprIsHeader, paprIsFooter}) && maxDataRowCount-- <= 0) continue;
    Templates().Append(
        row->CreateCopyList(true, {qxParCopyName, qxParCopyStyles, qxAssignCopyToSourceTemplateRef}));
  }
  return true;
}

TParagraph* TParagraph::MoveChildrenToTemplate(TParagraph& source, bool createRowGroup, int groupLevel) {
  TParagraph* group = nullptr;
  if (createRowGroup) {
    const UndoPause pause(*this);
    group = Templates().Append(NewParagraphFor(*this, qxIsTableRowGroup));
    if (groupLevel >= 0) group->ASet(attr::GROUPLEVEL, groupLevel);
  }
  TParagraph* first = source.ChildPar();
  TQXRTFDataCursor* cursor = CursorOf(source);
  for (TParagraph* row = first; cursor && row; row = row->next_) cursor->ParagraphLeaves(*row);
  Templates().Append(source.UnlinkChildren());
  return group ? group : first;
}

TParagraph* TParagraph::MoveChildrenToTemplate() {
  if (!HasChildren()) return nullptr;
  TParagraph* first = MoveChildrenToTemplate(*this, false, -1);
  AppendChildren(TemplatePar()->CreateCopyList(true, nullptr, {qxParCopyName, qxParCopyStyles}));
  return first;
}

void TParagraph::MoveTemplateToChildren() {
  SetChildPar(nullptr);
  AppendChildren(Templates().TakeAll());
}

}  // namespace vexa
