// Works out how one character looks, for painting and for measuring alike: its own attributes first, then the
// look of each kind of special text that it belongs to.
#pragma once

#include "wordproc/core/attributes/char_stack.h"
#include "wordproc/engine/paint/engine_paint.h"

namespace vexa {

// The flags of an attribute word that can change the font of a character.
constexpr uint32_t kFlagsOfSpecialText = kCharInserted | kCharHidden | kCharHot;

class CharacterLook {
 public:
  CharacterLook(TQXRTFEnginePaint& engine, TParagraph& par, const TQXCharAttrStack& stack,
                const CanvasAttrOptions& options)
      : engine_(engine), par_(par), stack_(stack), options_(options) {}

  uint32_t WordAt(int pos) const;  // as the syntax highlighter shows it
  // `open` are the kinds of special text around the place, `object` is the one that stands at it.
  void Fill(int pos, uint32_t word, TQXSpecialCharacterAttrKinds open, const TQXTextObj* object,
            TQXPaintExtraParams& params) const;
  // The font that the character is measured with.
  TQXFontCacheInput Font(int pos, TQXSpecialCharacterAttrKinds open, const TQXTextObj* object) const;

 private:
  TQXSpecialCharacterAttrKinds KindsOf(uint32_t word, const TQXCharAttr& record,
                                       TQXSpecialCharacterAttrKinds open, const TQXTextObj* object) const;
  void TakeDecorations(const TQXCharAttr& record, TQXPaintExtraParams& params) const;
  void ApplySpecialText(int pos, TQXPaintExtraParams& params) const;
  void ApplyColours(const TCharacterAttr& special, TQXPaintExtraParams& params) const;
  void ApplyUnderline(const TCharacterAttr& special, TQXPaintExtraParams& params) const;
  void ApplyFont(const TCharacterAttr& special, TQXPaintExtraParams& params) const;
  bool IsHidden(TQXSpecialCharacterAttrKind kind, int pos) const;

  TQXRTFEnginePaint& engine_;
  TParagraph& par_;
  const TQXCharAttrStack& stack_;
  const CanvasAttrOptions& options_;
};

}  // namespace vexa
