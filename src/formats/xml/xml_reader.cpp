// Splits a document into start tags, end tags, texts, CDATA sections and comments.
//
//   <!DOCTYPE a [...]>  skipped
//   <!-- note -->       comment, as is any other <!...>
//   <![CDATA[ ... ]]>   section
//   <a x="1" y='2'>     start tag; in a value behind "=" stand ">" and "<" as they are
//   <a/>                start tag of a closed element, which has no end tag; so has <?a?>
//   </a>                end tag
//   a < b << c          a "<" before a blank or another "<" is text
#include <algorithm>

#include "formats/xml/entities.h"
#include "formats/xml/xml_interface.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/restored.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/io/page_comments.h"

namespace vexa {
namespace {

constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";
constexpr std::string_view kSectionStart = "![CDATA[", kSectionEnd = "]]>";
constexpr std::string_view kDoctype = "!DOCTYPE";
constexpr std::string_view kHtmlEmptyTags[] = {"HR",  "BR",    "META",     "BASEFONT",
                                               "IMG", "INPUT", "!DOCTYPE", "PARAM"};

bool NeedsDecoding(std::string_view text) {
  bool needs = false;
  for (char c : text) needs |= static_cast<uint8_t>(c) < ' ' || c == '&';
  return needs;
}

size_t SkipLineBreaks(std::string_view text, size_t pos) {
  while (pos < text.size() && (text[pos] == '\n' || text[pos] == '\r')) ++pos;
  return pos;
}

// The next "<" that starts markup, or the end.
size_t FindMarkup(std::string_view text, size_t pos) {
  while ((pos = text.find('<', pos)) != text.npos) {
    size_t next = SkipLineBreaks(text, pos + 1);
    if (next < text.size() && !IsXMLBlank(text[next]) && text[next] != '<') return pos;
    pos = next;
  }
  return text.size();
}

// The ">" of a tag, or the end. Quotes count only where a value starts.
size_t FindTagEnd(std::string_view text, size_t pos) {
  char last = 0;
  for (; pos < text.size() && text[pos] != '>'; ++pos) {
    char c = text[pos];
    if (last == '=' && (c == '"' || c == '\'')) {
      pos = text.find(c, pos + 1);
      if (pos == text.npos) return text.size();
    }
    if (!IsXMLBlank(c)) last = c;
  }
  return pos;
}

// Behind the ">" of a document type. Its inner part holds quotes, comments and declarations of their own.
size_t SkipDoctype(std::string_view text, size_t start, bool wellFormed) {
  bool inner = false;
  for (size_t pos = start; wellFormed && pos < text.size(); ++pos) {
    char c = text[pos];
    if (c == '>' && !inner) return pos + 1;
    if (c == '[' || c == ']') inner = c == '[';
    if (c == '"' || c == '\'') pos = text.find(c, pos + 1);
    if (c == '<' && text.substr(pos, 4) == "<!--") pos = text.find("-->", pos);
    if (pos == text.npos) break;
  }
  // Something in it is not closed.
  size_t end = text.find_first_of("[>", start);
  if (end != text.npos && text[end] == '[') end = text.find(']', end);
  if (end != text.npos) end = text.find('>', end);
  return end == text.npos ? text.size() : end + 1;
}

// The encoding that the XML declaration names, in lower case.
std::string DeclaredEncoding(std::string_view document) {
  if (document.starts_with(kByteOrderMark)) document.remove_prefix(kByteOrderMark.size());
  document = Trim(document.substr(0, document.find('>')));
  constexpr std::string_view kDeclaration = "<?xml";
  if (document.size() <= kDeclaration.size() || !StartsWithText(document, kDeclaration) ||
      !IsXMLBlank(document[kDeclaration.size()]))
    return {};
  TQXXMLParams params;
  ReadParams(document.substr(kDeclaration.size()), {}, params);
  int index = params.IndexOfName("encoding");
  return index < 0 ? std::string() : FoldAscii(params.Value(index));
}

}  // namespace

struct TQXCustomXMLInterface::Scan {
  std::string_view document;
  size_t pos = 0;
  bool inText = false;  // the last markup was no start tag: an element's text may go on here
  bool doctypeRead = false;
  bool commentsEnd = true;  // false once no "-->" is left
  std::string decoded = {};
};

void TQXCustomXMLInterface::ReadEncoding(std::string_view document) {
  std::string declared = DeclaredEncoding(document);
  if (declared.empty()) {
    utf8_ = IsValidUtf8(document);
    encoding_ = utf8_ ? "utf-8" : "windows-1252";
  } else {
    utf8_ = declared.find("utf-8") != declared.npos || declared.find("utf8") != declared.npos;
    encoding_ = declared;
  }
}

void TQXCustomXMLInterface::ParseXML() {
  // Whoever is told of an element may save it at once, which fills the memory stream.
  Restored source(memoryStream_, std::make_unique<TMemoryStream>());
  std::string_view document = source.Saved()->Bytes();
  document = document.substr(0, document.find('\0'));
  ReadEncoding(document);

  Scan scan{.document = document};
  if (document.starts_with(kByteOrderMark)) scan.pos = kByteOrderMark.size();
  while (scan.pos < document.size()) {
    size_t markup = FindMarkup(document, scan.pos);
    if (markup > scan.pos) ReadText(scan, markup);
    if (markup == document.size()) break;
    scan.pos = SkipLineBreaks(document, markup + 1);
    ReadMarkup(scan);
  }

  if (Depth() == 0) return;
  posInData_ = static_cast<int64_t>(document.size());
  DoError(qxxmlUnexpectedEndOfFile);
  while (Depth() > 0) {
    TQXXMLInterfaceStack closed = PopTag();
    DoEndTag(closed.Tag);
  }
}

void TQXCustomXMLInterface::ReadText(Scan& scan, size_t end) {
  posInData_ = static_cast<int64_t>(scan.pos);
  std::string_view text = scan.document.substr(scan.pos, end - scan.pos);
  hasUTF8_ = false;
  if (NeedsDecoding(text)) {
    size_t next = SkipLineBreaks(scan.document, end + 1);
    bool goesOn = next < scan.document.size() && scan.document[next] != '/';
    hasUTF8_ = DecodeEntities(text, utf8_, scan.decoded, {.before = scan.inText, .behind = goesOn});
    text = scan.decoded;
  }
  DoText(text);
}

void TQXCustomXMLInterface::ReadMarkup(Scan& scan) {
  std::string_view document = scan.document, rest = document.substr(scan.pos);
  posInData_ = static_cast<int64_t>(scan.pos);
  if (rest.starts_with(kSectionStart)) {
    size_t start = scan.pos + kSectionStart.size();
    size_t end = std::min(document.find(kSectionEnd, start), document.size());
    scan.pos = end + kSectionEnd.size();
    scan.inText = true;
    DoReadCDATA(document.substr(start, end - start));
  } else if (StartsWithText(rest, kDoctype)) {
    scan.pos = SkipDoctype(document, scan.pos + kDoctype.size(), !scan.doctypeRead);
    scan.doctypeRead = true;
  } else if (rest[0] == '!') {
    ReadComment(scan);
  } else {
    size_t end = FindTagEnd(document, scan.pos);
    std::string_view tag = document.substr(scan.pos, end - scan.pos);
    scan.pos = end + 1;
    scan.inText = !ProcessTag(tag);
  }
}

void TQXCustomXMLInterface::ReadComment(Scan& scan) {
  std::string_view document = scan.document;
  size_t start = scan.pos + 1, end;
  if (document.substr(start, 2) == "--") {
    const size_t text = start + 2;
    if (!scan.commentsEnd)
      end = document.npos;
    else
      end = htmlMode_ ? text + LengthOfPageComment(document.substr(text)) : document.find("-->", text);
    if (end >= document.size()) {
      scan.commentsEnd = false;
      end = document.find("->", text);
    }
  } else {
    end = document.find('>', start);
  }
  end = std::min(end, document.size());
  scan.pos = std::min(document.find('>', end), document.size()) + 1;
  scan.inText = true;

  std::string_view comment = document.substr(start, end - start);
  while (comment.starts_with('-')) comment.remove_prefix(1);
  while (!comment.empty() && (comment.back() == '-' || IsXMLBlank(comment.back()))) comment.remove_suffix(1);
  comment = Trim(comment);
  if (!comment.empty()) DoComment(comment);
}

bool TQXCustomXMLInterface::ProcessTag(std::string_view tag) {
  if (tag.empty()) return false;
  if (tag[0] == '/') {
    ProcessEndTag(Trim(tag.substr(1)));
    return false;
  }
  // An instruction such as <?page-break?> has no end tag either.
  bool isClosed = tag.back() == '/' || tag[0] == '?';
  if (isClosed && tag.size() > 1 && (tag.back() == '/' || tag.back() == '?')) tag.remove_suffix(1);
  size_t nameEnd = static_cast<size_t>(std::find_if(tag.begin(), tag.end(), IsXMLBlank) - tag.begin());
  std::string_view name = tag.substr(0, nameEnd);

  std::unique_ptr<TQXXMLParams> params;
  if (nameEnd < tag.size()) {
    params = std::make_unique<TQXXMLParams>();
    ReadParams(tag.substr(nameEnd),
               {.utf8 = utf8_, .keepEmpty = loadEmptyParams_, .keepUnvalued = allowEmptyParameters_},
               *params);
  }

  if (tagsToReadAsClosed_.Count() > 0 && tagsToReadAsClosed_.IndexOf(Decode(name)) >= 0) isClosed = true;
  if (ignoredTags_.Count() > 0 && ignoredTags_.IndexOf(Decode(name)) >= 0) return false;
  if (htmlMode_ && !isClosed) {
    auto isName = [&](std::string_view empty) { return SameText(empty, name); };
    if (isName("li") && SameText(CurrentTag(), "li"))
      PopTags("li");
    else
      isClosed = std::any_of(std::begin(kHtmlEmptyTags), std::end(kHtmlEmptyTags), isName);
  }

  if (SameText(name, "?xml")) return false;
  if (SameText(name, "?xml-stylesheet") && params) {
    int type = params->IndexOfName("type"), href = params->IndexOfName("href");
    // Transformations and the like stay instructions.
    if (type < 0 || SameText(params->Value(type), "text/css")) {
      if (href >= 0 && !params->Value(href).empty())
        styleSheets_.push_back({.URL = std::string(params->Value(href))});
      return false;
    }
  }
  if (!isClosed) PushTag(name);
  DoStartTag(name, params, isClosed);
  return !isClosed;
}

void TQXCustomXMLInterface::ProcessEndTag(std::string_view name) {
  if (!tags_.Holds(name)) {
    DoError(qxxmlErrCloseTagIgnored);
    return;
  }
  for (bool found = false; !found && Depth() > 0;) {
    found = SameText(CurrentTag(), name);
    if (!found) DoError(qxxmlErrMissingCloseTags);
    TQXXMLInterfaceStack closed = PopTag();
    DoEndTag(closed.Tag);
  }
}

}  // namespace vexa
