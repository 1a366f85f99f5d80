#include "platform/runtime/collection.h"

#include <algorithm>

namespace vexa {

const ClassInfo TCollectionItem::kClass{
    "TCollectionItem", []() -> std::unique_ptr<TObject> { return std::make_unique<TCollectionItem>(); }};
const ClassInfo TCollection::kClass{"TCollection"};

const ClassInfo& TCollectionItem::Class() const {
  return kClass;
}
const ClassInfo& TCollection::Class() const {
  return kClass;
}

int TCollectionItem::Index() const {
  if (!collection_) return -1;
  const auto& items = collection_->items_;
  auto found =
      std::find_if(items.begin(), items.end(), [this](const auto& item) { return item.get() == this; });
  return found == items.end() ? -1 : static_cast<int>(found - items.begin());
}

std::u16string TCollectionItem::DisplayName() const {
  std::string_view name = Class().name;
  return {name.begin(), name.end()};
}

TCollectionItem* TCollection::Add() {
  return Insert(Count());
}

TCollectionItem* TCollection::Insert(int index) {
  if (index < 0 || index > Count()) throw Error("List index out of bounds (" + std::to_string(index) + ")");
  std::unique_ptr<TObject> made = itemClass_.create ? itemClass_.create() : nullptr;
  auto* item = As<TCollectionItem>(made.get());
  if (!item) throw Error(std::string("A collection cannot hold a ") + itemClass_.name);
  made.release();
  items_.emplace(items_.begin() + index, item);
  item->collection_ = this;
  return item;
}

void TCollection::Delete(int index) {
  // The item goes after it left the list, so that its end may look at the collection.
  std::unique_ptr<TCollectionItem> item = std::move(items_.at(static_cast<size_t>(index)));
  items_.erase(items_.begin() + index);
}

void TCollection::Clear() {
  if (items_.empty()) return;
  auto items = std::move(items_);
  items_.clear();
  items.clear();
}

void TCollection::Assign(const TPersistent* source) {
  auto* other = dynamic_cast<const TCollection*>(source);
  if (!other) return TPersistent::Assign(source);
  if (other == this) return;
  Clear();
  for (const auto& item : other->items_) Add()->Assign(item.get());
}

}  // namespace vexa
