#include <cstdlib>

#include "convert/conversion.h"

namespace vexa::test {
namespace {

// What pages of web texts look like where fonts of three countries are installed. Their letters are boxes,
// and those of the Korean one are narrow.
void LookAtPages() {
  const struct {
    std::string language, fonts;
  } cases[] = {{"", "VexaHanzi VexaHangul "},
               {"en", "VexaHanzi VexaHangul "},
               {"ja-JP", "VexaKanji VexaHangul "},
               {"ko", "VexaHanzi VexaHangul "}};
  for (const auto& [language, fonts] : cases) {
    SCOPED_TRACE(language);
    const std::string pdf = Converted("<html lang='" + language + "'>「一가</html>");
    EXPECT_EQ(Ask(pdf, "pdffonts $F | grep -o 'Vexa[A-Za-z]*' | tr '\\n' ' '"), fonts);
    // A bracket is as wide as it was measured: the third letter stands two ems behind it.
    EXPECT_TRUE(
        Holds(Ask(pdf, "qpdf --qdf $F - | grep -a TJ"), "[<300c4e00>]TJ /F3 92 Tf 184 0 Td[<ac00>]TJ"));
  }
  // Faces without such styles: an edge of a thirtieth of the size, and a slant.
  const std::string styles = Ask(Converted("<b>一</b> <i>一</i>"), "qpdf --qdf $F - | grep -a -A1 Tf");
  EXPECT_TRUE(Holds(styles, "/F2 92 Tf 0 g 0 J 0 j 0 G 3.06667 w [] 0 d 2 Tr"));
  EXPECT_TRUE(Holds(styles, "1 0 0.15 1 267 -233 Tm"));
}

// Fonts are found once for a process, so this needs one of its own.
TEST(Conversion, BorrowsLettersFromFontsOfTheRightCountry) {
  const TestFolder folder;
  WriteFile(folder.Path("fonts.conf"),
            "<?xml version=\"1.0\"?><fontconfig><include>" + std::string(std::getenv("FONTCONFIG_FILE")) +
                "</include><dir>" VEXA_TEST_DATA "</dir><selectfont><acceptfont><glob>" VEXA_TEST_DATA
                "/*</glob></acceptfont></selectfont></fontconfig>");
  const auto convert = [&] {
    setenv("FONTCONFIG_FILE", folder.Path("fonts.conf").c_str(), 1);
    LookAtPages();
    std::exit(HasFailure());
  };
  GTEST_FLAG_SET(death_test_style, "threadsafe");
  EXPECT_EXIT(convert(), testing::ExitedWithCode(0), "");
}

}  // namespace
}  // namespace vexa::test
