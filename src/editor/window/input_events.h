// The settings and events of an editor's keys, mouse and window. Points are pixels of the window unless a
// comment says otherwise.
#pragma once

#include <functional>
#include <string>

#include "platform/canvas/picture.h"
#include "platform/windows/window.h"
#include "wordproc/core/textobjects/text_object_types.h"
#include "wordproc/engine/edit/edit_types.h"

namespace vexa {

class TQXCustomRtfEdit;

// The editor's own shapes of the pointer, beside that of the format brush.
enum EditorPointerShape : int { kPointerSelectColumn = 1187, kPointerSelectRow, kPointerSelectCell };

enum TQXAcceptFilesOption : uint8_t {
  qxDropCreatesLinkedImage,
  qxDropCreatesMovableParObject,
  qxDropCreatesMovablePageObject,
  qxDropCreatesNoWrapImage,
};
using TQXAcceptFilesOptions = Set<TQXAcceptFilesOption>;

enum TQXThemedColor : uint8_t {
  qxThSetTextColor,
  qxThSetBorderColor,
  qxThSetPaperColor,
  qxThSetHighlightColor
};

struct InputSettings {
  bool enabled = true;
  bool wantTabs = true, wantReturns = true;
  bool caretBlinks = true;
  bool oneClickHyperlink = false;
  bool popupAfterMouseDownWord = false;  // the menu comes also when OnMouseDownWord has aborted
  bool acceptFiles = false;
  TQXAcceptFilesOptions acceptFilesOptions;
  TQXTextObjTypes clickableCodes{qxobjHyperlink};  // for OnClickHotText
  int hyperLinkCursor = kPointerArrow, textObjectCursor = kPointerHand;
  bool doubleBuffered = false;  // the window has a buffer of its own, and the desktop needs none
  Colour pageHintColor = 0x00FFFF;
  TPicture backgroundImage;  // tiled under the pages
};

// The word under a press. A handler may change its text and its attributes.
struct WordUnderMouse {
  MouseEvent mouse;
  TextPlace start;
  int position = 0, length = 0;  // in the block
  std::u16string text;
  uint32_t charAttr = 0;
  bool abort = false;
  bool didSpellPopup = false;  // the handler has shown a menu of its own
};

struct PageHint {
  TCanvas& canvas;
  TQXPoint topRight;
  int pageNr, pageCount;
  std::u16string text;
  bool ignore;
};

using MouseHandler = std::function<void(const MouseEvent&)>;
using KeyHandler = std::function<void(int& key, TShiftState)>;
// The point counts from the object's corner, if that is shown.
using TTextObjectMouseEvent = std::function<void(TQXTextObj&, const MouseEvent&)>;
using TTextObjectClickEvent = std::function<void(TQXTextObj&, bool& ignore)>;
using TQXCustomRtfEditClick = std::function<void(PagePoint twips, bool& ignore)>;
using PopupMenuHook = std::function<void(TQXPoint onScreen)>;

struct InputEvents {
  // ---- Focus and state
  std::function<void()> OnEnter, OnExit, OnSetFocus, OnUndoStateChanged;
  std::function<void(bool selectionMarked, bool clipboardNotEmpty)> OnEditStateChanged;
  std::function<void(TScrollStyle bar, ScrollBarState)> OnUpdateExternScrollbar;

  // ---- Painting
  std::function<void(TCanvas&, const TQXRect&)> OnPaintDesktopBackground, AfterPaintDesktopBackground;
  std::function<void(PageHint&)> OnPaintPageHint;
  std::function<void()> OnChangedTopOffset;

  // ---- Keys. A key or character that is set to 0 does nothing.
  KeyHandler OnKeyDown, OnKeyUp;
  std::function<void(char16_t& character)> OnKeyPress;
  // These may replace the word through SetCPWord.
  std::function<void(char16_t& lastChar, bool& ignoreExtern)> InternalAfterCompleteWord;
  std::function<void(char16_t& lastChar)> AfterCompleteWordEvent;

  // ---- The mouse
  MouseHandler OnMouseDown, OnMouseMove, OnMouseUp;
  std::function<void()> OnMouseEnter, OnMouseLeave;
  std::function<void(bool down, TShiftState, bool& handled)> OnMouseWheel;
  TQXCustomRtfEditClick OnClick, OnDblClick;
  std::function<void(int page)> OnClickPage;
  std::function<void(WordUnderMouse&)> InternalOnMouseDownWord, OnMouseDownWord;

  // ---- Links and hints
  std::function<void(std::u16string_view text, std::u16string_view url)> HyperLinkEvent;
  std::function<void(TParagraph&, int& pos, int& length, bool& isLink)> OnTestForLinkEvent;
  std::function<void(TextPlace, const MouseEvent&, TQXTextObj& clickable)> OnClickHotText;
  std::function<void(TQXTextObj*, TextPlace)> OnActivateHint;

  // ---- Objects
  TTextObjectMouseEvent OnTextObjectMouseDown, OnTextObjectMouseMove, OnTextObjectMouseUp;
  TTextObjectClickEvent OnTextObjectClick, OnTextObjectDblClick, BeforeObjectSelection;
  std::function<void(TQXTextObj&)> AfterObjectSelection, OnTextObjectResize, OnTextObjectMovePosition;

  // ---- Menus
  std::function<void(TQXPoint, bool& handled)> OnContextPopup;
  PopupMenuHook PopupMenu, GraphicPopupMenu;

  // ---- Drag and drop
  std::function<void(bool& allow, TQXPoint)> OnQueryDrag;
  std::function<void()> OnStartDrag;
  std::function<void(TObject* source, TQXPoint, bool& accept)> OnDragOver;  // only for what is refused
  std::function<void(TObject* source, TQXPoint, bool& handled)> OnDragDrop;
  std::function<void(TQXPoint, TextPlace, TQXCustomRtfEdit& source, bool& abort)> BeforeDropText;
  std::function<void(TObject* target, TQXPoint)> OnEndDrag;
  std::function<void(std::u16string_view fileName, bool& proceed)> OnDropFile;
};

}  // namespace vexa
