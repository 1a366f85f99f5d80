// Tests call the library from inside, past the exported functions that would start it.
#include <gtest/gtest.h>

#include <cstdlib>

#include "platform/runtime/startup.h"

int main(int argc, char** argv) {
  testing::InitGoogleTest(&argc, argv);
  setenv("FONTCONFIG_FILE", VEXA_TEST_DATA "/fonts.conf", 1);  // the same fonts on every machine
  setenv("CUPS_SERVER", "/nowhere/cups.sock", 1);              // no test may reach a real printer
  vexa::EnsureStarted();
  return RUN_ALL_TESTS();
}
