// Where a picture or text box stands on the page, and how the text flows around it.
#include <algorithm>
#include <cstdlib>

#include "formats/rtf/reading.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"
#include "wordproc/objects/text_box.h"

namespace vexa::rtf {
namespace {

constexpr int kFromMargin = 2;

TTextObjWrap WrapOf(const Shape& shape) {
  switch (shape.wrap) {
    case 1: return qxwrUseWholeLine;
    case 2:
    case 4:
    case 5: {
      constexpr TTextObjWrap kSides[] = {qxwrBoth, qxwrLeft, qxwrRight};
      return static_cast<size_t>(shape.wrapSide) < std::size(kSides) ? kSides[shape.wrapSide] : qxwrAutomatic;
    }
    default: return qxwrNone;
  }
}

}  // namespace

void Reading::ApplyShapeWord(const ControlWord& word, int value) {
  switch (word.As<ShapeWord>()) {
    case ShapeWord::Group: group_->ends.shape = true; return;
    case ShapeWord::Edge: shape_.edges[word.detail] = value; return;
    case ShapeWord::FromTopMargin:
      if (value != kFromMargin) return;
      shape_.fromTopMargin = true;
      [[fallthrough]];
    case ShapeWord::FromPage:
      shape_.fromPage = true;
      shape_.fromParagraph = false;
      return;
    case ShapeWord::FromParagraph: shape_.fromParagraph = true; return;
    case ShapeWord::FromLeftMargin:
      if (value != kFromMargin) return;
      shape_.horizontal = kFromMargin;
      shape_.fromParagraph = false;
      return;
    case ShapeWord::Horizontal:
      if (!origin_.MistakesShapeColumns()) shape_.horizontal = value;
      return;
    case ShapeWord::Wrap: shape_.wrap = value; return;
    case ShapeWord::WrapSide: shape_.wrapSide = value; return;
    case ShapeWord::BelowText: shape_.belowText = value; return;
    case ShapeWord::Order: shape_.order = value; return;
    case ShapeWord::Position: shape_.position = value; return;
    case ShapeWord::Flags: shape_.flags |= value; return;
    case ShapeWord::LineWidth: drawing_.dplinew = value; return;
    case ShapeWord::FrameParameter: objectParameters_.frame = value; return;
    case ShapeWord::ModeParameter: objectParameters_.mode = value; return;
    case ShapeWord::IntegerParameter: objectParameters_.integer = value; return;
    case ShapeWord::RenderMode: reader_.objectRenderMode_ = value; return;
    case ShapeWord::OpenTag:
      objectParameters_.openTag = value;
      objectParameters_.closeTag = 0;
      return;
    case ShapeWord::CloseTag:
      objectParameters_.openTag = 0;
      objectParameters_.closeTag = value;
      return;
  }
}

void Reading::EndShapeProperty() {
  const std::u16string name(Trim(std::exchange(shape_.propertyName, {})));
  if (name.empty() || collected_.empty()) return;
  if (name == u"fHorizRule") {
    shape_.isRule = StrToIntDef(collected_, 1) != 0;
  } else if (name == u"dxHeightHR") {
    shape_.ruleHeight = StrToIntDef(collected_, 0);
  } else {
    if (SameText(name, u"wzName")) shape_.isWatermark = StartsWithText(collected_, u"PowerPlusWaterMarkObj");
    shape_.properties.push_back(name + u'=' + collected_);
  }
}

void Reading::PlaceShape(TQXTextObj& object) {
  const auto [left, top, right, bottom] = shape_.edges;
  if (shape_.fromParagraph || shape_.fromPage || !shape_.inLine) {
    object.Include(shape_.fromParagraph ? qxobjRelativeToParagraph : qxobjRelativeToPage);
    object.SetRelX(std::min(left, right) + (shape_.horizontal == kFromMargin ? layout_.margl : 0));
    const int topMargin = layout_.margt - (flow_.inHeader ? layout_.marg_header : 0);
    object.SetRelY(std::min(top, bottom) + (!shape_.fromParagraph && shape_.fromTopMargin ? topMargin : 0));
    if (shape_.order > 0) {
      object.SetIParam(shape_.order);
      hasOrderedShapes_ = true;
    }
  }
  object.SetWrap(WrapOf(shape_));
  if (shape_.belowText == 1) object.Include(qxobjObjectUnderText);
  if (shape_.position == 1) object.Include(qxobjPositionInMargin);
  if (shape_.position == 2) object.Include(qxobjPositionAtCenter);
  if (shape_.position == 3) object.Include(qxobjPositionAtRight);
  if (shape_.flags & 1) object.Include(qxobjDisableAutoSize);
  ApplyObjectFlags(object);
  objectParameters_.frame = objectParameters_.mode = 0;

  if (left != right && top != bottom && object.Width() == 0 && object.Height() == 0) {
    object.SetWidth(std::abs(right - left));
    object.SetHeight(std::abs(bottom - top));
  }
}

void Reading::ApplyObjectFlags(TQXTextObj& object) const {
  constexpr TQXTextObjFrames kFrames{qxframeFine, qxframe1pt, qxframe2pt, qxframeShadow};
  for (size_t bit = 0; bit < std::size(kModeParameterBits); ++bit)
    if (objectParameters_.mode & 1 << bit) object.Include(kModeParameterBits[bit]);
  if (objectParameters_.frame != 0)
    object.SetFrame(object.Frame() |
                    (TQXTextObjFrames::FromBits(static_cast<uint8_t>(objectParameters_.frame)) & kFrames));
}

// A shape without a picture must not place the next one.
void Reading::EndShape() {
  if (textBox_) std::exchange(textBox_, nullptr)->ApplyDoParams(drawing_);
  drawing_ = {};
  shape_ = {};
}

}  // namespace vexa::rtf
