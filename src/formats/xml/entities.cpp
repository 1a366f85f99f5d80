#include "formats/xml/entities.h"

#include "formats/xml/html_symbols.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/latin1_names.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

struct Entity {
  const char* name;
  char16_t code;
};

constexpr Entity kEntityTable[] = {
    {"#10", 10}, {"#13", 13}, {"quot", 34}, {"apos", 39}, {"amp", 38}, {"lt", 60}, {"gt", 62}, {"frasl", 47},
};

constexpr EscapeTable NamesBelow(int limit) {
  EscapeTable table{};
  for (const Entity& entity : kEntityTable)
    if (entity.code < limit) table[entity.code] = entity.name;
  for (int code = kFirstLatin1Name; code < limit; ++code) table[code] = kLatin1Names[code - kFirstLatin1Name];
  return table;
}

constexpr EscapeTable NamesOf(std::string_view characters) {
  EscapeTable all = NamesBelow(256), table{};
  for (char c : characters) table[static_cast<uint8_t>(c)] = all[static_cast<uint8_t>(c)];
  return table;
}

// XML has no way to write the other control characters.
constexpr EscapeTable AttributeEscapes() {
  EscapeTable table = NamesOf("<>&\"\n\r");
  for (int c = 0; c < ' '; ++c)
    if (!table[c]) table[c] = c == '\t' ? "#9" : "";
  return table;
}

// Only what can belong to a name: in "?a=1&b=2" the "&" is a character of its own.
bool IsNameByte(uint8_t c) {
  return (c >= '0' && c <= '9') || ((c | 0x20) >= 'a' && (c | 0x20) <= 'z') || c >= 0x80 || c == '#' ||
         c == '_' || c == '-' || c == '.' || c == ':' || c == '$';
}

constexpr int kUnknown = -1;

// The longer names of HTML need their ";": addresses may end in "&lang" and the like.
int CharacterOf(std::string_view name, bool complete) {
  if (name[0] == '#') {
    int code = StrToIntDef(name.substr(1), kUnknown);
    return code > 0 && code <= 0x10FFFF && (code < 0xD800 || code >= 0xE000) ? code : kUnknown;
  }
  for (const Entity& entity : kEntityTable)
    if (name == entity.name) return entity.code;
  int code = Latin1Character([&](std::string_view other) { return name == other; });
  return code >= 0 || !complete ? code : HtmlSymbolOf(name);
}

// Answers whether UTF-8 was written.
bool AppendCharacter(std::string& out, int code, bool utf8) {
  if (code < 0x80 || (code < 0x100 && !utf8)) {
    out += static_cast<char>(code);
    return false;
  }
  std::u16string text;
  AppendCodePoint(text, static_cast<char32_t>(code));
  if (utf8) {
    out += ToUtf8(text);
  } else {
    bool lost = false;
    std::string byte = ToSystem(text, &lost);
    out += lost ? "?" : byte;
  }
  return utf8;
}

}  // namespace

constinit const EscapeTable kEntityNameMap = NamesBelow(256);
constinit const EscapeTable kUtf8EntityNames = NamesBelow(128);
constinit const EscapeTable kXmlEscapes = NamesOf("<>&\"\n\r");
constinit const EscapeTable kHtmlEscapes = NamesOf("<>&\n\r");
constinit const EscapeTable kAttributeEscapes = AttributeEscapes();
constinit const EscapeTable kMarkupEscapes = NamesOf("<>&");

bool DecodeEntities(std::string_view text, bool utf8, std::string& out, TextNeighbours neighbours) {
  out.clear();
  bool wroteUtf8 = false;
  bool lineBreak = false;  // dropped since the last character
  auto partWords = [&](bool joined) {
    if (lineBreak && joined) out += ' ';
    lineBreak = false;
  };
  for (size_t i = 0; i < text.size();) {
    auto c = static_cast<uint8_t>(text[i]);
    if (c < ' ') {
      lineBreak |= c == '\n' || c == '\r' || c == '\t';
      ++i;
      continue;
    }
    partWords(c != ' ' && (out.empty() ? neighbours.before : out.back() != ' '));
    if (c != '&') {
      size_t start = i;
      while (i < text.size() && static_cast<uint8_t>(text[i]) >= ' ' && text[i] != '&') ++i;
      out.append(text, start, i - start);
      continue;
    }
    size_t end = i + 1;
    while (end < text.size() && IsNameByte(static_cast<uint8_t>(text[end]))) ++end;
    bool complete = end < text.size() && text[end] == ';';
    int code = kUnknown;
    if (end > i + 1 && (complete || end == text.size()))
      code = CharacterOf(text.substr(i + 1, end - i - 1), complete);
    if (code != kUnknown) {
      wroteUtf8 |= AppendCharacter(out, code, utf8);
      i = end + complete;
    } else if (complete && end > i + 1) {
      out += '?';
      i = end + 1;
    } else {
      out += '&';
      ++i;
    }
  }
  partWords(neighbours.behind && !out.empty() && out.back() != ' ');
  return wroteUtf8;
}

void AppendEscaped(std::string& out, std::string_view text, const EscapeTable& escapes) {
  size_t start = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    const char* name = escapes[static_cast<uint8_t>(text[i])];
    if (!name) continue;
    out.append(text, start, i - start);
    if (*name) ((out += '&') += name) += ';';
    start = i + 1;
  }
  out.append(text, start);
}

}  // namespace vexa
