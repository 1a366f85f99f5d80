#include "platform/canvas/picture.h"

#include "fuzz/target.h"

FUZZ_TARGET(picture, std::string_view bytes) {
  vexa::TPicture picture = vexa::TPicture::FromBytes(vexa::test::AsBytes(bytes));
  if (int64_t{picture.Width()} * picture.Height() < 4'000'000) picture.Bitmap();
}
