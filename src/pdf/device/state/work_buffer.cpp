/*
 * Collects the text of a content stream in one string and turns numbers, colours and strings into
 * PDF operands on the way. Numbers go through AppendNumber, which has a fast path for ordinary
 * sizes and hands the rest to AppendSlowly. Colours are brightened, resolved to RGB and then
 * written as RGB, CMYK or grey, depending on the command's mode and the parent device. A tail of
 * the text can be held back with Delay and joined on again behind later text; Contents, Copy and
 * Write end such a delay first. Write hands the text to its target and leaves the buffer empty for
 * the next use.
 */
#include "pdf/device/state/work_buffer.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstring>

#include "pdf/device/ps_device.h"
#include "pdf/objects/text_strings.h"
#include "platform/graphics/colours.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/text/ascii_runs.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

constexpr int32_t kSmallestCapacity = 4096;
constexpr size_t kKeptCapacity = 1 << 20;

// Seven significant digits are more than any printer can show. A number with more than seven digits in front
// of the point gets fifteen, or its last ones would be lost.
constexpr int kSignificant = 7;
// From here on, rounding to seven digits would give 10000000, which has eight.
constexpr double kTooLargeForSeven = 9999999.5;
constexpr std::array<uint32_t, kSignificant + 1> kPowersOfTen = {1,     10,     100,     1000,
                                                                 10000, 100000, 1000000, 10000000};

// The eight digits of a number below 10^8, the first one in the lowest byte, as values and not as characters.
// Each step splits all parts at once.
uint64_t EightDigits(uint32_t number) {
  // Traced for 1250000: the fours are 125 and 0, the hundreds split them into 01 25 and 00 00, and
  // the last step gives 0 1 2 5 0 0 0 0. The factors 10486 / 2^20 and 103 / 2^10 stand for 1/100
  // and 1/10 and are exact for parts below 10000 and 100.
  uint64_t fours = number / 10000 | uint64_t(number % 10000) << 32;
  uint64_t hundreds = (fours * 10486 >> 20) & 0x0000007F0000007F;
  uint64_t twos = hundreds | (fours - 100 * hundreds) << 16;
  uint64_t tens = (twos * 103 >> 10) & 0x000F000F000F000F;
  return tens | (twos - 10 * tens) << 8;
}

// Zeros are cut only behind a point: 1.500 becomes 1.5 and 2.000 becomes 2, but 100 stays. The
// search begins at start, because earlier numbers in the buffer have points of their own.
void AppendSlowly(std::string& out, double value, int32_t decimals) {
  size_t start = out.size();
  AppendFixed(out, value, decimals, std::fabs(value) < kTooLargeForSeven ? kSignificant : 15);
  if (out.find('.', start) == std::string::npos) return;
  while (out.back() == '0') out.pop_back();
  if (out.back() == '.') out.pop_back();
}

// Most coordinates and colours.
void AppendWhole(std::string& out, uint32_t value, bool negative, bool andSpace) {
  // Room for a minus, ten digits and the space. The digits are filled in from the right, and the
  // space at the end is counted in only if wanted.
  char text[12];
  char* const end = text + sizeof text - 1;
  char* first = end;
  *end = ' ';
  do {
    *--first = static_cast<char>('0' + value % 10);
    value /= 10;
  } while (value > 0);
  if (negative) *--first = '-';
  out.append(first, static_cast<size_t>(end + andSpace - first));
}

// Page content consists of numbers, so this is where a drawing spends its time: no loop, and few branches
// that a processor could guess wrong.
void AppendNumber(std::string& out, double value, int32_t decimals, bool andSpace) {
  static_assert(std::endian::native == std::endian::little);
  double size = std::fabs(value);
  // Written as a negation so that NaN, for which every comparison is false, takes the slow way
  // too.
  if (!(size < kTooLargeForSeven) || decimals < 0 || decimals > kSignificant) {
    AppendSlowly(out, value, decimals);
    if (andSpace) out += ' ';
    return;
  }
  auto whole = static_cast<uint32_t>(size);
  if (whole == size) return AppendWhole(out, whole, value < 0, andSpace);
  // Such a size rounds to zero at seven decimals anyway. Leaving here also keeps shift well below
  // 128, the width of the product.
  if (size < 1e-8) {
    out += andSpace ? "0 " : "0";
    return;
  }
  int wholeDigits = 0;
  // Counts the digits in front of the point: 345 reaches 1, 10 and 100, which makes three; 0 gives
  // none. What remains of the seven is left for decimals, so 1234.5678 keeps three and becomes
  // 1234.568.
  for (uint32_t power : kPowersOfTen) wholeDigits += whole >= power;
  int kept = std::min<int>(decimals, kSignificant - wholeDigits);

  // value = mantissa / 2^shift; the product is exact, so the rounding is right to the last digit.
  auto bits = std::bit_cast<uint64_t>(size);
  // The leading one of a double is not stored and has to be added. The size is above 1e-8 here, so
  // it is a normal number and has one.
  uint64_t mantissa = (bits & ((1ull << 52) - 1)) | 1ull << 52;
  int shift = 1075 - static_cast<int>(bits >> 52);
  auto scaled = static_cast<unsigned __int128>(mantissa) * kPowersOfTen[kept];
  // Half a unit is added before the shift, which rounds to the nearest. The result stays below
  // 10^8, as EightDigits requires.
  auto number = static_cast<uint32_t>((scaled + (static_cast<unsigned __int128>(1) << (shift - 1))) >> shift);
  // A small negative value ends here as well and gets no minus.
  if (number == 0) {
    out += andSpace ? "0 " : "0";
    return;
  }

  uint64_t digits = EightDigits(number);
  // 12.5 with five decimals is the number 1250000, digits 01250000. One leading zero is dropped
  // and four trailing ones, which leaves 12 and 5. The limit 7 - kept saves one digit in front of
  // the point, so that a half is 0.5 and not .5.
  int zerosBefore = std::min(std::countr_zero(digits) / 8, 7 - kept);
  int zerosBehind = std::min(std::countl_zero(digits) / 8, kept);
  // Only now do the values become characters; the zeros had to be counted while they were still
  // zero bytes.
  digits |= 0x3030303030303030;

  char text[24];
  char* end = text;
  *end = '-';
  // The minus is stored in any case, but a positive number writes over it.
  end += value < 0;
  uint64_t part = digits >> zerosBefore * 8;
  // Eight bytes are always copied, and end moves only past those that count. The surplus is
  // overwritten or left out, and 24 bytes leave room for both copies.
  std::memcpy(end, &part, 8);
  end += 8 - kept - zerosBefore;
  if (kept > zerosBehind) {
    *end++ = '.';
    part = digits >> (8 - kept) * 8;
    std::memcpy(end, &part, 8);
    end += kept - zerosBehind;
  }
  *end = ' ';
  out.append(text, static_cast<size_t>(end + andSpace - text));
}

struct Fractions {
  double r, g, b;
  explicit Fractions(Colour rgb) : r(RedOf(rgb) / 255.0), g(GreenOf(rgb) / 255.0), b(BlueOf(rgb) / 255.0) {}
};

// The part common to all three inks goes into black, and the rest is scaled to what black leaves
// free. Rgb(102, 51, 0) has the inks 0.6, 0.8 and 1, so k is 0.6 and the result 0 0.5 1 0.6. For
// black itself 1 - k is zero, so the inks are set to 0 without dividing.
void StoreAsCmyk(const Fractions& colour, TVexaColorCommand& command) {
  double c = 1 - colour.r, m = 1 - colour.g, y = 1 - colour.b;
  double k = std::min({c, m, y});
  auto without = [k](double ink) { return k == 1 ? 0.0f : static_cast<float>((ink - k) / (1 - k)); };
  command.RC = without(c);
  command.GM = without(m);
  command.BY = without(y);
  command.K = static_cast<float>(k);
}

}  // namespace

TQXPDFDeviceWorkBuffer::TQXPDFDeviceWorkBuffer(int32_t minsize) {
  data.reserve(static_cast<size_t>(std::max(minsize, kSmallestCapacity)));
}

void TQXPDFDeviceWorkBuffer::Clear() {
  data.clear();
  fDelayedOutput.clear();
  fDelayMode = qxDelayOff;
}

// A buffer has one user at a time; a second BeginUse while bUsed is set throws. The text in data
// is left alone, but a delay is forgotten together with what it held.
void TQXPDFDeviceWorkBuffer::BeginUse() {
  if (bUsed) throw Error("TQXPDFDeviceWorkBuffer errror!");
  fDelayMode = qxDelayOff;
  fDelayedOutput.clear();
  bUsed = true;
}

// At least doubles the capacity, so that many small requests do not each copy the whole text.
void TQXPDFDeviceWorkBuffer::EnsureSpace(int64_t Count) {
  if (Count <= 0) return;
  size_t needed = data.size() + static_cast<size_t>(Count);
  if (needed > data.capacity()) data.reserve(std::max(needed, data.capacity() * 2));
}

// The reference is to the buffer's own string, so it shows later changes too.
const std::string& TQXPDFDeviceWorkBuffer::Contents() {
  Delay(qxDelayOff);
  return data;
}

// A start outside the text or a length below one gives an empty string; a length beyond the end is
// cut.
std::string TQXPDFDeviceWorkBuffer::Copy(int32_t startindex, int32_t len) {
  Delay(qxDelayOff);
  if (startindex < 0 || len <= 0 || static_cast<size_t>(startindex) >= data.size()) return {};
  return data.substr(static_cast<size_t>(startindex), static_cast<size_t>(len));
}

void TQXPDFDeviceWorkBuffer::Write(std::string& target) {
  Delay(qxDelayOff);
  // The next page grows into the memory of this one, unless that is much.
  if (target.empty() && data.size() > kKeptCapacity)
    target.swap(data);
  else
    target += data;
  data.clear();
}

void TQXPDFDeviceWorkBuffer::SetContents(std::string_view text) {
  data = text;
}

// As in Write, much is not copied.
std::string TQXPDFDeviceWorkBuffer::TakeSince(int32_t from) {
  const auto start = static_cast<size_t>(from);
  std::string taken;
  if (data.size() - start > kKeptCapacity) {
    std::string before = data.substr(0, start);
    taken.swap(data);
    taken.erase(0, start);
    data = std::move(before);
  } else {
    taken = data.substr(start);
    data.erase(start);
  }
  return taken;
}

void TQXPDFDeviceWorkBuffer::SetPos(int32_t newLength) {
  if (newLength >= 1 && static_cast<size_t>(newLength) < data.size())
    data.erase(static_cast<size_t>(newLength));
}

// A count larger than the text empties it.
void TQXPDFDeviceWorkBuffer::Shrink(int32_t count) {
  if (count > 0) data.erase(data.size() - std::min(data.size(), static_cast<size_t>(count)));
}

// Lets later text go in front of earlier text. With "ab" in the buffer, qxInitDelay marks 2; "cd"
// is appended, and qxNowDelay takes it out; then "ef" is appended, and qxDelayOff gives "abefcd".
// qxDelayAbort would have left "abef".
void TQXPDFDeviceWorkBuffer::Delay(TQXPDFDeviceWorkBufferDelay mode) {
  if (mode == fDelayMode) return;
  switch (mode) {
    case qxInitDelay:
      fDelayedOutput.clear();
      fDelayStartPos = data.size();
      break;
    case qxNowDelay:
      if (fDelayMode == qxInitDelay) {
        // The text may have been shortened since the mark was set, and substr throws for a start
        // behind the end.
        fDelayStartPos = std::min(fDelayStartPos, data.size());
        fDelayedOutput = data.substr(fDelayStartPos);
        data.erase(fDelayStartPos);
        fDelayStartPos = 0;
      }
      break;
    case qxDelayOff:
      // After qxInitDelay alone nothing was taken out, so there is nothing to put back.
      if (fDelayMode == qxNowDelay) data += fDelayedOutput;
      fDelayedOutput.clear();
      break;
    case qxDelayAbort:
      fDelayedOutput.clear();
      fDelayStartPos = 0;
      mode = qxDelayOff;
      break;
  }
  fDelayMode = mode;
}

void TQXPDFDeviceWorkBuffer::Append(std::u16string_view text) {
  data += ToSystem(text);
}

void TQXPDFDeviceWorkBuffer::AppendInt(int64_t value, bool andSpace) {
  vexa::AppendInt(data, value);
  if (andSpace) data += ' ';
}

// Fewer than five decimals are raised to five.
void TQXPDFDeviceWorkBuffer::AppendFloat(double value, int32_t digits, bool noSpace) {
  AppendNumber(data, value, std::max(digits, 5), !noSpace);
}

// Coordinates are divided by the zoom level, except at 0 and 1, where they are written as they
// are.
void TQXPDFDeviceWorkBuffer::AppendFloatXY(double value) {
  AppendFloat(QuickZoomLevel > 1 || QuickZoomLevel < 0 ? value / QuickZoomLevel : value);
}

void TQXPDFDeviceWorkBuffer::AppendIntXY(int32_t value) {
  if (QuickZoomLevel == 0 || QuickZoomLevel == 1)
    AppendInt(value);
  else
    AppendFloatXY(value);
}

void TQXPDFDeviceWorkBuffer::AppendIntTextX(int32_t value) {
  AppendFloatXY(value);
}

void TQXPDFDeviceWorkBuffer::AppendFloats(std::span<const double> values, int32_t digits) {
  // The addresses are compared, not the values, or an equal number earlier in the row would lose
  // its space. No space follows the last one, so callers begin their operator with one.
  for (const double& value : values) AppendNumber(data, value, digits, &value != &values.back());
}

// In the modes kRgb, kCmyk and kGray the values held in exColor are written and color has no
// influence. In kMadeCmyk and -kGray they are first calculated from color. Without such a mode,
// color itself decides between grey and RGB.
void TQXPDFDeviceWorkBuffer::AppendColor(Colour color, TVexaColorCommand& exColor, TVEXAColorSel select,
                                         std::string_view command) {
  constexpr int32_t kDigits = 3;
  using enum TVexaColorCommand::Mode;
  bool stroke = select == QXSStrokeColor;
  if (FParentDevice && FParentDevice->FGlobalBrightness != 0)
    color = AdjustBrightness(color, FParentDevice->FGlobalBrightness);
  color = ResolveColour(color);
  Fractions part(color);
  // The output intent of an archive is RGB.
  if (FParentDevice && FParentDevice->FPDFAMode == vexaaOff &&
      FParentDevice->FDeviceModes.Has(qxConvertColorsToCMYK) && exColor.mode != kCmyk)
    exColor.mode = kMadeCmyk;
  if (exColor.mode == kMadeCmyk) StoreAsCmyk(part, exColor);
  // The weights add up to 1, so white stays 1; pure red becomes 0.213.
  const double gray = 0.2126 * part.r + 0.7152 * part.g + 0.0722 * part.b;
  if (exColor.mode == -kGray) exColor.RC = static_cast<float>(gray);

  if (!command.empty()) {  // the pattern's own colour space takes three values
    if (FParentDevice && FParentDevice->FDeviceModesEx.Has(qxConvertColorsToGray))
      AppendFloats({gray, gray, gray}, kDigits);
    else
      AppendFloats({part.r, part.g, part.b}, kDigits);
    Append(command);
    return;
  }
  switch (exColor.mode) {
    case kRgb:
    case -kRgb:
      AppendFloats({exColor.RC, exColor.GM, exColor.BY}, kDigits);
      Append(stroke ? " RG " : " rg ");
      return;
    case kCmyk:
    case kMadeCmyk:
      AppendFloats({exColor.RC, exColor.GM, exColor.BY, exColor.K}, kDigits);
      Append(stroke ? " K " : " k ");
      return;
    case kGray:
    case -kGray:
      AppendFloats({exColor.RC}, kDigits);
      Append(stroke ? " G " : " g ");
      return;
    default: break;
  }
  // A grey needs one number instead of three. This way needs a parent device; without one, black
  // alone is shortened.
  if (FParentDevice && (IsGrayColor(color) || FParentDevice->FDeviceModesEx.Has(qxConvertColorsToGray))) {
    exColor.RC = static_cast<float>(gray);
    exColor.GM = static_cast<float>(part.g);
    exColor.BY = static_cast<float>(part.b);
    AppendFloats({gray}, kDigits);
    Append(stroke ? " G " : " g ");
  } else if (color == 0) {
    Append(stroke ? " 0 G " : " 0 g ");
  } else {
    AppendFloats({part.r, part.g, part.b}, kDigits);
    Append(stroke ? " RG " : " rg ");
  }
}

void TQXPDFDeviceWorkBuffer::AppendClean(std::string_view text) {
  // Few texts have anything to escape, and that is seen without a look at each letter.
  const auto isSpecial = [](char c) {
    // Single bars instead of double ones: all four tests are made without a branch.
    return (static_cast<uint8_t>(c) < ' ') | (c == '(') | (c == ')') | (c == '\\');
  };
  if (HasNone(text, isSpecial)) return Append(text);
  // Room for the letters alone; the string grows by itself for the backslashes.
  EnsureSpace(static_cast<int64_t>(text.size()));
  for (char c : text) {
    char letter = EscapeLetter(c);
    if (letter) data += '\\';
    data += letter ? letter : c;
  }
}

void TQXPDFDeviceWorkBuffer::AppendClean(std::u16string_view text) {
  // Converted first, because the escapes must fit the bytes that are written: in some double-byte
  // code pages the second byte of a letter can be a backslash.
  AppendClean(ToSystem(text));
}

void TQXPDFDeviceWorkBuffer::AppendHexStr(std::string_view text) {
  AppendHex(data, text);
}

// Four hex digits for each unit, high byte first: "A" becomes 0041. A surrogate pair gives eight.
void TQXPDFDeviceWorkBuffer::AppendPWide(std::u16string_view text) {
  EnsureSpace(static_cast<int64_t>(text.size()) * 4);
  for (char16_t c : text) {
    const char bytes[] = {static_cast<char>(c >> 8), static_cast<char>(c)};
    AppendHex(data, {bytes, 2});
  }
}

Colour ResolveColour(Colour color) {
  return ColourToRgb(color);
}

// Positive percents move each channel towards white and round up, negative ones towards black and
// round down: 100 becomes 178 at 50 and 50 at -50. Percents beyond 100 either way end at the
// clamp.
Colour AdjustBrightness(Colour color, int32_t percent) {
  color = ResolveColour(color);
  auto adjust = [percent](int32_t channel) {
    double changed = percent >= 0 ? std::ceil(channel + (255 - channel) * int64_t(percent) / 100.0)
                                  : std::trunc(channel + channel * int64_t(percent) / 100.0);
    return static_cast<uint8_t>(std::clamp(changed, 0.0, 255.0));
  };
  return Rgb(adjust(RedOf(color)), adjust(GreenOf(color)), adjust(BlueOf(color)));
}

bool IsGrayColor(Colour color) {
  color = ResolveColour(color);
  return RedOf(color) == GreenOf(color) && GreenOf(color) == BlueOf(color);
}

std::string PDFColorToRGBText(Colour color) {
  Fractions part(ResolveColour(color));
  std::string text;
  for (double value : {part.r, part.g, part.b}) {
    if (!text.empty()) text += ' ';
    AppendFixed(text, value, 6);
  }
  return text;
}

}  // namespace vexa
