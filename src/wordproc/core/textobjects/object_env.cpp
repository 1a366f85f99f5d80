/*
 * Finds the text objects of a document and moves the cursor or the selection to them. Searches
 * within a text step from object to object with NeighbourObject, which leaves out the place it
 * starts from, while the lists are collected anew from the whole document at each call. To go
 * outwards through nested pairs, start with LocateInner and hand each result to LocateNext. The
 * current text, place and selection belong to the document's cursor, and selecting needs a cursor
 * with an engine.
 */
#include "wordproc/core/textobjects/object_env.h"

#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/engine_link.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/textobjects/object.h"

namespace vexa {
namespace {

template <class Test>
TQXTextObj* FindObjectInBlock(const TQXRTFDataBlock* block, Test test) {
  // Starting at -1 lets the walk meet an object at position 0 too.
  for (TextPlace at{FirstParOf(block), -1}; (at = NeighbourObject(at, false));)
    if (test(*ObjectAt(at))) return ObjectAt(at);
  return nullptr;
}

}  // namespace

std::vector<TQXTextObj*> TQXObjectEnv::ObjList() const {
  std::vector<TQXTextObj*> objects;
  document_.LoopAllObj([&](TQXRTFDataBlock*, TParagraph*, TQXTextObj* object) { objects.push_back(object); });
  return objects;
}

std::vector<TQXObject*> TQXObjectEnv::List() const {
  std::vector<TQXObject*> embedded;
  for (const TQXTextObj* object : ObjList())
    if (object->ObjRef()) embedded.push_back(object->ObjRef());
  return embedded;
}

QXObjectPair TQXObjectEnv::LocateInner(TextPlace place, TQXTextObjTypes types) const {
  // An opening half at the place counts, and a closing one there still belongs to its pair.
  place.pos = std::max(place.pos, 0);
  const TQXTextObj* here = ObjectAt(place);
  // The search goes back and leaves out its start, so an opening half at 5 is met only when
  // starting from 6.
  if (here && here->Has(qxobjIsOpening)) ++place.pos;
  return LocateNext({.start = place}, types);
}

// Walks back from the start of the inner pair. Each closing half makes one later opening half of
// its type count as used up, and types are counted apart, so pairs of different types may overlap.
QXObjectPair TQXObjectEnv::LocateNext(const QXObjectPair& inner, TQXTextObjTypes types) const {
  std::unordered_map<TQXTextObjType, int> closed;  // pairs that end before the place
  for (TextPlace at = inner.start; (at = NeighbourObject(at, true));) {
    TQXTextObj* object = ObjectAt(at);
    if (!types.Has(object->ObjType())) continue;
    int& waiting = closed[object->ObjType()];
    if (object->Has(qxobjIsClosing)) ++waiting;
    // The old count is compared. Going back over "( ( )", the closing half sets 1, the nearer
    // opening half takes it to 0, and the outer one finds 0 and is the answer.
    if (object->Has(qxobjIsOpening) && waiting-- == 0) return {object, at, FindSibling(at)};
  }
  return {};
}

// An opening half searches forwards, a closing one backwards; an object that is neither has no
// sibling.
TextPlace TQXObjectEnv::FindSibling(TextPlace half) const {
  const TQXTextObj* object = ObjectAt(half);
  if (!object || !object->Mode().HasAny({qxobjIsOpening, qxobjIsClosing})) return {};
  const bool back = !object->Has(qxobjIsOpening);
  int depth = 1;
  for (TextPlace at = half; (at = NeighbourObject(at, back));) {
    const TQXTextObj& other = *ObjectAt(at);
    if (other.ObjType() != object->ObjType()) continue;
    if (other.Has(back ? qxobjIsClosing : qxobjIsOpening)) {
      ++depth;
    } else if (other.Has(back ? qxobjIsOpening : qxobjIsClosing)) {
      --depth;
      // A tag other than 0 decides alone, whatever the depth. Otherwise nesting does: from the
      // first half of "( ( ) )" the depth runs 2, 1, 0 and the last half is returned.
      if (object->Tag() != 0 ? other.Tag() == object->Tag() : depth == 0) return at;
    }
  }
  return {};
}

TQXTextObj* TQXObjectEnv::TextObjectGet(int tag, bool inAllTexts) const {
  const auto tagged = [tag](const TQXTextObj& object) { return object.Tag() == tag; };
  const TQXRTFDataBlock* active = document_.Cursor()->RTFData();
  TQXTextObj* found = FindObjectInBlock(active, tagged);
  // The active block has been searched already and is passed over. Where several objects share a
  // tag, the first one met is returned.
  for (int i = 0; !found && inAllTexts && i < document_.Count(); ++i)
    if (document_.Items(i) != active) found = FindObjectInBlock(document_.Items(i), tagged);
  return found;
}

TQXTextObj* TQXObjectEnv::TextObjectAtXY(int pageNr, int x, int y) const {
  EngineLink* engine = document_.Cursor()->RTFEngine();
  // With an engine, the page number refers to the text on display, which need not be the cursor's.
  TQXRTFDataBlock* block = engine ? engine->DisplayedText() : document_.Cursor()->RTFData();
  if (!block || pageNr < 0 || pageNr >= block->PageCount()) return nullptr;
  const ImageHit hit = block->GetPages(pageNr)->FindImageXY({x, y}, tsIgnore);
  return hit.image ? hit.image->textobj : nullptr;
}

TQXTextObj* TQXObjectEnv::AtCP() const {
  return ObjectAt(document_.Cursor()->Place());
}

// An object that stands in no paragraph leaves the cursor where it is.
void TQXObjectEnv::SetAtCP(TQXTextObj* object) {
  GotoObject(object);
}

TQXTextObj* TQXObjectEnv::SelectedObj() const {
  return document_.Cursor()->RTFEngine() ? document_.Cursor()->SelectedObject() : nullptr;
}

void TQXObjectEnv::SetSelectedObj(TQXTextObj* object) {
  TQXTextObj* before = SelectedObj();
  // Without an engine, before is nullptr, so comparing the objects would not be enough to stop
  // here. Choosing the same object again sends no messages.
  if (!document_.Cursor()->RTFEngine() || object == before) return;
  // Sent while the old object is still the selected one; before is nullptr when nothing was
  // selected.
  document_.BroadcastToEngines(EngineMessage::ObjectUnlinked, before);
  document_.Cursor()->SetSelectedObject(object);
  document_.BroadcastToEngines(EngineMessage::SelectionChanged);
}

TQXObject* TQXObjectEnv::Selected() const {
  return ObjRefOf(SelectedObj());
}

// The first text object that shows the embedded one is selected. It may stand in any text, and
// passing it on, not the embedded object, lets GotoObject reach it there. If none shows it, the
// selection stays.
void TQXObjectEnv::SetSelected(TQXObject* object) {
  if (!object) return SetSelectedObj(nullptr);
  for (TQXTextObj* shown : ObjList()) {
    if (shown->ObjRef() != object) continue;
    GotoObject(shown);
    return SetSelectedObj(shown);
  }
}

bool TQXObjectEnv::GotoNeighbour(bool back) {
  const TextPlace found = NeighbourObject(document_.Cursor()->Place(), back);
  return found && document_.Cursor()->MoveTo(found);
}

bool TQXObjectEnv::GotoObject(const TObject* object) {
  TQXRTFDataCursor& cursor = *document_.Cursor();
  const auto* shown = dynamic_cast<const TQXTextObj*>(object);
  if (!shown && object)
    shown = FindObjectInBlock(cursor.RTFData(),
                              [object](const TQXTextObj& each) { return each.ObjRef() == object; });
  // A negative position means that the object is not in a paragraph, so there is nowhere to go.
  if (!shown || shown->ParentPosInPar() < 0) return false;
  // The object may belong to another block, so the cursor changes its block before it moves.
  cursor.SetRTFData(shown->ParentPar()->RTFData());
  return cursor.MoveTo(shown->ParentPar(), shown->ParentPosInPar());
}

}  // namespace vexa
