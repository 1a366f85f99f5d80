// The editor's link for text objects: codes, hyperlinks, bookmarks, style spans, the table of contents,
// footnotes, text boxes, symbols and in-place editors.
//
// A pair is named by its opening half. Commands that insert answer nullptr when the change is refused. Points
// are pixels of the window.
#pragma once

#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "editor/commands/editor_commands.h"
#include "wordproc/core/textobjects/object_lists.h"

namespace vexa {

enum TQXInputCodeOption : uint8_t {
  qxinpWrapSelectedText,    // which stays selected; without this option a selection is deleted
  qxinpDeleteSelectedText,  // wins over the first
  qxinpPlaceCursorAfterStart,
  qxinpDropMarkersOutside,
  qxinpDropMarkersInside,
  qxinpNewParagraph,  // when the paragraph holds an object of the type already
  qxinpAutoTabs,      // a tab for each open qxobjCode
};
using TQXInputCodeOptions = Set<TQXInputCodeOption>;

enum TQXCreateTableOfContentsModeFlag : uint8_t {
  qxtocAlsoProcessTables,
  qxtocCreateHyperlinks,
  qxtocLocateTextAfterBookmark,  // an entry's text is the paragraph behind that of its bookmark
  qxtocUseParIsOutline,          // attr::ParIsOutline makes a heading, and no other paragraph is an entry
  qxtocUseOUTLINELEVEL,          // attr::NumberLevel makes a heading
  qxtocCreateOutlineBookmarks,   // without it, only headings that have a bookmark are entries
  qxtocCreateHyperlinkNumbers,
};
using TQXCreateTableOfContentsMode = Set<TQXCreateTableOfContentsModeFlag>;

struct ContentsRequest {
  std::u16string_view name = {};
  // Only bookmarks with this in their name count; new ones start with it.
  std::u16string_view bookMarkId = {};
  TQXCreateTableOfContentsMode mode = {};
  std::u16string_view titleText = {};
  TParagraph* firstPar = nullptr;  // these two are of the top level, and both are looked at
  TParagraph* stopPar = nullptr;
};

struct CodeRenaming {
  bool fromAllBlocks = false;
  bool caseSensitive = false;
};

struct BookmarkDeletion {
  bool marks = true;  // counts only with the text; without it the marks go in any case
  bool text = false;
};

struct HyperlinkTexts {
  std::u16string link;   // what is shown
  std::u16string stamp;  // where it leads
};

// Twips.
struct TextBoxPlace {
  int w = 0, h = 0;
  int relx = 0, rely = 0;
};

struct InplaceEditRequest {
  std::u16string_view editName = {}, inplaceClass = {};
  int fieldWidth = 0;
  int fieldHeight = -1;  // twips; a negative one is that of the font
  std::u16string_view editText = {}, editCommand = {}, params = {};
};

// In place of a name: every object of the type.
constexpr std::u16string_view kAllCodeNames = u"*ALL*";

class EditorObjects : public EditorCommands {
 public:
  // ---- Inserting and changing codes (codes.cpp) ----

  TQXTextObj* InputCode(TQXTextObjType code, std::u16string_view name = {}, std::u16string_view command = {},
                        TQXInputCodeOptions options = {});
  int InputCodeMarker() const { return inputCodeMarker_; }  // the last one that it dropped; 0 for none
  TQXTextObj* InputSingleCode(TQXTextObjType code, std::u16string_view name = {},
                              std::u16string_view command = {});
  TQXTextObj* InputTextProtection(TQXInputCodeOptions options = {});
  // Returns the number of objects, in which a pair counts twice.
  int CodeRename(TQXTextObjType type, std::u16string_view oldName, std::u16string_view newName,
                 CodeRenaming how = {});
  // With their contents the pairs of the active text go; without, the objects of all texts. Counts pairs.
  int CodeDeletePairs(TQXTextObjType type, std::u16string_view name, bool contents);
  // Saves the text between a pair, or replaces it; loading from no stream empties it.
  bool CodeLoadSaveEmbeddedText(TStream* stream, std::u16string_view format, bool saveText,
                                std::u16string_view name, TQXTextObjType code, TQXCodeLocateOptions options);

  // ---- Finding codes (code_search.cpp) ----

  // These return the innermost open pair, and add all to the list from the inside out. A place that is
  // nowhere means the cursor, and a count of 0 no limit.
  TQXTextObj* OpenCodes(TextPlace place, TQXTextObjList* list, TQXTextObjTypes codes, int maxCount = 0) const;
  TQXTextObj* OpenCodes(TQXPoint point, TQXTextObjList* list, TQXTextObjTypes codes, int maxCount = 0);
  TQXTextObj* OpenCodesAtCP(TQXTextObjList* list, TQXTextObjTypes codes) const {
    return OpenCodes(TextPlace{}, list, codes);
  }
  TQXTextObj* OpenCodeAtCP(TQXTextObjType code) const { return OpenCodesAtCP(nullptr, {code}); }
  TQXTextObj* OpenCodeAt(TextPlace place, TQXTextObjTypes codes) const {
    return OpenCodes(place, nullptr, codes);
  }
  TQXTextObj* OpenCodeAt(TQXPoint point, TQXTextObjTypes codes) { return OpenCodes(point, nullptr, codes); }
  int OpenCodesAtCPDepth(TQXTextObjType code) const;

  TQXTextObj* CodeInsideOf(TextPlace place, TQXTextObjType type) const;
  TQXTextObj* CodeInsideOf(TQXTextObjType type) const { return CodeInsideOf(TextCursor()->Place(), type); }
  TQXTextObj* CodeInsideOf(TQXPoint point, TQXTextObjType type, TextPlace* hit = nullptr);
  bool CodeObjectAtXY(TQXPoint point, TQXTextObj*& code);  // false for a floating one, which is still told

  // Adds to the list, and returns whether it has any item.
  bool GetCodeTags(TQXTextObjList& list, TQXTextObjType code, std::u16string_view name,
                   bool globalSearch) const;
  TQXTextObjList CodeListTags(TQXTextObjType code, std::u16string_view name, bool globalSearch) const;
  bool CodeExistInText(TQXTextObjType code, bool globalSearch, const TParagraph* startPar = nullptr) const;

  TextPlace CodeLocate(std::u16string_view name, TQXTextObjType code, TQXTextObjModes modes,
                       TQXCodeLocateOptions options, std::u16string_view sourcePattern = {}) const {
    return RTFData()->CodeLocate(name, code, modes, options, sourcePattern);
  }
  bool CodeMoveTo(std::u16string_view name, TQXTextObjType code, TQXTextObjModes modes,
                  TQXCodeLocateOptions options);
  bool CodeSelect(std::u16string_view name, TQXTextObjType code, Document::CodeSelectOptions extent,
                  TQXCodeLocateOptions options) {
    return RTFData()->CodeSelect(name, code, extent, options);
  }
  bool CodeSelectText(const TQXTextObj* eitherHalf, bool includingTags);

  // ---- Hyperlinks and style spans (links.cpp) ----

  TQXTextObj* InputHyperlink(std::u16string_view linkText, std::u16string_view url);
  // These two enclose the selection, or change the pair whose whole text it is.
  TQXTextObj* InputHyperlink(std::u16string_view url);
  TQXTextObj* InputSpanObjects(TQXAbstractCharAttrInterface* attributes);
  std::optional<HyperlinkTexts> ReadHyperlink() const;
  TQXTextObj* HyperlinkAtCP() const;
  bool HyperlinkSelect(std::u16string_view url, bool onlyText);
  bool HyperlinkMoveTo(std::u16string_view url);
  void DeleteHyperlink(bool removeText);
  // Makes links of specially underlined text that its target follows as hidden text. Returns their number.
  int HyperlinkConvertOldVMQ3Links(bool onlyIfHiddenTextWasFound);

  // ---- Bookmarks (bookmarks.cpp) ----

  TQXTextObj* BookmarkInput(std::u16string_view name, bool placeCursorBetweenTags = false);
  // The name of the paragraph's first bookmark. A new one is named by the format, with its tag for "%d".
  std::u16string BookmarkForceInPar(TParagraph* par, std::u16string_view format);
  bool BookmarkSelect(std::u16string_view name, bool onlyText);
  bool BookmarkMoveTo(std::u16string_view name, bool globalSearch = false);
  bool BookmarkMoveToNext(std::u16string_view name, bool findAnyName);
  int BookmarkFind(std::u16string_view name, bool globalSearch = false) const;  // its position, or -1
  void BookmarkDelete(std::u16string_view name, BookmarkDeletion what);
  void BookmarkDeleteMarkers(std::u16string_view name);
  void BookmarkDeleteAllMarkers() { BookmarkDeleteMarkers(kAllCodeNames); }
  bool BookmarkDeleteInPar(std::u16string_view nameStart, TParagraph* par);
  void BookmarkGetList(TStringList& list, bool fromAllBlocks) const;
  void BookmarkGetList(TQXTextObjList& list, bool fromAllBlocks) const;
  TQXTextObj* BookmarkAtXY(TQXPoint point) { return CodeInsideOf(point, qxobjBookmark); }
  TQXTextObj* BookmarkAtCP() const;
  static TQXTextObj* BookmarkAtParLin(TextPlace place);  // either half
  static TQXTextObj* BookmarkFirstObjInPar(const TParagraph* par);
  static std::u16string BookmarkFirstInPar(const TParagraph* par);

  // ---- The table of contents (contents_table.cpp) ----

  // At the cursor, or in place of the one that the text has. Returns the number of entries.
  int CreateTableOfContents(const ContentsRequest& request);

  // ---- Footnotes, text boxes, text fields and in-place editors (notes.cpp) ----

  TQXTextObj* InputFootnote(std::u16string_view initText, TQXInputFootnoteModes mode);
  TQXTextObj* FootNoteInsert(std::u16string_view text,
                             char16_t mark = 0);  // a reference without a text block
  TQXTextObj* FootNoteAtCP() const;
  bool FootnoteFindNext() { return FindFootnote(false); }
  bool FootnoteFindPrior() { return FindFootnote(true); }
  void FootnoteGetList(TStringList& list, bool fromAllBlocks) const;  // name=source
  void FootnoteGetList(TQXTextObjList& list, bool fromAllBlocks) const;
  void ImageGetList(TQXTextObjList& list, bool fromAllBlocks) const;

  // The bytes are of any format. QXTextObjGetDataBlock gives the text of the box.
  TQXTextObj* InputTextbox(const TextBoxPlace& place, std::string_view initBytes = {}, bool activate = false);
  TQXTextObj* InputTextFieldName(std::u16string_view name, std::u16string_view mask = {},
                                 std::u16string_view params = {});
  TQXTextObj* InputTextField(TQXTextFieldType type, std::u16string_view mask = {},
                             std::u16string_view params = {});
  TQXTextObj* InputInplaceEdit(const InplaceEditRequest& request);

  // ---- Symbols (symbols.cpp) ----

  TQXTextObj* InputSymbol(uint32_t codePoint, std::u16string_view fontName = {});
  // Each emoji with its modifiers becomes a symbol, and the rest text. Returns the last symbol, unless text
  // follows it.
  TQXTextObj* InputSymbol(std::u16string_view unicodes, std::u16string_view fontName, bool skipLowUnicodes);
  int FixFontsOfText(std::span<const std::u16string> replacementFonts, int charset);

 protected:
  using EditorCommands::EditorCommands;

  // The objects of a type in all texts, or in the displayed one.
  std::vector<TQXTextObj*> ObjectsOfType(TQXTextObjType type, bool fromAllBlocks) const;
  // Asks whether the text may change, runs an insertion as one EditorChange, and announces it.
  TQXTextObj* Inserted(const std::function<TQXTextObj*()>& insert,
                       Protection protection = Protection::Lifted);
  // The same for a single object, which does not take the place of protected text.
  TQXTextObj* InsertedSingle(const std::function<TQXTextObj*()>& insert) {
    return Inserted(insert, Protection::Holds);
  }
  void FinishChange();
  // InputCode and InputSingleCode for use inside such a change.
  TQXTextObj* PutPair(TQXTextObjType code, std::u16string_view name, std::u16string_view command,
                      TQXInputCodeOptions options);
  TQXTextObj* PutSingle(TQXTextObjType code, std::u16string_view name, std::u16string_view command);

 private:
  TQXTextObj& EnclosePair(TextSpan text, TQXTextObjType code, std::u16string_view name,
                          std::u16string_view command);
  int RemovePairs(TQXTextObjType type, std::u16string_view name);
  int RemovePairsWithText(TQXTextObjType type, std::u16string_view name);
  bool ReplaceEmbeddedText(TextSpan old, TStream* stream, std::u16string_view format);
  TQXTextObj* PutSymbol(uint32_t codePoint, std::u16string_view fontName);
  TextPlace PlaceAtPoint(TQXPoint point);
  TextSpan RoomForPair(TQXTextObjType code, TQXInputCodeOptions options);
  TQXTextObj* PairRoundSelection(TQXTextObjType type) const;  // recorded as about to change
  bool FindFootnote(bool back);

  int inputCodeMarker_ = 0;
  int lastBookmarkMovedTo_ = 0;  // its running number
};

}  // namespace vexa
