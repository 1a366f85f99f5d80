#include "platform/http/download.h"

#include <algorithm>
#include <memory>
#include <mutex>

#include "platform/files/files.h"
#include "platform/http/module/entry_points.h"
#include "platform/runtime/error.h"
#include "platform/runtime/loaded_libraries.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

struct DownloadModule {
  decltype(&qxhttp_Init) init = nullptr;
  decltype(&qxhttp_get) get = nullptr;
  decltype(&qxhttp_copydata) copyData = nullptr;
  decltype(&qxhttp_Exit) exit = nullptr;
  std::string accessText;

  auto Connect() const {
    return std::unique_ptr<void, decltype(exit)>(init(accessText.c_str(), nullptr), exit);
  }
};

std::mutex moduleLock;
auto& loadedModule = *new std::optional<DownloadModule>;

std::optional<DownloadModule> LoadedModule() {
  std::lock_guard lock(moduleLock);
  return loadedModule;
}

// Documents hold addresses as people write them, with blanks and letters of any script.
std::string EscapedAddress(std::u16string_view url) {
  std::string address;
  for (char c : ToUtf8(url)) {
    const auto byte = static_cast<uint8_t>(c);
    address += byte > ' ' && byte < 127 ? std::string(1, c) : "%" + IntToHex(byte, 2);
  }
  return address;
}

}  // namespace

bool LoadHTTPHelperDLL(std::u16string_view fileName, std::u16string_view accessText) {
  std::lock_guard lock(moduleLock);
  if (loadedModule) return true;
  const std::u16string folder = LibraryFolder();
  const std::string path = NativePath(JoinPath(folder, FileNameOnly(fileName)));
  void* library = folder.empty() ? nullptr : dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
  if (!library) throw Error("Cannot load HTTP DLL");

  // A module that works is never closed: a download may still run in it when it is given up.
  DownloadModule module{.accessText = ToUtf8(accessText)};
  if (FindEntry(library, "qxhttp_Init", module.init) && FindEntry(library, "qxhttp_get", module.get) &&
      FindEntry(library, "qxhttp_copydata", module.copyData) &&
      FindEntry(library, "qxhttp_Exit", module.exit) && module.Connect())
    loadedModule = module;
  else
    dlclose(library);
  return loadedModule.has_value();
}

void UnloadHTTPHelperDLL() {
  std::lock_guard lock(moduleLock);
  loadedModule.reset();
}

bool DownloadsAvailable() {
  return LoadedModule().has_value();
}

std::optional<std::string> Download(std::u16string_view url, int milliseconds) {
  const std::optional<DownloadModule> module = LoadedModule();
  if (!module || !IsWebAddress(url)) return std::nullopt;
  const auto connection = module->Connect();
  if (!connection) return std::nullopt;
  const int size = module->get(connection.get(), EscapedAddress(url).c_str(), milliseconds);
  if (size <= 0) return std::nullopt;
  std::string body(size, '\0');
  const int copied = module->copyData(connection.get(), body.data(), size);
  if (copied <= 0) return std::nullopt;
  body.resize(std::min(copied, size));
  return body;
}

bool IsWebAddress(std::u16string_view name) {
  return StartsWithText(name, u"http://") || StartsWithText(name, u"https://");
}

bool LooksLikeMarkup(std::string_view bytes) {
  if (bytes.starts_with("\xEF\xBB\xBF")) bytes.remove_prefix(3);
  const size_t first = bytes.find_first_not_of(" \t\r\n");
  return first != std::string_view::npos && bytes[first] == '<';
}

}  // namespace vexa
