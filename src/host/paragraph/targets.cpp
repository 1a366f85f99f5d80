// What the three paragraph objects stand for, and how they move, copy and delete it.
#include "editor/editor.h"
#include "host/paragraph/character_attributes.h"
#include "host/paragraph/par_interface.h"
#include "host/paragraph/tree_edits.h"
#include "platform/runtime/numbers.h"
#include "vexa/host/attributes.h"
#include "wordproc/core/properties/style_sheet.h"

namespace vexa {
namespace {

constexpr DuplicateOptions kWholeCopy{.copyText = true, .copyChildren = true};

}  // namespace

TQXParStyleInterface::TQXParStyleInterface(TQXCustomRtfEdit* editor) : editor_(editor) {}

TQXParStyleInterface::~TQXParStyleInterface() = default;

Status TQXParStyleInterface::QueryInterface(const Guid& id, void** object) {
  if (!object || id != IQXAttrInterface::kId) return HostObject::QueryInterface(id, object);
  return Read(object, [&] { return HostInterface(); });
}

void TQXParStyleInterface::BindTo(TQXTextStyle* paragraphOrStyle) {
  bound_ = {dynamic_cast<TParagraph*>(paragraphOrStyle), paragraphOrStyle};
}

TParagraph* TQXParStyleInterface::Remembered() const {
  return bound_.text.Get();
}

TParagraph* TQXParStyleInterface::ProcessChars() const {
  return Remembered();
}

TQXTextStyle* TQXParStyleInterface::Dest() const {
  return bound_.attributes.Get();
}

TQXRTFProps* TQXParStyleInterface::RTFProps() const {
  const TQXTextStyle* dest = Dest();
  return dest ? dest->RTFProps() : nullptr;
}

TQXRTFDataCollectionBase* TQXParStyleInterface::EditedDocument() const {
  if (const TParagraph* par = Remembered()) return par->Document();
  return editor_ ? editor_->RTFData() : DataCol();
}

void TQXParStyleInterface::RequireEditable() const {
  if (const TParagraph* par = ProcessChars()) BusyText::Refuse(par->Document(), par);
}

TQXRTFStyleElement* TQXParStyleInterface::StyleElement() const {
  const TQXTextStyle* dest = Dest();
  if (!dest || dest->RTFDataBlock() || !dest->RTFProps()) return nullptr;
  const TQXRTFStyleCollection& styles = dest->RTFProps()->ParStyles();
  return styles.GetStyle(styles.GetID(dest));
}

bool TQXParStyleInterface::Select(TParagraph* par) {
  if (par) SetParagraph(par);
  return par != nullptr;
}

// ---- Changing the targets ----

void TQXParStyleInterface::ChangeStyles(const StyleChange& change) {
  useParList_ ? ChangeTexts(change) : ChangeStyle(Dest(), change);
}

void TQXParStyleInterface::ChangeStyle(TQXTextStyle* style, const StyleChange& change) {
  if (!style) return;
  if (auto* par = dynamic_cast<TParagraph*>(style)) {
    BeginChange(*par);
    return change(*style);
  }
  if (!editor_ || !style->RTFProps()) return change(*style);
  NoteEdit(editor_->RTFData());
  TQXRTFStyleCollection& styles = style->RTFProps()->ParStyles();
  if (TQXRTFStyleElement* element = styles.GetStyle(styles.GetID(style))) {
    TQXTextStyle& own = styles.OwnFor(*element, editor_->RTFData()->DocumentBit()).TextStyle();
    if (bound_.attributes.Get() == style) BindTo(&own);
    style = &own;
  }
  change(*style);
}

void TQXParStyleInterface::ChangeTexts(const TextChange& change) {
  if (!useParList_) return ChangeText(change);
  for (const Watched<TParagraph>& listed : parList_) {
    TParagraph* par = listed.Get();
    if (!par) continue;
    BeginChange(*par);
    change(*par);
  }
}

void TQXParStyleInterface::ChangeText(const TextChange& change) {
  TParagraph* par = ProcessChars();
  if (!par) return;
  BeginChange(*par);
  change(*par);
}

// ---- Copying and deleting ----

void TQXParStyleInterface::DoDuplicate() {
  if (TParagraph* par = ProcessChars()) {
    SetParagraph(&InsertCopy(RequireIdle(*par), kWholeCopy));
  } else if (const TQXRTFStyleElement* element = StyleElement()) {
    TQXRTFStyleCollection& styles = element->Collection();
    int number = 1;
    while (styles.FindStyle(element->Name() + IntToStr16(number))) ++number;
    TQXRTFStyleElement* copy = styles.Add(element->Name() + IntToStr16(number));
    copy->SetTextStyle(&element->TextStyle());
    copy->TextStyle().SetStyleNr(element->TextStyle().Style());
    BindTo(&copy->TextStyle());
  }
}

void TQXParStyleInterface::DoDuplicateEx(const DuplicateOptions& options, bool moveToCopy) {
  ChangeText([&](TParagraph& par) {
    TParagraph* copy = &InsertCopy(RequireIdle(par), options);
    if (moveToCopy) Remember(copy);
  });
}

void TQXParStyleInterface::DeleteStyle() {
  if (editor_) RequireIdle(editor_->RTFData());
  if (const TQXRTFStyleElement* element = StyleElement()) element->Collection().DeleteItem(element);
}

void TQXParStyleInterface::DoDeleteParagraph() {
  if (TParagraph* par = ProcessChars())
    SetParagraph(RemoveParagraph(*par));
  else
    DeleteStyle();
}

Status TQXParStyleInterface::Duplicate() {
  return Edit([&] { DoDuplicate(); });
}

Status TQXParStyleInterface::DuplicateEx(int32_t withText, int32_t withChildren, int32_t asPrevious,
                                         int32_t flags) {
  return Edit([&] {
    DoDuplicateEx(
        {.copyText = withText != 0, .copyChildren = withChildren != 0, .linkBefore = asPrevious != 0},
        flags & kMoveToCopy);
  });
}

Status TQXParStyleInterface::DeleteParagraph() {
  return Edit([&] { DoDeleteParagraph(); });
}

Status TQXParStyleInterface::DeleteParEnd() {
  return Edit([&] {
    if (TParagraph* par = ProcessChars())
      RequireIdle(*par).DeleteParagraphEnd();
    else
      DeleteStyle();
  });
}

Status TQXParStyleInterface::GetProp(int32_t id, int32_t* value) {
  return Read(value, [&] { return DoGetProp(id); });
}

Status TQXParStyleInterface::SetProp(int32_t id, int32_t value) {
  return Read([&] { DoSetProp(id, value); });
}

// ---- The paragraph at the cursor ----

TParagraph* TQXCurrParStyleInterface::ProcessChars() const {
  if (!editor_->TextCursor()->ActiveParagraph()) PlaceCaret(*editor_->BodyText()->FirstPar(), 0);
  return editor_->TextCursor()->ActiveParagraph();
}

void TQXCurrParStyleInterface::SetParagraph(TParagraph* par) {
  cursorThen_ = {};
  if (par) PlaceCaret(*par, 0);
}

int TQXCurrParStyleInterface::DoGetProp(int id) const {
  return id == kListSelection ? useParList_ : -1;
}

void TQXCurrParStyleInterface::DoSetProp(int id, int value) {
  if (id == kListCurrent) {
    useParList_ = true;
    parList_.emplace_back(ProcessChars());
  }
  if (id != kListSelection) return;
  parList_.clear();
  useParList_ = value != 0;
  if (!useParList_) return;
  SelectionVisitor visitor;
  visitor.options.Put(qxReportParentTables, value & kListTables);
  visitor.options.Put(qxReportParentRows, value & kListRows);
  visitor.options.Put(qxNotReportParentsOutsideOfSelection, value & kListOnlyParentsInside);
  visitor.options.Put(qxReportSiblingCells, value & kListSiblingCells);
  visitor.options.Put(qxDontReportFirstPar, value & kListNotFirst);
  visitor.options.Put(qxDontReportEmptyLastPar, value & kListNotEmptyLast);
  visitor.paragraph = [&](TParagraph& par, bool, int, int, bool&) { parList_.emplace_back(&par); };
  editor_->TextCursor()->CallForSelectedText(visitor);
}

TParagraph* TQXCurrParStyleInterface::Remembered() const {
  const bool sameCursor = cursorThen_.Get() == editor_->TextCursor()->ActiveParagraph();
  return sameCursor ? TQXParStyleInterface::Remembered() : nullptr;
}

void TQXCurrParStyleInterface::Remember(TParagraph* par) {
  TQXParStyleInterface::Remember(par);
  cursorThen_ = ProcessChars();
}

void TQXCurrParStyleInterface::GoOnWith(TParagraph* par, bool remembered) {
  if (remembered)
    Remember(par);
  else
    SetParagraph(par);
}

void TQXCurrParStyleInterface::DoDuplicate() {
  if (TParagraph* par = Remembered() ? Remembered() : ProcessChars())
    GoOnWith(&InsertCopy(RequireIdle(*par), kWholeCopy), Remembered());
}

void TQXCurrParStyleInterface::DoDuplicateEx(const DuplicateOptions& options, bool moveToCopy) {
  TParagraph* par = ProcessChars();
  TParagraph* copy = par ? &InsertCopy(RequireIdle(*par), options) : nullptr;
  if (moveToCopy) GoOnWith(copy, Remembered());
}

void TQXCurrParStyleInterface::DoDeleteParagraph() {
  const bool remembered = Remembered();
  TParagraph* par = remembered ? Remembered() : ProcessChars();
  if (!par) return;
  TQXRTFDataBlock* block = par->RTFData();
  TParagraph* heir = RemoveParagraph(*par);
  GoOnWith(heir || remembered ? heir : block->FirstPar(), remembered);
}

// ---- The selected style ----

void TQXCurrTextStyleInterface::BindTo(TQXTextStyle* style) {
  TQXRTFStyleCollection& styles = RTFProps()->ParStyles();
  if (const TQXRTFStyleElement* element = styles.GetStyle(styles.GetID(style)))
    styles.SelectFor(editor_->RTFData()->DocumentBit(), element->Name());
}

TQXTextStyle* TQXCurrTextStyleInterface::Dest() const {
  const TQXRTFStyleElement* element = RTFProps()->ParStyles().SelectedFor(editor_->RTFData()->DocumentBit());
  return element ? &element->TextStyle() : nullptr;
}

TQXRTFProps* TQXCurrTextStyleInterface::RTFProps() const {
  return editor_->RTFProps();
}

}  // namespace vexa
