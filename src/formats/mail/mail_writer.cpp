#include <algorithm>
#include <list>
#include <utility>

#include "formats/mail/mail.h"
#include "formats/text/plain_text.h"
#include "platform/files/files.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/texts.h"
#include "wordproc/core/document/document.h"

namespace vexa {
namespace {

constexpr std::string_view kMailNames[] = {"MIME", "MHT", "MSG", "EML"};
const TQXReaderClass kMailReaderClass{"TQXMimeReader", CreateReaderOf<TQXMimeReader>, kMailNames,
                                      TQXMimeReader::UseForContents};
const TQXWriterClass kMailWriterClass{"TQXMimeWriter", CreateWriterOf<TQXMimeWriter>, kMailNames};

TMimePart TextPart(std::string_view subtype, std::string_view text) {
  return {.secondary = std::string(subtype),
          .charset = "UTF-8",
          .disposition = "inline",
          .description = u"Message text",
          .encoding = TransferEncoding::QuotedPrintable,
          .lent = text};
}

TMimePart Multipart(std::string_view subtype, std::list<TMimePart> parts) {
  return {.primary = "multipart",
          .secondary = std::string(subtype),
          .description = u"Multipart message",
          .subParts = std::move(parts)};
}

TMimePart PicturePart(const TQXTextReaderWriterEmbeddedData& element) {
  constexpr std::string_view kImageTypes[] = {"gif", "bmp", "emf", "wmf", "jpeg", "png"};
  std::string type = ToUtf8(FoldAscii(FileExtension(element.fileName)));
  std::erase_if(type, [](char c) { return (c < 'a' || c > 'z') && (c < '0' || c > '9'); });
  if (type == "jpg") type = "jpeg";
  return {.primary = std::ranges::count(kImageTypes, type) > 0 ? "image" : "application",
          .secondary = type.empty() ? "octet-stream" : type,
          .disposition = "inline",
          .description = element.description,
          .location = element.location.empty() ? element.fileName : element.location,
          .contentID = element.cid,
          .encoding = TransferEncoding::Base64,
          .lent = element.data.Bytes()};
}

}  // namespace

TQXMimeWriter::TQXMimeWriter(TQXRTFDataCollectionBase& document) : TQXHTMLWriter(document) {
  MimeHeader.mailer = FromUtf8(QXProductName);
  opt.useImageElements = true;
  beforeHeader_ = "<!DOCTYPE HTML PUBLIC \"-//W3C//DTD HTML 4.0 Transitional//EN\">";
}

void TQXMimeWriter::SetOptions(std::u16string_view format) {
  if (const QXOptionWords words(format); format.find(u'-') != format.npos) {
    OptNoHTML = words.Has(u"-nohtml,");
    OptNoPLAIN = words.Has(u"-noplain,");
  }
  // The extension of the file is given first. "MIME" stands for both.
  const std::u16string name = FoldAscii(format.substr(0, format.find(u'-')));
  if (name == u"mht" || name == u".mht" || name == u".mhtml") isArchive_ = true;
  if (name == u"eml" || name == u"msg") isArchive_ = false;
  TQXHTMLWriter::SetOptions(format);
}

// The HTML is written in any case, because that collects the pictures.
bool TQXMimeWriter::WriteText(TStream& out, TQXRTFDataBlock& block, QXWriteRange range) {
  TMemoryStream html;
  attachedFiles_.clear();
  opt.unicode = false;
  if (!TQXHTMLWriter::WriteText(html, block, range)) return false;

  TMimePart page = TextPart("html", html.Bytes());
  const std::string text = OptNoPLAIN ? std::string() : PlainText(block, range);
  TMimePart plain = TextPart("plain", text);
  RTFDataCollection().FinalizeMIME(*this);
  std::list<TMimePart> pictures;
  for (const auto& element : EmbeddedElements())
    if (element->data.Size() > 0) pictures.push_back(PicturePart(*element));

  TMimeMess message{.header = MimeHeader, .messagePart = {}};
  if (isArchive_ || OptNoHTML) {
    if (!OptNoPLAIN) pictures.push_front(std::move(plain));
    if (!OptNoHTML) pictures.push_front(std::move(page));
    message.messagePart = Multipart("mixed", std::move(pictures));
  } else {
    if (!pictures.empty()) {
      pictures.push_front(std::move(page));
      page = Multipart("related", std::move(pictures));
    }
    message.messagePart =
        OptNoPLAIN ? std::move(page) : Multipart("alternative", {std::move(plain), std::move(page)});
  }
  if (!attachedFiles_.empty() && message.messagePart.secondary != "mixed")
    message.messagePart = Multipart("mixed", {std::move(message.messagePart)});
  message.messagePart.subParts.splice(message.messagePart.subParts.end(), attachedFiles_);
  SetOutStream(out);
  message.EncodeMessage([this](std::string_view bytes) { WriteBuffer(bytes); });
  return CloseOutStream();
}

// Headers and footers show one again and again.
bool TQXMimeWriter::TakeAttachedFile(std::u16string_view name, std::string_view bytes) {
  const auto isSame = [&](const TMimePart& part) { return part.fileName == name && part.data == bytes; };
  if (std::ranges::none_of(attachedFiles_, isSame))
    attachedFiles_.push_back({.primary = "application",
                              .secondary = "octet-stream",
                              .disposition = "attachment",
                              .fileName = std::u16string(name),
                              .encoding = TransferEncoding::Base64,
                              .data = std::string(bytes)});
  return true;
}

std::string TQXMimeWriter::PlainText(TQXRTFDataBlock& block, QXWriteRange range) {
  TQXTextWriter writer(RTFDataCollection());
  writer.opt.codePage = kUtf8CodePage;  // "-utf8" would put a mark in front
  writer.save.imagePlaceholder = true;
  writer.leavesOutHidden = writer.writesNumbers = true;
  writer.save.onlySelection = save.onlySelection;
  writer.save.cellSelection = save.cellSelection;
  TMemoryStream text;
  writer.WriteText(text, block, range);
  // Mail programs run lines together that end otherwise.
  std::string lines;
  for (char c : text.Bytes()) {
    if (c == '\n' && !lines.ends_with('\r')) lines += '\r';
    lines += c;
  }
  return lines;
}

void StartMail() {
  QXMimeAvailable = true;
  QuorileGlobalEnviroment->RegisterReader({&kMailReaderClass});
  QuorileGlobalEnviroment->RegisterWriter({&kMailWriterClass});
}

}  // namespace vexa
