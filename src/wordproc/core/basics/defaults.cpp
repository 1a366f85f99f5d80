#include "wordproc/core/basics/defaults.h"

#include <atomic>
#include <mutex>
#include <set>

namespace vexa {
namespace {

// Read for every run of text that names no font, and so without a lock: a text that was set once stays.
class SharedText {
 public:
  explicit SharedText(std::u16string_view text) { Set(text); }
  std::u16string Get() const { return *current_; }
  void Set(std::u16string_view text) {
    std::lock_guard lock(lock_);
    current_ = &*texts_.emplace(text).first;
  }

 private:
  std::mutex lock_;
  std::set<std::u16string> texts_;
  std::atomic<const std::u16string*> current_;
};

SharedText& DefaultFontName() {
  static SharedText& name = *new SharedText(u"Arial");
  return name;
}

SharedText& EmojiFontName() {
  static SharedText& name = *new SharedText(u"Segoe UI Emoji");
  return name;
}

SharedText& BulletFont() {
  static SharedText& name = *new SharedText(u"");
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
