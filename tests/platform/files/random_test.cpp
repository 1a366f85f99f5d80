#include "platform/files/random.h"

#include <gtest/gtest.h>

#include <set>

namespace vexa {
namespace {

TEST(Random, Identifiers) {
  std::array<uint8_t, 16> guid{0x01, 0x23, 0x45, 0x67, 0x89, 0xAB, 0xCD, 0xEF,
                               0x01, 0x23, 0x45, 0x67, 0x89, 0xAB, 0xCD, 0xEF};
  EXPECT_EQ(GuidToString(guid), "{01234567-89AB-CDEF-0123-456789ABCDEF}");
  std::set<std::string> made;
  for (int i = 0; i < 1000; ++i) made.insert(GuidToString(CreateGuid()));
  EXPECT_EQ(made.size(), 1000u);
}

}  // namespace
}  // namespace vexa
