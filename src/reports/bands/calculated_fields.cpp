// Fields of a text whose formulas are worked out as it is laid out.
#include <utility>

#include "platform/runtime/reason.h"
#include "reports/bands/report_functions.h"
#include "reports/bands/super_merge.h"
#include "reports/formula/engine.h"
#include "wordproc/core/basics/exception_log.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/engine/merge/field_value.h"

namespace vexa {

// Nothing where the saved result stands.
std::optional<std::u16string> TQXSuperMerge::ResultOfField(const TQXTextObj& field, TParagraph* par) {
  const std::u16string formula = field.Source();
  // A field that is not from the host is evaluated with reading rights only, and its failures can
  // leave the saved result in place.
  const bool onlyReads = !field.IsFromHost();
  // Other programs call their own formulas "=".
  if (!evaluator_ || formula.empty() || (onlyReads && field.Name() == u"=")) return std::nullopt;
  const bool isOfValue = field.Extra() && field.Extra()->IndexOf(kFromValue) >= 0;
  CalculatedField place(isOfValue ? nullptr : par);
  const EvalDestination destination(*evaluator_, this, &place);
  const EvalRights rights(*evaluator_, onlyReads);
  const auto tell = [&](const Error& reason) {
    // At most one message goes to the log for each document, since the exchange sets the flag at
    // the first. Without a paragraph or document there is no flag, so each message is logged.
    Document* document = par ? par->Document() : nullptr;
    if (!document || !std::exchange(document->state.toldOfFormulas, true))
      QXLogException("TQXSuperMerge", ReasonOf(reason));
  };
  std::optional<std::u16string> result;
  try {
    result = evaluator_->EvaluateAsString(formula);
  } catch (const Error& failure) {
    // For a field that only reads, a forbidden action, an unknown variable or an error from
    // outside the formula leaves the result empty, so the saved text stays. Other formula errors,
    // and each Error in a host field, show as [ERR] without a log entry.
    const auto* inFormula = dynamic_cast<const TQXEvalException*>(&failure);
    if (onlyReads &&
        (!inFormula || inFormula->ErrorID == kEvalOnlyReads || inFormula->ErrorID == kEvalUnknownVariable))
      tell(failure);
    else
      result = u"[ERR]";
  }
  if (onlyReads && rights.RatesWereSet())
    tell(Error("A rate that is set by a formula of the text holds in that formula only"));
  return result;
}

void TQXSuperMerge::DoCALCObjectPaintEvent(TQXExTextObjectPaintCalcEventParams& params) {
  params.useIt = false;
  if (params.pobj->Name() == u"PAINT_CALC") return;
  std::optional<std::u16string> result = ResultOfField(*params.pobj, params.par);
  if (!result) return;
  params.useIt = true;
  params.resultText = *std::move(result);
  // Only a changed length marks the paragraph: going from 9 to 10 does, from 10 to 12 does not.
  if (params.par && params.resultText.size() != params.pobj->Params().size())
    params.par->Include(paprMustInit);
}

}  // namespace vexa
