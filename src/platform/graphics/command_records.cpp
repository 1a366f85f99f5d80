/*
 * Packs commands into comments of a device context. Each public function prepares a payload in its
 * own way, and WriteCommandRecord puts the header in front and hands the whole to the context in
 * one call. The record is built in a local string, which lives only until that call returns.
 */
#include "platform/graphics/command_records.h"

#include "platform/text/code_pages.h"

namespace vexa {
namespace {

constexpr size_t kHeaderSize = 28;
constexpr size_t kNameSize = 12;

// Lowest byte first, whatever the machine's own order: 0x1D5CD becomes CD D5 01 00.
void AppendU32(std::string& out, uint32_t value) {
  for (int shift = 0; shift < 32; shift += 8) out += static_cast<char>(value >> shift);
}

// Each end is tested by itself, so a quote at just one end goes too. A text of one quote is empty
// after the first step, which the second has to check for.
template <class Text>
Text WithoutQuotes(Text text) {
  if (!text.empty() && text.front() == '"') text.remove_prefix(1);
  if (!text.empty() && text.back() == '"') text.remove_suffix(1);
  return text;
}

}  // namespace

void WriteCommandRecord(DeviceContext& dc, uint32_t command, const TQXRect& rect, std::string_view payload,
                        CommandText kind) {
  std::string record;
  record.reserve(kHeaderSize + payload.size());
  AppendU32(record, command);
  AppendU32(record, static_cast<uint32_t>(kind));
  for (int32_t edge : {rect.left, rect.top, rect.right, rect.bottom})
    AppendU32(record, static_cast<uint32_t>(edge));
  // Counts the payload alone, without the 28 bytes before it.
  AppendU32(record, static_cast<uint32_t>(payload.size()));
  record += payload;
  dc.Comment({reinterpret_cast<const uint8_t*>(record.data()), record.size()});
}

void QXGdiCommentText(DeviceContext& dc, uint32_t command, const TQXRect& rect, std::string_view text) {
  WriteCommandRecord(dc, command, rect, WithoutQuotes(text));
}

void QXGdiCommentTextW(DeviceContext& dc, uint32_t command, const TQXRect& rect, std::u16string_view text) {
  WriteCommandRecord(dc, command, rect, ToUtf8(WithoutQuotes(text)), CommandText::Utf8);
}

void QXGdiCommentTextEx(DeviceContext& dc, uint32_t command, uint32_t flags, uint32_t element,
                        uint32_t parent, const TQXRect& rect, std::u16string_view name,
                        std::u16string_view text) {
  std::string payload;
  AppendU32(payload, element);
  AppendU32(payload, parent);
  AppendU32(payload, flags);
  AppendU32(payload, 0);
  // Cutting to 11 and then filling up to 12 leaves at least one zero at the end and keeps the text
  // at offset 60.
  std::string field = ToSystem(name).substr(0, kNameSize - 1);
  field.resize(kNameSize);
  payload += field;
  AppendU32(payload, 0);
  payload += ToUtf8(text);
  WriteCommandRecord(dc, command, rect, payload);
}

void QXGdiCommentData(DeviceContext& dc, uint32_t command, const TQXRect& rect,
                      std::span<const uint8_t> data) {
  WriteCommandRecord(dc, command, rect, {reinterpret_cast<const char*>(data.data()), data.size()});
}

}  // namespace vexa
