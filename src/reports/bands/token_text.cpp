// The parts of the text inside one token.
#include <algorithm>

#include "platform/runtime/blanks.h"
#include "reports/bands/tokens.h"

namespace vexa {
namespace {

class TokenTextParser {
 public:
  explicit TokenTextParser(std::u16string_view text) : rest_(text) {}

  TokenText Parse(bool isBand) {
    if (!isBand && Skip(u'@')) {
      token_.formula = Trim(rest_);
      token_.errors.Put(kTokenWithoutName, token_.formula.empty());
      return std::move(token_);
    }
    token_.name = Trim(TakeUntil(u"\"+-/?@\\", isBand));
    token_.errors.Put(kTokenWithoutName, token_.name.empty());
    rest_ = TrimLeft(rest_);
    if (Skip(u'"')) token_.display = TakeQuoted(kOpenQuote);
    if (const size_t at = rest_.rfind(u'@'); at != rest_.npos) {
      token_.formula = Trim(rest_.substr(at + 1));
      rest_ = rest_.substr(0, at);
    }
    while (!rest_.empty()) ReadOption();
    return std::move(token_);
  }

 private:
  bool At(std::u16string_view characters) const {
    return !rest_.empty() && characters.find(rest_.front()) != characters.npos;
  }

  bool Skip(char16_t c) {
    const bool there = rest_.starts_with(c);
    if (there) rest_.remove_prefix(1);
    return there;
  }

  std::u16string_view TakeUntil(std::u16string_view stops, bool orBlank = false) {
    const std::u16string_view from = rest_;
    while (!rest_.empty() && !At(stops) && !(orBlank && IsBlank(rest_.front()))) rest_.remove_prefix(1);
    return from.substr(0, from.size() - rest_.size());
  }

  // Behind the opening quote.
  std::u16string_view TakeQuoted(TokenTextError whenOpen) {
    const std::u16string_view text = TakeUntil(u"\"");
    if (!Skip(u'"')) token_.errors.Add(whenOpen);
    return text;
  }

  void ReadOption() {
    if (At(u"+-\\")) return ReadWord();
    if (Skip(u'?')) return ReadCondition();
    if (At(u"abAB")) token_.errors.Add(kStrayLetter);
    rest_.remove_prefix(1);
  }

  void ReadWord() {
    const std::u16string_view from = rest_;
    const bool mayTakeText = rest_.front() == u'\\';
    rest_.remove_prefix(1);
    if (mayTakeText && At(u"abfr")) rest_.remove_prefix(1);
    rest_ = TrimLeft(rest_);
    Skip(u'"') ? TakeQuoted(kOpenQuote) : TakeUntil(u"+-/?@\\");
    Skip(u'/');
    token_.options.emplace_back(Trim(from.substr(0, from.size() - rest_.size())));
  }

  void ReadCondition() {
    std::u16string word = u"?";
    if (Skip(u'"')) word += TakeQuoted(kBadCondition);
    word += TakeUntil(u"=#", true);
    rest_ = TrimLeft(rest_);
    const std::u16string_view sign = rest_.substr(0, At(u"=#"));
    rest_ = TrimLeft(rest_.substr(sign.size()));
    const std::u16string_view value = sign.empty() ? u"" : At(u"\"") ? Quoted() : TakeUntil({}, true);
    // The name of a field may end with a question mark.
    const bool isNone = word.size() == 1 && sign.empty() && rest_.empty();
    // There is no "and" or "or".
    const bool goesOn = rest_.substr(0, rest_.find_first_of(u"+-\\?@")).find_first_of(u"=#\"") != rest_.npos;
    if (!isNone && (goesOn || !Understood(word, value))) token_.errors.Add(kBadCondition);
    token_.options.push_back(word.append(sign).append(value));
  }

  std::u16string_view Quoted() {
    const std::u16string_view from = rest_;
    Skip(u'"');
    TakeQuoted(kOpenQuote);
    return from.substr(0, from.size() - rest_.size());
  }

  static bool Understood(std::u16string_view word, std::u16string_view value) {
    constexpr std::u16string_view kStates[] = {u"null", u"zero", u"defined"};
    return word.size() > 1 && word.find_first_of(u"<>!") == word.npos &&
           (value.starts_with(u'"') || std::ranges::count(kStates, value) > 0);
  }

  std::u16string_view rest_;
  TokenText token_;
};

}  // namespace

TokenText QXParseTokenText(bool isBand, std::u16string_view text) {
  return TokenTextParser(text).Parse(isBand);
}

}  // namespace vexa
