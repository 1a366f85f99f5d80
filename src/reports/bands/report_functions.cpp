/*
 * Provides the functions that formulas can call while a report is merged, and reads numbers out of
 * table cells for them. StartReportFunctions registers each handler under its name. A handler
 * takes its arguments from the call, reaches the running merge through the destination of the
 * engine, and leaves its result in the call or, for pictures and fields, in the result object of
 * the engine. Many of them act on the current level of the merge or on the variable being
 * calculated, and have a plain result for when there is none.
 */
#include "reports/bands/report_functions.h"

#include <algorithm>

#include "reports/bands/super_merge.h"
#include "reports/formula/engine.h"
#include "reports/formula/function_table.h"
#include "reports/formula/shown_text.h"
#include "wordproc/core/document/linked_content.h"
#include "wordproc/core/tables/cell_text.h"
#include "wordproc/core/textobjects/object.h"

namespace vexa {

// Without names, the first text in the cell that yields a number wins, and if none does, the first
// text of the cell decides, even when it is empty. With names, the first merge field that bears
// one of them decides alone: if its text has no number, later fields are not tried.
std::optional<double> QXRepExtractNumber(const TParagraph& cell, std::span<const std::u16string> fieldNames) {
  if (fieldNames.empty()) {
    // The currency may have a paragraph of its own.
    for (const TParagraph* par = &cell; par; par = NextTextIn(cell, *par))
      if (const std::u16string text = ShownText(*par); !text.empty())
        if (const std::optional<double> number = QXRepExtractNumber(text)) return number;
    return QXRepExtractNumber(ShownText(FirstTextOf(cell)));
  }
  const auto isNamed = [&](const TQXTextObj* object) {
    // Only start tags count, so the text is read from where a field begins.
    return IsStartTag(object) && object->ObjType() == qxobjMergeField &&
           std::ranges::any_of(fieldNames, [&](const std::u16string& name) { return object->NameIs(name); });
  };
  for (const TParagraph* par = &cell; par; par = NextTextIn(cell, *par))
    for (int pos = 0; par->HasObjects() && pos < par->CharCount(); ++pos)
      if (const TQXTextObj* object = par->GetObjectRef(pos); isNamed(object))
        return QXRepExtractNumber(ShownText(*object));
  return std::nullopt;
}

namespace report_functions {
namespace {

using Call = TQXEvalFunction;

TQXSuperMerge* ReportOf(Call& call) {
  return As<TQXSuperMerge>(call.Engine()->FDestination);
}

TQXTextCombineStack* StackOf(Call& call) {
  return ReportOf(call) ? ReportOf(call)->Stack() : nullptr;
}

// Null outside of a report as well as when the formula is not calculated for a variable, so
// callers need just this one check.
TQXBandVar* VariableOf(Call& call) {
  return ReportOf(call) ? As<TQXBandVar>(call.Engine()->FDestinationObj) : nullptr;
}

// Parameters are numbered from 1. Functions whose argument may be left out get an empty text here
// and must look at the count to tell the two apart.
std::u16string TextArgument(Call& call) {
  return call.ParamCount() > 0 ? call.GetParams(1).StringValue() : std::u16string();
}

TQXRTFDataCollectionBase* ResultDocument(Call& call) {
  // Needs a merge as the destination, since a reference has no empty case like the pointer of
  // ReportOf.
  return Cast<TQXSuperMerge>(call.Engine()->FDestination).GetDestination();
}

// The name comes from the template, so the host is asked first, as it is for every linked picture.
std::unique_ptr<TQXObject> LinkedPicture(TQXRTFDataCollectionBase& document, std::u16string_view name) {
  TQXTextObj holder(qxobjImage);
  holder.SetDataCollection(&document);
  if (!AskForLinkedImage(document, nullptr, {}, name, &holder))
    return QXCreateObjectFromFile(&document, name, false);
  // The host has taken over the request, so an empty holder means no picture and the file is not
  // tried.
  if (!holder.ObjRef()) return nullptr;
  // The holder ends with this function, so the caller gets a copy of its own, with the size that
  // the holder has.
  std::unique_ptr<TQXObject> picture = holder.ObjRef()->CreateCopy(&document);
  picture->SetWidthTW(holder.Width());
  picture->SetHeightTW(holder.Height());
  return picture;
}

void LoadObjFromFile(Call& call, TQXEvalVarType) {
  TQXRTFDataCollectionBase* document = ResultDocument(call);
  std::unique_ptr<TQXObject> object = document ? LinkedPicture(*document, TextArgument(call)) : nullptr;
  if (object) object->SetWriteRTFMode(wobAutomatic);
  // The engine takes over the object. Without a picture this sets null, which also clears what
  // stood there before.
  call.Engine()->FResultObject = std::move(object);
}

void NewField(Call& call, TQXEvalVarType) {
  auto field = std::make_unique<TQXObjectField>(ResultDocument(call));
  field->fieldName = TextArgument(call);
  call.Engine()->FResultObject = std::move(field);
}

void CountInGroup(Call& call, TQXEvalVarType) {
  // -1 tells that no report is running, 0 that one is but has no level yet.
  call.SetIntValue(!ReportOf(call) ? -1 : StackOf(call) ? StackOf(call)->Count() : 0);
}

void CountInParentGroup(Call& call, TQXEvalVarType) {
  const TQXTextCombineStack* outer = StackOf(call) ? StackOf(call)->Previous() : nullptr;
  // A level around this one counts only if it has a group, else the result is 0 as at the
  // outermost level.
  call.SetIntValue(!ReportOf(call) ? -1 : outer && outer->CurrentGroup() ? outer->Count() : 0);
}

template <bool kMerge>
void ParCSS(Call& call, TQXEvalVarType) {
  const std::u16string text = TextArgument(call);
  // Serves two functions. SetParCSS merges its argument into the style; ClearParCSS sets its
  // argument without merging, or clears the style when called without one.
  if (TQXTextStyle* style = ReportOf(call) ? ReportOf(call)->MergePar() : nullptr)
    call.ParamCount() > 0 ? style->ASetQXSS(text, {.merge = kMerge}) : style->Clear();
  call.SetStringValue({});
}

template <bool kMerge>
void CharCSS(Call& call, TQXEvalVarType) {
  const std::u16string text = TextArgument(call);
  if (TQXStoredCharAttrInterface* attributes = ReportOf(call) ? ReportOf(call)->MergeAttr() : nullptr)
    call.ParamCount() > 0 ? attributes->ASetQXSS(text, {.merge = kMerge}) : attributes->Clear();
  call.SetStringValue({});
}

void ResetCharAttr(Call& call, TQXEvalVarType) {
  // Leaves just a mark on the current level; no attribute changes here.
  if (StackOf(call)) StackOf(call)->resetCharAttr = true;
  call.SetStringValue({});
}

template <TParagraph* (TQXTextCombineStack::*kParagraph)() const>
void SetBookmark(Call& call, TQXEvalVarType) {
  const std::u16string name = TextArgument(call);
  // The template argument chooses whether the band or the group of the current level gets the
  // name.
  if (TQXBand* band = StackOf(call) ? GetBandObj((StackOf(call)->*kParagraph)()) : nullptr)
    band->bookmark = name;
  call.SetStringValue({});
}

void Field(Call& call, TQXEvalVarType) {
  if (!VariableOf(call)) return;
  const std::u16string text = ReportOf(call)->ReadVariable(TextArgument(call));
  // A number is looked for only where the formula expects one. If the text has none, the text
  // itself is the result even then.
  const bool wantsNumber = call.ExpectedType() == qxevFloat || call.ExpectedType() == qxevInteger;
  const std::optional<double> number = wantsNumber ? QXRepExtractNumber(text) : std::nullopt;
  number ? call.SetFloatValue(*number) : call.SetFieldText(text);
}

void Var(Call& call, TQXEvalVarType) {
  // The other variable is looked up from the group of the one being calculated. If it is not
  // found, the result is 0, which cannot be told from a real zero.
  const TQXBand* group = VariableOf(call) ? VariableOf(call)->currentGroup : nullptr;
  const TQXBandVar* other = group ? ReportOf(call)->FindVariable(group, TextArgument(call)) : nullptr;
  call.SetFloatValue(other ? other->Value() : 0);
}

void ElementsAdd(Call& call, TQXEvalVarType) {
  if (!VariableOf(call)) return call.SetFloatValue(0);
  // A text as the key is the name of a variable, whose content becomes the label of the element. A
  // key of another type is itself turned into the label.
  const TQXEvalValue key = call.GetParams(1).Value();
  const std::u16string text =
      key.type == qxevString ? ReportOf(call)->ReadVariable(key.text) : StringOrEmpty(key);
  const double value = call.GetParams(2).FloatValue();
  VariableOf(call)->ElementsAdd(text, value, kNoColour);
  call.SetFloatValue(value);
}

void ElementsClear(Call& call, TQXEvalVarType) {
  if (VariableOf(call)) VariableOf(call)->ElementsClear();
  call.SetFloatValue(0);
}

// Folds the numbers of the cells that `next` leads to. An argument limits their count, or names a field.
template <class Next, class Combine>
void FoldCells(Call& call, Next next, Combine combine) {
  const auto* field = As<CalculatedField>(call.Engine()->FDestinationObj);
  // The walk starts at the cell that holds the formula, which is not counted itself, since `next`
  // is called before the first number is read.
  const TParagraph* cell = field && field->par && field->par->ParentRow() ? field->par->Cell() : nullptr;
  if (!cell) return call.SetFloatValue(0);
  std::vector<std::u16string> names;
  int limit = INT32_MAX;
  for (int index = 1; index <= call.ParamCount(); ++index) {
    const TQXEvalValue argument = call.GetParams(index).Value();
    if (argument.type == qxevString)
      names.push_back(argument.text);
    else if (argument.type == qxevInteger)
      limit = argument.integer;
    else
      return call.SetStringValue(u"Param Error");
  }
  // Empty until the first number is found, which is then taken as it is. Starting from 0 would
  // turn every product into 0.
  std::optional<double> result;
  // The limit counts the cells visited, not the numbers found. With a limit of 3 and the cells 10,
  // one without a number, 5 and 7, a sum ends at 15 and never reaches the 7.
  for (; limit > 0 && (cell = next(*cell)); --limit) {
    if (cell->AGetDef(attr::ParFlags, 0) & kHoldsNoAmount) continue;
    if (const auto number = QXRepExtractNumber(*cell, names))
      result = result ? combine(*result, *number) : *number;
  }
  call.SetFloatValue(result.value_or(0));
}

void SumAbove(Call& call, TQXEvalVarType) {
  // Goes up by one row and stays in the same column. A row with another number of cells ends the
  // sum, as the top of the table does, because its columns may not match.
  const auto above = [](const TParagraph& cell) -> const TParagraph* {
    const TParagraph* row = cell.ParentPar()->PrevPar();
    return row && row->ChildrenCount() == cell.SiblingCount() ? row->Children(cell.SiblingNr()) : nullptr;
  };
  FoldCells(call, above, std::plus());
}

void MultLeft(Call& call, TQXEvalVarType) {
  // Goes left until the first cell of the row, so cells with 2 and 3 before the formula give 6.
  FoldCells(
      call, [](const TParagraph& cell) { return cell.PrevPar(); }, std::multiplies());
}

}  // namespace
}  // namespace report_functions

void StartReportFunctions() {
  using namespace report_functions;
  // Left off the functions that change styles, bookmarks or elements or that make an object.
  constexpr TQXFunctOptions kReads{qxfoOnlyReads};
  QXEvalRegisterFunction(u"LoadObjFromFile", 1, 1, LoadObjFromFile, {});
  QXEvalRegisterFunction(u"NewField", 1, 1, NewField, {});
  QXEvalRegisterFunction(u"CountInGroup", 0, 0, CountInGroup, {qxevInteger}, kReads);
  QXEvalRegisterFunction(u"CountInParentGroup", 0, 0, CountInParentGroup, {qxevInteger}, kReads);
  QXEvalRegisterFunction(u"SetParCSS", 1, 1, ParCSS<true>, {});
  QXEvalRegisterFunction(u"SetCharCSS", 1, 1, CharCSS<true>, {});
  QXEvalRegisterFunction(u"ResetCharAttr", 0, 0, ResetCharAttr, {});
  QXEvalRegisterFunction(u"ClearParCSS", 0, 1, ParCSS<false>, {});
  QXEvalRegisterFunction(u"ClearCharCSS", 0, 1, CharCSS<false>, {});
  QXEvalRegisterFunction(u"SetBandBookmark", 1, 1, SetBookmark<&TQXTextCombineStack::CurrentBand>, {});
  QXEvalRegisterFunction(u"SetGroupBookmark", 1, 1, SetBookmark<&TQXTextCombineStack::CurrentGroup>, {});
  QXEvalRegisterFunction(u"Field", 1, 1, Field, {qxevFloat, qxevString}, kReads);
  QXEvalRegisterFunction(u"Var", 1, 1, Var, {qxevFloat}, kReads);
  QXEvalRegisterFunction(u"ElementsAdd", 2, 2, ElementsAdd, {});
  // A second name for the handler above, with a number declared as its result. The handler reads
  // both parameters without asking for their count, so both entries must demand two.
  QXEvalRegisterFunction(u"Add", 2, 2, ElementsAdd, {qxevFloat});
  QXEvalRegisterFunction(u"ElementsClear", 0, 0, ElementsClear, {});
  QXEvalRegisterFunction(u"SumAbove", 0, 2, SumAbove, {qxevFloat}, kReads);
  QXEvalRegisterFunction(u"Mult_Left", 1, 1, MultLeft, {qxevFloat}, kReads);
}

}  // namespace vexa
