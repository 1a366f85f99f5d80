#include "platform/files/random.h"

#include <sys/random.h>

#include <cerrno>

#include "platform/runtime/error.h"

namespace vexa {

void RandomBytes(std::span<uint8_t> bytes) {
  while (!bytes.empty()) {
    ssize_t count = getrandom(bytes.data(), bytes.size(), 0);
    if (count < 0 && errno == EINTR) continue;
    if (count <= 0) throw Error("The system gives no random bytes");
    bytes = bytes.subspan(static_cast<size_t>(count));
  }
}

std::array<uint8_t, 16> CreateGuid() {
  std::array<uint8_t, 16> guid;
  RandomBytes(guid);
  guid[6] = static_cast<uint8_t>((guid[6] & 0x0F) | 0x40);  // made of random bytes
  guid[8] = static_cast<uint8_t>((guid[8] & 0x3F) | 0x80);
  return guid;
}

std::string GuidToString(const std::array<uint8_t, 16>& guid) {
  std::string text = "{";
  for (size_t i = 0; i < guid.size(); ++i) {
    if (i == 4 || i == 6 || i == 8 || i == 10) text += '-';
    text += "0123456789ABCDEF"[guid[i] >> 4];
    text += "0123456789ABCDEF"[guid[i] & 15];
  }
  return text + "}";
}

}  // namespace vexa
