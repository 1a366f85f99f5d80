// Properties that a thread sets for all environments that it makes afterwards.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>

namespace vexa {

constexpr int32_t kLastDefaultId = 30;

struct TVEXA_ThreadDefaults {
  std::array<std::optional<std::u16string>, kLastDefaultId + 1> texts;
  std::array<std::optional<int32_t>, kLastDefaultId + 1> numbers;
};
TVEXA_ThreadDefaults& VEXA_ThreadDefaults();

}  // namespace vexa
