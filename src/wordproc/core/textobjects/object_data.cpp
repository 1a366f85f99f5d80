// The named data of an embedded object, in its two stored forms. All numbers are u32, little-endian.
//
//   OLE 1.0, as RTF holds objects:   0x501, val_a, length of the name with its zero, the name, val_b, val_c,
//                                    size, the data
//   binary:                          0x138DA5, the name in 32 bytes, size, val_a, val_b, val_c, the data
#include "wordproc/core/textobjects/object_data.h"

#include <algorithm>

#include "platform/runtime/little_endian.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/io/writer.h"
#include "wordproc/core/textobjects/object.h"

namespace vexa {
namespace {

constexpr uint32_t kOleVersion = 0x501;
// The six numbers of a record take 6 * 4 = 24 bytes; its name and data come on top of that.
constexpr size_t kOleFixedSize = 24;
constexpr uint32_t kBinaryOleSignature = 0x138DA5;
// The signature takes 4 bytes, the name 32 and the four numbers 16, which makes 52.
constexpr size_t kBinaryOleNameSize = 32, kBinaryOleHeadSize = 52;

uint32_t OleNumber(std::string_view record, size_t offset) {
  return ReadLittleEndian<uint32_t>(record, offset);
}

// The name ends at its first zero. Without one, find gives npos and the whole field is taken.
std::u16string OleName(std::string_view field) {
  return FromSystem(field.substr(0, field.find('\0')));
}

// Each call ends its own line, so in hexadecimal every number of a record stands on a separate
// line. The bytes are taken as uint8_t because a negative char would index outside kDigits.
void AppendHexLine(std::string& out, std::string_view bytes) {
  constexpr std::string_view kDigits = "0123456789abcdef";
  for (uint8_t byte : bytes) out.append({kDigits[byte >> 4], kDigits[byte & 15]});
  out += "\r\n";
}

std::string OleRecord(const TQXObjectDataStream& stream, bool asHex) {
  constexpr size_t kBytesALine = 39;
  std::string record;
  const auto put = [&](std::string_view bytes) {
    asHex ? AppendHexLine(record, bytes) : void(record += bytes);
  };
  // The cast fixes every number at four bytes, whatever the width of size_t.
  const auto putNumber = [&](size_t number) {
    std::string bytes;
    AppendLittleEndian(bytes, static_cast<uint32_t>(number));
    put(bytes);
  };
  const std::string name = ToSystem(stream.className) + '\0';
  putNumber(kOleVersion);
  putNumber(stream.val_a);
  putNumber(name.size());
  put(name);
  putNumber(stream.val_b);
  putNumber(stream.val_c);
  putNumber(stream.data.size());
  // 39 bytes make 78 digits a line, so 100 bytes give lines of 39, 39 and 22 bytes. Without asHex
  // the pieces simply join up again.
  for (size_t at = 0; at < stream.data.size(); at += kBytesALine)
    put(std::string_view(stream.data).substr(at, kBytesALine));
  return record;
}

bool WorthSaving(const TQXObjectDataStream& stream) {
  return !stream.data.empty() && !stream.className.empty();
}

}  // namespace

// The buffer is moved out before the reset, which would otherwise replace it, and is put back
// empty.
void TQXReadPictData::Clear() {
  std::string data = std::move(pData);
  data.clear();
  *this = {};
  pData = std::move(data);
}

// A name is held once: a second stream of the same name takes the place of the first, so the last
// one read wins.
void TQXObject::AddOLEStream(TQXObjectDataStream stream) {
  for (TQXObjectDataStream& held : oleStreams_) {
    if (!SameText(held.className, stream.className)) continue;
    held = std::move(stream);
    return;
  }
  oleStreams_.push_back(std::move(stream));
}

// The pointer leads into oleStreams_, so adding or deleting streams may invalidate it.
const TQXObjectDataStream* TQXObject::GetOLEData(std::u16string_view className) const {
  for (const TQXObjectDataStream& held : oleStreams_)
    if (SameText(held.className, className)) return &held;
  return nullptr;
}

// The name is copied because className may be a view of a held stream, which the erasing moves or
// destroys.
void TQXObject::DeleteOLEData(std::u16string_view className) {
  std::erase_if(oleStreams_, [name = std::u16string(className)](const auto& held) {
    return SameText(held.className, name);
  });
}

// Takes raw bytes, not hexadecimal digits. Reading stops at the first record that does not fit,
// and the streams before it are kept.
bool TQXObject::ReadRTFOLE(const TQXReadOleData& data) {
  ClearOLEStreams();
  for (std::string_view rest = data.objdata;
       rest.size() >= kOleFixedSize && OleNumber(rest, 0) == kOleVersion;) {
    const size_t nameSize = OleNumber(rest, 8);
    // The loop has made sure of 24 bytes, so the subtraction cannot wrap, and at least 12 bytes
    // remain behind the name for the next three numbers. With a name of 4 and data of 10 bytes,
    // the record has 38 bytes and 22 of them lie behind the name.
    if (nameSize > rest.size() - kOleFixedSize) break;
    const std::string_view behindName = rest.substr(12 + nameSize);
    const size_t size = OleNumber(behindName, 8);
    if (size > behindName.size() - 12) break;
    AddOLEStream({OleName(rest.substr(12, nameSize)), std::string(behindName.substr(12, size)),
                  OleNumber(rest, 4), OleNumber(behindName, 0), OleNumber(behindName, 4)});
    rest = behindName.substr(12 + size);
  }
  return !oleStreams_.empty();
}

bool TQXObject::SaveRTFOLE(TStream& out, bool asHex) const {
  for (const TQXObjectDataStream& stream : oleStreams_)
    if (WorthSaving(stream)) out.WriteText(OleRecord(stream, asHex));
  return std::ranges::any_of(oleStreams_, WorthSaving);
}

bool TQXObject::LoadOLEBinary(TMemoryStream& data) {
  ClearOLEStreams();
  // substr throws for a start beyond the end, hence the limit.
  std::string_view rest = data.Bytes().substr(std::min(data.Position(), data.Size()));
  while (rest.size() > kBinaryOleHeadSize && OleNumber(rest, 0) == kBinaryOleSignature) {
    const size_t size = OleNumber(rest, 36);
    if (size > rest.size() - kBinaryOleHeadSize) break;
    AddOLEStream({OleName(rest.substr(4, kBinaryOleNameSize)),
                  std::string(rest.substr(kBinaryOleHeadSize, size)), OleNumber(rest, 40),
                  OleNumber(rest, 44), OleNumber(rest, 48)});
    rest.remove_prefix(kBinaryOleHeadSize + size);
  }
  // Leaves the position at the first byte that was not used: with 200 bytes and 60 left over, that
  // is 140.
  data.SetPosition(data.Size() - std::ssize(rest));
  return !oleStreams_.empty();
}

void TQXObject::SaveOLEBinary(TQXCustomTextWriter& writer, bool asHex) const {
  for (const TQXObjectDataStream& stream : oleStreams_) {
    if (!WorthSaving(stream)) continue;
    std::string head;
    AppendLittleEndian(head, kBinaryOleSignature);
    // At most 31 bytes of the name are kept, so that the resize to 36 always leaves a zero behind
    // it.
    head += ToSystem(stream.className).substr(0, kBinaryOleNameSize - 1);
    head.resize(4 + kBinaryOleNameSize);
    // LoadOLEBinary expects this order, at the offsets 36, 40, 44 and 48.
    for (uint32_t number :
         {static_cast<uint32_t>(stream.data.size()), stream.val_a, stream.val_b, stream.val_c})
      AppendLittleEndian(head, number);
    writer.WriteBuffer(head, asHex);
    writer.WriteBuffer(stream.data, asHex);
  }
}

}  // namespace vexa
