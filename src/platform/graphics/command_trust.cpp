/*
 * Decides whether a comment in a played picture may be executed. Two of the trust levels settle it
 * without a look at the bytes; for the middle one the header is checked first, then the command,
 * and for links and state commands the payload as well. Whatever is not listed is refused.
 */
#include "platform/graphics/command_trust.h"

#include <algorithm>
#include <string>

#include "platform/graphics/command_records.h"
#include "platform/graphics/link_targets.h"
#include "platform/runtime/record_view.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

// The mark for an address in pieces may stand before the real start, so it is taken off before the
// other tests.
bool LeadsToFile(std::string_view target) {
  if (target.starts_with(static_cast<char>(kAddressInPieces))) target.remove_prefix(1);
  if (target.starts_with(static_cast<char>(kNumberedTarget))) return true;  // or so it may
  constexpr std::string_view kSchemes[] = {"launch://", "launchn://", "file://", "gotor://"};
  const std::string folded = FoldAscii(target);
  return std::ranges::any_of(kSchemes, [&](std::string_view scheme) { return folded.starts_with(scheme); });
}

bool IsHarmless(int32_t command, std::string_view payload) {
  const auto between = [command](int32_t first, int32_t last) { return command >= first && command <= last; };
  switch (command) {
    case record::Link:
    case record::SecondLink:
    case record::UnmappedLink: return !LeadsToFile(payload);
    case record::SaveState:
    case record::RestoreState: return payload.find('=') == payload.npos;  // else they are about scripts
    case record::ImageCloneName:
    case record::HiddenText:
    case record::ImageName:
    case record::PlaceImage:
    case record::RegisterImage:
    case record::JpegPicture: return true;
    // The ranges go by number: a new command inside one is let through without a change here.
    // PlaceImageFile, 2006, lies just behind the range that ends at 2005 and is refused, as are
    // attachments, 3009 to 3011.
    default:
      return between(record::Destination, record::NamedDestination) ||
             between(record::SecondLink, record::Utf8OutlineUp) ||
             between(record::NonAsianText, record::DetectExactText) ||
             between(record::OutlinedText, record::NextImageIsMask) ||
             between(record::EndChapter, record::Type3FontsOff);
  }
}

}  // namespace

bool MayExecute(CommandTrust trust, std::span<const uint8_t> comment) {
  if (trust != CommandTrust::Harmless) return trust == CommandTrust::All;
  constexpr size_t kPayloadAt = 28;
  const RecordView record(comment);
  // Has to come before the test of the kind, which would refuse this mark.
  if (comment.size() == kColourRecordSize && record.I32(4) == kColourRecordMark) return true;
  const CommandText kind{record.U32(4)};
  // The length is the record's own claim, so it is held against the comment before a view of that
  // length is made.
  if ((kind != CommandText::SystemPage && kind != CommandText::Utf8) ||
      !record.Holds(kPayloadAt, record.U32(24), 1))
    return false;
  return IsHarmless(record.I32(0),
                    {reinterpret_cast<const char*>(comment.data()) + kPayloadAt, record.U32(24)});
}

}  // namespace vexa
