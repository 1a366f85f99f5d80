/*
 * Draws the pages of a laid-out engine, either into a PDF held in memory or into a bitmap. Both
 * ways ask the engine for the page size in twips, make a surface of that size and hand its canvas
 * to PaintRTFPage with the matching resolution. Nothing here reformats, so the layout has to be
 * done before.
 */
#include "support/painting.h"

#include "pdf/api/document_calls.h"
#include "pdf/api/environment.h"
#include "platform/graphics/raster_context.h"
#include "platform/runtime/numbers.h"
#include "vexa/vexa.h"

namespace vexa {

std::string PaintedPdf(TQXRTFEnginePaint& engine, bool tagged) {
  // At 1440 dots an inch one dot is one twip, so page sizes pass unconverted.
  constexpr int kResolution = 1440;
  TVEXA_InitRecord settings{
      .RecordSize = sizeof settings, .Compress = 1, .XResolution = kResolution, .YResolution = kResolution};
  const int32_t pdf = VEXA_InitializeEx(&settings);
  VEXA_SetIProp(pdf, VEXA_I_CID_FONTS, 1);
  VEXA_BeginDoc(pdf, nullptr, VEXA_TO_MEMORY);
  engine.vexaParRun = tagged ? engine.vexaParRun + 1 : 0;
  for (int page = 0; page < engine.PaintPageCount(); ++page) {
    const TQXSize twips = engine.GetPaintPageWH(page);
    VEXA_StartPageEx(pdf, twips.cx, twips.cy, 0);
    engine.PaintRTFPage(*VEXA_GetPageCanvas(*VEXA_FindEnvironment(pdf)), {.paintPageNr = page,
                                                                          .paintMode = {qxpInPaintForVexa},
                                                                          .destXRes = kResolution,
                                                                          .destYRes = kResolution});
    VEXA_EndPage(pdf);
  }
  VEXA_EndDoc(pdf);
  // The size comes first, to make room for the copy, and both calls come before Finalize ends the
  // use of this handle.
  std::string bytes(VEXA_ExecCommand(pdf, VEXA_CMD_RESULT_SIZE, 0, nullptr, 0), '\0');
  VEXA_ExecCommand(pdf, VEXA_CMD_RESULT, std::ssize(bytes), bytes.data(), 0);
  VEXA_Finalize(pdf);
  return bytes;
}

TBitmap PaintedBitmap(TQXRTFEnginePaint& engine, int page, int dotsPerInch, TQXPaintModes modes) {
  const TQXSize twips = engine.GetPaintPageWH(page);
  // 7200 twips at 72 dots an inch make 360 pixels.
  TBitmap bitmap(MulDiv(twips.cx, dotsPerInch, 1440), MulDiv(twips.cy, dotsPerInch, 1440));
  {
    RasterContext dc(bitmap);
    TCanvas canvas(dc);
    engine.PaintRTFPage(
        canvas, {.paintPageNr = page, .paintMode = modes, .destXRes = dotsPerInch, .destYRes = dotsPerInch});
  }
  return bitmap;
}

}  // namespace vexa
