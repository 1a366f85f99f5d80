// The file that objects belong to: it writes their bytes, gives them numbers, holds the key that enciphers
// them, and reports to the host. It knows nothing of fonts or drawing: PDFFileWithFonts and TQXPDFDevice add
// those.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "pdf/objects/attachments.h"
#include "pdf/objects/catalog.h"
#include "pdf/objects/destinations.h"
#include "pdf/objects/document_info.h"
#include "pdf/objects/resources.h"
#include "pdf/settings/engine_settings.h"
#include "platform/files/stream.h"
#include "platform/properties/string_list.h"

namespace vexa {

using TVEXAInfoEvent =
    std::function<void(TQXPDFFile& Sender, int32_t id, int32_t num, std::string_view text)>;
using TOnWriteObjectEvent = std::function<void(TQXPDFFile& Device, TQXCustomPDFType& obj)>;

class TQXPDFFile : public virtual TQXEngineSettings {
 public:
  TQXPDFFile();
  virtual ~TQXPDFFile();

  // What objects need of the drawing device.
  virtual void ContentStreamBegins() = 0;
  virtual std::unique_ptr<TQXPDFStream> AddBitmapHandle(const TBitmap& bitmap,
                                                        int32_t flags) = 0;  // 1: a thumbnail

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
  // first when the stream is there (its position counts), EndDoc the second, which puts a file in place. A
  // stream that refuses bytes makes RawWrite and FinishOutput raise a StreamError, now and from then on.
  void StartOutput();
  void FinishOutput();
  void Error(int32_t code, std::u16string_view text);  // tells the host
  void PDFDebugOut(std::u16string_view text, bool flag);
  TQXPDFString& FieldResource();

  // Numbers of objects: the sections of the cross-reference table, one for each update of the file.
  std::vector<XRefEntry>& XRef() { return FXRef[FIncUpd]; }
  bool OutputFailed() const { return FOutputFailed; }
  void FailOutput(std::u16string_view reason);  // as a stream that refuses bytes: EndDoc leaves no file

  // Names, outlines, signatures, attachments and pictures. Places are in points from the top of the page.
  // Without a document all raise an Error "Device is not open!".
  TQXPDFCatalog& OpenCatalog();
  void AddDestName(std::u16string_view dest_name, int32_t x, int32_t y, bool store_name);
  std::string DestString(TQXPDFPage* DestObj, int32_t Mode, int32_t x, int32_t y, int32_t w, int32_t h,
                         int32_t zoom, std::u16string_view name, bool NoDestPrefix);
  int32_t AddOutlineNode(std::unique_ptr<TQXPDFOutlineNode> node, int32_t levelmode, int32_t level);
  void GoOnBesideOutlineNode(int32_t number);  // for entries that go beside the last one
  TQXPDFDocMDP* AddSignature();
  void StartIncrementalUpdate();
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
  void AddColorSpace(std::u16string_view name, int32_t typ, std::string_view Data, int32_t N,
                     std::string_view AText);
  bool MayAttachFiles();  // tells the host when the standard of the document forbids it
  void SetSecurity(int32_t value);
  bool Enciphers() const {  // an archive only when the host insists
    return Permission.Has(qxpEcryptionEnabled) && (FPDFAMode == vexaaOff || AlsoEncryptPDFA);
  }
  std::string ImageReference(int32_t n) const;
  std::string ImageResourceName(int32_t n) const;  // as content streams write it, with its "/"
  std::string PlacedImageName(int32_t n);          // the same, for the page or form that is being drawn
  std::string ImageBoxSize(int32_t n) const;

  // Settings.
  TQXDeviceInfoBlock Info;
  TQXEncodeStreamMethod FEncodeStreamMethod = qxEncodeNone;
  TQXCompressStreamMethod FCompressStreamMethod = qxCompressFastFlate;
  TQXPDFPageModes FPageMode = pwUseNone;
  TQXPDFZoomModes FZoomMode = qxDefaultZoom;
  std::u16string OwnerPassword, UserPassword;
  TVEXAPermission Permission;
  int32_t CalculatedPValue = -1;
  bool AlsoEncryptPDFA = false;
  TVEXASecurity FSecurity = qxp40bit;
  int32_t ReadPDFMode = 0;  // not 0: an input file is read, nothing is written
  bool AlwaysAttachFiles = false;
  std::string XMPInfoExtension, XMPInfoSchemaExtension;
  std::u16string PDFTagParent;
  bool FOpenOutlineItems = false;
  int32_t OutlineCharset = 0;  // 65001: outline titles given as 8-bit text are UTF-8

  TVEXAInfoEvent FONInfo;
  TOnWriteObjectEvent FOnWriteObject;

  // The document in work; from BeginDoc to EndDoc.
  std::unique_ptr<TQXPDFCatalog> FCatalog;
  std::unique_ptr<TQXPDFResource> Resource;
  std::unique_ptr<TVEXAEncryptInfo> FEncryptInfo;  // set: every string and stream is enciphered
  std::string FEncryptKey;
  std::array<uint8_t, 16> FFileIdBuf{};
  int32_t FIncUpd = 0;
  std::unique_ptr<TQXPDFPage> CurrentPage;
  TQXPDFPage* LastPage = nullptr;
  TQXFSize CurrentPageSize72;
  TQXNameMap FBookmarkNames;
  std::vector<std::unique_ptr<TQXCustomPDFType>> FAllAnnots;
  LinkTarget& TargetOf(std::u16string_view text);
  using LinkTargets = std::unordered_map<std::u16string, LinkTarget>;  // by their texts
  LinkTargets FLinkTargets;
  // Round the pages of each document that is printed into the file. Its links lead to its own places; those
  // that it lacks are looked up in the whole file.
  void BeginDocument();
  void EndDocument();
  std::vector<LinkTargets> FEarlierTargets;
  TQXNameMap FNamesOfDocument;
  bool FInDocument = false;
  std::unique_ptr<TQXPDFStream> Nopin;  // the empty look of an attachment without an icon
  TQXPDFColorSpaceStream *FsRGBColorSpace = nullptr, *FSpecialColorSpace = nullptr;
  int32_t FAnnotID = 0, FieldNo = 1;
  std::u16string _CurrAFRelationship = u"Alternative";

 protected:
  void SetLinksAside();
  std::vector<std::vector<XRefEntry>> FXRef;
  bool FStreamIsOpen = false, FPageIsOpen = false;
  std::vector<std::unique_ptr<TQXPDFOutlineNode>> FPDFAllOutlineNodes;

  TStream* FOutStream = nullptr;
  std::unique_ptr<TStream> FOwnOutStream;
  void HandOver(const std::function<void()>& step);  // a step that fails is told to the host
  void SendPending();
  int64_t FOutputPosition = 0;
  std::string FOutputPending;
  bool FOutputFailed = false;
  std::u16string FOutputFile;
  std::unique_ptr<TQXPDFString> FFieldResource;
};

}  // namespace vexa
