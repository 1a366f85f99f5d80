#include "formats/docx/write/element_stream.h"

#include <algorithm>

#include "formats/xml/xml_escape.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

constexpr size_t kMostOpenTags = 301;

}  // namespace

std::string QXDOCXXMLEncode(std::u16string_view text) {
  std::u16string encoded;
  encoded.reserve(text.size());
  for (const char16_t c : text) AppendXmlEscaped(encoded, c, XmlQuotes::ByName);
  return ToUtf8(encoded);
}

WAttributes& WAttributes::operator()(std::string_view name, std::string_view word) {
  text_.append(" w:").append(name).append("=\"").append(word) += '"';
  return *this;
}

WAttributes& WAttributes::operator()(std::string_view name, int64_t number) {
  return (*this)(name, IntToStr(number));
}

WAttributes& WAttributes::Own(std::string_view name, int value) {
  text_.append(" qx:").append(name).append("=\"").append(IntToStr(value)) += '"';
  return *this;
}

WAttributes& WAttributes::Own(std::string_view name, std::u16string_view text) {
  text_.append(" qx:").append(name).append("=\"").append(QXDOCXXMLEncode(text)) += '"';
  return *this;
}

void TQXDOCXWriterOut::WriteProperty(std::string_view name, std::string_view attributes) {
  WriteString(tag_.assign("<w:").append(name).append(attributes).append("/>"));
}

void TQXDOCXWriterOut::WriteHexString(std::string_view bytes) {
  constexpr std::string_view kDigits = "0123456789abcdef";
  std::string digits;
  for (const uint8_t byte : bytes) digits += {kDigits[byte >> 4], kDigits[byte & 15]};
  WriteString(digits);
}

void TQXDOCXWriterOut::WriteTag(TQXDOCXItemType tag, std::string_view attributes, std::string_view end) {
  WriteString(tag_.assign("<w:").append(QXDOCXItemNames[tag]).append(attributes).append(end));
}

void TQXDOCXWriterOut::OpenWTag(TQXDOCXItemType tag, std::string_view attributes) {
  if (open_.size() == kMostOpenTags) throw Error("Tag nesting too deep");
  open_.push_back(tag);
  WriteTag(tag, attributes, ">");
}

void TQXDOCXWriterOut::CloseWTag(TQXDOCXItemType tag) {
  if (open_.empty()) throw Error("No tag is open");
  if (open_.back() != tag)
    throw Error("Tag mismatch, expected " + std::string(QXDOCXItemNames[open_.back()]) + ", got " +
                std::string(QXDOCXItemNames[tag]));
  open_.pop_back();
  WriteString(tag_.assign("</w:").append(QXDOCXItemNames[tag]).append(">"));
}

bool TQXDOCXWriterOut::HasOpenTag(TQXDOCXItemType tag) const {
  return std::ranges::find(open_, tag) != open_.end();
}

void TQXDOCXWriterOut::CloseDownTo(size_t depth) {
  while (open_.size() > depth) CloseWTag(open_.back());
}

}  // namespace vexa
