// The numbered commands and options of IQXEditor (editor.h). A number that is not here does nothing.
#pragma once

#include <cstdint>

namespace vexa {

// For TextCommand, whose two numbers are called a and b here. It answers -1 unless a line says otherwise.
enum EditorCommand : int32_t {
  kCmdResetTableWidths = 1,  // a & 1: in all texts; b & 1: to the full width
  // Bits of a: 1 also from tables, 2 entries are links, 4 the text follows the bookmark, 8 not only outline
  // paragraphs, 16 makes no bookmarks, 32 page numbers are no links. b & 1: no layout now.
  kCmdTableOfContents = 2,
  kCmdZero = 3,                // answers 0
  kCmdMaxParagraphLength = 4,  // a, for typing
  kCmdShowCursor = 5,
  kCmdPlainTextAttr = 6,  // answers its index; bits of a: 1 sets it to b, 2 locks, 4 unlocks
  // a: 0 checks, 1 thesaurus, 2 and 3 start and stop checking while typing, 4 set-up, 5 from the start, 6
  // from the cursor, 7 shows the word.
  kCmdSpelling = 7,
  kCmdSelectCell = 8,          // a: adds it to the selection
  kCmdReformatFailed = 9,      // answers whether the last ReformatAll did
  kCmdSelectSpecialText = 10,  // a: the kind, as for SpecialTextAttr
  kCmdIsSelected = 11,         // answers 1 or 0
  kCmdSyntax = 12,             // a: as kTextSyntax
  kCmdJoinTables = 13,         // these two answer how many
  kCmdMergeMarkedCells = 14,
  kCmdHideFieldTexts = 15,  // while their names are shown; a: no layout now; b: no repaint
  kCmdReadSelectionAttr = 16,
  kCmdIdleTime = 17,         // answers the milliseconds since the last key
  kCmdMarkParagraphs = 18,   // bits of a: 1 for layout, 2 for measuring, 4 for the spell check
  kCmdUndoCount = 19,        // answers the number of steps
  kCmdDesktopGradient = 20,  // a: its second colour; b: horizontal
  kCmdAddTab = 21,           // at a; b: kind + 256 * fill + 65536 * colour. Answers 1 or 0
  kCmdDeleteTab = 22,        // likewise
  kCmdClearTabs = 23,        // answers 1
  kCmdBackground = 25,       // a 0 answers the page that is painted; others have no effect
  kCmdMergeObjects = 26,     // a: the type of objects that MergeText fills; b: only those marked for it
  kCmdTextExtent = 27,       // answers, in twips; a: 0 the height, 1 the width, 2 the height of all pages
  kCmdPageNumber = 28,       // answers that of the cursor, as it is printed
  kCmdFeatures = 29,         // answers bits: 1 tables, 2 numbers, 4 number styles, 8 levels, 16 styles
  kCmdTypeVersion = 30,      // a 1: with the library's folder
  kCmdDummyText = 31,        // a sentences of up to b + 4 words; 0 chooses
  kCmdLogging = 377,         // a: on; b: the details
};

// For TextCommandStr. It answers an empty text unless a line says otherwise, and "ERR:" with the reason when
// it fails.
enum EditorTextCommand : int32_t {
  kTextDefaultStyle = 1,         // answers the one before; number & 2: only one that exists
  kTextLines = 2,                // answers the text, with CR LF behind each line of the layout
  kTextClipboardSaveFormat = 3,  // these two answer the one before; a negative number only asks
  kTextClipboardLoadFormat = 4,
  kTextSynchronize = 5,     // a format in which the other editor follows this one; empty: off
  kTextDownloads = 6,       // a text allows them, an empty one ends them; answers "1"
  kTextOutlineByStyle = 7,  // paragraphs of that style get the number as their level; empty: none has one
  kTextOutlineByStart = 8,  // likewise those that start with the text
  kTextTagPair = 9,         // types <text> and its end tag round the selection
  kTextSelectPrinter = 10,  // by a part of its name. These answer "1" or "0"
  kTextPrint = 11,          // pages such as "1,3-5", "@@ODD@@" or "@@EVEN@@"
  kTextPrinters = 12,       // answers their names
  kTextBeginPrint = 13,     // a job of that title
  kTextEndPrint = 14,
  kTextHideFieldTexts = 15,  // as kCmdHideFieldTexts
  // The highlighter: 0 none, 1 XML, 2 XML in formatted text, 3 fields, 4 fields and bands. The lines of the
  // text are the start and the end of a field, and the characters of bands and groups. Answers "1".
  kTextSyntax = 16,
  kTextConvertTokens = 17,    // into fields and bands; the same lines. Answers what is wrong with them
  kTextDefaultFont = 18,      // its name and its points, also for the whole process
  kTextKeepPageSize = 19,     // as the default
  kTextAnnotation = 20,       // inserts one; the number is how it is painted
  kTextImageResolution = 21,  // of the next two files: x + 10000 * y
  kTextImageOptions = 22,     // a number of 2 or more: in colour; the text: PageImageOption, in digits
  kTextSaveBmp = 23,          // the page of that number
  kTextSavePng = 24,
  kTextCharacter = 32,    // answers the one at the cursor
  kTextNotPossible = 34,  // answers "<not possible>"
  kTextParagraph = 35,    // number 0 answers the cursor's, others replace it
  kTextLine = 36,
  kTextWord = 37,
  kTextFontList = 38,  // the only fonts that are offered, between commas
  // Number 1: only the cursor's. Between the cells: "TAB", "TABPAR", "PAR" or the text. Answers how many.
  kTextTablesToText = 39,
  kTextWordDelimiters = 40,  // for the whole process; number 0 makes letters of the characters
  kTextLinesToo = 41,        // as kTextLines
  // Moves to the paragraph of that name, or with number & 1 with that text; & 4: unchecked. Answers "1", or
  // with & 8 its text.
  kTextFindParagraph = 42,
  kTextDeleteFields = 43,  // of that name, or "*ALL*"; with a number also their text
  kTextFieldFormat = 44,   // for the next two; "RTF" at first
  // Answers the text within the pair of that name. The number is its type; 0x1000 compares the source, and
  // 0x2000 searches from the cursor.
  kTextReadEmbedded = 45,
  kTextWriteEmbedded = 46,    // name=text; answers "1"
  kTextPaperBins = 47,        // answers number=name for each
  kTextHyperlinkSymbol = 48,  // key=font: links of that "rel" or style end in the character of that number
  kTextBulletFont = 49,       // for the whole process; answers the one before
  kTextDeleteBookmarks = 50,  // these three are as kTextDeleteFields, and answer how many
  kTextDeleteFieldPairs = 51,
  kTextDeleteHyperlinks = 52,
  kTextBoxName = 200,  // these answer for the text box round the cursor
  kTextBoxParName = 201,
  kTextBoxAttribute = 202,  // the number is the code of an attribute that holds a text
  kTextSetBoxName = 210,
  kTextSetBoxParName = 211,
  kTextSetBoxAttribute = 212,
  kTextLog = 377,
  kTextLogFile = 378,
};

// The groups of SetBProp. docs/host-numbers.md lists the ids in each.
enum OptionGroup : int32_t {
  kGroupSingleSwitches,
  kGroupEditing,
  kGroupEditingEx,
  kGroupProtection,
  kGroupClickable,
  kGroupObjectWriting,
  kGroupView,
  kGroupWebPage,
  kGroupFormat,
  kGroupFormatEx,
  kGroupDroppedFiles,
  kGroupPrinting,
  kGroupClipboard,
  kGroupSecurity,
  kGroupProcessSecurity,
  kGroupFormatEx2,
  kGroupViewEx,
  kGroupEditingEx2,
};

// The ids in kGroupSingleSwitches.
enum SingleSwitchId : int32_t {
  kSwitchInserting = 0,  // off: typing overwrites
  kSwitchWordWrap = 1,
  kSwitchSinglePage = 2,
  kSwitchNoCaret = 3,
  // The value is a mode: 0 never, 1 on screen, 2 in print, 3 always. Others only read.
  kSwitchHiddenTableBorders = 4,
  kSwitchPageNumberInGap = 5,
  kSwitchWebPage = 6,
  kSwitchOneClickLinks = 7,
  kSwitchSunkenFrame = 8,
  kSwitchEnabled = 9,
  kSwitchReadOnly = 10,
  kSwitchAcceptFiles = 11,
  kSwitchModified = 12,
  kSwitchWantReturns = 13,
  kSwitchWantTabs = 14,
  kSwitchKeepFontsAndImages = 15,  // when the document is cleared
  kSwitchUnused = 16,              // reads 0
  kSwitchInches = 17,              // for the whole process; off: centimetres
  kSwitchCopyRowsWithText = 18,
  kSwitchPopupAfterWordClick = 19,
  kSwitchUnusedToo = 20,
  kSwitchNoPopup = 21,
  kSwitchCaretBlinks = 22,
  kSwitchDottedColouredBorders = 23,  // for the whole process
  kSwitchTableCaptions = 24,
  kSwitchUpdateAtOnce = 25,
  kSwitchUpdateAfterZoom = 26,
  kSwitchForceArabic = 28,
  kSwitchFixRightToLeftAttr = 29,
  kSwitchShowRightToLeftCarets = 30,
};

}  // namespace vexa
