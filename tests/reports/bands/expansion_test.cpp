#include "platform/text/locale.h"
#include "reports/bands/report_fixture.h"
#include "reports/definition/report.h"
#include "wordproc/core/document/text_start.h"
#include "wordproc/core/properties/section_props.h"

namespace vexa {
namespace {

TEST(Expansion, GroupsAndBands) {
  const struct {
    const char* pattern;
    int a, b;
    const char* printed;
  } cases[] = {
      {"Dear <<x>>,|bye||", 0, 0, "Dear x,|bye"},
      {"top|<<#A>>|<<a>>|<<#B>>|<<b>>|<<#/B>>|<<#/A>>|end", 2, 2, "top|a1|b1.1|b1.2|a2|b2.1|b2.2|end"},
      {"<<#A>>|<<:FOOTER>>|f|<<:HEADER>>|h|<<:DATA>>|<<a>>|<<#/A>>", 3, 0, "h|a1|a2|a3|f"},
      {"<<#A>>|<<:HEADER +between>>|h|<<:DATA>>|<<a>>|<<:FOOTER +between -end>>|f|<<#/A>>", 2, 0,
       "h|a1|f|h|a2"},
      {"<<#A>>|<<a>>|<<#B>>|<<:HEADER>>|h|<<:DATA>>|b|<<:FOOTER>>|f|<<#/B>>|<<#/A>>", 2, 0, "a1|a2"},
      {"<<#A>>|<<#B>>|<<b>>|<<#/B>>|<<:FOOTER>>|sum|<<#/A>>", 2, 1, "b1.1|b2.1|sum"},
      {"x|<<#A>>|<<#/A>>|y", 2, 0, "x|y"},
      {"<<#A>>|<<:HEADER>>|h|<<:FOOTER>>|sum|<<#/A>>", 3, 0, "h|sum"},
      {"<<#A>>|<<:DATA ?a=\"x\">>|d|<<:FOOTER>>|sum|<<#/A>>", 3, 0, "sum"},
      {"<<#A>>|<<:DATA ?a=\"a2\">>|two|<<:DATA ?a#\"a2\">>|<<a>>|<<#/A>>", 3, 0, "a1|two|a3"},
      {"<<#A>>|<<:HEADER +between>>|h<<a>>|<<:DATA ?a=\"a2\">>|d|<<:FOOTER +between>>|f<<a>>|<<#/A>>", 3, 0,
       "ha2|d|fa2"},
      {"<<#A>>|<<:HEADER +between>>|h<<a>>|<<#B>>|<<b>>|<<#/B>>|<<:DATA ?a=\"a2\">>|d|<<:FOOTER +between>>|"
       "f<<a>>|<<#/A>>",
       3, 1, "ha1|b1.1|fa1|ha2|b2.1|d|fa2|ha3|b3.1|fa3"},
      {"<<#A ?a#\"a3\">>|<<a>>|<<:FOOTER>>|f|<<#/A>>", 9, 0, "a1|a2|f"},
      {"<<#A +ff>>|<<:HEADER +between>>|h|<<:DATA>>|<<a>>|<<:FOOTER>>|f|<<#/A>>|z", 2, 0, "h|a1|^h|a2|f|^z"},
      {R"(<<#A>>|<<a>>|\page <<#/A>>|z)", 2, 0, "a1|^a2|^z"},
      {R"(<<#A>>|<<a>>|\page <<:DATA ?a="a2">>|x|<<#/A>>|z)", 3, 0, "a1|a2|^x|a3|z"},
      {R"(p|\page <<:DATA ?a="n">>|x|<<:DATA ?a#"n">>|y)", 0, 0, "p|^y"},
      {"<<:DATA +ff>>|a|<<:DATA>>|b|<<:DATA +ff/ -stretch>>|c", 0, 0, "a|^b|^c"},
      {"<<#A>>|<<:HEADER +ifselected>>|h|<<:HEADER_OFF>>|i|<<:DATA>>|d|<<#/A>>", 1, 0, "d"},
  };
  for (const auto& test : cases) {
    TestReport report(test.pattern);
    report.runs = {{u"A", test.a}, {u"B", test.b}};
    EXPECT_EQ(report.Run(), test.printed) << test.pattern;
  }
}

TEST(Expansion, AnEmptyLineBehindTheTableOfARecordTakesNoPage) {
  TestReport report("<<#A +ff>>|" + RtfRow("<<a>>", "x") + "|<<#/A>>|end");
  report.runs[u"A"] = 2;
  EXPECT_EQ(report.Run(), "[[a1|x]]|[^[a2|x]]|^end");
}

TEST(Expansion, ALetterEndsWithTheLineToSignOn) {
  TestReport report("<<#A +ff>>|<<a>>|{\\ul\\tab}||<<#/A>>|end");
  report.runs[u"A"] = 2;
  EXPECT_EQ(report.Run(), "a1|\t|^a2|\t|^end");
}

TEST(Expansion, ALineThatGoesWithItsEmptyFieldLeavesThePageBreak) {
  TestReport report("top|<<#A +ff>>|<<a>>|letter|<<#/A>>");
  report.runs[u"A"] = 2;
  report.values[u"a"] = u"";
  EXPECT_EQ(report.Run(), "top|letter|^letter");
}

TEST(Expansion, FootnotesStayOnThePagesOfTheirRecord) {
  TestReport report(R"(<<#A +ff>>|<<a>>|\page more|<<#/A>>|end)");
  report.runs[u"A"] = 2;
  ASSERT_EQ(report.Run(), "a1|^more|^a2|^more|^end");
  std::string starts;
  for (const TParagraph* par = report.result.FirstBodyPar(); par; par = par->NextPar())
    starts += LeavesFootnotesBehind(*par) ? "^" : "-";
  EXPECT_EQ(starts, "--^-^");
}

TEST(Expansion, BandsOutsideGroupsBecomePageHeadersAndFooters) {
  TestReport report("<<:HEADERNF>>|head <<x>>|<<:FOOTER>>|foot|<<:DATA>>|body");
  EXPECT_EQ(report.Run(), "body");
  EXPECT_EQ(PrintBlock(*report.result.Find(qxIsHeader, qxraOnAllPages)), "head x");
  EXPECT_EQ(PrintBlock(*report.result.Find(qxIsFooter, qxraOnAllPages)), "foot");
  EXPECT_TRUE(report.result.Find(qxIsHeader, qxraOnFirstPage)->Empty());
}

TEST(Expansion, RowsJoinOneTableAndItsHeaderIsRepeatedByThePages) {
  TestReport report("<<#A>>|<<:HEADER +between>>|" + RtfRow("h", "i") + "<<:DATA>>|" + RtfRow("<<a>>", "x") +
                    "<<#/A>>");
  report.runs[u"A"] = 2;
  report.engine.suppressAutomaticHeaderFooter = true;
  EXPECT_EQ(report.Run(), "[[h|i]|[a1|x]|[a2|x]]");
  EXPECT_TRUE(report.result.FirstBodyPar()->Rows(0)->Has(paprIsHeader));
  EXPECT_FALSE(report.result.FirstBodyPar()->Rows(1)->Has(paprIsHeader));
  report.Group(u"A").options.Add(qxpDontContinueTable);
  EXPECT_EQ(report.Run(), "[[h|i]|[a1|x]]|[[a2|x]]");
}

// Rows that the pages repeat are marked with "*".
std::string RepeatedRows(TestReport& report) {
  report.Run();
  for (TParagraph* par = report.result.FirstBodyPar(); par; par = par->Next())
    if (par->ParagraphType() == qxIsTableRow && (par->Has(paprIsHeader) || par->Has(paprIsFooter)))
      par->ChildPar()->Insert(0, u"*", 0);
  return PrintBody(report.result);
}

TEST(Expansion, PagesRepeatAHeadingOnceAndNoSums) {
  const std::string row = "<<:DATA>>|" + RtfRow("<<a>>", "x") + "<<:FOOTER +between>>|" + RtfRow("sum", "s");
  TestReport same("<<#A>>|<<:HEADER +between>>|" + RtfRow("h", "i") + row + "<<#/A>>");
  same.runs[u"A"] = 2;
  EXPECT_EQ(RepeatedRows(same), "[[*h|i]|[a1|x]|[sum|s]|[h|i]|[a2|x]|[sum|s]]");
  // The heading of the first record would be wrong above those of the second.
  TestReport named("<<#A>>|<<:HEADER +between>>|" + RtfRow("<<h>>", "i") + row + "<<#/A>>");
  named.runs[u"A"] = 2;
  EXPECT_EQ(RepeatedRows(named), "[[h1|i]|[a1|x]|[sum|s]|[h2|i]|[a2|x]|[sum|s]]");
  TestReport ticked("<<#A>>|<<:HEADER +between>>|" + RtfRow("<<h>>", "i") + row + "<<#/A>>");
  ticked.runs[u"A"] = 2;
  ticked.engine.OnMailMergeGetText = [&](std::u16string_view name, TQXMMInsertTextContents& contents) {
    if (name == u"h") contents.SetBoolean(ticked.engine.Stack()->Count() == 1, qxcvFormCheckbox);
  };
  EXPECT_EQ(RepeatedRows(ticked).find('*'), std::string::npos);
  // In the text of a group, captions are repeated and records are not.
  TestReport text(
      R"(<<#A>>|\trowd\trhdr\cellx2000\pard\intbl h\cell\row\trowd\trhdr\cellx2000\pard\intbl <<a>>\cell\row\pard <<#/A>>)");
  text.runs[u"A"] = 2;
  EXPECT_EQ(RepeatedRows(text), "[[*h]|[a1]|[h]|[a2]]");
}

TEST(Expansion, RowsDoNotJoinATableThatCameWithAValue) {
  TestReport report("<<#A>>|<<a>>|" + RtfRow("x", "y") + "<<#/A>>");
  report.runs[u"A"] = 2;
  report.engine.OnMailMergeGetText = [](std::u16string_view, TQXMMInsertTextContents& contents) {
    contents.SetStringValue(
        std::string_view(R"({\rtf1\trowd\trhdr\cellx2000\cellx4000\intbl own\cell 1000\cell\row})"));
  };
  EXPECT_EQ(report.Run(), "[[own|1000]]|[[x|y]]|[[own|1000]]|[[x|y]]");
}

TEST(Expansion, ADataBandCanStartATableAndATextASection) {
  TestReport report("<<:DATA>>|" + RtfRow("a", "b") + "<<:DATA +table>>|" + RtfRow("c", "d") +
                    R"(\sect\sectd\lndscpsxn\pgwsxn16838\pghsxn11906 annex)");
  EXPECT_EQ(report.Run(), "[[a|b]]|[[c|d]]|^annex");
  const TParagraph& annex = *report.result.Body()->LastPar();
  ASSERT_TRUE(annex.Has(paprNewSection));
  EXPECT_EQ(report.result.FindSectionProps(annex.SectionID())->PageWidth(), 16838);
}

// "wide" where a section begins in landscape, else "tall"; "1" where the page numbers start anew.
TEST(Expansion, EachRecordHasTheSectionsOfItsGroup) {
  const std::string annex = R"(\sect\sectd\pgnrestart\lndscpsxn\pgwsxn16838\pghsxn11906 )";
  const std::pair<std::string, const char*> cases[] = {
      {"<<#A>>|letter" + annex + "annex|<<#/A>>|end", "letter|^wide1annex|^tallletter|^wide1annex|end"},
      {"<<#A>>|letter" + annex + R"(annex\sect\sectd <<#/A>>|end)",
       "letter|^wide1annex|^tallletter|^wide1annex|^tallend"},
      {"<<#A>>|letter" + annex + RtfRow("x", "y") + "<<#/A>>",
       "letter|[^wide1[x|y]]|^tallletter|[^wide1[x|y]]"},
      {R"(\sectd\pgnrestart <<#A>>|letter\sect\sectd <<#/A>>|end)", "letter|^tall1letter|^tallend"},
      {R"(\sectd\pgnrestart <<:HEADER>>|head|<<:DATA>>|<<#A>>|letter\sect\sectd <<#/A>>|end)",
       "letter|^tall1letter|^tallend"},
      {"top" + annex + "<<#A>>|letter|<<#/A>>", "top|^wide1letter|letter"},
      {"<<#A>>" + annex + "<<:DATA>>|letter|<<#/A>>", "^wide1letter|^wide1letter"}};
  for (const auto& [pattern, printed] : cases) {
    TestReport report(pattern);
    report.runs[u"A"] = 2;
    ASSERT_TRUE(report.engine.Execute(true));
    for (TParagraph* par = report.result.FirstBodyPar(); par; par = par->Next()) {
      if (par->Has(paprPagenrRestart)) par->Insert(0, u"1", 0);
      if (par->Has(paprNewSection))
        par->Insert(0, report.result.FindSectionProps(par->SectionID())->Landscape() ? u"wide" : u"tall", 0);
      if (par->Has(paprNewPage)) par->Insert(0, u"^", 0);
    }
    EXPECT_EQ(PrintBody(report.result), printed) << pattern;
  }
}

// The number of columns stands where they begin.
TEST(Expansion, ColumnsBeginAndEndAsInTheTemplate) {
  const std::string two = R"(\sect\sectd\sbknone\cols2 )", one = R"(\sect\sectd\sbknone )";
  const std::pair<std::string, const char*> cases[] = {
      {"top" + two + "<<#A>>|<<a>>|<<#/A>>" + one + "end", "top|2a1|a2|1end"},
      {"<<#A>>|<<a>>" + two + "x" + one + "<<#/A>>|end", "a1|2x|1a2|2x|1end"}};
  for (const auto& [pattern, printed] : cases) {
    TestReport report(pattern);
    report.runs[u"A"] = 2;
    ASSERT_TRUE(report.engine.Execute(true));
    for (TParagraph* par = report.result.FirstBodyPar(); par; par = par->NextPar())
      if (const auto columns = par->AGet(attr::COLUMNS)) par->Insert(0, *columns > 1 ? u"2" : u"1", 0);
    EXPECT_EQ(PrintBody(report.result), printed) << pattern;
  }
}

TEST(Expansion, ASectionWithoutItsHeadersHasThoseBeforeIt) {
  for (const bool hasHeader : {false, true}) {
    TestReport report(std::string("top\\sect\\sectd\\sectionpg ") + (hasHeader ? "{\\header own\\par}" : "") +
                      "annex");
    EXPECT_EQ(report.Run(), "top|^annex");
    const TQXRTFSectionProps& section = *report.result.Body()->LastPar()->CurrentSection();
    EXPECT_EQ(section.Select().Has(qxsec_SelectHeaderFooter), !hasHeader);
  }
}

TEST(Expansion, ASubtotalAddsUpItsOwnRecord) {
  const std::string sum = RtfRow("sum", R"({\field{\*\fldinst CALC 1*SumAbove()}{\fldrslt }})");
  const std::string sumOfField = RtfRow("sum", R"({\field{\*\fldinst CALC SumAbove('N (EUR)')}{\fldrslt }})");
  const std::string line = RtfRow("line", "<<N (EUR)>>"), lines = "<<#B>>|" + line + "<<#/B>>|",
                    summedLines = "<<#B>>|" + line + "<<:FOOTER>>|" + sum + "<<#/B>>|",
                    year = RtfRow("line", "2025"),
                    heading = R"(\trowd\trhdr)" + RtfRow("line", "Net (19 %)").substr(6);
  const std::pair<std::string, const char*> cases[] = {
      {RtfRow("opening", "100") + "<<#A>>|" + lines + sum + "<<#/A>>|" + sum, "110 10 120 "},
      {RtfRow("opening", "100") + "<<#A>>|" + sum + "<<#/A>>", "100 0 "},
      {"<<#A>>|" + lines + "<<:FOOTER +between>>|" + sum + "<<#/A>>", "10 10 "},
      {"<<#A>>|" + lines + sumOfField + "<<#/A>>", "10 10 "},
      {"<<#A>>|" + lines + "<<:FOOTER>>|" + sum + "<<#/A>>", "20 "},
      // Of two lists that follow each other, the first counts in the second total unless it has its own.
      {"<<#A>>|" + lines + summedLines + "<<#/A>>", "20 20 "},
      {"<<#A>>|" + summedLines + summedLines + "<<#/A>>", "10 10 10 10 "},
      // The years and rates of headings are no amounts, but what a field has there is one.
      {"<<#A>>|" + heading + lines + sum + "<<:FOOTER>>|" + sum + "<<#/A>>", "10 10 20 "},
      {"<<#A>>|<<:HEADER +between>>|" + year + RtfRow("fee", "<<N (EUR)>>") + "<<:DATA>>|" + lines +
           "<<:FOOTER>>|" + sum + "<<#/A>>",
       "30 "}};
  for (const auto& [pattern, sums] : cases) {
    TestReport report(pattern);
    report.runs[u"A"] = report.runs[u"B"] = 2;
    report.values[u"N (EUR)"] = u"5";
    report.engine.options = {};  // the fields stay
    report.Run();
    std::string shown;
    report.result.LoopAllObj([&](TQXRTFDataBlock*, TParagraph* par, TQXTextObj* object) {
      if (object->ObjType() != qxobjTextObject || object->Source().empty()) return;
      TQXExTextObjectPaintCalcEventParams params{.pobj = object, .par = par};
      report.result.DoCALCObjectPaintEvent(params);
      shown += ToUtf8(params.resultText) + " ";
    });
    EXPECT_EQ(shown, sums) << pattern;
  }
}

TEST(Expansion, EachRecordHasFormFieldsOfItsOwn) {
  TestReport report(
      R"(<<#A>>|{\field{\*\fldinst FORMCHECKBOX {\*\formfield{\fftype1{\*\ffname Gift}}}}}|<<#/A>>)");
  report.runs[u"A"] = 3;
  report.Run();
  std::string names;
  report.result.LoopAllObj(
      [&](auto*, auto*, TQXTextObj* object) { names += ToUtf8(object->Source()) + " "; });
  EXPECT_EQ(names, "Gift Gift_2 Gift_3 ");
}

TEST(Expansion, ReferencesLeadToBookmarksOfTheirOwnRecord) {
  const auto mark = [](const std::string& name) {
    return R"({\*\bkmkstart )" + name + R"(}x{\*\bkmkend )" + name + "}";
  };
  const auto field = [](const std::string& code) {
    return R"({\field{\*\fldinst )" + code + R"(}{\fldrslt 1}})";
  };
  TestReport report(field("PAGEREF all") + "|<<#A>>|" + mark("top") + field("PAGEREF sum") + "|<<#B>>|" +
                    RtfRow(field(R"(HYPERLINK \\l "top")"), field("NOTEREF item")) + "|" + mark("item") +
                    "|<<#/B>>|" + RtfRow("Sum", mark("sum")) + "|<<#/A>>|" + mark("all"));
  report.runs = {{u"A", 2}, {u"B", 2}};
  EXPECT_TRUE(report.engine.Execute(true));
  EXPECT_TRUE(report.engine.Execute(false));
  std::string objects;
  report.result.LoopAllObj([&](auto*, auto*, TQXTextObj* object) {
    const bool isMark = object->ObjType() == qxobjBookmark;
    const bool isPage = object->ObjType() == qxobjReference;
    if (!object->IsEndTag())
      objects += (isMark ? "" : ">") + ToUtf8(isMark || isPage ? object->Name() : object->Source()) + " ";
  });
  EXPECT_EQ(objects,
            ">all top >sum >top >item item >top >item_2 item_2 sum "
            "top_2 >sum_2 >top_2 >item_3 item_3 >top_2 >item_4 item_4 sum_2 all "
            ">all_2 top_3 >sum_3 >top_3 >item_5 item_5 >top_3 >item_6 item_6 sum_3 "
            "top_4 >sum_4 >top_4 >item_7 item_7 >top_4 >item_8 item_8 sum_4 all_2 ");
}

TEST(Expansion, AHeadingHasAttributesOfItsOwn) {
  TestReport report("<<#A>>|<<:HEADER>>|h|<<:DATA>>|d|<<:FOOTER>>|f|<<#/A>>");
  report.engine.OnPrepareText = [](TQXBand&, BandStart& start) { start.parProps.ASet(attr::Alignment, 2); };
  report.engine.OnPrepareHeader = [](TQXBand&, BandStart& start) { start.parProps.ADel(attr::Alignment); };
  EXPECT_EQ(report.Run(), "h|d|f");
  std::string aligned;
  for (TParagraph* par = report.result.FirstBodyPar(); par; par = par->NextPar())
    aligned += par->AHasAttrib(attr::Alignment) ? "x" : "-";
  EXPECT_EQ(aligned, "-x-");
}

TEST(Expansion, AHandlerGivesAVariableItsFirstValue) {
  TestReport report("<<#A>>|<<V>>|<<#/A>>");
  report.AddVariable(u"A", u"V", u"+=1");
  report.engine.BeforeProcessGroup = [](TQXBand& band, GroupRun& run) {
    run.isLastRun = run.count == 2;
    if (run.count == 1) band.VarGet(0).SetValue(100);
  };
  EXPECT_EQ(report.Run(), "101|102");
  EXPECT_EQ(report.Run(), "101|102");
}

TEST(Expansion, AmountsAreReadAndWrittenInTheLanguageOfTheHost) {
  const struct {
    std::u16string_view language, amount;
    const char* printed;
  } cases[] = {{u"de-DE", u"1.234,50 €", "2.469,00 € 2.469,00 USD"},
               {u"en_GB.UTF-8", u"£1,234.50", "£2,469.00 2,469.00 USD"},
               {u"de-CH", u"Fr. 1’234.50", "CHF 2’469.00 2’469.00 USD"},
               {u"", u"1,234.50", "$2,469.00 2,469.00 USD"}};
  for (const auto& test : cases) {
    ASSERT_TRUE(SetHostLanguage(test.language));
    TestReport report("<<#A>>|<<:FOOTER>>|<<Sum>> <<Other>>|<<#/A>>");
    report.runs[u"A"] = 2;
    report.values[u"Amount"] = test.amount;
    report.AddVariable(u"A", u"Sum", u"+=Field('Amount')").format = u"CUR=";
    report.AddVariable(u"A", u"Other", u"+=Field('Amount')").format = u"CUR= USD";
    EXPECT_EQ(report.Run(), test.printed);
  }
  EXPECT_FALSE(SetHostLanguage(u"xx"));
  EXPECT_EQ(HostDecimalSeparator(), u'.');
}

TEST(Expansion, FormulasCountWithAmountsThatAreWrittenForPeople) {
  const struct {
    std::u16string_view formula;
    const char* sum;  // for 1,050.00 and for 90
  } cases[] = {{u"+=if(Field('Paid') = 'yes'; Field('Net'); 0)", "1050 90"},
               {u"+=if(Field('Paid') = 'no'; 0; -(Field('Net')))", "-1050 -90"},
               {u"+=if(Field('Net') > 100; 1; 0)", "1 0"},
               {u"+=Field('Net') + 5", "1055 95"},
               {u"+=5 - Field('Net')", "-1045 -85"},
               {u"+=Field('Net') + Field('Tax')", "1062.5 102.5"},
               {u"+=x := Field('Net'), x - Field('Tax')", "1037.5 77.5"},
               {u"+=if(Field('Net') < Field('Most'); 1; 0)", "1 1"},
               {u"+=if(Field('Net') = '1,050.00'; 1; 0)", "1 0"},
               {u"+=if(1 = 1; Field('Date'); 0)", "0 0"},
               // These are names with numbers, and no amounts.
               {u"+=if(Field('Flat') = Field('House'); 1; 0)", "0 0"},
               {u"+=if(Field('Code') = Field('Other'); 1; 0)", "0 0"}};
  for (const auto& [formula, sums] : cases) {
    std::string found;
    for (const std::u16string_view net : {u"1,050.00", u"90"}) {
      TestReport report("<<#A>>|<<Sum>>|<<#/A>>");
      report.values = {{u"Net", std::u16string(net)}, {u"Paid", u"yes"},        {u"Tax", u"$12.50"},
                       {u"Most", u"2,000.00 EUR"},    {u"Date", u"28.12.2026"}, {u"Flat", u"Flat 12"},
                       {u"House", u"House 12"},       {u"Code", u"10-1"},       {u"Other", u"101"}};
      report.AddVariable(u"A", u"Sum", formula);
      found += (found.empty() ? "" : " ") + report.Run();
    }
    EXPECT_EQ(found, sums) << ToUtf8(formula);
  }
}

// The frame is that of the table or, in RTF, of each row.
TEST(Expansion, ARowThatIsRepeatedEndsTheTableOnce) {
  for (const bool ofRow : {false, true}) {
    TestReport report("<<#A>>|" + RtfRow("a", "b") + "<<#/A>>");
    report.runs[u"A"] = 3;
    TParagraph* table = report.source.FirstBodyPar();
    while (table && table->ParagraphType() != qxIsTable) table = table->Next();
    ASSERT_TRUE(table);
    TParagraph& row = *table->ChildPar();
    (ofRow ? row : *table).ASet(attr::BorderFlags, kBottomBorderFlag);
    if (!ofRow) table->ASet(attr::BorderTypeH, kLineNone);
    for (TParagraph* cell = row.ChildPar(); cell; cell = cell->NextPar())
      cell->ASet(attr::BorderFlags, kBottomBorderFlag);
    report.Run();
    std::string lines;
    for (const TParagraph* par = report.result.FirstBodyPar(); par; par = par->Next())
      if (par->ParagraphType() == qxIsTableRow)
        lines += par->ChildPar()->AGetDef(attr::BorderFlags, 0) & kBottomBorderFlag ? "_" : "-";
    EXPECT_EQ(lines, "--_");
  }
}

TEST(Expansion, EventsComeInOrderAndABookmarkEnclosesTheGroup) {
  TestReport report("<<#A>>|<<:HEADER>>|h|<<:DATA>>|d|<<:FOOTER>>|f|<<#/A>>");
  std::string log;
  const auto note = [&](const char* what) { return [&log, what](auto&&...) { log += what; }; };
  TQXSuperMerge& engine = report.engine;
  engine.BeforeProcessGroup = [&](TQXBand&, GroupRun& run) {
    log += "(";
    run.isLastRun = false;
    if (run.count == 1) engine.Stack()->copies = 2;
  };
  engine.OnPrepareHeader = note("H");
  engine.OnPrepareText = note("D");
  engine.OnPrepareFooter = note("F");
  engine.OnPostProcessBandData = note("p");
  engine.AfterProcessGroupData = note(",");
  engine.AfterProcessGroup = note(")");
  engine.OnFinalizeGroup = note(".");
  report.Group(u"A").bookmark = u"all";
  EXPECT_EQ(report.Run(), "<all>h|d|d|f</>");
  EXPECT_EQ(log, "(DHp,)(Dp,)Fp.");
}

TEST(Expansion, VariablesAddUpAndStartAnewWithTheirGroup) {
  TestReport report("<<#A>>|<<#B>>|.|<<:FOOTER>>|<<Sum>> <<Both>>|<<#/B>>|<<#/A>>");
  report.runs = {{u"A", 2}, {u"B", 2}};
  report.values[u"Amount"] = u"1,000.25 EUR";
  report.AddVariable(u"A", u"Runs", u"+=1");
  report.AddVariable(u"A#B", u"Sum", u"+=Field('Amount')").format = u"CUR=";
  report.AddVariable(u"A#B", u"Both", u"=Var('Runs')*10+CountInGroup()");
  EXPECT_EQ(report.Run(), ".|.|$2,000.50 12|.|.|$2,000.50 22");
}

TEST(Expansion, AFormulaThatFailsShowsItAndTheRunGoesOn) {
  TestReport report("<<#A @nonsense(>>|<<Bad>> <<good>> <<wrong>>|<<#/A>>");
  report.runs[u"A"] = 2;
  report.engine.useEvalEngine = {qxeBandCode, qxeFieldsWith_AT_Sign};
  report.AddVariable(u"A", u"Bad", u"/=0");
  report.source.LoopAllObj([](auto*, auto*, TQXTextObj* field) {
    if (field->NameIs(u"good")) field->SetName(u"@CountInGroup()*2");
    if (field->NameIs(u"wrong")) field->SetName(u"@1+(");
  });
  EXPECT_EQ(report.Run(), "<ERR> 2 <ERR>|<ERR> 4 <ERR>");
}

TEST(Expansion, TheStartCodeCanDecideTheRuns) {
  TestReport report("<<#A @n:=n+1; n<4>>|<<a>>|<<:FOOTER>>|f|<<#/A>>");
  report.evaluator.Variables().Add(u"n:=0");
  report.engine.useEvalEngine = {qxeBandCode, qxeUseBandStartAsCondition};
  EXPECT_EQ(report.Run(), "a1|a2|a3|f");
}

TEST(Expansion, AnAbortEndsTheRunAtTheNextParagraph) {
  TestReport report("<<#A>>|<<:DATA>>|<<a>>|<<:FOOTER>>|f|<<#/A>>|end");
  report.runs[u"A"] = 1000;
  report.engine.OnPrepareText = [&](TQXBand&, BandStart& start) {
    if (start.count == 3) report.engine.Stack()->Abort();
  };
  EXPECT_EQ(report.Run(false), "a1|a2");
  EXPECT_EQ(report.engine.Stack(), nullptr);
}

TEST(Expansion, AHandlerThatDeletesTheTemplateOrTheResultDoesNoHarm) {
  TestReport report("<<#A>>|<<:DATA>>|<<a>>|<<#/A>>");
  report.runs[u"A"] = 3;
  report.engine.OnPrepareText = [&](auto&&...) { report.result.Clear({StylesFate::Stay, false}); };
  EXPECT_EQ(report.Run(), "a3");
  report.engine.OnPrepareText = [&](auto&&...) { report.source.Body()->Clear(); };
  EXPECT_THROW(report.Run(), Error);
  EXPECT_FALSE(report.result.state.reportDestination);
  EXPECT_THROW(report.Run(), Error);  // now it is empty
}

TEST(Expansion, ATemplateCanBePrintedBehindItself) {
  TestReport report("a|b");
  report.engine.SetDestination(&report.source);
  report.engine.Execute(false);
  EXPECT_EQ(PrintBody(report.source), "a|b|a|b");
}

TEST(Expansion, HandlersPrintAndCollectText) {
  TestReport report("<<#A>>|<<:DATA>>|<<a>>|<<#/A>>");
  report.runs[u"A"] = 2;
  report.engine.OnPrepareText = [&](auto&&...) {
    report.engine.Stack()->AddTextToStringBuilder(
        [&](TQXTextCombineStack& level, std::u16string_view name) {
          report.engine.ExportText(std::u16string(name) + level.DestStringBuilder()->GetString());
        },
        u"all:");
  };
  EXPECT_EQ(report.Run(), "all:a1a2");
}

}  // namespace
}  // namespace vexa
