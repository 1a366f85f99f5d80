/*
 * Adds up an estimate, in letters, of what repeated values cost a merge, and refuses one when the
 * sum would pass a fixed limit. Take looks a source up by its hash: a new one is let through and
 * measured, first by its reading cost and then by the pieces that Add and AddListLevels report,
 * while a known one is charged with the size recorded so far. So the reports for a value have to
 * follow its Take, before the next Take or BeginField.
 */
#include "wordproc/engine/merge/repeated_values.h"

#include <algorithm>

#include "platform/properties/string_list.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

// Its look is asked for again and again, style by style.
int64_t LengthOfStyleChain(const TParagraph& par) {
  int64_t length = 0;
  par.FindInChain([&](const TQXTextStyle&) { return ++length, false; });
  return length;
}

// From Hebrew on, letters join, run to the left or have fonts of their own.
bool IsOtherScript(char16_t c) {
  return c >= u'\u0590';
}

int64_t SizeOf(const TQXTextObj& object) {
  // The base cost covers the first 100 characters of its texts, and each further one counts as 4
  // letters: a plain field with 150 of them makes 4 * 50 + 48 = 248.
  constexpr int64_t kObject = 48, kNumberOfPages = 80, kCheckBox = 200, kEmbedded = 400, kLine = 4,
                    kShortTexts = 100, kOfTexts = 4;
  int64_t texts = std::ssize(object.Name()) + std::ssize(object.StoredSource()) + std::ssize(object.Params());
  for (int line = 0; object.Extra() && line < object.Extra()->Count(); ++line)
    texts += kLine + std::ssize(object.Extra()->Line(line));
  return kOfTexts * std::max(texts - kShortTexts, int64_t{0}) +
         (object.ObjType() == qxobjFootnote || object.ObjRef() ? kEmbedded
          : object.IsFORMCHECKBOX()                            ? kCheckBox
          : object.ObjType() == qxobjTextObject                ? kNumberOfPages
                                                               : kObject);
}

}  // namespace

int64_t SizeInLetters(const TParagraph& par, int from, int to) {
  constexpr int kParagraph = 64, kPage = 128, kSection = 80, kLineEnd = 12, kOtherScript = 10, kRun = 12,
                kStyle = 3, kTab = 3;
  int64_t letters = kParagraph + (par.Has(paprNewPage) ? kPage : 0) +
                    (par.Has(paprNewSection) ? kSection : 0) + kStyle * LengthOfStyleChain(par) + to - from;
  const std::u16string_view text = par.CharItem();
  for (int pos = from; pos < to; ++pos) {
    if (text[pos] == u'\n') letters += kLineEnd;
    if (text[pos] == u'\t') letters += kTab;
    if (IsOtherScript(text[pos])) letters += kOtherScript;
    if (pos > from && (IsOtherScript(text[pos]) != IsOtherScript(text[pos - 1]) ||
                       par.CharAttr(pos) != par.CharAttr(pos - 1)))
      letters += kRun;
    if (const TQXTextObj* object = par.HasObjects() ? par.GetObjectRef(pos) : nullptr)
      letters += SizeOf(*object);
  }
  return letters;
}

int64_t ReadingInLetters(std::string_view source) {
  constexpr int64_t kTagOrCommand = 8, kBytesLikeLetter = 12;  // most of a long value is a picture
  const auto begins = [](char c) { return c == '<' || c == '\\' || c == '{'; };
  // A source of 1,200 bytes with 5 such signs makes 8 * 5 + 1,200 / 12 = 140.
  return kTagOrCommand * std::ranges::count_if(source, begins) + std::ssize(source) / kBytesLikeLetter;
}

bool RepeatedValues::Take(std::string_view source) {
  const auto [value, isNew] = sizes_.try_emplace(std::hash<std::string_view>()(source));
  // The pointer stays valid when the map grows, as an unordered_map does not move its elements.
  // For a known value it is null, so that Add does not count the same text twice.
  placed_ = isNew ? &value->second : nullptr;
  if (!isNew) return TakeAgain(value->second);
  value->second = ReadingInLetters(source);
  return true;
}

bool RepeatedValues::TakeInAddress(std::u16string_view text) {
  constexpr int64_t kSignsOfByte = 3;  // "%20"
  return TakeAgain(kSignsOfByte * std::ssize(ToUtf8(text)));
}

bool RepeatedValues::TakeAgain(int64_t letters) {
  constexpr int64_t kMost = 10'000'000;  // some 1,500 pages
  constexpr int64_t kLikeField = 96;     // a short value takes no more than the field itself
  const int64_t more = std::max<int64_t>(letters - kLikeField, 0);
  // A refusal leaves the sum alone, so a shorter value may still fit afterwards. A value of 1,096
  // letters adds 1,000 and can be repeated 10,000 times, but not once more.
  if (repeated_ + more > kMost) return false;
  repeated_ += more;
  return true;
}

void RepeatedValues::AddListLevels(int count) {
  constexpr int kLevel = 56;
  if (placed_) *placed_ += kLevel * std::max(count, 0);
}

}  // namespace vexa
