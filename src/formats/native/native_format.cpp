#include "formats/native/native_format.h"

#include "formats/native/native_reader.h"
#include "formats/native/native_writer.h"
#include "wordproc/core/io/registry.h"

namespace vexa {
namespace {

bool LooksNative(const InputHead& head) {
  constexpr size_t kLatest = 500;  // some programs put lines of their own before it
  return head.text.substr(0, kLatest).find(native::kSignature) != head.text.npos;
}

constexpr std::string_view kNativeNames[] = {"QUORILE", "VMQ"};
const TQXReaderClass kNativeReaderClass{"TQUORILEReader", CreateReaderOf<TQUORILEReader>, kNativeNames,
                                        LooksNative};
const TQXWriterClass kNativeWriterClass{"TQUORILEWriter", CreateWriterOf<TQUORILEWriter>, kNativeNames};

}  // namespace

void StartNativeFormat() {
  QuorileGlobalEnviroment->RegisterReader({&kNativeReaderClass});
  QuorileGlobalEnviroment->RegisterWriter({&kNativeWriterClass});
}

}  // namespace vexa
