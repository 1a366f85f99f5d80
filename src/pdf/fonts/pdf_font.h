// A font of the document: its dictionary, its descriptor and what stands beside them in the file.
//
// Fonts come in two forms. A simple one shows texts of 8-bit codes in a code page. A CID font shows codes of
// 16 bits: characters (qxCIDUnicode), which a map leads to glyphs, or 1, 2, 3 in the order of first use
// (qxCIDCompressed).
#pragma once

#include <array>
#include <bitset>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "pdf/fonts/font_stream.h"
#include "pdf/objects/stream.h"
#include "pdf/settings/modes.h"
#include "platform/fonts/font.h"
#include "platform/fonts/font_style.h"

namespace vexa {

enum TQXAsianFont : uint8_t { asNone, asJapan, asKorea, asChinaSimpl, asChina };

constexpr int32_t kFirstCode = 0x20, kLastCode = 0xFF;  // of a simple font

constexpr TFontStyle fsBold = TFontStyle::Bold, fsItalic = TFontStyle::Italic;
// What the system is asked for: an em of 1000 units, as a PDF counts.
LogFont FaceRequest(std::u16string_view name, TFontStyles style, int32_t charset);
std::string_view StyleName(TFontStyles style);  // "BoldItalic", "Bold", "Italic" or nothing

// Widths and codes of 256 characters with the same high byte.
struct TFontWidthsE {
  std::array<uint16_t, 256> CharWidth{};  // thousandths of the font size
  std::array<uint16_t, 256> CharId{};
  std::bitset<256> Used;
};

// The used characters of a CID font. As an object of the file it is the list of their widths.
class TQXPDFWArray : public TQXCustomPDFType {
 public:
  explicit TQXPDFWArray(TQXPDFFile* owner) : TQXCustomPDFType(owner) { FNoStartEndCodes = true; }
  std::string AsString() override;

  // Where a character has its entry. Those beyond U+FFFF get places among the halves of pairs, which are no
  // characters themselves; -1 for a half and when all such places are taken.
  int32_t PlaceOf(int32_t character);
  char32_t CharacterAt(int32_t place) const;

  // Leads the codes of the text to the glyphs of the program.
  void FillMap(TQXCIDToGID& map, const TQXPDFFontStream& program) const;
  // A bit for every code that the program can show, the highest of a byte first.
  std::string CodeSet(const TQXPDFFontStream& program) const;

  // Calls use(place, code, width) for each character.
  template <class Use>
  void ForEachUsed(Use use) const {
    for (int32_t high = 0; high < 256; ++high) {
      const TFontWidthsE* block = FCharWidthUni[static_cast<size_t>(high)].get();
      for (int32_t low = 0; block && low < 256; ++low) {
        const auto i = static_cast<size_t>(low);
        if (block->Used[i]) use(high << 8 | low, block->CharId[i], block->CharWidth[i]);
      }
    }
  }

  std::array<std::unique_ptr<TFontWidthsE>, 256> FCharWidthUni;
  std::u32string FBeyondFFFF;
  // Of the program of the font, beside the characters.
  std::span<const LetterCluster> Clusters() const {
    return FProgram ? std::span<const LetterCluster>(FProgram->FClusters) : std::span<const LetterCluster>();
  }
  const TQXPDFFontStream* FProgram = nullptr;
  bool FCodesArePlaces = false;  // qxCIDUnicode: the text holds places, CharId is the glyph
  int32_t DefaultWidth = 1000;
};

class TQXCIDToGID : public TQXPDFStream {
 public:
  explicit TQXCIDToGID(TQXPDFFile* owner) : TQXPDFStream(owner, 'G') {}
  void WriteStart() override {}  // filled before
  void Put(int32_t code, uint16_t glyph);
};

// Leads from the codes of a font back to characters, so that text can be searched and copied.
class TQXCMapString : public TQXPDFStream {
 public:
  explicit TQXCMapString(TQXPDFFile* owner);
  void WriteStart() override {}  // begun by the constructor
  // Each code of a simple font stands for a character of MapString, from FirstChar on.
  void WriteSimpleMap();
  void WriteMap(const TQXPDFWArray& widths);
  static std::string Hex(std::u16string_view text);  // <00C4>

  std::u16string MapString;
  int32_t FirstChar = 0;
  std::u16string SymbolFont;  // its codes stand for the signs of this face

 private:
  struct Entry {
    int32_t code;
    std::u16string letters;  // one, or a cluster
    bool Follows(const Entry& other) const;
  };
  void Finish(int32_t digits, std::vector<Entry> entries);
};

class TQXFontDescriptor : public TQXCustomPDFType {
 public:
  explicit TQXFontDescriptor(PDFFileWithFonts* owner);
  std::string AsString() override;
  std::string FontName() const;  // with the mark of a subset
  void SetAsianFont(TQXAsianFont kind, TFontStyles style);

  std::string FFontName;
  // Thousandths of the font size.
  int32_t FAscent = 0, FHeight = 0, FBaseline = 0, FTMHeight = 0, FCapHeight = 0, FDescent = 0, FFlags = 0;
  TQXRect FFontBBox;
  int32_t FItalicAngle = 0;  // tenths of a degree
  int32_t FStemV = 0, FAvgWidth = 0, FLeading = 0, FMaxWidth = 0, FXHeight = 0;
  TQXPDFFontStream* FFontStream = nullptr;  // none: the font is not embedded
  bool FEmbedded = false;
  TQXAsianFont FaAsianFont = asNone;
  std::unique_ptr<TQXPDFName> FAsianDesc;  // the descendant font
  std::unique_ptr<TQXPDFName> FAsianCID;
  TQXPDFCidFontMode FIsCIDFont = qxCIDOff;
  std::unique_ptr<TQXPDFStream> FCIDSetStream;  // the codes that a CID font can show

 private:
  const PDFFileWithFonts& file;
};

class TQXPDFFont : public TQXPDFName {
 public:
  TQXPDFFont(PDFFileWithFonts* owner, std::string_view text, bool isType3);
  ~TQXPDFFont() override;
  std::string AsReferenceArrayString() override;
  void WriteIt() override;

  // Measures the font, decides how it is embedded and finds or makes its program. Name becomes the face that
  // was really found. Raises an Error when there is no such font to measure.
  void LoadTTFData(std::u16string& Name, bool NoCID);
  // The characters of the 8-bit codes of a text; a symbol font has its codes for characters.
  std::u16string DecodeCodes(std::string_view codes) const;
  void MarkUsed(std::u16string_view text);
  bool IsCIDFont() const { return FFontDescriptor && FFontDescriptor->FIsCIDFont != qxCIDOff; }

  std::u16string WindowsFontName, OrgWindowsFontName, ReplacementName;
  bool FIsBase14Font = false;
  TFontStyles Style;
  int32_t CharSet = 0, CodePage = 1252;
  bool IsForShapedText = false;            // with codes for clusters, whatever codes other texts have
  int32_t Nr = 0;                          // from 1; the resource name is "F" and this number
  std::unique_ptr<TQXPDFNumArray> FWidth;  // of the codes from kFirstCode to kLastCode
  std::unique_ptr<TQXFontDescriptor> FFontDescriptor;
  std::unique_ptr<TQXCMapString> FCMap;
  std::unique_ptr<TQXPDFWArray> FWArray;
  std::unique_ptr<TQXCIDToGID> FCIDToGID;
  TQXAsianFont IsAsianFont = asNone;
  std::unique_ptr<TVEXA_Type3> FType3Font;
  std::vector<std::unique_ptr<TQXCustomPDFType>> FType3FontElements;
  int32_t lfWidth = 0;
  std::shared_ptr<const Font> FPlatformFont;  // 1000 units an em; none for Type 3 fonts and the base 14

 private:
  PDFFileWithFonts& file;
  std::array<bool, 256> latinUsed{};  // what MarkUsed has seen of the first 256 characters
  void SelectFace(std::u16string& Name);
  void MeasureFace(const std::u16string& Name);
  void MeasureCodes();
  TQXPDFCidFontMode ChooseCIDMode(bool NoCID) const;
  bool IsToBeEmbedded(const std::u16string& Name, bool NoCID) const;
  TQXPDFFontStream* FindFontStream();
  void MakeCompanions();
  void WriteType3();
  void WriteCIDFont();
  void WriteSimpleFont();
  void WriteDictionary(std::string_view text);
};

}  // namespace vexa
