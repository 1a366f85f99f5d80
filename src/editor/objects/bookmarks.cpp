// Bookmarks.
#include "editor/editor.h"
#include "editor/objects/editor_change.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"

namespace vexa {

namespace {

TQXCodeLocateOptions ByName(bool globalSearch) {
  return globalSearch ? TQXCodeLocateOptions{qxCompareName, qxGlobalSearch}
                      : TQXCodeLocateOptions{qxCompareName};
}

// Puts the number in place of "%d", "%4d" and their like.
std::u16string WithNumber(std::u16string_view format, int number) {
  std::u16string name(format);
  const size_t start = name.find(u'%');
  const size_t end = start == name.npos ? start : name.find_first_of(u"dDuU", start);
  return end == name.npos ? name : name.replace(start, end + 1 - start, IntToStr16(number));
}

}  // namespace

TQXTextObj* EditorObjects::BookmarkInput(std::u16string_view name, bool placeCursorBetweenTags) {
  TQXInputCodeOptions options{qxinpWrapSelectedText};
  options.Put(qxinpPlaceCursorAfterStart, placeCursorBetweenTags);
  return InputCode(qxobjBookmark, name, {}, options);
}

std::u16string EditorObjects::BookmarkForceInPar(TParagraph* par, std::u16string_view format) {
  par = PlaceInText({par, 0}).par;
  const TQXTextObj* bookmark = BookmarkFirstObjInPar(par);
  if (!bookmark && par) {
    bookmark = Inserted([&] {
      const KeptSelection kept(*TextCursor());
      TQXTextObj& opening = EnclosePair({{par, 0}, EndOfParagraph(par)}, qxobjBookmark, {}, {});
      opening.SetName(WithNumber(format, opening.Tag()));
      opening.EndTag()->SetName(opening.Name());
      return &opening;
    });
  }
  return bookmark ? bookmark->Name() : u"";
}

bool EditorObjects::BookmarkSelect(std::u16string_view name, bool onlyText) {
  return CodeSelect(name, qxobjBookmark, {.onlyText = onlyText, .stopAtParEnd = false}, {qxCompareName});
}

bool EditorObjects::BookmarkMoveTo(std::u16string_view name, bool globalSearch) {
  return CodeMoveTo(name, qxobjBookmark, {qxobjIsOpening}, ByName(globalSearch));
}

bool EditorObjects::BookmarkMoveToNext(std::u16string_view name, bool findAnyName) {
  if (!CheckHasBody()) return false;
  const TextPlace caret = TextCursor()->Place();
  const TextPlace found = FindObjectFrom(caret, false, [&](const TQXTextObj& object, TextPlace place) {
    return object.ObjType() == qxobjBookmark && object.IsStartTag() &&
           (findAnyName || object.CompareName(name)) &&
           (place != caret || object.RunningNr() != lastBookmarkMovedTo_);
  });
  lastBookmarkMovedTo_ = found ? ObjectAt(found)->RunningNr() : 0;
  return found && TextCursor()->MoveTo(found);
}

int EditorObjects::BookmarkFind(std::u16string_view name, bool globalSearch) const {
  const TextPlace found = CodeLocate(name, qxobjBookmark, {qxobjIsOpening}, ByName(globalSearch));
  return found ? found.par->RTFData()->GetPosition(found.par, found.pos) : -1;
}

void EditorObjects::BookmarkDelete(std::u16string_view name, BookmarkDeletion what) {
  if (!what.text) return BookmarkDeleteMarkers(name);
  if (Readonly()) return;
  const TextSpan span =
      SpanOfPair(ObjectAt(CodeLocate(name, qxobjBookmark, {qxobjIsOpening}, {qxCompareName})), what.marks);
  if (!span || span.Empty()) return;
  {
    const EditorChange change(*this);
    HideSelection();
    TextCursor()->SetPlace(span.start);
    TextCursor()->ClearTextInbetween(span.start.par, span.start.pos, span.end.par, span.end.pos,
                                     {.withUndo = change.WithUndo(), .overrideProtection = true});
  }
  FinishChange();
}

void EditorObjects::BookmarkDeleteMarkers(std::u16string_view name) {
  if (!Readonly() && RemovePairs(qxobjBookmark, name) > 0) FinishChange();
}

bool EditorObjects::BookmarkDeleteInPar(std::u16string_view nameStart, TParagraph* par) {
  if (!par || nameStart.empty() || Readonly()) return false;
  const std::u16string start(nameStart);
  const auto lastMatch = [&]() -> const TQXTextObj* {
    for (int pos = par->CharCount(); pos-- > 0;)
      if (const TQXTextObj* half = BookmarkAtParLin({par, pos}); half && StartsWithText(half->Name(), start))
        return half;
    return nullptr;
  };
  if (!lastMatch()) return false;
  {
    const EditorChange change(*this);
    while (const TQXTextObj* half = lastMatch()) {
      change.RemoveObject(PartnerOf(*half));
      change.RemoveObject(half);
    }
  }
  FinishChange();
  return true;
}

void EditorObjects::BookmarkGetList(TStringList& list, bool fromAllBlocks) const {
  list.Clear();
  for (TQXTextObj* object : ObjectsOfType(qxobjBookmark, fromAllBlocks))
    if (object->IsStartTag() && !object->Name().empty()) list.Add(object->Name(), object);
}

void EditorObjects::BookmarkGetList(TQXTextObjList& list, bool fromAllBlocks) const {
  list = CodeListTags(qxobjBookmark, kAllCodeNames, fromAllBlocks);
}

TQXTextObj* EditorObjects::BookmarkAtCP() const {
  return Memo()->HasData() ? CodeInsideOf(qxobjBookmark) : nullptr;
}

TQXTextObj* EditorObjects::BookmarkAtParLin(TextPlace place) {
  TQXTextObj* object = ObjectAt(place);
  return object && object->ObjType() == qxobjBookmark ? object : nullptr;
}

TQXTextObj* EditorObjects::BookmarkFirstObjInPar(const TParagraph* par) {
  for (int pos = 0; par && par->HasObjects() && pos < par->CharCount(); ++pos)
    if (TQXTextObj* object = par->GetObjectRef(pos); IsStartTag(object) && object->ObjType() == qxobjBookmark)
      return object;
  return nullptr;
}

std::u16string EditorObjects::BookmarkFirstInPar(const TParagraph* par) {
  const TQXTextObj* bookmark = BookmarkFirstObjInPar(par);
  return bookmark ? bookmark->Name() : u"";
}

}  // namespace vexa
