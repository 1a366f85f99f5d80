// Attribute interfaces that hold their record themselves.
#pragma once

#include <functional>

#include "platform/runtime/restored.h"
#include "wordproc/core/attributes/char_attr.h"
#include "wordproc/core/interfaces/attr_interface.h"

namespace vexa {

// The scratch record of readers, writers and the painter: set values and ask for the index in the attribute
// table, or load an index and read its values. Making one allocates nothing, and the index is looked up only
// after a change.
class TQXStoredCharAttrInterface final : public TQXAbstractCharAttrInterface {
 public:
  explicit TQXStoredCharAttrInterface(TQXRTFProps* props) : props_(props) {}
  explicit TQXStoredCharAttrInterface(const TQXRTFDataCollectionBase* document) : document_(document) {}

  TQXRTFProps* RTFProps() const override;
  void SetRTFProps(TQXRTFProps* props);  // before those of the document
  uint32_t CharAttr() const override { return index_ != kUnknown ? index_ : LookUp(); }
  void SetCharAttr(uint32_t word) override;
  void SetKnownCharAttr(uint32_t index) { index_ = index; }  // the caller vouches that it is the record's
  const TQXCharAttr& CA() const { return ca_; }
  void SetCA(const TQXCharAttr& ca) {
    ca_ = ca;
    index_ = kUnknown;
  }

  std::optional<int> GetIntValue(int code) const override;
  void SetIntValue(int code, int value) override;  // values beyond 16 bits are ignored
  void DelIntValue(int code) override { SetIntValue(code, -1); }
  void SetCharStyles(int mask, int on) override;
  void ToggleStyle(int style) override;
  using TQXAbstractCharAttrInterface::Clear;
  void Clear() override;

  // Codes, as bit code - 1, that setters leave alone and Clear keeps.
  int IgnoredAttr() const { return ignored_; }
  void SetIgnoredAttr(int codes) { ignored_ = codes; }
  // What Clear loads in place of nothing.
  const std::optional<TQXCharAttr>& DefaultCA() const { return defaultCA_; }
  void SetDefaultCA(std::optional<TQXCharAttr> ca) { defaultCA_ = ca; }

 private:
  static constexpr uint32_t kUnknown = 0xFFFFFFFF;
  uint32_t LookUp() const;

  const TQXRTFDataCollectionBase* document_ = nullptr;
  TQXRTFProps* props_ = nullptr;
  TQXCharAttr ca_{};
  mutable uint32_t index_ = 0;
  int ignored_ = 0;
  std::optional<TQXCharAttr> defaultCA_;
};

// The document's attributes for typing and for plain text, and the finder's filter. It reports the values
// that were set, once for a bracket; deletions and styles are not reported.
class TQXOwnedCharAttrInterface final : public TQXAbstractCharAttrInterface {
 public:
  using ApplyEvent = std::function<void(TQXOwnedCharAttrInterface& sender, const TQXCharAttr& changed)>;
  explicit TQXOwnedCharAttrInterface(const TQXRTFDataCollectionBase* document, ApplyEvent onApply = nullptr)
      : document_(document), onApply_(std::move(onApply)) {}

  TQXRTFProps* RTFProps() const override;
  uint32_t CharAttr() const override;
  void SetCharAttr(uint32_t word) override;
  const TQXCharAttr& CA() const { return ca_; }
  void SetCA(const TQXCharAttr& ca) { ca_ = ca; }  // without a report, and even while changes are locked

  std::optional<int> GetIntValue(int code) const override;
  void SetIntValue(int code, int value) override;
  void DelIntValue(int code) override { SetIntValue(code, -1); }
  void SetCharStyles(int mask, int on) override;
  using TQXAbstractCharAttrInterface::Clear;
  void Clear() override;
  void BeginUpdate() override { ++updates_; }
  bool EndUpdate() override;

  void ToggleCharstyle(WrtStyle styles);
  // Keeps what the records since Clear do not contradict each other in.
  void Add(const TQXCharAttr& ca);
  void LockChanging() { ++changeLocks_; }  // every change is ignored
  void UnlockChanging() { --changeLocks_; }
  void Reload(const TQXAbstractCharAttrStore& store) {  // as AttrLoad, even while changes are locked
    const Restored unlocked(changeLocks_, 0);
    AttrLoad(store);
  }
  bool Frozen() const { return changeLocks_ > 0; }
  void Apply();

  std::function<void()> OnChanged;  // after each change, also of styles; SetCA is none

 private:
  void Changed() const {
    if (OnChanged) OnChanged();
  }

  const TQXRTFDataCollectionBase* document_;
  ApplyEvent onApply_;
  TQXCharAttr ca_{};
  TQXCharAttr unreported_{};
  bool firstAdd_ = true;
  int updates_ = 0;
  int changeLocks_ = 0;
};

}  // namespace vexa
