#include "platform/text/code_pages.h"

#include <gtest/gtest.h>

#include <thread>

#include "platform/runtime/error.h"

namespace vexa {
namespace {

std::string AllBytes() {
  std::string bytes;
  for (int i = 0; i < 256; ++i) bytes += static_cast<char>(i);
  return bytes;
}

TEST(CodePages, EveryByteOfTheSystemPageSurvives) {
  std::string bytes = AllBytes();
  std::u16string text = FromSystem(bytes);
  ASSERT_EQ(text.size(), 256u);
  EXPECT_EQ(text[0x80], u'€');
  EXPECT_EQ(text[0x81], char16_t(0x81));
  bool lost = true;
  EXPECT_EQ(ToSystem(text, &lost), bytes);
  EXPECT_FALSE(lost);
}

TEST(CodePages, WordsOfManyLanguages) {
  struct Case {
    int page;
    const char* bytes;
    const char16_t* text;
  };
  const Case cases[] = {
      {437, "\x81\xE1", u"üß"},
      {850, "\x9B\xD5", u"øı"},
      {866, "\x8C\xA8\xE0", u"Мир"},
      {874, "\xE4\xB7\xC2", u"ไทย"},
      {932, "\x93\xFA\x96\x7B\x8C\xEA abc", u"日本語 abc"},
      {936, "\xD6\xD0\xCE\xC4\x80", u"中文€"},
      {949, "\xC7\xD1\xB1\xB9\xBE\xEE", u"한국어"},
      {950, "\xC1\x63\xC5\xE9", u"繁體"},
      {951, "\x9D\xEF\xC1\x63", u"嘅繁"},
      {1250, "\xA3\xF3\x64\x9F", u"Łódź"},
      {1251, "\xCC\xE8\xF0", u"Мир"},
      {1253, "\xC1\xE8\xDE\xED\xE1", u"Αθήνα"},
      {1254, "\xDD\xFE", u"İş"},
      {1255, "\xF9\xEC\xE5\xED", u"שלום"},
      {1256, "\xD3\xE1\xC7\xE3", u"سلام"},
      {1257, "\xE0\xF9", u"ął"},
      {1258, "\xF0\xFE", u"đ₫"},
      {2, "\x8A\x8E", u"äé"},
      {10000, "\x8A\x8E", u"äé"},
      {20866, "\xED\xC9\xD2", u"Мир"},
      {28592, "\xB3\xF3", u"łó"},
      {50225, "\x1B$)C\x0E\x47\x51\x0F.", u"한."},
      {65001, "\xE2\x82\xAC\xF0\x9F\x98\x80", u"€😀"},
  };
  for (const Case& c : cases) {
    bool lost = true;
    EXPECT_TRUE(IsCodePageKnown(c.page)) << c.page;
    EXPECT_EQ(DecodeText(c.bytes, c.page), c.text) << c.page;
    EXPECT_EQ(EncodeText(c.text, c.page, &lost), c.bytes) << c.page;
    EXPECT_FALSE(lost) << c.page;
  }
}

TEST(CodePages, WhatAPageLacks) {
  // No letter that merely looks alike, one mark for a pair, and the text goes on behind it.
  for (int page : {1252, 932, 949, 10000}) {
    bool lost = false;
    EXPECT_EQ(EncodeText(u"a\u0101b😀c\xD800", page, &lost), "a?b?c?") << page;
    EXPECT_TRUE(lost) << page;
  }
  EXPECT_EQ(DecodeText("a\xFF\x20\x81", 932), u"a\xFFFD \xFFFD");
  EXPECT_EQ(DecodeText("\xAA", 1253), u"\xFFFD");
  EXPECT_EQ(EncodeText(u"\xFFFD", 1253), "?");
  EXPECT_EQ(EncodeText(u"¥5 ¥", 932), "?5 ?");

  bool lost = false;
  EXPECT_FALSE(IsCodePageKnown(12345));
  EXPECT_EQ(DecodeText("abc", 12345), u"");
  EXPECT_EQ(EncodeText(u"abc", 12345, &lost), "");
  EXPECT_TRUE(lost);
}

TEST(CodePages, PagesOfTheSystemAndOfCharsets) {
  EXPECT_EQ(FromSystem("\x80"), u"€");
  EXPECT_EQ(DecodeText("\x80", 0), u"€");
  EXPECT_EQ(CharsetToCodePageNumber(204), 1251);
  EXPECT_EQ(CharsetToCodePageNumber(2), 1252);
}

TEST(CodePages, ThreadsConvertAtTheSameTime) {
  std::vector<std::thread> threads;
  std::atomic<int> wrong{0};
  for (int i = 0; i < 4; ++i)
    threads.emplace_back([&wrong] {
      for (int k = 0; k < 500; ++k)
        if (EncodeText(DecodeText("\x93\xFA\x96\x7B", 932), 932) != "\x93\xFA\x96\x7B") ++wrong;
    });
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(wrong, 0);
}

TEST(Utf8, DamagedBytes) {
  struct Case {
    const char* bytes;
    std::u16string text;  // "?" stands for U+FFFD
  };
  const Case cases[] = {
      {"a\x80z", u"a?z"},             // no start
      {"\xC3", u"?"},                 // cut off
      {"\xE2\x82z", u"?z"},           // a part that could go on is one character
      {"\xF0\x9F\x98", u"?"},         //
      {"\xC0\xAF", u"??"},            // longer than needed
      {"\xE0\x80\xAF", u"???"},       //
      {"\xED\xA0\x80", u"???"},       // half of a pair
      {"\xF4\x90\x80\x80", u"????"},  // behind the last character
      {"\xFF\xFE", u"??"},            //
      {"0123456789abcdef\xC3\xA9\xC3", u"0123456789abcdefé?"},
  };
  for (const Case& c : cases) {
    std::u16string expected = c.text;
    std::replace(expected.begin(), expected.end(), u'?', u'\xFFFD');
    EXPECT_EQ(FromUtf8(c.bytes), expected) << c.bytes;
    EXPECT_FALSE(IsValidUtf8(c.bytes)) << c.bytes;
    EXPECT_EQ(DecodeText(c.bytes, kUtf8CodePage), u"") << c.bytes;
  }
  EXPECT_EQ(ToUtf8(u"a\xD83Dz\xDE00"), "a\xEF\xBF\xBDz\xEF\xBF\xBD");
}

TEST(Utf8, BlocksOfEveryLength) {
  // The odd character stands at each place of a block, and the text ends at each.
  for (size_t size = 0; size < 40; ++size) {
    for (size_t place = 0; place <= size; ++place) {
      std::u16string text(size, u'x');
      std::string bytes(size, 'x');
      text.insert(place, u"\0é€😀", 5);
      bytes.insert(place, "\0é€😀", 10);
      ASSERT_EQ(FromUtf8(bytes), text);
      ASSERT_EQ(ToUtf8(text), bytes);
      ASSERT_TRUE(IsValidUtf8(bytes));
    }
  }
}

}  // namespace
}  // namespace vexa
