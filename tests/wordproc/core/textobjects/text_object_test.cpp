#include "wordproc/core/textobjects/text_object.h"

#include <gtest/gtest.h>

#include "support/documents.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/core/textobjects/object.h"
#include "wordproc/core/textobjects/object_lists.h"

namespace vexa {
namespace {

// A bitmap file of one pixel.
const std::string kOnePixelBitmap(
    "BM:\0\0\0\0\0\0\0"
    "6\0\0\0(\0\0\0\1\0\0\0\1\0\0\0\1\0\x18\0"
    "\0\0\0\0\4\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\0\1\2\3\0",
    58);

class TextObject : public testing::Test {
 protected:
  void TearDown() override { EXPECT_EQ(CheckDocument(*document), ""); }
  TQXTextObj* Half(TParagraph* where, ObjectHalf half, TQXTextObjType kind = qxobjMergeField, int tag = 0) {
    TQXTextObj* object = where->AppendNewObject(kind, half, 0);
    object->SetTag(tag);
    return object;
  }
  // A pair round the text, which may hold line feeds.
  TQXTextObj* PairAround(std::u16string_view text) {
    TQXTextObj* opening = Half(document->Body()->LastPar(), ObjectHalf::Opening);
    for (const char16_t c : text)
      c == u'\n' ? (void)document->Body()->AppendNewPar() : document->Body()->LastPar()->AppendChar(c, 0);
    Half(document->Body()->LastPar(), ObjectHalf::Closing);
    return opening;
  }

  std::unique_ptr<TQXRTFDataCollectionBase> document = EmptyDocument();
  TParagraph* par = document->FirstBodyPar();
};

TEST_F(TextObject, PairsByNestingOrByTag) {
  TQXTextObj* outer = Half(par, ObjectHalf::Opening);
  TQXTextObj* tagged = Half(par, ObjectHalf::Opening, qxobjBookmark, 9);
  TQXTextObj* inner = Half(par, ObjectHalf::Opening);
  TQXTextObj* lonely = Half(par, ObjectHalf::Opening, qxobjHyperlink);
  document->Body()->AppendNewPar();
  TParagraph* last = document->Body()->AppendNewPar();
  TQXTextObj* innerEnd = Half(last, ObjectHalf::Closing);
  TQXTextObj* outerEnd = Half(last, ObjectHalf::Closing);
  TQXTextObj* taggedEnd = Half(last, ObjectHalf::Closing, qxobjCode, 9);
  for (const auto& [opening, closing] :
       {std::pair{outer, outerEnd}, {inner, innerEnd}, {tagged, taggedEnd}}) {
    EXPECT_EQ(opening->EndTag(), closing);
    EXPECT_EQ(closing->StartTag(), opening);
  }
  EXPECT_EQ(lonely->EndTag(), nullptr);
  EXPECT_EQ(outer->GetContainedObject({qxobjHyperlink}), lonely);
  EXPECT_EQ(inner->GetContainedObject({qxobjBookmark}), nullptr);
}

TEST_F(TextObject, ReadsAndReplacesTheTextBetweenAPair) {
  TQXTextObj* field = PairAround(u"-1,2\n34.5");
  EXPECT_EQ(field->EndTag()->EmbeddedText(), u"-1,2\n34.5");
  EXPECT_EQ(field->EmbeddedTextLength(), 9);
  EXPECT_EQ(field->EmbeddedTextAsFloat(), -1234.5);
  std::u16string reported;
  field->EnumEmbeddedText({qxenParBreak}, [&](char16_t c, auto*, int, auto, bool&) { reported += c; });
  EXPECT_EQ(reported, u"-1,2\r34.5\r");
  ASSERT_TRUE(field->SelectEmbeddedText(true));
  EXPECT_EQ(document->Cursor()->SelLength(), 11);
  EXPECT_TRUE(field->IsSelected());
  document->Cursor()->HideSelection();

  field->SetEmbeddedText(u"a@b.org");
  EXPECT_EQ(PrintBody(*document), "<>a@b.org</>");
  field->ParentPar()->InsertNewObject(field->ParentPosInPar() + 2, qxobjTextObject, ObjectHalf::Single, 0);
  EXPECT_EQ(field->EmbeddedText(), u"a@b.org");  // objects are no characters
  field->SetEmbeddedText(u"a\1@b.org");
  EXPECT_EQ(PrintBody(*document), "<>a@b.org</>");
  field->Include(qxobjReadSourceFromEmbeddedText);
  EXPECT_EQ(field->CreateCopy()->Source(), u"mailto:a@b.org");
  field->Include(qxobjLockEmbeddedText);
  EXPECT_THROW(field->SetEmbeddedText(u"x"), Error);
}

TEST_F(TextObject, ALinkToABareMailAddressLeadsThere) {
  TQXTextObj link(qxobjHyperlink);
  for (const auto& [source, target] : {std::pair(u"a@b.org", u"mailto:a@b.org"),
                                       {u"mailto:a@b.org", u"mailto:a@b.org"},
                                       {u"https://b.org/@a", u"https://b.org/@a"},
                                       {u"#a@b", u"#a@b"}}) {
    link.SetSource(source);
    EXPECT_EQ(link.Source(), target);
  }
}

TEST_F(TextObject, LeavesAMarkedCharacterAndNoOnlookerBehind) {
  TQXTextObj* object = par->AppendTextObject(u"PAGE", 0);
  document->Cursor()->mouse.textObjectUnderMouse = object;
  const std::unique_ptr<TQXTextObj> loose = object->Unlink();
  EXPECT_EQ(loose->ParentPosInPar(), -1);
  EXPECT_EQ(document->Cursor()->mouse.textObjectUnderMouse, nullptr);
  EXPECT_TRUE(par->CharAttr(0) & kCharDeleteMark);
  EXPECT_THROW(loose->MakeStyle(), Error);
}

TEST_F(TextObject, MatchesPatterns) {
  const std::tuple<std::u16string, std::u16string, bool> cases[] = {
      {u"", u"!*", true},       {u"a", u"!*", false}, {u"Total", u"tot*", true}, {u"Total", u"*AL", true},
      {u"aba", u"ab*ba", true}, {u"", u"a*", false},  {u"Total", u"tot", false}, {u"al", u"*tal", false}};
  for (const auto& [name, pattern, matches] : cases) {
    TQXTextObj object;
    object.SetName(name);
    EXPECT_EQ(object.CompareName(pattern), matches);
  }
}

TEST_F(TextObject, PositionsMayCountFromTheMargin) {
  document->Header()->SetPageWH({.width = 10000, .left = 1000});
  TQXTextObj& image = *par->AppendNewObject(qxobjImage, 0);
  image.SetMode({qxobjPosHRelativeToLeftMargin});
  image.SetWidth(2000);
  image.SetWrap(qxwrRight);
  par->Exclude(paprMustInit);
  image.SetAlign(qxalRight);
  EXPECT_EQ((std::pair{image.RelX(), image.RelXUntranslated()}), (std::pair{7280, 6280}));
  EXPECT_EQ(image.Wrap(), qxwrLeft);
  EXPECT_TRUE(par->Has(paprMustInit));
}

TEST_F(TextObject, TextFormIsWrittenAsItIsRead) {
  for (const char* form : {
           "Type:7;Width:0;Height:0;Wrap:0;",
           "Type:7;Name:\"UNICODEC\";IParam:-5;",
           "Type:1;Name:[[a \"b\" c]];",
           "Type:2;Mode:3;Name:\"\xC3\xA4\";Class:\"c\";Source:[[a;b:\"c\"]];Style:[[CharFontSize:900;]];",
           "Type:12;Mode:524296;Render:21;Frame:10;ObjClass:\"o\";Extra:[[a=1\r\n]];Params:[[p]];CParam:2;"
           "Order:7;"
           "Width:10;Height:20;RelX:-3;RelY:4;Wrap:6;",
       }) {
    TQXTextObj& object = *par->AppendNewObject(qxobjCustom, 0);
    object.ASetQXSS(form);
    EXPECT_EQ(object.AGetQXSS(), form);
  }
  EXPECT_EQ(par->GetObjectRef(2)->Name(), u"a \"b\" c");
  EXPECT_EQ(par->GetObjectRef(3)->Name(), u"\u00E4");
  EXPECT_EQ(par->GetObjectRef(4)->Mode(),
            (TQXTextObjModes{qxobjRelativeToParagraph, qxobjForceNewLineAtObj}));

  TQXTextObj object;
  object.ASetQXSS("type:12;Type:200;Wrap:9;Width:\"5\";name:'n';Render:14;Unknown:1;Height");
  EXPECT_EQ(object.AGetQXSS(), "Type:12;Render:2;Name:\"n\";Width:0;Height:0;Wrap:0;");
}

TEST_F(TextObject, AnUnreadableImageLeavesTheOldOne) {
  TQXTextObj& image = *par->AppendNewObject(qxobjImage, 0);
  TMemoryStream good(kOnePixelBitmap), bad("no image");
  ASSERT_TRUE(image.LoadObjFromStream(u"a.b/logo.bmp", &good));
  const TQXObject* loaded = image.ObjRef();
  EXPECT_EQ(image.Width(), 15);
  EXPECT_FALSE(image.LoadObjFromStream(u".png", &bad));
  EXPECT_FALSE(image.LoadObjFromStream(u".unknown", &bad));
  EXPECT_EQ(image.ObjRef(), loaded);
  EXPECT_TRUE(image.LoadObjFromStream(u".unknown", &good));  // known by its first bytes
  EXPECT_THROW(TQXTextObj().LoadObjFromStream(u".bmp", &good), Error);

  EXPECT_FALSE(image.GetWHFromContents(1.3f));
  EXPECT_TRUE(image.ScaleWHScreen(200, 100, 96));
  EXPECT_EQ((std::pair{image.Width(), image.Height()}), (std::pair{1500, 1500}));
}

TEST_F(TextObject, ImagesAreSharedWithinADocumentAndCopiedBetweenTwo) {
  auto other = EmptyDocument();
  TQXTextObj& image = *other->FirstBodyPar()->AppendNewObject(qxobjImage, 0);
  TMemoryStream bytes(kOnePixelBitmap);
  ASSERT_TRUE(image.LoadObjFromStream(u".bmp", &bytes));
  EXPECT_EQ(image.CreateCopy(other->FirstBodyPar())->ObjRef(), image.ObjRef());
  const TQXTextObj* copied = par->Append(image.CreateCopy(par), 0);
  const TQXTextObj* moved = par->Append(image.Unlink(), 0);
  other.reset();
  EXPECT_TRUE(copied->IsBitmap());
  EXPECT_TRUE(moved->IsBitmap());

  document->ClearAllQXObjects();
  EXPECT_EQ(copied->ObjRef(), nullptr);
}

TEST_F(TextObject, ACheckboxKeepsItsVocabulary) {
  TQXTextObj& box = *par->AppendTextObject(u"FormCheckbox", 0);
  for (const auto& [before, after] : {std::pair{u"NO", u"yes"}, {u"f", u"T"}, {u"0", u"1"}, {u"", u"true"}}) {
    box.SetParams(before);
    EXPECT_FALSE(QXGetFormCheckboxValue(&box));
    QXSetFormCheckboxValue(&box, true);
    EXPECT_EQ(box.Params(), after);
    EXPECT_TRUE(QXGetFormCheckboxValue(&box));
  }
  EXPECT_FALSE(QXGetFormCheckboxValue(nullptr, true));
  EXPECT_THROW(QXSetFormCheckboxValue(par->AppendTextObject(u"PAGE", 0), true), Error);
}

TEST_F(TextObject, ListsKeepTagsAndHalvesTogether) {
  TQXTextObj opening, closing;
  opening.SetTag(4);
  TQXTextObjList list;
  list.Add(nullptr);
  list.Add(&opening);
  list.Add(&opening, &closing);
  list.SetATag(2, 30);
  EXPECT_EQ((std::pair{list.IndexOfTag(4), list.IndexOfTagBackwards(4)}), (std::pair{1, 2}));
  list.Delete(1);
  list.SetASource(1, u"http://a");
  EXPECT_EQ(list.GetATag(1), 30);
  EXPECT_EQ(closing.Source(), u"http://a");
  EXPECT_EQ(list.IndexOfSource(u"HTTP", true), 1);
  EXPECT_THROW(list.GetATag(2), Error);
}

}  // namespace
}  // namespace vexa
