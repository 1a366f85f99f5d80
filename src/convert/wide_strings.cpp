// Wide strings for hosts that cannot use vexa/host/dispatch.h.
#include "platform/canvas/host_calls.h"
#include "vexa/convert.h"
#include "vexa/host/dispatch.h"

VEXA_Char* vexa_StringCreate(const VEXA_Char* text, int32_t length) {
  using namespace vexa;
  return GuardedCall(
      [&] { return AllocateWide(text && length >= 0 ? std::u16string_view(text, length) : TextOf(text)); });
}

void vexa_StringFree(VEXA_Char* text) {
  vexa::FreeWide(text);
}
