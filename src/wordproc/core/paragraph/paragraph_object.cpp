/*
 * Implements the objects that hang at a paragraph and the chain that holds them. The paragraph
 * owns the newest object, and each object owns the next older one and points back to its
 * paragraph. Edit links and in-place editors are looked up in this chain by their type code. An
 * object belongs to its creator until ParagraphObjAdd, and to the caller again after
 * ParagraphObjDel.
 */
#include "wordproc/core/paragraph/paragraph_object.h"

#include <algorithm>

#include "wordproc/core/io/registry.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/paragraph/edit_tools.h"

namespace vexa {

using namespace paragraph_tools;

// ---- The objects

void TCustomParagraphObj::Invalidate() {
  // An object that hangs at no paragraph, or at one without a document, has nobody to notify.
  if (parent_ && parent_->Document()) parent_->Document()->BroadcastToEngines(EngineMessage::Repaint);
}

std::unique_ptr<TCustomParagraphObj> TCustomParagraphObj::CreateNew() const {
  return std::make_unique<TCustomParagraphObj>(type_);
}

std::unique_ptr<TCustomParagraphObj> TCustomParagraphObj::CreateCopy() const {
  // CreateNew and Assign are both virtual, so the copy gets the class of the source and whatever
  // that class assigns. It hangs at no paragraph until it is added to one.
  std::unique_ptr<TCustomParagraphObj> copy = CreateNew();
  copy->Assign(*this);
  return copy;
}

bool TCustomParagraphObj::CheckPopup(TQXRTFEngineBasis*, TParagraph& par, TQXVirtPage& page, int pageLine,
                                     TQXPopupParagraphObjRect& area, int pos) {
  const TQXVirtPageImageLineRef* line = page.GetLine(pageLine);
  // Without such a line the area is left untouched.
  if (!line) return false;
  area.paragraphObj = this;
  area.x = line->x;
  area.y = line->y;
  area.w = line->w;
  area.h = line->h;
  area.base = line->tybase;
  // A negative pos asks for a corner of the line. The top left one needs no shift.
  if (pos < 0) {
    if (position_ == wrmTopRight || position_ == wrmBottomRight) area.x += line->w;
    if (position_ == wrmBottomLeft || position_ == wrmBottomRight) area.y += line->h;
  } else if (pos < std::ssize(par.CharPos())) {
    area.w = par.CharPos()[pos].width;
    // Sums the offsets from the first character of the line up to and including pos. With line->x
    // at 100, a line offset of 5, pos 7 and offsets of 0, 8 and 9, x becomes 117.
    for (int i = par.LineOffset(line->lineNr); i <= pos; ++i) area.x += par.CharPos()[i].xoff;
  } else {
    // A pos behind the last character gives an area without width at the start of the line.
    area.w = 0;
  }
  // This base only places the area; it has no popup of its own to show.
  return false;
}

std::unique_ptr<TCustomParagraphObj> TQXEditLinkParagraphObj::CreateNew() const {
  return std::make_unique<TQXEditLinkParagraphObj>();
}

std::unique_ptr<TCustomParagraphObj> TQXEditLinkParagraphObj::CreateCopy() const {
  auto copy = std::make_unique<TQXEditLinkParagraphObj>();
  // The link is copied by hand, since the inherited Assign carries over only the string form. Both
  // objects then point to the same control, which neither of them owns.
  copy->linked_ = linked_;
  return copy;
}

TQuorileInplaceEditorAbstractBase::TQuorileInplaceEditorAbstractBase(int type) : TCustomParagraphObj(type) {
  if (type != QXPAROBJ_INPLACEDITOR) throw Error("Typ must be QXPAROBJ_INPLACEDITOR");
}

void TQuorileInplaceEditorAbstractBase::Assign(const TCustomParagraphObj& source) {
  // Clearing the properties below would otherwise empty the source as well.
  if (&source == this) return;
  TCustomParagraphObj::Assign(source);
  ClearGUIProps();
  const auto* editor = dynamic_cast<const TQuorileInplaceEditorAbstractBase*>(&source);
  // From a source that is no editor only the string form is taken. The GUI properties are gone by
  // then, while state, mode and name stay.
  if (!editor) return;
  guiProps_ = editor->guiProps_;
  state = editor->state;
  mode = editor->mode;
  name = editor->name;
  group = editor->group;
  number = editor->number;
}

std::u16string TQuorileInplaceEditorAbstractBase::ReadSelectableItems() const {
  // Empty as long as the editor hangs at no paragraph.
  return ParentPar() ? ParentPar()->AGetDefStringProp(attr::ParOptions, {}) : std::u16string();
}

void TQuorileInplaceEditorAbstractBase::SetGUIProp(int id, uint32_t value) {
  // Replaces the whole property, so a text stored under the same id is lost; SetGUIStrProp
  // likewise resets the number to 0.
  guiProps_[id] = {value, {}};
}

void TQuorileInplaceEditorAbstractBase::SetGUIStrProp(int id, std::u16string_view value) {
  guiProps_[id] = {0, std::u16string(value)};
}

uint32_t TQuorileInplaceEditorAbstractBase::GetGUIProp(int id, uint32_t defaultValue) const {
  const auto found = guiProps_.find(id);
  // The default serves only for an unknown id. An id that was set as a text yields 0.
  return found != guiProps_.end() ? found->second.iValue : defaultValue;
}

std::u16string TQuorileInplaceEditorAbstractBase::GetGUIStrProp(int id,
                                                                std::u16string_view defaultValue) const {
  const auto found = guiProps_.find(id);
  return found != guiProps_.end() ? found->second.sValue : std::u16string(defaultValue);
}

// ---- A paragraph's chain of them

TCustomParagraphObj* TParagraph::ParagraphObjAdd(std::unique_ptr<TCustomParagraphObj> object) {
  if (!object) return nullptr;
  std::unique_ptr<TCustomParagraphObj>& head = NeedRare().paragraphObjects;
  object->parent_ = this;
  // The former head moves behind the new object, so index 0 is the newest one and the indexes of
  // all others grow by one.
  object->next_ = std::move(head);
  head = std::move(object);
  return head.get();
}

std::unique_ptr<TCustomParagraphObj> TParagraph::ParagraphObjDel(TCustomParagraphObj* object) {
  // The parent check also proves that the object is in this chain, so the search below needs no
  // test for its end.
  if (!object || object->parent_ != this) return nullptr;
  // Walks over the owning pointers, not the objects, so the head is unlinked in the same way as an
  // inner link.
  std::unique_ptr<TCustomParagraphObj>* link = &rare_->paragraphObjects;
  while (link->get() != object) link = &(*link)->next_;
  // The object is taken out before its successor fills the gap. Overwriting the link directly
  // would destroy it while its successors still hang on it.
  std::unique_ptr<TCustomParagraphObj> taken = std::move(*link);
  *link = std::move(taken->next_);
  taken->parent_ = nullptr;
  return taken;
}

TCustomParagraphObj* TParagraph::ParagraphObjGet(int index) const {
  // A negative index, like one past the end, gives nullptr.
  TCustomParagraphObj* object = rare_ && index >= 0 ? rare_->paragraphObjects.get() : nullptr;
  while (object && index-- > 0) object = object->Next();
  return object;
}

TCustomParagraphObj* TParagraph::ParagraphObjFind(int type) const {
  // The search starts at the newest object, so of several with one type the last added is found.
  TCustomParagraphObj* object = ParagraphObjGet(0);
  while (object && object->ParagraphObjTyp() != type) object = object->Next();
  return object;
}

int TParagraph::ParagraphObjCount() const {
  int count = 0;
  for (const TCustomParagraphObj* object = ParagraphObjGet(0); object; object = object->Next()) ++count;
  return count;
}

// Each removed head is freed at once, after its successor was unhooked, so a long chain is not
// destroyed recursively.
void TParagraph::ParagraphObjClear() {
  while (TCustomParagraphObj* head = ParagraphObjGet(0)) ParagraphObjDel(head);
}

IQXEditLinkCheck* TParagraph::GetEditLink() const {
  if (!Document() || Document()->settings.disableAllEditLinks != 0) return nullptr;
  // The link hangs at the template of the table or cell, so all paragraphs made from that template
  // share it.
  const TParagraph* anchor = IsTable() ? this : Cell();
  if (!anchor || !anchor->HasSourceTemplate()) return nullptr;
  const auto* link =
      As<TQXEditLinkParagraphObj>(anchor->SourceTemplate()->ParagraphObjFind(QXPAROBJ_EDITLINK));
  return link ? As<IQXEditLinkCheck>(link->LinkedObject()) : nullptr;
}

// ---- In-place editors

TQuorileInplaceEditorAbstractBase* TParagraph::InplaceEditor() const {
  TCustomParagraphObj* object = ParagraphObjFind(QXPAROBJ_INPLACEDITOR);
  auto* editor = As<TQuorileInplaceEditorAbstractBase>(object);
  // The type code promises an editor, so an object of another class under it is an error and not a
  // missing editor.
  if (object && !editor) throw Error("ParagraphObj uses wrong type id");
  return editor;
}

TQuorileInplaceEditorAbstractBase* TParagraph::CreateInplaceEditor(std::u16string_view inplaceClass) {
  const std::u16string className =
      inplaceClass.empty() ? AGetDefStringProp(attr::ParInplace, {}) : std::u16string(inplaceClass);
  TQuorileInplaceEditorAbstractBase* editor = InplaceEditor();
  // An editor of the wanted class is kept with its state. InplaceClass() must return the
  // registered name, or each call would build a new editor.
  if (!editor || editor->InplaceClass() != className) {
    // The returned owner is dropped, which frees the old editor. This happens even if no class is
    // found for the new name.
    ParagraphObjDel(editor);
    const TQXInplaceEditorClass* found =
        RTFProps() ? RTFProps()->Enviroment().FindParEditor(className) : nullptr;
    if (!found) {
      ASetDel(attr::ParFlags, kHasInplaceEditor);
      return nullptr;
    }
    std::unique_ptr<TQuorileInplaceEditorAbstractBase> created = found->create(QXPAROBJ_INPLACEDITOR);
    editor = created.get();
    editor->name = Name();
    // The editor is not yet in the chain, so ParentPar() is still null here and it must use the
    // paragraph passed in.
    editor->InitializeFromPar(*this);
    ParagraphObjAdd(std::move(created));
    // Remembered so that a later call with an empty class name finds the same class.
    ASetStringProp(attr::ParInplace, className);
  }
  ASetAdd(attr::ParFlags, kHasInplaceEditor);
  return editor;
}

void TParagraph::SetInplaceEditorIProp(int id, uint32_t value, bool recursive) {
  for (TParagraph* par = this; par; par = recursive ? par->NextWithin(this) : nullptr) {
    // Looks up the object directly because InplaceEditor() would throw at one of the wrong class;
    // here such an object is skipped.
    if (auto* editor = As<TQuorileInplaceEditorAbstractBase>(par->ParagraphObjFind(QXPAROBJ_INPLACEDITOR)))
      editor->SetGUIProp(id, value);
  }
}

void TParagraph::HideInplaceEditors(bool hide) {
  // Stored as 1 or 0 in each editor of this paragraph and those below it; state.isHidden is not
  // touched here.
  SetInplaceEditorIProp(kInplaceHiddenProp, hide, true);
}

}  // namespace vexa
