// How one character looks: what TQXRTFEnginePaint::SetCanvasAttr makes of its attributes and its place.
#pragma once

#include <optional>

#include "platform/canvas/canvas.h"
#include "wordproc/core/properties/special_text.h"
#include "wordproc/engine/measure/measured_font.h"

namespace vexa {

class TParagraph;
class TQXCharAttrStack;

constexpr int kUnderlineSingle = 1;
constexpr int kUnderlineDouble = 6;

struct TQXPaintExtraParams {
  TQXFontCacheInput font;         // SelectCanvasFont puts it on a canvas again; its name is the canvas font's
  int currFontHeight = 0;         // the em in pixels, negative; that of a small capital is reduced already
  int currFontSize = 0;           // hundredths of a point, not reduced
  bool needNextCharAttr = false;  // small capitals: the next character may have another size
  bool superScript = false, subScript = false;
  bool isHidden = false;
  bool outlineDraw = false;

  Colour textColor = 0;
  Colour backgroundColor = kNoColour;
  bool useBackgroundColor = false;
  int underlineMode = 0;  // none, or a value of attr::UnderlineMode
  Colour underlineColor = 0;
  bool useUnderlineColor = false;     // else it is the text's
  int strikeOut = 0;                  // lines
  Colour strikeOutColor = kNoColour;  // else it is the text's
  int spellcheckMode = 0;             // none, the first or the second spelling mark
  TQXTextEffect effect = qxeffNone;
  Colour effectColor = 0;

  TQXSpecialCharacterAttrKinds specialTextFlags;
  const TCharacterAttr* currentCpa = nullptr;  // of the last kind of special text that applied
};

struct CanvasAttrOptions {
  bool chooseHotStyle = false;
  bool printing = false;
  // What applies below the character's own attributes, kept by a caller that walks along the text.
  const TQXCharAttrStack* baseCA = nullptr;
  // The kinds of special text that are open before the place. Such a caller knows them too, and spares a
  // search from the start of the paragraph.
  std::optional<TQXSpecialCharacterAttrKinds> openKinds = {};
  bool dontCheckObjects = false;     // links, fields and bookmarks around the place do not count
  bool checkOnlyThisObject = false;  // but an object at the place does
  char16_t character = 0;            // decides the size in small capitals
};

TQXSpecialCharacterAttrKinds KindsOpenBefore(const TParagraph& par, int pos);

// A negative character set leaves the canvas's.
void SetCanvasFont(TCanvas& canvas, std::u16string_view name, int charset);

}  // namespace vexa
