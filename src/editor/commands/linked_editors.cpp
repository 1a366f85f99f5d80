/*
 * Ties editors to the collections that list them. A link points to its editor and the editor keeps
 * the link in links_; SetEditBox changes both sides together, and the destructors rely on that.
 * News from an editor travels through links_ to the collections and from there to the owner's
 * handler.
 */
#include "editor/commands/linked_editors.h"

#include <algorithm>

#include "editor/editor.h"

namespace vexa {

const ClassInfo TQXEditBoxLink::kClass{
    "TQXEditBoxLink", []() -> std::unique_ptr<TObject> { return std::make_unique<TQXEditBoxLink>(); }};

void TQXEditBoxLink::Assign(const TPersistent* source) {
  const auto* link = dynamic_cast<const TQXEditBoxLink*>(source);
  link ? SetEditBox(link->editBox_) : TCollectionItem::Assign(source);
}

void TQXEditBoxLink::SetEditBox(TQXCustomRtfEdit* editor) {
  if (editBox_) std::erase(editBox_->links_, this);
  editBox_ = editor;
  if (editBox_) editBox_->links_.push_back(this);
}

void TQXEditBoxLinkCollection::Remove(const TQXCustomRtfEdit* editor) {
  // Counts down, because Delete moves the later links forward.
  for (int index = Count(); index-- > 0;)
    if (Items(index)->EditBox() == editor) Delete(index);
}

TQXCustomRtfEdit* TQXEditBoxLinkCollection::FirstEditBox() const {
  for (int index = 0; index < Count(); ++index)
    if (TQXCustomRtfEdit* editor = Items(index)->EditBox()) return editor;
  return nullptr;
}

void TQXEditBoxLinkCollection::ReformatAll(bool initializeAll, bool repaint) {
  for (int index = 0; index < Count(); ++index)
    if (TQXCustomRtfEdit* editor = Items(index)->EditBox())
      editor->ReformatAll({.initializeAll = initializeAll}, repaint);
}

void TQXEditBoxLinkCollection::DoUpdateState(TQXCustomRtfEdit& editor, TQXEditBoxLinkMsg state) {
  if (OnOnUpdateState) OnOnUpdateState(owner_, editor, state);
}

// A handler may add and remove links, so this loop counts.
void EditorCommands::DoUpdateState(TQXEditBoxLinkMsg state) {
  for (size_t i = 0; i < links_.size(); ++i) {
    auto* collection = As<TQXEditBoxLinkCollection>(links_[i]->Collection());
    // Two links of one collection may name this editor. Only the first of them passes the message
    // on, so the owner hears it once.
    const bool isTold =
        std::ranges::find(links_, collection, &TQXEditBoxLink::Collection) < links_.begin() + i;
    if (collection && !isTold) collection->DoUpdateState(Self(), state);
  }
}

EditorCommands::~EditorCommands() {
  // All pointers are cleared first. Otherwise the destructor of a deleted link would erase it from
  // links_ while the second loop runs over that list.
  for (TQXEditBoxLink* link : links_) link->editBox_ = nullptr;
  for (TQXEditBoxLink* link : links_)
    if (link->Collection()) link->Collection()->Delete(link->Index());
}

}  // namespace vexa
