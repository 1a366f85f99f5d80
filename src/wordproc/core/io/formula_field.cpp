#include "wordproc/core/io/formula_field.h"

#include <algorithm>
#include <string_view>
#include <utility>
#include <vector>

#include "platform/runtime/blanks.h"
#include "platform/text/unicode.h"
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

// Anything but a number or a name needs brackets beside a sign.
std::u16string Operand(const std::u16string& text) {
  const bool isOne = std::ranges::all_of(text, [](char16_t c) {
    return (c >= u'0' && c <= u'9') || c == u'.' || c == u',' || FoldAscii(c) != c ||
           (c >= u'a' && c <= u'z') || c >= 0xC0;
  });
  return isOne ? text : u'(' + text + u')';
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
      } else if (FoldAscii(text_[at_]) < u'a' || FoldAscii(text_[at_]) > u'z' || depth == kDeepest) {
        result += text_[at_++];
      } else {
        result += Element(isAbove, depth);
      }
    }
    return result;
  }

 private:
  static constexpr int kDeepest = 50;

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
      parts.push_back(std::u16string(Trim(Read(endsOfPart_, isAbove || kind == u'o', depth + 1))));
    } while (at_ < text_.size() && text_[at_] != u')');
    ++at_;
    return Joined(kind, how, parts, isAbove);
  }

  bool IsBracketAt(size_t at) const {
    return at < text_.size() &&
           std::u16string_view(u"()[]{}<>|").find(text_[at]) != std::u16string_view::npos;
  }

  static std::u16string Joined(char16_t kind, std::u16string_view how,
                               const std::vector<std::u16string>& parts, bool isAbove) {
    const auto has = [how](std::u16string_view word) { return how.find(word) != how.npos; };
    const std::u16string &first = parts.front(), &last = parts.back();
    if (kind == u'f' && parts.size() == 2) return Operand(first) + u'/' + Operand(last);
    if (kind == u'r' && parts.size() == 1) return u'\u221A' + Operand(first);
    if (kind == u'r' && IsRaisable(first)) return Raised(first) + u'\u221A' + Operand(last);
    if (kind == u's' && has(u"\\up") && !isAbove)
      return IsRaisable(first) ? Raised(first) : u'^' + Operand(first);
    if (kind == u'i' && parts.size() == 3) {
      const char16_t sign = has(u"\\su") ? u'\u03A3' : has(u"\\pr") ? u'\u03A0' : u'\u222B';
      return sign + (u'(' + first) + u", " + parts[1] + u") " + last;
    }
    std::u16string all;
    for (const std::u16string& part : parts) {
      if (!all.empty() && (kind == u'a' || kind == u'l')) all += kind == u'a' ? u" " : u", ";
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
  const std::u16string source = field.Source();
  return std::u16string(Trim(Formula(source).Read({}, false, 0)));
}

}  // namespace vexa
