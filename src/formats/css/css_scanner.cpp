/*
 * Cuts a style sheet into comments, selectors and bodies, and takes selectors apart. ParseCSSTable
 * runs one SheetScanner over the text: Run skips blanks and lets Comment or Rule move the shared
 * position_ on until the end is reached. What they find goes to the list, the callback or both.
 * Broken text does not stop the scan but makes the result false. Escapes stay in the selectors
 * until ParseName or WithoutCssEscapes decodes them, so that FindSign can still tell an escaped
 * sign from a real one.
 */
#include "formats/css/css_scanner.h"

#include <algorithm>

#include "platform/runtime/blanks.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/hex_data.h"

namespace vexa {
namespace {

constexpr char16_t kLineFeed = u'\n';

bool IsLetterOrDigit(char16_t c) {
  return (c >= u'0' && c <= u'9') || (c >= u'A' && c <= u'Z') || (c >= u'a' && c <= u'z');
}

// Where one of the signs stands that is not escaped, or else the end.
size_t FindSign(std::u16string_view text, std::u16string_view signs) {
  // Takes the decoded characters, which nobody needs here; TakeCssEscape is called for the length
  // of the escape. With "," as the sign, "a\,b,c" gives 4.
  std::u16string skipped;
  for (std::u16string_view rest = text; !rest.empty();) {
    const bool escaped = rest[0] == u'\\' && rest.size() > 1;
    if (!escaped && signs.find(rest[0]) != signs.npos) return text.size() - rest.size();
    rest.remove_prefix(1);
    if (escaped) TakeCssEscape(rest, skipped);
  }
  return text.size();
}

// Lives for one call of ParseCSSTable: it holds views and a reference, and copies neither the
// sheet nor the callback. The list may be null and the callback empty.
class SheetScanner {
 public:
  SheetScanner(std::u16string_view input, TStringList* list, const QXCSSSetStyle& callback,
               bool addEmptyStyles)
      : input_(input), list_(list), callback_(callback), addEmptyStyles_(addEmptyStyles) {}

  bool Run() {
    for (SkipSpace(); position_ < input_.size(); SkipSpace()) {
      if (IsAt(u"/*"))
        Comment(u'*', BlockCommentEnd());
      else if (IsAt(u"//"))
        Comment(u'/', LineCommentEnd());
      else
        Rule();
    }
    return valid_;
  }

 private:
  // position_ must never pass the size of the input, because substr would throw.
  bool IsAt(std::u16string_view text) const { return input_.substr(position_).starts_with(text); }

  void SkipBlanks() {
    while (position_ < input_.size() && IsBlank(input_[position_])) ++position_;
  }

  // "<!--" and "-->" hide a style sheet from old browsers, and may stand between any rules.
  void SkipSpace() {
    for (SkipBlanks(); IsAt(u"<!--") || IsAt(u"-->"); SkipBlanks()) position_ += IsAt(u"-->") ? 3 : 4;
  }

  size_t BlockCommentEnd() const {
    const size_t end = input_.find(u"*/", position_ + 2);
    return end == input_.npos ? input_.size() : end + 2;
  }
  size_t LineCommentEnd() const { return std::min(input_.find(kLineFeed, position_), input_.size()); }

  void Comment(char16_t kind, size_t end) {
    const std::u16string_view text = input_.substr(position_, end - position_);
    position_ = end;
    if (callback_) callback_({}, text, true);
    // The first character tells the kinds of lines apart: "*" or "/" for a comment, "#" for a
    // rule.
    if (list_) list_->Add(std::u16string(1, kind).append(text));
  }

  // Addresses hold "//" as well: behind their "http:", and anywhere in url(...).
  bool IsAtLineComment(int openBrackets) const {
    return IsAt(u"//") && openBrackets == 0 && (position_ == 0 || input_[position_ - 1] != u':');
  }

  void Rule() {
    std::u16string selectors, body;
    std::u16string* part = &selectors;
    char16_t quote = 0;
    int openBrackets = 0;
    while (position_ < input_.size()) {
      const char16_t c = input_[position_];
      if (quote != 0) {
        // A quote left open ends with its line, so that the rest of the sheet is still read as
        // rules.
        if (c == kLineFeed) valid_ = false;
        if (c == quote || c == kLineFeed) quote = 0;
      } else if (IsAt(u"/*")) {
        // Nothing takes the place of a comment, so bodies are delivered without any.
        position_ = BlockCommentEnd();
        continue;
      } else if (part == &selectors && IsAtLineComment(openBrackets)) {
        // In a body two slashes are ordinary text.
        position_ = LineCommentEnd();
        continue;
      } else if (c == u'\\' && part == &selectors && position_ + 1 < input_.size()) {
        *part += c;
        *part += input_[position_ + 1];
        // The escaped character is copied unread, so an escaped brace or quote has no effect here.
        position_ += 2;
        continue;
      } else if (c == u'}' && part == &body) {
        ++position_;
        break;
      } else if (c == u'{' && part == &selectors) {
        part = &body;
        openBrackets = 0;
        ++position_;
        continue;
      } else if (c == u'{' || c == u'}') {  // of a group of rules: they count without it
        valid_ = false;
        ++position_;
        continue;
      } else if (c == u'"' || c == u'\'') {
        quote = c;
      } else if (c == u'(') {
        ++openBrackets;
      } else if (c == u')' && openBrackets > 0) {
        --openBrackets;
      }
      *part += c;
      ++position_;
    }
    // A body that the sheet leaves open still counts; selectors without a brace are dropped.
    if (part == &body) Deliver(selectors, body);
  }

  void Deliver(std::u16string_view selectors, std::u16string_view body) {
    if (Trim(body).empty()) {
      if (!addEmptyStyles_) return;
      body = {};
    }
    if (list_) list_->Add(std::u16string(u"#").append(selectors).append(u"=").append(body));
    if (!callback_) return;
    // "h1, h2" makes two calls with the same body, while the list has got one line for both. A
    // comma at the very end adds no call.
    for (size_t comma; (comma = FindSign(selectors, u",")) < selectors.size();
         selectors.remove_prefix(comma + 1))
      callback_(selectors.substr(0, comma), body, false);
    if (!Trim(selectors).empty()) callback_(selectors, body, false);
  }

  std::u16string_view input_;
  TStringList* list_;
  const QXCSSSetStyle& callback_;
  bool addEmptyStyles_;
  size_t position_ = 0;
  bool valid_ = true;
};

}  // namespace

// Expects rest to begin behind the backslash and not to be empty. Up to six hex digits form a
// code, and one blank behind them belongs to the escape: "41 b" adds "A" and leaves "b". Without
// digits the next character stands for itself.
void TakeCssEscape(std::u16string_view& rest, std::u16string& text) {
  char32_t code = 0;
  size_t digits = 0;
  for (; digits < std::min<size_t>(rest.size(), 6) && QXHexDigit(rest[digits]) >= 0; ++digits)
    code = code << 4 | QXHexDigit(rest[digits]);
  if (digits == 0)
    text += rest[0];
  else
    AppendCodePoint(text, code == 0 || code > 0x10FFFF ? 0xFFFD : code);
  rest.remove_prefix(digits == 0 ? 1 : digits + (digits < rest.size() && IsBlank(rest[digits])));
}

std::u16string WithoutCssEscapes(std::u16string_view text) {
  std::u16string plain;
  // A backslash at the very end has nothing to escape and is kept.
  for (size_t at; (at = text.find(u'\\')) != text.npos && at + 1 < text.size();) {
    plain += text.substr(0, at);
    text.remove_prefix(at + 1);
    TakeCssEscape(text, plain);
  }
  return plain.append(text);
}

QXCSSSelector QXCSS::ParseName(std::u16string_view input) {
  constexpr std::u16string_view kMarks = u"#.", kBetweenElements = u" \t\r\n\f>";
  QXCSSSelector result;
  input = Trim(input);
  while (input.size() > 2 && input.starts_with(u"..")) input.remove_prefix(1);
  int marks = 0;
  for (size_t at = 0; (at += FindSign(input.substr(at), kMarks)) < input.size(); ++at) ++marks;
  // ".note" and "p.note" are single; "p.a.b" has two marks, and "p a" has a blank between
  // elements.
  result.isSingle = marks < 2 && FindSign(input, kBetweenElements) == input.size();
  // What stands before the first colon goes to aNameSpace: "a:hover" gives "a" there and "hover"
  // as aClass.
  if (const size_t colon = FindSign(input, u":"); colon < input.size()) {
    result.aNameSpace = input.substr(0, colon);
    result.valid = result.aNameSpace.find_first_of(kMarks) == std::u16string::npos;
    input.remove_prefix(colon + 1);
  }
  while (!input.empty()) {
    // A part without a mark goes to aClass. A later part of the same kind replaces the earlier
    // one, so "p.a.b" leaves "b" in aName.
    std::u16string* part = &result.aClass;
    if (input.front() == u'.') part = &result.aName;
    if (input.front() == u'#') part = &result.aID;
    if (part != &result.aClass) input.remove_prefix(1);
    const std::u16string_view name = input.substr(0, FindSign(input, kMarks));
    *part = WithoutCssEscapes(name);
    // A name such as "my-class" is filled in all the same, but its dash makes valid false.
    result.valid = result.valid && std::all_of(part->begin(), part->end(), IsLetterOrDigit);
    input.remove_prefix(name.size());
  }
  return result;
}

std::pair<std::u16string, std::u16string> QXCSS::SplitName(std::u16string_view input) {
  // Only the first dash counts: "list-style-type" gives "list" and "style-type".
  const size_t dash = input.find(u'-');
  if (dash == input.npos) return {std::u16string(input), {}};
  return {std::u16string(input.substr(0, dash)), std::u16string(input.substr(dash + 1))};
}

bool QXCSS::ParseCSSTable(std::u16string_view input, TStringList* list, const QXCSSSetStyle& callback,
                          bool addEmptyStyles) {
  if (list) list->Clear();
  return SheetScanner(input, list, callback, addEmptyStyles).Run();
}

}  // namespace vexa
