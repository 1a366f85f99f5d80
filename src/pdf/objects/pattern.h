// Tiling patterns: hatches that take the colour of their brush, and pictures.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "pdf/objects/stream.h"

namespace vexa {

class TQXPDFPatternStream : public TQXPDFStream {
 public:
  // With colours, as the operators that select them, the ground between the lines is filled.
  static std::unique_ptr<TQXPDFPatternStream> Create(TQXPDFFile* owner, int32_t BrushStyle, float Matrix,
                                                     std::string_view colours = {});
  static std::unique_ptr<TQXPDFPatternStream> CreateImg(TQXPDFFile* owner, int32_t ImageNr);
  void WriteEnd() override;
  int32_t FPatternType = 1;
  std::string FMatrix, FParams;
  bool FColored = false;
  int32_t FImageNr = 0;

 private:
  explicit TQXPDFPatternStream(TQXPDFFile* owner) : TQXPDFStream(owner, 'P') {}
};

}  // namespace vexa
