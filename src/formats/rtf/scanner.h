// Splits RTF into tokens, without copying and without knowing what they mean.
//
//   {  }              open and close a group
//   \word  \word-12   a control word of up to 60 letters with its parameter; one blank after it is its end
//   \*\word           the same, in a group that may be passed over when the word is unknown
//   \'e9              a byte of text;  \\ \{ \} are these characters
//   \~ \_ \-          a blank that does not break, a hyphen, a place where a word may break
//   \ and a line end  a line break, or the end of a paragraph
//   anything else     text; line ends and other control characters but the tab mean nothing
#pragma once

#include <cstdint>
#include <string_view>

#include "formats/rtf/control_words.h"

namespace vexa::rtf {

struct Token {
  enum Kind : uint8_t {
    kEnd,
    kOpen,
    kClose,
    kText,          // bytes
    kByte,          // value
    kCharacter,     // value; no code page applies to it
    kWord,          // word and value
    kUnknownGroup,  // the rest of the group is not for us
    kSoftHyphen,
    kLineEnd,
  };

  Kind kind = kEnd;
  int32_t value = 0;
  const ControlWord* word = nullptr;
  std::string_view bytes = {};
};

class Scanner {
 public:
  // Texts of the clipboard end with a zero byte, and anything may follow it.
  Scanner(std::string_view input, bool endsAtZero) : input_(input), endsAtZero_(endsAtZero) {}

  Token Next();  // passes over unknown words
  size_t Position() const { return at_; }
  bool GroupFollows() const;  // after blanks

  std::string_view TakeBytes(size_t count);  // as many as there are
  void SkipHexDigits();                      // and the blanks between them
  // The characters that follow a \u for readers without Unicode. A brace or a control word ends them.
  void SkipFallback(int32_t count);
  void SkipRestOfGroup();  // stops before its closing brace

 private:
  int Peek() const { return at_ < input_.size() ? static_cast<uint8_t>(input_[at_]) : -1; }
  bool ReadEscape(Token& token);
  bool ReadWord(Token& token);
  Token ReadStarred();
  int32_t ReadNumber();

  std::string_view input_;
  size_t at_ = 0;
  bool endsAtZero_;
};

}  // namespace vexa::rtf
