#include "pdf/fonts/file_with_fonts.h"
#include "pdf/objects/text_strings.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

// The fonts for East Asian texts that readers bring along.
struct AsianFont {
  std::string_view name;
  std::u16string_view ordering;
  int32_t supplement, charset;
};
constexpr AsianFont kAsianFonts[] = {
    {},
    {"HeiseiMin-W3", u"Japan1", 2, 128},
    {"HYSMyeongJo-Medium", u"Korea1", 1, 129},
    {"AdobeSongStd-Light-Acro", u"GB1", 2, 134},
    {"AdobeMingStd-Light-Acro", u"CNS1", 0, 136},
};

}  // namespace

TQXFontDescriptor::TQXFontDescriptor(PDFFileWithFonts* owner) : TQXCustomPDFType(owner), file(*owner) {}

std::string TQXFontDescriptor::FontName() const {
  const bool subset = FFontStream && (FIsCIDFont != qxCIDOff || !file.FNoFontSubsets);
  return subset ? FFontStream->FSubsetTag + "+" + FFontName : FFontName;
}

void TQXFontDescriptor::SetAsianFont(TQXAsianFont kind, TFontStyles style) {
  if (FaAsianFont != asNone || kind == asNone) return;
  FaAsianFont = kind;
  const AsianFont& font = kAsianFonts[kind];
  FFontName = font.name;
  if (const std::string_view name = StyleName(style); !name.empty()) FFontName.append("-").append(name);
  FAsianCID = std::make_unique<TQXPDFName>(Owner, "");
  FAsianCID->Value = "Registry (" + FAsianCID->EncryptClean(u"Adobe") + ") /Ordering (" +
                     FAsianCID->EncryptClean(font.ordering) + ") /Supplement " + IntToStr(font.supplement);
  const std::string reference = AsReferenceString();  // its number comes first, whatever the compiler
  FAsianDesc = std::make_unique<TQXPDFName>(Owner, "Type/Font\n/Subtype/CIDFontType2\n/BaseFont/" +
                                                       FFontName + "\n/WinCharSet " + IntToStr(font.charset) +
                                                       "\n/CIDSystemInfo " + FAsianCID->AsReferenceString() +
                                                       "\n/FontDescriptor " + reference + " ");
}

std::string TQXFontDescriptor::AsString() {
  const bool simple = FIsCIDFont == qxCIDOff;
  if (FFontStream && simple && !file.FNoFontSubsets && !FFontStream->IsUsed() &&
      Owner->FFontMode == qxEmbedSubsetTrueType_UsedChar)
    FEmbedded = FFontStream->FbEmbedFont = false;

  std::string box = "/FontBBox [0 0 0 0] ";
  if (simple && (!FFontStream || file.FNoFontSubsets)) {
    box = "/FontBBox [" + IntToStr(FFontBBox.left) + " " + IntToStr(FFontBBox.bottom) + " " +
          IntToStr(FFontBBox.right) + " " + IntToStr(FFontBBox.top) + "]\n";
  }
  std::string text = "/Type/FontDescriptor\n/FontName/" + FontName();
  const auto add = [&text](std::string_view key, int32_t value) {
    text.append("\n/").append(key).append(" ").append(IntToStr(value));
  };
  add("Ascent", FAscent);
  add("CapHeight", FCapHeight);
  add("Descent", FDescent);
  add("Flags", FFlags);
  text += "\n/FontMatrix [0.001 0 0 0.001 0 0]\n" + box;
  text += "/ItalicAngle " + PDFFloatToStr(FItalicAngle / 10.0);
  add("StemV", FStemV);
  add("AvgWidth", FAvgWidth);
  add("Leading", FLeading);
  add("MaxWidth", FMaxWidth);
  add("XHeight", FXHeight);
  if (FCIDSetStream) text += "\n/CIDSet " + FCIDSetStream->AsReferenceString();
  if (FEmbedded) text += "\n/FontFile2 " + FFontStream->AsReferenceString();
  return text;
}

}  // namespace vexa
