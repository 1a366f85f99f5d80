#include "support/growth.h"

#include <ctime>

#include "convert/conversion.h"

namespace vexa::test {
namespace {

// A stranger's file can say the same again and again. Eight times as much of it takes sixty-four times as
// long when the time grows with the square.
TEST(RepeatedInput, TakesTimeInStepWithItsLength) {
  struct Case {
    const char* name;
    std::string start, again;
  };
  const std::string native = R"(<!Quorile_Format V=800/><element kind="Body" Range="OnAllPages">)";
  for (const Case& c : std::initializer_list<Case>{
           {"groups of a report without ends", R"({\rtf1 )", R"(\qxmergestart x\par )"},
           {"text between the cells of a row", native + "<table><tr>", "<td></td>hello"},
           {"links whose addresses hold no blank", "<html><body>", "href='#"},
           {"notes in a header", R"({\rtf1 a{\header )", R"({\footnote x})"},
       }) {
    SCOPED_TRACE(c.name);
    ExpectAtMostTimes(30, 30'000, 240'000, [&](size_t size) {
      std::string document = c.start;
      while (document.size() < size) document += c.again;
      const std::clock_t start = std::clock();
      Converted(document);
      return static_cast<double>(std::clock() - start);
    });
  }
}

TEST(Footnotes, BesideThousandsOfPicturesTakeTimeInStepWithTheirNumber) {
  ExpectAtMostTimes(16, 400, 3200, [](int count) {
    std::string document = R"({\rtf1 )";
    for (int i = 0; i < count; ++i)
      document += R"({\shp{\*\shpinst\shpright500\shpbottom500\shpwr2{\shptxt x}}}{\footnote x})";
    const std::clock_t start = std::clock();
    Converted(document);
    return static_cast<double>(std::clock() - start);
  });
}

}  // namespace
}  // namespace vexa::test
