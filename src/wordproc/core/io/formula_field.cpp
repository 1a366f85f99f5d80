#include "wordproc/core/io/formula_field.h"

#include <algorithm>
#include <string_view>
#include <vector>

#include "platform/runtime/blanks.h"
#include "platform/runtime/limits.h"
#include "platform/text/unicode.h"
#include "wordproc/core/paragraph/habits.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/textobjects/shown_text.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

constexpr std::u16string_view kRaised[] = {u"0123456789+-n", u"⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻ⁿ"};

bool IsRaisable(std::u16string_view text) {
  return text.find_first_not_of(kRaised[0]) == text.npos;
}

std::u16string Raised(std::u16string text) {
  for (char16_t& c : text) c = kRaised[1][kRaised[0].find(c)];
  return text;
}

constexpr char16_t kRoot = u'\u221A';
// At the ends of a fraction, until its neighbours are known.
constexpr char16_t kRoom = u'\u2063';

// Anything but a number or a name needs brackets beside a sign.
std::u16string Operand(const std::u16string& text) {
  const bool isOne = std::ranges::all_of(text, [](char16_t c) { return IsPartOfWord(c) || c == kRoot; });
  return isOne ? text : u'(' + text + u')';
}

std::u16string Denominator(const std::u16string& text) {
  return IsProduct(text) ? u'(' + text + u')' : Operand(text);
}

std::u16string WithRoom(std::u16string_view text) {
  std::u16string result;
  for (size_t i = 0; i < text.size(); ++i)
    if (text[i] != kRoom)
      result += text[i];
    else if (!result.empty() && i + 1 < text.size() && NeedsRoom(result.back(), text[i + 1]))
      result += u' ';
  return result;
}

class Formula {
 public:
  explicit Formula(std::u16string_view text)
      : text_(text), endsOfPart_(text.find(u';') == text.npos ? u",)" : u";)") {}

  // Up to a sign that ends it, which stays.
  std::u16string Read(std::u16string_view ends, bool isAbove, int depth) {
    std::u16string result;
    int brackets = 0;
    while (at_ < text_.size() && (brackets > 0 || ends.find(text_[at_]) == ends.npos)) {
      const char16_t c = text_[at_++];
      if (c != u'\\' || at_ == text_.size()) {
        brackets += (c == u'(') - (c == u')');
        result += c;
      } else if (text_[at_] == u'*') {
        SkipFormat();
      } else if (FoldAscii(text_[at_]) < u'a' || FoldAscii(text_[at_]) > u'z' ||
                 depth == kMaxFieldsInFields) {
        result += text_[at_++];
      } else {
        result += Element(isAbove, depth);
      }
    }
    return result;
  }

 private:
  // \* "Font:A B"
  void SkipFormat() {
    at_ = std::min(text_.find_first_not_of(u' ', at_ + 1), text_.size());
    const char16_t end = at_ < text_.size() && text_[at_] == u'"' ? u'"' : u' ';
    at_ = std::min(text_.find(end, at_ + 1), text_.size() - 1) + 1;
  }

  std::u16string Element(bool isAbove, int depth) {
    const char16_t kind = FoldAscii(text_[at_]);
    const size_t start = at_;
    while (at_ < text_.size() && text_[at_] != u'(')
      at_ += text_[at_] == u'\\' && IsBracketAt(at_ + 1) ? 2 : 1;
    at_ = std::min(at_, text_.size());
    const std::u16string how = FoldAscii(text_.substr(start, at_ - start));
    std::vector<std::u16string> parts;
    do {
      ++at_;
      parts.push_back(WithRoom(Trim(Read(endsOfPart_, isAbove || kind == u'o', depth + 1))));
    } while (at_ < text_.size() && text_[at_] != u')');
    ++at_;
    // 3/4 may also be a raised number, a bar and a lowered one.
    if (kind == u's' && FoldAscii(text_.substr(std::min(at_, text_.size()), 6)) == u"/\\s\\do")
      return kRoom + parts.front();
    const bool isBelowBar = kind == u's' && start > 1 && text_[start - 2] == u'/';
    return Joined(kind, how, parts, isAbove) + (isBelowBar ? std::u16string(1, kRoom) : u"");
  }

  bool IsBracketAt(size_t at) const {
    return at < text_.size() &&
           std::u16string_view(u"()[]{}<>|").find(text_[at]) != std::u16string_view::npos;
  }

  static std::u16string Joined(char16_t kind, std::u16string_view how,
                               const std::vector<std::u16string>& parts, bool isAbove) {
    const auto has = [how](std::u16string_view word) { return how.find(word) != how.npos; };
    const std::u16string &first = parts.front(), &last = parts.back();
    if (kind == u'f' && parts.size() == 2) return kRoom + Operand(first) + u'/' + Denominator(last) + kRoom;
    if (kind == u'r' && parts.size() == 1) return kRoot + Operand(first) + kRoom;
    if (kind == u'r' && IsRaisable(first)) return kRoom + Raised(first) + kRoot + Operand(last) + kRoom;
    if (kind == u's' && has(u"\\up") && !isAbove)
      return IsRaisable(first) ? Raised(first) : u'^' + Operand(first);
    if (kind == u'i' && parts.size() == 3) {
      const char16_t sign = has(u"\\su") ? u'\u03A3' : has(u"\\pr") ? u'\u03A0' : u'\u222B';
      return sign + (u'(' + first) + u", " + parts[1] + u") " + last;
    }
    std::u16string all;
    for (const std::u16string& part : parts) {
      if (!all.empty() && (kind == u'a' || kind == u'l')) all += u", ";
      all += part;
    }
    return kind == u'b' ? InBrackets(how, all) : all;
  }

  // \b \lc\[ \rc\) (x), or \b\bc\{ (x)
  static std::u16string InBrackets(std::u16string_view how, const std::u16string& text) {
    constexpr std::u16string_view kOpening = u"([{<|", kClosing = u")]}>|";
    const auto sign = [how](std::u16string_view side) {
      const size_t at = how.find(side);
      return at != how.npos && at + side.size() < how.size() ? how.substr(at + side.size(), 1) : u"";
    };
    const std::u16string_view both = sign(u"bc\\"), left = sign(u"lc\\"), right = sign(u"rc\\");
    if (!left.empty() || !right.empty()) return std::u16string(left) + text + std::u16string(right);
    const size_t pair = both.empty() ? 0 : kOpening.find(both[0]);
    return pair == kOpening.npos ? both[0] + text + both[0] : kOpening[pair] + text + kClosing[pair];
  }

  std::u16string_view text_;
  std::u16string_view endsOfPart_;  // where numbers have a decimal comma, parts are separated by ";"
  size_t at_ = 0;
};

}  // namespace

std::u16string TextOfFormula(const TQXTextObj& field) {
  if (!field.NameIs(u"EQ")) return {};
  const std::u16string source = field.Source(), read = Formula(source).Read({}, false, 0);
  const std::u16string_view text = Trim(read);
  return (text.starts_with(kRoom) ? u" " : u"") + WithRoom(text) + (text.ends_with(kRoom) ? u" " : u"");
}

void FitFormulas(TParagraph* first) {
  for (TParagraph* par = first; par; par = par->Next()) {
    if (!par->HasObjects()) continue;
    for (int pos = 0; pos < par->CharCount(); ++pos) {
      TQXTextObj* object = par->GetObjectRef(pos);
      if (!object || object->ObjType() != qxobjTextObject || !object->NameIs(u"EQ")) continue;
      const std::u16string shown = object->Params();
      std::u16string_view text = shown;
      const std::u16string_view formula = Trim(text);
      if (formula.empty() || formula.size() == text.size()) continue;
      if (!NeedsRoom(CharacterBeside(*par, pos, -1), formula.front())) text = TrimLeft(text);
      if (!NeedsRoom(formula.back(), CharacterBeside(*par, pos, 1))) text = TrimRight(text);
      object->SetParams(text);
    }
  }
}

bool IsPartOfWord(char16_t c) {
  const bool isSign = c == 0xD7 || c == 0xF7 || (c >= 0x2000 && c < 0x2C00);
  return (c >= u'0' && c <= u'9') || (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z') || c == u'.' ||
         c == u',' || (c >= 0xC0 && !isSign);
}

char16_t CharacterBeside(const TParagraph& par, int pos, int step) {
  for (pos += step; pos >= 0 && pos < par.CharCount(); pos += step) {
    const TQXTextObj* object = par.GetObjectRef(pos);
    if (!object) return par.CharItem(pos);
    if (TakesNoRoom(object)) continue;
    const std::u16string shown = TextShownBy(*object);
    return shown.empty() ? u' ' : step < 0 ? shown.back() : shown.front();
  }
  return u' ';
}

bool NeedsRoom(char16_t before, char16_t behind) {
  constexpr std::u16string_view kRaisedDigits = u"¹²³⁰⁴⁵⁶⁷⁸⁹ⁿ";
  const auto isOneOf = [](char16_t c, std::u16string_view signs) { return signs.find(c) != signs.npos; };
  return (IsPartOfWord(before) || isOneOf(before, u")]}") || isOneOf(before, kRaisedDigits)) &&
         ((IsPartOfWord(behind) && !isOneOf(behind, u".,")) || isOneOf(behind, u"([{√∫∑") ||
          isOneOf(behind, kRaisedDigits));
}

bool IsProduct(std::u16string_view text) {
  const auto isInNumber = [](char16_t c) { return (c >= u'0' && c <= u'9') || c == u'.' || c == u','; };
  return std::ranges::adjacent_find(
             text, [&](char16_t a, char16_t b) { return isInNumber(a) && !isInNumber(b); }) != text.end();
}

}  // namespace vexa
