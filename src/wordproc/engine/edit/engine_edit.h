// The engine that shows a document in a window and edits it: the paint pages on their desktop, zoom and
// scrolling, hit tests, moves of the cursor, typing and deleting.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "wordproc/engine/base/engine_basis.h"
#include "wordproc/engine/edit/edit_types.h"
#include "wordproc/engine/edit/paint_pages.h"

namespace vexa {

class TQXTextObjectClasses;
struct DesktopView;

enum TQXRTFEngineMode : uint8_t {
  qxSinglePageOnly,
  qxSinglePageCanBeEmpty,
  qxNoBlockMarking,
  qxNoVScroll,
  qxNoHScroll,
};
using TQXRTFEngineModes = Set<TQXRTFEngineMode>;

enum TQXRTFEnginePaintStateFlag : uint8_t {
  qxLocked,
  qxLockReformat,
  qxLockPaint,
  qxNotInitialized,
  qxNotReordered,
  qxNeedRefresh,
};
using TQXRTFEnginePaintState = Set<TQXRTFEnginePaintStateFlag>;

struct EngineColors {
  Colour paperColor = kWindowColour;
  Colour textColor = 0;  // of text without a colour of its own
  Colour borderColor = kNoColour;
  Colour highLightTextColor = 0;  // the selection
  Colour highLightColor = 0xF2BFB7;
  int highLightCellShading = 60;  // percent
};

// Where a place in the text is shown.
struct PagePlace {
  int paintPage = -1;
  int rtfPageNr = -1;                     // of the displayed block, from 0
  TQXRTFDataBlock* layerBlock = nullptr;  // the header, footer, footnote or text box that holds the place
  int layerPageNr = 0;                    // the page of that block
  TQXPoint layerOffset;                   // of its frame, in pixels of the formatted page
};

// Which rectangle of a place in the text is wanted.
struct TextRectOptions {
  bool charOffset = true;     // that of the character, else that of its line
  int lineNr = -1;            // on the formatted page; looked up when negative
  int pageNr = -1;            // the paint page; looked up when negative
  bool favourizeEnd = false;  // a place between two lines belongs to the upper one
};

class TQXRTFEngineEdit : public TQXRTFEngineBasis {
 public:
  explicit TQXRTFEngineEdit(TQXCustomRTFControl* editBox = nullptr);
  ~TQXRTFEngineEdit() override;

  // ---- The document and its layout ----

  void RemoveRTFData() override;
  // Also has the paint pages of all engines of the document made anew.
  void ReformatAll(const ReformatOptions& options = {}) override;
  int Resizing();  // percent by which all fonts are scaled
  void SetResizing(int percent);
  bool UseANSITextAttr() const { return useANSITextAttr_; }  // all text inherits from the document's defaults
  void SetUseANSITextAttr(bool use);
  // Of the layout that is being measured or painted.
  int CurrentXPixelsPerInch();
  int CurrentYPixelsPerInch();
  void SetCurrentPixelsPerInch(int x, int y) { currentResolution_ = {x, y}; }

  // A page number as the section or the field's instruction wants it: 4, iv, D, "- 4 -".
  virtual std::u16string GetPageNumberText(int number, const TQXTextObj& textObject, int sectionID);
  void MarkAutoHyperlinks(TParagraph& par);  // flags the characters of web addresses
  virtual int UpdateCodePage() { return codePage; }

  // ---- Paint pages. An index out of range gives 0 or nothing. ----

  virtual int InitializePaintPages() { return 0; }  // from the formatted pages; returns their number
  virtual int ReorderPaintPages();                  // puts them on the desktop; returns its height
  void ClearPaintPages();
  std::vector<TQXRTFEnginePaintPages>& PaintPages() { return paintPages_; }
  int PaintPageCount() const { return static_cast<int>(paintPages_.size()); }
  const TQXRTFEnginePaintPages* PaintPage(int index) const;
  TQXVirtPage* GetPaintPage(int index) const;  // the page of the displayed block that it shows
  int GetPaintPageLeft(int index) const;
  int GetPaintPageWidth(int index) const;
  int GetPaintPageHeight(int index) const;
  TQXSize GetPaintPageWH(int index) const;  // twips
  int GetPaintPageTextHeight(int index) const;
  int GetPaintPageTopMargin(int index) const;
  int GetPaintPageBottomMargin(int index) const;
  // For these three an index behind the end means the last page.
  int GetPaintPageTop(int index) const;
  TQXVirtPage* GetPaintPageRTFPage(int index);  // of the body
  TParagraph* GetPaintPageStartPar(int index);
  int PageTextHeightPix();  // of the current page

  int PaintPageOfRTFPage(int rtfPageNr) const;  // from 0; -1 when none shows it
  PagePlace GetPageWithParEx(TParagraph* par, int pos);
  // In pixels of the window.
  virtual std::optional<TQXRect> GetTextScreenRect(TParagraph* par, int pos, const TextRectOptions& = {});
  virtual bool ShowCursor() { return false; }

  // ---- Desktop and scrolling, in pixels ----

  int DeskWidth() const { return deskSize_.cx; }
  int DeskHeight() const { return deskSize_.cy; }
  int PaintPagesHeight() const { return paintPagesHeight_; }  // at 100 %
  int Zooming() const { return zooming_; }                    // percent; automatic zooms leave it alone
  void SetZooming(int percent) { zooming_ = percent < 1 ? 1 : percent; }
  void SetMonitorDPI(int x, int y) override;
  bool DualPageViewAlternate() const { return ViewOptionsEx().Has(qxDualPageViewStartsLeft); }
  void SetDualPageViewAlternate(bool startsLeft);

  int LeftOffset() const { return scroll_.x; }
  int TopOffset() const { return scroll_.y; }
  virtual void SetLeftOffset(int value);
  virtual void SetTopOffset(int value);
  bool ScrolledOut() const { return scrolledOut_; }  // the last SetTopOffset asked for more than there is
  int ScrollPosition() const;                        // the top offset at 100 %
  void SetScrollPosition(int value);

  int PageNumber() const;  // the paint page in the window; -1 when there is none
  void SetPageNumber(int index);
  bool SinglePageMode() const { return singlePageMode_; }
  void SetSinglePageMode(bool single);
  int SelectedPage() const { return selectedPage_; }
  void SetSelectedPage(int index);
  void SetViewPage(int index);  // scrolls to it

  void BroadcastEvent(EngineMessage message, EngineParam param = {});  // to OnBroadcastMsg

  // The list is tried by rising order, and within one order the newest first.
  TQXRTFExternPageRef* ExternPageRefAdd(TQXRTFExternPageRefMode mode, int pageNrX, int order,
                                        TObject* externPageRef, TObject* watermarkRef);
  void ExternPageRefDelete(const TQXRTFExternPageRef* reference);
  void ExternPageRefClear();

  // ---- From a point to the text (hit_test.cpp) ----

  PagePoint GetPageAtXY(TQXPoint window, PageSearch search = {}) const;  // twips
  TQXMouseMarginArea MarginAreaAt(PagePoint twips);
  FormattedPoint GetRTFPageAtXY(TQXPoint window, bool ignoreX = false) const;
  TextPlace GetParAtXY(TQXPoint window, bool findNextPage) const;  // in the displayed block
  virtual PositionHit GetRTFPositionAtXY(PagePoint at, bool xyAsTwips, TQXRTFPositionAtXYModes modes = {});

  // ---- From the text to a point (text_points.cpp) ----

  int GetPageWithPar(TParagraph* par, int pos) { return GetPageWithParEx(par, pos).paintPage; }
  int GetPageWithSelectionStart();
  int GetPageWithSelectionEnd();
  PagePoint GetXYPositionAtRTF(TextPlace place, TQXGetXYPositionAtRTFModes mode = {});  // desktop pixels
  PagePoint GetXYPositionAtRTFTW(TextPlace place, bool includeMargins);                 // twips
  std::optional<TQXPoint> GetXYOfRTFPage(const TQXRTFDataBlock* block, int rtfPageNr) const;
  // Where the frame that shows a block lies on a formatted page.
  std::optional<TQXPoint> RTFDataOffset(int rtfPageNr, const TQXRTFDataBlock* block) const;
  void SetRTFDataOffset(int rtfPageNr, const TQXRTFDataBlock* block, TQXPoint offset);
  TQXRTFDataBlock* GetRTFBlockOnPaintPage(TQXPagePropertyKind kind, int paintPage) const;
  TextPlace GetFirstParOnPage(int paintPage) const;
  TextPlace GetLastParOnPage(int paintPage) const;
  bool RTFDataIsVisible(const TQXRTFDataBlock* block) override;

  // ---- Moving the cursor (moves.cpp). With mark the selection follows. ----

  bool c_move(TQXMoveMode mode, bool mark);
  bool c_pos(TQXPoint window, bool mark);

  // ---- Typing and deleting (typing.cpp, paragraph_breaks.cpp, deleting.cpp) ----

  // One undo step. With handlePaint the layout is mended, or asked for when that is not enough. A code page
  // gives the text its character set. False when the input was dropped.
  bool InputString(std::u16string_view text, bool handlePaint = true, int textCodePage = 0);
  virtual bool InsertWideString(std::u16string_view text, bool handlePaint = true);  // knows no commands
  bool DeleteOne(bool& needFullReformat);  // the selection, or what follows the caret
  bool DeleteLast();                       // the character before the caret, and no more than that
  void DeletePage(int paintPage);
  void ParagraphDies(TParagraph* par) override;

  // ---- Other edits and queries (footnote_input.cpp, joining_tables.cpp, selection_summary.cpp,
  // spelling.cpp) ----

  TQXTextObj* InputFootnote(std::u16string_view initText, TQXInputFootnoteModes mode);  // only in the body
  int CombineAdjacentTables(TParagraph* startPar, bool onlyThis);  // returns the number of joins
  int CreateMergeCells(TParagraph* startPar);                      // returns that of the tables changed
  bool Selected();
  std::optional<TQXBlockAttribute> GetBlockAttr();
  std::u16string GetNumberText(const TParagraph& par) const;
  bool SpellcheckPar(TParagraph* par, bool checkAll,
                     bool dontModify) override;  // true when a word was replaced
  void CompleteSpellCheck();                     // of the word that was being typed

  // ---- Settings ----

  TypingState typing;
  PointerState pointer;
  TQXTextObjTypes spellIgnoredForObj;  // the text between such pairs is not checked
  bool dontUseQXSpell = false;

  DesktopSettings desktop;
  EngineColors colors;
  TQXRTFEngineModes engineModes;
  TQXRTFEnginePaintState paintState;
  TQXTextObjectClasses* textObjectClasses = nullptr;  // the host's
  std::vector<std::unique_ptr<TQXRTFExternPageRef>> externPageRefs;
  int lastSetPageNumber = 0;
  int hooverPage = -1;
  bool switchPathFocusIfNeeded = false;  // a place on a page of another editor moves the focus there
  // Left by InitializePaintPages, in pixels of the formatted pages: the widest text, and all text heights.
  TQXSize textSize;
  // Left by the painting of the desktop: the paint pages that were seen.
  int viewPage = 0, viewPageFirst = 0, viewPageLast = 0;
  int lastBodyPaintPage = 0;  // where the search for a header, footer or text box starts

  // ---- Events ----

  std::function<void(EngineMessage& message, EngineParam param)> OnBroadcastMsg;
  // The handler may take the objects over and leave null pointers.
  std::function<void(TObject*& externPageRef, TObject*& watermarkRef)> BeforeDestroyPaintPage;
  std::function<void(bool horzScroll, bool& ignore)> OnChangeScrollPosition;
  std::function<void()> OnChangeZooming;
  TQXEditFieldCheckInputString InternOnEditFieldCheckInputString, OnEditFieldCheckInputString;
  std::function<void(TQXTextObj& object, bool& mayDelete)> OnTextObjectDelete;
  TSpellCheckWordEvent OnSpellCheckWord, ThirdPartyOnSpellCheckWord;
  std::function<void(TQXTextObj& textObject, int rtfPageNr, int paintPageNr, int& printedPageNr)>
      OnCalcPageNr;

 protected:
  TQXPoint currentResolution_;  // 0: that of the document's properties
  TQXPoint caretPoint_;         // where the caret was last seen in the window
  int pagingOff_ = 0;           // pixels that steps by pages have scrolled without finding text
  bool inMoveCursor_ = false;

  // What the painter knows of the desktop. The points are in device units.
  virtual TQXPaintSizerRects SizerAt(int /*paintPage*/, TQXPoint) { return qxSizeNone; }
  virtual TQXTextObj* DesktopImageAt(TQXPoint) { return nullptr; }

 private:
  friend class HitTest;
  friend class CursorMover;
  friend class Typist;

  void ReleaseExternPages(const TQXRTFExternPageRef& reference);
  void FreePaintPages();
  TQXRTFEnginePaintPages PaintPageOrBlank(int index) const;
  DesktopView ViewOfDesktop();
  void ScrollTo(bool horizontal, int value);
  bool IsInWindow(int index) const;
  PagePlace PlaceInDisplayedText(TParagraph* par, int pos);
  PagePlace PlaceInLayer(TParagraph& par, int pos);

  std::vector<TQXRTFEnginePaintPages> paintPages_;
  TParagraph* lastTypedPar_ = nullptr;
  bool hasSkippedSpellchecks_ = false;
  TQXSize deskSize_;
  TQXPoint scroll_;
  int paintPagesHeight_ = 0;
  int zooming_ = 100;
  int resizing_ = 100;  // while there is no document
  int selectedPage_ = -1;
  bool singlePageMode_ = false;
  bool useANSITextAttr_ = true;
  bool scrolledOut_ = false;
  bool inReorderPaintPages_ = false;
};

}  // namespace vexa
