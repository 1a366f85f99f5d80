// Mail messages and web archives ("MIME", "MHT", "MSG", "EML"): a page of HTML with its pictures beside it.
#pragma once

#include <list>
#include <string>
#include <string_view>
#include <unordered_map>

#include "formats/html/html_reader.h"
#include "formats/htmlwriter/html_writer.h"
#include "formats/mail/message_texts.h"
#include "platform/mime/message.h"

namespace vexa {

// Reads the texts of a message one behind the other, each with its own encoding and style sheet, and with the
// pictures and style sheets that lie beside them. Of alternatives the best is read, and of a web archive its
// page. The header and what is attached are not read, unless there is nothing else.
class TQXMimeReader : public TQXHTMLReader {
 public:
  using TQXHTMLReader::TQXHTMLReader;

  static bool UseForContents(const InputHead& head);
  TQXRTFDataBlock* Parse(TStream& stream) override;  // nullptr for a message without text and pictures
  // Finds a part by its content ID or its address, which may be relative to that of the page.
  TQXTextReaderWriterEmbeddedData* FindEmbeddedElement(std::u16string_view cidOrLocation) const override;

 private:
  // Reads the spare part if the texts show nothing.
  TQXRTFDataBlock* ParseTexts(mail::Texts texts, const TMimePart* spare);
  void CollectElements(const TMimePart& part);
  void AddElement(const TMimePart& part, std::string_view type);
  std::string PageOfPicture(const TMimePart& part) const;
  std::string PageOfPictures() const;
  void UseCharsetOf(const TMimePart& part);

  std::u16string pageAddress_;
  std::unordered_map<const TMimePart*, TQXTextReaderWriterEmbeddedData*> elementsByPart_;
  std::unordered_map<std::u16string, TQXTextReaderWriterEmbeddedData*> elementsByAddress_;
};

// Writes a mail as alternatives, the second with its pictures, so that mail programs show one of them:
//
//   multipart/alternative
//     text/plain
//     multipart/related
//       text/html
//       image/png ...
//
// Files that are attached to the document follow as parts of their own.
// In a web archive ("MHT") the page comes first, which browsers show, and then plain text and pictures.
class TQXMimeWriter : public TQXHTMLWriter {
 public:
  explicit TQXMimeWriter(TQXRTFDataCollectionBase& document);
  void SetOptions(std::u16string_view format) override;
  bool WriteText(TStream& out, TQXRTFDataBlock& block, QXWriteRange range = {}) override;

  TMessHeader MimeHeader;
  bool OptNoHTML = false, OptNoPLAIN = false;

 protected:
  bool TakeAttachedFile(std::u16string_view name, std::string_view bytes) override;

 private:
  std::string PlainText(TQXRTFDataBlock& block, QXWriteRange range);

  bool isArchive_ = false;
  std::list<TMimePart> attachedFiles_;
};

void StartMail();

}  // namespace vexa
