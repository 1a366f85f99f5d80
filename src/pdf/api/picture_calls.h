// Pictures that go to the device at once: files, the stamp of every page, pages made of a metafile's pixels.
#pragma once

#include <cstdint>
#include <string_view>

#include "pdf/api/environment.h"

namespace vexa {

void DrawPicture(TVEXA_Enviroment& environment, int32_t number, int32_t x, int32_t y, int32_t w, int32_t h);
// The number of the picture, or 0.
int32_t DrawPictureFile(TVEXA_Enviroment& environment, int32_t x, int32_t y, int32_t w, int32_t h,
                        std::u16string_view file);
void VEXA_StampAutoLink(TVEXA_Enviroment& environment);
void AddMetafilePage(TVEXA_Enviroment& environment, const Metafile& metafile, int32_t dotsPerInch);

}  // namespace vexa
