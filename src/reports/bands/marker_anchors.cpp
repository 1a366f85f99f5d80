#include "reports/bands/marker_anchors.h"

#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/place_edits.h"
#include "wordproc/core/paragraph/text_paragraph.h"
#include "wordproc/core/textobjects/text_object.h"
#include "wordproc/objects/band.h"

namespace vexa {
namespace {

bool IsAnchored(const TQXTextObj* object) {
  return object && (object->IsImage(true) || object->ObjType() == qxobjFootnote);
}

bool HasAnchored(const TParagraph& marker) {
  for (int pos = 0; marker.HasObjects() && pos < marker.CharCount(); ++pos)
    if (IsAnchored(marker.GetObjectRef(pos))) return true;
  return false;
}

void MoveAnchored(TParagraph& marker, TParagraph& receiver) {
  for (int pos = marker.CharCount(); pos-- > 0;)
    if (IsAnchored(marker.GetObjectRef(pos))) marker.MoveChar(pos, receiver, 0);
}

// Paragraphs and tables print their text where they stand; other bands and groups decide for themselves.
TParagraph* FirstTextOf(TParagraph* par) {
  while (par && par->IsTable() && par->HasChildren()) par = par->ChildPar();
  return par && (IsTextParagraph(*par) || par->IsTable()) ? par : nullptr;
}

bool StandsInLine(const TQXTextObj* object) {
  return object && object->IsImage(true) && object->PositionMode() == qxotChar;
}

// Nothing where a picture keeps the line that it has at the marker.
TParagraph* ReceiverIn(const TParagraph& marker, TParagraph* next) {
  TParagraph* text = FirstTextOf(next);
  if (!text || text != next || (AsksForNewPage(*next) && !next->Has(paprNewPage))) return text;
  for (int pos = 0; pos < marker.CharCount(); ++pos)
    if (StandsInLine(marker.GetObjectRef(pos))) return nullptr;
  return text;
}

// It takes hardly any room when none of its objects stands in the line.
ParagraphPtr HolderOf(TParagraph& marker) {
  ParagraphPtr holder = TParagraph::Create(marker.RTFData());
  holder->TakeLook(marker);
  MoveAnchored(marker, *holder);
  for (int pos = 0; pos < holder->CharCount(); ++pos)
    if (const TQXTextObj* object = holder->GetObjectRef(pos);
        object->ObjType() == qxobjFootnote || StandsInLine(object))
      return holder;
  for (const uint8_t space : {attr::SpaceBefore, attr::SpaceAfter}) holder->ASet(space, 0);
  holder->ADel(attr::LineHeight);
  constexpr int kExactlyOnePoint = -20;
  holder->ASet(attr::SpaceBetween, kExactlyOnePoint);
  return holder;
}

bool HasNewPages(TParagraph& group) {
  constexpr TQXMergeOptions kNewPage{qxpNewPageBefore, qxpNewPageAfter};
  const TQXBand& band = *GetBandObj(&group);
  if (band.RunsAreSections() || band.options.HasAny(kNewPage)) return true;
  for (TParagraph* par = group.ChildPar(); par; par = par->NextPar())
    if (AsksForNewPage(HolderOfBreaks(*par)) ||
        (par->ParagraphType() == qxIsReportDataBand && GetBandObj(par)->options.HasAny(kNewPage)))
      return true;
  return false;
}

TParagraph* GroupAround(const TParagraph& group) {
  return group.ParentPar() ? group.ParentPar()->ParentGroup() : nullptr;
}

bool IsPlainData(TParagraph& marker) {
  return marker.ParagraphType() == qxIsReportDataBand && GetBandObj(&marker)->bandOptions.empty();
}

// The rows above a group belong to its table, and the paragraphs of a header or footer band to the pages or
// to other records.
TParagraph& StartOfPlaceBefore(TParagraph& group) {
  TParagraph* start = &group;
  for (TParagraph* par = group.PrevPar();
       par && par->ParagraphType() != qxIsReportGroup && !IsPlainData(*par); par = par->PrevPar())
    if (IsReportBand(par) || (par->IsTable() && par->NextPar() == start)) start = par;
  return *start;
}

void PutBefore(TParagraph& next, ParagraphPtr holder) {
  MoveBreaks(HolderOfBreaks(next), *next.SetPrevPar(std::move(holder)));
}

void MoveIntoGroup(TParagraph& group) {
  if (TParagraph* text = ReceiverIn(group, group.ChildPar()))
    MoveAnchored(group, *text);
  else if (group.HasChildren())
    PutBefore(*group.ChildPar(), HolderOf(group));
}

void MoveBehindGroup(TParagraph& holder, TParagraph& group) {
  TParagraph* const next = group.NextPar();
  TParagraph* text = next && !AsksForNewPage(HolderOfBreaks(*next)) ? ReceiverIn(holder, next) : nullptr;
  if (!text) {
    group.SetNextPar(holder.UnlinkParagraph());
    return;
  }
  MoveAnchored(holder, *text);
  holder.DeleteParagraph();
}

void MoveBehindData(TParagraph& marker) {
  if (TParagraph* text = ReceiverIn(marker, marker.NextPar()))
    MoveAnchored(marker, *text);
  else if (marker.NextPar() && IsTextParagraph(*marker.NextPar()))
    PutBefore(*marker.NextPar(), HolderOf(marker));
  else
    marker.SetNextPar(HolderOf(marker));
}

}  // namespace

void MarkerAnchors::MoveBehind(TParagraph& marker) {
  if (!HasAnchored(marker)) return;
  if (TParagraph* text = FirstTextOf(marker.NextPar()))
    MoveAnchored(marker, *text);
  else
    marker.SetNextPar(HolderOf(marker));
}

void MarkerAnchors::Note(TParagraph& marker) {
  if (HasAnchored(marker)) places_.push_back({&marker, false});
}

void MarkerAnchors::NoteEnd(TParagraph& endMarker, TParagraph& group) {
  if (HasAnchored(endMarker)) places_.push_back({group.AppendChildren(HolderOf(endMarker)), true});
}

bool MarkerAnchors::RecordsBeginPages(TParagraph& group) {
  const auto [known, isNew] = beginPages_.try_emplace(&group);
  if (isNew) known->second = HasNewPages(group);
  return known->second;
}

void MarkerAnchors::MoveBeforeGroup(TParagraph& marker, TParagraph& group) {
  TParagraph*& start = startsOfPlaces_[&group];
  if (!start) start = &StartOfPlaceBefore(group);
  PutBefore(*start, HolderOf(marker));
}

void MarkerAnchors::Settle() {
  for (const auto& [marker, isEnd] : places_) {
    TParagraph* group = marker->ParentGroup();
    if (!group || RecordsBeginPages(*group)) {
      if (marker == group)
        MoveIntoGroup(*group);
      else if (!isEnd)
        MoveBehindData(*marker);
      continue;
    }
    while (TParagraph* around = GroupAround(*group)) {
      if (RecordsBeginPages(*around)) break;
      group = around;
    }
    isEnd ? MoveBehindGroup(*marker, *group) : MoveBeforeGroup(*marker, *group);
  }
}

}  // namespace vexa
