// The first link of the editor (see editor/editor.h): it owns the engine, hands out the document, guards
// changes, and turns the engine's messages into update requests.
//
//   document -> engine message -> DoEngineNotification -> StartUpdate -> ProcessUpdate
//
// With a window a request is posted, once for each kind, and performed later. A dynamic editor, and any
// editor between BeginUpdate and EndUpdate, only records it.
#pragma once

#include <bitset>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "editor/base/update_kinds.h"
#include "editor/base/window_behaviour.h"
#include "platform/runtime/component.h"
#include "platform/runtime/scope_exit.h"
#include "platform/windows/window.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/properties/font_record.h"
#include "wordproc/engine/base/custom_syntax.h"
#include "wordproc/engine/base/editor_control.h"
#include "wordproc/engine/paint/engine_paint.h"

namespace vexa {

class TQXCustomRtfEdit;

using TQXOnDelayedUpdate = std::function<void(int& code, int param)>;

enum TQXCustomRtfEditDialog : uint8_t {
  qxStartPrint,
  qxdiaPrint,
  qxdiaCreateNewStyle,
  qxdiaSpellCheckSetup,
  qxdiaImageProperties,
  qxdiaSectionPageSetup,
};
using TQXCustomRtfEditDialogs = Set<TQXCustomRtfEditDialog>;

class EditorBase : public TQXCustomRTFControl, private WindowClient {
 public:
  using Document = TQXRTFDataCollectionBase;

  // ---- Life (editor_base.cpp) ----

  void _MakeDynamic();   // requests are recorded, and settings go straight to the document
  void _MakeEditable();  // requests are posted again
  bool IsDynamic() const { return isDynamic_; }
  void BeforeDestruction();  // from now on no message of the engine or the window is acted on
  bool NowDestroy() const { return nowDestroy_; }

  // ---- The engine and the document (editor_base.cpp) ----

  // None of these is ever null. The engine makes a document when it has none.
  TQXRTFEnginePaint* Memo() const { return memo_.get(); }
  Document* RTFData() const { return memo_->RTFData(); }
  Document* HeaderFooter() const { return RTFData(); }
  TQXRTFProps* RTFProps() const { return RTFData()->RTFProps(); }
  TQXRTFDataCursor* TextCursor() const { return RTFData()->Cursor(); }
  TQXTextFinder* Finder() const { return &TextCursor()->Finder(); }
  TQXObjectEnv* TextObjects() const { return RTFData()->TextObjects(); }
  TQXRTFDataBlock* BodyText() const { return memo_->Body(); }
  TQuorileBasicEnviroment* Enviroment() const;
  Document* GetRTData() override { return RTFData(); }
  TQXRTFEngineBasis* GetRTFEngine() override { return Memo(); }

  // Shows a document that somebody else owns, with the cursor in its body; nullptr lets go of it. The
  // editor's own document, if it has made one, is freed.
  virtual void SetRTFData(Document* document);
  virtual void RemoveRTFData() { memo_->RemoveRTFData(); }
  void SetRTFDataOrProps(Document* document, TQXRTFProps* props);
  TQXRTFProps* QXRTFPropsComponent() const { return sharedProps_; }  // for the editor's own document
  virtual void SetQXRTFPropsComponent(TQXRTFProps* props);
  TQXDataSetAbstractAdapter* QXDataSetAdapter() const { return dataSetAdapter_; }
  void SetQXDataSetAdapter(TQXDataSetAbstractAdapter* adapter);
  void SetQXTextObjectClasses(TQXTextObjectClasses* classes) { memo_->textObjectClasses = classes; }

  // ---- Which text is worked on (active_text.cpp) ----

  bool CheckHasBody();  // puts the cursor into a paragraph; every command that writes calls it first
  virtual TQXRTFDataBlock* CheckActiveText(bool allowBody);  // throws when there is none
  virtual TQXRTFDataBlock* ActiveText() const;               // the cursor's block, else the displayed one
  void SetActiveText(TQXRTFDataBlock* block);
  TQXRTFDataBlock* DisplayedText() const { return memo_->DisplayedText(); }
  void SetDisplayedText(TQXRTFDataBlock* block);  // these two ignore nullptr
  void SetCursorOnText(TQXRTFDataBlock* block);
  TQXRTFDataBlock* CursorOnText() const { return memo_->CursorOnText(); }
  virtual bool MayLeaveRTFDataBlock(TQXRTFDataBlock* toBlock);
  virtual bool BodyIsActiveAndRestricted() const;  // and no other block may be entered
  bool ExitEditor() { return memo_->ExitEditor(); }
  bool IsEmpty() const;  // the body, the headers and the footers are
  bool IsSelected() const { return TextCursor()->IsSelected(true); }

  // ---- The change gate (change_gate.cpp) ----

  virtual bool Changing();  // before a change of text: may it be made?
  virtual bool DBChanging() { return true; }
  virtual bool SaveChanging();  // before a change of attributes; marks the text as modified
  virtual void ChangeApplied();
  virtual bool Readonly() const;  // not while the engine's protection is off
  virtual void SetReadonly(bool readonly);
  virtual bool Modified() const;
  virtual void SetModified(bool modified);
  int ModifiedTick() const { return modifiedTick_; }  // counts the changes
  virtual IQXEditLinkCheck* GetEditLink() { return GetParEditLink(TextCursor()->ActiveParagraph()); }
  virtual IQXEditLinkCheck* GetParEditLink(TParagraph* par) { return par ? par->GetEditLink() : nullptr; }

  // ---- Update requests (update_requests.cpp) ----

  virtual void StartUpdate(int code, int param = 0);
  virtual void ProcessUpdate(int code, int param = 0);
  bool PendingUpdate(int code) const;   // it is posted and waits
  bool RecordedUpdate(int code) const;  // it was recorded in place of being performed
  void ProcessDelayedUpdates();         // replays the recorded ones
  // Between the two nothing is laid out or painted, and protected text can be changed. See EditorUpdate.
  void BeginUpdate();
  void EndUpdate();
  bool InUpdate() const { return locked_ > 0; }
  void DelayedReformat(bool keepScrollPosition) override;
  void DelayedInvalidate(int code);  // QXUPD_DELAYEDINVALIDATE repaints a little later; others synchronize
  bool InWaitForPaintEditor() const { return inWaitForPaintEditor_; }
  void SetInWaitForPaintEditor(bool waiting);
  virtual void ShowCursor() { StartUpdate(QXUPD_SHOWCURSOR); }

  // ---- Layout (layout.cpp) ----

  // Lays the whole document out. False between BeginUpdate and EndUpdate, where it does nothing.
  bool ReformatAll(const ReformatOptions& options = {}, bool repaint = false);
  // A dynamic editor makes up for the layout that it has only recorded. Call it before reading pages, lines
  // or coordinates; it costs nothing while the layout is current.
  void UpdateLayout();
  virtual void ReformatAndApplyChanges();  // after the mouse has moved or sized something

  // ---- The window (window_state.cpp) ----

  // The window must outlive the editor, or be taken away first: SetWindow(nullptr).
  void SetWindow(Window* window, std::unique_ptr<WindowBehaviour> behaviour = nullptr);
  Window& GetWindow() { return window_ ? *window_ : noWindow_; }
  WindowBehaviour& Behaviour() { return behaviour_ ? *behaviour_ : noBehaviour_; }
  uint32_t Ticks() override { return GetWindow().Ticks(); }
  bool Focused() const { return window_ && window_->Focused(); }
  virtual void SetFocus() { GetWindow().SetFocus(); }
  virtual void Invalidate() { GetWindow().Invalidate(); }
  virtual void Repaint();           // at once, and without the cached picture
  virtual void UpdateFocusState();  // the focus has come
  virtual void UpdateFieldFocus();  // it has gone
  virtual void SetFocusValues(bool always);
  virtual void DeleteFocusValues() {}
  virtual void UpdateRulerValues() {}
  bool WasFocusedLast() const;  // of the editors of this thread
  virtual bool OpenDialog(TQXCustomRtfEditDialog dialog, std::u16string_view param = {});

  // ---- What the engine and the document call, and descendants override (engine_events.cpp) ----

  // The handler consumes a message by setting the code to EngineMessage::None.
  virtual void DoEngineNotification(EngineMessage& code, EngineParam param);
  virtual void DoInitializeRTFDataObject();
  virtual void DoInitializedRTFData();
  virtual void DoAfterInitializeRTFDataObject() {}
  // For every document that the editor comes to show, its own too. A hook that is left in a document finds
  // its editor by EditorOf, since the document may outlive this one.
  virtual void DocumentAttached(Document& document);
  virtual void DoPaintWatermark(const PageSurface& page);
  virtual void DoLeaveRTFDataBlock(TQXRTFDataBlock* from, TQXRTFDataBlock* to, bool& allowed);
  virtual void DoEditFieldFocus(std::u16string_view name, bool enter, TQXTextObj* field, bool& abort);
  virtual void DoChangeZooming();
  virtual void DoChangeScrollPosition(bool horizontal, bool& ignore);
  virtual void DoGridUpdateGetDataAdapter(std::u16string_view dataSetName,
                                          TQXDataSetAbstractAdapter*& adapter, TParagraph* grid,
                                          TParagraph* row, TParagraph* cell, TParagraph* templateRow,
                                          TQXGridUpdateModes mode);
  virtual void DoClear();
  virtual void DoChangeCursorPos();
  virtual void DoChangeSelection();
  virtual void DoClickCreateHeaderFooter(TQXPagePropertyKind kind, TQXPagePropertyRange& range);
  virtual void OnToolBarSelection(int& type, std::u16string_view text, int number);

  // ---- Called from here, and given their meaning by later links and descendants ----

  void DoUpdateState(TQXEditBoxLinkMsg /*state*/) override {}  // tells the linked editors
  virtual void CheckEditFieldFocus() {}                        // the cursor may have entered or left a field
  virtual bool InMergeText() const { return false; }
  virtual void TableMakeCellWidthPC(bool /*alsoSetTableWidthPC*/) {}
  virtual void DoUpdateParAttr() {}
  virtual void DoUpdateCharAttr() {}
  virtual void DoUpdateEditState() {}
  virtual void DoUpdateUndoState() {}
  virtual void RefreshPreview() {}  // another text is shown

  // ---- Settings ----

  bool noDelayedUpdate = false;  // requests are performed at once in place of being posted
  int suspended = 0;             // above 0, a change of focus repaints no selection
  TQXFont font;                  // while it is active, the font of a document that was cleared
  TQXCustomRtfEditDialogs availableDialogs{qxStartPrint};

  // ---- Events. Those named Internal are for descendants and attached components. ----

  EngineEvents events;  // of its engine, and of the documents that it holds
  std::function<void(bool& allowChange)> BeforeChange;
  std::function<void()> OnChange, OnClear, AfterLoadText;
  std::function<void()> OnChangeCursorPos, OnChangeSelection, OnWorkOnTextChanged, OnChangeZooming;
  TQXOnDelayedUpdate OnDelayedUpdate, AfterDelayedUpdate;  // the first may change the code
  std::function<void(bool& abort)> BeforeEditBoxNeedFocus;
  std::function<void(TQXRTFDataBlock* block)> OnNewRTFDataBlock;
  std::function<void(TQXRTFDataBlock* from, TQXRTFDataBlock* to, bool& allowed)> OnLeaveRTFDataBlock;
  std::function<void(TQXPagePropertyKind, TQXPagePropertyRange& range)> OnClickCreateHeaderFooter;
  // The first may name a document or properties in place of the editor's own.
  std::function<void(Document*&, TQXRTFProps*&)> OnInitializeRTFDataObject;
  std::function<void(Document&, TQXRTFProps&)> OnInitializedRTFData;
  std::function<void(const PageSurface& page)> OnPaintWatermark;
  std::function<void(std::u16string_view name, bool enter, TQXTextObj*field, bool&abort)> OnEditFieldFocus,
      InternalOnEditFieldFocus;
  decltype(Document::OnGridUpdateGetDataAdapter) InternalOnGridUpdateGetDataAdapter;
  std::function<void(TQXCustomRtfEditDialog dialog, bool& result)> OnOpenDialog;
  std::function<void(int& type, std::u16string_view text, int number)> OnToolBarSelectionEvent;

 protected:
  explicit EditorBase(TComponent* owner);
  ~EditorBase() override;

  inline TQXCustomRtfEdit& Self();  // editor/editor.h defines it
  void ComponentRemoved(TComponent* component) override;
  void FreeEngine();  // while all links are still alive

  bool ValuesLoaded() const { return valuesLoaded_; }  // settings go to the document, and are not staged
  void SetValuesLoaded(bool loaded) { valuesLoaded_ = loaded; }
  void UpdateScrollBars();
  void KeepCellWidthsRelative() {  // for the view, and so also while it is read-only
    const ProtectionOff unprotected(Memo());
    TableMakeCellWidthPC(true);
  }
  void RepaintSelectionIf(TQXViewOption option);
  static bool NoneWasFocused();

  std::unique_ptr<TQXAbstractCustomSyntax> customSyntax_;  // the engine points at it
  int lockScreen_ = 0;
  int unreadLayouts_ = 0;  // that typing has made since UpdateLayout was last called
  bool inResize_ = false;
  bool layoutInUse_ = false;      // it is being made or painted, and UpdateLayout must leave it alone
  bool needInitRTFData_ = false;  // the body was made the displayed text before there was a window

 private:
  class Engine;
  using UpdateKinds = std::bitset<kLastRecordedUpdate + 1>;

  int HandlePosted(int code, int param) override;
  void HandleTimer() override;
  WindowInput* Input() override { return nowDestroy_ ? nullptr : Behaviour().Input(); }
  void BindEngineEvents();
  void Perform(int code);
  void PerformReformat();
  void PerformPageReformat();
  void PerformShowCursor();
  void ActOnLoadedText();
  void CapitalizeWordBefore(TParagraph& par, int pos);
  void ForgetFocus();

  std::unique_ptr<TQXRTFEnginePaint> memo_;
  TQXRTFProps* sharedProps_ = nullptr;
  TQXDataSetAbstractAdapter* dataSetAdapter_ = nullptr;

  Window* window_ = nullptr;
  std::unique_ptr<WindowBehaviour> behaviour_;
  Window noWindow_;
  WindowBehaviour noBehaviour_;

  bool isDynamic_ = false;
  bool valuesLoaded_ = false;
  bool nowDestroy_ = false;

  bool readonly_ = false;
  bool inChanging_ = false;
  int modifiedTick_ = 0;

  UpdateKinds posted_, recorded_;
  int locked_ = 0;
  bool nowReformat_ = false;
  bool showCursorAfterReformat_ = false;
  bool inWaitForPaintEditor_ = false;
  bool timerRepaints_ = false, timerSynchronizes_ = false;
  uint32_t lastCurrPar_ = 0, lastTableRow_ = 0;  // by IDPTR, which outlives the paragraph
};

// BeginUpdate now, EndUpdate at the end of the scope.
class EditorUpdate {
 public:
  explicit EditorUpdate(EditorBase& editor) : editor_(editor) { editor.BeginUpdate(); }
  ~EditorUpdate() noexcept(false) {
    end_.Do([&] { editor_.EndUpdate(); });
  }
  EditorUpdate(const EditorUpdate&) = delete;
  EditorUpdate& operator=(const EditorUpdate&) = delete;

 private:
  EditorBase& editor_;
  BlockEnd end_;
};

}  // namespace vexa
