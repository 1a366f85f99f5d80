#include "platform/mime/encodings.h"

#include <algorithm>
#include <charconv>

#include "platform/mime/fields.h"
#include "platform/runtime/numbers.h"
#include "platform/text/ascii_runs.h"
#include "platform/text/base64.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

constexpr size_t kLongestBodyLine = 76;

}  // namespace

void EncodeQuotedPrintable(std::string_view bytes, const ByteSink& write) {
  std::string line;
  const auto endLine = [&](std::string_view sign) {
    write(line.append(sign));
    line.clear();
  };
  for (size_t i = 0; i < bytes.size(); ++i) {
    if (bytes.substr(i).starts_with("\r\n")) {
      endLine("\r\n");
      ++i;
      continue;
    }
    const auto byte = static_cast<uint8_t>(bytes[i]);
    const bool endsLine = i + 1 == bytes.size() || bytes[i + 1] == '\r';
    const bool plain = (byte > ' ' && byte <= '~' && byte != '=') || (byte == ' ' && !endsLine);
    if (line.size() + (plain ? 1 : 3) >= kLongestBodyLine) endLine("=\r\n");
    plain ? line += bytes[i] : line += '=' + IntToHex(byte, 2);
  }
  write(line);
}

void EncodeBase64Lines(std::string_view bytes, const ByteSink& write) {
  constexpr size_t kBytesOfLine = kLongestBodyLine / 4 * 3;
  for (size_t at = 0; at < bytes.size(); at += kBytesOfLine)
    write((at > 0 ? "\r\n" : "") + EncodeBase64(bytes.substr(at, kBytesOfLine)));
}

std::string DecodeQuotedPrintable(std::string_view text) {
  std::string bytes;
  for (size_t sign; (sign = text.find('=')) != text.npos;) {
    bytes += text.substr(0, sign);
    text.remove_prefix(sign + 1);
    uint8_t byte = 0;
    const size_t next = text.find_first_not_of(" \t\r");
    if (text.size() >= 2 && std::from_chars(text.data(), text.data() + 2, byte, 16).ptr == text.data() + 2) {
      bytes += static_cast<char>(byte);
      text.remove_prefix(2);
    } else if (next == text.npos || text[next] == '\n') {
      text.remove_prefix(next == text.npos ? text.size() : next + 1);
    } else {
      bytes += '=';
    }
  }
  return bytes.append(text);
}

// Each line tells how many bytes it has. All signs are a blank and six bits more; "`" stands for a blank,
// too.
std::string DecodeUuencode(std::string_view text) {
  constexpr uint32_t kSixBits = 0x3F;
  const auto valueOf = [](char sign) { return (static_cast<uint8_t>(sign) - uint32_t{' '}) & kSixBits; };
  std::string_view rest = text;
  while (!rest.empty() && !TakeMimeLine(rest).starts_with("begin ")) {
  }
  if (rest.empty()) return std::string(text);
  std::string bytes;
  while (!rest.empty()) {
    const std::string_view line = TakeMimeLine(rest);
    if (line == "end") break;
    if (line.empty()) continue;
    const size_t most = bytes.size() + valueOf(line[0]);
    uint32_t bits = 0;
    int count = 0;
    for (size_t at = 1; at < line.size() && bytes.size() < most; ++at) {
      bits = bits << 6 | valueOf(line[at]);
      count += 6;
      if (count < 8) continue;
      count -= 8;
      bytes += static_cast<char>(bits >> count);
    }
  }
  return bytes;
}

std::string JoinSoftLines(std::string_view text) {
  constexpr std::string_view kSignature = "-- ";
  std::string joined;
  size_t openQuote = text.npos;  // how deeply the line is quoted that goes on
  while (!text.empty()) {
    const std::string_view line = TakeMimeLine(text);
    const size_t quote = std::min(line.find_first_not_of('>'), line.size());
    std::string_view words = line.substr(quote);
    if (words.starts_with(' ')) words.remove_prefix(1);  // it stands before words that could be marks
    const bool isSignature = words == kSignature;
    if (quote == openQuote && !isSignature)
      joined.pop_back();
    else if (quote > 0)
      joined += line.substr(0, line.size() - words.size());
    const bool isSoft = words.ends_with(' ') && !isSignature;
    if (isSoft) words.remove_suffix(1);
    joined.append(words) += '\n';
    openQuote = isSoft ? quote : text.npos;
  }
  return joined;
}

std::string EncodeHeaderText(std::u16string_view text) {
  constexpr size_t kLongestPlainText = 900, kBytesOfWord = 39;
  const std::string bytes = ToUtf8(text);
  if (IsPrintableAscii(text) && bytes.size() <= kLongestPlainText) return bytes;
  std::string words;
  for (size_t at = 0, end; at < bytes.size(); at = end) {
    // A word holds whole characters.
    for (end = std::min(at + kBytesOfWord, bytes.size()); (bytes[end] & 0xC0) == 0x80;) --end;
    words += (at > 0 ? "\r\n =?UTF-8?B?" : "=?UTF-8?B?") + EncodeBase64(bytes.substr(at, end - at)) + "?=";
  }
  return words;
}

}  // namespace vexa
