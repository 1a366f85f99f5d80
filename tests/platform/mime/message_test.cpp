/*
 * Checks how mail messages are split into parts, decoded and written. DecodeMessage fills a tree
 * of parts from text, and the tests compare their data and names; encoders hand out their result
 * in pieces, which Gathered joins first. The inputs mix line endings and are partly cut short or
 * malformed.
 */
#include "platform/mime/message.h"

#include <gtest/gtest.h>

#include "platform/mime/encodings.h"
#include "platform/runtime/error.h"

namespace vexa {
namespace {

// What is handed out piece by piece.
template <typename Encode>
std::string Gathered(const Encode& encode) {
  std::string all;
  encode([&](std::string_view piece) { all += piece; });
  return all;
}

std::string QuotedPrintable(std::string_view bytes) {
  return Gathered([=](const ByteSink& write) { EncodeQuotedPrintable(bytes, write); });
}

TEST(Mime, QuotedPrintable) {
  // A blank before a line break is encoded, a CRLF stays, and a lone line feed becomes =0A.
  EXPECT_EQ(QuotedPrintable("a=\xC3\xA4 \r\nb\n"), "a=3D=C3=A4=20\r\nb=0A");
  // A line may have 76 characters, the = of the soft break included, so 75 of the 80 fit.
  EXPECT_EQ(QuotedPrintable(std::string(80, 'x')), std::string(75, 'x') + "=\r\nxxxxx");
  // A soft break may have a blank after its =. What is not hex, like =xy, stays as it is, and a
  // lone = at the end is dropped.
  EXPECT_EQ(DecodeQuotedPrintable("a=3d=\r\nb= \nc=xy="), "a=bc=xy");
}

TEST(Mime, PartsAreFoundBetweenTheirOwnBoundaries) {
  TMimeMess message;
  message.DecodeMessage(
      "From someone\nCONTENT-type: Multipart/Mixed; x=\"boundary=no\";\n\tBoundary = \"a\"\n\nlead\n--a\r\n"
      "Content-Type: image/png; name=n.png\r\nContent-ID: <i>\r\nContent-Transfer-Encoding: Binary\r\n\r\n"
      "\r\n--ab\n\r\n--a \nContent-Transfer-Encoding: BASE64\n\nYW\nJj");
  ASSERT_EQ(message.messagePart.subParts.size(), 2u);
  const TMimePart& picture = message.messagePart.subParts.front();
  // The line --ab merely begins like the boundary, so it is data. The line break right before a
  // boundary belongs to the boundary and is cut off.
  EXPECT_EQ(picture.data, "\r\n--ab\n");
  EXPECT_EQ(picture.fileName, u"n.png");
  EXPECT_EQ(picture.contentID, u"i");
  EXPECT_EQ(message.messagePart.subParts.back().data, "abc");

  message.DecodeMessage("Content-Type: multipart/mixed; boundary=a\n\n--a\n\nx\n--a-\ny\n--a\n\nz\n--a-\n");
  ASSERT_EQ(message.messagePart.subParts.size(), 2u);
  // Between other lines --a- is plain text, but as the last line of the message it ends the part.
  EXPECT_EQ(message.messagePart.subParts.front().data, "x\n--a-\ny");
  EXPECT_EQ(message.messagePart.subParts.back().data, "z");
}

TEST(Mime, Uuencode) {
  constexpr std::string_view kHeader = "Content-Transfer-Encoding: x-uuencode\n\n";
  // The first character of a line is its byte count plus 32: + stands for 11 and $ for 4. The
  // third case claims 63 bytes but has characters for 3, which are kept. Text without a begin line
  // is left unchanged.
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"begin 644 a.txt\r\n+1'5E.B T,BXU, H \r\n`\r\nend\r\n", "Due: 42.50\n"},
      {"Lead\nbegin 644 b\n$86)C9```\n$>   >0\n`\nend\nmore", {"abcdx\0\0y", 8}},
      {"begin 600 c\n_86)C", "abc"},  // cut short
      {"no code", "no code"}};
  for (const auto& [body, expected] : cases) {
    TMimeMess message;
    message.DecodeMessage(std::string(kHeader).append(body));
    EXPECT_EQ(message.messagePart.data, expected) << body;
  }
}

TEST(Mime, NestingHasALimit) {
  std::string text;
  // Each header starts right after the boundary of the one before, so every part lies inside the
  // last.
  for (int i = 0; i < 10'000; ++i)
    text +=
        "Content-Type: multipart/mixed; boundary=" + std::to_string(i) + "\n\n--" + std::to_string(i) + '\n';
  TMimeMess message;
  message.DecodeMessage(text);
  int depth = 0;
  for (const TMimePart* part = &message.messagePart; !part->subParts.empty(); part = &part->subParts.front())
    ++depth;
  EXPECT_EQ(depth, 100);
}

TEST(Mime, HeadersAreEncodedAndCannotBeForged) {
  TMimeMess message;
  message.header.to = {u"Jörg <j@b.org>", u"c@d.org"};
  message.messagePart.location = u"a\r\nBcc: x";
  const std::string bytes = Gathered([&](const ByteSink& write) { message.EncodeMessage(write); });
  EXPECT_NE(bytes.find("To: =?UTF-8?B?SsO2cmc=?= <j@b.org>,\r\n c@d.org\r\n"), bytes.npos);
  // A line break in the location must not start a new header line; in the subject it makes the
  // encoding fail.
  EXPECT_EQ(bytes.find("\nBcc"), bytes.npos);
  message.header.subject = u"a\nBcc: x";
  EXPECT_THROW(message.EncodeMessage([](std::string_view) {}), Error);
}

}  // namespace
}  // namespace vexa
