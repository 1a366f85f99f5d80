// Amounts as data fields have them, written for people: "1,050.00", "$90.00", "5 EUR", "(12.50)".
#pragma once

#include <optional>
#include <string_view>

namespace vexa {

// The last number of a text, as in "3 x 4.00". What stands in brackets behind another one is a remark, and
// the 2 of "5.00 m2" part of a word. "(" and "-" before the first number turn its sign, and a minus behind it
// makes it negative. An empty text is 0. Throws a ConvertError for two decimal separators.
std::optional<double> QXRepExtractNumber(std::u16string_view text);
// The same, but a text with two decimal separators, such as "28.12.2026", has no number.
std::optional<double> AmountIn(std::u16string_view text);

// Whether two texts are amounts that can be compared. "A 12" and "B 12" have other words beside their
// numbers, and "10-1" is no number. With ofOneUnit "5 EUR" and "5" differ too.
bool AreAmountsAlike(std::u16string_view left, std::u16string_view right, bool ofOneUnit);

}  // namespace vexa
