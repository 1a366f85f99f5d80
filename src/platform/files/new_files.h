// Large files that appear whole or not at all.
#pragma once

#include <sys/types.h>

#include <filesystem>
#include <functional>
#include <string>
#include <string_view>

#include "platform/files/stream.h"

namespace vexa {

// A file that is written beside the one whose place it takes. Until then the older one stays as it was, and
// so do two that are written at the same time. Links lead to the new file, which has the rights of the older
// one. Devices, pipes and open files (/dev/stdout) are written where they are.
class DraftFile : public TFileStream {
 public:
  explicit DraftFile(std::u16string_view path);  // a StreamError when there can be none
  ~DraftFile() override;                         // removes what was not put in place
  bool IsBeside() const { return !draft_.name.empty(); }
  void PutInPlace();  // closes it; a StreamError, without the name, when bytes are lost

 private:
  struct Draft {
    void CreateIn(const std::filesystem::path& folder, mode_t rights);

    int file = -1;
    std::string name, target;  // beside the target; then that takes its place
    bool isNamed = false;      // already while it is written
  };
  explicit DraftFile(Draft draft);
  static Draft CreateDraft(std::u16string_view path);

  Draft draft_;
};

// As ReplaceFile does, but what is written goes to the disk at once, not into memory. When it answers false,
// the file stays as it was.
bool ReplaceFileBy(std::u16string_view path, const std::function<bool(TStream&)>& write);

}  // namespace vexa
