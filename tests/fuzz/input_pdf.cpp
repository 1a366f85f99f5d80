#include <sys/mman.h>
#include <unistd.h>

#include "fuzz/target.h"
#include "platform/runtime/numbers.h"
#include "vexa/vexa.h"

FUZZ_TARGET(input_pdf, std::string_view bytes) {
  int file = memfd_create("input", 0);
  if (write(file, bytes.data(), bytes.size()) != std::ssize(bytes)) std::abort();
  for (int mode = 1; mode <= 4; ++mode) {
    int32_t pdf = VEXA_Initialize();
    VEXA_SetSProp(pdf, VEXA_S_INPUT_FILE, (u"/proc/self/fd/" + vexa::IntToStr16(file)).c_str());
    VEXA_SetIProp(pdf, VEXA_I_INPUT_MODE, mode);
    VEXA_BeginDoc(pdf, nullptr, VEXA_TO_MEMORY);
    VEXA_StartPage(pdf);
    VEXA_EndDoc(pdf);
    VEXA_Finalize(pdf);
  }
  close(file);
}
