/*
 * Keeps the process-wide table of functions, keyed by upper-case name. The first access fills it
 * with the built-in ones, so registrations by other units come on top and can replace them.
 */
#include "reports/formula/function_table.h"

#include <unordered_map>

#include "platform/text/unicode.h"
#include "reports/formula/builtins.h"

namespace vexa {
namespace {

using Table = std::unordered_map<std::u16string, TQXFunctionDef>;

Table& FunctionTable() {
  // Built on first use, so units may register during static initialization in whatever order they
  // start.
  static Table& table = *[] {
    auto* builtIns = new Table;
    for (std::span<const BuiltIn> part : {ValueBuiltIns(), ControlBuiltIns(), DialogBuiltIns()})
      for (const BuiltIn& entry : part)
        (*builtIns)[UpperAscii(std::u16string_view(entry.name))] = entry.definition;
    return builtIns;
  }();
  return table;
}

}  // namespace

void QXEvalRegisterFunction(std::u16string_view name, int32_t minParCount, int32_t maxParCount,
                            TQXEvalFunctEvaluate function, TQXPossibleEvalVarTypes types,
                            TQXFunctOptions options) {
  FunctionTable()[UpperAscii(name)] = {minParCount, maxParCount, function, types, options};
}

// The name must already be in upper case. The pointer survives later registrations, though one
// under the same name changes what it points at.
const TQXFunctionDef* QXEvalFindFunction(const std::u16string& upperName) {
  auto found = FunctionTable().find(upperName);
  return found == FunctionTable().end() ? nullptr : &found->second;
}

}  // namespace vexa
