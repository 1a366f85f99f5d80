// What each method of a host does to cursor and selection: the next text shows where the cursor is, and
// whether it replaces what was selected.
#include "platform/files/files.h"
#include "support/hosts.h"

namespace vexa {
namespace {

using C = IQXTextCursor;
using P = IQXParInterface;
using O = IQXTextObj;

struct Call {
  const char* name;
  std::function<void(TestHost&)> call;
  const char* then;  // the text after "X" was typed
};

// "two" is selected, with the cursor behind it. The word before it is a link.
constexpr std::string_view kText =
    R"(first\par {\field{\*\fldinst HYPERLINK "a.org"}{\fldrslt one}} two three\par)"
    R"(\trowd\cellx900\cellx1800\intbl a\cell b\cell\row\intbl c\cell d\cell\row\pard last)";

void SelectWord(TestHost& host) {
  WordBool done = 0;
  host.Cursor().FindText(Wide("two"), -1, 0, 0, 0, &done);
  ASSERT_EQ(host.Editor().SelLength(), 3);
}

// With the cursor behind new text in its second cell.
void SelectTable(TestHost& host) {
  WordBool done = 0;
  host.Cursor().MoveToTable(Wide(""), &done);
  host.Cursor().CPMoveNextCell(&done);
  host.Cursor().InputText(Wide("1234"));
  host.Cursor().SelectTable();
}

void ExpectText(std::span<const Call> calls, void (*select)(TestHost&) = SelectWord) {
  for (const auto& [name, call, then] : calls) {
    SCOPED_TRACE(name);
    TestHost host(kText);
    select(host);
    call(host);
    host.Cursor().InputText(Wide("X"));
    EXPECT_EQ(host.Body(), then);
    EXPECT_EQ(CheckDocument(*host.Editor().RTFData(), true), "");
  }
}

// The link becomes the current object, and "two" is selected once more.
void FindAgain(TestHost& host) {
  WordBool done = 0;
  host.Cursor().MoveToObject(O::kHyperlink, Wide(""), &done);
  host.Cursor().FindText(Wide("two"), -1, 0, 0, 0, &done);
}

#define CALL(...) \
#__VA_ARGS__, [](TestHost & host) { [[maybe_unused]] C& cursor = host.Cursor(); \
    [[maybe_unused]] P& par = host.Par(); [[maybe_unused]] O& object = host.Object(); \
    [[maybe_unused]] WordBool done = 0; [[maybe_unused]] int64_t made = 0; [[maybe_unused]] int32_t number = 0; __VA_ARGS__; }

TEST(HostDoors, MovesEndTheSelection) {
  const Call calls[] = {
      {CALL(cursor.Set_CPPosition(2)), "fiXrst|<>one</> two three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.Set_CPParNr(0)), "Xfirst|<>one</> two three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.Set_CPPosInPar(0)), "first|X<>one</> two three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.Set_SelStart(2)), "fiXrst|<>one</> two three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.GotoStart()), "Xfirst|<>one</> two three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.GotoEnd()), "first|<>one</> two three|[[a|b]|[c|d]]|lastX"},
      {CALL(cursor.GotoBody()), "first|<>one</> twoX three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.HideSelection()), "first|<>one</> twoX three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.CPMoveNext(&done)), "first|<>one</> two Xthree|[[a|b]|[c|d]]|last"},
      {CALL(cursor.CPMoveBack(&done)), "first|<>one</> twXo three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.CPMoveNextPar(0, &done)), "first|<>one</> two three|[[a|b]|[c|d]]|X|last"},
      {CALL(cursor.CPMovePrevPar(&done)), "Xfirst|<>one</> two three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.GotoStart(), cursor.MovePosition(C::kToUp, -1), cursor.Set_CPPosition(3)),
       "firXst|<>one</> two three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.MovePosition(C::kToEnd, 0)), "first|<>one</> two three|[[a|b]|[c|d]]|lastX"},
      {CALL(cursor.MovePosition(C::kToSelectionStart, 0)), "first|<>one</> Xtwo three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.MovePosition(C::kToSelectionEnd, 0)), "first|<>one</> twoX three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.FindText(Wide("last"), 0, 0, -1, 0, &done)),
       "first|<>one</> two three|[[a|b]|[c|d]]|Xlast"},
      {CALL(cursor.MoveToTable(Wide(""), &done)), "first|<>one</> two three|[[Xa|b]|[c|d]]|last"},
      {CALL(cursor.MoveToObject(O::kHyperlink, Wide(""), &done)),
       "first|X<>one</> two three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.CPMovePrevObject(O::kHyperlink, &done)), "first|X<>one</> two three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.MarkerDrop(C::kMarkCursor, &number), cursor.MarkerGoto(-1, number)),
       "first|<>one</> twoX three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.Get_CPParPtr(&made), cursor.Set_CPParPtr(made)),
       "first|X<>one</> two three|[[a|b]|[c|d]]|last"},
      {CALL(par.SelectNextPar(0, &done)), "first|<>one</> two three|[[a|b]|[c|d]]|X|last"},
      {CALL(par.SelectLastSibling(&done)), "first|<>one</> two three|[[a|b]|[c|d]]|Xlast"},
      {CALL(par.GetPtrPrev(&made), par.SetPtr(made, &done)), "Xfirst|<>one</> two three|[[a|b]|[c|d]]|last"},
      {CALL(par.ParCommand(P::kMoveToPosition, 2, 0, &number)),
       "Xfirst|<>one</> two three|[[a|b]|[c|d]]|last"},
      {CALL(par.ParStrCommand(P::kFindText, 0, Wide("last"), &number)),
       "first|<>one</> two three|[[a|b]|[c|d]]|Xlast"},
      {CALL(FindAgain(host), object.MoveCursor(O::kBehindClosing)),
       "first|<>one</>X two three|[[a|b]|[c|d]]|last"},
      {CALL(FindAgain(host), object.ObjCommand(O::kCursorToOpening, 0, Wide(""), &done)),
       "first|X<>one</> two three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.GotoEnd(), cursor.InputBookmark(Wide("b"), Wide(""), 0, &made), FindAgain(host),
            cursor.MoveToBookmark(Wide("b"), &done), object.Select(O::kTextOfPair)),
       "first|<>one</> two three|[[a|b]|[c|d]]|last<b>X</>"},
  };
  ExpectText(calls);
}

TEST(HostDoors, MovesInTablesGoToTheStartOfCells) {
  const Call calls[] = {
      {CALL(cursor.CPMoveNextCell(&done)), "first|<>one</> two three|[[a|1234Xb]|[c|d]]|last"},
      {CALL(cursor.CPMovePrevCell(&done)), "first|<>one</> two three|[[Xa|1234b]|[c|d]]|last"},
      {CALL(cursor.CPMoveNextRow(0, &done)), "first|<>one</> two three|[[a|1234b]|[c|Xd]]|last"},
      {CALL(cursor.CPMoveNextRow(-1, &done), cursor.CPMoveNextRow(-1, &done)),
       "first|<>one</> two three|[[a|1234b]|[c|d]|[|X]]|last"},
      {CALL(cursor.CPMoveNextRow(0, &done), cursor.CPMovePrevRow(&done)),
       "first|<>one</> two three|[[a|X1234b]|[c|d]]|last"},
      {CALL(cursor.Set_CPTableRowNr(1)), "first|<>one</> two three|[[a|1234b]|[Xc|d]]|last"},
      {CALL(cursor.Set_CPTableColNr(1)), "first|<>one</> two three|[[a|X1234b]|[c|d]]|last"},
      {CALL(cursor.CPMoveAfterTable(0, &done)), "first|<>one</> two three|[[a|1234b]|[c|d]]|Xlast"},
      {CALL(cursor.CPMoveBeforeTable(0, &done)), "first|X<>one</> two three|[[a|1234b]|[c|d]]|last"},
      {CALL(cursor.ExitTable()), "first|<>one</> two three|[[a|1234b]|[c|d]]|Xlast"},
      {CALL(cursor.AppendRow(Wide(""), 0, &done)), "first|<>one</> two three|[[a|1234b]|[c|d]|[X|]]|last"},
      {CALL(cursor.AppendRow(Wide("@@COPYTEXT@@"), 0, &done)),
       "first|<>one</> two three|[[a|1234b]|[c|d]|[Xc|d]]|last"},
      {CALL(cursor.InsertRow(0, &done)), "first|<>one</> two three|[[a|1234Xb]|[|]|[c|d]]|last"},
      {CALL(cursor.TableDelete()), "first|X<>one</> two three|last"},
  };
  ExpectText(calls, SelectTable);
}

TEST(HostDoors, InputReplacesTheSelection) {
  const Call calls[] = {
      {CALL(cursor.InputText(Wide("a"))), "first|<>one</> aX three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.InputString(Wide("a"), 0)), "first|<>one</> aX three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.InputHTML(Wide("<b>a</b>"))), "first|<>one</> aX three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.InputTabstop(0, 900, 0, 0)), "first|<>one</> \tX three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.InputPagebreak()), "first|<>one</> |X three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.InputObject(0, Wide("a"), Wide(""), 0, &made)),
       "first|<>one</> <a/>X three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.InputField(Wide("a"), Wide("b"), 0, &made)),
       "first|<>one</> <a>b</a>X three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.InputFieldObject(Wide("PAGE"), Wide(""), Wide(""), &made)),
       "first|<>one</> <PAGE/>X three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.InputCustomHTML(Wide("a"), Wide("b"))),
       "first|<>one</> <HTMLCODE/>X three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.InputTextbox(900, Wide("a"), &made)), "first|<>one</> </>X three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.AddTable(Wide(""), 1, 1, 0, 0, 0, 0), cursor.InputText(Wide("a")), cursor.SelectCell(0)),
       "first|<>one</> two|[[X]]| three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.Delete(1)), "first|<>one</> X three|[[a|b]|[c|d]]|last"},
  };
  ExpectText(calls);
}

TEST(HostDoors, AdditionsAndMarksDeleteNothing) {
  const Call calls[] = {
      {CALL(cursor.InputFootnote(0, Wide("a"), &made)),
       "first|<>one</> two<FOOT_1/>X three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.InputFootnote(0, Wide(""), &made), cursor.GotoBody()),
       "first|<>one</> two<FOOT_1/>X three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.InputHyperlink(Wide("b.org"), Wide(""), 0, &made)),
       "first|<>one</> <>two</>X three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.InputHyperlink(Wide("b.org"), Wide(""), 0, &made),
            cursor.InputHyperlink(Wide("c.org"), Wide(""), 0, &made)),
       "first|<>one</> <>two</>X three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.HideSelection(), cursor.InputHyperlink(Wide("b.org"), Wide("\b\b\bnew\x7F"), 0, &made)),
       "first|<>one</> two<>new</>X three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.InputBookmark(Wide("mark"), Wide(""), 0, &made)),
       "first|<>one</> <mark>two</mark>X three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.InputParagraph(0, Wide(""))), "first|<>one</> two three|X|[[a|b]|[c|d]]|last"},
      {CALL(cursor.InputSection(C::kSectionNewPage, reinterpret_cast<IQXPageSize**>(&made))),
       "first|<>one</> twoX three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.InputSection(C::kSectionNewParagraph, reinterpret_cast<IQXPageSize**>(&made))),
       "first|<>one</> two|X| three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.InputTable(10000, Wide("")), cursor.InputRowStart(0), cursor.InputCell(Wide("a"), nullptr),
            cursor.InputRowEnd()),
       "first|<>one</> two|[[a]]|X| three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.AddTable(Wide(""), 1, 1, 0, 0, 0, 0)),
       "first|<>one</> two|[[X]]| three|[[a|b]|[c|d]]|last"},
      {CALL(par.Duplicate()), "first|<>one</> two three|X<>one</> two three|[[a|b]|[c|d]]|last"},
      {CALL(par.AppendNext(&made)), "first|<>one</> two three|X|[[a|b]|[c|d]]|last"},
  };
  ExpectText(calls);
}

TEST(HostDoors, ANoteToCellsStandsBehindTheirText) {
  const Call calls[] = {{CALL(cursor.MoveToTable(Wide(""), &done), cursor.SelectTableRow(),
                              cursor.InputFootnote(0, Wide("n"), &made)),
                         "first|<>one</> two three|[[a|b<FOOT_1/>X]|[c|d]]|last"}};
  ExpectText(calls);
}

// The cursor stays where it was in the text, and at its end.
TEST(HostDoors, EditsLeaveCursorAndSelectionWithTheirText) {
  const Call calls[] = {
      {CALL(par.SetText(Wide("new"), 0)), "first|newX|[[a|b]|[c|d]]|last"},
      {CALL(par.InsertText(0, Wide("new"), 0)), "first|new<>one</> X three|[[a|b]|[c|d]]|last"},
      {CALL(par.InsertText(9, Wide("new"), 0)), "first|<>one</> Xnew three|[[a|b]|[c|d]]|last"},
      {CALL(par.AppendText(Wide("new"), 0)), "first|<>one</> X threenew|[[a|b]|[c|d]]|last"},
      {CALL(par.ReplaceText(5, 1, Wide("new"))), "first|<>one</>newX three|[[a|b]|[c|d]]|last"},
      {CALL(par.DeleteChar(5, 1)), "first|<>one</>X three|[[a|b]|[c|d]]|last"},
      {CALL(par.ReplaceText(3, 3, Wide("new"))), "first|<>on</>newX three|[[a|b]|[c|d]]|last"},
      {CALL(par.DeleteChar(0, 2)), "first|<>ne</> X three|[[a|b]|[c|d]]|last"},
      {CALL(par.DeleteChar(0, 1)), "first|one X three|[[a|b]|[c|d]]|last"},
      {CALL(par.Set_Alignment(1)), "first|<>one</> X three|[[a|b]|[c|d]]|last"},
      {CALL(cursor.CPOpenObj(0, reinterpret_cast<IQXTextObj**>(&made))),
       "first|<>one</> X three|[[a|b]|[c|d]]|last"},
  };
  ExpectText(calls);
}

}  // namespace
}  // namespace vexa
