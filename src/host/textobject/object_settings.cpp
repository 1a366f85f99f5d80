// The names, sizes, modes and numbered properties of a text object.
#include <cmath>

#include "host/paragraph/tree_edits.h"
#include "host/references/host_values.h"
#include "host/textobject/object_interface.h"
#include "platform/graphics/colours.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/basics/colours.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/textobjects/field_around_result.h"
#include "wordproc/core/textobjects/markup_box.h"
#include "wordproc/core/textobjects/stored_place.h"
#include "wordproc/core/textobjects/text_object.h"
#include "wordproc/objects/data_container.h"

namespace vexa {
namespace {

constexpr int kMostExtraLines = 10000;
constexpr uint32_t kHostFrameBits = 15;

constexpr std::pair<int32_t, TQXTextObjMode> kModeBits[] = {
    {IQXTextObj::kModeEditable, qxobjWithinEditable},
    {IQXTextObj::kModeLocked, qxobjLockedPos},
    {IQXTextObj::kModeKeepsProportions, qxobjSizingAspectRatio},
    {IQXTextObj::kModeFixedSize, qxobjSizingDisabled},
    {IQXTextObj::kModeAtRight, qxobjPositionAtRight},
    {IQXTextObj::kModeCentered, qxobjPositionAtCenter},
    {IQXTextObj::kModeInMargin, qxobjPositionInMargin},
};

// The flag of a property that is a switch.
std::optional<TQXTextObjMode> SwitchOfProp(int32_t id) {
  constexpr TQXTextObjMode kSwitches[] = {qxobjDrawAsRect,
                                          qxobjDrawAsText,
                                          qxobjWithinEditable,
                                          qxobjWithinProtected,
                                          qxobjPositionAtRight,
                                          qxobjPositionAtCenter,
                                          qxobjPositionInMargin,
                                          qxobjLockedPos,
                                          qxobjDisableAutoSize,
                                          qxobjSizingDisabled,
                                          qxobjSizingAspectRatio,
                                          qxobjObjectUnderText,
                                          qxobjReadSourceFromEmbeddedText,
                                          qxobjUseForMailmerge};
  if (id < IQXTextObj::kDrawAsRect || id > IQXTextObj::kForMailMerge) return std::nullopt;
  return kSwitches[id - IQXTextObj::kDrawAsRect];
}

void PutObjectMode(TQXTextObj& object, TQXTextObjMode flag, bool on) {
  TQXTextObjModes modes = object.Mode();
  modes.Put(flag, on);
  object.SetMode(modes);
}

bool IsImageKind(const TQXTextObj& object) {
  return object.ObjType() == qxobjImage;
}

bool IsPositionedImage(const TQXTextObj& object) {
  return IsImageKind(object) && object.PositionMode() != qxotChar;
}

// An offset makes an image that stood in the line a positioned one.
bool TakesOffset(TQXTextObj& object, int offset) {
  if (!IsImageKind(object)) return false;
  if (offset != 0 && !IsPositionedImage(object)) PositionAtParagraph(object);
  return true;
}

void MakeDataContainer(TQXTextObj& object) {
  if (!object.ObjRef() || As<TQXODataContainer>(object.ObjRef())) return;
  auto container = std::make_unique<TQXODataContainer>(object.DataCollection());
  container->Assign(object.ObjRef());
  object.SetObjRef(std::move(container));
}

std::u16string ColourText(int32_t value) {
  const std::string ident = ColourToIdent(static_cast<Colour>(value));
  return FromUtf8(ident.empty() ? "$" + IntToHex(static_cast<uint32_t>(value), 8) : ident);
}

// The first extra line that starts so, or -1.
int FieldPropLine(const TStringList* lines, std::u16string_view start) {
  for (int i = 0; lines && i < lines->Count(); ++i)
    if (lines->Line(i).starts_with(start)) return i;
  return -1;
}

void SetExtraLine(TQXTextObj& object, int64_t line, std::u16string_view text) {
  if (line >= kMostExtraLines) throw Error("The number is out of range");
  TStringList& lines = *object.MakeExtra();
  while (lines.Count() <= line) lines.Add({});
  lines.SetLine(static_cast<int>(line), text);
}

}  // namespace

void PositionAtParagraph(TQXTextObj& image) {
  if (image.PositionMode() == qxotChar && image.RelXUntranslated() == 0)
    image.Include(qxobjPosHRelativeToLeftMargin);
  image.SetPositionMode(qxotPar);
}

Status TQXCurrObjInterface::_SetObjType(int32_t type) {
  return Edit([&](TQXTextObj& object) {
    if (type == kDataContainer && IsImageKind(object))
      MakeDataContainer(object);
    else
      object._SetObjType(type);
  });
}

Status TQXCurrObjInterface::Get_ObjType(int32_t* value) {
  return Read(value, [&]() -> int {
    const TQXTextObj* object = GetObj();
    if (!object) return -1;
    return As<TQXODataContainer>(object->ObjRef()) ? int{kDataContainer} : int{KindForHosts(*object)};
  });
}

Status TQXCurrObjInterface::Get_StyleName(char16_t** value) {
  return Read(value, [](TQXTextObj& object) { return object.StyleName(); });
}

Status TQXCurrObjInterface::Set_StyleName(WideArgument value) {
  return Edit([&](TQXTextObj& object) { object.SetStyleName(WideView(value)); });
}

Status TQXCurrObjInterface::Get_Name(char16_t** value) {
  return Read(value, [](TQXTextObj& object) { return object.Name(); });
}

Status TQXCurrObjInterface::Set_Name(WideArgument value) {
  return Edit([&](TQXTextObj& object) { object.SetName(WideView(value)); });
}

Status TQXCurrObjInterface::Get_Command(char16_t** value) {
  return Read(value, [&] { return GetObj() ? GetObj()->Source() : thisSource_; });
}

Status TQXCurrObjInterface::Set_Command(WideArgument value) {
  return Edit([&] {
    if (TQXTextObj* object = GetObj()) {
      object->SetSource(WideView(value));
      object->SetIsFromHost(true);
    } else {
      thisSource_ = WideView(value);
    }
  });
}

Status TQXCurrObjInterface::Get_Params(char16_t** value) {
  return Read(value, [](TQXTextObj& object) {
    return IsFieldAroundResult(object) && object.Params().empty() ? object.EmbeddedText() : object.Params();
  });
}

Status TQXCurrObjInterface::Set_Params(WideArgument value) {
  return Edit([&](TQXTextObj& object) {
    // While an event is handled the text stays; the pages show the parameters in its place.
    if (!IsFieldAroundResult(object) || BusyText::Holds(object.DataCollection()))
      return object.SetParams(WideView(value));
    object.SetEmbeddedText(WideView(value));
    object.SetParams({});
  });
}

Status TQXCurrObjInterface::Get_IntParam(int32_t* value) {
  return Read(value, [](TQXTextObj& object) { return object.IParam(); });
}

Status TQXCurrObjInterface::Set_IntParam(int32_t value) {
  return Edit([&](TQXTextObj& object) { object.SetIParam(value); });
}

Status TQXCurrObjInterface::Get_QXCSS(char16_t** value) {
  return Read(value, [](TQXTextObj& object) { return FromUtf8(TextFormWithPlace(object, true)); });
}

Status TQXCurrObjInterface::Set_QXCSS(WideArgument value) {
  return Edit([&](TQXTextObj& object) {
    object.ASetQXSS(ToUtf8(WideView(value)));
    TakePlaceInCell(object);
  });
}

// ---- Size and position ----

Status TQXCurrObjInterface::Get_Width(int32_t* value) {
  return Read(value, [](TQXTextObj& object) { return object.Width(); });
}

Status TQXCurrObjInterface::Set_Width(int32_t value) {
  return Edit([&](TQXTextObj& object) {
    object.SetWidth(value);
    if (object.Name() == u"FORMEDITFIELD") object.SetIParam(value);  // layout stores what the value needs
    if (object.ObjRef()) object.ObjRef()->SetWidthTW(value);
  });
}

Status TQXCurrObjInterface::Get_Height(int32_t* value) {
  return Read(value, [](TQXTextObj& object) { return object.Height(); });
}

Status TQXCurrObjInterface::Set_Height(int32_t value) {
  return Edit([&](TQXTextObj& object) {
    object.SetHeight(value);
    if (object.ObjRef()) object.ObjRef()->SetHeightTW(value);
  });
}

Status TQXCurrObjInterface::ScaleSize(int32_t width, int32_t height, int32_t percent) {
  return Edit([&](TQXTextObj& object) {
    if (!object.ObjRef()) return;
    double divisor = width != 0 ? object.Width() / std::abs(double(width)) : 0;
    if (height != 0) {
      const double byHeight = object.Height() / std::abs(double(height));
      if (divisor <= 0 || divisor > byHeight) divisor = byHeight;
    }
    if (percent != 0) divisor = 100.0 / percent;
    if (divisor <= 0) return;
    object.SetWidth(Round(object.Width() / divisor));
    object.SetHeight(Round(object.Height() / divisor));
  });
}

Status TQXCurrObjInterface::Get_RelX(int32_t* value) {
  return Read(value, [](TQXTextObj& object) { return IsPositionedImage(object) ? object.RelX() : 0; });
}

Status TQXCurrObjInterface::Set_RelX(int32_t value) {
  return Edit([&](TQXTextObj& object) {
    if (TakesOffset(object, value)) object.SetRelX(value);
  });
}

Status TQXCurrObjInterface::Get_RelY(int32_t* value) {
  return Read(value, [](TQXTextObj& object) { return IsPositionedImage(object) ? object.RelY() : 0; });
}

Status TQXCurrObjInterface::Set_RelY(int32_t value) {
  return Edit([&](TQXTextObj& object) {
    if (TakesOffset(object, value)) object.SetRelY(value);
  });
}

Status TQXCurrObjInterface::Get_PositionMode(int32_t* value) {
  return Read(value,
              [](TQXTextObj& object) { return IsImageKind(object) ? object.PositionMode() : qxotChar; });
}

Status TQXCurrObjInterface::Set_PositionMode(int32_t value) {
  return Edit([&](TQXTextObj& object) {
    if (!IsImageKind(object)) return;
    const TTextObjType mode = HostEnum(value, qxotPage);
    if (mode == qxotPar) return PositionAtParagraph(object);
    object.SetPositionMode(mode);
  });
}

Status TQXCurrObjInterface::Get_Wrap(int32_t* value) {
  return Read(value, [](TQXTextObj& object) { return IsImageKind(object) ? object.Wrap() : qxwrAutomatic; });
}

Status TQXCurrObjInterface::Set_Wrap(int32_t value) {
  return Edit([&](TQXTextObj& object) {
    if (IsImageKind(object)) object.SetWrap(HostEnum(value, qxwrUseWholeLine));
  });
}

Status TQXCurrObjInterface::Get_Frame(int32_t* value) {
  return Read(value, [](TQXTextObj& object) { return object.Frame().ToBits() & kHostFrameBits; });
}

Status TQXCurrObjInterface::Set_Frame(int32_t value) {
  return Edit(
      [&](TQXTextObj& object) { object.SetFrame(TQXTextObjFrames::FromBits(value & kHostFrameBits)); });
}

// ---- Modes and numbered properties ----

Status TQXCurrObjInterface::Get_Mode(int32_t* value) {
  return Read(value, [](TQXTextObj& object) {
    int32_t bits = kModeExists;
    for (const auto& [bit, flag] : kModeBits)
      if (object.Has(flag)) bits |= bit;
    if (object.Has(qxobjUsedPairwise))
      bits |= kModePair;
    else
      bits &= ~kModeEditable;
    if (object.IsImage() && object.ObjRef()) bits |= kModeImage;
    return bits;
  });
}

Status TQXCurrObjInterface::Set_Mode(int32_t value) {
  return Edit([&](TQXTextObj& object) {
    for (const auto& [bit, flag] : kModeBits) PutObjectMode(object, flag, value & bit);
  });
}

Status TQXCurrObjInterface::SetProp(int32_t id, WideArgument value) {
  return Edit([&](TQXTextObj& object) {
    const std::u16string_view text = WideView(value);
    if (id <= 0) return SetExtraLine(object, -int64_t{id}, text);
    if (const auto flag = SwitchOfProp(id)) return PutObjectMode(object, *flag, text == u"1" || text == u"T");
    switch (id) {
      case kStyleGroup:
        if (MarkupBox* box = AsMarkupBox(object.ObjRef())) box->SetParStyleGroup(text);
        break;
      case kCParam: object.SetCParam(StrToIntDef(text, 0)); break;
      case kIntParam: object.SetIParam(StrToIntDef(text, 0)); break;
      case kIntParamAsColor: object.SetIParam(static_cast<int>(QXStringToColor(text, 0))); break;
    }
  });
}

Status TQXCurrObjInterface::GetProp(int32_t id, char16_t** value) {
  auto read = [&](TQXTextObj& object) -> std::u16string {
    const TStringList* lines = object.Extra();
    if (id <= 0) return lines && id > -lines->Count() ? lines->Line(-id) : u"";
    if (const auto flag = SwitchOfProp(id)) return object.Has(*flag) ? u"1" : u"0";
    const MarkupBox* box = AsMarkupBox(object.ObjRef());
    const TParagraph* par = object.ParentPar();
    const bool own = id == kParagraphChars || id == kParagraphLines;
    switch (id) {
      case kStyleGroup: return box ? box->ParStyleGroup() : u"";
      case kCParam: return IntToStr16(object.CParam());
      case kIntParam: return IntToStr16(object.IParam());
      case kIntParamAsColor: return ColourText(object.IParam());
      case kParagraphChars:
      case kChildrenChars: return IntToStr16(par ? par->GetCharCount(own, !own) : 0);
      case kParagraphLines:
      case kChildrenLines: return IntToStr16(par ? par->GetLineCount(own, !own) : 0);
      default: return {};
    }
  };
  return id == kParagraphLines || id == kChildrenLines ? ReadLaidOut(value, read) : Read(value, read);
}

Status TQXCurrObjInterface::SetFieldProp(int32_t id, WideArgument value) {
  return Edit([&](TQXTextObj& object) {
    TStringList& lines = *object.MakeExtra();
    std::u16string text = IntToStr16(id) + u"=";
    const int line = FieldPropLine(&lines, text);
    text += WideView(value);
    if (line >= 0)
      lines.SetLine(line, text);
    else
      lines.Add(text);
  });
}

Status TQXCurrObjInterface::GetFieldProp(int32_t id, char16_t** value, WordBool* found) {
  if (value) *value = nullptr;
  return Read(found, [&](TQXTextObj& object) {
    const std::u16string start = IntToStr16(id) + u"=";
    const int line = FieldPropLine(object.Extra(), start);
    if (line >= 0 && value) *value = AllocateWide(object.Extra()->Line(line).substr(start.size()));
    return line >= 0;
  });
}

}  // namespace vexa
