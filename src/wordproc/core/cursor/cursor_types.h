// The records, options and callbacks that the cursor's operations take and give.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "platform/runtime/types.h"
#include "wordproc/core/cursor/text_place.h"

namespace vexa {

// A remembered place that follows the text. Its paragraph carries paprHasDroppedMarker.
struct TQXDroppedTextMarkers {
  TQXRTFDataBlock* block = nullptr;
  TextPlace place;
};

struct TQXNeedRepaintParLin {
  TParagraph* par = nullptr;
  int lin = 0;
};

enum TQXRTFDataCursorSelectMode : uint8_t { qxSelectUnknown, qxSelectWord, qxSelectLine, qxSelectParagraph };

enum TQXSelectionContent : uint8_t {
  qxSelStandardText,
  qxSelParagraphBreaks,
  qxSelTableCells,
  qxSelCompleteTable,
  qxSelCompleteTableRow,
  qxSelAllText,
  qxMergedColumns,
  qxMergedRows,
  qxMergeFields,
  qxHyperlinks,
  qxImages,
};
using TQXSelectionContents = Set<TQXSelectionContent>;

// What the engines and the editor tell the cursor, or keep with it.
struct CursorSwitches {
  bool inserting = true;              // false overwrites
  bool moved = false;                 // the last MoveTo changed the place
  bool noManualChange = false;        // every move is refused
  bool lockedByCode = false;          // the same, for MoveTo alone
  bool locked = false;                // the editing engine's own
  bool disableTextSelection = false;  // moves do not extend the selection
  bool movedToRow = false;            // the caret may stay in a row
  bool noMoveToRow = false;           // the last MoveNext left a row
  bool useStoredAttr = false;         // GetCharAttr keeps the attributes for typing
  bool showCAtLineEnd = false;        // an offset between two lines shows at the end of the first
  bool positionedAtField = false;     // the last MoveTo was led to an edit field
  bool dontCallOnEditFieldFocus = false;
  bool dontCallShowCursor = false;  // moves are announced without scrolling to the caret
  int activePage = 0;
  int maxPosInLine = 0;   // the column and the x offset that moves up and down come back to
  int maxPosInLineX = 0;  // device units; 0 for none
};

// What the calls of a host leave for the next one. A paragraph is known by its IDPTR, and may be gone.
struct HostTraces {
  bool textLeads = false;  // caret and selection follow their text, as markers do
  // The selection has been marked, as a link for instance. Attributes still reach it, but typing goes on
  // behind it.
  bool selectionIsDone = false;
  std::vector<uint32_t> cells;   // the cells that a move of the cursor has deselected
  int bodyPosition = 0;          // where the cursor stood in the body before it went into another text
  uint32_t filledParagraph = 0;  // the paragraph that got its text while the cursor stood at its start
  // The cursor's paragraph, in or behind the table that ends a text: what is put in next goes behind the
  // table.
  uint32_t endOfTable = 0;
};

// The hyperlink under the mouse.
struct CursorHotRange {
  int parId = 1;
  int parMode = 0;
  TextPlace start;
  TextPlace end;
};

// Where the editor last met a field. A place is nowhere once its paragraph has gone.
struct CursorFieldPlaces {
  TextPlace located;
  TextPlace focused;
};

// What the editor's mouse is at. Cleared when it dies.
struct CursorMouseTargets {
  TParagraph* sizePar = nullptr;
  TParagraph* selectCell = nullptr;
  TQXTextObj* textObjectUnderMouse = nullptr;
};

struct CursorMove {
  bool updateScreen = true;  // the engines hear of it
  bool mouseMove = false;    // a selection that it extends snaps to words
};

struct ObjectMove {
  bool updateScreen = true;
  bool afterObject = false;
};

struct SelectionGrowth {
  bool mouseMove = false;           // snaps to words
  bool noAutoSelExtension = false;  // neither that, nor widening to whole fields
};

struct CellMarking {
  bool continueSelection = false;
  bool toggleSelection = false;
};

struct TextClearing {
  bool withUndo = true;
  bool overrideProtection = false;  // also deletes one half of a pair of objects
  // The deleted text will be replaced. Where it was not wholly in a merge field, the new text stands outside:
  // merging would delete it.
  bool makesRoom = false;
};

struct SelectionClearing {
  bool overrideProtection = false;
  bool updateCPPosition = true;  // the caret goes to the start of the text first
  // Something will take the place of the selection. So selected cells are emptied and stay, unless they are a
  // whole table.
  bool makesRoom = false;
};

struct ClearedText {
  bool done = false;                  // something was deleted
  bool isProtected = false;           // protection has kept the text
  std::optional<uint32_t> firstAttr;  // the attribute index of the first character that went
  explicit operator bool() const { return done; }
};

struct SelectedCellsFilter {
  bool noNestedCells = false;
  bool noMergedCols = false;
};

enum TQXCallForSelectedTextOption : uint8_t {
  qxReportParentTables,
  qxReportParentRows,
  qxNotReportParentsOutsideOfSelection,
  qxReportSiblingCells,  // has no effect
  qxReportUniqueCharAttr,
  qxDontReportFirstPar,
  qxDontReportEmptyLastPar,
};
using TQXCallForSelectedTextOptions = Set<TQXCallForSelectedTextOption>;

// A callback ends the walk by setting abort; among selected cells that only ends the cell.
// Tables, rows and cells around the text come as parents, with the range from 0 to -1. A paragraph whose end
// is selected too has a range that ends at CharCount + 1.
using TQXParCallback =
    std::function<void(TParagraph& par, bool isParent, int fromChar, int toChar, bool& abort)>;
// What these two leave in their first argument is stored.
using TQXCharAttrCallback = std::function<void(uint32_t& charAttr, TParagraph& par, int pos, bool& abort)>;
using TQXCharCallback = std::function<void(char16_t& character, TParagraph& par, int pos, bool& abort)>;
using TQXTextObjectCallback = std::function<void(TQXTextObj& object, TParagraph& par, int pos, bool& abort)>;

struct SelectionVisitor {
  TQXCallForSelectedTextOptions options = {};
  TQXParCallback paragraph = nullptr;
  TQXCharAttrCallback charAttr = nullptr;
  TQXCharCallback character = nullptr;
  TQXTextObjectCallback object = nullptr;
};

// Which of the recorded changes are played.
struct ChangeTargets {
  bool parAttr = true;
  bool charAttr = true;
};

}  // namespace vexa
