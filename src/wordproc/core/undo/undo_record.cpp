/*
 * Takes what a paragraph, a block or the caret is like before a change, and later puts that back.
 * The functions whose names begin with Of fill a record by its type: an address or position, and
 * where needed the properties, a detached copy or the settings of an object. Apply looks up the
 * block and the paragraph afresh, gives up where they no longer fit, and hands the opposite record
 * to the stack's other list. Inserting and deleting are each other's opposites, while the other
 * changes are their own. Paragraph copies are moved into the document, so a record that holds one
 * can restore it once.
 */
#include "wordproc/core/undo/undo_record.h"

#include <algorithm>

#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {

namespace {

// These belong to the cursor, which has moved on by the time a record is applied.
constexpr TParProp kCursorFlags{paprIsSelected, paprCellIsSelected, paprHasDroppedMarker};

// Tells tables, rows and everything else apart.
TQXParagraphType GridKindOf(const TParagraph* par) {
  // A null parent, which is the top level, counts like a parent that is neither table nor row. A
  // paragraph saved on the top level therefore also fits below an ordinary paragraph.
  return par && par->IsTable() ? par->ParagraphType() : qxIsSTDPar;
}

void DetachFromBlock(TParagraph* list) {
  for (TParagraph* par = list; par; par = par->NextPar()) {
    par->ExcludeProps(kCursorFlags);
    // The block goes but the RTFProps stay, because Apply compares them with the document's before
    // it uses the copy.
    par->SetRTFData(nullptr, par->RTFProps());
  }
}

// About what a copy takes, when that is much.
int64_t BytesOfLarge(const TParagraph* copy) {
  // With 10,000 letters a paragraph comes to 500 + 60,000 and is reported as 0; with 20,000 it
  // comes to 120,500 and is reported in full. Small records thus add nothing to the sum that the
  // stack trims by.
  constexpr int64_t kParagraph = 500, kLetter = 6, kObject = 200, kLarge = 100'000;
  int64_t bytes = 0;
  for (const TParagraph* par = copy; par; par = par->Next())
    bytes += kParagraph + kLetter * par->CharCount() + kObject * par->ObjectSlotCount();
  return bytes < kLarge ? 0 : bytes;
}

// The objects live on in a record, but their owners are to take them for gone.
void CallDestroyHandlers(TParagraph* first) {
  // Slots count from 1. Each handler is taken out of its object before it is called, so the later
  // end of the object cannot call it a second time.
  for (TParagraph* par = first; par; par = par->Next()) {
    for (int slot = 1; slot <= par->ObjectSlotCount(); ++slot) {
      TQXTextObj* object = par->GetQXTextObj(slot);
      if (object && object->Events().OnDestroy)
        std::exchange(object->NeedEvents().OnDestroy, nullptr)(*object);
    }
  }
}

// A copy of an object stands by itself, and no longer reads its source from the text that it encloses.
void TakeModeOf(const TQXTextObj& original, TQXTextObj& copy) {
  // The selection belongs to the moment of copying. Without the subtraction, a restored object
  // would come back selected although the cursor has since moved on.
  copy.SetSource(original.StoredSource());
  copy.SetMode(original.Mode() - TQXTextObjModes{qxobjIsSelected});
}

// Pairs the objects by their offset, so both paragraphs must already hold the same text. An offset
// with an object on one side only is passed over.
void TakeObjectModesOf(const TParagraph& original, TParagraph& copy) {
  for (int pos = 0; original.HasObjects() && pos < original.CharCount(); ++pos)
    if (original.IsCharObject(pos) && copy.IsCharObject(pos))
      TakeModeOf(*original.GetObjectRef(pos), *copy.GetObjectRef(pos));
}

// Assign has to come first, since it brings the objects whose modes are then corrected.
void TakeTextOf(const TParagraph& original, TParagraph& copy) {
  copy.Assign(&original, {.textToo = true, .ignoreParagraphObjects = true});
  TakeObjectModesOf(original, copy);
}

// Places stay with the text that the two have in common at their start and at their end.
void RestoreText(TQXRTFDataCursor& cursor, const TParagraph& saved, TParagraph& par) {
  // Example: the text is "abXef" now and was "abcdef". The common start is "ab" and the common end
  // "ef", so tailNow is 3 and tailThen is 4. A place at 4, before the "f", moves to 4 - 3 + 4 = 5;
  // one at 2 stays at 2. The search for the end stops where the common start ends, so the two
  // never overlap.
  const std::u16string_view now = par.CharItem(), then = saved.CharItem();
  const auto head = std::ranges::mismatch(now, then);
  const auto tail = std::mismatch(now.rbegin(), std::reverse_iterator(head.in1), then.rbegin(),
                                  std::reverse_iterator(head.in2));
  // Both borders become plain numbers before the rewriting, because the views look at text that
  // the first callback replaces.
  const auto tailNow = static_cast<int>(now.rend() - tail.first);
  const auto tailThen = static_cast<int>(then.rend() - tail.second);
  cursor.RewriteText(
      par, [&] { TakeTextOf(saved, par); },
      [&](int pos) { return pos >= tailNow ? pos - tailNow + tailThen : std::min(pos, tailThen); });
}

// Lists the paragraphs in document order, those inside cells and boxes included, but leaves out
// tables and rows, which hold no text of their own to compare.
std::vector<TParagraph*> TextParagraphsOf(TParagraph* list) {
  std::vector<TParagraph*> found;
  for (; list; list = list->NextPar())
    for (TParagraph* par = list; par; par = par->NextWithin(list))
      if (!par->IsTable()) found.push_back(par);
  return found;
}

// Before one list of paragraphs makes way for another. Those at the start and at the end whose text is the
// same stand for each other, and those between them are counted off.
void HandOverMarkers(TQXRTFDataCursor& cursor, TParagraph* leaving, TParagraph* coming) {
  // Example: A B X C D makes way for A B C D. Two paragraphs match at the start and two at the
  // end, so tailNow is 3 and tailThen is 2. Markers in C (3) go to 3 - 3 + 2 = 2, the new C. Those
  // in X (2) have no partner and go to min(2, 1) = 1, the new B. The lower bound of 0 serves when
  // nothing precedes the common end.
  if (cursor.TextMarkers().empty()) return;
  const std::vector<TParagraph*> now = TextParagraphsOf(leaving), then = TextParagraphsOf(coming);
  // Without a paragraph to inherit them, no marker is moved.
  if (then.empty()) return;
  const auto same = [](const TParagraph* a, const TParagraph* b) { return a->CharItem() == b->CharItem(); };
  const auto head = std::ranges::mismatch(now, then, same);
  const auto tail = std::mismatch(now.rbegin(), std::reverse_iterator(head.in1), then.rbegin(),
                                  std::reverse_iterator(head.in2), same);
  const ptrdiff_t tailNow = now.rend() - tail.first, tailThen = then.rend() - tail.second;
  for (ptrdiff_t nr = 0; nr < std::ssize(now); ++nr) {
    if (!now[nr]->Has(paprHasDroppedMarker)) continue;
    TParagraph& heir =
        *then[nr >= tailNow ? nr - tailNow + tailThen : std::max<ptrdiff_t>(std::min(nr, tailThen - 1), 0)];
    // A tail that begins at offset 0 is the whole paragraph.
    cursor.TailMoved(*now[nr], 0, heir, 0);
    cursor.TextReplaced(heir);
  }
}

// A move would give an empty text box its first paragraph, which another record may bring.
void PutCaret(TQXRTFDataCursor& cursor, TextPlace place) {
  // The offset may come from a time when the box had a longer text, hence the clamping.
  if (place && place.par->ParagraphType() == qxIsTextBoxPar && !place.par->HasChildren())
    cursor.SetPlace({place.par, std::clamp(place.pos, 0, place.par->CharCount())});
  else
    cursor.MoveTo(place, {.updateScreen = false});
}

// The copy loses its OnDestroy, or else the owner would be told of the object's end when merely
// the record goes.
std::unique_ptr<TQXTextObj> CopyOfSettings(const TQXTextObj& object) {
  std::unique_ptr<TQXTextObj> copy = object.CreateCopy(object.ParentPar());
  if (copy->Events().OnDestroy) copy->NeedEvents().OnDestroy = nullptr;
  TakeModeOf(object, *copy);
  return copy;
}

// The object itself stays and only its settings change, so its selection and its OnDestroy must
// survive. The saved copy has neither: CopyOfSettings cleared the handler and TakeModeOf leaves
// out the selection. Both are therefore read before Assign and put back after it.
void RestoreSettings(TQXTextObj& object, const TQXTextObj& saved) {
  const bool selected = object.Has(qxobjIsSelected);
  auto onDestroy = object.Events().OnDestroy;
  object.Assign(saved);
  object.NeedEvents().OnDestroy = std::move(onDestroy);
  object.SetFrame(saved.Frame());
  object.SetRenderMode(saved.RenderMode());
  TakeModeOf(saved, object);
  if (selected) object.Include(qxobjIsSelected);
}

}  // namespace

// All of a paragraph but its text and its children, as it is stored and not as a template shows it.
struct TQuorileUndoObject::Properties {
  // The cursor flags are removed here already, which lets RestoreFlags add the present ones
  // without a clash.
  explicit Properties(const TParagraph& par)
      : words(par.Words()),
        tabs(par.TabWords()),
        name(par.Name()),
        flags(par.Prop() - kCursorFlags),
        style(par.Style()),
        classNr(par.AClassNr()),
        sectionId(par.SectionID()),
        minWidth(par.layout.minWidth),
        maxWidth(par.layout.maxWidth),
        isWidth(par.layout.isWidth),
        endAttr(par.LoadedCharAttr()),
        type(par.ParagraphType()),
        parentKind(GridKindOf(par.ParentPar())),
        hadChildren(par.HasChildren()) {}

  // Records find their paragraph by its number, and changes without a record may have left another one there.
  // That must not cost a row its table, nor put text where only rows or cells may stand.
  bool FitsBelow(const TParagraph* parent) const { return GridKindOf(parent) == parentKind; }
  // Without children a paragraph may take on another type freely. With children, a change of type
  // is refused if the paragraph is a table or row now, or would become a table.
  bool FitsChildrenOf(const TParagraph& par) const {
    return !par.HasChildren() || type == par.ParagraphType() || !(par.IsTable() || type == qxIsTable);
  }

  // The three cursor flags are taken from the paragraph as it is now, the others from the record.
  void RestoreFlags(TParagraph& par) const { par.SetProp(flags | (par.Prop() & kCursorFlags)); }

  // The flag that starts a section goes with the section's number. A qxuStoreSectionID record
  // restores just these two and leaves the other flags alone.
  void RestoreSection(TParagraph& par) const {
    par.SetSectionID(sectionId);
    par.Put(paprNewSection, flags.Has(paprNewSection));
  }

  // Flags are written after the words, tabs and style, so that the saved flags have the last word
  // over what those setters may do. ANeedUpdateProps follows when the values are in place.
  void RestoreAttributes(TParagraph& par) const {
    par.SetWords(words);
    par.SetTabWords(tabs);
    par.SetStyleNr(style);
    RestoreFlags(par);
    RestoreSection(par);
    par.layout.minWidth = minWidth;
    par.layout.maxWidth = maxWidth;
    par.layout.isWidth = isWidth;
    par.ANeedUpdateProps();
  }

  // Type and class come first and the attributes last, so the saved values win over side effects
  // of a change of type. Whether the name may change is decided by the flag that the paragraph has
  // at this point, before RestoreAttributes brings the saved one.
  void RestoreAll(TParagraph& par) const {
    if (par.ParagraphType() != type) par.SetParagraphType(type);
    par.SetAClassNr(classNr);
    if (par.Name() != name && !par.Has(qxstyDontChangeName)) par.SetName(name);
    par.SetLoadedCharAttr(endAttr);
    RestoreAttributes(par);
  }

  std::vector<uint32_t> words, tabs;
  std::u16string name;
  TParProp flags;
  int style, classNr, sectionId, minWidth, maxWidth, isWidth;
  uint32_t endAttr;
  TQXParagraphType type, parentKind;
  bool hadChildren;
};

// Records that keep just a position or a section number are marked undoCustomSkip, which makes the
// stack's LastUndoObj look past them.
TQuorileUndoObject::TQuorileUndoObject(TQXRTFDataBlock& block, TQXUndoType type)
    : document_(*block.DataCollection()), blockId_(block.ID()), type_(type) {
  origin.source = &document_;
  if (OnlyPositions() || type == qxuStoreSectionID) operation = undoCustomSkip;
}

// Stands here because the unique_ptr to Properties can only be destroyed where that type is
// complete.
TQuorileUndoObject::~TQuorileUndoObject() = default;

// 0 means that the record covers no paragraph, so null ends the covering.
void TQuorileUndoObject::SetDestination(const TParagraph* par) {
  destination_ = par ? par->IDPTR() : 0;
}

bool TQuorileUndoObject::Covers(const TParagraph& par) const {
  return destination_ != 0 && destination_ == par.IDPTR();
}

// ---- Taking the state

std::unique_ptr<TQuorileUndoObject> TQuorileUndoObject::OfCursor(const TQXRTFDataCursor& cursor,
                                                                 TQXUndoType type) {
  // A qxuStoreCursorPos record keeps the paragraph's address and the offset in it; the other kind
  // keeps a single position counted through the block. Apply reads them back in the same two ways.
  const TextPlace caret = cursor.Place();
  if (!caret || !cursor.RTFData()) return nullptr;
  auto record = std::make_unique<TQuorileUndoObject>(*cursor.RTFData(), type);
  if (type == qxuStoreCursorPos) {
    record->address_ = cursor.RTFData()->GetParagraphNr(caret.par);
    record->cpPos_ = caret.pos;
  } else {
    record->cpPos_ = cursor.Position();
  }
  return record;
}

std::unique_ptr<TQuorileUndoObject> TQuorileUndoObject::OfBlock(TQXRTFDataBlock& block, bool takeText) {
  auto record = std::make_unique<TQuorileUndoObject>(block, qxuReplaceCompleteText);
  // With takeText the paragraphs themselves move into the record and no copy is made. Their
  // objects leave the document by this, so their owners can be told.
  if (takeText) {
    record->copy_ = block.TakeParagraphs();
    if (block.DataCollection()->settings.undoCallsTextObjectOnDestroy)
      CallDestroyHandlers(record->copy_.get());
  } else {
    // The holder is there just to link the copies as siblings, and is dropped once they are
    // unlinked. All of them share one map, so that a paragraph whose template was copied with an
    // earlier one finds that copy.
    const ParagraphPtr holder = TParagraph::Create(&block);
    Twins templates;
    for (const TParagraph* par = block._FirstPar(); par; par = par->NextPar())
      holder->AppendChildren(ExactCopy(*par, true, templates));
    record->copy_ = holder->UnlinkChildren();
  }
  DetachFromBlock(record->copy_.get());
  record->bytes = BytesOfLarge(record->copy_.get());
  return record;
}

std::unique_ptr<TQuorileUndoObject> TQuorileUndoObject::OfParagraph(TParagraph& par, TQXUndoType type,
                                                                    int posInPar) {
  // Must be called while the paragraph still has its old state and place, except for qxuDeletePar,
  // which is made after an insertion. The cases fall through from the richer types to the plainer
  // ones: a text record also gets the properties. Null means that there is nothing to save, which
  // SaveOpposite accepts.
  TQXRTFDataBlock* block = par.RTFData();
  // One that is still being made, or was taken out, has no address.
  if (!block || par.ParentParentPar()->FirstSibling() != block->_FirstPar()) return nullptr;
  const ParagraphAddress address = block->GetParagraphNr(&par);
  auto record = std::make_unique<TQuorileUndoObject>(*block, type);
  record->address_ = address;
  record->nextIsMerged_ = par.NextPar() && par.NextPar()->Has(paprColMerge);
  switch (type) {
    case qxuReplaceParText:
      // Only a caret in this very paragraph is kept. Otherwise cpPos_ stays -1, and restoring
      // leaves the caret where it is.
      if (const TextPlace caret = block->DataCollection()->Cursor()->Place(); caret.par == &par)
        record->cpPos_ = caret.pos;
      [[fallthrough]];
    case qxuReplaceParTotal: record->KeepCopyOf(par, type == qxuReplaceParTotal); [[fallthrough]];
    case qxuUpdateAttr:
    case qxuUpdatePROP:
    case qxuUpdateBaseStyle:
    case qxuStoreSectionID: record->properties_ = std::make_unique<Properties>(par); break;
    case qxuInsertPar: record->KeepPlaceOf(par); break;
    case qxuSetObjectData:
      // An offset that no longer holds an object gives no record.
      if (!par.IsCharObject(posInPar)) return nullptr;
      record->object_ = CopyOfSettings(*par.GetObjectRef(posInPar));
      record->cpPos_ = posInPar;
      break;
    // The address is enough here: when such a record is applied, RestoreInPlace first saves the
    // whole paragraph as a qxuInsertPar.
    case qxuDeletePar:
    case qxuSwapWithNext: break;
    default: return nullptr;
  }
  return record;
}

// A plain copy is made to be used elsewhere, and so leaves out what only the original may have.
ParagraphPtr TQuorileUndoObject::ExactCopy(const TParagraph& root, bool withOwnTemplates, Twins& templates) {
  // Walks the original and the copy in step, which needs both trees to have the same shape. The
  // map leads from each copied template paragraph to its twin, so that references to a template
  // can be turned from the original to the copy.
  ParagraphPtr copy = root.CreateCopy(root.RTFData(), {}, true);
  const bool isTemplate = templates.contains(&root);
  TParagraph* twin = copy.get();
  for (const TParagraph* par = &root; par;
       par = par->NextWithin(&root), twin = twin->NextWithin(copy.get())) {
    Properties(*par).RestoreAll(*twin);
    TakeObjectModesOf(*par, *twin);
    twin->MarkStale();
    if (isTemplate) templates[par] = twin;
    // A source that is not in the map was not copied, and the twin's reference is left as it is.
    if (const auto source = templates.find(par->SourceTemplate()); source != templates.end())
      twin->SetSourceTemplate(source->second);
    // The root's own templates are copied on request, those of paragraphs below it in any case.
    // They are done before the walk enters the children, which may refer to them.
    const TParagraph* first = par != &root || withOwnTemplates ? par->TemplatePar() : nullptr;
    for (const TParagraph* each = first ? first->LastSibling() : nullptr; each; each = each->PrevPar()) {
      // The empty entry marks this paragraph as a template. The call below sees it, and then
      // enters the twins of the whole subtree in the map.
      templates[each] = nullptr;
      twin->SetTemplatePar(ExactCopy(*each, true, templates));
    }
  }
  return copy;
}

// Detaching comes last, because the copying still works with the block of the original.
void TQuorileUndoObject::KeepCopyOf(const TParagraph& par, bool withChildren) {
  if (withChildren) {
    Twins templates;
    copy_ = ExactCopy(par, type_ == qxuInsertPar, templates);  // one that stays keeps its own
  } else {
    copy_ = TParagraph::Create(par.RTFData());
    TakeTextOf(par, *copy_);
  }
  DetachFromBlock(copy_.get());
  bytes = BytesOfLarge(copy_.get());
}

// Callers free a table together with its last row, and tell only of the row. Undo and redo take the row
// alone.
void TQuorileUndoObject::KeepPlaceOf(TParagraph& par) {
  // The parent's address and the number among its children give the place, since the paragraph's
  // own address means nothing once it is gone. The third child has siblingNr_ 2.
  TParagraph* parent = par.ParentPar();
  wasOnlyRow_ = par.ParagraphType() == qxIsTableRow && parent && parent->ParagraphType() == qxIsTable &&
                parent->ChildrenCount() == 1 && !document_.UndoState().InUndoOrRedo();
  // When the table goes with its last row, place, properties and copy are all the table's. Mixing
  // those of the row with those of the table would put the copy in the wrong parent.
  const TParagraph& kept = wasOnlyRow_ ? *parent : par;
  address_ = par.RTFData()->GetParagraphNr(kept.ParentPar());
  siblingNr_ = kept.SiblingNr();
  wasWholeText_ = !kept.ParentPar() && !kept.PrevPar() && !kept.NextPar();
  properties_ = std::make_unique<Properties>(kept);
  KeepCopyOf(kept, true);
}

// ---- Restoring it

void TQuorileUndoObject::Apply() {
  // This replaces the base class's Apply entirely, so the stack's events for strings, integers and
  // streams do not run for these records. AfterApplyUndoObject reports them instead.
  TQXRTFDataCursor& cursor = *document_.Cursor();
  TQXRTFDataBlock* block = document_.FindItemID(blockId_);
  // A copy tied to other RTFProps than the document's now has cannot be put back, so nothing is
  // changed.
  if (!block || (copy_ && copy_->RTFProps() != document_.RTFProps())) return;
  const DocumentUndo::Restoring restoring(document_.UndoState(), !OnlyPositions());
  TailMarkers& tailMarkers = document_.UndoState().tailMarkers;
  TParagraph* par = nullptr;
  if (type_ == qxuStoreCursorPosAbsoluteIndex) {
    cursor.SetRTFData(block);
    if (cursor.RTFData() == block) PutCaret(cursor, block->SetPosition(cpPos_));
  } else if (type_ == qxuReplaceCompleteText) {
    RestoreBlock(*block);
  } else if (type_ == qxuInsertPar) {
    par = Reinsert(*block);
    if (par) tailMarkers.Note(*par, type_);
  } else {
    par = block->ParagraphFind(address_);
    // The checks come before the first change, so a paragraph that does not fit is left untouched
    // and no opposite is saved.
    if (!par || (properties_ && !properties_->FitsBelow(par->ParentPar()))) return;
    if (type_ == qxuReplaceParText && !properties_->FitsChildrenOf(*par)) return;
    // No return lies between this and Settle, so each Note is followed by its Settle.
    if (type_ == qxuReplaceParText || type_ == qxuDeletePar) tailMarkers.Note(*par, type_);
    RestoreInPlace(*par, *block);
    // The paragraph is gone, and the handler below must not be given a dangling pointer.
    if (type_ == qxuDeletePar) par = nullptr;
  }
  tailMarkers.Settle();
  if (document_.AfterApplyUndoObject) document_.AfterApplyUndoObject(document_, par, cpPos_, *this);
}

// An undo record's opposite goes to the redo list, and a redo record's to the undo list.
// InternSave is used because Save might drop it as a continuation of the newest record. The record
// must already belong to a stack.
void TQuorileUndoObject::SaveOpposite(std::unique_ptr<TQuorileUndoObject> opposite) const {
  if (!opposite || !document_.settings.activateRedo) return;
  opposite->SetKind(qxutRedo);
  Owner()->InternSave(!IsRedo(), std::move(opposite));
}

// Leaves copy_ empty. The paragraphs get their block back, and are marked for new layout since
// what they depend on may have changed meanwhile.
ParagraphPtr TQuorileUndoObject::ReleaseCopy(TQXRTFDataBlock& block) {
  for (TParagraph* par = copy_.get(); par; par = par->NextPar()) {
    par->SetRTFData(&block, block.RTFProps());
    par->IncludeProps({paprMustInit, paprMustReformat});
  }
  return std::move(copy_);
}

// The opposite must be taken before anything changes, as it is a picture of the present state. The
// redo setting is checked here too, which spares a copy that SaveOpposite would throw away.
void TQuorileUndoObject::RestoreInPlace(TParagraph& par, TQXRTFDataBlock& block) {
  TQXRTFDataCursor& cursor = *document_.Cursor();
  if (!OnlyPositions() && document_.settings.activateRedo)
    SaveOpposite(OfParagraph(par, type_ == qxuDeletePar ? qxuInsertPar : type_, cpPos_));
  switch (type_) {
    case qxuStoreCursorPos: PutCaret(cursor, {&par, cpPos_}); return;
    case qxuDeletePar:
      // The caret leaves for the end of the paragraph before, while that and this one both still
      // exist.
      if (TParagraph* before = par.Prev(); before && cursor.ActiveParagraph() == &par)
        cursor.MoveTo(before, before->CharCount(), {.updateScreen = false});
      par.DeleteParagraph();
      return;
    case qxuReplaceParText:
    case qxuReplaceParTotal: {
      const ParagraphPtr saved = ReleaseCopy(block);
      RestoreText(cursor, *saved, par);
      // RestoreAll may change the type, so whether this was a box must be asked before it.
      const bool wasBox = par.ParagraphType() == qxIsTextBoxPar;
      properties_->RestoreAll(par);
      if (wasBox && par.ParagraphType() != qxIsTextBoxPar && !properties_->hadChildren) RemoveFirstOfBox(par);
      // Children go in after the type is right, and the caret after all the text is there.
      if (type_ == qxuReplaceParTotal) RestoreChildren(par, saved->UnlinkChildren());
      if (cpPos_ >= 0) PutCaret(cursor, {&par, cpPos_});
      break;
    }
    case qxuUpdateAttr: properties_->RestoreAttributes(par); break;
    case qxuUpdatePROP: properties_->RestoreFlags(par); break;
    case qxuUpdateBaseStyle: par.SetStyleNr(properties_->style); break;
    case qxuStoreSectionID: properties_->RestoreSection(par); break;
    // Swapping undoes itself. Example: A was followed by the merged cell B, and the change made it
    // B A. The address now finds B; the swap gives A B again, and B gets back the flag that it
    // lost in first place.
    case qxuSwapWithNext:
      par.SwapWithNextPar();
      if (nextIsMerged_) par.Include(paprColMerge);
      break;
    case qxuSetObjectData:
      if (TQXTextObj* object = par.GetObjectRef(cpPos_)) RestoreSettings(*object, *object_);
      break;
    default: break;
  }
  // Deleting and placing the caret have returned by now; after a deletion there would be no
  // paragraph left to mark.
  par.IncludeProps({paprMustInit, paprMustReformat});  // its children inherit from it
}

// The cursor has given an empty text box its first paragraph, of which no record tells.
void TQuorileUndoObject::RemoveFirstOfBox(TParagraph& box) {
  // Only a sole and empty child is taken for the one that the cursor made. Its removal is saved as
  // an insertion, so that the other direction can bring it back.
  TParagraph* first = box.ChildrenCount() == 1 ? box.ChildPar() : nullptr;
  if (!first || !first->IsEmpty()) return;
  SaveOpposite(OfParagraph(*first, qxuInsertPar));
  TQXRTFDataCursor& cursor = *document_.Cursor();
  if (cursor.ActiveParagraph() == first) cursor.MoveTo(&box, box.CharCount(), {.updateScreen = false});
  first->DeleteParagraph();
}

// The new ones go in behind the old ones, so that a caret in those comes to stand at their start.
void TQuorileUndoObject::RestoreChildren(TParagraph& par, ParagraphPtr children) {
  // Markers move while both lists still exist. Example: with 3 old and 2 new children the count is
  // 3, appending makes 5, and removing the first three leaves the new two. Without new children
  // the paragraph ends up with none.
  HandOverMarkers(*par.Document()->Cursor(), par.ChildPar(), children.get());
  int oldCount = par.ChildrenCount();
  if (children) par.AppendChildren(std::move(children));
  while (oldCount-- > 0) par.ChildPar()->DeleteParagraph();
}

// The order matters: OfBlock takes the paragraphs out of the block, and after that there would be
// no text left to compare for the markers.
void TQuorileUndoObject::RestoreBlock(TQXRTFDataBlock& block) {
  HandOverMarkers(*document_.Cursor(), block._FirstPar(), copy_.get());
  if (document_.settings.activateRedo) SaveOpposite(OfBlock(block, true));
  block.Clear(true);
  // The saved text was empty, and the block stays so.
  if (!copy_) return;
  block.TopLevel().Append(ReleaseCopy(block));  // SetFirstPar would clear the markers that it holds by now
  if (block.WorkOnText()) document_.Cursor()->SetPlace({block.FirstPar(), 0});
}

// Finds the parent first, then the neighbour, and gives null if either is missing. An empty
// address means the top level.
TParagraph* TQuorileUndoObject::Reinsert(TQXRTFDataBlock& block) {
  TParagraph* parent = nullptr;
  if (!address_.empty() && !(parent = block.ParagraphFind(address_))) return nullptr;
  // A layout makes an empty paragraph of a table that has no row.
  if (parent && properties_->type == qxIsTableRow && properties_->parentKind == qxIsTable &&
      parent->ParagraphType() == qxIsSTDPar && parent->IsEmpty())
    parent->SetParagraphType(qxIsTable);
  const auto sibling = [&](int nr) { return parent ? parent->Children(nr) : block.TopLevel().At(nr); };
  // A place 3 needs a sibling at 2 to stand behind; place 0 needs none.
  if ((siblingNr_ > 0 && !sibling(siblingNr_ - 1)) || !properties_->FitsBelow(parent)) return nullptr;

  // The copy is released only after the checks, so that a refusal leaves it in the record.
  ParagraphPtr saved = ReleaseCopy(block);
  TParagraph* par = nullptr;
  if (TParagraph* table = sibling(siblingNr_);
      wasOnlyRow_ && table && table->ParagraphType() == qxIsTable && !table->HasChildren())
    par = table->AppendChildren(saved->UnlinkChildren());  // the table has outlived its row after all
  else if (siblingNr_ > 0)
    par = sibling(siblingNr_ - 1)->SetNextPar(std::move(saved));
  else
    par = parent ? parent->PrependChildren(std::move(saved))
                 : block.TopLevel().Insert(nullptr, std::move(saved));
  // While this cell was away, the next one may have stood first in its row and been unmerged.
  if (nextIsMerged_ && par->NextPar()) par->NextPar()->Include(paprColMerge);
  // A text that has lost its last paragraph gets an empty one, of which no record tells.
  if (TParagraph* next = par->NextPar(); wasWholeText_ && next && !next->NextPar() && !next->IsTable() &&
                                         !next->HasChildren() && next->CharCount() == 0)
    next->DeleteParagraph();
  // Saved last, because it stores the address that the paragraph has after the insertion. If a
  // table was kept it names the table, or just the row where the table was still there.
  SaveOpposite(OfParagraph(*par, qxuDeletePar));
  return par;
}

}  // namespace vexa
