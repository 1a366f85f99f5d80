// One reading of a package. Each ReadXxx is given a start tag and reads that element.
#pragma once

#include <array>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "formats/docx/read/docx_reader.h"
#include "formats/docx/read/origin.h"
#include "formats/docx/read/package_index.h"
#include "formats/docx/read/scanner.h"
#include "formats/docx/read/xml_data.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/io/numbers_in_text.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/outline_counters.h"
#include "wordproc/core/textobjects/drawing_place.h"
#include "wordproc/objects/cropping.h"
#include "wordproc/objects/linked_boxes.h"

namespace vexa::docx {

using Tag = TQXDOCXHTMLTag;

// A stop that is set, or one of the base style that is taken away.
struct TabChange {
  TabStop stop;
  bool clear = false;
};

// Text from web pages has a space of its own around its paragraphs. There is none between the items of a
// list, at the edges of a cell and at the start of a text.
constexpr int kWebSpace = 280;  // twips
struct WebSpaces {
  std::optional<bool> before, after;
};

struct NameInBookmarks {
  bool ofTable;
  uint8_t code;  // QXDOCXNameKey::code
  std::u16string name;
};

// One that floats. Those with a larger order cover the others.
struct StackedDrawing {
  int64_t order;
  const TQXTextObj* object;
};

// What a paragraph or style says beside its attributes.
struct ParagraphExtras {
  std::vector<TabChange> tabs;
  std::optional<int> listNumber, listLevel;
  std::optional<bool> newPage, rightToLeft, noSpaceWithinStyle;
  WebSpaces webSpaces;
  std::vector<NameInBookmarks> names;
  TQXCharAttr mark;                                     // the look of the paragraph's end
  std::array<std::vector<StackedDrawing>, 2> drawings;  // before its text, and behind it
  bool endsSection = false;
  bool takesOverBreak = false;  // of the page, from the paragraph before
  bool showsText = false;       // which is hidden with its paragraph, and so only for other programs
  bool deleted = false;         // its end, by a change that is tracked
};

// Whether a style has a property, where it says so or not.
using StylesThatSay = std::unordered_map<const TQXTextStyle*, bool>;

// Arabic, Hebrew and the like have a size and a font of their own.
struct ComplexScriptLook {
  std::optional<int> size;
  std::u16string font;
  void FillUp(const ComplexScriptLook& below);
};

// An abstractNum. The document gets its number styles when the first paragraph uses it.
struct ListDefinition {
  int number = 0;                   // by which copies of the file know the list
  std::u16string style, usedStyle;  // a list style: the one that this defines, or only names
  std::array<std::unique_ptr<TQXTextStyle>, kOutlineLevels> levels;
  std::array<std::u16string, kOutlineLevels> paragraphStyles;  // whose paragraphs are of that level
  OutlineLevels styles{};
  bool added = false;
};

// A num, with the numbers at which it starts levels anew.
struct ListInstance {
  int definition = 0;
  std::array<std::optional<int>, kOutlineLevels> restarts{};
  std::unique_ptr<ListDefinition> variant;  // where it has levels of its own
};

struct Field {
  std::u16string instruction;
  std::u16string formName, formText;
  bool inResult = false;
  bool inert = false;     // it stands in the instruction of another field
  bool inQuotes = false;  // as far as its instruction is read
  bool isBand = false;
  bool showsText = false;  // its result has words
  bool standsAroundResult = false;
  bool ticked = false;                  // a check box
  int width = 0;                        // of a field to type in, or 0
  std::vector<std::u16string> entries;  // of a list to choose from
  size_t chosen = 0;
  bool hasOwnEntries = false;
  bool locked = false;  // it keeps the date or number that it shows
  TQXTextObj* object = nullptr;
  int position = 0;  // of the object in its paragraph
};

// The text that is being filled: the body, a header, a footer, a footnote or a text box.
struct Flow {
  TQXRTFDataBlock* block = nullptr;
  std::vector<Field> fields = {};                                         // the open ones, innermost last
  std::unordered_map<int64_t, TQXTextObj*> bookmarks = {};                // the open ones
  std::vector<std::pair<int64_t, std::u16string>> waitingBookmarks = {};  // met between paragraphs
  std::vector<TQXTextObj*> bookmarksAroundTable = {};  // that end with the start of the next paragraph
  bool newPage = false, newColumn = false;             // for the next paragraph or text
  int openLinks = 0, openContents = 0;                 // tables of contents
  int textColour = 0;                                  // that a text box gives
  int forOthers = 0;  // the open texts that are there for other programs alone
  LinkedBoxes linkedBoxes = {};
};

// Where parts meet, the later one counts.
enum TablePart : uint8_t { WholeTable, OddRows, EvenRows, FirstColumn, LastColumn, FirstRow, LastRow };
constexpr size_t kTableParts = LastRow + 1;
using TableParts = std::array<bool, kTableParts>;

struct LookOfPart {
  std::vector<uint32_t> ground = {};  // attribute words
  TQXCharAttr letters = {};
  std::optional<int> alignment = {};
  std::optional<bool> repeatsRows = {};  // on each page
};

// Of whole tables the lines and cell margins are read, of them and their parts the grounds and the text.
struct TableStyle {
  explicit TableStyle(TQXRTFProps* props) : look(props) {}
  void FillUp(const TableStyle& below);

  TQXTextStyle look;
  std::array<LookOfPart, kTableParts> parts;
  std::optional<int> rowsOfBand;
  std::u16string basedOn;
  bool formatsParagraphs = false;
};

struct CharacterStyle {
  TQXCharAttr look;
  ComplexScriptLook complex;
  std::u16string basedOn;
};

// Columns of the grid before or behind the cells of a row.
struct RowGap {
  int columns = 0;
  std::optional<int> width, share;
};

struct CellInGrid {
  TParagraph* cell;
  size_t firstColumn, columns;
};

// The table and each row are made with their first cell.
struct TableInMaking {
  TParagraph* table = nullptr;
  TParagraph* row = nullptr;
  bool inRow = false;
  std::optional<bool> repeatsRow;  // the open one, if it says so or not
  bool rowIsHidden = false;
  int statedWidth = 0;
  bool fitsText = true;   // its columns are as wide as their text wants
  std::vector<int> grid;  // the widths of its columns
  const TableStyle* style = nullptr;
  TableParts parts = {true, true, true, true, false, true, false};  // that look as its style says
  size_t column = 0;                                                // where the next cell begins
  std::vector<CellInGrid> cells;
  std::vector<int> gridWidths;                 // what the grid says of the cells of the open row
  RowGap before, after;                        // of the open row
  std::unordered_set<const TParagraph*> gaps;  // the empty cells that stand for them
};

// Where in the flow's tree reading stands.
struct Place {
  TableInMaking* table = nullptr;  // outside its cells
  TParagraph* cell = nullptr;
  bool cellIsFresh = false;       // the first paragraph of a cell is the cell itself
  bool takesDefaults = true;      // of paragraphs
  TParagraph* par = nullptr;      // the open paragraph
  TParagraph* goingOn = nullptr;  // the one before, where the next adds its text to that
  ParagraphExtras extras = {};
  bool hasRun = false;
};

using Notes = std::unordered_map<int64_t, TQXRTFDataBlock*>;  // by their ids

struct Section {
  TQXRTFSectionProps* props = nullptr;
  TParagraph* start = nullptr;  // nullptr until its first paragraph is read
  bool ended = false;           // the next paragraph starts another
  int columns = 1;              // of the section before
  bool fixedMargins = false;    // which headers and footers do not push
  // The parts of headers and footers, which hold until a later section names others.
  std::map<std::pair<TQXPagePropertyKind, TQXPagePropertyRange>, std::u16string> headers = {};
};

struct Columns {
  int count = 1, gap = 0;  // twips
};

// The size and margins of a page are known only at the end.
struct AlignedDrawing {
  TQXTextObj* object;
  DrawingPlace across, down;
  int width, height;     // of the whole that is aligned
  int x, y;              // of the object in it
  Columns columns = {};  // of its section
};

struct UnitBox {
  double x = 0, y = 0, width = 0, height = 0;
};

// What the parts of a group count in: a box in these units, and the same in twips of the whole drawing.
struct GroupUnits {
  UnitBox own, twips;
  UnitBox InTwips(const UnitBox& part) const;
};

constexpr int kWholePicture = 100'000;

// A wp:inline or wp:anchor. Its text object is made when a picture or a text turns up.
struct Drawing {
  TQXTextObjModes modes = {};
  TQXTextObjFrames frame = {};
  TTextObjWrap wrap = qxwrAutomatic;
  int x = 0, y = 0, width = 0, height = 0;
  bool simplePosition = false;
  std::optional<int64_t> order = {};    // where it floats
  DrawingPlace across = {}, down = {};  // with a distance only from an outer margin; else that is x or y
  Colour fill = kNoColour;              // of a text box
  bool saysFill = false;                // itself, and not its style
  bool hasUnseenGround = false;         // a pattern or picture, of which that shows no more than the mean
  int textColour = 0;                   // where its text and the styles of that name none
  int shape = 0;                        // of the line that a text box draws itself
  TQXTextObjFrames outline = {};        // of an old-style shape, should it hold text
  TQXRect cut = {};                     // from the sides of a picture, in kWholePicture
  std::u16string name = {}, description = {};
  std::u16string nameForHosts = {};
  std::u16string id = {};  // of an old-style shape
  bool isChart = false;
  TQXTextObj* object = nullptr;

  const Drawing* whole = nullptr;        // the group that this is part of
  std::optional<GroupUnits> units = {};  // while the parts of a group are read
  std::vector<TQXTextObj*> parts = {};   // that are there, at their places in the group
  void TakePlaceInWhole(const UnitBox& box);
};

class Reading {
 public:
  Reading(TQXDOCXReader& reader, TMemoryStream& package, Unfolding& unfolding);
  void Run();

 private:
  using ElementReader = void (Reading::*)(const Tag&);

  // ---- Parts (reading.cpp)
  bool ReadPart(std::u16string_view name, ElementReader readRoot);  // false when it is missing
  void ReadDocument(const Tag& root);
  void ReadSettings(const Tag& root);
  bool LoadsVariables() const;
  void ReadVariables(const Tag& parent);
  void ReadHeaders();
  void ReadHeader(const Tag& root) { ReadBlock(root, *flow_.block); }
  void ReadNotes(const std::u16string& part, Notes& notes);
  void ReadTextsOfNotes(const Tag& root);
  void ReadBlock(const Tag& parent, TQXRTFDataBlock& block);
  void ReadContents(const Tag& parent);
  void ReadElement(const Tag& tag);
  void ReadOtherElement(const Tag& tag);
  void ReadBackground(const Tag& tag);
  void ReadAlternatives(const Tag& tag);
  void ReportLoss(std::u16string_view what);

  bool Loads(TLoadOption option) const { return reader_.LoadOptions().Has(option); }
  bool ReadsFonts() const { return !opt_.ignoreFonts && !Loads(loIgnoreFonts); }
  bool ReadsFontSizes() const { return !opt_.ignoreFontSize && !Loads(loIgnoreFontSize); }
  bool OnlyBody() const { return reader_.load.bodyOnly || opt_.onlyBody; }

  // ---- Content controls with data (content_controls.cpp)
  void ReadControl(const Tag& tag);
  bool HoldsPlainText(const Tag& parent, std::u16string& text, int& paragraphs);
  void PrintValueOfControl();
  std::u16string BoundValue(const Tag& binding);
  const XmlData* DataOf(const std::u16string& part);

  // ---- Inserted files (inserted_files.cpp)
  void ReadInsertedFile(const Tag& tag);
  TQXRTFDataBlock* LoadInsertedFile(const std::u16string& part,
                                    bool keepsOwnStyles);  // nullptr for what cannot be read

  // ---- Styles and defaults (styles.cpp)
  struct StyleEntry;
  void ReadStyles(const Tag& root);
  void ReadDefaults(const Tag& parent);
  void ReadStyle(const Tag& style, std::vector<StyleEntry>& entries);
  void SetPlainText();
  void ReadCharacterStyle(const Tag& style);
  void LinkStyles(std::vector<StyleEntry>& entries);
  void ApplyDefaults(TParagraph& par) const;
  bool HasWebSpace(const TParagraph& par, std::optional<bool> WebSpaces::*side) const;
  void DropWebSpaces(TParagraph& par) const;
  TQXCharAttr RunDefaults() const;

  // ---- Lists (numbering.cpp)
  void ReadNumbering(const Tag& root);
  void ReadListDefinition(const Tag& tag);
  void ReadListLevel(const Tag& tag, TQXTextStyle& level, int index,
                     std::u16string* paragraphStyle = nullptr);
  void ReadListInstance(const Tag& tag);
  void ResolveListStyles();
  void AddNumberStyles(ListDefinition& list, int definition);
  const ListDefinition& ListOf(ListInstance& instance);
  std::optional<int> LevelOfStyle(std::u16string_view id, std::optional<int> listNumber) const;
  void ApplyNumbering(TQXTextStyle& target, const ParagraphExtras& extras);
  void TakeListOf(const TQXRTFStyleElement& own, const ParagraphExtras& extras);
  int NextListNumber(int definition, int level, const NumberingInfo& numbering, std::optional<int> restart);
  std::optional<int> TakeRestart(std::optional<int> listNumber, int level);
  void CountListItem(TParagraph& par, std::optional<int> listNumber);

  // ---- Properties (properties.cpp, borders_shading.cpp)
  void ReadParagraphProperties(const Tag& parent, TQXTextStyle& target, ParagraphExtras& extras);
  void ReadParagraphProperty(const Tag& tag, TQXTextStyle& target, ParagraphExtras& extras);
  ComplexScriptLook ReadRunProperties(const Tag& parent, TQXCharAttr& look, bool* deleted = nullptr);
  void TakeComplexScriptLook(TQXCharAttr& look, ComplexScriptLook complex);
  void TakeCharacterStyle(TQXCharAttr& look, ComplexScriptLook& complex, std::u16string id) const;
  void ReadRunProperty(const Tag& tag, TQXCharAttr& look);
  void ReadFonts(const Tag& tag, TQXCharAttr& look);
  void SetFont(TQXCharAttr& look, const std::u16string& name);
  void ReadCapitals(const Tag& tag, TQXCharAttr& look) const;
  void ReadUnderline(const Tag& tag, TQXCharAttr& look);
  void ReadBorders(const Tag& parent, TQXTextStyle& target);

  // ---- Paragraphs and runs (paragraphs.cpp)

  TParagraph& AppendParagraph(TParagraph* parent, TQXParagraphType type = qxIsSTDPar);
  void ReadParagraph(const Tag& tag);
  void StartParagraph();
  bool GoesOnInNext(const Tag& tag) const;
  void ReadOwnProperties(const Tag& tag);
  void FinishParagraph();
  void TakeBreaks(TParagraph& par);
  void ReadRun(const Tag& tag);
  void ReadBreak(const Tag& tag);
  void ReadSymbol(const Tag& tag);
  TParagraph& PrepareOutput();
  void GoOnInNewParagraph();
  void PrintText(std::u16string_view text);
  TQXTextObj& PrintObject(TQXTextObjType type, std::u16string_view name = {}, std::u16string_view source = {},
                          ObjectHalf half = ObjectHalf::Single);
  void ClosePair(TQXTextObj& opening);

  // ---- Sections (sections.cpp)
  void ReadSection(const Tag& parent);
  void ReadPageSetup(const Tag& tag);
  TQXPageFrameProps ReadPageBorders(const Tag& parent);
  void JoinSection(TParagraph& topLevel);
  void AddHeaders(bool titlePage);

  // ---- Fields, bookmarks and footnotes (fields.cpp)
  void ReadFieldCharacter(const Tag& tag);
  bool IsLocked(const Tag& tag) const;
  void ReadFormData(const Tag& parent, Field& field);
  void ReadFormList(const Tag& list, Field& field);
  void ReadSimpleField(const Tag& tag);
  void ReadLink(const Tag& tag);
  void BeginField(std::u16string_view instruction);
  void TakeInstruction(std::u16string_view text);
  bool InTextOfInstruction() const;
  void BeginFieldResult(Field& field);
  TQXTextObj* PrintField(const Field& field);
  void PrintTextOfButton(const Field& field);
  TQXTextObj& PrintStoredObject(std::u16string_view name, std::u16string_view digits);
  bool MakeBand(std::u16string_view instruction);
  void EndField();
  bool TakeResultOf(const Field& field);
  bool InHiddenResult() const;
  bool InLinkOfContents() const;
  void CountOpen(const TQXTextObj& field, int change);
  void ReadBookmarkStart(const Tag& tag);
  bool TakeParagraphName(std::u16string_view bookmark);
  void StartBookmark(int64_t id, std::u16string_view name);
  void ReadBookmarkEnd(const Tag& tag);
  bool HoldsLastTable(const TQXTextObj& opening) const;
  void CloseBookmarksAroundTable();
  void ReadNoteReference(const Tag& tag, Notes& notes);

  // ---- Tables (tables.cpp)
  void ReadTable(const Tag& tag);
  void ReadRow(const Tag& tag);
  bool ReadRowProperties(const Tag& parent, TQXTextStyle& row);  // false for a deleted row
  void ReadRowExceptions(const Tag& parent, TQXTextStyle& row);
  void ReadPaddings(const Tag& parent, TQXTextStyle& target);
  TParagraph& AppendCell();
  void AppendGap(const RowGap& gap);
  void ReadCell(const Tag& tag);
  void ReadCellWithoutParagraph(const Tag& parent, TParagraph& cell);
  void ReadCellProperties(const Tag& parent, TParagraph& cell, TQXTextStyle& format, int& span);

  // ---- Styles of tables (table_styles.cpp)
  void ReadTableStyle(const Tag& style);
  void ReadLookOfPart(const Tag& parent, LookOfPart& part);
  void ReadTableLook(const Tag& tag, TQXTextStyle& target);
  const TableStyle& TableStyleOf(const std::u16string& id);  // or that of tables without one

  // ---- Formulas (formulas.cpp)
  void ReadFormula(const Tag& tag);
  void ReadFormulaPart(const Tag& tag, std::optional<TOneWrtStyle> level);
  void KeepApart();
  void PrintRoomFor(char16_t next);
  void ReadOperand(const Tag& tag);
  void ReadDegree(const Tag& tag);
  void ReadList(const Tag& tag, std::u16string_view separator);
  void ReadBrackets(const Tag& tag);

  // ---- Pictures and text boxes (drawings.cpp)
  void ReadDrawing(const Tag& tag);
  void ReadDrawingElement(const Tag& tag, Drawing& drawing);
  void ReadDrawingPosition(const Tag& tag, Drawing& drawing);
  void PlaceAlignedDrawings();
  void StackDrawings(TParagraph& par);
  void ReadOutline(const Tag& tag, Drawing& drawing);
  void ReadFrameOfPicture(const Tag& tag, Drawing& drawing);
  void FillDrawing(const Tag& tag, Drawing& drawing);
  void LeaveRoomForChart(Drawing& drawing);
  void AlignOnPage(TQXTextObj& object, const Drawing& whole, int x = 0, int y = 0);
  void ReadOldShape(const Tag& tag);
  void ReadOldPicture(const Tag& tag);
  void ReadOldTextBox(const Tag& tag);
  void ReadTextAsShape(const Tag& tag);
  void ReadTextBox(const Tag& tag);
  void ReadLinkedTextBox(const Tag& tag, const Drawing& drawing);
  void ReadDiagram(const Tag& root) { ReadBlock(root, AddTextBox()); }
  TQXRTFDataBlock& AddTextBox();
  void ReadPictureFill(const Tag& tag, Drawing& drawing);
  TQXObject* LoadPicture(const std::u16string& part, const TQXRect& cut, PictureTone tone = {});
  TQXTextObj& PrintPicture(TQXObject& picture);
  TQXTextObj& PrintMissingPicture(std::u16string_view part);
  void LogLeftOut(std::u16string_view what, std::u16string_view name) const;
  bool LoadsPictures() const { return !opt_.noImages && !Loads(loIgnoreGraphics); }

  // ---- Fonts of the theme, and colours of text boxes (theme.cpp)
  void ReadTheme(const Tag& root);
  void ReadThemeFonts(const Tag& scheme);
  void LoadTheme();
  std::u16string ThemeFont(std::string_view name);
  Colour ReadColour(const Tag& tag);
  void ReadFill(const Tag& tag, Drawing& drawing);
  void ReadTextColour(const Tag& tag, Drawing& drawing);
  TQXCharAttr InColourOfBox(TQXCharAttr look, const TParagraph* par) const;

  // ---- Groups of pictures and text boxes (groups.cpp)
  void LeaveLineForWhole(const Drawing& whole);
  void ReadGroup(const Tag& tag, Drawing& whole);
  void ReadOldGroup(const Tag& tag);
  GroupUnits ReadTransform(const Tag& tag);
  void ReadPart(const Tag& tag, Drawing part);
  void PlaceParts(Drawing& whole);

  TQXDOCXReader& reader_;
  const QXFormatOptions& opt_;
  TQXRTFDataCollectionBase& document_;
  TQXRTFProps& props_;
  Unfolding& unfolding_;
  PackageIndex package_;
  const Origin origin_;
  Habits habits_;
  NumbersInText numbersInText_;

  // Of the part that is being read.
  TQXDOCXReadState* xml_ = nullptr;
  Relations relations_;

  // What the parts before the text define.
  TQXTextStyle defaultParAttr_;
  TQXCharAttr defaultAttr_;
  std::unordered_map<std::u16string, int> styleOfId_;
  struct ListItem {
    int number = 0, level = 0;
  };
  std::unordered_map<int, ListItem> listOfStyle_;  // where the document's style has another
  int defaultStyle_ = 0;
  std::unordered_map<std::u16string, TableStyle> tableStyles_;
  std::unordered_map<std::u16string, CharacterStyle> characterStyles_;
  std::u16string defaultTableStyle_;
  bool namesThemeFont_ = false;
  StylesThatSay rightToLeftOfStyle_, noSpaceWithinStyle_;
  std::unordered_map<const TQXTextStyle*, WebSpaces> webSpacesOfStyle_;
  std::unordered_map<const TQXTextStyle*, ComplexScriptLook> complexLookOfStyle_;
  ComplexScriptLook defaultComplexLook_;
  std::unordered_map<int, ListDefinition> listDefinitions_;
  std::unordered_map<int, ListInstance> listInstances_;
  bool evenAndOddHeaders_ = false, mirrorsMargins_ = false, bindsAtTop_ = false;
  bool coloursPaper_ = false, hasUnseenPaper_ = false;
  // The text of a table lines up with that around it, so its border hangs into the margin. Newer files say
  // no.
  bool alignsTextOfTables_ = true;

  Flow flow_;
  Place at_;
  TQXCharAttr look_;                        // of the open run
  int defaultLanguage_ = 0, language_ = 0;  // of the open run, unless it is the default
  Drawing* drawing_ = nullptr;
  bool inDiagram_ = false;
  TQXTextObj* markWithoutSign_ = nullptr;  // of a footnote; the rest of the run is its sign
  std::vector<AlignedDrawing> alignedDrawings_;
  size_t drawingsOfEarlierSections_ = 0;  // of the aligned ones
  Section section_;
  bool hasReportGroups_ = false;
  enum class Gap { None, Due, Never } gap_ = Gap::None;  // for the next text, beside a part of a formula

  // By definition, which its variants share.
  std::unordered_map<int, std::array<std::optional<int>, kOutlineLevels>> listCounts_;
  std::unordered_map<int, int> definitionOfGroup_;
  OutlineCounters formatterCounts_;
  std::unordered_map<std::u16string, int> fonts_;
  // By part and cut; nullptr for one that cannot be read.
  std::unordered_map<std::u16string, TQXObject*> pictures_;
  std::u16string theme_;  // the part, until one of its fonts or colours is named
  std::unordered_map<std::string, std::u16string> themeFonts_;  // such as minorHAnsi
  std::unordered_map<std::string, Colour> themeColours_;

  // The data of content controls.
  std::set<std::u16string> dataParts_;
  std::unordered_map<std::u16string, std::u16string> partOfData_;      // by the id that controls name
  std::unordered_map<std::u16string, std::unique_ptr<XmlData>> data_;  // by part
  std::u16string* valueOfControl_ = nullptr;  // to print in the open one; empty once that is done

  // Blocks that wait for their parts.
  struct Header {
    TQXRTFDataBlock* block;
    std::u16string part;  // empty for none
    bool fixedMargins;
  };
  std::vector<Header> headers_;
  Notes footnotes_, endnotes_;
  Notes* openNotes_ = nullptr;  // those whose texts are being read
};

// One of kBoxInsets.
void SetInset(TQXObject& box, size_t side, std::optional<int> emu);
// Across or down the page.
void SetOrigin(Drawing& drawing, bool across, std::string_view origin);
void SetAlignment(Drawing& drawing, bool across, std::string_view origin, std::u16string_view side);
void ReadOldWrapping(const Tag& tag, Drawing& drawing);
TQXTextObjFrames FrameOfLine(int64_t emu);
bool ShowsAnything(const TParagraph& par);
bool HaveStylesOf(const TParagraph& par, const StylesThatSay& property);
// The marks of tracked changes whose text is no longer there.
bool IsDeletion(const Tag& tag);
void ApplyTabChanges(TQXTextStyle& target, const std::vector<TabChange>& changes);
void ApplyLook(TQXTextStyle& target, const TQXCharAttr& look);
std::optional<int> AlignmentOf(const Tag& tag);
void ReadParagraphFlags(const Tag& tag, TQXTextStyle& target);
void ReadShading(const Tag& tag, TQXTextStyle& target, const Origin& origin);
Colour GroundOfText(const Tag& shading);  // it is plain, so a pattern becomes the mean of its colours
TableParts PartsThatShow(const Tag& tag);
void TakeTableStyle(TParagraph& table, const TableInMaking& making);
void TakeBorder(TQXTextStyle& target, TOneBorderType side, const TQXTextStyle& from, TOneBorderType fromSide);
void TakeBordersOfBase(TQXTextStyle& target);
Colour ColourOf(const Tag& tag, std::string_view attribute);  // no colour for "auto"

}  // namespace vexa::docx
