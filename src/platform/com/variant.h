// A value that says itself what it is, as database fields and interface methods hand it over.
#pragma once

#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>

#include "platform/runtime/dates.h"
#include "vexa/host/dispatch.h"

namespace vexa {

enum class VariantKind : uint16_t {
  Empty,
  Null,
  Int32,
  Int64,
  Double,
  Currency,
  Date,
  Bool,
  Text,
  Interface
};

// Money in ten-thousandths, so that sums stay exact.
struct Currency {
  int64_t units = 0;
  bool operator==(const Currency&) const = default;
};

class Variant {
 public:
  Variant() = default;
  // Only a true bool: pointers would turn into one unasked.
  explicit Variant(std::same_as<bool> auto value) : kind_(VariantKind::Bool) { value_.integer = value; }
  explicit Variant(int32_t value) : kind_(VariantKind::Int32) { value_.integer = value; }
  explicit Variant(int64_t value) : kind_(VariantKind::Int64) { value_.integer = value; }
  explicit Variant(double value) : kind_(VariantKind::Double) { value_.real = value; }
  explicit Variant(Currency value) : kind_(VariantKind::Currency) { value_.integer = value.units; }
  explicit Variant(std::u16string_view text) : kind_(VariantKind::Text) { value_.text = AllocateWide(text); }
  explicit Variant(const char16_t* text) : Variant(std::u16string_view(text)) {}
  explicit Variant(IUnknown* object);  // counts the reference
  static Variant Null();
  static Variant FromDate(DateTime date);

  Variant(const Variant& other);
  Variant(Variant&& other) noexcept;
  Variant& operator=(Variant other) noexcept;
  ~Variant();

  VariantKind Kind() const { return kind_; }
  bool IsEmpty() const { return kind_ == VariantKind::Empty; }
  bool IsNull() const { return kind_ == VariantKind::Null; }

  // Each sets the result only when it answers kStatusOk. Empty counts as 0, false and the empty text; null
  // and interfaces turn into nothing else. Numbers are rounded to the nearest, halves to even; in texts "."
  // separates the decimals, and dates are written 2024-02-29 13:05:00.
  Status ToInt32(int32_t& result) const;
  Status ToInt64(int64_t& result) const;
  Status ToDouble(double& result) const;
  Status ToCurrency(Currency& result) const;
  Status ToDate(DateTime& result) const;
  Status ToBool(bool& result) const;
  Status ToText(std::u16string& result) const;
  Status ToInterface(IUnknown*& result) const;  // not counted: it lives as long as this value

 private:
  VariantKind kind_ = VariantKind::Empty;
  union {
    int64_t integer;
    double real;
    char16_t* text;
    IUnknown* object;
  } value_{0};
};

}  // namespace vexa
