#include "wordproc/objects/data_container.h"

#include <algorithm>

#include "platform/files/files.h"
#include "platform/graphics/command_records.h"
#include "platform/properties/component_stream.h"
#include "platform/runtime/little_endian.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/hex_data.h"
#include "wordproc/core/io/writer.h"
#include "wordproc/core/textobjects/object_data.h"

namespace vexa {
namespace {

constexpr std::string_view kContainerExtensions[] = {"ZIP", "RAR", "PDF", "HLP", "CMH",
                                                     "PAS", "VB",  "CS",  "CPP", "C"};
constexpr std::u16string_view kFileStreamPrefix = u"NORVANEVEXAEM.";
// In the order of their enumerations.
constexpr std::u16string_view kFileStreamSuffixes[] = {u"F", u"F", u"XML", u"DOS", u"MAC", u"UNIX"};
constexpr std::string_view kIconNames[] = {"qxemNone", "qxemPushPin", "qxemGraph", "qxemPaperClip",
                                           "qxemTag"};

struct MimeType {
  std::string_view extensions;  // each between dots
  std::string_view subType;
  bool compressed = false;
};

constexpr MimeType kMimeTypes[] = {
    {".zip.", "application-zip", true},
    {".xls.", "application-excel"},
    {".doc.", "application-msword"},
    {".pdf.", "application-pdf"},
    {".ai.ps.eps.", "application-postscript"},
    {".rtf.rtx.", "text-richtext"},
    {".gz.", "application-x-gzip"},
    {".wav.", "audio-x-wav"},
    {".mid.", "audio-x-mid"},
    {".mp3.", "audio-mp3"},
    {".mp4.", "audio-mp4"},
    {".jpg.jpeg.jpe.", "image-jpeg", true},
    {".gif.", "image-gif", true},
    {".png.", "image-png", true},
    {".tif.tiff.", "image-tiff", true},
    {".txt.pas.cs.vb.cpp.c.", "text-plain"},
    {".htm.html.", "text-html"},
    {".mpg.mpeg.mpe.", "video-mpeg", true},
    {".qt.mov.", "video-quicktime", true},
    {".avi.", "video-x-msvideo", true},
    {".movie.", "video-x-sgi-movie", true},
};

bool IsFile(const TQXObjectDataStream& stream) {
  return StartsWithText(stream.className, kFileStreamPrefix) &&
         stream.data.size() > attachment_package::kFileHeadSize;
}

// Cut so that a zero follows, and filled up with more.
std::string FixedField(std::string text, size_t size) {
  text.resize(std::min(text.size(), size - 1));
  text.resize(size);
  return text;
}

}  // namespace

const TQXObjectClass TQXODataContainer::kClass{
    {"TQXODataContainer"}, CreateObjectOf<TQXODataContainer>, kContainerExtensions};

void TQXODataContainer::SetEleProp(TPDFEmbeddedFileElement& element, std::u16string_view fileName) const {
  const std::u16string name = FileNameOnly(fileName);
  const std::string extension = FoldAscii(ToSystem(name.substr(std::min(name.rfind(u'.'), name.size()))));
  element.subType = "application-" + (extension.empty() ? "octet-stream" : extension);
  for (const MimeType& type : kMimeTypes) {
    if (extension.empty() || type.extensions.find(extension + '.') == std::string_view::npos) continue;
    element.subType = type.subType;
    if (type.compressed) element.compression = qxemDontCompress;
    return;
  }
}

std::u16string TQXODataContainer::Store(TPDFEmbeddedFileElement element, std::u16string_view fileName,
                                        std::string_view bytes) {
  SetEleProp(element, fileName);
  std::string stored(attachment_package::kKindAt, '\0');
  AppendLittleEndian(stored, int32_t{element.kind});
  stored += FixedField(element.subType, attachment_package::kMimeSize);
  AppendLittleEndian(stored, element.date);
  AppendLittleEndian(stored, element.date);
  AppendLittleEndian(stored, int32_t{element.compression});
  stored.resize(attachment_package::kFileHeadSize);
  stored += bytes;
  const std::u16string name = std::u16string(kFileStreamPrefix).append(kFileStreamSuffixes[element.kind]);
  AddOLEStream({.className = name, .data = std::move(stored), .val_a = 0});
  return name;
}

std::u16string TQXODataContainer::AddDataStream(TStream& data, Kind kind, Compression compression,
                                                std::u16string_view name) {
  SetFileName(name);
  data.SetPosition(0);
  std::string storage;
  return Store({kind, compression, Now()}, name, RestOfStream(data, storage));
}

std::u16string TQXODataContainer::AddDataFile(std::u16string_view path, Kind kind) {
  if (!IsRegularFile(path)) throw StreamError("Cannot open file \"" + NativePath(path) + "\".");
  const std::string bytes = ReadWholeFile(path);
  if (FileName().empty()) SetFileName(FileNameOnly(path));
  return Store({kind, qxemNeutral, FileModified(path).value_or(Now())}, path, bytes);
}

void TQXODataContainer::AddParam(std::u16string_view name, std::u16string_view value) {
  params_.Add(std::u16string(name).append(u"=").append(value));
}

std::string_view TQXODataContainer::AttachedFile() const {
  for (const TQXObjectDataStream& stream : OLEStreams())
    if (IsFile(stream)) return std::string_view(stream.data).substr(attachment_package::kFileHeadSize);
  return {};
}

std::string TQXODataContainer::Package() const {
  std::string parameters;
  for (int i = 0; i < params_.Count(); ++i) {
    std::u16string_view line = params_.Line(i);
    if (line.size() >= 2 && line.front() == u'"' && line.back() == u'"')
      line = line.substr(1, line.size() - 2);
    parameters += '"' + ToUtf8(line) + "\",";
  }

  std::string elements;
  uint32_t count = 0;
  for (const TQXObjectDataStream& stream : OLEStreams()) {
    if (!IsFile(stream)) continue;
    AppendLittleEndian(elements, static_cast<uint32_t>(stream.data.size()));
    AppendLittleEndian(elements, ++count);
    elements.append(stream.data, attachment_package::kKindAt);
  }

  std::string package = FixedField(uniFileName_.empty() ? ToSystem(FileName()) : ToUtf8(uniFileName_),
                                   attachment_package::kNameSize);
  for (uint32_t field : {uint32_t{icon_}, static_cast<uint32_t>(parameters.size()), count, 0u})
    AppendLittleEndian(package, field);
  return package + parameters + elements;
}

void TQXODataContainer::PaintExportField(TCanvas& canvas, const TQXRect& bounds) const {
  const std::u16string& name = AttachedName();
  const std::span<const uint8_t> units(reinterpret_cast<const uint8_t*>(name.data()), name.size() * 2);
  if (!name.empty()) QXGdiCommentData(canvas.Context(), record::AttachmentName, bounds, units);
  QXGdiCommentData(canvas.Context(), record::UnicodeAttachment, bounds, ByteSpan(Package()));
}

void TQXODataContainer::Paint(TCanvas& canvas, const TQXRect& bounds, TQXTextObj* textObj,
                              TQXTextObjectPaintModes modes) {
  const bool pdf = modes.Has(qxPaintObjDestIsPDF);
  if (!pdf || icon_ == qxemNone) TQXOImage::Paint(canvas, bounds, textObj, modes);
  if (pdf) PaintExportField(canvas, bounds);
}

// The files are stored too, as a property that readers who do not know it pass over.
void TQXODataContainer::WriteProps(ComponentWriter& out) const {
  TQXOImage::WriteProps(out);
  out.Lines("Params", params_);
  out.Text("UniFileName", uniFileName_);
  out.Identifier("Icon", kIconNames[icon_]);
  if (TMemoryStream files; SaveRTFOLE(files, false)) out.Binary("Files", files.Bytes());
}

void TQXODataContainer::ReadProps(const StoredComponent& in) {
  TQXOImage::ReadProps(in);
  SetWriteRTFMode(wobBoth);
  in.Lines("Params", params_);
  uniFileName_ = in.Text("UniFileName");
  icon_ = static_cast<IconKind>(in.Choice("Icon", kIconNames));
  if (const StoredProperty* files = in.Find("Files")) {
    TQXReadOleData records;
    records.objdata = files->bytes;
    ReadRTFOLE(records);
  }
}

bool TQXODataContainer::ReadRTFData(TQXReadPictData& picture) {
  bool hasFiles = false;
  if (!picture.qxextradata.empty()) {
    TMemoryStream files(picture.qxextradata);
    QXHexStreamToBinary(files);
    hasFiles = LoadOLEBinary(files);
  }
  return TQXOImage::ReadRTFData(picture) || hasFiles;
}

}  // namespace vexa
