/*
 * Turns attribute records into indexes and back. GetIndex tries the last answer, then the hash
 * index, and only then appends a record. The hash index merely mirrors the entries: whatever
 * alters or drops entries goes through EntriesChanged, which marks it stale, and the next lookup
 * that needs it rebuilds it. The static functions at the end combine two records without touching
 * the table.
 */
#include "wordproc/core/attributes/attr_cache.h"

#include <bit>
#include <string_view>

#include "platform/runtime/error.h"

namespace vexa {

size_t TQXAttrCache::Hash::operator()(const TQXCharAttr& record) const {
  // The hash runs over the raw bytes, so padding would give equal records different hashes.
  static_assert(std::has_unique_object_representations_v<TQXCharAttr>);
  return std::hash<std::string_view>()({reinterpret_cast<const char*>(&record), sizeof record});
}

void TQXAttrCache::Clear() {
  entries_.assign(1, {});
  kept_ = 0;
  EntriesChanged();
}

void TQXAttrCache::ForgetRead() {
  // Entries 0 to kept_ stay. With kept_ 5 and nine entries, 6 to 8 go.
  if (entries_.size() <= kept_ + 1) return;
  entries_.resize(kept_ + 1);
  EntriesChanged();
}

uint32_t TQXAttrCache::GetIndex(const TQXCharAttr& record) {
  if (record.Empty()) return 0;
  // Needs no hash index and so works while that is stale. last_ is 0 after a change, and entry 0
  // never equals a record that is not empty.
  if (entries_[last_] == record) return Answer(last_);
  if (indexStale_) Reindex();
  if (const auto found = indexOf_.find(record); found != indexOf_.end()) return Answer(found->second);
  // The size is the next index, and the mask itself is the highest that fits into a word.
  if (entries_.size() > kCharAttrIndexMask) throw Error("Too many different character attributes");
  entries_.push_back(record);
  indexOf_.emplace(entries_.back(), static_cast<uint32_t>(entries_.size() - 1));
  return Answer(static_cast<uint32_t>(entries_.size() - 1));
}

uint32_t TQXAttrCache::GetNewIndex(uint32_t word, int code, int value) {
  if (!IsCharAttrCode(code)) return word;
  TQXCharAttr record = GetCharAttr(word);
  if (value >= 0)
    record.Set(code, value);
  else
    record.Remove(code);
  return WithCharAttrIndex(word, GetIndex(record));
}

void TQXAttrCache::OverrideCharAttr(uint32_t word, const TQXCharAttr& record) {
  // Entry 0 must stay empty, for index 0 means no attributes.
  if (CharAttrIndex(word) == 0 || !IsValidIndex(word)) return;
  entries_[CharAttrIndex(word)] = record;
  EntriesChanged();
}

// The visitor works on a copy, for it may add records itself.
void TQXAttrCache::EnumCharAttr(const std::function<void(int index, TQXCharAttr& record)>& visit) {
  if (!visit) return;
  // The count is taken once, so records that the visitor adds are not visited.
  for (int index = 1, count = CharAttrCount(); index < count; ++index) {
    TQXCharAttr record = GetCharAttr(index);
    visit(index, record);
    if (record != GetCharAttr(index)) OverrideCharAttr(index, record);
  }
}

void TQXAttrCache::EntriesChanged() {
  // After a cut last_ could point behind the end of the table.
  last_ = 0;
  indexStale_ = true;
  ++generation_;
}

void TQXAttrCache::Reindex() {
  indexOf_.clear();
  // An override can make two entries equal; emplace then keeps the lower index.
  for (uint32_t index = 1; index < entries_.size(); ++index) indexOf_.emplace(entries_[index], index);
  indexStale_ = false;
}

TQXCharAttr TQXAttrCache::MergeCharAttr(const TQXCharAttr& base, const TQXCharAttr& source) {
  constexpr unsigned kStyleCodes =
      TQXCharAttr::Bit(attr::CharStyleMask) | TQXCharAttr::Bit(attr::CharStyleON);
  TQXCharAttr merged = base;
  // Each round handles the lowest bit left and clears it; bit 0 stands for code 1.
  for (unsigned codes = source.Mask & ~kStyleCodes; codes != 0; codes &= codes - 1) {
    const int code = std::countr_zero(codes) + 1;
    merged.Set(code, source.Value(code));
  }
  // Either of the two codes alone switches its styles on.
  const WrtStyle mask = source.StyleMask().Empty() ? source.StylesOn() : source.StyleMask();
  if (!mask.Empty()) merged.DecideStyles(mask, source.Has(attr::CharStyleON) ? source.StylesOn() : mask);
  return merged;
}

void TQXAttrCache::RemoveDifferentProps(TQXCharAttr& record, const TQXCharAttr& other) {
  for (int code = 1; code <= attr::kLastChar; ++code)
    if (code != attr::CharStyleMask && code != attr::CharStyleON && record.Value(code) != other.Value(code))
      record.Remove(code);
  uint16_t& mask = record.Values[attr::CharStyleMask - 1];
  uint16_t& on = record.Values[attr::CharStyleON - 1];
  // A style survives if both records decide it, and in the same way. Mask 7 with 3 on, against
  // mask 6 with 2 on, leaves mask 6 with 2 on.
  mask &= other.Value(attr::CharStyleMask) & ~(on ^ other.Value(attr::CharStyleON));
  on &= mask;
}

void TQXAttrCache::RemoveDifferentProps(TQXCharAttr& record, uint32_t word) const {
  // An index beyond the table must stop here too, as GetCharAttr would answer with the empty
  // record.
  if (CharAttrIndex(word) != 0 && IsValidIndex(word)) RemoveDifferentProps(record, GetCharAttr(word));
}

}  // namespace vexa
