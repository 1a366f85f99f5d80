#include "pdf/objects/colour_space.h"

#include "pdf/objects/dictionary_strings.h"
#include "pdf/objects/pdf_file.h"
#include "pdf/objects/text_strings.h"
#include "platform/images/formats.h"
#include "platform/runtime/numbers.h"

namespace vexa {

void TQXPDFColorSpaceStream::WriteEnd() {
  std::string_view alternate = N == 1 ? "DeviceGray" : N == 4 ? "DeviceCMYK" : "DeviceRGB";
  AnyStreamParams = "/Alternate/" + std::string(alternate) + "/N " + IntToStr(N);
  TQXPDFStream::WriteEnd();
}

std::string TQXPDFOutputIntents::AsString() {
  constexpr std::string_view kCondition =
      "/OutputConditionIdentifier(Custom)/OutputCondition()/DestOutputProfile ";
  constexpr std::string_view kEnd = "/Type/OutputIntent/RegistryName()>>]";
  std::string text = "[<<";
  if (Owner->FSpecialColorSpace)
    text += Owner->FSpecialColorSpace->AText;
  else if (Owner->FsRGBColorSpace)
    text += "/Info(sRGB IEC61966-2.1)/S/GTS_PDFA1";
  else
    return "[]";
  TQXPDFColorSpaceStream* profile =
      Owner->FSpecialColorSpace ? Owner->FSpecialColorSpace : Owner->FsRGBColorSpace;
  text.append(kCondition).append(profile->AsReferenceString()).append(kEnd);
  return EncipherStrings(*this, text);
}

void TQXPDFFile::AddColorSpace(std::u16string_view name, int32_t typ, std::string_view Data, int32_t N,
                               std::string_view AText) {
  if (Resource->FindColorSpace(name)) return;
  auto stream = std::make_unique<TQXPDFColorSpaceStream>(this);
  stream->WriteStart();
  stream->AText = AText;
  stream->N = Data.empty() ? 3 : N;
  stream->FContents = Data.empty() ? std::string_view(SrgbProfile()) : Data;
  if (name == u"C1" && typ == 1)
    FsRGBColorSpace = stream.get();
  else if (!FSpecialColorSpace)
    FSpecialColorSpace = stream.get();
  Resource->FColorSpace.push_back({std::u16string(name), std::move(stream)});
}

}  // namespace vexa
