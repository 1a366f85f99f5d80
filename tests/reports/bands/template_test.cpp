#include "reports/bands/report_fixture.h"
#include "wordproc/core/cursor/cursor.h"

namespace vexa {
namespace {

TEST(Tokens, BecomeGroupsAndBandsOrErrors) {
  const struct {
    const char* text;
    const char* outline;
    TokenErrors errors;
  } cases[] = {
      {"<<#A>>|<<:headerNF>>|x <<y/>> << z|<<#B>>|<<#/B>>|<<#/a>>|end",
       "G:a[H:headerNF|x y << z|G:B]|end",
       {}},
      {"<<#A>>|<<#B>>|<<#/A>>|<<#/B>>", "<<#A>>|<<#B>>|<<#/A>>|<<#/B>>", {kWrongGroupEnd, kGroupNotClosed}},
      {"<<#A>>|<<:DATA>>", "<<#A>>|<<:DATA>>", {kGroupNotClosed}},
      {"<<:/DATA>>", "<<:/DATA>>", {kBandEndMarker}},
      {"x <<:DATA>>", "x <<:DATA>>", {kMarkerBehindText}},
      {R"(\trowd\cellx2000\pard\intbl <<#A>>\par <<a>>\par <<#/A>>\cell\row\pard )",
       "[[<<#A>>[a|<<#/A>>]]]|",
       {kMarkerInTable}},
      {"<<:HEADERX>>|<<:TEXT>>", "<<:HEADERX>>|D:TEXT", {kUnknownBand}},
      {"<<name", "<<name", {kTokenNotClosed}},
      {"<<:DATA ?A>5>>", "D:DATA", {kWrongCondition}},
      {"<<:DATA ?A=no>>", "D:DATA", {kWrongCondition}},
      {"<<:DATA ?A # \\ldblquote no\\rdblquote>>|<<Paid?>>", "D:DATA|Paid?", {}},
  };
  for (const auto& test : cases) {
    TestReport report(test.text);
    EXPECT_EQ(Outline(report.source.FirstBodyPar()), test.outline);
    EXPECT_EQ(report.errors, test.errors) << test.text;
    EXPECT_EQ(CheckDocument(report.source), "");
  }
}

// Word processors anchor what is drawn in the nearest paragraph.
TEST(Tokens, BoxesAtMarkersComeWithTheFirstRecordAndWithEachThatBeginsAPage) {
  const std::string box =
      R"({\shp{\*\shpinst\shpright900\shpbottom900{\sp{\sn shapeType}{\sv 202}}{\shptxt x\par}}})";
  const std::string row = RtfRow("<<r>>", "1"), sum = RtfRow("all", "");
  const struct {
    std::string text;
    const char* printed;
  } cases[] = {
      {"top|@<<#A>>|" + row + "<<#/A>>|" + sum + "end", "top|[[<TXTBOX_1/>r1|1]|[r2|1]|[all|]]|end"},
      {"<<#A>>|one|@<<:DATA ?x=\"x2\">>|two|<<#/A>>|end", "one|one|<TXTBOX_1/>two|end"},
      {"top|<<#A>>|" + row + "@<<#/A>>|" + sum + "end", "top|[[r1|1]|[r2|1]|[<TXTBOX_1/>all|]]|end"},
      {"<<#A>>|@<<:HEADER>>|head|<<:DATA>>|<<r>>|<<#/A>>|end", "<TXTBOX_1/>head|r1|r2|end"},
      {"<<#A>>|<<r>>|@<<#/A>>|\\page end", "r1|r2|<TXTBOX_1/>|^end"},
      {"@<<#A +ff>>|<<r>>|@<<#B>>|" + row + "@<<#/B>>|<<#/A>>",
       "<TXTBOX_1/>r1|[[<TXTBOX_2/>r1.1|1]]|<TXTBOX_3/>|^<TXTBOX_1/>r2|[[<TXTBOX_2/>r2.1|1]]|<TXTBOX_3/>"},
  };
  for (const auto& test : cases) {
    std::string text = test.text;
    for (size_t at; (at = text.find('@')) != text.npos;) text.replace(at, 1, box);
    TestReport report(text);
    report.runs = {{u"A", 2}, {u"B", 1}};
    EXPECT_EQ(report.Run(), test.printed) << test.text;
  }
}

TEST(Tokens, TheirTextHasANameACaptionWordsAndAFormula) {
  const TokenText text =
      QXParseTokenText(false, uR"(First name "Name" +spc/ \b"a-b" ?"the city"#"X y" -"none" @1+2)");
  EXPECT_EQ(text.name, u"First name");
  EXPECT_EQ(text.display, u"Name");
  EXPECT_EQ(text.formula, u"1+2");
  EXPECT_EQ(text.options,
            (std::vector<std::u16string>{u"+spc/", uR"(\b"a-b")", uR"(?the city#"X y")", uR"(-"none")"}));
  EXPECT_TRUE(text.errors.Empty());
  EXPECT_EQ(QXParseTokenText(true, u"\"open").errors.ToBits(), 0x11);
  EXPECT_EQ(QXParseTokenText(true, u"DATA a ?x").errors.ToBits(), 0x0C);
  for (const auto* condition : {u"DATA ?a=\"1\" and b=\"2\"", u"DATA ?a=\"1\",\"2\""})
    EXPECT_TRUE(QXParseTokenText(true, condition).errors.Has(kBadCondition));
}

TEST(Band, TextForms) {
  TQXBand band, copy;
  EXPECT_EQ(band.AsString(), u"0;0;0;0;0;;;;;;;;;0;0;0;");
  band.name = u"A€";
  band.style = qxmFooter;
  band.options = {qxpDontContinueTable};
  band.SetProp(u"a", u"1");
  EXPECT_EQ(band.AsString(), u"4;0;0;0;16;4180;;;;;;;;0;0;0;613D31");
  band.VarAdd().name = u"x";
  EXPECT_EQ(band.ExtraAsString(), u"78;30;30;30;;;;;;;;");
  copy.SetAsString(band.AsString());
  EXPECT_EQ(copy.name, u"A€");
  EXPECT_EQ(copy.AsString(), band.AsString());
  band.bandOptions = {u"?a=null"};
  copy.Assign(band);
  EXPECT_EQ(copy.bandOptions, band.bandOptions);
  EXPECT_EQ(copy.VarFind(u"X"), 0);
}

TEST(Band, SelectingOneDeselectsItsRadioGroupWithTheirSiblings) {
  TestReport report("<<:HEADER>>|<<:HEADER>>|<<:FOOTER>>");
  TQXBand &first = *report.engine.Bands().GetBand(0), &second = *report.engine.Bands().GetBand(1),
          &footer = *report.engine.Bands().GetBand(2);
  first.groupRadioNr = second.groupRadioNr = first.groupSiblingNr = footer.groupSiblingNr = 1;
  first.SetSelected(true);
  EXPECT_TRUE(footer.Selected());
  second.SetSelected(true);
  EXPECT_FALSE(first.Selected() || footer.Selected());
  EXPECT_THROW(report.engine.Bands().GetBand(3), Error);
}

class StoredTemplate : public testing::TestWithParam<const char*> {};

TEST_P(StoredTemplate, PrintsTheSameReport) {
  const std::u16string format = FromUtf8(GetParam());
  TestReport report("top|<<#A \"all\" +table>>|<<:HEADER>>|h|<<:DATA ?a#\"a2\">>|" + RtfRow("<<a>>", "x") +
                    "<<#B>>|<<b>>|<<#/B>>|<<:FOOTER>>|<<Runs>>|<<#/A>>|end");
  report.runs = {{u"A", 3}, {u"B", 1}};
  report.AddVariable(u"A", u"Runs", u"+=10");
  report.Group(u"A").displayName = u"Πελάτες";
  report.Group(u"A").bandOptions = {u"?City=\"Łódź\""};
  report.values[u"City"] = u"Łódź";
  const std::string outline = Outline(report.source.FirstBodyPar());
  const std::string printed = "top|h|[[a1|x]]|b1.1|b2.1|[[a3|x]]|b3.1|30|end";
  ASSERT_EQ(report.Run(), printed);

  ASSERT_TRUE(report.source.SetANSIString(report.source.AsANSIString(format), format));
  ASSERT_EQ(Outline(report.source.FirstBodyPar()), outline);
  EXPECT_EQ(report.Group(u"A").alias, u"all");
  EXPECT_EQ(report.Group(u"A").displayName, u"Πελάτες");
  EXPECT_TRUE(report.Group(u"A").options.Has(qxpDontContinueTable));
  EXPECT_EQ(report.Run(), printed);
}

INSTANTIATE_TEST_SUITE_P(Formats, StoredTemplate, testing::Values("RTF", "QUORILE", "DOCX"));

TEST(TemplateEditing, BandsAndGroupsAreAddedAndDeletedAtTheCursor) {
  TestReport report("a|" + RtfRow("b", "c") + RtfRow("d", "e") + "f");
  TQXSuperMerge& engine = report.engine;
  const auto outline = [&] { return Outline(report.source.FirstBodyPar()) + CheckDocument(report.source); };
  report.source.SelectBody();
  report.source.Cursor()->MoveTo(report.source.FindParWithText(u"b"), 0);
  engine.AddBand(qxmData, false);
  EXPECT_EQ(outline(), "a|[[b|c]]|D:|[[d|e]]|f");
  EXPECT_TRUE(engine.DeleteActive());

  report.source.Cursor()->MoveTo(report.source.FirstBodyPar(), 0);
  report.source.Cursor()->SetSelPosLen(0, 1);
  TParagraph* group = engine.AddGroup(qxatPosition);
  EXPECT_EQ(engine.AddGroup(qxatPosition), nullptr);
  engine.AddGroup(qxatOutside);
  EXPECT_EQ(outline(), "G:[G:[a]]|[[b|c]]|[[d|e]]|f");
  report.source.Cursor()->MoveTo(group, 0);
  EXPECT_TRUE(engine.DeleteActive());
  engine.ConvertTableIntoGroup(report.source.FirstBodyPar()->NextPar());
  EXPECT_EQ(outline(), "G:[a]|G:[D:|[[b|c]]]|[[d|e]]|f");
}

TEST(TemplateEditing, AllRowsOfATableComeIntoItsGroup) {
  const std::pair<int, const char*> cases[] = {
      {2, "G:[H:|[[1|a]]|D:|[[2|a]]]|"},
      {3, "G:[H:|[[1|a]]|D:|[[2|a]]|F:|[[3|a]]]|"},
      {5, "G:[H:|[[1|a]]|D:|[[2|a]]|F:|[[3|a]|[4|a]|[5|a]]]|"},
  };
  for (const auto& [count, outline] : cases) {
    std::string rows;
    for (int row = 1; row <= count; ++row) rows += RtfRow(std::to_string(row), "a");
    TestReport report(rows);
    report.engine.ConvertTableIntoGroup(report.source.FirstBodyPar());
    EXPECT_EQ(Outline(report.source.FirstBodyPar()) + CheckDocument(report.source), outline);
  }
}

TEST(TemplateEditing, AGroupOfSelectedRowsStandsBetweenTheOthers) {
  TestReport report(RtfRow("a", "b") + RtfRow("c", "d") + RtfRow("e", "f"));
  report.source.SelectBody();
  report.source.Cursor()->MoveTo(report.source.FindParWithText(u"c"), 0);
  report.source.Cursor()->SetSelPosLen(report.source.Cursor()->Position(), 1);
  report.engine.AddBand(qxmGroup, false);
  EXPECT_EQ(Outline(report.source.FirstBodyPar()) + CheckDocument(report.source),
            "[[a|b]]|G:[[[c|d]]]|[[e|f]]|");
}

TEST(TemplateEditing, EachChangeIsOneStepOfUndo) {
  const std::function<void(TQXSuperMerge&, TParagraph & cell)> changes[] = {
      [](auto& engine, auto&) { engine.AddBand(qxmFooter, true); },
      [](auto& engine, auto&) { engine.AddGroup(qxatOutside); },
      [](auto& engine, auto&) { engine.AddReportGroup({.mode = {qxCreateDataRow}, .fields = {{u"x"}}}); },
      [](auto& engine, auto&) { engine.ConvertLetterIntoTemplate(); },
      [](auto& engine, auto& cell) { engine.ConvertTableIntoGroup(cell.ParentTable()); },
      [](auto& engine, auto& cell) {
        engine.GetSource()->Cursor()->MoveTo(cell.ParentGroup(), 0);
        engine.DeleteActive();
      },
  };
  for (const auto& change : changes) {
    SCOPED_TRACE(&change - changes);
    TestReport report("a|<<#A>>|<<:DATA>>|" + RtfRow("b", "c") + "<<#/A>>|z");
    TQXRTFDataCollection& source = report.source;
    source.settings.activateRedo = true;
    report.AddVariable(u"A", u"Runs", u"+=1");
    const auto state = [&] { return Outline(source.FirstBodyPar()) + CheckDocument(source); };
    const std::string before = state();
    source.SelectBody();
    source.Cursor()->MoveTo(source.FindParWithText(u"b"), 0);
    change(report.engine, *source.Cursor()->ActiveParagraph());
    const std::string after = state();
    EXPECT_NE(after, before);
    source.Undo();
    ASSERT_EQ(state(), before);
    EXPECT_EQ(report.Group(u"A").VarCount(), 1);
    EXPECT_FALSE(source.CanUndo());
    source.Redo();
    EXPECT_EQ(state(), after);
  }
}

TEST(TemplateEditing, AGroupOfTablesIsMadeOfFields) {
  TestReport report("a");
  report.source.SelectBody();
  report.engine.Fields().AddFields({u"C", u"Customers", {u"Name=Customer", u"City"}});
  report.engine.AddReportGroup({.alias = u"C", .mode = {qxCreateHeaderRow, qxCreateDataRow}, .rowCount = 0});
  EXPECT_EQ(report.Run(), "a|[[Customer|C.City]|[C.Name1|C.City1]]");

  FieldMenuItem menu;
  report.engine.Fields().AddFields({u"O", u"Orders", {u"No"}, u"elsewhere"});
  report.engine.Fields().AppendToMenu(menu, {});
  ASSERT_EQ(menu.items.size(), 2);
  EXPECT_EQ(menu.items[0].items.at(0).caption, u"Customer");
  EXPECT_EQ(report.engine.Fields().GetFieldName(menu.items[0].items.at(1).tag), u"C.City");
  EXPECT_FALSE(menu.items[1].enabled);
}

TEST(TemplateEditing, ALetterKeepsItsFirstPageHeader) {
  TestReport report(R"(\titlepg{\headerf first\par}{\footer foot\par}Dear <<x>> <<y>>)");
  const auto fill = [](auto, TQXMMInsertTextContents& contents) { contents.SetWideStringValue(u"!"); };
  EXPECT_EQ(report.engine.PrepocessFields({}, false, fill, [](auto name) { return name == u"y"; }), 1);
  report.engine.ConvertLetterIntoTemplate();
  EXPECT_FALSE(report.source.CanUndo());
  EXPECT_EQ(report.Run(), "Dear x1 y1");
  EXPECT_EQ(PrintBlock(*report.result.Find(qxIsHeader, qxraOnFirstPage)), "first");
  EXPECT_EQ(PrintBlock(*report.result.Find(qxIsFooter, qxraOnAllPages)), "foot");
}

}  // namespace
}  // namespace vexa
