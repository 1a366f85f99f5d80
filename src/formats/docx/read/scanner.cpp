#include "formats/docx/read/scanner.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "formats/xml/entities.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/limits.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

constexpr int kLargestValue = 4'000'000;  // twice this fits the 24 bits of an attribute
constexpr size_t kLongestReference = 12;
constexpr size_t kMostPrefixes = 64;
constexpr std::string_view kSectionStart = "<![CDATA[";

struct QualifiedName {
  std::string_view prefix, local;
};

QualifiedName SplitName(std::string_view name) {
  const size_t colon = name.find(':');
  if (colon == name.npos) return {{}, name};
  return {name.substr(0, colon), name.substr(colon + 1)};
}

// The value of the first attribute that the test accepts.
template <class Test>
std::optional<std::string_view> FindAttribute(std::string_view rest, Test accepts) {
  for (size_t equals; (equals = rest.find('=')) != rest.npos;) {
    size_t open = equals + 1;
    while (open < rest.size() && IsBlank(rest[open])) ++open;
    if (open == rest.size() || (rest[open] != '"' && rest[open] != '\'')) break;
    const size_t close = rest.find(rest[open], open + 1);
    if (close == rest.npos) break;
    const std::string_view value = rest.substr(open + 1, close - open - 1);
    if (accepts(SplitName(Trim(rest.substr(0, equals))), value)) return value;
    rest.remove_prefix(close + 1);
  }
  return std::nullopt;
}

void AppendUtf8(std::u16string& text, std::string_view bytes) {
  if (std::ranges::any_of(bytes, [](uint8_t byte) { return byte >= 0x80; })) {
    text += FromUtf8(bytes);
    return;
  }
  text.resize(text.size() + bytes.size());
  std::ranges::copy(bytes, text.end() - std::ssize(bytes));
}

// From the "&" to the ";". False for one that means nothing.
bool AppendReference(std::u16string& text, std::string_view reference) {
  if (reference[1] != '#') {
    std::string decoded;
    DecodeEntities(reference, true, decoded);
    if (decoded == "?" || decoded == reference) return false;
    AppendUtf8(text, decoded);
    return true;
  }
  const bool hexadecimal = reference[2] == 'x' || reference[2] == 'X';
  uint32_t code = 0;
  const char* end = &reference.back();
  if (std::from_chars(&reference[hexadecimal ? 3 : 2], end, code, hexadecimal ? 16 : 10).ptr != end)
    return false;
  if (code > 0 && code <= 0x10FFFF) AppendCodePoint(text, code);
  return true;
}

void AppendResolved(std::u16string& text, std::string_view bytes) {
  for (size_t start; (start = bytes.find('&')) != bytes.npos;) {
    AppendUtf8(text, bytes.substr(0, start));
    bytes.remove_prefix(start);
    const size_t end = bytes.substr(0, kLongestReference).find(';');
    const bool resolved = end != bytes.npos && AppendReference(text, bytes.substr(0, end + 1));
    if (!resolved) text += u'&';
    bytes.remove_prefix(resolved ? end + 1 : 1);
  }
  AppendUtf8(text, bytes);
}

}  // namespace

// ---- Attributes

std::optional<std::string_view> TQXDOCXHTMLTag::Raw(std::string_view attribute) const {
  return FindAttribute(attributes, [=](QualifiedName found, std::string_view) {
    return found.local == attribute && found.prefix != "xmlns";
  });
}

std::u16string TQXDOCXHTMLTag::Text(std::string_view attribute) const {
  std::u16string text;
  AppendResolved(text, Word(attribute));
  return text;
}

std::optional<int64_t> TQXDOCXHTMLTag::Long(std::string_view attribute) const {
  const std::string_view text = Trim(Word(attribute));
  int64_t value = 0;
  if (std::from_chars(text.data(), text.data() + text.size(), value).ec != std::errc()) return std::nullopt;
  return value;
}

std::optional<int> TQXDOCXHTMLTag::Number(std::string_view attribute) const {
  const std::optional<int64_t> value = Long(attribute);
  if (!value) return std::nullopt;
  return static_cast<int>(std::clamp<int64_t>(*value, -kLargestValue, kLargestValue));
}

std::optional<int> TQXDOCXHTMLTag::Twips(std::string_view attribute) const {
  return QXDOCXLength(Word(attribute));
}

int TQXDOCXHTMLTag::Exact(std::string_view attribute, int rounded, int step) const {
  const int exact = Number(attribute).value_or(0);
  return exact > 0 && std::abs(exact - rounded) <= step ? exact : rounded;
}

bool TQXDOCXHTMLTag::IsTrue(std::string_view attribute) const {
  const std::string_view value = Word(attribute);
  return value == "1" || SameText(value, "true") || SameText(value, "on");
}

bool TQXDOCXHTMLTag::IsOn() const {
  const std::string_view value = Word();
  return value.empty() || !(value == "0" || SameText(value, "false") || SameText(value, "off"));
}

std::optional<int> QXDOCXLength(std::string_view text) {
  constexpr std::pair<std::string_view, double> kUnits[] = {
      {"pt", 20},  {"in", 1440}, {"cm", 1440 / 2.54}, {"mm", 144 / 2.54},
      {"pc", 240}, {"pi", 240},  {"px", 15}};
  text = Trim(text);
  double value = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
  if (error != std::errc()) return std::nullopt;
  for (const auto& [unit, twips] : kUnits)
    if (text.substr(end - text.data()) == unit) value *= twips;
  return std::clamp(Round(value), -kLargestValue, kLargestValue);
}

// ---- Tags

TQXDOCXReadState::TQXDOCXReadState(std::string_view utf8) : xml_(utf8) {
  // Also those of strict files, whose namespaces have other names.
  for (size_t space = 0; space < std::size(QXDOCXNamespaces); ++space)
    prefixes_.push_back({QXDOCXNamespaces[space].prefix, static_cast<TQXDOCXPrefix>(space)});
}

std::optional<TQXDOCXHTMLTag> TQXDOCXReadState::Root() {
  TQXDOCXHTMLTag root;
  return NextChild(0, root) ? std::optional(root) : std::nullopt;
}

void TQXDOCXReadState::SkipPast(std::string_view end) {
  const size_t found = xml_.find(end, next_);
  next_ = found == xml_.npos ? xml_.size() : found + end.size();
}

// A comment, a declaration or a section of plain text.
void TQXDOCXReadState::SkipMarkup() {
  const std::string_view rest = xml_.substr(next_);
  SkipPast(rest.starts_with("<!--") ? "-->" : rest.starts_with(kSectionStart) ? "]]>" : ">");
}

// A value may hold ">".
size_t TQXDOCXReadState::EndOfTag() const {
  for (size_t at = next_; at < xml_.size(); ++at) {
    const char c = xml_[at];
    if (c == '>') return at;
    if ((c == '"' || c == '\'') && (at = xml_.find(c, at + 1)) == xml_.npos) break;
  }
  return xml_.npos;
}

bool TQXDOCXReadState::NextChild(int parentDepth, TQXDOCXHTMLTag& child) {
  while (depth_ >= parentDepth) {
    next_ = std::min(xml_.find('<', next_), xml_.size());
    const char first = next_ + 1 < xml_.size() ? xml_[next_ + 1] : '\0';
    if (first == '!' || first == '?') {
      SkipMarkup();
      continue;
    }
    const size_t end = EndOfTag();
    if (end == xml_.npos) {
      next_ = xml_.size();
      cutShort_ = true;
      return false;
    }
    const size_t start = std::exchange(next_, end + 1) + 1;
    if (first == '/') {
      --depth_;
      continue;
    }
    const bool wanted = depth_ == parentDepth || parentDepth == kMaxDocxElements;
    child.closed = xml_[end - 1] == '/';
    child.depth = depth_ + 1;
    if (!child.closed) ++depth_;
    if (!wanted) continue;
    NameTag(xml_.substr(start, end - start - child.closed), child);
    return true;
  }
  return false;
}

void TQXDOCXReadState::NameTag(std::string_view inside, TQXDOCXHTMLTag& tag) {
  const size_t length = std::ranges::find_if(inside, IsBlank<char>) - inside.begin();
  tag.attributes = inside.substr(length);
  if (tag.attributes.find("xmlns") != inside.npos) {
    FindAttribute(tag.attributes, [this](QualifiedName name, std::string_view value) {
      if (name.prefix == "xmlns") NamespaceDeclared(name.local, value);
      if (name.prefix.empty() && name.local == "xmlns") NamespaceDeclared({}, value);
      return false;
    });
  }
  const QualifiedName name = SplitName(inside.substr(0, length));
  tag.name = name.local;
  tag.prefix = NamespaceOf(name.prefix);
  tag.kind = tag.prefix == qxdoc_prefix_w ? QXDOCXItemLookup(name.local) : qxdocx_UNDEFINED;
}

// It holds for the rest of the part.
void TQXDOCXReadState::NamespaceDeclared(std::string_view prefix, std::string_view name) {
  const auto known = std::ranges::find(QXDOCXNamespaces, name, &QXDOCXNamespace::name);
  if (known == std::end(QXDOCXNamespaces)) return;
  const auto space = static_cast<TQXDOCXPrefix>(known - QXDOCXNamespaces);
  if (const auto used = std::ranges::find(prefixes_, prefix, &Prefix::text); used != prefixes_.end())
    used->space = space;
  else if (prefixes_.size() < kMostPrefixes)
    prefixes_.push_back({prefix, space});
}

TQXDOCXPrefix TQXDOCXReadState::NamespaceOf(std::string_view prefix) const {
  const auto found = std::ranges::find(prefixes_, prefix, &Prefix::text);
  return found != prefixes_.end() ? found->space : qxdoc_prefix_undefined;
}

std::u16string TQXDOCXReadState::Relation(const TQXDOCXHTMLTag& tag, std::string_view attribute) const {
  const auto value = FindAttribute(tag.attributes, [&](QualifiedName name, std::string_view) {
    return name.local == attribute && NamespaceOf(name.prefix) == qxdoc_prefix_r;
  });
  std::u16string id;
  AppendResolved(id, value.value_or(""));
  return id;
}

std::u16string_view TQXDOCXReadState::TextOf(const TQXDOCXHTMLTag& element) {
  text_.clear();
  while (!element.closed) {
    const size_t start = std::exchange(next_, std::min(xml_.find('<', next_), xml_.size()));
    AppendResolved(text_, xml_.substr(start, next_ - start));
    const std::string_view rest = xml_.substr(next_);
    if (!rest.starts_with("<!") && !rest.starts_with("<?")) break;
    if (rest.starts_with(kSectionStart)) {
      const std::string_view section = rest.substr(kSectionStart.size());
      AppendUtf8(text_, section.substr(0, section.find("]]>")));
    }
    SkipMarkup();
  }
  return text_;
}

}  // namespace vexa
