// Formulas in paragraphs and fields, and the values of cells that formulas ask for.
#include <algorithm>

#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/scope_exit.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/number_text.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/hooks.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {
namespace {

bool HasCalcName(const TParagraph& par, std::u16string_view name) {
  return par.AHasAttrib(attr::PAR_NAME) && SameText(Trim(par.QXATName()), name);
}

template <class Test>
NamedSum SumOfParagraphs(TQXRTFDataCollectionBase& document, Test counts) {
  NamedSum result;
  for (TParagraph* par = document.FirstPar(); par; par = par->GlobalNext()) {
    if (const std::optional<double> value = counts(*par) ? document.GetParValue(par) : std::nullopt) {
      result.sum += *value;
      ++result.count;
    }
  }
  return result;
}

double ValueOfCell(TQXRTFDataCollectionBase& document, TParagraph* cell) {
  const std::optional<double> value = document.GetParValue(cell);
  if (!value) document.state.getCellValueError = true;
  return value.value_or(0);
}

// These two return whether they changed a text.
bool EvaluateCommand(TQXRTFDataCollectionBase& document, TParagraph& par) {
  const std::u16string command = par.AGetDefStringProp(attr::PAR_COMMAND, {});
  const auto text = QXCalcEvaluateHook(document, &par, -1, Trim(command), par.AGetDef(attr::PAR_FORMAT, 0));
  if (text) par.SetText(*text).Include(paprMustInit);
  return text.has_value();
}

bool EvaluateFields(TQXRTFDataCollectionBase& document, TParagraph& par) {
  bool changed = false;
  for (int pos = 0; par.HasObjects() && pos < par.CharCount(); ++pos) {
    TQXTextObj* field = par.GetObjectRef(pos);
    if (!field || field->ObjType() != qxobjTextObject || field->Source().empty()) continue;
    if (const auto text = QXCalcEvaluateHook(document, &par, pos, field->Source(), field->IParam())) {
      field->SetEmbeddedText(*text);
      par.Include(paprMustInit);
      changed = true;
    }
  }
  return changed;
}

}  // namespace

bool TQXRTFDataCollectionBase::RecalcText(bool pars, bool fields) {
  bool changed = static_cast<bool>(OnRecalcText);
  if (OnRecalcText) OnRecalcText(*this, pars, fields);
  if (!QXCalcDeclareHook || !QXCalcEvaluateHook || (!pars && !fields)) return changed;

  TQXGetCellCommandNamesModes modes;
  modes.Put(qxListParCalcNames, pars);
  modes.Put(qxListTxtObjectNames, fields);
  TStringList names;
  ListNamesAndCommands(modes, names);
  for (int i = 0; i < names.Count(); ++i) names.SetLine(i, names.Line(i) + u":=0.0;");
  QXCalcDeclareHook(*this, names);

  const ScopeExit done([&] { currentCalcPar_ = nullptr; });
  for (TParagraph* par = FirstPar(); par; par = par->GlobalNext()) {
    currentCalcPar_ = par;
    if (pars && par->AHasAttrib(attr::PAR_COMMAND))
      changed |= EvaluateCommand(*this, *par);
    else if (fields)
      changed |= EvaluateFields(*this, *par);
  }
  return changed;
}

std::optional<double> TQXRTFDataCollectionBase::GetParValue(TParagraph* par) {
  if (!par) return std::nullopt;
  std::u16string text = par->Text();
  const std::optional<double> value = QXCalcParValueHook
                                          ? QXCalcParValueHook(*this, text, par->AGetDef(attr::PAR_FORMAT, 0))
                                          : ParseHostNumber(std::move(text));
  return value;
}

double TQXRTFDataCollectionBase::GetLeftParValue(int n) {
  const TParagraph* cell = currentCalcPar_ ? currentCalcPar_->Cell() : nullptr;
  return ValueOfCell(*this, cell && n <= cell->ColNr() ? cell->Sibling(cell->ColNr() - n) : nullptr);
}

double TQXRTFDataCollectionBase::GetPreviousRowValue(int n) {
  const TParagraph* cell = currentCalcPar_ ? currentCalcPar_->Cell() : nullptr;
  const TParagraph* row = cell ? cell->ParentRow() : nullptr;
  const TParagraph* earlier = row && n <= row->SiblingNr() ? row->Sibling(row->SiblingNr() - n) : nullptr;
  return ValueOfCell(*this, earlier ? earlier->Children(cell->ColNr()) : nullptr);
}

NamedSum TQXRTFDataCollectionBase::GetNamedCalcParValue(std::u16string_view name) {
  return SumOfParagraphs(*this, [&](const TParagraph& par) { return HasCalcName(par, name); });
}

NamedSum TQXRTFDataCollectionBase::GetNamedParValue(std::u16string_view name) {
  return SumOfParagraphs(*this, [&](const TParagraph& par) { return SameText(par.Name(), name); });
}

NamedSum TQXRTFDataCollectionBase::GetNamedCalcParValueOnPage(std::u16string_view name, int pageNr) {
  NamedSum result;
  for (TParagraph* par = pageNr >= 0 ? FirstBodyPar() : nullptr; par; par = par->Next()) {
    if (par->layout.pageNr != pageNr || !HasCalcName(*par, name)) continue;
    // Amounts are printed with their currency, which is passed over.
    std::u16string amount(par->CharItem());
    std::erase_if(amount, [](char16_t c) {
      return std::u16string_view(u"0123456789,.-").find(c) == std::u16string::npos;
    });
    if (const std::optional<double> value = ParseHostNumber(std::move(amount))) {
      result.sum += *value;
      ++result.count;
    }
  }
  return result;
}

}  // namespace vexa
