#include "fuzz/target.h"
#include "vexa/canvas.h"
#include "vexa/convert.h"

// The whole road from bytes to a PDF, as a host takes it. The first bytes choose the reader, and the length
// of the input the options.
FUZZ_TARGET(road, std::string_view bytes) {
  constexpr const char16_t* kOptions[] = {u"CidFontMode=1", u"Fontmode=0", u"PDFAMode=2"};
  const intptr_t pdf =
      vexa_CreatePDFFromFile(bytes.data(), static_cast<int32_t>(bytes.size()),
                             kOptions[bytes.size() % std::size(kOptions)], nullptr, VEXA_SOURCE_IS_BYTES);
  if (pdf) vexa_MemoryFree(pdf);
}
