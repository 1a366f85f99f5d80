#include <gtest/gtest.h>

#include "vexa/host.h"

namespace vexa {
namespace {

TEST(WideString, KeepsItsLength) {
  WideString text(std::u16string_view(u"a\0b", 3)), copy = text;
  EXPECT_EQ(copy.View(), std::u16string_view(u"a\0b", 3));
  *copy.Receive() = AllocateWide(u"from a method");
  EXPECT_EQ(copy.View(), u"from a method");
  EXPECT_EQ(WideString(u"").Get(), nullptr);
  EXPECT_EQ(WideView(nullptr), u"");
}

// A literal or c_str() has no length before it, and would crash a method that takes it for one.
static_assert(std::is_convertible_v<WideString, WideArgument>);
static_assert(std::is_convertible_v<std::nullptr_t, WideArgument>);
static_assert(!std::is_convertible_v<const char16_t*, WideArgument>);
// A host may hand the same text to the functions of vexa.h.
static_assert(std::is_convertible_v<WideText, WideArgument>);
static_assert(std::is_convertible_v<WideText, const char16_t*>);

}  // namespace
}  // namespace vexa
