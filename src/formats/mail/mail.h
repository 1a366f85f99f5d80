// Mail messages and web archives ("MIME", "MHT", "MSG", "EML"): a page of HTML with its pictures beside it.
#pragma once

#include "formats/html/html_reader.h"
#include "formats/htmlwriter/html_writer.h"
#include "platform/mime/message.h"

namespace vexa {

// Reads the HTML of a message, else its plain text. The header and other attachments are not read.
class TQXMimeReader : public TQXHTMLReader {
 public:
  using TQXHTMLReader::TQXHTMLReader;

  static bool UseForContents(std::string_view firstBytes);
  TQXRTFDataBlock* Parse(TStream& stream) override;  // nullptr for a message without text and pictures

 private:
  struct Texts {
    const TMimePart* html = nullptr;
    const TMimePart* plain = nullptr;
  };

  void Collect(const TMimePart& part, Texts& body, Texts& attached);
  void AddPicture(const TMimePart& part);
  std::string PageOfPictures() const;
  void UseCharsetOf(const TMimePart& part);
};

// Writes the HTML, the plain text and then each picture as a part.
class TQXMimeWriter : public TQXHTMLWriter {
 public:
  explicit TQXMimeWriter(TQXRTFDataCollectionBase& document);
  void SetOptions(std::u16string_view format) override;
  bool WriteText(TStream& out, TQXRTFDataBlock& block, QXWriteRange range = {}) override;

  TMessHeader MimeHeader;
  bool OptNoHTML = false, OptNoPLAIN = false;

 private:
  std::string PlainText(TQXRTFDataBlock& block, QXWriteRange range);
};

void StartMail();
void StopMail();

}  // namespace vexa
