// The download module. It is a library of its own, so that only hosts who ask for downloads load libcurl.
#include <curl/curl.h>

#include <algorithm>
#include <cstring>
#include <memory>
#include <new>
#include <string>

#include "platform/runtime/limits.h"

#pragma GCC visibility push(default)
#include "platform/http/module/entry_points.h"
#pragma GCC visibility pop

namespace {

using vexa::kMaxDownloadBytes, vexa::kMaxDownloadMilliseconds, vexa::kMaxRedirects;
constexpr long kMostConnectMilliseconds = 10'000;
constexpr const char* kProtocols = "http,https";

struct Connection {
  std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> curl{curl_easy_init(), curl_easy_cleanup};
  std::string body;
};

// Any answer but the count ends the transfer.
size_t Receive(char* bytes, size_t, size_t count, void* user) {
  std::string& body = static_cast<Connection*>(user)->body;
  if (count > kMaxDownloadBytes - body.size()) return 0;
  try {
    body.append(bytes, count);
  } catch (const std::bad_alloc&) {
    return 0;
  }
  return count;
}

bool Prepare(Connection& connection, const char* address, long milliseconds) {
  const auto set = [curl = connection.curl.get()](CURLoption option, auto value) {
    return curl_easy_setopt(curl, option, value) == CURLE_OK;
  };
  return set(CURLOPT_URL, address) && set(CURLOPT_PROTOCOLS_STR, kProtocols) &&
         set(CURLOPT_REDIR_PROTOCOLS_STR, kProtocols) && set(CURLOPT_FOLLOWLOCATION, 1L) &&
         set(CURLOPT_MAXREDIRS, kMaxRedirects) && set(CURLOPT_SSL_VERIFYPEER, 1L) &&
         set(CURLOPT_SSL_VERIFYHOST, 2L) && set(CURLOPT_FAILONERROR, 1L) && set(CURLOPT_NOSIGNAL, 1L) &&
         set(CURLOPT_TIMEOUT_MS, milliseconds) && set(CURLOPT_CONNECTTIMEOUT_MS, kMostConnectMilliseconds) &&
         set(CURLOPT_MAXFILESIZE_LARGE, static_cast<curl_off_t>(kMaxDownloadBytes)) &&
         set(CURLOPT_ACCEPT_ENCODING, "") && set(CURLOPT_USERAGENT, "Vexa") &&
         set(CURLOPT_WRITEFUNCTION, &Receive) && set(CURLOPT_WRITEDATA, &connection);
}

}  // namespace

void* qxhttp_Init(const char* access, void*) {
  static const bool started = curl_global_init(CURL_GLOBAL_DEFAULT) == CURLE_OK;
  if (!started || !access) return nullptr;
  std::unique_ptr<Connection> connection(new (std::nothrow) Connection);
  return connection && connection->curl ? connection.release() : nullptr;
}

int qxhttp_get(void* handle, const char* address, int milliseconds) {
  if (!handle || !address) return -1;
  Connection& connection = *static_cast<Connection*>(handle);
  connection.body.clear();
  const bool fetched =
      Prepare(connection, address, milliseconds > 0 ? milliseconds : kMaxDownloadMilliseconds) &&
      curl_easy_perform(connection.curl.get()) == CURLE_OK;
  if (fetched) return static_cast<int>(connection.body.size());
  connection.body.clear();
  return -1;
}

int qxhttp_copydata(void* handle, void* buffer, int size) {
  if (!handle || !buffer || size <= 0) return 0;
  std::string& body = static_cast<Connection*>(handle)->body;
  const size_t count = std::min(body.size(), static_cast<size_t>(size));
  std::memcpy(buffer, body.data(), count);
  body.erase(0, count);
  return static_cast<int>(count);
}

void qxhttp_Exit(void* handle) {
  delete static_cast<Connection*>(handle);
}
