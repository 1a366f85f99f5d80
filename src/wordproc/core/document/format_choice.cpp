// Which reader or writer serves a format string.
#include <algorithm>
#include <initializer_list>

#include "platform/files/stream.h"
#include "platform/runtime/blanks.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {
namespace {

// Pages begin with comments, and the head of a mail can name dozens of people before it says that it is one.
constexpr size_t kLongestHead = 65536, kNearStart = 500;
constexpr std::string_view kUtf16Mark = "\xFF\xFE";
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

// Most texts that are put in are short.
std::string HeadOf(TStream& source) {
  std::string head;
  for (const size_t size : {kNearStart, kLongestHead}) {
    const size_t known = head.size();
    head.resize(size);
    head.resize(known + std::max<int64_t>(source.Read(head.data() + known, size - known), 0));
    if (head.size() < size) break;
  }
  return head;
}

template <class Class>
const Class* ClassForName(const std::vector<const Class*>& classes, std::u16string_view name,
                          std::string_view skipped = {}) {
  for (const Class* candidate : classes)
    if (candidate->name != skipped && candidate->UseForFilterName(name)) return candidate;
  return nullptr;
}

// Files that no reader knows, and that would make many pages of signs as plain text.
bool IsNoText(std::string_view bytes) {
  using namespace std::string_view_literals;
  constexpr std::string_view kHeads[] = {"%PDF-",    "\x89PNG\r\n",      "\xFF\xD8\xFF", "\xFF\xFE\0\0"sv,
                                         "GIF87a",   "GIF89a",           "II*\0"sv,      "MM\0*"sv,
                                         "\x1F\x8B", "\x7F\x45\x4C\x46", "bplist00"};
  constexpr std::string_view kHeadsLikeWords[] = {"MZ", "BM", "RIFF"};
  const auto begins = [&](std::string_view head) { return bytes.starts_with(head); };
  return std::ranges::any_of(kHeads, begins) ||
         (std::ranges::any_of(kHeadsLikeWords, begins) && bytes.find('\0') != bytes.npos);
}

// Other programs' data. Text in UTF-16 without a mark has most of its zeros in every second place.
bool HasZerosAllOver(std::string_view bytes) {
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

// A document or table that an office program has written as XML, which as text would show its markup.
bool IsOfficeXml(std::string_view text) {
  const auto has = [text](std::string_view word) { return text.find(word) != text.npos; };
  return TrimLeft(text).starts_with('<') &&
         (has("<?mso-application ") || has("<office:document ") || has("<pkg:package "));
}

// Files of these kinds may speak of tags.
constexpr std::initializer_list<std::u16string_view> kTextFiles = {u"txt", u"log", u"csv", u"md",
                                                                   u"eml", u"msg", u"mht", u"mhtml"};

bool IsOneOf(std::u16string_view extension, std::initializer_list<std::u16string_view> known) {
  return std::ranges::any_of(known, [&](std::u16string_view each) { return SameText(extension, each); });
}

const TQXReaderClass* ReaderForExtension(const std::vector<const TQXReaderClass*>& readers,
                                         std::u16string_view extension, std::string_view bytes) {
  std::u16string_view name = u"ANSI";
  if (IsOneOf(extension, {u"rtf", u"doc"}))
    name = HasRtfWord(bytes) ? u"RTF" : u"ANSI";
  else if (IsOneOf(extension, {u"htm", u"html", u"xhtml"}))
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
  const std::u16string_view name = NameOfFormat(format), extension = WithoutDot(fileExtension);
  const int64_t start = source.Position();
  const std::string bytes = HeadOf(source);
  source.SetPosition(start);
  std::string storage;
  const InputHead head{.text = WithoutMark(bytes, storage),
                       .isWhole = bytes.size() < kLongestHead,
                       .isTextFile = IsOneOf(extension, kTextFiles)};
  const std::string_view firstBytes = head.text.substr(0, kNearStart);

  // A host that names one format for all its files also comes with pictures and packages.
  const bool isNoText = IsNoText(std::string_view(bytes).substr(0, kNearStart));
  const bool isUtf16 = bytes.starts_with(kUtf16Mark);
  if (!name.empty() && name != u"AUTO" && !(isUtf16 && name == u"TXT"))
    if (const TQXReaderClass* named = ClassForName(readers, name, kPlainRtfReader);
        named && ((!isNoText && !bytes.starts_with(kPackageMark)) || named->UseForContents(head)))
      return named;
  const bool isXml = IsOneOf(extension, {u"xml", u"xmltags"});
  if (isNoText || (!isXml && !head.isTextFile && IsOfficeXml(firstBytes))) return nullptr;
  if (!isXml)
    for (const TQXReaderClass* reader : readers)
      if (reader->name != kPlainRtfReader && reader->UseForContents(head)) return reader;
  if (HasZerosAllOver(firstBytes)) return nullptr;
  const TQXReaderClass* byExtension = ReaderForExtension(readers, extension, firstBytes);
  if (!isUtf16 || byExtension != ClassForName(readers, u"ANSI")) return byExtension;
  source.SetPosition(start + std::ssize(kUtf16Mark));
  return ClassForName(readers, u"UNICODE");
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
