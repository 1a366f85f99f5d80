#include "wordproc/core/properties/rtf_props.h"

#include <gtest/gtest.h>

#include "platform/canvas/canvas.h"
#include "platform/runtime/restored.h"
#include "support/documents.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/extra_data.h"
#include "wordproc/core/properties/font_record.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/special_text.h"

namespace vexa {
namespace {

using namespace std::literals;

TEST(RTFProps, FontsAreAddedOnceAndAsThePreselectionAllows) {
  TQXRTFProps props;
  EXPECT_EQ(props.AddFontName(u"arial"), 0);
  EXPECT_EQ(props.AddFontName(u" Georgia , serif"), props.AddFontName(u"GEORGIA"));
  EXPECT_EQ(props.GetFontName(props.AddFontName(u"ArialMT")), u"Arial");
  EXPECT_TRUE(props.GetFontIsSymbol(props.AddFontName(u"Wingdings 2")));
  EXPECT_FALSE(props.GetFontIsSymbol(props.AddFontName(u"Symbolic")));

  props.PreselectedFonts().SetCommaText(u"Arial,Helv=Helvetica");
  EXPECT_EQ(props.GetFontName(props.AddFontName(u"Courier, helv")), u"Helvetica");
  EXPECT_EQ(props.AddFontName(u"Courier"), -1);
  TStringList one;
  one.Add(u"Arial");
  props.SetPreselectedFonts(one);
  EXPECT_EQ(props.AddFontName(u"Courier"), 0);
  EXPECT_EQ(props.GetFontName(props.FontMaxAnz() - 1), u"Arial");
}

TEST(RTFProps, ThePaletteGrows) {
  TQXRTFProps props;
  EXPECT_EQ(props.ColorTableCount(), 16);
  EXPECT_EQ(props.AddColor(0), 0);
  EXPECT_EQ(props.AddColor(kNoColour), 0);
  EXPECT_EQ(props.AddColor(255, 0, 0), 1);
  for (Colour colour = 0x100001; colour <= 0x100000 + 240; ++colour) props.AddColor(colour);
  EXPECT_EQ(props.AddColor(0x123456), 256);
  EXPECT_EQ(props.NumPaletteEntries(), 355);
  EXPECT_EQ(props.GetColorTable(356), kNoColour);
}

// Characters keep 16 bits of these numbers.
TEST(RTFProps, AfterAFloodOfColoursAndFontsOthersStillLookRight) {
  constexpr int kFlood = 70000, kNumbers = 0x10000;
  TQXRTFProps props;
  const auto nameOf = [](int value) {
    return std::u16string{u'F', char16_t('a' + value / 1000), char16_t(0x4E00 + value % 1000)};
  };
  for (int i = 0; i < kFlood; ++i) {
    ASSERT_LT(props.AddVisibleColor(0x100000 + i * 11), kNumbers);
    ASSERT_LT(props.AddFontName(nameOf(i)), kNumbers);
  }
  for (const Colour colour : {0x333333u, 0xFEFEFEu, 0x3F81C4u}) {
    const Colour shown = props.GetColorTable(props.AddVisibleColor(colour));
    for (int shift = 0; shift < 24; shift += 8)
      EXPECT_NEAR(int(shown >> shift & 0xFF), int(colour >> shift & 0xFF), 4) << colour;
  }
  EXPECT_EQ(props.GetFontName(props.AddFontName(u"Verdana")), u"Verdana");
  EXPECT_EQ(props.AddFontName(u"Nobody's"), 0);
}

TEST(RTFProps, PrintingInBlackSparesOnlyWhite) {
  TQuorileBasicEnviroment environment;
  const auto props = TQXRTFProps::CreateInEnv(&environment);
  const Restored noJob(environment.printing);
  environment.printing.options = {qxAllColorsAreBlack};
  EXPECT_EQ(props->GetColorTable(1), 0xFFu);
  environment.printing.printing = 1;
  EXPECT_EQ(props->GetColorTable(1), 0u);
  EXPECT_EQ(props->GetColorTable(12), 0xFFFFFFu);
}

TEST(RTFProps, TextsKeepTheirLettersAndZeros) {
  TQXRTFProps props;
  EXPECT_EQ(props.AStringToNumber(u""), 0);
  for (std::u16string_view text : {u"Sum"sv, u"SUM"sv, u"\0."sv, u"\u26C0."sv})
    EXPECT_EQ(props.ANumberToString(props.AStringToNumber(text)), text);
  EXPECT_EQ(props.AStringToNumber(u"Sum"), props.AStringToNumber(u"Sum"));
}

TEST(RTFProps, ThirtyOneDocumentsGetABit) {
  TQXRTFProps props;
  std::vector<TQXRTFDataCollectionBase> documents(32);
  for (int i = 0; i < 31; ++i) EXPECT_EQ(props.AttachRTFData(&documents[i]), 1u << i);
  EXPECT_EQ(props.AttachRTFData(&documents[31]), 0u);
  props.DetachRTFData(&documents[3]);
  EXPECT_EQ(props.AttachRTFData(&documents[31]), 8u);
  EXPECT_EQ(props.AttachedRTFDataCount(), 31);
}

TEST(RTFProps, ACopyHasTheSameStylesWithTheSameTexts) {
  TQXRTFProps source, copy;
  source.AStringToNumber(u"first");
  const std::u16string sheet =
      u"A=Style:'B';Next:'B';ParCaption:'Title';CharFont:'Georgia';\r\nB=CharColor:$00123456;";
  source.SetStylesheetQXCSS(sheet);
  const int state = copy.StateID();
  copy.Assign(&source);
  EXPECT_EQ(copy.StylesheetQXCSS(), sheet);
  EXPECT_EQ(copy.NumberStyles().GetQXCSS(), source.NumberStyles().GetQXCSS());
  EXPECT_NE(copy.StateID(), state);
}

TEST(RTFProps, FillsOfParagraphs) {
  const struct {
    const char* attributes;
    Colour explicitColour, colour;
    int alpha;
  } cases[] = {
      {"", kNoColour, 0xFFFFFF, 0},
      {"BGColor:clRed;", kNoColour, 0x0000FF, 255},
      {"FGColor:clBlue;BGColor:clRed;ShadingValue:50;", kNoColour, 0xFF0000, 127},
      {"FGColor:clBlue;ShadingType:2;", kNoColour, 0xFFFFFF, 0},
      {"FGColor:clBlue;ShadingType:2;", 0, 0, 255},
  };
  const auto document = EmptyDocument();
  for (const auto& c : cases) {
    document->FirstBodyPar()->ASetQXSS(c.attributes);
    const ParFill fill = document->RTFProps()->AParColor(*document->FirstBodyPar(), c.explicitColour);
    EXPECT_EQ(std::pair(fill.colour, fill.alpha), std::pair(c.colour, c.alpha)) << c.attributes;
  }
}

TEST(ExtraData, TextsAndBytesOfOneNameStayApart) {
  TQXRTFExtraDataCollection data;
  data.SetString(u"Title1", u"");
  EXPECT_EQ(data.Count(), 0);
  data.AddStream(u"Title1").WriteText("bytes");
  data.AddString(u"title1", u"A");
  data.AddString(u"TITLE1", u"B", true);
  EXPECT_EQ(data.GetString(u"Title1"), u"AB");
  EXPECT_EQ(data.FindVar(u"title", true)->DisplayName(), u"Title1 (5 Bytes)");

  data.Items(1)->SetOptions({qxxDoNotRemoveOnClear});
  data.ClearWithDocument();
  ASSERT_EQ(data.Count(), 1);
  EXPECT_EQ(data.Items(0)->DisplayName(), u"title1 <empty>");
}

TEST(ExtraData, BytesOfAnyLengthComeBackUnlessTheyAreCutShort) {
  TQXRTFExtraDataItem item, read;
  item.SetMode(qxxData);
  item.Data().WriteText(std::string(0x300000, 'x'));
  TMemoryStream stream;
  item.SaveToStream(stream);
  EXPECT_EQ(stream.Bytes().substr(0, 9), "\x28\x45\x30\0\0\0\x30\0x"sv);
  stream.SetPosition(0);
  read.LoadFromStream(stream);
  EXPECT_TRUE(read.Data().Bytes() == item.Data().Bytes());
  stream.SetSize(100);
  stream.SetPosition(0);
  read.LoadFromStream(stream);
  EXPECT_EQ(read.Data().Size(), 0);
}

TEST(FontRecord, AFreeOneKeepsItsValuesAndABoundOneFollowsTheDocument) {
  TQXFont free;
  free.Clear();
  free.SetStyle({afsBold, afsSuper});
  free.SetSize(10.5f);
  TFont plain;
  free.AssignTo(plain);
  EXPECT_EQ(plain.Style(), TFontStyles{TFontStyle::Bold});
  EXPECT_EQ(plain.Size(), 10);

  const auto document = EmptyDocument();
  TQXFont& bound = *document->DefaultFont();
  bound.Assign(&free);
  bound.Apply();
  EXPECT_EQ(document->DefaultAttr()->GetStyles(), (WrtStyle{afsBold, afsSuper}));
  document->DefaultAttr()->SetFontSize(14);
  EXPECT_EQ(bound.Size(), 14);
}

TEST(SpecialText, ReportsChangesThatShow) {
  const auto document = EmptyDocument();
  const auto look = TCharacterAttr::CreateDefault(qxInsertpoints, document.get());
  std::vector<bool> reformats;
  look->OnAttributeChanged = [&](TCharacterAttr&, TQXSpecialCharacterAttrKind, bool reformat) {
    reformats.push_back(reformat);
  };
  look->SetBold(tsIgnore);
  look->SetUseUnderlineColor(true);
  look->SetTextColor(0x123456);
  look->SetHidden(true);
  look->SetHidden(true);
  EXPECT_EQ(reformats, (std::vector{false, true}));
  EXPECT_EQ(look->CodeTextColor(), 0x123456u);
  EXPECT_TRUE(document->SpecialTextAttr(qxInsertpoints)->Hidden());

  look->SetHotEffect(qxeffOutline);
  look->Assign(document->SpecialTextAttr(qxHyperlink));
  EXPECT_EQ(look->Underline(), tsTRUE);
  EXPECT_EQ(look->hot.effect, qxeffOutline);
  EXPECT_EQ(look->code.openingText, u"«");
}

}  // namespace
}  // namespace vexa
