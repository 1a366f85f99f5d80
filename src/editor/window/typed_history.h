// The last characters that were typed in one go, in which addresses are recognised.
#pragma once

#include <algorithm>
#include <cstdlib>
#include <string>
#include <string_view>

namespace vexa {

class TypedHistory {
 public:
  static constexpr int kLength = 40;

  // A backspace takes the last one back.
  void Add(char16_t c) {
    if (c != u'\b')
      text_ += c;
    else if (!text_.empty())
      text_.pop_back();
    if (std::ssize(text_) > kLength) text_.erase(0, 1);
  }
  void Break() { text_.clear(); }  // the cursor went elsewhere

  // At most so many; with a negative count, of the last word only.
  std::u16string Last(int count) const {
    const auto ends = [count](char16_t c) {
      return count < 0 && (c <= u' ' || std::u16string_view(u"!(),?").find(c) != std::u16string_view::npos);
    };
    const auto limit = text_.rbegin() + std::min<int64_t>(std::llabs(count), std::ssize(text_));
    return {std::find_if(text_.rbegin(), limit, ends).base(), text_.end()};
  }

 private:
  std::u16string text_;
};

}  // namespace vexa
