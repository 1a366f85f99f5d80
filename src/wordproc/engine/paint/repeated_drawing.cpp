#include "wordproc/engine/paint/repeated_drawing.h"

#include <algorithm>
#include <atomic>
#include <string_view>
#include <utility>

#include "platform/graphics/command_records.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/textobjects/object.h"
#include "wordproc/core/textobjects/text_object.h"
#include "wordproc/engine/base/shown_alignment.h"
#include "wordproc/objects/image.h"

namespace vexa {
namespace {

// In characters. A short drawing is not worth an object of its own until many pages have it.
constexpr int kLong = 500, kMuch = 50'000;
constexpr int kCell = 20, kPicture = 50, kBytesACharacter = 4;

bool IsPlainPicture(const TQXTextObj& object) {
  const TQXObject* picture = object.IsImage() ? object.ObjRef() : nullptr;
  return picture && picture->Graphic() && picture->OLEStreams().empty() && !object.Events().OnPaint;
}

bool BecomesPixels(const TQXObject& picture) {
  const auto* image = dynamic_cast<const TQXOCustomImage*>(&picture);
  return image && image->exportAsBitmap;
}

// Pixels are dear however few the records are that they come from.
int64_t LengthOf(const TQXObject& picture) {
  if (picture.IsBitmap()) return kPicture;
  if (BecomesPixels(picture)) return kLong;
  return std::ssize(picture.Data()) / kBytesACharacter;
}

// True for links and objects that only change how the text looks. Pictures are painted with their layer, but
// their lines place them.
bool LooksTheSameOnAllPages(const TQXTextObj& object) {
  switch (object.ObjType()) {
    case qxobjSPANStyle:
    case qxobjHyperlink:
    case qxobjTextProtection: return !object.Events().OnPaint;
    default: return false;
  }
}

// Such a paragraph is laid out anew for each page.
bool HasFieldsThatMoveText(const TParagraph& par) {
  const auto isAtLeft = [&] {
    const int alignment = ShownAlignment(par);
    return alignment != kAlignedCentre && alignment != kAlignedRight;
  };
  return par.HasObjects({qxobjTextObject}) &&
         (!isAtLeft() || par.CharItem().find(u'\t') != std::u16string_view::npos);
}

}  // namespace

int64_t LengthAsPainted(std::u16string_view text) {
  constexpr int64_t kOutlined = 20;
  constexpr char16_t kFirstHebrew = 0x590;
  const int64_t others = std::ranges::count_if(text, [](char16_t c) { return c >= kFirstHebrew; });
  return std::ssize(text) + (kOutlined - 1) * others;
}

// A PDF counts from the bottom of the paper, so the drawing is good only for pages of one size.
RepeatedDrawing::RepeatedDrawing(TQXPagePaintState& state) : state_(state) {
  const auto& [left, top, right, bottom] = state.pageRect;
  for (int edge : {left, top, right, bottom}) Add(static_cast<uint32_t>(edge));
}

bool RepeatedDrawing::IsAllowed(const TQXPagePaintState& state) {
  const TQXRTFEnginePaint& engine = state.engine;
  const PainterEvents& events = engine.painterEvents;
  const bool watched = events.BeforePaintLayer || events.OnInternPaintPar || events.OnCustomLinePaintBefore ||
                       events.OnCustomLinePaintAfter || events.OnDrawUnderline || events.OnTextObjectPaint ||
                       engine.OnMeasureObjectEvent || engine.textObjectClasses || QXWebPageLinePaintHook;
  // Only a recording is played by one who has kept the drawings; a bitmap needs them all.
  return state.SharesDrawings() && state.dc.IsRecording() && !state.inRepeatedDrawing && !watched &&
         !state.gray && !state.Clipped();
}

bool RepeatedDrawing::Add(const PageLine& line, bool withPictures) {
  if (!line.par) return false;
  const TParagraph& par = *line.par;
  const int first = par.LineOffset(line.lineNr), length = par.LineLength(line.lineNr);
  if (par.HasObjects()) {
    if (std::exchange(par_, &par) != &par) parDiffers_ = HasFieldsThatMoveText(par);
    if (parDiffers_) return false;
    for (int pos = par.HasObjects(first, length) ? first : first + length; pos < first + length; ++pos)
      if (const TQXTextObj* object = par.GetObjectRef(pos);
          object && !LooksTheSameOnAllPages(*object) && !(withPictures && IsPlainPicture(*object)))
        return false;
  }
  AddPlace(line);
  return true;
}

void RepeatedDrawing::AddPlace(const PageLine& line) {
  const int first = line.par->LineOffset(line.lineNr), length = line.par->LineLength(line.lineNr);
  Add(reinterpret_cast<uintptr_t>(line.par));
  for (int value : {line.x, line.y, line.w, line.h, line.lineNr, first, length, line.extrah, line.txoff})
    Add(static_cast<uint32_t>(value));
  Add(line.lineflags);
  length_ += line.Has(lineflag::Cell | lineflag::Box) ? kCell : std::max(length, 1);  // borders, at least
}

void RepeatedDrawing::AddText(std::u16string_view text, std::span<const int32_t> advances, TQXPoint at) {
  const TFont& font = state_.canvas.Font();
  const LogFont request = font.Request();
  const auto addBytes = [&](const void* bytes, size_t size) {
    Add(std::hash<std::string_view>()({static_cast<const char*>(bytes), size}));
  };
  addBytes(&request, sizeof request);
  addBytes(text.data(), text.size() * sizeof text[0]);
  addBytes(advances.data(), advances.size_bytes());
  for (int value : {at.x, at.y}) Add(static_cast<uint32_t>(value));
  Add(font.Colour());
  length_ += LengthAsPainted(text);
}

bool RepeatedDrawing::Add(const TQXVirtPageImage& image) {
  if (!image.textobj || !IsPlainPicture(*image.textobj)) return false;
  // A watermark is a drawing of its own, since hundreds of letters have it, each in its own header.
  if (BecomesPixels(*image.textobj->ObjRef())) return false;
  Add(reinterpret_cast<uintptr_t>(image.textobj));
  for (int value : {image.x, image.y, image.w, image.h}) Add(static_cast<uint32_t>(value));
  length_ += LengthOf(*image.textobj->ObjRef());
  return true;
}

bool RepeatedDrawing::AddMetafile(const TQXTextObj& object, const TQXRect& place) {
  if (!IsPlainPicture(object) || object.ObjRef()->IsBitmap()) return false;
  const TQXObject& picture = *object.ObjRef();
  if (const auto* image = dynamic_cast<const TQXOCustomImage*>(&picture))
    Add(image->exportAsBitmap ? 1 : image->disablePaint ? 2 : 0);
  Add(std::hash<std::string_view>()(picture.Data()));
  for (int size : {place.Width(), place.Height()}) Add(static_cast<uint32_t>(size));
  Add(static_cast<uint32_t>(picture.Rotation()));
  length_ = LengthOf(picture);
  place_ = place;
  return true;
}

void RepeatedDrawing::Paint(const std::function<void()>& paint) {
  if (length_ == 0) return paint();
  Add(state_.textModeOpen);
  PdfStructure::Repeated& drawing = state_.engine.pdfStructure.repeated[key_];
  if (length_ < kLong && drawing.number == 0 && (drawing.painted += length_) < kMuch) return paint();
  const bool isMetafile = place_.Width() > 0;
  if (!isMetafile) state_.marks.Decoration();
  // The numbers of one run, in which nothing changes. No other document in the same PDF has them.
  static std::atomic<uint32_t> numbers = 0;
  const bool isNew = drawing.number == 0;
  if (isNew) drawing.number = 1 + numbers++ % INT32_MAX;
  QXGdiCommentText(state_.dc, record::RepeatedDrawing, place_, IntToStr(drawing.number));
  if (!isNew) return;
  const Restored inDrawing(state_.inRepeatedDrawing, true);
  paint();
  QXGdiCommentText(state_.dc, record::EndRepeatedDrawing, {}, {});
}

}  // namespace vexa
