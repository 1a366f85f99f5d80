/*
 * Writes a computed number in the form of a picture or of an earlier result. WrittenAs takes that
 * form from PictureIn, or else from the saved text, finds the number in it, and puts the new
 * digits in its place with matching decimals and thousand separator. The text around the number
 * stays; a form without a number gives way to the new digits alone.
 */
#include "reports/formula/number_pictures.h"

#include <algorithm>
#include <cmath>

#include "platform/runtime/error.h"
#include "platform/text/code_pages.h"
#include "platform/text/locale.h"
#include "platform/text/number_texts.h"
#include "wordproc/core/basics/field_words.h"
#include "wordproc/core/textobjects/nested_fields.h"

namespace vexa {
namespace {

constexpr size_t kDecimals = 2;  // of amounts

// Half a cent goes up, also where the nearest binary number is a little less.
double RoundedUp(double value, size_t decimals) {
  // 1.005 * 100 is 100.49999999999999 and would round to 100; the factor lifts it just above
  // 100.5, which gives 1.01. Halves go away from zero, so -1.005 becomes -1.01.
  constexpr double kNearlyHalf = 1 + 1e-13;
  const double unit = std::pow(10.0, static_cast<double>(decimals));
  return std::round(value * unit * kNearlyHalf) / unit;
}

constexpr std::u16string_view kPlaces = u"0123456789#x";

// Of a written number or a picture; 0 without one.
char16_t ThousandSeparatorOf(std::u16string_view number) {
  constexpr size_t kThousand = 3;
  constexpr std::u16string_view kOthers = u" '\u00A0\u2009\u2019\u202F";
  const auto mark = std::ranges::find_if(
      number, [&](char16_t c) { return c == HostThousandSeparator() || kOthers.find(c) != kOthers.npos; });
  // Without a mark this is empty, so the end is never dereferenced. A mark counts when exactly
  // three places follow: the space in 1 234,50 does, that in 12 34 does not.
  const std::u16string_view behind(mark == number.end() ? mark : mark + 1, number.end());
  return std::min(behind.find_first_not_of(kPlaces), behind.size()) == kThousand ? *mark : u'\0';
}

struct NumberPicture {
  std::u16string text;
  std::u16string signs;  // the same, with a mark for each letter that is no sign
};

// #,##0.00 'excl. VAT';(#,##0.00)
NumberPicture PictureIn(std::u16string_view instruction) {
  NumberPicture picture;
  bool isQuoted = false;
  for (const char16_t c : TQXWordCommands(WithResultsOfFields(instruction)).GetValue(u"#")) {
    if (c == u';' && !isQuoted) break;  // then come those of other signs
    isQuoted ^= c == u'\'';
    if (c == u'\'' || (c == u'-' && !isQuoted)) continue;
    picture.text += c;
    // The x of 'excl. VAT' would otherwise count as a place. One mark for each letter keeps both
    // strings equally long, as WrittenAs needs for its position.
    picture.signs += isQuoted ? u'\1' : c;
  }
  return picture;
}

}  // namespace

std::u16string_view NumberWithin(std::u16string_view text, std::u16string_view digits) {
  // Without a digit the second search gives npos, and npos + 1 is 0; substr clips the wrapped
  // length, and the result is empty.
  const size_t first = std::min(text.find_first_of(digits), text.size());
  return text.substr(first, text.find_last_of(digits) + 1 - first);
}

size_t DecimalsOf(std::u16string_view number) {
  constexpr size_t kThousand = 3;
  const size_t mark = number.find_last_of(u".,");
  const size_t behind = mark == number.npos ? 0 : number.size() - mark - 1;
  if (behind == 0 || (number[mark] != HostDecimalSeparator() && behind == kThousand)) return 0;
  if (number[mark] != HostDecimalSeparator())
    throw Error("The number " + ToUtf8(number) + " is not written in the host's language");
  return behind;
}

std::u16string WrittenAs(double value, std::u16string_view instruction, const std::u16string& saved) {
  constexpr int kPrecision = 15;
  NumberPicture picture = PictureIn(instruction);
  const bool hasPicture = !picture.text.empty();
  if (!hasPicture) {
    picture.text = saved;
    std::erase(picture.text, u'-');
    picture.signs = picture.text;
  }
  const std::u16string_view number = NumberWithin(picture.signs, kPlaces);
  size_t decimals = DecimalsOf(number);
  // A saved 12 gets two decimals when the value is now 12.5, whereas a picture without decimals
  // rounds it.
  if (!hasPicture && decimals == 0 && std::round(value) != value) decimals = kDecimals;
  std::u16string text = FloatToAmountText(RoundedUp(value, decimals), kPrecision, static_cast<int>(decimals));
  if (const char16_t separator = ThousandSeparatorOf(number))
    std::ranges::replace(text, HostThousandSeparator(), separator);
  else
    std::erase(text, HostThousandSeparator());
  if (number.empty()) return text;
  picture.text.replace(static_cast<size_t>(number.data() - picture.signs.data()), number.size(), text);
  return picture.text;
}

}  // namespace vexa
