/*
 * Searches and edits lists of text objects, where one entry may hold both halves of a pair, and
 * splits the names of in-place editors. Access by index to text objects passes one range check
 * that throws, and the forward searches share one helper. The text objects are held as plain
 * pointers, so an entry must be removed before its object dies. Entries may be null, and the
 * searches by name, source and tag skip those.
 */
#include "wordproc/core/textobjects/object_lists.h"

#include <algorithm>

#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"
#include "wordproc/core/paragraph/paragraph_object.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

using ListItem = TQXTextObjListItem;

// Goes from the front, so the first of several matches wins.
template <class Test>
int FirstItemIndex(const std::vector<ListItem>& items, Test test) {
  const auto found = std::ranges::find_if(items, test);
  return found == items.end() ? -1 : static_cast<int>(found - items.begin());
}

}  // namespace

size_t TQXTextObjList::Checked(int index) const {
  // Tested while still signed, since a negative index would turn into a huge size_t.
  if (index < 0 || index >= Count())
    throw Error("Index value " + IntToStr(index) + " for this TQXTextObjList is incorrect");
  return index;
}

void TQXTextObjList::Delete(int index) {
  items_.erase(items_.begin() + Checked(index));
}

// On an empty list it does nothing and returns false, just as after removing the last entry.
bool TQXTextObjList::DeleteLast() {
  if (!items_.empty()) items_.pop_back();
  return !items_.empty();
}

std::u16string TQXTextObjList::GetAName(int index) const {
  return GetAItem(index) ? GetAItem(index)->Name() : std::u16string();
}

void TQXTextObjList::SetAName(int index, std::u16string_view name) {
  // Both lookups check the index before any name is written. A missing half is skipped.
  for (TQXTextObj* half : {GetAItem(index), GetAClosing(index)})
    if (half) half->SetName(name);
}

std::u16string TQXTextObjList::GetASource(int index) const {
  return GetAItem(index) ? GetAItem(index)->Source() : std::u16string();
}

void TQXTextObjList::SetASource(int index, std::u16string_view source) {
  for (TQXTextObj* half : {GetAItem(index), GetAClosing(index)})
    if (half) half->SetSource(source);
}

int TQXTextObjList::IndexOf(const TQXTextObj* object) const {
  // Looking for null finds the first entry without a single object.
  return FirstItemIndex(items_, [&](const ListItem& item) { return item.single == object; });
}

int TQXTextObjList::IndexOfClosing(const TQXTextObj* object) const {
  return FirstItemIndex(items_, [&](const ListItem& item) { return item.closing == object; });
}

int TQXTextObjList::IndexOfName(std::u16string_view name) const {
  return FirstItemIndex(items_,
                        [&](const ListItem& item) { return item.single && item.single->NameIs(name); });
}

int TQXTextObjList::IndexOfSource(std::u16string_view source, bool startWith) const {
  return FirstItemIndex(items_, [&](const ListItem& item) {
    if (!item.single) return false;
    return startWith ? StartsWithText(item.single->Source(), source)
                     : SameText(item.single->Source(), source);
  });
}

// Compares the tag of the object itself, not the one stored in the entry.
int TQXTextObjList::IndexOfTag(int objectTag) const {
  return FirstItemIndex(items_,
                        [&](const ListItem& item) { return item.single && item.single->Tag() == objectTag; });
}

int TQXTextObjList::IndexOfTagBackwards(int objectTag) const {
  int index = Count() - 1;
  while (index >= 0 && !(items_[index].single && items_[index].single->Tag() == objectTag)) --index;
  // The loop runs down to -1 when nothing matches, which is the answer for that.
  return index;
}

void TQXTextObjList::AssignTo(TStringList& dest) const {
  dest.Clear();
  // A null entry still adds a line, with an empty name.
  for (int i = 0; i < Count(); ++i) dest.Add(GetAName(i), GetAItem(i));
}

std::u16string TQXInplaceEditorListItem::Name() const {
  return editor ? editor->name : std::u16string();
}

TQXInplaceEditorListItem& TQXInplaceEditorList::Add() {
  // Each item has its own allocation, so the returned reference survives later additions, until
  // Clear.
  return *items_.emplace_back(std::make_unique<TQXInplaceEditorListItem>());
}

std::u16string TQXInplaceEditorList::FirstNamePart(int index) const {
  const std::u16string name = GetAItem(index).Name();
  // Without a dot the whole name is returned. "memo.page.x" gives "memo" here and "page.x" below.
  return name.substr(0, name.find(u'.'));
}

std::u16string TQXInplaceEditorList::SecondNamePart(int index) const {
  const std::u16string name = GetAItem(index).Name();
  const size_t dot = name.find(u'.');
  return dot == name.npos ? std::u16string() : name.substr(dot + 1);
}

}  // namespace vexa
