// The functions that formulas have inside a report: counts of runs, bookmarks, attributes and objects for a
// field, data fields and variables, and sums and products of neighbouring cells.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "platform/runtime/object.h"
#include "wordproc/core/fwd.h"

namespace vexa {

// The current object of the evaluator while a calculated field gets its text.
struct CalculatedField : TObject {
  explicit CalculatedField(TParagraph* inPar) : par(inPar) {}
  TParagraph* par;
};

// The digits of a text, whatever stands between them; "(" and "-" before the first one turn the sign. An
// empty text is 0. Throws a ConvertError for two decimal separators.
std::optional<double> QXRepExtractNumber(std::u16string_view text);
// Of the first merge field with one of the names; without names, of the whole text.
std::optional<double> QXRepExtractNumber(const TParagraph& par, std::span<const std::u16string> fieldNames);

void StartReportFunctions();

}  // namespace vexa
