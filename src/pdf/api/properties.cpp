#include "pdf/api/properties.h"

#include "pdf/api/environment.h"
#include "platform/properties/string_list.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"

namespace vexa {

std::atomic<bool> ConverterPageSwitch = false;

namespace {

void PutMode(TQXPDFDevice& device, TQXDevMode mode, bool on) {
  device.FDeviceModes.Put(mode, on);
}

// VEXA_I_OPTIONS: the device modes from 13 on follow the shared option bits.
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

void TellTooLate(TVEXA_Enviroment& e, std::u16string_view what) {
  e.env->Error(qxeText,
               std::u16string(what) + u" come too late for the open document: set them before VEXA_BeginDoc");
}

// These are taken when a document begins, so they hold for the next one.
template <class Setting>
void SetBeforeDocument(TVEXA_Enviroment& e, Setting& setting, Setting value, std::u16string_view what) {
  const bool late = e.State != kClosed && setting != value;
  setting = std::move(value);
  if (late) TellTooLate(e, what);
}
template <class Setting>
void SetProtection(TVEXA_Enviroment& e, Setting& setting, Setting value) {
  SetBeforeDocument(e, setting, std::move(value), u"Passwords and permissions");
}

void SetSecurity(TVEXA_Enviroment& e, intptr_t value) {
  const TVEXASecurity before = e.env->FSecurity;
  e.env->SetSecurity(static_cast<uint8_t>(value));
  if (e.State != kClosed && e.env->FSecurity != before && e.env->Enciphers()) TellTooLate(e, u"Ciphers");
}

}  // namespace

std::vector<std::u16string> CommaItems(std::u16string_view text) {
  TStringList list;
  list.SetCommaText(text);
  std::vector<std::u16string> items;
  for (int i = 0; i < list.Count(); ++i) items.push_back(list.Line(i));
  return items;
}

std::u16string CommaTextOf(const std::vector<std::u16string>& items) {
  TStringList list;
  for (const std::u16string& item : items) list.Add(item);
  return list.CommaText();
}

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

void ApplyJpegCompression(TQXPDFDevice& device, int32_t value, bool above5IsBest) {
  constexpr int32_t kQualities[] = {10, 25, 50, 75, 100};
  device.FJPEGCompress = value != 0;
  if (value < 0)
    device.FJPEGCompressQuality = value < -100 ? 100 : -value;
  else if (value >= 1 && (value <= 5 || above5IsBest))
    device.FJPEGCompressQuality = kQualities[std::min(value, 5) - 1];
}

bool VEXA_ApplySProp(TVEXA_Enviroment& e, int32_t id, std::u16string_view text) {
  TQXPDFDeviceEX& device = *e.env;
  if (id >= VEXA_S_TAG_HEADING_1 && id < VEXA_S_TAG_HEADING_1 + std::ssize(e.PDFTag_Header_Names)) {
    e.PDFTag_Header_Names[static_cast<size_t>(id - VEXA_S_TAG_HEADING_1)] = text;
    return true;
  }
  switch (id) {
    case VEXA_S_AUTHOR: device.Info.Author = text; break;
    case VEXA_S_DATE: device.Info.Date = text; break;
    case VEXA_S_MOD_DATE: device.Info.ModDate = text; break;
    case VEXA_S_PRODUCER: device.Info.Producer = text; break;
    case VEXA_S_TITLE: device.Info.Title = text; break;
    case VEXA_S_SUBJECT: device.Info.Subject = text; break;
    case VEXA_S_KEYWORDS: device.Info.Keywords = text; break;
    case VEXA_S_EMBEDDED_FONTS: device.IncludedFonts = CommaItems(text); break;
    case VEXA_S_EXCLUDED_FONTS: device.ExcludedFonts = CommaItems(text); break;
    case VEXA_S_OWNER_PASSWORD:
      SetProtection<std::u16string>(e, device.OwnerPassword, std::u16string(text));
      break;
    case VEXA_S_USER_PASSWORD:
      SetProtection<std::u16string>(e, device.UserPassword, std::u16string(text));
      break;
    case VEXA_S_INPUT_FILE:
      SetBeforeDocument<std::u16string>(e, device.InputFile, std::u16string(text), u"Pages of another PDF");
      break;
    case VEXA_S_MAIL_MERGE_START: device.FMailMergeStart = text; break;
    case VEXA_S_GET_TEXT_RESULT: device.FOnDLLGetTextResult = text; break;
    case VEXA_S_METAFILE_DUMPS: device.EMFDebugPath = text; break;
    case VEXA_S_BACKGROUND_IMAGE:
      e.BackgroundImagePathEx = text;
      e.BackgroundImageID = 0;
      break;
    case VEXA_S_XMP_INFO: device.XMPInfoExtension = ToUtf8(text); break;
    case VEXA_S_XMP_SCHEMA: device.XMPInfoSchemaExtension = ToUtf8(text); break;
    case VEXA_S_LANGUAGE: device.Info.Lang = text; break;
    case VEXA_S_TAG_IMAGE: e.PDFTag_Image_Name = text; break;
    case VEXA_S_TAG_PARENT: device.PDFTagParent = text; break;
    case VEXA_S_TAG_BULLETS: e.PDFTag_UL_Name = text; break;
    case VEXA_S_TAG_NUMBERING: e.PDFTag_OL_Name = text; break;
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
    case VEXA_I_ENCODE: device.FEncodeStreamMethod = MemberOf(value, qxASCIIHexEncode); break;
    case VEXA_I_COMPRESS: device.FCompressStreamMethod = MemberOf(value, qxCompressFastFlate); break;
    case VEXA_I_PAGE_MODE: device.FPageMode = MemberOf(value, qxFullScreen); break;
    case VEXA_I_FONT_MODE: device.FFontMode = MemberOf(value, qxEmbedCIDFonts); break;
    case VEXA_I_PERMISSIONS:
      SetProtection(e, device.Permission, TVEXAPermission::FromBits(static_cast<uint16_t>(bits)));
      break;
    case VEXA_I_INPUT_MODE: device.InputFileMode = number; break;
    case VEXA_I_MONO_THUMBNAIL:
      if (!device.FThumbNail) break;
      e.MonoThumbnail = flag;
      device.FThumbNail->SetFormat(flag ? PixelFormat::Bit1 : PixelFormat::Bit24);
      break;
    case VEXA_I_JPEG: ApplyJpegCompression(device, number, false); break;
    case VEXA_I_OPTIONS: ApplyModeBits(e, bits); break;
    case VEXA_I_DEVICE_MODES: device.FDeviceModes = TQXDevModes::FromBits(bits); break;
    case VEXA_I_DEVICE_OPTIONS: device.FOptions = TVEXAOptions::FromBits(bits & 0xFFF); break;
    case VEXA_I_THUMBNAILS: ApplyThumbnails(e, number); break;
    case VEXA_I_SECURITY:
      if (!e.FLockedSecurity) SetSecurity(e, value);
      break;
    case VEXA_I_OUTLINE_CODE_PAGE:
      device.OutlineCharset = number;
      if (e.State == kClosed) e.OutlineCodePage = number;
      break;
    case VEXA_I_USE_FOR_ALL: e.UseForAllSubsequent = flag; break;
    case VEXA_I_MANAGED_METAFILES: device.MetaIsDOTNETEMF = flag; break;
    case VEXA_I_CID_FONTS: device.SetCidFontMode(MemberOf(value, qxCIDCompressed)); break;
    case VEXA_I_PDFA:
      SetBeforeDocument(e, device.FPDFAMode, MemberOf(value, vexaaLevel2B), u"The rules of archives");
      break;
    case VEXA_I_REPORT_LEAKS: break;  // leaks are the business of sanitizers
    case VEXA_I_ABORT: device.FAbortTask = flag; break;
    case VEXA_I_REFERENCE_DC: e.SetReferenceDC(value); break;
    case VEXA_I_COORDINATE_DIVISOR: device.QuickZoomLevelDefault = std::max(number, 1); break;
    case VEXA_I_CJK: device.CJK_PRESELECT = number; break;
    case VEXA_I_SCRIPT_OUTLINES: ApplyOutlineScripts(device, value); break;
    case VEXA_I_BRIGHTNESS: device.FGlobalBrightness = number; break;
    case VEXA_I_NO_METAFILE_OFFSET: device.NoOffsetEMF = flag; break;
    case VEXA_I_ADD_MODES: device.FDeviceModes = device.FDeviceModes | TQXDevModes::FromBits(bits); break;
    case VEXA_I_REMOVE_MODES: device.FDeviceModes = device.FDeviceModes - TQXDevModes::FromBits(bits); break;
    case VEXA_I_CONVERTER_PAGES: ConverterPageSwitch = flag; break;
    case VEXA_I_MODES_EX: device.FDeviceModesEx = TQXDevModesEx::FromBits(bits & 0xFFFF); break;
    case VEXA_I_ADD_MODES_EX:
      device.FDeviceModesEx = device.FDeviceModesEx | TQXDevModesEx::FromBits(bits & 0xFFFF);
      break;
    case VEXA_I_REMOVE_MODES_EX:
      device.FDeviceModesEx = device.FDeviceModesEx - TQXDevModesEx::FromBits(bits & 0xFFFF);
      break;
    case VEXA_I_ADD_VIEWER_OPTION:
    case VEXA_I_REMOVE_VIEWER_OPTION:
      if (auto option = ViewerOption(value)) device.FOptions.Put(*option, id == VEXA_I_ADD_VIEWER_OPTION);
      break;
    case VEXA_I_KEEP_INFO: e.IgnoreUpdateInfoFromDocument = flag; break;
    case VEXA_I_P_VALUE: device.CalculatedPValue = number; break;
    case VEXA_I_ENCRYPT_PDFA: device.AlsoEncryptPDFA = flag; break;
    case VEXA_I_PDF_VERSION: device.FPDFVersion = number; break;
    case VEXA_I_TEXT_TO_BASELINE: TextGlobals.GlobalTextToBaseline = flag; break;
    case VEXA_I_ALTERNATIVE_HEIGHTS: TextGlobals.GlobalFontHeightFromTM = flag; break;
    case VEXA_I_HEIGHTS_BY_METRICS: TextGlobals.HeightsByMetrics = flag; break;
    case VEXA_I_HEIGHTS_BY_STEPS: TextGlobals.HeightsBySteps = flag; break;
    case VEXA_I_LOCK_SECURITY:
      e.FLockedSecurity = true;
      SetSecurity(e, value);
      break;
    default: return false;
  }
  return true;
}

}  // namespace vexa
