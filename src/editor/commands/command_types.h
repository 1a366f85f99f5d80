// The options and results of the editor's commands on running text.
#pragma once

#include <functional>
#include <string>

#include "wordproc/core/attributes/codes.h"
#include "wordproc/core/fwd.h"

namespace vexa {

// Whether a change by a program may remove protected text.
enum class Protection : uint8_t { Lifted, Holds };

enum TQXMoveItemMode : uint8_t {
  qxMoveNextItem,  // of the kind that was asked for last
  qxMoveHighlight,
  qxMoveTable,
  qxMoveBookmark,
  qxMoveImage,
  qxMoveHeader,
  qxMoveFooter,
  qxMoveHyperlink,
  qxMoveAnnotation,
  qxMovePagebreak,
  qxMoveField,
  qxMoveFootnote,
  qxMoveSectionBreak,
};

// Three ways to name a place in the active text; all count from 0.
struct TextPosition {
  int pos = 0;
  int lin = 0;
  int par = 0, posInPar = 0;

  bool operator==(const TextPosition&) const = default;
};

// The most used character attributes, by the document's numbers for fonts and colours.
struct TAttr {
  WrtStyle style = {};
  int color = 0, bgColor = 0;
  int font = 0, charSet = 0;
  float size = 0;  // points
  int tag = 0;
};

enum TQXEnumTextMode : uint8_t { qxSkipTextObjects, qxSkipText, qxAlsoReportEmptyParagraphs };
using TQXEnumTextModes = Set<TQXEnumTextMode>;
// The position is -1 for an empty paragraph.
using TQXEnumTextCallback =
    std::function<void(TParagraph& par, int pos, TQXTextObj* object, bool& deleteIt, bool& abort)>;

enum TQXStartSpellcheckMode : uint8_t {
  qxStartSpellCheck,
  qxStartThesuarus,
  qxStartSpellAsYouGo,
  qxStopSpellAsYouGo,
  qxShowSpellCheckSetup,
  qxRefreshSpellAsYouGo,
};

enum TQXFindTextMethodOption : uint8_t {
  qxedFindFromStart,
  qxedFindMatchCase,
  qxedFindWholeWord,
  qxedFindBackwards,
  qxedFindNext,  // has no effect
};
using TQXFindTextMethodOptions = Set<TQXFindTextMethodOption>;

enum TQXReplaceTextMethodOption : uint8_t {
  qxedFromStart,
  qxedDontReplaceText,
  qxedMatchCase,
  qxedWholeWord,
  qxedReplaceAll,
  qxedSetParStyle,
  qxedConvertToLink,
  qxedConvertToField,
  qxedConvertToBookmark,
  qxedPasteAttributes,
};
using TQXReplaceTextMethodOptions = Set<TQXReplaceTextMethodOption>;

struct FindRequest {
  std::u16string findText = {};
  TQXFindTextMethodOptions options = {};
  char16_t wildCard = 0;
};

struct ReplaceRequest {
  std::u16string findText = {}, replaceText = {};
  TQXReplaceTextMethodOptions options = {};
  char16_t wildCard = 0;
  std::u16string styleName = {};  // for qxedSetParStyle
  bool showMessageBox = false;    // at the end, unless OnSearchReplaceMessage is set
};

using TQXSearchReplaceMessageEvent =
    std::function<void(std::u16string_view defaultMessage, int count, bool& againFromStart)>;

}  // namespace vexa
