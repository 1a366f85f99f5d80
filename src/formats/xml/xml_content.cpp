// The content of a node as text and numbers, and the node as XML.

#include "formats/xml/xml_tree.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {

// A node outside a tree has no document encoding and is treated as text of the system code page.
bool TQXXMLOneLevel::UTF8() const {
  return ownerTree_ && ownerTree_->UTF8();
}

std::u16string TQXXMLOneLevel::Decode(std::string_view bytes) const {
  return UTF8() ? FromUtf8(bytes) : FromSystem(bytes);
}

std::string TQXXMLOneLevel::Encode(std::u16string_view text) const {
  return UTF8() ? ToUtf8(text) : ToSystem(text);
}

// --- Unicode

std::u16string TQXXMLOneLevel::DecodeContent() const {
  // The content can be UTF-8 in a document that is not, so its own flag goes before the document's
  // encoding.
  return contentIsUTF8_ ? FromUtf8(content_) : Decode(content_);
}

std::u16string TQXXMLOneLevel::ContentW() const {
  std::u16string text = DecodeContent();
  // Only CDATA sections count as part of this node's text, each with the text that follows it.
  // Content "a", a section "b" and "c" behind it give "abc"; other child elements are skipped.
  for (const auto& child : children_)
    if (child->IsCDATA()) (text += child->ContentW()) += Decode(child->textAfter_);
  return text;
}

void TQXXMLOneLevel::SetContentW(std::u16string_view text) {
  // UTF-8 keeps characters that the document's code page may lack. The flag must change along with
  // the bytes, or DecodeContent would read them in the wrong encoding.
  content_ = ToUtf8(text);
  contentIsUTF8_ = true;
}

// Each level appends to the same string, a node's own content before that of its children.
void TQXXMLOneLevel::AppendContentText(std::u16string& text) const {
  text += DecodeContent();
  for (const auto& child : children_) child->AppendContentText(text);
}

std::u16string TQXXMLOneLevel::ContentText() const {
  std::u16string text;
  AppendContentText(text);
  return text;
}

void TQXXMLOneLevel::SetContentText(std::u16string_view text) {
  // Old children must go first, or their text would still be part of ContentText.
  ClearSubelements();
  TQXXMLOneLevel* section = AppendTag("CDATA");
  section->SetIsCDATA(true);
  section->SetContentW(text);
}

std::u16string TQXXMLOneLevel::ContentTextOfElement(std::string_view lowerCaseName) const {
  // Looks at direct children only, and the first match decides even if its text is empty.
  for (const auto& child : children_)
    if (child->NameEqual(lowerCaseName)) return child->ContentText();
  return {};
}

// --- numbers

int32_t TQXXMLOneLevel::ContentI() const {
  return StrToIntDef(content_, 0);
}
void TQXXMLOneLevel::SetContentI(int32_t value) {
  content_ = IntToStr(value);
}
double TQXXMLOneLevel::ContentF() const {
  return ParseFloat(content_).value_or(0);
}
void TQXXMLOneLevel::SetContentF(double value) {
  content_ = FormatGeneral(value, kXMLFloatDigits);
}

// --- values, which stand in an attribute or in the content

int32_t TQXXMLOneLevel::GetEValue(std::string_view tagName, int32_t defaultValue) const {
  const TQXXMLOneLevel* element = tagName.empty() ? this : Find(tagName);
  if (!element) return defaultValue;
  // The attribute wins over the content as soon as it exists; if it is empty, the default is
  // returned. The two are also read differently: an attribute "12px" gives 12, while the content
  // goes to StrToIntDef as a whole.
  return element->HasParam("value") ? element->ParamValueDef("value", defaultValue)
                                    : StrToIntDef(element->content_, defaultValue);
}

std::string TQXXMLOneLevel::GetSValue(std::string_view tagName) const {
  const TQXXMLOneLevel* element = tagName.empty() ? this : Find(tagName);
  if (!element) return {};
  return element->HasParam("value") ? element->GetParamValue("value") : element->content_;
}

void TQXXMLOneLevel::SetEValue(std::string_view tagName, int32_t value) {
  SetSValue(tagName, IntToStr(value));
}

// Writes the attribute, never the content, and since the getters look at the attribute first, they
// find the new value. An empty tag name means this node.
void TQXXMLOneLevel::SetSValue(std::string_view tagName, std::string_view value) {
  (tagName.empty() ? this : AppendTagIfNeeded(tagName))->SetParamValue("value", value);
}

// --- the node as text

std::string TQXXMLOneLevel::ColonText() const {
  // Children "a" and "b" give "a";"b" with the quotes; text nodes are left out.
  std::string text;
  for (const auto& child : children_)
    if (!child->isText_) text += (text.empty() ? "\"" : ";\"") + child->name_ + "\"";
  return text;
}

std::string TQXXMLOneLevel::CommaText() const {
  std::string text;
  for (const auto& child : children_)
    if (!child->isText_) text += (text.empty() ? "" : ", ") + child->name_;
  return text;
}

// Without a tree nothing is written, so the result is empty.
std::string TQXXMLOneLevel::AsString() {
  TMemoryStream document;
  SaveToStream(document, false);
  return std::string(document.Bytes());
}

std::string TQXXMLOneLevel::ContentsAsString() {
  return ownerTree_ ? ownerTree_->ContentsOf(*this) : std::string();
}

void TQXXMLOneLevel::SaveToStream(TStream& stream, bool withPath) {
  if (ownerTree_) ownerTree_->SaveNode(*this, withPath, stream);
}

void TQXXMLOneLevel::SaveToFile(std::u16string_view fileName, bool withPath) {
  // The document is complete in memory before the file is touched, so an exception while writing
  // the markup leaves an existing file as it was.
  TMemoryStream document;
  SaveToStream(document, withPath);
  document.SaveToFile(fileName);
}

// Without a handler the update may go ahead; a handler can refuse it by answering false.
bool TQXXMLOneLevel::BeginUpdate() const {
  return !ownerTree_ || !ownerTree_->OnBeginUpdate || ownerTree_->OnBeginUpdate(*ownerTree_);
}

void TQXXMLOneLevel::EndUpdate() const {
  if (ownerTree_ && ownerTree_->OnEndUpdate) ownerTree_->OnEndUpdate(*ownerTree_);
}

}  // namespace vexa
