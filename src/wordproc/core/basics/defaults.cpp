#include "wordproc/core/basics/defaults.h"

#include <mutex>

namespace vexa {
namespace {

class SharedText {
 public:
  explicit SharedText(std::u16string_view text) : text_(text) {}
  std::u16string Get() const {
    std::lock_guard lock(lock_);
    return text_;
  }
  void Set(std::u16string_view text) {
    std::lock_guard lock(lock_);
    text_ = text;
  }

 private:
  mutable std::mutex lock_;
  std::u16string text_;
};

SharedText& DefaultFontName() {
  static SharedText name(u"Arial");
  return name;
}

SharedText& EmojiFontName() {
  static SharedText name(u"Segoe UI Emoji");
  return name;
}

SharedText& BulletFont() {
  static SharedText name(u"");
  return name;
}

}  // namespace

std::u16string QXDefaultFontName() {
  return DefaultFontName().Get();
}
void SetQXDefaultFontName(std::u16string_view name) {
  DefaultFontName().Set(name);
}

std::u16string QXEmojiFontName() {
  return EmojiFontName().Get();
}
void SetQXEmojiFontName(std::u16string_view name) {
  EmojiFontName().Set(name);
}

std::u16string QXBulletFont() {
  return BulletFont().Get();
}
void SetQXBulletFont(std::u16string_view name) {
  BulletFont().Set(name);
}

}  // namespace vexa
