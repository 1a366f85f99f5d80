#include "wordproc/core/cursor/text_walk.h"

#include <map>

#include "wordproc/core/textobjects/text_object.h"

namespace vexa {

namespace {

bool HoldsCaret(const TParagraph& par) {
  return !par.IsTable() && par.ParagraphType() != qxIsTextBoxPar;
}

}  // namespace

TextPlace PlaceOfObject(const TQXTextObj* object, int offset) {
  const int pos = object ? object->ParentPosInPar() : -1;
  return pos < 0 ? TextPlace{} : TextPlace{object->ParentPar(), pos + offset};
}

bool PlaceIsBefore(TextPlace a, TextPlace b) {
  if (a.par == b.par) return a.pos < b.pos;
  const TParagraph *first = a.par, *second = b.par;
  const int deeper = first->Depth() - second->Depth();
  for (int i = 0; i < deeper; ++i) first = first->ParentPar();
  for (int i = 0; i > deeper; --i) second = second->ParentPar();
  if (first == second) return deeper < 0;  // a paragraph comes before its children
  while (first->ParentPar() != second->ParentPar()) {
    first = first->ParentPar();
    second = second->ParentPar();
  }
  return first->NextPar() == second ||
         (second->NextPar() != first && first->SiblingNr() < second->SiblingNr());
}

TParagraph* TextParagraphFrom(TParagraph* par) {
  while (par && !HoldsCaret(*par)) par = par->Next();
  return par;
}

TParagraph* TextParagraphBackFrom(TParagraph* par) {
  while (par && !HoldsCaret(*par)) par = par->Prev();
  return par;
}

int SpanLength(TextSpan span) {
  int length = 0;
  ForEachPiece(
      span, [&](const TParagraph& par, int from, int to) { length += to - from + (&par != span.end.par); });
  return length;
}

bool CoversBlock(TextSpan span) {
  return span && span.start.pos == 0 && !span.start.par->Prev() && !span.end.par->Next() &&
         span.end.pos >= span.end.par->CharCount();
}

TextPlace NeighbourObject(TextPlace from, bool back) {
  const int step = back ? -1 : 1;
  for (TParagraph* par = from.par; par; par = back ? par->Prev() : par->Next()) {
    if (!par->HasObjects()) continue;
    const int last = par->CharCount() - 1;
    const int start = par == from.par ? from.pos + step : back ? last : 0;
    for (int pos = back ? std::min(start, last) : std::max(start, 0); par->InText(pos); pos += step)
      if (par->IsCharObject(pos)) return {par, pos};
  }
  return {};
}

std::vector<TQXTextObj*> ObjectsIn(TextSpan span) {
  std::vector<TQXTextObj*> objects;
  ForEachPiece(span, [&](const TParagraph& par, int from, int to) {
    for (int pos = from; par.HasObjects() && pos < to; ++pos)
      if (TQXTextObj* object = par.GetObjectRef(pos)) objects.push_back(object);
  });
  return objects;
}

std::vector<TQXTextObj*> LoneHalves(TextSpan span) {
  std::vector<TQXTextObj*> halves;
  // Indexes into the halves, by kind and tag.
  std::map<std::pair<TQXTextObjType, int>, std::vector<size_t>> open;
  for (TQXTextObj* object : ObjectsIn(span)) {
    if (!object->IsStartTag() && !object->IsEndTag()) continue;
    std::vector<size_t>& openings = open[{object->ObjType(), object->Tag()}];
    if (object->IsStartTag()) {
      openings.push_back(halves.size());
    } else if (!openings.empty()) {
      halves[openings.back()] = nullptr;
      openings.pop_back();
      continue;
    }
    halves.push_back(object);
  }
  std::erase(halves, nullptr);
  return halves;
}

bool IsEditField(const TQXTextObj* object) {
  return object && object->ObjType() == qxobjMergeField && object->Has(qxobjWithinEditable);
}

bool IsReportBand(const TParagraph* par) {
  return par && kReportBandTypes.Has(par->ParagraphType());
}

}  // namespace vexa
