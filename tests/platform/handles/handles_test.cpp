#include "platform/handles/handles.h"

#include <gtest/gtest.h>

#include <thread>

namespace vexa {
namespace {

TEST(Handles, OnlyGivenNumbersLeadToObjects) {
  auto object = std::make_shared<int>(5);
  Handle first = RegisterHandle(HandleKind::Bitmap, object);
  Handle second = RegisterHandle(HandleKind::Bitmap, object);
  EXPECT_NE(first, second);
  EXPECT_EQ(*FindHandle<int>(HandleKind::Bitmap, first), 5);
  EXPECT_EQ(FindHandle<int>(HandleKind::Metafile, first), nullptr);
  for (Handle wrong : {Handle(0), Handle(-1), second + 1, reinterpret_cast<Handle>(object.get())})
    EXPECT_EQ(FindHandle<int>(HandleKind::Bitmap, wrong), nullptr);

  EXPECT_FALSE(ReleaseHandle(HandleKind::Memory, first));
  EXPECT_TRUE(ReleaseHandle(HandleKind::Bitmap, first));
  EXPECT_FALSE(ReleaseHandle(HandleKind::Bitmap, first));
  EXPECT_EQ(FindHandle<int>(HandleKind::Bitmap, first), nullptr);
  EXPECT_NE(RegisterHandle(HandleKind::Bitmap, object), first);  // a stale number finds no new object
  EXPECT_EQ(RegisterHandle(HandleKind::Bitmap, nullptr), 0);
}

TEST(Handles, ThreadsShareTheTable) {
  std::vector<std::thread> threads;
  std::atomic<int> wrong{0};
  for (int i = 0; i < 4; ++i)
    threads.emplace_back([&wrong, i] {
      for (int k = 0; k < 1000; ++k) {
        Handle handle = RegisterHandle(HandleKind::Memory, std::make_shared<int>(i));
        auto found = FindHandle<int>(HandleKind::Memory, handle);
        if (!found || *found != i || !ReleaseHandle(HandleKind::Memory, handle)) ++wrong;
      }
    });
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(wrong, 0);
}

}  // namespace
}  // namespace vexa
