#include "platform/graphics/outline_text.h"

#include <algorithm>
#include <numeric>

#include "platform/fonts/char_map.h"
#include "platform/fonts/stacked_marks.h"
#include "platform/text/ascii_runs.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

constexpr char16_t kFirstBeyondLatin = 0x100, kFirstHebrew = 0x590;
constexpr size_t kMaxFaces = 8;

uint16_t GlyphOf(const Font& face, char32_t character) {
  std::u16string text;
  AppendCodePoint(text, character);
  uint16_t indexes[2] = {kMissingGlyph, kMissingGlyph};
  face.GlyphIndexes(text, indexes);
  return indexes[0];
}

// Of a font of signs. A font of letters that took its place has letters for them.
bool IsCodeOfSign(char32_t character) {
  return character > 0xF020 && character <= 0xF0FF;
}

// The place of a face that has the character; 0, the selected one, when none has it.
uint16_t FaceFor(std::vector<std::shared_ptr<const Font>>& faces, char32_t character) {
  if (GlyphOf(*faces.front(), character) != kMissingGlyph) return 0;
  // It depends on the character alone, so that a text is drawn as it was measured, however it is cut.
  std::u16string family = FamilyForCharacter(character);
  if (family.empty()) return 0;
  for (size_t i = 1; i < faces.size(); ++i)
    if (faces[i]->Request().FaceName() == family && GlyphOf(*faces[i], character) != kMissingGlyph)
      return static_cast<uint16_t>(i);
  if (faces.size() == kMaxFaces) return 0;
  LogFont request = faces.front()->Request();
  request.SetFaceName(family);
  request.lfCharSet = kDefaultCharset;
  std::shared_ptr<const Font> face = Font::Create(request);
  if (GlyphOf(*face, character) == kMissingGlyph && request.lfItalic) {
    request.lfItalic = 0;  // italic faces often have fewer scripts
    face = Font::Create(request);
  }
  if (GlyphOf(*face, character) == kMissingGlyph) return 0;
  faces.push_back(std::move(face));
  return static_cast<uint16_t>(faces.size() - 1);
}

// Blanks, line ends and fillers of half syllables.
bool NeedsNoGlyph(char32_t character) {
  constexpr std::u32string_view kBlanks = U"\u115F\u1160\u1680\u2028\u2029\u2800\u3000\u3164\uFFA0";
  return kBlanks.find(character) != kBlanks.npos;
}

// Control codes, halves of pairs and signs of somebody's own font are none.
bool IsLetter(char32_t character) {
  constexpr char32_t kFirstLetter = 0xA1, kFirstOfPairs = 0xD800, kLastPrivate = 0xF8FF,
                     kPrivatePlanes = 0xF0000;
  return character >= kFirstLetter && character < kPrivatePlanes && (character & 0xFFFE) != 0xFFFE &&
         (character < kFirstOfPairs || character > kLastPrivate);
}

// Glyph 0 is a face's sign for what it lacks. Some have a blank there, and borrow the box of another face.
uint16_t FaceWithBox(std::vector<std::shared_ptr<const Font>>& faces) {
  constexpr std::u16string_view kFamily = u"Arial";
  if (!faces.front()->GlyphOutline(0).points.empty()) return 0;
  for (size_t i = 1; i < faces.size(); ++i)
    if (faces[i]->Request().FaceName() == kFamily) return static_cast<uint16_t>(i);
  if (faces.size() == kMaxFaces) return 0;
  LogFont request = faces.front()->Request();
  request.SetFaceName(kFamily);
  request.lfItalic = 0;
  faces.push_back(Font::Create(request));
  return static_cast<uint16_t>(faces.size() - 1);
}

// No letter changes its place or its form, and the face has them all.
bool IsPlain(const Font& face, std::u16string_view text) {
  if (face.HasAscii() && IsAscii(text)) return true;
  if (!face.HasAscii() && !face.IsSymbol()) {  // a face for one script, or for signs
    for (size_t i = 0; i < text.size(); ++i)
      if (text[i] > u' ' && text[i] < kFirstBeyondLatin && GlyphOf(face, text[i]) == kMissingGlyph)
        return false;
  }
  uint16_t glyphs[64];
  for (size_t i = 0; i < text.size();) {
    if (text[i] < kFirstBeyondLatin) {
      ++i;
      continue;
    }
    size_t end = i;
    while (end < text.size() && text[end] >= kFirstBeyondLatin && end - i < std::size(glyphs)) {
      if (IsRightToLeft(text[end]) || IsHighSurrogate(text[end]) || IsLowSurrogate(text[end])) return false;
      ++end;
    }
    face.GlyphIndexes(text.substr(i, end - i), glyphs);
    if (std::find(glyphs, glyphs + (end - i), kMissingGlyph) != glyphs + (end - i)) return false;
    i = end;
  }
  return true;
}

// Each face says where its marks stand above, below and in its letters. The text is in visual order.
void PlaceMarks(OutlineText& outline, std::u16string_view text) {
  if (std::ranges::none_of(text, [](char16_t c) { return c >= kFirstHebrew; })) return;
  auto glyph = outline.glyphs.begin();
  for (size_t from = 0; from < text.size();) {
    auto marked = glyph;
    size_t to = from;
    for (; to < text.size() && glyph->face == marked->face; ++glyph) NextCodePoint(text, to);
    size_t at = from;
    for (const StackedMark& mark : StackedMarks(*outline.faces[marked->face], text.substr(from, to - from))) {
      for (; at < from + mark.unit; ++marked) NextCodePoint(text, at);
      marked->index = mark.glyph;
      marked->x = mark.x;
      marked->y = mark.y;
    }
    from = to;
  }
}

// The glyphs of a text in visual order. Units say where each character stands in the text as it was written.
void AddGlyphs(OutlineText& result, std::u16string_view text, std::span<const uint32_t> units) {
  const std::shared_ptr<const Font> selected = result.faces.front();
  std::vector<uint16_t> indexes(text.size());
  std::vector<int32_t> advances(text.size());
  selected->GlyphIndexes(text, indexes.data());
  selected->Advances(text, advances.data());
  result.glyphs.reserve(text.size());
  for (size_t i = 0; i < text.size();) {
    OutlineText::Glyph glyph{indexes[i], 0, units[i], advances[i]};
    char32_t character = NextCodePoint(text, i);
    if (glyph.index == kMissingGlyph && IsCodeOfSign(character))
      glyph.index = GlyphOf(*selected, character & 0xFF);
    if (glyph.index == kMissingGlyph && character > ' ' && !IsInvisible(character)) {
      glyph.face = FaceFor(result.faces, character);
      glyph.index = glyph.face ? GlyphOf(*result.faces[glyph.face], character) : 0;
      if (glyph.face) {
        glyph.advance = result.faces[glyph.face]->GlyphAdvance(glyph.index);
      } else if (NeedsNoGlyph(character)) {
        glyph.index = kMissingGlyph;
      } else if (IsLetter(character) && !selected->IsSymbol()) {
        glyph.face = FaceWithBox(result.faces);
        result.missing += character;
      }
    }
    result.glyphs.push_back(glyph);
  }
}

std::vector<uint32_t> UnitsInOrder(std::u16string_view text) {
  std::vector<uint32_t> units(text.size());
  std::iota(units.begin(), units.end(), 0);
  return units;
}

// Returns the text in visual order. Its marks are not placed yet, which changes no advance.
std::u16string AddInOrder(OutlineText& result, std::u16string_view text, bool rightToLeft) {
  std::vector<uint32_t> units = UnitsInOrder(text);
  std::u16string visual(text);
  auto letter = std::find_if(text.begin(), text.end(), IsRightToLeft);
  if (letter != text.end()) {
    // Letters are joined as the face that draws them can.
    CharacterPlacement placed = result.faces[FaceFor(result.faces, *letter)]->Place(text, rightToLeft);
    if (placed.text.size() == text.size() && placed.order.size() == text.size()) {
      for (uint32_t i = 0; i < text.size(); ++i)
        if (placed.order[i] < units.size()) units[placed.order[i]] = i;
      visual = std::move(placed.text);
    }
  }
  AddGlyphs(result, visual, units);
  return visual;
}

}  // namespace

std::shared_ptr<const Font> OutlineFont(const LogFont& request) {
  LogFont large = request;
  large.lfHeight = -kOutlineSize;
  large.lfWidth = large.lfEscapement = large.lfOrientation = 0;
  return Font::Create(large);
}

OutlineText OutlineGlyphs(const std::shared_ptr<const Font>& selected, std::u16string_view text,
                          bool rightToLeft) {
  OutlineText result{.faces = {selected}};
  PlaceMarks(result, AddInOrder(result, text, rightToLeft));
  return result;
}

OutlineText OutlineOrderedGlyphs(const std::shared_ptr<const Font>& selected, std::u16string_view text) {
  OutlineText result;
  result.faces.push_back(selected);
  AddGlyphs(result, text, UnitsInOrder(text));
  PlaceMarks(result, text);
  return result;
}

void OutlineAdvances(const std::shared_ptr<const Font>& selected, std::u16string_view text,
                     int32_t* advances) {
  if (IsPlain(*selected, text)) {
    selected->Advances(text, advances);
    return;
  }
  OutlineText outline{.faces = {selected}};
  AddInOrder(outline, text, false);
  std::fill_n(advances, text.size(), 0);
  for (const OutlineText::Glyph& glyph : outline.glyphs) advances[glyph.unit] += glyph.advance;
}

int64_t OutlineWidth(const std::shared_ptr<const Font>& selected, std::u16string_view text) {
  if (IsPlain(*selected, text)) return selected->TextWidth(text);
  OutlineText outline{.faces = {selected}};
  AddInOrder(outline, text, false);
  int64_t width = 0;
  for (const OutlineText::Glyph& glyph : outline.glyphs) width += glyph.advance;
  return width;
}

}  // namespace vexa
