// One tag of HTML, XML or the native format, read leniently:
//
//   <name a="1" b='2' c=3 d e=[[ text [[with]] brackets ]]>    </name>    <name/>    <?name a="1"?>
//   <!-- comment -->    <![CDATA[ text ]]>    <![if ...]>    <!DOCTYPE ...>
//
// What is no tag has the type qxXMLUndefined and stays in the input; the caller takes its "<" as text. Names
// of parameters are kept and looked up in lower case.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "platform/properties/string_list.h"
#include "wordproc/core/fwd.h"

namespace vexa {

enum TQXCustomHTMLTagTyp : uint8_t {
  qxXMLUndefined,
  qxXMLClosedTag,
  qxXMLOpeningTag,
  qxXMLClosingTag,
  qxXMLStyleSheet,
  qxXMLParams,
  qxXMLComment,
  qxXMLDocType,
  qxXMLStartFragment,
  qxXMLEndFragment,
  qxXMLCDATA,
};

// Comments of a page end as browsers end them; see page_comments.h.
enum class TagsOf { Xml, Page };

class TQXCustomHTMLTag {
 public:
  struct Param {
    std::u16string name, value;
  };
  struct Measure {
    double value = 0;
    std::u16string unit;
  };

  TQXCustomHTMLTag() = default;
  TQXCustomHTMLTag(std::u16string_view name, TQXCustomHTMLTagTyp typ);
  // The reader stands behind the "<".
  static TQXCustomHTMLTag ReadCreate(TQXCustomTextReader& source, TagsOf kind = TagsOf::Xml);

  const std::u16string& Name() const { return name_; }
  const std::u16string& LowercaseName() const { return lowercaseName_; }
  bool NameEqual(std::u16string_view lowercaseName) const { return lowercaseName_ == lowercaseName; }
  void SetName(std::u16string_view name);
  TQXCustomHTMLTagTyp Typ() const { return typ_; }
  void SetTyp(TQXCustomHTMLTagTyp typ) { typ_ = typ; }
  const std::u16string& Text() const { return text_; }  // of a comment, a CDATA section or a document type
  // Prefixes with their namespaces, when the reader expects prefixes.
  const std::vector<Param>& NamespacesDeclared() const { return namespaces_; }

  const std::vector<Param>& Params() const { return params_; }
  int ParamCount() const { return static_cast<int>(params_.size()); }
  int ParamIndex(std::u16string_view name) const;  // -1 when absent
  bool HasParam(std::u16string_view name) const { return ParamIndex(name) >= 0; }
  const std::u16string& ParamName(int index) const { return params_.at(index).name; }
  std::u16string GetParam(int index) const;  // name=value
  std::u16string GetDelimitedText(char16_t delimiter) const;
  void AddParam(std::u16string_view name, std::u16string_view value);

  std::u16string ParamString(std::u16string_view name, std::u16string_view fallback = {}) const;  // unquoted
  std::u16string ParamStringValue(int index) const;                            // unquoted twice; empty for -1
  int ParamValue(std::u16string_view name, int fallback) const;                // "12px" is 12, "$1F" is 31
  int ParamValue(int index, int fallback) const;                               // only a plain number
  Measure ParamValueF(std::u16string_view name, double fallback) const;        // "1.25in"; no sign
  bool ParamEqual(std::u16string_view name, std::u16string_view value) const;  // in any letter case
  bool ParamEqualsTrue(std::u16string_view name) const;
  bool ParamEqualsFalse(std::u16string_view name) const;
  // The place of the value among those behind the offset. 0, or an Error on request, when it is not there.
  int ParamStringInArray(std::u16string_view name, std::span<const std::u16string_view> values,
                         bool exceptionIfNotFound, int offset = 0) const;
  // With the characters that entities and, unless ignored, "%20" stand for.
  std::u16string NormalizedParamString(std::u16string_view name, std::u16string_view fallback = {},
                                       bool ignorePercentSigns = false) const;
  std::string NormalizedParamUTF8String(std::u16string_view name, std::u16string_view fallback = {},
                                        bool ignorePercentSigns = false) const;

  void AssignParamsTo(TStringList& lines) const;  // name=value, or the text of a CDATA section
  void AddExtraParamToObject(std::u16string_view name, TQXTextObj& textObj) const;

  // For a reader to note where an opening tag began.
  TParagraph* savedPar = nullptr;
  int savedLevel = 0;

 private:
  class Parser;

  std::u16string name_, lowercaseName_, text_;
  TQXCustomHTMLTagTyp typ_ = qxXMLUndefined;
  std::vector<Param> params_, namespaces_;
};

}  // namespace vexa
