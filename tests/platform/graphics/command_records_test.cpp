#include "platform/graphics/command_records.h"

#include <gtest/gtest.h>

#include "platform/graphics/recording_context.h"
#include "platform/metafile/records.h"

namespace vexa {
namespace {

using namespace std::string_literals;

constexpr TQXRect kRect = {1, -1, 0x100, 0x12345678};

// The comments that a device records, without the length in front of them and what fills them up to 4 bytes.
template <class Write>
std::string Recorded(Write write) {
  RecordingContext dc(21000, 29700);
  write(dc);
  std::string comments;
  RecordReader reader(dc.Finish());
  while (auto record = reader.Next())
    if (record->Type() == EMR_GDICOMMENT) {
      const auto bytes = record->Span(12, record->U32(8));
      comments.append(bytes.begin(), bytes.end());
    }
  return comments;
}

TEST(CommentRecords, ByteByByte) {
  const std::string rect = "\x01\0\0\0\xFF\xFF\xFF\xFF\0\x01\0\0\x78\x56\x34\x12"s;
  const std::string bytes = "\xCD\xD5\x01\0"s + rect, utf8 = "\xCE\xD5\x01\0"s + rect;

  EXPECT_EQ(Recorded([](DeviceContext& dc) { QXGdiCommentText(dc, 501, kRect, "\"\"a\"b\""); }),
            "\xF5\x01\0\0"s + bytes + "\x04\0\0\0\"a\"b"s);
  EXPECT_EQ(Recorded([](DeviceContext& dc) { QXGdiCommentText(dc, 501, kRect, "\""); }),
            "\xF5\x01\0\0"s + bytes + "\0\0\0\0"s);
  EXPECT_EQ(Recorded([](DeviceContext& dc) { QXGdiCommentTextW(dc, 519, kRect, u"\"\u20AC\U0001F600\""); }),
            "\x07\x02\0\0"s + utf8 + "\x07\0\0\0\xE2\x82\xAC\xF0\x9F\x98\x80"s);
  const uint8_t data[] = {0xFF, 0xD8, '"'};
  EXPECT_EQ(Recorded([&](DeviceContext& dc) { QXGdiCommentData(dc, 3001, kRect, data); }),
            "\xB9\x0B\0\0"s + bytes + "\x03\0\0\0\xFF\xD8\""s);
  EXPECT_EQ(Recorded([](DeviceContext& dc) { QXGdiCommentData(dc, 3001, kRect, {}); }),
            "\xB9\x0B\0\0"s + bytes + "\0\0\0\0"s);
  EXPECT_EQ(Recorded([](DeviceContext& dc) {
              QXGdiCommentTextEx(dc, 3013, 4, 17, 9, kRect, u"Table\u20ACof more", u"\u00E9");
            }),
            "\xC5\x0B\0\0"s + bytes +
                "\x22\0\0\0\x11\0\0\0\x09\0\0\0\x04\0\0\0\0\0\0\0Table\x80of mo\0\0\0\0\0\xC3\xA9"s);
}

}  // namespace
}  // namespace vexa
