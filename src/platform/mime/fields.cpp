#include "platform/mime/fields.h"

#include <algorithm>

#include "platform/runtime/blanks.h"
#include "platform/text/unicode.h"

namespace vexa {

std::string_view WithLineFeeds(std::string_view message, std::string& storage) {
  if (message.find('\n') != message.npos) return message;
  storage = message;
  std::ranges::replace(storage, '\r', '\n');
  return storage;
}

std::string_view TakeMimeLine(std::string_view& rest) {
  std::string_view line = rest.substr(0, rest.find('\n'));
  rest.remove_prefix(std::min(line.size() + 1, rest.size()));
  while (line.ends_with('\r')) line.remove_suffix(1);
  return line;
}

MimeFields::MimeFields(std::string_view& rest) {
  std::string_view stray;
  for (std::string_view ahead = rest; !ahead.empty(); rest = ahead) {
    const std::string_view line = TakeMimeLine(ahead);
    const auto [name, value, hasColon] = SplitNameValue(line, ':');
    if (line.empty()) {
      rest = ahead;
      return;
    }
    if (fields_.empty() && line.starts_with("From ")) continue;  // that one parts the messages of a mailbox
    if (IsBlank(line[0]) && !fields_.empty())
      fields_.back().second += line;
    else if (hasColon)
      fields_.emplace_back(Trim(name), value);
    else if (fields_.empty())
      return;
    else if (stray.empty())
      stray = rest;
  }
  if (!stray.empty()) rest = stray;
}

std::string_view MimeFields::operator[](std::string_view name) const {
  const auto found =
      std::ranges::find_if(fields_, [name](const Field& field) { return SameText(field.first, name); });
  return found == fields_.end() ? std::string_view() : Trim(std::string_view(found->second));
}

}  // namespace vexa
