/*
 * Two interfaces hold a character record by value and translate between it and an index in the
 * attribute table of the props. The stored one remembers the index: a change marks it unknown, and
 * the next CharAttr looks it up. The owned one looks it up on each call, and gathers the values
 * that were set until Apply hands them to the callback, once no bracket or lock holds them back.
 */
#include "wordproc/core/interfaces/stored_attr.h"

#include <algorithm>

#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/record_attr.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {

namespace {

uint32_t InternedIndex(TQXRTFProps* props, const TQXCharAttr& ca) {
  return props ? props->Attributes().GetIndex(ca) : 0;
}

TQXCharAttr InternedRecord(const TQXRTFProps* props, uint32_t word) {
  return props ? props->Attributes().GetCharAttr(word) : TQXCharAttr{};
}

// The styles flip as a group: if one of them is on, all go off, otherwise all go on. With bold on
// and italic off, flipping both leaves both off. A style counts as on only when the mask has it
// too.
void FlipStyles(TQXCharAttr& ca, WrtStyle styles) {
  const bool anyOn = (ca.StylesOn() & ca.StyleMask()).HasAny(styles);
  if (!styles.Empty()) ca.DecideStyles(styles, anyOn ? WrtStyle{} : styles);
}

}  // namespace

// ---- Stored

TQXRTFProps* TQXStoredCharAttrInterface::RTFProps() const {
  return props_ || !document_ ? props_ : document_->RTFProps();
}

void TQXStoredCharAttrInterface::SetRTFProps(TQXRTFProps* props) {
  props_ = props;
  // An index means something only in its own table, so the record must be looked up again in the
  // new one.
  index_ = kUnknown;
}

uint32_t TQXStoredCharAttrInterface::LookUp() const {
  return index_ = InternedIndex(RTFProps(), ca_);
}

void TQXStoredCharAttrInterface::SetCharAttr(uint32_t word) {
  ca_ = InternedRecord(RTFProps(), word);
  // The index comes from the word, which saves a lookup. An empty record has index 0, whatever the
  // word said.
  index_ = ca_.Empty() ? 0 : vexa::CharAttrIndex(word);
}

std::optional<int> TQXStoredCharAttrInterface::GetIntValue(int code) const {
  return IsCharAttrCode(code) ? ca_.Get(code) : std::nullopt;
}

void TQXStoredCharAttrInterface::SetIntValue(int code, int value) {
  // Negative values pass, because DelIntValue arrives here with -1; an ignored code is therefore
  // not deleted either.
  if (!IsCharAttrCode(code) || value > UINT16_MAX || (ignored_ & TQXCharAttr::Bit(code)) != 0) return;
  if (ca_.GetDef(code, -1) == value) return;  // files repeat their settings, and the index stays known
  TQXCharAttrInterface::Put(ca_, code, value);
  index_ = kUnknown;
}

void TQXStoredCharAttrInterface::SetCharStyles(int mask, int on) {
  TQXCharAttrInterface::SetCharStyles(ca_, mask, on);
  index_ = kUnknown;
}

void TQXStoredCharAttrInterface::ToggleStyle(int style) {
  if (style < 0 || style > afsUserdefined) return;
  FlipStyles(ca_, {static_cast<TOneWrtStyle>(style)});
  index_ = kUnknown;
}

void TQXStoredCharAttrInterface::Clear() {
  if (defaultCA_ || ignored_ == 0) {
    ca_ = defaultCA_.value_or(TQXCharAttr{});
  } else {
    // With ignored_ at 5, codes 1 and 3 stay and the others go.
    for (int code = 1; code <= attr::kLastChar; ++code)
      if ((ignored_ & TQXCharAttr::Bit(code)) == 0) ca_.Remove(code);
  }
  index_ = ca_.Empty() ? 0 : kUnknown;
}

// ---- Owned

TQXRTFProps* TQXOwnedCharAttrInterface::RTFProps() const {
  return document_ ? document_->RTFProps() : nullptr;
}

uint32_t TQXOwnedCharAttrInterface::CharAttr() const {
  // No index is remembered, as SetCA replaces the record without a notice.
  return InternedIndex(RTFProps(), ca_);
}

void TQXOwnedCharAttrInterface::SetCharAttr(uint32_t word) {
  if (Frozen()) return;
  ca_ = InternedRecord(RTFProps(), word);
  Changed();
}

std::optional<int> TQXOwnedCharAttrInterface::GetIntValue(int code) const {
  return TQXCharAttrInterface::Get(ca_, code);
}

void TQXOwnedCharAttrInterface::SetIntValue(int code, int value) {
  if (Frozen() || !IsCharAttrCode(code)) return;
  // 70000 is stored as 65535 here, where the stored interface drops it.
  value = std::min(value, UINT16_MAX);
  TQXCharAttrInterface::Put(ca_, code, value);
  TQXCharAttrInterface::Put(unreported_, code, value);
  Changed();
  // Inside a bracket this returns at once, and the value waits for the outermost EndUpdate.
  Apply();
}

void TQXOwnedCharAttrInterface::SetCharStyles(int mask, int on) {
  if (Frozen()) return;
  TQXCharAttrInterface::SetCharStyles(ca_, mask, on);
  Changed();
}

void TQXOwnedCharAttrInterface::Clear() {
  if (Frozen()) return;
  firstAdd_ = true;
  ca_ = unreported_ = {};
  Changed();
}

bool TQXOwnedCharAttrInterface::EndUpdate() {
  if (updates_ < 1 || --updates_ > 0) return false;
  Apply();
  return true;
}

void TQXOwnedCharAttrInterface::Apply() {
  if (Frozen() || updates_ > 0 || unreported_.Empty()) return;
  // Emptied before the call, so that a callback that sets values on the sender does not get the
  // old ones again.
  const TQXCharAttr changed = std::exchange(unreported_, {});
  if (onApply_) onApply_(*this, changed);
}

void TQXOwnedCharAttrInterface::ToggleCharstyle(WrtStyle styles) {
  if (Frozen()) return;
  FlipStyles(ca_, styles);
  Changed();
}

void TQXOwnedCharAttrInterface::Add(const TQXCharAttr& ca) {
  if (Frozen()) return;
  // The first record is taken whole, and later ones only remove. After 10 and 12 for a code it is
  // gone, and another 10 does not bring it back.
  if (std::exchange(firstAdd_, false)) ca_ = ca;
  for (int code = 1; code <= attr::kLastChar; ++code)
    if (ca.Has(code) && ca.Get(code) != ca_.Get(code)) ca_.Remove(code);
}

}  // namespace vexa
