// The functions that formulas have inside a report: counts of runs, bookmarks, attributes and objects for a
// field, data fields and variables, and sums and products of neighbouring cells.
#pragma once

#include <optional>
#include <span>
#include <string>

#include "platform/runtime/object.h"
#include "reports/formula/written_numbers.h"
#include "wordproc/core/fwd.h"

namespace vexa {

// The current object of the evaluator while a calculated field gets its text.
struct CalculatedField : TObject {
  explicit CalculatedField(TParagraph* inPar) : par(inPar) {}
  TParagraph* par;
};

// A bit of attr::ParFlags, for cells that belong to a heading. Sums pass over them.
constexpr int kHoldsNoAmount = 0x1;

// The number in the first merge field with one of the names; without names, in the whole text.
std::optional<double> QXRepExtractNumber(const TParagraph& par, std::span<const std::u16string> fieldNames);

void StartReportFunctions();

}  // namespace vexa
