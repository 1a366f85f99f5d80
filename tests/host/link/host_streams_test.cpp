/*
 * Tests TQXOleStream, which reads and writes through a stream object of the host.
 * BufferedHostStream plays a host that moves bytes through a buffer of its own, notes the size of
 * each piece and can give false answers; TIMemoryStream stands for the other kind. One test sends
 * bytes there and back, the other expects each fault as a StreamError with its own text.
 */
#include "host/link/host_streams.h"

#include <gtest/gtest.h>

#include "wordproc/core/interfaces/component.h"

namespace vexa::test {
namespace {

struct BufferedHostStream : QXDispatch<IQXStream> {
  Status AllocBuffer(void** buffer, int32_t* length) override {
    *buffer = transfer;
    *length = transferLength;
    return kStatusOk;
  }
  Status ReadBuffer(int32_t count, int32_t* read) override {
    pieces.push_back(count);
    *read = lie.value_or(bytes.Read(transfer, count));
    return kStatusOk;
  }
  Status WriteBuffer(int32_t count, int32_t* written) override {
    pieces.push_back(count);
    *written = bytes.Write(transfer, count);
    return kStatusOk;
  }
  Status FreeBuffer() override {
    return Guard([&] { ++freed; });
  }
  Status Seek(int32_t offset, int32_t origin, int32_t* position) override {
    return Answer(position, [&] { return bytes.Seek(offset, SeekOrigin(origin)); });
  }
  Status GetErrorText(char16_t** text) override {
    return Answer(text, [] { return u"no paper"; });
  }
  Status Reserved5() override { return kStatusNotImplemented; }
  Status Reserved7() override { return kStatusNotImplemented; }
  IUnknown* Face() { return static_cast<IQXStream*>(this); }

  char transfer[64];
  int transferLength = sizeof transfer, freed = 0;
  // If set, reading reports this count, whatever was moved.
  std::optional<int> lie;
  std::vector<int> pieces;
  TMemoryStream bytes;
};

std::string WrittenAndReadBack(TStream& stream, const std::string& text) {
  stream.WriteText(text);
  stream.SetPosition(0);
  // Room for 100 more than was written, so that bytes too many would show.
  std::string back(text.size() + 100, '\0');
  back.resize(stream.Read(back.data(), std::ssize(back)));
  return back;
}

TEST(HostStreams, BytesPassThroughBothKinds) {
  std::string text;
  for (int i = 0; i < 200; ++i) text += static_cast<char>(i);
  BufferedHostStream host;
  {
    TQXOleStream stream(host.Face());
    EXPECT_EQ(WrittenAndReadBack(stream, text), text);
  }
  // Writing 200 bytes takes three full pieces and one of 8. Reading asks for 300, so the fourth
  // piece is asked for in full, and the 8 bytes it brings end the reading.
  EXPECT_EQ(host.pieces, (std::vector{64, 64, 64, 8, 64, 64, 64, 64}));
  // The stream is gone by now, and has given the buffer back once.
  EXPECT_EQ(host.freed, 1);

  TQXOleStream standard(TIMemoryStream::Create().Get());
  EXPECT_EQ(WrittenAndReadBack(standard, text), text);
}

TEST(HostStreams, AFaultyHostIsAnError) {
  auto failure = [](IUnknown* object) -> std::string {
    try {
      char buffer[10];
      TQXOleStream(object).Read(buffer, sizeof buffer);
      return {};
    } catch (const StreamError& error) {
      return error.what();
    }
  };
  BufferedHostStream host;
  host.lie = -1;
  EXPECT_EQ(failure(host.Face()), "no paper");
  host.lie = 11;
  EXPECT_EQ(failure(host.Face()), "The stream has moved more bytes than it was asked for");
  host.transferLength = 0;
  EXPECT_EQ(failure(host.Face()), "Cannot allocate stream buffer");
  EXPECT_EQ(failure(nullptr), "Stream interface is neither IStream nor IQXStream");
}

}  // namespace
}  // namespace vexa::test
