// A tab stop, and the word in which a text style and its files keep it:
//
//   | position + 14400, 18 bits | colour index, 8 bits | fill, 3 bits | kind, 3 bits |
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

namespace vexa {

enum TTabKind : uint8_t { tkLeft, tkRight, tkCenter, tkDecimal, tkBarTab };
enum TTabFill : uint8_t { tkNoFill, tkDots, tkMDots, tkHyphen, tkUnderline, tkTHyphen, tkEqualSig, tkArrow };

constexpr std::array<std::string_view, 5> kTabKindNames{"TabL", "TabR", "TabC", "TabD",
                                                        "TabBar"};  // in texts

constexpr int kMinTabPosition = -14400;
constexpr int kMaxTabPosition = 247743;
constexpr int kRightMostTabPosition = 0xEFFF;  // beyond every page, so it acts at the right margin
constexpr int kTabFlagBits = 14;
constexpr uint32_t kTabFlagsMask = (1u << kTabFlagBits) - 1;

struct TabStop {
  int position = 0;  // twips
  TTabKind kind = tkLeft;
  TTabFill fill = tkNoFill;
  int colour = 0;  // of the fill: an index into the colour table

  static constexpr TabStop FromWord(uint32_t word) {
    return {static_cast<int>(word >> kTabFlagBits) + kMinTabPosition, static_cast<TTabKind>(word & 7),
            static_cast<TTabFill>(word >> 3 & 7), static_cast<int>(word >> 6 & 0xFF)};
  }
  // The low bits of the word. A colour that does not fit them becomes the standard one.
  constexpr uint32_t Flags() const {
    const uint32_t index = colour >= 0 && colour <= 0xFF ? static_cast<uint32_t>(colour) : 0;
    return (kind & 7u) | (fill & 7u) << 3 | index << 6;
  }
  constexpr uint32_t Word() const {
    return static_cast<uint32_t>(position - kMinTabPosition) << kTabFlagBits | Flags();
  }
  bool operator==(const TabStop&) const = default;
};

constexpr int kNoTabStop = -1;
constexpr int kDefaultTabStop = 10000;

// The answer of a search for the next or the previous stop.
struct TabStopFound {
  int index = kNoTabStop;  // or kDefaultTabStop
  int position = 0;
  TTabKind kind = tkLeft;
  bool operator==(const TabStopFound&) const = default;
};

}  // namespace vexa
