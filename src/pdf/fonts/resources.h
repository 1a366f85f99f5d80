// The resource dictionary that all pages share, and the choice of fonts for it.
#pragma once

#include <map>
#include <memory>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "pdf/fonts/pdf_font.h"
#include "pdf/objects/colour_space.h"

namespace vexa {

template <class T>
struct TQXNamedObject {
  std::u16string name;
  std::unique_ptr<T> object;
};

enum TVEXAFontMessageState : uint8_t {
  qxMapFont,
  qxAutoAdjustFontName,
  qxEmbedFontDataOK,
  qxEmbedFontDataError,
  qxCannotSelectThisFontForEmbedding,
};

class TQXPDFResource : public TQXCustomPDFType {
 public:
  explicit TQXPDFResource(TQXPDFFile* owner);
  ~TQXPDFResource() override;
  void WriteIt() override;
  // An archive lets no form hold itself, so each has resources of its own: all that was there when it ended.
  TQXCustomPDFType& BeginFormResources();
  void EndFormResources();

  // Finds or makes the font, makes it the current one and answers its number from 1. Raises an Error when no
  // font can be found at all.
  int32_t AddFontName(std::u16string_view Name, int32_t Charset, TFontStyles Style, int32_t Width);
  int32_t AddFont(std::unique_ptr<TQXPDFFont> font);
  std::string EncodingString(const TQXPDFFont& font, int32_t Charset);

  double TextWidth(const TQXPDFFont& font, std::string_view text, float size) const;
  double TextWidthW(const TQXPDFFont& font, std::u16string_view text, float size) const;
  bool TextWidthArray(const TQXPDFFont& font, std::string_view text, float size, std::span<int32_t> widths,
                      double scale) const;
  bool TextWidthArrayW(const TQXPDFFont& font, std::u16string_view text, float size,
                       std::span<int32_t> widths, double scale) const;

  void UsedChars(TQXPDFFont& font, std::string_view text);
  void UsedCharsW(TQXPDFFont& font, std::u16string_view text);
  // The code to write for a character, which may lie beyond U+FFFF; 0 for one that the font lacks. Width
  // becomes that of the glyph, in thousandths of the font size.
  int32_t UsedCharGID(TQXPDFFont& font, int32_t Code, int32_t GID, int32_t& Width);

  int32_t AddXObject(std::u16string_view name, std::unique_ptr<TQXPDFStream> object);  // its number from 1
  TQXPDFStream* XObject(int32_t number) const;  // nullptr outside 1 to the count
  TQXPDFStream* FindColorSpace(std::u16string_view name) const;
  TQXPDFStream* FindPattern(std::u16string_view name) const;

  std::vector<std::unique_ptr<TQXPDFFont>> FFont;
  std::vector<TQXNamedObject<TQXPDFColorSpaceStream>> FColorSpace;
  std::vector<TQXNamedObject<TQXPDFStream>> FXObject;        // images and forms
  std::unordered_map<std::u16string, int32_t> FFormNumbers;  // by name in upper case
  std::vector<TQXNamedObject<TQXPDFPatternStream>> FPattern;
  std::map<TSHA256Digest, int32_t> FPictures;  // by what went into them, so that each is in the file once
  // How many of the three lists above are known to be written: every page end looks for new ones.
  size_t FDoneXObjects = 0, FDoneColorSpaces = 0, FDonePatterns = 0;
  std::vector<std::unique_ptr<TQXEncodingVector>> FEncodingVectors;
  bool FAddedUniFont = false;
  TQXPDFFont* FCurrentFont = nullptr;
  // What the last text asked for, and the font that it got: most texts ask for the same again.
  struct TextFont {
    TQXPDFFont* font = nullptr;
    std::u16string name;
    int32_t charset = 0, width = 0;
    TFontStyles style = {};
    bool type3 = false;
  } FTextFont;

 private:
  struct FormResources {
    std::unique_ptr<TQXCustomPDFType> object;
    size_t form, end;  // places in FXObject
  };
  std::vector<FormResources> formResources;
  void WriteDictionary(TQXCustomPDFType& object, size_t without, size_t end);

  struct FontRequest {
    std::u16string name, original;
    int32_t charset, width;
    TFontStyles style;
    bool type3;
    TQXAsianFont asian;
  };
  TQXPDFFont* FindFont(const FontRequest& request) const;
  std::unique_ptr<TQXPDFFont> MakeFont(FontRequest& request);
  void LoadFont(TQXPDFFont& font, FontRequest& request);
  std::string FontDictionary(TQXPDFFont& font);
  void TellAboutFont(TVEXAFontMessageState state, std::u16string& name, TFontStyles style);

  // By each of their names: a document asks for its fonts all the time.
  std::unordered_map<std::u16string, std::vector<TQXPDFFont*>> fontsByName;
};

}  // namespace vexa
