// Small tools for going through a stretch of text.
#pragma once

#include <algorithm>
#include <vector>

#include "platform/text/unicode.h"
#include "wordproc/core/cursor/text_place.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

inline TextPlace EndOfParagraph(TParagraph* par) {
  return {par, par ? par->CharCount() : 0};
}

inline TextPlace InsideText(TextPlace place) {
  return {place.par, place ? std::clamp(place.pos, 0, place.par->CharCount()) : 0};
}

inline TQXTextObj* ObjectAt(TextPlace place, int offset = 0) {
  return place ? place.par->GetObjectRef(place.pos + offset) : nullptr;
}

// Whether the place lies between the halves of a surrogate pair.
inline bool SplitsCharacter(TextPlace place) {
  return place && IsHighSurrogate(place.par->CharItem(place.pos - 1)) &&
         IsLowSurrogate(place.par->CharItem(place.pos));
}

// The place of the object, moved by the offset; nowhere for a missing or detached one.
TextPlace PlaceOfObject(const TQXTextObj* object, int offset = 0);

// For places of one tree. Its cost goes with their depth, not with the text between them.
bool PlaceIsBefore(TextPlace a, TextPlace b);

inline TextSpan OrderedSpan(TextPlace a, TextPlace b) {
  if (!a || !b) return {};
  return PlaceIsBefore(b, a) ? TextSpan{b, a} : TextSpan{a, b};
}

// The paragraph with all below it.
inline TextSpan SubtreeSpan(TParagraph& root) {
  return {{&root, 0}, EndOfParagraph(root.LastInnerChild())};
}

// Calls visit(paragraph, from, to) for every paragraph of the span, tables and rows included.
template <class Visit>
void ForEachPiece(TextSpan span, Visit visit) {
  if (!span) return;
  for (TParagraph* par = span.start.par; par; par = par == span.end.par ? nullptr : par->Next()) {
    const int from = par == span.start.par ? InsideText(span.start).pos : 0;
    visit(*par, from, par == span.end.par ? std::max(InsideText(span.end).pos, from) : par->CharCount());
  }
}

// Whether paragraph attributes that are set for the span reach this paragraph of it. They pass over tables
// and rows, and over a last paragraph with text of which the span holds nothing.
inline bool TouchesParagraph(TextSpan span, const TParagraph& par) {
  return !par.IsTable() &&
         (&par != span.end.par || &par == span.start.par || span.end.pos > 0 || par.CharCount() == 0);
}

// The paragraph itself, or the nearest in that direction where a caret can stand; nullptr at the end.
TParagraph* TextParagraphFrom(TParagraph* par);
TParagraph* TextParagraphBackFrom(TParagraph* par);

template <class Visit>
void ForEachCell(const TParagraph& table, Visit visit) {
  for (const TParagraph* row = table.ChildPar(); row; row = row->NextPar())
    for (TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar()) visit(*cell);
}

int SpanLength(TextSpan span);    // a paragraph's end counts as one
bool CoversBlock(TextSpan span);  // from the first paragraph, be it a table, to the very end
// The nearest object character that is not the one at the place; nowhere at the ends of the block.
TextPlace NeighbourObject(TextPlace from, bool back);
std::vector<TQXTextObj*> ObjectsIn(TextSpan span);
// The opening and closing objects whose partners lie outside the span, in text order.
std::vector<TQXTextObj*> LoneHalves(TextSpan span);

bool IsEditField(const TQXTextObj* object);
bool IsReportBand(const TParagraph* par);

}  // namespace vexa
