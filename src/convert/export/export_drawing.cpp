// Images, metafiles, turned texts and colours of the export component.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "convert/export/custom_export.h"
#include "pdf/objects/byte_text.h"
#include "platform/files/files.h"
#include "platform/graphics/command_records.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/reason.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

// Throws StreamError when the path is no regular file, so callers that get this far end in an
// exception, not in an answer of false or -1.
std::string ReadPictureFile(std::u16string_view path) {
  if (!IsRegularFile(path)) throw StreamError("Cannot open file \"" + NativePath(path) + "\".");
  return ReadWholeFile(path);
}

// Turns a parse error into a report through the device and a null pointer, which callers must test
// before they play anything. Only Error and what derives from it is caught.
std::shared_ptr<Metafile> ReadMetafile(TQXPDFDevice& device, std::span<const uint8_t> bytes) {
  try {
    return Metafile::FromBytes(bytes);
  } catch (const Error& problem) {
    device.Error(qxeMetafile, FromUtf8(ReasonOf(problem)));
    return nullptr;
  }
}

// The object's bytes are written as they lie in memory, so the layout of TVexaColorCommand is the
// format of the record; moving or resizing a member changes that format.
void WriteColour(TCanvas& canvas, const TVexaColorCommand& colour) {
  canvas.Context().Comment({reinterpret_cast<const uint8_t*>(&colour), sizeof colour});
}

}  // namespace

void TQXCustomPDFExport::DrawMetafileEx(const ExportBox& box, const Metafile& metafile, int xres, int yres) {
  if (!engine_) return;
  engine_->Device().PlayMetafile(metafile, box.x, box.y, box.w, box.h, xres, yres);
  DumpMetafile(metafile.Bytes());
}

bool TQXCustomPDFExport::DrawMetafileFromMemory(const ExportBox& box, std::span<const uint8_t> bytes) {
  if (!engine_ || bytes.empty()) return false;
  const auto metafile = ReadMetafile(engine_->Device(), bytes);
  if (!metafile) return false;
  return engine_->Device().PlayMetafile(metafile->Bytes(), CommandTrust::Harmless, box.x, box.y, box.w,
                                        box.h);
}

bool TQXCustomPDFExport::DrawWMFFile(const ExportBox& box, std::u16string_view path) {
  if (!engine_) return false;
  const auto metafile = ReadMetafile(engine_->Device(), DataBytes(ReadPictureFile(path)));
  return metafile && engine_->Device().PlayMetafile(*metafile, box.x, box.y, box.w, box.h);
}

int TQXCustomPDFExport::DrawBitmap(const ExportBox& box, const TBitmap& bitmap) {
  return engine_ ? engine_->DrawImage(engine_->Device().AddXBitmap(&bitmap), box) : 0;
}

int TQXCustomPDFExport::DrawDIBBitmap(const ExportBox& box, const TQXDibSource& dib) {
  if (!engine_) return 0;
  return engine_->DrawImage(
      engine_->Device().PSStretchDIBits(true, 0, 0, 1, 1, 0, 0, 0, 0, false, dib, 0, {qxDontPaintImage}),
      box);
}

// A negative number, such as the -1 that DrawJPEG answers for empty data, comes back as -1 with or
// without an engine, so an earlier result can be passed straight in.
int TQXCustomPDFExport::DrawBitmapClone(const ExportBox& box, int number) {
  return number < 0 ? -1 : engine_ ? engine_->DrawImage(number, box) : 0;
}

int TQXCustomPDFExport::DrawJPEG(const ExportBox& box, TQXSize source, std::string_view data,
                                 TQXJPEGColorMode mode) {
  // The mode is an index into this table without a range check, so the values of TQXJPEGColorMode
  // must stay 0 to 2 in this order.
  constexpr ImageData kKinds[] = {kJpegRgb, kJpegGray, kJpegCmyk};
  if (data.empty()) return -1;
  if (!engine_) return 0;
  return engine_->DrawImage(
      engine_->Device().AddXBitmapData(nullptr, data, kKinds[static_cast<int>(mode)], source.cx, source.cy),
      box);
}

int TQXCustomPDFExport::DrawCCITT(const ExportBox& box, TQXSize source, TQXCCITTMode mode,
                                  std::string_view data) {
  constexpr ImageData kKinds[] = {kFaxGroup3OneDimension, kFaxGroup3TwoDimensions, kFaxGroup4};
  if (data.empty()) return -1;
  if (!engine_) return 0;
  return engine_->DrawImage(
      engine_->Device().AddXBitmapData(nullptr, data, kKinds[static_cast<int>(mode)], source.cx, source.cy),
      box);
}

// On the canvas the image bytes travel in a comment record and the answer is 0, as there is no
// image number yet. Otherwise the device takes the image at once and its number comes back.
int TQXCustomPDFExport::DrawImageFile(const ExportBox& box, std::span<const uint8_t> data, int command,
                                      bool onCanvas) {
  if (data.empty()) return -1;
  if (onCanvas) QXGdiCommentData(Canvas().Context(), command, BoxOf(box.x, box.y, box.w, box.h), data);
  return onCanvas || !engine_ ? 0 : engine_->DrawImage(engine_->Device().AddBitmapPNGFile({}, data), box);
}

int TQXCustomPDFExport::DrawJPG(const ExportBox& box, std::span<const uint8_t> data, bool onCanvas) {
  return DrawImageFile(box, data, record::PlaceJpeg, onCanvas);
}

int TQXCustomPDFExport::DrawPNG(const ExportBox& box, std::span<const uint8_t> data, bool onCanvas) {
  return DrawImageFile(box, data, record::PlacePng, onCanvas);
}

int TQXCustomPDFExport::DrawPNGFile(const ExportBox& box, std::u16string_view path, bool onCanvas) {
  return path.empty() ? -1 : DrawPNG(box, DataBytes(ReadPictureFile(path)), onCanvas);
}

// JPEG and PNG pictures go on as their own bytes, metafiles are played, and other kinds are drawn
// from their bitmap. A metafile has no image number, so -1 answers for it as well as for a null or
// empty picture.
int TQXCustomPDFExport::DrawTGraphic(const ExportBox& box, const TPicture* picture) {
  if (!picture || picture->Empty()) return -1;
  switch (picture->Kind()) {
    case ImageKind::Jpeg: return DrawJPG(box, picture->Bytes(), false);
    case ImageKind::Png: return DrawPNG(box, picture->Bytes(), false);
    case ImageKind::Emf:
    case ImageKind::Wmf: break;
    default: return DrawBitmap(box, picture->Bitmap());
  }
  // Not read through ReadMetafile, so a parse error here reaches the caller.
  const auto metafile = Metafile::FromBytes(picture->Bytes());
  ExportBox place = box;
  // Only a WMF with neither width nor height gets its natural size. That is in hundredths of a
  // millimetre, 2540 to the inch: a width of 5080 at 96 pixels an inch becomes 192.
  if (picture->Kind() == ImageKind::Wmf && box.w == 0 && box.h == 0) {
    place.w = MulDiv(metafile->WidthMM100(), XPixelsPerInch(), 2540);
    place.h = MulDiv(metafile->HeightMM100(), YPixelsPerInch(), 2540);
  }
  DrawMetafileEx(place, *metafile, 0, 0);
  return -1;
}

int TQXCustomPDFExport::DrawGraphicFile(const ExportBox& box, std::u16string_view path) {
  const std::u16string extension = FileExtension(path);
  if (SameText(extension, u".wmf") || SameText(extension, u".emf")) return DrawWMFFile(box, path) ? 0 : -1;
  const TPicture picture = TPicture::FromBytes(DataBytes(ReadPictureFile(path)));
  return DrawTGraphic(box, &picture);
}

void TQXCustomPDFExport::DrawRotatedText(std::u16string_view text, int degrees, const ExportBox& box,
                                         RotatedTextAlign align, const TFont& font) {
  TCanvas& canvas = Canvas();
  TFont before;
  before.Assign(&canvas.Font());
  // Read before Assign replaces it, so the text keeps the colour of the canvas and not that of the
  // font passed in.
  const Colour colour = canvas.Font().Colour();
  canvas.Font().Assign(&font);
  canvas.Font().SetHeight(font.Height());
  canvas.Font().SetColour(colour);
  // In tenths of a degree, with whole turns dropped: 450 degrees gives 900 and -90 gives -900.
  canvas.Font().SetOrientation(degrees % 360 * 10);
  const TQXSize size = canvas.TextExtent(text);
  // Half the spare height: text 12 high in a box of 40 starts 14 down. Text taller than the box
  // gives a negative offset.
  TQXPoint offset{0, box.h >= 1 ? (box.h - size.cy) / 2 : 0};
  if (align != RotatedTextAlign::Left && box.w != 0 && box.h != 0) {
    // Text 40 wide in a box of 100 leaves 30 when centred and 60 when aligned right.
    const double room = (double(box.w) - size.cx) / (align == RotatedTextAlign::Centre ? 2 : 1);
    const double distance = std::hypot(room, offset.y), angle = degrees * std::numbers::pi / 180;
    offset = {Round(std::cos(angle) * distance), Round(std::sin(angle) * distance)};
  }
  canvas.TextOut(box.x + offset.x, box.y + offset.y, text);
  canvas.Font().Assign(&before);
}

void TQXCustomPDFExport::EnlargeFontWidth(int percent) {
  PassOn(kExportFontWidthPercent, percent);
}

void TQXCustomPDFExport::SetColorEx(TSetColorExSelect select, TSetColorExMode mode, float rc, float gm,
                                    float by, float k) {
  // A component above 1, such as 255 from a byte scale, throws before a record is written.
  if (std::max({rc, gm, by, k}) > 1) throw Error("Color values are expected in the range 0..1");
  // Adding 1 keeps a selector of 0 apart from its negative: it is written as 1 here and as -1 by
  // SelectColorMode, so the sign tells a colour from a mere choice of mode.
  WriteColour(Canvas(),
              {static_cast<int>(select) + 1, kColorCommandMagic, static_cast<int>(mode), rc, gm, by, k});
}

void TQXCustomPDFExport::SelectColorMode(TSetColorExSelect select, TSetColorExMode mode) {
  WriteColour(Canvas(), {-(static_cast<int>(select) + 1), kColorCommandMagic, static_cast<int>(mode)});
}

void TQXCustomPDFExport::WriteGDIComment(int command, const TQXRect& r, std::string_view data) {
  WriteCommandRecord(Canvas().Context(), command, r, data);
}

// The text becomes UTF-8 and the record is marked as such, while WriteGDIComment hands its bytes
// on unchanged and without that mark.
void TQXCustomPDFExport::WriteGDICommentStr(int command, const TQXRect& r, std::u16string_view text) {
  WriteCommandRecord(Canvas().Context(), command, r, ToUtf8(text), CommandText::Utf8);
}

}  // namespace vexa
