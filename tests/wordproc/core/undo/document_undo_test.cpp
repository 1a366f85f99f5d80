#include "wordproc/core/undo/document_undo.h"

#include <gtest/gtest.h>

#include "platform/text/code_pages.h"
#include "support/edited_text.h"
#include "wordproc/core/cursor/finder.h"
#include "wordproc/core/interfaces/selection_attr.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/undo/undo_stack.h"
#include "wordproc/objects/image.h"

namespace vexa {
namespace {

void TypeAtCaret(EditedText& text, std::u16string_view keys) {
  for (const char16_t key : keys) {
    const UndoStep step(text.document);
    const TextPlace caret = text.cursor.Place();
    text.document.UndoBufferSaveTo(nullptr, qxuStoreCursorPos, qxutInput);
    text.cursor.MoveTo(caret.par->InsertEx(caret.pos, {&key, 1}, 0));
  }
}

TEST(DocumentUndo, TypingIsOneStepUntilABreakAndTheCaretComesBack) {
  EditedText text(u"a^");
  TypeAtCaret(text, u"bc");
  text.document.NewUndolevel();
  TypeAtCaret(text, u"de");
  EXPECT_EQ(text.document.UndoKind(), qxutInput);
  EXPECT_TRUE(text.document.Undo());
  EXPECT_EQ(text.Print(), "abc^");
  text.document.Redo();
  EXPECT_EQ(text.Print(), "abcde^");
  text.document.Undo();
  TypeAtCaret(text, u"x");
  EXPECT_FALSE(text.document.CanRedo());
  text.document.Undo();
  EXPECT_EQ(text.Print(), "abc^");
}

TEST(DocumentUndo, OnlyCopiesOfLongTextsCount) {
  EditedText text(u"a^");
  for (const bool isLong : {false, true}) {
    if (isLong) text.cursor.ActiveParagraph()->InsertEx(0, std::u16string(50'000, u'b'), 0);
    text.document.AlwaysNewUndolevel();
    TypeAtCaret(text, u"c");
    EXPECT_EQ(text.document.UndoStack()->RecentAction()->bytes > 300'000, isLong);
  }
}

TEST(DocumentUndo, MarkersKeepTheirCharactersThroughUndoAndRedo) {
  const std::function<void(EditedText&)> edits[] = {
      [](EditedText& text) { text.Par(u"a")->Insert(3, u"xyz", 0); },
      [](EditedText& text) { text.Par(u"a")->DeleteChars(2, 2); },
      [](EditedText& text) { text.cursor.SelectedTextAttr().IncludeStyle(afsBold); },
  };
  for (const auto& edit : edits) {
    EditedText text(u"ab‹cd›efg");
    text.cursor.DropMarkerAt(text.Par(u"a"), 1);
    text.cursor.DropMarkerAt(text.Par(u"a"), 5);
    const auto marked = [&] {
      std::u16string characters;
      for (const auto& marker : text.cursor.TextMarkers())
        characters += marker.place.par->CharItem(marker.place.pos);
      return characters;
    };
    edit(text);
    EXPECT_TRUE(text.document.Undo());
    EXPECT_EQ(marked(), u"bf");
    text.document.Redo();
    EXPECT_EQ(marked(), u"bf");
  }
}

TEST(DocumentUndo, MarkersGoBackWhenASplitOrAJoinIsUndone) {
  const auto split = [](EditedText& text) { text.Par(u"a")->SplitAt(3); };
  const auto join = [](EditedText& text) { text.Par(u"a")->DeleteParagraphEnd(); };
  const auto clear = [](EditedText& text) { text.cursor.ClearSelection(); };
  const auto type = [](EditedText& text) { TypeAtCaret(text, u"x\ry\rz"); };
  const std::pair<std::u16string_view, std::function<void(EditedText&)>> cases[] = {
      {u"^abcdefg|h", split},
      {u"[[^abcdefg|h]]", split},
      {u"^abc|defg|h", join},
      {u"ab‹c|x|d›efg|h", clear},
      {u"abc^defg|h", type}};
  for (const auto& [notation, edit] : cases) {
    SCOPED_TRACE(ToUtf8(notation));
    EditedText text(notation);
    for (TParagraph* par = text.document.FirstBodyPar(); par; par = par->Next())
      for (const std::u16string_view letter : {u"b", u"f"})
        if (const int pos = par->QuickFind(letter, false); pos >= 0) text.cursor.DropMarkerAt(par, pos);
    const auto marked = [&] {
      std::u16string characters;
      for (const auto& marker : text.cursor.TextMarkers())
        characters += marker.place.par->CharItem(marker.place.pos);
      return ToUtf8(characters);
    };
    {
      const UndoStep step(text.document);
      edit(text);
    }
    for (int round = 0; round < 2; ++round) {
      EXPECT_TRUE(text.document.Undo());
      EXPECT_EQ(marked(), "bf");
      text.document.Redo();
      EXPECT_EQ(marked(), "bf");
    }
  }
}

TEST(DocumentUndo, AttributesRecordThemselvesAsTheTextDoes) {
  EditedText text(u"^a");
  text.ExpectEdit([&] { text.Par(u"a")->ASetProp(attr::Alignment, 1).ASet(attr::IndentLeft, 5); }, "^a");
}

TEST(DocumentUndo, NeverTakesBackHalfASplit) {
  EditedText text(u"a^z");
  TypeAtCaret(text, u"b\r");
  text.document.Undo();
  EXPECT_EQ(text.Print(), "a^z");
}

TEST(DocumentUndo, PutsADeletedParagraphBackWhereItWas) {
  for (const std::u16string_view name : {u"a", u"b", u"c", u"e", u"f", u"g"}) {
    EditedText text(u"a|b|[[x[c|[[d]]|e|f]]]|g");
    const std::string before = text.Fingerprint();
    text.Par(name)->DeleteParagraph();
    text.document.Undo();
    EXPECT_EQ(text.Fingerprint(), before);
  }
}

TEST(DocumentUndo, TheLastRowComesBackWithOrWithoutItsTable) {
  for (const bool tableToo : {false, true}) {
    EditedText text(u"^a|[[b]]");
    TParagraph* table = text.Par(u"b")->ParentTable();
    text.ExpectEdit(
        [&] {
          table->ChildPar()->DeleteParagraph();
          const BlockRecording paused(table->RTFData(), false);
          if (tableToo) table->DeleteParagraph();
        },
        tableToo ? "^a" : "^a|");
  }
}

TEST(DocumentUndo, ATableComesBackWithItsTemplates) {
  EditedText text(u"^a|[[b|c]]");
  text.Par(u"c")->ASet(attr::Alignment, 2);
  text.Par(u"b")->ParentTable()->MoveChildrenToTemplate();
  text.Par(u"c")->SetSourceTemplate(text.Par(u"c")->ParentTable()->TemplatePar()->LastChild());
  text.ExpectEdit([&] { text.Par(u"b")->ParentTable()->DeleteParagraph(); }, "^a");
  text.document.Undo();
  const TParagraph* templateRow = text.Par(u"b")->ParentTable()->TemplatePar();
  ASSERT_TRUE(templateRow);
  EXPECT_EQ(text.Par(u"c")->SourceTemplate(), templateRow->LastChild());
  EXPECT_EQ(text.Par(u"c")->Align(), 2);
}

TEST(DocumentUndo, AnImageComesBackAsTheSameEmbeddedObject) {
  EditedText text(u"^abc");
  TQXObject* image = text.document.AdoptQXObject(std::make_unique<TQXOImage>(&text.document));
  text.cursor.Finder().Next(u"b");
  text.ExpectEdit([&] { text.cursor.Finder().SetFoundImage(image); }, "^a</>c");
  EXPECT_EQ(ObjRefOf(text.Par(u"a")->GetObjectRef(1)), image);
}

TEST(DocumentUndo, AStreamIsOneStepForTheWholeBlock) {
  EditedText text(u"[[a]]|b^c");
  text.ExpectEdit(
      [&] {
        text.document.UndoStreamStart(qxutPaste);
        text.cursor.FirstPar()->DeleteParagraph();
        TypeAtCaret(text, u"x\r");
        text.document.UndoStreamEnd();
      },
      "bx|^c");
  text.document.Undo();
  EXPECT_EQ(text.Print(), "[[a]]|b^c");
}

TEST(DocumentUndo, DisablingNests) {
  EditedText text(u"a");
  text.document.UndoDisable();
  text.document.UndoDisable();
  text.document.UndoEnable();
  TypeAtCaret(text, u"x");
  EXPECT_FALSE(text.document.CanUndo());
  text.document.UndoEnable();
  TypeAtCaret(text, u"x");
  EXPECT_TRUE(text.document.CanUndo());
}

TEST(DocumentUndo, RecordsOfADeletedBlockDoNothing) {
  EditedText text(u"a");
  TQXRTFDataBlock* header = text.document.Get(qxIsHeader, qxraOnAllPages);
  header->SetActivateUNDO(true);
  header->FirstPar()->Insert(0, u"x", 0);
  text.document.DeleteRTFData(header);
  EXPECT_FALSE(text.document.Undo());
  EXPECT_EQ(PrintDocument(text.document), "body: a\n");
}

TEST(DocumentUndo, ADocumentTakesItsRecordsOffASharedStackEvenWhenLocked) {
  EditedText staying(u"a^");
  TQXUndoStack stack;
  staying.document.SetGlobalUndoStack(&stack);
  TypeAtCaret(staying, u"b");
  {
    EditedText leaving(u"c^");
    leaving.document.SetGlobalUndoStack(&stack);
    TypeAtCaret(leaving, u"d");
    leaving.document.UndoLock(true);
    EXPECT_EQ(stack.Count(), 2);
  }
  EXPECT_EQ(stack.Count(), 1);
  stack.Undo();
  EXPECT_EQ(staying.Print(), "a^");
}

}  // namespace
}  // namespace vexa
