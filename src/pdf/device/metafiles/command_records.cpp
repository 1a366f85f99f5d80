// Commands inside metafiles: what a drawing cannot say travels as a comment and is executed here.
//
//   0 command (i32)   4 signature: 0x1D5CD, texts in the system code page; 0x1D5CE, texts in UTF-8
//   8 rectangle (4 x i32)   24 length (u32)   28 text, for commands below 3000, or bytes
//
// Rectangles are in logical units; commands below 2000 get them in points of the page. A colour is a record
// of its own: TVexaColorCommand.
#include "platform/graphics/command_records.h"

#include <cstring>
#include <utility>

#include "pdf/device/pdf_device.h"
#include "pdf/device/text/text_call.h"
#include "pdf/objects/byte_text.h"
#include "pdf/objects/outline.h"
#include "pdf/objects/structure_tree.h"
#include "platform/graphics/link_targets.h"
#include "platform/metafile/records.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

constexpr size_t kHeadSize = 28;
constexpr int32_t kFirstLogical = 2000, kFirstWithBytes = 3000;

// "Name=Value", or a name that nobody gave.
struct NamedValue {
  explicit NamedValue(std::u16string_view text) {
    const auto parts = SplitNameValue(text);
    if (!parts.hasValue) return;
    name = parts.name;
    value = parts.value;
  }
  std::u16string_view name = u"UNKNOWN", value;
};

std::u16string PayloadText(std::span<const uint8_t> payload, bool isUtf8) {
  std::u16string text = isUtf8 ? FromUtf8(DataChars(payload)) : FromSystem(DataChars(payload));
  if (text.ends_with(u'\0')) text.pop_back();
  return text;
}

// Names given to pictures stand apart from those of pictures that are only shown again.
std::u16string KeyOfName(std::u16string_view name) {
  return u"AUTO__" + UpperAscii(name);
}

void NameNext(PictureWish& next, std::u16string_view name) {
  next.key = KeyOfName(name);
  next.renewsKey = true;
}

void PlaceImage(TQXPDFDevice& device, const TQXRect& R, int32_t image) {
  device.DrawXObject(image, static_cast<float>(R.left), static_cast<float>(R.top),
                     static_cast<float>(R.Width()), static_cast<float>(R.Height()), false);
}

// A picture without a number could not be made.
void PlaceImageFile(TQXPDFDevice& device, const TQXRect& R, std::u16string_view name,
                    std::span<const uint8_t> data) {
  int32_t image = device.AddBitmapPNGFile(name, data);
  if (image >= 0) PlaceImage(device, R, image);
}

// 0 pixels at  4 bytes a row  8 width  12 height  16 bits a pixel  20 transparent colour  24 alpha
// 28 1: it is the soft mask of the next picture, 2: it gets one of the given alpha
void AddMemoryRaster(TQXPDFDevice& device, std::span<const uint8_t> data) {
  RecordView raster(data);
  uint32_t at = raster.U32(0), flags = raster.U32(28);
  int32_t stride = raster.I32(4), width = raster.I32(8), height = raster.I32(12), depth = raster.I32(16);
  if (raster.Bad() || stride <= 0 || width <= 0 || height <= 0 ||
      int64_t(width) * depth > int64_t(stride) * 8 ||
      !raster.Holds(at, static_cast<uint64_t>(height), static_cast<uint64_t>(stride)))
    return;
  if (flags & 1)
    device.NextAddBitmapIsMask(-1);
  else if (flags & 2)
    device.NextAddBitmapIsMask(raster.I32(24));
  device.AddXMemBitmap(data.subspan(at), stride, width, height, raster.U32(20), depth);
}

}  // namespace

// Entries without a title only change the level of the one that follows.
void TQXPDFDevice::PlaceOutline(const TQXRect& R, int32_t command, std::u16string_view s) {
  NamedValue entry(s);
  auto add = [&](int32_t mode, int32_t level) {
    AddOutlineNode(TQXPDFOutlineNode::CreateStd(this, entry.value, entry.name, 0, R.left, R.top, R.Width(),
                                                R.Height(), 0),
                   mode, level);
  };
  if (command == record::Outline) {
    int32_t level = std::exchange(DevOutLevel, 0);
    level == 0 ? add(kOutlineBesideLast, 0) : add(kOutlineByLevels, level);
  } else if (command == record::OutlineDown) {
    if (entry.value.empty()) {
      ++DevOutLevel;
    } else {
      add(kOutlineBelowLast, 0);
      DevOutLevel = 0;
    }
  } else if (s.empty()) {
    add(kOutlineUp, 1);
  } else if (entry.value.empty()) {
    --DevOutLevel;
  } else {
    add(kOutlineUp, 0);
    DevOutLevel = 0;
  }
}

// Text that can be searched and not seen.
void TQXPDFDevice::WriteHiddenText(std::u16string_view s) {
  if (PSCheckOutput() && !s.empty()) TQXTextCall(*this, 0, {}).Hide(s);
}

TQXRect TQXGenericPSDevice::RectToDevice(const TQXRect& R) {
  const TQXPoint corner = PointToDevice(R.left, R.top), opposite = PointToDevice(R.right, R.bottom);
  return {corner.x, corner.y, opposite.x, opposite.y};
}

void TQXGenericPSDevice::GDIComment(std::span<const uint8_t> data) {
  RecordView record(data);
  if (data.size() < kHeadSize) return;
  if (data.size() == sizeof(TVexaColorCommand)) {
    auto colour = record.At<TVexaColorCommand>(0);
    if (colour.magic == kColorCommandMagic) {
      TVexaColorCommand* const targets[] = {&FFontColor, &FPenColor, &FFillColor};
      int64_t select = std::abs(int64_t(colour.select));
      if (select < 1 || select > 3 || colour.mode < 0 || colour.mode > 3) return;
      // A negative one brings no colour, and only chooses how those of the drawing are written.
      using enum TVexaColorCommand::Mode;
      if (colour.select < 0 && colour.RC == 0 && colour.GM == 0 && colour.BY == 0 && colour.K == 0)
        colour.mode = colour.mode == kCmyk || colour.mode == kGray ? -colour.mode : int32_t{kAsGiven};
      *targets[select - 1] = colour;
      // The colours of the drawing are the same as before, but what stands for them in the page is not.
      TQXWriterStackVar& written = WrittenData();
      written.fFontIsNew = written.fPenIsNew = written.fBrushIsNew = true;
      return;
    }
  }

  int32_t command = record.I32(0);
  const CommandText signature{record.U32(4)};
  uint32_t length = record.U32(24);
  if ((signature != CommandText::SystemPage && signature != CommandText::Utf8) ||
      !record.Holds(kHeadSize, length, 1))
    return;
  TQXRect R = record.Rect(8);
  if (FStack->fBottomUpY && command != record::RegisterImage) {
    R.top = Round(-double(R.top));
    R.bottom = Round(-double(R.bottom));
  }
  if (command < kFirstLogical) R = RectToDevice(R);
  std::span<const uint8_t> payload = record.Span(kHeadSize, length);
  bool handled = false;
  if (command < kFirstWithBytes)
    PSCommand(R, command, PayloadText(payload, signature == CommandText::Utf8), handled);
  else
    PSBinCommand(R, command, payload, handled);
}

void TQXPDFDevice::PSCommand(const TQXRect& R, int32_t command, std::u16string_view s, bool& handled) {
  // Links, destinations and outline entries have second numbers, the entries also one for titles in UTF-8.
  bool utf8Title = command >= record::Utf8Outline && command <= record::Utf8OutlineUp;
  Restored charset(OutlineCharset, utf8Title ? kUtf8CodePage : OutlineCharset);
  if (utf8Title)
    command += record::Outline - record::Utf8Outline;
  else if (command >= record::SecondLink && command <= record::SecondOutlineUp)
    command += record::Link - record::SecondLink;
  if (handled) return;

  int32_t w = R.Width(), h = R.Height();
  switch (command) {
    case record::Link:
      if (s.starts_with(kAddressInPieces) || s.starts_with(kAfterPieces)) return MarkPieces(s);
      if (!std::exchange(FIgnoreNextLink, false)) PSCreateHyperLink(R.left, R.top, w, h, s, {});
      break;
    case record::UnmappedLink:
      PSCreateHyperLink(R.left, R.top, w, h, s, {});
      FIgnoreNextLink = true;  // the same link follows for those who don't know this command
      break;
    case record::Destination:
    case record::NamedDestination: AddDestName(s, R.left, R.top, command == record::NamedDestination); break;
    case record::Outline:
    case record::OutlineDown:
    case record::OutlineUp: PlaceOutline(R, command, s); break;
    case record::DrawForm: DrawXForm(s, R.left, R.top, w, h, 0); break;
    case record::ImageCloneName:
      FNextPicture.key = UpperAscii(s);
      FNextPicture.renewsKey = false;
      break;
    case record::HiddenText: WriteHiddenText(s); break;
    case record::SaveState: SaveDC(); break;
    case record::RestoreState: RestoreDC(-1); break;
    case record::ImageName: NameNext(FNextPicture, s); break;
    case record::ExactTextOn:
    case record::ExactTextOff: FAllwaysExactText = command == record::ExactTextOn; break;
    case record::FromWordProcessor: FIsQuorileData = true; break;
    case record::OverrideCharset: iOverRideCharset = StrToIntDef(s, 0); break;
    case record::WordByWord: FWordByWord = StrToIntDef(s, 0) != 0; break;
    case record::PreselectCjk: CJK_PRESELECT = StrToIntDef(s, TextGlobals.CJK_PRESELECT); break;
    case record::PlaceImage:
      if (auto named = FImageClones.find(KeyOfName(s)); named != FImageClones.end())
        PlaceImage(*this, R, named->second);
      break;
    case record::LayoutElement: DefineLayoutElement(s, R.left); break;
    case record::OutlinedText:
      DCData().fTextIsOutline = !s.empty();
      if (!s.empty())
        DCData().fOutlineColor =
            static_cast<Colour>(StrToIntDef(s, static_cast<int32_t>(DCData().fPenData.lcColor)));
      break;
    case record::NextImageAlpha: NextAddBitmapIsMask(StrToIntDef(s, 128)); break;
    case record::NextImageIsMask: NextAddBitmapIsMask(-1); break;
    case record::NonAsianText:
    case record::DetectExactText: break;  // the font of each text decides these
    case record::PlaceImageFile: PlaceImageFile(*this, R, s, {}); break;
    case record::RepeatedDrawing: BeginRepeated(StrToIntDef(s, 0), R); break;
    case record::EndRepeatedDrawing: EndRepeated(); break;
    default: break;
  }
}

void TQXPDFDevice::PSBinCommand(const TQXRect& R, int32_t command, std::span<const uint8_t> Data,
                                bool& handled) {
  switch (command) {
    case record::RegisterImage:
      NameNext(FNextPicture, u"QuorileJIF_" + IntToStr16(R.left));
      AddXBitmapData(nullptr, DataChars(Data), R.top, R.right, R.bottom);
      handled = true;
      break;
    case record::AttachmentName:
      FAddFileAttachmentName.resize(Data.size() / 2);
      if (Data.size() > 1)
        std::memcpy(FAddFileAttachmentName.data(), Data.data(), FAddFileAttachmentName.size() * 2);
      break;
    case record::Attachment:
    case record::UnicodeAttachment:
      if (MayAttachFiles())
        AddFileAttachment(RectToDevice(R), Data, command == record::UnicodeAttachment,
                          FAddFileAttachmentName);
      handled = true;
      FAddFileAttachmentName.clear();
      break;
    case record::EndChapter: OpenCatalog().FStructTreeRoot->EndChapter(); break;
    case record::StructureElement:
    case record::BeginMark:
    case record::StartDocument:
    case record::StartChapter:
    case record::BeginInnerMark: PlayStructure(command, Data); break;
    case record::EndMark:
    case record::EndInnerMark: EndMarkedContent(); break;
    case record::MemoryRaster: AddMemoryRaster(*this, Data); break;
    case record::PlacePng:
    case record::PlaceJpeg: PlaceImageFile(*this, R, {}, Data); break;
    case record::Type3FontsOn: ++FUseType3Fonts; break;
    case record::Type3FontsOff: --FUseType3Fonts; break;
    default: TQXGenericPSDevice::PSBinCommand(R, command, Data, handled);
  }
}

void TQXPDFDevice::DefineLayoutElement(std::u16string_view s, int32_t id) {
  NamedValue definition(s);
  TQXPDFStructTreeRoot& root = *OpenCatalog().FStructTreeRoot;
  if (root.FindLayoutElement(definition.name)) return;
  auto element = std::make_unique<TVEXALayoutElement>(this);
  element->name = definition.name;
  element->id = id;
  size_t hash = definition.value.find(u'#');
  bool hasRole = hash != definition.value.npos;
  element->Role = hasRole ? definition.value.substr(0, hash) : u"P";
  element->Values = ToSystem(hasRole ? definition.value.substr(hash + 1) : definition.value);
  root.FAllLayoutElements.push_back(std::move(element));
}

}  // namespace vexa
