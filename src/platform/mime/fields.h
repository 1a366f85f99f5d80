// The header of a message or of a part of it: lines of "Name: value". A line that begins with a blank goes on
// with the one before.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vexa {

// Some old programs end all lines with CR alone. A message that is changed lies in the storage.
std::string_view WithLineFeeds(std::string_view message, std::string& storage);
// Without its end, which is taken too.
std::string_view TakeMimeLine(std::string_view& rest);

class MimeFields {
 public:
  using Field = std::pair<std::string_view, std::string>;  // name and value

  // Leaves the body in the text. Where no empty line is before it, it begins with the first line that is no
  // field.
  explicit MimeFields(std::string_view& rest);

  std::string_view operator[](std::string_view name) const;
  auto begin() const { return fields_.begin(); }
  auto end() const { return fields_.end(); }

 private:
  std::vector<Field> fields_;
};

}  // namespace vexa
