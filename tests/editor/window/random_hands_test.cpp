// Random keys and moves of the mouse. VEXA_RUNS asks for more seeds, VEXA_FIRST_SEED for others.
#include <random>

#include "support/shown_editor.h"

namespace vexa {
namespace {

constexpr int kActsOfRun = 250;

int NumberFromEnvironment(const char* name, int usual) {
  const char* value = std::getenv(name);
  return value ? std::atoi(value) : usual;
}

std::string MixedText() {
  return R"({\header top}First {\b bold} words{\super\chftn}{\footnote note} )" + RtfPicture() + R"(\par )" +
         std::string(kTwoByTwo) + R"(a {\field{\*\fldinst HYPERLINK "http://a.org"}{\fldrslt link}} and )" +
         R"({\field{\*\fldinst MERGEFIELD name}{\fldrslt value}}\par\page )" +
         Repeated(R"(more text\par )", 3);
}

class RandomHands {
 public:
  RandomHands(ShownEditor& shown, int seed) : editor_(shown.editor), window_(shown.window), random_(seed) {
    editor_.SetEditOptions(editor_.EditOptions() |
                           TQXEditOptions{qxTableRowResizing, qxAutoDetectHyperlinks, qxAutoInsertRow});
    if (seed % 2 == 0) return;
    editor_.SetEditOptionsEx({qxZoomWithMouseWheel, qxDblClickCreateHeaderFooter, qxTextObjectSelecting,
                              qxAllowDrawDropBetweenTextBlocks, qxTextObjectMoving});
    editor_.SetEditOptionsEx2({qxCellMultiSelect});
    editor_.SetViewOptionsEx({qxCursorPreview, qxpInteractiveSelectionMarker, qxpInteractiveCursor});
    editor_.HyperlinkTextAttr()->SetHotTextColor(0xFF);
    editor_.AutomaticTextAttr()->SetHotTextColor(0xFF);
    window_.byTouch = seed % 4 == 3;
  }

  void Act() {
    constexpr int kKeys[] = {kKeyLeft,   kKeyRight,     kKeyUp,     kKeyDown,   kKeyHome, kKeyEnd,
                             kKeyPageUp, kKeyPageDown,  kKeyDelete, kKeyReturn, kKeyTab,  kKeyInsert,
                             kKeyEscape, kKeyBackspace, kKeySpace,  'A',        'C',      'V',
                             'X',        'Y',           'Z',        'Z',        'Z'};
    constexpr const char16_t* kTexts[] = {u"a", u" ", u"www.", u",", u"\U0001F600"};
    switch (Below(16)) {
      case 0:
      case 1:
      case 2:
      case 3: {
        const int key = kKeys[Below(std::size(kKeys))];
        return window_.Press(key, key >= 'A' ? TShiftState{ssCtrl} : Modifiers());
      }
      case 4: return window_.Type(kTexts[Below(std::size(kTexts))]);
      case 5:
      case 6:
      case 7: return window_.MoveMouse(Aim());
      case 8: return window_.ButtonDown(Below(4) > 0 ? mbLeft : static_cast<TMouseButton>(Below(3)));
      case 9:
        for (const TMouseButton button : {mbLeft, mbRight, mbMiddle}) window_.ButtonUp(button);
        return window_.Hold(Below(3) == 0 ? Modifiers() : TShiftState{});
      case 10:
      case 11: return Sweep();
      case 12: return Below(2) == 0 ? window_.Click(Aim()) : window_.DoubleClick(Aim());
      case 13: return window_.Wait(Below(120));
      case 14: return window_.TurnWheel(Below(4) - 2);
      default:
        if (Below(6) == 0) editor_.SetLayoutMode(static_cast<TQXLayoutMode>(Below(qxThumbNailView + 1)));
        if (Below(6) == 0) editor_.SetZooming(40 + Below(100));
        if (Below(12) == 0) editor_.SetImageMode(qxImgAutoWrapLeftAndRightPar);
        window_.Settle();
    }
  }

 private:
  int Below(size_t limit) { return static_cast<int>(random_() % limit); }
  TShiftState Modifiers() { return TShiftState::FromBits(Below(2) == 0 ? 0 : Below(8)); }

  // Often at what is small: the corner of the picture, the edge of a cell, the caret.
  TQXPoint Aim() {
    std::optional<TQXRect> rect;
    TQXTextObjList images;
    editor_.ImageGetList(images, true);
    if (const int choice = Below(6); choice == 0 && images.Count() > 0)
      rect = editor_.Memo()->ObjectWindowRect(*images.First(), 0);
    else if (choice <= 2)
      rect = editor_.GetTextScreenRect(choice == 1 ? editor_.GetPar(Below(8)) : editor_.ActiveParagraph(),
                                       editor_.CPPosInPar(), choice == 2);
    if (!rect) return {Below(window_.Size().cx + 20) - 10, Below(window_.Size().cy + 20) - 10};
    return {(Below(2) == 0 ? rect->left : rect->right) + Below(7) - 3, rect->bottom - Below(10)};
  }

  void Sweep() {
    window_.ButtonUp();
    const TQXPoint from = Aim();
    window_.Drag(from, Aim());
  }

  TQXCustomRtfEdit& editor_;
  OffscreenWindow& window_;
  std::mt19937 random_;
};

template <class Prepare, class Finish>
void RunRandomHands(Prepare prepare, Finish finish) {
  const int first = NumberFromEnvironment("VEXA_FIRST_SEED", 0);
  for (int seed = first; seed < first + NumberFromEnvironment("VEXA_RUNS", 2); ++seed) {
    SCOPED_TRACE(seed);
    SetClipboard({});
    ShownEditor s(MixedText(), {340, 220});
    RandomHands hands(s, seed);
    const auto start = prepare(s);
    for (int act = 0; act < kActsOfRun; ++act) {
      hands.Act();
      ASSERT_EQ(CheckDocument(*s.editor.RTFData()), "") << "act " << act;
    }
    finish(s, start);
  }
}

TEST(RandomHands, LeaveASoundDocumentThatUndoBringsBack) {
  RunRandomHands([](ShownEditor& s) { return s.Body(); },
                 [](ShownEditor& s, const std::string& before) {
                   EXPECT_TRUE(s.editor.Modified());
                   while (s.editor.CanUndo()) s.editor.Undo();
                   EXPECT_EQ(s.Body(), before);
                 });
}

TEST(RandomHands, ChangeNothingInAReadOnlyEditor) {
  RunRandomHands(
      [](ShownEditor& s) {
        s.editor.SetReadonly(true);
        return s.editor.AsANSIString(u"QUORILE");
      },
      [](ShownEditor& s, const std::string& before) {
        EXPECT_FALSE(s.editor.Modified());
        s.editor.SetActiveText(s.editor.BodyText());
        EXPECT_EQ(s.editor.AsANSIString(u"QUORILE"), before);
      });
}

}  // namespace
}  // namespace vexa
