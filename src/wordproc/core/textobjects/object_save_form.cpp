// The binary save form of an embedded object:
//
//   u16   0x0E11
//   u16   length of the class name with its zero, below 100
//         the class name and a zero
//         the properties, as a component stream
//   4     up to three letters of the extension, filled with zeros; all zeros when the data lies elsewhere
//         the data, to the end
#include "wordproc/core/textobjects/object_save_form.h"

#include "platform/properties/component_stream.h"
#include "platform/runtime/little_endian.h"
#include "platform/runtime/restored.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/io/writer.h"
#include "wordproc/core/textobjects/object.h"

namespace vexa {
namespace {

constexpr uint16_t kSaveFormSignature = 0x0E11;
constexpr size_t kLongestClassName = 98;
constexpr size_t kExtensionTagSize = 4;
constexpr std::string_view kWriteModeNames[] = {"wobAutomatic", "wobOnlyStandard", "wobOnlyRTF", "wobBoth"};

// Classes of older files, and the extensions that serve in their place.
constexpr std::pair<std::u16string_view, std::u16string_view> kFormerImageClasses[] = {
    {u"TQXOJpgImage", u"JPEG"}, {u"TQXOGifImage", u"GIF"}, {u"TQXOPngImage", u"PNG"}};

// Empty, with the bytes left as they are, when they do not start with one.
std::u16string TakeClassName(std::string_view& bytes) {
  if (bytes.size() < 4 || ReadLittleEndian<uint16_t>(bytes) != kSaveFormSignature) return {};
  const size_t length = ReadLittleEndian<uint16_t>(bytes, 2);
  if (length < 2 || length > kLongestClassName + 1 || length > bytes.size() - 4) return {};
  const std::string_view name = bytes.substr(4, length - 1);
  bytes.remove_prefix(4 + length);
  return FromSystem(name);
}

std::u16string_view CurrentClassName(std::u16string_view stored) {
  for (const auto& [former, extension] : kFormerImageClasses)
    if (SameText(stored, former)) return extension;
  return stored;
}

}  // namespace

void TQXObject::WriteProps(ComponentWriter& out) const {
  out.Text("CustomHTMLWriteAttribute", customHtmlWriteAttribute_);
  out.Integer("WidthTW", widthTw_);
  out.Integer("HeightTW", heightTw_);
  out.Identifier("WriteRTFMode", kWriteModeNames[writeRtfMode_]);
  out.Text("StreamName", streamName_);
  out.Text("Extra", extra_);
  out.Text("ObjName", objName_);
  out.Integer("ObjTag", objTag_);
  out.Boolean("UsePageWidth", usePageWidth_);
}

void TQXObject::ReadProps(const StoredComponent& in) {
  if (!in.name.empty()) SetName(in.name);
  customHtmlWriteAttribute_ = in.Text("CustomHTMLWriteAttribute");
  widthTw_ = in.Integer("WidthTW", widthTw_);
  heightTw_ = in.Integer("HeightTW", heightTw_);
  writeRtfMode_ = static_cast<TQXObjectWriteRTFMode>(in.Choice("WriteRTFMode", kWriteModeNames));
  streamName_ = in.Text("StreamName");
  extra_ = in.Text("Extra");
  objName_ = in.Text("ObjName");
  objTag_ = in.Integer("ObjTag");
  usePageWidth_ = in.Boolean("UsePageWidth");
}

void TQXObjectField::WriteProps(ComponentWriter& out) const {
  TQXObject::WriteProps(out);
  out.Text("FieldName", fieldName);
  out.Text("FieldMask", fieldMask);
}

void TQXObjectField::ReadProps(const StoredComponent& in) {
  TQXObject::ReadProps(in);
  fieldName = in.Text("FieldName");
  fieldMask = in.Text("FieldMask");
}

std::string TQXObject::StoredProps() const {
  ComponentWriter out(Class().name, Name());
  WriteProps(out);
  return out.Finish();
}

void TQXObject::SaveVCL(TStream& data, const TQXCustomTextWriter* writer) const {
  const std::string_view className = std::string_view(Class().name).substr(0, kLongestClassName);
  std::string head;
  AppendLittleEndian(head, kSaveFormSignature);
  AppendLittleEndian(head, static_cast<uint16_t>(className.size() + 1));
  head.append(className).append(1, '\0').append(StoredProps());

  const bool embedded = streamName_.empty() || (document_ && document_->settings.ignoreObjStreamNames) ||
                        (writer && writer->opt.alwaysEmbed);
  std::string tag;
  if (embedded) tag = SameText(FileExtension(), u"JPEG") ? "JPG" : ToSystem(FileExtension()).substr(0, 3);
  tag.resize(kExtensionTagSize);
  data.WriteText(head + tag);
  if (embedded) SaveBinaryData(data);
}

void TQXObject::LoadSavedData(std::string_view data) {
  if (!data.empty()) {
    LoadFromString(data);
    loadStreamDone_ = true;
  } else if (streamName_.empty() || (document_ && document_->settings.ignoreObjStreamNames)) {
    loadStreamDone_ = true;
  } else if (!loadStreamDone_ && !askingForStream_ && document_ && document_->OnTextObjectLoadStream) {
    const Restored asking(askingForStream_, true);
    document_->OnTextObjectLoadStream(*this, streamName_, wobLoading, loadStreamDone_);
  }
  Loaded();
}

// Behind damaged properties nobody knows where the data starts.
bool TQXObject::LoadSavedForm(std::string_view propertiesAndData, bool createNewName) {
  const std::optional<StoredComponent> properties = ReadComponent(propertiesAndData);
  if (!properties) return false;
  ReadProps(*properties);
  const std::string_view rest = propertiesAndData.substr(properties->size);
  const std::string_view tag = rest.substr(0, kExtensionTagSize);
  extension_ = FromSystem(tag.substr(0, std::min(tag.find('\0'), kExtensionTagSize - 1)));
  if (createNewName) MakeUniqueName();
  LoadSavedData(rest.substr(tag.size()));
  return true;
}

void TQXObject::LoadVCL(TStream& data, bool createNewName) {
  data.SetPosition(0);
  std::string storage;
  const std::string_view all = RestOfStream(data, storage);
  std::string_view rest = all;
  const std::u16string className = TakeClassName(rest);
  if (!className.empty() && Class().UseForExtension(CurrentClassName(className))) {
    LoadSavedForm(rest, createNewName);
  } else {
    if (createNewName) MakeUniqueName();
    LoadSavedData(all);
  }
}

std::u16string ClassNameInSaveForm(std::string_view bytes) {
  return TakeClassName(bytes);
}

std::unique_ptr<TQXObject> QXCreateObjectFromVCL(TQXRTFDataCollectionBase* document, TStream& data) {
  constexpr std::u16string_view kFormerLineClass = u"TQXOHorzLine";
  data.SetPosition(0);
  std::string storage;
  std::string_view bytes = RestOfStream(data, storage);
  const std::u16string className = TakeClassName(bytes);
  if (className.empty()) return nullptr;
  if (SameText(className, kFormerLineClass)) {
    auto line = std::make_unique<TQXODummyObject>(document);
    line->SetName(kFormerLineClass);
    return line;
  }
  std::unique_ptr<TQXObject> object = QXCreateObjectForName(document, className);
  if (!object) object = QXCreateObjectForName(document, CurrentClassName(className));
  return object && object->LoadSavedForm(bytes, false) ? std::move(object) : nullptr;
}

}  // namespace vexa
