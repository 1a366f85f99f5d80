/*
 * Ties an engine to one document at a time and keeps track of the block that it displays.
 * BindDocument prefers a foreign document to the engine's own, which it makes on demand, and
 * LinkTo registers the engine there. Messages come back through BroadcastMsg, which drops or
 * renews the pointers to blocks and documents that go away. Foreign documents and properties are
 * borrowed, while own_ and ownProps_ belong to the engine. The rest converts between twips and
 * pixels and keeps the list of painted objects.
 */
#include "wordproc/engine/base/engine_basis.h"

#include <algorithm>
#include <utility>

#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/basics/scaling.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/paragraph/paragraph_list.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/textobjects/object.h"
#include "wordproc/engine/base/editor_control.h"
#include "wordproc/engine/base/engine_document.h"

namespace vexa {

TQXRTFEngineBasis::TQXRTFEngineBasis(TQXCustomRTFControl* editBox)
    : screenPixelsPerInch(QXScreenPixelsPerInch), editBox_(editBox) {
  SetTextSaveFormat(u"AUTO");
  SetStoreOptions({soAllStylesInCollection, soWriteObjectsAsRTFBinary});
}

TQXRTFEngineBasis::~TQXRTFEngineBasis() {
  // The handlers in the objects capture this engine, so they must go before it does.
  ClearDrawRects();
  Unlink();
  own_.reset();
  // A foreign document may have been given this engine's properties, which are about to die with
  // it.
  if (foreign_ && ownProps_ && foreign_->RTFProps() == ownProps_.get()) foreign_->SetRTFProps(nullptr);
}

// ---- Binding ----

TQXRTFDataCollectionBase* TQXRTFEngineBasis::BindDocument() {
  if (!foreign_ && rtfDataMemo) foreign_ = rtfDataMemo->GetRTData();
  if (!foreign_) {
    // The lock demands a foreign document: it throws even when own_ exists.
    if (lockRTFData) throw Error("RTFData object has not been assigned yet");
    if (!own_ && OnInitializeRTFDataObject) OnInitializeRTFDataObject();
    // The handler may have supplied a document of either sort, so both are tested again before one
    // is made.
    if (!own_ && !foreign_) MakeOwnDocument();
  }
  LinkTo(foreign_ ? foreign_ : own_.get());
  return linked_;
}

void TQXRTFEngineBasis::MakeOwnDocument() {
  own_ = CreateRTFDataCollection();
  if (foreignProps_) {
    own_->SetRTFProps(foreignProps_);
  } else {
    // Properties left from an earlier own document are used again, since RemoveRTFData does not
    // delete them.
    if (!ownProps_) ownProps_ = std::make_unique<TQXRTFProps>();
    own_->SetRTFProps(ownProps_.get());
    if (OnInitializedRTFData) OnInitializedRTFData();
  }
  if (AfterInitializeRTFDataObject) AfterInitializeRTFDataObject();
}

std::unique_ptr<TQXRTFDataCollectionBase> TQXRTFEngineBasis::CreateRTFDataCollection() {
  return std::make_unique<TQXRTFDataCollection>();
}

void TQXRTFEngineBasis::LinkTo(TQXRTFDataCollectionBase* document) {
  if (linked_ == document) return;
  // A block of the document that is left could die without a word to this engine.
  if (displayedText_ && displayedText_->DataCollection() != document) displayedText_ = nullptr;
  Unlink();
  linked_ = document;
  if (linked_) linked_->SetRTFEngine(this, true);
}

void TQXRTFEngineBasis::Unlink() {
  // linked_ is already null when the document is called, so anything that comes back to the engine
  // during the call finds no link.
  if (linked_) std::exchange(linked_, nullptr)->SetRTFEngine(this, false);
}

void TQXRTFEngineBasis::SetEnvironment(TQuorileBasicEnviroment* environment) {
  // Own properties rule out a change in any case; an own document does so only when an environment
  // is given.
  if ((environment && own_) || ownProps_)
    throw Error("SetEnvironment must be called before any access to RTFData");
  // The assignment below destroys the old document, so the link to it has to end first.
  if (own_ && linked_ == own_.get()) LinkTo(nullptr);
  own_ = CreateRTFDataCollection();
  ownProps_ = TQXRTFProps::CreateInEnv(environment);
  own_->SetRTFProps(ownProps_.get());
  if (OnInitializedRTFData) OnInitializedRTFData();
}

// Once an own document exists, a call with a foreign one changes nothing, not even the properties.
// A null document ends the link to a foreign one but leaves that to an own one alone.
void TQXRTFEngineBasis::SetRTFDataOrProps(TQXRTFDataCollectionBase* document, TQXRTFProps* props) {
  if (own_ && document) return;
  if (foreign_ || document) LinkTo(document);
  foreign_ = document;
  const TQXRTFProps* former = std::exchange(foreignProps_, props);
  if (props && own_) own_->SetRTFProps(props);
  // Only a document that still uses the withdrawn properties has to move.
  if (!props && own_ && former && own_->RTFProps() == former) MoveToOwnProps();
}

// The text refers to the fonts, styles and pictures of the properties that it leaves, and so goes by a copy.
void TQXRTFEngineBasis::MoveToOwnProps() {
  const std::unique_ptr<TQXRTFDataCollectionBase> copy = CreateRTFDataCollection();
  copy->MakeRTFProps();
  copy->Assign(own_.get());
  // Noted before Clear, because the messages it may cause can reset displayedText_. Afterwards the
  // body is shown, whichever block it was before.
  const bool showedText = displayedText_ != nullptr;
  own_->Clear({.styles = StylesFate::Stay, .pageInfo = false});
  if (!ownProps_) ownProps_ = std::make_unique<TQXRTFProps>();
  own_->SetRTFProps(ownProps_.get());
  own_->Assign(copy.get());
  if (showedText) SetDisplayedText(own_->Body());
}

// The displayed text is given up while the link still stands, so that the document's engines hear
// of it. A foreign document is merely forgotten; an own one is deleted, but ownProps_ stays.
void TQXRTFEngineBasis::RemoveRTFData() {
  SetDisplayedText(nullptr);
  Unlink();
  if (!std::exchange(foreign_, nullptr)) own_.reset();
}

void TQXRTFEngineBasis::BroadcastMsg(TQXRTFDataCollectionBase* sender, EngineMessage code,
                                     EngineParam param) {
  switch (code) {
    case EngineMessage::Repaint: Repaint(); break;
    case EngineMessage::BlockDestroyed:
      // Set directly, since SetDisplayedText would broadcast while the block is being destroyed.
      if (ParamAs<TQXRTFDataBlock>(param) == displayedText_) displayedText_ = nullptr;
      break;
    case EngineMessage::AfterClear:
      if (displayedText_ && !RTFData()->Verify(displayedText_)) SetDisplayedText(nullptr);
      break;
    case EngineMessage::TextReplaced:
      // The kind outlasts the pointer: if the body was shown last, the new body is displayed even
      // when displayedText_ has become null in between.
      if (lastDisplayTextKind_ == qxIsBody) SetDisplayedText(Body());
      break;
    case EngineMessage::DocumentDestroyed:
      if (!sender || sender != foreign_) break;
      // The dying document is not called any more, so linked_ is cleared here without Unlink. The
      // borrowed properties are dropped along with it.
      linked_ = foreign_ = nullptr;
      foreignProps_ = nullptr;
      displayedText_ = nullptr;
      break;
    default: break;
  }
}

// ---- Parts of the document ----

bool TQXRTFEngineBasis::Empty() {
  // Only the first block is examined, and Count guards the access to it.
  return !HasData() || RTFData()->Count() == 0 || RTFData()->Items(0)->Empty();
}

TQXRTFDataBlock* TQXRTFEngineBasis::Body() {
  return RTFData()->Body();
}

TQXRTFDataCursor* TQXRTFEngineBasis::Cursor() {
  return RTFData()->Cursor();
}

TQXPrintParameter* TQXRTFEngineBasis::PrintParameter() {
  return RTFData()->PrintParameter();
}

int TQXRTFEngineBasis::AddColor(Colour colour) {
  return RTFData()->RTFProps()->AddColor(colour);
}

Colour TQXRTFEngineBasis::ResolveColor(int index, Colour colour) {
  // An index other than 0 wins over the colour. Index 0 is looked up in the table only when the
  // colour is kNoColour; without data the colour comes back as it is.
  if (!HasData() || (index == 0 && colour != kNoColour)) return colour;
  return RTFData()->RTFProps()->GetColorTable(index);
}

void TQXRTFEngineBasis::SetDisplayedText(TQXRTFDataBlock* block) {
  if (block == displayedText_) return;
  // Taking the text away uses linked_, which may be null, and then nobody is told.
  TQXRTFDataCollectionBase* document = block ? RTFData() : linked_;
  // Set before the broadcasts, so that engines reacting to them already see the new block.
  displayedText_ = block;
  if (block) {
    lastDisplayTextKind_ = block->Kind();
    document->BroadcastToEngines(EngineMessage::Reformat);
  }
  if (document)
    document->BroadcastToEngines(EngineMessage::DisplayedTextChanged, static_cast<EngineLink*>(this), this);
}

TParagraph* TQXRTFEngineBasis::FirstPar() const {
  return displayedText_ ? displayedText_->FirstPar() : nullptr;
}

void TQXRTFEngineBasis::SetFirstPar(ParagraphPtr&& chain) {
  if (!displayedText_) return;
  // Tested before Clear, which would otherwise delete the very paragraphs that are to be linked.
  // After the throw the block is unchanged and the caller still owns the chain.
  if (chain && displayedText_->Validate(chain.get()))
    throw Error("The paragraph is already linked to the TQXRTFDataBlock");
  displayedText_->Clear(true);
  displayedText_->SetFirstPar(std::move(chain));
}

TParagraph* TQXRTFEngineBasis::LastPar() const {
  const TParagraph* first = FirstPar();
  // The last paragraph may lie deep inside the last sibling, for instance in a table.
  return first ? first->LastSibling()->LastInnerChild() : nullptr;
}

TQXRTFDataBlock* TQXRTFEngineBasis::CursorOnText() {
  return HasData() ? Cursor()->RTFData() : nullptr;
}

void TQXRTFEngineBasis::SetCursorOnText(TQXRTFDataBlock* block) {
  if (HasData() || block) Cursor()->SetRTFData(block);
}

EngineLink* TQXRTFEngineBasis::CursorInRTFEngine() {
  return HasData() ? Cursor()->RTFEngine() : nullptr;
}

// Returns false when the cursor is already in the displayed text or the body. From a footnote or
// an owner-selected block the caret goes to the anchor object and then one step on, provided that
// the anchor still stands in a paragraph of the body; otherwise it stays where SetCursorOnText put
// it.
bool TQXRTFEngineBasis::ExitEditor() {
  const TQXRTFDataBlock* block = CursorOnText();
  if (!block || block == displayedText_ || block->Kind() == qxIsBody) return false;
  const bool anchored = block->Kind() == qxIsFootnote || block->Kind() == qxIsOwnerSelected;
  TQXTextObj* anchor = anchored ? block->layout.parentTxtObject : nullptr;
  SetCursorOnText(Body());
  if (anchor && anchor->ParentPar() && anchor->ParentPar()->RTFData() == Body()) {
    Cursor()->SetObjAtCP(anchor);
    Cursor()->CPMoveNext();
  }
  Cursor()->GetCharAttr();
  return true;
}

void TQXRTFEngineBasis::ParagraphsOnPage(int rtfPageNo, TQXParagraphPosList& list) {
  list.Clear();
  list.yPos.clear();
  const TQXRTFDataBlock* body = RTFData()->Find(qxIsBody, qxraOnAllPages, u"*");
  const TQXVirtPage* page = body ? body->GetAPage(rtfPageNo) : nullptr;
  if (!page) return;
  for (const TQXVirtPageImageLineRef& line : page->Lines()) {
    // Only first lines count, so a paragraph that merely continues on this page is left out.
    if (!line.par || line.lineNr != 0 || line.Has(lineflag::Box)) continue;
    list.Add(line.par);
    // The positions run parallel to the paragraphs and are in twips: y 48 at 96 pixels per inch
    // gives 48 * 1440 / 96 = 720.
    list.yPos.push_back(QXMulDiv(line.y, kTwipsPerInch, page->YPixelsPerInch()));
  }
}

// ---- The view ----

void TQXRTFEngineBasis::SetImageRenderMode(TQXImageRenderMode mode) {
  if (std::exchange(imageRenderMode_, mode) != mode) Repaint();
}

int TQXRTFEngineBasis::TwipToScreen(int twips) const {
  // A monitor resolution of 0 means that none is set, and the global one applies. At 96 pixels per
  // inch and zoom 2, 720 twips become 96 pixels.
  const int resolution = monitorDPI_.x != 0 ? monitorDPI_.x : QXScreenPixelsPerInch.load();
  return Round(twips * currentZoom_ * resolution / kTwipsPerInch);
}

int TQXRTFEngineBasis::ScreenToTwip(int pixels) const {
  const int resolution = monitorDPI_.x != 0 ? monitorDPI_.x : QXScreenPixelsPerInch.load();
  return Round(pixels / currentZoom_ / resolution * kTwipsPerInch);
}

void TQXRTFEngineBasis::AddDrawRect(const TQXDrawRect& rect) {
  if (!rect.obj) return;
  if (std::ranges::find(drawRects_, rect.obj, &TQXDrawRect::obj) == drawRects_.end()) {
    // An object has one holder at a time, so the former one is asked to let go before this engine
    // hooks in. The handler is moved to a local first, because RemoveDrawRect clears UsedInMemo
    // and would destroy the function while it runs. Further rectangles of the same object find the
    // hook in place.
    if (const auto letGo = std::exchange(rect.obj->UsedInMemo, nullptr)) letGo(*rect.obj);
    rect.obj->UsedInMemo = [this](TQXObject& object) { RemoveDrawRect(&object); };
  }
  drawRects_.push_back(rect);
}

void TQXRTFEngineBasis::RemoveDrawRect(TQXObject* object) {
  // The hook is cleared only if the object was listed here; otherwise it may belong to another
  // engine.
  if (std::erase_if(drawRects_, [object](const TQXDrawRect& rect) { return rect.obj == object; }) > 0)
    object->UsedInMemo = nullptr;
}

void TQXRTFEngineBasis::ClearDrawRects() {
  for (const TQXDrawRect& rect : drawRects_) rect.obj->UsedInMemo = nullptr;
  drawRects_.clear();
}

bool TQXRTFEngineBasis::RefreshAniImages(TCanvas* canvas, int x, int y) {
  if (!canvas || drawRects_.empty()) return false;
  // The index and the copied rectangle stay usable should RefreshPaint change the list, where an
  // iterator or reference could dangle.
  for (size_t i = 0; i < drawRects_.size(); ++i) {
    const TQXRect r = drawRects_[i].r;
    drawRects_[i].obj->RefreshPaint(*canvas, {r.left + x, r.top + y, r.right + x, r.bottom + y});
  }
  return true;
}

}  // namespace vexa
