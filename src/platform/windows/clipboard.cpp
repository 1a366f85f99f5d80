#include "platform/windows/clipboard.h"

#include <mutex>
#include <utility>

namespace vexa {
namespace {

struct ClipboardStore {
  std::mutex lock;
  std::map<std::string, int, std::less<>> formats;
  std::shared_ptr<const ClipboardContents> contents = std::make_shared<ClipboardContents>();
};

ClipboardStore& TheClipboard() {
  static ClipboardStore store;
  return store;
}

}  // namespace

int RegisterClipboardFormat(std::string_view name) {
  constexpr int kFirstNamedFormat = 0xC000;
  ClipboardStore& store = TheClipboard();
  const std::lock_guard locked(store.lock);
  return store.formats.emplace(name, kFirstNamedFormat + static_cast<int>(store.formats.size()))
      .first->second;
}

void SetClipboard(ClipboardContents contents) {
  std::shared_ptr<const ClipboardContents> held = std::make_shared<ClipboardContents>(std::move(contents));
  const std::lock_guard locked(TheClipboard().lock);
  TheClipboard().contents.swap(held);
}

std::shared_ptr<const ClipboardContents> GetClipboard() {
  const std::lock_guard locked(TheClipboard().lock);
  return TheClipboard().contents;
}

}  // namespace vexa
