// Writes a document as XML text (xml_text.h). Every element goes through one stack, so that tags nest
// wherever lists, links and fields start and end.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "formats/xmltext/start_tag.h"
#include "wordproc/core/io/writer.h"

namespace vexa {

// Set by the option words of the same names.
struct QXXMLWriteOptions {
  bool useFontID = false;  // needs an installed font map
  bool usePTag = false, noTextTag = false, writeListType = false;
};

class TQXTextWriterXML : public TQXCustomTextWriter {
 public:
  explicit TQXTextWriterXML(TQXRTFDataCollectionBase& document);
  void SetOptions(std::u16string_view format) override;

  QXXMLWriteOptions xmlOpt;

 protected:
  bool WriteHeader() override;
  bool WriteFooter() override;
  bool WriteTable(TParagraph& table, bool start) override;
  bool WriteRow(TParagraph& row, bool start) override;
  bool WriteCell(TParagraph& cell, bool start) override;
  bool WriteParagraphStart(TParagraph& par, TQXParagraphType type) override;
  bool WriteParagraphEnd(TParagraph& par, TQXParagraphType type, bool needEnd) override;
  bool WriteLevelEnd(TParagraph& par) override;
  bool WriteParText(TParagraph& par, int first, int last, uint32_t index) override;
  bool WriteObject(TQXTextObj& textObj, TParagraph& par, int pos) override;

 private:
  enum class Kind : uint8_t {
    Text,  // the body or a footnote
    Table,
    RowGroup,
    Row,
    Cell,
    Item,
    List,
    ListItem,
    Paragraph,
    LongField,  // one over several paragraphs
    Pair,
    Run,
  };
  struct OpenElement {
    Kind kind;
    std::u16string name;
    const TObject* source;  // the paragraph, the style of a list or the closing half of a field
    int nextNumber = 0;     // of a list
  };
  // A link, bookmark, span or field between its halves. It is closed and opened again with the paragraphs.
  struct TQXTextWriterXMLOpenObj {
    const TQXTextObj* startObj;
    xmltext::StartTag tag;
    bool written = false;
    bool ended = false;  // waits for the end of a link or field inside it
  };

  // ---- Elements, paragraphs and tables (text_writer.cpp)
  void WriteMarkup(std::u16string_view markup);
  void Open(Kind kind, const xmltext::StartTag& tag, const TObject* source = nullptr);
  void CloseInnermost();
  bool InnermostIs(Kind kind) const { return !open_.empty() && open_.back().kind == kind; }
  void CloseIf(Kind kind);
  const OpenElement* FindOpen(Kind kind) const;  // in the same text
  void CloseThrough(Kind kind, const TObject* source);
  void EndParagraph();
  void EndBlocks();
  void OpenList(const TQXTextStyle& numbering, int number);
  void StartParagraph(const TParagraph& par);
  void StartItem(const TParagraph& par);
  xmltext::StartTag PlainParagraphTag(const TParagraph& par) const;
  void OpenRun(uint32_t index, const TParagraph& par);
  void CloseRun();

  // ---- Objects (text_writer_objects.cpp)
  void SuspendPairs();
  void ResumePairs();
  void OpenPair(const TQXTextObj& object, xmltext::StartTag tag);
  void ClosePair(const TQXTextObj& closing);
  void OpenField(const TQXTextObj& field, TParagraph& par, int pos);
  void WriteFootnote(const TQXTextObj& mark);
  std::optional<xmltext::StartTag> SingleObjectTag(TQXTextObj& object);
  std::optional<xmltext::StartTag> ImageTag(TQXTextObj& image);

  std::vector<OpenElement> open_;
  std::vector<TQXTextWriterXMLOpenObj> pairs_;  // the outermost first
  uint32_t runAttr_ = kNoCharAttr;
};

}  // namespace vexa
