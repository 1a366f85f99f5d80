// Putting paragraphs into the tree, moving them and taking them out.
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/paragraph_list.h"

namespace vexa {

using namespace paragraph_tools;

namespace {

bool ListHolds(const TParagraph& list, const TParagraph& par) {
  const TParagraph* top = par.ParentParentPar();
  for (const TParagraph* each = &list; each; each = each->NextPar())
    if (each == top) return true;
  return false;
}

bool IsCellOfRow(const TParagraph& par) {
  return par.Has(paprIsTable) && IsRow(par.ParentPar());
}

// Text beside a table does not stand in the table's frame.
ParagraphPtr NewParagraphLike(const TParagraph& model, bool dontCopyStyle) {
  ParagraphPtr par = NewParagraphFor(model);
  if (!dontCopyStyle && !model.IsTable()) par->TakeLook(model);
  return par;
}

// The caret and the ends of the selection that lie in what is about to go land at the end of the heir.
template <class Goes>
void KeepCursorAt(TParagraph& heir, Goes goes) {
  TQXRTFDataCursor* cursor = CursorOf(heir);
  if (!cursor) return;
  const TextPlace end{&heir, heir.CharCount()};
  const auto leaves = [&](TextPlace place) { return place && goes(*place.par); };
  if (leaves(cursor->Place())) cursor->SetPlace(end);
  if (leaves(cursor->BlockS())) cursor->SetBlockS(end);
  if (leaves(cursor->BlockE())) cursor->SetBlockE(end);
}

}  // namespace

// ---- Linking

ParagraphChain& TParagraph::Templates() {
  return NeedRare().templates;
}

ParagraphChain& TParagraph::NeedChildren() {
  if (!children_) children_ = std::make_unique<ParagraphChain>(*this);
  return *children_;
}

TParagraph* TParagraph::LinkBehind(ParagraphPtr list) {
  if (chain_) return chain_->Insert(this, std::move(list));
  if (!list) return nullptr;
  TParagraph* last = nullptr;
  for (TParagraph* par = list.get(); par; par = par->next_) {
    if (par->RTFData() != RTFData() || par->RTFProps() != RTFProps()) par->SetRTFData(RTFData(), RTFProps());
    last = par;
  }
  last->next_ = next_;
  if (next_) next_->prev_ = last;
  next_ = list.release();
  next_->prev_ = this;
  return next_;
}

TParagraph* TParagraph::SetNextPar(ParagraphPtr&& list) {
  if (!list) throw Error("Cannot assign <nil>!");
  if (ListHolds(*list, *this)) throw Error("Circular reference!");
  if (list->RTFProps() != RTFProps()) throw Error("The paragraphs must not use different RTFDataProps!");
  return LinkBehind(std::move(list));
}

TParagraph* TParagraph::SetPrevPar(ParagraphPtr&& list) {
  // The head of a list outside a tree is held by somebody who would not learn of a new one.
  if (!list || list->RTFProps() != RTFProps() || ListHolds(*list, *this) || (!prev_ && !chain_))
    throw Error("wrong operation for prevpar");
  return prev_ ? prev_->LinkBehind(std::move(list)) : chain_->Insert(nullptr, std::move(list));
}

TParagraph* TParagraph::SetChildPar(ParagraphPtr list) {
  if (list) return PrependChildren(std::move(list));
  if (!HasChildren()) return nullptr;
  KeepCursorAt(*this, [&](const TParagraph& par) { return par.HasParent(this); });
  children_->Clear();
  return nullptr;
}

TParagraph* TParagraph::SetTemplatePar(ParagraphPtr list) {
  if (list) return Templates().Insert(nullptr, std::move(list));
  if (rare_) rare_->templates.Clear();
  return nullptr;
}

TParagraph* TParagraph::AppendChild(ParagraphPtr list) {
  return AppendChildren(list ? std::move(list) : NewParagraphFor(*this));
}

void TParagraph::AppendTree(ParagraphPtr list) {
  if (!list) return;
  if (!Has(paprIsTable)) {
    LinkBehind(std::move(list));
    return;
  }
  if (HasChildren() && ChildPar()->IsEmpty()) ChildPar()->DeleteParagraph();
  PrependChildren(std::move(list));
}

TParagraph* TParagraph::ChildParagraph() {
  return HasChildren() ? ChildPar() : AppendChild();
}

TParagraph* TParagraph::AppendNewPar(bool dontCopyStyle) {
  if (!IsCellOfRow(*this)) return AppendParagraphAsNext(dontCopyStyle);
  if (HasChildren()) return AppendChild(NewParagraphLike(*LastChild(), dontCopyStyle));
  ParagraphPtr par = NewParagraphFor(*this);
  if (!dontCopyStyle) par->TakeLook(*this, LookPart::Layout);
  LeaveBorders(*par);
  return AppendChild(std::move(par));
}

TParagraph* TParagraph::PrependNewPar(bool dontCopyStyle) {
  ParagraphPtr par = NewParagraphLike(*this, dontCopyStyle);
  if (IsCellOfRow(*this)) {
    const UndoPause pause(*this);
    par->Include(paprIsTable);
    if (const auto borders = AGet(attr::BorderFlags)) par->ASet(attr::BorderFlags, *borders);
  }
  return SetPrevPar(std::move(par));
}

TParagraph* TParagraph::AppendParagraphAsNext(bool dontCopyStyle) {
  return LinkBehind(NewParagraphLike(*this, dontCopyStyle));
}

// ---- Unlinking

ParagraphPtr TParagraph::TakeOutUpTo(TParagraph& last) {
  if (chain_) return chain_->Take(*this, last);
  if (!prev_) return nullptr;
  prev_->next_ = last.next_;
  if (last.next_) last.next_->prev_ = prev_;
  prev_ = last.next_ = nullptr;
  return ParagraphPtr(this);
}

ParagraphPtr TParagraph::UnlinkParagraph() {
  if (chain_) {
    SaveUndo(*this, qxuInsertPar, qxutInput);
    if (TQXRTFDataCursor* cursor = CursorOf(*this)) cursor->ParagraphLeaves(*this);
  }
  return TakeOutUpTo(*this);
}

ParagraphPtr TParagraph::UnlinkParagraphList() {
  return TakeOutUpTo(*LastSibling());
}

ParagraphPtr TParagraph::DetatchNextPar(TQXRTFDataBlock* newBlock) {
  ParagraphPtr list = next_ ? next_->UnlinkParagraphList() : nullptr;
  for (TParagraph* par = list.get(); par; par = par->next_) par->SetRTFData(newBlock, par->RTFProps());
  return list;
}

TQXParagraphList TParagraph::GetChildrenAsList() {
  TQXParagraphList list;
  for (ParagraphPtr children = UnlinkChildren(); children;) list.Add(TakeFirstParagraph(children));
  return list;
}

void TParagraph::SetChildrenFromList(TQXParagraphList& list) {
  for (int i = 0; i < list.Count(); ++i) {
    ParagraphPtr par = list.Release(i);
    if (!par && list.Get(i)) par = list.Get(i)->TakeOutUpTo(*list.Get(i));
    AppendChildren(std::move(par));
  }
  list.Clear();
}

// ---- Moving

TParagraph* TParagraph::AsChildOfPreviousPar() {
  TParagraph* previous = prev_;
  if (!previous) return this;
  previous->AppendChild(TakeOutUpTo(*this));
  return previous;
}

TParagraph* TParagraph::SplitParListBefore() {
  TParagraph* first = ParentRow() ? ParentRow() : this;
  TParagraph* ancestor = first->parent_;
  if (!ancestor) return first;
  TParagraph* top = first->ParentParentPar();
  const UndoPause pause(*this);
  ParagraphPtr moved = first->UnlinkParagraphList();
  for (; ancestor; ancestor = ancestor->parent_) {
    ParagraphPtr copy = NewParagraphFor(*ancestor, ancestor->type_);
    copy->TakeLook(*ancestor);
    copy->prop_ = ancestor->prop_;
    copy->MarkStale();
    copy->AppendChild(std::move(moved));
    moved = std::move(copy);
  }
  return top->LinkBehind(std::move(moved));
}

void TParagraph::SwapWithNextPar() {
  if (!next_ || (!prev_ && !chain_)) return;
  if (EngineWantsUndo(*this)) Document()->UndoBufferSaveTo(this, qxuSwapWithNext, qxutAny);
  TParagraph* next = next_;
  next->LinkBehind(TakeOutUpTo(*this));
}

void TParagraph::SwapWithPrevPar() {
  if (prev_) prev_->SwapWithNextPar();
}

TParagraph* TParagraph::MoveChildrenBelow() {
  TParagraph* last = HasChildren() ? LastChild() : this;
  LinkBehind(UnlinkChildren());
  return last;
}

// ---- Deleting

TParagraph* TParagraph::DeleteParagraph() {
  TParagraph* heir = next_ ? next_ : prev_ ? prev_ : parent_;
  UnlinkParagraph();
  return heir;
}

TParagraph* TParagraph::DeleteParagraphWithUndo() {
  if (RTFData()) Document()->UndoBufferSaveTo(this, qxuInsertPar, qxutDeleteText);
  const UndoPause pause(*this);
  return DeleteParagraph();
}

TParagraph* TParagraph::DeleteParagraphKeepChildren() {
  if (!HasChildren()) return DeleteParagraph();
  SaveUndo(*this, qxuInsertPar, qxutDeleteText);
  const bool firstOfBlock = FirstParOf(RTFData()) == this;
  TParagraph* first = ChildPar();
  first->Exclude(paprIsTable);
  if (IsRow(first)) first->SetParagraphType(qxIsSTDPar);
  TParagraph* last = MoveChildrenBelow();
  {
    const UndoPause pause(*this);
    DeleteParagraph();
  }
  SaveUndoOfInserted(*first, *last);
  return firstOfBlock ? first : last->next_ ? last->next_ : last;
}

void TParagraph::FreeNextPar() {
  if (!next_) return;
  const int nr = SiblingNr();
  KeepCursorAt(*this, [&](const TParagraph& place) {
    const TParagraph* par = &place;
    while (par && par->chain_ != chain_) par = par->parent_;
    return par && par->SiblingNr() > nr;
  });
  while (next_) next_->DeleteParagraph();
}

}  // namespace vexa
