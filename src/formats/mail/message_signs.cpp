// How a message is known from a text that only speaks of its fields, such as a log, a chat or a web page.
#include <algorithm>
#include <iterator>

#include "formats/mail/mail.h"
#include "platform/mime/fields.h"
#include "platform/runtime/blanks.h"
#include "platform/text/unicode.h"
#include "wordproc/core/io/registry.h"

namespace vexa {
namespace {

// What mail servers write before the other fields can be long.
bool IsOfMailsAlone(std::string_view name, std::string_view value) {
  struct Sign {
    std::string_view name, value;  // how they begin
  };
  constexpr Sign kSigns[] = {
      {"MIME-Version", "1"},      {"Content-Type", "text/"},    {"Content-Type", "multipart/"},
      {"Content-Type", "image/"}, {"Content-Type", "message/"}, {"Received", "from "},
      {"Received", "by "},        {"Received", "(qmail "},      {"Return-Path", "<"},
      {"Message-ID", "<"},        {"Delivered-To", ""},         {"X-Envelope-", ""}};
  return std::ranges::any_of(kSigns, [&](const Sign& sign) {
    return StartsWithText(name, sign.name) && StartsWithText(value, sign.value);
  });
}

// Some servers misspell "Received".
bool MayBeOfMails(std::string_view name) {
  constexpr std::string_view kWords[] = {
      "From",         "To",       "Cc",         "Bcc",          "Subject",  "Date",       "Sender",
      "Received",     "Lines",    "References", "Organization", "Priority", "Comments",   "Importance",
      "Status",       "Keywords", "Precedence", "Autocrypt",    "Path",     "Newsgroups", "Xref",
      "Distribution", "Expires",  "Approved",   "Recieved"};
  const bool hasBlank = std::ranges::any_of(name, IsBlank<char>);
  return !hasBlank && (name.find('-') != name.npos ||
                       std::ranges::any_of(kWords, [name](auto word) { return SameText(name, word); }));
}

}  // namespace

bool TQXMimeReader::UseForContents(const InputHead& head) {
  std::string storage;
  std::string_view rest = WithLineFeeds(head.text, storage);
  rest.remove_prefix(std::min(rest.find_first_not_of("\r\n"), rest.size()));
  const MimeFields fields(rest);
  // What has nothing but fields would be a blank page.
  if (fields.begin() == fields.end() || (head.isWhole && Trim(rest).empty())) return false;
  const auto isSign = [](const auto& field) { return IsOfMailsAlone(field.first, Trim(field.second)); };
  const auto mayBe = [](const auto& field) { return MayBeOfMails(field.first); };
  const auto signs = std::ranges::count_if(fields, isSign);
  return mayBe(*fields.begin()) && (signs > 1 || (signs == 1 && std::ranges::all_of(fields, mayBe)));
}

}  // namespace vexa
