// Colour profiles and the output intents of the document.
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

}  // namespace vexa
