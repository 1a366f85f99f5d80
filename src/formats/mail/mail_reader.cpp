#include <algorithm>
#include <list>
#include <utility>

#include "formats/html/charsets.h"
#include "formats/html/reading.h"
#include "formats/mail/mail.h"
#include "platform/files/files.h"
#include "platform/properties/string_list.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"

namespace vexa {
namespace {

constexpr std::string_view kPictureTypes[] = {"gif", "bmp", "jpeg", "png", "jpg", "emf", "wmf"};

using Texts = std::vector<const TMimePart*>;

// ---- The texts of a message

// A page can be there for its form alone, while the text is in the plain part.
bool ShowsAnything(std::string_view html) {
  constexpr std::string_view kUnseenText[] = {"<style", "<script", "<title"};
  constexpr std::string_view kBlanks[] = {"&nbsp;", "&#160;", "\xC2\xA0"};
  const auto isAt = [&html](std::string_view text) { return StartsWithText(html, text); };
  while (!(html = Trim(html)).empty()) {
    if (const auto blank = std::ranges::find_if(kBlanks, isAt); blank != std::end(kBlanks)) {
      html.remove_prefix(blank->size());
      continue;
    }
    if (html[0] != '<' || isAt("<img")) return true;
    const bool hidesText = std::ranges::any_of(kUnseenText, isAt);
    size_t end = html.find(isAt("<!--") ? "-->" : ">");
    if (hidesText && end != html.npos) end = html.find("</", end);
    if (end == html.npos) return false;
    html.remove_prefix(end + !hidesText);
  }
  return false;
}

bool IsPage(const TMimePart& part) {
  return part.Is("text", "html");
}
bool IsText(const TMimePart& part) {
  return IsPage(part) || part.Is("text", "plain");
}
bool IsPicture(const TMimePart& part) {
  return part.primary == "image";
}
bool IsUtf16(const TMimePart& part) {
  return StartsWithText(part.charset, "utf-16");
}
bool IsSeen(const TMimePart& page) {
  return IsUtf16(page) || ShowsAnything(page.data);
}

enum Rank { kNothing, kEmptyPage, kPlainText, kPage };
Rank RankOf(const Texts& texts) {
  const auto isSeenPage = [](const TMimePart* text) {
    return IsPicture(*text) || (IsPage(*text) && IsSeen(*text));
  };
  return texts.empty()                            ? kNothing
         : std::ranges::any_of(texts, isSeenPage) ? kPage
         : std::ranges::all_of(texts, IsPage, [](const TMimePart* text) -> const TMimePart& { return *text; })
             ? kEmptyPage
             : kPlainText;
}

// Of alternatives the last page is the best. In an archive the first text is the page, and the others are its
// frames. Messages that earlier versions have saved repeat each page as plain text. Between texts, a picture
// is one of its own, unless a page shows it.
Texts TextsIn(const TMimePart& part, bool repeatsPages) {
  if (part.disposition == "attachment") return {};
  if (IsText(part)) return {&part};
  Texts texts;
  const bool isSequence = part.secondary != "alternative" && part.secondary != "related" && !repeatsPages;
  const TMimePart* page = nullptr;  // the part before, if it is one
  for (const TMimePart& sub : part.subParts) {
    const TMimePart* before = std::exchange(page, IsPage(sub) ? &sub : nullptr);
    if (repeatsPages && before && !IsPage(sub) && IsText(sub) && IsSeen(*before)) continue;
    if (isSequence && IsPicture(sub) && sub.disposition != "attachment") texts.push_back(&sub);
    const Texts ofSub = TextsIn(sub, repeatsPages);
    if (part.secondary == "alternative") {
      if (const Rank rank = RankOf(ofSub); rank == kPage || rank > RankOf(texts)) texts = ofSub;
    } else if (part.secondary != "related" || texts.empty()) {
      texts.insert(texts.end(), ofSub.begin(), ofSub.end());
    }
  }
  return texts;
}

// For a message without a text of its own: the first page that is attached, or else the first plain text.
const TMimePart* AttachedText(const TMimePart& part) {
  if (IsText(part) || part.Is("message", "delivery-status")) return &part;
  const TMimePart* best = nullptr;
  for (const TMimePart& sub : part.subParts)
    if (const TMimePart* text = AttachedText(sub); text && (!best || (IsPage(*text) && !IsPage(*best))))
      best = text;
  return best;
}

// ---- Addresses

constexpr size_t kLongestAddress = 8'000;

size_t EndOfScheme(std::u16string_view address) {
  const size_t colon = address.find_first_of(u":/?#");
  const bool isDrive = colon == 1;
  return colon != address.npos && address[colon] == u':' && !isDrive ? colon + 1 : 0;
}

// What stands before an address that a page names as seen from its own.
std::u16string StartOfAddress(std::u16string_view relative, std::u16string_view ofPage) {
  const size_t scheme = EndOfScheme(ofPage);
  if (relative.starts_with(u"//")) return std::u16string(ofPage.substr(0, scheme));
  const size_t host = ofPage.substr(scheme).starts_with(u"//") ? scheme + 2 : scheme;
  const size_t path = scheme == 0 ? 0 : std::min(ofPage.find(u'/', host), ofPage.size());
  std::u16string start(ofPage.substr(0, path));
  if (relative.starts_with(u'/')) return start;
  const std::u16string_view ofPath = ofPage.substr(path, ofPage.find(u'?') - path);
  start += ofPath.substr(0, ofPath.rfind(u'/') + 1);
  return scheme > 0 && start.size() == path ? start + u'/' : start;
}

// In the form in which addresses are compared.
std::u16string WholeAddress(std::u16string_view address, std::u16string_view ofPage) {
  std::u16string whole(Trim(address.substr(0, address.find(u'#'))));
  std::ranges::replace(whole, u'\\', u'/');
  if (EndOfScheme(whole) == 0) whole.insert(0, StartOfAddress(whole, ofPage));
  whole = html::WithoutPercentEscapes(whole);
  if (whole.starts_with(u"./")) whole.erase(0, 2);
  for (size_t dot; (dot = whole.find(u"/./")) != whole.npos;) whole.erase(dot, 2);
  for (size_t up; (up = whole.find(u"/../")) != whole.npos && up > 0;) {
    const size_t folder = whole.rfind(u'/', up - 1) + 1;
    whole.erase(folder, up + 4 - folder);
  }
  return FoldAscii(whole);
}

std::u16string ContentAddress(std::u16string_view id) {
  constexpr std::u16string_view kScheme = u"cid:";
  return FoldAscii(html::WithoutPercentEscapes(StartsWithText(id, kScheme) ? id.substr(kScheme.size()) : id));
}

std::string ExtensionOfPart(const TMimePart& part) {
  const std::u16string extension = FoldAscii(FileExtension(part.fileName));
  return ToUtf8(extension.substr(extension.starts_with(u'.')));
}

// The HTML reader knows UTF-16 by its mark.
std::string BytesOf(const TMimePart& text) {
  const bool hasMark = text.data.starts_with("\xFF\xFE") || text.data.starts_with("\xFE\xFF");
  if (!IsUtf16(text) || hasMark) return text.data;
  return (text.data.starts_with('\0') ? "\xFE\xFF" : "\xFF\xFE") + text.data;
}

// Takes out the pictures that a page shows at a place of its own.
void EraseShownInPages(Texts& texts) {
  if (std::ranges::none_of(texts, IsPicture, [](const TMimePart* text) -> const TMimePart& { return *text; }))
    return;
  std::u16string pages;
  for (const TMimePart* text : texts)
    if (IsPage(*text)) pages += FoldAscii(html::WithoutPercentEscapes(FromSystem(text->data)));
  std::erase_if(texts, [&](const TMimePart* text) {
    const std::u16string place = ContentAddress(text->location);
    const auto isNamed = [&](const std::u16string& name) {
      return !name.empty() && pages.find(name) != pages.npos;
    };
    return IsPicture(*text) &&
           (isNamed(ContentAddress(text->contentID)) || isNamed(place.substr(place.rfind(u'/') + 1)));
  });
}

// So that the rules of the next text do not change them.
void SetApart(TQXRTFStyleCollection& styles, int from, size_t textNr) {
  for (; from < styles.Count(); ++from)
    if (const std::u16string name = styles.Items(from)->Name(); !name.empty())
      styles.Items(from)->SetName(name + u"_text" + IntToStr16(textNr));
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
  Texts texts = TextsIn(message.messagePart, message.header.mailer == FromUtf8(QXProductName));
  const TMimePart* attached = texts.empty() ? AttachedText(message.messagePart) : nullptr;
  if (attached) texts.push_back(attached);
  pageAddress_ =
      texts.empty() || texts[0]->location.empty() ? message.messagePart.location : texts[0]->location;
  CollectElements(message.messagePart);
  std::list<TMimePart> pages;  // for pictures
  const auto pageOf = [&pages](std::string html) {
    return &pages.emplace_back(TMimePart{.secondary = "html", .data = std::move(html)});
  };
  EraseShownInPages(texts);
  for (const TMimePart*& text : texts)
    if (IsPicture(*text)) text = pageOf(PageOfPicture(*text));
  if (texts.empty())
    if (std::string pictures = PageOfPictures(); !pictures.empty())
      texts.push_back(pageOf(std::move(pictures)));
  if (texts.empty()) return nullptr;

  TQXRTFDataBlock* loaded = ParseTexts(texts);
  SetInputStream(stream);
  if (message.cutShort) {
    readingError_ = true;
    Problems().Add(u"The message ends before its last part does");
  }
  return loaded;
}

TQXRTFDataBlock* TQXMimeReader::ParseTexts(const Texts& texts) {
  const QXFormatOptions options = opt;
  const html::ReadOptions htmlOptions = htmlOpt;
  TQXRTFStyleCollection& styles = RTFProps().ParStyles();
  TQXRTFDataBlock* whole = nullptr;
  TParagraph* first = nullptr;
  TStringList problems;
  size_t textNr = 0;
  bool failed = false;
  for (const TMimePart* text : texts) {
    opt = options;
    htmlOpt = htmlOptions;
    UseCharsetOf(*text);
    opt.useImageElements = IsPage(*text);
    if (!opt.useImageElements) htmlOpt.ignoreHTML = htmlOpt.keepText = true;
    copyOfBodyData = std::make_unique<TMemoryStream>(BytesOf(*text));
    const Restored onlyBody(load.bodyOnly, load.bodyOnly || whole != nullptr);
    const int knownStyles = styles.Count();
    if (whole) Attr().Clear();
    TQXRTFDataBlock* loaded = TQXHTMLReader::Parse(*copyOfBodyData);
    if (text != texts.back()) SetApart(styles, knownStyles, ++textNr);
    failed |= readingError_;
    for (int i = 0; i < Problems().Count(); ++i) problems.Add(Problems().Line(i));
    if (!whole) {
      whole = loaded;
      first = firstLoadedFirstPar_;
    } else if (loaded) {
      whole->AppendParList(loaded->TakeParagraphs());
      RTFDataCollection().DeleteRTFData(loaded);
    }
  }
  rtfData_ = whole;
  firstLoadedFirstPar_ = first;
  readingError_ = failed;
  Problems().Assign(&problems);
  return whole;
}

void TQXMimeReader::CollectElements(const TMimePart& part) {
  if (part.primary == "image" || part.primary == "application" || part.secondary == "unknown") {
    std::string type = part.secondary;
    if (type == "unknown" || type == "octet-stream") type = ExtensionOfPart(part);
    if (type.find("jpeg") != type.npos) type = "jpeg";
    if (std::ranges::count(kPictureTypes, type) > 0) AddElement(part, type);
  }
  if (part.Is("text", "css")) AddElement(part, {});
  for (const TMimePart& sub : part.subParts) CollectElements(sub);
}

// Of the type of a picture, or a style sheet.
void TQXMimeReader::AddElement(const TMimePart& part, std::string_view type) {
  TQXTextReaderWriterEmbeddedData& element = AddEmbeddedElement();
  if (!part.contentID.empty()) element.cid = part.contentID;
  element.location = part.location;
  element.fileName = part.fileName;
  if (element.fileName.empty() && !type.empty())
    element.fileName =
        FromUtf8("image" + IntToStr(std::ssize(EmbeddedElements())) + '.').append(FromUtf8(type));
  element.data.WriteText(part.data);
  elementsByPart_[&part] = &element;
  elementsByAddress_.try_emplace(ContentAddress(element.cid), &element);
  if (!part.location.empty())
    elementsByAddress_.try_emplace(WholeAddress(part.location, pageAddress_), &element);
}

TQXTextReaderWriterEmbeddedData* TQXMimeReader::FindEmbeddedElement(std::u16string_view cidOrLocation) const {
  if (cidOrLocation.empty() || cidOrLocation.size() > kLongestAddress) return nullptr;
  for (const std::u16string& address :
       {ContentAddress(cidOrLocation), WholeAddress(cidOrLocation, pageAddress_)})
    if (const auto found = elementsByAddress_.find(address); found != elementsByAddress_.end())
      return found->second;
  return nullptr;
}

// One that cannot be shown has its name there.
std::string TQXMimeReader::PageOfPicture(const TMimePart& part) const {
  const auto element = elementsByPart_.find(&part);
  std::u16string name = element == elementsByPart_.end() ? part.fileName : element->second->cid;
  std::erase_if(name, [](char16_t c) { return c == u'"' || c == u'&' || c < u' '; });
  const std::string shown = element == elementsByPart_.end() ? "\" alt=\"" + ToUtf8(name) : "";
  return "<meta charset=utf-8><p><img src=\"cid:" + ToUtf8(name) + shown + "\">";
}

// For a message that is nothing but pictures.
std::string TQXMimeReader::PageOfPictures() const {
  std::string page;
  for (const auto& picture : EmbeddedElements())
    if (picture->data.Size() > 0 && !picture->fileName.empty() &&
        picture->cid.find(u'"') == picture->cid.npos)
      page += "<p><img src=\"cid:" + ToUtf8(picture->cid) + "\">";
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
