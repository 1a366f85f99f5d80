// Reads a DOCX package: a ZIP archive of XML parts that name each other through relationships.
//
//   [Content_Types].xml -> word/document.xml -> numbering, styles, settings        read before the text
//                                            -> headers, footers, footnotes        read behind it
//                                            -> pictures                           where they stand
//                       -> title, author and the other properties
//
// Not read: character and table styles, themes, a table's position and default cell margins, links that
// are elements and not fields, endnotes, comments, deleted text, charts, diagrams and shapes without text.
// Formulas arrive as their characters, old-style text boxes as paragraphs of the text. An inserted file
// (altChunk) is left out and reported.
//
// A package that is encrypted, damaged or without a main part raises an Error.
#pragma once

#include "wordproc/core/io/reader.h"

namespace vexa {

namespace docx {
class Reading;
}

class TQXDOCXReader : public TQXCustomTextReader {
 public:
  using TQXCustomTextReader::TQXCustomTextReader;
  TQXRTFDataBlock* Parse(TStream& stream) override;

 private:
  friend class docx::Reading;
};

void StartDocxReader();
void StopDocxReader();

}  // namespace vexa
