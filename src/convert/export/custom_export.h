// A component that makes one PDF at a time: set its settings, then BeginDoc, for each page StartPage, drawing
// and EndPage, then EndDoc.
//
// Images, metafiles, forms, links and outlines reach the PDF at once. What is drawn on Canvas, and the
// fields, colours and attachments that keep their place among it, arrive when the page ends, and so lie
// above.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "convert/export/export_engine.h"
#include "pdf/api/page_canvas.h"
#include "platform/canvas/picture.h"
#include "platform/graphics/attachment_package.h"

namespace vexa {

enum TQXJPEGQuality : uint8_t { qxNoJPEG, qxJPEG_10, qxJPEG_25, qxJPEG_50, qxJPEG_75, qxJPEG_100 };
enum TQXPDFInputfileMode : uint8_t {
  pwIgnoreInput,
  pwAppendToInput,
  qxConvertInputToWatermark,
  qxUseInputAsWatermark
};
enum class TQXPDFReadMode : uint8_t { Standard, RetrieveText, RetrieveMetafiles, RetrieveBitmaps };
enum TQXPDFCanvasReference : uint8_t { qxrefScreen, qxrefPrinter };
enum class TQXCCITTMode : uint8_t { Group3OneDimension, Group3TwoDimensions, Group4 };
enum class TQXJPEGColorMode : uint8_t { Rgb, Gray, Cmyk };
enum class TSetColorExSelect : uint8_t { Font, Pen, Fill };
enum class TSetColorExMode : uint8_t { Standard, Rgb, Cmyk, Gray };
enum class TQXEmCompressMode : uint8_t { Default, DontCompress, IsZip, IsLzw };
enum class RotatedTextAlign : uint8_t { Left, Right, Centre };

enum TQXEditControlPDFOne : uint8_t {
  qxecAutosizeFont,
  qxecAlignRight,
  qxecAlignCenter,
  qxecDrawBorder,
  qxecMultiLine,
  qxecIsCombobox,
  qxecSignatureRect,
  qxecDrawButton,
};
using TQXEditControl = Set<TQXEditControlPDFOne>;
enum TQXEditControlFont : uint8_t { qxecHelvetica, qxecTimes, qxecCourier, qxecZapfDingbats };

struct TextFieldLook {
  std::u16string_view fieldName = {}, hint = {};
  int fontSize = 0;  // points; 0 fits the rectangle
  TQXEditControl options = {};
  TQXEditControlFont font = qxecHelvetica;
  Colour bgColor = kNoColour;
  std::u16string_view items = {};  // of a combo box, one a line
};

struct TQXPDFExportInfo {
  std::u16string Author, Producer = u"Vexa", Title, Subject, Keywords;
  std::vector<std::u16string> Strings;  // further entries, name=value
  bool IsUTF8 = false;                  // every text holds UTF-8 bytes, one a character
  std::u16string CopyrightNotice, CopyrightURL;
  bool CopyrightPublicDomain = false;
  DateTime Date = Now(), ModDate = Date;
};

// A metafile to lie under a page: the host's own, which must live as long as the document is open, or a file.
struct WatermarkSource {
  const Metafile* metafile = nullptr;
  std::u16string file;
  bool operator==(const WatermarkSource&) const = default;
};

// What BeginDoc reads, and Assign copies.
struct TQXPDFExportSettings {
  TQXPDFExportInfo Info;
  bool AutoLaunch = false;  // shows the file after EndDoc
  TQXEncodeStreamMethod EncodeStreamMethod = qxEncodeNone;
  TQXCompressStreamMethod CompressStreamMethod = qxCompressNone;
  bool CreateThumbnails = false, CreateOutlines = false;
  std::vector<std::u16string> ExcludedFonts, Type3Fonts;
  TQXPDFPageModes PageMode = pwUseNone;
  TQXPDFZoomModes ZoomMode = qxDefaultZoom;
  TQXPDFFontMode FontMode = qxUseTrueTypeFonts;
  TQXPDFCidFontMode CidFontMode = qxCIDOff;
  TVEXAPermission Encryption;
  TVEXASecurity Security = qxp40bit;
  std::u16string UserPassword, OwnerPassword;
  bool ReportEmbeddedFonts = false;  // to OnError
  TQXPDFInputfileMode InputfileMode = pwIgnoreInput;
  std::u16string InputFile;
  TQXPDFReadMode PDFReadMode = TQXPDFReadMode::Standard;  // the others only hand pages to OnExtraInfo
  TQXPDFCanvasReference CanvasReference = qxrefScreen;    // see ReferenceDC
  Colour HeaderFooterColor = 0xFF000010;                  // only kept
  bool DebugMode = false;                                 // keeps the metafile of each page
  std::u16string DebugMetafilePath;

  std::function<void()> BeforeBeginDoc, AfterBeginDoc, BeforeEndDoc, AfterEndDoc;
  std::function<void(int number, std::u16string_view text)> OnError;
  std::function<void(std::u16string& text)> OnMergeText;  // may replace a drawn text that has MergeStart
  std::function<WatermarkSource(int pageNumber)> OnReadWatermarkMeta;
};

class TQXCustomPDFExport : public TQXPDFExportSettings {
 public:
  TQXCustomPDFExport() = default;
  virtual ~TQXCustomPDFExport() = default;
  void Assign(const TQXCustomPDFExport& source);

  // ---- Where the document goes

  std::u16string Filename;
  bool InMemoryMode = false;
  TStream* Stream = nullptr;  // gets the bytes at EndDoc
  int PageCount = 0;          // as expected, for OnUpdateGauge

  std::function<void()> OnInternStartPage;
  std::function<void(int percent)> OnUpdateGauge;
  std::function<void(void* pageRequest)> OnExtraInfo;  // for each page of the input file in a reading mode

  // ---- Only kept: JPEG data always passes unchanged, and input pages are never turned into text or
  // pictures.

  bool ConvertJPEGData = false;
  int ReadPageWidth = 0, ReadPageHeight = 0, PDFReadBitmapRes = 100;
  std::function<void(int pageNumber, std::u16string_view text)> OnReadInputPDF;
  static inline const char16_t* DLLName = u"libvexa.so";

  // ---- Settings that also act on an open document

  const std::u16string& MergeStart() const { return mergeStart_; }
  void SetMergeStart(std::u16string_view start);
  TQXDevModes Modes() const { return modes_; }
  void SetModes(TQXDevModes modes);
  TQXDevModesEx ModesEx() const { return modesEx_; }
  void SetModesEx(TQXDevModesEx modes);
  TVEXAOptions Options() const { return options_; }
  void SetOptions(TVEXAOptions options);
  TQXJPEGQuality JPEGQuality() const { return jpegQuality_; }
  void SetJPEGQuality(TQXJPEGQuality quality);
  int PreselectedCJK() const { return preselectedCjk_; }
  void SetPreselectedCJK(int charset);
  TQXPDFAMode PDFAMode() const { return pdfaMode_; }
  void SetPDFAMode(TQXPDFAMode mode);
  // An ICC profile for the open document, of 1, 3 or 4 components. The first one says for which output it is
  // meant; intent: "/Info(name)/S/GTS_PDFA1".
  void AddColorSpace(std::u16string_view name, std::string_view profile, int components,
                     std::string_view intent);
  void AddXMPExtra(std::u16string_view schemaPart, std::u16string_view infoPart);  // before BeginDoc

  // ---- Documents, pages and watermarks (export_documents.cpp)

  virtual void BeginDoc();
  virtual void EndDoc();
  void StartPage(int width, int height, int xres, int yres, int rotation);  // resolution 0 is 72
  void EndPage();
  TCanvas& Canvas();
  void CloseCanvas();  // what was drawn so far gets below the images that follow
  void InitDC();
  void Abort() { aborted_ = true; }  // page loops stop

  // A page of its own for the picture of a window, in its size on the screen: PrintForm(window.Picture()).
  void PrintForm(const TBitmap& window);

  void StartWatermark(std::u16string_view name, int width, int height, int xres, int yres);
  void EndWatermark();
  void UseWatermark(std::u16string_view name);                                      // in its own size
  void UseWatermarkEx(std::u16string_view name, int width, int height, int angle);  // 0: the page's
  void UseXForm(std::u16string_view name, const ExportBox& box, int angle = 0);
  void UsePDFWatermark(int inputPageNo);

  bool Printing() const { return engine_ != nullptr; }
  void SetPrinting(bool printing) { printing ? BeginDoc() : EndDoc(); }
  // With qxrefPrinter and an open document it measures as the current printer does; else it is null.
  DeviceContext* ReferenceDC() const { return referenceDC_.get(); }
  bool Aborted() const { return aborted_; }
  int PageNumber() const { return pageNumber_; }
  int InputPageCount() const { return inputPageCount_; }
  int LastError() const { return lastError_; }
  int XPixelsPerInch() const { return engine_ ? engine_->Geometry().xres : 72; }
  int YPixelsPerInch() const { return engine_ ? engine_->Geometry().yres : 72; }
  bool EMFErrorDuringCreation() const;

  TQXPDFEngineEnv* Engine() { return engine_.get(); }
  void PDFEngineSetIProp(int id, int value);
  int InternEngineCommand(int id, std::u16string_view text);

  // ---- Drawing (export_drawing.cpp). Images answer their numbers: 0 on the canvas and without a document,
  // -1 when they are refused.

  void DrawMetafile(int x, int y, const Metafile& metafile) { DrawMetafileEx({x, y}, metafile, 0, 0); }
  void DrawMetafileEx(const ExportBox& box, const Metafile& metafile, int xres, int yres);
  bool DrawMetafileFromMemory(const ExportBox& box, std::span<const uint8_t> bytes);
  bool DrawWMFFile(const ExportBox& box, std::u16string_view path);
  int DrawBitmap(const ExportBox& box, const TBitmap& bitmap);
  int DrawDIBBitmap(const ExportBox& box, const TQXDibSource& dib);
  int DrawBitmapClone(const ExportBox& box, int number);
  int DrawJPEG(const ExportBox& box, TQXSize source, std::string_view data, TQXJPEGColorMode mode);
  int DrawCCITT(const ExportBox& box, TQXSize source, TQXCCITTMode mode, std::string_view data);
  int DrawJPG(const ExportBox& box, std::span<const uint8_t> data, bool onCanvas);
  int DrawPNG(const ExportBox& box, std::span<const uint8_t> data, bool onCanvas);
  int DrawPNGFile(const ExportBox& box, std::u16string_view path, bool onCanvas);
  int DrawTGraphic(const ExportBox& box, const TPicture* picture);
  int DrawGraphicFile(const ExportBox& box, std::u16string_view path);
  void DrawRotatedText(std::u16string_view text, int degrees, const ExportBox& box, RotatedTextAlign align,
                       const TFont& font);
  void EnlargeFontWidth(int percent);
  void SetColorEx(TSetColorExSelect select, TSetColorExMode mode, float rc, float gm, float by, float k);
  void SelectColorMode(TSetColorExSelect select, TSetColorExMode mode);
  void WriteGDIComment(int command, const TQXRect& r, std::string_view data);
  void WriteGDICommentStr(int command, const TQXRect& r, std::u16string_view text);

  // ---- Fields, links, outlines, annotations and attachments (export_structure.cpp)

  void DrawTextField(std::u16string_view text, const TQXRect& r, const TextFieldLook& look);
  void DrawCheckbox(const TQXRect& r, bool value, std::u16string_view fieldName, std::u16string_view hint);
  void SetBookmark(std::u16string_view name, int x, int y);
  void SetLinkArea(std::u16string_view name, const TQXRect& r);
  void SetOutlineCharset(int charset);
  // They answer the number of the entry. Of the two neighbours the first takes the parent, the second the
  // other.
  int SetOutlineXY(std::u16string_view caption, int x, int y, int previous, int parent);
  int SetOutline(std::u16string_view caption, std::u16string_view bookmark, int previous, int parent);
  void Command(std::u16string_view text, int kind);  // 101: "face=replacement"
  // The type is PDF syntax: "/Subtype/Square". Parameters are "name=value", appearances "state=name of a
  // form".
  int DrawAnnotation(std::span<const TQXPoint> points, std::string_view type, int popupId,
                     std::span<const std::u16string> parameters, std::span<const std::u16string> appearances,
                     int mode);
  // Without data the file of that name is read.
  void EmbedData(std::u16string_view name, const TQXRect& r, TPDFEmbeddedFileElementIcon icon, TStream* data,
                 TQXEmCompressMode compression, std::u16string_view extension = {});
  void AddFileAttachment(std::u16string_view name, std::u16string_view description, std::u16string_view path,
                         std::string_view type, DateTime modified);
  void AddFileAttachment(std::u16string_view name, std::u16string_view description, TStream& data,
                         std::string_view type, DateTime modified);
  void AddFileAttachment(std::u16string_view path);

 protected:
  virtual std::optional<PageGeometry> GetFirstPageInfo() { return std::nullopt; }
  void ReportProgress();

  bool failedWhilePrinting_ = false;

 private:
  void HandSettingsTo(TQXPDFEngineEnv& engine);
  void OnEngineEvent(int kind, int number, void* pointer);
  void PrepareSurface(PageGeometry geometry);
  std::u16string WatermarkOfNextPage(const PageGeometry& geometry);
  void DeliverDocument(TQXPDFDevice& device);
  void DumpMetafile(std::span<const uint8_t> records);
  void PassOn(int id, int value);
  int DrawImageFile(const ExportBox& box, std::span<const uint8_t> data, int command, bool onCanvas);
  int AddOutline(std::u16string_view caption, std::u16string_view bookmark, TQXPoint at, int place,
                 int neighbour);
  TQXPDFDevice& DeviceForAttachment();

  TQXDevModes modes_{qxClipRectSupport, qxArabicAlwaysAsOutline};
  TQXDevModesEx modesEx_{qxUseNegativeWndExt};
  TVEXAOptions options_;
  TQXJPEGQuality jpegQuality_ = qxNoJPEG;
  int preselectedCjk_ = 128;
  TQXPDFAMode pdfaMode_ = vexaaOff;
  std::u16string mergeStart_, xmpSchema_, xmpInfo_;

  std::unique_ptr<TQXPDFEngineEnv> engine_;  // while a document is open
  std::unique_ptr<DeviceContext> referenceDC_;
  TQXPageCanvas canvas_;
  std::vector<WatermarkSource> watermarks_;
  bool surfaceIsOpen_ = false;  // a page or a watermark
  bool aborted_ = false;
  int pageNumber_ = 0, inputPageCount_ = 0, fieldCount_ = 0, lastError_ = 0;
};

// May change whether a finished file is shown.
inline void (*QXPDFAutoLaunchHook)(TQXCustomPDFExport& sender, std::u16string_view file,
                                   bool& launch) = nullptr;

}  // namespace vexa
