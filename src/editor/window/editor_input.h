// The editor's link for what hosts and descendants see of keys, mouse and scroll bars: their settings, their
// events and the virtual steps. The handling itself is the EditorWindow that ShowIn makes.
#pragma once

#include <optional>
#include <vector>

#include "editor/printing/editor_printing.h"
#include "editor/window/input_events.h"
#include "editor/window/typed_history.h"
#include "platform/runtime/component.h"

namespace vexa {

class DesktopPainter;
class EditorWindow;
class TQXPreview;

// Where CalcMousePageAtXY last found the mouse.
struct MousePlace {
  TQXPoint client;
  PagePoint twips;
  TQXMouseMarginArea marginArea = qxInsidePaintPage;
  TQXSize pageSize;  // twips; of the last page that was hit
  bool noParFound = false;
};

struct PageAndParagraph {
  PagePoint twips;  // from the corner of the paper
  TParagraph* firstPar = nullptr;
};

enum TBorderStyle : uint8_t { bsNone, bsSingle };

struct DoubleClickMode {
  bool fireEvent = true;
  bool followLinks = true;
  bool evenAfterDrag = false;
  bool growSelection = true;
};

class EditorInput : public EditorPrinting {
 public:
  // ---- The window (editor_input.cpp) ----

  // From now on it paints there and takes keys and mouse from there. See SetWindow for their lifetimes.
  void ShowIn(Window& window);
  void SetFocus() override;
  TBorderStyle BorderStyle() const { return borderStyle_; }
  void SetBorderStyle(TBorderStyle style);
  void PaintTo(TCanvas& canvas, TQXPoint at);          // what the window shows; also without one
  TCanvas* Canvas() const { return paintCanvas_; }     // for OnPaint; null while nothing is painted
  void UpdateThemedColors(Set<TQXThemedColor> which);  // from the window's style, else the system
  void GetCellNames(TStringList& list) const;
  void GetCellCommands(TStringList& list) const;
  std::u16string GetHistoryChars(int count) const { return typedHistory.Last(count); }
  bool PopupAtCursor();  // true when it was answered
  bool SelectWordAtXY(TQXPoint point, bool extend);
  Document* ViewRTFData() const { return viewRTFData_ == Memo()->ForeignRTFData() ? viewRTFData_ : nullptr; }
  void SetViewRTFData(Document* document);  // shows one that somebody else owns, and leaves its cursor alone
  TQXRTFSectionProps* CurrentSection() const { return currentSection_; }  // that a dialog is opened for

  // ---- From a point of the window to the text (points.cpp) ----

  int CalcMousePageAtXY(TQXPoint point, bool useMargins = false);  // fills mousePlace; returns the page
  bool CPMoveTo(TQXPoint point, bool dontLeaveDataBlock = false);
  bool CPMoveTo(PagePoint twips, bool dontLeaveDataBlock);
  std::optional<TQXRect> GetTextScreenRect(TParagraph* par, int pos, bool charOffset = true);
  FormattedPoint ScreenToRTFPage(TQXPoint point, bool ignoreX);
  PositionHit GetLineFromXY(TQXPoint point);  // also beside a page
  TQXTextObj* GetObjectFromXY(TQXPoint point);
  PageAndParagraph GetPageXYfromXY(TQXPoint point);
  TParagraph* GetPar(int index);
  TParagraph* TopVisiblePar();

  // ---- Steps that descendants may replace (editor_input.cpp, words.cpp) ----

  void DoEngineNotification(EngineMessage& code, EngineParam param) override;
  void DoUpdateEditState() override;
  void DoUpdateUndoState() override;
  void RefreshPreview() override;
  virtual void DoUpdateEditStateEx(bool selectionMarked, bool clipboardNotEmpty,
                                   TQXSelectionContents contents);
  virtual void DoPaintDesktopBackground(TCanvas& canvas, const TQXRect& rect);
  virtual void PaintPageHint(TCanvas& canvas);
  virtual void DoAfterCompleteWord(char16_t& lastChar);
  virtual void DoQueryDrag(bool& allow, TQXPoint point);
  virtual void ProcessScrollEvent(bool horizontal, ScrollCode code, int position);
  virtual void ProcessClick(PagePoint twips);
  virtual void ProcessDblClick(PagePoint twips, DoubleClickMode mode);
  virtual void DoClick(PagePoint twips, bool& ignore);
  virtual void DoClickPage(int page);
  virtual bool DoClickPageHover(const TQXPageHoverRects& link);
  virtual void DoHyperlinkEvent(std::u16string_view text, std::u16string_view url, TQXTextObj* link);
  virtual void DoMouseDownWord(TextPlace place, WordUnderMouse& word);   // the caller fills in its mouse
  virtual std::u16string GetHotTextAt(TextPlace place);                  // an address that is no hyperlink
  virtual bool BeforePaint() { return true; }                            // false paints nothing
  virtual TQXCustomRtfEdit* AttachedEditBox() const { return nullptr; }  // whose pages a preview shows
  virtual bool IsPreview() const { return false; }

  InputSettings input;
  InputEvents inputEvents;
  MousePlace mousePlace;
  TypedHistory typedHistory;
  uint32_t lastKeyTime = 0;  // by the window's clock; also set by presses of the mouse

 protected:
  explicit EditorInput(TComponent* owner);
  ~EditorInput() override;
  void DetachPreviews();

 private:
  friend class EditorWindow;
  friend class Keyboard;
  friend class TQXPreview;

  EditorWindow* Shown();
  DesktopPainter& Desktop();
  void InvalidatePreviewsLater();

  std::unique_ptr<DesktopPainter> desktop_;  // made on first use
  TCanvas* paintCanvas_ = nullptr;
  TBorderStyle borderStyle_ = bsNone;
  std::vector<TQXPreview*> previews_;
  Document* viewRTFData_ = nullptr;
  TQXRTFSectionProps* currentSection_ = nullptr;
};

}  // namespace vexa
