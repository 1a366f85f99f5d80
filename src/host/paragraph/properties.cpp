// The attributes of a paragraph or style itself, by code and by name.
#include "host/paragraph/par_interface.h"
#include "host/references/host_values.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/section_props.h"

namespace vexa {
namespace {

constexpr int kBulletMode = 1, kCircleMode = 2;

std::u16string AttributeText(const TQXTextStyle* style) {
  return style ? FromUtf8(style->AGetQXSS({.names = true})) : u"";
}

// A value that counts is set, and the attribute that contradicts it goes.
void SetInPlaceOf(TQXTextStyle& style, uint8_t code, uint8_t rival, int value, bool counts) {
  if (!counts) return style.ADel(code);
  style.ASet(code, value);
  style.ADel(rival);
}

int NumberStyleFor(TQXRTFNumberStyleCollection& styles, int mode) {
  if (const TQXRTFNumberingStyle* found = styles.FindBasicStyle(NumberStyleOfMode(mode), 0))
    return found->Number();
  TQXRTFNumberingStyle& made = *styles.Add();
  if (mode == kBulletMode || mode == kCircleMode) {
    made.SetTextB(mode == kBulletMode ? u"\u2022" : u"\u00A1");
    made.SetFont(mode == kBulletMode ? u"Arial" : u"Wingdings");
  }
  made.TextStyle().ASet(attr::NumberMode, mode);
  return made.Number();
}

}  // namespace

// ---- By code ----

Status TQXParStyleInterface::ParASet(int32_t code, int32_t value) {
  return Guard([&] { SetOwn(HostAttrCode(code), value); });
}

Status TQXParStyleInterface::ParAGet(int32_t code, int32_t* value, WordBool* defined) {
  return Answer(defined, [&] {
    const TQXTextStyle* dest = Dest();
    const std::optional<int> found = dest ? dest->AGet(HostAttrCode(code)) : std::nullopt;
    if (found && value) *value = *found;
    return found.has_value();
  });
}

Status TQXParStyleInterface::ParADel(int32_t code) {
  return Guard([&] { ChangeStyles([&](TQXTextStyle& style) { style.ADel(HostAttrCode(code)); }); });
}

Status TQXParStyleInterface::ParAAddBits(int32_t code, int32_t bits) {
  return Guard([&] { ChangeStyles([&](TQXTextStyle& style) { style.ASetAdd(HostAttrCode(code), bits); }); });
}

Status TQXParStyleInterface::ParADelBits(int32_t code, int32_t bits) {
  return Guard([&] { ChangeStyles([&](TQXTextStyle& style) { style.ASetDel(HostAttrCode(code), bits); }); });
}

Status TQXParStyleInterface::ParAInc(int32_t code, int32_t offset, int32_t minValue) {
  return Guard(
      [&] { ChangeStyles([&](TQXTextStyle& style) { style.AInc(HostAttrCode(code), offset, minValue); }); });
}

Status TQXParStyleInterface::ParAClear(int32_t mode) {
  return Guard([&] {
    ChangeStyles(&TQXTextStyle::AClear);
    if (mode & 1 && !useParList_) ChangeText(&TParagraph::AClearCharAttr);
  });
}

Status TQXParStyleInterface::Get_ParQXCSS(char16_t** value) {
  return Answer(value, [&] { return AttributeText(Dest()); });
}

Status TQXParStyleInterface::Set_ParQXCSS(const char16_t* value) {
  return Guard([&] { ChangeStyles([&](TQXTextStyle& style) { style.ASetQXSS(WideView(value)); }); });
}

Status TQXParStyleInterface::Get_ParCSS(char16_t** value) {
  return Answer(value, [&] { return AttributeText(Dest() ? Dest() : ProcessChars()); });
}

Status TQXParStyleInterface::Set_ParCSS(const char16_t* value) {
  return Guard([&] {
    TQXTextStyle* style = Dest() ? Dest() : ProcessChars();
    if (!style) return;
    modified = true;
    NoteChangeOfTree();
    style->ASetQXSS(WideView(value));
  });
}

// ---- By name ----

Status TQXParStyleInterface::Get_StyleName(char16_t** value) {
  return Answer(value, [&] { return Dest() ? Dest()->ABaseStyleName() : u""; });
}

Status TQXParStyleInterface::Set_StyleName(const char16_t* value) {
  return Guard([&] { ChangeStyles([&](TQXTextStyle& style) { style.SetABaseStyleName(WideView(value)); }); });
}

Status TQXParStyleInterface::Get_CellName(char16_t** value) {
  return Answer(value, [&] { return Dest() ? Dest()->QXATName() : u""; });
}

Status TQXParStyleInterface::Set_CellName(const char16_t* value) {
  return Guard([&] {
    ChangeStyles([&](TQXTextStyle& style) { style.ASetStringProp(attr::PAR_NAME, WideView(value)); });
  });
}

Status TQXParStyleInterface::Get_CellCommand(char16_t** value) {
  return Answer(value, [&] { return Dest() ? Dest()->AGetDefStringProp(attr::PAR_COMMAND, {}) : u""; });
}

Status TQXParStyleInterface::Set_CellCommand(const char16_t* value) {
  return Guard([&] {
    ChangeStyles([&](TQXTextStyle& style) { style.ASetStringProp(attr::PAR_COMMAND, WideView(value)); });
  });
}

Status TQXParStyleInterface::Get_Alignment(int32_t* value) {
  return Answer(value, [&] { return Own(attr::Alignment); });
}

Status TQXParStyleInterface::Set_Alignment(int32_t value) {
  return Guard([&] { SetOwn(attr::Alignment, value); });
}

Status TQXParStyleInterface::Get_AlignmentVert(int32_t* value) {
  return Answer(value, [&] { return Own(attr::VertAlignment); });
}

Status TQXParStyleInterface::Set_AlignmentVert(int32_t value) {
  return Guard([&] { SetOwn(attr::VertAlignment, value); });
}

Status TQXParStyleInterface::Get_IndentFirst(int32_t* value) {
  return Answer(value, [&] { return Own(attr::IndentFirst); });
}

Status TQXParStyleInterface::Set_IndentFirst(int32_t value) {
  return Guard([&] { SetOwn(attr::IndentFirst, value); });
}

Status TQXParStyleInterface::Get_IndentLeft(int32_t* value) {
  return Answer(value, [&] { return Own(attr::IndentLeft); });
}

Status TQXParStyleInterface::Set_IndentLeft(int32_t value) {
  return Guard([&] { SetOwn(attr::IndentLeft, value); });
}

Status TQXParStyleInterface::Get_IndentRight(int32_t* value) {
  return Answer(value, [&] { return Own(attr::IndentRight); });
}

Status TQXParStyleInterface::Set_IndentRight(int32_t value) {
  return Guard([&] { SetOwn(attr::IndentRight, value); });
}

Status TQXParStyleInterface::Get_SpaceBefore(int32_t* value) {
  return Answer(value, [&] { return Own(attr::SpaceBefore); });
}

Status TQXParStyleInterface::Set_SpaceBefore(int32_t value) {
  return Guard([&] { SetOwn(attr::SpaceBefore, value); });
}

Status TQXParStyleInterface::Get_SpaceAfter(int32_t* value) {
  return Answer(value, [&] { return Own(attr::SpaceAfter); });
}

Status TQXParStyleInterface::Set_SpaceAfter(int32_t value) {
  return Guard([&] { SetOwn(attr::SpaceAfter, value); });
}

Status TQXParStyleInterface::Get_Borders(int32_t* value) {
  return Answer(value, [&] { return Own(attr::BorderFlags); });
}

Status TQXParStyleInterface::Set_Borders(int32_t value) {
  return Guard([&] { SetOwn(attr::BorderFlags, value); });
}

Status TQXParStyleInterface::Get_LineHeight(int32_t* value) {
  return Answer(value, [&] { return Own(attr::LineHeight); });
}

Status TQXParStyleInterface::Set_LineHeight(int32_t value) {
  return Guard([&] {
    ChangeStyles([&](TQXTextStyle& style) {
      SetInPlaceOf(style, attr::LineHeight, attr::SpaceBetween, value, value > 0);
    });
  });
}

Status TQXParStyleInterface::Get_SpaceBetween(int32_t* value) {
  return Answer(value, [&] { return Own(attr::SpaceBetween); });
}

Status TQXParStyleInterface::Set_SpaceBetween(int32_t value) {
  return Guard([&] {
    ChangeStyles([&](TQXTextStyle& style) {
      SetInPlaceOf(style, attr::SpaceBetween, attr::LineHeight, value, value != 0);
    });
  });
}

Status TQXParStyleInterface::Get_ParShading(int32_t* value) {
  return Answer(value, [&] { return Own(attr::ShadingValue); });
}

Status TQXParStyleInterface::Set_ParShading(int32_t value) {
  return Guard([&] {
    ChangeStyles([&](TQXTextStyle& style) {
      if (value < 1) return style.ADelAllIn({attr::ShadingValue, attr::ShadingType});
      style.ASet(attr::ShadingValue, value);
      style.ASet(attr::ShadingType, 0);
    });
  });
}

Status TQXParStyleInterface::Get_ParColor(int32_t* value) {
  return Answer(value, [&] {
    const int index = Own(attr::BGColor);
    return index > 0 ? RTFProps()->GetColorTable(index) : 0;
  });
}

Status TQXParStyleInterface::Set_ParColor(int32_t value) {
  return Guard([&] {
    ChangeStyles([&](TQXTextStyle& style) {
      if (value < 0) return style.ADelAllIn({attr::BGColor, attr::FGColor});
      style.ASetColor(attr::BGColor, value);
      style.ASetColor(attr::FGColor, value);
      style.ASet(attr::ShadingType, 0);
    });
  });
}

Status TQXParStyleInterface::Get_TOCOutlineLevel(int32_t* value) {
  return Answer(value, [&] { return Own(attr::ParIsOutline); });
}

Status TQXParStyleInterface::Set_TOCOutlineLevel(int32_t value) {
  return Guard([&] {
    if (value < 1)
      ADel(attr::ParIsOutline);
    else
      SetOwn(attr::ParIsOutline, value);
  });
}

Status TQXParStyleInterface::Get_IsProtected(WordBool* value) {
  return Answer(value, [&] { return Own(attr::ParProtected) != 0; });
}

Status TQXParStyleInterface::Set_IsProtected(WordBool value) {
  return Guard([&] {
    if (Dest() && value) Dest()->ASet(attr::ParProtected, 1);
    if (Dest() && !value) Dest()->ADel(attr::ParProtected);
  });
}

// ---- Numbering ----

Status TQXParStyleInterface::Get_NumberMode(int32_t* value) {
  return Answer(value,
                [&] { return AGetDef(Dest() ? Dest()->GetNumberStyle() : nullptr, attr::NumberMode, 0); });
}

Status TQXParStyleInterface::Set_NumberMode(int32_t value) {
  return Guard([&] {
    ChangeStyles([&](TQXTextStyle& style) {
      style.ADel(attr::NumberLevel);
      style.ASet(attr::NumberStyle, NumberStyleFor(style.RTFProps()->NumberStyles(), value));
    });
  });
}

Status TQXParStyleInterface::Get_NumberLevel(int32_t* value) {
  return Answer(value, [&] { return Own(attr::NumberLevel); });
}

Status TQXParStyleInterface::Set_NumberLevel(int32_t value) {
  return Guard([&] {
    if (value > kOutlineLevels) return;
    ChangeStyles([&](TQXTextStyle& style) {
      if (value < 1) return style.ADelAllIn({attr::NumberLevel, attr::NumberStyle});
      style.ASet(attr::NumberLevel, value);
      if (const TQXRTFNumberingStyle* level = style.RTFProps()->NumberStyles().FindLevel(1, value))
        style.ASet(attr::NumberStyle, level->Number());
    });
  });
}

// ---- Tab stops ----

Status TQXParStyleInterface::TabClear() {
  return Guard([&] { TabstopClear(); });
}

Status TQXParStyleInterface::TabAdd(int32_t pos, int32_t kind, int32_t fill, int32_t color) {
  return Guard([&] {
    if (pos == kTabAtRightMargin)
      TabstopAdd(kRightMostTabPosition, tkRight, HostEnum(fill, tkArrow), 0);
    else
      TabstopAdd(pos, HostEnum(kind, tkBarTab), HostEnum(fill, tkArrow), color);
  });
}

Status TQXParStyleInterface::TabDelete(int32_t pos) {
  return Guard([&] { TabstopDelete(pos); });
}

Status TQXParStyleInterface::TabMove(int32_t fromPos, int32_t toPos) {
  return Guard([&] { TabstopMove(fromPos, toPos); });
}

Status TQXParStyleInterface::TabCount(int32_t* count) {
  return Answer(count, [&] { return Dest() ? TabstopCount() : -1; });
}

Status TQXParStyleInterface::TabFind(int32_t pos, int32_t* index) {
  return Answer(index, [&] { return Dest() ? Dest()->TabstopFind(pos) : -1; });
}

Status TQXParStyleInterface::TabGetNext(int32_t after, int32_t until, int32_t* pos) {
  return Answer(
      pos, [&] { return Dest() ? Dest()->TabstopGetNext(after, until, kStandardTabWidth).position : -1; });
}

Status TQXParStyleInterface::TabGet(int32_t index, int32_t* pos, int32_t* kind, int32_t* color, int32_t* fill,
                                    int32_t* result) {
  return Answer(result, [&] {
    const bool known = Dest();
    const TabStop stop = TabstopGet(index);
    if (pos) *pos = known ? stop.position : -1;
    if (kind) *kind = known ? stop.kind : -1;
    if (color) *color = known ? stop.colour : -1;
    if (fill) *fill = stop.fill;
    return known ? 0 : -1;
  });
}

// ---- The document's tables ----

Status TQXParStyleInterface::ConvertFontnameToIndex(const char16_t* name, int32_t* index) {
  return Answer(index, [&] { return RTFProps() ? RTFProps()->AddFontName(WideView(name)) : 0; });
}

Status TQXParStyleInterface::ConvertColorToIndex(int32_t color, int32_t* index) {
  return Answer(index, [&] { return RTFProps() ? RTFProps()->AddColor(static_cast<Colour>(color)) : 0; });
}

Status TQXParStyleInterface::ConvertTextToValue(const char16_t* text, int32_t* index) {
  return Answer(index, [&] { return RTFProps() ? RTFProps()->AStringToNumber(WideView(text)) : 0; });
}

Status TQXParStyleInterface::ConvertIndexToFontname(int32_t index, char16_t** name) {
  return Answer(name, [&] { return RTFProps() ? RTFProps()->GetFontName(index) : u""; });
}

Status TQXParStyleInterface::ConvertIndexToColor(int32_t index, int32_t* color) {
  return Answer(color, [&] {
    const TQXRTFProps* props = RTFProps();
    return props && index >= 0 && index < props->ColorTableCount() ? props->GetColorTable(index) : 0;
  });
}

Status TQXParStyleInterface::ConvertIndexToText(int32_t index, char16_t** text) {
  return Answer(text, [&] { return RTFProps() ? RTFProps()->ANumberToString(index) : u""; });
}

}  // namespace vexa
