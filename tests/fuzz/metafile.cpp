#include "platform/playback/metafile.h"

#include "fuzz/target.h"
#include "vexa/vexa.h"

FUZZ_TARGET(metafile, std::string_view bytes) {
  auto size = static_cast<int32_t>(bytes.size());
  int32_t pdf = VEXA_Initialize();
  VEXA_BeginDoc(pdf, nullptr, VEXA_TO_MEMORY);
  VEXA_StartPage(pdf);
  intptr_t memory = vexa_MemoryCreate(bytes.data(), size);
  VEXA_DrawMetafileBuf(pdf, memory, size, 10, 10, 300, 200, 0, 0);
  vexa_MemoryFree(memory);
  VEXA_EndDoc(pdf);
  VEXA_Finalize(pdf);

  vexa::TBitmap bitmap(64, 64);
  vexa::PlayIntoBitmap(vexa::Metafile::FromBytes(vexa::test::AsBytes(bytes))->Bytes(), bitmap,
                       {0, 0, 64, 64});
}
