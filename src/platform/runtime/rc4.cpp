#include "platform/runtime/rc4.h"

#include <array>
#include <cstdint>
#include <utility>

namespace vexa {

void RC4(std::string_view key, std::string& data) {
  std::array<uint8_t, 256> state;
  for (size_t i = 0; i < state.size(); ++i) state[i] = static_cast<uint8_t>(i);
  uint8_t j = 0;
  for (size_t i = 0; i < state.size(); ++i) {
    j = static_cast<uint8_t>(j + state[i] + (key.empty() ? 0 : key[i % key.size()]));
    std::swap(state[i], state[j]);
  }
  uint8_t i = 0;
  j = 0;
  for (char& c : data) {
    uint8_t a = state[++i];
    uint8_t b = state[j = static_cast<uint8_t>(j + a)];
    state[i] = b;
    state[j] = a;
    c = static_cast<char>(c ^ state[static_cast<uint8_t>(a + b)]);
  }
}

}  // namespace vexa
