#include <gtest/gtest.h>

#include "platform/graphics/measuring_context.h"
#include "platform/runtime/dates.h"
#include "platform/runtime/numbers.h"
#include "support/engines.h"
#include "wordproc/core/textobjects/nested_fields.h"
#include "wordproc/engine/base/text_object_classes.h"

namespace vexa {
namespace {

// All text is Courier New, 60 pixels a character.
struct ObjectTest : testing::Test {
  ObjectTest() { test.document->ANSITextAttr()->SetFontName(u"Courier New"); }

  MeasuredObject Measured(TQXTextObj* object, TCanvas* paintCanvas = nullptr, int page = 0) {
    MeasuredObject result{.paintObject = object};
    test.engine.MeasureObject({.mode = {paintCanvas ? qxMeasureInPaint : qxMeasureInReformat},
                               .par = object->ParentPar(),
                               .posInPar = object->ParentPosInPar(),
                               .pageNumber = page,
                               .paintCanvas = paintCanvas},
                              result);
    return result;
  }
  TQXTextObj* Field(std::u16string_view name, std::u16string_view params = {},
                    std::u16string_view source = {}) {
    TQXTextObj* field = test.Par().AppendTextObject(name, 0, params);
    field->SetSource(source);
    return field;
  }
  std::u16string Painted(std::u16string_view name, int page) {
    return Measured(Field(name), &canvas, page).text;
  }

  TestEngine test;
  MeasuringContext context;
  TCanvas canvas{context};
};

TEST_F(ObjectTest, FieldsShowTheirTexts) {
  const std::array<std::u16string, 4> cases[] = {
      // name, parameters, instruction, text
      {u"NUMPAGES", u"", u"", u"99"},
      {u"AUTHOR", u"Ann", u"", u"Ann"},
      {u"FORMEDITFIELD", u"value@@HINT@@hint", u"", u"value"},
      {u"FORMCHECKBOX", u"Yes", u"", u"\u00FD"},
      {u"FORMCHECKBOX", u"", u"", u"p"},
      {u"FORMCHECKBOX", u"1 ", u"", u"1 "},
      {u"SYMBOL", u"", u"65 \\f Symbol", u"A"},
      {u"SYMBOL", u"", u"FOOTNR", u"*"},
      {u"calc", u"old", u"1+1", u"old"},
      {u"DATE", u"old", u"\\@ \"yyyy\"", IntToStr16(SplitDate(Now()).year)},
      {u"DATE", u"old", u"\\@\"yyyy\\ \\d\"", IntToStr16(SplitDate(Now()).year) + u" d"},
  };
  for (const auto& [name, params, instruction, text] : cases) {
    TQXTextObj* field = Field(name, params, instruction);
    const MeasuredObject result = Measured(field);
    EXPECT_EQ(result.text, text);
    EXPECT_EQ(result.paintObject, nullptr);
    EXPECT_EQ(field->Params(), name.starts_with(u"FORM") ? params : text);
  }
}

TEST_F(ObjectTest, DatesHaveTheLanguageOfTheDocument) {
  test.document->state.language = u"ja-JP";
  EXPECT_EQ(Measured(Field(u"DATE", {}, u"\\@ MMMM")).text, IntToStr16(SplitDate(Now()).month) + u"月");
}

TEST_F(ObjectTest, NumbersOfCaptionsHaveTheSizeOfTheirText) {
  const auto width = [this](std::u16string_view name) {
    return Measured(Field(name, u"7", u"Figure \\s 1")).w;
  };
  EXPECT_EQ(width(u"SEQ"), 60);
  EXPECT_LT(width(u"AUTHOR"), 60);
}

TEST_F(ObjectTest, LabelsNameTheNextField) {
  TQXTextObj* label = Field(u"FIELDLABEL");
  TParagraph& next = *test.Par().AppendParagraphAsNext();
  TQXTextObj* field = next.AppendNewObject(qxobjMergeField, 0);
  field->SetName(std::u16string(1000, u'a'));
  EXPECT_EQ(Measured(label).text, std::u16string(100, u'a') + u'.');
  field->SetName(u"Town");
  EXPECT_EQ(Measured(label).text, u"Town");
  next.InsertEx(0, std::u16string(2000, u' '), 0);  // too far to be searched for each of many labels
  field->SetName(u"Street");
  EXPECT_EQ(Measured(label).text, u"Town");
}

TEST_F(ObjectTest, LongInstructionsAreReadInPart) {
  const std::u16string rest(100'000, u'a');
  EXPECT_EQ(Measured(Field(u"SYMBOL", {}, u"65 " + rest)).text, u"A");
  EXPECT_EQ(Measured(Field(u"DATE", u"saved", u"\\@ \"yyyy" + rest)).text, u"saved");
}

TEST_F(ObjectTest, PageFieldsCountAndLeaveRoom) {
  for (int i = 1; i < 12; ++i) test.Body().AppendNewPar()->Include(paprNewPage);
  test.Layout();
  EXPECT_EQ(Measured(Field(u"PAGE")).w, 120);
  EXPECT_EQ(Painted(u"PAGE", 2), u"3");
  EXPECT_EQ(Painted(u"NUMPAGES", 2), u"12");
  EXPECT_EQ(Painted(u"NEXTPAGE", 2), u"4");
  EXPECT_EQ(Painted(u"NEXTPAGE", 11), u"    ");
  EXPECT_EQ(Painted(u"PRIORPAGE", 2), u"2");
  EXPECT_EQ(Painted(u"PRIORPAGE", 0), u"");

  test.engine.measuring.overridePageOffset = 100;
  test.engine.measuring.overridePageCount = 103;
  EXPECT_EQ(Painted(u"PAGE", 2), u"103");
  EXPECT_EQ(Painted(u"NEXTPAGE", 2), u"");
  test.engine.OnCalcPageNr = [](TQXTextObj&, int, int, int& number) { number *= 2; };
  EXPECT_EQ(Painted(u"NUMPAGES", 2), u"206");
}

TEST_F(ObjectTest, FieldsWorkWithTheNumberOfTheirPage) {
  for (int i = 1; i < 12; ++i) test.Body().AppendNewPar()->Include(paprNewPage);
  test.Layout();
  const auto field = [](const std::u16string& name) { return u'\uE013' + name + u"\uE0147\uE015"; };
  const std::u16string page = field(u" PAGE "), pages = field(u"NUMPAGES");
  const struct {
    std::u16string name, rest, onThird, onLast;
  } cases[] = {
      {u"=", page + u" - 1", u"2", u"11"},
      {u"=", pages + u"-" + page + u"+1 \\* MERGEFORMAT", u"10", u"1"},
      {u"IF", page + u" < " + pages + u" \"Go on\" End", u"Go on", u"End"},
      {u"IF", page + u"<>3 \"Page " + page + u"\"", u" ", u"Page 12"},
      {u"=", page + u" * 2", u"saved", u"saved"},
      {u"IF", page + u" = " + field(u"AUTHOR") + u" a b", u"saved", u"saved"},
  };
  for (const auto& [name, rest, onThird, onLast] : cases) {
    TQXTextObj* formula = Field(name, u"saved");
    KeepNestedFields(*formula, name + u' ' + rest);
    EXPECT_EQ(Measured(formula, &canvas, 2).text, onThird);
    EXPECT_EQ(Measured(formula, &canvas, 11).text, onLast);
  }
}

TEST_F(ObjectTest, ATextGivesTheSize) {
  TQXTextObj* field = Field(u"X", u"abc");
  test.Measure(test.Par());
  EXPECT_EQ(test.Par().CharPos()[0].width, 180);
  EXPECT_EQ(field->Width(), 432);
  EXPECT_FALSE(test.Par().Has(paprMustInit));

  field->SetIParam(1440);
  EXPECT_EQ(Measured(field).w, 600);
  field->SetIParam(100);  // a least width cuts no text
  EXPECT_EQ(Measured(field).w, 180);
  field->SetSource(u"\\s 24");
  field->SetRenderMode({qxTextRotate90});
  EXPECT_EQ(Measured(field).h, 360);

  test.Par().SetCharAttr(0, test.Attr(u"Arial", 12, {afsHidden}));
  field->SetRenderMode({});
  EXPECT_EQ(Measured(field).w, 0);
}

TEST_F(ObjectTest, FootnoteMarksAreRaisedAndTheirPatternIsHarmless) {
  TQXTextObj* mark = test.Par().AppendNewObject(qxobjFootnote, 0);
  mark->SetCParam(7);
  EXPECT_EQ(Measured(mark).w, 40);
  mark->SetParams(u"%s%n(%d)%d");
  EXPECT_EQ(Measured(mark).text, u"%s%n(7)%d");
}

TEST_F(ObjectTest, MarksOfMergeFields) {
  TQXTextObj* opening = test.Par().AppendNewObjectPair(qxobjMergeField, u"ab", 0);
  opening->SetName(u"customer");
  opening->SetParams(u"kept");
  test.document->SpecialTextAttr(qxInsertpoints)->code.openingText = u"%N:";
  EXPECT_EQ(Measured(opening).text, u"customer:");
  EXPECT_EQ(opening->Params(), u"kept");

  opening->Include(qxobjWithinEditable);
  test.engine.OnEditFieldGetSize = [](const EditFieldEnd& field, int& widthTw, int&) {
    widthTw = 1440 - field.textWidthTw;
  };
  test.Measure(test.Par());
  EXPECT_EQ(test.Par().CharPos()[3].width, 480);
  test.engine.OnEditFieldGetSize = nullptr;

  test.engine.showMergeFieldNames = true;
  test.engine.mergeFieldNameLength = 3;
  const auto widths = [&] {
    const std::span<const TQXCharPos> cells = test.Measure(test.Par()).CharPos();
    return std::vector<int>{cells[0].width, cells[1].width, cells[3].width};
  };
  EXPECT_EQ(widths(), (std::vector{264, 0, 0}));
  test.engine.showMergeFieldNames = false;
  test.document->SpecialTextAttr(qxInsertpoints)->SetHidden(true);
  EXPECT_EQ(widths(), (std::vector{0, 60, 0}));
}

TEST_F(ObjectTest, ImagesTakeTheirSizeUnlessTheyFloat) {
  TQXTextObj* image = test.Par().AppendNewObject(qxobjImage, 0);
  image->SetWidth(1440);
  image->SetHeight(720);
  EXPECT_EQ(Measured(image).paintObject, image);
  EXPECT_EQ(test.Measure(test.Par()).CharPos()[0].height, 300);
  image->SetWidth(1000000);
  EXPECT_EQ(test.Measure(test.Par()).CharPos()[0].width, 600);
  image->SetPositionMode(qxotPage);
  EXPECT_EQ(test.Measure(test.Par()).CharPos()[0].width, 0);
}

TEST_F(ObjectTest, HostsDecideTextAndSize) {
  TQXTextObj* field = Field(u"X", u"abc");
  EngineEvents events;
  test.engine.SetEvents(&events);
  events.OnTextObjGetText = [](TCanvas*, TQXTextObj&, std::u16string& text, int&, int&, TQXTextObj*&, int,
                               int) { text += u'd'; };
  EXPECT_EQ(Measured(field).w, 240);

  TQXTextObjectClasses classes;
  TQXTextObjectClass& framed = classes.Add();
  framed.objTypeRequired = {qxobjTextObject};
  framed.OnObjectClassCalcSize = [](const TextObjectClassCall&, TCanvas*, TQXMeasureObjectMode, int, int, int,
                                    TextObjectClassSize& size) { size.distance = size.extraWidth = 5; };
  test.engine.textObjectClasses = &classes;
  EXPECT_EQ(Measured(field).w, 250);

  test.engine.OnMeasureObjectEvent = [](const MeasureObjectQuery&, TCanvas*, MeasuredObject& result,
                                        bool& handled) {
    result.w = 7;
    handled = true;
  };
  EXPECT_EQ(Measured(field).w, 7);
}

TEST_F(ObjectTest, CalculatedFieldsAskTheHost) {
  test.Layout();
  test.engine.OnTextObjectPaintCalc = [](TQXTextObj& field, TParagraph&, TQXVirtPage*, int, TQXRTFDataBlock&,
                                         std::u16string& text, TCanvas*, bool& useIt) {
    text = field.Source() + u"=2";
    useIt = true;
  };
  EXPECT_EQ(Measured(Field(u"=", u"old", u"1+1")).text, u"1+1=2");
  EXPECT_EQ(Measured(Field(u"=", u"old", u"1+1"), nullptr, 5).text, u"old");
}

TEST(DurationText, GrowsCoarser) {
  const std::pair<uint64_t, std::u16string> cases[] = {{4999, u"4999mms"},
                                                       {60'000, u"60s"},
                                                       {61'000, u"1m1s"},
                                                       {14'345'000, u"239m5s"},
                                                       {14'465'000, u"4h1m5s"}};
  for (const auto& [milliseconds, text] : cases) EXPECT_EQ(DurationText(milliseconds), text);
}

}  // namespace
}  // namespace vexa
