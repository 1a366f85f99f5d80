// The embedded objects of a document, and what readers and writers ask it to fetch or decide.
#include <algorithm>

#include "platform/files/files.h"
#include "platform/http/download.h"
#include "platform/runtime/blanks.h"
#include "platform/text/unicode.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/io/reader.h"
#include "wordproc/core/io/writer.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/core/textobjects/object.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {
namespace {

struct ElementStyle {
  std::u16string_view name;
  int spaceBefore, spaceAfter, indentLeft;  // twips
  int fontSize;                             // points * 100; 0 for none
  bool bold;
  int numberMode;  // 0 for none
};
constexpr ElementStyle kElementStyles[] = {
    {u"p", 0, 150, 0, 900, false, 0},  {u"h1", 75, 0, 0, 2400, true, 0}, {u"h2", 75, 75, 0, 1800, true, 0},
    {u"h3", 75, 75, 0, 1800, true, 0}, {u"h4", 75, 0, 0, 1200, true, 0}, {u"h5", 75, 0, 0, 1000, true, 0},
    {u"h6", 75, 0, 0, 1000, true, 0},  {u"ul", 0, 0, 495, 0, false, 24}, {u"ol", 0, 0, 495, 0, false, 1}};
constexpr int kCentredAlignment = 1;

void ApplyElementStyle(TQXTextStyle& style, const ElementStyle& element) {
  style.ASet(attr::SpaceBefore, element.spaceBefore);
  style.ASet(attr::IndentLeft, element.indentLeft);
  style.ASet(attr::IndentRight, 0);
  style.ASet(attr::SpaceAfter, element.spaceAfter);
  if (element.fontSize != 0) style.ASet(attr::CharFontSize, element.fontSize);
  if (element.bold) style.ASetAddCharStyle({afsBold});
  if (element.numberMode != 0) style.ASet(attr::NumberMode, element.numberMode);
}

// Without url("..."), as style sheets write it, and without line ends.
std::u16string BareAddress(std::u16string_view url) {
  if (url.starts_with(u"url(")) {
    url.remove_prefix(4);
    url = Trim(url.substr(0, url.rfind(u')')));
    if (url.size() >= 2 && (url.front() == u'"' || url.front() == u'\'') && url.back() == url.front())
      url = url.substr(1, url.size() - 2);
  }
  std::u16string address(url);
  std::erase_if(address, [](char16_t c) { return c <= u'\r'; });
  return address;
}

// The file that an address names, unless it is a device or a pipe, which might never end. What follows
// "file:///" may be a whole path or lie in the folder.
std::optional<std::u16string> LinkedFile(std::u16string_view url, std::u16string_view folder) {
  constexpr std::u16string_view kScheme = u"file://";
  const bool withScheme = StartsWithText(url, kScheme);
  if (withScheme) url.remove_prefix(kScheme.size());
  const size_t nameStart = url.find_first_not_of(u"/\\");
  if (nameStart == url.npos) return std::nullopt;
  if (nameStart > 0 && IsRegularFile(url)) return std::u16string(url);
  if (nameStart > 0 && !withScheme) return std::nullopt;
  // A text from the web has no business with the files beside the program.
  if (IsWebAddress(folder)) return std::nullopt;
  std::u16string path =
      folder.empty() ? std::u16string(url.substr(nameStart)) : JoinPath(folder, url.substr(nameStart));
  return IsRegularFile(path) ? std::optional(std::move(path)) : std::nullopt;
}

bool IsOnTheWeb(std::u16string_view url, std::u16string_view loadPath) {
  return DownloadsAvailable() && (IsWebAddress(url) || IsWebAddress(loadPath));
}

bool LoadEmbeddedPart(TQXCustomTextReader& reader, std::u16string_view url, TQXTextObj& textObject) {
  TQXTextReaderWriterEmbeddedData* part = reader.FindEmbeddedElement(url);
  if (!part && url.starts_with(u"cid:")) part = reader.FindEmbeddedElement(url.substr(4));
  return part && part->data.Size() > 0 &&
         textObject.LoadObjFromStream(FileExtension(part->location), &part->data,
                                      &reader.RTFDataCollection());
}

bool LoadWebImage(TQXRTFDataCollectionBase& document, const std::u16string& address, TQXTextObj& textObject) {
  if (TQXObject* known = document.LocateQXObject(address)) {
    textObject.SetObjRef(known);
    if (known->IsEmpty()) textObject.Include(qxobjImageNotLoaded);
    return true;
  }
  if (TQXObject* object = textObject.ObjRef()) {
    const std::optional<std::string> bytes = Download(address);
    return bytes && !LooksLikeMarkup(*bytes) && object->LoadFromString(*bytes);
  }
  // An address with a query says nothing of what will come.
  const std::u16string extension = address.find(u'?') != address.npos ? u".jpg" : FileExtension(address);
  std::unique_ptr<TQXObject> fresh = QXCreateObjectForName(&document, extension);
  if (!fresh) return false;
  fresh->SetFileName(address);
  fresh->SetFileExtension(extension);
  TQXObject* object = document.AdoptQXObject(std::move(fresh));
  textObject.SetObjRef(object);
  if (!object->LoadHTTPFromThread(address) || object->IsEmpty()) {
    textObject.Include(qxobjImageNotLoaded);
    return false;
  }
  textObject.SetWidth(object->ContentsWidth());
  textObject.SetHeight(object->ContentsHeight());
  return true;
}

bool LoadFileImage(TQXRTFDataCollectionBase& document, const std::u16string& path, TQXTextObj& textObject) {
  if (textObject.ObjRef()) return textObject.ObjRef()->LoadFromFile(path);
  const std::u16string extension = FileExtension(path);
  std::unique_ptr<TQXObject> object = QXCreateObjectForName(&document, extension);
  if (!object) return false;
  object->SetCreatedForClassName(extension);
  if (!object->LoadFromFile(path)) return false;
  textObject.SetObjRef(document.AdoptQXObject(std::move(object)));
  return true;
}

TQXObject* ObjectWithName(const std::vector<std::unique_ptr<TQXObject>>& objects, std::u16string_view name) {
  for (const auto& object : objects)
    if (SameText(object->StreamName(), name) || SameText(object->FileName(), name)) return object.get();
  return nullptr;
}

}  // namespace

// ---- Embedded objects ----

TQXObject* TQXRTFDataCollectionBase::AdoptQXObject(std::unique_ptr<TQXObject> object) {
  if (!object) return nullptr;
  object->SetParentDataCollection(this);
  if (props_ && Has(qxfStoreQXObjectsInRTFDataProps)) return props_->AdoptQXObject(std::move(object));
  objectSet_.insert(object.get());
  return objects_.emplace_back(std::move(object)).get();
}

void TQXRTFDataCollectionBase::ClearAllQXObjects() {
  if (objects_.empty()) return;
  const auto dropBackground = [&](auto& holder) {
    if (objectSet_.contains(holder.BackgroundImage())) holder.SetBackgroundImage(nullptr);
  };
  dropBackground(*header_);
  for (const auto& section : sections_) dropBackground(*section);
  for (const auto& section : removedSections_) dropBackground(*section);
  LoopAllPar([&](TQXRTFDataBlock*, TParagraph* par) {
    dropBackground(*par);
    for (int slot = 1; slot <= par->ObjectSlotCount(); ++slot)
      if (TQXTextObj* object = par->GetQXTextObj(slot); objectSet_.contains(ObjRefOf(object)))
        object->SetObjRef(nullptr);
  });
  if (undo_) undo_->Forget();  // the stored paragraphs show them too
  objectSet_.clear();
  for (const auto& object : std::exchange(objects_, {})) object->MayFree();
}

bool TQXRTFDataCollectionBase::VerifyQXObject(const TQXObject* object) const {
  return objectSet_.contains(object) || (props_ && props_->VerifyQXObject(object));
}

TQXObject* TQXRTFDataCollectionBase::LocateQXObject(std::u16string_view fileName) const {
  if (fileName.empty()) return nullptr;
  TQXObject* own = ObjectWithName(objects_, fileName);
  return own || !props_ ? own : ObjectWithName(props_->ReferencedObjects(), fileName);
}

// ---- For readers ----

std::u16string TQXRTFDataCollectionBase::HTTPPrepareURL(std::u16string_view url,
                                                        std::u16string_view loadPath) {
  if (IsWebAddress(url)) return std::u16string(url);
  if (loadPath.empty()) loadPath = settings.lastLoadPath;
  if (url.starts_with(u'/') && loadPath.ends_with(u'/')) url.remove_prefix(1);
  return std::u16string(loadPath).append(url);
}

std::string TQXRTFDataCollectionBase::RequestHTTPString(TQXCustomTextReader* reader,
                                                        std::u16string_view loadPath,
                                                        std::u16string_view url) {
  std::string text;
  bool ok = false;
  if (InternOnRequestHTTPString) InternOnRequestHTTPString(*this, reader, loadPath, url, text, ok);
  if (!ok && OnRequestHTTPString) OnRequestHTTPString(*this, reader, loadPath, url, text, ok);
  if (ok) return text;
  if (IsOnTheWeb(url, loadPath))
    if (std::optional<std::string> bytes = Download(HTTPPrepareURL(url, loadPath))) return std::move(*bytes);
  const auto path = LinkedFile(reader && !reader->opt.cssPath.empty() ? reader->opt.cssPath : url, loadPath);
  try {
    return path ? ReadWholeFile(*path) : text;
  } catch (const StreamError&) {
    return text;  // a style sheet that cannot be read counts as missing
  }
}

bool TQXRTFDataCollectionBase::RequestHTTPImage(TQXCustomTextReader* reader, std::u16string_view loadPath,
                                                std::u16string_view url, TQXTextObj* textObject) {
  if (!textObject) return false;
  const std::u16string address = BareAddress(url);
  if (reader && reader->opt.useImageElements && LoadEmbeddedPart(*reader, address, *textObject)) return true;
  bool ok = false;
  if (InternOnRequestHTTPImage) InternOnRequestHTTPImage(*this, reader, loadPath, address, textObject, ok);
  if (!ok && OnRequestHTTPImage) OnRequestHTTPImage(*this, reader, loadPath, address, textObject, ok);
  if (ok || address.empty()) return ok;
  if (IsOnTheWeb(address, loadPath) && LoadWebImage(*this, HTTPPrepareURL(address, loadPath), *textObject))
    return true;
  const auto path = LinkedFile(address, loadPath);
  try {
    return path && LoadFileImage(*this, *path, *textObject);
  } catch (const StreamError&) {
    return false;  // it counts as missing, and the text behind it is still read
  }
}

void TQXRTFDataCollectionBase::EvaluateXMLTag(TQXCustomTextReader& reader, TQXCustomHTMLTag*& tag,
                                              bool& handled) {
  if (OnEvaluateXMLTag) OnEvaluateXMLTag(*this, reader, tag, handled);
}

std::unique_ptr<TQXTextStyle> TQXRTFDataCollectionBase::RequestStyle(std::u16string_view styleName,
                                                                     int numberLevel) {
  auto style = std::make_unique<TQXTextStyle>(props_);
  for (const ElementStyle& element : kElementStyles)
    if (SameText(styleName, element.name)) ApplyElementStyle(*style, element);
  if (SameText(styleName, u"center")) style->ASet(attr::Alignment, kCentredAlignment);
  if (OnRequestStyleEvent) OnRequestStyleEvent(*this, props_, styleName, numberLevel, style);
  return style;
}

// ---- For writers ----

void TQXRTFDataCollectionBase::PrepareImageforSaving(TQXCustomTextWriter& writer, TQXTextObj* textObject,
                                                     bool& dontSave, std::u16string& embedImageName) {
  writer.currentImageName.clear();
  if (InternOnPrepareImageforSaving) InternOnPrepareImageforSaving(*this, writer, textObject, dontSave);
  if (!dontSave && OnPrepareImageforSaving) OnPrepareImageforSaving(*this, writer, textObject, dontSave);
  if (!writer.currentImageName.empty()) embedImageName = writer.currentImageName;
}

void TQXRTFDataCollectionBase::DoAfterImageSaving(TQXCustomTextWriter& writer, TQXTextObj* textObject) {
  if (InternAfterImageSaving) InternAfterImageSaving(*this, writer, textObject);
  if (AfterImageSaving) AfterImageSaving(*this, writer, textObject);
}

}  // namespace vexa
