// The texts of fields, the formulas and conditions of bands, and the events of a run.
#include <algorithm>
#include <cmath>

#include "platform/runtime/blanks.h"
#include "platform/runtime/reason.h"
#include "platform/runtime/restored.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "reports/bands/report_functions.h"
#include "reports/bands/super_merge.h"
#include "reports/formula/engine.h"
#include "wordproc/core/basics/exception_log.h"
#include "wordproc/core/basics/texts.h"
#include "wordproc/core/textobjects/object.h"

namespace vexa {
namespace {

constexpr size_t kLongestFieldFormula = 5000;

// Text outside this list counts as false, so a formula that yields "2" or an empty text does not
// hold.
bool MeansTrue(std::u16string_view text) {
  constexpr std::u16string_view kWords[] = {u"true", u"yes", u"wahr", u".t.", u"1"};
  return std::ranges::any_of(kWords, [&](std::u16string_view word) { return SameText(word, text); });
}

void LogFailedFormula(const Error& error) {
  QXLogException("TQXSuperMerge", ReasonOf(error));
}

}  // namespace

// Runs after handlers and formulas, since they are host code that can alter the template while the
// report holds pointers into it. The exception ends the work before such a pointer is used again.
void TQXSuperMerge::CheckTemplate() const {
  if (templateChanged_) throw Error("stack par has been changed");
}

TQXMMInsertTextContentsClass TQXSuperMerge::GetContentsClass() {
  return [](Document& document) { return std::make_unique<TQXMMInsertTextContents>(document); };
}

std::unique_ptr<TQXMMInsertTextContents> TQXSuperMerge::NewContents(Document& document) {
  std::unique_ptr<TQXMMInsertTextContents> contents = GetContentsClass()(document);
  contents->superMerge = this;
  return contents;
}

// Sources are asked in order: a formula in the field's name, then a variable of the open groups,
// which replaces the formula's result, then the events. The events are passed over once there is a
// value, but the second one is called even when the first has answered.
void TQXSuperMerge::DoMailMergeGetText(std::u16string_view name, TQXMMInsertTextContents& contents) {
  if (options.Has(qxDeleteFieldsInDestination)) contents.options.Add(mmDeleteThisField);
  const Restored attributes(mergeAttr_, &contents.MergeAttr());
  const Restored<TQXTextStyle*> paragraph(mergePar_, contents.field.mergePar);
  contents.modified = false;
  if (evaluator_) {
    FillCalculatedField(name, contents);
    if (const TQXBandVar* variable = FindVariable(Stack() ? Stack()->GroupBand() : nullptr, name)) {
      contents.SetWideStringValue(variable->Text());
      contents.isNull = qxFieldDefault;
    }
  }
  if (contents.modified) return;
  if (InternalOnMailMergeGetText) InternalOnMailMergeGetText(name, contents);
  if (OnMailMergeGetText) OnMailMergeGetText(name, contents);
}

void TQXSuperMerge::TellUnanswered(const TQXMMInsertTextContents& contents) {
  // The insertion fails for a name that is already in the set, so a field that stands in a
  // thousand records is logged once.
  if (!running_ || contents.modified || !unansweredFields_.insert(contents.name).second) return;
  QXLogException("TQXSuperMerge", "The field \"" + ToUtf8(contents.name) + "\" got no value");
}

void TQXSuperMerge::FillCalculatedField(std::u16string_view name, TQXMMInsertTextContents& contents) {
  const bool at = name.starts_with(u'@'), plus = name.starts_with(u'+');
  if (name.empty() || !(useEvalEngine.Has(qxeAllFields) || (at && useEvalEngine.Has(qxeFieldsWith_AT_Sign)) ||
                        (plus && useEvalEngine.Has(qxeFieldsWith_PLUS_Sign))))
    return;
  const std::u16string key(name);
  // A formula that has failed before is not run again; the field gets the failure text at once.
  // The key is the full name with its sign.
  bool error = suspendedFields_.contains(key);
  if (!error)
    EvaluateCondition(&contents, at || plus ? key.substr(1, kLongestFieldFormula) : key, false, error);
  if (!error) return;
  suspendedFields_.insert(key);
  contents.SetWideStringValue(kFailedFormulaText);
}

// Returns defaultValue when formulas are ignored, when the code is empty and when Execute throws;
// error tells the last case from the others. Code that is not empty needs an evaluator, and its
// lack is thrown to the caller and not reported through error.
bool TQXSuperMerge::EvaluateCondition(TQXMMInsertTextContents* contents, std::u16string_view code,
                                      bool defaultValue, bool& error) {
  error = false;
  bool result = defaultValue;
  if (!options.Has(qxIgnoreFormulas) && !code.empty()) {
    if (!evaluator_) throw Error("EVALANGINE was not assignbed to TQXSuperMerge");
    const Restored paragraph(mergePar_, Stack() ? &Stack()->ParProps() : mergePar_);
    const EvalDestination destination(*evaluator_, this, nullptr);
    try {
      const std::u16string text = evaluator_->Execute(code).StringValue();
      result = MeansTrue(text);
      // The type is tested before release, so the evaluator gives up its object only when contents
      // takes it over.
      if (contents && As<TQXObject>(evaluator_->FResultObject.get()))
        contents->SetObj(std::unique_ptr<TQXObject>(As<TQXObject>(evaluator_->FResultObject.release())));
      else if (contents)
        contents->SetStringValue(std::u16string_view(text));
    } catch (const Error& failure) {
      LogFailedFormula(failure);
      error = true;
    }
    CheckTemplate();
  }
  // Asked even when no formula ran. Without OnUserBreak the cancellation is an exception; with it,
  // the handler decides and the code goes on.
  if (IsEscapeDown && IsEscapeDown()) {
    if (!OnUserBreak) throw Error(ToUtf8(QXLoadStr(meUserCancel)));
    OnUserBreak();
  }
  return result;
}

// Nothing means that the code did not run or failed, so callers can tell that from a plain false.
// Code that fails rests for as long as runNumber_ stays the same, and is tried again in a later
// run.
std::optional<bool> TQXSuperMerge::RunBandCode(BandCode& code) {
  if (options.Has(qxIgnoreFormulas) || !useEvalEngine.Has(qxeBandCode) || code.formula.empty() ||
      code.suspendedInRun == runNumber_)
    return std::nullopt;
  bool error = false;
  const bool result = EvaluateCondition(nullptr, std::u16string(code.formula), true, error);
  CheckTemplate();
  if (!error) return result;
  code.suspendedInRun = runNumber_;
  return std::nullopt;
}

std::u16string TQXSuperMerge::ReadVariable(std::u16string_view name) {
  if (!GetSource() || runNumber_ == 0) return {};
  const std::unique_ptr<TQXMMInsertTextContents> contents = NewContents(*GetSource());
  contents->name = name;
  // An unanswered field keeps this text, so ORD.No reads as [ORD.No].
  contents->SetWideStringValue(u'[' + contents->name + u']');
  DoMailMergeGetText(name, *contents);
  CheckTemplate();
  TellUnanswered(*contents);
  return contents->StringValue();
}

// Goes from the group outwards, so a variable of an inner group hides one of the same name further
// out.
const TQXBandVar* TQXSuperMerge::FindVariable(const TQXBand* group, std::u16string_view name) {
  for (const TQXBand* band = group; band; band = band->GetParentGroup())
    if (const int index = band->VarFind(name); index >= 0) return &band->VarGet(index);
  return nullptr;
}

// With the start formula "=0" and the loop formula "+=5" the variable is 5 in the first run, 10 in
// the second and 15 in the third. One that fails keeps the failure text for the later runs and is
// tried again when count is back at 1.
void TQXSuperMerge::RunVariables(TQXBand& group, int count) {
  for (int index = 0; index < group.VarCount(); ++index) {
    TQXBandVar& variable = group.VarGet(index);
    if (count > 1 && variable.Text() == kFailedFormulaText) continue;
    variable.currentGroup = &group;
    try {
      if (count == 1) ApplyFormula(variable, variable.startFormula);
      ApplyFormula(variable, variable.loopFormula);
    } catch (const Error& failure) {
      // ApplyFormula also throws when the template has changed. Checking again here lets that
      // error out, where it would otherwise be logged as a failed formula and the variable written
      // to.
      CheckTemplate();
      LogFailedFormula(failure);
      variable.SetText(kFailedFormulaText);
    }
    variable.currentGroup = nullptr;
  }
}

void TQXSuperMerge::ApplyFormula(TQXBandVar& variable, std::u16string formula) {
  if (!evaluator_ || formula.empty()) return;
  const EvalDestination destination(*evaluator_, this, &variable);
  const char16_t sign = formula[0];
  // With an old value of 10, "+=5" gives 15 and "=5" gives 5. "+5" has no equals sign behind it
  // and is executed as code, whose result is not stored here. For a text of one character,
  // formula[1] is the terminating zero.
  const bool combines = formula[1] == u'=' && std::u16string_view(u"+-*/").find(sign) != formula.npos;
  if (!combines && sign != u'=') {
    evaluator_->Execute(formula);
    return CheckTemplate();
  }
  const double operand = evaluator_->EvaluateAsFloat(formula.substr(combines ? 2 : 1));
  CheckTemplate();
  // Read after the operand is evaluated, so a change that the formula itself makes to the variable
  // counts.
  const double old = variable.Value();
  const double value = sign == u'+'   ? old + operand
                       : sign == u'-' ? old - operand
                       : sign == u'*' ? old * operand
                       : sign == u'/' ? old / operand
                                      : operand;
  // Division by zero ends here too, and RunVariables turns it into the failure text.
  if (!std::isfinite(value)) throw Error("Invalid floating point operation");
  variable.SetValue(value);
}

bool TQXSuperMerge::CheckBandConditions(TQXBand& band, int) {
  std::unique_ptr<TQXMMInsertTextContents> contents;
  // Lines such as "?Country=DE" or "?Country#DE" are conditions, and one that fails is enough to
  // leave the band out. An equals sign anywhere in the line makes it the separator, even behind a
  // "#". Lines without a value are passed over. The loop runs over a copy, since the handlers that
  // supply the values may change the options.
  for (const std::u16string& line : std::vector(band.bandOptions)) {
    if (!line.starts_with(u'?') || !GetSource()) continue;
    const bool equals = line.find(u'=') != line.npos;
    const auto condition = SplitNameValue(std::u16string_view(line).substr(1), equals ? u'=' : u'#');
    if (Trim(condition.value).empty()) continue;
    if (!contents) contents = NewContents(*GetSource());
    contents->name = Trim(condition.name);
    contents->replaceMode = qxconNoChange;
    contents->isNull = qxFieldIsUnknown;
    DoMailMergeGetText(Trim(condition.name), *contents);
    CheckTemplate();
    if (!QXMailMergeTestCondition(Trim(condition.value), equals, *contents)) return false;
  }
  return true;
}

void TQXSuperMerge::DoPrepareBand(TQXBand& band, BandStart& start) {
  const auto& event = band.style == qxmHeader   ? OnPrepareHeader
                      : band.style == qxmFooter ? OnPrepareFooter
                                                : OnPrepareText;
  // A band that its conditions leave out is aborted without its event being fired.
  if (!CheckBandConditions(band, start.count))
    start.abort = true;
  else if (event)
    event(band, start);
}

void TQXSuperMerge::DoPostProcessBandData(TQXBand& band, PrintedRange range) {
  if (OnPostProcessBandData) OnPostProcessBandData(band, range);
}

void TQXSuperMerge::DoBeforeProcessGroup(TQXBand& band, GroupRun& run) {
  // The caller has preset processGroup, so a handler that leaves it alone keeps the decision of
  // the start code.
  if (band.showOnPage == qxmHide || !CheckBandConditions(band, run.count))
    run.processGroup = false;
  else if (BeforeProcessGroup)
    BeforeProcessGroup(band, run);
}

void TQXSuperMerge::DoAfterProcessGroupData(TQXBand& band, std::unique_ptr<TObject>& customData,
                                            bool& abort) {
  if (AfterProcessGroupData) AfterProcessGroupData(band, customData, abort);
}

void TQXSuperMerge::DoAfterProcessGroup(TQXBand& band, std::unique_ptr<TObject>& customData, bool& abort) {
  if (AfterProcessGroup) AfterProcessGroup(band, customData, abort);
}

void TQXSuperMerge::ForgetStoredValues() {
  if (evaluator_ && !makesRoom_) evaluator_->Init();
}

}  // namespace vexa
