// What an undo record of a document stores, and what the user takes its step for.
#pragma once

#include <cstdint>

namespace vexa {

// A record is written before the change, except qxuDeletePar, which is written after the insertion.
enum TQXUndoType : uint8_t {
  qxuUndefined,
  qxuStoreCursorPos,               // the caret's paragraph and offset
  qxuReplaceParText,               // one paragraph's text and attributes
  qxuReplaceCompleteText,          // a copy of all paragraphs of the block
  qxuReplaceParTotal,              // one paragraph with its children
  qxuUpdateAttr,                   // attributes, tab stops and flags
  qxuUpdatePROP,                   // flags
  qxuUpdateBaseStyle,              // the style number
  qxuUpdateTextStyleAttr,          // nothing: styles have no history
  qxuDeletePar,                    // the paragraph was inserted, and undo deletes it
  qxuInsertPar,                    // the paragraph will be deleted with its children, and undo inserts it
  qxuSetObjectData,                // the settings of the text object at an offset
  qxuSwapWithNext,                 // the paragraph changes places with its next sibling
  qxuStoreSectionID,               // the section that the paragraph starts
  qxuReplaceCompleteTextDontCopy,  // takes the paragraphs themselves and leaves the block empty
  qxuStoreCursorPosAbsoluteIndex,  // the caret's block and its position in it
};

enum TQXUndoKind : uint8_t {
  qxutNone,
  qxutAny,
  qxutInput,
  qxutDeleteText,
  qxutChangeAttributes,
  qxutChangeIndent,
  qxutChangeSpacing,
  qxutChangeAlignment,
  qxutChangeTabs,
  qxutChangeBorder,
  qxutDeleteSelection,
  qxutDragAndDrop,
  qxutPaste,
  qxutInsertObject,
  qxutChangeObject,
  qxutDeleteObject,
  qxutChangeTable,
  qxutChangeStyleSheet,
  qxutRedo,
  qxutMargin,
  qxutReplace,
  qxutTemplate,
};

}  // namespace vexa
