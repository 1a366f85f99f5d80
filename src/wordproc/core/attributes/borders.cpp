// Between the border attributes and the record that holds them all.
#include <algorithm>
#include <array>

#include "wordproc/core/attributes/text_style.h"
#include "wordproc/core/basics/hashing.h"
#include "wordproc/core/basics/scaling.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {
namespace {

// In twips. AGetBorderWidth reports lines up to this width as 0: 10 gives 0, 15 stays 15.
constexpr int kHairlineWidth = 10;

// Line type, colour or width: its codes, and its places in the record.
struct BorderAspect {
  // The member pointers let one function serve all three aspects: sideCode picks the attribute
  // code of a side, sides the array in the record, and all the value for every side.
  uint8_t allCode;
  uint8_t QXBorderCodes::*sideCode;
  TBorder::Sides TBorder::*sides;
  int TBorder::*all;
};
constexpr BorderAspect kLineTypes{attr::BorderType, &QXBorderCodes::type, &TBorder::BorderType,
                                  &TBorder::AllBorderType};
constexpr BorderAspect kLineColours{attr::BorderColor, &QXBorderCodes::colour, &TBorder::BorderColor,
                                    &TBorder::AllBorderColor};
constexpr BorderAspect kLineWidths{attr::BorderWidth, &QXBorderCodes::width, &TBorder::BorderWidth,
                                   &TBorder::AllBorderWidth};

constexpr std::array<TOneBorderType, kBorderSideCount> kEverySide{
    BlLeft, BlTop, BlRight, BLBottom, BlInsideV, BlInsideH, BlDiagLB, BlDiagRB, BLBar};

bool FlagsDraw(int flags, TOneBorderType side) {
  const int flag = QXBorderCodesOf(side).flag;
  // A side without a flag has to be ruled out first, since a flag of 0 would match any flags.
  return flag != 0 && (WithSidesOfBox(flags) & flag) == flag;
}

// These two return whether the value for all sides is set.
bool ReadAspect(const TQXTextStyle& style, const BorderAspect& aspect, bool overwrite, TBorder& border) {
  const auto all = style.AGet(aspect.allCode);
  if (all) border.*aspect.all = *all;
  for (TOneBorderType side : kEverySide) {
    int& entry = (border.*aspect.sides)[side];
    // Undrawn sides are left alone. Without overwrite only entries of 0 are filled, so 0 also
    // means "not set yet" here. A side's own value goes first, then the one for all sides, then
    // what was there: width 20 for all and 40 for the top give the top 40 and the other drawn
    // sides 20.
    if (border.LineType.Has(side) && (overwrite || entry == 0))
      entry = style.AGetDef(QXBorderCodesOf(side).*aspect.sideCode, all.value_or(entry));
  }
  return all.has_value();
}

// Unlike a colour or width, a line type for all sides wins over that of one, and also over undrawn sides.
bool ReadLineTypes(const TQXTextStyle& style, bool overwrite, TBorder& border) {
  const auto all = style.AGet(attr::BorderType);
  // Without a type for all sides, line types are read just like colours and widths.
  if (!all) return ReadAspect(style, kLineTypes, overwrite, border);
  border.AllBorderType = *all;
  for (int& entry : border.BorderType)
    if (overwrite || entry == 0) entry = *all;
  return true;
}

// Adds to the record and never takes a side away, so borders can be laid over each other. The
// flags must be read first, because ReadAspect looks at LineType to see which sides are drawn.
void ReadOwnBorder(const TQXTextStyle& style, bool overwrite, TBorder& border) {
  if (const int flags = style.AGetDef(attr::BorderFlags, 0)) {
    border.LineType.Add(BlEnabled);
    for (TOneBorderType side : kEverySide)
      if (FlagsDraw(flags, side)) border.LineType.Add(side);
  }
  const bool types = ReadLineTypes(style, overwrite, border);
  const bool colours = ReadAspect(style, kLineColours, overwrite, border);
  const bool widths = ReadAspect(style, kLineWidths, overwrite, border);
  // A single missing value for all sides is enough to clear this; UniformValue then compares the
  // sides themselves.
  border.UseAllBorder = types && colours && widths;
}

// A side with a width or colour of 0 takes that of the others. Line type 0 is the single line, and counts.
std::optional<int> UniformValue(const TBorder& border, const BorderAspect& aspect) {
  if (border.UseAllBorder) return border.*aspect.all;
  std::optional<int> common;
  for (TOneBorderType side : kEverySide) {
    const int entry = (border.*aspect.sides)[side];
    const bool counts = aspect.allCode == attr::BorderType ? border.LineType.Has(side) : entry != 0;
    if (!counts) continue;
    if (common && *common != entry) return std::nullopt;
    common = entry;
  }
  return common.value_or(0);
}

void WriteAspect(TQXTextStyle& style, const BorderAspect& aspect, const TBorder& border) {
  const auto uniform = UniformValue(border, aspect);
  for (TOneBorderType side : kEverySide) {
    const uint8_t code = QXBorderCodesOf(side).*aspect.sideCode;
    // A side gets its own code only if it is drawn and the sides differ. In all other cases the
    // code is deleted, so that no old value outlives the new border.
    if (!uniform && border.LineType.Has(side))
      style.ASetNeutral(code, (border.*aspect.sides)[side]);
    else
      style.ADel(code);
  }
  if (uniform)
    style.ASetNeutral(aspect.allCode, *uniform);
  else if (aspect.allCode == attr::BorderType)
    style.ADel(attr::BorderType);  // it would hide the types just written
}

// The style that gives the flags gives the value too. A width set here is therefore not mixed with
// a border that comes from the base style. Nothing means that the side is not drawn; a drawn side
// without a value of its own takes the one for all sides, or else 0.
std::optional<int> SideValue(const TQXTextStyle& style, TOneBorderType side, const BorderAspect& aspect) {
  const TQXTextStyle* giver = style.GiverOf({attr::BorderFlags});
  if (!giver || !FlagsDraw(giver->AGetDef(attr::BorderFlags, 0), side)) return std::nullopt;
  return giver->AGetDef(QXBorderCodesOf(side).*aspect.sideCode, giver->AGetDef(aspect.allCode, 0));
}

}  // namespace

bool TQXTextStyle::AGetBorder(TBorder& border, BorderOptions options) const {
  // Without init the record may already hold a border. If that is enabled, only this style's own
  // attributes are laid over it, and the base style is not asked again.
  if (options.init) border = {};
  // Flags of 0 say that there is none, whatever the base style draws.
  const TQXTextStyle* giver = border.LineType.Has(BlEnabled) ? this : GiverOf({attr::BorderFlags});
  if (!giver) return false;
  // The giver's attributes alone are read, whether that is this style or one it is based on.
  ReadOwnBorder(*giver, options.overwrite, border);
  return border.LineType.Has(BlEnabled);
}

void TQXTextStyle::ASetBorder(const TBorder& border) {
  int flags = 0;
  // Sides count only together with BlEnabled; a record without it removes the border, whatever
  // sides it names.
  for (TOneBorderType side : kEverySide)
    if (border.LineType.Has(BlEnabled) && border.LineType.Has(side)) flags |= QXBorderCodesOf(side).flag;
  if (flags == 0) {
    ADelAttr({.borderAttr = true});
    // Flags that still show after the deletion are not this style's own. An explicit 0 hides them,
    // as AGetBorder stops at the first style that has flags.
    if (BorderFlagsOf(*this) != 0) ASet(attr::BorderFlags, 0);
    return;
  }
  ASet(attr::BorderFlags, flags);
  for (const BorderAspect& aspect : {kLineTypes, kLineColours, kLineWidths})
    WriteAspect(*this, aspect, border);
}

int TQXTextStyle::AGetBorderWidth(TOneBorderType side) const {
  const auto width = SideValue(*this, side, kLineWidths);
  // -1 says that there is no line, 0 that there is a very thin one. Callers must keep the two
  // apart.
  if (!width) return -1;
  return *width <= kHairlineWidth ? 0 : *width;
}

int TQXTextStyle::AGetBorderType(TOneBorderType side) const {
  // 0 cannot stand for "no line" here, as it is the type of the single line.
  return SideValue(*this, side, kLineTypes).value_or(-1);
}

Colour TQXTextStyle::AGetBorderColor(TOneBorderType side) const {
  const auto index = SideValue(*this, side, kLineColours);
  if (!index) return kNoColour;
  // Index 0 is not looked up in the table and gives colour 0, and so does every index when the
  // style has no document properties.
  return *index != 0 && props_ ? props_->GetColorTable(*index) : 0;
}

void TQXTextStyle::AUpdateProps() {
  // Only clears the mark; no values are worked out here.
  Exclude(qxstyNeedAUpdate);
}

// Covers the flags and the three indents, but no widths, colours or line types. Equal hashes
// therefore do not prove equal borders.
int TQXTextStyle::ABorderHash() const {
  const auto wordOf = [this](uint8_t code) {
    const uint32_t* word = FindWord(code);
    return word ? *word : 0;
  };
  // Other bits of the flags do not make a border: without a line or box flag the answer is 0.
  if ((wordOf(attr::BorderFlags) & (kOwnLineBorderFlags | kBoxBorderFlag)) == 0) return 0;
  const std::array<uint32_t, 4> words{wordOf(attr::BorderFlags), wordOf(attr::IndentLeft),
                                      wordOf(attr::IndentRight), wordOf(attr::IndentFirst)};
  const int hash = QXHash16({reinterpret_cast<const uint8_t*>(words.data()), sizeof words});
  return std::max(hash, 1);  // 0 would say that there is no border
}

bool TQXTextStyle::ABorderEqual(const TQXTextStyle* other, int minFlags) const {
  // Only this style is tested for minFlags. The comparison of the flags below extends the result
  // to the other one.
  if (!other || (AGetDef(attr::BorderFlags, 0) & minFlags) != minFlags) return false;
  return std::ranges::all_of(
      std::array{attr::BorderFlags, attr::BorderWidthT, attr::BorderWidthB, attr::BorderWidth,
                 attr::BorderColor, attr::BorderColorT, attr::BorderColorB},
      [&](uint8_t code) { return AGetDef(code, 0) == other->AGetDef(code, 0); });
}

}  // namespace vexa
