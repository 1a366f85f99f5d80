#include "wordproc/core/document/text_block.h"

#include <atomic>

#include "platform/runtime/restored.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/block_lines.h"
#include "wordproc/core/document/contents.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/document/section_pages.h"
#include "wordproc/core/engine_link.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"

namespace vexa {
namespace {

std::atomic<int> lastBlockID{0};

// An empty paragraph that only holds a place gives its breaks and its list start to the one that takes it.
void TakeOverBreaks(TParagraph& par, const TParagraph& placeholder) {
  if (placeholder.Has(paprNewPage)) par.Include(paprNewPage);
  if (placeholder.Has(paprNewSection)) {
    par.Include(paprNewSection);
    par.SetSectionID(placeholder.SectionID());
  }
  if (const auto start = placeholder.AGet(attr::NumberStart)) par.ASet(attr::NumberStart, *start);
}

}  // namespace

const ClassInfo TQXRTFDataBlock::kClass{"TQXRTFDataBlock"};

const ClassInfo& TQXRTFDataBlock::Class() const {
  return kClass;
}

TQXRTFDataBlock::TQXRTFDataBlock(TQXRTFDataCollectionBase& document)
    : document_(&document), id_(++lastBlockID) {}

TQXRTFDataBlock::~TQXRTFDataBlock() {
  ClearVirtPages();
  DeleteStandardPage();
  paragraphs_.Clear();
}

// ---- What the block is ----

TQXRTFProps* TQXRTFDataBlock::RTFProps() const {
  return document_->RTFProps();
}

void TQXRTFDataBlock::SetKind(TQXPagePropertyKind kind) {
  if (kind == kind_) return;
  if (kind == qxIsBody) {
    document_->DeleteRTFData(document_->FindBody());
    range_ = qxraOnAllPages;
  }
  document_->RefileBlock(*this, [&] { kind_ = kind; });
}

void TQXRTFDataBlock::SetUsedForSectionID(int id) {
  document_->RefileBlock(*this, [&] { usedForSectionID_ = id; });
  lastSection_ = {};
}

void TQXRTFDataBlock::SetName(std::u16string_view name) {
  document_->RefileBlock(*this, [&] { name_ = name; });
}

bool TQXRTFDataBlock::WorkOnText() const {
  return document_->Cursor()->RTFData() == this;
}

void TQXRTFDataBlock::SetWorkOnText(bool work) {
  if (work) document_->Cursor()->SetRTFData(this);
}

bool TQXRTFDataBlock::IsVisible(EngineLink* inEngine) const {
  EngineLink* engine = inEngine ? inEngine : document_->Cursor()->RTFEngine();
  return engine && engine->RTFDataIsVisible(this);
}

bool TQXRTFDataBlock::UseAsBody() {
  if (kind_ == qxIsBody) return false;
  document_->DeleteRTFData(document_->Find(qxIsBody, qxraOnAllPages, name_));
  SetKind(qxIsBody);
  document_->BroadcastToEngines(EngineMessage::Reformat);
  return !Empty();
}

// ---- The text as a whole ----

ParagraphPtr TQXRTFDataBlock::TakeParagraphs() {
  document_->Cursor()->BlockCleared(*this);
  ClearVirtPages();
  EmptyStandardPage();
  lockedTextBox_ = nullptr;
  modified_ = layout.needReformat = true;
  return paragraphs_.TakeAll();
}

TParagraph* TQXRTFDataBlock::Clear(bool complete) {
  TQXRTFDataCursor& cursor = *document_->Cursor();
  {
    const Restored lock(cursor.switches.locked, true);
    ParagraphPtr fresh = complete ? nullptr : NewParagraph();
    if (fresh && _FirstPar()) fresh->ACopy(_FirstPar(), 1, attr::kLastLayout);
    TakeParagraphs();
    if (fresh) paragraphs_.Append(std::move(fresh));
    if (WorkOnText()) cursor.SetPlace({_FirstPar(), 0});
  }
  document_->BroadcastToEngines(EngineMessage::BlockCreated, this);
  return _FirstPar();
}

void TQXRTFDataBlock::ClearParagraph(TParagraph* par) {
  if (!par) return;
  par->ClearProps();
  par->ClearText();
  layout.needReformat = true;
}

void TQXRTFDataBlock::Assign(const TPersistent* source) {
  auto* mutableSource = const_cast<TPersistent*>(source);
  if (auto* blob = As<TQXRTFBlobContents>(mutableSource)) mutableSource = blob->OwnerEngine();
  if (auto* engine = As<EngineLink>(mutableSource))
    mutableSource = engine->DisplayedText() ? engine->DisplayedText() : engine->Body();
  if (mutableSource)
    RtfText().Assign(mutableSource);
  else
    Clear(true);
  modified_ = layout.needReformat = true;
  document_->BroadcastToEngines(EngineMessage::Reformat);
  document_->BroadcastToEngines(EngineMessage::Repaint);
}

TQXRTFDataContents& TQXRTFDataBlock::RtfText() {
  if (!contents_) contents_ = std::make_unique<TQXRTFDataContents>(this);
  return *contents_;
}

void TQXRTFDataBlock::SetRtfText(TQXRTFDataContents* contents) {
  if (contents)
    RtfText().SetAsString(contents->AsString());
  else
    Clear(true);
  modified_ = true;
}

TQXRtfStrings& TQXRTFDataBlock::Lines() {
  if (!lines_) lines_ = std::make_unique<TQXRtfStrings>(*this);
  return *lines_;
}

bool TQXRTFDataBlock::Empty() const {
  return !_FirstPar() || (paragraphs_.Count() == 1 && _FirstPar()->IsEmpty());
}

void TQXRTFDataBlock::SetEmpty(bool empty) {
  if (empty) Clear(true);
}

bool TQXRTFDataBlock::IsEmpty(bool ignoreEmptyPars) const {
  if (!ignoreEmptyPars) return !_FirstPar();
  for (const TParagraph* par = _FirstPar(); par; par = par->Next())
    if (par->CharItem().find_first_not_of(u" \t\n") != std::u16string_view::npos) return false;
  return true;
}

int TQXRTFDataBlock::TextLength() const {
  int length = 0;
  for (const TParagraph* par = _FirstPar(); par; par = par->Next())
    if (!par->IsTable()) length += par->CharCount() + (par->Next() ? 1 : 0);
  return length;
}

std::u16string TQXRTFDataBlock::AsWidestring(std::u16string_view parBreakText) const {
  std::u16string text;
  for (const TParagraph* par = _FirstPar(); par; par = par->Next()) {
    if (!par->IsTable()) text += par->GetText({.numberText = true});
    if (par->Next()) text += parBreakText;
  }
  return text;
}

// ---- The paragraph tree ----

ParagraphPtr TQXRTFDataBlock::NewParagraph(TQXParagraphType type) {
  ParagraphPtr par = TParagraph::Create(this);
  par->SetParagraphType(type);
  return par;
}

TParagraph* TQXRTFDataBlock::LinkAfter(ParagraphPtr chain, TParagraph* afterPar) {
  if (!afterPar) return paragraphs_.Append(std::move(chain));
  for (TParagraph* par = chain.get(); par; par = par->NextPar())
    if (par->RTFProps() != RTFProps()) par->SetRTFData(this, RTFProps());
  return afterPar->SetNextPar(std::move(chain));
}

TParagraph* TQXRTFDataBlock::FirstPar() {
  if (_FirstPar()) return _FirstPar();
  TParagraph* par = paragraphs_.Append(NewParagraph());
  if (kind_ != qxIsBody || !RTFProps()) return par;
  par->SetLoadedCharAttr(document_->DefaultAttr()->CharAttr());
  const TQXRTFStyleCollection& styles = RTFProps()->ParStyles();
  const int style = document_->Has(qxNoDefaultParStyles) ? 0 : styles.DefaultID(document_->DocumentBit());
  if (styles.GetTextStyle(style)) par->SetStyleNr(style);
  return par;
}

TParagraph* TQXRTFDataBlock::SetFirstPar(ParagraphPtr chain) {
  Clear(true);
  if (chain) paragraphs_.Append(std::move(chain));
  if (WorkOnText()) document_->Cursor()->SetPlace({_FirstPar(), 0});
  return _FirstPar();
}

void TQXRTFDataBlock::ParagraphDies(TParagraph* par) {
  if (lockedTextBox_ == par) lockedTextBox_ = nullptr;
  if (par->LineCount() > 0) layout.memory.reset();  // copies for undo have no lines
  document_->ParagraphDies(par);
}

TParagraph* AppendNewPar(TQXRTFDataBlock* block, bool dontCopyStyle, TQXParagraphType type) {
  if (!block) throw Error("Please use CheckHasBody to create data block");
  return block->AppendNewPar(dontCopyStyle, type);
}

TParagraph* TQXRTFDataBlock::AppendNewPar(bool dontCopyStyle, TQXParagraphType type) {
  const TParagraph* last = LastPar();
  TParagraph* par = last ? paragraphs_.Append(NewParagraph()) : FirstPar();
  par->SetParagraphType(type);
  if (last && !dontCopyStyle && !last->IsTable()) par->TakeLook(*last);
  return par;
}

TParagraph* TQXRTFDataBlock::LastParWithType(TQXParagraphType type, TParagraph* startPar) const {
  TParagraph* last = nullptr;
  for (TParagraph* par = startPar ? startPar : _FirstPar(); par && par->ParagraphType() == type;
       par = par->NextPar())
    last = par;
  return last;
}

TParagraph* TQXRTFDataBlock::InsertPar(TParagraph* beforePar, TQXParagraphType type) {
  return beforePar ? beforePar->SetPrevPar(NewParagraph(type)) : paragraphs_.Append(NewParagraph(type));
}

TParagraph* TQXRTFDataBlock::InsertParEx(TParagraph* sibling, bool before, TQXParagraphType type) {
  if (!sibling) return paragraphs_.Insert(nullptr, NewParagraph(type));
  return before ? sibling->SetPrevPar(NewParagraph(type)) : sibling->SetNextPar(NewParagraph(type));
}

TParagraph* TQXRTFDataBlock::InsertChildPar(TParagraph* parentPar, TQXParagraphType type) {
  if (parentPar) return parentPar->PrependChildren(NewParagraph(type));
  ParagraphPtr former = paragraphs_.TakeAll();
  TParagraph* root = paragraphs_.Append(NewParagraph(type));
  if (former) root->AppendChildren(std::move(former));
  return root;
}

TParagraph* TQXRTFDataBlock::AppendPar(ParagraphPtr par, TParagraph* afterPar) {
  if (!afterPar) afterPar = LastPar();
  TParagraph* added = LinkAfter(par ? std::move(par) : NewParagraph(), afterPar);
  if (afterPar && afterPar->Has(paprCanRemoveInAppend) && afterPar->IsEmpty()) {
    TakeOverBreaks(*added, *afterPar);
    afterPar->DeleteParagraph();
    if (added == _FirstPar()) added->Exclude(paprNewPage);
  }
  return added;
}

TParagraph* TQXRTFDataBlock::AppendTable(ParagraphPtr par, TParagraph* afterPar) {
  TParagraph* table = AppendPar(std::move(par), afterPar);
  table->SetParagraphType(qxIsTable);
  return table;
}

TParagraph* TQXRTFDataBlock::CreateTable(TParagraph* afterPar) {
  if (afterPar) return TParagraph::CreateTable(afterPar);
  return AppendNewPar(true, qxIsTable);
}

TParagraph* TQXRTFDataBlock::AppendParCopy(TParagraph*& sourcePar, TQXTextObjTypes skipObjects,
                                           TParagraph* afterPar) {
  if (!sourcePar) return nullptr;
  const TParagraph& source = *std::exchange(sourcePar, sourcePar->NextPar());
  // Letters that are appended one by one need notes and boxes of their own, as the rows of a report do.
  bool& ownTexts = document_->state.reportDestination;
  const Restored asInReport(ownTexts, ownTexts || source.Document() != document_);
  ParagraphPtr copy = source.CreateCopy(this, skipObjects);
  copy->ExcludeProps({paprIsSelected, paprCellIsSelected});
  if (copy->ParagraphType() != qxIsTableRow) return AppendPar(std::move(copy), afterPar);

  if (afterPar && afterPar->ParagraphType() == qxIsTableRow) return afterPar->SetNextPar(std::move(copy));
  TParagraph* table = afterPar ? afterPar : LastPar();
  if (!table || table->ParagraphType() != qxIsTable) {
    table = CreateTable(afterPar);
    if (source.ParentPar()) table->TakeLook(*source.ParentPar());
  }
  return table->AppendChildren(std::move(copy));
}

TParagraph* TQXRTFDataBlock::AppendText(const TQXRTFDataBlock* source) {
  TParagraph* first = source ? source->_FirstPar() : nullptr;
  if (!first || (source->Empty() && _FirstPar())) return nullptr;  // an empty header can still take room
  if (source->document_ == document_)
    return AppendParList(first->CreateCopyList(true, nullptr, {qxParCopyName, qxParCopyStyles}));
  // Only this kind of copy translates fonts, colours and objects.
  for (const TParagraph* par = first; par; par = par->NextPar()) paragraphs_.Append(par->CreateCopy(this));
  return LastPar();
}

TParagraph* TQXRTFDataBlock::AppendParList(ParagraphPtr chain, TParagraph* afterPar) {
  if (!chain) return nullptr;
  TParagraph* last = nullptr;
  for (TParagraph* par = chain.get(); par; par = par->NextPar()) {
    par->IncludeProps({paprMustInit, paprMustReformat});
    last = par;
  }
  LinkAfter(std::move(chain), afterPar);
  return last;
}

TParagraph* TQXRTFDataBlock::AppendParList(std::vector<ParagraphPtr> paragraphs, TParagraph* afterPar) {
  TParagraph* last = nullptr;
  for (ParagraphPtr& par : paragraphs)
    if (par) afterPar = last = AppendParList(std::move(par), afterPar);
  return last;
}

TParagraph* TQXRTFDataBlock::InsertText(int position, std::u16string_view text,
                                        std::string_view styleString) {
  FirstPar();
  auto [par, pos] = SetPosition(position);
  const uint32_t charAttr = document_->DefaultAttr()->CharAttr();
  const auto applyStyleOnce = [&] {
    if (!styleString.empty()) par->ASetQXSS(std::exchange(styleString, {}));
  };
  if (text.size() == 1) {
    applyStyleOnce();
    par->Insert(pos, text, charAttr);
    return par;
  }
  while (true) {
    const size_t end = text.find_first_of(u"\r\f");
    if (const std::u16string_view piece = text.substr(0, end); !piece.empty()) {
      applyStyleOnce();
      pos = par->Insert(pos, piece, charAttr);
    }
    if (end == text.npos) break;
    par = par->SplitAt(std::exchange(pos, 0));
    applyStyleOnce();
    if (text[end] == u'\f') par->Include(paprNewPage);
    text.remove_prefix(end + 1);
  }
  par->Reformat();
  return par;
}

void TQXRTFDataBlock::LockTextBoxChangeEvent(TParagraph* par) {
  if (textBoxLocks_++ == 0) lockedTextBox_ = par ? par->ParentSubPar() : nullptr;
}

void TQXRTFDataBlock::UnlockTextBoxChangeEvent(TParagraph* par) {
  if (textBoxLocks_ == 0 || --textBoxLocks_ > 0) return;
  TParagraph* box = std::exchange(lockedTextBox_, nullptr);
  if (box && box->ParentSubPar() && document_->AfterChangeTextBoxPar)
    document_->AfterChangeTextBoxPar(*document_, par, box);
}

}  // namespace vexa
