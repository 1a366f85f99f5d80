// Reads XML text (xml_text.h). Characters count only inside paragraphs and cells. A fault in the structure
// ends the reading; what was read stays, and the reader reports the error.
#pragma once

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "formats/xmltext/xml_text.h"
#include "wordproc/core/io/reader.h"
#include "wordproc/core/io/tag_parser.h"

namespace vexa {

class TQXTextReaderXML : public TQXCustomTextReader {
 public:
  using TQXCustomTextReader::TQXCustomTextReader;
  void SetOptions(std::u16string_view format) override;
  TQXRTFDataBlock* Parse(TStream& stream) override;

 private:
  using Tag = TQXCustomHTMLTag;
  using Element = xmltext::Element;

  // A table, row, cell or item, whose children are being read.
  struct Container {
    Element element;
    TParagraph* par;
    bool border = false;                   // of a table
    Element rowGroup = Element::BodyRows;  // likewise
    bool unused = true;                    // of a cell, which is its own first paragraph: that is still free
  };
  struct OpenObject {
    std::u16string element;
    TQXTextObj* object;  // nullptr outside paragraphs
  };
  struct List {
    int style = 0;
    bool numbered = false;
    int items = 0;
    bool counts = false;     // the layout goes on from the item before
    bool setsNumber = true;  // the open item states its number, since the layout does not count on
  };
  // The body or a footnote.
  struct Flow {
    TQXRTFDataBlock* block = nullptr;
    std::vector<Container> containers = {};
    TParagraph* text = nullptr;      // takes characters
    bool begunByText = false;        // without an element of its own
    TParagraph* lastText = nullptr;  // takes closing halves when "text" has ended
    std::vector<OpenObject> openObjects = {};
    TQXTextObj* field = nullptr;
    std::vector<List> lists = {};
    bool pendingListItem = false;
    uint32_t charAttr = 0;  // while a footnote is read
  };
  // What becomes of text that stands directly in an element.
  enum class TextIn : uint8_t {
    Dropped,
    Taken,   // as far as a paragraph is open
    Begins,  // a paragraph, if none is open
  };
  struct State {
    std::vector<TextIn> open;  // for each open tag
    bool inBody = false;       // a fragment has none, and may leave its elements open
    Element lastOpened = Element::Unknown;
    std::vector<Flow> outerFlows;
    std::unordered_map<std::u16string, int> styles;
    int lastFootnote = 0;
    bool droppedText = false;
  };

  // ---- Characters and tags (text_reader.cpp)
  void ChooseEncoding();
  void UseCharset(std::u16string_view charset);
  void ReadAll();
  TextIn TextHere() const { return state_.open.empty() ? TextIn::Dropped : state_.open.back(); }
  bool InText() const { return flow_.text && TextHere() != TextIn::Dropped; }
  std::u16string Decoded(std::u16string_view units) const;
  std::u16string Param(const Tag& tag, std::u16string_view name) const;
  void Print(std::u16string_view text);
  void ReadCharacters(int first);
  void ReadEntity();
  void ReadTag();
  bool ControlFollows();
  void EmptyTag(const Tag& tag, Element element);
  TextIn OpeningTag(const Tag& tag, Element element);
  void ClosingTag(const Tag& tag, Element element);
  void SetFont(const Tag& tag);

  // ---- Paragraphs, lists and tables (text_reader_blocks.cpp)
  bool Inside(Element element) const {
    return !flow_.containers.empty() && flow_.containers.back().element == element;
  }
  TParagraph& AddParagraph();
  TParagraph& AddBlock();
  TParagraph& AddTextBlock();
  void NeedText();
  void StartText(TParagraph& par);
  void SetBaseStyle(TParagraph& par, const std::u16string& name);
  void ReadNewParProps(TParagraph& par, const Tag& tag);
  void OpenParagraph(const Tag& tag);
  void OpenItem(const Tag& tag, std::u16string_view name);
  void OpenList(const Tag& tag, Element element);
  void OpenListItem();
  void ApplyNumbering(TParagraph& par) const;
  void OpenTable(const Tag& tag);
  void OpenRow(const Tag& tag);
  void OpenCell(const Tag& tag);
  void CloseInnermostContainer();
  void CloseContainer(Element element);
  void OpenFootnote();
  void CloseFootnote();
  void FinishFlow();

  // ---- Objects (text_reader_objects.cpp)
  TQXTextObj* AddObject(TQXTextObjType type, std::u16string_view name, std::u16string_view source = {},
                        ObjectHalf half = ObjectHalf::Single);
  void AddClosingHalf(TQXTextObj& opening);
  void AddSingleObject(const Tag& tag, Element element);
  void AddImage(const Tag& tag);
  std::u16string ParamList(const Tag& tag, std::initializer_list<std::u16string_view> except) const;
  void OpenSpan(const Tag& tag);
  void OpenAnchor(const Tag& tag);
  void CloseObjects(size_t staying);
  void CloseObject(const Tag& tag, Element element);
  TQXTextObj* AddField(const Tag& tag, std::u16string_view fallbackText);

  State state_;
  Flow flow_;
};

}  // namespace vexa
