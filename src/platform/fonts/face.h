// One face of one font file, opened once and kept for the life of the process: all that does not depend on a
// size. Everything that text needs lies in tables of its own, so that many threads read it at once; only
// outlines go to FreeType, behind one lock.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "platform/fonts/char_map.h"
#include "platform/fonts/font.h"
#include "platform/fonts/sfnt.h"

struct FT_FaceRec_;
struct FT_Outline_;

namespace vexa {

// In font units, y growing upward. The names are those of the tables.
struct FaceMetrics {
  int32_t unitsPerEm = 1000;
  int32_t winAscent = 800, winDescent = 200;  // the cell: both count away from the baseline
  int32_t typoAscender = 800, typoDescender = -200, typoLineGap = 0;
  int32_t externalLeading = 0;
  int32_t capHeight = 0, xHeight = 0;
  int32_t averageWidth = 500;  // xAvgCharWidth
  int32_t textWidth = 500;     // average of English text, which xAvgCharWidth once meant
  int32_t italicAngle = 0;     // tenths of a degree
  int32_t underlinePosition = 0, underlineSize = 0, strikeoutPosition = 0, strikeoutSize = 0;
  TQXRect box;  // top is the larger value
  uint16_t embeddingRights = 0;
};

class Face {
 public:
  // What is used where no font is installed at all: every character is a blank of half its height.
  Face() = default;
  // The bytes stay the caller's and must outlive the face. Nothing is returned when they are no font.
  static std::unique_ptr<Face> Open(FontBytes file, uint32_t index);
  ~Face();
  Face(const Face&) = delete;
  Face& operator=(const Face&) = delete;

  const FaceMetrics& Metrics() const { return metrics_; }
  const CharMap& Characters() const { return characters_; }
  const std::string& PostScriptName() const { return postScriptName_; }
  OutlineFormat Format() const { return format_; }
  bool IsSymbol() const { return symbol_; }
  size_t GlyphCount() const { return advances_.size(); }

  int32_t Advance(uint16_t glyph) const { return glyph < advances_.size() ? advances_[glyph] : 0; }

  FontBytes File() const;
  FontBytes Table(uint32_t tag) const;

  // Calls use(outline) with the glyph's unhinted outline in font units, or not at all when it has none. The
  // outline may be changed and is gone afterwards.
  template <class Use>
  void WithOutline(uint16_t glyph, Use use) const {
    std::lock_guard lock(FreeTypeLock());
    if (FT_Outline_* outline = LoadOutline(glyph)) use(*outline);
  }

 private:
  static std::mutex& FreeTypeLock();
  FT_Outline_* LoadOutline(uint16_t glyph) const;
  void ReadCharacters();
  void ReadAdvances();
  void ReadMetrics();

  FontBytes file_;
  std::vector<FontTable> tables_;
  bool needsOwnFile_ = false;
  mutable std::once_flag ownFileOnce_;
  mutable std::vector<uint8_t> ownFile_;

  FT_FaceRec_* handle_ = nullptr;
  FaceMetrics metrics_;
  CharMap characters_;
  std::vector<uint16_t> advances_{500};
  std::string postScriptName_;
  OutlineFormat format_ = OutlineFormat::None;
  bool symbol_ = false;
};

}  // namespace vexa
