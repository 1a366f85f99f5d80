#include <gtest/gtest.h>

#include "editor/commands/highlighters.h"
#include "editor/commands/linked_editors.h"
#include "platform/text/code_pages.h"
#include "support/edited_in_editor.h"
#include "support/growth.h"

namespace vexa {
namespace {

TEST(AtCursor, WordsCharactersAndCounts) {
  EditedInEditor text(u"hello wo^rld.again||[[a|b]]");
  TQXCustomRtfEdit& editor = text.editor;
  EXPECT_EQ(editor.CountParagraphs(), 4);
  EXPECT_EQ(editor.CountWords(), 5);
  EXPECT_EQ(editor.CPWord(), u"world");
  text.ExpectEdit([&] { editor.SetCPWord(u"you"); }, "hello you^.again||[[a|b]]");
  text.ExpectEdit([&] { EXPECT_TRUE(editor.InsertPar()->IsEmpty()); }, "hello you^||.again||[[a|b]]");
  EXPECT_EQ(editor.CPChar(), u'\r');
  EXPECT_EQ(editor.CPPrevChar(), u'u');
  editor.EnumText([](TParagraph& par, int pos, TQXTextObj*, bool& deleteIt,
                     bool&) { deleteIt = par.CharItem(pos) < u'm'; },
                  {}, true);
  EXPECT_EQ(BodyOf(editor), "oyou||n||[[|]]");
  editor.SetActiveStyleName(u"Quote");
  EXPECT_EQ(editor.ActiveStyleName(), u"Quote");
}

TEST(Undo, StreamsNestAndUnpairedEndsDoNoHarm) {
  EditedInEditor text(u"a^");
  text.editor.UndoRestoreState();
  text.editor.UndoSaveState(qxutAny);
  text.editor.UndoSaveState(qxutAny);
  text.editor.InputString(u"b\rc");
  text.editor.UndoRestoreState();
  text.editor.InputString(u"\rd");
  text.editor.UndoRestoreState();
  EXPECT_TRUE(text.editor.Undo());
  EXPECT_EQ(text.Print(), "a^");
  EXPECT_FALSE(text.editor.Undo());
  EXPECT_TRUE(text.editor.Redo());
  EXPECT_EQ(text.Print(), "ab|c|d^");
}

TEST(Undo, MarkersOutliveATextOrTableThatIsPutBack) {
  EditedInEditor text(u"a^|[[b]|[cc]]|dd");
  const auto marked = [&] {
    std::u16string places;
    for (const TQXDroppedTextMarkers& marker : text.cursor.TextMarkers())
      places += marker.place ? marker.place.par->GetSubText(marker.place.pos, 9) : u"?";
    return places;
  };
  for (const auto* start : {u"cc", u"dd"}) text.cursor.DropMarkerAt(text.Par(start), 1);
  text.editor.UndoSaveState(qxutAny);
  text.editor.InputString(u"\rnew");
  text.editor.UndoRestoreState();
  text.cursor.MoveTo(text.Par(u"b"), 0);
  text.editor.InsertRow();
  for (const bool undo : {true, true, false, false}) {
    ASSERT_TRUE(undo ? text.editor.Undo() : text.editor.Redo());
    EXPECT_EQ(marked(), u"cd");
  }
}

TEST(Search, FindWalksAndStartsAgainWhenAsked) {
  EditedInEditor text(u"cat ^Cat|cats");
  EXPECT_TRUE(text.editor.FindTextMethod({u"cat", {qxedFindWholeWord}}));
  EXPECT_EQ(text.Print(), "cat ‹Cat›|cats");
  EXPECT_FALSE(text.editor.FindNext());
  text.editor.OnSearchReplaceMessage = [](std::u16string_view, int, bool& again) { again = true; };
  EXPECT_TRUE(text.editor.FindNext());
  EXPECT_EQ(text.Print(), "‹cat› Cat|cats");
  EXPECT_TRUE(text.editor.FindTextMethod({u"cat", {qxedFindBackwards}}));
  EXPECT_EQ(text.Print(), "cat Cat|‹cat›s");
}

TEST(Search, Replacing) {
  const struct {
    std::u16string_view text;
    ReplaceRequest request;
    int count;
    std::string_view result;
  } cases[] = {
      {u"^aa|[[a]]", {u"a", u"aa", {qxedReplaceAll}}, 3, "^aaaa|[[aa]]"},
      {u"a‹a-a›a", {u"a", u"xyz", {qxedReplaceAll}}, 2, "a‹xyz-xyz›a"},
      {u"a^a", {u"a", u"b", {}}, 1, "a‹b›"},
      {u"^a,b,c", {u",", u"\r\n", {qxedReplaceAll}}, 2, "^a|b|c"},
      {u"^a<f>b</f>c", {u"ab", u"x", {qxedReplaceAll}}, 1, "^xc"},
      {u"^go go",
       {u"go", u"", {qxedReplaceAll, qxedDontReplaceText, qxedConvertToLink}},
       2,
       "^</>go<//> </>go<//>"},
      {u"^go <f>go</f> go",
       {u"go", u"to", {qxedReplaceAll, qxedConvertToField}},
       3,
       "^</>to<//> <f>to</f> </>to<//>"},
  };
  for (const auto& each : cases) {
    EditedInEditor text(each.text);
    text.ExpectEdit([&] { EXPECT_EQ(text.editor.ReplaceTextMethod(each.request), each.count); }, each.result);
  }
  EditedInEditor text(u"^aab");
  EXPECT_EQ(text.editor.ReplaceTextMethod({u"", u"x", {qxedReplaceAll}}), 0);
  text.editor.ReplaceTextMethod({u"a", u"ca"});
  text.editor.ReplaceTextMethod({u"a", u"ca"});
  EXPECT_EQ(text.Print(), "ca‹ca›b");
  std::u16string message;
  text.editor.OnSearchReplaceMessage = [&](std::u16string_view said, int, bool&) { message = said; };
  text.editor.ReplaceTextMethod({u"c", u"", {qxedFromStart, qxedReplaceAll}});
  EXPECT_EQ(message, u"Found and replaced text 2 times!");
}

TEST(Search, ManyLinksTakeTimeInStep) {
  const auto timeFor = [](int count) {
    std::string lines;
    for (int i = 0; i < count; ++i) lines += R"(go\par )";
    const auto editor = EditorWith(lines);
    const std::clock_t start = std::clock();
    EXPECT_EQ(
        editor->ReplaceTextMethod({u"go", u"", {qxedReplaceAll, qxedDontReplaceText, qxedConvertToLink}}),
        count);
    return std::clock() - start;
  };
  ExpectAtMostTimes(30, 500, 5000, timeFor);
}

// A letter for each character: Bold, italic, red, "." for the rest, and "!" for an error.
std::string Highlighted(TQXCustomRtfEdit& editor) {
  editor.UpdateLayout();
  std::string looks;
  TQXStoredCharAttrInterface look(editor.RTFData());
  for (const TParagraph* par = editor.FirstPar(); par; par = par->Next()) {
    for (const uint32_t stored : par->CharAttr()) {
      const uint32_t word = editor.CustomSyntax()->CalcAttr(stored, *par);
      look.SetCharAttr(CharAttrIndex(word));
      looks += word & (kCharMisspelled | kCharSecondMark) ? '!'
               : look.HasAStyle(afsBold)                  ? 'B'
               : look.HasAStyle(afsItalic)                ? 'i'
               : look.GetColor() == 0x1515A3              ? 'r'
                                                          : '.';
    }
    if (par->Next()) looks += '|';
  }
  return looks;
}

TEST(Highlighters, Xml) {
  for (const bool keepsLook : {false, true}) {
    auto editor = EditorWith(R"(<a b<>&c;>\par <!--\par x\par -->y)");
    editor->FirstPar()->AddFlagAttr(1, 2, kCharHyphen);
    editor->SetCustomSyntax(keepsLook ? std::make_unique<TQXXMLRTFSyntax>()
                                      : std::make_unique<TQXXMLSyntax>());
    EXPECT_EQ(Highlighted(*editor), "BBrr!Brrr!|iiii|i|iii.");
    editor->SetCPPosition(15);
    editor->Memo()->InputString(u"\b");
    EXPECT_EQ(Highlighted(*editor), "BBrr!Brrr!|BBB|.|..!.");
    editor->SetCustomSyntax(nullptr);
    EXPECT_EQ(editor->FirstPar()->CharAttr(1) & kCharFlagsMask, kCharHyphen);
  }
}

TEST(Highlighters, FieldsAndBands) {
  auto editor = EditorWith(R"(<<a>> << b>> <<c\par <<:d>>e\par f<<:g>>\par <<#h>>\par <<#/h>>\par <<#/i>>)");
  editor->SetCustomSyntax(std::make_unique<TQXFieldBandSyntax>());
  editor->Memo()->InputString(u"");
  EXPECT_EQ(Highlighted(*editor), "BBBBB...........|BBBBBBi|.!!!!!!|BBBBBB|BBBBBBB|!!!!!!!");
  EXPECT_TRUE(editor->FirstPar()->Next()->Has(qxstParIsBand));
  EXPECT_EQ(editor->LastPar()->Level(), -1);
}

TEST(LinkedEditors, HearOfLoadsAndForgetTheDestroyed) {
  TQXEditBoxLinkCollection first(nullptr), second(nullptr);
  auto editor = EditorWith("a"), other = EditorWith("b");
  first.Add();
  for (int i = 0; i < 3; ++i) first.Add()->SetEditBox(editor.get());
  first.Delete(1);
  second.Add()->SetEditBox(editor.get());
  second.Add()->SetEditBox(other.get());
  int loads = 0;
  first.OnOnUpdateState = [&](TPersistent*, TQXCustomRtfEdit&, TQXEditBoxLinkMsg state) {
    loads += state == qxAfterLoad;
  };
  editor->LoadFromString(RtfFile("c"), u"RTF");
  EXPECT_EQ(loads, 1);
  EXPECT_EQ(first.FirstEditBox(), editor.get());
  editor.reset();
  EXPECT_EQ(first.Count(), 1);
  EXPECT_EQ(second.Items(0)->EditBox(), other.get());
}

}  // namespace
}  // namespace vexa
