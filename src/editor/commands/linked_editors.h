// Editors that belong together, such as a text and the boxes for its header and footer. Their owner hears of
// all of them in one event, and an editor that is destroyed takes its links along.
#pragma once

#include <functional>
#include <string>

#include "platform/runtime/collection.h"
#include "wordproc/core/basics/edit_options.h"

namespace vexa {

class TQXCustomRtfEdit;

class TQXEditBoxLink : public TCollectionItem {
 public:
  TQXEditBoxLink() = default;
  TQXEditBoxLink(const TQXEditBoxLink&) = delete;
  TQXEditBoxLink& operator=(const TQXEditBoxLink&) = delete;
  ~TQXEditBoxLink() override { SetEditBox(nullptr); }
  const ClassInfo& Class() const override { return kClass; }
  static const ClassInfo kClass;

  void Assign(const TPersistent* source) override;  // from another link, only its editor
  TQXCustomRtfEdit* EditBox() const { return editBox_; }
  void SetEditBox(TQXCustomRtfEdit* editor);

  std::u16string name;
  int tag = 0;

 private:
  friend class EditorCommands;
  TQXCustomRtfEdit* editBox_ = nullptr;
};

class TQXEditBoxLinkCollection : public TCollection {
 public:
  explicit TQXEditBoxLinkCollection(TPersistent* owner)
      : TCollection(TQXEditBoxLink::kClass), owner_(owner) {}

  TQXEditBoxLink* Add() override { return static_cast<TQXEditBoxLink*>(TCollection::Add()); }
  TQXEditBoxLink* Items(int index) const { return static_cast<TQXEditBoxLink*>(Item(index)); }
  void SetItems(int index, const TQXEditBoxLink& link) { Items(index)->Assign(&link); }
  void Remove(const TQXCustomRtfEdit* editor);  // every link to it
  TQXCustomRtfEdit* FirstEditBox() const;
  void ReformatAll(bool initializeAll, bool repaint);
  void DoUpdateState(TQXCustomRtfEdit& editor, TQXEditBoxLinkMsg state);

  std::function<void(TPersistent* owner, TQXCustomRtfEdit& editor, TQXEditBoxLinkMsg state)> OnOnUpdateState;

 private:
  TPersistent* owner_;
};

}  // namespace vexa
