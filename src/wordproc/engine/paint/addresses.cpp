// Web addresses that a text shows without a hyperlink around them. The PDF device makes a link of each text
// that begins with one. Where an address goes on in the next line, or a part of it looks different, it is
// told the whole.
#include <algorithm>

#include "platform/graphics/command_records.h"
#include "platform/graphics/link_targets.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/textobjects/field_around_result.h"
#include "wordproc/engine/paint/line_painter.h"

namespace vexa {
namespace {

constexpr int kLongest = 4096;
constexpr std::u16string_view kScheme = u"http";  // that all begin with

enum class Part { Text, Unseen, Unknown, End };

Part PartOfAddress(const TParagraph& par, int pos) {
  if (const TQXTextObj* object = par.GetObjectRef(pos)) {
    constexpr TQXTextObjTypes kMarks = {qxobjMergeField, qxobjBookmark, qxobjTextProtection, qxobjSPANStyle,
                                        qxobjCode,       qxobjXMLTag,   qxobjCondition};
    if (kMarks.Has(object->ObjType())) return Part::Unseen;
    if (IsFieldAroundResult(*object)) return AnswerFor(*object).empty() ? Part::Unseen : Part::Unknown;
    // Such a text belongs to the page, and that of another line is not known here.
    return object->ObjType() == qxobjTextObject || object->ObjType() == qxobjCustom ? Part::Unknown
                                                                                    : Part::End;
  }
  const char16_t c = par.CharItem(pos);
  return IsBlank(c) || c == u'\u00A0' ? Part::End : Part::Text;
}

bool IsHidden(const TParagraph& par, int pos) {
  return (par.CharAttr(pos) & kCharHidden) || par.IsCharStyle(pos, {afsHidden});
}

}  // namespace

// As CollectRuns cuts the text, so that the device finds the address at the start of what it gets.
bool LinePainter::BeginsRun(int pos) const {
  if (pos == 0 || par_->IsCharObject(pos - 1) || par_->CharAtIs(pos - 1, u'\t') ||
      WordAt(pos) != WordAt(pos - 1))
    return true;
  int line = line_.lineNr;
  while (line > 0 && par_->LineOffset(line) > pos) --line;
  return par_->LineOffset(line) == pos;
}

void LinePainter::ReadAddress(int from) {
  address_ = {par_, from, from, std::u16string(1, kAddressInPieces)};
  bool known = BeginsRun(from);
  constexpr WrtStyle kRaised = {afsSuper, afsSub};
  const bool isRaised = par_->IsCharStyle(from, kRaised);
  std::u16string text;
  for (int& pos = address_.to; pos < par_->CharCount() && pos - from <= kLongest; ++pos) {
    if (!par_->IsCharObject(pos)) {
      if (par_->IsCharStyle(pos, kRaised) != isRaised) break;  // the number of a note
      if (IsHidden(*par_, pos)) continue;
    }
    const Part part = PartOfAddress(*par_, pos);
    if (part == Part::End) break;
    if (part == Part::Text) text += par_->CharItem(pos);
    known &= part != Part::Unknown;
  }
  if (!known || address_.to - from > kLongest) return;
  const std::u16string target = AddressAtStart(text);
  if (state_.ForPdf() && target.size() >= kLongTarget)
    address_.record += kNumberedTarget + IntToStr16(NewTargetNumber()) + u'=';
  address_.record += target;
}

// Whether the device could take a piece for the whole, or needs to be told that the run belongs to a link.
bool LinePainter::ShowsPieceOfAddress(const Run& run) {
  if (run.link || !state_.dc.IsRecording()) return false;
  const auto isInside = [&] {
    return address_.par == par_ && address_.from <= run.from && run.from < address_.to;
  };
  if (!isInside()) {
    const std::u16string_view text = par_->CharItem();
    const bool begins = BeginsWithAddress(text.substr(run.from));
    int start = run.from;
    while (start > first_ && PartOfAddress(*par_, start - 1) == Part::Unseen) --start;
    if (!begins && start > first_) return false;
    // It may have begun on a line before, or in the middle of a run. A long word has many lines, and what was
    // searched for one of them is not searched for the next.
    const int searched = searched_.par == par_ && searched_.to <= run.from ? searched_.to : 0;
    // Each page asks anew, and large letters have few on a page.
    const int near = std::max(searched, run.from - kLongest);
    searched_ = {par_, run.from};
    if (!begins && text.substr(near, run.from - near + kScheme.size()).find(kScheme) == text.npos)
      return false;
    while (start > searched && run.from - start < kLongest && PartOfAddress(*par_, start - 1) != Part::End)
      --start;
    while (start < run.from && !BeginsWithAddress(text.substr(start))) ++start;
    if (start == run.from && !begins) return false;
    ReadAddress(start);
  }
  return isInside() && (address_.from < run.from || address_.to > run.to);
}

void LinePainter::BeginPiece() {
  QXGdiCommentTextW(state_.dc, record::Link, {}, address_.record);
  // A long one is known by its number from now on.
  if (address_.record.size() > 1 && address_.record[1] == kNumberedTarget)
    address_.record.resize(std::min(address_.record.find(u'='), address_.record.size()));
}

void LinePainter::EndPiece() {
  QXGdiCommentTextW(state_.dc, record::Link, {}, std::u16string(1, kAfterPieces));
}

}  // namespace vexa
