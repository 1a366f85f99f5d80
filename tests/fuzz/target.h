// A fuzz target is a file tests/fuzz/NAME.cpp with a few small seeds in tests/fuzz/seeds/NAME/:
//
//   FUZZ_TARGET(xml, std::string_view bytes) { ... }
//
// It may throw a vexa::Error. scripts/fuzz runs it under libFuzzer; the tests only replay its seeds.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "platform/runtime/error.h"
#include "platform/runtime/startup.h"

namespace vexa::test {

inline std::span<const uint8_t> AsBytes(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

inline void Feed(void (*target)(std::string_view), std::string_view bytes) {
  EnsureStarted();
  try {
    target(bytes);
  } catch (const Error&) {
    // Refusing the input is a sound answer.
  }
}

}  // namespace vexa::test

#ifdef VEXA_FUZZ

#define FUZZ_TARGET(name, parameter)                                     \
  static void Fuzz_##name(std::string_view);                             \
  extern "C" int LLVMFuzzerTestOneInput(const char* data, size_t size) { \
    vexa::test::Feed(Fuzz_##name, {data, size});                         \
    return 0;                                                            \
  }                                                                      \
  static void Fuzz_##name(parameter)

#else

#include <gtest/gtest.h>

#include <filesystem>

#include "support/pdf_readers.h"

#define FUZZ_TARGET(name, parameter)                                                             \
  static void Fuzz_##name(std::string_view);                                                     \
  TEST(Seeds, name) {                                                                            \
    auto seeds = std::filesystem::path(VEXA_TEST_DATA).parent_path() / "seeds" / #name;          \
    for (const auto& seed : std::filesystem::directory_iterator(seeds))                          \
      EXPECT_NO_THROW(vexa::test::Feed(Fuzz_##name, vexa::test::ReadFile(seed.path()))) << seed; \
  }                                                                                              \
  static void Fuzz_##name(parameter)

#endif
