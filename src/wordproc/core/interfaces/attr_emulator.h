// The attributes at the caret in a simpler form: what is undefined reads as 0 or empty, sizes are whole
// points.
#pragma once

#include <string>
#include <string_view>

#include "wordproc/core/attributes/codes.h"
#include "wordproc/core/fwd.h"

namespace vexa {

class TQXCursorCharAttrInterface;

struct TAttr {
  WrtStyle style;
  int color = 0;  // these three are numbers in the document's tables
  int bgColor = 0;
  int font = 0;
  int charSet = 0;
  float size = 0;
  int tag = 0;  // neither read nor written with the others
};

class TQXTAttrEmulator {
 public:
  explicit TQXTAttrEmulator(TQXRTFDataCursor& cursor) : cursor_(cursor) {}

  TQXCursorCharAttrInterface& Ex() const;
  void BeginUpdate();
  void EndUpdate();
  bool IsObject() const;
  TQXTextObj* GetObject() const;
  int Tag() const;  // the character's object index
  void SetTag(int tag);

  int Font() const;
  void SetFont(int fontNr);
  std::u16string FontName() const;
  void SetFontName(std::u16string_view name);
  int CharSet() const;
  void SetCharSet(int charset);
  int Size() const;
  void SetSize(int points);
  int Color() const;
  void SetColor(int nr);
  int BGColor() const;
  void SetBGColor(int nr);
  WrtStyle Style() const;
  void SetStyle(WrtStyle styles);
  bool HasStyle(TOneWrtStyle style) const;
  void IncludeStyle(TOneWrtStyle style);
  void ExcludeStyle(TOneWrtStyle style);
  int UnderlineMode() const;  // 1 for the plain underline style
  void SetUnderlineMode(int mode);
  TAttr Attr() const;
  void SetAttr(const TAttr& values);

 private:
  TQXRTFDataCursor& cursor_;
};

}  // namespace vexa
