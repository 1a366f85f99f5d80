// Runs work on a thread whose stack is as small as a host may give one.
#pragma once

#include <gtest/gtest.h>
#include <pthread.h>

#include <functional>

namespace vexa {

inline void OnStackOfOneMegabyte(std::function<void()> work) {
  pthread_attr_t attributes;
  pthread_attr_init(&attributes);
  pthread_attr_setstacksize(&attributes, 1 << 20);
  const auto run = [](void* function) -> void* {
    (*static_cast<std::function<void()>*>(function))();
    return nullptr;
  };
  pthread_t thread;
  ASSERT_EQ(pthread_create(&thread, &attributes, run, &work), 0);
  pthread_join(thread, nullptr);
  pthread_attr_destroy(&attributes);
}

}  // namespace vexa
