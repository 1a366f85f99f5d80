// A font of the document: its dictionary, its descriptor and what stands beside them in the file.
#pragma once

#include <array>
#include <bitset>
#include <memory>
#include <string>
#include <vector>

#include "pdf/device/modes.h"
#include "pdf/fonts/font_stream.h"
#include "pdf/objects/stream.h"
#include "platform/fonts/font.h"

namespace vexa {

enum TQXAsianFont : uint8_t { asNone, asJapan, asKorea, asChinaSimpl, asChina };

enum TFontStyleFlag : uint8_t { fsBold, fsItalic, fsUnderline, fsStrikeOut };
using TFontStyles = Set<TFontStyleFlag, uint8_t>;

// Widths and codes of 256 characters with the same high byte; 0 means none.
struct TFontWidthsE {
  std::array<uint16_t, 256> CharWidth{};
  std::array<uint16_t, 256> CharId{};
};

class TQXPDFWArray : public TQXCustomPDFType {
 public:
  explicit TQXPDFWArray(TQXPDFDevice* owner) : TQXCustomPDFType(owner) { FNoStartEndCodes = true; }
  void WriteArray(TQXCIDToGID* map);  // fills the map as well when there is one
  std::array<std::unique_ptr<TFontWidthsE>, 256> FCharWidthUni;
  int32_t LastGID = 0;
  int32_t DefaultWidth = 1000;
};

class TQXCIDToGID : public TQXPDFStream {
 public:
  explicit TQXCIDToGID(TQXPDFDevice* owner) : TQXPDFStream(owner, 'G') {}
  void WriteStart() override {}  // filled before
};

class TQXCMapString : public TQXPDFStream {
 public:
  explicit TQXCMapString(TQXPDFDevice* owner);
  void WriteStart() override {}  // filled before
  void WriteMap(TQXPDFWArray* widths);
  bool FIsClosed = false;
  bool FIsUnicode = false;
  std::u16string MapString;  // of the codes of a simple font, from FirstChar
  int32_t FirstChar = 0;
  bool SimpleMap = false;  // every code is its own character
};

class TQXFontDescriptor : public TQXCustomPDFType {
 public:
  explicit TQXFontDescriptor(TQXPDFDevice* owner) : TQXCustomPDFType(owner) {}
  ~TQXFontDescriptor() override;
  std::string AsString() override;
  std::string FontName() const;  // with the mark of a subset
  void SetAsianFont(TQXAsianFont kind, std::string_view styleSuffix);

  TQXPDFFont* FFont = nullptr;
  std::string FFontName;
  // Thousandths of the font size.
  int32_t FAscent = 0, FHeight = 0, FBaseline = 0, FTMHeight = 0, FCapHeight = 0, FDescent = 0, FFlags = 0;
  TQXRect FFontBBox;
  int32_t FItalicAngle = 0;  // tenths of a degree
  int32_t FStemV = 0, FAvgWidth = 0, FLeading = 0, FMaxWidth = 0, FXHeight = 0;
  double FHeightMult = 1;
  TQXPDFFontStream* FFontStream = nullptr;
  bool FEmbedded = false;
  bool FNoSubsetPossible = false;
  std::vector<int32_t> FCharToIndex;  // glyphs of the 8-bit codes
  TQXAsianFont FaAsianFont = asNone;
  std::unique_ptr<TQXPDFName> FAsianDesc;  // the descendant font
  std::unique_ptr<TQXPDFName> FAsianCID;
  TQXPDFCidFontMode FIsCIDFont = qxCIDOff;
  std::unique_ptr<TQXPDFStream> FCIDSetStream;
};

class TQXPDFFont : public TQXPDFName {
 public:
  TQXPDFFont(TQXPDFDevice* owner, std::string_view text, bool isType3);
  ~TQXPDFFont() override;
  std::string AsReferenceArrayString() override;
  void WriteIt() override;

  // Measures the font, decides how it is embedded and finds or makes its program. Name becomes the face that
  // was really found, BaseName its form for the file. Raises an Error when there is no such font to measure.
  void LoadTTFData(std::u16string& Name, std::string& BaseName, int32_t Charset, bool NoCID);

  std::u16string WindowsFontName, OrgWindowsFontName, ReplacementName;
  bool FIsBase14Font = false;
  TFontStyles Style;
  int32_t CharSet = 0, FontCharset = 0, CodePage = 1252;
  int32_t Nr = 0;  // from 1; the resource name is "F" and this number
  int32_t FFirstChar = 0, FLastChar = 0;
  std::unique_ptr<TQXPDFNumArray> FWidth;
  std::unique_ptr<TQXFontDescriptor> FFontDescriptor;
  bool CannotSubsetFont = false;
  std::unique_ptr<TQXCMapString> FCMap;
  std::unique_ptr<TQXPDFWArray> FWArray;
  std::unique_ptr<TQXCIDToGID> FCIDToGID;
  TQXAsianFont IsAsianFont = asNone;
  std::unique_ptr<TVEXA_Type3> FType3Font;
  std::vector<std::unique_ptr<TQXCustomPDFType>> FType3FontElements;
  int32_t lfWidth = 0;
  TQXPDFResource* FParentResource = nullptr;
  bool FIsCidFont = false;
  std::shared_ptr<const Font> FPlatformFont;  // 1000 units an em

 private:
  void WriteType3();
};

}  // namespace vexa
