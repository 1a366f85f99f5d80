// A mail message or web archive: a tree of parts, each of header lines, an empty line and a body.
//
//   Content-Type: multipart/mixed; boundary="b"      the body of a multipart part is its parts
//
//   --b
//   Content-Type: image/png
//   Content-Transfer-Encoding: base64
//
//   iVBORw0KGgo...
//   --b--
//
// Reading refuses nothing. Lines may end with LF alone, or all with CR. A message inside a message is a part
// that holds one more. Of related parts the one that the others belong to comes first.
#pragma once

#include <functional>
#include <list>
#include <string>
#include <string_view>
#include <vector>

#include "platform/runtime/dates.h"

namespace vexa {

// That of old programs, Uuencode, is only read.
enum class TransferEncoding { None, QuotedPrintable, Base64, Uuencode };

struct TMimePart {
  bool Is(std::string_view type, std::string_view subtype) const {
    return primary == type && secondary == subtype;
  }
  bool IsMultipart() const { return primary == "multipart"; }
  bool IsMessage() const { return Is("message", "rfc822") || Is("message", "global"); }

  std::string primary = "text", secondary = "plain";  // in lower case
  std::string charset = {};
  std::string disposition = {};  // "inline" or "attachment"
  std::u16string description = {}, fileName = {}, location = {};
  std::u16string contentID = {};  // without angle brackets
  TransferEncoding encoding = TransferEncoding::None;
  std::string data = {};       // decoded
  std::string_view lent = {};  // in place of data, for writing what the caller keeps
  std::list<TMimePart> subParts = {};
};

// What is empty is not written. An address is "a@b.org" or "Name <a@b.org>".
struct TMessHeader {
  std::u16string from, replyTo;
  std::vector<std::u16string> to, cc;
  std::u16string subject, organization, messageID, mailer;
  std::vector<std::u16string> customHeaders;  // "Name: value"
  DateTime date = 0;                          // local time; 0 for the time of writing
  int priority = 0;                           // from 1, the highest, to 5
};

struct TMimeMess {
  // Hands out the bytes in pieces. Throws an Error, before the first, for a line break in a value of the
  // header, which would start a line of its own.
  void EncodeMessage(const std::function<void(std::string_view)>& write) const;
  void DecodeMessage(std::string_view bytes);  // fills the parts, and of the header the mailer alone

  TMessHeader header;
  TMimePart messagePart;
  bool cutShort = false;  // it was read, and ends before its last boundary
};

}  // namespace vexa
