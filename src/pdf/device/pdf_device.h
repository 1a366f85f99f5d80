// The device that writes a PDF file: BeginDoc, then StartPage, drawing and EndPage for each page, then
// EndDoc.
//
// pdf_device.cpp documents   page_cycle.cpp pages   output.cpp bytes and reports   file_frame.cpp the frame
// of the file command_records.cpp, structure_marks.cpp   images.cpp, bitmaps.cpp, soft_masks.cpp   forms.cpp
// thumbnails.cpp text_state.cpp fonts of texts   annotations.cpp
//
// The header, the information and the encryption dictionary are written by BeginDoc, a page's content and new
// pictures by EndPage, everything else by EndDoc. A device is used by one thread at a time.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "pdf/device/ps_device.h"
#include "pdf/fonts/resources.h"
#include "pdf/objects/attachments.h"
#include "pdf/objects/catalog.h"
#include "pdf/objects/destinations.h"
#include "pdf/objects/document_info.h"
#include "platform/files/stream.h"
#include "platform/playback/metafile.h"
#include "platform/properties/string_list.h"

namespace vexa {

using TVEXAInfoEvent =
    std::function<void(TQXPDFDevice& Sender, int32_t id, int32_t num, std::string_view text)>;
using TOnWriteObjectEvent = std::function<void(TQXPDFDevice& Device, TQXCustomPDFType& obj)>;
using TVEXAFontMessage = std::function<void(TQXPDFDevice& Sender, TVEXAFontMessageState State,
                                            std::u16string& FontName, TFontStyles FontStyle)>;
using TVEXAEmbedFontMessage =
    std::function<void(TQXPDFDevice& Sender, std::u16string_view OriginalFontName,
                       std::u16string_view ReplacementFontName, TFontStyles FontStyle)>;
using TQXPDFCatalogFactory = std::function<std::unique_ptr<TQXPDFCatalog>(TQXPDFDevice& owner)>;

class TQXPDFDevice : public TQXGenericPSDevice {
 public:
  TQXPDFDevice();
  ~TQXPDFDevice() override;

  // Documents and pages. False, with error 3 reported, when the file cannot be made. A stream that refuses
  // bytes later reports error 3 once and sets OutputFailed; the document can still be ended.
  virtual void CheckPageStarted();
  virtual void Finish();
  virtual bool BeginDoc(int32_t PageWidth, int32_t PageHeight, int32_t Resolution, int32_t Rotate = 0);
  virtual void EndDoc();
  virtual void EndPage();
  virtual void StartPage(float PageWidth, float PageHeight, int32_t XRes = 0, int32_t YRes = 0,
                         int32_t Rotate = 0);
  virtual void WriteFileStartCodeExtra() {}
  virtual void WriteFileStartCodes();
  virtual void WriteFileEndCodeExtra() {}
  virtual void WriteFileEndCode();
  virtual void AllFinish();
  bool OutputFailed() const { return FOutputFailed; }
  void EndXForm();
  bool AutoStartPage(int32_t W, int32_t H, int32_t XRes, int32_t YRes) override;
  void AutoEndPage(bool Started) override;
  bool PSCheckOutput() override;
  void StartIncrementalUpdate();

  // Playing metafiles. A failure is reported as error 4.
  void PlayMetafile(std::span<const uint8_t> records, CommandTrust trust, int32_t x, int32_t y, int32_t w, int32_t h,
                    int32_t MetaXRes = 0, int32_t MetaYRes = 0);
  void PlayMetafile(const Metafile& metafile, int32_t x, int32_t y, int32_t w, int32_t h,
                    int32_t MetaXRes = 0, int32_t MetaYRes = 0);
  void MetafileDamaged(int32_t record) override;

  // Bytes. All raise an Error "Device not open" without a document.
  void RawWrite(std::string_view text);
  void RawWriteLN(std::string_view text);
  void RawWriteW(std::u16string_view text);
  void RawWriteFloat(double value);
  void RawWriteMediabox(double w, double h);
  void WriteString(TQXCustomPDFType& object, std::string_view key, std::string_view value);
  void WriteStringW(TQXCustomPDFType& object, std::string_view key, std::u16string_view value);
  int64_t OutputPosition() const { return FOutputPosition; }
  int64_t GetSize();
  int64_t WriteToBuffer(void* buffer, int64_t length);
  void WriteToFile(std::u16string_view path);
  void WriteToStream(TStream& stream);
  int64_t GetBuf(int64_t maxlength, void* buffer);
  void SetOutStream(TStream* stream);  // the caller keeps it
  TStream* OutStream();                // with all bytes written so far
  // Written bytes are gathered before they go to the stream. These two frame a document: BeginDoc calls the
  // first when the stream is there (its position counts), EndDoc the second before it closes the file. A
  // stream that refuses bytes makes RawWrite and FlushOutput raise a StreamError, now and from then on.
  void StartOutput();
  void FlushOutput();
  void Error(int32_t code, std::u16string_view text) override;
  void PDFDebugOut(std::u16string_view text, bool flag);
  TQXPDFString& FieldResource();

  // Numbers of objects: the sections of the cross-reference table, one for each update of the file.
  std::vector<XRefEntry>& XRef() { return FXRef[FIncUpd]; }

  // Names, outlines, links, annotations, attachments. Places are in points from the top of the page. Without
  // a document all raise an Error "Device is not open!".
  TQXPDFCatalog& OpenCatalog();
  void AddDestName(std::u16string_view dest_name, int32_t x, int32_t y, bool store_name);
  std::string DestString(TQXPDFPage* DestObj, int32_t Mode, int32_t x, int32_t y, int32_t w, int32_t h,
                         int32_t zoom, std::u16string_view name, bool NoDestPrefix);
  int32_t AddOutlineNode(std::unique_ptr<TQXPDFOutlineNode> node, int32_t levelmode, int32_t level);
  void PSCreateHyperLink(int32_t x, int32_t y, int32_t w, int32_t h, std::u16string_view url,
                         std::u16string_view custom_action) override;
  TQXPDFLink* AddAnnot(std::span<const TQXPoint> pts, std::string_view FieldType, int32_t Mode,
                       std::u16string_view Params);
  TQXPDFLink* AddSigAnnot(const TQXRect& R, std::string_view FieldType, int32_t Mode);
  TQXPDFDocMDP* AddSignature();
  void AddFileAttachment(std::u16string_view name, std::u16string_view description, std::string_view data,
                         std::string_view mime, DateTime modified, DateTime created,
                         std::u16string_view relationship);
  void AddFileAttachmentFromFile(std::u16string_view name, std::u16string_view description,
                                 std::u16string_view path, std::string_view mime, DateTime modified,
                                 DateTime created, std::u16string_view relationship);
  void AddFileAttachment(std::u16string_view name, std::u16string_view description, TStream& stream,
                         std::string_view mime, DateTime modified, DateTime created,
                         std::u16string_view relationship);
  void AddFileAttachment(const TQXRect& R, std::span<const uint8_t> package, bool isUTF8,
                         std::u16string_view name);
  bool MayAttachFiles();  // tells the host when the standard of the document forbids it
  void SetSecurity(int32_t value);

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
  std::unique_ptr<TQXPDFStream> AddBitmapHandle(const TBitmap& bitmap, int32_t flags);  // 1: a thumbnail
  void NextAddBitmapIsMask(int32_t AlphaValue) override;
  bool GetImageWH(int32_t ImageID, int32_t& w, int32_t& h) const;
  // y and h count downward, whatever the direction of the logical units.
  void DrawXObject(int32_t id, float x, float y, float w, float h, bool NeedColor) override;
  int32_t PSStretchDIBits(bool has_pal, float x, float y, float w, float h, int32_t sx, int32_t sy,
                          int32_t sw, int32_t sh, bool DoCropToSource, const TQXDibSource& dib, uint32_t rop,
                          TPSStretchModes modes) override;
  // Lists a new picture, or notes that a listed one is used again, and hands a waiting mask over. Answers its
  // number.
  int32_t RegisterImageStream(std::unique_ptr<TQXPDFStream> stream);
  void ReuseImageStream(TQXPDFStream& stream);
  std::string ImageReference(int32_t n) const;
  std::string ImageResourceName(int32_t n) const;  // as content streams write it, with its "/"
  std::string ImageBoxSize(int32_t n) const;
  void PSSelectBrush(TQXPDFDeviceWorkBuffer& aBuffer, int32_t Mode, Colour color, int32_t id) override;
  void PSAddColorSpace(std::u16string_view name, int32_t typ, std::string_view Data, int32_t N,
                       std::string_view AText) override;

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

  // Texts.
  bool PSPrepareType3Text(std::u16string_view text, std::span<int32_t> Elements,
                          std::span<uint8_t> CharIDs) override;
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
  void PSUsedCharsW(std::u16string_view text, std::span<const uint16_t> glyphs) override;

  // Thumbnails.
  void InitThumbnail();
  void PSThumbnailFillRect(int32_t x, int32_t y, int32_t w, int32_t h, Colour color) override;

  // Settings.
  TQXDeviceInfoBlock Info;
  std::u16string Filename;  // empty: the file is made in memory
  TQXEncodeStreamMethod FEncodeStreamMethod = qxEncodeNone;
  TQXCompressStreamMethod FCompressStreamMethod = qxCompressFastFlate;
  int32_t FPDFVersion = 0;  // minor version; 0: by what the file needs
  bool Need14 = false;
  TQXPDFPageModes FPageMode = pwUseNone;
  TQXPDFZoomModes FZoomMode = qxDefaultZoom;
  std::u16string OwnerPassword, UserPassword;
  TVEXAPermission Permission;
  int32_t CalculatedPValue = -1;
  bool AlsoEncryptPDFA = false;
  TVEXASecurity FSecurity = qxp40bit;
  std::u16string InputFile;
  int32_t InputFileMode = 0;
  int32_t ReadPDFMode = 0;  // not 0: an input file is read, nothing is written
  bool PrintWordByWord = false;
  bool MsgEmbedFont = false;
  bool FNoFontSubsets = false;
  bool AlwaysAttachFiles = false;
  std::string XMPInfoExtension, XMPInfoSchemaExtension;
  std::u16string PDFTagParent;
  bool UseThumbNail = false, UseMonoThumbNail = false;
  bool FOpenOutlineItems = false;
  bool FJPEGCompress = false;
  int32_t FJPEGCompressQuality = 25;
  int32_t OutlineCharset = 0;  // 65001: outline titles given as 8-bit text are UTF-8
  std::vector<std::u16string> ExcludedFonts, IncludedFonts;
  std::vector<std::pair<std::u16string, std::u16string>> FontReplace;  // a face and what stands in for it
  TQXPDFCatalogFactory FQXPDFCatalogClass;
  bool FTestFile = false;  // the next failure to make the output file is not reported

  TVEXAInfoEvent FONInfo;
  TOnWriteObjectEvent FOnWriteObject;
  TVEXAFontMessage FOnCheckFontMessage;
  TVEXAEmbedFontMessage FOnEmbedFontError;

  // The document in work; from BeginDoc to EndDoc.
  std::unique_ptr<TQXPDFCatalog> FCatalog;
  std::unique_ptr<TQXPDFResource> Resource;
  std::unique_ptr<TQXPDFInfo> FInfoObj;
  std::unique_ptr<TVEXAEncryptInfo> FEncryptInfo;  // set: every string and stream is enciphered
  std::string FEncryptKey;
  std::array<uint8_t, 16> FFileIdBuf{};
  std::vector<std::vector<XRefEntry>> FXRef;
  std::vector<int64_t> FXRefPos;
  int32_t FIncUpd = 0;
  bool FStreamIsOpen = false, FPageIsOpen = false;
  int32_t FPageCount = 0;
  std::unique_ptr<TQXPDFPage> CurrentPage;
  TQXPDFPage* LastPage = nullptr;
  TQXPDFStream* LastStream = nullptr;  // where drawing goes
  TQXPDFStream* LastXForm = nullptr;   // the form being recorded
  TQXFSize InitialPageSize72, CurrentPageSize72;
  bool FIsFirstPage = true;
  TQXNameMap FBookmarkNames;
  std::vector<std::unique_ptr<TQXPDFOutlineNode>> FPDFAllOutlineNodes;
  std::vector<std::unique_ptr<TQXCustomPDFType>> FAllAnnots;
  std::vector<std::unique_ptr<TQXPDFFontStream>> FEmbeddedFontData;
  std::unique_ptr<TQXPDFStream> Nopin;  // the empty look of an attachment without an icon
  TQXPDFColorSpaceStream *FsRGBColorSpace = nullptr, *FSpecialColorSpace = nullptr;
  std::u16string FDefaultCharFont;
  int32_t FAnnotID = 0, FieldNo = 1, DevOutLevel = 0, CMapCount = 0;
  bool FIgnoreNextLink = false;
  bool FNextTimeWriteAllTextAttr = false;
  std::u16string FAddFileAttachmentName;
  int32_t FBDCNesting = 0;                                               // open marked content
  std::unordered_map<uint32_t, TQXPDFStructElement*> FAllGroupElements;  // by the number in their commands
  std::u16string _CurrAFRelationship = u"Alternative";

  // Pictures in work.
  std::map<std::u16string, int32_t> FImageClones;  // names in upper case
  std::u16string FJPEGImageName;                   // of the next picture made from data
  bool FNextAddBitmapIsMask = false;
  TQXPDFStream* FCurrMaskImage = nullptr;
  uint64_t FNextAddBitmapIsMaskID = 0;

  std::unique_ptr<TBitmap> FThumbNail;
  bool FThumbNailLock = false, RotateThumbNail = false;
  int32_t FThumbNailWidth = 0, FThumbNailHeight = 0;

  // The input file.
  int32_t FInputFilePageCount = 0;
  int32_t inputpagesnum = 0;
  std::vector<std::unique_ptr<TQXPDFPage>> FToAppendList;
  std::vector<int64_t> FInputPDFList;
  bool FAllAborted = false;
  int32_t FReadPage = 0;

 private:
  bool OpenOutput();
  bool ReadInputFile();
  void CloseDocument(bool complete);
  void FinishCurrentStream();
  void FinishThumbnail();
  void PlayStructure(int32_t command, std::span<const uint8_t> Data);
  void EndMarkedContent();
  void PlayOnThumbnail(std::span<const uint8_t> records, int32_t x, int32_t y, int32_t w, int32_t h);
  TStream* FOutStream = nullptr;
  std::unique_ptr<TStream> FOwnOutStream;
  void SendOutput(std::string_view bytes, bool toSystem);
  int64_t FOutputPosition = 0;
  std::string FOutputPending;
  bool FOutputFailed = false;
  std::u16string FOutputFile;
  std::u16string FDraftFile;  // takes the place of the input file once it is complete
  std::unique_ptr<TQXPDFString> FFieldResource;
};

}  // namespace vexa
