// Seeded runs of the editor's commands, with layouts in between. A new command gets a line in
// kFurtherCommands.
#include <gtest/gtest.h>

#include <cstdlib>
#include <numeric>
#include <random>
#include <set>
#include <sstream>

#include "platform/runtime/numbers.h"
#include "support/editors.h"
#include "support/painting.h"
#include "wordproc/core/document/contents.h"
#include "wordproc/core/textobjects/object_env.h"

namespace vexa {
namespace {

// Gives all random choices of one run, so a seed stands for a whole sequence. Each draw moves the
// sequence on: one more or one less in a command changes everything that comes after it. The plain
// remainder is used because the standard leaves the results of its distributions to each library.
class Dice {
 public:
  explicit Dice(unsigned seed) : numbers_(seed) {}
  // Gives 0 to limit - 1. The limit must be above 0, which is why callers add 1 to a text length
  // or to the last value of an enum.
  int Below(int limit) { return static_cast<int>(numbers_() % static_cast<unsigned>(limit)); }
  bool Toss() { return Below(2) == 0; }
  // A value that is listed twice comes up twice as often: of {1, 1, 2, 7}, 1 is drawn half the
  // time.
  template <class T>
  T OneOf(std::initializer_list<T> choices) {
    return choices.begin()[Below(static_cast<int>(choices.size()))];
  }

 private:
  std::mt19937 numbers_;
};

using Editor = TQXCustomRtfEdit;

// One row of the command tables. The lambdas capture nothing, so they fit a plain function
// pointer, and everything a command needs comes from the editor and the dice.
struct RandomCommand {
  const char* name;
  void (*run)(Editor&, Dice&);
  bool asksReadonly = true;  // the engine and the commands for programs write whatever the user may do
};

// The number of rows is the limit of the draw in AnyCommand, so adding, removing or moving a row
// here changes what the seeds do.
const RandomCommand kCommands[] = {
    {"type",
     [](Editor& e, Dice& d) {
       e.Memo()->InputString(d.OneOf({u"a", u" ", u"one word ", u"\t", u"x\ny", u"\U0001F600", u"a\rb"}));
     },
     false},
    {"break",
     [](Editor& e, Dice& d) {
       e.Memo()->InputString(d.OneOf({u"\r", u"\r", u"\r\r", u"\f"}));
     },
     false},
    {"delete",
     [](Editor& e, Dice& d) {
       // The string holds one key up to seven times, so several deletions can arrive as one input
       // and run over the edge of a paragraph or cell.
       e.Memo()->InputString(std::u16string(d.OneOf({1, 1, 2, 7}), d.Toss() ? kBackspaceKey : kDeleteKey));
     },
     false},
    {"write",
     [](Editor& e, Dice& d) {
       e.InputString(d.OneOf({u"written\tby a\r\nprogram", u"W", u"\b"}));
     },
     false},
    {"footnote",
     [](Editor& e, Dice& d) {
       if (d.Toss()) e.Memo()->InputFootnote(u"note", {});
     },
     false},
    {"join tables", [](Editor& e, Dice& d) { e.Memo()->CombineAdjacentTables(nullptr, d.Toss()); }, false},
    {"delete page", [](Editor& e, Dice& d) { e.UpdateLayout(), e.Memo()->DeletePage(d.Below(12)); }, false},
    {"overwrite", [](Editor& e, Dice& d) { e.SetInserting(d.Below(4) > 0); }},
    {"move", [](Editor& e, Dice& d) { e.MovePosition(TQXMoveMode(d.Below(qxmPrevLayer + 1)), d.Toss()); }},
    {"jump", [](Editor& e, Dice& d) { e.HideSelection(), e.SetCPPosition(d.Below(e.GetTextLen() + 1)); }},
    {"item",
     [](Editor& e, Dice& d) { e.CPMoveToItem(TQXMoveItemMode(d.Below(qxMoveSectionBreak + 1)), d.Toss()); }},
    {"click",
     [](Editor& e, Dice& d) {
       // A click is resolved against laid-out lines, so changes still waiting for layout are dealt
       // with first. The point is drawn from 7000 by 6000, the paper size that EditorForRun sets.
       e.UpdateLayout();
       e.Memo()->MoveCursor({d.Below(2), {d.Below(7000), d.Below(6000)}}, false);
       e.Memo()->GetCursorXYWH();
     }},
    {"select", [](Editor& e, Dice& d) { e.SetSelPosLen(d.Below(e.GetTextLen() + 1), d.Below(60)); }},
    {"copy",
     [](Editor& e, Dice& d) {
       e.clipboardOptions.Put(qxcoDontCopyQUORILE, d.Toss());
       // One copy in four leaves RTF out, so that a later paste has to work from the other
       // formats.
       e.clipboardOptions.Put(qxcoDontCopyRTF, d.Below(4) == 0);
       e.CopyToClipboard();
     }},
    {"cut", [](Editor& e, Dice&) { e.CutToClipboard(); }},
    {"paste",
     [](Editor& e, Dice& d) {
       e.clipboardOptions.Put(qxcoPasteAsNestedTable, d.Toss());
       e.PasteFromClipboard(d.OneOf({qxPasteStandard, qxPasteStandard, qxPasteAsText, qxPasteSimplified}));
     }},
    {"find",
     [](Editor& e, Dice& d) {
       // Below(16) gives every combination of the four lowest option bits.
       e.FindTextMethod({u"word", TQXFindTextMethodOptions::FromBits(d.Below(16))});
     }},
    {"replace",
     [](Editor& e, Dice& d) {
       // Half the time only the five lowest option bits can be set, otherwise ten. The empty
       // replacement deletes what was found, and the one with \r brings in a paragraph break.
       e.ReplaceTextMethod({d.OneOf({u"word", u"e ", u"o*r"}), d.OneOf({u"", u"words", u"x\ry"}),
                            TQXReplaceTextMethodOptions::FromBits(d.Below(d.Toss() ? 32 : 1024)), u'*',
                            u"Found"});
     }},
    {"word", [](Editor& e, Dice& d) { d.Toss() ? e.SetCPWord(u"word") : e.Spell_ReplaceWord(u"spelt"); }},
    {"paragraph", [](Editor& e, Dice&) { e.InsertPar(); }},
    {"style",
     [](Editor& e, Dice& d) {
       e.SetParStyle(d.OneOf({u"", u"Quote"}));
     }},
    {"brush",
     [](Editor& e, Dice& d) {
       d.Toss() ? e.BrushStart({qxBrushCharProp, qxBrushParProp}) : e.BrushApply();
     }},
    {"pair",
     [](Editor& e, Dice& d) {
       e.InputCode(d.OneOf({qxobjBookmark, qxobjHyperlink, qxobjCode}), u"m", u"to",
                   TQXInputCodeOptions::FromBits(d.OneOf({0, 1, 1, 5, 96})));
     }},
    {"field",
     [](Editor& e, Dice& d) { d.Toss() ? e.InputMergeField(u"name", u"«name»") : e.InputEditField(u"e"); }},
    {"object",
     [](Editor& e, Dice& d) {
       d.Toss() ? e.InputFootnote(u"note", {}) : e.InputSymbol(u"a\u2764b", {}, false);
     }},
    {"unpair",
     [](Editor& e, Dice& d) {
       switch (d.Below(4)) {
         case 0: return e.DeleteField(u"name", d.Toss());
         case 1: return e.DeleteHyperlink(d.Toss());
         case 2: return e.BookmarkDelete(u"m", {d.Toss(), d.Toss()});
         default: e.DeleteFieldAtCP();
       }
     }},
    {"tokens",
     [](Editor& e, Dice& d) { e.ReplaceTokens(u"w", u"d", {}, TQXReplaceTokensMode::FromBits(d.Below(2))); }},
    {"contents", [](Editor& e, Dice&) { e.CreateTableOfContents({.mode = {qxtocCreateHyperlinks}}); }},
    {"table",
     [](Editor& e, Dice& d) {
       // The shift binds tighter than the |, so this sets any of bits 0 to 5 and perhaps bit 11,
       // while bits 6 to 10 stay clear. The table has one to three rows and columns.
       e.TableAdd(
           {1 + d.Below(3), 1 + d.Below(3), TQXTableAddOptions::FromBits(d.Below(64) | d.Below(2) << 11)});
     }},
    {"rows",
     [](Editor& e, Dice& d) {
       // Brings the cursor into a table first, as most draws would otherwise find nothing to work
       // on. The result is not looked at, so a command may still run outside a table.
       if (!e.InTable()) e.HideSelection(), e.MoveToTable({});
       switch (d.Below(8)) {
         case 0: e.InsertRow(); break;
         case 1: e.InsertRowAbove(); break;
         case 2: e.DeleteRow(); break;
         case 3: e.InsertColumn(d.Toss()); break;
         case 4: e.DeleteColumn(); break;
         case 5: e.SplitRow(TQXSplitRowMode::FromBits(d.Below(32))); break;
         case 6: d.Toss() ? e.SplitTable(d.Toss()) : e.CombineTables(); break;
         default: e.TableFilterSort({e.BasisRowComparison(), TQXParagraphCompareModes::FromBits(d.Below(8))});
       }
     }},
    {"cells",
     [](Editor& e, Dice& d) {
       if (!e.InTable()) e.HideSelection(), e.MoveToTable({});
       // The second toss is made only if the first fails: a column is selected half the time, a
       // row or the whole table a quarter each.
       d.Toss() ? e.SelectThisColumn() : d.Toss() ? e.SelectThisRow() : e.SelectThisTable();
       switch (d.Below(5)) {
         case 0: e.SplitCells(d.Toss()); break;
         case 1: e.SplitCellsVertically(); break;
         case 2: e.SetOuterCellBorders(d.Toss(), 30, TQXParagraphBordApply(d.Below(qxapRowEven + 1))); break;
         default: e.CombineCellsVertHorz();
       }
       // Selected cells must not be carried over into the next command, which expects to choose
       // its own.
       e.HideSelection();
     }},
    {"whole table",
     [](Editor& e, Dice& d) {
       switch (d.Below(4)) {
         case 0: e.DeleteTable(); break;
         case 1: e.ConvertTableToText(TQXConversionMode(d.Below(qxconTabsMultilineEx + 1)), u"/"); break;
         case 2: e.TableMakeCellWidthPC(true); break;
         default:
           e.TableNormalizeColCount(nullptr, TQXTableFillinColspanCellsModes::FromBits(d.Below(16)), 0);
       }
     }},
    {"tidy",
     [](Editor& e, Dice& d) {
       switch (d.Below(4)) {
         case 0: e.DeleteParWithText(d.OneOf({u"three", u"mark", u"one"})); break;
         case 1: e.DeleteParagraphBreaks(TQXDeleteParagraphBreakModes::FromBits(d.Below(128))); break;
         case 2: e.DeleteTrailingSpace({d.Toss(), d.Toss()}); break;
         default: e.DeleteLeadingSpace({d.Toss(), d.Toss()});
       }
     }},
};

// Selects one or two rows by one or two columns, starting in row and column 0 or 1 of the table at
// the cursor. The index i runs along the rows: from row 1, column 0 with two columns, i = 3 gives
// row 1 + 3 / 2 = 2 and column 0 + 3 % 2 = 1. Where GetCell finds no cell the place is left out,
// so the block may be ragged or empty.
void SelectBlockOfCells(Editor& e, Dice& d) {
  if (!e.InTable()) e.HideSelection(), e.MoveToTable({});
  // Drops what was selected before even if the cursor was in a table already, so that only the new
  // block counts.
  e.HideSelection();
  const int row = d.Below(2), col = d.Below(2), rows = 1 + d.Below(2), cols = 1 + d.Below(2);
  for (int i = 0; i < rows * cols; ++i)
    if (TParagraph* cell = e.GetCell(row + i / cols, col + i % cols)) e.SelectCell(cell, true);
}

// Apart from the others, so that a seed which once found a fault still leads to it.
const RandomCommand kFurtherCommands[] = {
    {"block of cells",
     [](Editor& e, Dice& d) {
       SelectBlockOfCells(e, d);
       switch (d.Below(6)) {
         case 0: e.CombineCells(); break;
         case 1: e.CombineCellsVertically(); break;
         case 2: e.SplitCells(d.Toss()); break;
         case 3: e.SetInnerCellBorders(true, 20); break;
         case 4: e.CutToClipboard(); break;
         default: e.CombineCellsVertHorz();
       }
       e.HideSelection();
     }},
    {"column",
     [](Editor& e, Dice& d) {
       if (!e.InTable()) e.HideSelection(), e.MoveToTable({});
       e.MoveToCell(d.Below(3), d.Below(3));
       d.Toss() ? e.InsertColumn(d.Toss()) : e.DeleteColumn();
     }},
    {"widths",
     [](Editor& e, Dice& d) {
       switch (d.Below(3)) {
         case 0: return e.TableFixAllCellWidths(d.Below(2) * 100);
         case 1: return e.TableAdjustCellWidth(d.Below(3000));
         default: e.SetTableCellWidth(d.Below(3000));
       }
     }},
    {"single",
     [](Editor& e, Dice& d) {
       // Page number half the time, text box or footnote a quarter each.
       d.Toss()   ? e.InputTextField(qxoPageNumber)
       : d.Toss() ? e.InputTextbox({900, 600}, "box")
                  : e.FootNoteInsert(u"n");
     }},
    {"link",
     [](Editor& e, Dice& d) { d.Toss() ? e.InputHyperlink(u"text", u"to") : e.InputHyperlink(u"other"); }},
    {"span", [](Editor& e, Dice&) { e.InputSpanObjects(&e.WritingAttr()); }},
    {"bookmark",
     [](Editor& e, Dice& d) {
       // The casts give both arms the type void, whatever the two calls return, as the conditional
       // needs arms that fit together.
       d.Toss() ? void(e.BookmarkForceInPar(e.ActiveParagraph(), u"m%d"))
                : void(e.BookmarkDeleteInPar(u"m", e.ActiveParagraph()));
     }},
    {"rename",
     [](Editor& e, Dice& d) { e.CodeRename(qxobjBookmark, u"m", u"n", {.fromAllBlocks = d.Toss()}); }},
    {"embedded text",
     [](Editor& e, Dice& d) {
       TMemoryStream text(RtfFile(d.Toss() ? "one" : R"(two\par lines)"));
       e.CodeLoadSaveEmbeddedText(&text, u"RTF", false, {}, d.OneOf({qxobjBookmark, qxobjMergeField}), {});
     }},
    {"line", [](Editor& e, Dice& d) { d.Toss() ? e.SetCPLine(u"line") : e.SetCPPar(u"paragraph"); }},
    {"characters", [](Editor& e, Dice& d) { e.DeleteChar(d.Below(9)); }},
    {"enumerate",
     [](Editor& e, Dice&) {
       // EnumText hands over deleteIt by reference, and the lambda sets it for each o, so
       // characters go while the walk is still under way.
       e.EnumText([](TParagraph& par, int pos, auto*, bool& deleteIt,
                     bool&) { deleteIt = par.CharItem(pos) == u'o'; },
                  {}, true);
     }},
    {"paste HTML",
     [](Editor& e, Dice&) {
       // The list item and the cell are left open, which HTML allows. The clipboard keeps this
       // content after the command, so later pastes get it too until something else is copied.
       SetClipboard({{Editor::FormatHTM(), "<body><!--StartFragment-->a<ul><li>b</ul><table><td>c</table>"}});
       e.PasteFromClipboard();
     }},
    {"paste as keys", [](Editor& e, Dice&) { e.PasteFromClipboard(qxPasteAsInputString); }},
    {"whole text",
     [](Editor& e, Dice& d) {
       switch (d.Below(5)) {
         case 0: return e.ClearBody();
         case 1:
           return void(e.ActiveText()->RtfText().LoadFromString(RtfFile("new text\\par another"), u"RTF"));
         // The temporary editor lives until the end of the full expression, so the pointer from
         // get() stays valid throughout the call.
         case 2: return e.AssignToHeader(EditorWith("title").get(), qxraOnAllPages);
         case 3: return void(e.LoadFromString(RtfFile(R"(in\par place)"), u"b:m=RTF"));
         default:
           e.FastAppendText(EditorWith(R"(more\par text)").get(), false,
                            TQXFastAppendTextMode::FromBits(d.Below(8)));
       }
     },
     false},
    {"outline",
     [](Editor& e, Dice& d) {
       e.CreateTableOfContents(
           {.mode = TQXCreateTableOfContentsMode::FromBits(d.Below(128)), .titleText = u"Title"});
     }},
};

// Without furtherOnesToo the toss is not even made, so those runs draw the same numbers however
// long kFurtherCommands grows. With it, each table is used half the time.
const RandomCommand& AnyCommand(Dice& dice, bool furtherOnesToo) {
  if (furtherOnesToo && dice.Toss()) return kFurtherCommands[dice.Below(std::size(kFurtherCommands))];
  return kCommands[dice.Below(std::size(kCommands))];
}

// Builds the document each run starts from. It has a header, a bookmark that spans two paragraphs,
// tables with a two-paragraph cell and an empty one, a merge field, a footnote and a picture, so
// that the commands meet all of these from the first step. The narrow paper makes lines wrap
// early.
std::unique_ptr<Editor> EditorForRun() {
  const std::string table = R"(\trowd\cellx1500\cellx3000\intbl one\cell {\i two}\par words\cell\row)"
                            R"(\trowd\cellx1500\cellx3000\intbl three\cell\cell\row\pard )";
  auto editor = EditorWith(
      R"(\paperw7000\paperh6000\margl900\margr900\margt1100\margb900{\header A word above})"
      R"(Some {\b bold words} and {\*\bkmkstart m}a mark\par\qc over two{\*\bkmkend m} paragraphs\par\pard )" +
      table +
      R"(A {\field{\*\fldinst MERGEFIELD name}{\fldrslt merged word}} and a note{\footnote more words}\par\par )" +
      table + "the last words of a paragraph that is long enough to need a second line");
  editor->TextObjects()->InsertCopy(TPicture::FromBitmap(TBitmap(8, 8)));
  editor->SetEditOptions({qxActivateUndo, qxActivateRedo, qxObjectDeletion});
  editor->ReformatAll();
  // Comes after the picture is inserted, so that undoing everything ends at this very document and
  // not before it.
  editor->UndoClear();
  editor->BrushEnd();
  // The clipboard belongs to no single editor. Without a fixed content here a run could paste what
  // the one before it had copied, and its seed alone would not repeat it.
  SetClipboard({{kClipboardText, "pasted"}});
  return editor;
}

// Their order means nothing, and emptying a cell may change it.
std::string SortedAttributesOf(const TParagraph& par) {
  // Splits at each semicolon and sorts, so "b;a;" and "a;b;" both give "a;b;". The multiset keeps
  // duplicates, so an attribute listed twice still differs from one listed once.
  std::istringstream items(par.AGetQXSS());
  std::multiset<std::string> sorted;
  for (std::string item; std::getline(items, item, ';');) sorted.insert(item + ';');
  return std::accumulate(sorted.begin(), sorted.end(), std::string());
}

// Of the blocks that were there at the start; those of later footnotes outlive their marks.
std::string StateOfText(Editor& editor, const std::vector<int>& blockIds) {
  // Writes down what undo must restore: the printed block, then for each paragraph its style, page
  // break, attributes and one attribute index per character. Two states are equal when the strings
  // are.
  std::string state;
  for (const int id : blockIds) {
    const TQXRTFDataBlock* block = editor.RTFData()->FindItemID(id);
    // A block that a command has removed is left out of the string, so its loss shows as a
    // difference and undo has to bring it back under the same ID.
    if (!block) continue;
    state += PrintBlock(*block) + '\n';
    for (const TParagraph* par = block->_FirstPar(); par; par = par->Next()) {
      state += IntToStr(par->Style()) + (par->Has(paprNewPage) ? " page " : " ") + SortedAttributesOf(*par);
      // Only the index part of each word is compared, so a difference elsewhere in the word does
      // not count.
      for (const uint32_t word : par->CharAttr()) state += ' ' + IntToStr(CharAttrIndex(word));
      state += '\n';
    }
  }
  return state;
}

// Keeps IDs and not pointers, since a command may remove a block that undo brings back later.
std::vector<int> BlockIdsOf(Editor& editor) {
  std::vector<int> ids;
  for (const auto& block : editor.RTFData()->Blocks()) ids.push_back(block->ID());
  return ids;
}

// Start, length and page of each body line, enough to tell two layouts apart by where they break.
std::vector<std::array<int, 3>> LinesOfBody(Editor& editor) {
  std::vector<std::array<int, 3>> lines;
  for (const TParagraph* par = editor.BodyText()->_FirstPar(); par; par = par->Next())
    for (const TLine& line : par->Lines()) lines.push_back({line.charStart, line.charPLen, line.pageNum});
  return lines;
}

// Runs 60 commands on one document, checking it after each, and at the end undoes and redoes them
// all. A failed ASSERT leaves only this function, so the caller goes on with the next seed.
void RunCommands(unsigned seed, bool furtherOnesToo) {
  constexpr int kSteps = 60;
  Dice dice(seed);
  const auto editor = EditorForRun();
  const std::vector<int> blocks = BlockIdsOf(*editor);
  const std::string first = StateOfText(*editor, blocks);
  std::string history = "seed " + IntToStr(seed) + ":";
  for (int step = 0; step < kSteps; ++step) {
    const RandomCommand& command = AnyCommand(dice, furtherOnesToo);
    // Adds the command to the history and shows the history so far with a failure, so the message
    // tells the seed and every step up to it. The trace ends with the loop body, hence the second
    // one after the loop.
    SCOPED_TRACE((history += ' ') += command.name);
    const std::string before = StateOfText(*editor, blocks);
    editor->NewUndolevel();
    // Everything the command does goes into one level, which is why a single Undo further down
    // must restore the state before it.
    editor->StartUndolevel();
    command.run(*editor, dice);
    editor->EndUndolevel();
    ASSERT_EQ(CheckDocument(*editor->RTFData(), true), "");
    const std::string after = StateOfText(*editor, blocks);

    // Layout is brought up to date only half the time, so commands also meet a text whose last
    // changes are not laid out yet.
    if (dice.Toss()) {
      editor->UpdateLayout();
      const auto mended = LinesOfBody(*editor);
      editor->ReformatAll({.initializeAll = true});
      // UpdateLayout may keep lines it takes to be still valid. The full reformat starts afresh,
      // and both must break the text at the same places.
      ASSERT_EQ(mended, LinesOfBody(*editor));
    }
    // A command that changed nothing may have left no level, and Undo would then take back an
    // earlier one. The toss is not made in that case, so a command that begins or ceases to change
    // the text also alters the rest of the run.
    if (after == before || dice.Toss()) continue;
    ASSERT_TRUE(editor->Undo());
    ASSERT_EQ(StateOfText(*editor, blocks), before);
    ASSERT_TRUE(editor->Redo());
    ASSERT_EQ(StateOfText(*editor, blocks), after);
    ASSERT_EQ(CheckDocument(*editor->RTFData(), true), "");
  }

  SCOPED_TRACE(history);
  editor->UpdateLayout();
  // The bitmap is not looked at: painting the final document only has to come through.
  PaintedBitmap(*editor->Memo(), 0, 20);
  const std::string last = StateOfText(*editor, blocks);
  while (editor->CanUndo()) editor->Undo();
  // Undoing level by level must lead back to the starting document, including the steps that were
  // not undone singly above.
  ASSERT_EQ(StateOfText(*editor, blocks), first);
  while (editor->CanRedo()) editor->Redo();
  ASSERT_EQ(StateOfText(*editor, blocks), last);
  ASSERT_EQ(CheckDocument(*editor->RTFData(), true), "");
}

// An unset variable gives the usual value. Text that is no number becomes 0 through atoi, so
// VEXA_RUNS=x runs only the fixed seeds.
int NumberFromEnvironment(const char* name, int usual) {
  const char* value = std::getenv(name);
  return value ? std::atoi(value) : usual;
}

// VEXA_RUNS asks for more seeds, VEXA_FIRST_SEED for others.
TEST(RandomEditing, TheDocumentStaysSoundAndUndoGivesBackWhatWas) {
  const int first = NumberFromEnvironment("VEXA_FIRST_SEED", 1);
  // By default these are seeds 1 to 25. The even ones draw from both tables, the odd ones from
  // kCommands alone.
  for (int seed = first; seed < first + NumberFromEnvironment("VEXA_RUNS", 25); ++seed)
    RunCommands(seed, seed % 2 == 0);
  // These seeds lead to the cases named beside them only while the tables and the number of draws
  // in each command stay as they are. A new row in kFurtherCommands leaves the first alone but
  // changes the other two.
  RunCommands(185, false);  // leaves a paragraph of only a bookmark's end and a new footnote
  RunCommands(156, true);   // puts a footnote into a cell that is as wide as its text
  RunCommands(162, true);   // empties a cell from HTML, which hides it
}

// Runs the commands that must respect the read-only state and, after each, tries the direct
// setters wherever the cursor has landed. The text has to stay the same throughout.
TEST(RandomEditing, AReadOnlyEditorStaysAsItIs) {
  Dice dice(1);
  const auto editor = EditorForRun();
  // Leaves something to undo, so that the Undo in the loop would change the text if it ignored the
  // read-only state.
  editor->InputString(u"to be undone");
  editor->SetReadonly(true);
  const std::vector<int> blocks = BlockIdsOf(*editor);
  const std::string before = StateOfText(*editor, blocks);
  for (int step = 0; step < 1000; ++step) {
    const RandomCommand& command = AnyCommand(dice, true);
    // Commands marked false write in any case and are passed over, but the step still goes through
    // the calls below.
    if (command.asksReadonly) command.run(*editor, dice);
    editor->Undo();
    editor->SetCPChar(u'?');
    editor->SetCPCharAttr(0);
    editor->SetCPPar(u"?");
    editor->SetCPLine(u"?");
    editor->PasteAttr("CharFontSize:900;");
    ASSERT_EQ(StateOfText(*editor, blocks), before) << command.name;
  }
}

}  // namespace
}  // namespace vexa
