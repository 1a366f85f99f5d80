#include "reports/definition/placeholders.h"

#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "reports/bands/template_display.h"
#include "vexa/host/report.h"
#include "wordproc/core/io/registry.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

struct ElementMark : TObject {
  std::shared_ptr<TQXXMLOneLevel*> element;
};

}  // namespace

std::u16string TextOf(const TQXXMLOneLevel& element, std::string_view attribute) {
  return FromUtf8(element.GetParamValue(attribute));
}

int NumberOf(const TQXXMLOneLevel& element, std::string_view attribute) {
  return StrToIntDef(element.GetParamValue(attribute), element.ParamValueDef(attribute, 0));
}

ElementLink::ElementLink(TQXXMLOneLevel& element) {
  if (!As<ElementMark>(element.AnyData())) {
    auto mark = std::make_unique<ElementMark>();
    mark->element = std::make_shared<TQXXMLOneLevel*>(&element);
    element.SetAnyData(std::move(mark));
  }
  element_ = As<ElementMark>(element.AnyData())->element;
}

TQXXMLOneLevel* ElementLink::Get() const {
  const std::shared_ptr<TQXXMLOneLevel*> alive = element_.lock();
  return alive ? *alive : nullptr;
}

void SwitchedElement::Link(TQXXMLOneLevel& element, std::u16string_view path) {
  element_ = ElementLink(element);
  groupPath_ = path;
  mode_ = NumberOf(element, "Mode");
}

void SwitchedElement::SetMode(int mode) {
  const int kept = mode_ & kReportModeLocked ? kReportModeLocked | kReportModeOff : 0;
  mode_ = (mode & ~kept) | (mode_ & kept);
  if (XMLItem()) XMLItem()->SetParamValue("Mode", IntToStr(mode_));
}

std::unique_ptr<TCustomParagraphObj> TQXRepXMLParagraphObj::CreateNew() const {
  return std::make_unique<TQXRepXMLParagraphObj>();
}

void TQXRepXMLParagraphObj::SetMode(int mode) {
  SwitchedElement::SetMode(mode);
  ShowMode();
}

void TQXRepXMLParagraphObj::ShowMode() {
  if (!ParentPar()) return;
  ParentPar()->ASet(attr::ParFlags, kBandHasSwitch | (Mode() & kReportModeLocked ? kBandSwitchLocked : 0) |
                                        (Mode() & kReportModeOff ? 0 : kBandSwitchOn));
}

const TQXObjectClass TQXOXMLFieldDef::kClass{{"TQXOXMLFieldDef"}, CreateObjectOf<TQXOXMLFieldDef>};

void TQXOXMLFieldDef::Paint(TCanvas& canvas, const TQXRect& bounds, TQXTextObj* textObj,
                            TQXTextObjectPaintModes) {
  constexpr Colour kBlack = 0, kBlue = 0xFF0000, kWhite = 0xFFFFFF;
  constexpr int kMargin = 5;
  canvas.Context().SetTextAlign(kAlignTop);
  canvas.Pen().SetColour(kButtonShadow);
  canvas.Pen().SetWidth(0);
  canvas.RoundRect(bounds, kMargin, kMargin);
  canvas.Brush().SetStyle(TBrushStyle::Clear);
  canvas.Font().SetHeight(-MulDiv(bounds.Height(), 8, 10));
  int x = bounds.left + kMargin;
  if (isVar) {
    constexpr std::u16string_view kSigma = u"S";
    canvas.Font().SetColour(kBlue);
    canvas.Font().SetName(u"Symbol");
    canvas.TextOut(x, bounds.top, kSigma);
    x += MulDiv(canvas.TextWidth(kSigma), 3, 2);
  }
  canvas.Font().SetName(u"MS Sans Serif");
  canvas.Font().SetColour(kBlack);
  if (textObj) canvas.TextOut(x, bounds.top, textObj->Params().empty() ? textObj->Name() : textObj->Params());

  const int size = MulDiv(bounds.Height(), 2, 3), left = bounds.right - size - size / 4,
            top = bounds.top + size / 4;
  const TQXRect box{left, top, left + size, top + size};
  canvas.Brush().SetColour(Mode() & kReportModeLocked ? kButtonFace : kWhite);
  canvas.Pen().SetColour(kBlack);
  canvas.Rectangle(box);
  if (!(Mode() & kReportModeOff)) {
    canvas.MoveTo(box.left + 1, box.top + 1);
    canvas.LineTo(box.right - 2, box.bottom - 2);
    canvas.MoveTo(box.left + 1, box.bottom - 2);
    canvas.LineTo(box.right - 2, box.top + 1);
  }
  canvas.Brush().SetColour(kWindowColour);
}

void StartReportPlaceholders() {
  QuorileGlobalEnviroment->RegisterQXObject({&TQXOXMLFieldDef::kClass});
}

}  // namespace vexa
