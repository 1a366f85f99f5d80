// The caret as a position, a line and a column, and the text objects around it.
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/line_offsets.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/text_block.h"

namespace vexa {

int TQXRTFDataCursor::Position() const {
  // -1 means that the cursor has no block; a block without a caret gives 0, the same as its start.
  if (!block_) return -1;
  return caret_ ? block_->GetPosition(caret_.par, caret_.pos) : 0;
}

void TQXRTFDataCursor::SetPosition(int position) {
  if (block_) MoveTo(block_->SetPosition(position));
}

int TQXRTFDataCursor::ActiveLine() const {
  // Where one line wraps into the next, the same offset can stand at the end of one or the start
  // of the other; the flag settles which.
  return caret_ ? caret_.par->LineOfPos(caret_.pos, switches.showCAtLineEnd) : 0;
}

void TQXRTFDataCursor::SetActiveLine(int line) {
  if (caret_) caret_ = InsideText({caret_.par, caret_.par->LineOffset(line)});
}

int TQXRTFDataCursor::CursorPos() const {
  return caret_ ? caret_.par->CPOfPos(caret_.pos) : 0;
}

void TQXRTFDataCursor::SetCursorPos(int column) {
  if (!caret_) return;
  // The column counts within the active line. Offset and flag are set together because
  // ActiveLine() reads both: with a stale flag the caret could count for the neighbouring line.
  const CaretOffset offset = OffsetAtColumn(*caret_.par, ActiveLine(), column);
  caret_.pos = offset.pos;
  switches.showCAtLineEnd = offset.atLineEnd;
}

int TQXRTFDataCursor::CursorPosX() const {
  return caret_ ? XOfOffset(*caret_.par, ActiveLine(), caret_.pos) : 0;
}

void TQXRTFDataCursor::SetCursorPosX(int x) {
  if (!caret_) return;
  const CaretOffset offset = OffsetAtX(*caret_.par, ActiveLine(), x);
  caret_.pos = offset.pos;
  switches.showCAtLineEnd = offset.atLineEnd;
}

char16_t TQXRTFDataCursor::Char() const {
  if (!caret_) return 0;
  // Behind the last character stands the paragraph end, reported as a carriage return. SetChar()
  // cannot overwrite it, since it writes only inside the text.
  return caret_.par->InText(caret_.pos) ? caret_.par->CharItem(caret_.pos) : u'\r';
}

void TQXRTFDataCursor::SetChar(char16_t c) {
  if (!caret_ || !caret_.par->InText(caret_.pos)) return;
  caret_.par->SetCharItem(caret_.pos, c);
  caret_.par->Include(paprMustInit);
}

bool TQXRTFDataCursor::IsSpace() const {
  return !caret_ || caret_.par->IsSpace(caret_.pos);
}

bool TQXRTFDataCursor::IsWordDelimiter() const {
  return !caret_ || caret_.par->IsWordDelimiter(caret_.pos);
}

TParagraph* TQXRTFDataCursor::InsideReportGroup() const {
  return caret_ ? caret_.par->ParentGroup() : nullptr;
}

// ---- Text objects

TQXTextObj* TQXRTFDataCursor::ObjAtCP() const {
  return ObjectAt(caret_);
}

void TQXRTFDataCursor::SetObjAtCP(TQXTextObj* object) {
  MoveTo(object);
}

TQXTextObj* TQXRTFDataCursor::ObjBeforeCP() const {
  return ObjectAt(caret_, -1);
}

void TQXRTFDataCursor::SetObjBeforeCP(TQXTextObj* object) {
  MoveTo(object, {.afterObject = true});
}

TQXTextObj* TQXRTFDataCursor::ObjStartSelection() const {
  return ObjectAt(Selection().start);
}

TQXTextObj* TQXRTFDataCursor::ObjEndSelection() const {
  // A span's end lies behind its last character, hence the -1. With 3 to 7 selected, the four
  // getters look at 3 (start), 6 (end), 2 (before) and 7 (after).
  return ObjectAt(Selection().end, -1);
}

TQXTextObj* TQXRTFDataCursor::ObjBeforeSelection() const {
  return ObjectAt(Selection().start, -1);
}

TQXTextObj* TQXRTFDataCursor::ObjAfterSelection() const {
  return ObjectAt(Selection().end);
}

TQXTextObj* TQXRTFDataCursor::StepToObject(bool back) {
  // Steps a copy and moves the caret only on a find. The first step comes before the first look,
  // so an object at the caret is not found again.
  for (TextPlace place = caret_; CPMoveStep(back, place);)
    if (TQXTextObj* object = ObjectAt(place)) return MoveTo(place) ? object : nullptr;
  return nullptr;
}

TQXTextObj* TQXRTFDataCursor::NextObjAtCP() {
  return StepToObject(false);
}

TQXTextObj* TQXRTFDataCursor::PrevObjAtCP() {
  return StepToObject(true);
}

TQXTextObj* TQXRTFDataCursor::EndTagOfObjAtCP() {
  // PrevObjAtCP() moves the caret, so the marker remembers where to return when no end tag can be
  // reached.
  const int marker = DropMarker();
  const TQXTextObj* object = ObjAtCP() ? ObjAtCP() : PrevObjAtCP();
  TQXTextObj* partner = IsStartTag(object) ? object->EndTag() : nullptr;
  if (MoveTo(partner)) return partner;
  GotoMarker(true, marker);
  return nullptr;
}

}  // namespace vexa
