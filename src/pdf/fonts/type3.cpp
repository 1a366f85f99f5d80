// A glyph:     556 0 0 -212 1000 905 d1 0 w 1 j (outline)     width, box, then how lines would look
// An element:  the same map from codes to characters that other fonts have, of one byte for each code
#include "pdf/fonts/type3.h"

#include <algorithm>

#include "pdf/fonts/file_with_fonts.h"
#include "platform/fonts/char_map.h"
#include "platform/fonts/symbol_characters.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

// A Thai letter and the signs above and below it are one glyph.
bool IsThai(char16_t c) {
  return c >= 0x0E01 && c <= 0x0E5B;
}
bool IsThaiMark(char16_t c) {
  return c == 0x0E31 || (c >= 0x0E33 && c <= 0x0E3A) || (c >= 0x0E47 && c <= 0x0E4E);
}

size_t ClusterLength(std::u16string_view text) {
  size_t length = 1;
  if (IsHighSurrogate(text[0]) && text.size() > 1 && IsLowSurrogate(text[1])) return 2;
  if (IsThai(text[0]))
    while (length < text.size() && IsThaiMark(text[length])) ++length;
  return length;
}

}  // namespace

TVEXA_Type3::TVEXA_Type3() = default;
TVEXA_Type3::~TVEXA_Type3() = default;

void TVEXA_Type3::Prepare(const LogFont& fontdata, std::u16string_view text, std::span<int32_t> Elements,
                          std::span<uint8_t> CharIDs) {
  text = text.substr(0, std::min(Elements.size(), CharIDs.size()));
  size_t length = 0;
  for (size_t i = 0; i < text.size(); i += length) {
    length = ClusterLength(text.substr(i));
    const std::u16string_view glyph = text.substr(i, length);
    if (IsInvisible(glyph[0])) continue;
    int32_t index = 0;
    int32_t element = Find(glyph, fontdata.lfCharSet, index);
    if (element < 0) {
      if (FElements.empty() || FElements.back()->CharsProcs.size() >= TVEXA_Type3Element::kMostGlyphs)
        FElements.push_back(std::make_unique<TVEXA_Type3Element>(Device, FontName));
      TVEXA_Type3Element& last = *FElements.back();
      element = static_cast<int32_t>(FElements.size()) - 1;
      index = static_cast<int32_t>(last.CharsProcs.size());
      auto procs = std::make_unique<TVEXA_Type3CharProcs>(Device);
      procs->Init(*Device, fontdata, glyph);
      last.CharsProcs.push_back({std::u16string(glyph), fontdata.lfCharSet, std::move(procs)});
      if (length == 1) last.CharDefined.set(glyph[0]);
    }
    Elements[i] = element;
    CharIDs[i] = static_cast<uint8_t>(index + TVEXA_Type3Element::kFirstCode);
  }
}

int32_t TVEXA_Type3::Find(std::u16string_view text, int32_t charset, int32_t& CharIdx) const {
  CharIdx = 0;
  for (size_t i = 0; i < FElements.size(); ++i) {
    const TVEXA_Type3Element& element = *FElements[i];
    if (text.size() == 1 && !element.CharDefined.test(text[0])) continue;
    const auto found =
        std::find_if(element.CharsProcs.begin(), element.CharsProcs.end(),
                     [&](const auto& glyph) { return glyph.charset == charset && glyph.text == text; });
    if (found == element.CharsProcs.end()) continue;
    CharIdx = static_cast<int32_t>(found - element.CharsProcs.begin());
    return static_cast<int32_t>(i);
  }
  return -1;
}

void TVEXA_Type3CharProcs::Init(PDFFileWithFonts& device, LogFont fontdata, std::u16string_view text) {
  fontdata.lfEscapement = 0;
  fontdata.lfUnderline = fontdata.lfStrikeOut = 0;
  auto drawing = device.DrawGlyphs(text, fontdata);
  FWidth = drawing.width;
  FPSCode = std::move(drawing.path);
  if (!FPSCode.empty()) FPSCode += "f\n";
  bbox = drawing.box;
}

void TVEXA_Type3CharProcs::WriteStart() {
  Compressed = true;
  TQXPDFStream::WriteStart();
  // Corners, the lower left one first, whichever way the box was measured.
  AppendInt(FContents, FWidth);
  FContents += " 0 ";
  for (int32_t corner : {std::min(bbox.left, bbox.right), std::min(bbox.top, bbox.bottom),
                         std::max(bbox.left, bbox.right), std::max(bbox.top, bbox.bottom)}) {
    AppendInt(FContents, corner);
    FContents += ' ';
  }
  FContents += "d1 0 w 1 j " + FPSCode;
}

void TVEXA_Type3Element::WriteStart() {
  TQXPDFStream::WriteStart();
  FContents =
      "/CIDInit /ProcSet findresource begin\r\n12 dict begin\r\nbegincmap\r\n/CIDSystemInfo <<\r\n"
      "/Registry (Adobe)\r\n/Ordering ()\r\n/Supplement 0\r\n >> def\r\n\r\n/CMapName /Adobe-00 def\r\n"
      "/CMapType 2 def\r\n1 begincodespacerange\r\n<00> <FF>\r\nendcodespacerange\r\n";
  FContents += IntToStr(static_cast<int64_t>(CharsProcs.size())) + " beginbfchar\r\n";
  const SymbolCharacters symbols(FFontName);
  uint32_t code = kFirstCode;
  for (const Glyph& glyph : CharsProcs) {
    std::u16string text;
    for (char16_t character : glyph.text) AppendCodePoint(text, symbols.Of(character));
    FContents.append("<").append(IntToHex(code++, 2)).append("> ");
    FContents.append(TQXCMapString::Hex(text)).append("\r\n");
  }
  FContents += "endbfchar\r\nendcmap\r\nCMapName currentdict /CMap defineresource pop\r\nend\r\nend\r\n";
  Compressed = true;
}

}  // namespace vexa
