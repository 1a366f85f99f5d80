#include "platform/fonts/symbol_font.h"

#include <ft2build.h>
#include FT_OUTLINE_H

#include <algorithm>
#include <optional>
#include <string>
#include <utility>

#include "platform/fonts/face_cache.h"
#include "platform/fonts/sfnt.h"

namespace vexa {
namespace {

constexpr int32_t kUnitsPerEm = 2048;
constexpr uint32_t kFirstCode = 0x20;
constexpr uint32_t kCodes = 0x100 - kFirstCode;
constexpr char32_t kNone = 0xFFFD;
constexpr uint16_t kRestrictedLicense = 2;

struct Glyph {
  uint16_t advance = 0;
  TQXRect box;  // top is the larger value
  uint32_t points = 0, contours = 0;
  std::vector<uint8_t> bytes;  // as 'glyf' has them
};

constexpr int kFullSize = 100;

struct Sign {
  const Face* face;
  uint16_t glyph;
  int percent = kFullSize;
};

bool IsPrivate(char32_t character) {
  return character >= 0xE000 && character < 0xF900;
}

std::optional<Sign> FindIn(const InstalledFace& installed, char32_t character) {
  if (!installed.trueType || !installed.Has(character)) return std::nullopt;
  const Face* face = OpenFace(installed);
  if (!face || face->Format() != OutlineFormat::TrueType ||
      face->Metrics().embeddingRights == kRestrictedLicense)
    return std::nullopt;
  const uint16_t glyph = face->Characters().Glyph(character);
  if (glyph == 0) return std::nullopt;
  return Sign{face, glyph};
}

// The newest release, which has the most signs.
const InstalledFace* RegularFace(std::u16string_view family) {
  const InstalledFace* newest = nullptr;
  for (const InstalledFace* face : FacesNamed(family))
    if (face->weight == 400 && !face->italic && face->width == 100 &&
        (!newest || face->version > newest->version))
      newest = face;
  return newest;
}

std::optional<Sign> FindSign(const SymbolFont& font, char32_t character) {
  static constexpr std::u16string_view kForSigns[] = {u"OpenSymbol", u"DejaVu Sans"};
  static constexpr std::u16string_view kForLetters[] = {u"Liberation Serif", u"OpenSymbol", u"DejaVu Sans"};
  const std::span<const std::u16string_view> families =
      font.letters ? std::span<const std::u16string_view>(kForLetters) : kForSigns;
  for (std::u16string_view family : families) {
    // A private character means something else in every other font.
    if (IsPrivate(character) && family != u"OpenSymbol") continue;
    if (const InstalledFace* face = RegularFace(family))
      if (const auto sign = FindIn(*face, character)) return sign;
  }
  if (IsPrivate(character)) return std::nullopt;
  for (const InstalledFace* face : FacesByPreference())
    if (const auto sign = FindIn(*face, character)) return sign;
  return std::nullopt;
}

// The characters that show a code, best first.
std::u32string CharactersOf(const SymbolFont& font, uint32_t code, std::u32string_view word) {
  std::u32string characters;
  for (const OpenSymbolRange& range : font.openSymbol)
    if (code >= range.first && code <= range.last) characters += range.character + (code - range.first);
  return characters.append(word);
}

int32_t Scaled(int64_t value, int32_t unitsPerEm) {
  const int64_t scaled = value * kUnitsPerEm;
  return static_cast<int32_t>((scaled + (scaled < 0 ? -unitsPerEm : unitsPerEm) / 2) / unitsPerEm);
}

// i16 contours, box (left, bottom, right, top), u16 last point of each contour, u16 0 instructions,
// a flag a point (1 on the curve), x distances, y distances, all in 16 bits.
void WriteOutline(const FT_Outline& outline, int32_t unitsPerEm, int percent, Glyph& glyph) {
  glyph.points = static_cast<uint32_t>(outline.n_points);
  glyph.contours = static_cast<uint32_t>(outline.n_contours);
  FT_BBox whole;
  FT_Outline_Get_CBox(&outline, &whole);
  // A larger sign grows from its middle, so that it stays beside the letters.
  const FT_Pos lowered = (whole.yMin + whole.yMax) / 2 * (percent - kFullSize);
  std::vector<TQXPoint> points(glyph.points);
  for (uint32_t i = 0; i < glyph.points; ++i)
    points[i] = {Scaled(outline.points[i].x * percent, unitsPerEm * kFullSize),
                 Scaled(outline.points[i].y * percent - lowered, unitsPerEm * kFullSize)};
  const auto [left, right] =
      std::minmax_element(points.begin(), points.end(), [](auto a, auto b) { return a.x < b.x; });
  const auto [bottom, top] =
      std::minmax_element(points.begin(), points.end(), [](auto a, auto b) { return a.y < b.y; });
  glyph.box = {left->x, top->y, right->x, bottom->y};

  std::vector<uint8_t>& out = glyph.bytes;
  for (int32_t value :
       {int32_t(glyph.contours), glyph.box.left, glyph.box.bottom, glyph.box.right, glyph.box.top})
    AppendBig16(out, static_cast<uint32_t>(value));
  for (uint32_t i = 0; i < glyph.contours; ++i) AppendBig16(out, static_cast<uint32_t>(outline.contours[i]));
  AppendBig16(out, 0);
  for (uint32_t i = 0; i < glyph.points; ++i) out.push_back(outline.tags[i] & FT_CURVE_TAG_ON);
  int32_t last = 0;
  for (const TQXPoint& point : points)
    AppendBig16(out, static_cast<uint32_t>(point.x - std::exchange(last, point.x)));
  last = 0;
  for (const TQXPoint& point : points)
    AppendBig16(out, static_cast<uint32_t>(point.y - std::exchange(last, point.y)));
  out.resize((out.size() + 3) / 4 * 4);
}

Glyph CopyGlyph(const Sign& sign) {
  Glyph glyph;
  const int32_t unitsPerEm = sign.face->Metrics().unitsPerEm;
  const int64_t advance = int64_t{sign.face->Advance(sign.glyph)} * sign.percent;
  glyph.advance = static_cast<uint16_t>(std::min(Scaled(advance, unitsPerEm * kFullSize), 0xFFFF));
  sign.face->WithOutline(
      sign.glyph, [&](const FT_Outline& outline) { WriteOutline(outline, unitsPerEm, sign.percent, glyph); });
  return glyph;
}

class Writer {
 public:
  Writer(const SymbolFont& font, std::vector<Glyph> glyphs, const std::vector<bool>& present)
      : font_(font), glyphs_(std::move(glyphs)), present_(present) {
    for (const Glyph& glyph : glyphs_) {
      maxAdvance_ = std::max<uint32_t>(maxAdvance_, glyph.advance);
      maxPoints_ = std::max(maxPoints_, glyph.points);
      maxContours_ = std::max(maxContours_, glyph.contours);
      box_ = {std::min(box_.left, glyph.box.left), std::max(box_.top, glyph.box.top),
              std::max(box_.right, glyph.box.right), std::min(box_.bottom, glyph.box.bottom)};
    }
  }

  std::vector<uint8_t> Write() {
    WriteGlyphs();
    Put("head", {0x00010000, 0x00010000, 0, 0x5F0F3CF5},
        {3, kUnitsPerEm, 0, 0, 0, 0, 0, 0, 0, 0, box_.left, box_.bottom, box_.right, box_.top, 0, 8, 2, 1,
         0});
    Put("hhea", {0x00010000},
        {font_.ascent, -font_.descent, 0, int32_t(maxAdvance_), box_.left, 0, box_.right, 1, 0, 0, 0, 0, 0, 0,
         0, int32_t(glyphs_.size())});
    Put("maxp", {0x00010000},
        {int32_t(glyphs_.size()), int32_t(maxPoints_), int32_t(maxContours_), 0, 0, 2, 0, 0, 0, 0, 0, 0, 0,
         0});
    Put("post", {0x00030000, 0}, {-220, 150, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
    WriteOs2();
    WriteCharacters();
    WriteNames();
    std::vector<FontTable> tables;
    for (const auto& [tag, bytes] : tables_) tables.push_back({tag, bytes});
    return WriteFontFile(std::move(tables));
  }

 private:
  std::vector<uint8_t>& Table(const char (&tag)[5]) { return tables_.emplace_back(FontTag(tag), 0).second; }

  void Put(const char (&tag)[5], std::initializer_list<uint32_t> longs,
           std::initializer_list<int32_t> shorts) {
    std::vector<uint8_t>& out = Table(tag);
    for (uint32_t value : longs) AppendBig32(out, value);
    for (int32_t value : shorts) AppendBig16(out, static_cast<uint32_t>(value));
  }

  void WriteGlyphs() {
    std::vector<uint8_t> outlines, offsets, advances;
    for (const Glyph& glyph : glyphs_) {
      AppendBig32(offsets, static_cast<uint32_t>(outlines.size()));
      AppendBig16(advances, glyph.advance);
      AppendBig16(advances, static_cast<uint32_t>(glyph.box.left));
      outlines.insert(outlines.end(), glyph.bytes.begin(), glyph.bytes.end());
    }
    AppendBig32(offsets, static_cast<uint32_t>(outlines.size()));
    Table("glyf") = std::move(outlines);
    Table("loca") = std::move(offsets);
    Table("hmtx") = std::move(advances);
  }

  void WriteOs2() {
    uint32_t sum = 0, count = 0;
    for (const Glyph& glyph : glyphs_) sum += glyph.advance, count += glyph.advance > 0;
    std::vector<uint8_t>& out = Table("OS/2");
    // Version, average width, weight, width, rights, sub- and superscripts, strike-out.
    for (int32_t value : {1, int32_t(sum / std::max(1u, count)), 400, 5, 0, 1434, 1331, 0, 283, 1434, 1331, 0,
                          977, 102, 530, 0})
      AppendBig16(out, static_cast<uint32_t>(value));
    out.insert(out.end(), {5, 0, 0, 0, 0, 0, 0, 0, 0, 0});  // PANOSE: pictures
    out.resize(out.size() + 16 + 4);                        // Unicode ranges, maker
    for (int32_t value : {0x40, 0xF020, 0xF0FF, int32_t(font_.ascent), -int32_t(font_.descent), 0,
                          int32_t(font_.ascent), int32_t(font_.descent)})
      AppendBig16(out, static_cast<uint32_t>(value));
    AppendBig32(out, 0x80000000);  // the code page of symbol fonts
    AppendBig32(out, 0);
  }

  // Glyph 1 is the first code. Format 0 has a byte for each code; format 4 one segment for U+F020 to U+F0FF
  // with a list of glyphs, and the one that ends it.
  void WriteCharacters() {
    const auto glyphOf = [this](uint32_t code) {
      return present_[code - kFirstCode] ? code - kFirstCode + 1 : 0;
    };
    std::vector<uint8_t>& out = Table("cmap");
    constexpr uint32_t kByteMap = 4 + 2 * 8, kByteMapSize = 262, kSegmentsSize = 16 + 2 * 8 + 2 * kCodes;
    AppendBig32(out, 2);
    AppendBig32(out, 1 << 16 | 0);
    AppendBig32(out, kByteMap);
    AppendBig32(out, 3 << 16 | 0);
    AppendBig32(out, kByteMap + kByteMapSize);
    for (uint32_t value : {0u, kByteMapSize, 0u}) AppendBig16(out, value);
    for (uint32_t code = 0; code < 0x100; ++code)
      out.push_back(static_cast<uint8_t>(code < kFirstCode ? 0 : glyphOf(code)));
    for (uint32_t value :
         {4u, kSegmentsSize, 0u, 4u, 4u, 1u, 0u, 0xF0FFu, 0xFFFFu, 0u, 0xF020u, 0xFFFFu, 0u, 1u, 4u, 0u})
      AppendBig16(out, value);
    for (uint32_t code = kFirstCode; code < 0x100; ++code) AppendBig16(out, glyphOf(code));
  }

  // u16 0, u16 names, u16 where the texts start; each name: platform 3, encoding 0, English, its meaning,
  // length, offset; then the texts in UTF-16.
  void WriteNames() {
    std::vector<uint8_t>& out = Table("name");
    const std::string family(font_.name.begin(), font_.name.end());
    const std::pair<uint32_t, std::string> names[] = {
        {1, family}, {2, "Regular"}, {4, family}, {6, std::string(font_.postScriptName)}};
    for (uint32_t value : {0u, 4u, 6u + 4u * 12u}) AppendBig16(out, value);
    std::vector<uint8_t> texts;
    for (const auto& [meaning, text] : names) {
      for (uint32_t value : {3u, 0u, 0x409u, meaning, uint32_t(text.size() * 2), uint32_t(texts.size())})
        AppendBig16(out, value);
      for (char c : text) AppendBig16(texts, static_cast<uint8_t>(c));
    }
    out.insert(out.end(), texts.begin(), texts.end());
  }

  const SymbolFont& font_;
  std::vector<Glyph> glyphs_;
  const std::vector<bool>& present_;
  uint32_t maxAdvance_ = 0, maxPoints_ = 0, maxContours_ = 0;
  TQXRect box_;
  std::vector<std::pair<uint32_t, std::vector<uint8_t>>> tables_;
};

}  // namespace

std::vector<uint8_t> MakeSymbolFont(const SymbolFont& font) {
  std::vector<Glyph> glyphs(1 + kCodes);
  std::vector<bool> present(kCodes);
  std::u32string_view words = font.signs;
  for (uint32_t code = kFirstCode; code < 0x100; ++code) {
    std::u32string characters = U" ";
    if (code != kFirstCode) {
      const std::u32string_view word = words.substr(0, words.find(U' '));
      words.remove_prefix(std::min(words.size(), word.size() + 1));
      characters = CharactersOf(font, code, word);
    }
    for (char32_t character : characters) {
      if (character == kNone) continue;
      auto sign = FindSign(font, character);
      if (!sign) continue;
      // The bullets of lists are larger than those in text.
      constexpr uint32_t kBullet = 0xB7;
      if (font.letters && code == kBullet) sign->percent = 150;
      // What a missing code shows comes from the font that gave the first sign.
      if (glyphs[0].bytes.empty()) glyphs[0] = CopyGlyph({sign->face, 0});
      glyphs[code - kFirstCode + 1] = CopyGlyph(*sign);
      present[code - kFirstCode] = true;
      break;
    }
  }
  if (std::none_of(present.begin(), present.end(), [](bool has) { return has; })) return {};
  return Writer(font, std::move(glyphs), present).Write();
}

}  // namespace vexa
