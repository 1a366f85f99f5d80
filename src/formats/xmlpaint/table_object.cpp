// The pictures are stored as the property "Images.Data"; numbers are little-endian:
//
//   u32 0x057020D0   i32 count   and for each picture:
//   i32 n, n UTF-16 units: its name   i32 m, m units: its class   i32 d, d bytes: its save form
#include "formats/xmlpaint/table_object.h"

#include <algorithm>
#include <cstring>
#include <optional>

#include "platform/graphics/saved_state.h"
#include "platform/properties/component_stream.h"
#include "platform/runtime/little_endian.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/scope_exit.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/canvas_tools.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/io/registry.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

constexpr std::string_view kTableObjectNames[] = {"HTMLOBJECT", "GEOBJECT"};
constexpr uint32_t kSubImagesSignature = 0x057020D0;
constexpr size_t kLongestImageName = 1000;
constexpr size_t kHtmlSearchLength = 200;
constexpr int kDefaultWidth = 2 * kTwipsPerInch, kContentsWidth = 4 * kTwipsPerInch;
// Twips. A row that just fitted when it was measured must not break for the rounding of another device.
constexpr int kRoundingRoom = 45;

// Nothing when the count is implausible or the bytes are not there.
std::optional<std::string_view> TakeCounted(std::string_view& bytes, size_t unit, size_t most) {
  if (bytes.size() < 4) return std::nullopt;
  const size_t count = ReadLittleEndian<uint32_t>(bytes);
  if (count > most || count * unit > bytes.size() - 4) return std::nullopt;
  const std::string_view taken = bytes.substr(4, count * unit);
  bytes.remove_prefix(4 + taken.size());
  return taken;
}

std::optional<std::u16string> TakeImageName(std::string_view& bytes) {
  const std::optional<std::string_view> units = TakeCounted(bytes, sizeof(char16_t), kLongestImageName);
  if (!units) return std::nullopt;
  std::u16string name(units->size() / sizeof(char16_t), u'\0');
  // The bytes may start at an odd address, so they are copied and not read as char16_t in place.
  std::memcpy(name.data(), units->data(), units->size());
  return name;
}

void AppendImageName(std::string& bytes, std::u16string_view name) {
  // TakeCounted refuses longer names, and loading would stop there and lose the pictures that
  // follow.
  name = name.substr(0, kLongestImageName);
  AppendLittleEndian(bytes, static_cast<int32_t>(name.size()));
  for (char16_t unit : name) AppendLittleEndian(bytes, unit);
}

// The limit is applied while the value is still a double, so rounding cannot overflow an int. 96
// pixels at 96 dpi give 1440.
int TwipsOfBox(TQXPaintXMLNode::Pixels pixels, int resolution) {
  constexpr double kLargestBox = 1'500'000;
  return Round(std::clamp(static_cast<double>(pixels) * kTwipsPerInch / resolution, 0.0, kLargestBox));
}

}  // namespace

const TQXObjectClass TQXOTableObject::kClass{
    {"TQXOTableObject"}, CreateObjectOf<TQXOTableObject>, kTableObjectNames};

void StartTableObject() {
  QuorileGlobalEnviroment->RegisterQXObject({&TQXOTableObject::kClass});
}

// Both modes are set before the text is parsed, since they decide how it is read. Case does not
// matter to the search, but the tag must be bare: "<HTML>" is found, "<html lang=..." is not.
void TQXOTableObject::SetMarkup(std::u16string_view markup) {
  markup_ = markup;
  const bool html = FoldAscii(markup_.substr(0, kHtmlSearchLength)).find(u"<html>") != markup_.npos;
  tree_->SetHTMLMode(html);
  tree_->SetAllowTextOutsideOfTags(html);
  tree_->Clear();
  tree_->SetAsString(ToUtf8(markup_));
}

bool TQXOTableObject::AddSubImage(std::u16string_view name, std::unique_ptr<TQXObject> image) {
  // No entry may hold a null object: ShareDocument, saving and painting use the objects unchecked.
  if (!image) return false;
  const auto known =
      std::ranges::find_if(subImages_, [&](const auto& each) { return SameText(each.name, name); });
  if (known == subImages_.end())
    subImages_.push_back({std::u16string(name), std::move(image)});
  else
    known->object = std::move(image);
  return true;
}

bool TQXOTableObject::ClearSubImages() {
  subImages_.clear();
  return true;
}

// The object may have moved into another document since it was last used.
void TQXOTableObject::ShareDocument() const {
  tree_->DataCollection = ParentDataCollection();
  for (const QXSubImage& image : subImages_) image.object->SetParentDataCollection(ParentDataCollection());
}

// ---- Size and painting

TQXSize TQXOTableObject::Measure(int maxWidth) const {
  TQXRTFProps* props = ParentDataCollection() ? ParentDataCollection()->RTFProps() : nullptr;
  if (!props || props->XPixelsPerInch() <= 0 || props->YPixelsPerInch() <= 0) return {maxWidth, 0};
  ShareDocument();
  const QXBoxDevice device{props->RefCanvas(), props->XPixelsPerInch(), props->YPixelsPerInch()};
  const QXKeep font(device.canvas.Font());
  TQXPaintXMLNode& root = tree_->Root();
  root.Format(device, device.X(maxWidth), {});
  return {TwipsOfBox(root.Width(), device.xres), TwipsOfBox(root.Height(), device.yres)};
}

TQXSize TQXOTableObject::GetContentsWH(bool) const {
  return ParentDataCollection() ? Measure(kContentsWidth) : TQXSize{};
}

// A width of 0 is filled in even when the answer is false. If either side is too small, both are
// replaced, so the width may shrink: 2880 by 0 with a need of 2000 by 500 becomes 2000 by 500.
bool TQXOTableObject::GetDefaultWH(int& width, int& height) const {
  if (width == 0) width = WidthTW() != 0 ? WidthTW() : kDefaultWidth;
  const TQXSize needed = Measure(width);
  if (width >= needed.cx && height >= needed.cy) return false;
  width = needed.cx;
  height = needed.cy;
  return true;
}

// Unlike a picture, the fragment is not cut at the bounds.
void TQXOTableObject::PaintEx(TCanvas& canvas, const TQXRect& bounds, TQXTextObj* textObj,
                              TQXTextObjectPaintModes modes, int xres, int yres, TQXRTFEngineBasis* engine) {
  // Naming TQXObject passes over the version of TQXOCustomImage.
  TQXObject::PaintEx(canvas, bounds, textObj, modes, xres, yres, engine);
}

void TQXOTableObject::Paint(TCanvas& canvas, const TQXRect& bounds, TQXTextObj*,
                            TQXTextObjectPaintModes modes) {
  // The layout and the shadow divide by the resolution.
  if (disablePaint || CanvasXRes() <= 0 || CanvasYRes() <= 0) return;
  const SavedState saved(canvas.Context());
  const QXKeep pen(canvas.Pen());
  const QXKeep brush(canvas.Brush());
  const QXKeep font(canvas.Font());
  canvas.Context().SetTextAlign(0);  // left and top
  ShareDocument();
  const QXBoxDevice device{canvas, CanvasXRes(), CanvasYRes(), &subImages_, modes};
  // The layout is made anew for each painting, because this canvas may have another resolution
  // than the one used for measuring. The extra room is 3 pixels at 96 dpi.
  tree_->Root().Format(device, int64_t{bounds.Width()} + device.X(kRoundingRoom), {});
  // Takes the same default mode as Format, or fonts and paddings would not match the layout.
  tree_->Root().PaintTo(device, bounds.left, bounds.top, {});
}

// ---- Saving and loading

void TQXOTableObject::WriteRTFData(TQXCustomTextWriter& writer, const TQXTextObj& textObj, bool,
                                   std::u16string_view linkedToFile) {
  // Runs on every way out, also when writing throws, so no graphic stays with the object after
  // saving.
  const ScopeExit forget([this] { SetGraphic(nullptr); });
  TQXTextObj size;
  size.SetWidth(textObj.Width());
  size.SetHeight(textObj.Height());
  PaintToMetafile(&size);
  // Passes false whatever the caller allowed, so the binary form is not used.
  TQXOCustomImage::WriteRTFData(writer, textObj, false, linkedToFile);
}

void TQXOTableObject::WriteProps(ComponentWriter& out) const {
  TQXOCustomImage::WriteProps(out);
  out.Text("Data", markup_);
  out.Text("ParStyleGroup", ParStyleGroup());
  if (!subImages_.empty()) out.Binary("Images.Data", StoredSubImages());
  out.Text("CreatedForClassName", CreatedForClassName());
}

void TQXOTableObject::ReadProps(const StoredComponent& in) {
  TQXOCustomImage::ReadProps(in);
  SetMarkup(in.Text("Data"));
  SetParStyleGroup(in.Text("ParStyleGroup"));
  // Stored pictures are added to those already held, and a namesake is replaced.
  if (const StoredProperty* images = in.Find("Images.Data")) LoadSubImages(images->bytes);
  if (const StoredProperty* name = in.Find("CreatedForClassName")) SetCreatedForClassName(name->text);
}

std::string TQXOTableObject::StoredSubImages() const {
  // The pictures may still point to an earlier document, and their save forms are written next.
  ShareDocument();
  std::string bytes;
  AppendLittleEndian(bytes, kSubImagesSignature);
  AppendLittleEndian(bytes, static_cast<int32_t>(subImages_.size()));
  for (const QXSubImage& image : subImages_) {
    AppendImageName(bytes, image.name);
    AppendImageName(bytes, FromUtf8(image.object->Class().name));
    TMemoryStream saveForm;
    image.object->SaveVCL(saveForm);
    AppendLittleEndian(bytes, static_cast<int32_t>(saveForm.Size()));
    bytes += saveForm.Bytes();
  }
  return bytes;
}

// A wrong signature throws, but truncated data does not: reading stops at the first incomplete
// picture and keeps those before it. A count that is too high ends the same way, and a negative
// one reads nothing.
void TQXOTableObject::LoadSubImages(std::string_view bytes) {
  if (bytes.size() < 4 || ReadLittleEndian<uint32_t>(bytes) != kSubImagesSignature)
    throw Error("Illegal Image Format");
  if (bytes.size() < 8) return;
  int count = ReadLittleEndian<int32_t>(bytes, 4);
  for (bytes.remove_prefix(8); count > 0; --count) {
    const std::optional<std::u16string> name = TakeImageName(bytes);
    const std::optional<std::u16string> className = name ? TakeImageName(bytes) : std::nullopt;
    const std::optional<std::string_view> data = className ? TakeCounted(bytes, 1, INT32_MAX) : std::nullopt;
    if (!data) return;
    // All three fields of the picture have been consumed by now, so skipping one of an unknown
    // class leaves bytes at the start of the next.
    std::unique_ptr<TQXObject> image = QXCreateObjectForName(ParentDataCollection(), *className);
    // Fragments inside fragments could nest without end.
    if (!image || AsMarkupBox(image.get())) continue;
    // With an empty save form the picture is kept as it was created.
    if (TMemoryStream saveForm(*data); !data->empty()) image->LoadVCL(saveForm, false);
    AddSubImage(*name, std::move(image));
  }
}

}  // namespace vexa
