// What reading and writing share: the document, its encoding and its open tags.
#include "formats/xml/xml_interface.h"

#include "platform/runtime/restored.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {

// Copies by writing the other document and parsing it again, so the target goes through a normal
// load with its events. Sources of another class are left to the base class.
void TQXXMLInterfaceData::Assign(const TPersistent* source) {
  auto* data = dynamic_cast<const TQXXMLInterfaceData*>(source);
  if (!data) return TPersistent::Assign(source);
  TMemoryStream document;
  data->WriteData(document);
  // Loading starts at the current position, which is at the end after writing.
  document.SetPosition(0);
  ReadData(document);
}

void TQXXMLInterfaceData::ReadData(TStream& stream) {
  owner_.LoadFromStream(stream);
}
void TQXXMLInterfaceData::WriteData(TStream& stream) const {
  owner_.SaveToStream(stream);
}

TQXCustomXMLInterface::TQXCustomXMLInterface(TComponent* owner) : TComponent(owner) {
  ignoredTags_.SetSorted(true);
  tagsToReadAsClosed_.SetSorted(true);
}

void TQXCustomXMLInterface::Clear() {
  // Encoding name and flag are reset together, because Decode and Encode look only at the flag.
  styleSheets_.clear();
  encoding_ = "windows-1252";
  utf8_ = false;
}

std::u16string TQXCustomXMLInterface::Decode(std::string_view bytes) const {
  return utf8_ ? FromUtf8(bytes) : FromSystem(bytes);
}

std::string TQXCustomXMLInterface::Encode(std::u16string_view text) const {
  return utf8_ ? ToUtf8(text) : ToSystem(text);
}

void TQXCustomXMLInterface::LoadFromStream(TStream& stream) {
  memoryStream_ = std::make_unique<TMemoryStream>();
  // Only the rest from the current position is read; a position beyond the end counts as no data.
  memoryStream_->SetSize(std::max<int64_t>(stream.Size() - stream.Position(), 0));
  stream.ReadBuffer(memoryStream_->Memory(), memoryStream_->Size());
  LoadFromStream();
}

void TQXCustomXMLInterface::LoadFromStream() {
  // A nested read must leave the tags of the outer one open.
  if (inReadSubXML_ == 0) PopTags("$ALL$");
  try {
    ParseXML();
  } catch (...) {
    // The loaded event also comes after a failed parse, before the error goes on to the caller.
    DoLoaded();
    throw;
  }
  DoLoaded();
}

void TQXCustomXMLInterface::LoadFromFile(std::u16string_view fileName) {
  TFileStream file(fileName, FileMode::OpenRead);
  LoadFromStream(file);
}

void TQXCustomXMLInterface::SetAsString(std::string_view document) {
  memoryStream_ = std::make_unique<TMemoryStream>(document);
  LoadFromStream();
}

// An empty name and "$ALL$" are no tag names but orders for PopTags, so they pass even when
// nothing is open.
bool TQXCustomXMLInterface::IsTagOpen(std::string_view name) {
  return name.empty() || name == "$ALL$" || tags_.Holds(name);
}

TQXXMLInterfaceStack TQXCustomXMLInterface::PopTag() {
  TQXXMLInterfaceStack entry = tags_.Pop();
  // The entry has already left the stack when its bytes are handed over for release.
  if (!entry.Data.empty()) DoFreeStackData(entry);
  return entry;
}

void TQXCustomXMLInterface::PopTags(std::string_view name) {
  if (!IsTagOpen(name)) return;
  bool all = name == "$ALL$";
  // With a, b and c open, "b" closes c and then b, an empty name closes only c, and "$ALL$" closes
  // all three. A name that is not open never gets here, so a stray end tag closes nothing.
  for (bool found = false; !found && Depth() > 0;) {
    const TQXXMLInterfaceStack closed = PopTag();
    found = !all && (name.empty() || SameText(closed.Tag, name));
  }
}

void TQXCustomXMLInterface::SetObjectStack(TObject* object) {
  if (TQXXMLInterfaceStack* top = tags_.Top()) top->Obj = object;
}

void TQXCustomXMLInterface::SetDataSize(int size) {
  // Open entries carry bytes of the present size, so it can change only while the stack is empty.
  // Negative sizes are ignored.
  if (Depth() > 0) throw Error("Stack currently in use!");
  if (size >= 0) dataSize_ = size;
}

void TQXCustomXMLInterface::DoReadCDATA(std::string_view bytes) {
  if (OnReadCDATA) OnReadCDATA(*this, bytes);
}

// The handler gets the owning pointer by reference and can therefore take the attributes over.
void TQXCustomXMLInterface::DoStartTag(std::string_view tagName, std::unique_ptr<TQXXMLParams>& params,
                                       bool isClosed) {
  if (OnStartTag) OnStartTag(*this, tagName, params, isClosed);
}

void TQXCustomXMLInterface::DoEndTag(std::string_view tagName) {
  if (OnEndTag) OnEndTag(*this, tagName);
}

void TQXCustomXMLInterface::DoComment(std::string_view text) {
  if (OnComment) OnComment(*this, text);
}

void TQXCustomXMLInterface::DoText(std::string_view text) {
  if (OnText) OnText(*this, text);
}

void TQXCustomXMLInterface::DoError(TQXXMLError error) {
  if (OnError) OnError(*this, error, posInData_);
}

void TQXCustomXMLInterface::DoLoaded() {
  if (OnLoaded) OnLoaded(*this);
}

}  // namespace vexa
