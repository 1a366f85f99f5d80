/*
 * Checks the fixed table of attribute codes: the number, long name, short name and kind of value
 * of each code, and the groupings built on them. Lookups go from number to record with
 * QXCodeRecord and from name to number with QXCodeOfName, which answers 0 for a name it does not
 * know. The remaining tests pin down which part of a document owns a code, whether inner blocks
 * take it over, and which codes describe each border side.
 */
#include "wordproc/core/attributes/codes.h"

#include <gtest/gtest.h>

#include "platform/text/unicode.h"

namespace vexa {
namespace {

TEST(AttributeCodes, EveryNameAndNumberAnswersBothWays) {
  for (int code = 1; code <= attr::kLast; ++code) {
    const TQXCodeNameRec& record = QXCodeRecord(static_cast<uint8_t>(code));
    EXPECT_EQ(QXCodeOfName(record.name, false), code) << record.name;
    // Long names match in any case. Short names are allowed here too, so this also shows that no
    // upper-case long name is mistaken for the short name of another code.
    EXPECT_EQ(QXCodeOfName(UpperAscii(record.name), true), code) << record.name;
    EXPECT_EQ(QXCodeOfName(record.abr, true), code) << record.abr;
  }
  // Codes run from 1 to 179, so these are the nearest numbers outside the table on either side.
  EXPECT_THROW(QXCodeRecord(0), std::out_of_range);
  EXPECT_THROW(QXCodeRecord(180), std::out_of_range);
}

TEST(AttributeCodes, NamesStayAsDocumentsHaveThem) {
  struct Case {
    int code;
    std::string_view name, abr;
    TQXExpectedValueForCode exp;
  };
  // The spellings are compared exactly, down to the space that ends the long name of code 142.
  // Tidying a name in the table would change what is read from and written to stored text.
  for (const Case& c : std::initializer_list<Case>{
           {1, "CharFont", "cF", qxexFONT},
           {16, "CharStyleSheet", "cSTY", qxexInteger},
           {36, "NumberTEXT", "NT", qxexSTRING},
           {42, "NumberFONTColor", "NFC", qxexPT},
           {69, "BorderWidthB", "brEB", qxexInteger},
           {94, "ParKeepN", "ParKeepN", qxexInteger},
           {113, "Boy_ZIndex", "bxZ", qxexInteger},
           {142, "LINENUM_START ", "LINENUM_START", qxexInteger},
           {177, "ROWDefaultHeight", "gridrowheight", qxexInteger},
           {179, "CellRes2", "cResB", qxexInteger},
       }) {
    const TQXCodeNameRec& record = QXCodeRecord(static_cast<uint8_t>(c.code));
    EXPECT_EQ(record.name, c.name);
    EXPECT_EQ(record.abr, c.abr);
    EXPECT_EQ(record.exp, c.exp) << c.name;
  }
}

// The flag allows short names, and those are case-sensitive: "cF" is found with it, "cf" is not.
// Long names ignore case.
TEST(AttributeCodes, ShortNamesCountOnlyAsWrittenAndWhenAllowed) {
  EXPECT_EQ(QXCodeOfName("cf", true), 0);
  EXPECT_EQ(QXCodeOfName("cF", false), 0);
  EXPECT_EQ(QXCodeOfName("charfont", true), attr::CharFont);
  // Without its final space this is the short name, which the flag rules out here. The next line
  // has the space and is found as a long name, even in lower case.
  EXPECT_EQ(QXCodeOfName("LINENUM_START", false), 0);
  EXPECT_EQ(QXCodeOfName("linenum_start ", false), attr::LINENUM_START);
  EXPECT_EQ(QXCodeOfName("", true), 0);
  // TabL introduces a tab stop in attribute text, but it is not an attribute code.
  EXPECT_EQ(QXCodeOfName("TabL", true), 0);
}

TEST(AttributeCodes, SayWhoseTheyAreAndWhatInnerBlocksTake) {
  struct Case {
    attr::Code code;
    AttrOwner owner;
    bool innerBlocksTake;
  };
  // The owner alone does not settle what inner blocks take: font size and character background
  // both belong to the text, but only the first is taken.
  for (const Case& c : std::initializer_list<Case>{{attr::CharFontSize, AttrOwner::Text, true},
                                                   {attr::CharBGColor, AttrOwner::Text, false},
                                                   {attr::Alignment, AttrOwner::Lines, true},
                                                   {attr::IndentLeft, AttrOwner::Margins, false},
                                                   {attr::BGColor, AttrOwner::Box, false},
                                                   {attr::BorderFlags, AttrOwner::Box, false},
                                                   {attr::VertAlignment, AttrOwner::Cell, false},
                                                   {attr::BoxWidth, AttrOwner::Table, false},
                                                   {attr::PAR_NAME, AttrOwner::Paragraph, false},
                                                   {attr::OpenBaseStyle, AttrOwner::Other, false}}) {
    EXPECT_EQ(attr::OwnerOf(c.code), c.owner) << int{c.code};
    EXPECT_EQ(attr::InnerBlocksTake(c.code), c.innerBlocksTake) << int{c.code};
  }
}

// Each outer side has its flag, and the codes of a side belong to the same side.
TEST(AttributeCodes, BordersOfTheSides) {
  struct Case {
    TOneBorderType side;
    int flag, type, width, colour;
  };
  // For the outer sides the width code is the type code plus 6 and the colour code plus 12, as in
  // 60, 66, 72. The inside lines, the bar and the box have three codes in a row instead. A flag of
  // 0 means the side has none, as with the box, and BlFinish has no codes either.
  for (const Case& c : std::initializer_list<Case>{
           {BlLeft, 1, 60, 66, 72},
           {BLBottom, 8, 63, 69, 75},
           {BlInsideV, 0x80, 81, 82, 83},
           {BlInsideH, 0x100, 78, 79, 80},
           {BLBar, 0x40, 84, 85, 86},
           {BLBox, 0, 87, 88, 89},
           {BlFinish, 0, 0, 0, 0},
       }) {
    const QXBorderCodes codes = QXBorderCodesOf(c.side);
    EXPECT_EQ(codes.flag, c.flag);
    EXPECT_EQ(codes.type, c.type);
    EXPECT_EQ(codes.width, c.width);
    EXPECT_EQ(codes.colour, c.colour);
  }
}

}  // namespace
}  // namespace vexa
