// The PDF device of one exported document, with the geometry of its pages and the numbered properties and
// commands that a program can reach through the export component.
#pragma once

#include <string_view>

#include "pdf/forms/form_device.h"

namespace vexa {

struct PageGeometry {
  int width = 576, height = 800;  // in units of the page
  int xres = 72, yres = 72;       // units an inch
  int rotation = 0;               // degrees; also 1 for 90 and 3 for 270
};

// A place and a size in units of the page.
struct ExportBox {
  int x = 0, y = 0, w = 0, h = 0;
};

enum QXPDF_PropertyID : int {
  kExportEncode = 1,
  kExportCompress = 2,
  kExportPageMode = 3,
  kExportFontMode = 4,
  kExportFastCompress = 5,
  kExportConvertJpeg = 6,
  kExportEncryption = 7,
  kExportInputMode = 8,
  kExportReadMode = 9,
  kExportMonoThumbnail = 11,
  kExportJpegQuality = 12,
  kExportCompressAgain = 13,
  kExportZoomMode = 14,
  kExportSecurity = 15,
  kExportFontMessages = 21,
  kExportFontWidthPercent = 22,
  kExportOutlineCharset = 24,
  kExportThumbnails = 25,
  kExportModes = 26,
  kExportOptions = 27,
  kExportPreselectedCjk = 29,
  kExportPublicDomain = 30,
  kExportModesEx = 31,
  kExportArchiveMode = 50,
  kExportCidFontMode = 51,
  kExportInfoIsUtf8 = 53,
  // Of the whole process: see TQXTextGlobals.
  kExportGlyphOriginTop = 33,
  kExportTextToBaseline = 34,
  kExportHeightsByMetrics = 35,
  kExportGlyphOriginNone = 36,
  kExportSpare1 = 37,
  kExportCoordinateDivisor = 54,  // from the next document on
  kExportSpare2 = 55,
  kExportNoItalicSimulation = 56,
  kExportMathFont1 = 57,
  kExportMathFont2 = 58,
  kExportHeightsBySteps = 59,
  kExportAlternativeHeights = 60,
};

// Those that take a text or nothing.
enum ExportCommand : int {
  kExportSaveToFile = 4538,
  kExportResetDrawing = 4551,
  kExportDefineScript = 4552,  // "name=script"; answers its number
  kExportSelectScript = 4553,  // "OPENACTION=name"
  kExportVersion = 4554,
  kExportHadMetafileError = 4555,
  kExportNextBitmapIsMask = 4564,
};

class TQXPDFEngineEnv {
 public:
  TQXPDFDeviceEX& Device() { return device_; }
  bool SetIProp(int id, int value);
  int Command(int id, std::u16string_view text);  // -1 for one that it does not know
  void ReplaceFont(std::u16string_view pair);     // "face=replacement"

  void InitPage(const PageGeometry& geometry, bool thumbnails);  // for the next page or form
  const PageGeometry& Geometry() const { return geometry_; }
  void StartPage();
  TQXRect InPoints(const ExportBox& box) const;

  // Outside pages and forms the image gets a page of its own. Answers the number that it was given.
  int DrawImage(int number, ExportBox box);
  void AddField(TQXHostField field);  // its rectangle is in units of the page

 private:
  TQXPDFDeviceEX device_;
  PageGeometry geometry_;
};

}  // namespace vexa
