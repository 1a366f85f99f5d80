// Which number style a paragraph or style has, and giving it one.
#include "wordproc/core/attributes/text_style.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {
namespace {

// Whether the numbering attributes stand in the styles themselves, and no number style is asked.
bool StylesControlNumbering(const TQXTextStyle& style) {
  // A style without a text block has no document whose switches could be asked, so
  // GetNumberStyleEx goes to the number styles of its properties.
  if (!style.RTFDataBlock()) return false;
  const TQXRTFDataCollectionBase& document = *style.RTFDataBlock()->DataCollection();
  // The second switch spares paragraphs: where it stands alone, a style takes its numbering from
  // its own chain while a paragraph still asks the number styles.
  return document.Has(qxfNumberingControlledByStyles) ||
         (document.Has(qxDisableNumberPropsInStyles) && !dynamic_cast<const TParagraph*>(&style));
}

}  // namespace

NumberingInfo TQXTextStyle::GetNumberStyleEx() const {
  if (!StylesControlNumbering(*this))
    return props_ ? props_->NumberStyles().FindParNumberStyle(this) : NumberingInfo();
  // The search begins with this object, and a NumberMode of 0 does not end it, so a base style can
  // still give the numbering. The level then comes from the giver too, not from the object that
  // was asked.
  const TQXTextStyle* giver =
      FindInChain([](const TQXTextStyle& style) { return style.AGetDef(attr::NumberMode, 0) > 0; });
  if (!giver) return {.skipNumber = true};
  return {.style = const_cast<TQXTextStyle*>(giver), .level = giver->AGetDef(attr::NumberLevel, 0)};
}

// The qualified call is not virtual, so an override of GetNumberStyleEx is not asked here, while
// IsNumbered does ask it.
TQXRTFNumberingStyle* TQXTextStyle::GetNumberStyleEle() const {
  return TQXTextStyle::GetNumberStyleEx().element;
}

bool TQXTextStyle::IsNumbered() const {
  const NumberingInfo numbering = GetNumberStyleEx();
  return numbering.style && !numbering.skipNumber;
}

int TQXTextStyle::NumberingLevel() const {
  if (const int level = AGetDef(attr::NumberLevel, 0)) return level;
  const int id = AGetDef(attr::NumberStyle, 0);
  const TQXRTFNumberingStyle* style =
      props_ && id > 0 ? props_->NumberStyles().FindNumberStyle(id, 0) : nullptr;
  return style && style->Group() > 0 ? 1 : 0;
}

void TQXTextStyle::SetNumberingLevel(int level) {
  const int current = AGetDef(attr::NumberLevel, 0);
  if (level == current || level < 0 || level > kOutlineLevels) return;
  // The level differs from the current one, so it is at least 1 here. Going from 2 to 3 skips this
  // block: the number style stays and only NumberLevel is written.
  if (current == 0 && props_) {
    TQXRTFNumberStyleCollection& styles = props_->NumberStyles();
    styles.InitGroupArray(-1);
    if (const TQXRTFNumberingStyle* member = styles.GetGroupItem(level))
      ASet(attr::NumberStyle, member->ID());
  }
  ASet(attr::NumberLevel, level);
  if (auto* paragraph = As<TParagraph>(this)) {
    // The element is looked up after both attributes are written, so that the search sees the new
    // level.
    if (const TQXRTFNumberingStyle* element = GetNumberStyleEle()) element->ApplyIndents(this);
    paragraph->Include(paprMustInit);
  }
}

bool TQXTextStyle::SetNumbering(int numberId, int level, bool applyIndents) {
  const TQXRTFNumberingStyle* style =
      props_ ? props_->NumberStyles().FindNumberStyle(numberId, level) : nullptr;
  // An unknown number style stores zeros and deletes nothing, so AGet still finds both codes
  // afterwards. Otherwise the level comes from the style that was found, not from the argument.
  ASet(attr::NumberStyle, style ? style->ID() : 0);
  ASet(attr::NumberLevel, style ? style->LevelInGroup() : 0);
  if (style && applyIndents) style->ApplyIndents(this);
  return style != nullptr;
}

TQXTextStyle& TQXTextStyle::SetNumberLevel(int level, int indent) {
  if (level <= 0) {
    ADelAllIn({attr::NumberStyle, attr::NumberLevel});
    if (indent != 0) ADelAllIn({attr::IndentLeft, attr::IndentFirst});
    return *this;
  }
  ASet(attr::NumberLevel, level);
  if (props_) ASet(attr::NumberStyle, props_->NumberStyles().AddOutlineStyle(1, level)->ID());
  if (indent > 0) {
    // Level 3 with an indent of 360 gives IndentLeft 1080 and IndentFirst -360, so the first line
    // starts at 720.
    ASet(attr::IndentLeft, static_cast<int>(int64_t{level} * indent));
    ASet(attr::IndentFirst, -indent);
  }
  return *this;
}

}  // namespace vexa
