// Reads HTML, and on request BBCode. A constant table says what each tag is for (elements.h), and one Reading
// turns tags and text into a document (reading.h). How each tag looks is answered by one class (cascade.h).
//
// Read are paragraphs, headings, divisions, lists, tables, fonts and character styles, links, images, rules,
// style attributes and style sheets whose selectors name tags, classes and ids (selectors.h), and tags of our
// own for fields, text boxes, tabs, pages and sections. Not read are floats and positions, forms and frames.
// What stands in a table outside its cells is shown before it. Scripts are kept as variables and never run.
//
// Nothing is refused: open elements are closed, tables are repaired, and what nests too deep stays on the
// deepest level.
#pragma once

#include <optional>

#include "wordproc/core/io/reader.h"

namespace vexa {
namespace html {

class Reading;

// Set by the option words of the same names.
struct ReadOptions {
  bool useBBCodes = false;
  bool useCR = false, use2CR = false;  // one carriage return, or two in a row, end a paragraph
  bool ignoreHTML = false;             // "<" is text
  bool keepText = false;               // a plain text: so are "&", blanks and line ends
  bool doNotSetHTMLParState = false;   // empty paragraphs are not hidden
  bool spanObjects = false;            // spans become pairs of objects in place of character attributes
  bool ignoreSpan = false, ignoreEmptySpan = false;
  bool onlyInBodyTag = false;
};

}  // namespace html

enum TQXHTMLReaderExMode : uint8_t { qxhtmReadTitleAnywhere, qxhtmDontExpectBookmarkPair };
using TQXHTMLReaderExModes = Set<TQXHTMLReaderExMode>;

class TQXHTMLReader : public TQXCustomTextReader {
 public:
  using TQXCustomTextReader::TQXCustomTextReader;

  static bool UseForContents(const InputHead& head);
  void SetOptions(std::u16string_view format) override;
  TQXRTFDataBlock* Parse(TStream& stream) override;

  html::ReadOptions htmlOpt;
  TQXHTMLReaderExModes ModesEx;

 protected:
  // Given what stands between "[" and "]", changes the attributes or answers a tag. False for an unknown
  // code.
  virtual bool ProcessBBCode(std::u16string_view code, std::optional<TQXCustomHTMLTag>& tag);

 private:
  friend class html::Reading;
};

void StartHtmlReader();

}  // namespace vexa
