// The device that writes a PDF file: BeginDoc, then StartPage, drawing and EndPage for each page, then
// EndDoc.
//
//   state/      the drawing context, and figures as page content
//   text/       texts: their fonts, runs and operators
//   pictures/   images, patterns, forms and thumbnails
//   metafiles/  the player, and the commands in comments
//   document/   the life of documents and pages, the frame of the file, annotations
//
// The header, the information and the encryption dictionary are written by BeginDoc, a page's content and new
// pictures by EndPage, everything else by EndDoc. A device is used by one thread at a time.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "pdf/device/ps_device.h"
#include "pdf/fonts/file_with_fonts.h"
#include "platform/graphics/command_numbers.h"
#include "platform/playback/metafile.h"
#include "platform/runtime/restored.h"

namespace vexa {

struct MetafileTarget;

// What belongs to a picture beside its pixels.
struct PictureWish {
  TQXPDFStream* mask = nullptr;  // how much of each place it covers
  std::u16string key;            // the picture is kept under it, and shown again when the key comes back
  bool renewsKey = false;        // the key leads to this picture from now on, whatever it led to
  bool isMask = false;           // it is the mask of the picture that follows
};

using TQXPDFCatalogFactory = std::function<std::unique_ptr<TQXPDFCatalog>(TQXPDFFile& owner)>;

class TQXPDFDevice : public TQXGenericPSDevice, public PDFFileWithFonts {
 public:
  TQXPDFDevice();
  ~TQXPDFDevice() override;

  // Documents and pages. False, with error 3 reported, when the file cannot be made. A stream that refuses
  // bytes later reports error 3 once and sets OutputFailed; the document can still be ended.
  void InitDC() override;
  virtual void CheckPageStarted();
  virtual void Finish();
  virtual bool BeginDoc(int32_t PageWidth, int32_t PageHeight, int32_t Resolution, int32_t Rotate = 0);
  virtual void EndDoc();
  virtual void EndPage();
  virtual void StartPage(float PageWidth, float PageHeight, int32_t XRes = 0, int32_t YRes = 0,
                         int32_t Rotate = 0);
  // What a note of an input file says, as a form: the reference to it. Only a device that makes fields can.
  virtual std::string DrawWords(const InputWords& /*words*/, int32_t /*width*/, int32_t /*height*/) {
    return {};
  }
  virtual void WriteFileStartCodeExtra() {}
  virtual void WriteFileStartCodes();
  virtual void WriteFileEndCodeExtra() {}
  virtual void WriteFileEndCode();
  void WriteInfo();  // once
  virtual void AllFinish();
  void EndXForm();
  bool AutoStartPage(int32_t W, int32_t H, int32_t XRes, int32_t YRes) override;
  void AutoEndPage(bool Started) override;
  bool PSCheckOutput() override;
  void PSPackOutput() override;
  bool PSTextBegins(PointF start, PointF end, double em) override;

  // Playing metafiles. A failure answers false and is reported as error 4.
  bool PlayMetafile(std::span<const uint8_t> records, CommandTrust trust, int32_t x, int32_t y, int32_t w,
                    int32_t h, int32_t MetaXRes = 0, int32_t MetaYRes = 0);
  bool PlayMetafile(const Metafile& metafile, int32_t x, int32_t y, int32_t w, int32_t h,
                    int32_t MetaXRes = 0, int32_t MetaYRes = 0);
  void MetafileDamaged(int32_t record) override;

  void Error(int32_t code, std::u16string_view text) override { TQXPDFFile::Error(code, text); }
  void ContentStreamBegins() override { FStack->NothingIsOK(); }  // it knows no transform written before
  bool UseType3Font(std::u16string_view FontName) const override {
    return TQXGenericPSDevice::UseType3Font(FontName);
  }
  GlyphDrawing DrawGlyphs(std::u16string_view text, const LogFont& font) override;

  // Links, annotations, attachments. Places are in points from the top of the page. Without a document all
  // raise an Error "Device is not open!".
  bool LeavesFontOut(std::u16string_view name) const override;
  void PSCreateAutoLink(const TQXRect& area, std::u16string_view url) override;
  void PSCreateHyperLink(int32_t x, int32_t y, int32_t w, int32_t h, std::u16string_view url,
                         std::u16string_view custom_action) override;
  TQXPDFLink* AddAnnot(std::span<const TQXPoint> pts, std::string_view FieldType, int32_t Mode,
                       std::u16string_view Params);
  TQXPDFLink* AddSigAnnot(const TQXRect& R, std::string_view FieldType, int32_t Mode);

  // Comments of metafiles that carry commands.
  void PSCommand(const TQXRect& R, int32_t command, std::u16string_view s, bool& handled) override;
  void PSBinCommand(const TQXRect& R, int32_t command, std::span<const uint8_t> Data, bool& handled) override;
  void DefineLayoutElement(std::u16string_view s, int32_t id);

  // Pictures. Numbers count from 1, -1 is a failure.
  int32_t AddXBitmapData(const TBitmap* bitmap, std::string_view data, int32_t buftype, int32_t w, int32_t h);
  int32_t AddBitmapJPEG(std::string_view jpeg, int32_t w, int32_t h);
  int32_t AddBitmapPNGFile(std::u16string_view filename, std::span<const uint8_t> data = {});  // PNG or JPEG
  int32_t AddXMemBitmap(std::span<const uint8_t> BitData, int32_t Stride, int32_t Width, int32_t Height,
                        Colour TransparantColor, int32_t BitDepths);
  int32_t AddXBitmap(const TBitmap* bitmap);
  int32_t AddXObject(const TBitmap& bitmap);
  int32_t AddXObject(const Metafile& metafile);
  std::unique_ptr<TQXPDFStream> AddBitmapHandle(const TBitmap& bitmap, int32_t flags) override;
  void NextAddBitmapIsMask(int32_t AlphaValue) override;
  bool GetImageWH(int32_t ImageID, int32_t& w, int32_t& h) const;
  // y and h count downward, whatever the direction of the logical units.
  void DrawXObject(int32_t id, float x, float y, float w, float h, bool NeedColor) override;
  int32_t PSStretchDIBits(bool has_pal, float x, float y, float w, float h, int32_t sx, int32_t sy,
                          int32_t sw, int32_t sh, bool DoCropToSource, const TQXDibSource& dib, uint32_t rop,
                          TPSStretchModes modes) override;
  void PSSelectBrush(TQXPDFDeviceWorkBuffer& aBuffer, int32_t Mode, Colour color, int32_t id) override;
  void PSAddColorSpace(std::u16string_view name, int32_t typ, std::string_view Data, int32_t N,
                       std::string_view AText) override {
    AddColorSpace(name, typ, Data, N, AText);
  }

  // Forms: recorded drawings that are placed by name.
  void StartXForm(std::u16string_view aName, int32_t w, int32_t h, int32_t XRes = 0, int32_t YRes = 0,
                  int32_t Rotate = 0);
  TQXPDFStream* AddXFORM(std::u16string_view aName, int32_t w, int32_t h, int32_t ResX, int32_t ResY,
                         int32_t resourceobj, std::string_view res, std::string_view bbox,
                         std::string_view matrix = "1 0 0 1 0 0");
  TQXPDFStream* FindXForm(std::u16string_view Name) const;
  // Points from the top left corner of the page; without a size it keeps its own. The rotation goes with the
  // clock.
  void DrawXForm(std::u16string_view name, int32_t x, int32_t y, int32_t w, int32_t h, int32_t rotation);

  // Takes the pages of an existing file over, as InputFileMode says. Raises an Error for what cannot be read.
  void ReadPDFFile(std::u16string_view fname);
  void AppendAtEnd(std::unique_ptr<TQXPDFPage> page);

  // Texts.
  // The font and the codes with which the text would be shown. Its letters are embedded, but the page stays
  // as it is. No font: it cannot be shown.
  struct ShownText {
    std::string font, codes;
    size_t codeSize = 1;
  };
  ShownText EmbedText(std::u16string_view text, const LogFont& font);
  bool PSPrepareType3Text(std::u16string_view text, std::span<int32_t> Elements,
                          std::span<uint8_t> CharIDs) override;
  std::string PSLetterForm(const GlyphPath& outline) override;
  std::string PSPictureName(std::span<const uint8_t> png) override;
  void PSWriteTextAttributes(TQXPDFDeviceWorkBuffer* aBuffer, float Size) override;
  int32_t PSGetFontWidth() override;
  void PSFontHeight(int32_t& Baseline, int32_t& Height, float Size) override;
  double PSTextWidth(std::string_view text, float Size) override;
  double PSTextWidthW(std::u16string_view text, float Size) override;
  bool PSIsBase14Font() override;
  bool PSTextWidthArray(std::string_view text, float Size, std::span<int32_t> Widths,
                        double Scaling) override;
  bool PSTextWidthArrayW(std::u16string_view text, float Size, std::span<int32_t> Widths,
                         double Scaling) override;
  std::string PSWideCharToMultiByte(std::u16string_view text) override;
  const Font* PSPlatformFont() override;
  void PSUsedChars(std::string_view text, std::span<const uint16_t> glyphs) override;
  int32_t PSUsedCharGID(int32_t unicode, int32_t gid, int32_t& width) override;
  const LetterCluster* PSUsedCluster(LetterCluster cluster) override;
  void TellMissingLetters() const;  // once for a document, to the log
  bool PSKnownAsciiCodes(std::u16string_view text, char* codes, int32_t* widths) override;
  void PSUsedCharsW(std::u16string_view text, std::span<const uint16_t> glyphs) override;

  // Thumbnails.
  void InitThumbnail();
  // Paints a metafile on the thumbnail, which what is drawn does not change while the answer lives. In black
  // and white, texts and pictures leave bars instead.
  Restored<bool> ShowOnThumbnail(std::span<const uint8_t> records, CommandTrust trust,
                                 const MetafileTarget& target);
  void PSThumbnailFillRect(int32_t x, int32_t y, int32_t w, int32_t h, Colour color) override;
  bool PrepareInversion() override;

  // Settings.
  std::u16string Filename;  // empty: the file is made in memory
  int32_t FPDFVersion = 0;  // minor version; 0: by what the file needs
  bool Need14 = false;
  std::u16string InputFile;
  int32_t InputFileMode = 0;
  bool PrintWordByWord = false;
  bool UseThumbNail = false, UseMonoThumbNail = false;
  bool FJPEGCompress = false;
  int32_t FJPEGCompressQuality = 25;
  TQXPDFCatalogFactory FQXPDFCatalogClass;
  bool FTestFile = false;  // the next failure to make the output file is not reported
  // Title and the like are written when WriteInfo is called, else at the end of the document.
  bool FInfoWaits = false;

  std::unique_ptr<TBitmap> FThumbNail;  // of the page in work

  // What is known of the input file.
  int32_t FInputFilePageCount = 0;
  bool FInputFailed = false;           // the pages of the input file are missing
  std::vector<int64_t> FInputPDFList;  // the sizes of its pages

 protected:
  friend struct NewPicture;
  friend struct TQXTextCall;

  // The document in work; from BeginDoc to EndDoc.
  std::unique_ptr<TQXPDFInfo> FInfoObj;
  TQXFSize InitialPageSize72;
  int32_t DevOutLevel = 0;  // the levels between the last outline entry and the next
  bool FNextTimeWriteAllTextAttr = false;
  int32_t FBDCNesting = 0;             // open marked content
  bool FMarksParagraphs = false;       // of what is drawn on the page
  bool FInOwnParagraph = false;        // that mark is open, and no other
  std::optional<PointF> FLastTextEnd;  // in it
  TQXPDFStream* LastStream = nullptr;  // where drawing goes
  TQXPDFStream* LastXForm = nullptr;   // the form being recorded
  bool FIgnoreNextLink = false;
  std::u16string FAddFileAttachmentName;
  std::unordered_map<uint32_t, TQXPDFStructElement*> FAllGroupElements;  // by the number in their commands
  bool FThumbNailLock = false;
  int32_t FThumbNailWidth = 0, FThumbNailHeight = 0;
  std::shared_ptr<struct ThumbnailParts> FThumbnailParts;

  // Pictures in work.
  // A drawing that pages have in common, while it is written for the first time.
  struct DrawnLink {
    TQXRect area;  // in points
    LinkTarget* target;
  };
  struct RepeatedDrawing {
    int32_t from = 0;                       // where its content begins
    std::unique_ptr<ZCompressor> packed;    // the first of it, when it is much
    std::vector<TQXWriterStackVar> levels;  // of the page
    TQXCustomPDFType* resources = nullptr;  // of its form
    int32_t form = 0;                       // once it is complete
    PointF corner, size;                    // where it stood, in points
    std::vector<DrawnLink> links;           // which each page needs for itself
  };
  std::unordered_map<int32_t, RepeatedDrawing> FRepeated;  // by their numbers
  std::vector<int32_t> FOpenRepeated;                      // the numbers of those in work, outermost first
  std::unordered_map<int32_t, LinkTarget*> FNumberedTargets;
  std::vector<TQXRect> FLinksOfPage;
  std::vector<DrawnLink> FAutoLinks;  // addresses, which wait for the page's end
  LinkTarget* FAddressInPieces = nullptr;

  std::map<std::u16string, int32_t> FImageClones;         // by their keys
  std::unordered_map<std::string, int32_t> FLetterForms;  // by their outlines
  PictureWish FNextPicture;  // commands come before the picture that they are about

  // The input file.
  std::vector<std::unique_ptr<TQXPDFPage>> FToAppendList;

 private:
  LinkTarget* TargetOfRecord(std::u16string_view text);
  void AddLink(const DrawnLink& link);
  void MarkPieces(std::u16string_view record);
  void AddAutoLinks();
  void BeginRepeated(int32_t number, const TQXRect& place);
  void EndRepeated();
  void PlaceOnPage(int32_t form, const Matrix& place = {});
  bool OpenOutput();
  bool ReadInputFile();
  int64_t WriteSignatureSection(int64_t previousStart);
  void CloseDocument(bool complete);
  void FinishCurrentStream();
  bool MarksParagraphs() const;
  void MarkParagraph();
  void FinishThumbnail();
  TQXRect OnThumbnail(double left, double top, double right, double bottom) const;  // from points of the page
  int32_t TakeWish(const std::function<int32_t(PictureWish)>& make);
  void SelectFont();
  void WriteLetterEdge(TQXPDFDeviceWorkBuffer& buffer, float size, bool newFont);
  void PlaceOutline(const TQXRect& R, int32_t command, std::u16string_view s);
  void WriteHiddenText(std::u16string_view s);
  void BeginMarkedContent(TQXPDFStructElement* element, std::string_view type, bool artifact);
  void PlayStructure(int32_t command, std::span<const uint8_t> Data);
  void EndMarkedContent();
  bool PlayOnThumbnail(std::span<const uint8_t> records, CommandTrust trust, const MetafileTarget& target);
};

}  // namespace vexa
