#include <gtest/gtest.h>

#include "vexa/host/dispatch.h"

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

}  // namespace
}  // namespace vexa
