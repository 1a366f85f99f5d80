// Form objects: drawings that are recorded once and placed by their name.
//
// A form is recorded in points from its bottom left corner, whatever the units of its page.
#include <algorithm>
#include <cmath>

#include "pdf/device/pdf_device.h"
#include "pdf/objects/text_strings.h"
#include "platform/graphics/matrix.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

// Names of pictures belong to these, and what the system code page lacks would make names equal.
bool IsFreeResourceName(const TQXPDFDevice& device, std::u16string_view name) {
  bool plain = std::all_of(name.begin(), name.end(), [](char16_t c) { return c > 0 && c < 0x80; });
  return plain && !StartsWithText(name, u"vmq") && !device.FindXForm(name);
}

}  // namespace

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

  LastStream = LastXForm =
      AddXFORM(aName, w, h, XRes, YRes,
               FPDFAMode == vexaaOff ? 0 : Resource->BeginFormResources().AsReferenceNr(), {}, {});
  LastXForm->FIsForm = true;
  FPageIsOpen = true;
  FWorkOnWatermark = true;
  FLastTextEnd.reset();
  InitDC();
  PSStartOutput(LastStream->FContents);
}

TQXPDFStream* TQXPDFDevice::AddXFORM(std::u16string_view aName, int32_t w, int32_t h, int32_t ResX,
                                     int32_t ResY, int32_t resourceobj, std::string_view res,
                                     std::string_view bbox, std::string_view matrix) {
  std::u16string number = u"vmq" + IntToStr16(std::ssize(Resource->FXObject) + 1);
  std::u16string name(aName.empty() ? number : aName);
  auto form = std::make_unique<TQXPDFStream>(this, 'T');
  // Names are not enciphered.
  form->FObjName = !FEncryptInfo && IsFreeResourceName(*this, name) ? name : number;
  form->BoxW = MulDiv(w, 72, ResX);
  form->BoxH = MulDiv(h, 72, ResY);
  std::string resources(res), box(bbox);
  if (resources.empty())
    resources = resourceobj != 0 ? IntToStr(resourceobj) + " 0 R" : Resource->AsReferenceString();
  if (box.empty()) box = "[ 0 0 " + IntToStr(form->BoxW) + " " + IntToStr(form->BoxH) + "]";
  form->AnyStreamParams = "\n/Type/XObject/Subtype/Form/FormType 1\n/Matrix [" + std::string(matrix) +
                          "]\n/BBox " + box + "\n/Resources " + resources + "\n";
  form->WriteStart();
  return Resource->XObject(Resource->AddXObject(name, std::move(form)));
}

TQXPDFStream* TQXPDFDevice::FindXForm(std::u16string_view Name) const {
  if (!Resource) return nullptr;
  auto found = Resource->FFormNumbers.find(UpperAscii(Name));
  return found == Resource->FFormNumbers.end() ? nullptr : Resource->XObject(found->second);
}

void TQXPDFDevice::DrawXForm(std::u16string_view name, int32_t x, int32_t y, int32_t w, int32_t h,
                             int32_t rotation) {
  const TQXPDFStream* form = FindXForm(name);
  if (!form || form == LastXForm) {
    Error(qxeText, u"Form \"" + std::u16string(name) + u"\" not found");
    return;
  }
  if (form->BoxW <= 0 || form->BoxH <= 0) return;
  if (FMarksParagraphs && FInOwnParagraph && FLastTextEnd && fPathLevel == 0) MarkParagraph();
  PSStartGraphic(false);

  double angle = -rotation * std::numbers::pi / 180;
  double cosine = std::cos(angle), sine = std::sin(angle);
  // The box on the page, and the size of the form before it is turned into this box.
  bool onItsSide = std::abs(sine) > std::abs(cosine);
  double width = onItsSide ? form->BoxH : form->BoxW, height = onItsSide ? form->BoxW : form->BoxH;
  if (w > 0 && h > 0) {
    width = w;
    height = h;
  }
  double stretchX = (onItsSide ? height : width) / form->BoxW;
  double stretchY = (onItsSide ? width : height) / form->BoxH;
  Matrix place = Matrix::Translation(-form->BoxW / 2.0, -form->BoxH / 2.0)
                     .Then(Matrix::Scale(stretchX, stretchY))
                     .Then(Matrix{cosine, sine, -sine, cosine, 0, 0})
                     .Then(Matrix::Translation(x + width / 2, CurrentPageSize72.cy - y - height / 2));

  // The place is that of the page, whatever transform is in force.
  Matrix inForce = Matrix::From(WrittenData().cmWorld);
  if (!inForce.Invertible()) return;
  Matrix relative = place.Then(inForce.Inverse());
  int32_t from = FBuffer->Pos();
  FBuffer->Append("q ");
  FBuffer->AppendFloats({relative.m11, relative.m12, relative.m21, relative.m22, relative.dx, relative.dy},
                        5);
  FBuffer->Append(" cm " + PlacedImageName(Resource->FFormNumbers.at(UpperAscii(name))) + " Do Q\n");
  PutBeforePath(from);
  constexpr double kElsewhere = 1e9;
  FLastTextEnd = {kElsewhere, kElsewhere};  // no text of the page goes on where the form's words end
}

// A header of many words would otherwise be in the file once for each page. It is written in the space of the
// page, on as many levels as the page has open, and relies on nothing that was set before.
void TQXPDFDevice::BeginRepeated(int32_t number, const TQXRect& place) {
  if (!PSCheckOutput()) return;
  PointF corner, size;
  if (place.Width() > 0) {
    const Matrix world = Matrix::From(FStack->World());
    const auto map = [&](int32_t x, int32_t y) {
      return world.Map(x, ToPDFY(FStack->fBottomUpY ? -y : y));  // a record's rectangle was turned
    };
    corner = map(place.left, place.top);
    size = map(place.right, place.bottom);
    size = {size.x - corner.x, size.y - corner.y};
  }
  const auto [known, isNew] = FRepeated.try_emplace(number);
  RepeatedDrawing& drawing = known->second;
  if (!isNew) {
    if (drawing.form == 0) return;  // it would hold itself
    for (const DrawnLink& link : drawing.links) AddLink(link);
    const auto stretch = [](double wanted, double drawn) {
      constexpr double kSame = 0.01;
      return std::abs(wanted - drawn) < kSame || std::abs(drawn) < kSame ? 1 : wanted / drawn;
    };
    const double x = stretch(size.x, drawing.size.x), y = stretch(size.y, drawing.size.y);
    // Corners count from the origin of the units, which a stretched drawing moves as well.
    const double originX = FStack->DeviceXOff, originY = -2.0 * FStack->World().eDy;
    return PlaceOnPage(drawing.form, {x, 0, 0, y, corner.x - x * drawing.corner.x + (1 - x) * originX,
                                      corner.y - y * drawing.corner.y + (1 - y) * originY});
  }
  drawing.corner = corner;
  drawing.size = size;
  FOpenRepeated.push_back(number);
  PSFlushPending();
  const size_t depth = FWrittenData.size();
  drawing.from = FBuffer->Pos();
  drawing.levels = std::exchange(FWrittenData, {});
  drawing.resources = FPDFAMode == vexaaOff ? Resource.get() : &Resource->BeginFormResources();
  FBuffer->Append("0 Tc 0 Tw 100 Tz 0 Ts 0 Tr ");
  for (size_t i = 0; i < depth; ++i) {
    PushWrittenData();
    FBuffer->Append("q ");
  }
}

void TQXPDFDevice::EndRepeated() {
  if (FOpenRepeated.empty()) return;
  RepeatedDrawing& drawing = FRepeated[FOpenRepeated.back()];
  FOpenRepeated.pop_back();
  PSFlushPending();
  if (drawing.resources != Resource.get()) Resource->EndFormResources();
  while (PopWrittenData()) FBuffer->Append("Q ");
  FWrittenData = std::move(drawing.levels);
  auto form = std::make_unique<TQXPDFStream>(this, 'F');
  form->AnyStreamParams = "/Type/XObject/Subtype/Form/BBox[-10000 -10000 20000 20000]/Resources " +
                          drawing.resources->AsReferenceString();
  form->WriteStart();
  form->FContents = FBuffer->TakeSince(drawing.from);
  form->FPacked = std::move(drawing.packed);
  form->WriteEnd();
  drawing.form = Resource->AddXObject({}, std::move(form));
  PlaceOnPage(drawing.form);
}

void TQXPDFDevice::PlaceOnPage(int32_t form, const Matrix& place) {
  PSStartGraphic(false);
  const Matrix inForce = Matrix::From(WrittenData().cmWorld);
  if (!inForce.Invertible()) return;
  const Matrix back = place.Then(inForce.Inverse());
  const int32_t from = FBuffer->Pos();
  FBuffer->Append("q ");
  FBuffer->AppendFloats({back.m11, back.m12, back.m21, back.m22, back.dx, back.dy}, 7);
  FBuffer->Append(" cm " + PlacedImageName(form) + " Do Q\n");
  PutBeforePath(from);
}

}  // namespace vexa
