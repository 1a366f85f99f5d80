#include "pdf/objects/filters.h"

#include <gtest/gtest.h>

#include "platform/files/random.h"

namespace vexa {
namespace {

using namespace std::string_literals;

TEST(Filters, KnownTexts) {
  EXPECT_EQ(ASCII85Encode("1234"), "0etOA~>\n");
  EXPECT_EQ(ASCII85Encode("\0\0\0\0"s), "z~>\n");
  EXPECT_EQ(ASCII85Encode("A"), "5l~>\n");
  EXPECT_EQ(ASCIIHexEncode("\x0A\xFF"), "0aff>\n");
  EXPECT_EQ(RunLengthEncode(std::string(100, 'a')), "\x9D\x61\x80");
  EXPECT_EQ(RunLengthEncode(std::string(300, 'a')), "\x82\x61\x82\x61\xD3\x61\x80");
  EXPECT_EQ(RunLengthEncode("abc"), "") << "not shorter";
}

TEST(Filters, DataComeBack) {
  std::vector<std::string> samples = {"", "a", "\0"s, std::string(1000, '\0'),
                                      std::string(129, 'x') + "abcd"};
  for (size_t length : {127, 128, 129, 4999, 5000, 5001, 5002}) {
    std::string noise(length, '\0');
    RandomBytes({reinterpret_cast<uint8_t*>(noise.data()), length});
    samples.push_back(noise + std::string(length, 'r') + noise + std::string(128, 's'));
  }
  for (const std::string& data : samples) {
    EXPECT_EQ(ASCII85Decode(ASCII85Encode(data)), data);
    EXPECT_EQ(ASCIIHexDecode(ASCIIHexEncode(data)), data);
    std::string packed = RunLengthEncode(data);
    EXPECT_EQ(packed.empty() ? data : RunLengthDecode(packed), data);
    for (int32_t level : {0, 1, 2, 3}) EXPECT_EQ(ZDecompress(ZCompress(data, level)), data);
    ZCompressor pieces;
    for (size_t i = 0; i < data.size(); i += 1000) pieces.Add(std::string_view(data).substr(i, 1000));
    EXPECT_EQ(ZDecompress(pieces.Finish()), data);
  }
}

TEST(Filters, DamagedData) {
  for (const char* text : {"abc{~>", "ab\x7F~>", "uuuuu~>", "az~>"})
    EXPECT_THROW(ASCII85Decode(text), Error) << text;
  EXPECT_THROW(ASCIIHexDecode("0g>"), Error);
  EXPECT_EQ(RunLengthDecode("\x05"
                            "ab"),
            "ab");

  std::string data;
  for (int i = 0; i < 10000; ++i) data += std::to_string(i * 7919 % 10007);
  std::string packed = ZCompress(data, 2);
  bool damaged = false;
  std::string half = ZDecompress(packed.substr(0, packed.size() / 2), 1 << 20, &damaged);
  EXPECT_TRUE(damaged);
  EXPECT_GT(half.size(), 1000u);
  EXPECT_EQ(half, data.substr(0, half.size()));
  std::string bomb = ZCompress(std::string(100000, 'x'), 3);
  EXPECT_THROW(ZDecompress(bomb, 99999), EZLibError);
  EXPECT_EQ(ZDecompress(bomb, 100000).size(), 100000u);
}

}  // namespace
}  // namespace vexa
