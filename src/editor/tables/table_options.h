// What the editor's table commands take. Hosts hold the numbers of the enumerations.
#pragma once

#include <functional>
#include <string_view>

#include "wordproc/core/paragraph/paragraph_list.h"

namespace vexa {

class TQXCustomRtfEdit;
class TQXDataSetAbstractAdapter;
class TStringList;

// ---- Building

enum TQXTableAddOption : uint8_t {
  qxtblActivateBorders,
  qxtblCreateHeaderRow,
  qxtblCreateFooterRow,
  qxtblAllowNestedTables,  // else a cursor in a table adds rows to that one
  qxtblPlaceCursorInLastCell,
  qxtblAppendTableAtEnd,
  qxtblDontApplyWritingAttr,
  qxtblRowsUseSameWidthPC,
  qxtblContinueRowSpan,
  qxtblReuseCurrentParIfEmpty,
  qxtblCreateDynamicGrid,
  qxtblPutCursorAfterTable,
  qxtblCreateCollapsibleRows,
  qxtblCreateTableAsFreeParagraph,  // the caller owns the result: wrap it in a ParagraphPtr
  qxtblCreateIndentColumn,
  qxtblActivateBordersInIndentCol,
  qxtblCreateSubHeader,
  qxtblCreateSubHeader2,
  qxtblCreateSummaryFooter,
  qxtblCreateSummaryFooter2,
  qxtblReturnCreatedTableObject,
  qxtblDoNotSetColWidthProperty,
  qxtblAlignWithinCurrentIndents,
};
using TQXTableAddOptions = Set<TQXTableAddOption, uint32_t>;

constexpr int kHeaderRowNr = -1, kFooterRowNr = -2;

// Data rows and columns count from 1. The handler drops the cell with qxstParError, and ends the row behind
// it with qxstLevelEnd.
using TQXTableAddCellEvent = std::function<void(int rowNr, int colNr, TParagraph& cell)>;

struct TableStyles {
  const TQXTextStyle* cells = nullptr;  // also of headers and footers without their own
  const TQXTextStyle* header = nullptr;
  const TQXTextStyle* footer = nullptr;
};

struct TableRequest {
  int colCount = 1;
  int rowCount = 1;  // of data rows
  TQXTableAddOptions options = {};
  TQXTableAddCellEvent callBackForText = {};
  TableStyles styles = {};
  TParagraph* widthSourceRow = nullptr;  // the row that the first one continues
  int rowGroupLevel = 0;
};

using TQXPrepareTemplateRow =
    std::function<void(TQXCustomRtfEdit& editor, TParagraph& grid, int rowIndex, TParagraph& row)>;

struct GridRequest {
  std::u16string_view tableName = {};
  TQXDataSetAbstractAdapter* adapter = nullptr;  // in place of the editor's
  TParagraph* parentGrid = nullptr;              // takes the rows as a group of its templates
  int rowHeight = 0;
  TQXTableAddOptions options = {};
  const TStringList* fieldList = nullptr;  // in place of all fields of the adapter
  int rowGroupLevel = 0;
  TableStyles styles = {};
  TQXPrepareTemplateRow doPrepareTemplateRow = {};
  TQXTableAddCellEvent tableAddCellCallBack = {};
};

enum TQXAddParagraphsOption : uint8_t {
  qxtapPutCursorInOuter,
  qxtapPutCursorInInner,
  qxtapCreateAsFreeParagraph,  // the caller owns the result
  qxtapCreateAtEnd,
};
using TQXAddParagraphsOptions = Set<TQXAddParagraphsOption>;

enum TQXTextBoxAutoCreate : uint8_t {
  qxDontCreate,
  qxCreateAtStart,
  qxAppendAtStart,  // behind the text boxes that the text starts with
  qxCreateAtEnd,
};

// ---- Sorting

using TQXParagraphListCompareObj =
    std::function<int(TParagraph& first, TParagraph& second, int column, TQXParagraphCompareModes mode)>;

struct SortRequest {
  TQXParagraphListCompareObj rowCompare = {};  // without one the order stays; see BasisRowCompare
  TQXParagraphCompareModes compareMode = {};
  std::function<bool(TParagraph& row, int column)> rowFilter = {};  // rows that fail are hidden
  TQXListLoadItemsMode mode = {};
  int column = 0;
  int skipFirst = 0, skipLast = 0;          // rows that stay where they are
  const TParagraph* templatePar = nullptr;  // a group is judged by its row that was made from this one
};

// ---- Borders

enum TQXParagraphBordApply : uint8_t {
  qxapSelection,
  qxapParagraph,
  qxapCell,
  qxapColumn,
  qxapRow,
  qxapTable,
  qxapRowFirst,
  qxapRowLast,
  qxapRowOdd,  // rows count from 1 here
  qxapRowEven,
};

enum TQXUpdateBorderProperty : uint8_t {
  qxSetBorderFlags,
  qxSetBorderType,
  qxSetBorderWidth,
  qxSetBorderColor,
  qxSetBorderSpacing,  // has no effect
  qxSetParColor,
  qxSetParShading,
  qxSetInnerBorderFlags,
  qxSetOuterBorderFlags,
};
using TQXUpdateBorderProperties = Set<TQXUpdateBorderProperty>;

// ---- Widths

enum TQXTableFillinColspanCellsMode : uint8_t {
  qxLoopNestedTables,
  qxLoopAllTexts,
  qxDoNotAddColspan,  // the pieces of a wide cell are cells of their own
  qxSetColWidthPC,
};
using TQXTableFillinColspanCellsModes = Set<TQXTableFillinColspanCellsMode>;

// ---- Tables into text, and tidying up

enum TQXConversionMode : uint8_t {
  qxconTabsMultiline,  // a line for each paragraph of a cell
  qxconTabs,
  qxconDotComa,
  qxconOther,
  qxconParagraphs,
  qxconTabsMultilineEx,  // a line for each line of a cell
};

using TQXCheckParagraph = std::function<bool(TParagraph& par)>;

enum TQXDeleteParagraphBreakMode : uint8_t {
  qxWorkWithSelection,
  qxReplaceWithNL,
  qxReplaceWithSPC,
  qxKeepLogicalPar,        // blank paragraphs separate
  qxKeepIfStartWith3SPC,   // so does an indent of three blanks
  qxDeleteTrailingSpaces,  // those that a paragraph starts with
  qxDeleteDoubleSpaceBetweenWord,
};
using TQXDeleteParagraphBreakModes = Set<TQXDeleteParagraphBreakMode>;

struct TrailingSpace {
  bool emptyFieldsToo = false;
  bool keepPageBreakAtEnd = false;
};

struct LeadingSpace {
  bool emptyFieldsToo = false;
  bool inFirstPar = false;  // also the blanks before the first text
};

}  // namespace vexa
