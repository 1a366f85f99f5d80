/*
 * Sets up a document, empties it, copies another into it and takes it down. Clear is the centre of
 * this: the destructor and Assign both go through it, and it tells the engines before and after.
 * Fonts and styles live in a separate properties object, which the document attaches to and
 * leaves, and which other documents may be using at the same time. For that reason several steps
 * ask whether the properties are locked, shared or the same as before.
 */
#include "wordproc/core/document/document.h"

#include <new>

#include "platform/text/unicode.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/finder.h"
#include "wordproc/core/document/page_references.h"
#include "wordproc/core/document/print_parameter.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/properties/extra_data.h"
#include "wordproc/core/properties/font_record.h"
#include "wordproc/core/properties/label_def.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/core/properties/style_sheet.h"
#include "wordproc/core/textobjects/object.h"
#include "wordproc/core/textobjects/object_env.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {
namespace {

// The objects that the document has left with the properties may outlive it.
void LeaveProps(TQXRTFDataCollectionBase& document, TQXRTFProps& props) {
  // Objects whose parent is another document are left as they are, since the properties may be
  // shared.
  for (const auto& object : props.ReferencedObjects())
    if (object->ParentDataCollection() == &document) object->SetParentDataCollection(nullptr);
  props.DetachRTFData(&document);
}

}  // namespace

const ClassInfo TQXRTFDataCollectionBase::kClass{"TQXRTFDataCollectionBase"};

const ClassInfo& TQXRTFDataCollectionBase::Class() const {
  return kClass;
}

TQXRTFDataCollectionBase::TQXRTFDataCollectionBase() {
  // An empty paragraph at the cursor takes the new default, so that it gets the height of its text.
  const auto defaultChanged = [this](TQXOwnedCharAttrInterface& sender, const TQXCharAttr&) {
    // The cursor is made further down, after the two attribute objects that use this handler, so
    // it may not exist yet.
    TParagraph* par = cursor_ ? cursor_->ActiveParagraph() : nullptr;
    if (!par || par->CharCount() > 0 || par->LoadedCharAttr() == sender.CharAttr()) return;
    par->SetLoadedCharAttr(sender.CharAttr());
    par->Include(paprMustInit);
  };
  pageReferences_ = std::make_unique<PageReferences>(*this);
  header_ = std::make_unique<TTextHeader>(this);
  // Takes a pointer to the header, which therefore has to be made first.
  logicalPageProps_ = std::make_unique<TQXRTFSectionProps>(this, header_.get());
  logicalPageProps_->SetLocked(true);
  labelDef_ = std::make_unique<TQXLabelDef>(this);
  printParameter_ = std::make_unique<TQXPrintParameter>();
  variables_ = std::make_unique<TQXRTFExtraDataCollection>();
  defaultFont_ = std::make_unique<TQXFont>();
  defaultFont_->Clear();
  defaultAttr_ = std::make_unique<TQXOwnedCharAttrInterface>(this, defaultChanged);
  ansiTextAttr_ = std::make_unique<TQXOwnedCharAttrInterface>(this, defaultChanged);
  ansiTextAttr_->OnChanged = [this] { NeedReformat(); };
  settings.hiddenAttrFlags = {qxHiddenText};
  for (int kind = 0; kind < kSpecialTextKinds; ++kind) {
    specialText_[kind] = TCharacterAttr::CreateDefault(static_cast<TQXSpecialCharacterAttrKind>(kind), this);
    specialText_[kind]->OnAttributeChanged = [this](TCharacterAttr& sender, TQXSpecialCharacterAttrKind,
                                                    bool) {
      BroadcastToEngines(EngineMessage::Reformat, &sender);
    };
  }
  cursor_ = std::make_unique<TQXRTFDataCursor>(*this);
  textObjects_ = std::make_unique<TQXObjectEnv>(*this);
  undo_ = std::make_unique<DocumentUndo>(*this);
}

TQXRTFDataCollectionBase::~TQXRTFDataCollectionBase() {
  // The engines hear of the end while the document is still whole. They are then dropped, so the
  // broadcasts within Clear reach none of them.
  BroadcastToEngines(EngineMessage::DocumentDestroyed);
  engines_.clear();
  workEngine_ = nullptr;
  OnUndoChange = nullptr;
  cursor_->SetRTFEngine(nullptr);
  try {
    // The styles stay, because other documents may use the same properties. An exception that left
    // the destructor would end the program, hence the catch for a lack of memory.
    Clear({.styles = StylesFate::Stay, .pageInfo = false});
  } catch (const std::bad_alloc&) {
    // The texts are gone. Pictures that nobody shows any more go with the next document of the environment.
  }
  // Has to follow Clear, which still works with the properties.
  if (props_) LeaveProps(*this, *props_);
  undo_.reset();
}

void TQXRTFDataCollectionBase::SetRTFProps(TQXRTFProps* props) {
  // Setting the same properties again must not detach and reattach them, which would also relink
  // all the paragraphs.
  if (props == props_) return;
  if (props_) LeaveProps(*this, *props_);
  props_ = props;
  documentBit_ = props ? props->AttachRTFData(this) : 0;
  for (const auto& block : blocks_)
    for (TParagraph* par = block->_FirstPar(); par; par = par->NextPar()) par->SetRTFData(block.get(), props);
  defaultFont_->SetParent(props ? this : nullptr);
  if (props) defaultFont_->Apply();
}

TQXRTFProps* TQXRTFDataCollectionBase::MakeRTFProps() {
  // Made once and kept, so a later call returns to the same object even if other properties were
  // set in between.
  if (!ownProps_) ownProps_ = std::make_unique<TQXRTFProps>();
  SetRTFProps(ownProps_.get());
  return props_;
}

void TQXRTFDataCollectionBase::Clear(ClearOptions options, TQXRTFProps* newRTFProps) {
  if (newRTFProps && !(options.styles == StylesFate::AllGo && options.pageInfo))
    throw Error("When a new RTFProp object should be set all data must be deleted");
  BroadcastToEngines(EngineMessage::BeforeClear);
  // The finder, the mouse state and the table list refer to the text, so they are reset before the
  // paragraphs are deleted.
  cursor_->Finder().Clear();
  cursor_->mouse = {};
  ClearTables();
  // With the pages gone first, no paragraph has to be looked for on them.
  for (const auto& block : blocks_) block->ClearVirtPages();
  DeleteTexts([](const TQXRTFDataBlock&) { return true; });
  UndoClear();
  TakeBackPlainTextAttr();
  // The typing attribute goes back to its earlier value if it is still the one that the text
  // brought. If it has been changed since, that change stays. The record is dropped in both cases.
  if (const auto typing = std::exchange(state.typingAttr, {}); typing && defaultAttr_->CA() == typing->ofText)
    defaultAttr_->SetCA(typing->before);
  variables_->TextGoes();
  if (options.styles == StylesFate::AllGo && props_ && !props_->Locked()) {
    // ApplyDontLoadVars of the blob contents relies on this test to keep the variables.
    if (!variables_->Locked()) variables_->ClearWithDocument();
    // Done when no other document uses these properties, as it would change their formatting too.
    if (!props_->Shared(*this)) props_->SetAlwaysFormatWithScreenRes(Has(qxfAlwaysFormatWithScreenRes));
  }
  if (props_) props_->TextGoes(*this, options.styles);
  if (options.pageInfo) header_->Clear();
  // The map holds bare pointers to the sections, so it is emptied before their owners are.
  sectionsByID_.clear();
  sections_.clear();
  removedSections_.clear();
  lastSectionID_ = 0;
  state.Lines() = {};
  state.isLoaded = false;
  state.paper = kNoColour;
  state.language.clear();
  state.toldOfFormulas = false;
  state.objectNameNr = 0;
  newSectionIDInReformat_ = 0;
  ClearAllQXObjects();
  if (props_) props_->FreeUnseenObjects();
  // Reset after all the deletions, so that nothing they did to the flag remains.
  modified_ = false;
  BroadcastToEngines(EngineMessage::AfterClear);
}

// A file says what its plain text looks like. The next one may not.
void TQXRTFDataCollectionBase::TakeBackPlainTextAttr() {
  // Restores the old look if it is still what the file had set. A change made after loading is
  // kept.
  if (plainTextChange_ && ansiTextAttr_->CA() == plainTextChange_->after)
    ansiTextAttr_->SetCA(plainTextChange_->before);
  plainTextChange_.reset();
}

void TQXRTFDataCollectionBase::Assign(const TPersistent* source) {
  const auto* other = dynamic_cast<const Document*>(source);
  if (!other) return TPersistent::Assign(source);
  // Without this test, Clear would empty the very document that is to be copied.
  if (other == this) return;
  // With common properties the styles must stay, since the text to be copied uses them. With
  // different ones, the old styles can go.
  Clear({.styles = other->props_ != props_ ? StylesFate::AllGo : StylesFate::Stay, .pageInfo = true});
  for (const auto& block : other->blocks_) {
    // The text of a footnote or text box may have come along with its anchor.
    TQXRTFDataBlock* copy =
        block->Name().empty() ? nullptr : Find(block->Kind(), block->Range(), block->Name());
    if (!copy) copy = Append(block->Kind(), block->Range(), block->Name());
    copy->Assign(block.get());
  }
}

void TQXRTFDataCollectionBase::SetSpecialTextAttr(TQXSpecialCharacterAttrKind kind,
                                                  const TCharacterAttr& value) {
  specialText_[kind]->Assign(&value);
}

// Names that differ just in ASCII case share a number: "Note" gets 1, "NOTE" gets 1 again, and
// "Quote" then gets 2. No name gives 0. Clear leaves this table alone, so numbers remain valid for
// the life of the document.
int TQXRTFDataCollectionBase::GetAClassNr(std::u16string_view name) {
  if (name.empty()) return 0;
  std::u16string folded = FoldAscii(name);
  // The map copies folded for its key, so the string can still be moved into the list below.
  const auto [entry, added] = classNumbers_.try_emplace(folded, static_cast<int>(classNames_.size()) + 1);
  if (added) classNames_.push_back(std::move(folded));
  return entry->second;
}

std::u16string TQXRTFDataCollectionBase::GetAClassName(int number) const {
  // The inverse of GetAClassNr. Number 0 and numbers that were not given out yield an empty name.
  return number >= 1 && number <= std::ssize(classNames_) ? classNames_[number - 1] : std::u16string();
}

bool TQXRTFDataCollectionBase::MayDeletePar(TParagraph* par, TQXParagraphType type) {
  // Without a handler, or with one that leaves the flag alone, deletion is allowed. The caller has
  // to act on the answer, as nothing is deleted here.
  bool mayDelete = true;
  if (OnCheckParagraphDeletion) OnCheckParagraphDeletion(*this, par, type, mayDelete);
  return mayDelete;
}

}  // namespace vexa
