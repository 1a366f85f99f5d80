// Where a comment of a web page ends. That of XML goes on to the next "-->".
#pragma once

#include <algorithm>
#include <cstddef>
#include <string_view>

namespace vexa {

// How many characters at the end of the text close the comment, whose "<!--" stands before it; 0 for none.
// "<!-->" and "<!--->" are whole comments, and "--!>" closes one as "-->" does.
template <class Text>
size_t EndOfPageComment(const Text& text) {
  const auto closes = [&text](std::string_view mark) {
    return text.size() >= mark.size() && std::equal(mark.rbegin(), mark.rend(), text.rbegin());
  };
  if (closes("-->")) return 3;
  if (closes("--!>")) return 4;
  return (text.size() == 1 && closes(">")) || (text.size() == 2 && closes("->")) ? text.size() : 0;
}

// The length of the comment whose "<!--" stands before this text. The next ">" closes it, if there is one.
inline size_t LengthOfPageComment(std::string_view text) {
  for (size_t at = text.find('>'); at != text.npos; at = text.find('>', at + 1))
    if (const size_t end = EndOfPageComment(text.substr(0, at + 1))) return at + 1 - end;
  return text.size();
}

}  // namespace vexa
