// Texts as interface methods pass them:
//
//   | length in bytes, 32 bits | UTF-16 units ... | a zero unit |
//                              ^ the address that is passed; nullptr is the empty text
//
// An out parameter hands the text over: who receives it frees it.
#pragma once

#include <string_view>
#include <utility>

namespace vexa {

char16_t* AllocateWide(std::u16string_view text);
void FreeWide(char16_t* text);
std::u16string_view WideView(const char16_t* text);

// Owns one such text.
class WideString {
 public:
  WideString() = default;
  explicit WideString(std::u16string_view text) : text_(AllocateWide(text)) {}
  WideString(const WideString& other) : WideString(other.View()) {}
  WideString(WideString&& other) noexcept : text_(other.Detach()) {}
  WideString& operator=(WideString other) noexcept {
    std::swap(text_, other.text_);
    return *this;
  }
  ~WideString() { FreeWide(text_); }

  std::u16string_view View() const { return WideView(text_); }
  const char16_t* Get() const { return text_; }
  // For an out parameter; what was held before is freed.
  char16_t** Receive() {
    FreeWide(Detach());
    return &text_;
  }
  char16_t* Detach() { return std::exchange(text_, nullptr); }

 private:
  char16_t* text_ = nullptr;
};

}  // namespace vexa
