// The record itself: life, flags, class names, sections, and what counts as empty.
#include "wordproc/core/paragraph/paragraph.h"

#include <algorithm>
#include <atomic>

#include "platform/text/unicode.h"
#include "wordproc/core/basics/number_text.h"
#include "wordproc/core/io/web_frames.h"
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/core/textobjects/object.h"

namespace vexa {

using namespace paragraph_tools;

namespace {

std::atomic<uint32_t> lastParagraphId{0};

struct ClassOfType {
  std::u16string_view name;
  TQXParagraphType type;
};
constexpr ClassOfType kFixedClasses[] = {
    {u"table", qxIsTable},
    {u"tr", qxIsTableRow},
    {u"li", qxIsHTML_LI},
    {u"CODE", qxIsHTML_CODE},
    {u"SUBPAR", qxIsTextBoxPar},
    {u"REP_GROUP", qxIsReportGroup},
    {u"REP_HEADER", qxIsReportHeaderBand},
    {u"REP_DATA", qxIsReportDataBand},
    {u"REP_FOOTER", qxIsReportFooterBand},
};

std::u16string_view ListClass(const TParagraph& list) {
  const TQXTextStyle* numbering = list.GetNumberStyle();
  const int mode = (numbering ? numbering : &list)->AGetDef(attr::NumberMode, 0);
  if (!numbering && mode == 0) return u"DIR";
  return mode == kNumberCircle || mode == kNumberBullet ? u"UL" : u"OL";
}

std::u16string UnmappedClass(const TParagraph& par) {
  const TQXParagraphType type = par.ParagraphType();
  const bool named = par.AClassNr() != 0 && par.Document();
  const std::u16string name = named ? par.Document()->GetAClassName(par.AClassNr()) : std::u16string();
  switch (type) {
    case qxIsSTDPar:
    case qxIsHTML_DIV:
      if (par.Has(paprIsTable) && IsRow(par.ParentPar())) return par.Has(paprIsHeader) ? u"th" : u"td";
      return name;
    case qxIsXMLTag: return name;
    case qxIsXMLComment: return u"COMMENT";
    case qxIsHTML_UOL: return std::u16string(ListClass(par));
    case qxIsXMLTopLevel:
    case qxIsXMLSubLevel:
    case qxIsXMLDataLevel: return named ? name : par.Name();
    default: break;
  }
  if (type == qxIsHTML_CODE && named) return name;
  const auto fixed = std::ranges::find(kFixedClasses, type, &ClassOfType::type);
  return fixed != std::end(kFixedClasses) ? std::u16string(fixed->name) : std::u16string();
}

bool AllCharactersHidden(const TParagraph& par) {
  const auto hasHiddenStyle = [&](uint32_t word) { return RecordOf(par, word).StylesOn().Has(afsHidden); };
  if (par.CharCount() == 0) return hasHiddenStyle(par.LoadedCharAttr());
  if (par.Has(paprMustInit) || std::ssize(par.CharPos()) < par.CharCount()) return false;
  for (int pos = 0; pos < par.CharCount(); ++pos) {
    if (par.CharPos()[pos].width > 1) return false;
    if (par.CharItem(pos) <= kClosingObjectChar && !hasHiddenStyle(par.CharAttr(pos))) return false;
  }
  return true;
}

bool HasOwnContent(const TParagraph& par, TQXTextObjTypes ignoreObjects) {
  for (int pos = 0; pos < par.CharCount(); ++pos) {
    const TQXTextObj* object = par.GetObjectRef(pos);
    if (object ? !ignoreObjects.Has(object->ObjType()) : !IsWhiteSpace(par.CharItem(pos))) return true;
  }
  return false;
}

}  // namespace

// ---- Life

TParagraph::TParagraph(TQXRTFProps* props, TQXRTFDataBlock* block)
    : TQXTextStyle(props), id_(lastParagraphId.fetch_add(2, std::memory_order_relaxed) + 2) {
  SetRTFDataBlock(block);
}

TParagraph::~TParagraph() {
  if (RTFData()) RTFData()->ParagraphDies(this);
  SetSourceTemplate(nullptr);
  if (rare_) {
    for (TParagraph* made : rare_->madeFromThis) made->TQXTextStyle::SetSourceTemplate(nullptr);
    ParagraphObjClear();
  }
  FreeObjectRefs();
}

ParagraphPtr TParagraph::Create(TQXRTFDataBlock* block) {
  return Create(block ? block->RTFProps() : nullptr, block);
}

ParagraphPtr TParagraph::Create(TQXRTFProps* props, TQXRTFDataBlock* block) {
  return ParagraphPtr(new TParagraph(props, block));
}

TParagraph::Rare& TParagraph::NeedRare() {
  if (!rare_) rare_ = std::make_unique<Rare>(*this);
  return *rare_;
}

TQXRTFDataCollectionBase* TParagraph::Document() const {
  return RTFData() ? RTFData()->DataCollection() : nullptr;
}

void TParagraph::SetRTFData(TQXRTFDataBlock* block, TQXRTFProps* props) {
  std::vector<TParagraph*> templates;
  for (TParagraph* root = this; root;) {
    ForSubtree(*root, [&](TParagraph& par) {
      par.Rehome(block, props);
      for (TParagraph* each = par.TemplatePar(); each; each = each->next_) templates.push_back(each);
    });
    root = templates.empty() ? nullptr : templates.back();
    if (root) templates.pop_back();
  }
}

// Only the block that a paragraph has when it dies hears of that, so the old one must let go now, and nothing
// that belongs to the old document may stay in use.
void TParagraph::Rehome(TQXRTFDataBlock* block, TQXRTFProps* props) {
  TQXRTFDataBlock* oldBlock = RTFData();
  TQXRTFDataCollectionBase* from = Document();
  TQXRTFDataCollectionBase* to = block ? block->DataCollection() : nullptr;
  if (oldBlock && oldBlock != block && (from != to || !lines_.empty() || oldBlock->_PageListCount() > 0))
    oldBlock->ParagraphDies(this);
  const auto tellObjects = [&](TParagraph* parent) {
    for (int slot = 1; slot <= ObjectSlotCount(); ++slot)
      if (TQXTextObj* object = GetQXTextObj(slot)) object->SetParentPar(parent);
  };
  if (from != to) tellObjects(nullptr);
  SetRTFDataBlock(block);
  BindRTFProps(props);
  tellObjects(this);
  if (!to || from == to) return;
  if (from && classNr_ != 0) classNr_ = to->GetAClassNr(from->GetAClassName(classNr_));
  if (from && from->VerifyQXObject(BackgroundImage()) && !to->VerifyQXObject(BackgroundImage()))
    AdoptBackgroundImage(BackgroundImage()->CreateCopy(to));
}

void TParagraph::SetSourceTemplate(TParagraph* paragraph) {
  if (TParagraph* old = HasSourceTemplate() ? SourceTemplate() : nullptr)
    old->NeedRare().madeFromThis.erase(this);
  if (paragraph || HasSourceTemplate()) TQXTextStyle::SetSourceTemplate(paragraph);
  if (HasSourceTemplate()) paragraph->NeedRare().madeFromThis.insert(this);
}

void TParagraph::NotifyChange() {
  for (TCustomParagraphObj* object = ParagraphObjGet(0); object; object = object->Next())
    object->NotifyParChanged();
  TQXRTFDataCollectionBase* document = Document();
  if (!document || !document->AfterChangeTextBoxPar || RTFData()->TextBoxChangeEventLocked()) return;
  if (TParagraph* holder = ParentSubPar()) document->AfterChangeTextBoxPar(*document, this, holder);
}

void TParagraph::Refresh() {
  Include(paprMustInit);
  TQXTextStyle::Refresh();
  if (RTFData()) RTFData()->Reformat();
}

// ---- Type and flags

void TParagraph::SetParagraphType(TQXParagraphType type) {
  if (type != type_) {
    RecordUndo();
    Include(paprMustInit);
  }
  if (chain_) chain_->rowCount_ += (type == qxIsTableRow) - IsRow(this);
  type_ = type;
}

std::u16string TParagraph::AClass() const {
  std::u16string name = UnmappedClass(*this);
  TQXRTFDataCollectionBase* document = Document();
  if (document && document->OnMapParagraphToParClass)
    document->OnMapParagraphToParClass(*document, this, name);
  return name;
}

void TParagraph::SetAClass(std::u16string_view name) {
  const auto is = [&](std::u16string_view other) { return SameText(name, other); };
  const auto fixed = std::ranges::find_if(kFixedClasses, is, &ClassOfType::name);
  classNr_ = 0;
  if (fixed != std::end(kFixedClasses)) {
    if (fixed->type != qxIsHTML_LI || !Has(paprIsTable)) SetParagraphType(fixed->type);
  } else if (name.empty()) {
    SetParagraphType(qxIsSTDPar);
  } else if (is(u"td") || is(u"th")) {
    SetParagraphType(qxIsSTDPar);
    Include(paprIsTable);
    Put(paprIsHeader, is(u"th"));
  } else if (is(u"dir") || is(u"ol") || is(u"ul")) {
    SetParagraphType(qxIsHTML_UOL);
    if (!is(u"dir")) ASet(attr::NumberMode, is(u"ol") ? kNumberDecimal : kNumberBullet);
  } else {
    SetParagraphType(qxIsHTML_DIV);
    if (Document()) classNr_ = Document()->GetAClassNr(name);
  }
}

void TParagraph::SetProp(TParProp prop) {
  if (prop.Has(paprNewSection) != Has(paprNewSection)) SectionMarkChanges();
  prop_ = prop;
}

bool TParagraph::IncludeProps(TParProp flags) {
  bool changed = false;
  ForSubtree(*this, [&](TParagraph& par) {
    changed |= !(flags - par.prop_).Empty();
    par.SetProp(par.prop_ | flags);
  });
  return changed;
}

bool TParagraph::ExcludeProps(TParProp flags) {
  bool changed = false;
  ForSubtree(*this, [&](TParagraph& par) {
    changed |= par.prop_.HasAny(flags);
    par.SetProp(par.prop_ - flags);
  });
  return changed;
}

bool TParagraph::HasProp(TParOneProp flag) const {
  if (Has(flag)) return true;
  for (const TParagraph* child = ChildPar(); child; child = child->next_)
    if (child->Has(flag)) return true;
  return false;
}

// ---- Sections

void TParagraph::SectionMarkChanges() {
  if (RTFData()) RTFData()->lastSection_ = {};
}

void TParagraph::SetSectionID(int id) {
  SectionMarkChanges();
  sectionID_ = id;
}

TQXRTFSectionProps* TParagraph::StartNewSection(bool withUndo) {
  TQXRTFDataCollectionBase* document = Document();
  if (!document) return nullptr;
  const TQXRTFSectionNumbering numbering = CurrentSection()->Layout().ownNumbering;
  TQXRTFSectionProps* section = document->AddSectionProps();
  section->Layout().ownNumbering = numbering;  // pages are numbered on as before
  TParagraph* start = this;
  while (start->parent_ && !IsRow(start)) start = start->parent_;
  if (withUndo) document->UndoBufferSaveTo(start, qxuStoreSectionID, qxutAny);
  start->SetSectionID(section->SectionID());
  start->Include(paprNewSection);
  return section;
}

// Asking for one paragraph after the other takes one walk in all.
int TParagraph::CurrentSectionID() const {
  TQXRTFDataBlock::Answer none;
  TQXRTFDataBlock::Answer& latest = InBlockTree() ? RTFData()->lastSection_ : none;
  const TParagraph* par = this;
  while (par && par != latest.par && !(par->Has(paprNewSection) && par->sectionID_ != 0)) par = par->Prev();
  const int ofBlock = RTFData() ? RTFData()->UsedForSectionID() : 0;
  latest = {this, !par ? ofBlock : par == latest.par ? latest.value : par->sectionID_};
  return latest.value;
}

TQXRTFSectionProps* TParagraph::CurrentSection() const {
  TQXRTFDataCollectionBase* document = Document();
  if (!document) return nullptr;
  // Most documents have no sections, and are spared the walk.
  return document->GetSectionProps(document->SectionPropertyCount() > 0 ? CurrentSectionID() : 0);
}

// ---- The host's own data

TStringList& TParagraph::CustomParameters() {
  std::unique_ptr<TStringList>& parameters = NeedRare().parameters;
  if (!parameters) parameters = std::make_unique<TStringList>();
  return *parameters;
}

const TStringList* TParagraph::CustomParametersIfAny() const {
  return rare_ ? rare_->parameters.get() : nullptr;
}

void TParagraph::SetCustomParameters(const TStringList* parameters) {
  if (parameters == CustomParametersIfAny()) return;
  if (parameters)
    CustomParameters().Assign(parameters);
  else
    rare_->parameters.reset();
}

void* TParagraph::CustomObjects(int index) const {
  return rare_ && static_cast<size_t>(index) < rare_->customObjects.size() ? rare_->customObjects[index]
                                                                           : nullptr;
}

void TParagraph::SetCustomObjects(int index, void* pointer) {
  if (index < 0) return;
  std::vector<void*>& objects = NeedRare().customObjects;
  if (index >= std::ssize(objects)) objects.resize(static_cast<size_t>(index) + 1);
  objects[index] = pointer;
}

// ---- Content

bool TParagraph::IsEmpty(bool ignoreWhiteSpace, TQXTextObjTypes ignoredOpen,
                         TQXTextObjTypes ignoredClosing) const {
  if (text_.empty()) return true;
  if (HasChildren()) return false;
  for (int pos = 0; pos < CharCount(); ++pos) {
    const TQXTextObj* object = GetObjectRef(pos);
    const bool ignored =
        object ? (object->Has(qxobjIsClosing) ? ignoredClosing : ignoredOpen).Has(object->ObjType())
               : ignoreWhiteSpace && IsWhiteSpace(text_[pos]);
    if (!ignored) return false;
  }
  return true;
}

bool TParagraph::IsEmptyWithEmptyChildren() const {
  return AnyInSubtree(*this, [](const TParagraph& par) { return par.text_.empty(); });
}

bool TParagraph::Empty(const EmptyOptions& options) const {
  constexpr TQXParagraphTypes kContainers{qxIsTable, qxIsTableRow, qxIsXMLTopLevel, qxIsXMLSubLevel,
                                          qxIsReportGroup};
  if (HasChildren() && kContainers.Has(type_)) return false;
  for (int pos = 0; pos < CharCount(); ++pos) {
    if (const TQXTextObj* object = GetObjectRef(pos)) {
      if (!options.exceptForObjects.Has(object->ObjType())) return false;
      if (options.ignoreClosingTagsOnly && !object->Has(qxobjIsClosing)) return false;
    } else if (!options.exceptForWhiteSpace || !(objects_ ? text_[pos] <= u' ' : IsWhiteSpace(text_[pos]))) {
      return false;
    }
  }
  return true;
}

bool TParagraph::IsNonSpace(TQXTextObjTypes ignoredObjects, bool ignoreChildren) const {
  if (HasChildren() && !ignoreChildren) return true;
  for (int pos = 0; pos < CharCount(); ++pos) {
    if (text_[pos] > u' ') return true;
    const TQXTextObj* object = text_[pos] < kFirstTextChar ? GetObjectRef(pos) : nullptr;
    if (object && !ignoredObjects.Has(object->ObjType())) return true;
  }
  return false;
}

bool TParagraph::ContainsText(TQXTextObjTypes ignoreObjects) const {
  const auto hasContent = [&](const TParagraph& par) { return HasOwnContent(par, ignoreObjects); };
  return AnyInSubtree(*this, [&](const TParagraph& par) {
    if (hasContent(par)) return true;
    const TParagraph* start = par.Has(paprIsTable) && par.Has(paprRowMerge) ? par.StartSpan() : nullptr;
    return start && start != &par && AnyInSubtree(*start, hasContent);
  });
}

bool TParagraph::Hidden() const {
  if (Has(paprHidden) || Has(qxstHidden) || Has(qxstHidden2)) return true;
  if (TakesNoRoomWhenEmpty(*this) && text_.empty()) return true;
  return DocumentHas(*this, qxfHideParagraphWithHiddenText) && AllCharactersHidden(*this);
}

int TParagraph::GetCharCount(bool thisPar, bool children) const {
  int count = thisPar ? CharCount() : 0;
  for (const TParagraph* par = children ? ChildPar() : nullptr; par; par = par->NextWithin(this))
    count += par->CharCount();
  return count;
}

int TParagraph::GetLineCount(bool thisPar, bool children) const {
  int count = thisPar ? LineCount() : 0;
  for (const TParagraph* par = children ? ChildPar() : nullptr; par; par = par->NextWithin(this))
    count += par->LineCount();
  return count;
}

int TParagraph::TotalLength() const {
  int length = 0;
  ForSubtree(*this, [&](const TParagraph& par) { length += par.CharCount() + 1; });
  return length;
}

int TParagraph::Position() const {
  return RTFData() ? RTFData()->GetPosition(this, 0) : -1;
}

std::u16string TParagraph::GetDebugTreeString() const {
  std::u16string text;
  for (const TParagraph* par = this; par; par = par->parent_)
    text.insert(0, par->AClass() + u'"' + par->Text() + u"\"\r\n");
  return text;
}

std::string TParagraph::CheckRecord() const {
  if (next_ && (next_->prev_ != this || next_->chain_ != chain_))
    return "the next sibling does not link back";
  if (chain_ &&
      ((chain_->First() == this) == (prev_ != nullptr) || (chain_->Last() == this) == (next_ != nullptr)))
    return "the chain has other ends";
  int children = 0, rows = 0;
  for (const TParagraph* child = ChildPar(); child; child = child->next_) rows += IsRow(child);
  for (const TParagraph* child = ChildPar(); child; child = child->next_, ++children)
    if (child->parent_ != this || child->chain_ != children_.get()) return "a child has another parent";
  if (children != ChildrenCount() || (children_ && rows != children_->RowCount()))
    return "the children are miscounted";
  if (!attrs_.empty() && attrs_.size() != text_.size()) return "attribute words and text differ in length";
  if (!charPos_.empty() && charPos_.size() != text_.size() + 1) return "positions and text differ in length";
  if (!objects_) return {};
  if (objects_->slotOfChar.size() != text_.size()) return "object indexes and text differ in length";
  for (const int slot : objects_->slotOfChar)
    if (slot != 0 && !GetQXTextObj(slot)) return "a character names an empty slot";
  for (const auto& object : objects_->slots)
    if (object && object->ParentPar() != this) return "a text object has another paragraph";
  return {};
}

}  // namespace vexa
