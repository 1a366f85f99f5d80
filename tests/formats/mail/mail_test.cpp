#include "formats/mail/mail.h"

#include <gtest/gtest.h>

#include "support/rtf.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/textobjects/object.h"

namespace vexa {
namespace {

std::string Multipart(std::string_view kind, std::initializer_list<std::string_view> parts) {
  std::string message = "Content-Type: multipart/" + std::string(kind) + "; boundary=b\n\n";
  for (std::string_view part : parts) message.append("--b\n").append(part) += '\n';
  return message + "--b--\n";
}

TEST(Mail, TheBodyIsFoundAndDecoded) {
  constexpr std::string_view kPlain = "\nplain", kHtml = "Content-Type: text/html\n\n<p>html",
                             kOther = "Content-Type: text/html\n\nother";
  for (const auto& [message, text] : std::initializer_list<std::pair<std::string, const char*>>{
           {"Content-Type: text/plain; charset=koi8-r\n\n\xC1 <b>\n\nc", "а <b>||c"},
           {"Content-Type: text/html; charset=utf-8\n\n<meta charset=latin1>\xC3\xA4", "ä"},
           {"Content-Type: text/plain; charset=ISO-2022-JP\n\n\x1B$B<B\x1B(B", "実"},
           {"Return-Path: <>\nReceived: from a by b\n\nc", "c"},
           {Multipart("alternative", {kPlain, kOther, kHtml}), "html"},
           {Multipart("related", {kHtml, kOther}), "html"},
           {Multipart("report", {"Content-Type: message/delivery-status\n\nAction: failed"}),
            "Action: failed"},
           {Multipart("mixed", {kPlain, "Content-Disposition: attachment\nContent-Type: text/html\n\nx"}),
            "plain"}})
    EXPECT_EQ(PrintBody(*LoadBytes(message, u"AUTO")), text) << message;
  EXPECT_THROW(LoadBytes("Content-Type: image/tiff\n\nx", u"MIME"), std::runtime_error);
}

TEST(Mail, AMessageThatBreaksOffIsToldOf) {
  const std::string whole = Multipart("mixed", {"\nplain"});
  EXPECT_EQ(PrintBody(*LoadBytes(whole, u"MIME")), "plain");
  EXPECT_THROW(LoadBytes(whole.substr(0, whole.size() - 8), u"MIME"), std::runtime_error);
}

TEST(Mail, APictureThatStandsInManyPlacesIsLoadedOnce) {
  const auto document = LoadBytes(
      Multipart("related", {"Content-Type: text/html\n\n<img src='cid:a'>b<img src='cid:a'>",
                            "Content-Type: image/gif\nContent-ID: <a>\nContent-Transfer-Encoding: base64\n\n"
                            "R0lGODlhAgABAIAAAAAAAP///ywAAAAAAgABAAACAkQKADs="}),
      u"MIME");
  const auto object = [&](int pos) { return document->FirstBodyPar()->GetObjectRef(pos)->ObjRef(); };
  ASSERT_TRUE(object(0));
  EXPECT_EQ(object(0), object(2));
}

// Be it one picture or several equal ones. A damaged one does not become the others.
TEST(Mail, APictureThatStandsInManyPlacesIsWrittenOnce) {
  const std::string picture =
      "<img src='data:image/gif;base64,R0lGODlhAgABAIAAAAAAAP///ywAAAAAAgABAAACAkQKADs='>";
  const std::string damaged = "<img src='data:image/png;base64,AAAA'>";
  const auto document = LoadBytes("a" + picture + "b" + picture + "c" + damaged, u"HTML");
  const std::string bytes = document->AsANSIString(u"MHT");
  TMimeMess message;
  message.DecodeMessage(bytes);
  EXPECT_EQ(message.messagePart.subParts.size(), 3u);
  const auto back = LoadBytes(bytes, u"AUTO");
  for (const int pos : {1, 3, 5}) {
    const TQXTextObj* place = back->FirstBodyPar()->GetObjectRef(pos);
    const bool isShown = place && place->ObjRef() && place->ObjRef()->Data().starts_with("GIF");
    EXPECT_EQ(isShown, pos != 5) << pos;
  }
}

TEST(Mail, AMessageComesBackWithItsPicture) {
  auto document = LoadBytes(
      "&#1046;<img src='data:image/gif;base64,R0lGODlhAgABAIAAAAAAAP///ywAAAAAAgABAAACAkQKADs='>", u"HTML");
  const auto pictureOf = [](auto& of) {
    return std::string(of->FirstBodyPar()->GetObjectRef(1)->ObjRef()->Data());
  };
  const std::string bytes = document->AsANSIString(u"MHT");

  TMimeMess message;
  message.DecodeMessage(bytes);
  const std::vector<TMimePart> parts(message.messagePart.subParts.begin(),
                                     message.messagePart.subParts.end());
  ASSERT_EQ(parts.size(), 3u);
  EXPECT_TRUE(parts[0].Is("text", "html") && parts[1].Is("text", "plain") && parts[2].Is("image", "gif"));
  EXPECT_NE(parts[0].data.find("src=\"cid:CID"), std::string::npos);
  EXPECT_EQ(parts[2].data, pictureOf(document));

  auto back = LoadBytes(bytes, u"AUTO");
  EXPECT_EQ(pictureOf(back), pictureOf(document));
  const auto hidden = LoadRtf(R"(a{\v secret}b)");
  EXPECT_EQ(PrintBody(*LoadBytes(hidden->AsANSIString(u"EML-nohtml,"), u"EML")), "ab");
  EXPECT_TRUE(
      LoadBytes(document->AsANSIString(u"EML-nohtml,"), u"EML")->FirstBodyPar()->Text().starts_with(u"Ж"));
}

}  // namespace
}  // namespace vexa
