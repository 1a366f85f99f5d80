/*
 * Holds the value that a handler gives for one merge field until it is put into the document.
 * Texts, streams and objects have stores of their own, and replaceMode tells which of them counts;
 * the setters switch it through HasValue, which also marks the contents as modified. Pictures are
 * fitted either into the image that the field already shows or handed on as a new object.
 * Checkboxes and input fields go a shorter way and change the document's objects directly.
 */
#include "wordproc/engine/merge/merge_contents.h"

#include <algorithm>

#include "platform/properties/string_list.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/locale.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/characters.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/document/linked_content.h"
#include "wordproc/core/textobjects/object.h"
#include "wordproc/engine/merge/field_text.h"

namespace vexa {

TQXMMInsertTextContents::TQXMMInsertTextContents(TQXRTFDataCollectionBase& document)
    : document_(document), attr_(&document) {}

TQXMMInsertTextContents::~TQXMMInsertTextContents() = default;

// Drops the value but leaves the field and its name alone, and modified keeps its state. obj_ may
// point to the owned object, so both go together.
void TQXMMInsertTextContents::ClearValue() {
  replaceMode = qxconNoChange;
  stream_.reset();
  bytes_.clear();
  wideText_.clear();
  obj_ = nullptr;
  ownedObj_.reset();
}

void TQXMMInsertTextContents::Clear() {
  ClearValue();
  options = {};
  name.clear();
  command.clear();
  displayName.clear();
  format = 0;
  field.mergePar = nullptr;
  field.startInspObject = field.endInspObject = field.currentTxtObject = nullptr;
  field.currentObject = nullptr;
}

// Just raises a flag in the document's parameters; the handler that calls this runs on to its end.
void TQXMMInsertTextContents::Abort() {
  document_.RTFEngineParams.abortMerge = true;
}

// ---- The field

TQXTextObjType TQXMMInsertTextContents::ObjType() const {
  return field.startInspObject ? field.startInspObject->ObjType() : qxobjCustom;
}

// Start and end are a pair and must agree on their type. Either may be null.
void TQXMMInsertTextContents::SetObjType(TQXTextObjType type) {
  for (TQXTextObj* half : {field.startInspObject, field.endInspObject})
    if (half) half->SetObjType(type);
}

// For "Customers.Name" this gives "NAME", and DatasetnamePart gives "CUSTOMERS". Without a dot the
// whole name is the field's and the dataset is empty.
std::u16string TQXMMInsertTextContents::FieldnamePart() const {
  const auto parts = SplitNameValue(name, u'.');
  return ToUpperText(parts.hasValue ? parts.value : parts.name);
}

std::u16string TQXMMInsertTextContents::DatasetnamePart() const {
  const auto parts = SplitNameValue(name, u'.');
  return parts.hasValue ? ToUpperText(parts.name) : u"";
}

// An empty dataset matches a name without a dot.
bool TQXMMInsertTextContents::DatasetIs(std::u16string_view dataset) const {
  const auto parts = SplitNameValue(name, u'.');
  return SameText(parts.hasValue ? parts.name : u"", dataset);
}

// A checkbox has its state in the params of its object, other fields have their text between the
// two halves.
std::u16string TQXMMInsertTextContents::OldText() const {
  if (options.Has(mmHandleFORMCHECKBOX))
    return field.currentTxtObject ? field.currentTxtObject->Params() : u"";
  return field.startInspObject ? field.startInspObject->EmbeddedText() : u"";
}

// Saves the document's selection, not the text between the field's halves, so the wanted text must
// be selected before the call.
std::string TQXMMInsertTextContents::OldFormattedText() const {
  TMemoryStream text;
  document_.SaveSelectionToStream(text, {.formatName = u"RTF"});
  return std::string(text.Bytes());
}

// ---- Texts

void TQXMMInsertTextContents::HasValue(TQXMMInsertTextContentsReplaceMode mode) {
  replaceMode = mode;
  modified = true;
}

// The wide text wins over the bytes, which are read in codePage. A setter that fills one of them
// must therefore clear or replace the other.
std::u16string TQXMMInsertTextContents::GivenText() const {
  return wideText_.empty() ? QXMultiByteToString(codePage, bytes_) : wideText_;
}

std::u16string TQXMMInsertTextContents::StringValue() const {
  return replaceMode == qxconStringValue || replaceMode == qxconWideStringValue ? GivenText() : OldText();
}

// A field without any value counts as empty. A stream, an object or the params of a checkbox do
// not, whatever they hold.
bool TQXMMInsertTextContents::HasEmptyText() const {
  if (replaceMode == qxconStringValue || replaceMode == qxconWideStringValue)
    return bytes_.empty() && wideText_.empty();
  return replaceMode == qxconNoChange;
}

void TQXMMInsertTextContents::SetStringValue(std::string_view bytes) {
  bytes_ = bytes;
  wideText_.clear();
  HasValue(options.Has(mmHandleFORMCHECKBOX) ? qxconObjectParams : qxconStringValue);
}

void TQXMMInsertTextContents::SetStringValue(std::u16string_view text) {
  // The order matters, as the call clears wideText_. The bytes may lose letters that the system's
  // code page lacks, while the wide text keeps them.
  SetStringValue(ToSystem(text));
  wideText_ = text;
}

void TQXMMInsertTextContents::SetWideStringValue(std::u16string_view text) {
  wideText_ = text;
  bytes_.clear();
  HasValue(qxconWideStringValue);
}

// With a decimal comma, 1234.5 becomes "1234,50".
void TQXMMInsertTextContents::SetCurrencyValue(double value) {
  constexpr int kDecimals = 2, kDigitsOfADouble = 15;
  std::u16string text = FromUtf8(FormatFixed(value, kDecimals, kDigitsOfADouble));
  std::ranges::replace(text, u'.', HostFormat().decimalSeparator);
  SetStringValue(text);
  // SetStringValue chooses the params for a checkbox; an amount is set as text there too.
  HasValue(qxconStringValue);
}

// Takes a copy, so the caller may free its stream right after. The old stream is replaced once the
// copy is complete, and survives if reading throws.
void TQXMMInsertTextContents::LoadTextFromStream(TStream& source) {
  auto copy = std::make_unique<TMemoryStream>();
  copy->LoadFromStream(source);
  stream_ = std::move(copy);
  HasValue(qxconStream);
}

void TQXMMInsertTextContents::LoadTextFromFile(std::u16string_view fileName) {
  TFileStream file(fileName, FileMode::OpenRead);
  LoadTextFromStream(file);
}

void TQXMMInsertTextContents::LoadLinkedText(std::u16string_view fileName) {
  std::string answer;
  // No answer from the handler leads to the file itself. An empty answer is still an answer: the
  // file is not read and the value stays as it was.
  if (!AskForLinkedText(document_, nullptr, {}, fileName, answer)) return LoadTextFromFile(fileName);
  if (answer.empty()) return;
  TMemoryStream text(answer);
  LoadTextFromStream(text);
}

// ---- Objects

void TQXMMInsertTextContents::SetObj(std::unique_ptr<TQXObject> object) {
  // The other overload goes first, because it frees an object owned before; then this one is taken
  // over.
  SetObj(object.get());
  ownedObj_ = std::move(object);
}

void TQXMMInsertTextContents::SetObj(TQXObject* object) {
  // Setting the owned object again must not free it. Any other pointer ends the ownership, and
  // null takes the value back to no change.
  if (object != ownedObj_.get()) ownedObj_.reset();
  obj_ = object;
  HasValue(object ? qxconObject : qxconNoChange);
}

// The image in the field shows the new picture. A negative side keeps its length; for a file, two sides below
// -1 are the least that they may be. Copies of the text share the old picture, which therefore stays as it
// is.
bool TQXMMInsertTextContents::ReplaceImage(const std::function<bool(TQXTextObj&)>& load, int w, int h,
                                           bool fromFile) {
  TQXTextObj& image = *field.currentTxtObject;
  const bool atLeast = fromFile && w < -1 && h < -1;
  // The old sides are read before loading, which may change them. For a file with -200 by -100 and
  // an image of 150 by 300, the result is 200 by 300.
  if (w < 0) w = std::max(image.Width(), atLeast ? -w : 0);
  if (h < 0) h = std::max(image.Height(), atLeast ? -h : 0);
  const bool loaded = load(image);
  if (loaded && image.ObjRef()) {
    image.ObjRef()->ScaleWH(w, h, true);
    image.SetWidth(image.ObjRef()->WidthTW());
    image.SetHeight(image.ObjRef()->HeightTW());
  } else if (image.ObjRef()) {
    // If loading fails, the image gets an emptied copy of its own, so the old picture vanishes
    // here but not in texts that share it.
    image.SetObjRef(image.ObjRef()->CreateCopy(&document_))->Clear();
  }
  SetObj(field.currentObject = image.ObjRef());
  return loaded;
}

// The field may hold other objects too, such as the link of the record before.
TQXTextObj* TQXMMInsertTextContents::ShownImage() const {
  return IsPicture(field.currentTxtObject) ? field.currentTxtObject : nullptr;
}

void TQXMMInsertTextContents::PutPicture(std::unique_ptr<TQXObject> picture, int width, int height) {
  const TQXSize frame = field.ofTemplate.frame;
  // At least 1, as both are divisors below and a picture may have no size.
  const double across = std::max(picture->ContentsWidth(), 1), down = std::max(picture->ContentsHeight(), 1);
  double scale = 1;
  // A picture of 400 by 200 with width 100 and no height gets 100 by 50. If both are given, they
  // are taken as they are, even if that distorts it. With neither, a template frame of 200 by 200
  // makes it 200 by 100, and without a frame it keeps its size.
  if (width > 0 || height > 0)
    scale = width > 0 ? width / across : height / down;
  else if (frame.cx > 0 && frame.cy > 0)
    scale = std::min(frame.cx / across, frame.cy / down);
  picture->SetWidthTW(width > 0 ? width : std::max(Round(across * scale), 1));
  picture->SetHeightTW(height > 0 ? height : std::max(Round(down * scale), 1));
  TQXTextObj* shown = ShownImage();
  // With no image to show it, the picture stays owned here. Otherwise the text object takes it
  // over and obj_ merely points to it.
  if (!shown) return SetObj(std::move(picture));
  // Copies of the text share the old picture, which therefore stays as it is.
  shown->SetObjRef(std::move(picture));
  shown->SetWidth(shown->ObjRef()->WidthTW());
  shown->SetHeight(shown->ObjRef()->HeightTW());
  SetObj(field.currentObject = shown->ObjRef());
}

// An empty text is a value and replaces the old one, unlike no change, which leaves it standing.
void TQXMMInsertTextContents::SetEmpty() {
  SetStringValue(std::u16string_view());
}

// A negative side is that of the picture for a file, and counts without its sign for a stream.
bool TQXMMInsertTextContents::LoadImage(const std::function<bool(TQXTextObj&)>& load, int w, int h,
                                        bool fromFile) {
  if (fromFile) options.Remove(mmDeleteUntilFieldEnd);
  // From here on the two ways differ when loading fails: ReplaceImage empties the image that is
  // shown, whereas a failed load into the holder leaves the value untouched.
  if (field.currentTxtObject && field.currentTxtObject->IsImage()) return ReplaceImage(load, w, h, fromFile);
  TQXTextObj holder(qxobjImage);
  holder.SetDataCollection(&document_);
  if (!load(holder) || !holder.ObjRef()) return false;
  TQXObject& picture = *holder.ObjRef();
  // So -1 means the picture's own width for a file, while -300 means 300 for a stream.
  if (w < 0) w = fromFile ? picture.ContentsWidth() : -w;
  if (h < 0) h = fromFile ? picture.ContentsHeight() : -h;
  picture.ScaleWH(w, h, true);
  SetObj(&picture);
  return true;
}

bool TQXMMInsertTextContents::LoadImageFromFile(std::u16string_view fileName, int w, int h) {
  return LoadImage([&](TQXTextObj& object) { return object.LoadObjFromFile(fileName, &document_); }, w, h,
                   true);
}

bool TQXMMInsertTextContents::LoadLinkedImage(std::u16string_view fileName) {
  TQXTextObj answer(qxobjImage);
  answer.SetDataCollection(&document_);
  if (!AskForLinkedImage(document_, nullptr, {}, fileName, &answer)) return LoadImageFromFile(fileName);
  const auto take = [&](TQXTextObj& object) {
    // A handler that answers without a picture makes the load fail; the file is not tried then.
    // Sides of 0 pass by the rules for negative ones and reach ScaleWH unchanged.
    if (answer.ObjRef()) object.SetObjRef(answer.ObjRef());
    return answer.ObjRef() != nullptr;
  };
  return LoadImage(take, 0, 0, true);
}

bool TQXMMInsertTextContents::LoadImageFromStream(TStream& imageData, std::u16string_view fileExt, int w,
                                                  int h) {
  return LoadImage(
      [&](TQXTextObj& object) { return object.LoadObjFromStream(fileExt, &imageData, &document_); }, w, h,
      false);
}

TQXTextObj* TQXMMInsertTextContents::InputTextFieldName(std::u16string_view fieldName,
                                                        std::u16string_view fieldMask,
                                                        std::u16string_view fieldParams) {
  auto object = std::make_unique<TQXTextObj>(qxobjTextObject);
  object->SetName(fieldName);
  object->SetSource(fieldMask);
  object->SetParams(fieldParams);
  return PutFieldObject(*this, std::move(object));
}

// A checkbox that is there is changed in place. Otherwise a new one is put in and remembered as
// the current object, which is where GetBoolean looks.
void TQXMMInsertTextContents::SetBoolean(bool value, TQXMMBooleanConversion) {
  if (field.currentTxtObject && field.currentTxtObject->IsFORMCHECKBOX())
    QXSetFormCheckboxValue(field.currentTxtObject, value);
  else
    field.currentTxtObject = InputTextFieldName(QXTextFieldName(qxFormCheckbox), {}, value ? u"1" : u"0");
}

bool TQXMMInsertTextContents::GetBoolean(TQXMMBooleanConversion) const {
  return QXGetFormCheckboxValue(field.currentTxtObject);
}

}  // namespace vexa
