/*
 * Merges small RTF letters and compares what their fields show afterwards. Field writes a field
 * with its instruction and saved result, and Results loads the letter, calculates it and joins the
 * shown texts, each followed by "|". The saved results differ from the right answers, so a field
 * that was left alone can be told from one that was calculated.
 */
#include "reports/formula/letter_formulas.h"

#include <gtest/gtest.h>

#include "platform/text/code_pages.h"
#include "support/documents.h"
#include "wordproc/core/basics/exception_log.h"
#include "wordproc/core/textobjects/field_around_result.h"
#include "wordproc/engine/base/engine_document.h"

namespace vexa {
namespace {

std::string Field(const std::string& text, const std::string& result) {
  return R"({\field{\*\fldinst )" + text + R"(}{\fldrslt )" + result + "}}";
}

// The texts that the fields of a letter show after its merge.
std::string Results(const std::string& text, int mergedFields = 0) {
  TQXRTFDataCollection letter;
  letter.MakeRTFProps();
  letter.SetANSIString(R"({\rtf1 )" + text + "}", u"RTF");
  CalculateLetterFormulas(letter, mergedFields);
  std::string results;
  letter.LoopAllObj([&](TQXRTFDataBlock*, TParagraph*, TQXTextObj* object) {
    if (object->ObjType() == qxobjTextObject) results += ToUtf8(object->Params()) + "|";
    // Such a field has a start and an end object; taking the text at the start alone lists it
    // once.
    if (IsFieldAroundResult(*object) && object->IsStartTag()) results += ToUtf8(object->EmbeddedText()) + "|";
  });
  return results;
}

TEST(LetterFormulas, AreWrittenAsTheirPictureOrSavedResult) {
  const std::string net = Field("MERGEFIELD Net", "5000.25");
  // Without a picture, the saved result serves as the pattern: 5000.25 * 2 after "1 234.50 EUR" is
  // written "10 000.50 EUR", and after "-4.50" it has no grouping. A semicolon inside quotes is
  // plain text and does not begin the pattern for negative numbers.
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"", "1 234.50 EUR", "10 000.50 EUR"},
      {"", "1'234.50", "10'000.50"},
      {"", "-4.50", "10000.50"},
      {R"( \\# "#,##0.00 'excl. VAT'")", "7", "10,000.50 excl. VAT"},
      {R"( \\# "'x; '# ##0.0;-0.0")", "7", "x; 10 000.5"}};
  for (const auto& [picture, saved, shown] : cases)
    EXPECT_EQ(Results(Field("=" + net + "*2" + picture, saved)), std::string(shown) + "|");
}

// The text holds no merge fields, so the count passed in decides: with 0 the saved 10 and Ann
// stay, with 2 the cell's 21 doubles to 42 and the bookmark gives Bob.
TEST(LetterFormulas, CountValuesWhoseFieldsAreGone) {
  const std::string text =
      R"({\*\bkmkstart Party}Bob{\*\bkmkend Party}\trowd\cellx2000\cellx4000\intbl 21\cell )" +
      Field("=A1*2", "10") + R"(\cell\row\pard )" + Field("REF Party", "Ann");
  EXPECT_EQ(Results(text), "10|Ann|");
  EXPECT_EQ(Results(text, 2), "42|Bob|");
}

TEST(LetterFormulas, ABookmarkIsShownByItsNameToo) {
  const std::string party =
      R"({\*\bkmkstart Party})" + Field("MERGEFIELD Name", "Bob") + R"({\*\bkmkend Party})";
  EXPECT_EQ(Results(party + Field("party", "Ann")), "Bob|");
}

TEST(LetterFormulas, TheLogNamesWhatKeepsItsText) {
  for (const char* field : {"NEXT", "MERGEREC", "MERGESEQ", "REF Gone"}) {
    Results(Field(field, "1"));
    EXPECT_NE(QXExceptionLog().back().find(field), std::string::npos) << field;
  }
}

}  // namespace
}  // namespace vexa
