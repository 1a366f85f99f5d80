#include "wordproc/core/interfaces/selection_attr.h"

#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/finder.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/merged_attributes.h"
#include "wordproc/core/interfaces/record_attr.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {

TQXSelectedTextAttrInterface::TQXSelectedTextAttrInterface(TQXRTFDataCursor* cursor) : cursor_(cursor) {}
TQXSelectedTextAttrInterface::~TQXSelectedTextAttrInterface() = default;

TQXRTFProps* TQXSelectedTextAttrInterface::RTFProps() const {
  if (OnGetRTFProps) return OnGetRTFProps();
  return Cursor() ? Cursor()->RTFProps() : nullptr;
}

// ---- Reading

bool TQXSelectedTextAttrInterface::ReadAttributes(bool always) const {
  if (!always && !stale_) return true;
  merged_ = std::make_unique<MergedAttributes>(RTFProps());
  stale_ = !Cursor() || !RTFProps() || !Gather(*merged_);
  merged_->style.TabStopSort();
  merged_->differentTabs.TabStopSort();
  return !stale_;
}

bool TQXSelectedTextAttrInterface::Gather(MergedAttributes& merged) const {
  const TQXRTFDataCursor& cursor = *Cursor();
  const TextSpan selection = cursor.Selection();
  if (!selection) return false;
  const TQXRTFDataCollectionBase& document = cursor.DataCollection();
  if (cursor.RTFEngine() && !cursor.EngineHas(qxDontInitSelTextAttrWithDefaultFont))
    merged.plainText = document.ANSITextAttr()->CA();
  merged.addAllDifferentTabs = !selection.start.par->Cell();
  for (const TextSpan& span : cursor.SelectedSpans()) {
    ForEachPiece(span, [&](TParagraph& par, int from, int to) {
      if (!TouchesParagraph(span, par)) return;
      merged.AddParagraph(par);
      merged.AddCharacters(par, from, to);
    });
  }
  if (!merged.hasRun)
    merged.AddRun(*selection.start.par, selection.start.par->GetCharAttr(selection.start.pos));
  return true;
}

const MergedAttributes* TQXSelectedTextAttrInterface::Merged() const {
  return ReadAttributes(false) ? merged_.get() : nullptr;
}

std::optional<int> TQXSelectedTextAttrInterface::GetIntValue(int code) const {
  return AGet(static_cast<uint8_t>(code));
}

std::optional<int> TQXSelectedTextAttrInterface::AGet(uint8_t code) const {
  const MergedAttributes* merged = Merged();
  if (!merged) return std::nullopt;
  return code <= attr::kLastChar ? TQXCharAttrInterface::Get(merged->ca, code) : merged->style.AGet(code);
}

std::optional<int> TQXSelectedTextAttrInterface::AGetInherited(uint8_t code) const {
  const MergedAttributes* merged = Merged();
  if (!merged) return std::nullopt;
  if (const std::optional<int> value = merged->style.AGetInherited(code)) return value;
  const TParagraph* par = Cursor()->ActiveParagraph();
  return par ? par->AGetInherited(code) : std::nullopt;
}

std::optional<int> TQXSelectedTextAttrInterface::AGetBaseStyle() const {
  const MergedAttributes* merged = Merged();
  return merged && !merged->baseStyleDiffers ? std::optional(merged->style.Style()) : std::nullopt;
}

int TQXSelectedTextAttrInterface::GetStyle() const {
  return AGetBaseStyle().value_or(0);
}

TQXActiveNumbering TQXSelectedTextAttrInterface::Numbering() const {
  return ReadAttributes(true) ? merged_->numbering : TQXActiveNumbering{};
}

int TQXSelectedTextAttrInterface::TabstopCount() const {
  const MergedAttributes* merged = Merged();
  return merged ? merged->style.TabstopCount() : 0;
}

TabStop TQXSelectedTextAttrInterface::TabstopGet(int nr) const {
  const MergedAttributes* merged = Merged();
  return merged ? merged->style.TabstopGet(nr) : TabStop{};
}

int TQXSelectedTextAttrInterface::TabstopDiffCount() const {
  return merged_ ? merged_->differentTabs.TabstopCount() : 0;
}

TabStop TQXSelectedTextAttrInterface::TabstopDiffGet(int nr) const {
  return merged_ ? merged_->differentTabs.TabstopGet(nr) : TabStop{};
}

uint32_t TQXSelectedTextAttrInterface::CharAttr() const {
  const MergedAttributes* merged = Merged();
  return merged ? RTFProps()->Attributes().GetIndex(merged->ca) : 0;
}

// ---- The queue

void TQXSelectedTextAttrInterface::Queue(TQXTextStyleApplyRecOp op, int a, uint32_t b, int c) {
  queue_.push_back({a, b, c, op});
}

void TQXSelectedTextAttrInterface::Change(TQXTextStyleApplyRecOp op, int a, uint32_t b, int c) {
  Queue(op, a, b, c);
  ApplyChanges();
}

void TQXSelectedTextAttrInterface::Clear() {
  stale_ = true;
  applyMode_ = false;
  queue_.clear();
}

void TQXSelectedTextAttrInterface::BeginUpdate() {
  ++updates_;
  applyMode_ = false;
}

bool TQXSelectedTextAttrInterface::EndUpdate() {
  if (updates_ < 1 || --updates_ > 0 || applyMode_) return false;
  ApplyChanges();
  return true;
}

void TQXSelectedTextAttrInterface::Apply() {
  applyMode_ = true;
  ApplyChanges();
}

void TQXSelectedTextAttrInterface::ApplyChanges() {
  if (!applyMode_ && updates_ > 0) return;
  const std::vector<TQXTextStyleApplyRec> changes = applyMode_ ? queue_ : std::exchange(queue_, {});
  if (!Cursor()) return;
  if (!changes.empty()) ApplyIt(changes);
  stale_ = true;
  if (reformatNotRequired_) return;
  Cursor()->DataCollection().BroadcastToEngines(EngineMessage::Reformat);
  Cursor()->DataCollection().BroadcastToEngines(EngineMessage::Repaint);
}

void TQXSelectedTextAttrInterface::ApplyIt(std::span<const TQXTextStyleApplyRec> changes) {
  Cursor()->ApplyChangesRec(changes);
}

// ---- Characters

void TQXSelectedTextAttrInterface::SetCharAttr(uint32_t word) {
  if (!RTFProps()) return;
  const TQXCharAttr ca = RTFProps()->Attributes().GetCharAttr(word);
  for (int code = 1; code <= attr::kLastChar; ++code)
    if (ca.Has(code)) Queue(qxCharASet, ca.Value(code), 0, code);
  ApplyChanges();
}

void TQXSelectedTextAttrInterface::SetIntValue(int code, int value) {
  if (code > attr::kLastChar) return ASet(static_cast<uint8_t>(code), value);
  value < 0 ? DelIntValue(code) : Change(qxCharASet, value, 0, code);
}

void TQXSelectedTextAttrInterface::DelIntValue(int code) {
  Change(code > attr::kLastChar ? qxStyleADel : qxCharADel, 0, 0, code);
}

void TQXSelectedTextAttrInterface::SetCharStyles(int mask, int on) {
  Change(qxCharAMask, mask, 0, on);
}

void TQXSelectedTextAttrInterface::SwitchStyles(TQXTextStyleApplyRecOp op, WrtStyle styles) {
  if (const uint32_t bits = styles.ToBits() & kKnownWrtStyleBits) Queue(op, 0, bits, attr::CharStyleON);
  ApplyChanges();
}

void TQXSelectedTextAttrInterface::IncludeStyle(TOneWrtStyle style) {
  SwitchStyles(qxCharAAdd, {style});
}

void TQXSelectedTextAttrInterface::IncludeStyles(WrtStyle styles) {
  if (styles.Has(afsUnderline)) Queue(qxCharADel, 0, 0, attr::UnderlineMode);
  SwitchStyles(qxCharAAdd, styles);
}

void TQXSelectedTextAttrInterface::ExcludeStyles(WrtStyle styles) {
  if (styles.Has(afsUnderline)) {
    Queue(qxCharADel, 0, 0, attr::UnderlineMode);
    Queue(qxCharADel, 0, 0, attr::UnderlineColor);
  }
  SwitchStyles(qxCharASub, styles);
}

void TQXSelectedTextAttrInterface::ToggleCharstyle(WrtStyle styles) {
  const bool anyOn = WrtStyle::FromBits(GetIntValue(attr::CharStyleON).value_or(0)).HasAny(styles);
  anyOn ? ExcludeStyles(styles) : SwitchStyles(qxCharAAdd, styles);
}

void TQXSelectedTextAttrInterface::SetCAFSStyle(uint32_t addBits, uint32_t delBits) {
  if (addBits != 0) Queue(qxAddCAFS, 0, addBits);
  if (delBits != 0) Queue(qxDelCAFS, 0, delBits);
  if (addBits != 0 || delBits != 0) ApplyChanges();
}

// ---- Paragraphs

void TQXSelectedTextAttrInterface::ASet(uint8_t code, int value) {
  Change(qxStyleASet, value, 0, code);
}

void TQXSelectedTextAttrInterface::ADel(uint8_t code) {
  Change(qxStyleADel, 0, 0, code);
}

void TQXSelectedTextAttrInterface::ASetBaseStyle(int styleNr) {
  Change(qxStyleASetBaseStyle, styleNr);
}

void TQXSelectedTextAttrInterface::AInc(uint8_t code, int offset, int minValue) {
  if (code > attr::kLastChar)
    Change(qxStyleAInc, offset, code, minValue);
  else
    Change(qxCharAIncrement, offset, static_cast<uint32_t>(minValue), code);
}

void TQXSelectedTextAttrInterface::ASetColor(uint8_t code, Colour colour) {
  colour == kNoColour || !RTFProps() ? ADel(code) : ASet(code, RTFProps()->AddVisibleColor(colour));
}

void TQXSelectedTextAttrInterface::ASetAdd(uint8_t code, uint32_t bits) {
  Change(qxStyleAAdd, 0, bits, code);
}

void TQXSelectedTextAttrInterface::ASetDel(uint8_t code, uint32_t bits) {
  Change(qxStyleASub, 0, bits, code);
}

void TQXSelectedTextAttrInterface::ASetNeutral(uint8_t code, int value) {
  value != 0 ? ASet(code, value) : ADel(code);
}

bool TQXSelectedTextAttrInterface::TabstopAdd(int position, TTabKind kind, TTabFill fill, int colorNr) {
  Change(qxTabSet, position, TabStop{position, kind, fill, colorNr}.Flags());
  return true;
}

bool TQXSelectedTextAttrInterface::TabstopDelete(int position) {
  Change(qxTabDel, position);
  return true;
}

void TQXSelectedTextAttrInterface::TabstopMove(int from, int to) {
  Change(qxTabMove, from, 0, to);
}

void TQXSelectedTextAttrInterface::TabstopClear() {
  Change(qxTabClear);
}

void TQXSelectedTextAttrInterface::SetStyle(int styleNr, StyleClearing clearing) {
  Change(qxSetStyle, styleNr,
         (clearing.parAttr ? kApplyClearsParAttr : 0) | (clearing.charAttr ? kApplyClearsCharAttr : 0));
}

void TQXSelectedTextAttrInterface::ClearAttr(bool clearParAttr, bool clearCharAttr) {
  if (clearParAttr) Queue(qxClearParAttr);
  if (clearCharAttr) Queue(qxClearCharAttr);
  ApplyChanges();
}

void TQXSelectedTextAttrInterface::ClearAttrOverride() {
  Queue(qxClearParAttrOverride);
  Change(qxClearCharAttrOverride);
}

void TQXSelectedTextAttrInterface::AutoIndentFirst(int tabWidth) {
  Change(qxAutoIndent, tabWidth);
}

void TQXSelectedTextAttrInterface::SetNumberIndent() {
  Change(qxSetNumberIndent);
}

void TQXSelectedTextAttrInterface::IncIndent() {
  Change(qxIncIndent, 1);
}

void TQXSelectedTextAttrInterface::DecIndent() {
  Change(qxIncIndent, -1);
}

void TQXSelectedTextAttrInterface::StepNumberingLevel(int step) {
  Queue(qxStyleAInc, step, attr::NumberLevel, 0);
  Change(qxSetNumberIndent);
}

void TQXSelectedTextAttrInterface::SelParSetQXSS(std::u16string_view attributeText) {
  if (RTFProps()) RTFProps()->SetCurrentQXCSS(attributeText);
  Change(qxParSetQXCSS);
}

// ---- The finder's match

bool TQXFoundTextAttrInterface::Gather(MergedAttributes& merged) const {
  const TextSpan match = Cursor()->Finder().Match();
  ForEachPiece(match, [&](TParagraph& par, int from, int to) { merged.AddCharacters(par, from, to); });
  return static_cast<bool>(match);
}

void TQXFoundTextAttrInterface::ApplyIt(std::span<const TQXTextStyleApplyRec> changes) {
  if (const TextSpan match = Cursor()->Finder().Match()) Cursor()->ApplyChangesRec(changes, match);
}

}  // namespace vexa
