/*
 * Reads and changes the attributes at one place, which WorkPlace works out anew for each call.
 * Character changes go through ChangeRecord, which edits a copy of the record and either keeps it
 * in pending_ or hands it to Store, which writes its index into the character's word. Paragraph
 * changes go straight to the paragraph, even inside an update bracket. Both pass AboutToChange
 * first, which saves undo while the old state is still there.
 */
#include "wordproc/core/interfaces/cursor_attr.h"

#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/record_attr.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {

// A null paragraph makes it follow the caret again. Call this outside an update bracket: pending_
// is kept, and EndUpdate would write it at the new place.
void TQXCursorCharAttrInterface::SetPos(TQXRTFDataCursor* cursor, TParagraph* workPar, int pos) {
  cursor_ = cursor;
  fixed_ = {workPar, pos};
}

TextPlace TQXCursorCharAttrInterface::WorkPlace() const {
  // A fixed place wins over the cursor. With neither, the result has no paragraph, which the
  // callers must test for.
  return fixed_ || !cursor_ ? fixed_ : cursor_->Place();
}

TParagraph* TQXCursorCharAttrInterface::ActiveParagraph() const {
  TParagraph* par = WorkParagraph();
  // A fixed place means exactly its paragraph, so ModifyCellsOnly counts only at the caret.
  // Outside a cell the paragraph itself is used.
  TParagraph* cell = par && !fixed_ && ModifyCellsOnly() ? par->Cell() : nullptr;
  return cell ? cell : par;
}

bool TQXCursorCharAttrInterface::AtCharacter() const {
  const TextPlace place = WorkPlace();
  return place && place.par->InText(place.pos);
}

bool TQXCursorCharAttrInterface::IsObject() const {
  return GetObject() != nullptr;
}

TQXTextObj* TQXCursorCharAttrInterface::GetObject() const {
  return WorkParagraph() ? WorkParagraph()->GetObjectRef(WorkPosInPar()) : nullptr;
}

TQXRTFProps* TQXCursorCharAttrInterface::RTFProps() const {
  // The cursor's properties are taken even when the place is fixed. Without a cursor and a fixed
  // paragraph the result is null.
  if (cursor_) return cursor_->RTFProps();
  return fixed_ ? fixed_.par->RTFProps() : nullptr;
}

// Returns the paragraph, which may be missing.
TParagraph* TQXCursorCharAttrInterface::AboutToChange(TParagraph* par, TQXUndoType type) const {
  if (!par) return nullptr;
  // Undo must be saved before the caller changes anything. The cursor needs no test here: a
  // paragraph without a fixed place can only have come from it.
  if (!fixed_ && cursor_->RecordsUndo())
    cursor_->DataCollection().UndoBufferSaveTo(par, type, qxutChangeAttributes);
  // The flag is set before the change, for a fixed place as well, although that records no undo.
  par->Include(paprMustInit);
  return par;
}

// ---- The character

uint32_t TQXCursorCharAttrInterface::CharAttr() const {
  return WorkParagraph() ? WorkParagraph()->CharAttr(WorkPosInPar()) : 0;
}

void TQXCursorCharAttrInterface::SetCharAttr(uint32_t word) {
  TParagraph* par = WorkParagraph();
  // An empty paragraph has no character but still takes a word. In a paragraph with text, a place
  // that is not at a character is refused.
  if (AtCharacter() || (par && par->CharCount() == 0))
    AboutToChange(par, qxuReplaceParText)->SetCharAttr(WorkPosInPar(), word);
}

TQXCharAttr TQXCursorCharAttrInterface::StoredRecord() const {
  return AtCharacter() ? RTFProps()->Attributes().GetCharAttr(CharAttr()) : TQXCharAttr{};
}

bool TQXCursorCharAttrInterface::Store(const TQXCharAttr& ca) {
  TParagraph* par = WorkParagraph();
  // At a character the paragraph must want attributes; elsewhere it must be empty. False means
  // that nothing was written.
  if (!par || (AtCharacter() ? !par->NeedAttr() : par->CharCount() > 0)) return false;
  // The index is put into the present word instead of building a new word from the record alone.
  SetCharAttr(WithCharAttrIndex(CharAttr(), RTFProps()->Attributes().GetIndex(ca)));
  return true;
}

template <class Change>
void TQXCursorCharAttrInterface::ChangeRecord(Change change) {
  if (!AtCharacter()) return;
  // Starting from the pending copy lets changes in a bracket add up. If one call sets a colour and
  // the next a size, the second finds the colour in pending_, and one record with both is stored
  // at the end.
  TQXCharAttr ca = pending_.value_or(StoredRecord());
  change(ca);
  if (updates_ > 0)
    pending_ = ca;
  else
    Store(ca);
}

std::optional<int> TQXCursorCharAttrInterface::GetIntValue(int code) const {
  // This reads the stored record and passes over pending_, unlike StyleBitsToChange.
  return TQXCharAttrInterface::Get(StoredRecord(), code);
}

int TQXCursorCharAttrInterface::StyleBitsToChange(int code) const {
  // Bits must be worked out from the pending record, or a second change of bits in one bracket
  // would undo the first.
  return pending_.value_or(StoredRecord()).Value(code);
}

void TQXCursorCharAttrInterface::SetIntValue(int code, int value) {
  // Codes up to kLastChar belong to the character's record and obey the bracket. Higher ones are
  // set in the paragraph at once, but still only if the place is at a character.
  if (code <= attr::kLastChar)
    ChangeRecord([&](TQXCharAttr& ca) { TQXCharAttrInterface::Put(ca, code, value); });
  else if (AtCharacter())
    AboutToChange(WorkParagraph(), qxuUpdateAttr)->ASet(static_cast<uint8_t>(code), value);
}

void TQXCursorCharAttrInterface::DelIntValue(int code) {
  if (code <= attr::kLastChar)
    SetIntValue(code, -1);
  else if (TParagraph* par = AboutToChange(WorkParagraph(), qxuUpdateAttr))
    par->ADel(static_cast<uint8_t>(code));
  // A bracket may hold many deletions, so the engines are not told to reformat for each of them.
  // Without a cursor there is no document to tell.
  if (!cursor_ || updates_ > 0) return;
  cursor_->DataCollection().BroadcastToEngines(EngineMessage::Reformat);
  cursor_->DataCollection().BroadcastToEngines(EngineMessage::Repaint);
}

void TQXCursorCharAttrInterface::SetCharStyles(int mask, int on) {
  ChangeRecord([&](TQXCharAttr& ca) { TQXCharAttrInterface::SetCharStyles(ca, mask, on); });
}

void TQXCursorCharAttrInterface::Clear() {
  ChangeRecord([](TQXCharAttr& ca) { ca = {}; });
}

void TQXCursorCharAttrInterface::BeginUpdate() {
  ++updates_;
}

bool TQXCursorCharAttrInterface::EndUpdate() {
  // Brackets nest, and only the outermost end stores: after two calls of BeginUpdate the first
  // EndUpdate returns false and the second writes. An end without a beginning leaves the count at
  // 0.
  if (updates_ < 1 || --updates_ > 0 || !pending_) return false;
  // pending_ is emptied before Store runs, so the next bracket starts from the stored record
  // whether or not this one could be written.
  return Store(*std::exchange(pending_, std::nullopt));
}

// ---- The paragraph

std::optional<int> TQXCursorCharAttrInterface::AGet(uint8_t code) const {
  return ActiveParagraph() ? ActiveParagraph()->AGet(code) : std::nullopt;
}

std::optional<int> TQXCursorCharAttrInterface::AGetBaseStyle() const {
  return ActiveParagraph() ? std::optional(ActiveParagraph()->Style()) : std::nullopt;
}

int TQXCursorCharAttrInterface::GetStyle() const {
  // Without a paragraph the style is 0; AGetBaseStyle can tell the difference.
  return AGetBaseStyle().value_or(0);
}

int TQXCursorCharAttrInterface::TabstopCount() const {
  // Tab stops are those of the caret's paragraph, also under ModifyCellsOnly, where the setters
  // below may reach the cell.
  return WorkParagraph() ? WorkParagraph()->TabstopCount() : 0;
}

TabStop TQXCursorCharAttrInterface::TabstopGet(int nr) const {
  return WorkParagraph() ? WorkParagraph()->TabstopGet(nr) : TabStop{};
}

void TQXCursorCharAttrInterface::ASet(uint8_t code, int value) {
  // Like the setters that follow, this does nothing without a paragraph. Undo is saved even if the
  // value turns out to be the same.
  if (TParagraph* par = AboutToChange(ActiveParagraph(), qxuUpdateAttr)) par->ASet(code, value);
}

void TQXCursorCharAttrInterface::ADel(uint8_t code) {
  if (TParagraph* par = AboutToChange(ActiveParagraph(), qxuUpdateAttr)) par->ADel(code);
}

void TQXCursorCharAttrInterface::AInc(uint8_t code, int offset, int minValue) {
  if (TParagraph* par = AboutToChange(ActiveParagraph(), qxuUpdateAttr)) par->AInc(code, offset, minValue);
}

void TQXCursorCharAttrInterface::ASetColor(uint8_t code, Colour colour) {
  if (TParagraph* par = AboutToChange(ActiveParagraph(), qxuUpdateAttr)) par->ASetColor(code, colour);
}

void TQXCursorCharAttrInterface::ASetAdd(uint8_t code, uint32_t bits) {
  if (TParagraph* par = AboutToChange(ActiveParagraph(), qxuUpdateAttr)) par->ASetAdd(code, bits);
}

void TQXCursorCharAttrInterface::ASetDel(uint8_t code, uint32_t bits) {
  if (TParagraph* par = AboutToChange(ActiveParagraph(), qxuUpdateAttr)) par->ASetDel(code, bits);
}

void TQXCursorCharAttrInterface::ASetNeutral(uint8_t code, int value) {
  if (TParagraph* par = AboutToChange(ActiveParagraph(), qxuUpdateAttr)) par->ASetNeutral(code, value);
}

void TQXCursorCharAttrInterface::ASetBaseStyle(int styleNr) {
  if (TParagraph* par = AboutToChange(ActiveParagraph(), qxuUpdateBaseStyle)) par->ASetBaseStyle(styleNr);
}

void TQXCursorCharAttrInterface::TabstopMove(int from, int to) {
  if (TParagraph* par = AboutToChange(WorkParagraph(), qxuUpdateAttr)) par->TabstopMove(from, to);
}

void TQXCursorCharAttrInterface::TabstopClear() {
  if (TParagraph* par = AboutToChange(WorkParagraph(), qxuUpdateAttr)) par->TabstopClear();
}

bool TQXCursorCharAttrInterface::TabstopAdd(int position, TTabKind kind, TTabFill fill, int colorNr) {
  // Undo is saved before it is known whether a tab stop can be added, so a result of false does
  // not mean that no undo was recorded.
  TParagraph* par = AboutToChange(WorkParagraph(), qxuUpdateAttr);
  return par && par->TabstopAdd(position, kind, fill, colorNr);
}

bool TQXCursorCharAttrInterface::TabstopDelete(int position) {
  TParagraph* par = AboutToChange(WorkParagraph(), qxuUpdateAttr);
  return par && par->TabstopDelete(position);
}

void TQXCursorCharAttrInterface::SetStyle(int styleNr, StyleClearing clearing) {
  // Clearing attributes can reach the characters too, so undo then keeps the paragraph's text and
  // not only its attributes.
  const TQXUndoType type = clearing.parAttr || clearing.charAttr ? qxuReplaceParText : qxuUpdateAttr;
  if (TParagraph* par = AboutToChange(ActiveParagraph(), type)) par->SetStyle(styleNr, clearing);
}

}  // namespace vexa
