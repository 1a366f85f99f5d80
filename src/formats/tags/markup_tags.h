// Markup that is shown and edited as it is ("XMLTAGS", "HTMLTAGS", "xsd"): each tag is a code object with the
// tag's name, and its parameters as the source. Only "footnote" and "symbol" have a meaning.
//
// What is no element is a single object as well: "xml" for the declaration, "?name" for other instructions,
// "!--", "![CDATA[" and "!" for comments, sections and the document type, and "!text" for what stands in
// "script" and "style" of a web page. A reference to an entity that only the file itself knows is a field
// that shows it.
#pragma once

#include <string_view>
#include <unordered_map>

#include "wordproc/core/io/reader.h"
#include "wordproc/core/io/writer.h"

namespace vexa {

constexpr std::u16string_view kEntityFieldName = u"ENTITY";
constexpr std::u16string_view kRawTextName = u"!text";

class TQXHTMLTagReader : public TQXCustomTextReader {
 public:
  using TQXCustomTextReader::TQXCustomTextReader;
  void SetOptions(std::u16string_view format) override;
  TQXRTFDataBlock* Parse(TStream& stream) override;

 private:
  std::u16string Decoded(std::string_view bytes) const;
  void ReadText();
  void ReadEntity();
  void ReadTag();
  void AddElement(const TQXCustomHTMLTag& tag, std::u16string_view written);
  void ReadRawText(const TQXCustomHTMLTag& tag);
  void OpenFootnote();
  void CloseFootnote();

  std::unordered_map<std::u16string, std::vector<int>> openTags_;  // the numbers of the pairs, by name
  int footnoteDepth_ = 0;
  bool isXml_ = false;  // where scripts are markup, too
};

class TQXHTMLTagWriter : public TQXCustomTextWriter {
 public:
  explicit TQXHTMLTagWriter(TQXRTFDataCollectionBase& document);
  bool WriteChar(char16_t c) override;

 protected:
  bool WriteHeader() override;
  bool WriteParagraphEnd(TParagraph& par, TQXParagraphType type, bool needEnd) override;
  bool WriteObject(TQXTextObj& textObj, TParagraph& par, int pos) override;

 private:
  bool WriteMarkup(std::u16string_view text);
  bool WriteCode(const TQXTextObj& code, const TParagraph& par);
  bool WriteFootnote(const TQXTextObj& mark);

  bool firstCode_ = true;
  bool dropParagraphEnd_ = false;
  char16_t highHalf_ = 0;
};

void StartMarkupTags();

}  // namespace vexa
