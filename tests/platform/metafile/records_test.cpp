/*
 * Checks that metafile records are read within their bounds, whatever sizes and offsets they
 * claim. SmallEmf records a valid file, Patch overwrites single fields in it, and the tests watch
 * how RecordView, RecordReader, BitmapInRecord and Metafile react.
 */
#include "platform/metafile/records.h"

#include <gtest/gtest.h>

#include "platform/metafile/recorder.h"
#include "platform/playback/metafile.h"
#include "platform/runtime/error.h"

namespace vexa {
namespace {

using Bytes = std::vector<uint8_t>;

Bytes SmallEmf() {
  MetafileRecorder recorder;
  recorder.Start(2540, 1270);
  recorder.Add(EMR_MOVETOEX, {3, 4});
  // The comma fixes the order: Finish has to complete the file before its bytes are taken.
  return recorder.Finish(), recorder.TakeBytes();
}

// Writes as many bytes as T has, so the argument's type must match the field. The range is not
// checked; at + sizeof value must lie within bytes.
template <class T>
void Patch(Bytes& bytes, size_t at, T value) {
  std::memcpy(bytes.data() + at, &value, sizeof value);
}

TEST(RecordView, NeverReadsOutside) {
  const Bytes bytes = {1, 2, 3, 4, 5, 6};
  const RecordView view(bytes);
  EXPECT_EQ(view.U32(2), 0x06050403u);
  EXPECT_FALSE(view.Bad());
  EXPECT_TRUE(view.Holds(2, 2, 2));
  // 2^63 items of 4 bytes wrap round to 0 in 64 bits, so a plain product would seem to fit.
  EXPECT_FALSE(view.Holds(2, uint64_t(1) << 63, 4));
  EXPECT_EQ(view.U32(3), 0u);
  EXPECT_TRUE(view.Bad());
  EXPECT_TRUE(RecordView(bytes).Span(~uint64_t(0), 2).empty());
}

TEST(RecordReader, StopsAtTheFirstBrokenSize) {
  const Bytes good = SmallEmf();
  const uint32_t second = RecordView(good).U32(4);
  const struct {
    uint32_t size;
    bool damaged;
  } cases[] = {{16, false}, {4, true}, {18, true}, {0xFFFFFFFC, true}};
  // A size must cover the 8 bytes of type and size, be a multiple of 4 and end inside the file. A
  // bad one stops the reader after the header record; otherwise all three are counted.
  for (const auto& c : cases) {
    Bytes file = good;
    Patch(file, second + 4, c.size);
    RecordReader reader(file);
    int count = 0;
    while (reader.Next()) ++count;
    EXPECT_EQ(count, c.damaged ? 1 : 3) << c.size;
    EXPECT_EQ(reader.Damaged(), c.damaged) << c.size;
  }
}

TEST(BitmapInRecord, GivesOnlyWhatFits) {
  // Fields: description at, size, rows at, size; then a description of 2 x 2 pixels of 24 bits and 16 bytes.
  Bytes record(8 + 16 + 40 + 16);
  const auto put = [&](std::initializer_list<uint32_t> fields) {
    size_t at = 8;
    for (const uint32_t field : fields) Patch(record, at, field), at += 4;
  };
  BitmapInfoHeader header;
  header.biWidth = header.biHeight = 2;
  header.biBitCount = 24;
  Patch(record, 24, header);
  put({24, 40, 64, 16});
  const auto bitmap = BitmapInRecord(RecordView(record), 8);
  ASSERT_TRUE(bitmap);
  EXPECT_EQ(bitmap->bits.size(), 16u);
  // The record has 80 bytes. Rows of 17 bytes from 64 would end at 81, 8 bytes are half of what
  // the pixels need, 39 is less than the header, and 0xFFFFFFF0 + 32 wraps round to 16 in 32 bits.
  for (const auto& fields : {std::array<uint32_t, 4>{24, 40, 64, 17},
                             {24, 40, 64, 8},
                             {24, 39, 64, 16},
                             {24, 40, 0xFFFFFFF0, 32},
                             {0, 0, 0, 0}}) {
    put({fields[0], fields[1], fields[2], fields[3]});
    EXPECT_FALSE(BitmapInRecord(RecordView(record), 8));
  }
  EXPECT_FALSE(BitmapInRecord(RecordView(record), 70));
}

TEST(Metafile, KnowsItsSize) {
  const auto metafile = Metafile::FromBytes(SmallEmf());
  EXPECT_EQ(metafile->WidthMM100(), 2540);
  // 1270 hundredths of a millimetre are half an inch, 48 pixels at 96 an inch.
  EXPECT_EQ(metafile->HeightPixels(), 48);
  EXPECT_FALSE(metafile->WasOldStyle());
  EXPECT_EQ(metafile->Header().records, 3u);

  Bytes file = SmallEmf();
  Patch(file, 32, int32_t(0));  // a frame without width: the bounds count
  EXPECT_EQ(Metafile(file).WidthMM100(), 2540);
  Patch(file, 40, uint32_t(0));
  EXPECT_THROW(Metafile::FromBytes(file), Error);
  EXPECT_THROW(Metafile::FromBytes(std::span(file).first(50)), Error);
}

}  // namespace
}  // namespace vexa
