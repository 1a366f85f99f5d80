#include "wordproc/core/document/bookmark_names.h"

#include <algorithm>

#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/textobjects/field_around_result.h"

namespace vexa {
namespace {

std::u16string KeyOf(std::u16string_view name) {
  std::u16string key = FoldAscii(name);
  std::ranges::replace(key, u' ', u'_');
  return key;
}

template <class Visit>
void ForObjectsOf(const TParagraph& root, Visit visit) {
  for (const TParagraph* par = &root; par; par = par->NextWithin(&root))
    for (int slot = 1; slot <= par->ObjectSlotCount(); ++slot)
      if (TQXTextObj* object = par->GetQXTextObj(slot)) visit(*object);
}

bool IsBookmark(const TQXTextObj& object) {
  return object.ObjType() == qxobjBookmark && !object.Name().empty();
}

// A field that shows something of a bookmark: REF total \h
bool NamesBookmark(const TQXTextObj& object) {
  constexpr std::u16string_view kNames[] = {u"REF", u"NOTEREF", u"PAGEREF"};
  const bool isField = object.ObjType() == qxobjTextObject || IsFieldAroundResult(object);
  return isField && std::ranges::find(kNames, object.Name()) != std::end(kNames);
}

}  // namespace

void BookmarkNames::Note(const TQXTextObj& bookmark) {
  Goes(bookmark);
  ++names_[bookmarks_[&bookmark] = KeyOf(bookmark.Name())];
}

void BookmarkNames::Goes(const TQXTextObj& bookmark) {
  const auto noted = bookmarks_.find(&bookmark);
  if (noted == bookmarks_.end()) return;
  if (const auto name = names_.find(noted->second); --name->second == 0) names_.erase(name);
  bookmarks_.erase(noted);
}

ArrivingNames::ArrivingNames(TQXRTFDataCollectionBase& document)
    : document_(document),
      lastBlockID_(document.Count() > 0 ? document.Blocks().back()->ID() : 0),
      changesBefore_(document.bookmarkNames.changes_) {}

bool ArrivingNames::IsNew(const TQXRTFDataBlock& block) const {
  return block.ID() > lastBlockID_ && block.Kind() != qxIsBody && block.Kind() != qxIsLoadedBody;
}

template <class Visit>
void ArrivingNames::ForNewObjects(Visit visit) const {
  for (const TParagraph* par = first_; par; par = par == last_ ? nullptr : par->NextPar())
    ForObjectsOf(*par, visit);
  for (size_t index = document_.Blocks().size();
       index-- > 0 && document_.Blocks()[index]->ID() > lastBlockID_;)
    if (const TQXRTFDataBlock& block = *document_.Blocks()[index]; IsNew(block))
      for (const TParagraph* par = block._FirstPar(); par; par = par->NextPar()) ForObjectsOf(*par, visit);
}

void ArrivingNames::CollectOthers(BookmarkNames& names) const {
  names.names_.clear();
  names.bookmarks_.clear();
  const auto note = [&](const TQXTextObj& object) {  // a paragraph may still hold one that is no longer in it
    if (IsBookmark(object) && !object.IsEndTag() && object.ParentPosInPar() >= 0) names.Note(object);
  };
  for (const auto& block : document_.Blocks()) {
    if (IsNew(*block)) continue;
    for (const TParagraph* par = block->_FirstPar(); par; par = par->Next()) {
      if (par == first_ && !(par = last_->NextAfter())) break;
      for (int slot = 1; slot <= par->ObjectSlotCount(); ++slot)
        if (const TQXTextObj* object = par->GetQXTextObj(slot)) note(*object);
    }
  }
}

void ArrivingNames::Settle(TParagraph* first, const TParagraph* last) {
  first_ = first;
  last_ = last;
  std::unordered_map<std::u16string, std::u16string> newNames;  // by the old ones
  ForNewObjects([&](const TQXTextObj& object) {
    if (IsBookmark(object)) newNames.try_emplace(KeyOf(object.Name()));
  });
  if (newNames.empty()) return;

  BookmarkNames& known = document_.bookmarkNames;
  if (known.known_ != changesBefore_) CollectOthers(known);
  bool anyTaken = false;
  for (auto& [key, name] : newNames) {
    if (!known.names_.contains(key)) continue;
    int& number = known.lastNumbers_.try_emplace(key, 1).first->second;
    do {
      name = u"_" + IntToStr16(++number);
    } while (known.names_.contains(key + name) || newNames.contains(key + name));
    anyTaken = true;
  }
  // What stands before the name or behind it stays.
  const auto renamed = [&](std::u16string text, size_t start, size_t end) {
    const auto found = newNames.find(KeyOf(TrimRight(std::u16string_view(text).substr(start, end - start))));
    if (found != newNames.end()) text.insert(start + found->first.size(), found->second);
    return text;
  };
  if (anyTaken)
    ForNewObjects([&](TQXTextObj& object) {
      const std::u16string& name = object.Name();
      const std::u16string& link = object.StoredSource();
      if (object.ObjType() == qxobjBookmark)
        object.SetName(renamed(name, 0, name.size()));
      else if (object.ObjType() == qxobjReference)  // "total \h"
        object.SetName(renamed(name, 0, std::min(name.find(u'\\'), name.size())));
      else if (NamesBookmark(object))
        object.SetSource(renamed(link, 0, std::min(link.find(u'\\'), link.size())));
      else if (object.ObjType() == qxobjHyperlink && !link.empty())
        object.SetSource(renamed(link, link.starts_with(u'#'), link.size()));
    });
  ForNewObjects([&](const TQXTextObj& object) {
    if (IsBookmark(object) && !object.IsEndTag()) known.Note(object);
  });
  known.known_ = known.changes_;
}

}  // namespace vexa
