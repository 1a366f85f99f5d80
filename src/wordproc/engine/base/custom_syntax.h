// A syntax highlighter as the engine drives it. It changes attribute words of characters, never the text.
#pragma once

#include <cstdint>

#include "wordproc/core/fwd.h"

namespace vexa {

class TQXRTFEngineBasis;

class TQXAbstractCustomSyntax {
 public:
  virtual ~TQXAbstractCustomSyntax() = default;

  virtual void Init(TQXRTFEngineBasis& engine) = 0;  // before every layout of the whole document
  virtual void PreProcess(TQXRTFDataBlock& block) = 0;
  virtual void PostProcess(TQXRTFDataBlock& block) = 0;
  // Before a paragraph is measured: its start, every character in order, its end.
  virtual void StartPar(TParagraph& par) = 0;
  virtual void NextChar(TParagraph& par, int pos) = 0;
  virtual void EndPar(TParagraph& par) = 0;
  // The attribute word with which a character is measured and painted; asked only with needCalcAttr.
  virtual uint32_t CalcAttr(uint32_t word, const TParagraph& par) = 0;

  bool needFullReformat = false;  // the last paragraph changed something that later ones depend on
  bool needCalcAttr = false;
};

}  // namespace vexa
