// Files that travel inside a document and become attachments of its PDF. In the text it shows as its picture.
//
// Each file is a named stream of the object, laid out as a file of the attachment package. Its length and its
// number, the first two fields, are 0 until it goes into one.
#pragma once

#include "platform/graphics/attachment_package.h"
#include "platform/runtime/dates.h"
#include "wordproc/objects/image.h"

namespace vexa {

enum TPDFEmbeddedFileElementFS : uint8_t {
  qxembDefault,
  qxembURL,
  qxembXMLData,
  qxembDOSData,
  qxembMACData,
  qxembUNIXData
};
enum TPDFEmbeddedFileElementCompress : uint8_t { qxemNeutral, qxemDontCompress, qxemIsZIP, qxemIsLZW };

class TQXODataContainer : public TQXOImage {
 public:
  using Kind = TPDFEmbeddedFileElementFS;
  using Compression = TPDFEmbeddedFileElementCompress;
  using IconKind = TPDFEmbeddedFileElementIcon;

  // Only its save form holds the files.
  explicit TQXODataContainer(TQXRTFDataCollectionBase* document) : TQXOImage(document) {
    SetWriteRTFMode(wobBoth);
  }
  static const TQXObjectClass kClass;
  const TQXObjectClass& Class() const override { return kClass; }

  // It holds one file of each kind. Both answer the name of the stream. The name of the data, or only its
  // extension with the dot, gives the MIME type.
  std::u16string AddDataStream(TStream& data, Kind kind, Compression compression, std::u16string_view name);
  std::u16string AddDataFile(std::u16string_view path, Kind kind);  // throws when it is no regular file
  void AddParam(std::u16string_view name, std::u16string_view value);

  TStringList& Params() { return params_; }
  IconKind Icon() const { return icon_; }  // a viewer draws it in place of the picture
  void SetIcon(IconKind icon) { icon_ = icon; }
  const std::u16string& UniFileName() const { return uniFileName_; }  // holds over FileName
  void SetUniFileName(std::u16string_view name) { uniFileName_ = name; }

  void Paint(TCanvas& canvas, const TQXRect& bounds, TQXTextObj* textObj,
             TQXTextObjectPaintModes modes) override;
  void PaintExportField(TCanvas& canvas, const TQXRect& bounds) const;
  const std::u16string& AttachedName() const { return uniFileName_.empty() ? FileName() : uniFileName_; }
  std::string_view AttachedFile() const;  // the bytes of the first one
  std::string Package() const;            // see attachment_package.h
  bool ReadRTFData(TQXReadPictData& picture) override;

 protected:
  struct TPDFEmbeddedFileElement {
    Kind kind;
    Compression compression;
    DateTime date;
    std::string subType = {};
  };
  // Gives the MIME type, and turns compression off for what is compressed already.
  virtual void SetEleProp(TPDFEmbeddedFileElement& element, std::u16string_view fileName) const;

  void WriteProps(ComponentWriter& out) const override;
  void ReadProps(const StoredComponent& in) override;

 private:
  std::u16string Store(TPDFEmbeddedFileElement element, std::u16string_view fileName, std::string_view bytes);

  TStringList params_;
  std::u16string uniFileName_;
  IconKind icon_ = qxemNone;
};

}  // namespace vexa
