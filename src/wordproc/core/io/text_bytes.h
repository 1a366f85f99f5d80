// Texts as bytes, without losing the characters that the system code page lacks.
#pragma once

#include <string>
#include <string_view>

namespace vexa {

// RTF with escapes for its letters beyond ASCII, or only for what the system code page lacks. The raw data of
// its pictures stays as it is.
enum class RtfEscapes { BeyondAscii, BeyondSystem };
std::string RtfBytes(std::u16string_view text, RtfEscapes escapes);

// The bytes that a reader needs to see every character: RTF with escapes for what the system code page lacks,
// and other text as UTF-8 behind its byte-order mark, unless it is all ASCII.
std::string BytesForReader(std::u16string_view text);

// The text in the system code page where all of it fits, else in UTF-8 behind its byte-order mark.
std::string BytesForTextFile(std::u16string_view text);

// Whether a format's bytes are UTF-16.
bool IsUtf16Format(std::u16string_view format);

// A host's texts are UTF-16 in every format. For the reader of a format:
std::string BytesForReader(std::u16string_view text, std::u16string_view format);
// For a writer: what to have written in place of a plain format, so that no letter is lost, and its text.
std::u16string FormatForText(std::u16string_view format);
std::u16string TextOfWriter(std::string_view bytes, std::u16string_view format);

}  // namespace vexa
