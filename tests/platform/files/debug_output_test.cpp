#include "platform/files/debug_output.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>
#include <vector>

namespace vexa {
namespace {

TEST(DebugOutput, TheHookIsSafeWithThreads) {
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
