#include "platform/handles/handles.h"

#include <limits>
#include <mutex>
#include <shared_mutex>
#include <unordered_map>

namespace vexa {
namespace {

struct Entry {
  HandleKind kind;
  std::shared_ptr<void> object;
};

// Numbers are not used again until all others were, so that a stale one finds nothing. They fit into 32 bits,
// which is all that some hosts keep of them.
constexpr int32_t kFirst = 0x100;

struct Table {
  std::shared_mutex lock;
  std::unordered_map<Handle, Entry> entries;
  int32_t next = kFirst;
};

// Never freed: what a host forgot to release must not end after the parts that it was made of.
Table& TheTable() {
  static Table& table = *new Table;
  return table;
}

}  // namespace

Handle RegisterHandle(HandleKind kind, std::shared_ptr<void> object) {
  if (!object) return 0;
  Table& table = TheTable();
  std::unique_lock lock(table.lock);
  while (true) {
    Handle handle = table.next;
    table.next = table.next == std::numeric_limits<int32_t>::max() ? kFirst : table.next + 1;
    if (table.entries.try_emplace(handle, Entry{kind, object}).second) return handle;
  }
}

std::shared_ptr<void> FindHandleObject(HandleKind kind, Handle handle) {
  Table& table = TheTable();
  std::shared_lock lock(table.lock);
  auto found = table.entries.find(handle);
  return found != table.entries.end() && found->second.kind == kind ? found->second.object : nullptr;
}

bool ReleaseHandle(HandleKind kind, Handle handle) {
  std::shared_ptr<void> object;  // ends after the lock, since its end may release other handles
  Table& table = TheTable();
  std::unique_lock lock(table.lock);
  auto found = table.entries.find(handle);
  if (found == table.entries.end() || found->second.kind != kind) return false;
  object = std::move(found->second.object);
  table.entries.erase(found);
  return true;
}

}  // namespace vexa
