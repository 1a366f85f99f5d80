#include <gtest/gtest.h>

#include "platform/text/code_pages.h"
#include "saved.h"
#include "support/documents.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {
namespace {

TEST(RtfWriter, NumbersLookAsTheEndOfTheirParagraph) {
  const std::string item = R"(\pard\intbl\ls1 {\b bold}{)";
  const auto original = LoadRtf(
      R"({\*\listtable{\list\listid7{\listlevel\levelnfc0{\leveltext\'02\'00.;}{\levelnumbers\'01;}}}})"
      R"({\*\listoverridetable{\listoverride\listid7\ls1}}\trowd\cellx4000\cellx8000)" +
      item + R"(\i\par})" + item + R"(\strike\cell})" + item + R"(\i\cell}\row)");
  const auto again = SavedAndLoaded(*original);
  const TParagraph* cell = again->FirstBodyPar()->GetCell(0, 0);
  const auto expectEnd = [&](const TParagraph* par, WrtStyle look) {
    ASSERT_TRUE(par && par->IsNumbered());
    const TQXCharAttr& end = again->RTFProps()->Attributes().GetCharAttr(par->LoadedCharAttr());
    EXPECT_EQ(end.StylesOn(), look);
  };
  expectEnd(cell, {afsItalic});
  expectEnd(cell->ChildPar(), {afsStrikeOut});
  expectEnd(cell->NextPar(), {afsItalic});
}

TEST(RtfWriter, NumbersAreListsOrText) {
  const auto document = DocumentWithText(u"a\nb");
  const int id = document->RTFProps()->NumberStyles().AddNumberStyle({.kind = qx_01, .textA = u")"});
  for (TParagraph* par = document->FirstBodyPar(); par; par = par->Next()) par->SetNumbering(id, 0, false);
  constexpr std::u16string_view kAsText = u"RTF-nonumstyles,";
  EXPECT_EQ(document->AsANSIString(kAsText).find("\\ls"), std::string::npos);
  EXPECT_EQ(PrintBody(*SavedAndLoaded(*document, kAsText)), "01)\ta|02)\tb");

  const int none = document->RTFProps()->NumberStyles().AddNumberStyle({.kind = qx_none});
  document->FirstBodyPar()->SetNumbering(none, 0, false);
  EXPECT_EQ(PrintBody(*SavedAndLoaded(*document, kAsText)), "a|01)\tb");
  document->FirstBodyPar()->SetNumbering(id, 0, false);

  // Other programs count on until another list begins.
  document->FirstBodyPar()->NextPar()->ASet(attr::NumberStart, 7);
  const std::string lists = document->AsANSIString(u"RTF");
  EXPECT_NE(lists.find("\\levelstartat7"), std::string::npos);
  EXPECT_NE(lists.find("\\ls2\\ilvl0"), std::string::npos);
  document->FirstBodyPar()->NextPar()->ADel(attr::NumberStart);

  const auto copy = SavedAndLoaded(*document);
  copy->Body()->RenumberText();
  EXPECT_EQ(PrintBody(*copy), "a|b");
  EXPECT_EQ(copy->FirstBodyPar()->NextPar()->GetNumberText().text, u"02)");

  // A list that shows nothing has no tab either.
  document->FirstBodyPar()->SetNumbering(none, 0, false);
  const auto bare = SavedAndLoaded(*document);
  bare->Body()->RenumberText();
  EXPECT_EQ(bare->FirstBodyPar()->Number(), 0);
}

TEST(RtfWriter, ListsOfSeveralLevelsShowTheSameNumbersAgain) {
  const auto document = DocumentWithText(u"a\nb\nc\nd\ne");
  TQXRTFNumberStyleCollection& styles = document->RTFProps()->NumberStyles();
  OutlineLevels levels{};
  const int group = styles.NewOutlineGroup(true, levels, 360);
  constexpr int kLevels[] = {1, 2, 2, 1, 2};
  int item = 0;
  for (TParagraph* par = document->FirstBodyPar(); par; par = par->NextPar(), ++item)
    par->SetNumbering(styles.FindLevel(group, kLevels[item])->ID(), kLevels[item], false);
  document->FirstBodyPar()->ASet(attr::NumberStart, 3);
  document->FirstBodyPar()->NextPar()->NextPar()->ASet(attr::NumberStart, 5);

  const auto copy = SavedAndLoaded(*document);
  for (TQXRTFDataCollectionBase* each : {document.get(), copy.get()}) {
    each->Body()->RenumberText();
    std::u16string numbers;
    for (const TParagraph* par = each->FirstBodyPar(); par; par = par->NextPar())
      numbers += par->GetNumberText().text + u"|";
    EXPECT_EQ(numbers, u"3.|3.1.|3.5.|4.|4.1.|");
  }
  // Other programs know the outer numbers only from the text of the level.
  EXPECT_NE(document->AsANSIString(u"RTF").find(R"({\leveltext\'04\'00.\'01.;})"), std::string::npos);
}

TEST(RtfWriter, ANumberTextWithoutANumberIsAllThatItemsShow) {
  const std::string text =
      R"({\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'05Note:;}}\listid1})"
      R"({\list{\listlevel\levelnfc0{\leveltext\'00;}}\listid2}})"
      R"({\*\listoverridetable{\listoverride\listid1\ls1}{\listoverride\listid2\ls2}}\ls1 a\par\ls2 b)";
  const auto numbers = [](TQXRTFDataCollectionBase& document) {
    document.Body()->RenumberText();
    std::string found;
    for (const TParagraph* par = document.FirstBodyPar(); par; par = par->NextPar())
      found += ToUtf8(par->GetNumberText().text) + '|';
    return found;
  };
  const auto document = LoadRtf(text);
  EXPECT_EQ(numbers(*document), "Note:||");
  // Earlier versions of ours, and hosts, mean the number in front of it.
  EXPECT_EQ(numbers(*LoadRtf(R"({\*\generator Quorile_5.20;})" + text)), "1Note:|1|");
  const auto ofHost = DocumentWithText(u"a");
  TQXRTFNumberingStyle& style = *ofHost->RTFProps()->NumberStyles().Add();
  style.SetStyle(qx_1);
  style.SetNumberText(u")");
  ofHost->FirstBodyPar()->SetNumbering(style.ID(), 0, false);
  for (const char16_t* format : {u"RTF", u"DOCX"}) {
    EXPECT_EQ(numbers(*LoadBytes(document->AsANSIString(format), format)), "Note:||");
    EXPECT_EQ(numbers(*LoadBytes(ofHost->AsANSIString(format), format)), "1)|");
  }
}

TEST(RtfWriter, AParagraphStaysOutOfTheListOfItsStyle) {
  const auto document =
      LoadRtf(R"({\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'02\'00.;}}\listid1}})"
              R"({\*\listoverridetable{\listoverride\listid1\ls1}}{\stylesheet{\s1\ls1 L;}})"
              R"(\pard\s1\ls1 a\par\pard\s1\ls0 b)");
  const auto copy = SavedAndLoaded(*document);
  EXPECT_TRUE(copy->FirstBodyPar()->IsNumbered());
  EXPECT_FALSE(copy->FirstBodyPar()->NextPar()->IsNumbered());
}

TEST(RtfWriter, NumbersStayBoldWhereTheirListSaysSo) {
  const auto document =
      LoadRtf(R"({\*\listtable{\list{\listlevel\levelnfc0{\leveltext\'02\'00.;}\b\i0}\listid1}})"
              R"({\*\listoverridetable{\listoverride\listid1\ls1}}\pard\ls1 a)");
  const auto copy = SavedAndLoaded(*document);
  TQXCharAttr look;
  copy->FirstBodyPar()->GetNumberText().style->AGetCharProps(look);
  EXPECT_TRUE(look.StylesOn().Has(afsBold));
  EXPECT_TRUE(look.StyleMask().Has(afsItalic));
  EXPECT_FALSE(look.StylesOn().Has(afsItalic));
}

TEST(RtfWriter, ListsOfAHostHangInOtherPrograms) {
  const auto document = DocumentWithText(u"a");
  document->FirstBodyPar()->ASet(attr::NumberStyle, qx_1);
  const std::string saved = document->AsANSIString(u"RTF");
  EXPECT_NE(saved.find(R"(\levelnfc0\fi-360\li360)"), saved.npos) << saved;
  const auto loaded = LoadBytes(saved, u"RTF");
  const TQXRTFNumberingStyle& list = *loaded->FirstBodyPar()->GetNumberStyleEx().element;
  EXPECT_EQ(list.Indent(), 360);
  EXPECT_FALSE(list.TextStyle().AHasAttrib(attr::IndentLeft));
}

}  // namespace
}  // namespace vexa
