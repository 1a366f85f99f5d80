// Text objects in the flow: those that stand in a line like a character, and those that float at a place of
// their own while the lines go round them.
#pragma once

#include "wordproc/core/paragraph/span_walk.h"
#include "wordproc/engine/layout/format_run.h"
#include "wordproc/engine/layout/line_breaking.h"

namespace vexa::layout {

inline bool IsFloating(const TQXTextObj& object) {
  return object.Mode().HasAny({qxobjRelativeToParagraph, qxobjRelativeToPage});
}

// ---- inline_objects.cpp

// An object in a line, and what it must fit into.
struct InlinePlace {
  int pos = 0;
  int x = 0;  // from the left edge of the line's record
  LineSpace space;
  int maxHeight = kUnlimited;  // besides that of the rectangle
  SpanWalk* spans = nullptr;
};

// Whether the size of the object is asked for each time that its line is broken.
bool IsSizedInLine(const Settings& settings, TParagraph& par, const TQXTextObj& object, int pos);
// Has the engine measure the object, scales it down if it is too large, and stores its size with its
// character.
void SizeInlineObject(FormatRun& run, TParagraph& par, TQXTextObj& object, const InlinePlace& place,
                      const Position& at, const Area& area);
int TallestImage(const TParagraph& par, const BrokenLine& line);
// For a line that has got its record: images and text boxes, bookmarks, and the kinds of text that begin or
// end.
void NoteObjectsOfLine(FormatRun& run, TParagraph& par, const BrokenLine& line, const Position& at,
                       int record);

// ---- floating_objects.cpp

// How far the objects that are placed relative to the paragraph reach down from its top. Nothing when the
// paragraph has no floating objects.
std::optional<int> ReachOfFloatingObjects(const Settings& settings, TParagraph& par);
// The paragraph's text would start at the anchor. Returns how far objects that take whole lines push it down.
int PlaceFloatingObjects(FormatRun& run, TParagraph& par, TQXPoint anchor, const Position& at,
                         const Area& area);

TQXRTFDataBlock* TextOfBox(const TQXTextObj& object);
// Lays out the text of a text box and lets the object grow with it. Returns its height.
int LayOutTextBox(const Settings& settings, const TQXVirtPage& page, TQXTextObj& box);
void AddTextBoxFrame(TQXVirtPage& page, TQXVirtPageImage& image);

}  // namespace vexa::layout
