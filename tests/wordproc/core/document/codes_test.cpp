#include "outline_format.h"
#include "platform/runtime/restored.h"
#include "wordproc/core/hooks.h"
#include "wordproc/core/paragraph/paragraph_object.h"

namespace vexa {
namespace {

using Conditions = OutlineDocument;
using Walks = OutlineDocument;

bool HoldsWhenOne(std::u16string_view condition, TParagraph*, int) {
  return condition == u"1";
}

TEST_F(Conditions, FalseBranchesAreDeleted) {
  const std::pair<std::string, std::string> cases[] = {
      {"<if 1/>a<else/>b<end/>c", "ac"},
      {"<if 0/>a<else/>b<end/>c", "bc"},
      {"<ifnot 0/>a<end/><ifnot 1/>b<end/>", "a"},
      {"<if 1/>a<elseif 1/>b<else/>c<end/>", "a"},
      {"<if 0/>a<elseif 0/>b<elseifnot 0/>c<else/>d<end/>", "c"},
      {"<if 0/><if 0/>a<else/>b<end/>c<end/>d", "d"},
      {"<end/>a<else/>b", "ab"},
      {"a<if 0/>b|c|[[d]]|e<end/>f", "a|f"},
      {"a|<if 0/>b", "a|"},
      {"[[a|b]|[<if 0/>c|d]]|<end/>e", "[[a|b]]|e"},
      {"[[a<if 0/>|]]|<end/>e", "[[a|]]|e"},
      {"[[<if 0/>a]|[<end/>b]]", "[[b]]"},
      {"<if 0/>|[[a<end/>b]]|c", "[[b]]|c"},
  };
  for (const auto& [text, expected] : cases) {
    Given(text).ApplyConditionals(
        {qxCondNameIsType, qxCondDeleteText, qxCondDeleteConditionals, qxCondDeleteEmptyParagraphs},
        HoldsWhenOne);
    EXPECT_EQ(Text(), expected) << text;
    EXPECT_EQ(CheckDocument(document), "");
  }
}

TEST_F(Conditions, FalseBranchesAreHiddenAndShownAgain) {
  TQXRTFDataBlock& body = Given("<if 0/>a|b|<else/>c<end/><end/>");
  const auto hidden = [&] {
    std::string marks;
    for (const TParagraph* par = body._FirstPar(); par; par = par->Next()) {
      for (const uint32_t word : par->CharAttr()) marks += word & kCharHidden ? '-' : '+';
      marks += par->Has(paprHidden) ? 'H' : '|';
    }
    return marks;
  };
  body.ApplyConditionals({qxCondNameIsType, qxCondHideText, qxCondHideParagraphs}, HoldsWhenOne);
  EXPECT_EQ(hidden(), "--H-H++++|");
  EXPECT_EQ(body.LastPar()->GetObjectRef(2)->CParam(), 1);
  EXPECT_EQ(body.LastPar()->GetObjectRef(3)->CParam(), -1);
  body.ApplyConditionals({qxCondUnhideText}, nullptr);
  EXPECT_EQ(hidden(), "++|+|++++|");
}

TEST_F(Conditions, SpansGiveTheirStylesToTheCharactersAtAnyDepth) {
  TQXRTFDataBlock& body = Given("");
  TParagraph& par = *body._FirstPar();
  TQXCharAttr italic;
  italic.DecideStyles({afsItalic}, {afsItalic});
  constexpr int kDepth = 300;
  for (int i = 0; i < kDepth; ++i)
    par.AppendNewObject(qxobjSPANStyle, ObjectHalf::Opening, 0)->MakeStyle()->ASetAddCharStyle({afsBold});
  par.Append(u"a", props.Attributes().GetIndex(italic));
  for (int i = 0; i < kDepth; ++i) par.AppendNewObject(qxobjSPANStyle, ObjectHalf::Closing, 0);
  par.Append(u"b", 0);
  EXPECT_TRUE(body.ApplySPANStyles(true));
  ASSERT_EQ(Text(), "ab");
  EXPECT_EQ(props.Attributes().GetCharAttr(par.CharAttr(0)).StylesOn(), (WrtStyle{afsBold, afsItalic}));
  EXPECT_EQ(CharAttrIndex(par.CharAttr(1)), 0u);
  EXPECT_FALSE(body.ApplySPANStyles(true));
}

TEST_F(Walks, VisitTheLastBlockFirstAndCanBeStopped) {
  Given("<a></a>{<h></h>");
  std::u16string seen;
  const auto note = [&](TQXRTFDataBlock*, TParagraph*, TQXTextObj* object) {
    seen += object->Name();
    document.RTFEngineParams.abortLoop = seen.size() == 3;
  };
  EXPECT_EQ(document.LoopAllObj(note), 3);
  EXPECT_EQ(seen, u"hha");
}

TEST_F(Walks, FindAndSelectPairs) {
  TQXRTFDataBlock& body = Given("<x>a</x>|<x>b|c</x>{<h></h>");
  TParagraph* second = body._FirstPar()->Next();
  second->GetObjectRef(0)->SetTag(7);
  body.LastPar()->GetObjectRef(1)->SetTag(7);
  EXPECT_EQ(document.CodeLocate(u"x#7", qxobjBookmark, {}, {qxCompareName, qxCompareObjTag}),
            (TextPlace{second, 0}));
  EXPECT_FALSE(document.CodeLocate(u"h", qxobjBookmark, {}, {qxCompareName}));
  EXPECT_TRUE(document.CodeLocate(u"h", qxobjBookmark, {}, {qxCompareName, qxGlobalSearch}));

  ASSERT_TRUE(
      document.CodeSelect(u"7", qxobjBookmark, {.onlyText = true, .stopAtParEnd = false}, {qxCompareObjTag}));
  EXPECT_EQ(document.Cursor()->Selection(), (TextSpan{{second, 1}, {body.LastPar(), 1}}));
  TMemoryStream saved;
  EXPECT_TRUE(document.SaveSelectionToStream(saved, {.formatName = u"ANSI"}));
  EXPECT_EQ(saved.Bytes(), "5-8");
  ASSERT_TRUE(
      document.CodeSelect(u"x", qxobjBookmark, {.onlyText = false, .stopAtParEnd = true}, {qxCompareName}));
  EXPECT_EQ(document.Cursor()->SelLength(), 3);
}

TEST_F(Walks, FormulasReadCellsAndNamedSums) {
  TQXRTFDataBlock& body = Given("[[12.5|x]|[-3|]]|$ -1");
  TParagraph* table = body._FirstPar();
  for (TParagraph* par : {table->GetCell(0, 0), table->GetCell(1, 0), body.LastPar()})
    par->SetQXATName(u"Sum");
  table->GetCell(1, 1)->ASetStringProp(attr::PAR_COMMAND, u" left ");
  body.LastPar()->AppendTextObject(u"date", 0);
  body.LastPar()->AppendTextObject(u"rate", 0);
  EXPECT_EQ(document.GetNamedCalcParValue(u"sum").sum, 9.5);
  EXPECT_EQ(document.GetNamedCalcParValueOnPage(u"sum", 0).sum, 8.5);
  EXPECT_FALSE(document.RecalcText(true, true));

  const Restored declare(
      QXCalcDeclareHook, +[](TQXRTFDataCollectionBase&, const TStringList& names) {
        EXPECT_EQ(names.Text(), u"Sum:=0.0;\r\nrate:=0.0;\r\n");
      });
  const Restored evaluate(
      QXCalcEvaluateHook,
      +[](TQXRTFDataCollectionBase& sender, TParagraph*, int, std::u16string_view formula, int) {
        EXPECT_EQ(sender.GetLeftParValue(1), -3);
        EXPECT_FALSE(sender.state.getCellValueError);
        EXPECT_EQ(sender.GetPreviousRowValue(1), 0);
        EXPECT_TRUE(sender.state.getCellValueError);
        return std::optional(std::u16string(formula));
      });
  EXPECT_TRUE(document.RecalcText(true, true));
  EXPECT_EQ(table->GetCell(1, 1)->Text(), u"left");
}

struct IdleEditor : TQuorileInplaceEditorAbstractBase {
  std::unique_ptr<TCustomParagraphObj> CreateNew() const override { return std::make_unique<IdleEditor>(); }
  bool InternalPaint(TCanvas&, TQXRect&, int, TQuorileInplaceEditorPaintStage, TObject*&, float,
                     float) override {
    return false;
  }
  bool Key(TQXRTFEngineBasis*, TParagraph*, int, int, int&, TQuorileInplaceEditorKeyStage) override {
    return false;
  }
  bool Event(TQXRTFEngineBasis*, TParagraph*, TQuorileInplaceEditorEvents, bool&) override { return false; }
  bool IsValidChar(TQXRTFEngineBasis*, TParagraph*, int, char16_t) override { return false; }
  bool GetCursorPos(TQXRTFEngineBasis*, TParagraph*, int, int&, int&, int&, int&) override { return false; }
  bool SetProp(TParagraph*, std::u16string_view, int) override { return false; }
  bool GetProp(TParagraph*, std::u16string_view, int&) override { return false; }
};

TEST_F(Walks, InplaceEditorsAreVisitedByColumnAndByGroup) {
  static const TQXInplaceEditorClass kIdle{u"BASE",
                                           [](int) -> std::unique_ptr<TQuorileInplaceEditorAbstractBase> {
                                             return std::make_unique<IdleEditor>();
                                           }};
  formats.RegisterParEditor({&kIdle});
  TParagraph& table = *Given("[[a|b]|[c|d]]")._FirstPar();
  for (TParagraph* cell = table.ColFirst(); cell; cell = cell->NextCell())
    cell->CreateInplaceEditor(u"BASE")->group = cell->RowNr();
  const auto visited = [&](InplaceEditorLoop loop) {
    loop.parInplace = true;
    std::u16string cells;
    document.LoopAllInplaceEditor([&](auto, TParagraph* par, auto...) { cells += par->Text(); }, loop);
    return cells;
  };
  EXPECT_EQ(visited({}), u"abcd");
  EXPECT_EQ(visited({.onlyFromParagraph = table.GetCell(1, 1), .modes = {qxInThisColumn}}), u"bd");
  EXPECT_EQ(visited({.modes = {qxUseGroupFilter}, .groupFilter = 1}), u"cd");
}

}  // namespace
}  // namespace vexa
