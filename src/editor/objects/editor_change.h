// The scopes and small steps that the commands for objects, tables and fields share.
#pragma once

#include <unordered_set>

#include "editor/base/editor_options.h"
#include "editor/commands/command_types.h"
#include "platform/runtime/restored.h"
#include "platform/runtime/scope_exit.h"
#include "wordproc/core/cursor/text_marker.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {

// One change by a program: an undo step of its own, in which the paragraphs of the active text record
// themselves, and text is inserted. Ask Changing or Readonly before, not inside.
class EditorChange {
 public:
  explicit EditorChange(EditorOptions& editor, Protection protection = Protection::Lifted);
  ~EditorChange();

  bool WithUndo() const { return withUndo_; }
  void Save(TParagraph* par, TQXUndoType type, TQXUndoKind kind = qxutAny) const;

  // These work in any text of the document.
  void RemoveObject(const TQXTextObj* object) const;  // with its character; ignores nullptr
  void RemoveObjects(const std::unordered_set<const TQXTextObj*>& objects) const;  // each paragraph in one go
  // Takes the halves that lie outside away from the pairs that reach into the span, which is about to go.
  struct Halves {
    bool ownHalvesToo;  // for a span of which something may stay
  };
  void RemovePartnersOutside(TextSpan span, Halves which = {false}) const;
  // Removes the pairs that lead from the part into another part of the whole, before the two change places.
  void RemovePairsLeaving(TParagraph& part, const TParagraph& whole) const;
  void RemoveParagraph(TParagraph& par) const;  // a text that would have none gets an empty one

 private:
  TQXRTFDataCollectionBase& document_;
  const bool withUndo_;
  const ProtectionOff unprotected_;
  const Restored<bool> inserting_;
  const BlockRecording recording_;
};

// Nothing is recorded meanwhile.
class UndoOff {
 public:
  explicit UndoOff(TQXRTFDataCollectionBase& document) : document_(document) { document.UndoDisable(); }
  ~UndoOff() { document_.UndoEnable(); }
  UndoOff(const UndoOff&) = delete;
  UndoOff& operator=(const UndoOff&) = delete;

 private:
  TQXRTFDataCollectionBase& document_;
};

// Caret and selection follow their text, and come back at the end of the scope.
class KeptSelection {
 public:
  explicit KeptSelection(TQXRTFDataCursor& cursor);
  ~KeptSelection() noexcept(false);

 private:
  void BringBack() const;

  TQXRTFDataCursor& cursor_;
  const TextMarker caret_, start_, end_;
  BlockEnd atEnd_;
};

// Exactly this text, without the caret. False when the editor allows no selection.
bool SelectSpan(TQXRTFDataCursor& cursor, TextSpan span);
const TQXTextObj* PartnerOf(const TQXTextObj& half);
// The text between a pair, or with both objects; empty without a closing one.
TextSpan SpanOfPair(const TQXTextObj* opening, bool includingTags);
// The text, or the merge field whose whole text it is. Merging replaces what is in a field, so that a link or
// bookmark must go round it.
TextSpan RoundMergeField(TextSpan text);
// The place itself, or for a table or row the start of its first cell; without one, the nearest text.
TextPlace PlaceInText(TextPlace place);

// Calls visit(object, place) in text order until it returns true, and returns that place.
template <class Visit>
TextPlace FindObjectFrom(TextPlace from, bool global, Visit visit) {
  for (; from; from = {global ? from.par->GlobalNext() : from.par->Next(), 0}) {
    for (; from.par->HasObjects() && from.pos < from.par->CharCount(); ++from.pos)
      if (TQXTextObj* object = ObjectAt(from); object && visit(*object, from)) return from;
  }
  return {};
}

// The same backwards, from the character before the place.
template <class Visit>
TextPlace FindObjectBefore(TextPlace from, Visit visit) {
  for (from = InsideText(from); from; from = EndOfParagraph(from.par->Prev())) {
    while (from.par->HasObjects() && from.pos-- > 0)
      if (TQXTextObj* object = ObjectAt(from); object && visit(*object, from)) return from;
  }
  return {};
}

}  // namespace vexa
