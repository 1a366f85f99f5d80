// A file whose pages show texts: the host's settings for fonts, and the fonts of the document in work.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "pdf/fonts/document_fonts.h"
#include "pdf/objects/pdf_file.h"

namespace vexa {

using TVEXAFontMessage = std::function<void(TQXPDFFile& Sender, TVEXAFontMessageState State,
                                            std::u16string& FontName, TFontStyles FontStyle)>;
using TVEXAEmbedFontMessage =
    std::function<void(TQXPDFFile& Sender, std::u16string_view OriginalFontName,
                       std::u16string_view ReplacementFontName, TFontStyles FontStyle)>;

class PDFFileWithFonts : public TQXPDFFile {
 public:
  // What Type 3 fonts need of the drawing device.
  virtual bool UseType3Font(std::u16string_view FontName) const = 0;
  // The outlines of a text as segments of a path, 1000 units an em.
  struct GlyphDrawing {
    std::string path;
    TQXRect box;
    int32_t width;
  };
  virtual GlyphDrawing DrawGlyphs(std::u16string_view text, const LogFont& font) = 0;

  bool MsgEmbedFont = false;
  bool FNoFontSubsets = false;
  std::vector<std::u16string> ExcludedFonts, IncludedFonts;
  std::vector<std::pair<std::u16string, std::u16string>> FontReplace;  // a face and what stands in for it
  TVEXAFontMessage FOnCheckFontMessage;
  TVEXAEmbedFontMessage FOnEmbedFontError;

  std::unique_ptr<DocumentFonts> Fonts;  // from BeginDoc to EndDoc
};

}  // namespace vexa
