// Writes a document as HTML or XHTML: headers, then the main text, then footers and footnotes.
//
// Tags always nest: a link that reaches over several paragraphs is closed and opened again. Whatever comes
// from the document is escaped or checked (harmless.h), so that no document can put a script into the page.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "formats/htmlwriter/harmless.h"
#include "platform/fonts/symbol_characters.h"
#include "platform/images/bitmap.h"
#include "wordproc/core/attributes/char_attr.h"
#include "wordproc/core/attributes/style_flags.h"
#include "wordproc/core/io/abstract_interfaces.h"
#include "wordproc/core/io/writer.h"
#include "wordproc/core/tables/saved_widths.h"

namespace vexa {

class TQXODataContainer;

// Set by the option words of the same names.
struct QXHTMLWriteOptions {
  bool useDefaultFont = false;  // it is written once, and runs do not repeat their paragraph's font
  bool writeBaseFont = false;   // as a basefont tag in place of a style of the body
  bool writeAllFontNames = false, dontWriteFontParams = false;
  bool writeSPAN = true;  // "-writefont" asks for font tags
  bool pageInfo = false;
  bool dontEmbedImages = false, prependCID = false;
  bool writePXValues = false;
  bool dontWriteStyleParam = false, useSTDWidthHeight = false, writeAllColWidths = false;
  bool writeBorderAsStyle = true;  // unless "-dontwriteborderasstyle"
  bool noAutoNBSP = false;
  bool ignoreHeaderFooter = false;
  bool dontWriteListType = false, writeNumbers = false;
};

class TQXHTMLWriter : public TQXCustomTextWriter {
 public:
  explicit TQXHTMLWriter(TQXRTFDataCollectionBase& document);
  void SetOptions(std::u16string_view format) override;
  bool WriteChar(char16_t c) override;

  QXHTMLWriteOptions htmlOpt;
  std::u16string BodyExtra;  // the host's own parameters of the body tag, written as they are

 protected:
  bool WriteHeader() override;
  bool WriteFooter() override;
  void WriteElements(int sectionID) override;
  bool WriteElementStart(TQXRTFDataBlock& block) override;
  bool WriteElementEnd(TQXRTFDataBlock& block) override;
  bool WriteParagraphStart(TParagraph& par, TQXParagraphType type) override;
  bool WriteParagraphEnd(TParagraph& par, TQXParagraphType type, bool needEnd) override;
  bool UpdateCharAttrEx(uint32_t index, TParagraph* par, int pos) override;
  bool CloseCharAttrTags() override;
  bool WriteHyphen() override;
  bool WriteObject(TQXTextObj& textObj, TParagraph& par, int pos) override;
  virtual bool HasStyleSheet() const;
  virtual void WriteStyleSheet();
  // Whether the file travels beside the page. Otherwise the page holds it itself.
  virtual bool TakeAttachedFile(std::u16string_view /*name*/, std::string_view /*bytes*/) { return false; }

  std::string beforeHeader_;  // a line before everything else

 private:
  // A paragraph between its start and its end.
  struct OpenElement {
    std::string tag = {};  // empty for a cell that continues another, of which nothing is written
    size_t lists = 0;      // those that were open before it, and stay open
    bool isList = false;
    std::string_view closesText = {};                          // of a cell: the end tag behind its own text
    int maxCol = 0;                                            // of a table: the cells of its longest row
    std::shared_ptr<const SavedWidths> widths = {};            // of a table
    std::shared_ptr<const std::vector<SavedCell>> cells = {};  // of a row
    size_t passedCells = 0;                                    // how many of "cells" are written
    bool dontWriteCellBrd = false;  // of a table and its rows: the parameter "border" draws them
  };
  // A list that numbered paragraphs have opened.
  struct TQXHTNumberRef {
    const TQXTextStyle* numStyle;
    int numGroup;  // of an outline; 0 for simple lists
    int numLevel;
    std::string_view closedTag;
    int next = 0;                    // the number that a browser gives the next item
    std::u16string textBefore = {};  // what stands before each item, if that is no number
  };
  struct OpenPair {
    const TQXTextObj* object;
    bool written = false;
    bool wasWritten = false;  // in an earlier paragraph
  };

  // ---- Head and small pieces (html_writer.cpp)
  void WriteHead();
  void WriteBodyTag();
  std::string RoomForHangingText();
  bool OnlyBody() const { return opt.onlyBody || Stores(soOnlyHTMLBody); }
  bool Stores(THTMLStoreOption option) const { return save.htmlStoreOptions.Has(option); }
  std::u16string DefaultFontName() const;
  std::string DefaultFontSize() const;
  int UsualFontSize() const;  // the same in points * 100
  void WriteEscaped(char16_t c);
  void WriteEscaped(std::u16string_view text);
  void WriteParam(std::string_view name, std::u16string_view value);  // nothing for an empty value
  void WriteParam(std::string_view name, std::string_view value);
  void WriteBareParam(std::string_view name, std::string_view value);  // quoted only in XHTML
  void WriteStyleParam(std::string_view css);                          // in UTF-8
  void WriteClassAttribute(std::u16string_view styleName, std::string_view tag);
  std::string Css(const TQXTextStyle& style, CSSWriting options) const;
  std::string CssLength(int twips) const;

  // ---- Paragraphs and lists (blocks.cpp)
  size_t OuterLists() const { return open_.empty() ? 0 : open_.back().lists; }
  std::u16string ClassName(TParagraph& par, std::optional<TQXCustomTextIORulesType> rule) const;
  std::string_view OpenList(const TParagraph& par, const TQXTextStyle* numbering, bool placed);
  void BeginList(const TParagraph& par, const TQXTextStyle* numbering, int group, int level);
  void CloseLists(size_t staying);
  void ArrangeLists(const TParagraph& par, const TQXTextStyle* numbering, int group, int level);
  bool LeavesOut(const TParagraph& par) const;
  OpenElement StartText(TParagraph& par);
  void WriteTextAttributes(TParagraph& par, std::u16string_view className, std::string_view tag,
                           std::string_view moreCss);
  int LargestLettersIn(const TParagraph& par) const;
  bool PlacesItem(const TParagraph& par) const;
  std::string PlaceOfItem(const TParagraph& par);
  std::string MarkOfItem(const TParagraph& par, bool isOfGroup) const;
  std::unique_ptr<TQXTextStyle> LookInFrame(const TParagraph& par) const;
  std::string WriteDirection(const TParagraph& par);
  void WriteNumberText(const TParagraph& par);

  // ---- Tables (tables.cpp)
  OpenElement StartTable(TParagraph& table);
  OpenElement StartRow(TParagraph& row);
  OpenElement StartCell(TParagraph& cell);
  void WriteTextOfMergedCells(const TParagraph& cell);
  std::string TakeLookOfText(const TParagraph& cell, TQXTextStyle& look) const;
  static std::vector<SavedCell> CellsOf(const TParagraph& row, const OpenElement& table);
  void WriteCellWidth(std::span<const SavedCell> parts, std::string& css);
  void WriteVerticalAlignment(int alignment);

  // ---- Characters (characters.cpp)
  void OpenCharAttrTags();
  TQXCharAttr CompletedAttributes() const;
  WrtStyle StylesAround(const TParagraph& par);
  std::string CssAgainstTags(const TParagraph& par, std::string_view tag);
  bool NeedsWhiteText(const TQXCharAttr& attributes) const;
  void SwitchStyleTags(WrtStyle styles);
  void CloseFontTags();
  std::string StyleOfTab();
  void WriteSigns(std::u16string_view text, const SymbolCharacters& signs);
  const std::string& CssFont(const std::u16string& name);
  void OpenFontTags(const TQXCharAttr& attributes);

  // ---- Objects (objects.cpp)
  bool WrittenByClass(TQXTextObj& object);
  void WritePairHalf(const TQXTextObj& object);
  void SuspendPairs(size_t from);
  void ResumePairs();
  void WriteOpeningTag(const TQXTextObj& object, bool goesOn);
  std::u16string LookOfLink(const TQXTextObj& link) const;
  void WriteSingleObject(TQXTextObj& object);
  void WriteRule(const TQXTextObj& object);
  void WriteField(const TQXTextObj& object);
  void WriteSymbol(const TQXTextObj& object);
  void WriteImage(TQXTextObj& object);
  void WriteAttachedFile(TQXTextObj& object, const TQXODataContainer& container);
  void WriteEmbeddedImage(const TQXTextObj& object);
  void WriteDescription(const TQXTextObj& object);
  void WriteSize(const TQXTextObj& object);
  void WriteAlign(const TQXTextObj& object);
  void WriteTextBox(const TQXTextObj& object, TQXRTFDataBlock& block);

  bool xhtml_ = false;
  std::vector<OpenElement> open_;
  std::vector<TQXHTNumberRef> lists_;
  std::vector<OpenPair> pairs_;
  std::map<std::u16string, std::string> cssFonts_;
  Colour boxGround_ = kNoColour;  // of the text box that is written
  std::set<std::u16string> writtenHeaders_;
  OpenTags markupTags_;  // of the document's own markup

  // The tags of a run are written with its first character.
  uint32_t runAttr_ = 0;
  const TParagraph* runPar_ = nullptr;
  const TParagraph* styledPar_ = nullptr;  // the paragraph that stylesAround_ is for
  WrtStyle stylesAround_;
  bool runIsOpen_ = false;
  SymbolCharacters signs_{u""};  // of the run's font
  std::vector<TOneWrtStyle> styleTags_;
  bool spanOpen_ = false, fontOpen_ = false, smallOpen_ = false;
  char16_t lastChar_ = 0;
};

// Whether the look of a cell is for its first paragraph alone, which is the cell itself. A class of the cell
// would reach the others, too. In text from web pages it shall.
bool HasLookOfItsOwn(const TParagraph& cell);
// Whether a cell is merged with an earlier one, and written with that.
bool ContinuesAnother(const TParagraph& cell);

// For a hidden paragraph or row. Browsers leave out its words, too. Our reader hides the paragraph or row
// alone, so that the words are seen once it is shown again.
constexpr std::string_view kHiddenCss = "display:none;-qx-keeps-words:1;";
constexpr std::string_view kBreakBeforeCss = "page-break-before:always;";
std::string_view ClearCss(const TParagraph& par);  // for one that begins below pictures

void StartHtmlWriter();

}  // namespace vexa
