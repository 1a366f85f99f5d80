// The header of a message or of a part of it: lines of "Name: value". A line that begins with a blank goes on
// with the one before.
#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vexa {

// Without its end, which is taken too.
std::string_view TakeMimeLine(std::string_view& rest);

class MimeFields {
 public:
  using Field = std::pair<std::string_view, std::string>;  // name and value

  explicit MimeFields(std::string_view& rest);  // leaves the body in the text

  std::string_view operator[](std::string_view name) const;
  auto begin() const { return fields_.begin(); }
  auto end() const { return fields_.end(); }

 private:
  std::vector<Field> fields_;
};

}  // namespace vexa
