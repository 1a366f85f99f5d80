// The one node of the document tree: a paragraph of text, a table, a row, a cell, a list, an element of
// markup or a report band. Its type says which; a cell is a standard paragraph with paprIsTable below a row.
//
//   table -> row -> cell: its own characters, then its children (more paragraphs, nested tables)
//         -> templates: a second list of children, which no walk visits
//
// Each character is a UTF-16 code unit with an attribute word and, when it is a placeholder, a text object.
// Positions count from 0, and CharCount is the paragraph's end. Queries outside the text, the lines or the
// table answer 0, -1 or nullptr.
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "wordproc/core/attributes/text_style.h"
#include "wordproc/core/basics/edit_options.h"
#include "wordproc/core/paragraph/lines.h"
#include "wordproc/core/paragraph/packable_array.h"
#include "wordproc/core/paragraph/paragraph_chain.h"
#include "wordproc/core/paragraph/paragraph_types.h"
#include "wordproc/core/textobjects/text_object_types.h"

namespace vexa {

class TStream;
class TStringList;
class TQXCharAttrStack;
class TQXDataSetAbstractAdapter;
class TQXStoredCharAttrInterface;
struct IQXEditLinkCheck;

class TParagraph : public TQXTextStyle {
 public:
  // ---- The record ----

  static ParagraphPtr Create(TQXRTFDataBlock* block);  // with the block's properties
  static ParagraphPtr Create(TQXRTFProps* props, TQXRTFDataBlock* block);
  TParagraph(const TParagraph&) = delete;
  TParagraph& operator=(const TParagraph&) = delete;

  uint32_t IDPTR() const { return id_; }  // even, and never used again in this process
  TQXRTFDataBlock* RTFData() const { return RTFDataBlock(); }
  TQXRTFDataCollectionBase* Document() const;  // nullptr without a block
  // For the paragraph, its templates and all below them. Attribute numbers are not translated.
  void SetRTFData(TQXRTFDataBlock* block, TQXRTFProps* props);

  TQXParagraphType ParagraphType() const { return type_; }
  void SetParagraphType(TQXParagraphType type);
  std::u16string AClass() const;  // "td", "li", "REP_DATA" or the name of an element
  void SetAClass(std::u16string_view name);
  int AClassNr() const { return classNr_; }
  void SetAClassNr(int nr) { classNr_ = nr; }

  TParProp Prop() const { return prop_; }
  void SetProp(TParProp prop);
  using TQXTextStyle::Exclude;
  using TQXTextStyle::Has;
  using TQXTextStyle::Include;
  bool Has(TParOneProp flag) const { return prop_.Has(flag); }
  void Include(TParOneProp flag) { Put(flag, true); }
  void Exclude(TParOneProp flag) { Put(flag, false); }
  void Put(TParOneProp flag, bool on) {
    if (flag == paprNewSection) SectionMarkChanges();
    prop_.Put(flag, on);
  }
  void MarkStale() { prop_ = prop_ | TParProp{paprMustInit, paprMustReformat}; }
  // These four reach all descendants; true when any paragraph changed.
  bool IncludeProp(TParOneProp flag) { return IncludeProps({flag}); }
  bool ExcludeProp(TParOneProp flag) { return ExcludeProps({flag}); }
  bool IncludeProps(TParProp flags);
  bool ExcludeProps(TParProp flags);
  bool HasProp(TParOneProp flag) const;  // the paragraph or one of its direct children

  ParagraphLayout layout;

  int Level() const { return level_; }  // in the outline
  void SetLevel(int level) { level_ = level; }
  int Number() const { return number_; }  // as numbering counted it; 0 for none
  void SetNumber(int number);
  int NumGroup() const { return numGroup_; }
  void SetNumGroup(int group) { numGroup_ = group; }
  int SourceTemplateIndex() const { return sourceTemplateIndex_; }  // a field's index or a record's number
  void SetSourceTemplateIndex(int index) { sourceTemplateIndex_ = index; }

  int SectionID() const { return sectionID_; }  // counts only with paprNewSection
  void SetSectionID(int id);
  TQXRTFSectionProps* StartNewSection(bool withUndo = false);  // in a table, at the row
  int CurrentSectionID() const;                                // of the last section mark up to here
  TQXRTFSectionProps* CurrentSection() const;

  // For the host.
  TStringList& CustomParameters();
  const TStringList* CustomParametersIfAny() const;
  void SetCustomParameters(const TStringList* parameters);
  void* CustomObjects(int index) const;
  void SetCustomObjects(int index, void* pointer);

  using TQXTextStyle::TakeLook;
  // Takes the direction too, and the attributes that new text starts with.
  void TakeLook(const TParagraph& source, LookPart part = LookPart::All);
  // Takes attributes, tab stops and the attribute word of the end. Fonts, colours and embedded objects of
  // another document are translated. Type, flags and children stay.
  void Assign(const TQXTextStyle* source, const AssignOptions& options = {});
  void Assign(TQXAbstractCharAttrInterface* source) { TQXTextStyle::Assign(source); }

  bool IsEmpty() const { return text_.empty() && !HasChildren(); }
  bool IsEmpty(bool ignoreWhiteSpace, TQXTextObjTypes ignoredOpen, TQXTextObjTypes ignoredClosing) const;
  bool IsEmptyWithEmptyChildren() const;
  bool Empty(const EmptyOptions& options = {}) const;  // shows nothing
  bool IsNonSpace(TQXTextObjTypes ignoredObjects = {}, bool ignoreChildren = false) const;
  bool ContainsText(TQXTextObjTypes ignoreObjects = {}) const;  // here or below
  bool Hidden() const;
  void SetHidden(bool hidden) { Put(paprHidden, hidden); }
  int GetCharCount(bool thisPar, bool children) const;
  int GetLineCount(bool thisPar, bool children) const;
  int TotalLength() const;  // of the subtree, with one for each paragraph end
  int Position() const;     // in the block; -1 without one
  std::u16string GetDebugTreeString() const;
  void NotifyChange();  // tells the paragraph objects and the text box around

  // ---- Walking the tree ----

  TParagraph* ParentPar() const { return parent_; }
  TParagraph* NextPar() const { return next_; }  // sibling
  TParagraph* PrevPar() const { return prev_; }
  TParagraph* ChildPar() const { return children_ ? children_->First() : nullptr; }
  TParagraph* LastChild() const { return children_ ? children_->Last() : nullptr; }
  bool HasChildren() const { return ChildPar() != nullptr; }
  int ChildrenCount() const { return children_ ? children_->Count() : 0; }
  TParagraph* Children(int index) const { return children_ ? children_->At(index) : nullptr; }
  TParagraph* TemplatePar() const;

  // Document order: a paragraph, its children, its next sibling.
  TParagraph* Next() const { return NextWithin(nullptr); }
  TParagraph* Prev() const { return prev_ ? prev_->LastInnerChild() : parent_; }
  // The same, but nullptr where the walk would leave the subtree of root.
  TParagraph* NextWithin(const TParagraph* root) const {
    return HasChildren() ? ChildPar() : NextAfter(root);
  }
  TParagraph* NextAfter(const TParagraph* root = nullptr) const;  // passes over the descendants
  TParagraph* NextParDown() const;                                // leaves a cell for the next row
  TParagraph* GlobalNext() const;                                 // goes on in the following blocks
  TParagraph* GlobalNextPar() const;
  TParagraph* LogNextPar() const;  // a cell and its children count as siblings
  TParagraph* LogPrevPar() const;

  TParagraph* FirstSibling() const;
  TParagraph* LastSibling() const;
  int SiblingCount() const;
  int SiblingNr() const;
  TParagraph* Sibling(int index) const;
  TParagraph* LastInnerChild() const;   // the paragraph itself without children
  TParagraph* ParentParentPar() const;  // the topmost ancestor, or the paragraph itself
  TParagraph* FirstLevelPar() const { return ParentParentPar(); }
  TParagraph* ParentSubPar() const;  // the holder of a text box's text: this one or an ancestor
  TParagraph* ParentGroup() const;   // the report group: this one or an ancestor
  TParagraph* ParentBand() const;    // the group or band: this one or an earlier sibling
  int Depth() const;
  int TableDepth() const;
  bool HasParent(const TParagraph* ancestor) const;
  bool Contains(const TParagraph* par) const { return par && par->HasParent(this); }
  int ParNr() const;  // in document order
  bool IsFirstPar() const;
  bool IsLastPar() const;
  bool IsFirstTextPar() const;
  bool IsLastTextPar() const;
  TParagraph* Tables(int index) const;  // among the siblings
  int TableCount() const;
  // The paragraph of the subtree that holds a position, which becomes one in that paragraph.
  TParagraph* SubPar(int& pos) const;

  // ---- Linking ----
  // Each takes a whole list and returns its first paragraph. To move one:
  // a->SetNextPar(b->UnlinkParagraph()).

  // Both raise an Error, and leave the list to the caller, for none, one of other properties, or one that
  // holds this paragraph.
  TParagraph* SetNextPar(ParagraphPtr&& list);
  TParagraph* SetPrevPar(ParagraphPtr&& list);
  TParagraph* SetChildPar(ParagraphPtr list);            // in front; nullptr frees all children
  TParagraph* SetTemplatePar(ParagraphPtr list);         // in front; nullptr frees all templates
  TParagraph* AppendChild(ParagraphPtr list = nullptr);  // nullptr makes a new paragraph
  TParagraph* AppendChildren(ParagraphPtr list) { return NeedChildren().Append(std::move(list)); }
  TParagraph* SetLastChild(ParagraphPtr list) { return AppendChildren(std::move(list)); }
  TParagraph* PrependChildren(ParagraphPtr list) { return NeedChildren().Insert(nullptr, std::move(list)); }
  void AppendTree(ParagraphPtr list);  // behind this paragraph; in a cell, in front of its children
  TParagraph* ChildParagraph();        // the first child, made when there is none

  // New paragraphs take the attributes of their neighbour unless told not to.
  TParagraph* AppendNewPar(bool dontCopyStyle = false);   // on a cell: its last child
  TParagraph* PrependNewPar(bool dontCopyStyle = false);  // on a cell: a cell
  TParagraph* AppendParagraphAsNext(bool dontCopyStyle = false);

  // The first paragraph of a list outside any tree has its owner already, and gives nullptr.
  ParagraphPtr UnlinkParagraph();      // with its subtree; records undo, and the cursor lets go of it
  ParagraphPtr UnlinkParagraphList();  // with the siblings that follow; no undo
  ParagraphPtr UnlinkChildren() { return children_ ? children_->TakeAll() : nullptr; }
  ParagraphPtr DetatchNextPar(TQXRTFDataBlock* newBlock);  // the following siblings
  TParagraph* AsChildOfPreviousPar();                      // returns that one, or this one without any
  // Moves this paragraph (in a table, its row) and its followers into a copy of their ancestors; returns the
  // topmost copy.
  TParagraph* SplitParListBefore();
  void SwapWithNextPar();
  void SwapWithPrevPar();
  TParagraph* MoveChildrenBelow();       // they become the next siblings; returns the last of them
  TQXParagraphList GetChildrenAsList();  // unlinked, and owned by the list
  void SetChildrenFromList(TQXParagraphList& list);

  // These free the paragraph, and return its next sibling, else its previous one, else its parent.
  TParagraph* DeleteParagraph();
  TParagraph* DeleteParagraphWithUndo();
  TParagraph* DeleteParagraphKeepChildren();  // for a block's first paragraph, returns its first child
  void FreeNextPar();                         // all following siblings

  // ---- Copies ----

  TParagraph* Duplicate(const DuplicateOptions& options = {});  // linked next to this paragraph
  ParagraphPtr DuplicateUnlinked(const DuplicateOptions& options = {});
  // Copies this paragraph alone, or with its siblings before untilSibling (nullptr: all); each with its
  // subtree.
  ParagraphPtr CreateCopyList(bool copyText, TQXCopyParModes modes = {});
  ParagraphPtr CreateCopyList(bool copyText, const TParagraph* untilSibling, TQXCopyParModes modes);
  // The subtree, for a block of any document.
  ParagraphPtr CreateCopy(TQXRTFDataBlock* block, TQXTextObjTypes skipObjects = {},
                          bool assignTemplate = false) const;

  // ---- Characters ----

  int CharCount() const { return static_cast<int>(text_.size()); }
  int ParLength() const { return CharCount(); }
  std::u16string_view CharItem() const { return text_; }  // placeholders included
  char16_t CharItem(int pos) const { return InText(pos) ? text_[pos] : u'\0'; }
  void SetCharItem(int pos, char16_t c);  // without undo
  bool InText(int pos) const { return static_cast<size_t>(pos) < text_.size(); }
  bool CharAtIs(int pos, char16_t c) const { return InText(pos) && text_[pos] == c; }
  int CharMax() const { return static_cast<int>(text_.capacity()); }
  void SetCapacity(int count);
  void Optimize();  // gives spare capacity back
  // Attribute words and positions take little room until they are next used. Reading, laying out and printing
  // do this, so the spans of CharAttr and CharPos must not be held across them.
  void Pack();

  std::u16string Text() const;   // without placeholders
  std::string ANSIText() const;  // the low bytes
  uint8_t GetANSIChar(int pos) const;
  void SetANSIChar(int pos, uint8_t code) { SetCharItem(pos, code); }
  std::u16string GetText(const GetTextOptions& options = {}) const;
  std::u16string GetAllText(const GetTextOptions& options = {}) const;  // the subtree, with CR LF between
  // With grandchildren, of the children's children.
  std::u16string GetTextOfChildren(const GetTextOptions& options = {}, bool grandchildren = false) const;
  std::u16string GetSubText(int pos, int length, bool excludeObjCodes = false) const;
  std::u16string GetLineText(int line) const;
  std::string GetMultibyteText(int codePage) const;
  char16_t LastChar(bool deleteIt = false, char16_t defaultChar = 0);  // the default for an object too
  int GetWordOffset(int word) const;
  // The neighbouring character, across paragraphs; nowhere at the ends of the block.
  TextPlace LocateNextChar(int pos) const;
  TextPlace LocatePrevChar(int pos) const;

  bool IsSpace(int pos) const {  // also outside the text
    const char16_t c = InText(pos) ? text_[pos] : u' ';
    return c == u' ' || c == u'\t' || c == u'\n' || c == u'\u00A0';
  }
  bool IsNonABC(int pos) const { return CharItem(pos) < u'A'; }
  bool IsNum(int pos) const;
  bool IsUppercase(int pos) const;
  bool IsLowercase(int pos) const;
  bool IsRTL(int pos, bool defaultValue) const;
  bool IsWordDelimiter(int pos) const;
  bool IsLinkDelimiter(int pos) const;
  bool IsPunctation(int pos) const;

  // These three look at Text and fold A to Z only.
  int PosOf(std::u16string_view text, bool caseSensitive) const;
  bool HasText(std::u16string_view text, bool alsoChildren, bool caseSensitive) const;
  bool StartWith(std::u16string_view text, bool caseSensitive) const;
  // These look at all characters. With asLowercase, the pattern must be in lower case.
  int QuickFind(std::u16string_view pattern, bool asLowercase, int startPos = 0) const;
  std::optional<TextMatch> QuickFind(std::u16string_view pattern, bool asLowercase, int startPos,
                                     char16_t wildChar) const;
  bool HasTextW(std::u16string_view text, bool alsoChildren, bool ignoreCase) const;
  bool StartWithW(std::u16string_view text) const;
  bool Compare(int start, std::u16string_view text, bool caseSensitive) const;
  int ComparePar(const TParagraph& other, const CompareParOptions& options = {}) const;  // -1, 0 or 1
  int ComparePar(const TParagraph& other, CompareMethod method) const;
  double AsNumber(char16_t decimalSeparator = 0) const;  // 0: that of the locale
  bool IsNumber() const;

  // ---- Editing the text ----
  // Positions are cut to the text. Insertions return the position behind what they inserted.

  // For readers: no undo, no notification, and markers stay where they are.
  void AppendRun(std::u16string_view text, uint32_t attr);
  int InsertQuickly(int pos, std::u16string_view text, uint32_t attr);

  int Insert(int pos, std::u16string_view text, uint32_t attr);
  int Insert(int pos, std::u16string_view text, const TQXCharAttr& attr);
  int Insert(int pos, const TParagraph& source, int maxCount = INT32_MAX);  // with copies of its objects
  TextPlace InsertEx(int pos, std::u16string_view text, uint32_t attr);     // splits at each CR
  int Overwrite(int pos, std::u16string_view text, uint32_t attr);
  TParagraph& Append(std::u16string_view text);  // with the attributes of the last character
  TParagraph& Append(std::u16string_view text, uint32_t attr);
  TParagraph& Append(const TParagraph& source);
  void AppendChar(char16_t c, uint32_t attr) { Insert(CharCount(), {&c, 1}, attr); }
  void AppendChar(char16_t c, const TQXCharAttr& attr) { Insert(CharCount(), {&c, 1}, attr); }
  void Replace(int pos, int length, std::u16string_view text);
  void ReplaceW(int pos, int length, std::u16string_view text);  // without undo
  void Exchange(int a, int b);

  void ReplaceText(std::u16string_view text);  // all of it, with undo and without attributes
  void SetANSIText(std::string_view text);     // the same from the system's code page
  // These record no undo and drop CR.
  TParagraph& SetText(std::u16string_view text);  // keeps the attributes of the first character
  TParagraph& SetText(std::u16string_view text, uint32_t attr);
  TParagraph& SetText(std::u16string_view text, const TQXCharAttr& attr);
  // Each CR LF starts a child. Without attr, the word of the paragraph end is taken.
  void SetAllText(std::u16string_view text, std::optional<uint32_t> attr = std::nullopt);
  void ClearText(bool all = false);  // all: children and templates too

  bool DeleteChar(int pos);  // keeps the lines in step
  bool DeleteChars(int pos, int count);
  bool DeleteMarkedChar(bool recursive = false);  // those with the deletion mark; no undo
  int CharCountAll() const;  // characters of the subtree with the deletion mark, without blanks and tabs
  void Trim();

  void CopyChar(int from, TParagraph& dest, int to) const { CopyChar(from, 1, dest, to); }
  void CopyChar(int from, int count, TParagraph& dest, int to) const;
  void CopyText(TParagraph& dest, int to) const { CopyChar(0, CharCount(), dest, to); }
  void CopyCharAndClear(int from, TParagraph& dest, int to);  // moves the object and leaves a blank
  void MoveChar(int from, TParagraph& dest, int to) { MoveChar(from, 1, dest, to); }
  void MoveChar(int from, int count, TParagraph& dest, int to);  // objects move and stay alive

  // Returns the new paragraph with the characters from pos on: the next sibling, or a cell's first child.
  TParagraph* SplitAt(int pos, bool withUndo = false);
  bool DeleteParagraphEnd();  // joins the next sibling, or the first child of a cell or container

  // ---- Attributes of characters ----

  // A word for each character, or none at all when the properties forbid them.
  std::span<const uint32_t> CharAttr() const { return attrs_.Items(); }
  std::span<uint32_t> CharAttr() { return attrs_.Items(); }  // the writer sets paprMustInit if it matters
  uint32_t CharAttr(int pos) const { return static_cast<size_t>(pos) < attrs_.size() ? attrs_[pos] : 0; }
  bool HasAttr() const { return !attrs_.empty(); }
  bool NeedAttr();                                             // false when the properties forbid them
  uint32_t LoadedCharAttr() const { return loadedCharAttr_; }  // of the paragraph's end
  void SetLoadedCharAttr(uint32_t word) { loadedCharAttr_ = word; }

  // The position is cut to the text; in an empty paragraph these mean the word of its end.
  uint32_t GetCharAttr(int pos) const;
  void SetCharAttr(int pos, uint32_t word);
  void SetCharAttrInText(uint32_t word);  // all characters; their flags stay
  uint32_t GetFirstCharAttr() const;      // of the first character that is no object
  // What applies to typing at a position; looks past protected characters and into the neighbours.
  uint32_t GetCharAttrIndexAt(int pos, const TQXInternalCheckProtect& isProtected = {},
                              bool dontReadAttributeBeforeSpace = false) const;
  TQXCharAttr GetCharAttrAt(int pos, const TQXInternalCheckProtect& isProtected = {},
                            bool dontReadAttributeBeforeSpace = false) const;
  std::unique_ptr<TQXStoredCharAttrInterface> GetCharAttrInterface(int pos) const;
  void CharAttrModify(uint8_t code, int value, TQXCharAttrModifyMode mode, int start, int length);
  void ASetAttrInAllCharsAttr(uint8_t code, int value);
  void ADelAllCharAttrDefinedIn(const TQXTextStyle* source, bool andEqualValue,
                                const TQXTextStyle* andNotDefinedIn = nullptr);
  void AddFlagAttr(int from, int to, uint32_t flags);  // `to` lies behind the last character
  void DelFlagAttr(int from, int to, uint32_t flags);
  void ClearCharAttr();                              // of the whole subtree, flags included
  bool IsCharStyle(int pos, WrtStyle styles) const;  // true outside the text
  int FontSizeAtPosition(int pos) const;             // points * 100
  // What lies under the characters' own attributes: the document's, the style's, those of open spans.
  void AGetBaseAndSpan(TQXCharAttrStack& stack, int pos) const;

  // ---- Text objects ----
  // The paragraph owns them in slots that count from 1; a character names a slot, or 0.

  bool HasObjects() const { return objects_ != nullptr; }
  bool HasObjects(TQXTextObjTypes types) const;
  bool HasObjects(int start, int length) const;
  TQXTextObj* GetObjectRef(int pos) const { return objects_ ? GetQXTextObj(GetObjectIndex(pos)) : nullptr; }
  bool IsCharObject(int pos) const { return GetObjectRef(pos) != nullptr; }
  int GetObjectIndex(int pos) const { return objects_ && InText(pos) ? objects_->slotOfChar[pos] : 0; }
  void SetObjectIndex(int pos, int slot);
  int ObjectSlotCount() const { return objects_ ? static_cast<int>(objects_->slots.size()) : 0; }
  TQXTextObj* GetQXTextObj(int slot) const {  // slots may be empty
    return slot >= 1 && slot <= ObjectSlotCount() ? objects_->slots[slot - 1].get() : nullptr;
  }
  int PositionOfObject(const TQXTextObj* object) const;
  TQXTextObj* OpenObjectAt(int pos, TQXTextObjType type) const;        // the nearest opening half up to pos
  TQXTextObj* InbetweenObjects(int pos, TQXTextObjTypes types) const;  // that of a pair still open at pos
  // Adds the objects of the subtree that are no closing halves. With lastChild, that is the last child to be
  // searched.
  void GetObjList(TQXTextObjTypes types, std::vector<TQXTextObj*>& list,
                  const TParagraph* lastChild = nullptr, std::u16string_view requiredName = {}) const;

  int AttachObject(std::unique_ptr<TQXTextObj> object);  // returns its slot, which no character names yet
  TQXTextObj* SetObjectRef(int pos, std::unique_ptr<TQXTextObj> object);
  // Gives the object up; its placeholders get the deletion mark. nullptr for one of another paragraph.
  std::unique_ptr<TQXTextObj> ReleaseObject(const TQXTextObj& object);
  void DeleteQXTextObj(int slot);  // its characters stay
  void OptimizeObjectRefs();       // frees those that no character names
  void FreeObjectRefs();
  bool ApplyZOrderInTextObjIParam();  // sorts the leading positioned objects; true when any moved

  int Insert(int pos, std::unique_ptr<TQXTextObj> object, uint32_t attr, char16_t placeholder = kObjectChar);
  int Insert(int pos, std::unique_ptr<TQXTextObj> object, const TQXCharAttr& attr,
             char16_t placeholder = kObjectChar);
  TQXTextObj* Append(std::unique_ptr<TQXTextObj> object, uint32_t attr, char16_t placeholder = kObjectChar);
  TQXTextObj* InsertNewObject(int pos, TQXTextObjType type, ObjectHalf half, uint32_t attr);
  TQXTextObj* AppendNewObject(TQXTextObjType type, ObjectHalf half, uint32_t attr);
  TQXTextObj* AppendNewObject(TQXTextObjType type, uint32_t attr);
  // Returns the opening half.
  TQXTextObj* AppendNewObjectPair(TQXTextObjType type, std::u16string_view textWithin, uint32_t attr);
  TQXTextObj* AppendTextObject(std::u16string_view name, uint32_t attr, std::u16string_view params = {},
                               TQXTextObjTextRenderMode renderMode = {});
  TQXTextObj* SetTextObject(std::u16string_view name, uint32_t attr, std::u16string_view params = {},
                            TQXTextObjTextRenderMode renderMode = {});
  TParagraph& Append(TQXTextFieldType field, uint32_t attr);
  TParagraph& Append(TQXTextObjType type, std::u16string_view name, uint32_t attr);
  TParagraph& Append(TQXTextObjType type, ObjectHalf half, std::u16string_view name,
                     std::u16string_view source, uint32_t attr);
  // nullptr when no such class of embedded objects is registered.
  TQXTextObj* AppendObject(std::u16string_view className, uint32_t attr);
  // In twips; a negative height is taken from the default font.
  TQXTextObj* AppendInplaceEditor(std::u16string_view inplaceClass, int width, int height, uint32_t attr);

  // ---- Attributes of the paragraph ----

  // Own, then the base styles', then as far as the code allows the parent's, then the block's style's.
  std::optional<int> AGetInherited(uint8_t code) const override;
  std::optional<int> AGetAllInheritedFlags(uint8_t code) const override;
  bool AGetParKeep(bool withNext) const override;
  void ASetNeutral(uint8_t code, int value) override;  // stores 0 where the parent would shine through
  void ADeleteEqualSettings(const TQXTextStyle* other) override;
  void ClearCharAttributes(bool clearParAttrToo) override;
  using TQXTextStyle::SetStyle;
  void SetStyle(const TQXRTFStyleElement* element, StyleClearing clearing = {}) override;
  NumberingInfo GetNumberStyleEx() const override;
  int TextAreaWidth() const override;
  void Refresh() override;                        // lays the whole block out
  void SetSourceTemplate(TParagraph* paragraph);  // the link ends when the template dies

  std::optional<int> AGetInheritedFromPar(uint8_t code) const;   // from the ancestors, without styles
  std::optional<int> AGetInheritedFromCell(uint8_t code) const;  // the cell's own, else the style's own
  std::optional<int> AGetInheritedEx(uint8_t code, TQXParagraphTypes breakAt) const;
  std::optional<ShadingColours> AGetFBBGCOlor() const;
  ParagraphSpacing AGetSpacing(int yResolution) const;
  NumberText GetNumberText(bool ignoreUsePrev = false) const;  // ignoreUsePrev: without the outer levels
  int ParagraphLines() const;                                  // the bits of the border lines that are drawn
  bool ParProtected() const;                                   // a table or row also when anything in it is
  void SetParProtected(bool on) { ASet(attr::ParProtected, on); }
  void ClearProps();  // own attributes and tab stops
  void ASetRecursive(uint8_t code, int value);
  void ADelRecursive(uint8_t code);
  void ASetCharStyleRecursive(TThreeState state, WrtStyle styles);
  TParagraph& SetProperty(uint8_t code, int value);
  TParagraph& SetStringProperty(uint8_t code, std::u16string_view text);
  TParagraph& SetColorProperty(uint8_t code, Colour colour);

  int Id() const { return AGetDef(attr::ParID, 0); }
  void SetId(int id) { ASet(attr::ParID, id); }
  int IndentLeft() const { return AGetDef(attr::IndentLeft, 0); }
  void SetIndentLeft(int twips) { ASet(attr::IndentLeft, twips); }
  int IndentRight() const { return AGetDef(attr::IndentRight, 0); }
  void SetIndentRight(int twips) { ASet(attr::IndentRight, twips); }
  int IndentFirst() const { return AGetDef(attr::IndentFirst, 0); }
  void SetIndentFirst(int twips) { ASet(attr::IndentFirst, twips); }
  int SpaceBefore() const { return AGetDef(attr::SpaceBefore, 0); }
  void SetSpaceBefore(int twips) { ASet(attr::SpaceBefore, twips); }
  int SpaceAfter() const { return AGetDef(attr::SpaceAfter, 0); }
  void SetSpaceAfter(int twips) { ASet(attr::SpaceAfter, twips); }
  int SpaceBetween() const {
    return AGetDef(attr::LineHeight, 0);
  }  // hosts know the line height by this name
  void SetSpaceBetween(int percent) { ASet(attr::LineHeight, percent); }
  int Align() const { return AGetDef(attr::Alignment, 0); }
  void SetAlign(int alignment) { ASet(attr::Alignment, alignment); }

  // ---- Lines and positions, in device units ----

  const std::vector<TLine>& Lines() const { return lines_; }
  std::vector<TLine>& Lines() { return lines_; }
  // Empty until the paragraph is measured; then a record for each character and one for the end.
  std::span<const TQXCharPos> CharPos() const { return charPos_.Items(); }
  std::span<TQXCharPos> CharPos() { return charPos_.Items(); }
  std::span<TQXCharPos> NeedCharPos();

  int LineCount() const { return static_cast<int>(lines_.size()); }
  int LastLine() const { return lines_.empty() ? 0 : LineCount() - 1; }
  TLine& MakeLine(int line);  // grows the lines up to it
  void LimitLines(int count) { lines_.resize(count > 0 ? count : 0); }
  bool NextLine(int& line) const;
  bool PrevLine(int& line) const;
  bool LineIsLast(int line) const { return line >= LineCount(); }
  int LineLength(int line) const { return HasLine(line) ? lines_[line].charPLen : 0; }
  int LineHeight(int line) const { return HasLine(line) ? lines_[line].height : 0; }
  int LimitCPToLineLength(int line, int column) const;
  int LineStartNr() const { return layout.startLineNr; }
  int LineAllCount() const;           // of the text paragraphs of the subtree
  int LineOffset(int line) const;     // of its first character; 0 while the lines are stale
  int LineEndOffset(int line) const;  // of its last character
  int LineOfPos(int pos, bool favourizeEnd = false) const;
  int CPOfPos(int pos) const;                     // the column in its line
  int PosOfCP(int currentPos, int column) const;  // in the line of currentPos
  int LineXFromPos(int line, int column) const;
  int XFromPosInPar(int pos) const { return LineXFromPos(LineOfPos(pos), CPOfPos(pos)); }
  int LineYFromPos(int line) const;
  int YFromPosInPar(int pos) const { return LineYFromPos(LineOfPos(pos)); }
  int LinePosFromX(int line, int x, bool* found = nullptr) const;
  int LinePageNr(int line) const;  // from 0; -1 when hidden

  int MinCHeight() const;
  int Height(bool useSpacing) const { return HeightEx(0, useSpacing, false); }
  int HeightMin(bool useSpacing) const { return HeightEx(0, useSpacing, true); }
  int HeightEx(int depth, bool useSpacing, bool firstCharOnly) const;
  int HeightKeepN(bool useSpacing) const;  // with the siblings that it is kept with
  int HeightFN() const;                    // of its footnotes
  int HeightTotal() const;

  std::optional<RTLCursorGeometry> GetRTLCursorPos(int pos) const;

  // Lays the paragraph out again inside its lines: 0 done, above 0 the block must be laid out, -1 hidden.
  int Reformat(bool always = false, int maxWidth = 0, int options = 0);

  // ---- Tables: finding one's way ----

  bool IsTable() const { return type_ == qxIsTable || type_ == qxIsTableRow; }
  bool IsCell() const;        // also a standard paragraph directly inside a cell
  bool IsHeaderRow() const;   // by its own flag or that of its template
  bool IsHeaderCell() const;  // by its own flag or that of its row
  bool HeadsRow() const;      // a header cell beside data; others head their columns
  bool IsFooterRow() const;
  bool IsLeftPar() const { return Has(paprIsTable) && next_; }
  bool IsRightPar() const { return Has(paprIsTable) && prev_; }
  bool IsNestedTable() const { return TableDepth() >= 2; }
  bool IsNewPage() const;  // in a table both mean the row
  void SetIsNewPage(bool on);

  TParagraph* Cell() const;         // this one or the nearest ancestor
  TParagraph* ParentTable() const;  // these two do not look out of a text box
  TParagraph* ParentRow() const;
  TParagraph* ParentCell() const;  // that holds the nearest table
  TParagraph* ParentCellFromTable(const TParagraph* table) const;
  TParagraph* ParentParentTable() const;  // the outermost
  TParagraph* ParentParentRow() const;

  TParagraph* Rows(int index) const;
  TParagraph* TemplateRows(int index) const;  // -1 the header, -2 the footer
  TParagraph* RowFirst() const;
  TParagraph* RowLast() const;
  int RowCount() const;
  int RowNr() const;
  int RowLogNr() const;  // headers -1, -3 ..., footers -2, -4 ..., others from 0; -1000 outside rows
  TParagraph* Cols(int index) const;
  TParagraph* ColsByXOff(int twips) const;
  TParagraph* ColsByName(std::u16string_view name) const;
  TParagraph* ColFirst() const;
  TParagraph* ColLast() const;
  int ColCount() const;
  int ColNr() const;
  int ColXOffTw() const;
  TParagraph* GetCell(int row, int col) const;

  // Neighbouring cells, merged or not.
  TParagraph* ColPrior() const;
  TParagraph* ColNext() const;
  TParagraph* NextCell() const;  // goes on in the next row
  TParagraph* PrevCell() const;
  TParagraph* RowNext() const;  // on a row: the first cell of the next one
  TParagraph* RowPrior() const;
  TParagraph* GetRowNext(int bestColNr) const;
  TParagraph* GetRowPrior(int bestColNr) const;
  // Neighbours that pass over continuation cells; the last two go by position and not by number.
  TParagraph* ColLeft() const;
  TParagraph* ColRight() const;
  TParagraph* RowUp() const;
  TParagraph* RowDown() const;
  TParagraph* RowUpXLog() const;
  TParagraph* RowDownXLog() const;

  TParagraph* StartSpan() const;  // the first cell of the merged group
  TParagraph* EndSpanV() const;   // its last continuation cell; nullptr without any
  TParagraph* EndSpanH() const;
  int ColSpan() const;  // the number of continuation cells; -1 for what starts no group
  int RowSpan() const;
  int RowMerge() const;

  // ---- Tables: building and changing ----

  // Puts the table into a cell or container as its first child, else behind afterPar; nullptr after a row.
  static TParagraph* CreateTable(TParagraph* afterPar);
  std::unique_ptr<TQXTableRowStyle> CreateRow(TParagraph* afterRow = nullptr, bool appendAtEnd = true);
  // Returns the row; one without cells is dropped, and the builder's previous row returned.
  TParagraph* EndRow(std::unique_ptr<TQXTableRowStyle> builder);
  TParagraph* AppendNewTable(bool dontCopyStyle = false);
  TParagraph* AppendNewRow(bool dontCopyStyle = false, TParagraph* lastRow = nullptr);
  TParagraph* AppendNewCell(bool dontCopyStyle = false, int colSpan = 0);
  TParagraph* RowAppend();  // an empty copy behind the row, or behind a table's last one
  TableCheck CheckTable(bool addRowSpanProp = false);  // derives paprRowMergeFirst from the cells below
  bool AdjustTableRow();                               // makes cells of a row's children
  void ValidateTable();  // frees rows without cells, and the table itself when none remain

  void MergeCell(bool keepMergedColumn);  // with the cell on its right
  TParagraph* SplitCell(int pos, TQXSplitCellMode mode = {});
  TParagraph* SplitRow(TQXSplitRowMode mode = {});  // returns the first cell that moved
  TParagraph* SplitTable(bool beforeRow);           // on a row; returns the new table
  void CellSelectionAdd();
  void CellSelectionRemove();

  // ---- Tables: widths ----

  int IsWidthTw() const;       // twips: as laid out, else as the attributes give it
  int CellWidthTwips() const;  // layout.isWidth in twips
  void SetCellWidthTwips(int twips);
  void SetMinMaxWidth(int minWidth, int maxWidth);
  int AGetAllColWidth() const;  // of a row: the sum of its absolute widths
  void CorrectColWidthPC();     // of a row: makes its relative widths add up to the whole
  void ASetColumn(uint8_t code, int value);
  void ADelColumn(uint8_t code);
  void ASetRow(uint8_t code, int value);
  void ASetColumnWidthPC(int widthPC, bool distributeToAll, bool onlyThisRow);  // 1/100 percent
  void ASetColumnWidth(int currentEdge, int newEdge, bool onlyThisRow);  // moves the right border; twips
  int FixAllRightCellWidths(const FixRightCellOptions& options = {});    // returns the largest overflow
  int FixAllCellWidths(int snapValue = 0);                               // writes absolute widths
  int FixAllCellWidthsOfGroup(int snapValue = 0);                        // of all tables of the report group
  void FixTableWidth();

  // The edges of the grid that all rows share, or its column widths; twips. Stores attr::GridSpan.
  std::optional<std::vector<int>> CalculateTableGrid(bool needXPos);
  bool CreateMergedCells();  // splits wide cells on that grid

  // ---- Data-bound tables ----

  bool GridActivate(std::u16string_view name, int defaultRowHeight, int maxDataRowCount);
  // Builds a table's rows, or one generated row, anew. Without an adapter the document is asked for one.
  void GridUpdate(TQXGridUpdateModes mode, TQXDataSetAbstractAdapter* adapter = nullptr);
  // Returns the new group marker, or the first row that moved.
  TParagraph* MoveChildrenToTemplate(TParagraph& source, bool createRowGroup, int groupLevel);
  TParagraph* MoveChildrenToTemplate();  // and leaves copies of all templates as children
  void MoveTemplateToChildren();
  IQXEditLinkCheck* GetEditLink() const;

  // ---- Paragraph objects, in-place editors and property grids ----

  TCustomParagraphObj* ParagraphObjAdd(std::unique_ptr<TCustomParagraphObj> object);  // in front
  std::unique_ptr<TCustomParagraphObj> ParagraphObjDel(TCustomParagraphObj* object);
  TCustomParagraphObj* ParagraphObjFind(int type) const;
  TCustomParagraphObj* ParagraphObjGet(int index) const;
  int ParagraphObjCount() const;
  void ParagraphObjClear();

  TQuorileInplaceEditorAbstractBase* InplaceEditor() const;
  TQuorileInplaceEditorAbstractBase* CreateInplaceEditor(std::u16string_view inplaceClass = {});
  void SetInplaceEditorIProp(int id, uint32_t value, bool recursive);
  void HideInplaceEditors(bool hide);
  // Returns the cell that takes the group's rows.
  TParagraph* AppendPropertyGrid(TAppendPropertyGridMode level, const PropertyGridEntry& group,
                                 TObject* data = nullptr);
  // Returns the last cell.
  TParagraph* AppendPropertyRow(const PropertyGridEntry& row, std::u16string_view fieldCommand = {},
                                int propertyColCount = 1);

  // ---- Content in any registered format ----

  bool LoadFromStream(TStream& stream, std::u16string_view format, std::u16string_view path = {},
                      TQXParLoadOptions options = {});
  bool LoadFromFile(std::u16string_view path, std::u16string_view format, TQXParLoadOptions options = {});
  bool LoadFromString(std::u16string_view text, std::u16string_view format = u"AUTO",
                      std::u16string_view path = {}, TQXParLoadOptions options = {});
  bool SaveToStream(TStream& stream, bool onlyChildren, std::u16string_view format);
  std::u16string SaveToString(bool onlyChildren, std::u16string_view format);

  // The first contradiction in this paragraph's own links, arrays and objects; empty when there is none.
  std::string CheckRecord() const;

 private:
  friend class ParagraphChain;
  friend struct ParagraphDeleter;
  friend ParagraphPtr TakeFirstParagraph(ParagraphPtr& list);

  struct Objects {
    std::vector<std::unique_ptr<TQXTextObj>> slots;
    std::vector<int32_t> slotOfChar;  // as long as the text
    size_t firstFree = 0;             // no slot before this one is empty
    int count = 0;                    // of the slots in use
  };
  struct Rare;

  TParagraph(TQXRTFProps* props, TQXRTFDataBlock* block);
  ~TParagraph() override;
  bool HasLine(int line) const { return static_cast<size_t>(line) < lines_.size(); }
  bool InBlockTree() const { return ParentParentPar()->chain_; }  // only then does the block hear of changes
  void SectionMarkChanges();
  std::vector<OuterLevel> OuterLevels(int group, int level) const;
  Rare& NeedRare();
  ParagraphChain& Templates();
  ParagraphChain& NeedChildren();
  Objects& NeedObjects();
  std::unique_ptr<TQXTextObj> EmptySlot(int slot);
  void DropObjectsIfNone();
  void DropMeasurements();
  void Rehome(TQXRTFDataBlock* block, TQXRTFProps* props);

  // Every change of the text's length is one of these. They keep the parallel arrays in step, and leave undo,
  // markers and notification to their callers.
  void InsertRange(int pos, std::u16string_view text, uint32_t attr);
  void EraseRange(int pos, int count);  // frees the objects that lose their last character
  void InsertRangeOf(int pos, const TParagraph& source, int from, int count);  // without its objects
  void CopyRange(int from, int count, TParagraph& dest, int to) const;
  void HandOverRange(int from, int count, TParagraph& dest, int to);  // copies characters and moves objects
  void DropText();

  void MoveTail(int pos, TParagraph& dest, int to);  // with the markers in it
  void ClearSpellFlags(int from, int to);
  void OverwriteRange(int pos, std::u16string_view text);
  void ReplaceRange(int pos, int length, std::u16string_view text, uint32_t lostFlags);
  void StoreText(std::u16string_view text, uint32_t attr);
  bool DeleteOwnMarkedChars();
  void AssignText(const TParagraph& source, TQXTextObjTypes skipObjects);
  void Join(TParagraph& other);
  void TakeContentOf(TParagraph& cell, TParagraph& receiver);
  ParagraphPtr TakeOutUpTo(TParagraph& last);
  TParagraph* LinkBehind(ParagraphPtr list);

  TParProp prop_{paprMustInit, paprMustReformat};
  TParagraph* parent_ = nullptr;
  TParagraph* next_ = nullptr;
  TParagraph* prev_ = nullptr;
  ParagraphChain* chain_ = nullptr;           // that owns this paragraph; nullptr outside a tree
  std::unique_ptr<ParagraphChain> children_;  // made for the first one
  std::u16string text_;
  PackableArray<uint32_t> attrs_;
  PackableArray<TQXCharPos> charPos_;
  std::vector<TLine> lines_;
  std::unique_ptr<Objects> objects_;
  std::unique_ptr<Rare> rare_;
  uint32_t id_;
  uint32_t loadedCharAttr_ = 0;
  int32_t indexInChain_ = 0;  // counts only where the chain says so
  int32_t sectionID_ = 0;
  int32_t number_ = 0;
  int32_t numGroup_ = 0;
  int32_t level_ = 0;
  int32_t classNr_ = 0;
  int32_t sourceTemplateIndex_ = 0;
  TQXParagraphType type_ = qxIsSTDPar;
};

inline TParagraph* TParagraph::NextAfter(const TParagraph* root) const {
  for (const TParagraph* par = this; par != root && par; par = par->parent_) {
    if (par->next_) return par->next_;
  }
  return nullptr;
}

// The characters that end a word; shared by all documents of the process.
bool IsWordDelimiterChar(char16_t c);
void SetWordDelimiterCode(int code, bool isDelimiter);  // below 255
inline void SetWordDelimiterChar(char16_t c, bool isDelimiter) {
  SetWordDelimiterCode(c, isDelimiter);
}

}  // namespace vexa
