#include "wordproc/core/basics/exception_log.h"

#include <deque>
#include <mutex>

#include "platform/files/debug_output.h"

namespace vexa {
namespace {

// A process may run for months.
constexpr size_t kMostEntries = 1000;

struct Log {
  std::mutex lock;
  std::deque<std::string> entries;
};

Log& TheLog() {
  static Log& log = *new Log;
  return log;
}

}  // namespace

void QXLogException(std::string_view className, std::string_view message) try {
  std::string entry = "[";
  entry.append(className).append("] ").append(message);
  DebugOutput(entry);
  Log& log = TheLog();
  std::lock_guard lock(log.lock);
  if (log.entries.size() == kMostEntries) log.entries.pop_front();
  log.entries.push_back(std::move(entry));
} catch (...) {
  // Mostly there is no memory left. This is called where errors end, and those of the log end here.
}

std::vector<std::string> QXExceptionLog() {
  Log& log = TheLog();
  std::lock_guard lock(log.lock);
  return {log.entries.begin(), log.entries.end()};
}

}  // namespace vexa
