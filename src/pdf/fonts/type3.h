// A font whose glyphs are small drawings: captured once as outlines, in element fonts of at most 66 glyphs.
#pragma once

#include <bitset>
#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "pdf/objects/stream.h"
#include "platform/fonts/log_font.h"

namespace vexa {

class TVEXA_Type3CharProcs : public TQXPDFStream {
 public:
  explicit TVEXA_Type3CharProcs(TQXPDFFile* owner) : TQXPDFStream(owner, '3') {}
  void Init(PDFFileWithFonts& device, LogFont fontdata, std::u16string_view text);  // captures the glyph
  void WriteStart() override;
  int32_t FWidth = 0;  // thousandths of the font size
  std::string FPSCode;
  TQXRect bbox;
};

// As a stream it is the map from its codes back to characters.
class TVEXA_Type3Element : public TQXPDFStream {
 public:
  static constexpr int32_t kFirstCode = 33;
  static constexpr size_t kMostGlyphs = 66;

  TVEXA_Type3Element(TQXPDFFile* owner, std::u16string_view font)
      : TQXPDFStream(owner, '\0'), FFontName(font) {}
  void WriteStart() override;

  struct Glyph {
    std::u16string text;  // a character, which may be a pair, or a Thai cluster
    int32_t charset;
    std::unique_ptr<TVEXA_Type3CharProcs> procs;
  };
  std::u16string FFontName;
  std::vector<Glyph> CharsProcs;   // the code is the index + 33
  std::bitset<65536> CharDefined;  // single characters that it holds
};

class TVEXA_Type3 {
 public:
  TVEXA_Type3();
  ~TVEXA_Type3();
  // Element font and code of each character; the marks of a Thai cluster get no entries of their own.
  void Prepare(const LogFont& fontdata, std::u16string_view text, std::span<int32_t> Elements,
               std::span<uint8_t> CharIDs);
  // The number of the element and the index of the glyph in it; -1.
  int32_t Find(std::u16string_view text, int32_t charset, int32_t& CharIdx) const;

  std::u16string FontName;
  std::vector<std::unique_ptr<TVEXA_Type3Element>> FElements;
  PDFFileWithFonts* Device = nullptr;
};

}  // namespace vexa
