// The functions that every engine brings along.
#pragma once

#include <span>

#include "reports/formula/function_table.h"

namespace vexa {

struct BuiltIn {
  const char16_t* name;
  TQXFunctionDef definition;
};

std::span<const BuiltIn> ValueBuiltIns();
std::span<const BuiltIn> ControlBuiltIns();  // conditions, loops and variables
std::span<const BuiltIn> DialogBuiltIns();

constexpr TQXFunctOptions kOnlyReads = {qxfoOnlyReads};
constexpr TQXPossibleEvalVarTypes kAllEvalTypes = {qxevFloat, qxevString, qxevInteger, qxevBool, qxevDate};

}  // namespace vexa
