// What belongs to a place in the text stays there when a host's calls insert, copy, move or remove what
// stands at it: page breaks, merged cells, heading rows, the line below a table.
#include "support/hosts.h"

namespace vexa {
namespace {

using C = IQXTextCursor;
using P = IQXParInterface;

// The text as PrintBody has it, where "^" is a cell that is merged into the one above, "=" a heading row, "_"
// a line below, "/" the start of a new page, and ":" that of columns.
std::string PlacesIn(TestHost& host) {
  host.Editor().PageCount();
  std::string text;
  int page = 0;
  for (const TParagraph* par = host.Editor().FirstPar(); par; par = par->Next()) {
    if (!par->ParentPar() && par->AHasAttrib(attr::COLUMNS)) text += ':';
    if (par->IsTable()) {
      if (par->ParagraphType() == qxIsTableRow) text += par->Has(paprIsHeader) ? "=" : "|";
      continue;
    }
    if (const int now = par->LinePageNr(0); now > page) {
      text += '/';
      page = now;
    }
    text += par->Has(paprRowMerge) ? "^" : ToUtf8(par->CharItem());
    if (par->Has(paprIsTable) && par->AGetDef(attr::BorderFlags, 0) & P::kBorderBottom) text += '_';
    text += ' ';
  }
  return text;
}

struct Edit {
  const char* name;
  std::function<void(TestHost&)> edit;
  const char* after;
};

void ExpectPlaces(std::string_view rtf, std::string_view before, std::string_view at,
                  std::span<const Edit> edits) {
  WordBool done = 0;
  for (const auto& [name, edit, after] : edits) {
    SCOPED_TRACE(name);
    TestHost host(rtf);
    ASSERT_EQ(PlacesIn(host), before);
    host.Editor().SetEditOptions(host.Editor().EditOptions() |
                                 TQXEditOptions{qxActivateUndo, qxActivateRedo});
    host.Cursor().FindText(Wide(at), -1, -1, 0, 0, &done);
    edit(host);
    EXPECT_EQ(PlacesIn(host), after);
    EXPECT_EQ(CheckDocument(*host.Editor().RTFData(), true), "");
    EXPECT_TRUE(Ask(host.Cursor(), &C::Undo));
    EXPECT_EQ(PlacesIn(host), before);
  }
}

void DeleteRow(TestHost& host) {
  host.Cursor().SelectTableRow();
  host.Cursor().Delete(1);
}

void RemoveRow(TestHost& host) {
  Ask(host.Par(), &P::SetPtr, P::kItsRow);
  host.Par().DeleteParagraph();
}

TEST(TablePlaces, WhatReplacesARowStandsInItsFirstCell) {
  const auto over = [](auto&& call) {
    return [call](TestHost& host) { host.Cursor().SelectTableRow(), call(host); };
  };
  const auto pasted = [](std::string_view word) {
    return [word](TestHost& host) {
      WordBool done = 0;
      host.Cursor().FindText(Wide(word), -1, 0, 0, 0, &done);
      host.Editor().CopyToClipboard();
      host.Cursor().FindText(Wide("a"), -1, 0, 0, 0, &done);
      host.Cursor().SelectTableRow();
      host.Editor().PasteFromClipboard();
    };
  };
  const Edit edits[] = {
      {"type", over([](TestHost& host) { host.Cursor().InputText(Wide("new")); }), "|new  |d e z "},
      {"web page", over([](TestHost& host) { host.Cursor().InputHTML(Wide("<b>new</b>")); }),
       "|new  |d e z "},
      {"field", over([](TestHost& host) {
         Ask(host.Cursor(), &C::InputFieldObject, Wide("PAGE"), Wide(""), Wide(""));
       }),
       "|\1  |d e z "},
      {"pair", over([](TestHost& host) { Ask(host.Cursor(), &C::InputField, Wide("f"), Wide("new"), 0); }),
       "|\2new\3  |d e z "},
      {"paste", pasted("z"), "|z  |d e z "}};
  ExpectPlaces(
      R"(\trowd\cellx2000\cellx4000\intbl a\cell\itap2 b\nestcell{\*\nesttableprops\trowd\cellx900\nestrow})"
      R"(\itap1 c\cell\row\trowd\cellx2000\cellx4000\pard\intbl d\cell e\cell\row\pard z)",
      "|a  |b c |d e z ", "a", edits);
}

TEST(TablePlaces, WhatReplacesATableStaysApartFromTheTextBehind) {
  const auto loaded = [](std::string_view page) {
    return [page](TestHost& host) { host.Cursor().SelectTable(), host.Cursor().InputHTML(Wide(page)); };
  };
  const Edit edits[] = {{"word", loaded("new"), "a new z "},
                        {"paragraphs", loaded("<p>n</p><p>m</p>"), "a n m z "},
                        {"table", loaded("<table><tr><td>n<td>m</table>"), "a |n m z "}};
  ExpectPlaces(R"(a\par\trowd\cellx2000\cellx4000\intbl b\cell c\cell\row\pard z)", "a |b c z ", "b", edits);
}

TEST(TablePlaces, MergedCellsKeepTheirText) {
  const Edit edits[] = {
      {"delete", DeleteRow, "|x a |^ b |y d |^ e z "},
      {"remove", RemoveRow, "|x a |^ b |y d |^ e z "},
      {"insert behind", [](TestHost& host) { Ask(host.Cursor(), &C::InsertRow, 0); },
       "|x a |^ b |y c |^  |^ d |^ e z "},
      {"insert before", [](TestHost& host) { Ask(host.Cursor(), &C::InsertRow, -1); },
       "|x a |^ b |  |y c |^ d |^ e z "},
      {"go below a merged cell",
       [](TestHost& host) {
         Ask(host.Cursor(), &C::CPMovePrevCell), Ask(host.Cursor(), &C::CPMoveNextRow, -1);
       },
       "|x a |^ b |y c |^ d |^ e |  z "},
      {"sort", [](TestHost& host) { Ask(host.Cursor(), &C::TableSort, 2, 0, 1, C::kSortText); },
       "|x a |^ b |y c |^ d |^ e z "},
  };
  ExpectPlaces(R"(\trowd\clvmgf\cellx2000\cellx4000\intbl x\cell a\cell\row)"
               R"(\trowd\clvmrg\cellx2000\cellx4000\intbl\cell b\cell\row)"
               R"(\trowd\clvmgf\cellx2000\cellx4000\intbl y\cell c\cell\row)"
               R"(\trowd\clvmrg\cellx2000\cellx4000\intbl\cell d\cell\row)"
               R"(\trowd\clvmrg\cellx2000\cellx4000\intbl\cell e\cell\row\pard z)",
               "|x a |^ b |y c |^ d |^ e z ", "c", edits);
}

TEST(TablePlaces, MergedCellsKeepTheirTextAlsoWhereAWideColumnLeavesThemNoRoom) {
  const Edit edits[] = {{"remove",
                         [](TestHost& host) {
                           Ask(host.Cursor(), &C::SetColWidth, 0, 1500, 0);
                           RemoveRow(host);
                         },
                         "|x b z "}};
  ExpectPlaces(R"(\trowd\trftsWidth3\trwWidth1000\clvmgf\cellx500\cellx1000\intbl x\cell a\cell\row)"
               R"(\trowd\trftsWidth3\trwWidth1000\clvmrg\cellx500\cellx1000\intbl\cell b\cell\row\pard z)",
               "|x a |^ b z ", "a", edits);
}

TEST(TablePlaces, ColumnsBeginWithWhatIsPutInWhereTheyBegan) {
  const auto there = [](auto&& call) {
    return [call](TestHost& host) { host.Cursor().Set_CPParNr(1), call(host.Cursor()); };
  };
  const auto addTable = there([](C& cursor) { cursor.AddTable(nullptr, 2, 1, 0, 0, 0, 0); });
  const auto webTable = there([](C& cursor) { cursor.InputHTML(Wide("<table><td>x</table>")); });
  const auto tableAndText = there([](C& cursor) { cursor.InputHTML(Wide("<table><td>x</table><p>y")); });
  const auto text = there([](C& cursor) { cursor.InputHTML(Wide("<p>x<p>y")); });
  const Edit beforeText[] = {{"add", addTable, "a :|  b c "},
                             {"web table", webTable, "a :|x b c "},
                             {"table and text", tableAndText, "a :|x yb c "},
                             {"text", text, "a :x yb c "}};
  const Edit inEmpty[] = {{"add", addTable, "a :|  c "},
                          {"web table", webTable, "a :|x  c "},
                          {"table and text", tableAndText, "a :|x y c "},
                          {"text", text, "a :x y c "}};
  ExpectPlaces(R"(a\par\sect\sectd\sbknone\cols2 b\par c)", "a :b c ", "c", beforeText);
  ExpectPlaces(R"(a\par\sect\sectd\sbknone\cols2\par c)", "a : c ", "c", inEmpty);
}

TEST(TablePlaces, AColumnIsWhatStandsInLine) {
  const auto emptyColumn = [](TestHost& host) { host.Cursor().SelectTableColumn(), host.Cursor().Delete(1); };
  const Edit inner[] = {{"column", emptyColumn, "|a  c |total 3 |d  f z "}};
  const Edit spanned[] = {{"both columns", emptyColumn, "|  c | 3 |  f z "}};
  for (const auto& [at, edits] : {std::pair("b", inner), std::pair("total", spanned)})
    ExpectPlaces(R"(\trowd\cellx1000\cellx2000\cellx3000\intbl a\cell b\cell c\cell\row)"
                 R"(\trowd\cellx2000\cellx3000\intbl total\cell 3\cell\row)"
                 R"(\trowd\cellx1000\cellx2000\cellx3000\intbl d\cell e\cell f\cell\row\pard z)",
                 "|a b c |total 3 |d e f z ", at, std::span(edits, 1));
}

TEST(TablePlaces, AColumnLeavesItsNarrowNeighbourAlone) {
  const Edit edits[] = {{"empty it",
                         [](TestHost& host) { host.Cursor().SelectTableColumn(), host.Cursor().Delete(1); },
                         "| b c | e f z "}};
  ExpectPlaces(R"(\trowd\cellx1000\cellx1020\cellx2000\intbl a\cell b\cell c\cell\row)"
               R"(\trowd\cellx1000\cellx1020\cellx2000\intbl d\cell e\cell f\cell\row\pard z)",
               "|a b c |d e f z ", "a", edits);
}

TEST(TablePlaces, FewerCellsBelowAreNotTheEndOfTheTable) {
  const Edit edits[] = {
      {"return",
       [](TestHost& host) { host.Cursor().InputText(Wide("c")), host.Cursor().InputText(Wide("\rx")); },
       "|a b c x |total 3 z "}};
  ExpectPlaces(R"(\trowd\cellx1000\cellx2000\cellx3000\intbl a\cell b\cell c\cell\row)"
               R"(\trowd\cellx2000\cellx3000\intbl total\cell 3\cell\row\pard z)",
               "|a b c |total 3 z ", "c", edits);
}

TEST(TablePlaces, AMergedCellTakesItsNeighbourToo) {
  TestHost host(R"(\trowd\cellx1000\cellx2000\cellx3000\intbl a\cell\cell c\cell\row\pard z)");
  EXPECT_TRUE(Ask(host.Cursor(), &C::MergeCellHorz, 2));
  host.Cursor().SelectCell(0);
  host.Cursor().Set_CPTableColNr(2);
  host.Cursor().SelectCell(-1);
  EXPECT_TRUE(Ask(host.Cursor(), &C::CombineCellHorz));
  EXPECT_EQ(PlacesIn(host), "|a c z ");
}

TEST(TablePlaces, CellsThatASearchLeadsToAreSelectedTogether) {
  TestHost host(R"(\trowd\cellx1000\cellx2000\cellx3000\intbl a\cell b\cell c\cell\row\pard z)");
  for (const char* word : {"a", "b", "c"}) {
    EXPECT_TRUE(Ask(host.Cursor(), &C::FindText, Wide(word), -1, 0, 0, 0));
    host.Cursor().SelectCell(-1);
  }
  EXPECT_EQ(host.Editor().TextCursor()->GetSelectedCells().size(), 3u);
}

TEST(TablePlaces, ATableOfAWebPageKeepsItsColumnsWhenItIsSplit) {
  TestHost host;
  host.Editor().LoadFromString(
      "<table><tr><td>1<td>a long text<tr><td colspan=2>x<tr><td>another one<td>2</table>", u"HTML");
  const auto widths = [&] {
    host.Editor().UpdateLayout();
    std::vector<int> found;
    for (const TParagraph* par = host.Editor().FirstPar(); par; par = par->Next())
      if (par->Has(paprIsTable)) found.push_back(par->CellWidthTwips());
    return found;
  };
  const std::vector<int> before = widths();
  ASSERT_TRUE(Ask(host.Cursor(), &C::MoveToTable, Wide("")));
  EXPECT_TRUE(Ask(host.Cursor(), &C::TableSplit, 0));
  EXPECT_FALSE(host.Editor().Table()->PrevPar());
  EXPECT_EQ(widths(), before);
}

TEST(TablePlaces, TypingGoesOnInAMergedCell) {
  TestHost host(R"(\trowd\cellx1000\cellx2000\intbl a\cell one two\cell\row\pard z)");
  host.Cursor().Set_CPTableRowNr(0);
  EXPECT_TRUE(Ask(host.Cursor(), &C::MergeCellHorz, 2));
  EXPECT_TRUE(Ask(host.Cursor(), &C::FindText, Wide("one "), -1, -1, 0, 0));
  host.Cursor().InputText(Wide("\r"));
  host.Cursor().InputText(Wide("x"));
  EXPECT_EQ(PlacesIn(host), "|a  xtwo z ");
}

TEST(TablePlaces, TheFrameStaysAroundTheTable) {
  const Edit edits[] = {
      {"append", [](TestHost& host) { Ask(host.Cursor(), &C::AppendRow, Wide(""), 0); }, "|c |a |b |_ z "},
      {"delete", DeleteRow, "|c |a_ z "},
      {"sort", [](TestHost& host) { Ask(host.Cursor(), &C::TableSort, 0, 0, 0, C::kSortText); },
       "|a |b |c_ z "},
      {"swap",
       [](TestHost& host) {
         host.Cursor().Set_CPTableRowNr(1);
         Ask(host.Par(), &P::SetPtr, P::kItsRow), host.Par().SwapWithNextPar();
       },
       "|c |b |a_ z "},
  };
  const std::string row = R"(\trowd\trbrdrt\brdrs\brdrw30\trbrdrb\brdrs\brdrw30)";
  ExpectPlaces(row + R"(\clbrdrt\brdrs\brdrw30\cellx2000\intbl c\cell\row)" + row +
                   R"(\cellx2000\intbl a\cell\row)" + row +
                   R"(\clbrdrb\brdrs\brdrw30\cellx2000\intbl b\cell\row\pard z)",
               "|c |a |b_ z ", "b", edits);
}

TEST(TablePlaces, BreaksHeadingsAndLinesStay) {
  const Edit edits[] = {
      {"delete", DeleteRow, "a |/c |b_ z "},
      {"remove", RemoveRow, "a |/c |b_ z "},
      {"insert before", [](TestHost& host) { Ask(host.Cursor(), &C::InsertRow, -1); }, "a =/ =h |c |b_ z "},
      {"insert behind", [](TestHost& host) { Ask(host.Cursor(), &C::InsertRow, 0); }, "a =/h | |c |b_ z "},
      {"append", [](TestHost& host) { Ask(host.Cursor(), &C::AppendRow, Wide(""), 2); }, "a =/h | |c |b_ z "},
      {"sort", [](TestHost& host) { Ask(host.Cursor(), &C::TableSort, 0, 0, 0, C::kSortText); },
       "a |/b_ |c =h_ z "},
      {"swap", [](TestHost& host) { Ask(host.Par(), &P::SetPtr, P::kItsRow), host.Par().SwapWithNextPar(); },
       "a |/c =h |b_ z "},
      {"delete the table", [](TestHost& host) { host.Cursor().TableDelete(); }, "a /z "},
      {"copy the table",
       [](TestHost& host) {
         host.Cursor().SelectTable();
         host.Editor().CopyToClipboard();
         host.Cursor().ExitTable();
         host.Editor().PasteFromClipboard();
       },
       "a =/h |c |b_ =h |c |b_ z "},
  };
  ExpectPlaces(R"(a\par\pard\page\trowd\trhdr\cellx2000\intbl h\cell\row\trowd\cellx2000\intbl c\cell\row)"
               R"(\trowd\clbrdrb\brdrs\cellx2000\intbl b\cell\row\pard z)",
               "a =/h |c |b_ z ", "h", edits);
}

}  // namespace
}  // namespace vexa
