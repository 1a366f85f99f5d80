/*
 * Turns the text behind a tag's name into lines of name, "=" and value, and writes such lines back
 * as markup. ReadParams takes off quotes and resolves references before it stores a line, and
 * AppendParams puts them back, so the code between them works on plain values. Names and values
 * are split from their line at each access and returned as views into it, which hold until that
 * line changes.
 */
#include "formats/xml/xml_params.h"

#include <algorithm>

#include "formats/xml/entities.h"
#include "platform/runtime/blanks.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

std::string MakeLine(std::string_view name, std::string_view value) {
  std::string line;
  line.reserve(name.size() + 1 + value.size());
  ((line += name) += '=') += value;
  return line;
}

}  // namespace

std::string_view TQXXMLParams::Name(int index) const {
  const auto parts = SplitNameValue(lines_.at(index));
  return parts.hasValue ? parts.name : std::string_view();
}

std::string_view TQXXMLParams::Value(int index) const {
  return SplitNameValue(lines_.at(index)).value;
}

void TQXXMLParams::Add(std::string_view name, std::string_view value) {
  lines_.push_back(MakeLine(name, value));
}

void TQXXMLParams::SetLine(int index, std::string_view name, std::string_view value) {
  lines_.at(index) = MakeLine(name, value);
}

int TQXXMLParams::IndexOfName(std::string_view name) const {
  for (size_t i = 0; i < lines_.size(); ++i) {
    std::string_view line = lines_[i];
    // The size test must come first, as it keeps the index behind the name in range. For "id", the
    // line "idx=1" has an "x" at place 2 and is passed over, while "ID=7" matches. Of two equal
    // names the first wins.
    if (line.size() > name.size() && line[name.size()] == '=' && SameText(line.substr(0, name.size()), name))
      return static_cast<int>(i);
  }
  return -1;
}

void ReadParams(std::string_view text, const XmlParamRules& rules, TQXXMLParams& params) {
  size_t pos = 0;
  std::string decoded;
  auto skipBlanks = [&] {
    while (pos < text.size() && IsXMLBlank(text[pos])) ++pos;
  };
  for (skipBlanks(); pos < text.size(); skipBlanks()) {
    size_t start = pos;
    while (pos < text.size() && !IsXMLBlank(text[pos]) && text[pos] != '=') ++pos;
    std::string_view name = text.substr(start, pos - start);
    skipBlanks();
    if (pos == text.size() || text[pos] != '=') {
      if (rules.keepUnvalued) params.Add(name, {});
      continue;
    }
    ++pos;
    skipBlanks();

    std::string_view value;
    if (pos < text.size() && (text[pos] == '"' || text[pos] == '\'')) {
      // Without a closing quote the value runs to the end: in a="x the search yields 4, the value
      // is "x" and reading stops at 4.
      size_t end = std::min(text.find(text[pos], pos + 1), text.size());
      value = text.substr(pos + 1, end - pos - 1);
      pos = std::min(end + 1, text.size());
    } else {
      start = pos;
      while (pos < text.size() && !IsXMLBlank(text[pos])) ++pos;
      value = text.substr(start, pos - start);
    }
    if (name.empty() || (value.empty() && !rules.keepEmpty)) continue;
    if (value.find('&') != value.npos) {
      DecodeEntities(value, rules.utf8, decoded);
      // The view points into the shared buffer, so Add has to copy it before the next round
      // decodes into it.
      value = decoded;
    }
    params.Add(name, value);
  }
}

void AppendParams(std::string& out, const TQXXMLParams& params, bool lineBreaks) {
  for (int i = 0; i < params.Count(); ++i) {
    const std::string& line = params.Line(i);
    if (line.empty()) continue;
    out += lineBreaks ? "\r\n " : " ";
    const auto parts = SplitNameValue(line);
    out += parts.name;
    if (!parts.hasValue) continue;
    out += "=\"";
    AppendEscaped(out, parts.value, kAttributeEscapes);
    out += '"';
  }
}

}  // namespace vexa
