// Images from web addresses.
#include <atomic>
#include <system_error>
#include <thread>
#include <utility>

#include "platform/http/download.h"
#include "wordproc/core/document/document.h"
#include "wordproc/objects/image.h"

namespace vexa {
namespace {
std::atomic<int> runningDownloads{0};
}

// All that a download's thread touches. It knows neither the image nor the document, so both may go
// meanwhile.
class TQXOImageThread {
 public:
  static std::shared_ptr<TQXOImageThread> Start(std::u16string_view url) {
    auto download = std::make_shared<TQXOImageThread>();
    download->url_ = url;
    ++runningDownloads;
    try {
      std::thread(&TQXOImageThread::Run, download).detach();
    } catch (const std::system_error&) {
      --runningDownloads;
      return nullptr;
    }
    return download;
  }

  bool Ended() const { return ended_; }
  const std::string& Bytes() const { return bytes_; }  // only when it has ended

 private:
  void Run() {
    try {
      bytes_ = Download(url_).value_or("");
    } catch (const std::bad_alloc&) {
      bytes_.clear();
    }
    ended_ = true;
    --runningDownloads;
  }

  std::u16string url_;
  std::string bytes_;
  std::atomic<bool> ended_{false};
};

bool TQXOCustomImage::LoadDownload(std::string_view bytes) {
  if (LooksLikeMarkup(bytes) || !LoadBytes(bytes)) return false;
  SetLocationURL(FileName());
  SetWidthTW(ContentsWidth());
  SetHeightTW(ContentsHeight());
  return true;
}

bool TQXOCustomImage::LoadHTTPFromThread(std::u16string_view url) {
  if (!DownloadsAvailable()) return false;
  if (FileName().empty()) SetFileName(url);
  return LoadDownload(Download(FileName()).value_or(""));
}

bool TQXOCustomImage::StartDownload(std::u16string_view url) {
  if (!DownloadsAvailable()) return false;
  SetFileName(url);
  loadThread_ = TQXOImageThread::Start(url);
  return loadThread_ != nullptr;
}

bool TQXOCustomImage::Downloading() const {
  return loadThread_ && !loadThread_->Ended();
}

bool TQXOCustomImage::FinishDownload() {
  if (!loadThread_ || !loadThread_->Ended()) return false;
  if (!LoadDownload(std::exchange(loadThread_, nullptr)->Bytes())) return false;
  if (TQXRTFDataCollectionBase* document = ParentDataCollection()) {
    document->UpdateObjWidths(this, {qxobjImageNotLoaded});
    document->BroadcastToEngines(EngineMessage::Reformat);
  }
  return true;
}

int TQXOCustomImage::RunningDownloads() {
  return runningDownloads;
}

}  // namespace vexa
