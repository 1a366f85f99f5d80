/*
 * Gives a paragraph its template look again when a field is refilled, and meanwhile takes the
 * values of several paragraphs in neighbouring fields out of the text. MakeRoom gathers the fields
 * of a paragraph it has not met and moves such values into aside_. Once the old text is gone,
 * StartAnew restores the look and puts back the values that need not wait for the merge. Visit
 * returns a field's own text when its turn comes, and Leave returns what is left to the fields it
 * finds. They share aside_, keyed by the running number of a field.
 */
#include "wordproc/engine/merge/template_paragraph.h"

#include <algorithm>
#include <numeric>
#include <span>
#include <utility>

#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/text_block.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

constexpr TParProp kFlagsOfLook{paprHidden, paprRightToLeft, paprDisableHyphenation};

// The opening half of the field before a place whose value has begun the place's paragraph.
TextPlace StartOfSplittingField(TextPlace at) {
  const TQXTextObj* end = nullptr;
  int open = 0;
  for (int pos = 0; pos < at.pos; ++pos) {
    const TQXTextObj* object = at.par->GetObjectRef(pos);
    if (!object || object->ObjType() != qxobjMergeField) continue;
    if (object->IsStartTag()) ++open;
    // An end half without its opening here closes a field from an earlier paragraph. Fields nest,
    // so the last such half belongs to the outermost one, whose start lies furthest back.
    if (!object->IsEndTag() || --open >= 0) continue;
    end = object;
    open = 0;
  }
  return end ? end->GetStartTag() : TextPlace();
}

TParagraph& ParagraphOf(const TQXTextObj& field) {
  TextPlace at = PlaceOfObject(&field);
  // One split may lie behind another, so the search goes on from each opening half it finds, until
  // it reaches the paragraph where the text began before values split it.
  for (TextPlace start; (start = StartOfSplittingField(at)) && start.par != at.par;) at = start;
  return *at.par;
}

bool IsField(const TQXTextObj* object) {
  return IsStartTag(object) && object->ObjType() == qxobjMergeField;
}

std::vector<TQXTextObj*> FieldsOf(TParagraph& par) {
  std::vector<TQXTextObj*> fields;
  for (TextPlace at{&par, 0}; at.par->HasObjects() && at.pos < at.par->CharCount(); ++at.pos) {
    TQXTextObj* object = ObjectAt(at);
    const TextPlace end = IsField(object) ? object->GetEndTag(at) : TextPlace();
    if (!end) continue;
    fields.push_back(object);
    at = end;
  }
  return fields;
}

// Calls visit(from, to) for each piece that is no field's text. The two halves of a field belong to them.
template <class Visit>
void ForEachOwnPiece(const TParagraph& par, bool withValues, Visit visit) {
  int from = 0;
  for (int pos = 0; !withValues && par.HasObjects() && pos < par.CharCount(); ++pos) {
    const TQXTextObj* object = par.GetObjectRef(pos);
    const TextPlace end =
        IsField(object) ? object->GetEndTag({const_cast<TParagraph*>(&par), pos}) : TextPlace();
    if (!end) continue;
    // In Hi «Eve». the pieces are 0 to 4 and 7 to 9, so both halves are in and the name is out.
    visit(from, pos + 1);
    if (end.par != &par) return;
    from = pos = end.pos;
  }
  visit(from, par.CharCount());
}

// Its characters stand for runs of one look, and their codes for the lengths of these.
ParagraphPtr CopyOf(TParagraph& par, bool withValues) {
  // Five characters of one look and three of another become two characters with the codes 5 and 3.
  // A run longer than this is split, so that its length fits a char16_t.
  constexpr int kLongestRun = 0x7FFF;
  ParagraphPtr copy = par.DuplicateUnlinked();
  copy->Exclude(paprIsTable);
  copy->SetLoadedCharAttr(par.LoadedCharAttr());
  ForEachOwnPiece(par, withValues, [&](int from, int to) {
    for (int end; from < to; from = end) {
      const uint32_t look = CharAttrIndex(par.CharAttr(from));
      for (end = from + 1;
           end < std::min(to, from + kLongestRun) && CharAttrIndex(par.CharAttr(end)) == look;)
        ++end;
      const auto length = static_cast<char16_t>(end - from);
      copy->AppendRun({&length, 1}, look);
    }
  });
  return copy;
}

void Restore(TParagraph& par, const TParagraph& copy, bool withValues) {
  par.TQXTextStyle::TakeLook(copy, par.Has(paprIsTable) ? LookPart::Borders : LookPart::All);
  if (par.ParagraphType() != copy.ParagraphType()) par.SetParagraphType(copy.ParagraphType());
  par.SetAClassNr(copy.AClassNr());
  par.SetProp((par.Prop() - kFlagsOfLook) | (copy.Prop() & kFlagsOfLook));
  copy.Has(qxstHidden) ? par.Include(qxstHidden) : par.Exclude(qxstHidden);
  par.SetLoadedCharAttr(copy.LoadedCharAttr());
  par.MarkStale();

  std::vector<int> places;
  ForEachOwnPiece(par, withValues, [&](int from, int to) {
    while (from < to) places.push_back(from++);
  });
  const std::u16string_view lengths = copy.CharItem();
  // Lengths and places must agree in number, or looks would land on the wrong characters. Without
  // values, Hi «Eve». has 6 places, and a longer name leaves them at 6.
  if (std::accumulate(lengths.begin(), lengths.end(), size_t{0}) != places.size() || !par.NeedAttr())
    return;  // a host has changed the text
  const std::span<uint32_t> looks = par.CharAttr();
  auto place = places.begin();
  for (int run = 0; run < copy.CharCount(); ++run)
    for (int left = lengths[run]; left > 0; --left, ++place)
      looks[*place] = WithCharAttrIndex(looks[*place], copy.CharAttr(run));
}

}  // namespace

void TemplateParagraph::Visit(TQXTextObj& field) {
  shown_.reset();
  if (!aside_.contains(field.RunningNr())) return;
  // Has to come before PutBack: StartAnew gives the paragraph this look again once the old text
  // has gone, and the lengths match only without that text.
  shown_ = CopyOf(*field.ParentPar(), true);
  PutBack(field);
}

bool TemplateParagraph::MakeRoom(const TQXTextObj& field) {
  if (known_.contains(field.RunningNr())) return false;
  Leave();
  TParagraph& par = ParagraphOf(field);
  std::vector<TQXTextObj*> fields = FieldsOf(par);
  for (const TQXTextObj* each : fields) known_.insert(each->RunningNr());
  if (!par.TemplatePar() || !known_.contains(field.RunningNr())) return false;
  fields_ = std::move(fields);
  for (size_t index = fields_.size(); index-- > 0;)
    if (fields_[index] != &field) SetAside(*fields_[index]);
  return true;
}

bool TemplateParagraph::StartAnew(const TQXTextObj& field) {
  if (shown_) Restore(*field.ParentPar(), *std::exchange(shown_, nullptr), true);
  const std::vector<TQXTextObj*> fields = std::exchange(fields_, {});
  if (fields.empty()) return false;
  TParagraph& par = ParagraphOf(field);
  if (&par == field.ParentPar() && par.TemplatePar()) {
    Restore(par, *par.TemplatePar(), false);
    if (aside_.empty()) par.SetTemplatePar(nullptr);
  }
  // With fields A, B and C and B being filled, A gets its text back now, and C only if the merge
  // will not come to it.
  bool isBehind = false;
  for (TQXTextObj* each : fields) {
    isBehind |= each == &field;
    if (aside_.contains(each->RunningNr()) && !(isBehind && comes_(each))) PutBack(*each);
  }
  return true;
}

void TemplateParagraph::Keep(const TQXTextObj& field) {
  if (kept_) return;
  TParagraph& par = ParagraphOf(field);
  if (!par.TemplatePar()) par.SetTemplatePar(CopyOf(par, false));
  // A copy of its own, as StartAnew may drop the paragraph's template.
  kept_ = par.TemplatePar()->DuplicateUnlinked();
}

void TemplateParagraph::Forget(const TQXTextObj& field) {
  kept_.reset();
  ParagraphOf(field).SetTemplatePar(nullptr);
}

void TemplateParagraph::Leave() {
  known_.clear();
  kept_.reset();
  for (TParagraph* par = block_._FirstPar(); par && !aside_.empty(); par = par->Next())
    for (int slot = 1; slot <= par->ObjectSlotCount(); ++slot)
      if (const TQXTextObj* object = par->GetQXTextObj(slot); object && aside_.contains(object->RunningNr()))
        PutBack(*object);
  aside_.clear();
}

void TemplateParagraph::SetAside(TQXTextObj& field) {
  const TextPlace start = PlaceOfObject(&field), end = field.GetEndTag(start);
  const TParagraph* parent = start.par->Has(paprIsTable) ? start.par : start.par->ParentPar();
  if (!end || end.par == start.par || end.par->ParentPar() != parent) return;
  // Splitting Dear «Eve and Ltd», this at both halves gives four paragraphs. The middle two go
  // into the map, and joining the others brings the halves together as Dear «», this.
  TParagraph* par = start.par->SplitAt(start.pos + 1);
  const TParagraph* rest = end.par->SplitAt(end.pos);
  std::vector<ParagraphPtr>& text = aside_[field.RunningNr()];
  while (par != rest) text.push_back(std::exchange(par, par->NextPar())->UnlinkParagraph());
  start.par->DeleteParagraphEnd();
}

void TemplateParagraph::PutBack(const TQXTextObj& field) {
  // Each caller has checked that the map holds this number, since mapped() needs an entry. A text
  // set aside has at least two paragraphs, so last is not null after the loop, and the two joins
  // at the end work on different ones.
  std::vector<ParagraphPtr> text = std::move(aside_.extract(field.RunningNr()).mapped());
  const TextPlace start = PlaceOfObject(&field);
  TParagraph* rest = start.par->SplitAt(start.pos + 1);
  TParagraph* last = nullptr;
  for (ParagraphPtr& par : text) last = rest->SetPrevPar(std::move(par));
  KeepCharacterLook(*rest, *last, true);
  last->DeleteParagraphEnd();
  start.par->DeleteParagraphEnd();
}

}  // namespace vexa
