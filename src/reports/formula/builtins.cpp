// Texts, numbers and money.
#include "reports/formula/builtins.h"

#include <algorithm>
#include <cmath>

#include "platform/runtime/numbers.h"
#include "platform/text/number_texts.h"
#include "reports/formula/engine.h"

namespace vexa {
namespace {

using Call = TQXEvalFunction;

// In the default rounding mode a half goes to the even neighbour: 2.5 gives 2 and 3.5 gives 4.
double RoundEven(double value) {
  return std::nearbyint(value);
}

// Positions count from 1, so "abcdef" with 2 and 3 gives "bcd". A start below 1 counts as 1, a
// negative count as 0.
void Copy(Call& call, TQXEvalVarType) {
  std::u16string text = call.GetParams(1).StringValue();
  int32_t start = std::max(call.GetParams(2).IntValue(), 1) - 1;
  int32_t count = std::max(call.GetParams(3).IntValue(), 0);
  // A start beyond the end is held at the size, which gives an empty text. Without that, substr
  // would throw.
  size_t from = std::min(text.size(), static_cast<size_t>(start));
  call.SetStringValue(std::u16string_view(text).substr(from, static_cast<size_t>(count)));
}

// Brings the text to exactly the given length: "ab" with 5 and "xy" gives "abxyx", and a longer
// text is cut.
void FillStr(Call& call, TQXEvalVarType) {
  constexpr int32_t kLongest = 1 << 24;  // a length from a formula must not use up the memory
  std::u16string text = call.GetParams(1).StringValue();
  auto length = static_cast<size_t>(std::clamp(call.GetParams(2).IntValue(), 0, kLongest));
  std::u16string filler = call.ParamCount() > 2 ? call.GetParams(3).StringValue() : std::u16string();
  // The modulo below needs at least one character in the filler.
  if (filler.empty()) filler = u" ";
  // Taken before the resize, as the size of the text tells nothing about its old end afterwards.
  const size_t filled = std::min(text.size(), length);
  text.resize(length);
  for (size_t at = filled; at < length; ++at) text[at] = filler[(at - filled) % filler.size()];
  call.SetStringValue(text);
}

// Characters by their codes, between texts.
void Char(Call& call, TQXEvalVarType) {
  std::u16string text;
  // Parts that are no strings count as character codes, so 65, "b", 67 gives "AbC". What has no
  // integer value becomes the character 0, and the cast keeps only the low 16 bits of a code.
  for (int i = 1; i <= call.ParamCount(); ++i) {
    TQXEvalValue part = call.GetParams(i).Value();
    if (part.type == qxevString) {
      if (text.size() + part.text.size() > kLongestEvalText) throw Error(kTextTooLong);
      text += part.text;
    } else {
      text += static_cast<char16_t>(ToInteger(part).value_or(0));
    }
  }
  call.SetStringValue(text);
}

void IntegerToString(Call& call, TQXEvalVarType) {
  TQXEvalVar& number = call.GetParams(1);
  // Also beyond the range of an Integer.
  bool isFloat = number.LastType() == qxevFloat;
  // Only a value whose last type is float takes the way through Round64. All others are read as an
  // Integer.
  call.SetStringValue(IntToStr16(isFloat ? Round64(number.FloatValue()) : number.IntValue()));
}

void FloatToString(Call& call, TQXEvalVarType) {
  call.SetStringValue(FloatToText(call.GetParams(1).FloatValue()));
}

void FloatToCurr(Call& call, TQXEvalVarType) {
  double value = call.GetParams(1).FloatValue();
  // Parameters left out stand for a precision of 15 and two decimals.
  int32_t precision = call.ParamCount() > 1 ? call.GetParams(2).IntValue() : 15;
  int32_t decimals = call.ParamCount() > 2 ? call.GetParams(3).IntValue() : 2;
  call.SetStringValue(FloatToCurrencyText(value, precision, decimals));
}

// Shifts the wanted digits before the point, rounds there and shifts back: 0.125 with 2 becomes
// 12.5, then 12, then 0.12.
void RoundDigits(Call& call, TQXEvalVarType) {
  double value = call.GetParams(1).FloatValue();
  // The clamp keeps the power itself finite, and negative digits count as 0. The product can still
  // overflow, which is why the next statement tests it.
  double factor = std::pow(10, std::clamp(call.GetParams(2).IntValue(), 0, 300));
  // A number with so many digits has no decimals that could go.
  call.SetFloatValue(std::isfinite(value * factor) ? RoundEven(value * factor) / factor : value);
}

void Sin(Call& call, TQXEvalVarType) {
  call.SetFloatValue(std::sin(call.GetParams(1).FloatValue()));
}
void Cos(Call& call, TQXEvalVarType) {
  call.SetFloatValue(std::cos(call.GetParams(1).FloatValue()));
}
// Comparisons with NaN are false, so b is the result as soon as one of the two is NaN. Max does
// the same.
void Min(Call& call, TQXEvalVarType) {
  double a = call.GetParams(1).FloatValue(), b = call.GetParams(2).FloatValue();
  call.SetFloatValue(b > a ? a : b);
}
void Max(Call& call, TQXEvalVarType) {
  double a = call.GetParams(1).FloatValue(), b = call.GetParams(2).FloatValue();
  call.SetFloatValue(a > b ? a : b);
}
void Abs(Call& call, TQXEvalVarType) {
  call.SetFloatValue(std::fabs(call.GetParams(1).FloatValue()));
}
void Sqr(Call& call, TQXEvalVarType) {
  double value = call.GetParams(1).FloatValue();
  call.SetFloatValue(value * value);
}

// Money is rounded to whole cents.
void SetCents(Call& call, double cents) {
  // Expects the amount already times 100, so callers scale before they call: 1234.5 cents become
  // 1234 and then 12.34.
  call.SetFloatValue(RoundEven(cents) / 100);
}

// Throws where a plain division would give infinity or NaN. Euro gets here with a rate of 0, Netto
// with a VAT rate of -100.
double Quotient(double value, double divisor) {
  if (divisor == 0) throw ArithmeticError("Floating point division by zero");
  return value / divisor;
}

// Leaves the rate in the engine for later calls of Euro and UnEuro, and sets no result. An
// EvalRights that only reads puts the old rate back at its end.
void SetEuroRate(Call& call, TQXEvalVarType) {
  call.Engine()->rates.euro = call.GetParams(1).FloatValue();
}
void Euro(Call& call, TQXEvalVarType) {
  SetCents(call, Quotient(call.GetParams(1).FloatValue(), call.Engine()->rates.euro) * 100);
}
void UnEuro(Call& call, TQXEvalVarType) {
  SetCents(call, call.GetParams(1).FloatValue() * call.Engine()->rates.euro * 100);
}
void SetVATRate(Call& call, TQXEvalVarType) {
  call.Engine()->rates.vat = call.GetParams(1).FloatValue();
}
void Brutto(Call& call, TQXEvalVarType) {
  // The rate is a percentage, so the product is in cents already: 50 at 19 is 50 * 119 = 5950
  // cents, or 59.50.
  SetCents(call, call.GetParams(1).FloatValue() * (call.Engine()->rates.vat + 100));
}
void Netto(Call& call, TQXEvalVarType) {
  // The way back: 59.50 / 119 is 0.5, and times 10000 that is 5000 cents, or 50.
  SetCents(call, Quotient(call.GetParams(1).FloatValue(), call.Engine()->rates.vat + 100) * 10000);
}

// The two numbers are the fewest and the most parameters. The functions test ParamCount only for
// those beyond the fewest, so lowering that number needs a new test in the function. The rate
// setters carry qxfoSetsRate, which MayCall lets pass even when formulas may only read.
constexpr BuiltIn kBuiltIns[] = {
    {u"copy", {3, 3, Copy, {qxevString}, kOnlyReads}},
    {u"fillstr", {2, 3, FillStr, {qxevString}, kOnlyReads}},
    {u"char", {1, 255, Char, {qxevString}, kOnlyReads}},
    {u"IntToStr", {1, 1, IntegerToString, {qxevString}, kOnlyReads}},
    {u"FloatToStr", {1, 1, FloatToString, {qxevString}, kOnlyReads}},
    {u"FloatToCurr", {1, 3, FloatToCurr, {qxevString}, kOnlyReads}},
    {u"RoundDigits", {2, 2, RoundDigits, {qxevFloat}, kOnlyReads}},
    {u"sin", {1, 1, Sin, {qxevFloat}, kOnlyReads}},
    {u"cos", {1, 1, Cos, {qxevFloat}, kOnlyReads}},
    {u"min", {2, 2, Min, {qxevFloat, qxevInteger}, kOnlyReads}},
    {u"max", {2, 2, Max, {qxevFloat, qxevInteger}, kOnlyReads}},
    {u"abs", {1, 1, Abs, {qxevFloat, qxevInteger}, kOnlyReads}},
    {u"sqr", {1, 1, Sqr, {qxevFloat, qxevInteger}, kOnlyReads}},
    {u"SetEuroRate", {1, 1, SetEuroRate, {qxevFloat}, {qxfoSetsRate}}},
    {u"Euro", {1, 1, Euro, {qxevFloat}, kOnlyReads}},
    {u"UnEuro", {1, 1, UnEuro, {qxevFloat}, kOnlyReads}},
    {u"SetVATRate", {1, 1, SetVATRate, {qxevFloat}, {qxfoSetsRate}}},
    {u"Brutto", {1, 1, Brutto, {qxevFloat}, kOnlyReads}},
    {u"Netto", {1, 1, Netto, {qxevFloat}, kOnlyReads}},
    {u"Brut", {1, 1, Brutto, {qxevFloat}, kOnlyReads}},
    {u"Net", {1, 1, Netto, {qxevFloat}, kOnlyReads}},
};

}  // namespace

std::span<const BuiltIn> ValueBuiltIns() {
  return kBuiltIns;
}

}  // namespace vexa
