// Text without attributes: in a code page or UTF-8 ("ANSI", "TXT"), or in 16-bit units ("UNICODE", "UNI").
// A line is a paragraph; the cells of a row are written with tabs between them.
#pragma once

#include "wordproc/core/io/reader.h"
#include "wordproc/core/io/writer.h"
#include "wordproc/core/textobjects/shown_text.h"

namespace vexa {

// An option for text that is put at the end of a document: its lines leave the list that ends there.
constexpr std::u16string_view kAppendedWord = u"-appended,";

// In UTF-8 with its mark or with "-utf8", else in the code page of "-codepage". CR, LF and CR LF end a
// paragraph, a form feed begins a page. Unless the format is named "ANSI", it also knows UTF-8 that has no
// mark, with a few damaged letters too, and UTF-16 in either order.
class TQXTextReader : public TQXCustomTextReader {
 public:
  using TQXCustomTextReader::TQXCustomTextReader;
  void SetOptions(std::u16string_view format) override;
  TQXRTFDataBlock* Parse(TStream& stream) override;

 protected:
  virtual void PrintBackslash() { PrintChar(u'\\'); }

 private:
  std::u16string ReadText();
  void PrintLines(std::u16string_view text);

  bool mayGuess_ = false, isAppended_ = false;
};

class TQXTextWriter : public TQXCustomTextWriter {
 public:
  explicit TQXTextWriter(TQXRTFDataCollectionBase& document);
  void SetOptions(std::u16string_view format) override;

  bool WriteChar(char16_t c) override;

  bool noLineFeed = false;       // paragraphs end with CR alone
  bool leavesOutHidden = false;  // text with the character style "hidden"
  bool writesNumbers = false;    // numbers of lists; files always get them

 protected:
  bool WriteHeader() override;
  bool WriteFooter() override;
  bool WriteParagraphStart(TParagraph& par, TQXParagraphType type) override;
  bool WriteParagraphEnd(TParagraph& par, TQXParagraphType type, bool needEnd) override;
  bool WriteCell(TParagraph& cell, bool start) override;
  bool WriteObject(TQXTextObj& textObj, TParagraph& par, int pos) override;

 private:
  bool LeavesOut(const TParagraph* par) const;
  // Files and mails show the signs of symbol fonts. Texts for hosts, who count positions in them, stay as
  // they are.
  bool IsForReaders() const { return writesNumbers || !save.name.empty(); }
  bool WriteNumberBefore(const TParagraph& par);
  bool WriteShown(std::u16string_view text);
  bool HasCode(char16_t c) const;  // in the code page of the file

  TQXCharAttr around_;  // what a paragraph says of its characters
  const TParagraph* aroundOf_ = nullptr;
  SignsOfText signs_;
  bool hasLostLetters_ = false;
};

// The low byte comes first unless the option is "-bigendian". LF alone breaks the line inside its paragraph.
class TQXUNITextReader : public TQXCustomTextReader {
 public:
  using TQXCustomTextReader::TQXCustomTextReader;
  void SetOptions(std::u16string_view format) override;
  TQXRTFDataBlock* Parse(TStream& stream) override;

 private:
  bool highByteFirst_ = false;
};

// Writes no byte order mark. Against its name, "-littleendian" puts the high byte first: hosts rely on it.
class TQXUNITextWriter : public TQXCustomTextWriter {
 public:
  explicit TQXUNITextWriter(TQXRTFDataCollectionBase& document);
  void SetOptions(std::u16string_view format) override;
  bool WriteChar(char16_t c) override;

 protected:
  bool WriteParagraphStart(TParagraph& par, TQXParagraphType type) override;
  bool WriteParagraphEnd(TParagraph& par, TQXParagraphType type, bool needEnd) override;
  bool WriteCell(TParagraph& cell, bool start) override;
  bool WriteObject(TQXTextObj& textObj, TParagraph& par, int pos) override;

 private:
  bool WriteUnits(std::u16string_view text);

  SignsOfText signs_;
};

// Each paragraph of plain text runs as its first letter does, or goes on as the one above it.
void SetDirectionOfLines(TParagraph* first);

void StartPlainText();

}  // namespace vexa
