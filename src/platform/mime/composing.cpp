// A message as bytes.
#include <algorithm>

#include "platform/files/random.h"
#include "platform/mime/encodings.h"
#include "platform/mime/message.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/text/ascii_runs.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

std::u16string_view OneLine(std::u16string_view value) {
  if (value.find_first_of(u"\r\n") != value.npos) throw Error("A header of a message holds a line break");
  return value;
}

void AddField(std::string& out, std::string_view name, std::string_view value) {
  if (!value.empty()) out.append(name).append(": ").append(value).append("\r\n");
}

// Only the name in front of an address may be encoded.
std::string EncodeAddress(std::u16string_view address) {
  const size_t bracket = OneLine(address).rfind(u'<');
  if (bracket == address.npos || IsPrintableAscii(address)) return ToUtf8(address);
  std::u16string_view name = Trim(address.substr(0, bracket));
  if (name.size() >= 2 && name.front() == u'"' && name.back() == u'"') name = name.substr(1, name.size() - 2);
  return EncodeHeaderText(name) + ' ' + ToUtf8(address.substr(bracket));
}

std::string EncodeAddresses(const std::vector<std::u16string>& addresses) {
  std::string list;
  for (const std::u16string& address : addresses)
    list += (list.empty() ? "" : ",\r\n ") + EncodeAddress(address);
  return list;
}

// Addresses and names of parts come from documents, and may hold anything.
std::string PercentEscaped(std::u16string_view text) {
  std::string escaped;
  for (char c : ToUtf8(text)) {
    const bool plain = c > ' ' && c <= '~' && c != '"' && c != '\\' && c != '<' && c != '>';
    escaped += plain ? std::string(1, c) : '%' + IntToHex(static_cast<uint8_t>(c), 2);
  }
  return escaped;
}

// Mail programs show a percent sign of a quoted name as it is.
std::string FileNameParameter(std::u16string_view name) {
  std::string quoted = ToUtf8(name), escaped;
  if (std::ranges::all_of(quoted, [](char c) { return c >= ' ' && c <= '~' && c != '"' && c != '\\'; }))
    return "filename=\"" + quoted + '"';
  for (char c : quoted) {
    const char folded = FoldAscii(c);
    const bool plain = (folded >= 'a' && folded <= 'z') || (c >= '0' && c <= '9') || c == '.' || c == '-';
    escaped += plain ? std::string(1, c) : '%' + IntToHex(static_cast<uint8_t>(c), 2);
  }
  return "filename*=UTF-8''" + escaped;
}

std::string DateText(DateTime local) {
  constexpr std::string_view kMonths = "JanFebMarAprMayJunJulAugSepOctNovDec";
  const DateFields at = SplitDate(ToUtc(local));
  const auto two = [](int number) { return (number < 10 ? "0" : "") + IntToStr(number); };
  return two(at.day) + ' ' + std::string(kMonths.substr((at.month - 1) * 3, 3)) + ' ' + IntToStr(at.year) +
         ' ' + two(at.hour) + ':' + two(at.minute) + ':' + two(at.second) + " +0000";
}

void AddHeader(std::string& out, const TMessHeader& header) {
  AddField(out, "MIME-Version", "1.0");  // first, because readers know a message by it
  AddField(out, "From", EncodeAddress(header.from));
  AddField(out, "Reply-To", EncodeAddress(header.replyTo));
  AddField(out, "To", EncodeAddresses(header.to));
  AddField(out, "Cc", EncodeAddresses(header.cc));
  AddField(out, "Subject", EncodeHeaderText(OneLine(header.subject)));
  AddField(out, "Organization", EncodeHeaderText(OneLine(header.organization)));
  AddField(out, "Date", DateText(header.date != 0 ? header.date : Now()));
  const std::string id = ToUtf8(OneLine(header.messageID));
  AddField(out, "Message-ID", id.empty() || id[0] == '<' ? id : '<' + id + '>');
  if (header.priority > 0) AddField(out, "X-Priority", IntToStr(header.priority));
  AddField(out, "X-Mailer", EncodeHeaderText(OneLine(header.mailer)));
  for (const std::u16string& line : header.customHeaders) {
    const auto field = SplitNameValue(OneLine(line), u':');
    AddField(out, ToUtf8(Trim(field.name)), EncodeHeaderText(Trim(field.value)));
  }
}

void WritePart(const ByteSink& write, const TMimePart& part) {
  // Neither encoding ever writes "=_".
  const std::string boundary = part.IsMultipart() ? "=_" + GuidToString(CreateGuid()).substr(1, 36) : "";
  std::string out, type = part.primary + '/' + part.secondary;
  if (!part.charset.empty()) type += "; charset=" + part.charset;
  if (part.IsMultipart()) type += ";\r\n boundary=\"" + boundary + '"';
  AddField(out, "Content-Type", type);
  if (part.encoding != TransferEncoding::None)
    AddField(out, "Content-Transfer-Encoding",
             part.encoding == TransferEncoding::Base64 ? "base64" : "quoted-printable");
  const bool named = !part.disposition.empty() && !part.fileName.empty();
  AddField(out, "Content-Disposition",
           part.disposition + (named ? ";\r\n " + FileNameParameter(part.fileName) : ""));
  AddField(out, "Content-Description", EncodeHeaderText(part.description));
  if (!part.contentID.empty()) AddField(out, "Content-ID", '<' + PercentEscaped(part.contentID) + '>');
  AddField(out, "Content-Location", PercentEscaped(part.location));
  write(out += "\r\n");

  for (const TMimePart& sub : part.subParts) {
    write("--" + boundary + "\r\n");
    WritePart(write, sub);
  }
  const std::string_view bytes = part.lent.empty() ? part.data : part.lent;
  if (part.IsMultipart())
    write("--" + boundary + "--");
  else if (part.encoding == TransferEncoding::Base64)
    EncodeBase64Lines(bytes, write);
  else if (part.encoding == TransferEncoding::None)
    write(bytes);
  else
    EncodeQuotedPrintable(bytes, write);
  write("\r\n");
}

}  // namespace

void TMimeMess::EncodeMessage(const ByteSink& write) const {
  std::string lines;
  AddHeader(lines, header);
  write(lines);
  WritePart(write, messagePart);
}

}  // namespace vexa
