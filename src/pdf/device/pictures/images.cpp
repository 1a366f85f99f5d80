// Image objects: their list, their names, and pictures made from data.
//
// An image has a number, its place in the list from 1, and is placed under the name "vmq" and this number.
#include <algorithm>
#include <cmath>
#include <utility>

#include "pdf/device/pictures/pictures.h"
#include "pdf/objects/byte_text.h"
#include "pdf/objects/text_strings.h"
#include "platform/canvas/picture.h"
#include "platform/files/files.h"
#include "platform/images/formats.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

constexpr int kConvertedQuality = 92;

std::u16string ClonesKey(std::u16string_view imageName) {
  return u"AUTO__" + UpperAscii(imageName);
}

struct DataKind {
  enum Coding { Jpeg, Samples, Fax };
  int32_t type;
  Coding coding;
  std::string_view detail;  // the colours; how the lines of a fax follow each other
};
constexpr DataKind kDataKinds[] = {
    {kJpegRgb, DataKind::Jpeg, "RGB"},
    {kJpegCmyk, DataKind::Jpeg, "CMYK"},
    {kJpegGray, DataKind::Jpeg, "Gray"},
    {kSamplesRgb, DataKind::Samples, "RGB"},
    {kSamplesCmyk, DataKind::Samples, "CMYK"},
    {kSamplesGray, DataKind::Samples, "Gray"},
    {kFaxGroup4, DataKind::Fax, "-1"},
    {kFaxGroup3OneDimension, DataKind::Fax, "0"},
    {kFaxGroup3TwoDimensions, DataKind::Fax, "1"},
};

// Every filter has its parameters, and an encoding of the whole document comes in front of this one.
std::string FaxEntries(const TQXPDFDevice& device, std::string_view mode, int32_t w, int32_t h) {
  std::string entries = "/BitsPerComponent 1 /ColorSpace/DeviceGray /DecodeParms [";
  if (device.FEncodeStreamMethod != qxEncodeNone) entries += "null ";
  entries += "<</BlackIs1 false /EndOfLine false /EndOfBlock false \n/K ";
  return entries.append(mode) + " /Columns " + IntToStr(w) + " /Rows " + IntToStr(h) + ">>] ";
}

// What the file itself says, since readers go by it.
std::string JpegEntries(const JpegInfo& info) {
  std::string entries = "/BitsPerComponent 8/ColorSpace/Device";
  entries += info.components == 1 ? "Gray" : info.components == 4 ? "CMYK" : "RGB";
  // Programs that write CMYK as JPEG turn its values round.
  if (info.invertedCmyk) entries += "/Decode[1 0 1 0 1 0 1 0]";
  return entries;
}

}  // namespace

void PictureList::TakePendingName(int32_t number) {
  if (device.FJPEGImageName.empty()) return;
  device.FImageClones[ClonesKey(device.FJPEGImageName)] = number;
  device.FJPEGImageName.clear();
}

void PictureList::AddMask(std::span<const uint8_t> alpha, int32_t width, int32_t height) {
  Restored name(device.FImageCloneName, {});  // belongs to the picture
  device.NextAddBitmapIsMask(-1);
  device.AddXMemBitmap(alpha, width, width, height, kNoColour, 8);
}

void PictureList::DropMask() {
  device.FCurrMaskImage = nullptr;
  device.FNextAddBitmapIsMaskID = 0;
}

CloneName::CloneName(TQXPDFDevice& device)
    : device(device), name(UpperAscii(std::u16string_view(device.FImageCloneName))) {
  device.FImageCloneName.clear();
}

std::optional<int32_t> CloneName::Known() const {
  if (name.empty()) return std::nullopt;
  auto known = device.FImageClones.find(name);
  if (known == device.FImageClones.end()) return std::nullopt;
  return known->second;
}

int32_t CloneName::Keep(int32_t number) {
  if (number > 0 && !name.empty()) device.FImageClones.try_emplace(name, number);
  return number;
}

PictureKey::PictureKey(const TQXPDFDevice& device) {
  hash.Init();
  Add(device.FNextAddBitmapIsMaskID);
  Add(device.TransparentColour().value_or(kNoColour));
}

std::unique_ptr<TQXPDFStream> PictureList::New(int32_t width, int32_t height, PictureUse use,
                                               std::string_view colours) {
  auto picture = std::make_unique<TQXPDFStream>(&device, 'I');
  picture->WriteStart();
  picture->imagew = picture->BoxW = width;
  picture->imageh = picture->BoxH = height;
  std::string& entries = picture->AnyStreamParams;
  if (use != PictureUse::Thumbnail) {
    entries =
        "\n/Type/XObject/Subtype/Image\n/Name/vmq" + IntToStr(std::ssize(device.Resource->FXObject) + 1);
  }
  entries += "\n/Width " + IntToStr(width) + "\n/Height " + IntToStr(height) + "\n";
  if (use == PictureUse::Masked && device.FCurrMaskImage) {
    picture->SMaskRef = std::exchange(device.FCurrMaskImage, nullptr);
    entries += "/SMask " + picture->SMaskRef->AsReferenceString() + "\n";
  }
  entries.append(colours).append("\n");
  return picture;
}

int32_t PictureList::Add(std::unique_ptr<TQXPDFStream> picture, const TSHA256Digest& key) {
  picture->WriteEnd();
  bool isMask = device.FNextAddBitmapIsMask;
  int32_t number = device.RegisterImageStream(std::move(picture));
  device.Resource->FPictures.try_emplace(key, number);
  if (!isMask) TakePendingName(number);
  return number;
}

int32_t PictureList::Find(const TSHA256Digest& key) {
  auto found = device.Resource->FPictures.find(key);
  if (found == device.Resource->FPictures.end()) return 0;
  if (!device.FNextAddBitmapIsMask) TakePendingName(found->second);
  device.ReuseImageStream(*device.Resource->XObject(found->second));
  return found->second;
}

int32_t TQXPDFDevice::AddXBitmapData(const TBitmap* bitmap, std::string_view data, int32_t buftype, int32_t w,
                                     int32_t h) {
  if (bitmap) {
    w = bitmap->Width();
    h = bitmap->Height();
  }
  if (w <= 0 || h <= 0) return -1;
  auto kind = std::find_if(std::begin(kDataKinds), std::end(kDataKinds),
                           [&](const DataKind& each) { return each.type == buftype; });
  bool known = kind != std::end(kDataKinds) && !data.empty();
  auto jpeg = known && kind->coding == DataKind::Jpeg ? ReadJpegInfo(DataBytes(data)) : std::nullopt;
  if (!known || (kind->coding == DataKind::Jpeg && !jpeg)) {
    Error(qxeInvalidBitmap, u"Unknow data format");
    return -1;
  }
  // The output intent of an archive is RGB.
  if (FPDFAMode != vexaaOff && (jpeg ? jpeg->components == 4 : kind->detail == "CMYK")) {
    const auto rgb = jpeg ? WriteJpeg(ReadJpeg(DataBytes(data)), kConvertedQuality) : std::vector<uint8_t>();
    if (jpeg) return AddBitmapJPEG(DataChars(rgb), w, h);
    Error(qxeText, u"A PDF/A file cannot hold CMYK samples");
    return -1;
  }
  TSHA256Digest key = PictureKey(*this).Add(buftype).Add(w).Add(h).AddBytes(DataBytes(data)).Digest();
  if (int32_t number = PictureList{*this}.Find(key)) return number;

  std::string colours = "/BitsPerComponent 8/ColorSpace/Device" + std::string(kind->detail);
  if (kind->coding == DataKind::Fax) colours = FaxEntries(*this, kind->detail, w, h);
  if (jpeg) {
    colours = JpegEntries(*jpeg);
    w = jpeg->width;
    h = jpeg->height;
  }
  auto picture = PictureList{*this}.New(w, h, PictureUse::Plain, colours);
  picture->FContents = data;
  picture->Compressed = kind->coding == DataKind::Samples;
  picture->IsBinary = !picture->Compressed;
  if (kind->coding == DataKind::Fax) picture->AddCCITTFaxDecodeFilter();
  if (jpeg) picture->AddDCTDecodeFilter();
  return PictureList{*this}.Add(std::move(picture), key);
}

int32_t TQXPDFDevice::AddBitmapJPEG(std::string_view jpeg, int32_t w, int32_t h) {
  CloneName clone(*this);
  if (auto known = clone.Known()) return *known;
  return clone.Keep(AddXBitmapData(nullptr, jpeg, kJpegRgb, w, h));
}

int32_t TQXPDFDevice::AddBitmapPNGFile(std::u16string_view filename, std::span<const uint8_t> data) {
  CloneName clone(*this);
  if (auto known = clone.Known()) return *known;
  std::string file;
  if (data.empty()) {
    if (!IsRegularFile(filename)) throw vexa::Error("Cannot open file " + ToUtf8(filename));
    file = ReadWholeFile(filename);
    data = DataBytes(file);
  }
  // By what the data are, whatever the file is called.
  if (auto jpeg = ReadJpegInfo(data); jpeg && DetectImage(data) == ImageKind::Jpeg) {
    int32_t kind = jpeg->components == 1 ? kJpegGray : jpeg->components == 4 ? kJpegCmyk : kJpegRgb;
    std::string_view bytes = DataChars(data);
    return clone.Keep(AddXBitmapData(nullptr, bytes, kind, jpeg->width, jpeg->height));
  }

  PngImage png = ReadPng(data);
  if (png.width <= 0 || png.height <= 0) return -1;
  std::vector<uint8_t>& pixels = png.pixels;
  if (png.transparency == PngTransparency::Colour) {
    png.alpha.resize(pixels.size() / 3);
    for (size_t i = 0; i < png.alpha.size(); ++i)
      png.alpha[i] =
          Rgb(pixels[3 * i + 2], pixels[3 * i + 1], pixels[3 * i]) == png.transparentColour ? 0 : 255;
  }
  if (!png.alpha.empty() && MasksAreForbidden(*this)) {
    for (size_t i = 0; i < pixels.size(); ++i) pixels[i] = OverWhite(pixels[i], png.alpha[i / 3]);
  } else if (!png.alpha.empty()) {
    NextAddBitmapIsMask(-1);
    AddXMemBitmap(png.alpha, png.width, png.width, png.height, kNoColour, 8);
  }
  constexpr int kGray = 0, kGrayWithAlpha = 4;
  if (png.colourType == kGray || png.colourType == kGrayWithAlpha) {
    for (size_t i = 0; i < pixels.size() / 3; ++i) pixels[i] = pixels[3 * i];
    pixels.resize(pixels.size() / 3);
    return clone.Keep(AddXMemBitmap(pixels, png.width, png.width, png.height, kNoColour, 8));
  }
  for (size_t i = 0; i + 2 < pixels.size(); i += 3)
    std::swap(pixels[i], pixels[i + 2]);  // to red, green, blue
  return clone.Keep(AddXMemBitmap(pixels, 3 * png.width, png.width, png.height, kNoColour, 24));
}

int32_t TQXPDFDevice::AddXMemBitmap(std::span<const uint8_t> BitData, int32_t Stride, int32_t Width,
                                    int32_t Height, Colour TransparantColor, int32_t BitDepths) {
  CloneName clone(*this);
  if (auto known = clone.Known()) {
    ReuseImageStream(*Resource->XObject(*known));
    return *known;
  }
  int64_t rowSize = int64_t(Width) * BitDepths / 8;
  if (Width <= 0 || Height <= 0 || (BitDepths != 8 && BitDepths != 24) || Stride < rowSize ||
      int64_t(Stride) * (Height - 1) + rowSize > std::ssize(BitData)) {
    Error(qxeInvalidBitmap, {});
    return -1;
  }
  BitData = BitData.first(static_cast<size_t>(int64_t(Stride) * (Height - 1) + rowSize));
  TSHA256Digest key = PictureKey(*this)
                          .Add(BitDepths)
                          .Add(Width)
                          .Add(Height)
                          .Add(Stride)
                          .Add(TransparantColor)
                          .AddBytes(BitData)
                          .Digest();
  if (!FDeviceModesEx.Has(qxDontSearchForImageDuplicates))
    if (int32_t known = PictureList{*this}.Find(key)) return clone.Keep(known);

  auto picture =
      PictureList{*this}.New(Width, Height, FNextAddBitmapIsMask ? PictureUse::Plain : PictureUse::Masked,
                             BitDepths == 24 ? "/BitsPerComponent 8/ColorSpace/DeviceRGB"
                                             : "/BitsPerComponent 8/ColorSpace/DeviceGray");
  picture->FContents.reserve(static_cast<size_t>(rowSize * Height));
  for (int32_t y = 0; y < Height; ++y)
    picture->FContents.append(reinterpret_cast<const char*>(BitData.data()) + int64_t(y) * Stride,
                              static_cast<size_t>(rowSize));
  picture->Compressed = true;
  return clone.Keep(PictureList{*this}.Add(std::move(picture), key));
}

void TQXPDFDevice::NextAddBitmapIsMask(int32_t AlphaValue) {
  FNextAddBitmapIsMask = true;
  if (AlphaValue < 0) return;
  // One grey pixel is enough for an even transparency, and one object for each value.
  std::u16string pending =
      std::exchange(FImageCloneName, u"__Trans__" + FromUtf8(IntToHex(uint8_t(AlphaValue), 1)));
  auto alpha = static_cast<uint8_t>(AlphaValue);
  AddXMemBitmap({&alpha, 1}, 1, 1, 1, 0xFFFFFF, 8);
  FImageCloneName = std::move(pending);
}

int32_t TQXPDFDevice::RegisterImageStream(std::unique_ptr<TQXPDFStream> stream) {
  TQXPDFStream& listed = *stream;
  int32_t number = Resource->AddXObject({}, std::move(stream));
  ReuseImageStream(listed);
  return number;
}

void TQXPDFDevice::ReuseImageStream(TQXPDFStream& stream) {
  FCurrMaskImage = FNextAddBitmapIsMask ? &stream : nullptr;
  FNextAddBitmapIsMaskID = FNextAddBitmapIsMask ? static_cast<uint64_t>(stream.AsReferenceNr()) : 0;
  FNextAddBitmapIsMask = false;
}

bool TQXPDFDevice::GetImageWH(int32_t ImageID, int32_t& w, int32_t& h) const {
  const TQXPDFStream* image = Resource ? Resource->XObject(ImageID) : nullptr;
  if (!image) return false;
  w = image->imagew;
  h = image->imageh;
  return w > 0 && h > 0;
}

void TQXPDFDevice::DrawXObject(int32_t id, float x, float y, float w, float h, bool NeedColor) {
  constexpr float kSmallest = 0.01F;
  if (id == 0 && !FJPEGImageName.empty()) {
    auto named = FImageClones.find(ClonesKey(std::exchange(FJPEGImageName, {})));
    if (named != FImageClones.end()) id = named->second;
  }
  if (!Resource || !Resource->XObject(id) || std::abs(w) < kSmallest || std::abs(h) < kSmallest) return;

  PSStartGraphic(false);
  constexpr Colour kPlaceholder = 0xC0C0C0;
  float down = FStack->fBottomUpY ? -1.0F : 1.0F;
  PSThumbnailFillRect(Round(x), Round(y * down), Round(w), Round(h * down), kPlaceholder);
  TQXPDFDeviceWorkBuffer& content = *FBuffer;
  int32_t from = content.Pos();
  content.Append("q ");
  if (NeedColor) {
    TVexaColorCommand plain;
    content.AppendColor(DCData().fBrushData.lbColor, plain, qxsFillColor);
  }
  content.AppendFloatXY(w);
  content.Append("0 0 ");
  content.AppendFloatXY(h);
  content.AppendFloatXY(x);
  content.AppendFloatXY(double(CoordinateYOff) - y - h);
  content.Append("cm ");
  content.Append(ImageResourceName(id));
  content.Append(" Do Q\n");
  PutBeforePath(from);
}

void TQXPDFDevice::PSSelectBrush(TQXPDFDeviceWorkBuffer& aBuffer, int32_t Mode, Colour color, int32_t id) {
  if (Mode == kPlainBrush) return aBuffer.Append("/DeviceRGB cs ");
  // Drawings in fine units have the hatches of the screen. With smaller ones readers would take long.
  constexpr float kSmallest = 0.8F;
  const TQXXFORM& world = FStack->World();
  float scale = std::max(std::hypot(world.eM11, world.eM12) * 1.1F, kSmallest);
  std::string name = Mode == kImageBrush
                         ? "tile" + IntToStr(id)
                         : "winbrush" + IntToStr(Mode) + "_" + IntToStr(Trunc(double(scale) * 1000));
  std::u16string key = FromUtf8(name);
  if (!Resource->FindPattern(key)) {
    auto pattern = Mode == kImageBrush ? TQXPDFPatternStream::CreateImg(this, id)
                                       : TQXPDFPatternStream::Create(this, Mode, scale);
    Resource->FPattern.push_back({key, std::move(pattern)});
  }
  const auto* pattern = static_cast<const TQXPDFPatternStream*>(Resource->FindPattern(key));
  if (pattern->FColored) {
    aBuffer.Append("/Pattern cs /" + name + " scn ");
    return;
  }
  aBuffer.Append("/Brush cs ");
  aBuffer.AppendColor(color, FFillColor, qxsFillColor, " /" + name + " scn ");
}

}  // namespace vexa
