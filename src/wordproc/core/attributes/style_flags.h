// The flags of a text style and the options of its operations.
#pragma once

#include <cstdint>

#include "platform/runtime/types.h"

namespace vexa {

enum TQXTextStyleProp : uint8_t {
  qxstyDontFree,
  qxstyDontChangeName,
  qxstyTabsIgnore,
  qxstyNeedAUpdate,
  qxstyIgnoreTemplate,
};
using TQXTextStyleProps = Set<TQXTextStyleProp, uint8_t>;

// Passing states of a paragraph. Of these, files hold only qxstLoadedFromHTML.
enum TParOneParState : uint8_t {
  qxstHidden,
  qxstHidden2,
  qxstystateProtectTabs,  // Clear and Assign leave the tab stops alone
  qxstLevelBegin,
  qxstLevelEnd,
  qxstParIsBand,
  qxstParError,
  qxstParWarning,
  qxstUserState1,
  qxstUserState2,
  qxstUserState3,
  qxstUserState4,
  qxstystateMarked,
  qxstystateDebugLock,
  qxstAdjustBoxWidth,
  qxstClipParOnPaint,
  qxstCellAutoWidth,  // a cell without a width of its own
  qxstHasArabicText,
  qxstLoadedFromHTML,  // its meaning is in core/io/web_frames.h
  qxstIsDivTreeParagraph,
  qxstTemporaryMarkerForQuorile,
  qxstStartingComment,
  qxstBordersIncludeIndentRight,
};
using TQXTextStyleStates = Set<TParOneParState, uint32_t>;

enum TQXBackgroundImageModeFlag : uint8_t {
  qxbkTile,
  qxbkScaleAspectRatio,
  qxbkStretchW,
  qxbkStretchH,
  qxbkHCenter,
  qxbkRight,
  qxbkBottom,
  qxbkVCenter,
  qxbkPaintCellRect,
  qxbkFillAllLines,
  qxbkFromCorner,  // tiles begin at the corner of the rectangle, and not of the page
};
using TQXBackgroundImageMode = Set<TQXBackgroundImageModeFlag, uint16_t>;

enum TQXStyleAsIniOption : uint8_t {
  qxINI_Names,
  qxINI_CharAttr,
  qxINI_ParAttr,
  qxINI_Borders,
  qxINI_ParSpecial,
  qxINI_Tabstops,
  qxINI_KeepExisting,
  qxINI_IsDefaultStyle,
  qxINI_GetNumberDescription,  // the attributes of the number style in place of its number
};
using TQXStyleAsIniOptions = Set<TQXStyleAsIniOption>;

struct AttrGroups {
  bool parAttr = false;
  bool charAttr = false;
  bool borderAttr = false;
};

// Which own attributes give way where a new style defines them too.
struct StyleClearing {
  bool parAttr = false;
  bool charAttr = false;
};

struct CharPropsOptions {
  bool useInherited = true;
  bool overwrite = true;  // also what the record defines already
};

struct StyleCharAttrOptions {
  bool useInherited = true;
  bool clear = true;  // the record starts empty
};

struct BorderOptions {
  bool init = true;       // the record starts empty
  bool overwrite = true;  // also entries that are not 0
};

struct QXSSWriting {
  bool names = false;    // the own name, the base style and the next style
  bool charAttr = true;  // by name; without it character attributes are written as numbers
  bool tabAttr = true;
  bool onlyUsePTag = false;  // everything as numbers, which only the same document properties understand
  bool abbreviated = false;
  bool ownName = true;  // with names, writes the own one too
};

struct QXSSReading {
  bool merge = false;  // keeps the attributes that are there, the name and the base style
  bool abbreviated = false;
  bool overrideValues = false;  // keeps the attributes that are there, but takes names
};

struct CSSWriting {
  bool charAttr = true;
  bool createCRNL = false;
  bool addBorderProps = false;
  bool ignoreMargins = false;
  bool ignoreIndentFirst = false;
  int basisIndent = 0;  // the left margin of a style without a left indent, in twips
  bool writePXValues = false;
  bool forBrowsers = false;  // writes what these understand, such as line heights in sizes of the font
  // The size of the largest letters in the text, in points * 100; 0 for the size that the style says.
  int largestLetters = 0;
};

}  // namespace vexa
