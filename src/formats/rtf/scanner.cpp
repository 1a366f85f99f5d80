#include "formats/rtf/scanner.h"

#include <algorithm>
#include <array>

#include "wordproc/core/basics/hex_data.h"

namespace vexa::rtf {
namespace {

constexpr size_t kLongestWord = 60;
constexpr int kMostDigits = 9;  // so that every parameter fits, and the sum of two

constexpr auto kIsText = [] {
  std::array<bool, 256> isText{};
  for (int c = 0; c < 256; ++c) isText[c] = (c >= ' ' || c == '\t') && c != '\\' && c != '{' && c != '}';
  return isText;
}();

constexpr bool IsWordLetter(int c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

constexpr bool IsDecimalDigit(int c) {
  return c >= '0' && c <= '9';
}

}  // namespace

Token Scanner::Next() {
  while (at_ < input_.size()) {
    const size_t start = at_;
    const uint8_t c = static_cast<uint8_t>(input_[at_++]);
    if (kIsText[c]) {
      size_t end = at_;
      while (end < input_.size() && kIsText[static_cast<uint8_t>(input_[end])]) ++end;
      at_ = end;
      return {.kind = Token::kText, .bytes = input_.substr(start, end - start)};
    }
    if (c == '{') return {.kind = Token::kOpen};
    if (c == '}') return {.kind = Token::kClose};
    if (Token token; c == '\\' && ReadEscape(token)) return token;
    if (c == 0 && endsAtZero_) input_ = input_.substr(0, at_);
  }
  return {};
}

bool Scanner::GroupFollows() const {
  const size_t next = input_.find_first_not_of(" \t\r\n", at_);
  return next != input_.npos && input_[next] == '{';
}

// After a backslash. False when what follows means nothing.
bool Scanner::ReadEscape(Token& token) {
  const int c = Peek();
  if (IsWordLetter(c)) return ReadWord(token);
  if (c < 0) return false;
  ++at_;
  switch (c) {
    case '\\':
    case '{':
    case '}': token = {.kind = Token::kByte, .value = c}; return true;
    case '\'': {
      const int high = input_.size() - at_ >= 2 ? QXHexDigit(input_[at_]) : -1;
      const int low = high >= 0 ? QXHexDigit(input_[at_ + 1]) : -1;
      if (low >= 0) at_ += 2;
      token = {.kind = Token::kByte, .value = low >= 0 ? high * 16 + low : c};
      return true;
    }
    case '~': token = {.kind = Token::kCharacter, .value = 0xA0}; return true;
    case '_': token = {.kind = Token::kCharacter, .value = '-'}; return true;
    case '\t': token = {.kind = Token::kCharacter, .value = '\t'}; return true;
    case '\r':
    case '\n': token = {.kind = Token::kLineEnd}; return true;
    case '-': token = {.kind = Token::kSoftHyphen}; return true;
    case '*': token = ReadStarred(); return true;
    default: return false;
  }
}

// False for an unknown word.
bool Scanner::ReadWord(Token& token) {
  const size_t start = at_;
  while (at_ - start < kLongestWord && IsWordLetter(Peek())) ++at_;
  const ControlWord* word = FindControlWord(input_.substr(start, at_ - start));
  int32_t value = word ? word->preset : 0;
  if (IsDecimalDigit(Peek()) || Peek() == '-') value = ReadNumber();
  if (Peek() > 0 && Peek() <= ' ' && Peek() != '\t') ++at_;
  token = {.kind = Token::kWord, .value = value, .word = word};
  return word != nullptr;
}

Token Scanner::ReadStarred() {
  while (Peek() >= 0 && Peek() <= ' ') ++at_;
  if (Peek() != '\\') return {.kind = Token::kUnknownGroup};
  const size_t start = at_++;
  if (Token token; IsWordLetter(Peek()) && ReadWord(token)) {
    const ControlWord& word = *token.word;
    if (word.kind == ControlWord::kGroup || word.Is(ListWord::CharacterStyle) || word.Is(CharWord::Unicode))
      return token;
  }
  at_ = start;
  return {.kind = Token::kUnknownGroup};
}

int32_t Scanner::ReadNumber() {
  bool negative = false;
  for (; Peek() == '-'; ++at_) negative = !negative;
  int32_t value = 0;
  for (size_t digits = 0; IsDecimalDigit(Peek()); ++at_, ++digits)
    if (digits < kMostDigits) value = value * 10 + (Peek() - '0');
  return negative ? -value : value;
}

std::string_view Scanner::TakeBytes(size_t count) {
  const std::string_view bytes = input_.substr(at_, count);
  at_ += bytes.size();
  return bytes;
}

void Scanner::SkipHexDigits() {
  at_ = std::min(input_.find_first_not_of("0123456789abcdefABCDEF \t\r\n", at_), input_.size());
}

void Scanner::SkipFallback(int32_t count) {
  while (count > 0) {
    const int c = Peek();
    if (c <= 0 || c == '{' || c == '}') return;
    if (c == '\\' && !input_.substr(at_).starts_with("\\'")) return;
    TakeBytes(c == '\\' ? 4 : 1);
    if (c >= ' ' || c == '\t') --count;
  }
}

void Scanner::SkipRestOfGroup() {
  size_t depth = 0;
  while (at_ < input_.size()) {
    const char c = input_[at_];
    if (c == '}' && depth-- == 0) return;
    if (c == 0 && endsAtZero_) return;
    ++at_;
    if (c == '{') ++depth;
    if (c != '\\') continue;
    // Raw data may hold braces.
    if (Token token; !IsWordLetter(Peek()))
      TakeBytes(1);
    else if (ReadWord(token) && token.word->Is(PictureWord::Binary) && token.value > 0)
      TakeBytes(static_cast<size_t>(token.value));
  }
}

}  // namespace vexa::rtf
