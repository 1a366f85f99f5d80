// Colour profiles, the output intents of the document and the patterns that stand for hatched and image
// brushes.
#pragma once

#include <string>

#include "pdf/objects/stream.h"

namespace vexa {

class TQXPDFColorSpaceStream : public TQXPDFStream {
 public:
  explicit TQXPDFColorSpaceStream(TQXPDFFile* owner) : TQXPDFStream(owner, 'C') {}
  void WriteEnd() override;
  int32_t N = 3;
  std::string AText;
};

class TQXPDFOutputIntents : public TQXCustomPDFType {
 public:
  explicit TQXPDFOutputIntents(TQXPDFFile* owner) : TQXCustomPDFType(owner) {}
  std::string AsString() override;
};

class TQXPDFPatternStream : public TQXPDFStream {
 public:
  static std::unique_ptr<TQXPDFPatternStream> Create(TQXPDFFile* owner, int32_t BrushStyle, float Matrix);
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
