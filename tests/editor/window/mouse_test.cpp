#include "platform/text/code_pages.h"
#include "support/pdf_readers.h"
#include "support/shown_editor.h"

namespace vexa {
namespace {

constexpr std::string_view kTwoParagraphs = R"(one two three four\par five six seven)";

TQXPoint Middle(const TQXRect& rect) {
  return {(rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2};
}

TEST(WindowMouse, ClickingAndSelecting) {
  ShownEditor s(kTwoParagraphs);
  s.window.Click(s.At(u"six"));
  s.window.Type(u"X");
  EXPECT_EQ(s.Body(), "one two three four|five Xsix seven");

  s.window.Drag(s.At(u"three"), s.At(u" Xsix"));
  EXPECT_EQ(s.Selected(), "three four\rfive");
  s.window.Click(s.At(u"two"));
  EXPECT_FALSE(s.editor.IsSelected());
  s.window.Hold({ssShift});
  s.window.Click(s.At(u" four"));
  EXPECT_EQ(s.Selected(), "two three");
}

TEST(WindowMouse, DoubleClicksSelectWordLineAndParagraph) {
  const std::string line = "alpha " + Repeated("word ", 8);
  ShownEditor s(line + "unbreakable_and_long end\\par other");
  s.window.DoubleClick(s.At(u"pha"));
  EXPECT_EQ(s.Selected(), "alpha");
  for (const std::string& grown : {line, line + "unbreakable_and_long end"}) {
    s.window.Wait(200);
    for (int click = 0; click < 2; ++click) s.window.ButtonDown(), s.window.ButtonUp();
    EXPECT_EQ(s.Selected(), grown);
  }
}

TEST(WindowMouse, DraggedWordsBringTheirBlank) {
  const struct {
    std::u16string_view to;
    int offset;
    const char* then;
  } cases[] = {{u"six", 0, "one three four|five two six seven"},
               {u"six", 3, "one three four|five six two seven"},
               {u"one", 0, "two one three four|five six seven"},
               {u"two", 2, "one two three four|five six seven"}};
  for (const auto& [to, offset, then] : cases) {
    ShownEditor s(kTwoParagraphs);
    s.window.DoubleClick(s.At(u"wo"));
    s.window.Drag(s.At(u"two"), s.At(to, offset));
    EXPECT_EQ(s.Body(), then);
    EXPECT_NE(s.Selected().find("two"), std::string::npos);
    s.window.Press('Z', {ssCtrl});
    EXPECT_EQ(s.Body(), "one two three four|five six seven");
  }
}

TEST(WindowMouse, ADragIntoAnotherEditorCopiesOrMoves) {
  for (const bool moves : {false, true}) {
    ShownEditor target(std::string(kTwoByTwo) + "left right", {520, 300}, {600, 0});
    ShownEditor source(kTwoParagraphs);
    target.editor.clipboardOptions.Put(qxcoAlwaysDeleteInDragSource, moves);
    const std::string before = target.Body();
    target.editor.SelectThisTable();  // which is none of the drag's business
    source.window.DoubleClick(source.At(u"wo"));
    source.window.Drag(source.At(u"two"), target.window.ClientToScreen(target.At(u"right")));
    EXPECT_EQ(target.Body(), before.substr(0, before.size() - 5) + "two right");
    EXPECT_EQ(source.Body(), std::string(moves ? "one " : "one two ") + "three four|five six seven");
  }
}

TEST(WindowMouse, TextIsDraggedIntoTheHeader) {
  ShownEditor s(R"({\header top}one two three)");
  s.editor.SetEditOptionsEx({qxAllowDrawDropBetweenTextBlocks});
  s.window.DoubleClick(s.At(u"wo"));
  s.window.Drag(s.At(u"two"), s.At(u"top"));
  EXPECT_EQ(s.Body(), "one  three");
  EXPECT_EQ(s.editor.ActiveParagraph()->Text(), u"twotop");
}

TEST(WindowMouse, APictureIsSizedAndMoved) {
  ShownEditor s("one " + RtfPicture() + R"( two\par three four)");
  s.window.Click(Middle(s.ImageRect()));
  ASSERT_EQ(s.editor.SelectedObject(), &s.Image());
  TQXRect rect = s.ImageRect();
  s.window.Wait(1000);
  s.window.MoveMouse({rect.right - 1, rect.bottom - 1});
  EXPECT_EQ(s.window.Pointer(), kPointerSizeFalling);
  s.window.ButtonDown();
  const TBitmap before = s.window.Picture();
  s.window.MoveMouse({rect.right + 49, rect.bottom + 24});
  EXPECT_GT(PixelsThatDiffer(Shown(s.window, "sizing"), before), 100);
  s.window.MoveMouse({rect.right - 1, rect.bottom - 1});
  EXPECT_EQ(PixelsThatDiffer(s.window.Picture(), before), 0);
  s.window.MoveMouse({rect.right + 49, rect.bottom + 24});
  s.window.ButtonUp();
  EXPECT_EQ(std::pair(s.Image().Width(), s.Image().Height()), std::pair(2250, 1125));

  rect = s.ImageRect();
  s.window.Drag({rect.right - 1, Middle(rect).y}, {rect.right - 31, Middle(rect).y});
  EXPECT_EQ(std::pair(s.Image().Width(), s.Image().Height()), std::pair(1800, 1125));
  s.window.Press('Z', {ssCtrl});
  EXPECT_EQ(s.Image().Width(), 2250);

  s.window.Drag(Middle(s.ImageRect()), s.At(u"four"));
  EXPECT_EQ(s.Image().ParentPar()->Text(), u"three four");
  EXPECT_EQ(s.Image().ParentPosInPar(), 6);
}

TEST(WindowMouse, AFloatingPictureFollowsTheDrag) {
  ShownEditor s(RtfPicture() + Repeated(R"(text\par )", 9));
  s.editor.TextObjects()->ChangePositionMode(&s.Image(), qxotPar, qxwrBoth);
  s.editor.ReformatAll({}, true);
  const TQXRect before = s.ImageRect();
  s.window.Drag(Middle(before), {Middle(before).x + 120, Middle(before).y + 70});
  EXPECT_NEAR(s.ImageRect().left, before.left + 120, 1);
  EXPECT_NEAR(s.ImageRect().top, before.top + 70, 1);
  s.window.Press('Z', {ssCtrl});
  EXPECT_EQ(s.ImageRect(), before);
}

TEST(WindowMouse, AColumnIsSizedInAllRowsOrWithControlInOne) {
  for (const bool control : {false, true}) {
    ShownEditor s(kTwoByTwo);
    const auto width = [&](int row) { return s.editor.FirstPar()->GetCell(row, 0)->IsWidthTw(); };
    TQXPoint edge = s.At(u"a");
    do s.window.MoveMouse({++edge.x, edge.y});
    while (s.window.Pointer() != kPointerSplitColumns && edge.x < 400);
    s.window.Hold(control ? TShiftState{ssCtrl} : TShiftState{});
    s.window.Drag(edge, {edge.x + 20, edge.y});
    EXPECT_NEAR(width(0), 2300, 3);
    EXPECT_NEAR(width(1), control ? 2000 : 2300, 3);
    s.window.Press('Z', {ssCtrl});
    EXPECT_NEAR(width(0), 2000, 3);
  }
}

TEST(WindowMouse, RowsAreSizedAndSelected) {
  ShownEditor s(kTwoByTwo);
  s.editor.SetEditOptions(s.editor.EditOptions() | TQXEditOptions{qxTableRowResizing});
  TQXPoint edge = s.At(u"b");
  edge.x += 40;
  do s.window.MoveMouse({edge.x, ++edge.y});
  while (s.window.Pointer() != kPointerSplitRows && edge.y < 200);
  const int below = s.At(u"c").y;
  s.window.Drag(edge, {edge.x, edge.y + 40});
  EXPECT_NEAR(s.At(u"c").y, below + 40, 5);

  edge = s.At(u"c");
  do s.window.MoveMouse({--edge.x, edge.y});
  while (s.window.Pointer() != kPointerSelectRow && edge.x > 0);
  s.window.Click(edge);
  EXPECT_EQ(s.editor.TextCursor()->GetSelectedCells(),
            (std::vector{s.editor.FirstPar()->GetCell(1, 0), s.editor.FirstPar()->GetCell(1, 1)}));
}

TEST(WindowMouse, AHeaderButtonSortsBackAndForth) {
  const auto row = [](const char* text) {
    return R"(\trowd\cellx3000\intbl )" + std::string(text) + R"(\cell\row)";
  };
  ShownEditor s(R"(\trowd\trhdr\cellx3000\intbl head\cell\row)" + row("20") + row("3") + row("100") +
                "\\pard");
  s.editor.FirstPar()->GetCell(0, 0)->ASet(attr::CellUIOpt, 1);
  s.editor.Repaint();
  TQXPoint button = s.At(u"head");
  do s.window.MoveMouse({++button.x, button.y});
  while (!s.editor.Memo()->desktopMarks.hoverDynamicObject && button.x < 400);
  for (const auto first : {u"3", u"100"}) {
    s.window.Click(button);
    EXPECT_EQ(s.editor.FirstPar()->GetCell(1, 0)->Text(), first);
  }
}

TEST(WindowMouse, LinksMenusAndWords) {
  ShownEditor s(R"(wrod {\field{\*\fldinst HYPERLINK "http://a.org"}{\fldrslt the link}} end)");
  std::u16string followed;
  int menus = 0;
  InputEvents& events = s.editor.inputEvents;
  events.HyperLinkEvent = [&](auto text, auto url) {
    followed = std::u16string(text) + u">" + std::u16string(url);
  };
  events.PopupMenu = [&](TQXPoint) { ++menus; };
  events.OnMouseDownWord = [](WordUnderMouse& word) {
    if ((word.abort = word.text == u"wrod")) word.text = u"word";
  };
  s.window.Click(s.At(u"link"));
  EXPECT_EQ(followed, u"");
  s.window.DoubleClick(s.At(u"link"));
  EXPECT_EQ(followed, u"the link>http://a.org");

  s.window.Click(s.At(u"rod"), mbRight);
  EXPECT_EQ(s.editor.FirstPar()->Text(), u"word the link end");
  EXPECT_EQ(menus, 0);
  EXPECT_TRUE(s.editor.PopupAtCursor());
  EXPECT_EQ(menus, 1);
}

TEST(WindowMouse, ADoubleClickInTheMarginMakesAHeader) {
  ShownEditor s("body");
  s.editor.SetEditOptionsEx({qxDblClickCreateHeaderFooter});
  s.window.DoubleClick({200, 25});
  s.window.Type(u"top\x1B");
  EXPECT_EQ(s.editor.HeaderText(qxraOnAllPages)->FirstPar()->Text(), u"top");
  EXPECT_EQ(s.editor.ActiveText(), s.editor.BodyText());
}

TEST(WindowMouse, ASelectionScrollsWhileTheMouseIsBelowTheWindow) {
  ShownEditor s(Repeated(R"(line\par )", 40) + "last", {300, 150});
  s.window.MoveMouse(s.At(u"line"));
  s.window.ButtonDown();
  s.window.MoveMouse({100, 100});
  s.window.MoveMouse({100, 180});
  s.window.Wait(300);
  s.window.ButtonUp();
  const int top = s.editor.TopOffset();
  EXPECT_GT(top, 150);
  EXPECT_GT(s.Selected().size(), 60u);
  s.window.Wait(300);
  EXPECT_EQ(s.editor.TopOffset(), top);
}

TEST(WindowMouse, DroppedFiles) {
  const test::TestFolder folder;
  const std::u16string text = FromUtf8(folder.Path("text.TXT")), image = FromUtf8(folder.Path("image.png"));
  const std::vector<uint8_t> png = WritePng(TBitmap(20, 10));
  ReplaceFile(text, "new ");
  ReplaceFile(image, std::string(png.begin(), png.end()));
  ShownEditor s("one two");
  s.editor.input.acceptFiles = true;
  const auto drop = [&](std::vector<std::u16string> names) {
    s.window.Send([&](WindowInput& input) { input.DropFiles(names, s.At(u"two")); });
  };
  s.editor.inputEvents.OnDropFile = [](auto, bool& proceed) { proceed = false; };
  drop({text});
  EXPECT_FALSE(s.editor.Modified());
  s.editor.inputEvents.OnDropFile = nullptr;
  drop({text, image});
  EXPECT_EQ(s.Body(), "one new two");
  drop({image});
  EXPECT_EQ(s.Image().Width(), 300);
}

}  // namespace
}  // namespace vexa
