// The functions that formulas of the whole process can call by name.
#pragma once

#include <string>
#include <string_view>

#include "reports/formula/function_node.h"

namespace vexa {

struct TQXFunctionDef {
  int32_t MinParCount;
  int32_t MaxParCount;
  TQXEvalFunctEvaluate FktPtr;
  TQXPossibleEvalVarTypes typ;
  TQXFunctOptions options;
};

// Other units add theirs when they start, before any formula runs; a known name gets the new function.
void QXEvalRegisterFunction(std::u16string_view name, int32_t minParCount, int32_t maxParCount,
                            TQXEvalFunctEvaluate function, TQXPossibleEvalVarTypes types,
                            TQXFunctOptions options = {});
const TQXFunctionDef* QXEvalFindFunction(const std::u16string& upperName);

}  // namespace vexa
