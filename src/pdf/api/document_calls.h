// Documents, pages and watermarks of an environment.
#pragma once

#include <cstdint>
#include <string_view>

#include "pdf/api/environment.h"

namespace vexa {

bool VEXA_DoBeginDoc(TVEXA_Enviroment& environment, std::u16string_view name, int32_t mode);
// For converters: onto a stream of their own, without a word to the host.
bool VEXA_BeginDocStream(TVEXA_Enviroment& environment, TStream& stream);
bool VEXA_DoEndDoc(TVEXA_Enviroment& environment);  // false when the PDF could not be written

void StartPage(TVEXA_Enviroment& environment, double width, double height, int32_t rotation);
void EndPage(TVEXA_Enviroment& environment);
void StartWatermark(TVEXA_Enviroment& environment, std::u16string_view name, int32_t width, int32_t height);
void EndWatermark(TVEXA_Enviroment& environment);
void EndOpenPage(TVEXA_Enviroment& environment);  // the page or the watermark, if there is one

// The canvas of the open page or watermark, made on first use; nullptr, with error 11, when none is open.
TCanvas* VEXA_GetPageCanvas(TVEXA_Enviroment& environment);
// Puts what was drawn on the canvas into the document now.
void PlayCanvas(TVEXA_Enviroment& environment);

}  // namespace vexa
