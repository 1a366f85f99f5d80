#include "platform/runtime/scope_exit.h"

#include <gtest/gtest.h>

#include <stdexcept>
#include <string>

namespace vexa {
namespace {

std::string ErrorOf(bool blockFails, bool endFails) {
  try {
    const ScopeExit end([&] {
      if (endFails) throw std::runtime_error("end");
    });
    if (blockFails) throw std::runtime_error("block");
  } catch (const std::exception& error) {
    return error.what();
  }
  return "";
}

TEST(ScopeExit, TheFirstErrorLeavesTheBlock) {
  EXPECT_EQ(ErrorOf(false, false), "");
  EXPECT_EQ(ErrorOf(false, true), "end");
  EXPECT_EQ(ErrorOf(true, false), "block");
  EXPECT_EQ(ErrorOf(true, true), "block");
}

}  // namespace
}  // namespace vexa
