// Fields of a text whose formulas are worked out as it is laid out.
#include <algorithm>
#include <utility>

#include "reports/bands/report_functions.h"
#include "reports/bands/super_merge.h"
#include "reports/formula/engine.h"
#include "wordproc/core/basics/exception_log.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/engine/merge/field_value.h"

namespace vexa {

TQXSuperMerge::FieldWork& TQXSuperMerge::FieldWorkFor(const Document* document) {
  constexpr int64_t kMostWork = 2 * TQXCustomEvalEngine::kMostWork;
  const int pdfRun = document ? document->state.pdfRun : 0,
            maxPages = document ? document->state.maxPages : 0;
  if (fieldWork_.document != document || fieldWork_.pdfRun != pdfRun || fieldWork_.maxPages != maxPages)
    fieldWork_ = {document, pdfRun, maxPages, kMostWork, kMostWork};
  return fieldWork_;
}

// Nothing where the saved result stands.
std::optional<std::u16string> TQXSuperMerge::ResultOfField(const TQXTextObj& field, TParagraph* par) {
  constexpr int64_t kWorkOfShownCharacter = 4;
  const std::u16string formula = field.Source();
  const bool onlyReads = !field.IsFromHost();
  // Other programs call their own formulas "=".
  if (!evaluator_ || formula.empty() || (onlyReads && field.Name() == u"=")) return std::nullopt;
  FieldWork& work = FieldWorkFor(par ? par->Document() : nullptr);
  int64_t& left = onlyReads ? work.leftOthers : work.left;
  const bool isOfValue = field.Extra() && field.Extra()->IndexOf(kFromValue) >= 0;
  CalculatedField place(isOfValue ? nullptr : par);
  const EvalDestination destination(*evaluator_, this, &place);
  const EvalLimits limits(*evaluator_,
                          {.work = std::min(left, evaluator_->kMostWork), .onlyReads = onlyReads});
  const auto tell = [&](const Error& failure) {
    if (!std::exchange(work.told, true)) QXLogException("TQXSuperMerge", failure.what());
  };
  bool refused = false;
  std::u16string result;
  try {
    if (left > 0) result = evaluator_->EvaluateAsString(formula);
    left -= std::ssize(formula) + kWorkOfShownCharacter * std::ssize(result);
    if (left <= 0) throw Error("The calculated fields take too much work");
  } catch (const Error& failure) {
    const auto* inFormula = dynamic_cast<const TQXEvalException*>(&failure);
    refused =
        onlyReads &&
        (left <= 0 || limits.Exhausted() ||
         (inFormula && (inFormula->ErrorID == kEvalOnlyReads || inFormula->ErrorID == kEvalUnknownVariable)));
    result = u"[ERR]";
    if (refused) tell(failure);
  }
  if (onlyReads && limits.RatesWereSet())
    tell(Error("A rate that is set by a formula of the text holds in that formula only"));
  left -= limits.Work();
  return refused ? std::nullopt : std::optional(std::move(result));
}

void TQXSuperMerge::DoCALCObjectPaintEvent(TQXExTextObjectPaintCalcEventParams& params) {
  params.useIt = false;
  if (params.pobj->Name() == u"PAINT_CALC") return;
  std::optional<std::u16string> result = ResultOfField(*params.pobj, params.par);
  if (!result) return;
  params.useIt = true;
  params.resultText = *std::move(result);
  if (params.par && params.resultText.size() != params.pobj->Params().size())
    params.par->Include(paprMustInit);
}

}  // namespace vexa
