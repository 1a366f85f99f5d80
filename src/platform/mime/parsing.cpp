// Bytes as a message.
#include <algorithm>

#include "platform/mime/encodings.h"
#include "platform/mime/fields.h"
#include "platform/mime/message.h"
#include "platform/runtime/blanks.h"
#include "platform/text/base64.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

constexpr int kDeepestPart = 20;  // what lies deeper is not taken apart

std::string FirstWord(std::string_view value) {
  return FoldAscii(value.substr(0, value.find_first_of("; \t(")));
}

// From: text/plain; name=value; name="value"
std::string_view Parameter(std::string_view rest, std::string_view name) {
  for (size_t sign; (sign = rest.find('=')) != rest.npos;) {
    std::string_view key = Trim(rest.substr(0, sign));
    key.remove_prefix(key.find_last_of("; \t") + 1);
    rest.remove_prefix(std::min(rest.find_first_not_of(" \t", sign + 1), rest.size()));
    const bool quoted = rest.starts_with('"');
    const std::string_view value = rest.substr(quoted, rest.find(quoted ? '"' : ';', quoted) - quoted);
    if (SameText(key, name)) return Trim(value);
    rest.remove_prefix(value.size() + quoted);
  }
  return {};
}

// A missing last boundary is the end of the text, and cuts the message short.
std::vector<std::string_view> SplitAtBoundary(std::string_view rest, std::string_view boundary,
                                              bool& cutShort) {
  std::vector<std::string_view> parts;
  const char* start = nullptr;
  while (!rest.empty()) {
    const char* lineStart = rest.data();
    const std::string_view line = TakeMimeLine(rest);
    if (!line.starts_with("--") || !line.substr(2).starts_with(boundary)) continue;
    const std::string_view tail = Trim(line.substr(2 + boundary.size()));
    const bool isDamagedEnd = tail == "-" && rest.find(boundary) == rest.npos;
    if (!tail.empty() && tail != "--" && !isDamagedEnd) continue;
    if (start) {
      // The line end before a boundary belongs to it.
      std::string_view part(start, lineStart);
      for (char end : {'\n', '\r'})
        if (part.ends_with(end)) part.remove_suffix(1);
      parts.push_back(part);
    }
    if (!tail.empty()) return parts;
    start = rest.data();
  }
  if (start) parts.emplace_back(start, rest.data());
  cutShort |= start != nullptr;
  return parts;
}

void ReadNames(const MimeFields& fields, TMimePart& part) {
  const std::string_view type = fields["Content-Type"], disposition = fields["Content-Disposition"];
  const std::string mediaType = FirstWord(type);
  if (const auto halves = SplitNameValue(std::string_view(mediaType), '/'); halves.hasValue) {
    part.primary = halves.name;
    part.secondary = halves.value;
  }
  part.charset = Parameter(type, "charset");
  part.disposition = FirstWord(disposition);
  part.fileName = FromUtf8(Parameter(disposition, "filename"));
  if (part.fileName.empty()) part.fileName = FromUtf8(Parameter(type, "name"));
  part.description = FromUtf8(fields["Content-Description"]);
  part.location = FromUtf8(fields["Content-Location"]);
  std::string_view id = fields["Content-ID"];
  if (id.starts_with('<') && id.ends_with('>')) id = id.substr(1, id.size() - 2);
  part.contentID = FromUtf8(id);
}

TMimePart ReadPart(std::string_view rest, int depth, bool& cutShort) {
  const MimeFields fields(rest);
  TMimePart part;
  ReadNames(fields, part);
  if (part.IsMultipart() && depth < kDeepestPart) {
    const std::string_view boundary = Parameter(fields["Content-Type"], "boundary");
    for (std::string_view sub : SplitAtBoundary(rest, boundary, cutShort))
      if (!sub.empty()) part.subParts.push_back(ReadPart(sub, depth + 1, cutShort));
    if (!part.subParts.empty()) return part;
    // It names a boundary that never comes.
    part.primary = "text";
    part.secondary = "plain";
  }
  const std::string encoding = FirstWord(fields["Content-Transfer-Encoding"]);
  const bool isEncoded = encoding == "base64" || encoding == "quoted-printable";
  if (part.Is("message", "rfc822") && !isEncoded && depth < kDeepestPart) {
    part.subParts.push_back(ReadPart(rest, depth + 1, cutShort));
    return part;
  }
  if (encoding == "base64") part.encoding = TransferEncoding::Base64;
  if (encoding == "quoted-printable") part.encoding = TransferEncoding::QuotedPrintable;
  part.data = part.encoding == TransferEncoding::Base64            ? DecodeBase64(rest)
              : part.encoding == TransferEncoding::QuotedPrintable ? DecodeQuotedPrintable(rest)
                                                                   : std::string(rest);
  return part;
}

}  // namespace

void TMimeMess::DecodeMessage(std::string_view bytes) {
  if (bytes.starts_with("\xEF\xBB\xBF")) bytes.remove_prefix(3);
  cutShort = false;
  std::string_view rest = bytes;
  header.mailer = FromUtf8(MimeFields(rest)["X-Mailer"]);
  messagePart = ReadPart(bytes, 0, cutShort);
}

}  // namespace vexa
