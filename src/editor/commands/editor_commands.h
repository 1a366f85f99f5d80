// The editor's link for commands on running text: moves of the cursor, coordinates, the text at the cursor,
// counting, undo, spelling, highlighters, search and replace, and linked editors. None of them changes the
// text of an editor that is read-only.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "editor/commands/command_types.h"
#include "editor/view/editor_view.h"

namespace vexa {

class TQXEditBoxLink;

// What the mouse handlers and the update requests share about scrolling by itself.
struct AutoScrollState {
  int speed = 0;
  bool active = false;
  int startMiddleButtonX = 0, startMiddleButtonY = 0;
  bool byMiddleButton = false;
};

// The word that CPWord read last, in the cursor's paragraph.
struct CursorWord {
  int foundPos = 0, foundLen = 0;
  bool spaceAtFoundPos = false;  // a delimiter stands before it
  bool modified = false;
  bool inAfterCompleteWordEvent = false;  // meanwhile the word ends at the cursor
};

class EditorCommands : public EditorView {
 public:
  // ---- Moves (moves.cpp) ----

  bool MovePosition(TQXMoveMode how, bool doSelection = false);  // in a form, only within edit fields
  bool LeaveClosedMarginText();  // true when the cursor was in a header or footer that may not be entered
  virtual bool CPMoveToItem(TQXMoveItemMode mode, bool previous = false);
  TextPosition GetPosition();
  void SetPosition(TextPosition to);  // by its position; when that is 0, by its line or paragraph

  int ActivePosInPar() const { return TextCursor()->ActivePosInPar(); }
  void SetActivePosInPar(int pos) { TextCursor()->MoveTo(ActiveParagraph(), pos); }
  int ActiveLineStart();
  int ActiveLineLen();

  // The link for fields gives these their meaning. They return the name of the field that they entered.
  virtual std::u16string MoveToNextField(bool /*fromStart*/) { return {}; }
  virtual std::u16string MoveToPreviousField(bool /*fromEnd*/) { return {}; }

  // ---- Scrolling (auto_scroll.cpp) ----

  void ScrollToPosition(int position, TQXPoint window);
  // For a pointer at a place of the window. True while they make the view scroll.
  virtual bool CheckAutoScroll(TQXPoint window);
  virtual bool DoMiddleButtonAutoScroll(TQXPoint window);

  // ---- Coordinates (coordinates.cpp), in pixels of the window. Nothing, or -1, where no page shows it. ----

  std::optional<TQXPoint> GetParXYBaselineScreen(TParagraph* par, int pos);
  std::optional<TQXPoint> GetObjXYBottomlineScreen(const TQXTextObj* object, bool rightPos);
  int CPXPos();
  int CPYPos();
  std::optional<TQXPoint> GetCPXYPoint();                 // on the screen
  TQXPoint GetPointFromParLin(TParagraph* par, int pos);  // (0, 0) for none
  TQXRect SelRect();                                      // empty without a selection
  std::optional<FoundImage> GetImageAtXY(TQXPoint window);
  int GetXPositionTw();  // twips from the page's left margin
  int GetYPositionTw();  // twips from its top edge
  int TextWidth(int resolution);
  int TextHeight(int resolution);
  virtual void ScrollLinePos(TParagraph* par, int pos, bool limitScrolling);

  // ---- The text at the cursor (at_cursor.cpp) ----

  TParagraph* InsertPar();  // an empty one between the text before the cursor and that behind it
  std::u16string CPPar();
  void SetCPPar(std::u16string_view text);
  std::u16string CPLine();
  void SetCPLine(std::u16string_view text);
  std::u16string CPWord();
  void SetCPWord(std::u16string_view text);
  TQXTextObj* CPObj() const { return TextCursor()->ObjAtCP(); }
  TQXTextObj* SelectedObject() const { return TextCursor()->SelectedObject(); }
  void SetSelectedObject(TQXTextObj* object) { TextCursor()->SetSelectedObject(object); }

  // 13 outside the paragraph's text, 0 without a paragraph. Writing records no undo.
  char16_t GetCPCharPlusIndex(int index) const;
  void SetCPCharPlusIndex(int index, char16_t c);
  char16_t CPChar() const { return GetCPCharPlusIndex(0); }
  void SetCPChar(char16_t c) { SetCPCharPlusIndex(0, c); }
  char16_t CPPrevChar() const { return GetCPCharPlusIndex(-1); }
  void SetCPPrevChar(char16_t c) { SetCPCharPlusIndex(-1, c); }
  uint32_t CPCharAttr() const;  // at a paragraph's end, that of the next character
  void SetCPCharAttr(uint32_t word);

  // ---- Styles and attributes (text_attributes.cpp), of the selection or else of what is typed next ----

  TQXRTFStyleElement* SetParStyle(std::u16string_view name);  // made when missing; empty for none
  std::u16string ActiveStyleName();
  virtual void SetActiveStyleName(std::u16string_view name) { SetParStyle(name); }
  TQXTAttrEmulator& CPAttr() const { return TextCursor()->CPAttr(); }
  TQXCursorCharAttrInterface& CurrentCharAttr() const { return TextCursor()->CurrentCharAttr(); }
  TAttr Attr() const;  // for typing
  void SetAttr(const TAttr& value);
  void PushAttr() { attrStack_.push_back(RTFData()->DefaultAttr()->CharAttr()); }
  void PopAttr();                                    // drops what was pushed, and applies nothing
  std::string CopyAttr();                            // those for typing, as attribute text
  void PasteAttr(std::string_view attributes = {});  // empty: what CopyAttr returned last

  // ---- Counting (counting.cpp). Tables, rows and bands are no paragraphs here. ----

  int CountParagraphs();
  int CountLines();
  int CountWords();
  int CountPages();
  void EnumText(const TQXEnumTextCallback& callback, TQXEnumTextModes mode, bool allTexts);

  // ---- Undo (undo.cpp) ----

  bool Undo();  // both return whether the text has changed
  bool Redo();
  bool CanUndo() const { return RTFData()->CanUndo(); }
  bool CanRedo() const { return RTFData()->CanRedo(); }
  void UndoClear() { RTFData()->UndoClear(); }
  void StartUndolevel() { RTFData()->StartUndolevel(); }
  void EndUndolevel() { RTFData()->EndUndolevel(); }
  void NewUndolevel() { RTFData()->AlwaysNewUndolevel(); }
  void UndoBufferSaveTo(TQXTextStyle* style, TQXUndoType type, TQXUndoKind kind) {
    RTFData()->UndoBufferSaveTo(style, type, kind);
  }
  // All between the two is one step, for which the whole active text is kept. Calls nest.
  void UndoSaveState(TQXUndoKind kind);
  void UndoRestoreState();

  // ---- For a spell checker (spelling.cpp) ----

  virtual bool StartSpellCheck(TQXStartSpellcheckMode mode);  // false when there is none
  bool SpellAsYouGo() const { return spellAsYouGo_; }
  std::u16string Spell_GetNextWord();  // selects it
  void Spell_ReplaceWord(std::u16string_view text);
  void Spell_SelectWord();  // shows the selection
  void Spell_SelectWordXY(int /*x*/, int /*y*/) {}
  void Spell_FromStart() { SetCPPosition(0); }
  void Spell_FromCursorPos();  // to the end of the selection
  int Spell_TopPosition();     // of the selection, on the screen
  void Spell_RemoveMarkers();
  void Spell_IgnoreWord(std::u16string_view word, bool markCorrect);

  // ---- Highlighters (highlighters.cpp) ----

  TQXAbstractCustomSyntax* CustomSyntax() const { return customSyntax_.get(); }
  void SetCustomSyntax(std::unique_ptr<TQXAbstractCustomSyntax> syntax);
  void CleanTemporaryCharAttr();  // the marks that highlighters leave at characters

  // ---- Search and replace (search.cpp) ----

  virtual bool FindTextMethod(const FindRequest& request);  // selects the match
  virtual bool FindNext() { return FindTextMethod(lastFind_); }
  // Within the selection, unless that is the last replacement. Returns the number of matches.
  virtual int ReplaceTextMethod(const ReplaceRequest& request);

  // ---- Linked editors (linked_editors.cpp) ----

  void DoUpdateState(TQXEditBoxLinkMsg state) override;

  AutoScrollState autoScroll;
  CursorWord cursorWord;
  std::function<void(TQXStartSpellcheckMode mode)> OnStartSpellCheck;
  TQXSearchReplaceMessageEvent OnSearchReplaceMessage;

 protected:
  using EditorView::EditorView;
  ~EditorCommands() override;

  // In a field's text; its two objects lie outside.
  TQXTextObj* EnclosingField() const;

 private:
  friend class TQXEditBoxLink;

  bool MoveInForm(TQXMoveMode how, bool doSelection);
  bool MoveToMarginText(TQXPagePropertyKind kind);
  bool AutoScroll(int kind, int speed);
  PagePoint WindowPointOf(TextPlace place, TQXGetXYPositionAtRTFModes modes = {});
  TParagraph* ParagraphToChange();
  void AfterUndoOrRedo();
  bool AskToSearchAgain(int count, bool showMessageBox);

  TQXMoveItemMode lastMoveToItem_ = qxMoveNextItem;
  std::vector<uint32_t> attrStack_;
  std::string lastCopyAttr_;
  int undoState_ = 0;
  bool spellAsYouGo_ = false;
  FindRequest lastFind_;
  std::optional<TQXRTFDataCursor::PosLen> lastReplacement_;
  std::vector<TQXEditBoxLink*> links_;  // that name this editor
};

}  // namespace vexa
