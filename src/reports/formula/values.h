// The values that formulas compute with.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/runtime/dates.h"
#include "platform/runtime/types.h"

namespace vexa {

enum TQXEvalVarType : uint8_t { qxevUndef, qxevFloat, qxevString, qxevInteger, qxevBool, qxevDate };
using TQXPossibleEvalVarTypes = Set<TQXEvalVarType, uint8_t>;

struct TQXEvalValue {
  TQXEvalVarType type = qxevUndef;
  double number = 0;    // Float and Date
  int32_t integer = 0;  // Integer, and Bool as 1 or 0
  std::u16string text;
  bool isFieldText = false;  // String: an amount in it is written for people, and counts where numbers do

  static TQXEvalValue Float(double value) { return {qxevFloat, value, 0, {}}; }
  static TQXEvalValue String(std::u16string value) { return {qxevString, 0, 0, std::move(value)}; }
  static TQXEvalValue FieldText(std::u16string value) { return {qxevString, 0, 0, std::move(value), true}; }
  static TQXEvalValue Integer(int32_t value) { return {qxevInteger, 0, value, {}}; }
  static TQXEvalValue Bool(bool value) { return {qxevBool, 0, value, {}}; }
  static TQXEvalValue Date(DateTime value) { return {qxevDate, value, 0, {}}; }
};

// What variables and constants answer: nothing where the type cannot give it. A text that is no number raises
// a ConvertError.
std::optional<double> ToFloat(const TQXEvalValue& value);
std::optional<std::u16string> ToString(const TQXEvalValue& value);
std::optional<int32_t> ToInteger(const TQXEvalValue& value);
std::optional<bool> ToBool(const TQXEvalValue& value);
std::optional<DateTime> ToDate(const TQXEvalValue& value);

// What calls answer: their results can be read in every type, as 0, false or an empty text if need be.
double FloatOrZero(const TQXEvalValue& value);
std::u16string StringOrEmpty(const TQXEvalValue& value);
int32_t IntegerOrZero(const TQXEvalValue& value);
bool BoolOrFalse(const TQXEvalValue& value);

// The unary minus in the value's own type: a text gets a "-" in front, a Bool turns round, a date stays.
void Negate(TQXEvalValue& value);

}  // namespace vexa
