#include "platform/http/download.h"

#include <arpa/inet.h>
#include <sys/socket.h>
#include <unistd.h>

#include <thread>

#include "platform/runtime/numbers.h"
#include "support/pdf_readers.h"
#include "wordproc/core/textobjects/object_env.h"
#include "wordproc/objects/pictures.h"

namespace vexa::test {
namespace {

using namespace std::chrono_literals;

// Answers one request after the other on loopback.
class PictureServer {
 public:
  PictureServer() {
    sockaddr_in address{
        .sin_family = AF_INET, .sin_port = 0, .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
    socklen_t size = sizeof address;
    auto* any = reinterpret_cast<sockaddr*>(&address);
    if (bind(socket_, any, size) || listen(socket_, 8) || getsockname(socket_, any, &size))
      throw Error("No socket");
    port_ = ntohs(address.sin_port);
    WriteFile(folder_.Path("local.png"), PictureFile(u"PNG"));
    thread_ = std::thread([this] {
      for (int client; (client = accept(socket_, nullptr, nullptr)) >= 0; close(client)) Answer(client);
    });
  }
  ~PictureServer() {
    released = true;
    shutdown(socket_, SHUT_RDWR);
    thread_.join();
    close(socket_);
  }
  std::u16string Url(std::u16string_view path) const {
    return (u"http://127.0.0.1:" + IntToStr16(port_)).append(path);
  }

  std::atomic<int> requests{0};
  std::atomic<bool> released{false};  // until then "/slow" says nothing

 private:
  void Answer(int client) {
    char bytes[2048];
    const std::string request(bytes, std::max<ssize_t>(recv(client, bytes, sizeof bytes, 0), 0));
    ++requests;
    const auto asks = [&](std::string_view path) { return request.starts_with("GET " + std::string(path)); };
    const auto reply = [&](const std::string& text) {
      return send(client, text.data(), text.size(), MSG_NOSIGNAL) > 0;
    };
    const std::string ok = "HTTP/1.0 200 OK\r\n\r\n", moved = "HTTP/1.0 302 Found\r\nLocation: ";
    while (asks("/slow") && !released) std::this_thread::sleep_for(1ms);
    if (asks("/my%20logo.png") || asks("/slow")) {
      reply(ok + PictureFile(u"PNG"));
    } else if (asks("/sixty.gif")) {
      reply(ok + PictureFile(u"GIF").replace(6, 1, "<"));
    } else if (asks("/moved.png")) {
      reply(moved + "/my%20logo.png\r\n\r\n");
    } else if (asks("/file.png")) {
      reply(moved + "file://" + folder_.Path("local.png") + "\r\n\r\n");
    } else if (asks("/page.png")) {
      reply(ok + " <html>Not here</html>");
    } else if (asks("/endless.png")) {
      for (reply(ok + PictureFile(u"PNG")); reply(std::string(1 << 20, 'x'));) continue;
    } else {
      reply("HTTP/1.0 404 Not Found\r\n\r\n" + PictureFile(u"PNG"));
    }
  }

  TestFolder folder_;
  int socket_ = socket(AF_INET, SOCK_STREAM, 0);
  int port_ = 0;
  std::thread thread_;
};

class Downloads : public testing::Test {
 protected:
  void SetUp() override {
    setenv("no_proxy", "127.0.0.1", 1);
    ASSERT_TRUE(LoadHTTPHelperDLL());
  }
  void TearDown() override { UnloadHTTPHelperDLL(); }
  TQXTextObj& Insert(std::u16string_view path) {
    return *document->TextObjects()->InsertFromHTTP(server.Url(path));
  }
  static void WaitUntil(const std::function<bool()>& done) {
    for (int i = 0; i < 10'000 && !done(); ++i) std::this_thread::sleep_for(1ms);
    ASSERT_TRUE(done());
  }

  std::unique_ptr<TQXRTFDataCollectionBase> document = EmptyDocument();
  PictureServer server;
};

TEST_F(Downloads, APictureArrivesInTheDocument) {
  for (std::u16string_view path : {u"/my logo.png?size=2", u"/moved.png"}) {
    const TQXTextObj& shown = Insert(path);
    EXPECT_FALSE(shown.Has(qxobjImageNotLoaded));
    EXPECT_EQ(shown.Width(), 960);
    EXPECT_EQ(shown.ObjRef()->Data(), PictureFile(u"PNG"));
  }
  EXPECT_TRUE(Insert(u"/sixty.gif").ObjRef()->IsBitmap());
}

TEST_F(Downloads, WhatGoesWrongLeavesTheImageNotLoaded) {
  for (std::u16string_view path : {u"/missing.png", u"/file.png", u"/page.png", u"/endless.png"}) {
    const TQXTextObj& shown = Insert(path);
    EXPECT_TRUE(shown.Has(qxobjImageNotLoaded));
    EXPECT_FALSE(shown.ObjRef()->Graphic());
  }
  EXPECT_EQ(server.requests, 4);
  EXPECT_FALSE(Download(u"file:///etc/passwd"));
  EXPECT_FALSE(Download(server.Url(u"/slow"), 50));
}

TEST_F(Downloads, NothingIsFetchedWithoutTheModule) {
  UnloadHTTPHelperDLL();
  EXPECT_TRUE(Insert(u"/my logo.png").Has(qxobjImageNotLoaded));
  EXPECT_EQ(server.requests, 0);
  EXPECT_THROW(LoadHTTPHelperDLL(u"/usr/lib/x86_64-linux-gnu/libz.so.1"), Error);
}

TEST_F(Downloads, TheDocumentsOwnThreadTakesThePictureOver) {
  TQXTextObj& shown = Insert(u"/missing.png");
  auto& image = dynamic_cast<TQXOImage&>(*shown.ObjRef());
  ASSERT_TRUE(image.StartDownload(server.Url(u"/slow")));
  EXPECT_FALSE(image.FinishDownload());
  server.released = true;
  WaitUntil([&] { return !image.Downloading(); });
  EXPECT_TRUE(image.FinishDownload());
  EXPECT_EQ(shown.Width(), 960);
  EXPECT_FALSE(shown.Has(qxobjImageNotLoaded));
}

TEST_F(Downloads, ADocumentMayGoWhileItsDownloadThreadRuns) {
  dynamic_cast<TQXOImage&>(*Insert(u"/missing.png").ObjRef()).StartDownload(server.Url(u"/slow"));
  WaitUntil([&] { return server.requests == 2; });
  document.reset();
  EXPECT_EQ(TQXOImage::RunningDownloads(), 1);
  server.released = true;
  WaitUntil([] { return TQXOImage::RunningDownloads() == 0; });
}

}  // namespace
}  // namespace vexa::test
