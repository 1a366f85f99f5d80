// What the editing engine's hit tests, moves and typing take and answer.
//
//   window pixels + scroll offsets = desktop pixels, on which the paint pages lie at the current zoom
//   twips count from the corner of a paint page, device units from that of a formatted page
#pragma once

#include <array>
#include <functional>
#include <string>

#include "wordproc/core/attributes/codes.h"
#include "wordproc/core/cursor/text_place.h"
#include "wordproc/core/pages/page_records.h"
#include "wordproc/core/textobjects/text_object_types.h"

namespace vexa {

// ---- Hit tests

enum TQXMouseMarginArea : uint8_t {
  qxInsidePaintPage,  // no page was hit
  qxTopMargin,
  qxBottomMargin,
  qxLeftMargin,
  qxRightMargin,
  qxAfterTextBody,
  qxInsideTextBody,
};

// The handles of a selected object, clockwise from the top left.
enum TQXPaintSizerRects : uint8_t {
  qxSizeNone,
  qxSiz_TL,
  qxSiz_TM,
  qxSiz_TR,
  qxSiz_MR,
  qxSiz_BR,
  qxSiz_BM,
  qxSiz_BL,
  qxSiz_ML,
};

enum TQXRTFPositionAtXYMode : uint8_t {
  qxCoordProcessedBy_GetRTFPageAtXY,  // margins that are not shown have been added to the point
  qxRTFData_HasPriority,              // a header, footer or text box at the point wins over the body
  qxLocateDisplacedImages,            // with a negative page: images that lie on the desktop
  qxLocateObjectsLinkedInOtherLayers,
  qxIgnoreTableBorders,  // which a mouse could drag
};
using TQXRTFPositionAtXYModes = Set<TQXRTFPositionAtXYMode>;

enum TQXGetXYPositionAtRTFMode : uint8_t { qxUseBaseline, qxCalcScrolling, qxUseBottomLine, qxRightPosition };
using TQXGetXYPositionAtRTFModes = Set<TQXGetXYPositionAtRTFMode>;

struct PageSearch {
  bool findNextPage = false;  // a point beside all pages belongs to the nearest
  bool useMargins = false;    // the desk left and right of a page belongs to it
};

// A point on a paint page. Whoever answers it says in which units.
struct PagePoint {
  int paintPage = -1;
  TQXPoint point = {};

  explicit operator bool() const { return paintPage >= 0; }
};

// A point on a formatted page, in its device units.
struct FormattedPoint {
  TQXVirtPage* page = nullptr;
  int paintPage = -1;
  int rtfPageNr = -1;  // from 0
  TQXPoint point = {};

  explicit operator bool() const { return page != nullptr; }
};

// All that lies under a point. Objects, handles and links are told also when no text was found.
struct PositionHit {
  bool found = false;
  TQXRTFDataBlock* block = nullptr;
  TextPlace place = {};
  TQXFrameBorder frameBorder = {};
  TQXTextObj* textObject = nullptr;
  TQXPaintSizerRects sizerElement = qxSizeNone;
  TQXPageHoverRects* pageHoverLink = nullptr;
  bool atLineEnd = false;  // the point lies behind the line's characters
  bool belowText = false;
  int lineNr = -1;  // the record on the formatted page
};

// ---- Moves

enum TQXMoveMode : uint8_t {
  qxmLStart,
  qxmLEnd,
  qxmPagUp,
  qxmPagDown,
  qxmHome,
  qxmEnd,
  qxmCLeft,
  qxmCRight,
  qxmCUp,
  qxmCDown,
  qxmWLeft,
  qxmWRight,
  qxmEndOfSelection,
  qxmStartOfSelection,
  qxmFieldStart,
  qxmFieldEnd,
  qxmRowUp,
  qxmRowDown,
  qxmColumnLeft,
  qxmColumnRight,
  qxmTableUp,
  qxmTableDown,
  qxmNextLayer,
  qxmPrevLayer,
};

// ---- Typing

// The characters of typed text that are commands.
constexpr char16_t kBackspaceKey = 8, kPageBreakKey = 12, kReturnKey = 13, kDeleteKey = 127;

// What the editor and the typing engine tell each other between keys.
struct TypingState {
  std::u16string inputBuffer;  // typed ahead; goes in before the next text
  int ignoreNextXChars = 0;
  bool protectSelectionUntilUnselected = false;  // nothing is typed while the caret is at its start
  bool lockGUI = false;                          // a deletion is under way: nothing is to be painted
  bool needFullReformat = false;                 // the last input reached beyond its paragraph's lines
};

using TQXEditFieldCheckInputString =
    std::function<void(TQXTextObj& field, std::u16string& text, bool& abort)>;

enum TQXInputFootnoteMode : uint8_t {
  qxPlaceCursorInFootnote,
  qxCreateNumberInFootnote,
  qxNumberInFootnoteIsSuperScript,
};
using TQXInputFootnoteModes = Set<TQXInputFootnoteMode>;

// What is not the same throughout the selection.
struct TQXBlockAttribute {
  WrtStyle unionStyle;  // the styles that all of it has
  bool fontDiffers = false, sizeDiffers = false, colorDiffers = false, bkColorDiffers = false;
  bool alignDiffers = false, indentfirstDiffers = false, indentleftDiffers = false,
       indentrightDiffers = false;
  bool spacebeforeDiffers = false, spaceafterDiffers = false, spacebetweenDiffers = false;
  bool parcolorDiffers = false, parshadingDiffers = false, parstyleDiffers = false;
  bool parInTableDiffers = false, parIDDiffers = false, parBorderDiffers = false;
};

// ---- Spelling

enum TSpellCheckResultFlag : uint8_t { spIgnored, spMisSpelled, spHyphenate, spReplaceWord };
using TSpellCheckResult = Set<TSpellCheckResultFlag>;
using TSpellCheckHyphen = std::array<uint8_t, 16>;  // characters of the word, from 1 and ascending
using TSpellCheckWordEvent = std::function<void(std::u16string& word, TSpellCheckResult& result,
                                                TSpellCheckHyphen& hyphenPos, TParagraph& par, int pos)>;

// ---- The caret

enum TQXPaintCursorMode : uint8_t {
  qxSolidCaret,
  qxInvertedRect,
  qxInvertedLine,
  qxDontDrawCaret,
  qxDottedLine
};

// In pixels of the window. Where the place was not found, it is the best guess.
struct CaretBox {
  int x = 0, y = 0, w = 0, h = 0;
  bool found = false;
};

// What the editor tells the engine of the user's hands.
struct PointerState {
  bool mouseDown = false;
  bool altKeyDown = false;
  bool touchOP = false;  // handles are easier to hit
};

}  // namespace vexa
