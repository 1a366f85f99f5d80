// Form objects: drawings that are recorded once and placed by their name.
//
// A form is recorded in points from its bottom left corner, whatever the units of its page.
#include "pdf/device/pdf_device.h"
#include "pdf/objects/text_strings.h"
#include "platform/graphics/matrix.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"

namespace vexa {

void TQXPDFDevice::StartXForm(std::u16string_view aName, int32_t w, int32_t h, int32_t XRes, int32_t YRes,
                              int32_t) {
  if (LastXForm) EndXForm();
  if (XRes == 0) XRes = PageXResolution;
  if (YRes == 0) YRes = PageYResolution;
  if (CurrentPage || LastStream) throw vexa::Error("Stream is active - XForm may not be created!");
  CurrentPageSize72 = {static_cast<float>(MulDiv(w, 72, XRes)), static_cast<float>(MulDiv(h, 72, YRes))};
  PageXResolution = XRes;
  PageYResolution = YRes;
  FStack->InitRes(XRes, YRes);
  FStack->DeviceXOff = 0;
  FStack->DeviceYOff = Round(CurrentPageSize72.cy);

  LastStream = LastXForm = AddXFORM(aName, w, h, XRes, YRes, 0, {}, {});
  LastXForm->FIsForm = true;
  FPageIsOpen = true;
  FWorkOnWatermark = true;
  InitDC();
  PSStartOutput(LastStream->FContents);
}

TQXPDFStream* TQXPDFDevice::AddXFORM(std::u16string_view aName, int32_t w, int32_t h, int32_t ResX,
                                     int32_t ResY, int32_t resourceobj, std::string_view res,
                                     std::string_view bbox, std::string_view matrix) {
  auto form = std::make_unique<TQXPDFStream>(this, 'T');
  form->FObjName = aName;
  if (aName.empty())
    form->FObjName = u"vmq" + IntToStr16(static_cast<int64_t>(Resource->FXObject.size()) + 1);
  form->BoxW = MulDiv(w, 72, ResX);
  form->BoxH = MulDiv(h, 72, ResY);
  std::string resources(res), box(bbox);
  if (resources.empty())
    resources = resourceobj != 0 ? IntToStr(resourceobj) + " 0 R" : Resource->AsReferenceString();
  if (box.empty()) box = "[ 0 0 " + IntToStr(form->BoxW) + " " + IntToStr(form->BoxH) + "]";
  form->AnyStreamParams = "\n/Type/XObject/Subtype/Form/FormType 1\n/Matrix [" + std::string(matrix) +
                          "]\n/BBox " + box + "\n/Resources " + resources + "\n";
  form->WriteStart();
  TQXPDFStream* listed = form.get();
  Resource->AddXObject(aName, std::move(form));
  return listed;
}

TQXPDFStream* TQXPDFDevice::FindXForm(std::u16string_view Name) const {
  if (!Resource || Name.empty()) return nullptr;
  for (const auto& listed : Resource->FXObject)
    if (SameText(listed.object->FObjName, Name)) return listed.object.get();
  return nullptr;
}

void TQXPDFDevice::DrawXForm(std::u16string_view name, int32_t x, int32_t y, int32_t w, int32_t h,
                             int32_t rotation) {
  TQXPDFStream* form = FindXForm(name);
  if (!form || form == LastXForm) return;
  PSStartGraphic(false);

  // Turned about its middle, stretched to the size that was asked for, and moved to its place.
  double width = form->BoxW, height = form->BoxH;
  if (width <= 0 || height <= 0) return;
  double angle = -rotation * std::numbers::pi / 180;
  double cosine = std::cos(angle), sine = std::sin(angle);
  double targetWidth = w > 0 ? w : width, targetHeight = h > 0 ? h : height;
  bool onItsSide = std::abs(sine) > std::abs(cosine);
  double stretchX = (onItsSide ? targetHeight : targetWidth) / width;
  double stretchY = (onItsSide ? targetWidth : targetHeight) / height;
  if (w <= 0 || h <= 0) stretchX = stretchY = 1;
  Matrix place =
      Matrix{1, 0, 0, 1, -width / 2, -height / 2}
          .Then(Matrix::Scale(stretchX, stretchY))
          .Then(Matrix{cosine, sine, -sine, cosine, 0, 0})
          .Then(Matrix{1, 0, 0, 1, x + targetWidth / 2, CurrentPageSize72.cy - y - targetHeight / 2});

  // The place is that of the page, whatever transform is in force.
  const TQXXFORM& written = WrittenData().cmWorld;
  Matrix inForce = Matrix::From(written);
  if (!inForce.Invertible()) return;
  Matrix relative = place.Then(inForce.Inverse());
  FBuffer->Append("q ");
  FBuffer->AppendFloats({relative.m11, relative.m12, relative.m21, relative.m22, relative.dx, relative.dy},
                        5);
  FBuffer->Append(" cm /" + MakeNamePDFConform(form->FObjName) + " Do Q\n");
  if (form->next) DrawXForm(form->next->FObjName, x, y, w, h, rotation);
}

}  // namespace vexa
