#include "platform/com/variant.h"

#include <charconv>
#include <cmath>
#include <cstdio>
#include <limits>
#include <optional>
#include <utility>

#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

constexpr int64_t kCurrencyUnits = 10000;

std::u16string Widened(std::string_view text) {
  return {text.begin(), text.end()};
}

// With 15 digits the sum of 0.1 and 0.2 reads 0.3, not 0.30000000000000004. The buffer has room
// for sign, point and exponent besides, so the error code of to_chars is not looked at.
std::u16string RealText(double value) {
  char digits[40];
  // 15 digits are those that a person typed; the rest would show how it is stored.
  auto end = std::to_chars(digits, std::end(digits), value, std::chars_format::general, 15).ptr;
  return Widened({digits, size_t(end - digits)});
}

std::u16string CurrencyText(int64_t units) {
  char digits[24];
  // Negated as an unsigned number, because the lowest int64_t has no positive counterpart and
  // negating it directly would overflow.
  uint64_t size = units < 0 ? 0 - static_cast<uint64_t>(units) : static_cast<uint64_t>(units);
  std::string_view text(digits,
                        size_t(std::snprintf(digits, sizeof digits, "%s%llu.%04llu", units < 0 ? "-" : "",
                                             static_cast<unsigned long long>(size / kCurrencyUnits),
                                             static_cast<unsigned long long>(size % kCurrencyUnits))));
  // The four decimals end the search for zeros at the point at the latest, so those of whole
  // numbers stay: 25000 units give "2.5000" and then "2.5", 1000000 units give "100.0000", "100."
  // and then "100".
  text = text.substr(0, text.find_last_not_of('0') + 1);
  if (text.ends_with('.')) text.remove_suffix(1);
  return Widened(text);
}

std::u16string DateText(DateTime date) {
  DateFields f = SplitDate(date);
  char text[80];
  int size = std::snprintf(text, sizeof text, "%04d-%02d-%02d", f.year, f.month, f.day);
  // Midnight is written as the date alone. Fractions of a second are not written, so they are lost
  // in the text.
  if (f.hour != 0 || f.minute != 0 || f.second != 0)
    size +=
        std::snprintf(text + size, sizeof text - size_t(size), " %02d:%02d:%02d", f.hour, f.minute, f.second);
  return Widened({text, size_t(size)});
}

std::optional<DateTime> ParseDate(std::u16string_view text) {
  // year-month-day hour:minute:second; the time, or its seconds, may be missing
  constexpr std::u16string_view kSeparators = u"-- ::";
  int fields[6] = {};
  size_t count = 0;
  // Each pass takes one run of digits and the separator behind it. "2024-02-29 13:05" fills five
  // fields and leaves the seconds at 0.
  while (true) {
    size_t end = text.find_first_not_of(u"0123456789");
    // Refuses a missing field, also after a separator at the very end, and one of more than four
    // digits. For the last field end is npos, hence the min.
    if (end == 0 || text.empty() || std::min(end, text.size()) > 4) return std::nullopt;
    fields[count++] = StrToIntDef(text.substr(0, end), 0);
    if (end == text.npos) break;
    // The count is tested first, since there are only five separators and a sixth would be read
    // beyond them.
    if (count == 6 || text[end] != kSeparators[count - 1]) return std::nullopt;
    text.remove_prefix(end + 1);
  }
  // A date needs all three of its fields, and an hour needs its minutes.
  if (count < 3 || count == 4) return std::nullopt;
  DateFields wanted{fields[0], fields[1], fields[2], fields[3], fields[4], fields[5], 0};
  DateTime date = JoinDate(wanted);
  DateFields reached = SplitDate(date);  // another one when a field is out of its range
  bool same = reached.year == wanted.year && reached.month == wanted.month && reached.day == wanted.day &&
              reached.hour == wanted.hour && reached.minute == wanted.minute &&
              reached.second == wanted.second;
  return same ? std::optional(date) : std::nullopt;
}

Status RoundTo(double value, int64_t& result) {
  // In the default rounding mode halves go to the even neighbour: 2.5 becomes 2 and 3.5 becomes 4.
  double whole = std::nearbyint(value);
  // The upper bound is excluded, because 2^63 is a double but no longer fits an int64_t. Written
  // as a negation, the test also catches NaN, for which each comparison is false.
  if (!(whole >= -0x1p63 && whole < 0x1p63)) return kStatusOverflow;
  result = static_cast<int64_t>(whole);
  return kStatusOk;
}

}  // namespace

// A null object is allowed and keeps the kind Interface, so ToInterface can answer kStatusOk with
// a null pointer.
Variant::Variant(IUnknown* object) : kind_(VariantKind::Interface) {
  value_.object = object;
  if (object) object->AddRef();
}

Variant Variant::Null() {
  Variant value;
  value.kind_ = VariantKind::Null;
  return value;
}

Variant Variant::FromDate(DateTime date) {
  // Stored as a real number; only the kind tells it from a Double.
  Variant value(date);
  value.kind_ = VariantKind::Date;
  return value;
}

// The union is copied as it is, then a text gets memory of its own and an object one more
// reference. Should AllocateWide throw, no destructor runs for this unfinished value, so the
// other's text is not freed.
Variant::Variant(const Variant& other) : kind_(other.kind_), value_(other.value_) {
  if (kind_ == VariantKind::Text) value_.text = AllocateWide(WideView(other.value_.text));
  if (kind_ == VariantKind::Interface && value_.object) value_.object->AddRef();
}

// The source keeps its old pointer in the union, but as Empty it no longer frees or releases it.
Variant::Variant(Variant&& other) noexcept
    : kind_(std::exchange(other.kind_, VariantKind::Empty)), value_(other.value_) {}

// The parameter is already a copy or a moved value, so a failed copy leaves this one untouched. It
// takes the old contents away with it, and assigning a value to itself works too.
Variant& Variant::operator=(Variant other) noexcept {
  std::swap(kind_, other.kind_);
  std::swap(value_, other.value_);
  return *this;
}

Variant::~Variant() {
  if (kind_ == VariantKind::Text) FreeWide(value_.text);
  if (kind_ == VariantKind::Interface && value_.object) value_.object->Release();
}

Status Variant::ToDouble(double& result) const {
  switch (kind_) {
    case VariantKind::Empty: result = 0; return kStatusOk;
    case VariantKind::Int32:
    case VariantKind::Int64: result = static_cast<double>(value_.integer); return kStatusOk;
    // True counts as -1, and so it does in the conversions to integers and currency that pass
    // through here.
    case VariantKind::Bool: result = value_.integer ? -1 : 0; return kStatusOk;
    case VariantKind::Currency:
      result = static_cast<double>(value_.integer) / kCurrencyUnits;
      return kStatusOk;
    case VariantKind::Double:
    case VariantKind::Date: result = value_.real; return kStatusOk;
    case VariantKind::Text:
      if (auto number = ParseFloat(WideView(value_.text))) {
        result = *number;
        return kStatusOk;
      }
      return kStatusTypeMismatch;
    default: return kStatusTypeMismatch;
  }
}

Status Variant::ToInt64(int64_t& result) const {
  if (kind_ == VariantKind::Int32 || kind_ == VariantKind::Int64) {
    result = value_.integer;
    return kStatusOk;
  }
  // For example, 9007199254740993 would come out of a double as 9007199254740992. A text that
  // ParseInteger does not take is still tried as a real number below.
  if (kind_ == VariantKind::Text) {
    // Before it is read as a real number, which would lose digits.
    if (auto number = ParseInteger(WideView(value_.text))) {
      result = *number;
      return kStatusOk;
    }
  }
  double number;
  Status status = ToDouble(number);
  return Failed(status) ? status : RoundTo(number, result);
}

Status Variant::ToInt32(int32_t& result) const {
  int64_t number;
  Status status = ToInt64(number);
  if (Failed(status)) return status;
  // The cast wraps, so a number out of range comes back different: 2147483648 turns into
  // -2147483648.
  if (number != static_cast<int32_t>(number)) return kStatusOverflow;
  result = static_cast<int32_t>(number);
  return kStatusOk;
}

Status Variant::ToCurrency(Currency& result) const {
  if (kind_ == VariantKind::Currency) {
    result.units = value_.integer;
    return kStatusOk;
  }
  if (kind_ == VariantKind::Int32 || kind_ == VariantKind::Int64) {
    int64_t units;
    // Whole numbers are multiplied without a detour through double. Beyond 922337203685477 either
    // way the units no longer fit.
    if (__builtin_mul_overflow(value_.integer, kCurrencyUnits, &units)) return kStatusOverflow;
    result.units = units;
    return kStatusOk;
  }
  double number;
  Status status = ToDouble(number);
  // Other kinds are rounded to whole units: 1.23456 becomes 12345.6 and then 12346.
  return Failed(status) ? status : RoundTo(number * kCurrencyUnits, result.units);
}

Status Variant::ToDate(DateTime& result) const {
  if (kind_ == VariantKind::Text) {
    if (auto date = ParseDate(WideView(value_.text))) {
      result = *date;
      return kStatusOk;
    }
  }
  // A text that is no date may still be a number, and then it is the date's stored value: "2024"
  // is not taken as a year.
  return ToDouble(result);
}

Status Variant::ToBool(bool& result) const {
  if (kind_ == VariantKind::Text) {
    std::u16string_view text = WideView(value_.text);
    bool isTrue = SameText(text, u"True");
    // Other texts must be numbers, of which those other than 0 are true.
    if (isTrue || text.empty() || SameText(text, u"False")) {
      result = isTrue;
      return kStatusOk;
    }
  }
  double number;
  Status status = ToDouble(number);
  if (!Failed(status)) result = number != 0;
  return status;
}

Status Variant::ToText(std::u16string& result) const {
  switch (kind_) {
    case VariantKind::Empty: result.clear(); return kStatusOk;
    case VariantKind::Int32:
    case VariantKind::Int64: result = IntToStr16(value_.integer); return kStatusOk;
    case VariantKind::Double: result = RealText(value_.real); return kStatusOk;
    case VariantKind::Currency: result = CurrencyText(value_.integer); return kStatusOk;
    case VariantKind::Date: result = DateText(value_.real); return kStatusOk;
    case VariantKind::Bool: result = value_.integer ? u"True" : u"False"; return kStatusOk;
    case VariantKind::Text: result = WideView(value_.text); return kStatusOk;
    default: return kStatusTypeMismatch;
  }
}

Status Variant::ToInterface(IUnknown*& result) const {
  if (kind_ != VariantKind::Interface) return kStatusTypeMismatch;
  result = value_.object;
  return kStatusOk;
}

}  // namespace vexa
