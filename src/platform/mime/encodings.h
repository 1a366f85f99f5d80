// How a message carries bytes and text that are not short lines of ASCII.
#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace vexa {

using ByteSink = std::function<void(std::string_view)>;

// Both write lines of at most 76 characters that end with CR LF, but for the last, and hand them out one by
// one.
void EncodeQuotedPrintable(std::string_view bytes, const ByteSink& write);
void EncodeBase64Lines(std::string_view bytes, const ByteSink& write);
std::string DecodeQuotedPrintable(std::string_view text);  // a "=" that starts nothing stays
// From "begin 644 name" to "end"; a text without such a line stays.
std::string DecodeUuencode(std::string_view text);
// For format=flowed with delsp=yes: a blank before a line end tells that the program of the sender has broken
// the line there, perhaps within a word. The marks of a quote (">") are on each of its lines.
std::string JoinSoftLines(std::string_view text);

// For a header: ASCII as it is, all else as "=?UTF-8?B?...?=" on as many lines as it takes.
std::string EncodeHeaderText(std::u16string_view text);

}  // namespace vexa
