#include "pdf/api/properties.h"

#include "pdf/api/environment.h"
#include "platform/properties/string_list.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"

namespace vexa {

std::atomic<bool> ConverterPageSwitch = false;

namespace {

std::vector<std::u16string> CommaItems(std::u16string_view text) {
  TStringList list;
  list.SetCommaText(text);
  std::vector<std::u16string> items;
  for (int i = 0; i < list.Count(); ++i) items.push_back(list.Line(i));
  return items;
}

void PutMode(TQXPDFDevice& device, TQXDevMode mode, bool on) {
  device.FDeviceModes.Put(mode, on);
}

// Property 9: the device modes from 13 on follow the shared option bits.
void ApplyModeBits(TVEXA_Enviroment& e, uint32_t value) {
  TQXPDFDevice& device = *e.env;
  device.FDeviceModes = {qxArabicAlwaysAsOutline};
  ApplyOptionBits(e, value);
  for (int bit = 11; bit <= 24; ++bit)
    if (value >> bit & 1) device.FDeviceModes.Add(static_cast<TQXDevMode>(bit + 2));
  if (value >> 25 & 1) device.FDeviceModes.Remove(qxArabicAlwaysAsOutline);
  if (value >> 26 & 1) device.FDeviceModes.Add(qxHebrewAlwaysAsOutline);
  if (value >> 27 & 1) device.FDeviceModes.Add(qxNoOutlinesForASIANInPDFA);
}

std::optional<TVEXAOption> ViewerOption(intptr_t value) {
  constexpr TVEXAOption kOptions[] = {qxHideToolbar,  qxHideMenuBar,     qxHideWindowUI,     qxFitWindow,
                                      qxCenterWindow, qxDisplayDocTitle, qxPickTrayByPDFSize};
  if (value < 1 || value > static_cast<intptr_t>(std::size(kOptions))) return std::nullopt;
  return kOptions[value - 1];
}

void ApplyOutlineScripts(TQXPDFDevice& device, intptr_t value) {
  if (value < 0 || value > 2) return;
  PutMode(device, qxTextAsGlyphs, value == 2);
  PutMode(device, qxArabicAlwaysAsOutline, value != 0);
  PutMode(device, qxHebrewAlwaysAsOutline, value != 0);
}

// A byte-sized setting takes the low byte of any number; what names no member counts as the first one.
template <class Enum>
Enum MemberOf(intptr_t value, Enum last) {
  auto byte = static_cast<uint8_t>(value);
  return byte <= static_cast<uint8_t>(last) ? static_cast<Enum>(byte) : Enum{};
}

}  // namespace

void ApplyOptionBits(TVEXA_Enviroment& e, uint32_t bits) {
  struct Option {
    int bit;
    TQXDevMode mode;
  };
  constexpr Option kModes[] = {
      {0, qxDontAdjustTextSpacing},   {1, qxClipRectSupport},
      {4, qxExactTextPositioning},    {5, qxNeverFill},
      {6, qxWhiteBrushIsTransparent}, {7, qxNoBITBLTFillRect},
      {8, qxNoTextRectClipping},      {9, qxDontStackWorldModifications},
      {10, qxDontCropBitmaps},
  };
  for (const Option& option : kModes)
    if (bits >> option.bit & 1) e.env->FDeviceModes.Add(option.mode);
  e.env->FOptions.Put(qxCreateAutoLinks, !(bits >> 2 & 1));
  e.UsePrinterHDC = (bits >> 3 & 1) != 0;
}

void ApplyThumbnails(TVEXA_Enviroment& e, int32_t value) {
  e.thumbnails = value != 0;
  e.MonoThumbnail = value == 2;
  e.env->UseThumbNail = e.thumbnails;
  e.env->UseMonoThumbNail = e.MonoThumbnail;
  e.env->InitThumbnail();
}

void ApplyJpegCompression(TVEXA_Enviroment& e, int32_t value, bool above5IsBest) {
  constexpr int32_t kQualities[] = {10, 25, 50, 75, 100};
  e.env->FJPEGCompress = value != 0;
  if (value < 0)
    e.env->FJPEGCompressQuality = value < -100 ? 100 : -value;
  else if (value >= 1 && (value <= 5 || above5IsBest))
    e.env->FJPEGCompressQuality = kQualities[std::min(value, 5) - 1];
}

bool VEXA_ApplySProp(TVEXA_Enviroment& e, int32_t id, std::u16string_view text) {
  TQXPDFDeviceEX& device = *e.env;
  if (id >= 21 && id <= 27) {
    e.PDFTag_Header_Names[static_cast<size_t>(id - 21)] = text;
    return true;
  }
  switch (id) {
    case 1: device.Info.Author = text; break;
    case 2: device.Info.Date = text; break;
    case 3: device.Info.ModDate = text; break;
    case 4: device.Info.Producer = text; break;
    case 5: device.Info.Title = text; break;
    case 6: device.Info.Subject = text; break;
    case 7: device.Info.Keywords = text; break;
    case 9: device.IncludedFonts = CommaItems(text); break;
    case 10: device.ExcludedFonts = CommaItems(text); break;
    case 11: device.OwnerPassword = text; break;
    case 12: device.UserPassword = text; break;
    case 13: device.InputFile = text; break;
    case 14: device.FMailMergeStart = text; break;
    case 15: device.FOnDLLGetTextResult = text; break;
    case 16: device.EMFDebugPath = text; break;
    case 17:
      e.BackgroundImagePathEx = text;
      e.BackgroundImageID = 0;
      break;
    case 18: device.XMPInfoExtension = ToUtf8(text); break;
    case 19: device.XMPInfoSchemaExtension = ToUtf8(text); break;
    case 20: device.Info.Lang = text; break;
    case 30: e.PDFTag_Image_Name = text; break;
    case 31: device.PDFTagParent = text; break;
    case 32: e.PDFTag_UL_Name = text; break;
    case 33: e.PDFTag_OL_Name = text; break;
    case VEXA_S_SIGNER: e.SignerName = text; break;
    case VEXA_S_SIGNATURE_REASON: e.SignatureReason = text; break;
    default: return false;
  }
  return true;
}

bool VEXA_ApplyIProp(TVEXA_Enviroment& e, int32_t id, intptr_t value) {
  TQXPDFDeviceEX& device = *e.env;
  auto number = static_cast<int32_t>(value);
  auto bits = static_cast<uint32_t>(value);
  bool flag = value != 0;
  switch (id) {
    case 1: device.FEncodeStreamMethod = MemberOf(value, qxASCIIHexEncode); break;
    case 2: device.FCompressStreamMethod = MemberOf(value, qxCompressFastFlate); break;
    case 3: device.FPageMode = MemberOf(value, qxFullScreen); break;
    case 4: device.FFontMode = MemberOf(value, qxEmbedCIDFonts); break;
    case 5: device.Permission = TVEXAPermission::FromBits(static_cast<uint16_t>(bits)); break;
    case 6: device.InputFileMode = number; break;
    case 7:
      if (!device.FThumbNail) break;
      e.MonoThumbnail = flag;
      device.FThumbNail->SetFormat(flag ? PixelFormat::Bit1 : PixelFormat::Bit24);
      break;
    case 8: ApplyJpegCompression(e, number, false); break;
    case 9: ApplyModeBits(e, bits); break;
    case 10: device.FDeviceModes = TQXDevModes::FromBits(bits); break;
    case 11: device.FOptions = TVEXAOptions::FromBits(bits & 0xFFF); break;
    case 12: ApplyThumbnails(e, number); break;
    case 13:
      if (!e.FLockedSecurity) device.SetSecurity(static_cast<uint8_t>(value));
      break;
    case 14: device.OutlineCharset = number; break;
    case 20: e.UseForAllSubsequent = flag; break;
    case 21: device.MetaIsDOTNETEMF = flag; break;
    case 22: device.SetCidFontMode(MemberOf(value, qxCIDCompressed)); break;
    case 23: device.FPDFAMode = MemberOf(value, vexaaLevel2B); break;
    case 24: break;  // leaks are the business of sanitizers
    case 25: device.FAbortTask = flag; break;
    case 26: e.SetReferenceDC(value); break;
    case 28: device.QuickZoomLevelDefault = std::max(number, 1); break;
    case 29: device.CJK_PRESELECT = number; break;
    case 30: ApplyOutlineScripts(device, value); break;
    case 31: device.FGlobalBrightness = number; break;
    case 32: device.NoOffsetEMF = flag; break;
    case 33: device.FDeviceModes = device.FDeviceModes | TQXDevModes::FromBits(bits); break;
    case 34: device.FDeviceModes = device.FDeviceModes - TQXDevModes::FromBits(bits); break;
    case 35: ConverterPageSwitch = flag; break;
    case 36: device.FDeviceModesEx = TQXDevModesEx::FromBits(bits & 0xFFFF); break;
    case 37: device.FDeviceModesEx = device.FDeviceModesEx | TQXDevModesEx::FromBits(bits & 0xFFFF); break;
    case 38: device.FDeviceModesEx = device.FDeviceModesEx - TQXDevModesEx::FromBits(bits & 0xFFFF); break;
    case 39:
    case 40:
      if (auto option = ViewerOption(value)) device.FOptions.Put(*option, id == 39);
      break;
    case 41: e.IgnoreUpdateInfoFromDocument = flag; break;
    case 42: device.CalculatedPValue = number; break;
    case 43: device.AlsoEncryptPDFA = flag; break;
    case 44: device.FPDFVersion = number; break;
    case 45: TextGlobals.GlobalTextToBaseline = flag; break;
    case 46: TextGlobals.GlobalFontHeightFromTM = flag; break;
    case 47:
    case 48: break;  // a positive font height is always that of the cell
    case 1013:
      e.FLockedSecurity = true;
      device.SetSecurity(static_cast<uint8_t>(value));
      break;
    default: return false;
  }
  return true;
}

}  // namespace vexa
