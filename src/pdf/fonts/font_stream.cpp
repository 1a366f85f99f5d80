#include "pdf/fonts/font_stream.h"

#include <utility>

#include "pdf/fonts/file_with_fonts.h"
#include "pdf/fonts/font_program.h"
#include "pdf/fonts/subset.h"
#include "platform/fonts/font.h"

namespace vexa {
namespace {

// Readers reach some glyphs by the name of a code, and names do not tell these characters apart.
constexpr std::pair<int32_t, int32_t> kSameNames[] = {
    {0x03A9, 0x2126},  // omega and ohm
    {0x0394, 0x2206},  // delta and increment
    {0x00AD, 0x002D},  // both hyphens
    {0x00A0, 0x0020},
};

bool HasNoInk(int32_t code, bool symbol) {
  return code == 32 || (!symbol && (code == 160 || code == 9));
}

}  // namespace

TQXPDFFontStream::TQXPDFFontStream(PDFFileWithFonts* owner) : TQXPDFStream(owner, 'F'), file(*owner) {}
TQXPDFFontStream::~TQXPDFFontStream() = default;

uint8_t TQXPDFFontStream::InitTable() {
  if (FTTFData || FProcessFontData.empty()) return 0;
  auto tables = std::make_unique<TQX_TTF_CMAP>(FProcessFontData);
  if (tables->FErrorInTTF || tables->FCannotSubset) return tables->FNumOfTables != 0 ? 1 : 4;
  FTTFData = std::move(tables);
  return 0;
}

void TQXPDFFontStream::UseChar(int32_t Code, bool Symbol, int32_t GID) {
  if (Code >= 0 && Code < static_cast<int32_t>(FUniFlag.size())) FUniFlag.set(static_cast<size_t>(Code));
  if (!FTTFData) return;
  TQX_TTF_CMAP& tables = *FTTFData;
  const auto use = [&tables](int32_t glyph) {
    if (glyph < tables.NumGlyphs) tables.GlyphUsed[static_cast<size_t>(glyph)] = true;
  };
  int32_t glyph = GID;
  if (glyph < 0 && Code > 0) {
    const bool byCode = Symbol && tables.HasCharMap && Code < 256;
    glyph = byCode ? tables.CharMap[static_cast<size_t>(Code)] : tables.CharToIndex(Code);
  }
  if (glyph < 0) return;
  use(glyph);
  if (!HasNoInk(Code, Symbol)) tables.used_at_least_one = true;
  for (const auto& [code, other] : kSameNames)
    if (Code == code && !Symbol) use(tables.CharToIndex(other));
}

bool TQXPDFFontStream::IsUsed() const {
  if (!FTTFData) return false;
  return FTTFData->used_at_least_one || (Owner->FPDFAMode != vexaaOff && FUniFlag.any());
}

void TQXPDFFontStream::MakeProgram() {
  if (std::exchange(programMade, true)) return;
  TQX_TTF_CMAP& tables = *FTTFData;
  const bool wholeWanted = file.FNoFontSubsets && FIsCIDFont == qxCIDOff;
  if (wholeWanted) tables.GlyphUsed.assign(tables.GlyphUsed.size(), true);
  if ((!wholeWanted || FOutlines) && SubsetFont(program)) return;
  FWrittenWhole = true;
  program.assign(FProcessFontData.begin(), FProcessFontData.end());
}

bool TQXPDFFontStream::SubsetFont(std::string& target) {
  const TQX_TTF_CMAP& tables = *FTTFData;
  std::vector<uint8_t> converted;
  FontBytes font = FProcessFontData;
  if (FOutlines) font = converted = ConvertOutlines(*FOutlines, tables.GlyphUsed);
  const std::vector<uint8_t> subset =
      FIsCIDFont == qxCIDCompressed ? SubsetWithCodes(font, tables.GlyphUsed, tables.GlyphIndex)
                                    : SubsetWithGlyphNumbers(font, tables.GlyphUsed, FIsCIDFont == qxCIDOff);
  FGlyphsInFile = static_cast<int32_t>(GlyphTables(subset).Count());
  target.assign(subset.begin(), subset.end());
  return !target.empty();
}

void TQXPDFFontStream::WriteEnd() {
  MakeProgram();
  FContents = std::move(program);
  FLength1 = static_cast<int64_t>(FContents.size());
  TQXPDFStream::WriteEnd();
}

}  // namespace vexa
