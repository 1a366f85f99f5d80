/*
 * Applies numbered properties and commands to the PDF device of a document and places images and
 * form fields on its pages. SetIProp first looks for a switch that the whole process shares and
 * only then for a setting of this device. InitPage stores the geometry that StartPage and InPoints
 * read later, so it has to run before them unless the default page is wanted. Images and fields
 * arrive in units of the page; fields are converted to points here, while DrawImage passes its box
 * on unconverted.
 */
#include "convert/export/export_engine.h"

#include <algorithm>
#include <atomic>

#include "pdf/api/page_canvas.h"
#include "pdf/api/properties.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

// Accepted for the programs that set them.
constexpr int kWithoutEffect[] = {kExportConvertJpeg, 10, 28, 32, 52, 1001, 1005, 1006};

// Null for the numbers of other properties.
std::atomic<bool>* ProcessSwitch(int id) {
  switch (id) {
    case kExportGlyphOriginTop: return &TextGlobals.GlobalOutlineOriginTop;
    case kExportTextToBaseline: return &TextGlobals.GlobalTextToBaseline;
    case kExportHeightsByMetrics: return &TextGlobals.HeightsByMetrics;
    case kExportGlyphOriginNone: return &TextGlobals.GlobalOutlineOriginNone;
    case kExportSpare1: return &TextGlobals.Spare[0];
    case kExportSpare2: return &TextGlobals.Spare[1];
    case kExportNoItalicSimulation: return &TextGlobals.GlobalNoItalicSimulation;
    case kExportMathFont1: return &TextGlobals.MathFont[0];
    case kExportMathFont2: return &TextGlobals.MathFont[1];
    case kExportHeightsBySteps: return &TextGlobals.HeightsBySteps;
    case kExportAlternativeHeights: return &TextGlobals.GlobalFontHeightFromTM;
    default: return nullptr;
  }
}

// The size of an image that is a page.
TQXSize PageOfImage(TQXSize pixels, int w, int h) {
  // With both sizes given, the longer side of the image decides: for a box of 400 by 400, 800 by
  // 600 pixels become 400 by 300, and 600 by 800 become 300 by 400. The minimum of 1 keeps a very
  // flat image from rounding to a side of 0.
  if (w > 0 && (h <= 0 || pixels.cy <= pixels.cx)) return {w, std::max(MulDiv(pixels.cy, w, pixels.cx), 1)};
  if (h > 0) return {std::max(MulDiv(pixels.cx, h, pixels.cy), 1), h};
  return pixels;
}

}  // namespace

bool TQXPDFEngineEnv::SetIProp(int id, int value) {
  TQXPDFDeviceEX& d = device_;
  const bool on = value != 0;
  const auto bits = static_cast<uint32_t>(value);
  if (std::atomic<bool>* processSwitch = ProcessSwitch(id)) {
    *processSwitch = on;
    return true;
  }
  switch (id) {
    case kExportEncode: d.FEncodeStreamMethod = MemberOf(value, qxASCIIHexEncode); break;
    case kExportCompress:
    case kExportCompressAgain: d.FCompressStreamMethod = MemberOf(value, qxCompressFastFlate); break;
    case kExportPageMode: d.FPageMode = MemberOf(value, qxFullScreen); break;
    case kExportFontMode: d.FFontMode = MemberOf(value, qxEmbedCIDFonts); break;
    case kExportFastCompress:
      // Zero leaves the present method as it is and does not turn compression off.
      if (on) d.FCompressStreamMethod = qxCompressFastFlate;
      break;
    case kExportEncryption: d.Permission = TVEXAPermission::FromBits(static_cast<uint16_t>(bits)); break;
    case kExportInputMode: d.InputFileMode = value; break;
    case kExportReadMode: d.ReadPDFMode = value; break;
    case kExportMonoThumbnail:
      // Takes effect only when a thumbnail already exists; otherwise the value is dropped, though
      // the answer is still true.
      if (d.FThumbNail) d.FThumbNail->SetFormat(on ? PixelFormat::Bit1 : PixelFormat::Bit24);
      break;
    case kExportJpegQuality: ApplyJpegCompression(d, value, false); break;
    case kExportZoomMode: d.FZoomMode = MemberOf(value, qxFitHorizontal); break;
    case kExportSecurity: d.SetSecurity(value); break;
    case kExportFontMessages: d.MsgEmbedFont = on; break;
    case kExportFontWidthPercent:
      d.PSCheckOutput();  // the first metafile on an empty page would reset it
      d.FontWidthMult = static_cast<float>(value) / 100;
      break;
    case kExportOutlineCharset: d.OutlineCharset = value; break;
    case kExportThumbnails: d.UseThumbNail = on; break;
    case kExportModes: d.FDeviceModes = TQXDevModes::FromBits(bits); break;
    case kExportOptions: d.FOptions = TVEXAOptions::FromBits(bits & 0xFFFF); break;
    case kExportPreselectedCjk: d.CJK_PRESELECT = value; break;
    case kExportPublicDomain: d.Info.CopyrightPublicDomain = on; break;
    case kExportModesEx: d.FDeviceModesEx = TQXDevModesEx::FromBits(bits & 0xFFFF); break;
    case kExportArchiveMode: d.FPDFAMode = MemberOf(value, vexaaLevel2B); break;
    case kExportCidFontMode: d.SetCidFontMode(MemberOf(value, qxCIDCompressed)); break;
    case kExportInfoIsUtf8: d.Info.IsUTF8 = on; break;
    case kExportCoordinateDivisor:
      // Zero becomes 1 and a negative value is ignored, so this property cannot set a divisor
      // below 1.
      if (value >= 0) TextGlobals.QuickZoomLevelDefault = std::max(value, 1);
      break;
    // Properties without effect still answer true, so false means that the number is unknown.
    default: return std::ranges::count(kWithoutEffect, id) > 0;
  }
  return true;
}

int TQXPDFEngineEnv::Command(int id, std::u16string_view text) {
  constexpr int kEngineVersion = 512;
  const auto [name, value, hasValue] = SplitNameValue(text);
  switch (id) {
    case kExportSaveToFile: device_.WriteToFile(text); return 0;
    case kExportResetDrawing: device_.InitDC(); return 0;
    case kExportDefineScript: return hasValue ? device_.AddJavaAction(name, value) : -1;
    case kExportSelectScript:
      // Both halves are upper-cased, so "OpenAction=start" arrives as OPENACTION and START. The
      // answer is -1 even after a selection, so it says nothing about success.
      if (hasValue) device_.SelectJavaAction(UpperAscii(name), UpperAscii(value));
      return -1;
    case kExportVersion: return kEngineVersion;
    case kExportHadMetafileError: return device_.FEMFErrorDuringCreation;
    case kExportNextBitmapIsMask: device_.NextAddBitmapIsMask(-1); return 0;
    default: return -1;
  }
}

void TQXPDFEngineEnv::ReplaceFont(std::u16string_view pair) {
  // A pair without a value is dropped silently. Later pairs are added behind earlier ones, even
  // for the same face.
  if (const auto fonts = SplitNameValue(pair); fonts.hasValue)
    device_.FontReplace.emplace_back(fonts.name, fonts.value);
}

// Neither resolution may be 0, because InPoints divides by both.
void TQXPDFEngineEnv::InitPage(const PageGeometry& geometry, bool thumbnails) {
  geometry_ = geometry;
  device_.PageXResolution = geometry.xres;
  device_.PageYResolution = geometry.yres;
  device_.InitDC();
  device_.UseThumbNail = thumbnails;
}

void TQXPDFEngineEnv::StartPage() {
  const int flags = geometry_.rotation;
  // The value 3 is tested first because it has the lowest bit set as well. The degrees 90, 180 and
  // 270 are even, so they match neither test and pass through unchanged.
  device_.StartPage(static_cast<float>(geometry_.width), static_cast<float>(geometry_.height), geometry_.xres,
                    geometry_.yres,
                    (flags & 3) == 3 ? 270
                    : flags & 1      ? 90
                                     : flags);
}

TQXRect TQXPDFEngineEnv::InPoints(const ExportBox& box) const {
  // Edges are converted, not sizes, so boxes that share an edge still share it after rounding. At
  // 96 units an inch, a box at x 48 with width 96 runs from 36 to 108 points.
  const TQXRect r = BoxOf(box.x, box.y, box.w, box.h);
  return {MulDiv(r.left, 72, geometry_.xres), MulDiv(r.top, 72, geometry_.yres),
          MulDiv(r.right, 72, geometry_.xres), MulDiv(r.bottom, 72, geometry_.yres)};
}

int TQXPDFEngineEnv::DrawImage(int number, ExportBox box) {
  TQXSize pixels;
  // When the device has no size for the number, nothing is drawn and the number goes back as it
  // came, which lets a failure code from the adding call reach the caller.
  if (!device_.GetImageWH(number, pixels.cx, pixels.cy)) return number;
  bool ownPage = !device_.PSCheckOutput();
  if (ownPage) {
    const TQXSize page = PageOfImage(pixels, box.w, box.h);
    // The position asked for is dropped, since the new page is exactly as large as the image. At
    // 72 units an inch its size is in points.
    box = {0, 0, page.cx, page.cy};
    device_.StartPage(static_cast<float>(box.w), static_cast<float>(box.h), 72, 72);
  }
  device_.DrawXObject(number, float(box.x), float(box.y), float(box.w), float(box.h), false);
  if (ownPage) device_.EndPage();
  return number;
}

void TQXPDFEngineEnv::AddField(TQXHostField field) {
  // The parameter is a copy, so the caller's field keeps its rectangle in page units.
  field.rect = InPoints({field.rect.left, field.rect.top, field.rect.Width(), field.rect.Height()});
  device_.AddHostField(field);
}

}  // namespace vexa
