// Walking the tree.
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/paragraph/edit_tools.h"

namespace vexa {

using namespace paragraph_tools;

namespace {

TParagraph* FirstParOfFollowingBlocks(const TParagraph& par) {
  const TQXRTFDataCollectionBase* document = par.Document();
  const int index = document ? document->IndexOf(par.RTFData()) : -1;
  if (index < 0) return nullptr;
  for (int i = index + 1; i < document->Count(); ++i)
    if (TParagraph* first = document->Items(i)->_FirstPar()) return first;
  return nullptr;
}

TParagraph* SelfOrAncestorOfType(const TParagraph* par, TQXParagraphType type) {
  while (par && par->ParagraphType() != type) par = par->ParentPar();
  return Self(par);
}

bool IsFirstCellOfFirstTable(const TParagraph& par) {
  const TParagraph* first = FirstParOf(par.RTFData());
  return first && first->ParagraphType() == qxIsTable && first->ColFirst() == &par;
}

}  // namespace

TParagraph* TParagraph::TemplatePar() const {
  return rare_ ? rare_->templates.First() : nullptr;
}

TParagraph* TParagraph::NextParDown() const {
  if (HasChildren()) return ChildPar();
  for (const TParagraph* par = this; par;) {
    const bool standard = par->type_ == qxIsSTDPar;
    if (par->next_ && !(standard && Has(paprIsTable))) return par->next_;
    par = par->parent_;
    if (par && standard && par->Has(paprIsTable) && par->parent_) par = par->parent_;
  }
  return nullptr;
}

TParagraph* TParagraph::GlobalNext() const {
  TParagraph* next = Next();
  return next ? next : FirstParOfFollowingBlocks(*this);
}

TParagraph* TParagraph::GlobalNextPar() const {
  return next_ ? next_ : FirstParOfFollowingBlocks(*this);
}

TParagraph* TParagraph::LogNextPar() const {
  return Has(paprIsTable) ? ChildPar() : next_;
}

TParagraph* TParagraph::LogPrevPar() const {
  if (Has(paprIsTable)) return nullptr;
  if (prev_) return prev_;
  return parent_ && parent_->Has(paprIsTable) ? parent_ : nullptr;
}

TParagraph* TParagraph::FirstSibling() const {
  if (chain_) return chain_->First();
  const TParagraph* par = this;
  while (par->prev_) par = par->prev_;
  return Self(par);
}

TParagraph* TParagraph::LastSibling() const {
  if (chain_) return chain_->Last();
  const TParagraph* par = this;
  while (par->next_) par = par->next_;
  return Self(par);
}

int TParagraph::SiblingCount() const {
  return chain_ ? chain_->Count() : LastSibling()->SiblingNr() + 1;
}

int TParagraph::SiblingNr() const {
  if (chain_) return chain_->IndexOf(*this);
  int nr = 0;
  for (const TParagraph* par = prev_; par; par = par->prev_) ++nr;
  return nr;
}

TParagraph* TParagraph::Sibling(int index) const {
  if (chain_) return chain_->At(index);
  TParagraph* par = index >= 0 ? FirstSibling() : nullptr;
  while (par && index-- > 0) par = par->next_;
  return par;
}

TParagraph* TParagraph::LastInnerChild() const {
  const TParagraph* par = this;
  while (par->HasChildren()) par = par->LastChild();
  return Self(par);
}

TParagraph* TParagraph::ParentParentPar() const {
  const TParagraph* par = this;
  while (par->parent_) par = par->parent_;
  return Self(par);
}

TParagraph* TParagraph::ParentSubPar() const {
  return SelfOrAncestorOfType(this, qxIsTextBoxPar);
}

TParagraph* TParagraph::ParentGroup() const {
  return SelfOrAncestorOfType(this, qxIsReportGroup);
}

TParagraph* TParagraph::ParentBand() const {
  const TParagraph* par = this;
  while (par && !IsReportBand(par)) par = par->prev_;
  return Self(par);
}

int TParagraph::Depth() const {
  int depth = 0;
  for (const TParagraph* par = parent_; par; par = par->parent_) ++depth;
  return depth;
}

int TParagraph::TableDepth() const {
  int depth = 0;
  for (const TParagraph* par = parent_; par; par = par->parent_) depth += par->type_ == qxIsTable;
  return depth;
}

bool TParagraph::HasParent(const TParagraph* ancestor) const {
  for (const TParagraph* par = parent_; par; par = par->parent_)
    if (par == ancestor) return true;
  return false;
}

// Asking for one paragraph after the other takes one walk in all.
int TParagraph::ParNr() const {
  if (!RTFData()) return 0;
  TQXRTFDataBlock::Answer none;
  TQXRTFDataBlock::Answer& latest = InBlockTree() ? RTFData()->lastNumber_ : none;
  int nr = 0;
  const TParagraph* par = this;
  for (; par != latest.par && par->Prev(); par = par->Prev()) ++nr;
  latest = {this, par == latest.par ? latest.value + nr : nr};
  return latest.value;
}

bool TParagraph::IsFirstPar() const {
  return FirstParOf(RTFData()) == this || IsFirstCellOfFirstTable(*this);
}

bool TParagraph::IsLastPar() const {
  return NextAfter() == nullptr;
}

bool TParagraph::IsFirstTextPar() const {
  return (!parent_ && !prev_) || IsFirstCellOfFirstTable(*this);
}

bool TParagraph::IsLastTextPar() const {
  return (!parent_ && !next_) || Next() == nullptr;
}

TParagraph* TParagraph::Tables(int index) const {
  for (TParagraph* par = FirstSibling(); par; par = par->next_)
    if (par->type_ == qxIsTable && index-- == 0) return par;
  return nullptr;
}

int TParagraph::TableCount() const {
  int count = 0;
  for (const TParagraph* par = FirstSibling(); par; par = par->next_) count += par->type_ == qxIsTable;
  return count;
}

TParagraph* TParagraph::SubPar(int& pos) const {
  const TParagraph* par = this;
  while (pos > par->CharCount() && par->NextWithin(this)) {
    pos -= par->CharCount() + 1;
    par = par->NextWithin(this);
  }
  return Self(par);
}

TextPlace TParagraph::LocateNextChar(int pos) const {
  // An empty paragraph's position 0 is its end.
  const int next = std::min(pos, std::max(CharCount() - 1, 0)) + 1;
  if (InText(next)) return {Self(this), next};
  for (TParagraph* par = Next(); par; par = par->Next())
    if (par->CharCount() > 0) return {par, 0};
  return {};
}

TextPlace TParagraph::LocatePrevChar(int pos) const {
  const int before = std::min(pos, CharCount() - 1) - 1;
  if (before >= 0) return {Self(this), before};
  for (TParagraph* par = Prev(); par; par = par->Prev())
    if (par->CharCount() > 0) return {par, par->CharCount() - 1};
  return {};
}

}  // namespace vexa
