#include "wordproc/core/basics/colours.h"

#include <gtest/gtest.h>

#include "wordproc/core/basics/hex_data.h"

namespace vexa {
namespace {

TEST(Colours, FromText) {
  constexpr Colour kDefault = 0x123456;
  struct Case {
    std::string_view text;
    Colour colour;
  };
  for (const Case& c : std::initializer_list<Case>{
           {"", kDefault},           {"Transparent", kDefault}, {"Red", 0x0000FF},
           {"clRed", 0x0000FF},      {"clBtnFace", 0xFF00000F}, {"#FF0000", 0x0000FF},
           {"$FF0000", 0xFF0000},    {"$00FF0000", 0xFF0000},   {"#00FF0000", 0xFF0000},
           {"0x00FF0000", 0xFF0000}, {"0xFF0000", 0xFF0000},    {"ff8000", 0x0080FF},
           {"00ff8000", 0x0080FF},   {"#GG0000", kDefault},     {"orange", kDefault},
           {"darkblue", kDefault},   {"xyz", kDefault},         {"#", kDefault},
           {"#FF000", kDefault},
       })
    EXPECT_EQ(QXStringToColor(c.text, kDefault), c.colour) << c.text;
  EXPECT_EQ(QXStringToColor(u"#010203", kDefault), 0x030201u);
  EXPECT_EQ(QXStringToColor(u"\u0172ed", kDefault), kDefault);
}

TEST(Colours, ToText) {
  EXPECT_EQ(QXColorToString(0x0000FF), "red");
  EXPECT_EQ(QXColorToString(0x1234AB), "#ab3412");
  EXPECT_EQ(QXColorToString(kNoColour), "transparent");
  // A system colour is written as what it looks like.
  EXPECT_EQ(QXStringToColor(QXColorToString(0xFF00000F), 0), QXShadeColor(0xFF00000F, 100));
}

TEST(Colours, Shading) {
  EXPECT_EQ(QXShadeColor(0, 50), 0x7F7F7Fu);
  EXPECT_EQ(QXShadeColor(0x102030, 100), 0x102030u);
  EXPECT_EQ(QXShadeColor(0x102030, 250), 0x102030u);
  EXPECT_EQ(QXShadeColor(0x102030, 0), 0xFFFFFFu);
  EXPECT_EQ(QXShadeColor(0xFFFFFF, 50), 0xFFFFFFu);
}

TEST(HexData, ReplacesDigitsByTheirBytes) {
  struct Case {
    std::string_view digits, bytes;
    bool complete;
  };
  for (const Case& c : std::initializer_list<Case>{{"4142Z", "AB", true},
                                                   {"41ZZ43", "A", false},
                                                   {"ff", "\xFF", true},
                                                   {"4", "4", true},
                                                   {"", "", true}}) {
    TMemoryStream stream(c.digits);
    stream.Seek(0, SeekOrigin::End);
    EXPECT_EQ(QXHexStreamToBinary(stream), c.complete) << c.digits;
    EXPECT_EQ(stream.Bytes(), c.bytes);
  }
  uint8_t bytes[2] = {};
  EXPECT_EQ(QXHexToBinary("0a0b0c", bytes), 2u);
  EXPECT_EQ(bytes[1], 0x0B);
}

}  // namespace
}  // namespace vexa
