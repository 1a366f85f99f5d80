// Writes what only a PDF page can hold (links, form fields, image files, document structure) as command
// records into the picture that is being recorded. The PDF device executes them at their place; every other
// device ignores them, so one painting code serves all.
//
// A record, little-endian:
//    0  u32   command
//    4  u32   0x0001D5CD: the payload is bytes or text of the system code page; 0x0001D5CE: it is UTF-8
//    8  4 i32 left, top, right, bottom in logical units
//   24  u32   bytes of the payload
//   28        payload
//
// The payload of the long form:
//   28  u32   element    32  u32  parent    36  u32  flags    40  u32  0
//   44  12    name, at most 11 characters and a zero
//   56  u32   0          60  text in UTF-8
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "platform/graphics/command_numbers.h"
#include "platform/graphics/device_context.h"

namespace vexa {

enum class CommandText : uint32_t { SystemPage = 0x1D5CD, Utf8 = 0x1D5CE };

// The payload as it is.
void WriteCommandRecord(DeviceContext& dc, uint32_t command, const TQXRect& rect, std::string_view payload,
                        CommandText kind = CommandText::SystemPage);

// One double quote at each end of the text is left out.
void QXGdiCommentText(DeviceContext& dc, uint32_t command, const TQXRect& rect, std::string_view text);
void QXGdiCommentTextW(DeviceContext& dc, uint32_t command, const TQXRect& rect, std::u16string_view text);
// The long form. Mind the order: it is not that of the record.
void QXGdiCommentTextEx(DeviceContext& dc, uint32_t command, uint32_t flags, uint32_t element,
                        uint32_t parent, const TQXRect& rect, std::u16string_view name,
                        std::u16string_view text);
void QXGdiCommentData(DeviceContext& dc, uint32_t command, const TQXRect& rect,
                      std::span<const uint8_t> data);

}  // namespace vexa
