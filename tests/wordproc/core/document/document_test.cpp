#include "outline_format.h"
#include "wordproc/core/document/block_lines.h"
#include "wordproc/core/document/clipboard_security.h"
#include "wordproc/core/document/contents.h"
#include "wordproc/core/document/value_list.h"
#include "wordproc/core/properties/extra_data.h"
#include "wordproc/core/properties/number_styles.h"

namespace vexa {
namespace {

using Document = OutlineDocument;
using Block = OutlineDocument;
using Codes = std::vector<int>;

TEST_F(Document, FindsBlocksByKindRangeNameAndSection) {
  TQXRTFDataBlock* body = document.Append(qxIsBody, qxraIgnored);
  TQXRTFDataBlock* named = document.Append(qxIsHeader, qxraOnOddPages, u"H1");
  TQXRTFDataBlock* ofSection = document.Append(qxIsHeader, qxraOnOddPages, u"h7", 2);
  document.Append(qxIsHeader, qxraNamed, u"Hx");
  document.Append(qxIsFooter, qxraNamed, u"H9");
  EXPECT_EQ(document.Body(), body);
  EXPECT_EQ(document.Find(qxIsHeader, qxraOnOddPages), nullptr);
  EXPECT_EQ(document.Find(qxIsHeader, qxraOnOddPages, u"h1"), named);
  EXPECT_EQ(document.Find(qxIsHeader, qxraOnOddPages, u"*", 2), ofSection);
  EXPECT_EQ(document.UniqueName(qxIsHeader, u"H"), u"H8");
  EXPECT_EQ(document.UniqueName(qxIsFootnote, u"H"), u"H1");

  named->SetUsedForSectionID(2);
  EXPECT_EQ(document.Find(qxIsHeader, qxraOnOddPages, u"*", 2), named) << "the older block comes first";
  const int id = named->ID();
  document.DeleteTexts(2);
  EXPECT_EQ(document.FindItemID(id), nullptr);
  EXPECT_EQ(document.Count(), 3);
}

TEST_F(Document, TellsItsEnginesWhatHappens) {
  NotingEngine engine(document);
  document.Body();
  document.Body();
  EXPECT_EQ(engine.Heard(), (Codes{1031, 1006, 1000}));

  document.BeginUpdateData();
  document.BeginUpdateData();
  document.ReformatAll(true);
  document.EndUpdateData();
  EXPECT_EQ(engine.Heard(), Codes{1024});
  document.EndUpdateData();
  EXPECT_EQ(engine.Heard(), (Codes{1006, 1000}));

  document.Clear({.styles = StylesFate::Stay, .pageInfo = false});
  EXPECT_EQ(engine.Heard(), (Codes{1013, 1012, 1014}));

  engine.OnMessage = [&](EngineMessage) {
    document.BroadcastToEngines(EngineMessage::Repaint);
    throw Error("in a handler");
  };
  EXPECT_THROW(document.BroadcastToEngines(EngineMessage::Repaint), Error);
  engine.OnMessage = nullptr;
  document.BroadcastToEngines(EngineMessage::Repaint);
  EXPECT_EQ(engine.Heard(), (Codes{1000, 1000})) << "no repaint inside a repaint, and the guard is cleared";
}

TEST_F(Document, ClearKeepsWhatItIsToldTo) {
  Given("a{h");
  document.RTFVariables()->SetString(u"gone", u"1");
  document.RTFVariables()->SetString(u"kept", u"2");
  document.RTFVariables()->FindVar(u"kept")->SetOptions({qxxDoNotClear});
  EXPECT_THROW(document.Clear({.styles = StylesFate::AllGo, .pageInfo = false}, &props), Error);
  EXPECT_EQ(Text(), "a");

  document.Clear({.styles = StylesFate::Stay, .pageInfo = false});
  EXPECT_EQ(document.Count(), 0);
  EXPECT_EQ(document.Cursor()->ActiveParagraph(), nullptr);
  EXPECT_EQ(document.RTFVariables()->Count(), 2);
  EXPECT_EQ(document.Header()->LeftMargin(), 1);
  document.Clear();
  EXPECT_EQ(document.RTFVariables()->Count(), 1);
  EXPECT_NE(document.Header()->LeftMargin(), 1);
}

TEST_F(Document, SectionNumbersAreNeverGivenTwice) {
  EXPECT_EQ(document.GetSectionProps(-5), document.Header());
  TQXRTFSectionProps* second = document.GetSectionProps(2);
  EXPECT_EQ(document.GetSectionProps(2), second);
  EXPECT_EQ(document.AddSectionProps()->SectionID(), 3);
  document.GetSectionProps(INT32_MAX);
  EXPECT_EQ(document.AddSectionProps()->SectionID(), 1);
  second->SetLandscape(true);
  EXPECT_TRUE(document.HasLandscapeSections());
  document.DeleteSectionProps(2);
  EXPECT_FALSE(document.HasLandscapeSections());
  EXPECT_THROW(document.SectionProperty(3), Error);
}

TEST_F(Document, AssignCopiesAllBlocks) {
  Given("a|[[b|c]]{h");
  TQXRTFDataCollectionBase copy;
  copy.SetRTFProps(&props);
  copy.Assign(&document);
  EXPECT_EQ(PrintDocument(copy), "body: a|[[b|c]]\nheader: h\n");
  EXPECT_EQ(CheckDocument(copy), "");
}

TEST_F(Document, TheCheckFindsWhatIsWrong) {
  TQXRTFDataBlock& body = Given("ab|<x>c");
  document.Cursor()->SetActivePosInPar(3);
  EXPECT_EQ(CheckDocument(document), "the cursor is outside the text");
  document.Cursor()->SetActivePosInPar(2);
  body.LastPar()->GetObjectRef(0)->NewTag();
  EXPECT_EQ(CheckDocument(document, true), "block 0: an opening object has no closing one");
  body.LastPar()->SetRTFDataBlock(nullptr);
  EXPECT_EQ(CheckDocument(document), "block 0: paragraph 1: it belongs to another block");
  body.LastPar()->SetRTFDataBlock(&body);
}

TEST_F(Block, PositionsAndAddressesLeadBackToTheirParagraphs) {
  TQXRTFDataBlock& body = Given("ab|[[c|d[e]]|[f|g]]|h");
  for (TParagraph* par = body._FirstPar(); par; par = par->Next()) {
    const TextPlace end{par, par->CharCount()};
    EXPECT_EQ(body.SetPosition(body.GetPosition(par, end.pos)), end);
    EXPECT_EQ(body.ParagraphFind(body.GetParagraphNr(par)), par);
  }
  EXPECT_EQ(body.GetPosition(body.FindParWithText(u"c"), 0), 5);
  EXPECT_EQ(body.GetParagraphNr(body.FindParWithText(u"e")), (ParagraphAddress{1, 0, 1, 0}));
  EXPECT_EQ(body.ParagraphFind({1, 0, 2}), nullptr);
  EXPECT_EQ(body.SetPosition(-5), (TextPlace{body._FirstPar(), 0}));
  EXPECT_EQ(body.SetPosition(INT32_MAX), (TextPlace{body.LastPar(), 1}));
  EXPECT_EQ(body.TextLength(), 14);
  EXPECT_EQ(body.AsWidestring(u"/"), u"ab///c/d/e//f/g/h");
}

TEST_F(Block, ClearLeavesOneParagraphWithTheOldLook) {
  TQXRTFDataBlock& body = Given("^a|b", 3);
  TParagraph* left = body.Clear();
  EXPECT_TRUE(body.Empty());
  EXPECT_EQ(left->IndentLeft(), 700);
  EXPECT_EQ(document.Cursor()->Place(), (TextPlace{left, 0}));
  EXPECT_EQ(body.Clear(true), nullptr);
}

TEST_F(Block, AppendingReplacesAPlaceholderAndPutsRowsIntoTables) {
  TQXRTFDataBlock& body = Given("a|");
  body.LastPar()->IncludeProps({paprCanRemoveInAppend, paprNewPage});
  body.AppendPar()->Append(u"b");
  EXPECT_TRUE(body.LastPar()->Has(paprNewPage));

  TQXRTFDataBlock& other = *document.Append(qxIsOwnerSelected, qxraNamed);
  other.RtfText().SetAsString("^[[c]|[d]]");
  other._FirstPar()->SetParagraphType(qxIsTable);
  for (TParagraph* row = other._FirstPar()->ChildPar(); row;) body.AppendParCopy(row);
  EXPECT_EQ(Text(), "a|b|[[c]|[d]]");
  EXPECT_EQ(body.LastPar()->IndentLeft(), 700);
}

TEST_F(Block, InsertTextSplitsAtBreaks) {
  TQXRTFDataBlock& body = Given("xy");
  TParagraph* last = body.InsertText(1, u"a\rb\fc", "IndentLeft:300;");
  EXPECT_EQ(Text(), "xa|b|cy");
  EXPECT_TRUE(last->Has(paprNewPage));
  EXPECT_EQ(body._FirstPar()->IndentLeft(), 300);
}

TEST_F(Block, TextCopiedFromAnotherDocumentOutlivesIt) {
  TQXRTFDataBlock& body = Given("a");
  {
    const auto other = DocumentWithText(u"b");
    other->RTFProps()->AddFontName(u"First");
    TParagraph* par = other->FirstBodyPar();
    par->ASetFontName(u"Second");
    par->AppendNewObjectPair(qxobjHyperlink, u"c", 0)->MakeStyle()->ASetFontName(u"Third");
    body.AppendText(other->Body());
  }
  EXPECT_EQ(Text(), "a|b<>c</>");
  EXPECT_EQ(body.LastPar()->AGetFontName(), u"Second");
  EXPECT_EQ(body.LastPar()->GetObjectRef(1)->Style()->AGetFontName(), u"Third");
  EXPECT_EQ(CheckDocument(document, true), "");
}

TEST_F(Block, ListsAreNumbered) {
  TQXRTFNumberStyleCollection& styles = props.NumberStyles();
  styles.InitOutlineStyles(false);
  // "s" is an item of a simple list, "S" one that starts at 5, "l" one with a letter and "b" one with a
  // bullet; a digit is a level of an outline.
  const std::pair<std::string, std::string> cases[] = {
      {"s|S|s", "156"},         {"s|s|t|s", "1201"},
      {"1|s|s|t|s", "11201"},   {"1|2|2|3|1|2", "112121"},
      {"1|t|1", "102"},         {"s|s|b|s|l|l|b|s", "12131211"},
      {"[[s[s]|s]]|s", "1234"}, {"[[t|t]|[s|t]|[s|t]|[s[s]|t]|[s|t]]", "00102012010"}};
  for (const auto& [text, expected] : cases) {
    TQXRTFDataBlock& body = Given(text);
    for (TParagraph* par = body._FirstPar(); par; par = par->Next()) {
      const char16_t c = par->CharItem(0);
      if (c == u's' || c == u'S') par->ASet(attr::NumberStyle, styles.FindBasicStyle(qx_1)->ID());
      if (c == u'l') par->ASet(attr::NumberStyle, styles.FindBasicStyle(qx_a)->ID());
      if (c == u'b') par->ASet(attr::NumberStyle, styles.FindBulletStyle()->ID());
      if (c == u'S') par->ASet(attr::NumberStart, 5);
      if (c >= u'1' && c <= u'9') par->SetNumberLevel(c - u'0', 360);
    }
    body.RenumberText();
    std::string numbers;
    for (TParagraph* par = body._FirstPar(); par; par = par->Next())
      if (!par->IsTable()) numbers += std::to_string(par->Number());
    EXPECT_EQ(numbers, expected) << text;
  }
}

TEST_F(Block, ItsLinesAreAListOfStrings) {
  TQXRtfStrings& lines = document.Body()->Lines();
  NotingEngine engine(document);
  lines.BeginUpdate();
  EXPECT_EQ(lines.Add(u"b"), 0);
  lines.Insert(0, u"a");
  lines.Insert(9, u"d");
  lines.Insert(2, u"\u0416");
  lines.Delete(1);
  lines.SetLine(0, u"A");
  EXPECT_EQ(engine.Heard(), Codes{});
  lines.EndUpdate();
  EXPECT_EQ(engine.Heard(), (Codes{1006, 1000}));
  EXPECT_EQ(Text(), "A|\u0416|d");
  lines.SetCodepage(1252);
  EXPECT_EQ(lines.Line(1), u"?");
  EXPECT_THROW(lines.Line(3), Error);
}

TEST_F(Block, ItsContentsTravelAsBytes) {
  struct FullDisk : TMemoryStream {
    int64_t Write(const void*, int64_t) override { return 0; }
  } full;
  TQXRTFDataBlock& body = Given("a|b");
  EXPECT_FALSE(body.RtfText().SaveToStream(full));
  EXPECT_FALSE(body.RtfText().LoadFromString("x?"));
  document.Append(qxIsFooter, qxraOnAllPages)->Assign(&body);
  EXPECT_EQ(PrintDocument(document), "body: a|b\nfooter: a|b\n");

  TQXRTFBlobContents blob;
  blob.Apply();
  EXPECT_THROW(blob.Update(), Error);
  NotingEngine engine(document);
  blob.SetOwnerEngine(&engine);
  blob.Update();
  EXPECT_EQ(blob.GetDescription(), "3 Bytes Text");
  document.RTFVariables()->SetString(u"title", u"kept");
  blob.ApplyDontLoadVars();
  EXPECT_EQ(PrintDocument(document), "body: a|b\n");
  EXPECT_EQ(document.RTFVariables()->GetString(u"title"), u"kept");
}

TEST(Clipboard, TheCipherUndoesItself) {
  std::string bytes = "secret text";
  EXPECT_TRUE(CryptInternalClipboardData(bytes));
  EXPECT_NE(bytes, "secret text");
  CryptInternalClipboardData(bytes);
  EXPECT_EQ(bytes, "secret text");
}

TEST(ValueList, KeepsValuesByName) {
  TQXValueList list, changes;
  list.SetCSSText(u"size:8;link:http://a/?b=c;bare");
  EXPECT_EQ(list.GetValue(u"LINK"), u"http://a/?b=c");
  EXPECT_EQ(list.GetValue(u"bare"), u"");
  list.RemoveValue(u"bare");
  list.AddValue(u"Size", u"10");
  EXPECT_EQ(list.CSSText(), u"Size:10;link:http://a/?b=c");
  changes.SetSemiColonText(u"link=;x=1");
  list.Merge(changes);
  EXPECT_EQ(list.SemiColonText(), u"Size=10;x=1");
}

TEST(BlockNames, SearchesFollowRenamedAndDeletedBlocks) {
  TQXRTFDataCollectionBase document;
  TQXRTFDataBlock* header = document.Append(qxIsHeader, qxraOnAllPages, u"N9");
  TQXRTFDataBlock* first = document.Append(qxIsFootnote, qxraOnAllPages, u"N1");
  TQXRTFDataBlock* second = document.Append(qxIsFootnote, qxraOnAllPages, u"n2");
  EXPECT_EQ(document.UniqueName(qxIsFootnote, u"N"), u"N3");
  EXPECT_EQ(document.Find(qxIsFootnote, qxraOnAllPages, u"N9"), nullptr);

  first->SetName(u"n9");
  EXPECT_EQ(document.UniqueName(qxIsFootnote, u"N"), u"N10");
  EXPECT_EQ(document.FindAnyName(u"N1"), nullptr);
  EXPECT_EQ(document.FindAnyName(u"n9"), header);
  EXPECT_EQ(document.Find(qxIsFootnote, qxraOnAllPages, u"N9"), first);

  document.DeleteRTFData(first);
  EXPECT_EQ(document.UniqueName(qxIsFootnote, u"N"), u"N3");
  EXPECT_EQ(document.IndexOf(second), 1);
}

}  // namespace
}  // namespace vexa
