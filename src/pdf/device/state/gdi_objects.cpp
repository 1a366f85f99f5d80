#include <string>

#include "pdf/device/state/dc_state.h"
#include "platform/graphics/colours.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

constexpr size_t kStockCount = 11;

// Numbers of stock objects, as programs know them, and where the object stands in the table.
constexpr int32_t kStockObjects[] = {
    1,  2,  3,  4,  5,  6,  // brushes: white, three grays, black, none
    7,  8,  9,              // pens: white, black, none
    0,                      //
    10, 10, 10, 10, 10, 0,  // fonts, and the palette that no one needs here
    10, 10,
};

const char* ClassName(TQXBasicGDIObjectType type) {
  switch (type) {
    case qxgdi_font: return "TQXDvFont";
    case qxgdi_brush: return "TQXDvBrush";
    case qxgdi_pen: return "TQXDvPen";
    case qxgdi_palette: return "TQXDvPalette";
    default: return "TQXBasicGDIObject";
  }
}

}  // namespace

std::string TQXBasicGDIObject::AsString() const {
  return std::string(ClassName(FTyp)) + '[' + IntToStr(RunningNr) + ']';
}

std::string TQXDvFont::AsString() const {
  return TQXBasicGDIObject::AsString() + ' ' + ToUtf8(Name) + " height:" + IntToStr(Data.lfHeight);
}

std::string TQXDvBrush::AsString() const {
  return TQXBasicGDIObject::AsString() + " style:" + IntToStr(Data.lbStyle) +
         " hatch:" + IntToStr(Data.lbHatch) + " color:" + ColourToIdent(Data.lbColor);
}

std::string TQXDvPen::AsString() const {
  return TQXBasicGDIObject::AsString() + " style:" + IntToStr(Data.lbStyle) +
         " color:" + ColourToIdent(Data.lcColor) + " width:" + IntToStr(Data.Width);
}

TQXGenericDeviceObjects::TQXGenericDeviceObjects() {
  auto brush = [this](TQXBrushStyles style, Colour color) { Add<TQXDvBrush>().Data = {style, color, 0}; };
  auto pen = [this](TQXPenStyles style, Colour color) {
    TQXPenData& data = Add<TQXDvPen>().Data;
    data.Width = 1;
    data.lbStyle = style;
    data.lcColor = color;
  };
  Add<TQXBasicGDIObject>();  // handle 0: no object
  brush(qxbs_Solid, 0xFFFFFF);
  brush(qxbs_Solid, 0xC0C0C0);
  brush(qxbs_Solid, 0x808080);
  brush(qxbs_Solid, 0x808080);
  brush(qxbs_Solid, 0x000000);
  brush(qxbs_Null, 0xFFFFFF);
  pen(qxps_Solid, 0xFFFFFF);
  pen(qxps_Solid, 0x000000);
  pen(qxps_Null, 0xFFFFFF);
  TQXDvFont& font = Add<TQXDvFont>();
  font.Name = u"Arial";
  font.Data.lfHeight = -10;
  font.Data.lfWeight = 0;
  font.Data.lfCharSet = 0;
}

int32_t TQXGenericDeviceObjects::Append(std::unique_ptr<TQXBasicGDIObject> object) {
  object->FIndex = static_cast<int32_t>(FObjList.size());
  FObjList.push_back(std::move(object));
  return FObjList.back()->FIndex;
}

void TQXGenericDeviceObjects::Clear() {
  FObjList.resize(kStockCount);
}

int32_t TQXGenericDeviceObjects::GetStockObject(uint32_t num) const {
  return num < std::size(kStockObjects) ? kStockObjects[num] : 0;
}

TQXBasicGDIObject* TQXGenericDeviceObjects::GetObjects(int32_t index) const {
  return index >= 0 && static_cast<size_t>(index) < FObjList.size() ? FObjList[index].get() : nullptr;
}

}  // namespace vexa
