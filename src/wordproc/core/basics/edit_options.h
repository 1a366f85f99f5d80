// How the editor behaves: options of a host, kept by their bit numbers.
#pragma once

#include "platform/runtime/types.h"

namespace vexa {

// What cut, copy, paste and dragging take along.
enum TQXClipboardOption : uint8_t {
  qxcoNoInternalDragAndDrop,
  qxcoNoDragAndDropFromOutside,
  qxcoAlwaysDeleteInDragSource,
  qxcoDontMoveCursorDuringDrag,
  qxcoNoAutoSelSpaceExtension,
  qxDontHideCaret,
  qxcoDontPasteQXT,
  qxcoDontPasteRTF,
  qxcoDontPasteANSI,
  qxcoDontPasteUNICODE,
  qxcoDontPasteHTML,
  qxcoPasteHTMLWhenAvailable,
  qxcoDontPasteGraphics,
  qxcoDontCopyRTF,
  qxcoDontCopyANSI,
  qxcoDontCopyUNICODE,
  qxcoDontCopyQUORILE,
  qxcoPreserveBorders,
  qxcoPreserveShading,
  qxcoPreserveIndents,
  qxcoDontAutoAppendSpace,
  qxcoPasteAsNestedTable,
  qxcoDontPasteFonts,
  qxcoDontPasteFontSizes,
  qxcoDoNotUseInsertMode,
  qxcoDontCopyProtectedText,
  qxcoDontCopyProtectedAttribute,
  qxcoAlwaysCopyImagesEmbedded,
  qxcoAlsoCopyHTML,
  qxcoAlsoPasteRTFVariables,
  qxcoDontPasteWhenTextIsSelected,
  qxcoPastedANSIDoesNotInheritParAttr,
};
using TQXClipboardOptions = Set<TQXClipboardOption>;

enum TQXClipboardOptionEx : uint8_t {
  qxcoDontCopyParentGroupParagraphs,
  qxcoUndoModeIsSaveAsStream,
};
using TQXClipboardOptionsEx = Set<TQXClipboardOptionEx>;

// What a user may do with the text, tables and objects.
enum TQXEditOption : uint8_t {
  qxTableResizing,
  qxTableOneCellResizing,
  qxTableColumnResizing,
  qxTableRowResizing,
  qxClearAttrOnStyleChange,
  qxNoAutoWordSelection,
  qxObjectMoving,
  qxObjectResizingWidth,
  qxObjectResizingHeight,
  qxObjectResizingKeepRatio,
  qxObjectSelecting,
  qxObjectDeletion,
  qxNoAutoScroll,
  qxSpreadsheetCursorMovement,
  qxAutoInsertRow,
  qxNoEditOutsideTable,
  qxBreakTableOnReturnInRow,
  qxActivateUndo,
  qxActivateUndoHotkey,
  qxActivateRedo,
  qxActivateRedoHotkey,
  qxAlwaysInsert,
  qxMoveCPOnPageUpDown,
  qxAutoDetectHyperlinks,
  qxNoHorzScrolling,
  qxNoVertScrolling,
  qxDontSelectCompleteField,
  qxSelectCompleteFieldAlsoWhenInside,
  qxStreamUndoOperation,
  qxTabToEditFields,
  qxSelectPageOnDblClick,
  qxAllowCreateTableInTable,
};
using TQXEditOptions = Set<TQXEditOption>;

enum TQXEditOptionEx : uint8_t {
  qxDisableSelection,
  qxDisableCaret,
  qxDisableGetFocus,
  qxDisableEditOfNonBodyDataBlocks,
  qxAllowCursorInRow,
  qxTextObjectMoving,
  qxTextObjectSelecting,
  qxNoAutoWordStartEndFieldSelection,
  qxDisableAutoCharsetSelection,
  qxIgnoreSingleCellSelection,
  qxTABMovesToNextEditField,
  qxDblClickCreateHeaderFooter,
  qxRepaintOnFieldMove,
  qxKeepCellsWhenCombiningCells,
  qxAllowSplitOfCombinedCellsOnly,
  qxDontClearStylesInNew,
  qxDontResetPagesizeInNew,
  qxSetDefaultAttrInNew,
  qxAllowDrawDropBetweenTextBlocks,
  qxDisableFastInitOnTyping,
  qxDontTriggerPopupInContextEvent,
  qxAlwaysColWidthPC,
  qxDisableXPosLineUpDown,
  qxDontInitSelTextAttrWithDefaultFont,
  qxDontSelectCellOnSpreadsheetMovement,
  qxScrollLineWise,
  qxZoomWithMouseWheel,
  qxTableRowResizingWithCTRL,
  qxDontUseNumberIndents,
  qxDontPreserveObjectsAgainstDeletion,
  qxAutoCaptitalize,
  qxTriggerOpenDialogForSectionProps,
};
using TQXEditOptionsEx = Set<TQXEditOptionEx>;

enum TQXEditOptionEx2 : uint8_t {
  qxDontAllowDragTextInFields,
  qxDontAllowDragImagesInFields,
  qxEnableDragFieldsInFields,
  qxDisableDragDropInShowFieldsMode,
  qxDisableDoubleclickSelectsMarker,
  qxSuppressReplaceWordsMessage,
  qxAlwaysTriggerFieldFocusEvent,
  qxRowMultiSelect,
  qxDeleteAtEOFRemovesSpaceAfter,
  qxCellMultiSelect,
  qxDisableSelectAll,
  qxClearCellsOnDelete,
  qxShowPageHoverframe,
  qxSaveToFileCreatesBackupfile,
  qxClearSelectionDontRemoveParAttr,
  qxAlwaysLockTextBoxHeight,
  qxNoMiddleMouseBtnScroll,
  qxOnlySelectInSameCell,
  qxRulerSharedBySplitscreenEditors,
  qxSwapCursorKeysInRTLMode,
  qxTABDoesNotChangeNumlevel,
  qxLockResizeOfProptectedTables,
  qxDetectClickOnObjectsOfOtherLayers,
  qxDontEnterHeaderOnClick,
  qxDontEnterFooterOnClick,
  qxObjectInplaceEditorSelecting,
  qxAttrChangeOperateOnParAttr,
  qxDisallowTables,
  qxNeverMoveTextToUndoButCopy,
  qxDisableTouch,
  qxOverwriteTextUseAttrAtInsertionPoint,
  qxDontInheritAttributeBeforeSpace,
};
using TQXEditOptionsEx2 = Set<TQXEditOptionEx2>;

enum TQXEditOptionEx3 : uint8_t {
  qxDontClearNumberingInEmptyPar,
  qxIncIndentActionChangeOutline,
  qxDisableDirectIMEInEditor,
};
using TQXEditOptionsEx3 = Set<TQXEditOptionEx3>;

// What an editor refuses to do.
enum TQXSecurityMode : uint8_t {
  qxSecDontUseGlobalSettings,
  qxSecDontAllowPaste,
  qxSecDontAllowCopy,
  qxSecOnlyInternalClipboard,
  qxSecNoSaveDialog,
  qxSecNoLoadDialog,
  qxSecNoPrintDialog,
  qxSecProtect,
};
using TQXSecurityModes = Set<TQXSecurityMode>;

// How an edit box relates to the size of its text.
enum TQXEditBoxMode : uint8_t {
  qxemLimitTextWidth,
  qxemLimitTextHeight,
  qxemAutoSizeWidth,
  qxemAutoSizeHeight,
};
using TQXEditBoxModes = Set<TQXEditBoxMode>;

// What an edit box tells the objects linked to it.
enum TQXEditBoxLinkMsg : uint8_t {
  qxBeforeClear,
  qxAfterClear,
  qxBeforeLoad,
  qxAfterLoad,
  qxBeforeSave,
  qxAfterSave,
  qxAfterGetFocus,
  qxAfterLoaded,
};

// How a table row is split.
enum TQXSplitRowModeFlag : uint8_t {
  qxDontCopyIndentCells,
  qxAddIndentCell,
  qxOnlyMoveOneCell,
  qxAppendToNextRow,
  qxPrependToNextRow,
  qxDontModifyTemplate,
  qxDontFreeRows,
};
using TQXSplitRowMode = Set<TQXSplitRowModeFlag>;

// When words are checked.
enum TQXSpellCheckStrategie : uint8_t {
  qxspCheckInInit,
  qxspCheckInPaint,
  qxspCheckInInitAndPaint,
};

// What is being done with an embedded object.
enum TQXOCurrState : uint8_t {
  wobLoading,
  wobChecking,
  wobPainting,
  wobClicking,
  wobDblClicking,
};

}  // namespace vexa
