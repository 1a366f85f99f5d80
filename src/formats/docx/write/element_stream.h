// One XML part while it is put together, in UTF-8. Elements that are given by their kind get the prefix "w:".
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "formats/docx/vocabulary.h"
#include "platform/zip/zip_archive.h"

namespace vexa {

// For contents and for values between either kind of quotes. What XML cannot hold is dropped.
std::string QXDOCXXMLEncode(std::u16string_view text);

// The attributes of an element, with the prefix "w:":  WAttributes("w", 108)("type", "dxa")
class WAttributes {
 public:
  WAttributes() = default;
  template <class Value>
  WAttributes(std::string_view name, const Value& value) {
    (*this)(name, value);
  }
  WAttributes& operator()(std::string_view name, std::string_view word);  // as it is
  WAttributes& operator()(std::string_view name, std::u16string_view text) {
    return (*this)(name, QXDOCXXMLEncode(text));
  }
  WAttributes& operator()(std::string_view name, int64_t number);
  // These have the prefix "qx:". The second is left out where the format's own value says the same.
  WAttributes& Own(std::string_view name, int value);
  WAttributes& Own(std::string_view name, std::u16string_view text);
  WAttributes& Exact(std::string_view name, int value, int rounded) {
    return value != rounded ? Own(name, value) : *this;
  }

  bool Empty() const { return text_.empty(); }
  operator std::string_view() const { return text_; }

 private:
  std::string text_;
};

class TQXDOCXWriterOut : public ZipEntryStream {
 public:
  void WriteString(std::string_view markup) { WriteText(markup); }
  void WriteTranslatedString(std::u16string_view text) { WriteText(QXDOCXXMLEncode(text)); }
  void WriteHexString(std::string_view bytes);  // lower case

  // Each attribute begins with a blank. Both throw where the tree would break.
  void OpenWTag(TQXDOCXItemType tag, std::string_view attributes = {});
  void CloseWTag(TQXDOCXItemType tag);
  // For a list of properties: nothing is left of it when it has stayed empty.
  template <class Body>
  void WriteIfFilled(TQXDOCXItemType tag, Body body) {
    const int64_t before = Size();
    OpenWTag(tag);
    const int64_t opened = Size();
    body();
    const bool empty = Size() == opened;
    CloseWTag(tag);
    if (empty) SetSize(before);
  }
  bool HasOpenTag(TQXDOCXItemType tag) const;
  TQXDOCXItemType Innermost() const { return open_.empty() ? qxdocx_UNDEFINED : open_.back(); }
  size_t Depth() const { return open_.size(); }
  void CloseDownTo(size_t depth);

  // Empty elements.
  void WriteProperty(TQXDOCXItemType tag, std::string_view attributes = {}) {
    WriteTag(tag, attributes, "/>");
  }
  void WriteProperty(std::string_view name, std::string_view attributes);  // one without a kind
  template <class Value>
  void WriteValue(TQXDOCXItemType tag, const Value& value) {
    WriteProperty(tag, WAttributes("val", value));
  }
  void WritePropertyDXA(TQXDOCXItemType tag, int twips) {
    WriteProperty(tag, WAttributes("w", twips)("type", "dxa"));
  }
  void WriteSwitch(TQXDOCXItemType tag, bool on) { WriteProperty(tag, on ? "" : R"( w:val="0")"); }

 private:
  void WriteTag(TQXDOCXItemType tag, std::string_view attributes, std::string_view end);

  std::vector<TQXDOCXItemType> open_;
  std::string tag_;
};

}  // namespace vexa
