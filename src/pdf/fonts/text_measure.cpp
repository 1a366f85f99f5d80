// How wide texts are, as a reader of the file will place them, and which characters they use.
#include <algorithm>

#include "pdf/fonts/file_with_fonts.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

constexpr double kUnits = 1000;  // an em, in the lists of widths
constexpr int32_t kNoWidth = -1;

// Thousandths of the font size; none for a code that the font does not have.
int32_t WidthOfCode(const TQXPDFFont& font, char code) {
  const int32_t index = static_cast<uint8_t>(code) - kFirstCode;
  if (font.FWidth) return index >= 0 && index < font.FWidth->Count() ? font.FWidth->Value(index) : kNoWidth;
  return font.FPlatformFont->TextWidth(font.DecodeCodes({&code, 1}));
}

}  // namespace

double DocumentFonts::TextWidth(const TQXPDFFont& font, std::string_view text, float size) const {
  if (!font.FPlatformFont) return 0;
  int64_t sum = 0;
  for (char code : text) sum += std::max(0, WidthOfCode(font, code));
  return static_cast<double>(sum) / kUnits * size;
}

double DocumentFonts::TextWidthW(const TQXPDFFont& font, std::u16string_view text, float size) const {
  if (!font.FPlatformFont) return 0;
  int64_t sum = font.FPlatformFont->TextWidth(text);
  if (Owner->SPACE_NO_WIDTH)
    sum -= std::count(text.begin(), text.end(), u' ') * font.FPlatformFont->TextWidth(u" ");
  return static_cast<double>(sum) / kUnits * size;
}

bool DocumentFonts::TextWidthArray(const TQXPDFFont& font, std::string_view text, float size,
                                   std::span<int32_t> widths, double scale) const {
  if (!font.FPlatformFont) return false;
  const size_t count = std::min(text.size(), widths.size());
  if (font.FWidth && size * scale == kUnits) {  // as texts are measured that go to a page
    const std::span<const int32_t> known = font.FWidth->FList;
    for (size_t i = 0; i < count; ++i) {
      const size_t index = static_cast<uint8_t>(text[i]) - size_t{kFirstCode};
      if (index < known.size()) widths[i] = known[index];
    }
    return true;
  }
  for (size_t i = 0; i < count; ++i) {
    const int32_t width = WidthOfCode(font, text[i]);
    if (width != kNoWidth) widths[i] = Round(width / kUnits * size * scale);
  }
  return true;
}

bool DocumentFonts::TextWidthArrayW(const TQXPDFFont& font, std::u16string_view text, float size,
                                    std::span<int32_t> widths, double scale) const {
  if (!font.FPlatformFont) return false;
  text = text.substr(0, widths.size());
  font.FPlatformFont->Advances(text, widths.data());
  for (int32_t& width : widths.first(text.size())) width = Round(width / kUnits * size * scale);
  return true;
}

void DocumentFonts::UsedChars(TQXPDFFont& font, std::string_view text) {
  if (font.FPlatformFont) font.MarkUsed(font.DecodeCodes(text));
}

void DocumentFonts::UsedCharsW(TQXPDFFont& font, std::u16string_view text) {
  font.MarkUsed(text);
}

namespace {

[[gnu::noinline]] int32_t EnterUsedCharacter(TQXPDFFont& font, int32_t code, int32_t gid, int32_t& width) {
  TQXPDFWArray& characters = *font.FWArray;
  const int32_t place = characters.PlaceOf(code);
  if (place < 0) return 0;
  std::unique_ptr<TFontWidthsE>& block = characters.FCharWidthUni[static_cast<size_t>(place >> 8)];
  if (!block) block = std::make_unique<TFontWidthsE>();
  const auto low = static_cast<size_t>(place & 0xFF);
  if (!block->Used[low]) {
    TQXPDFFontStream& stream = *font.FFontDescriptor->FFontStream;
    TQX_TTF_CMAP& tables = *stream.FTTFData;
    if (gid <= 0 || gid >= tables.NumGlyphs) return 0;
    const auto glyph = static_cast<size_t>(gid);
    stream.UseChar(place, false, gid);
    // Fonts that share the program share its numbering.
    if (tables.GlyphIndex[glyph] == 0)
      tables.GlyphIndex[glyph] = static_cast<uint16_t>(characters.FCodesArePlaces ? gid : ++tables.UsedCount);
    block->Used.set(low);
    block->CharId[low] = tables.GlyphIndex[glyph];
    block->CharWidth[low] =
        static_cast<uint16_t>(!characters.FCodesArePlaces && width > 0
                                  ? width
                                  : MulDiv(tables.GlyphWidth[glyph], 1000, tables.ttf_unitsPerEm));
  }
  width = block->CharWidth[low];
  return characters.FCodesArePlaces ? place : block->CharId[low];
}

}  // namespace

int32_t DocumentFonts::UsedCharGID(TQXPDFFont& font, int32_t Code, int32_t GID, int32_t& Width) {
  if (!font.IsCIDFont()) return 0;
  // Nearly every character of a text has been used before, and its place is its code.
  constexpr int32_t kFirstSurrogate = 0xD800;
  const TQXPDFWArray& characters = *font.FWArray;
  const TFontWidthsE* block = Code >= 0 && Code < kFirstSurrogate
                                  ? characters.FCharWidthUni[static_cast<size_t>(Code >> 8)].get()
                                  : nullptr;
  const auto low = static_cast<size_t>(Code & 0xFF);
  if (!block || !block->Used[low]) return EnterUsedCharacter(font, Code, GID, Width);
  Width = block->CharWidth[low];
  return characters.FCodesArePlaces ? Code : block->CharId[low];
}

bool DocumentFonts::KnownAsciiCodes(const TQXPDFFont& font, std::u16string_view text, char* codes,
                                    int32_t* widths) const {
  const TFontWidthsE* block = font.IsCIDFont() ? font.FWArray->FCharWidthUni[0].get() : nullptr;
  if (!block) return false;
  const bool codesArePlaces = font.FWArray->FCodesArePlaces;
  for (const char16_t c : text) {
    if (!block->Used[c]) return false;
    const uint16_t code = codesArePlaces ? c : block->CharId[c];
    *codes++ = static_cast<char>(code >> 8);
    *codes++ = static_cast<char>(code);
    *widths++ = block->CharWidth[c];
  }
  return true;
}

}  // namespace vexa
