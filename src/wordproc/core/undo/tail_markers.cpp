#include "wordproc/core/undo/tail_markers.h"

#include <utility>

#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {
namespace {

// The second half of a cell or a container is its first child.
TParagraph* SecondHalf(const TParagraph& first, uint32_t id) {
  for (TParagraph* par : {first.ChildPar(), first.NextPar()})
    if (par && par->IDPTR() == id) return par;
  return nullptr;
}

// The same step may have typed or deleted text where the two meet.
bool TailHasMoved(std::u16string_view joined, std::u16string_view head, std::u16string_view tail) {
  return joined.ends_with(tail) && (joined == head ? tail.empty() : !head.starts_with(joined));
}

}  // namespace

void TailMarkers::Note(TParagraph& par, TQXUndoType type) {
  const auto& markers = par.Document()->Cursor()->TextMarkers();
  first_ = type == qxuReplaceParText ? &par : par.PrevPar() ? par.PrevPar() : par.ParentPar();
  if (markers.empty() || !first_) return Forget();
  earlier_ =
      std::exchange(latest_, Change{type, par.IDPTR(), first_->IDPTR(), std::u16string(par.CharItem()), {}});
  for (int index = 0; par.Has(paprHasDroppedMarker) && index < std::ssize(markers); ++index)
    if (const TextPlace place = markers[index].place; place.par == &par)
      latest_->marks.push_back({index + 1, par.CharCount() - place.pos});
}

void TailMarkers::Settle() {
  TParagraph* first = std::exchange(first_, nullptr);
  if (!first || !earlier_ || earlier_->firstId != latest_->firstId) return;
  const bool restoredFirst = earlier_->type == qxuReplaceParText;
  if (restoredFirst == (latest_->type == qxuReplaceParText)) return;
  const Change& restored = restoredFirst ? *earlier_ : *latest_;
  const Change& second = restoredFirst ? *latest_ : *earlier_;

  const bool joins = second.type == qxuDeletePar;
  TParagraph* holder = joins ? first : SecondHalf(*first, second.parId);
  const std::u16string_view before = restored.text, after = first->CharItem();
  if (!holder || !TailHasMoved(joins ? after : before, joins ? before : after, second.text)) return;
  for (const Mark& mark : (joins ? second : restored).marks)
    if (mark.fromEnd <= std::ssize(second.text))
      first->Document()->Cursor()->MoveMarker(mark.marker, {holder, holder->CharCount() - mark.fromEnd});
  Forget();
}

}  // namespace vexa
