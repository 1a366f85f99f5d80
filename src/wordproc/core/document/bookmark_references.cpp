#include "wordproc/core/document/bookmark_references.h"

#include <algorithm>

#include "platform/runtime/blanks.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/known_fields.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/textobjects/field_around_result.h"

namespace vexa {
namespace {

// A field that shows something of a bookmark: REF total \h
bool NamesBookmark(const TQXTextObj& object) {
  const bool isField = object.ObjType() == qxobjTextObject || IsFieldAroundResult(object);
  return isField && HasTrait(object.Name(), FieldTrait::NamesBookmark);
}

}  // namespace

std::u16string KeyOfBookmark(std::u16string_view name) {
  std::u16string key = FoldAscii(name);
  std::ranges::replace(key, u' ', u'_');
  return key;
}

std::u16string WithNewName(std::u16string text, size_t start, size_t end, const NewNameEnds& ends) {
  const auto found =
      ends.find(KeyOfBookmark(TrimRight(std::u16string_view(text).substr(start, end - start))));
  if (found != ends.end()) text.insert(start + found->first.size(), found->second);
  return text;
}

void FollowNewName(TQXTextObj& object, const NewNameEnds& ends) {
  const std::u16string& name = object.Name();
  const std::u16string& link = object.StoredSource();
  if (object.ObjType() == qxobjReference)  // "total \h"
    object.SetName(WithNewName(name, 0, std::min(name.find(u'\\'), name.size()), ends));
  else if (NamesBookmark(object))
    object.SetSource(WithNewName(link, 0, std::min(link.find(u'\\'), link.size()), ends));
  else if (object.ObjType() == qxobjHyperlink && !link.empty())
    object.SetSource(WithNewName(link, link.starts_with(u'#'), link.size(), ends));
}

void FollowNewNames(TParagraph& first, int lastBlockID, const NewNameEnds& ends) {
  if (std::ranges::all_of(ends, [](const auto& name) { return name.second.empty(); })) return;
  const auto follow = [&](TParagraph* par) {
    for (; par; par = par->Next())
      for (int slot = 1; slot <= par->ObjectSlotCount(); ++slot)
        if (TQXTextObj* object = par->GetQXTextObj(slot)) FollowNewName(*object, ends);
  };
  follow(&first);
  const auto& blocks = first.Document()->Blocks();
  for (size_t index = blocks.size(); index-- > 0 && blocks[index]->ID() > lastBlockID;)
    if (blocks[index].get() != first.RTFData()) follow(blocks[index]->_FirstPar());
}

}  // namespace vexa
