// Flags of paragraphs, and the options and results of their operations.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "platform/runtime/types.h"
#include "wordproc/core/basics/document_kinds.h"
#include "wordproc/core/cursor/text_place.h"
#include "wordproc/core/fwd.h"

namespace vexa {

class TObject;

enum TQXTextObjType : uint8_t;
using TQXTextObjTypes = Set<TQXTextObjType>;

// Frees a paragraph outside any tree, the siblings that follow it and all that lies below them.
struct ParagraphDeleter {
  void operator()(TParagraph* first) const;
};
using ParagraphPtr = std::unique_ptr<TParagraph, ParagraphDeleter>;

// Hosts hold the numbers.
enum TParOneProp : uint8_t {
  paprNewPage,     // a page break before the paragraph; in a table it stands at the row
  paprNewSection,  // the section that SectionID names starts here
  paprPagenrRestart,
  paprNewColumn,
  paprMustInit,      // the characters must be measured again
  paprMustReformat,  // the lines are stale
  paprIsSelected,
  paprCellIsSelected,
  paprHasDroppedMarker,  // a text marker of the cursor may point here
  paprInActive,
  paprIsTable,  // the paragraph is a cell
  paprIsPositioned,
  paprColMerge,  // merged into the cell on the left
  paprColMergeFirst,
  paprRowMerge,  // merged into the cell above
  paprRowMergeFirst,
  paprIsHeader,  // a repeated header row, or a "th" cell
  paprIsFooter,
  paprGridTable,
  paprGridDataRow,
  paprGridDataRowNeedData,  // a generated row that still waits for its cells
  paprAutoFit,
  paprReadFromHTML,  // its meaning is in core/io/web_frames.h
  paprDisableAutoFit,
  paprRightToLeft,
  paprDisableHyphenation,
  paprIsMergeCommandStart,
  paprIsMergeCommandEnd,
  paprIsCollapsed,        // the children are on no page
  paprCanRemoveInAppend,  // an empty one gives way to the paragraph that is appended next, by whomever
  paprHidden,
  paprHasMarkedChar,
  paprHasGraphics,
  paprHasHyphenation,
  paprHasCharSpacing,
  paprDebugMarker,
  paprNeedPreparePaintEvent,
  paprNeedSpellCheckBeforePaint,
  paprIsClippedCell,
  paprIgnoreSPANStyles,
  paprIsCellLabel,
  // A host has typed the paragraph into a cell. A new row that copies the row of that cell goes without it.
  paprTypedInCell,
};
using TParProp = Set<TParOneProp>;

// What stands in the text for a text object.
constexpr char16_t kObjectChar = 1;
constexpr char16_t kOpeningObjectChar = 2;
constexpr char16_t kClosingObjectChar = 3;

// Fields that need no more than their name.
enum TQXTextFieldType : uint8_t {
  qxoPageNumber,
  qxoNextPage,
  qxoPriorPage,
  qxoNumPages,
  qxoDate,
  qxoTime,
  qxoSectionNumPages,
  qxFormCheckbox,
};
std::u16string_view QXTextFieldName(TQXTextFieldType type);

enum TQXCopyParMode : uint8_t {
  qxParCopyName,
  qxParCopyStyles,  // they are always copied
  qxNoParagraphObjects,
  qxAssignCopyToSourceTemplateRef,  // the copy becomes the template of its source
  qxDontCopyCellSubParagaraphs,
  qxDoNotLinkNewParToSource,
};
using TQXCopyParModes = Set<TQXCopyParMode>;

enum TQXSplitCellModeFlag : uint8_t {
  qxOnlySplitMergedCells,
  qxSplitDontBreakUpInGroups,
  qxSplitCreateBefore,
};
using TQXSplitCellMode = Set<TQXSplitCellModeFlag>;

enum TQXParLoadOption : uint8_t {
  qxloadpar_ClearIndents,
  qxloadpar_ClearShading,
  qxloadpar_UseWritingAttr,
  qxloadpar_ClearDefaultCharStyles,
  qxloadpar_AsChildrenPar,  // replaces the children and not the text
  qxloadpar_MinOneChild,
  qxloadpar_OverwriteDestParProperty,
};
using TQXParLoadOptions = Set<TQXParLoadOption>;

enum TQXCharAttrModifyMode : uint8_t {
  qxSetValue,
  qxSetColorValue,
  qxDelete,
  qxAddValue,
  qxSubtractValue,
  qxOrValue,
  qxAndNotValue,
};

// How a data-bound table is filled.
enum TQXGridUpdateMode : uint8_t {
  qxInitDataCells,        // data rows get cells
  qxTwoPassCompleteScan,  // all master records first, then each detail record under its master
  qxRepeatMasterHeader,
  qxRepeatMasterFooter,
  qxLoadDataCells,  // data rows get cells, filled from the adapter
  qxDontAppendToTemplateText,
  qxDisconnectTemplateCell,
  qxAllowSequentialGroups,
  qxSimplyAppendRows,  // existing rows stay; no header or footer rows are made
  qxUpdateDuringPaint,
  qxUpdateDuringPrint,
  qxUpdateDuringSaving,
};
using TQXGridUpdateModes = Set<TQXGridUpdateMode>;

enum TAppendPropertyGridOption : uint8_t {
  qxapBorder,
  qxapLine,
  qxapDontProtectSpacerCell,
  qxapDontProtectName,
  qxapDontProtectData,
  qxapShaded,
  qxapInverse,
  qxapCollapsed,
  qxapNotCollapsable,
  qxapCreateInplaceEditor,
  qxapAppendInThisCell,
  qxapColumnWidthForDataColumn,
};
using TAppendPropertyGridOptions = Set<TAppendPropertyGridOption>;

enum TAppendPropertyGridMode : uint8_t { qxSameLevel, qxNested, qxLevelUp, qxLevelUp2, qxLevelUp3 };

using TQXAppendGridCallback =
    std::function<void(TParagraph& parent, TParagraph& cell, int row, int col, TObject* data)>;

// A group or a row of a property grid.
struct PropertyGridEntry {
  std::u16string caption = {};
  std::u16string name = {};
  TAppendPropertyGridOptions options = {};
  int columnWidth = 0;  // twips; for a group, a negative one is taken from the default font
  std::u16string inplaceClass = {};
  TQXAppendGridCallback modifyCell = {};  // called for every finished cell
};

// True for a character that is protected.
using TQXInternalCheckProtect = std::function<bool(TParagraph& par, int pos)>;

struct AssignOptions {
  bool textToo = false;
  TQXTextObjTypes skipObjects = {};
  bool ignoreParagraphObjects = false;
};

struct DuplicateOptions {
  bool copyText = false;
  bool copyChildren = false;  // a row's cells are copied in any case
  bool linkBefore = false;
  TQXCopyParModes modes = {};
};

struct EmptyOptions {
  TQXTextObjTypes exceptForObjects = {};
  bool exceptForWhiteSpace = false;
  bool ignoreClosingTagsOnly = false;  // of the excepted kinds, only closing halves count as nothing
};

struct GetTextOptions {
  bool objectSymbol = false;  // "<img/>" for each text object
  bool numberText = false;
  bool simpleHTML = false;  // tags for character styles and links
};

struct CompareParOptions {
  bool asNumber = false;
  bool ignoreCase = false;
  bool ignoreSpace = false;
};

enum class CompareMethod : uint8_t { Characters, TextIgnoringCase, Numbers, Dates };

struct FixRightCellOptions {
  bool adjustByPercent = false;  // all cells are scaled, not the last one alone
  int tableDefWidth = 0;         // twips; for a table without a width of its own
  bool convertToPercent = false;
};

// Whether a text object stands alone or is a half of a pair.
enum class ObjectHalf : uint8_t { Single, Opening, Closing };

struct TextMatch {
  int pos = 0;
  int length = 0;
};

struct NumberText {
  std::u16string text;
  const TQXTextStyle* style = nullptr;  // that supplied it
};

// Indexes into the document's colours.
struct ShadingColours {
  int foreground = 0;
  int background = 0;
};

// In twips.
struct BorderIndents {
  int left = 0;
  int right = 0;
  bool operator==(const BorderIndents&) const = default;
};

struct TableCheck {
  bool onlyRows = false;
  TParagraph* headerRow = nullptr;  // the first one
  TParagraph* footerRow = nullptr;  // the last one
};

// The nearest paragraph before a list item that stands on a level further out.
struct OuterLevel {
  const TParagraph* par;
  int level;
};

}  // namespace vexa
