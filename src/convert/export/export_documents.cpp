// The settings of the export component, its documents, pages and watermarks.
#include <algorithm>
#include <utility>

#include "convert/export/custom_export.h"
#include "pdf/objects/text_strings.h"
#include "platform/files/files.h"
#include "platform/files/launch.h"
#include "platform/graphics/measuring_context.h"
#include "platform/metafile/recorder.h"
#include "platform/printing/printer.h"
#include "platform/runtime/error.h"
#include "platform/runtime/little_endian.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/basics/defaults.h"

namespace vexa {
namespace {

// The device gets copies, so later changes to Info do not touch the open document. Texts pass
// unconverted, with IsUTF8 telling how to read them. The entries are added to an empty list, as
// each document has a new engine.
void CopyInfo(const TQXPDFExportInfo& from, TQXDeviceInfoBlock& to) {
  to.IsUTF8 = from.IsUTF8;
  to.Date = FromUtf8(PDFDateString(from.Date));
  to.ModDate = FromUtf8(PDFDateString(from.ModDate));
  to.Author = from.Author;
  to.Producer = from.Producer;
  to.Title = from.Title;
  to.Subject = from.Subject;
  to.Keywords = from.Keywords;
  to.CopyrightNotice = from.CopyrightNotice;
  to.CopyrightURL = from.CopyrightURL;
  to.CopyrightPublicDomain = from.CopyrightPublicDomain;
  for (const std::u16string& line : from.Strings) to.OtherInfoTexts.Add(line);
}

std::unique_ptr<DeviceContext> ContextOfPrinter() {
  // The lock covers the use of the abilities as well, as the pointer leads into shared printer
  // data. Without a printer the answer is null, and so is ReferenceDC.
  const std::lock_guard lock(PrinterLock());
  const PrinterAbilities* printer = Printer().Abilities();
  return printer ? std::make_unique<MeasuringContext>(printer->dotsPerInch) : nullptr;
}

void Raise(const std::function<void()>& event) {
  if (event) event();
}

}  // namespace

void TQXCustomPDFExport::Assign(const TQXCustomPDFExport& source) {
  // Copies the settings base alone, event handlers included; Filename and Stream stay as they are.
  // The fields below are set without their setters, so an open document does not notice.
  static_cast<TQXPDFExportSettings&>(*this) = source;
  modes_ = source.modes_;
  options_ = source.options_;
  jpegQuality_ = source.jpegQuality_;
  pdfaMode_ = source.pdfaMode_;
  mergeStart_ = source.mergeStart_;
}

void TQXCustomPDFExport::PassOn(int id, int value) {
  // Without a document there is nothing to do: the setters keep the value, and HandSettingsTo
  // passes it on at BeginDoc.
  if (engine_) engine_->SetIProp(id, value);
}

void TQXCustomPDFExport::SetMergeStart(std::u16string_view start) {
  mergeStart_ = start;
  if (engine_) engine_->Device().FMailMergeStart = start;
}

void TQXCustomPDFExport::SetModes(TQXDevModes modes) {
  // The two modes exclude each other, and the one added last wins. From {Always}, a call with both
  // finds Never new and drops Always; from {Never}, a call with both drops Never in the next step.
  // If neither was set before, Always wins.
  if ((modes - modes_).Has(qxNeverHighResPDF) && modes_.Has(qxAlwaysHighResPDF))
    modes.Remove(qxAlwaysHighResPDF);
  if (modes.Has(qxAlwaysHighResPDF)) modes.Remove(qxNeverHighResPDF);
  PassOn(kExportModes, static_cast<int>((modes_ = modes).ToBits()));
}

void TQXCustomPDFExport::SetModesEx(TQXDevModesEx modes) {
  PassOn(kExportModesEx, static_cast<int>((modesEx_ = modes).ToBits()));
}

void TQXCustomPDFExport::SetOptions(TVEXAOptions options) {
  PassOn(kExportOptions, static_cast<int>((options_ = options).ToBits()));
}

void TQXCustomPDFExport::SetJPEGQuality(TQXJPEGQuality quality) {
  PassOn(kExportJpegQuality, jpegQuality_ = quality);
}

void TQXCustomPDFExport::SetPreselectedCJK(int charset) {
  PassOn(kExportPreselectedCjk, preselectedCjk_ = charset);
}

void TQXCustomPDFExport::SetPDFAMode(TQXPDFAMode mode) {
  pdfaMode_ = mode;
  const bool onlyNames = FontMode == qxUseTrueTypeFonts || FontMode == qxEmbedSymbolTrueTypeFonts ||
                         FontMode == qxUseBase14Type1Fonts;
  // PDF/A needs its fonts embedded, so a mode that leaves fonts out is raised. The test sees
  // FontMode as it is now; one assigned later stands.
  if (mode == vexaaLevelA && onlyNames) FontMode = qxEmbedTrueTypeFonts;
}

void TQXCustomPDFExport::AddXMPExtra(std::u16string_view schemaPart, std::u16string_view infoPart) {
  // The engine gets these texts at BeginDoc only, so a later call could have no effect.
  if (Printing()) throw Error("AddXMPExtra is only allowed before BeginDoc!");
  xmpSchema_ = schemaPart;
  xmpInfo_ = infoPart;
}

void TQXCustomPDFExport::PDFEngineSetIProp(int id, int value) {
  if (!engine_) throw Error("Please call SetIProp after BeginDoc");
  engine_->SetIProp(id, value);
}

int TQXCustomPDFExport::InternEngineCommand(int id, std::u16string_view text) {
  return engine_ ? engine_->Command(id, text) : -1;
}

bool TQXCustomPDFExport::EMFErrorDuringCreation() const {
  // The device's flag goes away with the engine; DeliverDocument saves it in failedWhilePrinting_
  // for questions after EndDoc.
  return engine_ ? engine_->Device().FEMFErrorDuringCreation : failedWhilePrinting_;
}

// Runs once per document, after BeforeBeginDoc and before the device begins. Fields changed
// directly after that wait for the next document.
void TQXCustomPDFExport::HandSettingsTo(TQXPDFEngineEnv& engine) {
  TQXPDFDevice& device = engine.Device();
  device.FEncodeStreamMethod = EncodeStreamMethod;
  device.FCompressStreamMethod = CompressStreamMethod;
  device.FPageMode = PageMode;
  device.FZoomMode = ZoomMode;
  device.FFontMode = FontMode;
  device.SetCidFontMode(CidFontMode);
  device.FPDFAMode = pdfaMode_;
  device.CJK_PRESELECT = preselectedCjk_;
  device.FDeviceModes = modes_;
  device.FDeviceModesEx = modesEx_;
  device.FOptions = options_;
  device.FMailMergeStart = mergeStart_;
  device.UseThumbNail = CreateThumbnails;
  device.MsgEmbedFont = ReportEmbeddedFonts;
  engine.SetIProp(kExportJpegQuality, jpegQuality_);
  device.ExcludedFonts = ExcludedFonts;
  device.EmbeddedType3Fonts = Type3Fonts;

  device.Permission = Encryption;
  device.SetSecurity(Security);
  device.UserPassword = UserPassword;
  device.OwnerPassword = OwnerPassword;
  CopyInfo(Info, device.Info);
  device.XMPInfoSchemaExtension = ToUtf8(xmpSchema_);
  device.XMPInfoExtension = ToUtf8(xmpInfo_);

  device.InputFile = InputFile;
  device.ReadPDFMode = static_cast<int>(PDFReadMode);
  // A reading mode overrides InputfileMode.
  device.InputFileMode =
      PDFReadMode == TQXPDFReadMode::Standard ? int{InputfileMode} : int{kInputPagesAsForms};
  if (!Stream) device.Filename = Filename;  // a stream gets the bytes from memory
  device.QXGlobalEvent = [this](void*, int kind, int number, void* pointer) {
    OnEngineEvent(kind, number, pointer);
  };
}

void TQXCustomPDFExport::OnEngineEvent(int kind, int number, void* pointer) {
  if (kind == kEngineBegan) {
    inputPageCount_ = number;
  } else if (kind == kEngineReadsPage) {
    if (!OnExtraInfo) throw Error("PDF Import is not supported");
    OnExtraInfo(pointer);
    constexpr size_t kStopFlagAt = 8;
    // Looked at after the handler, so an Abort called inside it already sets the stop flag for
    // this page.
    if (aborted_) static_cast<uint8_t*>(pointer)[kStopFlagAt] = 1;
  } else if (kind == kEngineMergesText) {
    // engine_ is set only once the device has begun, so this kind must not arrive earlier. The
    // handler edits the text in place.
    if (OnMergeText) OnMergeText(engine_->Device().FOnDLLGetTextResult);
  } else if (kind == kEngineError && number == qxeStartPage) {
    // The start of a page arrives as an error number but is only a notice, so it never reaches
    // OnError.
    Raise(OnInternStartPage);
  } else if (kind == kEngineError && OnError) {
    OnError(number, static_cast<const char16_t*>(pointer));
  }
}

void TQXCustomPDFExport::BeginDoc() {
  if (Printing()) return;
  lastError_ = inputPageCount_ = pageNumber_ = fieldCount_ = 0;
  failedWhilePrinting_ = aborted_ = false;
  // A Stream alone is not enough: it needs InMemoryMode or a file name as well. The reading modes
  // write no output and need neither.
  if (Filename.empty() && !InMemoryMode && PDFReadMode == TQXPDFReadMode::Standard)
    throw Error("No filename or InMemoryMode was specified!");
  watermarks_.clear();
  if (OnUpdateGauge) OnUpdateGauge(0);
  // The handler may still change settings, as they are handed over below, but it comes too late to
  // supply a missing file name.
  Raise(BeforeBeginDoc);

  // Kept local until the device has begun. If that fails, the engine is destroyed, Printing stays
  // false and lastError_ remains 1.
  auto engine = std::make_unique<TQXPDFEngineEnv>();
  HandSettingsTo(*engine);
  const PageGeometry usual;
  if (!engine->Device().BeginDoc(usual.width, usual.height, usual.xres)) {
    lastError_ = 1;
    throw Error("Cannot start PDF Document!");
  }
  engine_ = std::move(engine);
  if (CanvasReference == qxrefPrinter) referenceDC_ = ContextOfPrinter();
  // The device began with the default size; a derived class that knows its first page puts the
  // real one in place here.
  if (const auto first = GetFirstPageInfo()) engine_->InitPage(*first, CreateThumbnails);
  Raise(AfterBeginDoc);
}

void TQXCustomPDFExport::DeliverDocument(TQXPDFDevice& device) {
  device.EndDoc();
  // Joined with |= so that a failure already noted by PrintPages is not wiped out.
  failedWhilePrinting_ |= device.FEMFErrorDuringCreation;
  if (PDFReadMode != TQXPDFReadMode::Standard) return;
  if (device.OutputFailed()) throw StreamError("Stream write error");
  // A memory stream ends up holding just this document; other kinds of stream are not emptied.
  // With both a Stream and a Filename, both get the bytes.
  if (auto* memory = dynamic_cast<TMemoryStream*>(Stream)) memory->Clear();
  if (Stream) device.WriteToStream(*Stream);
  if (!Filename.empty()) device.WriteToFile(Filename);
}

void TQXCustomPDFExport::EndDoc() {
  if (!Printing()) return;
  Raise(BeforeEndDoc);
  // Used after success and failure alike. AfterEndDoc comes last, when Printing is already false,
  // so its handler can begin another document.
  const auto close = [this] {
    canvas_.Close();
    engine_.reset();
    referenceDC_.reset();
    surfaceIsOpen_ = false;
    Raise(AfterEndDoc);
  };
  try {
    CloseCanvas();
    DeliverDocument(engine_->Device());
  } catch (...) {
    close();
    throw;
  }
  close();
  // Reached only when delivery succeeded. The hook has the last word on launching, but without a
  // file name there is nothing to show.
  if (PDFReadMode != TQXPDFReadMode::Standard) return;
  bool launch = AutoLaunch;
  if (QXPDFAutoLaunchHook) QXPDFAutoLaunchHook(*this, Filename, launch);
  if (launch && !Filename.empty()) OpenWithDesktop(Filename);
}

void TQXCustomPDFExport::ReportProgress() {
  // Page 2 of 8 gives 25. PageCount is the host's estimate and the result is not capped, so page 5
  // of 4 gives 125.
  if (OnUpdateGauge && PageCount > 0) OnUpdateGauge(MulDiv(pageNumber_, 100, PageCount));
}

// Ends what is open, and takes the geometry of the next page or watermark.
void TQXCustomPDFExport::PrepareSurface(PageGeometry geometry) {
  if (!Printing()) throw Error("StartPage is only allowed within StartDoc and EndDoc!");
  // CurrentPage tells an open page from an open watermark. This must precede InitPage, because
  // ending a surface plays its canvas in the old geometry.
  if (surfaceIsOpen_) engine_->Device().CurrentPage ? EndPage() : EndWatermark();
  if (geometry.xres <= 0) geometry.xres = 72;
  if (geometry.yres <= 0) geometry.yres = 72;
  engine_->InitPage(geometry, CreateThumbnails);
}

// Each source is recorded once, as a form. Answers its name, or nothing.
std::u16string TQXCustomPDFExport::WatermarkOfNextPage(const PageGeometry& geometry) {
  // The number is one ahead because StartPage has not counted the page yet.
  WatermarkSource source =
      OnReadWatermarkMeta && Printing() ? OnReadWatermarkMeta(pageNumber_ + 1) : WatermarkSource();
  // A metafile takes precedence over a file. Clearing the name makes sources with the same
  // metafile compare equal.
  if (source.metafile) source.file.clear();
  if (source == WatermarkSource()) return {};
  const auto known = std::ranges::find(watermarks_, source);
  // For a new source find gives the end, so the number is the count so far: first XVMQ0, then
  // XVMQ1.
  const std::u16string name = u"XVMQ" + IntToStr16(known - watermarks_.begin());
  if (known != watermarks_.end()) return name;
  const auto loaded = source.metafile ? nullptr : Metafile::FromFile(source.file);
  StartWatermark(name, geometry.width, geometry.height, geometry.xres, geometry.yres);
  DrawMetafile(0, 0, loaded ? *loaded : *source.metafile);
  EndWatermark();
  // Listed only after the form is complete, so an error while recording leaves no name without a
  // form. Later pages reuse it in the size of the page that first needed it.
  watermarks_.push_back(std::move(source));
  return name;
}

void TQXCustomPDFExport::StartPage(int width, int height, int xres, int yres, int rotation) {
  const PageGeometry geometry{width, height, xres, yres, rotation};
  // Must come before PrepareSurface: recording a new watermark opens a surface of its own and
  // replaces the geometry.
  const std::u16string watermark = WatermarkOfNextPage(geometry);
  PrepareSurface(geometry);
  // Counted after PrepareSurface, which may still end the previous page and write its debug file
  // under the old number.
  ++pageNumber_;
  engine_->StartPage();
  surfaceIsOpen_ = true;
  // When the input runs out, its last page repeats: with 2 input pages, page 5 lies on input page
  // 2. surfaceIsOpen_ has to be set by now, or UseXForm would ignore the call.
  if (InputfileMode == qxUseInputAsWatermark) UsePDFWatermark(std::min(pageNumber_, inputPageCount_));
  if (!watermark.empty()) UseWatermark(watermark);
}

void TQXCustomPDFExport::EndPage() {
  if (!Printing()) return;
  // Also runs when playing the canvas fails, so the device page is ended and the flag cleared
  // before the error goes on.
  const auto end = [this] {
    surfaceIsOpen_ = false;
    engine_->Device().EndPage();
  };
  try {
    CloseCanvas();
  } catch (...) {
    end();
    throw;
  }
  end();
}

void TQXCustomPDFExport::PrintForm(const TBitmap& window) {
  // One pixel is one unit: at 96 dots per inch, a window 960 pixels wide makes a page of 10
  // inches.
  StartPage(window.Width(), window.Height(), QXScreenPixelsPerInch, QXScreenPixelsPerInch, 0);
  DrawBitmap({0, 0, window.Width(), window.Height()}, window);
  EndPage();
}

TCanvas& TQXCustomPDFExport::Canvas() {
  if (!surfaceIsOpen_) throw Error("StartPage() is required!");
  // The recording opens at the first use and again after each CloseCanvas, so fetch the canvas
  // anew instead of keeping the reference.
  if (canvas_.IsOpen()) return canvas_.Canvas();
  const PageGeometry& page = engine_->Geometry();
  TCanvas& canvas = canvas_.Open(page.width, page.height, page.xres, page.yres);
  canvas.Brush().SetStyle(TBrushStyle::Clear);
  return canvas;
}

void TQXCustomPDFExport::CloseCanvas() {
  if (!canvas_.IsOpen()) return;
  const std::span<const uint8_t> records = canvas_.Finish();
  const PageGeometry& page = engine_->Geometry();
  // Until now the drawing was only recorded; here it enters the page, above the images already
  // placed.
  engine_->Device().PlayMetafile(records, CommandTrust::All, 0, 0, page.width, page.height,
                                 kReferenceDotsPerInch, kReferenceDotsPerInch);
  DumpMetafile(records);
}

void TQXCustomPDFExport::DumpMetafile(std::span<const uint8_t> records) {
  if (!DebugMode) return;
  const std::u16string folder =
      DebugMetafilePath.empty() ? JoinPath(LibraryFolder(), u"Debug") : DebugMetafilePath;
  // Page 3 gives Page3.EMF. A page whose canvas is closed more than once keeps only the last
  // recording.
  const std::u16string file = JoinPath(folder, u"Page" + IntToStr16(pageNumber_) + u".EMF");
  std::u16string report = u"Wrote debug file:";
  try {
    MakeFolders(folder);
    ReplaceFile(file, ByteText(records));
  } catch (const StreamError&) {
    report = u"Problem while writing debug file:";
  }
  if (OnError) OnError(0, report + file);
}

void TQXCustomPDFExport::InitDC() {
  if (engine_) engine_->Device().InitDC();
}

void TQXCustomPDFExport::StartWatermark(std::u16string_view name, int width, int height, int xres, int yres) {
  PrepareSurface({width, height, xres, yres});
  // Takes the resolution from the geometry, where PrepareSurface has already turned 0 into 72.
  engine_->Device().StartXForm(name, width, height, XPixelsPerInch(), YPixelsPerInch());
  surfaceIsOpen_ = true;
}

void TQXCustomPDFExport::EndWatermark() {
  if (!Printing()) return;
  // Comes before EndXForm so that the drawing lands inside the form.
  CloseCanvas();
  surfaceIsOpen_ = false;
  engine_->Device().EndXForm();
}

void TQXCustomPDFExport::UseXForm(std::u16string_view name, const ExportBox& box, int angle) {
  // Without an open page or watermark the call does nothing, unlike Canvas, which throws.
  if (!surfaceIsOpen_) return;
  const TQXRect r = engine_->InPoints(box);
  engine_->Device().DrawXForm(name, r.left, r.top, r.Width(), r.Height(), angle);
}

void TQXCustomPDFExport::UseWatermark(std::u16string_view name) {
  UseXForm(name, {});
}

void TQXCustomPDFExport::UseWatermarkEx(std::u16string_view name, int width, int height, int angle) {
  if (!engine_) return;
  const PageGeometry& page = engine_->Geometry();
  UseXForm(name, {0, 0, width ? width : page.width, height ? height : page.height}, angle);
}

void TQXCustomPDFExport::UsePDFWatermark(int inputPageNo) {
  // Input pages count from 1; a number outside the input file is ignored, including the 0 that
  // StartPage passes when there is no input.
  if (inputPageNo >= 1 && inputPageNo <= inputPageCount_) UseWatermark(u"inpage" + IntToStr16(inputPageNo));
}

}  // namespace vexa
