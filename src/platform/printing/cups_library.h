// The functions of libcups that printing uses. Only queues.cpp includes this.
#pragma once

#include <cups/cups.h>

#include <optional>

#include "platform/runtime/loaded_libraries.h"

// clang-format off
#define VEXA_CUPS_FUNCTIONS(F) \
  F(cupsCancelJob2) F(cupsCreateJob) F(cupsDoRequest) F(cupsEncryption) F(cupsFinishDocument) F(cupsFreeDests) \
  F(cupsGetNamedDest) F(cupsLastErrorString) F(cupsServer) F(cupsStartDocument) F(cupsWriteRequestData) \
  F(httpAssembleURIf) F(httpClose) F(httpConnect2) F(ippAddString) F(ippAddStrings) F(ippDelete) \
  F(ippFindAttribute) F(ippFindNextAttribute) F(ippGetCount) F(ippGetResolution) F(ippGetStatusCode) \
  F(ippGetString) F(ippNewRequest) F(ippPort) F(pwgMediaForPWG)
// clang-format on

namespace vexa {

struct CupsLibrary {
#define VEXA_DECLARE(name) decltype(&::name) name = nullptr;
  VEXA_CUPS_FUNCTIONS(VEXA_DECLARE)
#undef VEXA_DECLARE
};

// Null when it is not installed. It is never closed: it keeps data for each thread that has called it.
inline const CupsLibrary* LoadedCups() {
  static const auto loaded = []() -> std::optional<CupsLibrary> {
    void* file = dlopen("libcups.so.2", RTLD_NOW | RTLD_LOCAL);
    if (!file) return std::nullopt;
    CupsLibrary cups;
#define VEXA_FIND(name) \
  if (!FindEntry(file, #name, cups.name)) return std::nullopt;
    VEXA_CUPS_FUNCTIONS(VEXA_FIND)
#undef VEXA_FIND
    return cups;
  }();
  return loaded ? &*loaded : nullptr;
}

}  // namespace vexa
