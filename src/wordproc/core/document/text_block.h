// One text of a document: the body, a header or footer, the text of a footnote or of a text box. It owns a
// tree of paragraphs and the pages that they were laid out into.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/runtime/object.h"
#include "wordproc/core/basics/document_kinds.h"
#include "wordproc/core/document/block_formatter.h"
#include "wordproc/core/fwd.h"
#include "wordproc/core/pages/page_box.h"
#include "wordproc/core/paragraph/paragraph_chain.h"
#include "wordproc/core/paragraph/paragraph_types.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {

struct PageStart;
class SectionPages;
class TQXRTFDataContents;
class TQXRtfStrings;

// Names a paragraph without pointing at it: its place among its siblings, behind the places of all that it
// lies in. A missing paragraph has an empty address.
using ParagraphAddress = std::vector<int>;

// Where a bookmark stands.
struct PageOfBookmark {
  int number;           // from 0
  std::u16string text;  // as it is printed there
  bool operator==(const PageOfBookmark&) const = default;
};

// The page for a header, footer, footnote or text box.
struct SpecialPageSetup {
  int xPixelsPerInch = 0, yPixelsPerInch = 0;
  PageBox paper = {};  // twips
  bool operator==(const SpecialPageSetup&) const = default;
};

constexpr int kContinuedFootnoteGap = 288;  // twips that a footnote leaves free on the pages it goes on to

// What a layout leaves in a block.
struct BlockLayout {
  bool needReformat = true;  // the next ReformatSpecial may not answer from the last one
  bool inSpecialReformat = false;
  SpecialPageSetup laidOutFor;              // by the last ReformatSpecial
  std::shared_ptr<FormatterMemory> memory;  // dropped when a paragraph dies
  uint64_t fingerprint = 0;                 // of all that the pages were made from; 0 when that is not known
  int textHeight = 0;                       // device units; of a block other than the body
  int absoluteTextHeight = 0;               // the same, of its visible text only
  int lastPageCount = 0;                    // of the latest formatting
  int displayOrder = 0;                     // given when the block is first placed on a page
  // Twips that each page of a footnote is shorter; the last figure also holds for all further ones.
  std::vector<int> topOffsets = {0, kContinuedFootnoteGap};
  int textNumber = 0;  // of a footnote
  // From this page on, all pages leave as much room for headers and footers as the last one. Else the text
  // may fit on the page before the last, but only while that is not the last.
  int roomForLastPageFrom = INT32_MAX;
  int lastPageMargins = 0;  // twips above and below the text of the last page
  // A section without a header or footer for some pages shows that of an earlier section: which one, for each
  // kind of page.
  struct Givers {
    static constexpr int kNone = -1;
    int titlePage = kNone, oddPages = kNone, evenPages = kNone;  // section IDs
  };
  std::unordered_map<int, Givers> headerGivers, footerGivers;  // by section; empty until one is looked for
  // Those that have text in a style, by the instruction of the field in a header that has asked for it.
  std::unordered_map<std::u16string, std::vector<int>> pagesWithStyle;
  TQXTextObj* parentTxtObject = nullptr;  // shows this block; cleared when it dies
};

// What a mail merge notes while it loads into a block.
struct BlockMergeState {
  bool deletedDestPar = false;
  bool insertedPageBreak = false;
};

enum TQXApplyConditionalsModeFlag : uint8_t {
  qxCondUnhideText,
  qxCondHideText,
  qxCondHideParagraphs,
  qxCondHideConditionals,
  qxCondDeleteText,
  qxCondDeleteConditionals,
  qxCondDeleteEmptyParagraphs,
  qxCondNameIsType,  // the kind of a condition is its name, not its IParam
};
using TQXApplyConditionalsMode = Set<TQXApplyConditionalsModeFlag>;
using TQXApplyConditionalEval =
    std::function<bool(std::u16string_view condition, TParagraph* par, int posInPar)>;
enum class ConditionKind : uint8_t { Undefined, If, IfNot, Else, ElseIf, ElseIfNot, End };

// Which paragraphs a search by name looks at.
struct ParagraphFilter {
  TQXParagraphTypes types = TQXParagraphTypes::FromBits(~uint64_t{0});
  bool useParNameAttribute = false;  // compares the name for calculations in place of the paragraph's name
  TParProp needProps = {};           // one of them must be set, unless there are none
};

class TQXRTFDataBlock : public TPersistent {
 public:
  explicit TQXRTFDataBlock(TQXRTFDataCollectionBase& document);  // see the document's Append
  TQXRTFDataBlock(const TQXRTFDataBlock&) = delete;
  TQXRTFDataBlock& operator=(const TQXRTFDataBlock&) = delete;
  ~TQXRTFDataBlock() override;
  const ClassInfo& Class() const override;
  static const ClassInfo kClass;

  // ---- What the block is ----

  TQXRTFDataCollectionBase* DataCollection() const { return document_; }
  TQXRTFProps* RTFProps() const;
  int ID() const { return id_; }  // never repeats in a process
  const std::u16string& Name() const { return name_; }
  void SetName(std::u16string_view name);
  TQXPagePropertyKind Kind() const { return kind_; }
  void SetKind(TQXPagePropertyKind kind);  // becoming the body deletes the unnamed body that was there
  TQXPagePropertyRange Range() const { return range_; }
  void SetRange(TQXPagePropertyRange range) { range_ = range; }
  int UsedForSectionID() const { return usedForSectionID_; }  // 0 for the whole document
  void SetUsedForSectionID(int id);
  int StyleNr() const { return styleNr_; }
  void SetStyleNr(int number) { styleNr_ = number; }
  bool Readonly() const { return readonly_; }
  void SetReadonly(bool readonly) { readonly_ = readonly; }
  bool Modified() const { return modified_; }
  void SetModified(bool modified) { modified_ = modified; }
  bool ActivateUNDO() const { return activateUndo_; }  // changes of the text write undo records
  void SetActivateUNDO(bool activate) { activateUndo_ = activate; }
  bool WorkOnText() const;  // it is the cursor's block
  void SetWorkOnText(bool work);
  bool IsVisible(EngineLink* inEngine = nullptr) const;
  bool UseAsBody();  // returns whether it became the body and has text

  BlockLayout layout;
  BlockMergeState merge;

  // ---- The text as a whole ----

  // Frees paragraphs and pages. Unless complete, one empty paragraph with the old first one's attributes
  // stays, and is returned.
  TParagraph* Clear(bool complete = false);
  void ClearParagraph(TParagraph* par);  // its attributes and text, not its children
  void Assign(const TPersistent* source) override;
  TQXRTFDataContents& RtfText();
  void SetRtfText(TQXRTFDataContents* contents);
  TQXRtfStrings& Lines();
  bool Empty() const;  // no paragraph, or one without characters and children
  void SetEmpty(bool empty);
  bool IsEmpty(bool ignoreEmptyPars) const;  // no paragraph, or, with the flag, only white space
  int TextLength() const;
  std::u16string AsWidestring(std::u16string_view parBreakText) const;

  // ---- The paragraph tree ----

  TParagraph* FirstPar();  // created when the block has none
  TParagraph* _FirstPar() const { return paragraphs_.First(); }
  TParagraph* LastPar() const { return paragraphs_.Last(); }  // of the top level
  TParagraph* SetFirstPar(ParagraphPtr chain);                // in place of all paragraphs; returns the first
  ParagraphPtr TakeParagraphs();                              // leaves the block without any

  TParagraph* AppendNewPar(bool dontCopyStyle = false, TQXParagraphType type = qxIsSTDPar);
  TParagraph* LastParWithType(TQXParagraphType type, TParagraph* startPar = nullptr) const;
  TParagraph* InsertPar(TParagraph* beforePar, TQXParagraphType type = qxIsSTDPar);  // nullptr: at the end
  TParagraph* InsertParEx(TParagraph* sibling, bool before, TQXParagraphType type = qxIsSTDPar);
  TParagraph* InsertChildPar(TParagraph* parentPar, TQXParagraphType type = qxIsSTDPar);
  // These link after afterPar, or at the end. An empty par stands for a new paragraph.
  TParagraph* AppendPar(ParagraphPtr par = {}, TParagraph* afterPar = nullptr);
  TParagraph* AppendTable(ParagraphPtr par = {}, TParagraph* afterPar = nullptr);
  TParagraph* CreateTable(TParagraph* afterPar = nullptr);
  // Appends a copy and moves sourcePar on to its next sibling. A row goes into a table.
  TParagraph* AppendParCopy(TParagraph*& sourcePar, TQXTextObjTypes skipObjects = {},
                            TParagraph* afterPar = nullptr);
  // These return the last top-level paragraph that they added.
  TParagraph* AppendText(const TQXRTFDataBlock* source);
  TParagraph* AppendParList(ParagraphPtr chain, TParagraph* afterPar = nullptr);
  TParagraph* AppendParList(std::vector<ParagraphPtr> paragraphs, TParagraph* afterPar = nullptr);
  // Carriage returns and form feeds split paragraphs. Returns the last paragraph written.
  TParagraph* InsertText(int position, std::u16string_view text, std::string_view styleString = {});

  ParagraphChain& TopLevel() { return paragraphs_; }
  const ParagraphChain& TopLevel() const { return paragraphs_; }
  void ParagraphDies(TParagraph* par);  // from its destructor

  // ---- Positions ----

  // A position counts the characters of all earlier paragraphs and one for each of their ends.
  int GetPosition(const TParagraph* par, int posInPar) const;  // -1 when the paragraph is not in the block
  TextPlace SetPosition(int position) const;                   // the place of a position; INT_MAX is the end
  // These compare pointers only.
  bool Validate(const TParagraph* par) const;
  bool ParagraphFastFind(const TParagraph* par) const;  // among the top-level paragraphs
  ParagraphAddress GetParagraphNr(const TParagraph* par) const;
  TParagraph* ParagraphFind(const ParagraphAddress& address) const;

  // ---- Finding ----

  TParagraph* FindParByName(std::u16string_view name, TParagraph* startWith = nullptr) const;
  TParagraph* FindParByNameEx(std::u16string_view name, const ParagraphFilter& filter,
                              TParagraph* startWith = nullptr) const;
  TParagraph* FindParWithText(std::u16string_view text, TParagraph* startWith = nullptr) const;
  // The next object of the kinds from the place on, which moves behind it. An empty place is the start.
  TQXTextObj* EnumTxtObjects(TextPlace& place, TQXTextObjTypes kinds) const;

  // ---- Rewriting ----

  void RenumberText(TParagraph* startPar = nullptr);
  void ForgetListItems() {  // before paragraphs are counted anew
    listItems_.clear();
    listIndex_ = {};
  }
  // Hides or deletes the branches of IF, ELSE and END objects whose condition does not hold.
  void ApplyConditionals(TQXApplyConditionalsMode mode, const TQXApplyConditionalEval& callback);
  // Gives the characters the attributes of the SPAN objects round them. Returns whether objects were removed.
  bool ApplySPANStyles(bool andRemove, bool ignoreCharAttr = false);

  // Between the two, changes inside a text box raise one AfterChangeTextBoxPar, at the end.
  void LockTextBoxChangeEvent(TParagraph* par);
  void UnlockTextBoxChangeEvent(TParagraph* par);
  bool TextBoxChangeEventLocked() const { return textBoxLocks_ > 0; }

  // Called after a mail merge has loaded a text for this block.
  virtual void DoMergeAfterLoadText(TQXRTFDataCollectionBase& /*document*/, TStream& /*stream*/,
                                    TQXCustomTextReader& /*reader*/, bool /*onlyBodyText*/,
                                    TQXRTFDataBlock*& /*loadedText*/) {}

  // ---- Pages ----

  void Reformat(int fromPage = -1, int toPage = -1, TQXAbstractRTFDataBlockFormatter* formatter = nullptr,
                TQXReformatOneParProps* rowParams = nullptr);
  bool ReformatPar(TParagraph* par);  // returns whether the whole block must be formatted
  // Lays out a block other than the body and returns its height in device units.
  int ReformatSpecial(const SpecialPageSetup& setup, bool heightOfVisibleOnly = false,
                      TQXAbstractRTFDataBlockFormatter* formatter = nullptr);
  // A header or a footer has the lines for one paper at a time (twips). This gives it those for another.
  void FitToPage(const PageBox& paper, int sectionID);
  // Gives a page of the body or a footnote its size, header and footer. The number counts from 1.
  void InitPage(TQXVirtPage& page, int pageNumber, PageStart& start);
  TQXVirtPage& AppendPage(PageStart& start);
  // The body and footnotes make missing pages; the other kinds have only their standard page.
  TQXVirtPage* GetPages(int index);
  TQXVirtPage* GetAPage(int index) const {  // nullptr outside the list
    return index >= 0 && index < _PageListCount() ? pages_[index].get() : nullptr;
  }
  TQXVirtPage& StandardPage();
  int _PageListCount() const { return static_cast<int>(pages_.size()); }
  int PageCount() const { return HasPageList() ? _PageListCount() : 1; }
  int PagesOfSection(int sectionID) const;
  int LastPageCount() const { return layout.lastPageCount; }
  int DisplayOrder() const { return layout.displayOrder; }
  int TextHeightOnPage(int index) const;  // device units, as Height
  int Height() const;
  void DeletePagesFrom(int index);
  void ClearVirtPages() { DeletePagesFrom(0); }

  // The formatter notes the bookmarks of a run and then publishes them, so that readers see a complete list.
  void NoteBookmark(std::u16string_view name, const PageOfBookmark& page);  // the first of a name counts
  bool PublishBookmarks();                                                  // returns whether any has moved
  std::optional<PageOfBookmark> GetPageOfBookmark(std::u16string_view name) const;

 private:
  friend class PageReferences;
  friend class ParagraphChain;
  friend class TParagraph;
  friend class TQXRTFDataCollectionBase;
  bool HasPageList() const { return kind_ == qxIsBody || kind_ == qxIsFootnote; }
  ParagraphPtr NewParagraph(TQXParagraphType type = qxIsSTDPar);
  TParagraph* LinkAfter(ParagraphPtr chain, TParagraph* afterPar);
  void EmptyStandardPage();
  void DeleteStandardPage();

  TQXRTFDataCollectionBase* document_;
  int id_;
  int transactionID_ = 0;  // of the load that made the block
  std::u16string name_;
  TQXPagePropertyKind kind_ = qxIsOwnerSelected;
  TQXPagePropertyRange range_ = qxraIgnored;
  int usedForSectionID_ = 0;
  int styleNr_ = 0;
  bool readonly_ = false;
  bool modified_ = true;
  bool activateUndo_ = false;

  // What a paragraph was last told of its number and its section. Every change of the tree clears both,
  // and the list items below.
  struct Answer {
    const TParagraph* par = nullptr;
    int value = 0;
  } lastNumber_, lastSection_;
  // The list items that have asked for their outer levels, from one layout or counting to the next.
  struct ListItem {
    int group = 0, level = 0;
    std::vector<OuterLevel> outerLevels;
  };
  std::map<const TParagraph*, ListItem> listItems_;
  // The items of each list in the order of the text, as far as those that have asked needed them.
  struct ListIndex {
    struct Item {
      int place;
      const TParagraph* par;
    };
    const TParagraph* last = nullptr;
    std::unordered_map<const TParagraph*, int> places;  // of all paragraphs up to the last
    std::unordered_map<int, std::vector<Item>> ofGroup;
  } listIndex_;
  std::span<const ListIndex::Item> ListItemsUpTo(const TParagraph& par, int group);
  // Declared behind the members above: while it is destroyed, its paragraphs still clear them.
  ParagraphChain paragraphs_{*this};
  TParagraph* lockedTextBox_ = nullptr;
  int textBoxLocks_ = 0;

  std::vector<std::unique_ptr<TQXVirtPage>> pages_;
  mutable std::unique_ptr<SectionPages> sectionPages_;  // made when first asked for
  // Made when first asked for: a document may have thousands of footnotes.
  std::unique_ptr<TQXVirtPage> standardPage_;
  std::unique_ptr<TQXRTFDataContents> contents_;
  std::unique_ptr<TQXRtfStrings> lines_;
  std::unordered_map<std::u16string, PageOfBookmark> bookmarks_, notedBookmarks_;  // by folded name
};

// Calls that answer for a missing block.
inline TParagraph* FirstParOf(const TQXRTFDataBlock* block) {
  return block ? block->_FirstPar() : nullptr;
}
// Throws "Please use CheckHasBody to create data block" for none.
TParagraph* AppendNewPar(TQXRTFDataBlock* block, bool dontCopyStyle = false,
                         TQXParagraphType type = qxIsSTDPar);

}  // namespace vexa
