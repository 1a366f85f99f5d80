// Which reader or writer serves a format string.
#include <algorithm>
#include <initializer_list>

#include "platform/files/stream.h"
#include "platform/text/unicode.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {
namespace {

constexpr size_t kSniffedBytes = 500;
// The head of a mail can name dozens of people before it says that it is one, and pages begin with comments.
constexpr size_t kLongestHead = 65536;
constexpr std::string_view kUtf16Mark = "\xFF\xFE", kUtf16MarkOfOthers = "\xFE\xFF";  // high byte first
constexpr std::string_view kPackageMark = "PK\x03\x04";
// Their extended classes serve RTF in their place.
constexpr std::string_view kPlainRtfReader = "TQXRTFReader";
constexpr std::string_view kPlainRtfWriter = "TQXRTFWriter";

std::u16string_view WithoutDot(std::u16string_view extension) {
  return extension.starts_with(u'.') ? extension.substr(1) : extension;
}

std::u16string_view NameOfFormat(std::u16string_view format) {
  format = WithoutDot(format.substr(0, format.find(u'-')));
  if (format.ends_with(u',')) format.remove_suffix(1);
  return format;
}

template <class Class>
const Class* ClassForName(const std::vector<const Class*>& classes, std::u16string_view name,
                          std::string_view skipped = {}) {
  for (const Class* candidate : classes)
    if (candidate->name != skipped && candidate->UseForFilterName(name)) return candidate;
  return nullptr;
}

bool IsHtmlReader(const TQXReaderClass& reader) {
  return reader.name.find("HTML") != std::string_view::npos;
}

// Files that no reader knows, and that would make many pages of signs as plain text.
bool IsNoText(std::string_view bytes) {
  using namespace std::string_view_literals;
  constexpr std::string_view kHeads[] = {"%PDF-",    "\x89PNG\r\n",     "\xFF\xD8\xFF", "\xFF\xFE\0\0"sv,
                                         "GIF87a",   "GIF89a",          "II*\0"sv,      "MM\0*"sv,
                                         "\x1F\x8B", "\x7F\x45\x4C\x46"};
  constexpr std::string_view kHeadsLikeWords[] = {"MZ", "BM", "RIFF"};
  const auto begins = [&](std::string_view head) { return bytes.starts_with(head); };
  return std::ranges::any_of(kHeads, begins) ||
         (std::ranges::any_of(kHeadsLikeWords, begins) && bytes.find('\0') != bytes.npos);
}

// Other programs' data. Text in UTF-16 has most of its zeros in every second place, and its mark tells it.
bool HasZerosAllOver(std::string_view bytes) {
  if (bytes.starts_with(kUtf16MarkOfOthers)) return false;
  bool even = false, odd = false;
  for (size_t at = 0; at < bytes.size(); ++at)
    if (bytes[at] == '\0') (at % 2 ? odd : even) = true;
  return even && odd;
}

// Pieces of RTF without its head. A word that stands in a path, as "C:\temp", is none of theirs.
bool HasRtfWord(std::string_view bytes) {
  constexpr std::string_view kWords[] = {"rtf",  "par", "pard",  "plain", "tab", "line", "b",     "i",
                                         "ul",   "f",   "fs",    "cf",    "ql",  "qc",   "qr",    "qj",
                                         "cell", "row", "trowd", "intbl", "s",   "u",    "field", "ansi"};
  for (size_t at = 0; (at = bytes.find('\\', at)) != bytes.npos;) {
    const size_t start = ++at;
    while (at < bytes.size() && bytes[at] >= 'a' && bytes[at] <= 'z') ++at;
    if (std::ranges::count(kWords, bytes.substr(start, at - start)) > 0) return true;
  }
  return false;
}

// Much looks like HTML, so its readers are taken only when no other knows the bytes.
const TQXReaderClass* ReaderForContents(const std::vector<const TQXReaderClass*>& readers,
                                        std::string_view head) {
  const TQXReaderClass* html = nullptr;
  for (const TQXReaderClass* reader : readers) {
    const std::string_view bytes = reader->looksAtWholeHead ? head : head.substr(0, kSniffedBytes);
    if (reader->name == kPlainRtfReader || !reader->UseForContents(bytes)) continue;
    if (!IsHtmlReader(*reader)) return reader;
    html = reader;
  }
  return html;
}

// Whether no token for a merge and no comparison in a text looks like that: a tag that never has an end, or
// one with attributes. In lower case, without its brackets.
bool IsTagOfPage(std::string_view tag) {
  constexpr std::string_view kWithoutEnd[] = {"p", "br", "hr", "img", "li", "td", "tr"};
  constexpr std::string_view kWithEnd[] = {
      "a", "b",    "body", "center", "div", "font", "form",  "h1",    "h2",    "h3", "h4", "head", "html",
      "i", "link", "meta", "ol",     "pre", "span", "style", "table", "tbody", "th", "u",  "ul"};
  constexpr std::string_view kBlanks = " \t\r\n", kEnds = " \t\r\n/";
  const std::string_view name = tag.substr(0, tag.find_first_of(kEnds));
  tag.remove_prefix(std::min(tag.find_first_not_of(kEnds, name.size()), tag.size()));
  const std::string_view attribute = tag.substr(0, tag.find_first_of(" \t\r\n=\"'(;"));
  tag.remove_prefix(std::min(tag.find_first_not_of(kBlanks, attribute.size()), tag.size()));
  const bool hasAttribute = !attribute.empty() && tag.starts_with('=');
  return std::ranges::count(kWithoutEnd, name) > 0 ? attribute.empty() || hasAttribute
                                                   : std::ranges::count(kWithEnd, name) > 0 && hasAttribute;
}

bool HasTagsOfPages(std::string_view folded) {
  for (size_t at = folded.find('<'); at != folded.npos; at = folded.find('<', at + 1))
    if (IsTagOfPage(folded.substr(at + 1, folded.find_first_of("<>", at + 1) - at - 1))) return true;
  return false;
}

std::string_view BehindComments(std::string_view text) {
  for (;;) {
    text.remove_prefix(std::min(text.find_first_not_of("\xEF\xBB\xBF \t\r\n"), text.size()));
    const std::string_view end = text.starts_with("<!--") ? "-->" : text.starts_with("<?") ? "?>" : "";
    const size_t at = end.empty() ? text.npos : text.find(end);
    if (at == text.npos) return text;
    text.remove_prefix(at + end.size());
  }
}

// Whether the first tag is one of web pages, however long it is and whatever comments stand before it.
bool BeginsAsPage(std::string_view head) {
  head = BehindComments(head);
  if (!head.starts_with('<')) return false;
  const std::string tag = FoldAscii(head.substr(1, head.find('>') - 1));
  return tag.starts_with("!doctype html") || tag == "html" || tag == "head" || tag == "body" ||
         IsTagOfPage(tag);
}

// A page in UTF-16, of which only the ASCII letters matter here.
std::string WithoutZeros(std::string text) {
  text.erase(0, kUtf16Mark.size());
  std::erase(text, '\0');
  return text;
}

bool BeginsWithTag(std::string_view bytes) {
  bytes.remove_prefix(std::min(bytes.find_first_not_of("\xEF\xBB\xBF \t\r\n"), bytes.size()));
  return bytes.starts_with('<');
}

// A document or table that an office program has written as XML, which as text would show its markup.
bool IsOfficeXml(std::string_view bytes) {
  return BeginsWithTag(bytes) && bytes.find("<?mso-application ") != bytes.npos;
}

bool IsOneOf(std::u16string_view extension, std::initializer_list<std::u16string_view> known) {
  return std::ranges::any_of(known, [&](std::u16string_view each) { return SameText(extension, each); });
}

// A word in angle brackets, such as a token for a merge, does not make a page of a text, nor do the tags that
// a note, a log or a mail mentions.
bool IsPage(std::string_view bytes, std::u16string_view extension) {
  if (IsOneOf(extension, {u"htm", u"html", u"xhtml", u"xht", u"shtml", u"php", u"asp", u"aspx", u"jsp"}))
    return true;
  const bool isTextFile =
      IsOneOf(extension, {u"txt", u"log", u"csv", u"md", u"eml", u"msg", u"mht", u"mhtml"});
  if (isTextFile && !BeginsWithTag(bytes)) return false;
  const std::string folded = FoldAscii(bytes);
  const auto has = [&](std::string_view word) { return folded.find(word) != folded.npos; };
  return has("</") || has("<html") || (!isTextFile && (has("<!") || HasTagsOfPages(folded)));
}

const TQXReaderClass* ReaderForExtension(const std::vector<const TQXReaderClass*>& readers,
                                         std::u16string_view extension, std::string_view bytes) {
  std::u16string_view name = u"ANSI";
  if (SameText(extension, u"RTF") || SameText(extension, u"DOC"))
    name = HasRtfWord(bytes) ? u"RTF" : u"ANSI";
  else if (SameText(extension, u"HTM") || SameText(extension, u"HTML"))
    name = u"HTML";
  else if (SameText(extension, u"XML"))
    name = u"XML";
  else if (const TQXReaderClass* own = extension.empty() ? nullptr : ClassForName(readers, extension))
    return own;
  return ClassForName(readers, name, kPlainRtfReader);
}

}  // namespace

const TQXReaderClass* TQXRTFDataCollectionBase::GetReaderClass(TStream& source, std::u16string_view format,
                                                               std::u16string_view fileExtension) {
  if (!props_) return nullptr;
  const auto& readers = props_->Enviroment().ReaderList();
  std::string head(kSniffedBytes, '\0');
  const int64_t start = source.Position();
  const int64_t length = source.Read(head.data(), kSniffedBytes);
  if (length == kSniffedBytes) {
    head.resize(kLongestHead);
    source.Read(head.data() + kSniffedBytes, kLongestHead - kSniffedBytes);
  }
  const std::string_view firstBytes = std::string_view(head).substr(0, kSniffedBytes);
  const std::string_view bytes = firstBytes.substr(0, std::max<int64_t>(length, 0));
  std::u16string_view name = NameOfFormat(format);
  // The contents of XML in UTF-16 cannot be tested, and the readers of pages and XML need the mark.
  if (name == u"AUTO" && (head.starts_with(kUtf16Mark) || head.starts_with(kUtf16MarkOfOthers))) {
    if (StartsWithText(WithoutDot(fileExtension), u"htm") || BeginsAsPage(WithoutZeros(head))) name = u"HTML";
    if (SameText(WithoutDot(fileExtension), u"xml")) name = u"XML";
  }
  const bool utf16 = head.starts_with(kUtf16Mark) && (name == u"AUTO" || name == u"TXT");
  source.SetPosition(start + (utf16 ? std::ssize(kUtf16Mark) : 0));
  if (utf16) name = u"UNICODE";

  // A host that names one format for all its files also comes with pictures and packages.
  const bool isNoText = IsNoText(bytes);
  if (!name.empty() && name != u"AUTO")
    if (const TQXReaderClass* named = ClassForName(readers, name, kPlainRtfReader);
        named && ((!isNoText && !bytes.starts_with(kPackageMark)) || named->UseForContents(bytes)))
      return named;
  const std::u16string_view extension = WithoutDot(fileExtension);
  if (isNoText || (extension.empty() && IsOfficeXml(bytes))) return nullptr;
  if (!SameText(extension, u"xml") && !SameText(extension, u"xmltags")) {
    const TQXReaderClass* fitting = ReaderForContents(readers, head);
    if (fitting && (!IsHtmlReader(*fitting) || IsPage(firstBytes, extension))) return fitting;
    if (BeginsAsPage(head))
      if (const TQXReaderClass* pages = ClassForName(readers, u"HTML")) return pages;
  }
  return HasZerosAllOver(bytes) ? nullptr : ReaderForExtension(readers, extension, bytes);
}

const TQXWriterClass* TQXRTFDataCollectionBase::GetWriterClass(std::u16string_view format,
                                                               std::u16string_view fileExtension) {
  if (!props_) return nullptr;
  const auto& writers = props_->Enviroment().WriterList();
  std::u16string_view name = NameOfFormat(format);
  const bool automatic = SameText(name, u"AUTO");
  if (name.empty() || automatic) name = NameOfFormat(fileExtension);
  if (name.empty()) name = u"RTF";
  if (SameText(name, u"HTM")) name = u"HTML";
  const TQXWriterClass* named = ClassForName(writers, name, kPlainRtfWriter);
  return named || !automatic ? named : ClassForName(writers, u"RTF");
}

std::u16string TQXRTFDataCollectionBase::ExtensionForFormat(std::u16string extension) const {
  const bool asTags = Has(qxfCodeObjectAsXMLTags) && FoldAscii(extension).find(u"xml") != extension.npos;
  return asTags ? u".xmltags" : extension;
}

}  // namespace vexa
