// What a document tells the engines that show it. The numbers are fixed: hosts compare against them.
#pragma once

#include <variant>

#include "wordproc/core/fwd.h"
#include "wordproc/core/pages/page_box.h"

namespace vexa {

class TCharacterAttr;

enum class EngineMessage : int {
  None = 0,                     // a receiver has consumed it
  Repaint = 1000,               // dropped inside an update bracket, and while one is being delivered
  InitializePaintPages = 1002,  // the first after a full reformat
  ReorderPaintPages = 1003,     // the second
  HorzScrollBar = 1004,
  VertScrollBar = 1005,
  Reformat = 1006,     // nothing, or the TCharacterAttr that changed; dropped inside an update bracket
  CursorMoved = 1007,  // the active paragraph
  SelectionChanged = 1008,
  SelectBody = 1009,      // the body is about to become the active block
  BlockDestroyed = 1012,  // the block
  BeforeClear = 1013,
  AfterClear = 1014,
  TextReplaced = 1015,          // the new block
  ObjectUnlinked = 1016,        // the text object
  FocusWanted = 1017,           // the formatted page
  MeasurePage = 1018,           // a TQXMeasurePageParam
  ActiveBlockChanged = 1020,    // the block
  DisplayedTextChanged = 1021,  // the engine
  ReformatFromPainter = 1022,
  PaintPagesReordered = 1023,
  ReformatAll = 1024,         // everything must be measured again too
  CursorMovedQuietly = 1025,  // the active paragraph; in place of CursorMoved, to keep the caret hidden
  ScrolledVertically = 1026,
  ScrolledHorizontally = 1027,
  AfterCursorMove = 1028,  // only to the engine that holds the cursor
  PageSizeChanged = 1029,
  TextLoaded = 1030,
  BlockCreated = 1031,  // the block; also when it was cleared
  EditorUpdate = 1032,
  BodyWasEmpty = 1033,  // before a section was appended
  UndoChanged = 1034,
  WheelAtBottom = 1035,  // these four are the editor's own, for its descendants
  WheelAtTop = 1036,
  FocusGained = 1037,
  FocusLost = 1038,
  SelectionDeleted = 1039,
  CheckLocked = 1040,
  ChangeApplied = 1041,
  StyleSheetChanged = 1042,
  StylesUpdated = 1043,
  DocumentDestroyed = 1044,
};

// The size of a page that is about to be laid out, in twips. Whoever alters it sets changed.
struct TQXMeasurePageParam {
  TQXVirtPage* rtfPage = nullptr;
  int pageNr = 0;
  PageBox paper = {};
  int colCount = 0, colMargin = 0, colMode = 0, colFlags = 0;
  bool changed = false;
  bool endsWithText = false;     // becomes as low as its text allows
  bool internalChanged = false;  // the change is the engine's own, and no reason to measure the text again
};

using EngineParam = std::variant<std::monostate, TParagraph*, TQXRTFDataBlock*, TQXTextObj*, TQXVirtPage*,
                                 TCharacterAttr*, TQXMeasurePageParam*, EngineLink*>;

// The parameter when it is a T, else nullptr.
template <class T>
T* ParamAs(const EngineParam& param) {
  auto* held = std::get_if<T*>(&param);
  return held ? *held : nullptr;
}

}  // namespace vexa
