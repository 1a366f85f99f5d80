#include "wordproc/core/document/bookmark_names.h"

#include "platform/runtime/numbers.h"
#include "wordproc/core/document/bookmark_references.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

template <class Visit>
void ForObjectsOf(const TParagraph& root, Visit visit) {
  for (const TParagraph* par = &root; par; par = par->NextWithin(&root))
    for (int slot = 1; slot <= par->ObjectSlotCount(); ++slot)
      if (TQXTextObj* object = par->GetQXTextObj(slot)) visit(*object);
}

bool IsBookmark(const TQXTextObj& object) {
  return object.ObjType() == qxobjBookmark && !object.Name().empty();
}

}  // namespace

void BookmarkNames::Note(const TQXTextObj& bookmark) {
  Goes(bookmark);
  ++names_[bookmarks_[&bookmark] = KeyOfBookmark(bookmark.Name())];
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
  NewNameEnds newNames;
  ForNewObjects([&](const TQXTextObj& object) {
    if (IsBookmark(object)) newNames.try_emplace(KeyOfBookmark(object.Name()));
  });
  if (newNames.empty()) return;

  BookmarkNames& known = document_.bookmarkNames;
  if (known.collectedAfter_ != changesBefore_) CollectOthers(known);
  bool anyTaken = false;
  for (auto& [key, name] : newNames) {
    if (!known.names_.contains(key)) continue;
    int& number = known.lastNumbers_.try_emplace(key, 1).first->second;
    do {
      name = u"_" + IntToStr16(++number);
    } while (known.names_.contains(key + name) || newNames.contains(key + name));
    anyTaken = true;
  }
  if (anyTaken)
    ForNewObjects([&](TQXTextObj& object) {
      const std::u16string& name = object.Name();
      if (object.ObjType() == qxobjBookmark)
        object.SetName(WithNewName(name, 0, name.size(), newNames));
      else
        FollowNewName(object, newNames);
    });
  ForNewObjects([&](const TQXTextObj& object) {
    if (IsBookmark(object) && !object.IsEndTag()) known.Note(object);
  });
  known.collectedAfter_ = known.changes_;
}

}  // namespace vexa
