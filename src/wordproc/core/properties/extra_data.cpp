#include "wordproc/core/properties/extra_data.h"

#include <algorithm>
#include <functional>
#include <limits>

#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

struct DataBlockHeader {
  uint32_t mark;
  uint32_t length;
};
constexpr uint32_t kDataBlockMark = 0x00304528;

constexpr std::u16string_view kStandardInfoNames[] = {u"Title",    u"Subject",  u"Author",    u"Keywords",
                                                      u"Operator", u"DocComm",  u"Generator", u"Manager",
                                                      u"Company",  u"Category", u"HLinkBase"};

size_t HashOfName(std::u16string_view name) {
  return std::hash<std::u16string>()(FoldAscii(name));
}

}  // namespace

void TQXRTFExtraDataItem::SetName(std::u16string_view name) {
  name_ = name;
  nameHash_ = HashOfName(name);
}

void TQXRTFExtraDataItem::SetData(TStream* source) {
  if (!source)
    data_.Clear();
  else if (source != &data_)
    data_.LoadFromStream(*source);
}

void TQXRTFExtraDataItem::Assign(const TQXRTFExtraDataItem& source) {
  if (&source == this) return;
  SetName(source.name_);
  text_ = source.text_;
  mode_ = source.mode_;
  options_ = source.options_;
  subType_ = source.subType_;
  data_.Clear();
  if (mode_ == qxxData) source.data_.SaveToStream(data_);
  data_.SetPosition(0);
}

void TQXRTFExtraDataItem::Clear() {
  text_.clear();
  data_.Clear();
}

std::u16string TQXRTFExtraDataItem::DisplayName() const {
  if (mode_ == qxxText && !text_.empty()) return name_ + u"= \"" + text_ + u'"';
  if (mode_ == qxxData && !data_.Bytes().empty())
    return name_ + u" (" + IntToStr16(std::ssize(data_.Bytes())) + u" Bytes)";
  return name_ + u" <empty>";
}

bool TQXRTFExtraDataItem::IsStandardRTFInfo() const {
  return std::ranges::any_of(kStandardInfoNames,
                             [this](std::u16string_view name) { return SameText(name, name_); });
}

void TQXRTFExtraDataItem::SaveToStream(TStream& stream) const {
  const std::string_view bytes = data_.Bytes();
  if (mode_ != qxxData || bytes.empty()) return;
  if (bytes.size() > std::numeric_limits<uint32_t>::max()) throw StreamError("Stream write error");
  const DataBlockHeader header{kDataBlockMark, static_cast<uint32_t>(bytes.size())};
  stream.WriteBuffer(&header, sizeof header);
  stream.WriteText(bytes);
}

void TQXRTFExtraDataItem::LoadFromStream(TStream& stream) {
  data_.Clear();
  DataBlockHeader header;
  if (stream.Read(&header, sizeof header) != sizeof header || header.mark != kDataBlockMark) return;
  if (header.length == 0 || header.length > stream.Size() - stream.Position()) return;
  data_.CopyFrom(stream, header.length);
  data_.SetPosition(0);
}

TQXRTFExtraDataItem* TQXRTFExtraDataCollection::Add(std::u16string_view name, TQXRTFExtraDataMode mode) {
  TQXRTFExtraDataItem* item = items_.emplace_back(std::make_unique<TQXRTFExtraDataItem>()).get();
  item->SetName(name);
  item->SetMode(mode);
  return item;
}

void TQXRTFExtraDataCollection::Delete(int index) {
  if (index >= 0 && index < Count()) items_.erase(items_.begin() + index);
}

void TQXRTFExtraDataCollection::ClearWithDocument() {
  std::erase_if(items_, [](const auto& item) {
    return !item->Options().HasAny({qxxDoNotClear, qxxDoNotRemoveOnClear});
  });
  for (const auto& item : items_)
    if (!item->Options().Has(qxxDoNotClear)) item->Clear();
}

// ---- What texts bring

TQXRTFExtraDataCollection::Value TQXRTFExtraDataCollection::ValueOf(const TQXRTFExtraDataItem& item) {
  return {item.Text(), std::string(item.Data().Bytes())};
}

TQXRTFExtraDataCollection::ChangeByText* TQXRTFExtraDataCollection::ChangeOf(
    const TQXRTFExtraDataItem& item) {
  const auto found = std::ranges::find_if(changes_, [&](const ChangeByText& change) {
    return change.nameHash == item.NameHash() && change.mode == item.Mode() &&
           SameText(change.name, item.Name());
  });
  return found == changes_.end() ? nullptr : &*found;
}

void TQXRTFExtraDataCollection::TextComes() {
  if (reading_++ > 0) return;
  for (const auto& item : items_) beforeReading_.emplace_back(item.get(), ValueOf(*item));
}

void TQXRTFExtraDataCollection::TextHasCome() {
  if (--reading_ > 0) return;
  const auto old = std::exchange(beforeReading_, {});
  for (const auto& item : items_) {
    const auto known =
        std::ranges::find(old, item.get(), &std::pair<const TQXRTFExtraDataItem*, Value>::first);
    Value now = ValueOf(*item);
    if (known != old.end() && known->second == now) continue;
    ChangeByText* change = ChangeOf(*item);
    if (!change) change = &changes_.emplace_back(item->Name(), item->NameHash(), item->Mode());
    // What a host has made of it meanwhile is its own value.
    if (known != old.end() && change->after != known->second) change->before = known->second;
    change->after = std::move(now);
  }
}

void TQXRTFExtraDataCollection::TextGoes() {
  if (locked_ || reading_ > 0) return;
  std::erase_if(items_, [&](const auto& item) {
    const ChangeByText* change = ChangeOf(*item);
    if (!change || ValueOf(*item) != change->after || item->Options().Has(qxxDoNotClear)) return false;
    if (!change->before) return true;
    item->SetText(change->before->text);
    TMemoryStream data(change->before->data);
    item->SetData(&data);
    return false;
  });
  changes_.clear();
}

void TQXRTFExtraDataCollection::Assign(const TQXRTFExtraDataCollection& source) {
  if (&source == this) return;
  Clear();
  for (const auto& item : source.items_) Add()->Assign(*item);
}

TQXRTFExtraDataItem* TQXRTFExtraDataCollection::Find(std::u16string_view name,
                                                     TQXRTFExtraDataMode mode) const {
  const size_t hash = HashOfName(name);
  for (const auto& item : items_)
    if (item->NameHash() == hash && item->Mode() == mode && SameText(item->Name(), name)) return item.get();
  return nullptr;
}

TQXRTFExtraDataItem* TQXRTFExtraDataCollection::FindVar(std::u16string_view name, bool prefix) const {
  for (const auto& item : items_)
    if (prefix ? StartsWithText(item->Name(), name) : SameText(item->Name(), name)) return item.get();
  return nullptr;
}

TQXRTFExtraDataItem* TQXRTFExtraDataCollection::GetVarItem(std::u16string_view name) {
  TQXRTFExtraDataItem* item = FindVar(name);
  return item ? item : Add(name);
}

std::u16string TQXRTFExtraDataCollection::GetString(std::u16string_view name) const {
  const TQXRTFExtraDataItem* item = Find(name, qxxText);
  return item ? item->Text() : std::u16string();
}

void TQXRTFExtraDataCollection::SetString(std::u16string_view name, std::u16string_view value) {
  if (!value.empty() || Find(name, qxxText)) AddString(name, value);
}

void TQXRTFExtraDataCollection::AddString(std::u16string_view name, std::u16string_view value, bool append) {
  TQXRTFExtraDataItem* item = Find(name, qxxText);
  if (!item) item = Add(name);
  // A value that the host sets is the host's, also when a text had brought the same.
  if (const ChangeByText* change = reading_ > 0 ? nullptr : ChangeOf(*item))
    changes_.erase(changes_.begin() + (change - changes_.data()));
  item->SetText(std::u16string(append ? item->Text() : u"").append(value));
}

TMemoryStream* TQXRTFExtraDataCollection::GetStream(std::u16string_view name) const {
  TQXRTFExtraDataItem* item = Find(name, qxxData);
  return item ? &item->Data() : nullptr;
}

TQXRTFExtraDataItem* TQXRTFExtraDataCollection::AddStreamItem(std::u16string_view name) {
  TQXRTFExtraDataItem* item = Find(name, qxxData);
  return item ? item : Add(name, qxxData);
}

}  // namespace vexa
