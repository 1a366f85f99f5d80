// The package in which attachments travel through a metafile. Whoever writes or reads one uses these offsets.
//
//   0    name of the file specification, UTF-8, up to its first zero, 100 bytes
//   100  icon (u8)          104  length P of the parameter text (i32)   108  number of files (i32)
//   116  parameter text, P bytes: name=value items between commas ("Contents", "Title", "F")
// Then each file:
//   0    size of the record with its data (i32)      8   kind (u8): 3 DOS, 4 Mac, 5 Unix, else plain
//   12   MIME type, 8-bit, up to its first zero, 40 bytes
//   52   modified, 60 created (doubles, days since 30 December 1899)
//   68   form of the data (i32): 0 raw, 1 written as it is, 2 Flate, 3 LZW          74  data
#pragma once

#include <cstdint>

namespace vexa {

enum TPDFEmbeddedFileElementIcon : uint8_t { qxemNone, qxemPushPin, qxemGraph, qxemPaperClip, qxemTag };

namespace attachment_package {
constexpr int64_t kHeadSize = 116;
constexpr int64_t kNameSize = 100, kIconAt = 100, kParamsLengthAt = 104, kFileCountAt = 108;
constexpr int64_t kFileHeadSize = 74;
constexpr int64_t kKindAt = 8, kMimeAt = 12, kMimeSize = 40, kModifiedAt = 52, kCreatedAt = 60, kFormAt = 68;
}  // namespace attachment_package

}  // namespace vexa
