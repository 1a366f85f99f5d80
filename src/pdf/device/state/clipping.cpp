// Clips. That of a page can only shrink until its "q" level ends. The context knows the steps that make its
// own one; when they are no longer those of the open levels, levels are closed and opened again without them.

#include <algorithm>
#include <charconv>
#include <cmath>
#include <span>
#include <utility>

#include "pdf/device/ps_device.h"
#include "pdf/device/state/clip_union.h"
#include "platform/graphics/matrix.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

// How a region joins the clip.
constexpr int32_t kUnite = 2;
constexpr int32_t kEitherOne = 3;
constexpr int32_t kExclude = 4;
constexpr int32_t kReplace = 5;

// Writes the segments of a path in other units.
void WriteMapped(TQXPDFDeviceWorkBuffer& buffer, const std::string& path, const Matrix& map,
                 bool keepsRectangles = true) {
  constexpr int32_t kDigits = 5;
  double numbers[6] = {};
  size_t count = 0;
  const auto point = [&](double x, double y, std::string_view command) {
    const PointF at = map.Map(x, y);
    buffer.AppendFloats({at.x, at.y}, kDigits);
    buffer.Append(command);
  };
  for (const char *at = path.data(), *last = at + path.size(); at < last;) {
    double number = 0;
    if (const auto read = std::from_chars(at, last, number); read.ptr != at) {
      if (count < std::size(numbers)) numbers[count++] = number;
      at = read.ptr;
      continue;
    }
    const auto& [x, y, x2, y2, x3, y3] = numbers;
    switch (*at++) {
      case 'm': point(x, y, " m "); break;
      case 'l': point(x, y, " l "); break;
      case 'c':
        point(x, y, " ");
        point(x2, y2, " ");
        point(x3, y3, " c ");
        break;
      case 'h': buffer.Append("h "); break;
      case 'r': {  // re: a corner and the size
        ++at;
        if (!keepsRectangles || map.m12 != 0 || map.m21 != 0) {
          point(x, y, " m ");
          point(x + x2, y, " l ");
          point(x + x2, y + y2, " l ");
          point(x, y + y2, " l h ");
          break;
        }
        // All run the same way round, so that those that overlap are not taken for holes.
        const PointF a = map.Map(x, y), b = map.Map(x + x2, y + y2);
        buffer.AppendFloats(
            {std::min(a.x, b.x), std::min(a.y, b.y), std::abs(a.x - b.x), std::abs(a.y - b.y)}, kDigits);
        buffer.Append(" re ");
        break;
      }
      default: continue;
    }
    count = 0;
  }
}

// The steps of a clip behind an outer one, the first one first.
std::vector<Clip> StepsBehind(const Clip& outer, const Clip& clip) {
  std::vector<Clip> steps;
  for (const Clip* step = &clip; *step != outer && *step; step = &(*step)->before) steps.push_back(*step);
  std::reverse(steps.begin(), steps.end());
  return steps;
}

}  // namespace

// Takes the steps before it that nobody else holds one by one: there may be too many for calls in each other.
ClipStep::~ClipStep() {
  for (Clip step = std::move(before); step && step.use_count() == 1;) {
    Clip next = step->before;
    step = std::move(next);
  }
}

void TQXGenericPSDevice::SelectClipPath(int32_t mode) {
  if (FPSMode != qxsGraphic || !HasPath()) return;
  if (mode == kReplace) PSReleaseClip();
  if (mode == kEitherOne && !HasOwnClip()) mode = kExclude;
  if ((mode == kUnite || mode == kEitherOne) && FPathStart >= 0 && FDeviceModes.Has(qxClipRectSupport)) {
    const ClipStep path{std::string(FBuffer->Since(FPathStart)), WrittenData().cmWorld,
                        !DCData().fPolyFillWinding};
    DropPath();
    return WidenClip(path, mode == kEitherOne);
  }
  FClipPathDIFF = mode == kExclude;
  PSPaintFigure(false, false, true);
  FClipPathDIFF = false;
}

void TQXGenericPSDevice::PSReleaseClip() {
  DCData().fClip = DCData().fOuterClip;
  MatchClip();
}

void TQXGenericPSDevice::OffsetClip(int32_t x, int32_t y) {
  PSStartGraphic(false);
  Matrix units = Matrix::From(WrittenData().cmWorld);
  units.dx = units.dy = 0;
  const PointF by = units.Map(x, FStack->fBottomUpY ? y : -y);
  TQXDCStackVar& state = DCData();
  const std::vector<Clip> steps = StepsBehind(state.fOuterClip, state.fClip);
  state.fClip = state.fOuterClip;
  for (const Clip& step : steps) {
    TQXXFORM toPage = step->toPage;
    toPage.eDx += static_cast<float>(by.x);
    toPage.eDy += static_cast<float>(by.y);
    state.fClip = std::make_shared<const ClipStep>(step->path, toPage, step->evenOdd, state.fClip);
  }
  MatchClip();
}

// What was written since, which is a path, becomes a step of the clip.
void TQXGenericPSDevice::KeepClip(int32_t from, bool evenOdd) {
  Clip& clip = DCData().fClip;
  TQXWriterStackVar& written = WrittenData();
  const std::string_view path = FBuffer->Since(from);
  // The same step again on one level leaves the clip as it is.
  if (clip && !written.fClip.empty() && written.fClip.back() == clip && clip->path == path &&
      clip->toPage == written.cmWorld && clip->evenOdd == evenOdd)
    return;
  clip = std::make_shared<const ClipStep>(std::string(path), written.cmWorld, evenOdd, clip);
  written.fClip.push_back(clip);
}

// For this level alone, which ends before the context can change its clip.
void TQXGenericPSDevice::KeepLevelClip(int32_t from, bool evenOdd) {
  WrittenData().fClip.push_back(
      std::make_shared<const ClipStep>(std::string(FBuffer->Since(from)), WrittenData().cmWorld, evenOdd));
}

void TQXGenericPSDevice::WriteClip(const ClipStep& step) {
  const TQXXFORM& inForce = WrittenData().cmWorld;
  if (step.toPage == inForce) {
    FBuffer->Append(step.path);
  } else {
    WriteMapped(*FBuffer, step.path, Matrix::From(step.toPage).Then(Matrix::From(inForce).Inverse()));
  }
  FBuffer->Append(step.evenOdd ? "W* n " : "W n ");
}

// What lies in all steps or in the new part lies in each step with that part.
void TQXGenericPSDevice::WidenClip(const ClipStep& by, bool inEitherOne) {
  TQXDCStackVar& state = DCData();
  const std::vector<Clip> steps = StepsBehind(state.fOuterClip, state.fClip);
  state.fClip = state.fOuterClip;
  for (const Clip& step : steps) {
    TQXPDFDeviceWorkBuffer joined;
    for (const ClipStep* part : {step.get(), &by}) {
      if (inEitherOne) {
        WriteMapped(joined, part->path, Matrix::From(part->toPage));
        continue;
      }
      TQXPDFDeviceWorkBuffer lines;
      WriteMapped(lines, part->path, Matrix::From(part->toPage), false);
      joined.Append(WoundToTheLeft(lines.Contents(), part->evenOdd));
    }
    state.fClip = std::make_shared<const ClipStep>(joined.Contents(), TQXXFORM(), inEitherOne, state.fClip);
  }
  MatchClip();
}

// Brings the clip of the page in step with that of the context.
void TQXGenericPSDevice::MatchClip() {
  if (!FOutputIsOpen) return;
  const std::vector<Clip> wanted = StepsBehind(nullptr, DCData().fClip);
  size_t kept = 0, levels = 0;  // steps in force that stay, and levels that have no others
  for (; levels < FWrittenData.size(); ++levels) {
    const std::vector<Clip>& own = FWrittenData[levels].fClip;
    if (own.size() > wanted.size() - kept ||
        !std::equal(own.begin(), own.end(), wanted.begin() + static_cast<ptrdiff_t>(kept)))
      break;
    kept += own.size();
  }
  const size_t surplus = FWrittenData.size() - levels;
  if (surplus == 0 && kept == wanted.size()) return;

  PSEndText();
  // A path keeps its place in the units that it was drawn in.
  const int32_t path = std::exchange(FPathStart, -1);
  const int32_t from = FBuffer->Pos();
  if (surplus > 0) {
    const TQXXFORM matrix = WrittenData().cmWorld;
    for (size_t i = 0; i < surplus; ++i) {
      PopWrittenData();
      FBuffer->Append("Q ");
    }
    for (size_t i = 0; i < surplus; ++i) {
      PushWrittenData();
      FBuffer->Append("q ");
    }
    SetMatrix(matrix);
    FClipsLeftOut |= surplus > 1;
  }
  for (; kept < wanted.size(); ++kept) {
    WriteClip(*wanted[kept]);
    WrittenData().fClip.push_back(wanted[kept]);
  }
  FPathStart = path;
  PutBeforePath(from);
}

void TQXGenericPSDevice::SelectClipRGN(int32_t mode, int32_t X, int32_t Y, int32_t x1, int32_t y1,
                                       std::span<const TQXRect> rects) {
  if (mode < 1 || !FDeviceModes.Has(qxClipRectSupport)) return;
  if (mode == kEitherOne && !HasOwnClip()) mode = kExclude;
  PSStartGraphic(mode == kReplace);
  int32_t from = FBuffer->Pos();
  if (rects.size() < 2) {
    PSAddClipRect(X, Y, x1, y1, !rects.empty());
  } else {
    for (const TQXRect& rect : rects) PSAddClipRect(rect.left, rect.top, rect.right, rect.bottom, true);
  }
  if (mode == kUnite || mode == kEitherOne) {
    const ClipStep region{std::string(FBuffer->Since(from)), WrittenData().cmWorld};
    FBuffer->SetPos(from);
    return WidenClip(region, mode == kEitherOne);
  }
  if (mode == kExclude) WriteWholePage();
  KeepClip(from, mode == kExclude);
  FBuffer->Append(mode == kExclude ? "\nW*\nn " : "\nW\nn ");
  PutBeforePath(from);
}

void TQXGenericPSDevice::PSAddClipRect(int32_t x, int32_t y, int32_t x1, int32_t y1, bool fromList) {
  if (x > x1) std::swap(x, x1);
  if (y > y1) std::swap(y, y1);
  TQXPoint corners[] = {{x, y}, {x1, y}, {x1, y1}, {x, y1}};
  bool turned = false;
  if (fromList) {  // regions count in units of the device
    for (TQXPoint& corner : corners) FStack->XYToDevice(corner.x, corner.y);
    turned = FStack->FCurrentModWorld.eM12 != 0 || FStack->FCurrentModWorld.eM21 != 0;
  }
  if (turned) {
    for (const TQXPoint& corner : corners) WritePoint(corner.x, corner.y, &corner == corners ? "m " : "l ");
    FBuffer->Append("h ");
    return;
  }
  auto [left, right] = std::minmax(corners[0].x, corners[2].x);
  auto [top, bottom] = std::minmax(corners[0].y, corners[2].y);
  WriteRectangle(left, top, double(right) - left, double(bottom) - top);
}

// A rectangle around every page, in the units in force: what lies between it and a path is the outside.
void TQXGenericPSDevice::WriteWholePage() {
  constexpr double kReach = 10000;
  Matrix units = Matrix::From(WrittenData().cmWorld).Inverse();
  PointF centre = units.Map(0, 0);
  double width = kReach * (std::abs(units.m11) + std::abs(units.m21));
  double height = kReach * (std::abs(units.m12) + std::abs(units.m22));
  FBuffer->AppendInt(Round64(centre.x - width));
  FBuffer->AppendInt(Round64(centre.y - height));
  FBuffer->AppendInt(Round64(2 * width));
  FBuffer->AppendInt(Round64(2 * height));
  FBuffer->Append("re ");
}

}  // namespace vexa
