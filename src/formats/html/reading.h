// One pass of the HTML reader over its input.
//
// Paragraphs are made when something needs one, as the last child of the container: the block, a cell, or
// with "-divtree" the paragraph of the enclosing element. Without that option divisions make no paragraph;
// their attributes wait on a stack for the paragraphs inside them.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "formats/css/css_attributes.h"
#include "formats/html/elements.h"
#include "formats/html/html_reader.h"
#include "formats/html/selectors.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/io/tag_parser.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa::html {

using Tag = TQXCustomHTMLTag;

// Bits of attr::HTMLSyntax: what came from a parameter and not from CSS.
constexpr uint32_t kSyntaxAlignment = 1, kSyntaxColour = 2, kSyntaxWidth = 8;

constexpr bool IsAsciiLetter(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

constexpr int kPageMargin = 360;  // twips

int TwipsOfPixels(int pixels);
// The whole number of "50", "50px" or "50.5%"; 0 for all else.
struct Extent {
  int number = 0;
  bool percent = false;
};
Extent ExtentOf(std::u16string_view text);

// What pictures have that take a part of what lies around them.
struct ImageRoom {
  enum Kind : uint8_t {
    Fixed,
    OfRow,     // the columns of a table divide it
    OfContent  // the table is as wide as what it holds
  };
  int width = 0;  // twips
  Kind kind = Fixed;
};

// What the paragraphs in a division or cell start with.
struct BlockStyle {
  std::unique_ptr<TQXTextStyle> style;
  bool plain = true;  // it says nothing that the cell around it does not
  int tablesAt = 0;   // attr::Box_Align of the tables in it; 0 where it says none
  int roomBelow = 0;  // twips
  std::optional<ImageRoom> images = {};
  bool ofBody = false;
};

struct TQXHTMLReaderTableDef {
  TParagraph* table = nullptr;  // none for one that lies too deep: its cells are plain paragraphs
  TParagraph* row = nullptr;    // these two while they are open
  TParagraph* cell = nullptr;
  TParagraph* outerContainer = nullptr;
  std::unique_ptr<TQXTextStyle> part = {};  // the look of the open head, body or foot, if it has one
  std::vector<Extent> columns = {};         // the widths that the tag "col" gives
  std::vector<int> rowSpan = {};            // for each column, how many more rows the cell above covers
  int colSpan = 0;                          // how many more columns the open cell covers
  // Pictures of the open row, with the size that they have if there is no text in it.
  std::vector<std::pair<TQXTextObj*, TQXSize>> growingImages = {};
  size_t blockStyles = 0;  // how many there were when it opened
  bool hasBorder = false;
  bool bodyIsHidden = false;  // the open one, which is not among the open tags
  bool inCaption = false;
  bool implicit = false;  // no tag opened it
};

// What a style sheet says of an element.
struct StyleRule {
  const TQXTextStyle* look;
  int style = 0;  // the number of the document's style, if it is one
  int weight = 0;
};

// What CSS says of an element besides its look.
struct BoxRule {
  // Neither for one that follows from the other side, and for no limit.
  struct Length {
    std::optional<int> twips = {};
    std::optional<double> percent = {};
    bool IsAutomatic() const { return !twips && !percent; }
  };

  bool isBox = false;  // it makes one of a link
  std::optional<bool> isShown = {};
  int place = 0;      // by automatic margins, as attr::Box_Align; 0 where it says nothing of them
  int openSides = 0;  // attr::BorderFlags of those that have no line
  std::optional<KeptBlanks> blanks = {};
  CSSGround ground = CSSGround::NotSaid;
  bool isThin = false;                                                             // the ground
  std::optional<Length> width = {}, height = {}, mostWidth = {}, mostHeight = {};  // those of pictures

  void Add(const TQXCSSParserStyle& rule);
  void Underlay(const BoxRule& weaker);
};

struct OpenList {
  int numberStyle = 0;  // 0 for one whose items have no mark
  int level = 0;        // among the numbered lists; 0 for bullets
  int numberedDepth = 0;
  int nextNumber = 1;
  bool goesOn = false;  // the next item has the number that follows from the one before
  bool startsAtMargin = false;
  // Of the open item, for what else it holds: its indent, and how many tables it stands in.
  int itemIndent = 0;
  size_t itemTables = 0;
};

// Where text goes: the body, or a text box.
struct Flow {
  TQXRTFDataBlock* block = nullptr;
  TParagraph* container = nullptr;
  TParagraph* text = nullptr;         // the container itself or its last child
  TParagraph* lastWritten = nullptr;  // takes the closing halves of pairs
  bool ended = false;                 // the next text needs another paragraph
  bool unused = true;                 // that paragraph shows nothing yet, and the next block takes it over
  bool lineHasText = false;           // a blank would be seen
  std::u16string blanksAhead = {};    // those that only show when something follows them in their block
  int roomAbove = 0;                  // twips, for the next block: margins of what has ended or holds it
  std::vector<BlockStyle> blockStyles = {};
  std::vector<TQXHTMLReaderTableDef> tables = {};
  std::vector<OpenList> lists = {};
};

class Reading {
 public:
  explicit Reading(TQXHTMLReader& reader);
  void Run();

 private:
  // ---- Text (reading.cpp)
  void Begin();
  void Finish();
  void FindTargets();
  void ReadText();
  void ReadEntity();
  void ReadTag();
  void ReadBBCode();
  std::u16string ReadRawText(std::string_view endTag);
  std::u16string Decoded(std::string_view bytes) const;
  void DecodeRest();
  void UseCharset(std::u16string_view charset);
  bool IgnoresText() const;
  bool DropsText() const;  // also between the cells of a table
  void ExpectText();       // also where a table expects a row or a cell
  void Text(std::u16string_view text);
  void WhiteSpace(char16_t c);
  void Print(std::u16string_view text);
  bool PrepareContent();  // false where nothing can be shown
  void HideContent();
  void UnhideAttributes();
  void ExpectSpace();
  void PrintPendingSpace();

  // ---- Tags (tags.cpp)
  void Dispatch(Tag& tag);
  bool PassesFragment(const Tag& tag);
  void StartHiding(OpenTag& open);
  void EndHiding(const OpenTag& open);
  void CloseImplied(const Tag& opening, Element element);
  void EndHiddenParagraph(const Tag& opening);
  void LeaveTableHead();
  void CloseByName(const Tag& tag, Element element);
  void CloseFrom(int index);
  void Empty(const Tag& tag, Element element);
  bool Open(const Tag& tag, OpenTag& open);
  void Close(const OpenTag& open);
  void CloseElement(const OpenTag& open);
  void LeaveHead();
  void ReadMeta(const Tag& tag);
  void SetVariable(std::u16string_view name, std::u16string_view text);
  void OpenCharStyle(const Tag& tag, OpenTag& open);
  void CloseCharStyle(const OpenTag& open);
  void OpenFont(const Tag& tag);
  void ApplyToCharacters(const Tag& tag, TQXCharAttr& look);
  bool IgnoresSpans() const;
  bool SpansAreObjects() const;

  // ---- Paragraphs (blocks.cpp)
  TParagraph& AppendParagraph(TParagraph* parent);
  void ClearLook(TParagraph& par);
  TParagraph& StartBlock();
  void EnsureParagraph();
  void TakeRoomAbove(TParagraph& par);
  void EndLine();
  void EndBlock();
  void Enter(TParagraph& par, OpenTag& open);
  void Leave(const OpenTag& open);
  bool InEmptyItem() const;
  void IndentInItem(TQXTextStyle& par) const;
  bool IsBox(const TQXTextStyle& style, const OpenTag& open) const;
  bool BeginsWithBlock() const;
  bool EndsWithLine() const;
  void OpenDivision(const Tag& tag, OpenTag& open);
  void CloseDivision(const OpenTag& open);
  void OpenParagraph(const Tag& tag, OpenTag& open);
  void CloseParagraph(const OpenTag& open);
  OpenList NewList(TQXNumberStyle kind);
  void MakeItem(const Tag& tag, TParagraph& par);
  void OpenListTag(const Tag& tag, OpenTag& open);
  void OpenPre(const Tag& tag, OpenTag& open);
  void ClosePre(const OpenTag& open);
  bool OpenQuote(const Tag& tag, OpenTag& open);
  void LineBreak();

  // ---- Tables (tables.cpp)
  TQXHTMLReaderTableDef* Table() { return flow_.tables.empty() ? nullptr : &flow_.tables.back(); }
  bool OutsideTableStructure() const;  // not between the cells of a table
  TQXHTMLReaderTableDef& StartTable();
  void LeaveRoomForTable(int margin);
  void KeepMargins(TParagraph& table) const;
  void OpenTable(const Tag& tag);
  void ReadTableParameters(const Tag& tag, TQXHTMLReaderTableDef& def);
  bool OpenCaption();
  void AdmitStrayContent();
  void CloseCaption();
  void CloseTable();
  void EndTable();
  void LeaveImplicitTable();
  void ReadColumn(const Tag& tag);
  void OpenTablePart(const Tag& tag);
  void StartRow();
  void OpenRow(const Tag& tag);
  void EndRow();
  void SizeGrowingImages();
  TParagraph& StartCell();
  void OpenCell(const Tag& tag);
  void EndCell();
  TParagraph* AppendSpanCell();
  void AddRowSpanCells();
  void AddColSpanCells(TParagraph& first);
  void FillShortRows();
  void Repaired(std::u16string_view message);
  bool OpenButton(const Tag& tag);
  bool OpenBox(const Tag& tag, const TQXTextStyle& look, OpenTag& open);

  // ---- Attributes and style sheets (attributes.cpp)
  std::u16string Param(const Tag& tag, std::u16string_view name) const;  // with its entities resolved
  std::u16string GetURLParam(const Tag& tag, std::u16string_view name) const;
  CSSFontSizes FontSizesFor(const std::u16string& element, std::optional<int> around);
  std::optional<int> FontSizeAround(const Tag& tag) const;
  TQXCSSParserStyle InlineStyle(const Tag& tag);
  void ApplyInlineStyle(const Tag& tag, TQXTextStyle& style, bool isCharStyle = false);
  void ReadAlignment(const Tag& tag, TQXTextStyle& style);
  void ReadTableAlignment(const Tag& tag, TQXTextStyle& table);  // of the table itself, not of its text
  void ReadStdAttributes(const Tag& tag, TQXTextStyle& style);
  ElementNames NamesOf(const Tag& tag) const;
  std::vector<StyleRule> RulesOf(const Tag& tag);
  std::vector<StyleRule> ImportantRulesOf(const Tag& tag);  // the strongest comes last
  bool ApplyRules(const Tag& tag, TQXTextStyle& style);
  BoxRule BoxOf(const Tag& tag);
  KeptBlanks BlanksIn(const Tag& tag);
  bool IsHidden(const Tag& tag);
  bool HasUnseenGround(const Tag& tag);
  void ShowThrough(Colour around, const Tag& tag, TQXTextStyle& style);
  void DarkenText(TQXTextStyle* ofLink = nullptr);
  int PlaceOfBox(const Tag& tag);
  bool Says(const Tag& tag, uint8_t code);  // in a rule or its style attribute
  const TQXTextStyle* TemplateOf(const std::u16string& element);
  void ApplyNamedStyle(const Tag& tag, TQXTextStyle& style);
  const TQXRTFStyleElement* FindStyle(const std::u16string& name, std::u16string_view cssClass = {});
  void ApplyStyleSheet(std::u16string_view css);
  void ApplyRule(const TQXCSSParserStyle& rule, TQXTextStyle& look);
  void ReadBody(const Tag& tag);
  void ApplyToBody(TQXCSSParserStyle rule);
  void TakeLookOfBody(const TQXTextStyle& body);
  void ApplyBodyToDocument(const TQXTextStyle& body);
  void ApplyBodyToPages();
  void ApplyBodyToBlocks();
  void LoadLinkedStyleSheet(const Tag& tag);

  // ---- Objects and pages (objects.cpp)
  TQXTextObj* AddObject(TQXTextObjType type, std::u16string_view name, std::u16string_view source = {});
  TQXTextObj* OpenPair(TQXTextObjType type, std::u16string_view name, std::u16string_view source);
  void ClosePair(const TQXTextObj& opening);
  void StylePair(const Tag& tag, TQXTextObj& object);
  TQXTextObj* OpenAnchor(const Tag& tag);
  TQXTextObj* OpenSpanObject(const Tag& tag);
  TQXTextObj* OpenMergeField(const Tag& tag);
  TQXTextObj* AddField(const Tag& tag);
  bool OpenTextBox(const Tag& tag);
  void CloseTextBox();
  void ReadImage(const Tag& tag);
  ImageRoom RoomForImages() const;
  void LimitImagesInCell();
  void LoadPicture(TQXTextObj& image, const std::u16string& source);
  void SizeImage(const Tag& tag, TQXTextObj& image);
  void ReadRule(const Tag& tag);
  void ReadTab(const Tag& tag);
  void ReadPage(const Tag& tag, bool newSection);

  bool Has(TLoadHTMLOption option) const { return reader_.LoadHTMLOptions().Has(option); }

  TQXHTMLReader& reader_;
  TQXRTFDataCollectionBase& document_;
  TQXRTFProps& props_;
  TQXStoredCharAttrInterface& attr_;
  const ReadOptions& options_;
  const bool divTree_;

  int preDepth_;  // how many elements make each line of their text a paragraph
  Flow flow_;
  std::vector<Flow> outerFlows_;
  OpenTags open_;

  bool charsetIsFixed_ = false;
  bool bodyHasFontSize_ = false;
  bool rulesKeepBlanks_ = false;
  bool rulesHideGrounds_ = false;
  bool alignsTextInTables_ =
      false;                  // as what stands around the table; without a document type browsers do not
  double rootFontSize_ = 12;  // points
  int bodyColour_ = 0;
  TQXTextStyle bodyLook_{&props_};   // what all rules for the body say
  TQXTextStyle tableLook_{&props_};  // and those for the tag "table"
  bool pendingSpace_ = false;
  TQXCharAttr spaceAttr_;
  bool pendingPageBreak_ = false;
  int hidingTags_ = 0;         // what they hold is hidden text
  bool attrIsHidden_ = false;  // for their sake, until the next element
  bool rulesAreImportant_ = false;
  bool ignoreText_ = false;
  bool readingHead_ = false;
  bool waitForFragment_ = false;
  bool inBBCodeBlock_ = false;
  int returnsInARow_ = 0;
  int64_t spanCellsLeft_ = 0;
  std::u16string skipUntil_;                // every tag is dropped until this one closes
  std::optional<std::u16string> captured_;  // takes the text in place of the document

  std::unordered_map<std::u16string, std::unique_ptr<TQXTextStyle>> styleTemplates_;  // by tag
  std::unordered_map<std::u16string, const TQXRTFStyleElement*> foundStyles_;         // until the next sheet
  ContextRules contextRules_;
  std::unordered_map<const TQXTextStyle*, BoxRule> boxRules_;  // by their looks
  std::u16string inlineText_;                                  // the last style attribute that was read
  TQXCSSParserStyle inlineStyle_;                              // and what it says
  std::unordered_set<std::u16string> boxNames_;
  std::unordered_set<std::u16string> targets_;  // the elements that links of the page lead to, by their id
  std::vector<std::u16string> openedTargets_;   // those that begin with the next text
};

std::optional<int> InTwips(const std::optional<BoxRule::Length>& length, int whole);

std::u16string WithoutPercentEscapes(std::u16string_view url);

// Gives the style what it does not say itself and takes from the element around it.
enum class Inherit : uint8_t {
  Text,   // what inner blocks take, but for the alignment of the lines
  Lines,  // with that
  All,    // and indents and background
};
void InheritFrom(const TQXTextStyle& outer, TQXTextStyle& style, Inherit what);
// A block in another one: indents add up, and a line beside the outer one, such as that of a quotation, runs
// along the paragraphs in it.
void StandInside(const TQXTextStyle& outer, TQXTextStyle& block);

// In twips from the margin; the line of a quotation stands before it.
int StartOfText(const TQXTextStyle& style);

// Gives the style what a weaker rule of the same element says and it does not. Stronger ones want no line at
// the open sides.
void Underlay(const TQXTextStyle& weaker, TQXTextStyle& style, int openSides = 0);

// The parameter "align" is for the tables in an element, too, as a rule is not. A value of attr::Box_Align.
int PlaceOfTablesIn(const Tag& tag);

// Lines that name no colour have that of the text, and those that name no width are of medium width.
void FinishBorders(TQXTextStyle& style);

// What a rule gives the characters of a link or span. It does not know what it is for, and holds its
// background as that of a block.
void AddCharactersOfRule(const TQXTextStyle& rule, TQXTextStyle& style);

}  // namespace vexa::html
