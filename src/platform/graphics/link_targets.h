// Where links lead, as their records say it.
//
// A link has a record for each line that it covers. A long target is in the first of them, "\x01" number "="
// target, and the others only name its number: "\x01" number.
//
// A text that begins with a web address is a link by itself. Where an address is drawn in pieces, a record
// "\x02" target stands before them, and "\x03" behind. Without a target they are no link.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

namespace vexa {

constexpr char16_t kNumberedTarget = 1, kAddressInPieces = 2, kAfterPieces = 3;
constexpr size_t kLongTarget = 200;

bool BeginsWithAddress(std::u16string_view text);
// Up to the first blank, without the signs that end a sentence or a bracket behind it.
size_t AddressLength(std::u16string_view text);
// The same as a target, without the characters that only say where a line may end.
std::u16string AddressAtStart(std::u16string_view text);

}  // namespace vexa
