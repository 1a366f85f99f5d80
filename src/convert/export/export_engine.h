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
  kPdfEncode = 1,
  kPdfCompress = 2,
  kPdfPageMode = 3,
  kPdfFontMode = 4,
  kPdfFastCompress = 5,
  kPdfConvertJpeg = 6,
  kPdfEncryption = 7,
  kPdfInputMode = 8,
  kPdfReadMode = 9,
  kPdfMonoThumbnail = 11,
  kPdfJpegQuality = 12,
  kPdfCompressAgain = 13,
  kPdfZoomMode = 14,
  kPdfSecurity = 15,
  kPdfFontMessages = 21,
  kPdfFontWidthPercent = 22,
  kPdfOutlineCharset = 24,
  kPdfThumbnails = 25,
  kPdfModes = 26,
  kPdfOptions = 27,
  kPdfPreselectedCjk = 29,
  kPdfPublicDomain = 30,
  kPdfModesEx = 31,
  kPdfTextToBaseline = 34,  // of the whole process, as are 54 and 60
  kPdfArchiveMode = 50,
  kPdfCidFontMode = 51,
  kPdfInfoIsUtf8 = 53,
  kPdfCoordinateDivisor = 54,
  kPdfAlternativeHeights = 60,
};

// Those that take a text or nothing.
enum ExportCommand : int {
  kPdfSaveToFile = 4538,
  kPdfResetDrawing = 4551,
  kPdfDefineScript = 4552,  // "name=script"; answers its number
  kPdfSelectScript = 4553,  // "OPENACTION=name"
  kPdfVersion = 4554,
  kPdfHadMetafileError = 4555,
  kPdfNextBitmapIsMask = 4564,
};

class TQXPDFEngineEnv {
 public:
  TQXPDFEngineEnv();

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
