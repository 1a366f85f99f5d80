// Reads RTF. The scanner splits the input into tokens (scanner.h), a constant table says what each control
// word is for (control_words.h), and one Reading turns them into a document (reading.h).
//
// Read are fonts, colours, styles, lists, paragraphs, tables with nested ones, sections, columns, headers and
// footers, footnotes, fields, bookmarks, pictures, text boxes and the document's information. Not read are
// frames, drawn shapes, table styles, revision marks, comments and the data of OLE objects, whose pictures
// stand for them.
//
// Wrong input is repaired or passed over. Input that ends inside a group or nests without end is a
// ReadingError; the text before that place stays.
#pragma once

#include "wordproc/core/io/reader.h"

namespace vexa {

namespace rtf {

class Reading;

// Set by the option words of the same names.
struct ReadOptions {
  bool ignoreRowMerge = false, ignoreRowHeight = false, ignoreTableWidth = false, ignoreTableSETags = false;
  bool ignoreSections = false, ignoreFontStyles = false, parAsNewLine = false;
  bool dontFixAttr = false;  // keeps attributes that only repeat the style or the default font
  bool onlyUsedStyles = false, noParStyles = false, dontUseParStyles = false;
  bool noCharStyles = true;  // until any option word is given
  bool applyCharStyles = false;
  bool hiEditFields = false, readVMQ4Fields = false, singleLevelBookmarks = false;
  bool callRequestHTTPImage = false;
  double writerVersion = 0;  // of files that we wrote and that do not say so; 0 for other programs
};

}  // namespace rtf

class TQXRTFReaderEx : public TQXCustomTextReader {
 public:
  using TQXCustomTextReader::TQXCustomTextReader;

  void SetOptions(std::u16string_view format) override;
  TQXRTFDataBlock* Parse(TStream& stream) override;

  rtf::ReadOptions rtfOpt;

 private:
  friend class rtf::Reading;
};

void StartRtfReader();

}  // namespace vexa
