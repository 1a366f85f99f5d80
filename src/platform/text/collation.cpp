// The order in which people look words up: marks before digits before letters, and a letter with an accent
// next to the plain one. Only texts that agree so far are told apart by their accents.
#include <algorithm>
#include <array>

#include "platform/text/unicode.h"

namespace vexa {
namespace {

struct Relatives {
  char16_t plain;
  std::u16string_view letters;
};

constexpr Relatives kRelatives[] = {
    {u'a', u"àáâãäåæāăąǎǟǡǣǻǽȁȃȧḁạảấầẩẫậắằẳẵặ"},
    {u'b', u"ḃḅḇ"},
    {u'c', u"çćĉċčḉ"},
    {u'd', u"ðďđḋḍḏḑḓ"},
    {u'e', u"èéêëēĕėęěȅȇȩḕḗḙḛḝẹẻẽếềểễệ"},
    {u'f', u"ḟ"},
    {u'g', u"ĝğġģǧǵḡ"},
    {u'h', u"ĥħȟḣḥḧḩḫẖ"},
    {u'i', u"ìíîïĩīĭįıǐȉȋḭḯỉị"},
    {u'j', u"ĵǰ"},
    {u'k', u"ķǩḱḳḵ"},
    {u'l', u"ĺļľłḷḹḻḽ"},
    {u'm', u"ḿṁṃ"},
    {u'n', u"ñńņňǹṅṇṉṋ"},
    {u'o', u"òóôõöøōŏőœơǒǫǭǿȍȏȫȭȯȱṍṏṑṓọỏốồổỗộớờởỡợ"},
    {u'p', u"ṕṗ"},
    {u'r', u"ŕŗřȑȓṙṛṝṟ"},
    {u's', u"ßśŝşšſșṡṣṥṧṩẛ"},
    {u't', u"þţťŧțṫṭṯṱẗ"},
    {u'u', u"ùúûüũūŭůűųưǔǖǘǚǜȕȗṳṵṷṹṻụủứừửữự"},
    {u'v', u"ṽṿ"},
    {u'w', u"ŵẁẃẅẇẉẘ"},
    {u'x', u"ẋẍ"},
    {u'y', u"ýÿŷȳẏẙỳỵỷỹ"},
    {u'z', u"źżžẑẓẕ"},
    {u'α', u"ά"},
    {u'ε', u"έ"},
    {u'η', u"ή"},
    {u'ι', u"ΐίϊ"},
    {u'ο', u"ό"},
    {u'σ', u"ς"},
    {u'υ', u"ΰϋύ"},
    {u'ω', u"ώ"},
    {u'г', u"ѓґ"},
    {u'е', u"ѐё"},
    {u'и', u"ѝіїј"},
    {u'к', u"ќ"},
    {u'у', u"ў"},
};

struct PlainLetter {
  char16_t letter, plain;
};

constexpr size_t kLetterCount = [] {
  size_t count = 0;
  for (const Relatives& group : kRelatives) count += group.letters.size();
  return count;
}();

constexpr auto kPlainLetters = [] {
  std::array<PlainLetter, kLetterCount> list{};
  size_t count = 0;
  for (const Relatives& group : kRelatives)
    for (char16_t letter : group.letters) list[count++] = {letter, group.plain};
  std::sort(list.begin(), list.end(), [](PlainLetter a, PlainLetter b) { return a.letter < b.letter; });
  return list;
}();

constexpr bool IsAccent(char16_t c) {
  return c >= 0x300 && c < 0x370;
}

// The place of a small letter, digit or mark in the order.
int Rank(char16_t c) {
  constexpr int kDigits = 0x10000, kLetters = 0x20000;
  if (c >= u'0' && c <= u'9') return kDigits + c;
  if (c < 0x80) return c >= u'a' && c <= u'z' ? kLetters + c : c;
  auto found = std::lower_bound(kPlainLetters.begin(), kPlainLetters.end(), c,
                                [](PlainLetter entry, char16_t wanted) { return entry.letter < wanted; });
  if (found != kPlainLetters.end() && found->letter == c) return kLetters + found->plain;
  bool isMark = c < 0xC0 || c == 0xD7 || c == 0xF7 || (c >= 0x2000 && c < 0x2C00);
  return isMark ? c : kLetters + c;
}

}  // namespace

int CompareText(std::u16string_view a, std::u16string_view b) {
  int accents = 0;        // the first difference that the plain letters do not show
  bool separate = false;  // accents that are characters of their own
  size_t i = 0, k = 0;
  while (true) {
    for (; i < a.size() && IsAccent(a[i]); ++i) separate = true;
    for (; k < b.size() && IsAccent(b[k]); ++k) separate = true;
    if (i == a.size() || k == b.size()) break;
    char16_t x = ToLowerLetter(a[i++]), y = ToLowerLetter(b[k++]);
    if (x == y) continue;
    int difference = Rank(x) - Rank(y);
    if (difference != 0) return difference;
    if (accents == 0) accents = x < y ? -1 : 1;
  }
  if (i < a.size()) return 1;
  if (k < b.size()) return -1;
  if (accents != 0 || !separate) return accents;
  return ToLowerText(a).compare(ToLowerText(b));
}

}  // namespace vexa
