// Plays recorded changes on one paragraph or style.
#include <algorithm>
#include <cstdlib>
#include <limits>

#include "platform/runtime/numbers.h"
#include "wordproc/core/attributes/text_style.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/engine_link.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/section_props.h"

namespace vexa {
namespace {

constexpr int kFallbackTabWidth = 360;
constexpr int kNarrowestText = 360;  // what an indent leaves of the line
// A tab stop that lies more default widths away than these is not taken for an indent.
constexpr int kIndentReach = 3;
constexpr int kHangingReach = 4;
constexpr int kNoLimit = std::numeric_limits<int>::max();

class Playback {
 public:
  explicit Playback(TQXTextStyle& style);
  void PlayCharRecord(const TQXTextStyleApplyRec& record);
  void PlayRecord(const TQXTextStyleApplyRec& record);

 private:
  void Increment(uint8_t code, int offset, int minimum);
  void StepLevel(int offset, int minimum);
  void StepIndent(bool back);
  bool DecreaseIndent();
  void IncreaseIndent();
  void KeepFirstLineInside();
  void HangToStop(int tabWidth);
  bool TakeIndentsOf(const TQXTextStyle* numbering);
  int Left() const { return style_.AGetDef(attr::IndentLeft, 0); }

  TQXTextStyle& style_;
  TQXRTFDataCollectionBase* document_ = nullptr;  // of a paragraph
  int tabWidth_ = kFallbackTabWidth;
  bool numberIndents_ = false;
};

Playback::Playback(TQXTextStyle& style) : style_(style) {
  const auto* paragraph = As<TParagraph>(&style);
  if (!paragraph) return;
  numberIndents_ = true;
  document_ = paragraph->Document();
  if (!document_) return;
  if (document_->Header()->DefaultTabstop() > 0) tabWidth_ = document_->Header()->DefaultTabstop();
  if (const EngineLink* engine = document_->Cursor()->RTFEngine())
    numberIndents_ = !engine->EditOptionsEx().Has(qxDontUseNumberIndents);
}

void Playback::PlayCharRecord(const TQXTextStyleApplyRec& record) {
  const auto code = static_cast<uint8_t>(record.CValue);
  switch (record.Op) {
    case qxCharAClear: return style_.AClearCharAttr();
    case qxCharASet: style_.ASet(code, record.AValue); return;
    case qxCharAAdd:
    case qxCharASub:
      if (code == attr::CharStyleON)
        return style_.ASetCharStyle(record.Op == qxCharAAdd, WrtStyle::FromBits(record.BValue));
      return record.Op == qxCharAAdd ? style_.ASetAdd(code, record.BValue)
                                     : style_.ASetDel(code, record.BValue);
    case qxCharADel: return style_.ADel(code);
    case qxCharAMask:
      style_.ASetProp(attr::CharStyleMask, record.AValue).ASet(attr::CharStyleON, record.CValue);
      return;
    case qxCharAIncrement: return style_.AInc(code, record.AValue, static_cast<int>(record.BValue));
    default: return;
  }
}

void Playback::PlayRecord(const TQXTextStyleApplyRec& record) {
  const auto code = static_cast<uint8_t>(record.CValue);
  switch (record.Op) {
    case qxStyleAClear: return style_.SetWords({});
    case qxStyleASetBaseStyle: return style_.ASetBaseStyle(record.AValue);
    case qxStyleASet: style_.ASet(code, record.AValue); return;
    case qxStyleADel: return style_.ADel(code);
    case qxStyleAAdd: return style_.ASetAdd(code, record.BValue);
    case qxStyleASub: return style_.ASetDel(code, record.BValue);
    case qxStyleAInc: return Increment(static_cast<uint8_t>(record.BValue), record.AValue, record.CValue);
    case qxTabClear: return style_.TabstopClear();
    case qxTabSet: style_.TabstopSet(record.AValue, record.BValue); return;
    case qxTabMove: return style_.TabstopMove(record.AValue, record.CValue);
    case qxTabDel: style_.TabstopDelete(record.AValue); return;
    case qxSetStyle:
      return style_.SetStyle(record.AValue, {.parAttr = (record.BValue & kApplyClearsParAttr) != 0,
                                             .charAttr = (record.BValue & kApplyClearsCharAttr) != 0});
    case qxSetNumberIndent:
      if (const TQXRTFNumberingStyle* element = style_.GetNumberStyleEle()) element->ApplyIndents(&style_);
      return;
    case qxIncIndent: return StepIndent(record.AValue < 0);
    case qxAutoIndent:
      return HangToStop(record.AValue > 0 ? std::min(record.AValue, kMaxTabPosition) : tabWidth_);
    case qxClearParAttr: return style_.ADelAllFromTo(attr::kFirstPar, attr::kLastLayout);
    case qxClearCharAttr: return style_.AClearCharAttr();
    case qxClearParAttrOverride: return style_.ADelAllDefinedIn(style_.ABaseStyle());
    case qxParSetQXCSS:
      if (style_.RTFProps()) style_.ASetQXSS(style_.RTFProps()->CurrentQXCSS());
      return;
    default: return;
  }
}

void Playback::Increment(uint8_t code, int offset, int minimum) {
  if (code == attr::NumberLevel) return StepLevel(offset, minimum);
  if (code == attr::CharFontSize && style_.AGetDef(code, 0) <= 0) {
    int size = style_.AGetDefInherited(code, 0);
    if (size <= 0 && document_) size = document_->ANSITextAttr()->GetIntValue(code).value_or(0);
    style_.ASet(code, size > 0 ? size : Round(QXDefaultFontSize * 100.0));
  }
  style_.AInc(code, offset, minimum);
}

void Playback::StepLevel(int offset, int minimum) {
  const int64_t level =
      std::max<int64_t>(int64_t{style_.AGetDefInherited(attr::NumberLevel, 0)} + offset, minimum);
  if (level < 1) {
    style_.ADelAllIn({attr::NumberLevel, attr::NumberStyle});
    if (numberIndents_) style_.ADel(attr::IndentFirst);
    return;
  }
  const TQXRTFNumberingStyle* element = style_.GetNumberStyleEle();
  OutlineLevels members;
  if ((!element || element->Group() == 0) && style_.RTFProps() &&
      style_.RTFProps()->NumberStyles().InitGroupArray(-1, members) > 0)
    style_.ASet(attr::NumberStyle, (*std::ranges::find_if(members, std::identity()))->ID());
  if (level <= kOutlineLevels) style_.ASet(attr::NumberLevel, static_cast<int>(level));
}

bool Playback::TakeIndentsOf(const TQXTextStyle* numbering) {
  if (!numberIndents_ || !numbering) return false;
  const auto left = numbering->AGet(attr::IndentLeft), first = numbering->AGet(attr::IndentFirst);
  if (!left || !first) return false;
  style_.ASetNeutral(attr::IndentFirst, *first);
  style_.ASetNeutral(attr::IndentLeft, *left);
  return true;
}

void Playback::StepIndent(bool back) {
  const TQXRTFNumberingStyle* element = style_.GetNumberStyleEle();
  if (!TakeIndentsOf(element && element->Group() > 0 ? &element->TextStyle() : nullptr)) {
    if (!back)
      IncreaseIndent();
    else if (!DecreaseIndent())
      return;  // a hanging first line must not bring the indent back
  }
  KeepFirstLineInside();
}

// False when no indent is left.
bool Playback::DecreaseIndent() {
  int position = style_.TabstopGetPrev(Left(), tabWidth_).position;
  if (std::abs(position - Left()) > int64_t{kIndentReach} * tabWidth_) position = Left() - tabWidth_;
  if (position > 0)
    style_.ASet(attr::IndentLeft, position);
  else
    style_.ADel(attr::IndentLeft);
  return position > 0;
}

void Playback::IncreaseIndent() {
  int64_t position = style_.TabstopGetNext(Left(), kNoLimit, tabWidth_).position;
  if (std::abs(position - Left()) > int64_t{kIndentReach} * tabWidth_) position = int64_t{Left()} + tabWidth_;
  if (position >
      int64_t{style_.TextAreaWidth()} - style_.AGetDefInherited(attr::IndentRight, 0) - kNarrowestText)
    return;
  if (position < 1)
    style_.ADel(attr::IndentLeft);
  else
    style_.ASet(attr::IndentLeft, static_cast<int>(position));
}

void Playback::KeepFirstLineInside() {
  int left = Left(), first = style_.AGetDef(attr::IndentFirst, 0);
  const TQXTextStyle* numbering = style_.GetNumberStyle();
  if (first < 0 && left == 0) {
    left = -first;
  } else if (numbering && left < numbering->AGetDef(attr::IndentLeft, tabWidth_)) {
    left = numbering->AGetDef(attr::IndentLeft, tabWidth_);
    first = -left;
    style_.ASet(attr::IndentFirst, first);
  }
  left = std::max(left, 0);
  style_.ASet(attr::IndentLeft, left);
  if (left + first < 0) style_.ASet(attr::IndentFirst, -left);
}

void Playback::HangToStop(int tabWidth) {
  if (TakeIndentsOf(style_.GetNumberStyle())) return;
  const int left = Left();
  int position = style_.TabstopGetPrev(left, tabWidth).position;
  if (position == 0) {
    position = style_.TabstopGetNext(left, kNoLimit, tabWidth).position;
    if (std::abs(left - position) > int64_t{kHangingReach} * tabWidth) position = left + tabWidth;
    style_.ASet(attr::IndentLeft, position);
  }
  style_.ASet(attr::IndentFirst, left - position);
}

}  // namespace

void TQXTextStyle::DoPlayback(std::span<const TQXTextStyleApplyRec> records, bool applyCharAttr) {
  Playback playback(*this);
  for (const TQXTextStyleApplyRec& record : records) {
    if (applyCharAttr) playback.PlayCharRecord(record);
    playback.PlayRecord(record);
  }
}

}  // namespace vexa
