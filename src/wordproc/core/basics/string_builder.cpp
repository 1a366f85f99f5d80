#include "wordproc/core/basics/string_builder.h"

#include <limits>
#include <utility>

#include "platform/files/files.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/colours.h"

namespace vexa {
namespace {

constexpr int32_t kUsualCapacity = 255;

std::string LowBytes(std::u16string_view text) {
  std::string bytes;
  bytes.reserve(text.size());
  for (char16_t c : text) bytes += static_cast<char>(c);
  return bytes;
}

}  // namespace

TQXStringBuilder::TQXStringBuilder(int32_t capacity, int32_t codePage) : FCodePage(codePage) {
  text_.reserve(static_cast<size_t>(capacity < 1 ? kUsualCapacity : capacity));
}

void TQXStringBuilder::Clear(int32_t codePage) {
  text_.clear();
  scan_ = 0;
  FModified = false;
  if (codePage != 0) FCodePage = codePage;
}

std::string TQXStringBuilder::Copy(int32_t start, int32_t count) const {
  return LowBytes(CopyW(start, count));
}

std::u16string TQXStringBuilder::CopyW(int32_t start, int32_t count) const {
  if (start < 0 || start >= Count() || count < 1) return {};
  return text_.substr(static_cast<size_t>(start), static_cast<size_t>(count));
}

bool TQXStringBuilder::HasText(std::string_view text) const {
  if (text.empty()) return false;
  std::u16string wanted;
  for (char c : text) wanted += static_cast<uint8_t>(c);
  return FoldAscii(text_).find(FoldAscii(wanted)) != std::u16string::npos;
}

void TQXStringBuilder::SaveToStream(TStream& stream, int codePage) const {
  stream.WriteText(EncodeText(text_, codePage));
}

void TQXStringBuilder::SaveToFile(std::u16string_view path, int codePage) const {
  ReplaceFile(path, EncodeText(text_, codePage));
}

bool TQXStringBuilder::Write(TStream& stream) const {
  const auto bytes = static_cast<int64_t>(text_.size() * sizeof(char16_t));
  return bytes == 0 || stream.Write(text_.data(), bytes) == bytes;
}

void TQXStringBuilder::Put(std::u16string_view text) {
  text_ += text;
  FModified = FModified || !text.empty();
}

void TQXStringBuilder::Put(char16_t c) {
  text_ += c;
  FModified = true;
}

void TQXStringBuilder::AppendByte(uint8_t byte) {
  Put(char16_t{byte});
}

void TQXStringBuilder::AppendChar(char16_t c) {
  if (c != 0) Put(c);
}

void TQXStringBuilder::Append(std::string_view bytes) {
  for (char c : bytes) AppendChar(static_cast<uint8_t>(c));
}

void TQXStringBuilder::Append(std::u16string_view text) {
  for (size_t zero; (zero = text.find(u'\0')) != text.npos; text.remove_prefix(zero + 1))
    Put(text.substr(0, zero));
  Put(text);
}

void TQXStringBuilder::AppendStream(TStream& stream) {
  if (stream.Size() == 0) return;
  TMemoryStream copy;
  copy.CopyFrom(stream, 0);
  Append(FromUtf8(copy.Bytes()));
}

void TQXStringBuilder::AppendInt(int32_t value) {
  Append(IntToStr(value));
}

void TQXStringBuilder::AppendHexEncoded(std::string_view digits) {
  if (digits.empty()) return;
  std::u16string number = u"$";
  for (char c : digits) number += static_cast<uint8_t>(c);
  Put(static_cast<char16_t>(StrToInt(number)));
}

void TQXStringBuilder::AppendNoQuotes(std::u16string_view text) {
  for (char16_t c : text)
    if (c != u'"') Put(c);
}

void TQXStringBuilder::AppendNoSingleQuotes(std::u16string_view text) {
  for (char16_t c : text)
    if (c != u'\'') Put(c);
}

void TQXStringBuilder::AppendNoBracket(std::u16string_view text) {
  // The text is taken to follow a "[" and to be followed by a "]".
  char16_t previous = u'[';
  for (char16_t c : text) {
    if (c == previous && (c == u'[' || c == u']')) Put(u' ');
    Put(c);
    if (c != u' ') previous = c;
  }
  if (previous == u']') Put(u' ');
}

void TQXStringBuilder::AppendHTMLSAVE(std::u16string_view text) {
  for (char16_t c : text) {
    if (c == u'&')
      Append("&amp;");
    else if (c == u'<')
      Append("&lt;");
    else if (c == u'>')
      Append("&gt;");
    else
      Put(c);
  }
}

void TQXStringBuilder::AppendDelimited(std::u16string_view text, bool quoted, std::string_view delimiter) {
  if (!text_.empty()) Append(delimiter);
  if (quoted) Put(u'"');
  Put(text);
  if (quoted) Put(u'"');
}

void TQXStringBuilder::AppendCSSValue(std::string_view name, int32_t value) {
  Append(name);
  AppendChar(u':');
  AppendInt(value);
  AppendChar(u';');
}

void TQXStringBuilder::AppendWithVariables(std::u16string_view text,
                                           std::span<const std::u16string_view> startTokens,
                                           std::span<const std::u16string_view> endTokens,
                                           const Resolver& resolver) {
  if (startTokens.size() != endTokens.size()) throw Error("Token mismatch");
  if (!resolver || startTokens.empty()) return Append(text);

  constexpr size_t kNone = std::u16string_view::npos;
  // Where the variable that starts with the token at position ends, or kNone. Another start before the end
  // makes the first one plain text.
  auto endOf = [&](size_t position, size_t pair) {
    const std::u16string_view start = startTokens[pair], end = endTokens[pair];
    if (start.empty() || end.empty() || !text.substr(position).starts_with(start)) return kNone;
    for (size_t i = position + start.size(); i < text.size(); ++i) {
      if (text.substr(i).starts_with(end)) return i;
      if (start != end && text.substr(i).starts_with(start)) return kNone;
    }
    return kNone;
  };

  for (size_t position = 0; position < text.size();) {
    size_t end = kNone, pair = 0;
    for (; pair < startTokens.size(); ++pair)
      if ((end = endOf(position, pair)) != kNone) break;
    if (end == kNone) {
      Put(text[position++]);
      continue;
    }
    const size_t name = position + startTokens[pair].size();
    Append(resolver(*this, text.substr(name, end - name)));
    position = end + endTokens[pair].size();
  }
}

void TQXStringBuilder::SkipBlanks() {
  while (scan_ < text_.size() && IsBlank(text_[scan_])) ++scan_;
}

std::u16string TQXStringBuilder::GetFirstWord() {
  scan_ = 0;
  SkipBlanks();
  const size_t start = scan_;
  while (scan_ < text_.size() && !IsBlank(text_[scan_])) ++scan_;
  return text_.substr(start, scan_ - start);
}

std::u16string TQXStringBuilder::GetNext() {
  SkipBlanks();
  const bool quoted = scan_ < text_.size() && text_[scan_] == u'"';
  if (quoted) ++scan_;
  // Not in "C:\\", and not in "C:\" either, since a mark must be left to end the text.
  const auto isMarkWithin = [this](size_t at) {
    return text_.compare(at, 2, u"\\\"") == 0 && text_[at - 1] != u'\\' &&
           text_.find(u'"', at + 2) != text_.npos;
  };
  std::u16string word;
  for (; scan_ < text_.size() && (quoted ? text_[scan_] != u'"' : !IsBlank(text_[scan_])); ++scan_) {
    if (quoted && isMarkWithin(scan_)) ++scan_;
    word += text_[scan_];
  }
  if (scan_ < text_.size()) ++scan_;
  return word;
}

std::u16string TQXStringBuilder::GetSecondParam() {
  SkipBlanks();
  const size_t quotes = scan_;
  while (scan_ < text_.size() && text_[scan_] == u'"') ++scan_;
  const bool quoted = scan_ > quotes;
  const size_t start = scan_;
  while (scan_ < text_.size() && (quoted ? text_[scan_] != u'"' : !IsBlank(text_[scan_]))) ++scan_;
  const size_t end = scan_;
  while (quoted && scan_ < text_.size() && text_[scan_] == u'"') ++scan_;
  return text_.substr(start, end - start);
}

std::u16string TQXStringBuilder::GetRest() {
  SkipBlanks();
  return text_.substr(std::exchange(scan_, text_.size()));
}

std::optional<int32_t> TQXStringBuilder::GetInteger() const {
  size_t i = 0;
  while (i < text_.size() && IsBlank(text_[i])) ++i;
  const bool negative = i < text_.size() && text_[i] == u'-';
  if (negative) ++i;
  const size_t first = i;
  int64_t value = 0;
  for (; i < text_.size() && text_[i] >= u'0' && text_[i] <= u'9'; ++i)
    value = std::min<int64_t>(value * 10 + (text_[i] - u'0'), std::numeric_limits<int32_t>::max());
  if (i == first) return std::nullopt;
  return static_cast<int32_t>(negative ? -value : value);
}

std::u16string TQXStringBuilder::GetStringDequoted() const {
  std::u16string_view text = Trim(text_);
  const bool quoted = text.starts_with(u'"');
  while (text.starts_with(u'"')) text.remove_prefix(1);
  while (quoted && text.ends_with(u'"')) text.remove_suffix(1);
  return std::u16string(text);
}

bool TQXStringBuilder::InitCSS() {
  cssIndex_ = 0;
  return !text_.empty();
}

TQXStringBuilderCSSElement TQXStringBuilder::NextCSSType() {
  FCSSName.clear();
  FCSSString.clear();
  FStdString.clear();
  FCSSColor = 0;
  FCSSValue = 0;

  const std::u16string_view text = text_;
  // Up to a character or the end; the position moves there.
  auto takeUntil = [&](char16_t end) {
    const size_t start = cssIndex_;
    cssIndex_ = std::min(text.find(end, start), text.size());
    return text.substr(start, cssIndex_ - start);
  };
  auto skip = [&](auto test) {
    while (cssIndex_ < text.size() && test(text[cssIndex_])) ++cssIndex_;
  };

  skip([](char16_t c) { return IsBlank(c) || c == u';'; });
  const std::u16string_view name = takeUntil(u':');
  if (cssIndex_ == text.size()) return qxcssNone;
  FCSSName = LowBytes(name);
  ++cssIndex_;
  skip(IsBlank<char16_t>);
  if (cssIndex_ == text.size()) return qxcssNone;

  const char16_t first = text[cssIndex_];
  if (first == u'"' || first == u'\'') {
    ++cssIndex_;
    TakeText(takeUntil(first));
    cssIndex_ = std::min(cssIndex_ + 1, text.size());
    return QXCSSString;
  }
  if (text.substr(cssIndex_).starts_with(u"[[")) {
    TakeText(WithoutAddedBlanks(BracketValue()));
    return QXCSSString;
  }
  if (first == u'-' || (first >= u'0' && first <= u'9')) {
    FCSSValue = StrToIntDef(takeUntil(u';'), 0);
    return qxcssValue;
  }
  FCSSColor = QXStringToColor(takeUntil(u';'), kNoColour);
  return qxcssColor;
}

// What AppendNoBracket was given.
std::u16string TQXStringBuilder::WithoutAddedBlanks(std::u16string_view text) {
  std::u16string plain;
  char16_t previous = u'[';
  for (size_t i = 0; i < text.size(); ++i) {
    const size_t next = text[i] == u' ' ? std::min(text.find_first_not_of(u' ', i), text.size()) : i;
    const char16_t behind = next < text.size() ? text[next] : u']';
    const bool isAdded = next > i && behind == previous && (behind == u'[' || behind == u']');
    plain.append(text.substr(i + isAdded, next - i - isAdded));
    if (next == text.size()) break;
    plain += previous = text[i = next];
  }
  return plain;
}

void TQXStringBuilder::TakeText(std::u16string_view value) {
  FStdString = value;
  FCSSString = LowBytes(value);
}

// From "[[" to the "]]" that closes it. In an odd run of "]" the last two close, so a text may end with one.
std::u16string_view TQXStringBuilder::BracketValue() {
  const std::u16string_view text = text_;
  auto at = [&](size_t i) { return i < text.size() ? text[i] : u'\0'; };
  const size_t start = cssIndex_ + 2;
  int64_t depth = 1;
  size_t i = start;
  while (i < text.size()) {
    if (text[i] == u'[' && at(i + 1) == u'[') {
      ++depth;
      i += 2;
    } else if (text[i] == u']' && at(i + 1) == u']') {
      if (at(i + 2) == u']' && at(i + 3) != u']') ++i;
      if (--depth == 0) {
        cssIndex_ = i + 2;
        return text.substr(start, i - start);
      }
      i += 2;
    } else {
      ++i;
    }
  }
  cssIndex_ = text.size();
  return text.substr(start);
}

}  // namespace vexa
