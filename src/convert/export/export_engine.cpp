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

std::atomic<int> coordinateDivisor = 1;

// Accepted for the programs that set them. Most chose between ways of placing text that are one here.
constexpr int kWithoutEffect[] = {
    kPdfConvertJpeg, 10, 28, 32, 33, 35, 36, 37, 52, 55, 56, 57, 58, 59, 1001, 1005, 1006};

// The size of an image that is a page.
TQXSize PageOfImage(TQXSize pixels, int w, int h) {
  if (w > 0 && (h <= 0 || pixels.cy <= pixels.cx)) return {w, std::max(MulDiv(pixels.cy, w, pixels.cx), 1)};
  if (h > 0) return {std::max(MulDiv(pixels.cx, h, pixels.cy), 1), h};
  return pixels;
}

}  // namespace

TQXPDFEngineEnv::TQXPDFEngineEnv() {
  device_.QuickZoomLevelDefault = coordinateDivisor;
}

bool TQXPDFEngineEnv::SetIProp(int id, int value) {
  TQXPDFDeviceEX& d = device_;
  const bool on = value != 0;
  const auto bits = static_cast<uint32_t>(value);
  switch (id) {
    case kPdfEncode: d.FEncodeStreamMethod = MemberOf(value, qxASCIIHexEncode); break;
    case kPdfCompress:
    case kPdfCompressAgain: d.FCompressStreamMethod = MemberOf(value, qxCompressFastFlate); break;
    case kPdfPageMode: d.FPageMode = MemberOf(value, qxFullScreen); break;
    case kPdfFontMode: d.FFontMode = MemberOf(value, qxEmbedCIDFonts); break;
    case kPdfFastCompress:
      if (on) d.FCompressStreamMethod = qxCompressFastFlate;
      break;
    case kPdfEncryption: d.Permission = TVEXAPermission::FromBits(static_cast<uint16_t>(bits)); break;
    case kPdfInputMode: d.InputFileMode = value; break;
    case kPdfReadMode: d.ReadPDFMode = value; break;
    case kPdfMonoThumbnail:
      if (d.FThumbNail) d.FThumbNail->SetFormat(on ? PixelFormat::Bit1 : PixelFormat::Bit24);
      break;
    case kPdfJpegQuality: ApplyJpegCompression(d, value, false); break;
    case kPdfZoomMode: d.FZoomMode = MemberOf(value, qxFitHorizontal); break;
    case kPdfSecurity: d.SetSecurity(value); break;
    case kPdfFontMessages: d.MsgEmbedFont = on; break;
    case kPdfFontWidthPercent: d.FontWidthMult = static_cast<float>(value) / 100; break;
    case kPdfOutlineCharset: d.OutlineCharset = value; break;
    case kPdfThumbnails: d.UseThumbNail = on; break;
    case kPdfModes: d.FDeviceModes = TQXDevModes::FromBits(bits); break;
    case kPdfOptions: d.FOptions = TVEXAOptions::FromBits(bits & 0xFFFF); break;
    case kPdfPreselectedCjk: d.CJK_PRESELECT = value; break;
    case kPdfPublicDomain: d.Info.CopyrightPublicDomain = on; break;
    case kPdfModesEx: d.FDeviceModesEx = TQXDevModesEx::FromBits(bits & 0xFFFF); break;
    case kPdfTextToBaseline: TextGlobals.GlobalTextToBaseline = on; break;
    case kPdfArchiveMode: d.FPDFAMode = MemberOf(value, vexaaLevel2B); break;
    case kPdfCidFontMode: d.SetCidFontMode(MemberOf(value, qxCIDCompressed)); break;
    case kPdfInfoIsUtf8: d.Info.IsUTF8 = on; break;
    case kPdfCoordinateDivisor:
      if (value >= 0) coordinateDivisor = std::max(value, 1);
      break;
    case kPdfAlternativeHeights: TextGlobals.GlobalFontHeightFromTM = on; break;
    default: return std::ranges::count(kWithoutEffect, id) > 0;
  }
  return true;
}

int TQXPDFEngineEnv::Command(int id, std::u16string_view text) {
  constexpr int kEngineVersion = 512;
  const auto [name, value, hasValue] = SplitNameValue(text);
  switch (id) {
    case kPdfSaveToFile: device_.WriteToFile(text); return 0;
    case kPdfResetDrawing: device_.InitDC(); return 0;
    case kPdfDefineScript: return hasValue ? device_.AddJavaAction(name, value) : -1;
    case kPdfSelectScript:
      if (hasValue) device_.SelectJavaAction(UpperAscii(name), UpperAscii(value));
      return -1;
    case kPdfVersion: return kEngineVersion;
    case kPdfHadMetafileError: return device_.FEMFErrorDuringCreation;
    case kPdfNextBitmapIsMask: device_.NextAddBitmapIsMask(-1); return 0;
    default: return -1;
  }
}

void TQXPDFEngineEnv::ReplaceFont(std::u16string_view pair) {
  if (const auto fonts = SplitNameValue(pair); fonts.hasValue)
    device_.FontReplace.emplace_back(fonts.name, fonts.value);
}

void TQXPDFEngineEnv::InitPage(const PageGeometry& geometry, bool thumbnails) {
  geometry_ = geometry;
  device_.PageXResolution = geometry.xres;
  device_.PageYResolution = geometry.yres;
  device_.InitDC();
  device_.UseThumbNail = thumbnails;
}

void TQXPDFEngineEnv::StartPage() {
  const int flags = geometry_.rotation;
  device_.StartPage(static_cast<float>(geometry_.width), static_cast<float>(geometry_.height), geometry_.xres,
                    geometry_.yres,
                    (flags & 3) == 3 ? 270
                    : flags & 1      ? 90
                                     : flags);
}

TQXRect TQXPDFEngineEnv::InPoints(const ExportBox& box) const {
  const TQXRect r = BoxOf(box.x, box.y, box.w, box.h);
  return {MulDiv(r.left, 72, geometry_.xres), MulDiv(r.top, 72, geometry_.yres),
          MulDiv(r.right, 72, geometry_.xres), MulDiv(r.bottom, 72, geometry_.yres)};
}

int TQXPDFEngineEnv::DrawImage(int number, ExportBox box) {
  TQXSize pixels;
  if (!device_.GetImageWH(number, pixels.cx, pixels.cy)) return number;
  bool ownPage = !device_.PSCheckOutput();
  if (ownPage) {
    const TQXSize page = PageOfImage(pixels, box.w, box.h);
    box = {0, 0, page.cx, page.cy};
    device_.StartPage(static_cast<float>(box.w), static_cast<float>(box.h), 72, 72);
  }
  device_.DrawXObject(number, float(box.x), float(box.y), float(box.w), float(box.h), false);
  if (ownPage) device_.EndPage();
  return number;
}

void TQXPDFEngineEnv::AddField(TQXHostField field) {
  field.rect = InPoints({field.rect.left, field.rect.top, field.rect.Width(), field.rect.Height()});
  device_.AddHostField(field);
}

}  // namespace vexa
