// The output of a writer: its buffer, and characters, numbers and data as bytes.
#include <algorithm>
#include <charconv>
#include <cstring>
#include <utility>

#include "platform/runtime/numbers.h"
#include "platform/runtime/reason.h"
#include "platform/text/base64.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/characters.h"
#include "wordproc/core/io/number_format.h"
#include "wordproc/core/io/writer.h"

namespace vexa {
namespace {

constexpr char32_t kReplacementCharacter = 0xFFFD;

// Text that was read in code page 1252 holds that page's codes from 128 on.
char32_t TrueCharacter(char32_t c) {
  // Codes outside 128 to 255, surrogates included, pass unchanged. In that code page 128 is the
  // euro sign, U+20AC.
  return c >= 128 && c <= 255 ? QXAnsiCharacter(static_cast<uint8_t>(c)) : c;
}

const char* MarkupEscape(char32_t c) {
  return c == '<' ? "&lt;" : c == '>' ? "&gt;" : c == '&' ? "&amp;" : nullptr;
}

}  // namespace

// Nothing is written behind a gap, so that a damaged file never looks whole.
bool TQXCustomTextWriter::HandOver(std::string_view bytes) {
  // Once refused_ is set, no later bytes reach the stream until CloseOutStream clears it. Empty
  // input only reports that state.
  if (refused_ || bytes.empty()) return !refused_;
  try {
    if (!out_) throw StreamError("Stream write error");
    out_->WriteText(bytes);
  } catch (const StreamError& error) {
    Problems().Add(FromUtf8(ReasonOf(error)));
    refused_ = error_ = true;
  }
  return !refused_;
}

bool TQXCustomTextWriter::WriteBufferFlush() {
  // The view takes the old length while used_ becomes 0, so the buffer has room again even if the
  // stream refuses the bytes.
  return HandOver({buffer_, std::exchange(used_, 0)});
}

bool TQXCustomTextWriter::CloseOutStream() {
  WriteBufferFlush();
  // A file gathers bytes of its own, and only the system knows whether they fit on the disk.
  try {
    if (auto* file = dynamic_cast<TFileStream*>(out_)) file->Flush();
  } catch (const StreamError& error) {
    Problems().Add(FromUtf8(ReasonOf(error)));
    refused_ = error_ = true;
  }
  out_ = nullptr;
  // Clearing refused_ lets the next stream start afresh, while error_ keeps the failure.
  return !std::exchange(refused_, false);
}

int64_t TQXCustomTextWriter::GetWritePosition() {
  // Buffered bytes count too: with the stream at 100 and 20 bytes waiting, the answer must be 120.
  WriteBufferFlush();
  return out_ ? out_->Position() : 0;
}

void TQXCustomTextWriter::SetWritePosition(int64_t position) {
  used_ = 0;
  if (out_) out_->SetPosition(position);
}

bool TQXCustomTextWriter::WriteBuffer(std::string_view bytes, bool asHex) {
  if (asHex) return WriteHexEncoded(bytes);
  // Under a lock the bytes are dropped and yet count as written, so that callers go on.
  if (lockWriting_ > 0 || bytes.empty()) return true;
  if (bytes.size() > kBufferSize - used_) {
    // What waits in the buffer has to go out before a large block that bypasses it, or the order
    // would be lost. After this, a block of up to half the buffer surely fits.
    WriteBufferFlush();
    if (bytes.size() > kBufferSize / 2) return HandOver(bytes);
  }
  std::memcpy(buffer_ + used_, bytes.data(), bytes.size());
  used_ += bytes.size();
  return !refused_;
}

bool TQXCustomTextWriter::WriteStream(const TMemoryStream& data, bool asHex, size_t offset) {
  return WriteBuffer(data.Bytes().substr(std::min(offset, data.Bytes().size())), asHex);
}

bool TQXCustomTextWriter::WriteHexEncoded(std::string_view bytes) {
  constexpr std::string_view kDigits = "0123456789abcdef";
  if (lockWriting_ > 0) return true;
  for (char c : bytes) {
    // One byte takes two places. The digits go into the buffer without WriteBuffer, so this method
    // checks the lock and the room itself.
    if (kBufferSize - used_ < 2 && !WriteBufferFlush()) break;
    // Without the cast a byte from 128 on could give a negative index. 0xAF becomes "af".
    buffer_[used_++] = kDigits[static_cast<uint8_t>(c) >> 4];
    buffer_[used_++] = kDigits[c & 15];
  }
  return !refused_;
}

bool TQXCustomTextWriter::WriteBase64Encoded(std::string_view bytes) {
  // 90 is a multiple of three, so a full line has 120 characters and no padding. 200 bytes give
  // two such lines and then 28 characters without a line break.
  constexpr size_t kBytesALine = 90;
  if (opt.unicode) return WriteString(EncodeBase64(bytes));
  for (; bytes.size() >= kBytesALine; bytes.remove_prefix(kBytesALine))
    if (!WriteBuffer(EncodeBase64(bytes.substr(0, kBytesALine)) + "\r\n")) return false;
  return WriteBuffer(EncodeBase64(bytes));
}

bool TQXCustomTextWriter::WriteWideChar(char16_t c) {
  const char32_t unit = TrueCharacter(c);
  const char low = static_cast<char>(unit), high = static_cast<char>(unit >> 8);
  // U+20AC goes out as 20 AC with the high byte first, otherwise as AC 20.
  const char bytes[] = {highByteFirst_ ? high : low, highByteFirst_ ? low : high};
  return WriteBuffer({bytes, 2});
}

bool TQXCustomTextWriter::WriteString(std::string_view bytes) {
  if (!opt.unicode) return WriteBuffer(bytes);
  // Without the cast a negative char would widen to a wrong unit, 0xE9 to 0xFFE9.
  return std::ranges::all_of(bytes, [this](char c) { return WriteWideChar(static_cast<uint8_t>(c)); });
}

bool TQXCustomTextWriter::WriteString(std::u16string_view text) {
  if (!opt.unicode) return WriteBuffer(ToSystem(text));
  return std::ranges::all_of(text, [this](char16_t c) { return WriteWideChar(c); });
}

bool TQXCustomTextWriter::WriteStringAndValue(std::string_view word, int64_t value) {
  needSpace_ = true;
  return WriteString(word) && WriteInteger(value);
}

bool TQXCustomTextWriter::WriteInteger(int64_t value) {
  char digits[24];
  // to_chars sets no terminating zero, so the text ends at ptr. The longest value has 20
  // characters, so 24 places are enough.
  return WriteString(std::string_view(digits, std::to_chars(digits, std::end(digits), value).ptr));
}

bool TQXCustomTextWriter::WriteFloat(double value) {
  return WriteString(QXFloatToStr(value));
}

// Nothing while the second half of a pair is awaited. A first half that stays alone is left out.
std::optional<char32_t> TQXCustomTextWriter::JoinHalves(char16_t c) {
  // Each call replaces the remembered half, so it can pair only with the very next character. D83D
  // and then DE00 give nothing at first and then U+1F600.
  const char16_t first = std::exchange(firstHalf_, IsHighSurrogate(c) ? c : u'\0');
  if (IsHighSurrogate(c)) return std::nullopt;
  if (!IsLowSurrogate(c)) return c;
  return first != 0 ? QXSurrogatesToCodePoint(first, c) : kReplacementCharacter;
}

bool TQXCustomTextWriter::WriteChar(char16_t c) {
  if (opt.unicode) return WriteWideChar(c);
  const bool western = !opt.utf8 && (opt.codePage == 1252 || opt.codePage < 0);
  const std::optional<char32_t> code = JoinHalves(c);
  if (!code) return !refused_;
  // For code page 1252 a unit below 256 already is the byte to write. For other code pages it
  // first has to become its true character.
  if (c < 128 || (c < 256 && western)) return WriteString(static_cast<char>(c));
  const int codePage = opt.utf8 ? kUtf8CodePage : western ? 1252 : opt.codePage;
  const std::string bytes = EncodeText(QXCodePointToString(TrueCharacter(*code)), codePage);
  return WriteBuffer(bytes.empty() ? "?" : bytes);
}

bool TQXCustomTextWriter::WriteNumberEntity(char32_t codePoint) {
  return WriteString("&#") && WriteInteger(codePoint) && WriteString(';');
}

bool TQXCustomTextWriter::WriteHTMLChar(char16_t c) {
  if (opt.unicode) return MarkupEscape(c) ? WriteString(MarkupEscape(c)) : WriteWideChar(c);
  const std::optional<char32_t> code = JoinHalves(c);
  if (!code) return !refused_;
  if (c < 128) return WriteHTMLChar(static_cast<char>(c));
  if (opt.utf8) return WriteBuffer(ToUtf8(QXCodePointToString(TrueCharacter(*code))));
  if (c == u'\u00A3') return WriteString("&pound;");
  if (c == u'\u00A0') return WriteString("&nbsp;");
  // A pair arrives here joined, so U+1F600 becomes the one entity &#128512; and not two halves.
  return WriteNumberEntity(TrueCharacter(*code));
}

bool TQXCustomTextWriter::WriteHTMLChar(char c) {
  const auto code = static_cast<uint8_t>(c);
  if (const char* escape = MarkupEscape(code)) return WriteString(escape);
  if (code == 0xA0) return WriteString("&nbsp;");
  if (!opt.unicode && (code < ' ' || c == '"' || c == '\'')) return WriteNumberEntity(code);
  return WriteString(c);
}

bool TQXCustomTextWriter::WriteHTMLString(std::u16string_view text) {
  return std::ranges::all_of(
      text, [this](char16_t c) { return c == u'%' ? WriteNumberEntity(c) : WriteHTMLChar(c); });
}

bool TQXCustomTextWriter::WriteHTMLStringW(std::u16string_view text) {
  for (size_t i = 0; i < text.size();) {
    // NextCodePoint moves i on, past both halves of a pair, so the loop has no step of its own.
    // Everything from 128 on becomes a number, which keeps the output in ASCII.
    const char32_t c = NextCodePoint(text, i);
    const bool plain = c < 128 && c != '%' && c != '&';
    if (!(plain ? WriteString(static_cast<char>(c)) : WriteNumberEntity(c))) return false;
  }
  return true;
}

// Answers how many tags are open afterwards. With two open, a third gives 3, and CloseXMLTags(2)
// closes just that one. Under a lock nothing is opened and the count stays.
int TQXCustomTextWriter::WriteXMLTag(std::string_view name, const TStringList* params) {
  if (lockWriting_ == 0) {
    WriteString('<');
    WriteString(name);
    for (int i = 0; params && i < params->Count(); ++i) WriteString(u' ' + params->Line(i));
    WriteString('>');
    openXmlTags_.emplace_back(name);
  }
  return static_cast<int>(openXmlTags_.size());
}

int TQXCustomTextWriter::CloseXMLTags(int depth) {
  while (lockWriting_ == 0 && std::ssize(openXmlTags_) > std::max(depth, 0)) {
    // The innermost tag goes first, and it leaves the list only once its end is written.
    if (!WriteString("</" + openXmlTags_.back() + ">")) break;
    openXmlTags_.pop_back();
  }
  return static_cast<int>(openXmlTags_.size());
}

}  // namespace vexa
