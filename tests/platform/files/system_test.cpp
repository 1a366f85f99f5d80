#include "platform/files/system.h"

#include <gtest/gtest.h>

#include <set>
#include <thread>

namespace vexa {
namespace {

TEST(System, Identifiers) {
  std::array<uint8_t, 16> guid{0x01, 0x23, 0x45, 0x67, 0x89, 0xAB, 0xCD, 0xEF,
                               0x01, 0x23, 0x45, 0x67, 0x89, 0xAB, 0xCD, 0xEF};
  EXPECT_EQ(GuidToString(guid), "{01234567-89AB-CDEF-0123-456789ABCDEF}");
  std::set<std::string> made;
  for (int i = 0; i < 1000; ++i) made.insert(GuidToString(CreateGuid()));
  EXPECT_EQ(made.size(), 1000u);
}

TEST(System, LogHookIsSafeWithThreads) {
  std::atomic<int> lines{0};
  SetDebugOutputHook([&lines](std::u16string_view text) {
    if (text == u"é") ++lines;
  });
  std::vector<std::thread> threads;
  for (int i = 0; i < 4; ++i)
    threads.emplace_back([] {
      for (int k = 0; k < 1000; ++k) DebugOutput("é");
    });
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(lines, 4000);
  SetDebugOutputHook(nullptr);
  DebugOutput("é");
  EXPECT_EQ(lines, 4000);
}

}  // namespace
}  // namespace vexa
