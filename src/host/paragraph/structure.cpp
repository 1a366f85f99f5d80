// A paragraph in its tree: walking, adding, and what it is in its table.
#include "editor/editor.h"
#include "host/paragraph/par_interface.h"
#include "host/paragraph/tree_edits.h"
#include "host/references/host_values.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/units.h"

namespace vexa {
namespace {

TParagraph* RelativeOf(const TParagraph& par, int64_t which) {
  switch (which) {
    case IQXParInterface::kItsCell: return par.Cell();
    case IQXParInterface::kItsRow: return par.ParentRow();
    case IQXParInterface::kItsTable: return par.ParentTable();
    case IQXParInterface::kCellRoundItsTable: return par.ParentCell();
    case IQXParInterface::kItsOuterTable: return par.ParentParentTable();
    default: return nullptr;
  }
}

bool HasFlag(const TParagraph* par, TParOneProp flag) {
  return par && par->Has(flag);
}

void PutFlagIn(TParagraph* par, TParOneProp flag, bool on) {
  if (par) PutFlag(*par, flag, on);
}

// The formatter and the writers rely on tables of rows, and rows of cells.
bool MayBecome(const TParagraph& par, TQXParagraphType type) {
  const TParagraph* parent = par.ParentPar();
  if (type == par.ParagraphType()) return true;
  if (par.Has(paprIsTable) || (parent && parent->IsTable())) return false;
  if (type == qxIsTable) return par.IsEmpty();
  return type != qxIsTableRow && !(par.IsTable() && par.HasChildren());
}

}  // namespace

Status TQXParStyleInterface::GetPtr(int64_t* paragraph) {
  return Read(paragraph, [&] { return ReferenceOf(ProcessChars()); });
}

Status TQXParStyleInterface::SetPtr(int64_t paragraph, WordBool* found) {
  return Read(found, [&] {
    const TParagraph* par = ProcessChars();
    const TQXRTFDataCollectionBase* document = par       ? par->Document()
                                               : editor_ ? editor_->RTFData()
                                                         : DataCol();
    TParagraph* relative = par ? RelativeOf(*par, paragraph) : nullptr;
    return Select(relative ? relative : ParagraphOfReference(paragraph, document));
  });
}

Status TQXParStyleInterface::GetPtrChild(int64_t* paragraph) {
  return Read(paragraph, 0, [](TParagraph& par) { return ReferenceOf(par.ChildPar()); });
}

Status TQXParStyleInterface::GetPtrParent(int64_t* paragraph) {
  return Read(paragraph, 0, [](TParagraph& par) { return ReferenceOf(par.ParentPar()); });
}

Status TQXParStyleInterface::GetPtrNext(int64_t* paragraph) {
  return Read(paragraph, 0, [](TParagraph& par) { return ReferenceOf(par.NextPar()); });
}

Status TQXParStyleInterface::GetPtrPrev(int64_t* paragraph) {
  return Read(paragraph, 0, [](TParagraph& par) { return ReferenceOf(par.PrevPar()); });
}

Status TQXParStyleInterface::SelectNextPar(WordBool deep, WordBool* found) {
  return Read(found, false, [&](TParagraph& par) { return Select(deep ? par.Next() : par.NextPar()); });
}

Status TQXParStyleInterface::SelectNextParGlobal(WordBool deep, WordBool* found) {
  return Read(found, false,
              [&](TParagraph& par) { return Select(deep ? par.GlobalNext() : par.GlobalNextPar()); });
}

Status TQXParStyleInterface::SelectPrevPar(WordBool deep, WordBool* found) {
  return Read(found, false, [&](TParagraph& par) { return Select(deep ? par.Prev() : par.PrevPar()); });
}

Status TQXParStyleInterface::SelectChildPar(WordBool* found) {
  return Read(found, false, [&](TParagraph& par) { return Select(par.ChildPar()); });
}

Status TQXParStyleInterface::SelectParentPar(WordBool* found) {
  return Read(found, false, [&](TParagraph& par) { return Select(par.ParentPar()); });
}

Status TQXParStyleInterface::SelectFirstSibling(WordBool* found) {
  return Read(found, false, [&](TParagraph& par) { return Select(par.FirstSibling()); });
}

Status TQXParStyleInterface::SelectLastSibling(WordBool* found) {
  return Read(found, false, [&](TParagraph& par) { return Select(par.LastSibling()); });
}

Status TQXParStyleInterface::SelectSiblingNr(int32_t number, WordBool* found) {
  return Read(found, false, [&](TParagraph& par) { return Select(par.Sibling(number)); });
}

Status TQXParStyleInterface::GetSiblingNr(int32_t* number) {
  return Read(number, -1, [](TParagraph& par) { return par.SiblingNr(); });
}

Status TQXParStyleInterface::GetSiblingCount(int32_t* count) {
  return Read(count, 0, [](TParagraph& par) { return par.SiblingCount(); });
}

Status TQXParStyleInterface::SelectFirstPar() {
  return Read([&] {
    if (const TParagraph* par = ProcessChars()) Remember(par->RTFData()->FirstPar());
  });
}

Status TQXParStyleInterface::SelectLastPar() {
  return Read([&] {
    if (const TParagraph* par = ProcessChars()) Remember(par->RTFData()->LastPar());
  });
}

Status TQXParStyleInterface::SelectFirstParGlobal() {
  return Read([&] {
    if (const TParagraph* par = ProcessChars()) Remember(par->Document()->FirstPar());
  });
}

// ---- Changing the tree ----

Status TQXParStyleInterface::AppendChild(int64_t* paragraph) {
  return Edit(paragraph, 0, [&](TParagraph& par) { return ReferenceOf(AddChild(par)); });
}

Status TQXParStyleInterface::AppendNext(int64_t* paragraph) {
  return Edit(paragraph, 0, [&](TParagraph& par) {
    TParagraph* sibling = AddSibling(par, false);
    SetParagraph(sibling);
    return ReferenceOf(sibling);
  });
}

Status TQXParStyleInterface::SwapWithNextPar() {
  return Edit([&] {
    if (const TParagraph* par = ProcessChars(); par && par->NextPar())
      ChangeText([](TParagraph& par) { SwapWithNext(RequireIdle(par)); });
  });
}

Status TQXParStyleInterface::SwapWithPrevPar() {
  return Edit([&] {
    if (const TParagraph* par = ProcessChars(); par && par->PrevPar())
      ChangeText([](TParagraph& par) { SwapWithNext(*RequireIdle(par).PrevPar()); });
  });
}

Status TQXParStyleInterface::GetParType(int32_t* type) {
  return Read(type, -1, [](TParagraph& par) -> int { return par.ParagraphType(); });
}

Status TQXParStyleInterface::SetParType(int32_t type) {
  return Edit([&] {
    if (type < 0) return;
    const TQXParagraphType wanted = HostEnum(type, qxIsTableTemplateList);
    ChangeText([&](TParagraph& par) {
      if (!MayBecome(par, wanted)) throw Error("The paragraph cannot be of this type here");
      RequireIdle(par).SetParagraphType(wanted);
    });
  });
}

// ---- Flags ----

Status TQXParStyleInterface::Get_IsNewPage(WordBool* value) {
  return Read(value, false, [](TParagraph& par) { return par.IsNewPage(); });
}

Status TQXParStyleInterface::Set_IsNewPage(WordBool value) {
  return Edit([&] { ChangeText([&](TParagraph& par) { PutNewPage(par, value); }); });
}

Status TQXParStyleInterface::Get_IsHidden(WordBool* value) {
  return Read(value, [&] { return HasFlag(ProcessChars(), paprHidden); });
}

Status TQXParStyleInterface::Set_IsHidden(WordBool value) {
  return Edit([&] { PutFlagIn(ProcessChars(), paprHidden, value); });
}

Status TQXParStyleInterface::Get_IsColMerge(WordBool* value) {
  return Read(value, false, [](TParagraph& par) { return HasFlag(par.Cell(), paprColMerge); });
}

Status TQXParStyleInterface::Set_IsColMerge(WordBool value) {
  return Edit([&] {
    if (const TParagraph* par = ProcessChars()) PutFlagIn(par->Cell(), paprColMerge, value);
  });
}

Status TQXParStyleInterface::Get_IsRowMerge(WordBool* value) {
  return Read(value, false, [](TParagraph& par) { return HasFlag(par.Cell(), paprRowMerge); });
}

Status TQXParStyleInterface::Set_IsRowMerge(WordBool value) {
  return Edit([&] {
    if (const TParagraph* par = ProcessChars()) PutFlagIn(par->Cell(), paprRowMerge, value);
  });
}

Status TQXParStyleInterface::Get_IsHeaderRow(WordBool* value) {
  return Read(value, false, [](TParagraph& par) { return HasFlag(RowAt(par), paprIsHeader); });
}

Status TQXParStyleInterface::Set_IsHeaderRow(WordBool value) {
  return Edit([&] {
    if (TParagraph* par = ProcessChars()) PutFlagIn(RowAt(*par), paprIsHeader, value);
  });
}

Status TQXParStyleInterface::Get_IsFooterRow(WordBool* value) {
  return Read(value, false, [](TParagraph& par) { return HasFlag(RowAt(par), paprIsFooter); });
}

Status TQXParStyleInterface::Set_IsFooterRow(WordBool value) {
  return Edit([&] {
    if (TParagraph* par = ProcessChars()) PutFlagIn(RowAt(*par), paprIsFooter, value);
  });
}

// ---- Measures ----

Status TQXParStyleInterface::StartCPOffset(int32_t* position) {
  return Read(position, -1, [](TParagraph& par) { return par.Position(); });
}

Status TQXParStyleInterface::Get_WidthTW(int32_t* value) {
  return ReadLaidOut(value, 0, [](TParagraph& par) { return par.IsWidthTw(); });
}

Status TQXParStyleInterface::WidthTwips(int32_t* width) {
  return ReadLaidOut(width, -1, [](TParagraph& par) { return par.IsWidthTw(); });
}

Status TQXParStyleInterface::HeightTwips(int32_t* height) {
  return ReadLaidOut(height, -1, [&](TParagraph& par) {
    const int units = par.Height(false);
    return FollowsCursor() ? MulDiv(units, kTwipsPerInch, editor_->Memo()->CurrentYPixelsPerInch()) : units;
  });
}

}  // namespace vexa
