// Tests call the library from inside, past the exported functions that would start it.
#include <gtest/gtest.h>

#include "platform/runtime/startup.h"

int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
  vexa::Startup();
  int result = RUN_ALL_TESTS();
  vexa::Shutdown();
  return result;
}
