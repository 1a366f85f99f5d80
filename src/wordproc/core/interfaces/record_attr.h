// The rules for putting fonts by name, sizes in points and colours into a record that the caller holds.
// A negative number, kNoColour and an empty name undefine the code.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/images/bitmap.h"
#include "wordproc/core/attributes/char_attr.h"
#include "wordproc/core/attributes/codes.h"
#include "wordproc/core/fwd.h"

namespace vexa {

// How far a value of attr::CharLevel raises what stands in a line; negative where it lowers that. It counts
// in half points. Those that lower have the highest bit set, or are negative numbers that a host has given.
int PixelsRaised(int level, int pixelsPerInch);

class TQXCharAttrInterface {
 public:
  using Record = TQXCharAttr;
  using Number = std::optional<int>;
  explicit TQXCharAttrInterface(TQXRTFProps* props) : props_(props) {}

  int GetIndex(const Record& ca) const;
  Record GetCharAttr(uint32_t index) const;

  static Number Get(const Record& ca, int code);
  static void Put(Record& ca, int code, int value);

  // The styles of the mask become decided, and on where "on" says so.
  static void SetCharStyles(Record& ca, int mask, int on);
  static void IncludeStyle(Record& ca, TOneWrtStyle style) { SetCharStyles(ca, 1 << style, 1 << style); }
  static void ExcludeStyle(Record& ca, TOneWrtStyle style) { SetCharStyles(ca, 1 << style, 0); }

  std::optional<std::u16string> GetFontName(const Record& ca) const;
  void SetFontName(Record& ca, std::u16string_view name) const;
  static std::optional<float> GetFontSize(const Record& ca);
  static void SetFontSize(Record& ca, float points);  // 0 is a size here
  static Number GetCharSpacing(const Record& ca);
  static void SetCharSpacing(Record& ca, int twips);

  static Number GetFont(const Record& ca) { return Get(ca, attr::CharFont); }
  static void SetFont(Record& ca, int value) { Put(ca, attr::CharFont, value); }
  static Number GetFontCharset(const Record& ca) { return Get(ca, attr::CharCharset); }
  static void SetFontCharSet(Record& ca, int value) { Put(ca, attr::CharCharset, value); }
  static Number GetCharWidth(const Record& ca) { return Get(ca, attr::CharWidth); }
  static void SetCharWidth(Record& ca, int value) { Put(ca, attr::CharWidth, value); }
  static Number GetTextEffect(const Record& ca) { return Get(ca, attr::CharEffect); }
  static void SetTextEffect(Record& ca, int value) { Put(ca, attr::CharEffect, value); }
  static Number GetColorNr(const Record& ca) { return Get(ca, attr::CharColor); }
  static void SetColorNr(Record& ca, int value) { Put(ca, attr::CharColor, value); }
  static Number GetBGColorNr(const Record& ca) { return Get(ca, attr::CharBGColor); }
  static void SetBGColorNr(Record& ca, int value) { Put(ca, attr::CharBGColor, value); }
  static Number GetCharLevel(const Record& ca) { return Get(ca, attr::CharLevel); }
  static void SetCharLevel(Record& ca, int value) { Put(ca, attr::CharLevel, value); }
  static Number GetHighlightMode(const Record& ca) { return Get(ca, attr::CharHighlight); }
  static void SetHighlightMode(Record& ca, int value) { Put(ca, attr::CharHighlight, value); }
  static Number GetUnderlineMode(const Record& ca) { return Get(ca, attr::UnderlineMode); }
  static void SetUnderlineMode(Record& ca, int value) { Put(ca, attr::UnderlineMode, value); }
  static Number GetUnderlineColorNr(const Record& ca) { return Get(ca, attr::UnderlineColor); }
  static void SetUnderlineColorNr(Record& ca, int value) { Put(ca, attr::UnderlineColor, value); }
  static Number GetTextLanguage(const Record& ca) { return Get(ca, attr::TextLanguage); }
  static void SetTextLanguage(Record& ca, int value) { Put(ca, attr::TextLanguage, value); }
  static Number GetCharStyleSheet(const Record& ca) { return Get(ca, attr::CharStyleSheet); }
  static void SetCharStyleSheet(Record& ca, int value) { Put(ca, attr::CharStyleSheet, value); }

  std::optional<Colour> GetColor(const Record& ca) const { return ColourOf(ca, attr::CharColor); }
  void SetColor(Record& ca, Colour colour) const { PutColour(ca, attr::CharColor, colour); }
  void SetColorString(Record& ca, std::u16string_view name) const { PutColour(ca, attr::CharColor, name); }
  std::optional<Colour> GetBGColor(const Record& ca) const { return ColourOf(ca, attr::CharBGColor); }
  void SetBGColor(Record& ca, Colour colour) const { PutColour(ca, attr::CharBGColor, colour); }
  void SetBGColorString(Record& ca, std::u16string_view name) const {
    PutColour(ca, attr::CharBGColor, name);
  }
  std::optional<Colour> GetUnderlineColor(const Record& ca) const {
    return ColourOf(ca, attr::UnderlineColor);
  }
  void SetUnderlineColor(Record& ca, Colour colour) const { PutColour(ca, attr::UnderlineColor, colour); }
  void SetUnderlineColorString(Record& ca, std::u16string_view name) const {
    PutColour(ca, attr::UnderlineColor, name);
  }

 private:
  std::optional<Colour> ColourOf(const Record& ca, int code) const;
  void PutColour(Record& ca, int code, Colour colour) const;
  void PutColour(Record& ca, int code, std::u16string_view name) const;

  TQXRTFProps* props_;
};

}  // namespace vexa
