// A host gets numbers, not addresses. The table knows each number it gave, and refuses every other.
#pragma once

#include <cstdint>
#include <memory>

namespace vexa {

// Behind them stand, as shared pointers of just these types: TMemoryStream, TBitmap, Metafile and
// DeviceContext.
enum class HandleKind : uint8_t { Memory = 1, Bitmap, Metafile, DeviceContext };

using Handle = intptr_t;

Handle RegisterHandle(HandleKind kind, std::shared_ptr<void> object);
std::shared_ptr<void> FindHandleObject(HandleKind kind, Handle handle);
bool ReleaseHandle(HandleKind kind, Handle handle);  // false for a number that is not in use

// nullptr when the number is not one of that kind.
template <class T>
std::shared_ptr<T> FindHandle(HandleKind kind, Handle handle) {
  return std::static_pointer_cast<T>(FindHandleObject(kind, handle));
}

}  // namespace vexa
