#include "pdf/objects/resources.h"

#include <algorithm>
#include <numeric>

#include "pdf/objects/pdf_file.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

template <class T>
T* Find(const std::vector<TQXNamedObject<T>>& list, std::u16string_view name) {
  const auto found =
      std::find_if(list.begin(), list.end(), [name](const auto& item) { return SameText(item.name, name); });
  return found == list.end() ? nullptr : found->object.get();
}

}  // namespace

int32_t TQXPDFResource::AddXObject(std::u16string_view name, std::unique_ptr<TQXPDFStream> object) {
  FXObject.push_back({std::u16string(name), std::move(object)});
  auto number = static_cast<int32_t>(FXObject.size());
  if (!name.empty()) FFormNumbers.insert_or_assign(UpperAscii(name), number);  // the last one counts
  return number;
}

TQXPDFStream* TQXPDFResource::XObject(int32_t number) const {
  if (number < 1 || number > static_cast<int32_t>(FXObject.size())) return nullptr;
  return FXObject[static_cast<size_t>(number) - 1].object.get();
}

TQXPDFStream* TQXPDFResource::FindColorSpace(std::u16string_view name) const {
  return Find(FColorSpace, name);
}

TQXPDFStream* TQXPDFResource::FindPattern(std::u16string_view name) const {
  const auto found = FPatternsByName.find(UpperAscii(name));
  return found == FPatternsByName.end() ? nullptr : found->second;
}

void TQXPDFResource::AddPattern(std::u16string_view name, std::unique_ptr<TQXPDFPatternStream> pattern) {
  FPatternsByName.try_emplace(UpperAscii(name), pattern.get());
  FPattern.push_back({std::u16string(name), std::move(pattern)});
}

void TQXPDFResource::WriteIt() {
  fonts.WriteFonts();
  std::vector<int32_t> all(FXObject.size());
  std::iota(all.begin(), all.end(), 1);
  WriteDictionary(*this, all);
  for (const auto& [object, placed] : formResources) WriteDictionary(*object, {placed.begin(), placed.end()});
}

TQXCustomPDFType& TQXPDFResource::BeginFormResources() {
  openForms.push_back(formResources.size());
  return *formResources.emplace_back(std::make_unique<TQXCustomPDFType>(Owner)).object;
}

void TQXPDFResource::EndFormResources() {
  if (!openForms.empty()) openForms.pop_back();
}

void TQXPDFResource::PlaceXObject(int32_t number) {
  if (!openForms.empty() && XObject(number)) formResources[openForms.back()].placed.insert(number);
}

void TQXPDFResource::WriteDictionary(TQXCustomPDFType& object, const std::vector<int32_t>& pictures) {
  object.UpdateXRef();
  Owner->RawWriteLN(object.ObjStart());
  Owner->RawWriteLN("/ProcSet [/PDF/Text/ImageC]");

  if (const std::string entries = fonts.FontEntries(); !entries.empty())
    Owner->RawWriteLN("/Font << " + entries + " >>");
  if (!FColorSpace.empty() || !FPattern.empty()) {
    std::string spaces = "/ColorSpace <<\r\n";
    for (const auto& [name, space] : FColorSpace)
      spaces.append("/")
          .append(ToSystem(name))
          .append(" [/ICCBased ")
          .append(space->AsReferenceString())
          .append("]  ");
    if (!FPattern.empty()) {
      spaces += "/Brush[/Pattern/DeviceRGB]>>\r\n/Pattern <<";
      for (const auto& [name, pattern] : FPattern)
        spaces.append("/")
            .append(ToSystem(name))
            .append(" ")
            .append(pattern->AsReferenceString())
            .append(" ");
    }
    Owner->RawWriteLN(spaces += ">>");
  }
  if (FInverts) Owner->RawWriteLN("/ExtGState <</Paper <</BM/Multiply>>/Invert <</BM/Difference>>>>");
  if (!pictures.empty()) {
    std::string entries = "/XObject << ";
    for (const int32_t number : pictures) {
      if (number != pictures.front()) entries += "\r\n";
      entries.append(Owner->ImageResourceName(number)).append(" ").append(Owner->ImageReference(number));
    }
    Owner->RawWriteLN(entries += " >>");
  }
  Owner->RawWriteLN(">>\r\nendobj");
}

}  // namespace vexa
