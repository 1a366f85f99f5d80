// Highlighters for XML and for fields that are written as plain text. They recolour characters while these
// are measured, either for good or, with needCalcAttr, by marks that are turned into a look when needed.
#pragma once

#include <array>
#include <string>

#include "platform/graphics/colours.h"
#include "wordproc/engine/base/custom_syntax.h"

namespace vexa {

enum TQXCustomSyntaxMode : uint8_t {
  qxsynNormal,
  qxsynMLComment,  // goes on in the next paragraph
  qxsynComment,
  qxsynString,
  qxsynChar,
  qxsynNumber,
  qxsynReserved,
};

// It does nothing until Init.
class TQXCustomSyntax : public TQXAbstractCustomSyntax {
 public:
  void Init(TQXRTFEngineBasis& engine) override;
  void PreProcess(TQXRTFDataBlock&) override {}
  void PostProcess(TQXRTFDataBlock&) override {}
  void StartPar(TParagraph& par) override;
  void NextChar(TParagraph& par, int pos) override;  // gives the character the current mode
  void EndPar(TParagraph& par) override;
  uint32_t CalcAttr(uint32_t word, const TParagraph&) override { return word; }
  TQXRTFProps* RTFProps() const { return props_; }

 protected:
  uint32_t Shown(uint32_t word, TQXCustomSyntaxMode mode) const;  // with the look of the mode, without marks

  TQXCustomSyntaxMode mode_ = qxsynNormal;
  bool error_ = false;
  Colour reservedColor_ = 0;

 private:
  TQXRTFProps* props_ = nullptr;
  std::array<uint32_t, qxsynReserved + 1> modeCA_{};
};

class TQXXMLSyntax : public TQXCustomSyntax {
 public:
  TQXXMLSyntax() { reservedColor_ = 0xFF0000; }
  void NextChar(TParagraph& par, int pos) override;
};

// The text between the tags keeps its own look.
class TQXXMLRTFSyntax : public TQXXMLSyntax {
 public:
  TQXXMLRTFSyntax() { needCalcAttr = true; }
  uint32_t CalcAttr(uint32_t word, const TParagraph& par) override;
};

class TQXFieldSyntax : public TQXCustomSyntax {
 public:
  TQXFieldSyntax();
  void PreProcess(TQXRTFDataBlock& block) override;
  void PostProcess(TQXRTFDataBlock& block) override;  // gives each paragraph the depth of its groups
  void NextChar(TParagraph& par, int pos) override;
  void EndPar(TParagraph& par) override;
  uint32_t CalcAttr(uint32_t word, const TParagraph& par) override;

  std::u16string fieldStart = u"<<", fieldEnd = u">>";
  char16_t bandChar = u':', groupChar = u'#';  // only where bands are known

 protected:
  bool useBands_ = false;

 private:
  enum class Marker : uint8_t { Field, Band, GroupStart, GroupEnd };
  void StartMarker(const TParagraph& par, int pos);

  Marker lineMarker_ = Marker::Field;
  int markerEnd_ = 0;
};

// Also knows the lines <<:band>>, <<#group>> and <<#/group>> of report templates.
class TQXFieldBandSyntax : public TQXFieldSyntax {
 public:
  TQXFieldBandSyntax() { useBands_ = true; }
};

}  // namespace vexa
