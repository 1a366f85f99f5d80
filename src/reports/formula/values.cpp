/*
 * Converts the values of formulas from one type to another and negates them. The stricter
 * functions answer nothing, or throw for a text they cannot read; the others build on them but
 * deal with texts first, so that such a text ends as 0 or false. Where a number is wanted, a text
 * from a field is first searched for an amount.
 */
#include "reports/formula/values.h"

#include <cmath>

#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/number_texts.h"
#include "platform/text/unicode.h"
#include "reports/formula/written_numbers.h"

namespace vexa {
namespace {

std::optional<double> AmountOf(const TQXEvalValue& value) {
  return value.isFieldText ? AmountIn(value.text) : std::nullopt;
}

}  // namespace

std::optional<double> ToFloat(const TQXEvalValue& value) {
  switch (value.type) {
    case qxevUndef: return std::nullopt;
    case qxevInteger:
    case qxevBool: return value.integer;
    case qxevFloat:
    case qxevDate: return value.number;
    case qxevString: break;
  }
  // The amount comes first, so a field text such as "EUR 5" counts as 5, while the same text as a
  // plain string raises the error.
  if (auto amount = AmountOf(value)) return *amount;
  if (auto number = TextToFloat(value.text)) return *number;
  throw ConvertError("'" + ToUtf8(value.text.substr(0, 80)) + "' is not a valid floating point value");
}

std::optional<std::u16string> ToString(const TQXEvalValue& value) {
  switch (value.type) {
    case qxevUndef: return std::nullopt;
    case qxevFloat: return FloatToText(value.number);
    case qxevString: return value.text;
    case qxevInteger: return IntToStr16(value.integer);
    case qxevBool: return value.integer != 0 ? u"TRUE" : u"FALSE";
    case qxevDate: return DateToText(value.number);
  }
  return std::nullopt;
}

// A Float of 4294967295 gives -1, as its low 32 bits are all set.
std::optional<int32_t> ToInteger(const TQXEvalValue& value) {
  switch (value.type) {
    case qxevUndef: return std::nullopt;
    case qxevFloat:
    // The low 32 bits: colours may come as large positive numbers.
    case qxevDate: return static_cast<int32_t>(Round64(value.number));
    case qxevString:
      if (auto amount = AmountOf(value)) return static_cast<int32_t>(Round64(*amount));
      return StrToInt(value.text);
    case qxevInteger:
    case qxevBool: return value.integer;
  }
  return std::nullopt;
}

std::optional<bool> ToBool(const TQXEvalValue& value) {
  switch (value.type) {
    case qxevFloat: return value.number != 0;
    case qxevInteger:
    case qxevBool: return value.integer != 0;
    default: return std::nullopt;
  }
}

std::optional<DateTime> ToDate(const TQXEvalValue& value) {
  if (value.type != qxevDate) return std::nullopt;
  return value.number;
}

double FloatOrZero(const TQXEvalValue& value) {
  if (value.type != qxevString) return ToFloat(value).value_or(0);
  if (auto amount = AmountOf(value)) return *amount;
  if (auto number = TextToFloat(value.text)) return *number;
  return TextToInteger(value.text).value_or(0);  // hexadecimal digits
}

std::u16string StringOrEmpty(const TQXEvalValue& value) {
  return ToString(value).value_or(std::u16string());
}

int32_t IntegerOrZero(const TQXEvalValue& value) {
  // Goes through Float so that the amount meets the range test below. The new value is no field
  // text, so this calls itself only once.
  if (auto amount = AmountOf(value)) return IntegerOrZero(TQXEvalValue::Float(*amount));
  if (value.type == qxevString) return TextToInteger(value.text).value_or(0);
  // Written as a negated comparison so that NaN gives 0 as well. The limit itself is outside:
  // 2147483647.0 gives 0.
  if (value.type == qxevFloat && !(std::fabs(value.number) < 2147483647.0)) return 0;
  return ToInteger(value).value_or(0);
}

bool BoolOrFalse(const TQXEvalValue& value) {
  // Only the word counts here; the text "1" is false, although the Integer 1 is true.
  if (value.type == qxevString) return SameText(value.text, u"TRUE");
  return ToBool(value).value_or(false);
}

void Negate(TQXEvalValue& value) {
  switch (value.type) {
    // Subtracting from 0 keeps a zero positive, where a unary minus would give -0.
    case qxevFloat: value.number = 0 - value.number; break;
    case qxevString: value.text.insert(0, 1, u'-'); break;
    // Unsigned arithmetic avoids overflow: the lowest Integer has no positive partner and stays as
    // it is.
    case qxevInteger: value.integer = static_cast<int32_t>(0u - static_cast<uint32_t>(value.integer)); break;
    case qxevBool: value.integer = value.integer == 0; break;
    case qxevUndef:
    case qxevDate: break;
  }
}

}  // namespace vexa
