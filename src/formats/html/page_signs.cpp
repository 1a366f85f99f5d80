// How a web page, or a piece of one, is known from a text that compares numbers or has words in angle
// brackets, such as fields for a merge. These would lose what their brackets hold.
#include <algorithm>
#include <optional>

#include "formats/html/elements.h"
#include "formats/html/html_reader.h"
#include "platform/runtime/blanks.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/io/registry.h"

namespace vexa {
namespace {

constexpr size_t kNearStart = 500;

struct Tag {
  std::string_view name;  // of an element of web pages
  bool isClosing = false;
  bool isSure = false;  // no word in brackets looks like that
  size_t end = 0;       // behind its ">"
};

// A comment, a declaration or a condition of an office program.
std::optional<Tag> DeclarationAt(std::string_view text, size_t at) {
  const std::string_view rest = text.substr(at);
  const bool isComment = rest.starts_with("<!--"), isPage = rest.starts_with("<!doctype html");
  if (!isComment && !isPage && !rest.starts_with("<![if") && !rest.starts_with("<![endif"))
    return std::nullopt;
  const size_t end = std::min(text.find(isComment ? "-->" : ">", at), text.size());
  return Tag{.name = isPage ? "html" : "", .isSure = isPage, .end = end + 1};
}

// Of a text in small letters, as all that follows, at one of its brackets.
std::optional<Tag> TagAt(std::string_view text, size_t at) {
  constexpr std::string_view kSure[] = {"html", "p",  "br", "hr", "img", "li", "td",    "tr",
                                        "h1",   "h2", "h3", "h4", "h5",  "h6", "center"};
  if (text[at] != '<') return std::nullopt;
  if (text.substr(at).starts_with("<!")) return DeclarationAt(text, at);
  // The head of a page may end in the midst of a picture.
  const size_t end = std::min(text.find_first_of("<>", at + 1), text.size());
  if (end < text.size() && text[end] == '<') return std::nullopt;
  std::string_view tag = text.substr(at + 1, end - at - 1);
  const bool isClosing = tag.starts_with('/');
  tag.remove_prefix(isClosing);
  const std::string_view name = tag.substr(0, tag.find_first_of(" \t\r\n/"));
  const bool isOfOffice = name.find(':') != name.npos;
  if (!isOfOffice && !html::IsElementName(FromSystem(name))) return std::nullopt;
  tag = Trim(tag.substr(name.size()));
  while (tag.ends_with('/')) tag = Trim(tag.substr(0, tag.size() - 1));
  const bool hasValue = tag.find('=', 1) < tag.find("={");  // which scripts have
  if (!hasValue && tag.find_first_of(" \t\r\n=") != tag.npos) return std::nullopt;
  if (isOfOffice) return Tag{.end = end + 1};
  const bool isSure = isClosing || hasValue || (tag.empty() && std::ranges::count(kSure, name) > 0);
  return Tag{name, isClosing, isSure, end + 1};
}

std::string_view BehindComments(std::string_view text) {
  for (;;) {
    text = TrimLeft(text);
    const std::string_view end = text.starts_with("<!--") ? "-->"
                                 : text.starts_with("<?") ? "?>"
                                 : text.starts_with("<%") ? "%>"
                                 : text.starts_with("<!doctype") && !text.starts_with("<!doctype html") ? ">"
                                                                                                        : "";
    const size_t at = end.empty() ? text.npos : text.find(end);
    if (at == text.npos) return text;
    text.remove_prefix(at + end.size());
  }
}

// Whether there are tags in a text, and no other words in angle brackets.
bool HasTagsAlone(std::string_view text) {
  bool hasTag = false;
  for (size_t at = 0; (at = text.find_first_of("<>", at)) < kNearStart;) {
    if (const std::optional<Tag> tag = TagAt(text, at)) {
      hasTag = true;
      at = tag->end;
      continue;
    }
    const char next = ++at < text.size() ? text[at] : '\0';
    // Behind a tag, a comparison or an arrow is one of careless authors.
    if (!hasTag || (text[at - 1] == '<' && (next == '/' || html::IsAsciiLetter(next)))) return false;
  }
  return hasTag;
}

bool Has(bool Tag::*sign, std::string_view text) {
  for (size_t at = 0; (at = text.find('<', at)) != text.npos;) {
    const std::optional<Tag> tag = TagAt(text, at);
    if (tag && (*tag).*sign) return true;
    at = tag ? tag->end : at + 1;
  }
  return false;
}

}  // namespace

bool TQXHTMLReader::UseForContents(const InputHead& head) {
  const std::string folded = FoldAscii(head.text);
  const std::string_view text = BehindComments(folded);
  const std::optional<Tag> first = text.empty() ? std::nullopt : TagAt(text, 0);
  if (first && first->name == "html") return true;
  if (first && !first->name.empty() && Has(&Tag::isClosing, text)) return true;
  return !head.isTextFile && HasTagsAlone(text) && Has(&Tag::isSure, text);
}

}  // namespace vexa
