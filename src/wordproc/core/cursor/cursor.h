// The one cursor of a document: the block that is worked on, the caret, the selection and a stack of markers.
// It moves, selects, deletes and applies attributes, and tells the document's engines of it.
//
// A selection runs from its anchor to its reach, which may lie before the anchor; "start" and "end" always
// mean text order. Paragraphs wholly inside it carry paprIsSelected. A selection of cells is the cells that
// carry paprCellIsSelected; ParBlockCount counts them, and anchor and reach span them.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "wordproc/core/basics/edit_options.h"
#include "wordproc/core/cursor/cursor_types.h"
#include "wordproc/core/fwd.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

class EngineLink;
class TQXCurrentWritingmodeAttrInterface;
class TQXCursorCharAttrInterface;
class TQXSelectedTextAttrInterface;
class TQXTAttrEmulator;
struct TQXTextStyleApplyRec;
enum TProtectPropFlag : uint8_t;

class TQXRTFDataCursor {
 public:
  explicit TQXRTFDataCursor(TQXRTFDataCollectionBase& owner);
  ~TQXRTFDataCursor();
  TQXRTFDataCursor(const TQXRTFDataCursor&) = delete;
  TQXRTFDataCursor& operator=(const TQXRTFDataCursor&) = delete;

  CursorSwitches switches;
  CursorHotRange hot;
  CursorMouseTargets mouse;
  CursorFieldPlaces fields;
  HostTraces host;
  std::vector<TQXNeedRepaintParLin> needRepaintParLin;

  // ---- Document, block and engine (cursor.cpp)

  TQXRTFDataCollectionBase& DataCollection() const { return owner_; }
  TQXRTFProps* RTFProps() const;
  TQXRTFDataBlock* RTFData() const { return block_; }
  // Drops the selection and puts the caret at the block's start, unless it is in the block. The document's
  // BeforeEditRTFBlock may refuse.
  void SetRTFData(TQXRTFDataBlock* block);
  TParagraph* FirstPar() const;                      // none is made for an empty block
  void SetFirstPar(TParagraph* par);                 // activates the block that starts with it
  TParagraph* LastPar() const;                       // the very last, however deep it lies
  EngineLink* RTFEngine() const { return engine_; }  // the one that shows the caret
  void SetRTFEngine(EngineLink* engine);
  // The engine's options; without one none is set.
  bool EngineHas(TQXEditOption option) const;
  bool EngineHas(TQXEditOptionEx option) const;
  bool EngineHas(TQXEditOptionEx2 option) const;
  bool EngineHas(TProtectPropFlag option) const;
  bool RecordsUndo() const;              // the engine or the block asks for it
  bool ProtectionIsOn() const;           // the engine protects something
  int NextHotId();                       // forgets the hot range
  void DisableForms() { ++formsLock_; }  // MoveTo no longer leads from edit field to edit field
  void EnableForms();

  // ---- The caret (position.cpp). The setters of this section, but for SetPosition, check and announce
  // nothing.

  TextPlace Place() const { return caret_; }
  TParagraph* ActiveParagraph() const { return caret_.par; }
  int ActivePosInPar() const { return caret_.pos; }
  void SetPlace(TextPlace place) { caret_ = place; }
  void SetActiveParagraph(TParagraph* par) { caret_.par = par; }
  void SetActivePosInPar(int pos) { caret_.pos = pos; }
  int Position() const;  // in the block; -1 without one
  void SetPosition(int position);
  int ActiveLine() const;
  void SetActiveLine(int line);
  int CursorPos() const;  // the column in the line
  void SetCursorPos(int column);
  int CursorPosX() const;  // device units from the start of the line
  void SetCursorPosX(int x);
  char16_t Char() const;  // 13 at the paragraph's end, 0 without paragraph
  void SetChar(char16_t c);
  bool IsSpace() const;
  bool IsWordDelimiter() const;
  TParagraph* InsideReportGroup() const;

  // ---- Text objects (position.cpp)

  TQXTextObj* ObjAtCP() const;
  void SetObjAtCP(TQXTextObj* object);
  TQXTextObj* ObjBeforeCP() const;
  void SetObjBeforeCP(TQXTextObj* object);
  TQXTextObj* ObjStartSelection() const;
  TQXTextObj* ObjEndSelection() const;
  TQXTextObj* ObjBeforeSelection() const;
  TQXTextObj* ObjAfterSelection() const;
  // These move the caret to the object that they return.
  TQXTextObj* NextObjAtCP();
  TQXTextObj* PrevObjAtCP();
  TQXTextObj* EndTagOfObjAtCP();  // on success a marker of the old place stays on the stack

  // ---- Markers, numbered from 1 (markers.cpp)

  int DropMarker();
  int DropMarkerAt(TParagraph* par, int pos);
  int DropMarkerAtSelStart();  // 0 without a selection
  int DropMarkerAtSelEnd();
  bool GotoMarker(int marker) { return GotoMarker(false, marker); }
  bool GotoMarker(bool collect, int marker);  // -1 is the last one
  void CollectMarker(int marker);             // removes it and all after it
  void CollectAllMarker() { markers_.clear(); }
  int DropMarkerPosition(int marker) const;      // -1 when it is not in the active block
  void MoveMarker(int marker, TextPlace place);  // within its block
  const std::vector<TQXDroppedTextMarkers>& TextMarkers() const { return markers_; }

  // ---- What the model tells its cursor (markers.cpp)

  // After a change of text. Markers follow their characters, and paprHasDroppedMarker is kept right. The
  // caret and the selection are for the editing operation to place: they are only kept inside their
  // paragraphs, unless host.textLeads.
  void TextInserted(TParagraph& par, int pos, int count);
  void TextErased(TParagraph& par, int pos, int count);
  // The tail of a paragraph, from the offset on, now stands at the other place: a split or a join.
  void TailMoved(TParagraph& from, int pos, TParagraph& to, int toPos);
  void TextReplaced(TParagraph& par);  // in any other way: every place is cut to the new length
  // Runs a change of the text. Markers, caret and selection then stand where newOffset puts their old
  // offsets.
  void RewriteText(TParagraph& par, const std::function<void()>& change,
                   const std::function<int(int)>& newOffset);
  // Before a paragraph is unlinked for good, with or without its children. Caret and markers in it go to the
  // text after it, else before it; a selection that ends in it is dropped.
  void ParagraphLeaves(TParagraph& par, bool withChildren = true);
  // These are called by destructors, and touch no neighbour. What still points at the dying one is cleared.
  void ParagraphDies(const TParagraph& par);
  void TextObjectDies(const TQXTextObj& object);
  void BlockCleared(const TQXRTFDataBlock& block);  // before all its paragraphs go
  void BlockDies(const TQXRTFDataBlock& block);

  // ---- Moving (movement.cpp, line_moves.cpp, form_moves.cpp)

  // Every checked move ends here. False when it was refused.
  bool MoveTo(TParagraph* par, int pos, CursorMove how = {});
  bool MoveTo(TextPlace place, CursorMove how = {}) { return MoveTo(place.par, place.pos, how); }
  bool MoveTo(const TQXTextObj* object, ObjectMove how = {});
  bool MoveNext(int count = 1, bool skipHidden = false);
  bool MoveBack(int count = 1, bool skipHidden = false);
  bool MoveDownPar();
  bool MoveUpPar();
  bool MoveDownLine();
  bool MoveUpLine();
  // Raw steps: no checks, no messages, and tables and rows are not skipped. False at the end of the text.
  bool CPMoveNext() { return CPMoveStep(false, caret_); }
  bool CPMoveBack() { return CPMoveStep(true, caret_); }
  static bool CPMoveStep(bool back, TextPlace& place);
  static bool MoveDownPar(TextPlace& place);
  static bool MoveUpPar(TextPlace& place);

  // ---- What is selected (selection.cpp)

  bool IsSelected(bool ignoreNullLength = false) const;
  bool IsTextSelected(const TParagraph* par, int pos) const;
  bool InsideSelection(bool orAtEnd = false) const;
  TextPlace GetBlockStart() const;  // the table, for text that starts with one
  TextPlace GetBlockEnd() const;
  TextSpan Selection() const;                   // the two ends as they are, in text order
  std::vector<TextSpan> SelectedSpans() const;  // that one, or one for each selected cell
  int SelStart() const;
  int SelLength() const;
  struct PosLen {
    int pos = 0;
    int len = 0;
  };
  std::optional<PosLen> GetSelPosLen() const;
  TQXSelectionContents SelectionContents() const;
  TQXTextObj* SelectedObject() const;
  int ParBlockCount() const { return cellCount_; }
  void SetParBlockCount(int count) { cellCount_ = count; }
  bool HasFieldSelection() const { return hasFieldSelection_; }
  void SetHasFieldSelection(bool value) { hasFieldSelection_ = value; }
  TQXRTFDataCursorSelectMode LastSelectMode() const { return lastSelectMode_; }
  void SetLastSelectMode(TQXRTFDataCursorSelectMode mode) { lastSelectMode_ = mode; }

  // The raw ends: S is the anchor, E the reach.
  TextPlace BlockS() const { return anchor_; }
  TextPlace BlockE() const { return reach_; }
  bool BlockReverse() const { return reversed_; }
  void SetBlockS(TextPlace place) { anchor_ = place; }
  void SetBlockE(TextPlace place) { reach_ = place; }
  void SetBlockReverse(bool reversed) { reversed_ = reversed; }
  // The same as line and column.
  int BlockSLin() const;
  int BlockELin() const;
  int BlockSCp() const;
  int BlockECp() const;
  void SetBlockSLin(int line);
  void SetBlockELin(int line);
  void SetBlockSCp(int column);
  void SetBlockECp(int column);

  // ---- Selecting (selection.cpp, cell_selection.cpp, selection_growth.cpp, word_selection.cpp)

  bool HideSelection();                            // removes it; true when there was one
  bool SelectText() const { return selectText_; }  // moves extend the selection
  void SetSelectText(bool on);
  bool LockSelection() const { return lockSelection_; }
  void SetLockSelection(bool locked);
  bool SelectFromHere(TParagraph* par, int pos);  // sets the anchor; true when there was a selection
  bool SelectToHere(TParagraph* par, int pos, SelectionGrowth how = {});
  bool SelectToHere(const TQXTextObj* object, bool mouseMove = false);
  void SpeedSelectFromTo(TParagraph* fromPar, int fromPos, TParagraph* toPar,
                         int toPos);  // unchecked, unmarked
  void SelectAll(TQXRTFDataBlock* block);
  bool SetSelPosLen(int pos, int len);
  // With extendSelection, a selected word grows to its sentence, that to its paragraph and that to its cell.
  bool SelectWord(TParagraph* par, int pos, bool extendSelection = false);
  void SelectParagraph(TParagraph* par = nullptr);
  void SelectLine();
  bool SelectThisField();
  bool SelectMarker(int fromMarker, int toMarker);
  bool SelectMarkerStartLen(int fromMarker, int length);
  void SetSelectedObject(TQXTextObj* object);
  void SelectionExtend(int count);
  void SelectionShiftStart(int count);
  bool SelectThisCell(bool addToSelection = false);
  bool SelectThisRow(bool addToSelection = false, TParagraph* cell = nullptr);
  bool SelectThisColumn(bool addToSelection = false, TParagraph* cell = nullptr);
  bool SelectThisTable();
  bool SelectRow(TParagraph* par, CellMarking how = {});  // these two send no message
  bool SelectCell(TParagraph* par, CellMarking how = {});

  // ---- Reading the selection (selection_walk.cpp)

  // Walks the span, or without one the selection.
  void CallForSelectedText(const SelectionVisitor& visitor, TextSpan span = {}) const;
  std::u16string GetSelText() const;   // a CR for every paragraph, table and row; "-" for an en dash
  std::u16string GetSelTextW() const;  // a CR for paragraphs of text only; without object characters
  std::vector<TParagraph*> GetSelectedCells(SelectedCellsFilter filter = {}) const;

  // ---- Deleting (deletion.cpp)

  ClearedText ClearTextInbetween(TParagraph* startPar, int startPos, TParagraph* endPar, int endPos,
                                 TextClearing how = {});
  ClearedText ClearSelection(SelectionClearing how = {});
  bool IsSelectionProtected() const;
  ParagraphPtr GetSelectedParTree();  // cuts the paragraphs out; rows come in a table. Records no undo

  // ---- Attributes (attribute_changes.cpp)

  TQXTAttrEmulator& CPAttr() const { return *emulator_; }
  TQXCursorCharAttrInterface& CurrentCharAttr() const { return *currentPar_; }
  TQXSelectedTextAttrInterface& SelectedTextAttr() const { return *selectedText_; }
  TQXCurrentWritingmodeAttrInterface& WritingTextAttr() const { return *writingText_; }
  TQXSelectedTextAttrInterface& CurrAttribute() const;  // of the selection, or without one for typing
  // Plays the changes on the span, or without one on the selection, as one undo step.
  void ApplyChangesRec(std::span<const TQXTextStyleApplyRec> changes, TextSpan span = {},
                       ChangeTargets targets = {});
  // Takes the attributes for typing from the text at the caret. tsTRUE keeps them until a call with tsFALSE.
  void GetCharAttr(TThreeState lock = {});
  void LockGetCharAttr(bool lockAtCurrPos);  // GetCharAttr changes nothing while the caret stays here
  // Called before a program adds something at the end of the text, where the caret stands: it gets the look
  // of the last words that are printed, unless a host has chosen one, and the line height of their paragraph.
  // Paragraphs that are hidden, empty or hold only blanks are passed over.
  void GoOnFromLastWords();
  // Called when the caret has come to a new paragraph from one with the ground `before`. If the new one has
  // another ground, what is typed there does not keep the colour of the words on the old one.
  void LeaveGround(Colour before);
  // What is typed from now on looks like `text`, until the document's text goes or a host chooses another
  // look. With takesItsPlace, it is typed in place of text with that look.
  void TypeLike(const TQXCharAttr& text, bool takesItsPlace = false);
  void TypeLikeSelection();    // for what is typed in place of the selection
  bool TypesLikeText() const;  // the look for typing comes from the text beside the caret

  // ---- Searching

  TQXTextFinder& Finder() const { return *finder_; }
  bool Find(std::u16string_view text, bool findNext, bool moveToEnd);

 private:
  friend class RangeDeletion;
  friend class SelectionStretch;
  friend class TQXTextFinder;

  // How a drag of the mouse began and where it was last, before both were snapped to words.
  struct WordSnap {
    TextPlace origin;
    bool backAtOrigin = false;
    TextPlace lastReach;
  };

  static constexpr TParProp kSelectionMarks{paprIsSelected, paprCellIsSelected};

  TextPlace MarkerPlace(int marker) const;
  std::array<TextPlace*, 14> OwnPlaces();
  template <class Change>
  void ChangePlacesIn(TParagraph& par, Change change);
  void KeepInside(const TParagraph& par);

  TQXTextObj* StepToObject(bool back);
  TQXTextObj* OpenFieldAt(TextPlace place) const;
  bool Arrive(TextPlace target, CursorMove how);
  void AnnounceCaret();
  bool FinishMove(TextPlace target);
  bool StepForward(TextPlace& place);
  bool StepBack(TextPlace& place);
  bool MoveByCharacters(int count, bool back, bool skipHidden);
  bool MoveByLine(bool up);
  bool LeadToEditField(TextPlace& target);
  bool EnterEditField(TQXTextObj* from, TQXTextObj& to);
  bool MayChangeFocus(TQXTextObj* from, TQXTextObj* to);

  void Anchor(TextPlace place);
  void DropSelectionEnds();
  void SelectionChanged();
  void MarkSelected(TParagraph& par);
  void MarkCell(TParagraph& cell, bool selected);
  void UnmarkAll();
  bool SelectBetween(TextPlace from, TextPlace to, SelectionGrowth how);
  bool SelectFromMarker(TextPlace from, TextPlace to);
  void SelectWithin(TParagraph& par, int from, int to, TQXRTFDataCursorSelectMode mode);
  TParagraph* StartCellSelection(bool addToSelection, TParagraph* given);
  void AddCellToSelection(TParagraph& cell);
  void SpanMarkedCells(bool wholeRows);
  TParagraph* TableOfSelectedCells() const;

  bool FormForbidsDeletion(TextSpan span) const;
  bool HoldsProtectedText(TextSpan span) const;
  bool IsKeptStructure(const TQXTextObj* object) const;
  ClearedText ClearSpan(TextSpan span, TextClearing how);
  ClearedText ClearSelectedText(TextClearing how, bool moveCaret);
  ClearedText ClearSelectedCells(TParagraph& table, TextClearing how);
  ClearedText ReplaceSelectedCells(TParagraph& table, TextClearing how);
  uint32_t AttrForTyping(TextPlace place) const;

  TQXRTFDataCollectionBase& owner_;
  TQXRTFDataBlock* block_ = nullptr;
  EngineLink* engine_ = nullptr;
  TextPlace caret_;
  std::vector<TQXDroppedTextMarkers> markers_;

  TextPlace anchor_;
  TextPlace reach_;
  bool reversed_ = false;
  int cellCount_ = 0;
  bool selectText_ = false;
  bool lockSelection_ = false;
  bool hasFieldSelection_ = false;
  bool mayHaveMarks_ = false;  // spares the walk over the block that removes them
  TQXRTFDataCursorSelectMode lastSelectMode_ = qxSelectUnknown;
  TQXTextObj* assignedObject_ = nullptr;
  WordSnap snap_;

  int lastCPMove_ = 0;  // characters of the last move, negative for backwards
  int formsLock_ = 0;
  bool lastInReport_ = false;

  bool getCharAttrLock_ = false;
  TextPlace lockedCharAttrPlace_;

  std::unique_ptr<TQXCursorCharAttrInterface> currentPar_;
  std::unique_ptr<TQXSelectedTextAttrInterface> selectedText_;
  std::unique_ptr<TQXCurrentWritingmodeAttrInterface> writingText_;
  std::unique_ptr<TQXTAttrEmulator> emulator_;
  std::unique_ptr<TQXTextFinder> finder_;
};

}  // namespace vexa
