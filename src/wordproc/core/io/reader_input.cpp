// The input of a reader, and the small pieces that all formats read the same way.
#include <algorithm>

#include "platform/text/base64.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/hex_data.h"
#include "wordproc/core/io/reader.h"

namespace vexa {
namespace {

int HexValueOf(int c) {
  return c < 0 ? -1 : QXHexDigit(static_cast<char16_t>(c));
}

}  // namespace

void TQXCustomTextReader::SetInputStream(TStream& stream) {
  stream_ = &stream;
  beginPosition_ = stream.Position();
  const std::string_view bytes = RestOfStream(stream, input_);
  begin_ = next_ = bytes.data();
  end_ = begin_ + bytes.size();
  readPastEnd_ = 0;
  endOfReplaced_.reset();
}

void TQXCustomTextReader::SyncStreamPosition() {
  if (stream_) stream_->SetPosition(endOfReplaced_.value_or(GetReadPosition()));
}

void TQXCustomTextReader::ReadInstead(std::string bytes) {
  if (!endOfReplaced_) endOfReplaced_ = beginPosition_ + InputSize();
  input_ = std::move(bytes);
  begin_ = next_ = input_.data();
  end_ = begin_ + input_.size();
}

void TQXCustomTextReader::TakeUtf16AsUtf8() {
  std::string utf8;
  if (WithoutMark(Rest(), utf8).data() == utf8.data()) ReadInstead("\xEF\xBB\xBF" + utf8);
}

int TQXCustomTextReader::ReadWordLE() {
  const int low = ReadByte(), high = ReadByte();
  return high < 0 ? -1 : high << 8 | low;
}

int TQXCustomTextReader::ReadWordBE() {
  const int high = ReadByte(), low = ReadByte();
  return low < 0 ? -1 : high << 8 | low;
}

void TQXCustomTextReader::UnreadChars(int count) {
  if (count < 1) return;
  const int64_t bytes = opt.unicode ? int64_t{count} * 2 : count;
  const int64_t missing = std::min(bytes, readPastEnd_);
  readPastEnd_ -= missing;
  next_ -= std::min(bytes - missing, next_ - begin_);
}

bool TQXCustomTextReader::SkipUTF8BOM() {
  constexpr std::string_view kMark = "\xEF\xBB\xBF";
  if (opt.unicode || !Rest().starts_with(kMark)) return false;
  SkipBytes(kMark.size());
  return true;
}

int TQXCustomTextReader::ReadInteger() {
  constexpr int kDigitsThatCount = 9;
  bool negative = false;
  int c = ReadChar();
  for (; c == '-'; c = ReadChar()) negative = !negative;
  int value = 0;
  for (int digits = 0; c >= '0' && c <= '9'; c = ReadChar()) {
    if (digits == kDigitsThatCount) continue;
    value = value * 10 + (c - '0');
    ++digits;
  }
  UnreadChars(1);
  return negative ? -value : value;
}

std::u16string TQXCustomTextReader::ReadStringUntil(char16_t stop) {
  std::u16string text;
  for (int c = ReadChar(); c != stop; c = ReadChar()) {
    if (c < 1 || c == '\n' || c == '\r') {
      UnreadChars(static_cast<int>(text.size()) + 1);
      return {};
    }
    text += static_cast<char16_t>(c);
  }
  return text;
}

bool TQXCustomTextReader::LookAheadContains(std::u16string_view text, int count) {
  std::u16string ahead;
  for (int c = 1; c > 0 && static_cast<int>(ahead.size()) <= count;) {
    c = ReadChar();
    ahead += static_cast<char16_t>(c);
  }
  UnreadChars(static_cast<int>(ahead.size()));
  return FoldAscii(ahead).find(FoldAscii(text)) != std::u16string::npos;
}

std::optional<uint8_t> TQXCustomTextReader::ReadHexByte() {
  const int high = HexValueOf(ReadChar()), low = HexValueOf(ReadChar());
  if (high >= 0 && low >= 0) return static_cast<uint8_t>(high << 4 | low);
  UnreadChars(2);
  return std::nullopt;
}

bool TQXCustomTextReader::ReadData(std::string& destination, int64_t count, bool asHex) {
  if (!asHex && !opt.unicode) {
    const std::string_view bytes = Rest().substr(0, std::max<int64_t>(count, 0));
    destination += bytes;
    SkipBytes(bytes.size());
    return true;
  }
  int high = -1;
  for (; count > 0; --count) {
    const int c = ReadChar();
    if (const int digit = HexValueOf(c); asHex && digit >= 0) {
      if (high >= 0) destination += static_cast<char>(high << 4 | digit);
      high = high < 0 ? digit : -1;
    } else if (!asHex && c >= 0) {
      destination += static_cast<char>(c);
    } else if (c != '\r' && c != '\n' && c != '\t' && c != ' ') {
      UnreadChars(1);
      break;
    }
  }
  return !asHex || !destination.empty();
}

bool TQXCustomTextReader::ReadDataToStream(TStream& destination, int64_t count, bool asHex) {
  std::string bytes;
  ReadData(bytes, count, asHex);
  destination.WriteText(bytes);
  return !asHex || destination.Size() > 0;
}

int TQXCustomTextReader::ReadBase64ToStream(TStream& destination) {
  const auto blank = [](int c) { return c >= 0 && c <= ' '; };
  int c = ReadChar();
  while (blank(c) || c == '<' || c == '!' || c == '-') c = ReadChar();
  std::string text;
  for (; blank(c) || IsBase64Letter(c) || c == '='; c = ReadChar()) text += static_cast<char>(c);
  while (blank(c) || c == '>' || c == '-') c = ReadChar();
  UnreadChars(1);

  const std::string bytes = DecodeBase64(text);
  destination.WriteText(bytes);
  return static_cast<int>(bytes.size());
}

}  // namespace vexa
