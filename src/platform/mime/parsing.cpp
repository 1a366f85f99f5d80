// Bytes as a message.
#include <algorithm>

#include "platform/mime/encodings.h"
#include "platform/mime/fields.h"
#include "platform/mime/message.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/limits.h"
#include "platform/runtime/numbers.h"
#include "platform/text/base64.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

// Cuts at the first semicolon, blank or opening parenthesis, so "Text/Plain; charset=x" gives
// "text/plain". A value with none of these is kept to its end.
std::string FirstWord(std::string_view value) {
  return FoldAscii(value.substr(0, value.find_first_of("; \t(")));
}

// From: text/plain; name=value; name="value"
std::string_view ParameterAsNamed(std::string_view rest, std::string_view name) {
  // Goes from one equals sign to the next. In "text/plain; name=value" the text before the sign is
  // "text/plain; name", and the key is what follows its last separator.
  for (size_t sign; (sign = rest.find('=')) != rest.npos;) {
    std::string_view key = Trim(rest.substr(0, sign));
    key.remove_prefix(key.find_last_of("; \t") + 1);
    // With nothing but blanks behind the sign the search finds no place; the limit then leaves an
    // empty rest instead of cutting beyond the end.
    rest.remove_prefix(std::min(rest.find_first_not_of(" \t", sign + 1), rest.size()));
    const bool quoted = rest.starts_with('"');
    // The flag counts as 0 or 1 here, to step over the opening quote. Within quotes a semicolon
    // belongs to the value, and without a closing mark the value runs to the end.
    const std::string_view value = rest.substr(quoted, rest.find(quoted ? '"' : ';', quoted) - quoted);
    if (SameText(key, name)) return Trim(value);
    // A closing quote stays at the front of the rest; the cut after the last separator takes it
    // off the next key.
    rest.remove_prefix(value.size() + quoted);
  }
  return {};
}

// Long values may come in pieces: name*0="val"; name*1="ue"
std::string Parameter(std::string_view field, std::string_view name) {
  constexpr int kMostPieces = 100;
  std::string value(ParameterAsNamed(field, name));
  if (!value.empty()) return value;
  // Pieces count from 0, and the first absent or empty one ends the value.
  for (int i = 0; i < kMostPieces; ++i) {
    const std::string_view piece = ParameterAsNamed(field, std::string(name) + '*' + IntToStr(i));
    if (piece.empty()) break;
    value += piece;
  }
  return value;
}

// A missing last boundary is the end of the text, and cuts the message short.
std::vector<std::string_view> SplitAtBoundary(std::string_view rest, std::string_view boundary,
                                              bool& cutShort) {
  std::vector<std::string_view> parts;
  // Null until the first boundary line, so the text before that becomes no part.
  const char* start = nullptr;
  while (!rest.empty()) {
    const char* lineStart = rest.data();
    const std::string_view line = TakeMimeLine(rest);
    if (!line.starts_with("--") || !line.substr(2).starts_with(boundary)) continue;
    // With the boundary "b" the line "--b1" leaves "1" and is passed over, which keeps apart
    // boundaries that begin alike. A lone "-" ends the parts only if the boundary does not come
    // again.
    const std::string_view tail = Trim(line.substr(2 + boundary.size()));
    const bool isDamagedEnd = tail == "-" && rest.find(boundary) == rest.npos;
    if (!tail.empty() && tail != "--" && !isDamagedEnd) continue;
    if (start) {
      // The line end before a boundary belongs to it.
      std::string_view part(start, lineStart);
      // The line feed goes first, then the carriage return: one line end at most, so an empty line
      // before it stays in the part.
      for (char end : {'\n', '\r'})
        if (part.ends_with(end)) part.remove_suffix(1);
      parts.push_back(part);
    }
    if (!tail.empty()) return parts;
    start = rest.data();
  }
  if (start) parts.emplace_back(start, rest.data());
  // Set but not cleared here, so that a whole part read later does not hide a cut one read before.
  // Without a single boundary it stays as it was, and the result is empty.
  cutShort |= start != nullptr;
  return parts;
}

std::string_view WithoutBrackets(std::string_view id) {
  return id.starts_with('<') && id.ends_with('>') ? id.substr(1, id.size() - 2) : id;
}

void ReadNames(const MimeFields& fields, TMimePart& part) {
  const std::string_view type = fields["Content-Type"], disposition = fields["Content-Disposition"];
  const std::string mediaType = FirstWord(type);
  // Without a slash the part keeps its default, text/plain.
  if (const auto halves = SplitNameValue(std::string_view(mediaType), '/'); halves.hasValue) {
    part.primary = halves.name;
    part.secondary = halves.value;
  }
  part.charset = Parameter(type, "charset");
  if (part.charset.empty()) {  // or charset*=utf-8''koi8-r
    const std::string extended = Parameter(type, "charset*");
    // In "utf-8''koi8-r" the last quote is at 6, so the name starts at 7. Without a quote the sum
    // wraps to 0 and the whole value is taken.
    part.charset = extended.substr(extended.rfind('\'') + 1);
  }
  part.disposition = FirstWord(disposition);
  part.fileName = FromUtf8(Parameter(disposition, "filename"));
  if (part.fileName.empty()) part.fileName = FromUtf8(Parameter(type, "name"));
  part.description = FromUtf8(fields["Content-Description"]);
  part.location = FromUtf8(fields["Content-Location"]);
  part.contentID = FromUtf8(WithoutBrackets(fields["Content-ID"]));
}

// Mailing lists put their footer behind a text, whatever its encoding is.
std::string DecodeBase64Text(std::string_view text) {
  bool afterEmptyLine = false;
  // The second view trails the first by one line, so in the body it starts at the line under test.
  for (std::string_view rest = text, before = rest; !rest.empty(); before = rest) {
    const std::string_view line = Trim(TakeMimeLine(rest));
    const auto isEncoded = [](char c) { return c == '=' || IsBase64Letter(c); };
    // Only a line directly after an empty one is tested. One with blanks between its words, for
    // example, ends the encoded text, and everything from it on is appended as it came.
    if (afterEmptyLine && !std::ranges::all_of(line, isEncoded))
      return DecodeBase64(text.substr(0, before.data() - text.data())).append("\n\n").append(before);
    afterEmptyLine = line.empty();
  }
  return DecodeBase64(text);
}

std::string Decoded(const TMimePart& part, std::string_view text) {
  switch (part.encoding) {
    case TransferEncoding::Base64:
      return part.primary == "text" ? DecodeBase64Text(text) : DecodeBase64(text);
    case TransferEncoding::QuotedPrintable: return DecodeQuotedPrintable(text);
    case TransferEncoding::Uuencode: return DecodeUuencode(text);
    case TransferEncoding::None: break;
  }
  return std::string(text);
}

TransferEncoding EncodingOf(const MimeFields& fields) {
  const std::string encoding = FirstWord(fields["Content-Transfer-Encoding"]);
  // The names are in lower case by now. Others, such as 7bit or 8bit, mean that the bytes are
  // taken as they are.
  return encoding == "base64"             ? TransferEncoding::Base64
         : encoding == "quoted-printable" ? TransferEncoding::QuotedPrintable
         : encoding == "x-uuencode" || encoding == "x-uue" || encoding == "uuencode"
             ? TransferEncoding::Uuencode
             : TransferEncoding::None;
}

bool HasSoftLines(const TMimePart& part, std::string_view type) {
  return part.Is("text", "plain") && SameText(Parameter(type, "format"), "flowed") &&
         SameText(Parameter(type, "delsp"), "yes");
}

// The parts of a digest are messages, and need not say so. One that is not encoded is shown with its header.
bool IsMessageOfDigest(const MimeFields& fields, std::string_view rest) {
  // The view is a copy: reading the fields moves it behind the header, while the caller's stays at
  // the start of the body, which is still to be read.
  return fields["Content-Type"].empty() && EncodingOf(MimeFields(rest)) != TransferEncoding::None;
}

// Reading the fields moves the view on to the body. A multipart body is split and each piece read
// by a further call, a message is read as one part inside this one, and the rest is decoded into
// data. The depth grows with each call and bounds the nesting.
TMimePart ReadPart(std::string_view rest, int depth, bool& cutShort, bool isOfDigest = false) {
  const MimeFields fields(rest);
  TMimePart part;
  ReadNames(fields, part);
  if (isOfDigest && IsMessageOfDigest(fields, rest)) {
    part.primary = "message";
    part.secondary = "rfc822";
  }
  if (part.IsMultipart()) {
    const std::string_view type = fields["Content-Type"];
    const std::string boundary = Parameter(type, "boundary");
    if (depth < kMaxMailParts)
      for (std::string_view sub : SplitAtBoundary(rest, boundary, cutShort))
        if (!sub.empty())
          part.subParts.push_back(ReadPart(sub, depth + 1, cutShort, part.secondary == "digest"));
    if (!part.subParts.empty()) {
      const std::u16string start = FromUtf8(WithoutBrackets(Parameter(type, "start")));
      // The node is moved, not copied, and the others keep their order. An empty start must not
      // count, as it would match the first part without a Content-ID.
      if (const auto root = std::ranges::find(part.subParts, start, &TMimePart::contentID);
          !start.empty() && root != part.subParts.end())
        part.subParts.splice(part.subParts.begin(), part.subParts, root);
      return part;
    }
    // It names a boundary that never comes.
    part.primary = "text";
    part.secondary = "plain";
  }
  part.encoding = EncodingOf(fields);
  if (part.IsMessage() && depth < kMaxMailParts) {
    if (part.encoding == TransferEncoding::None) {
      // The inner message lies in the same bytes, so where it is cut short the outer one is too.
      part.subParts.push_back(ReadPart(rest, depth + 1, cutShort));
    } else {
      bool arrivedSo = false;  // the message around it is whole
      // The decoded text lives only until this call is over; the parts keep copies, not views into
      // it.
      part.subParts.push_back(ReadPart(Decoded(part, rest), depth + 1, arrivedSo));
    }
    return part;
  }
  // Too deep to be opened, so its header and body are kept together as text.
  if (part.IsMessage()) part.primary = "text";
  part.data = Decoded(part, rest);
  if (HasSoftLines(part, fields["Content-Type"])) part.data = JoinSoftLines(part.data);
  return part;
}

}  // namespace

void TMimeMess::DecodeMessage(std::string_view bytes) {
  if (bytes.starts_with("\xEF\xBB\xBF")) bytes.remove_prefix(3);
  // Must be cleared before reading, which only ever sets it.
  cutShort = false;
  // Has to outlive the reading of the parts, since the bytes may lie in it from here on.
  std::string storage;
  bytes = WithLineFeeds(bytes, storage);
  // A second view, because reading the fields moves it; the parts need the header again from its
  // start.
  std::string_view rest = bytes;
  header.mailer = FromUtf8(MimeFields(rest)["X-Mailer"]);
  messagePart = ReadPart(bytes, 0, cutShort);
}

}  // namespace vexa
