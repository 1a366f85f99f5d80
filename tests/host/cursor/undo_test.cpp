/*
 * Checks that undo and redo give back a document, with StateOf() as the main measure: it prints
 * texts and attributes, and two equal prints count as the same document. A test switches recording
 * on with SetEditOptions(), changes the text through the host's objects or the editor, and
 * compares prints from before and after. First come single changes to one letter, then cases with
 * footers, notes and tables, and at the end random calls whose whole history is taken back and
 * made again. Recording has to be on before the change that is to be undone.
 */
#include <set>

#include "platform/runtime/numbers.h"
#include "support/hosts.h"
#include "support/text_methods.h"

namespace vexa {
namespace {

// The calls in the tests look for parts of this letter by name or kind: the style Quote, the field
// name, the table and the footnote. Take one out, and the call that looks for it has nothing to
// work on.
constexpr std::string_view kLetter =
    R"({\stylesheet{\s1 Quote;}}{\header top}Dear {\field{\*\fldinst MERGEFIELD name}{\fldrslt you}},\par\qc two words\par)"
    R"(\trowd\cellx900\cellx1800\intbl a\cell b\cell\row\trowd\cellx900\cellx1800\intbl c\cell d\cell\row\pard end{\footnote note}\par)";

// What the layout works out, and what belongs to the cursor.
constexpr TParProp kPassing{paprMustInit,
                            paprMustReformat,
                            paprIsSelected,
                            paprCellIsSelected,
                            paprColMergeFirst,
                            paprRowMergeFirst,
                            paprHasDroppedMarker,
                            paprHasGraphics,
                            paprHasHyphenation,
                            paprHasCharSpacing,
                            paprHasMarkedChar,
                            paprNeedPreparePaintEvent,
                            paprNeedSpellCheckBeforePaint,
                            paprIsClippedCell};

// An empty text box gets one when the cursor enters it, which changes nothing that is shown.
bool IsFirstOfEmptyBox(const TParagraph& par) {
  // Only a single, empty, plain paragraph without attributes of its own is left out; anything more
  // in the box is compared.
  return par.ParentPar() && par.ParentPar()->ParagraphType() == qxIsTextBoxPar && !par.PrevPar() &&
         !par.NextPar() && par.IsEmpty() && par.ParagraphType() == qxIsSTDPar && par.AGetQXSS().empty();
}

std::string WithoutEmptyBoxes(std::string printed) {
  // at stays where the pair was, so that "a[][]b" loses both: after the first erase the second
  // pair begins at 1 as well.
  for (size_t at = 0; (at = printed.find("[]", at)) != printed.npos;) printed.erase(at, 2);
  return printed;
}

// The texts of the document with the attributes of their paragraphs, characters and objects.
std::string StateOf(TQXRTFDataCollectionBase& document) {
  std::string state;
  for (const auto& block : document.Blocks()) {
    // The text of a footnote outlives its mark, for redo.
    const bool lost =
        block->Kind() == qxIsFootnote && state.find('<' + ToUtf8(block->Name()) + "/>") == state.npos;
    // A footnote counts only if its mark has been printed by a block before it, so the result
    // depends on the order of Blocks(). Other empty blocks are passed over, but an empty body
    // still gives its line.
    if (lost || (block->Empty() && block->Kind() != qxIsBody)) continue;
    block->FirstPar();
    state += WithoutEmptyBoxes(PrintBlock(*block)) + '\n';
    for (const TParagraph* par = block->_FirstPar(); par; par = par->Next()) {
      if (IsFirstOfEmptyBox(*par)) continue;
      state += "  " + ToUtf8(par->Name()) + par->AGetQXSS();
      for (const int number : {int{par->ParagraphType()}, par->Style(), par->SectionID()})
        state += ' ' + IntToStr(number);
      // The passing properties are taken out of the set before it becomes a number, as a layout
      // between two prints could otherwise look like a change.
      state += ' ' + IntToStr((par->Prop() - kPassing).ToBits()) + ':';
      for (const uint32_t word : par->CharAttr()) state += ' ' + IntToStr(word & ~kCharHot);
      // Each place that holds an object adds the object's source, so a change in the source counts
      // even if the object stays where it is.
      for (int pos = 0; pos < par->CharCount(); ++pos)
        if (par->IsCharObject(pos)) state += ' ' + ToUtf8(par->GetObjectRef(pos)->StoredSource());
      state += '\n';
    }
  }
  return state;
}

TEST(HostUndo, TakesBackWhatOneCallHasChanged) {
  using Call = std::function<void(TestHost&)>;
  int64_t made = 0;
  WordBool done = 0;
  const std::pair<const char*, Call> calls[] = {
      {"type", [](auto& host) { host.Cursor().InputText(Wide("typed\rtext")); }},
      {"replace", [](auto& host) { host.Cursor().ReplaceText(Wide("o"), Wide("0"), 1, 0, 0, 1); }},
      {"link", [&](auto& host) { host.Cursor().InputHyperlink(Wide("a.org"), Wide("text"), 0, &made); }},
      {"bookmark", [&](auto& host) { host.Cursor().InputBookmark(Wide("m"), Wide("text"), 0, &made); }},
      {"text box", [&](auto& host) { host.Cursor().InputTextbox(900, Wide("in a box"), &made); }},
      {"tab stop", [](auto& host) { host.Cursor().InputTabstop(0, 900, 0, 0); }},
      {"page break", [](auto& host) { host.Cursor().InputPagebreak(); }},
      {"header", [](auto& host) { host.Cursor().InputHeader(0, Wide(""), Wide("other")); }},
      {"footer", [](auto& host) { host.Cursor().InputFooter(0, Wide(""), Wide("new")); }},
      {"no headers", [](auto& host) { host.Cursor().ClearAllHeaders(); }},
      {"paragraph",
       [](auto& host) { host.Cursor().InputParagraph(IQXTextCursor::kParAtEnd, Wide("Quote")); }},
      {"paragraph's text", [](auto& host) { host.Par().SetText(Wide("new"), 0); }},
      {"its look", [](auto& host) { host.Par().Set_Alignment(2), host.Par().Set_IndentLeft(99); }},
      {"its style", [](auto& host) { host.Par().Set_StyleName(Wide("Quote")); }},
      {"a copy", [](auto& host) { host.Par().Duplicate(); }},
      {"a deleted one", [](auto& host) { host.Par().DeleteParagraph(); }},
      {"one more", [&](auto& host) { host.Par().AppendNext(&made); }},
      {"row",
       [&](auto& host) {
         // The cursor has to be in the table first; the comma keeps the order of the two calls.
         host.Cursor().MoveToTable(Wide(""), &done), host.Cursor().AppendRow(Wide(""), 0, &done);
       }},
      {"deleted row",
       [&](auto& host) {
         host.Cursor().MoveToTable(Wide(""), &done);
         // SetPtr() moves host.Par() from the paragraph at the cursor to its row, so that
         // DeleteParagraph() takes the whole row.
         host.Par().SetPtr(IQXParInterface::kItsRow, &done);
         host.Par().DeleteParagraph();
       }},
      {"emptied table",
       [&](auto& host) {
         host.Cursor().MoveToTable(Wide(""), &done), host.Cursor().TableClear(0, 0, 0, 0, 0, 0, 0);
       }},
      {"column width",
       [&](auto& host) {
         host.Cursor().MoveToTable(Wide(""), &done), host.Cursor().SetColWidth(0, 700, 0, &done);
       }},
      {"texts of cells",
       [&](auto& host) {
         host.Cursor().MoveToTable(Wide(""), &done);
         host.Cursor().ASetCellStyle(-1, -1, -1, 0, 0, 0, Wide("new"), IQXTextCursor::kStyleIsText);
       }},
      {"table", [&](auto& host) { host.Cursor().MoveToTable(Wide(""), &done), host.Cursor().TableDelete(); }},
      {"cleared note",
       [&](auto& host) {
         host.Cursor().CPMoveNextObject(IQXTextObj::kFootnote, 0, &done);
         host.Cursor().Get_CPObjPtr(&made), host.Object().Clear();
       }},
      {"object that goes later",
       [&](auto& host) {
         host.Cursor().CPMoveNextObject(IQXTextObj::kFootnote, 0, &done);
         host.Object().ObjCommand(IQXTextObj::kDeleteLater, 0, Wide(""), &done);
       }},
      {"field",
       [&](auto& host) {
         host.Cursor().MoveToField(Wide("name"), 0, 0, &done), host.Object().Set_EmbeddedText(Wide("them"));
       }},
  };
  for (const auto& [name, call] : calls) {
    SCOPED_TRACE(name);
    TestHost host(kLetter);
    TQXDllRichText& editor = host.Editor();
    editor.SetEditOptions(editor.EditOptions() | TQXEditOptions{qxActivateUndo, qxActivateRedo});
    const std::string before = StateOf(*editor.RTFData());
    call(host);
    const std::string after = StateOf(*editor.RTFData());
    EXPECT_NE(after, before);
    EXPECT_TRUE(Ask(host.Cursor(), &IQXTextCursor::Undo));
    EXPECT_EQ(StateOf(*editor.RTFData()), before);
    // One step has to be enough, also for entries with more than one call: "its look" sets an
    // alignment and an indent, and a single Undo takes back both.
    EXPECT_FALSE(editor.CanUndo());
    EXPECT_TRUE(Ask(host.Cursor(), &IQXTextCursor::Redo));
    EXPECT_EQ(StateOf(*editor.RTFData()), after);
    EXPECT_EQ(CheckDocument(*editor.RTFData(), true), "");
  }
}

// An empty one would keep the footer of all pages from the first.
TEST(HostUndo, ANewFooterGoesAgain) {
  TestHost host(R"({\footer foot}text)");
  host.Editor().SetEditOptions({qxActivateUndo, qxActivateRedo});
  // Looked up anew at each use, as the block is not to be found after Undo() and a pointer kept
  // from before would not tell.
  const auto footer = [&] { return host.Editor().RTFData()->Find(qxIsFooter, qxraOnFirstPage); };
  host.Cursor().InputFooter(IQXTextCursor::kFirstPage, Wide(""), Wide("first"));
  host.Editor().Undo();
  EXPECT_EQ(footer(), nullptr);
  host.Editor().Redo();
  ASSERT_NE(footer(), nullptr);
  EXPECT_EQ(PrintBlock(*footer()), "first");
}

// What is typed next would be lost.
TEST(HostUndo, TheCursorLeavesATextThatIsTakenBack) {
  int64_t made = 0;
  const std::function<void(IQXTextCursor&)> entered[] = {
      [&](auto& cursor) { cursor.InputFootnote(IQXTextCursor::kNoteWithNumber, nullptr, &made); },
      [&](auto& cursor) { cursor.InputTextbox(900, nullptr, &made); },
      [](auto& cursor) { cursor.InputHeader(0, nullptr, nullptr); }};
  for (const auto& enter : entered) {
    TestHost host("a text");
    host.Editor().SetEditOptions({qxActivateUndo, qxActivateRedo});
    host.Cursor().Set_CPPosition(1);
    enter(host.Cursor());
    host.Cursor().InputText(Wide("in"));
    // Two steps are there to take back: the first Undo removes "in", the second the note, box or
    // header that the cursor is still in.
    EXPECT_TRUE(Ask(host.Cursor(), &IQXTextCursor::Undo));
    EXPECT_TRUE(Ask(host.Cursor(), &IQXTextCursor::Undo));
    // The cursor is back at place 1 of "a text", so the letter lands after the "a".
    host.Cursor().InputText(Wide("b"));
    EXPECT_EQ(PrintBody(*host.Editor().RTFData()), "ab text");
  }
}

TEST(HostUndo, ATableThatIsTheWholeTextReturnsAlone) {
  TestHost host("only");
  TQXDllRichText& editor = host.Editor();
  editor.SetEditOptions({qxActivateUndo, qxActivateRedo});
  editor.ClearEx({.resetWritingAttr = true});
  editor.CheckHasBody();
  // Emptying the text is not to be part of the history, so that the last Undo below ends at the
  // empty body and not at "only".
  host.Cursor().UndoClear();
  host.Cursor().InputTable(10000, nullptr);
  host.Cursor().InputRowStart(1);
  host.Cursor().InputCell(Wide("x"), nullptr);
  host.Cursor().InputRowEnd();
  EXPECT_EQ(PrintBody(*editor.RTFData()), "[[x]]");
  while (editor.CanUndo()) {
    editor.Undo();
    editor.PageCount(), editor.SaveToString(u"RTF");  // they give an empty text a paragraph
  }
  while (editor.CanRedo()) editor.Redo();
  EXPECT_EQ(PrintBody(*editor.RTFData()), "[[x]]");
}

TEST(HostUndo, TakesBackCellsThatWereSplitToTheGridOfTheirTable) {
  TestHost host(R"(\trowd\cellx900\cellx1800\intbl a\cell b\cell\row\trowd\cellx1800\intbl c\cell\row)");
  TQXDllRichText& editor = host.Editor();
  editor.SetEditOptions({qxActivateUndo, qxActivateRedo});
  // The first row has cells that end at 900 and 1800, the second only one that ends at 1800, so
  // this one is split in two and the new half is empty.
  EXPECT_EQ(editor.Memo()->CreateMergeCells(nullptr), 1);
  EXPECT_EQ(PrintBody(*editor.RTFData()), "[[a|b]|[c|]]|");
  editor.Undo();
  EXPECT_EQ(PrintBody(*editor.RTFData()), "[[a|b]|[c]]|");
  EXPECT_FALSE(editor.CanUndo());
}

// A layout makes a paragraph of a table that has no row yet.
TEST(HostUndo, ATableReturnsOnceAlsoWithLayoutsBetweenTheSteps) {
  TestHost host("only");
  TQXDllRichText& editor = host.Editor();
  editor.SetEditOptions({qxActivateUndo, qxActivateRedo});
  host.Cursor().GotoStart();
  host.Cursor().InputTable(10000, Wide("prices"));
  host.Cursor().InputRowStart(1);
  host.Cursor().InputCell(Wide("x"), nullptr);
  host.Cursor().InputRowEnd();
  host.Cursor().ExitTable();
  host.Cursor().InputText(Wide("after "));
  editor.ReformatAll();
  const std::string made = StateOf(*editor.RTFData());
  // The second round shows that undo and redo leave a history that works as well as the first.
  for (int round = 0; round < 2; ++round) {
    while (editor.CanUndo()) editor.Undo(), editor.ReformatAll();
    EXPECT_EQ(PrintBody(*editor.RTFData()), "only");
    while (editor.CanRedo()) editor.Redo(), editor.ReformatAll();
    EXPECT_EQ(StateOf(*editor.RTFData()), made);
  }
}

// Also in texts that are empty, or one paragraph or table.
TEST(HostUndo, TakesBackEveryRandomCall) {
  const std::string_view texts[] = {kLetter, "", R"(only {\i one})",
                                    R"(\trowd\cellx900\cellx1800\intbl a\cell 2\cell\row\pard)"};
  // These end the history, or are about it or about colours and fonts.
  const std::set<std::string> unrecorded = {"Undo",
                                            "Redo",
                                            "UndoClear",
                                            "DisableUndo",
                                            "EnableUndo",
                                            "ReportConvertText",
                                            "ConvertColorToIndex",
                                            "ConvertFontnameToIndex"};
  std::vector<int> seeds = RandomCalls::Seeds(100);
  seeds.push_back(19669);  // deletes the only row of a table
  seeds.push_back(14698);  // swaps two merged cells
  seeds.push_back(40211);  // makes a text box of a paragraph, and enters it
  seeds.push_back(44010);  // gives a text box a width below 0
  seeds.push_back(18160);  // deletes the first of two merged cells
  for (const int seed : seeds) {
    RandomCalls calls(seed);
    // Text and cursor come from the same random source as the calls, so one more draw here would
    // change what the seeds above are kept for.
    TestHost host(texts[calls.Below(std::size(texts))]);
    TQXDllRichText& editor = host.Editor();
    editor.SetEditOptions(editor.EditOptions() | TQXEditOptions{qxActivateUndo, qxActivateRedo});
    editor.CheckHasBody();
    editor.SetCPPosition(static_cast<int>(calls.Below(30)));
    AddCursorMethods(calls, [&] { return &host.Objects().textCursor; });
    AddParagraphMethods(calls, [&] { return &host.Objects().currPar; });
    AddTextObjectMethods(calls, [&] { return &host.Objects().currObj; });
    const auto state = [&] {
      // The pages are counted before each print, as this alone can give an empty text a paragraph;
      // both sides of a comparison have then been through it.
      editor.PageCount();
      return StateOf(*editor.RTFData());
    };
    const std::string first = state();
    std::string before = first;
    bool recorded = true;
    calls.afterCall = [&](const std::string& method) {
      // Once a call outside the history has been made, this stays false for the rest of the seed,
      // as undo can no longer be held to the states seen before.
      recorded = recorded && !unrecorded.contains(method);
      const std::string after = state();
      // A call that changed nothing is passed over: an Undo here would take back an earlier one.
      if (!recorded || after == before) return;
      editor.Undo();
      EXPECT_EQ(state(), before) << "seed " << seed;
      editor.Redo();
      EXPECT_EQ(state(), after) << "seed " << seed;
      before = after;
    };
    for (int call = 0; call < 40 && recorded; ++call) calls.Run(1);
    // HasFailure() looks at the whole test, so after one failure the long way back is left out for
    // all later seeds too, while the check after each call goes on.
    if (!recorded || testing::Test::HasFailure()) continue;
    while (editor.CanUndo()) editor.Undo();
    EXPECT_EQ(state(), first) << "seed " << seed;
    while (editor.CanRedo()) editor.Redo();
    // before now holds the state after the last call that changed something.
    EXPECT_EQ(state(), before) << "seed " << seed;
  }
}

}  // namespace
}  // namespace vexa
