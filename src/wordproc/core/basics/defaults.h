// Settings that all documents of the process share. A host may change them at any time, from any thread.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <string_view>

namespace vexa {

// The font of new documents and of text that names none.
std::u16string QXDefaultFontName();  // "Arial"
void SetQXDefaultFontName(std::u16string_view name);
inline std::atomic<float> QXDefaultFontSize{11};  // points

// Symbols of this font are emojis.
std::u16string QXEmojiFontName();  // "Segoe UI Emoji"
void SetQXEmojiFontName(std::u16string_view name);

// Bulleted lists that choose no bullet of their own. Without a font name the text's own font draws it.
constexpr char16_t QXBulletChar = u'\u2022';
constexpr int32_t QXBulletIndent = 360;  // twips
std::u16string QXBulletFont();
void SetQXBulletFont(std::u16string_view name);

// Pixel sizes of pictures, pages on the desktop and web pages become lengths with it.
inline std::atomic<int32_t> QXScreenPixelsPerInch{96};

enum class QXUnit : uint8_t { Inch = 1, Centimetre = 2 };
inline std::atomic<QXUnit> QXDefaultUnit{QXUnit::Inch};

// Draws coloured single border lines black and dotted.
inline std::atomic<bool> QXBorderColoredAsDotted{false};

}  // namespace vexa
