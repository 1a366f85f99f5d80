// A font program in the file: the whole font, or the part of it that the document used. Fonts with the same
// name and code page share one.
#pragma once

#include <bitset>
#include <memory>
#include <span>
#include <string>

#include "pdf/fonts/truetype_tables.h"
#include "pdf/objects/stream.h"

namespace vexa {

class TQXPDFFontStream : public TQXPDFStream {
 public:
  TQXPDFFontStream(TQXPDFDevice* owner, TQXFontDescriptor* descriptor);
  ~TQXPDFFontStream() override;

  // 0 usable, 1 damaged, 4 no TrueType data.
  uint8_t InitTable();
  void UseChar(int32_t Code, bool Symbol, int32_t GID = -1);
  // False when the font cannot be cut; the target is then not to be used.
  bool SubsetFont(std::string& target);
  void WriteEnd() override;

  std::unique_ptr<TQX_TTF_CMAP> FTTFData;
  std::bitset<65536> FUniFlag;  // used codes
  int32_t FUniCount = 0;
  bool IsType1Font = false;
  std::span<const uint8_t> FProcessFontData;  // the font's own file; the platform keeps it
  bool FbEmbedFont = false;
  bool FNoSubsetPossible = false;
  bool FWrittenWhole = false;  // compressed codes then need a map to the glyphs of the whole font
  TQXFontDescriptor* FDescriptor;
};

}  // namespace vexa
