// Reads a DOCX package: a ZIP archive of XML parts that name each other through relationships.
//
//   [Content_Types].xml -> word/document.xml -> numbering, styles, settings        read before the text
//                                            -> headers, footers, notes            read behind it
//                                            -> pictures, diagrams, inserted files where they stand
//                       -> title, author and the other properties
//
// Not read: the place of tables that float, comments, deleted text, charts and shapes without text. Formulas
// and diagrams arrive as their text, endnotes as footnotes, old-style text boxes as paragraphs of the text.
// An inserted file (altChunk) that cannot be read is reported.
//
// A package that is encrypted, damaged or without a main part raises an Error.
#pragma once

#include "platform/runtime/unfolding.h"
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
  bool standsInPackage_ = false;    // and may hold no other file
  Unfolding* unfolding_ = nullptr;  // of the package that this one is inserted in
};

void StartDocxReader();

}  // namespace vexa
