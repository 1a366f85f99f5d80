#include "platform/com/variant.h"

#include <gtest/gtest.h>

#include <limits>

namespace vexa {
namespace {

constexpr int64_t kMax = std::numeric_limits<int64_t>::max();

TEST(Variant, Texts) {
  struct Case {
    Variant value;
    const char16_t* text;
  };
  const Case cases[] = {
      {Variant(), u""},
      {Variant(-5), u"-5"},
      {Variant(kMax), u"9223372036854775807"},
      {Variant(0.1 + 0.2), u"0.3"},
      {Variant(true), u"True"},
      {Variant(Currency{-12500}), u"-1.25"},
      {Variant(Currency{30000}), u"3"},
      {Variant::FromDate(45351), u"2024-02-29"},
      {Variant::FromDate(45351.25), u"2024-02-29 06:00:00"},
      {Variant(u"text"), u"text"},
      {Variant(std::u16string_view(u"a\0b", 3)), nullptr},
  };
  for (const Case& c : cases) {
    std::u16string text;
    EXPECT_EQ(c.value.ToText(text), kStatusOk);
    EXPECT_EQ(text, c.text ? std::u16string(c.text) : std::u16string(u"a\0b", 3));
  }
}

TEST(Variant, NumbersAndFailures) {
  struct Case {
    Variant value;
    Status status;
    int32_t number;
  };
  const Case cases[] = {
      {Variant(), kStatusOk, 0},
      {Variant::Null(), kStatusTypeMismatch, 0},
      {Variant(true), kStatusOk, -1},
      {Variant(2.5), kStatusOk, 2},
      {Variant(Currency{35000}), kStatusOk, 4},
      {Variant(u"$10"), kStatusOk, 16},
      {Variant(u" 7.9 "), kStatusOk, 8},
      {Variant(u"seven"), kStatusTypeMismatch, 0},
      {Variant(kMax), kStatusOverflow, 0},
      {Variant(1e30), kStatusOverflow, 0},
      {Variant(std::numeric_limits<double>::quiet_NaN()), kStatusOverflow, 0},
  };
  for (const Case& c : cases) {
    int32_t number = 0;
    EXPECT_EQ(c.value.ToInt32(number), c.status);
    EXPECT_EQ(number, c.number);
  }

  Currency money;
  EXPECT_EQ(Variant(u"1.005").ToCurrency(money), kStatusOk);
  EXPECT_EQ(money.units, 10050);
  EXPECT_EQ(Variant(kMax).ToCurrency(money), kStatusOverflow);
  bool flag = false;
  EXPECT_EQ(Variant(u"TRUE").ToBool(flag), kStatusOk);
  EXPECT_TRUE(flag);
  EXPECT_EQ(Variant(u"perhaps").ToBool(flag), kStatusTypeMismatch);
}

TEST(Variant, DatesFromTexts) {
  DateTime date = 0;
  EXPECT_EQ(Variant(u"2024-02-29").ToDate(date), kStatusOk);
  EXPECT_EQ(date, 45351);
  EXPECT_EQ(Variant(u"2024-02-29 06:00").ToDate(date), kStatusOk);
  EXPECT_EQ(date, 45351.25);
  for (const char16_t* text :
       {u"2023-02-29", u"2024-02", u"2024-02-29 06", u"2024-02-29 06:00:00:00", u"2024-02-"})
    EXPECT_EQ(Variant(text).ToDate(date), kStatusTypeMismatch);
}

class Counted : public IUnknown {
 public:
  Status QueryInterface(const Guid& id, void** object) override {
    if (id != IUnknown::kId) return kStatusNoInterface;
    *object = static_cast<IUnknown*>(this);
    AddRef();
    return kStatusOk;
  }
  int32_t AddRef() override { return ++count; }
  int32_t Release() override { return --count; }
  int count = 0;
};

TEST(Variant, CountsItsInterface) {
  Counted object;
  {
    Variant value(&object), copy = value, moved = std::move(copy);
    EXPECT_EQ(object.count, 2);
    EXPECT_TRUE(copy.IsEmpty());
    IUnknown* found = nullptr;
    EXPECT_EQ(moved.ToInterface(found), kStatusOk);
    EXPECT_EQ(found, &object);
    int32_t number;
    EXPECT_EQ(moved.ToInt32(number), kStatusTypeMismatch);
    moved = Variant(1);
    EXPECT_EQ(object.count, 1);
  }
  EXPECT_EQ(object.count, 0);
}

TEST(WideString, KeepsItsLength) {
  WideString text(std::u16string_view(u"a\0b", 3)), copy = text;
  EXPECT_EQ(copy.View(), std::u16string_view(u"a\0b", 3));
  *copy.Receive() = AllocateWide(u"from a method");
  EXPECT_EQ(copy.View(), u"from a method");
  EXPECT_EQ(WideString(u"").Get(), nullptr);
  EXPECT_EQ(WideView(nullptr), u"");
}

}  // namespace
}  // namespace vexa
