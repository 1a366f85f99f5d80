#include <algorithm>
#include <utility>

#include "formats/html/charsets.h"
#include "formats/mail/mail.h"
#include "platform/files/files.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

constexpr std::string_view kPictureTypes[] = {"gif", "bmp", "jpeg", "png", "jpg", "emf", "wmf"};

std::string ExtensionOfPart(const TMimePart& part) {
  const std::u16string extension = FoldAscii(FileExtension(part.fileName));
  return ToUtf8(extension.substr(extension.starts_with(u'.')));
}

}  // namespace

bool TQXMimeReader::UseForContents(std::string_view firstBytes) {
  // A page or a text that only speaks of these fields is no message.
  if (Trim(firstBytes).starts_with('<') || firstBytes.starts_with('{')) return false;
  const auto holds = [&](const char* text) { return firstBytes.find(text) != firstBytes.npos; };
  // What mail servers write before these can be long.
  return std::ranges::any_of(std::array{"MIME-Version:", "X-Envelope-", "Content-Type:", "\nReceived: from ",
                                        "\nReceived: by ", "\nReturn-Path: <", "\nMessage-ID: <"},
                             holds) ||
         std::ranges::any_of(std::array{"Received: ", "Return-Path: <", "Delivered-To: "},
                             [&](const char* field) { return firstBytes.starts_with(field); });
}

TQXRTFDataBlock* TQXMimeReader::Parse(TStream& stream) {
  std::string storage;
  const std::string_view bytes = RestOfStream(stream, storage);
  if (bytes.empty()) return nullptr;
  TMimeMess message;
  message.DecodeMessage(bytes);
  Texts body, attached;
  Collect(message.messagePart, body, attached);
  const TMimePart pictures{.data = PageOfPictures()};
  if (!body.html && !body.plain && !attached.html && !attached.plain && !pictures.data.empty())
    body.html = &pictures;
  const Texts& texts = body.html || body.plain ? body : attached;
  const TMimePart* part = texts.html ? texts.html : texts.plain;
  if (!part) return nullptr;

  UseCharsetOf(*part);
  opt.useImageElements = part == texts.html;
  if (part == texts.plain) htmlOpt.ignoreHTML = htmlOpt.keepText = true;
  copyOfBodyData = std::make_unique<TMemoryStream>(part->data);
  TQXRTFDataBlock* loaded = TQXHTMLReader::Parse(*copyOfBodyData);
  copyOfBodyData->SetPosition(0);
  SetInputStream(stream);
  if (message.cutShort) {
    readingError_ = true;
    Problems().Add(u"The message ends before its last part does");
  }
  return loaded;
}

// Of alternatives the last HTML is the best. In an archive the first is the page, and the others are its
// frames.
void TQXMimeReader::Collect(const TMimePart& part, Texts& body, Texts& attached) {
  Texts& texts = part.disposition == "attachment" ? attached : body;
  if (part.Is("text", "html") && !texts.html) texts.html = &part;
  if ((part.Is("text", "plain") || part.Is("message", "delivery-status")) && !texts.plain)
    texts.plain = &part;
  if (part.primary == "image" || part.primary == "application" || part.secondary == "unknown")
    AddPicture(part);
  const bool alternatives = part.Is("multipart", "alternative") && !body.html;
  for (const TMimePart& sub : part.subParts) {
    const TMimePart* earlier = alternatives ? std::exchange(body.html, nullptr) : nullptr;
    Collect(sub, body, attached);
    if (!body.html) body.html = earlier;
  }
}

void TQXMimeReader::AddPicture(const TMimePart& part) {
  std::string type = part.secondary;
  if (type == "unknown" || type == "octet-stream") type = ExtensionOfPart(part);
  if (type.find("jpeg") != type.npos) type = "jpeg";
  if (std::ranges::count(kPictureTypes, type) == 0) return;
  TQXTextReaderWriterEmbeddedData& element = AddEmbeddedElement();
  element.cid = part.contentID;
  element.location = part.location;
  element.fileName = part.fileName;
  if (element.fileName.empty())
    element.fileName = FromUtf8("image" + IntToStr(std::ssize(EmbeddedElements())) + '.' + type);
  element.data.WriteText(part.data);
}

// For a message that is nothing but pictures.
std::string TQXMimeReader::PageOfPictures() const {
  std::string page;
  for (const auto& picture : EmbeddedElements()) {
    if (picture->data.Size() == 0) continue;
    if (picture->cid.empty()) picture->cid = u"picture" + IntToStr16(&picture - EmbeddedElements().data());
    if (picture->cid.find(u'"') == picture->cid.npos)
      page += "<p><img src=\"cid:" + ToUtf8(picture->cid) + "\">";
  }
  return page;
}

void TQXMimeReader::UseCharsetOf(const TMimePart& part) {
  if (opt.utf8 || opt.hasCodePage) return;
  // Many programs say ASCII of every text, and leave the truth to the page.
  const std::optional<int> codePage =
      SameText(part.charset, "us-ascii") ? std::nullopt : CodePageOfCharset(part.charset);
  if (!codePage) return;
  opt.codePage = *codePage;
  opt.hasCodePage = true;
}

}  // namespace vexa
