// An attribute interface shows the 16 character codes of some source: a record, the caret, the selection, the
// writing mode. This base turns fonts by name, sizes in points, colours, styles and attribute text into three
// primitives, which each source implements. Font, colour and style numbers belong to RTFProps.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "platform/fonts/font_style.h"
#include "platform/images/bitmap.h"
#include "platform/runtime/scope_exit.h"
#include "wordproc/core/attributes/codes.h"
#include "wordproc/core/attributes/text_style.h"
#include "wordproc/core/fwd.h"

namespace vexa {

class AttrHostFace;
class TFont;
class TQXStoredCharAttrInterface;
struct IQXAttrInterface;

// Character attributes on their way to another document.
struct TQXAbstractCharAttrStore {
  std::u16string fontName;
  Colour fontColor = kNoColour;
  Colour fontBGColor = kNoColour;
  Colour underlineColor = kNoColour;
  std::array<std::optional<int>, attr::kLastChar + 1> props;  // by code
};

// The two forms of letter spacing: negative twips, which narrow, are stored from 0x8001 upwards.
int QXStoredCharSpacing(int twips);  // -1, which undefines, for 0
constexpr int QXCharSpacingTwips(int stored) {
  return stored >= 0x8000 ? 0x8000 - stored : stored;
}

int QXStoredFontSize(float points);
// An index into the colours, -1 for none. As a background, index 0 paints nothing, so black gets another.
int QXStoredColour(TQXRTFProps* props, int code, Colour colour);

class TQXAbstractCharAttrInterface {
 public:
  TQXAbstractCharAttrInterface();
  virtual ~TQXAbstractCharAttrInterface();
  TQXAbstractCharAttrInterface(const TQXAbstractCharAttrInterface&) = delete;
  TQXAbstractCharAttrInterface& operator=(const TQXAbstractCharAttrInterface&) = delete;

  // What a host gets. It is made on first use and ends with this object.
  IQXAttrInterface* HostInterface();

  // ---- What a source implements

  std::function<TQXRTFProps*()> OnGetRTFProps;
  virtual TQXRTFProps* RTFProps() const { return OnGetRTFProps ? OnGetRTFProps() : nullptr; }
  virtual bool ReadAttributes(bool /*always*/) const { return true; }  // refreshes what the source caches
  virtual std::optional<int> GetIntValue(int /*code*/) const { return std::nullopt; }
  virtual void SetIntValue(int /*code*/, int /*value*/) {}  // a negative value undefines the code
  virtual void DelIntValue(int /*code*/) {}
  virtual void SetCharStyles(int /*mask*/, int /*on*/) {}
  virtual uint32_t CharAttr() const { return 0; }  // the attribute word
  virtual void SetCharAttr(uint32_t /*word*/) {}
  virtual void Clear() {}
  virtual void BeginUpdate() {}
  virtual bool EndUpdate() { return false; }  // true when collected changes were written
  // Sources with a paragraph take any code here.
  virtual void ASet(uint8_t code, int value) { SetIntValue(code, value); }
  virtual std::optional<int> AGet(uint8_t code) const { return GetIntValue(code); }
  virtual void ADel(uint8_t code) { DelIntValue(code); }

  // ---- Single values

  bool HasAttr(uint8_t code) const { return code >= 1 && code <= attr::kLastChar && GetIntValue(code); }
  int CharAttrIndex() const { return static_cast<int>(CharAttr() & kCharAttrIndexMask); }
  std::optional<int> GetFont() const { return GetIntValue(attr::CharFont); }
  void SetFont(int fontNr) { SetIntValue(attr::CharFont, fontNr); }
  std::optional<std::u16string> GetFontName() const;
  void SetFontName(std::u16string_view name);  // also ends the symbol character set
  std::optional<int> GetFontCharset() const { return GetIntValue(attr::CharCharset); }
  void SetFontCharSet(int charset) { SetIntValue(attr::CharCharset, charset); }
  std::optional<float> GetFontSize() const;
  void SetFontSize(float points);  // 0 and less undefine it
  std::optional<int> GetCharWidth() const { return GetIntValue(attr::CharWidth); }
  void SetCharWidth(int width) { SetIntValue(attr::CharWidth, width); }
  std::optional<int> GetTextEffect() const { return GetIntValue(attr::CharEffect); }
  void SetTextEffect(int effect) { SetIntValue(attr::CharEffect, effect); }
  std::optional<int> GetCharEffect() const { return GetTextEffect(); }
  void SetCharEffect(int effect) { SetTextEffect(effect); }
  std::optional<int> GetCharSpacing() const;
  void SetCharSpacing(int twips) { SetIntValue(attr::CharSpacing, QXStoredCharSpacing(twips)); }
  std::optional<int> GetCharLevel() const { return GetIntValue(attr::CharLevel); }
  void SetCharLevel(int level) { SetIntValue(attr::CharLevel, level); }
  std::optional<int> GetHighlightMode() const { return GetIntValue(attr::CharHighlight); }
  void SetHighlightMode(int mode) { SetIntValue(attr::CharHighlight, mode); }
  std::optional<int> GetUnderlineMode() const;
  void SetUnderlineMode(int mode) { SetIntValue(attr::UnderlineMode, mode); }
  std::optional<int> GetTextLanguage() const { return GetIntValue(attr::TextLanguage); }
  void SetTextLanguage(int language) { SetIntValue(attr::TextLanguage, language); }

  // ---- Colours. kNoColour undefines the code, as do the texts "", "auto" and "none".

  std::optional<Colour> GetColorValue(int code) const;
  void SetColorValue(int code, Colour colour);
  virtual void SetColorStringValue(int code, std::u16string_view name);
  std::optional<Colour> GetColor() const { return GetColorValue(attr::CharColor); }
  void SetColor(Colour colour) { SetColorValue(attr::CharColor, colour); }
  void SetColorString(std::u16string_view name) { SetColorStringValue(attr::CharColor, name); }
  std::optional<int> GetColorNr() const { return GetIntValue(attr::CharColor); }
  void SetColorNr(int nr) { SetIntValue(attr::CharColor, nr); }
  std::optional<Colour> GetBGColor() const { return GetColorValue(attr::CharBGColor); }
  void SetBGColor(Colour colour) { SetColorValue(attr::CharBGColor, colour); }
  void SetBGColorString(std::u16string_view name) { SetColorStringValue(attr::CharBGColor, name); }
  std::optional<int> GetBGColorNr() const { return GetIntValue(attr::CharBGColor); }
  void SetBGColorNr(int nr) { SetIntValue(attr::CharBGColor, nr); }
  std::optional<Colour> GetUnderlineColor() const { return GetColorValue(attr::UnderlineColor); }
  void SetUnderlineColor(Colour colour) { SetColorValue(attr::UnderlineColor, colour); }
  std::optional<int> GetUnderlineColorNr() const { return GetIntValue(attr::UnderlineColor); }
  void SetUnderlineColorNr(int nr) { SetIntValue(attr::UnderlineColor, nr); }
  int ColorToNr(std::u16string_view name) const;
  std::u16string NrToColor(int nr) const;

  // ---- Styles. Each is on, off or undecided.

  std::optional<WrtStyle> GetStyles() const;  // those that are on
  // Adds the styles that the mask has not decided yet: over several sources the first wins.
  bool GetStylesEx(WrtStyle& on, WrtStyle& mask) const;
  void SetStyles(WrtStyle styles);                         // these on, all others undecided
  std::optional<bool> HasStyle(TOneWrtStyle style) const;  // nothing while no style is decided
  bool HasAStyle(TOneWrtStyle style) const { return HasStyle(style).value_or(false); }
  virtual void IncludeStyle(TOneWrtStyle style);
  virtual void ExcludeStyle(TOneWrtStyle style);                        // off
  virtual void UndefineStyle(TOneWrtStyle style, bool forced = false);  // undecided; forced, off
  virtual void IncludeStyles(WrtStyle styles);
  virtual void ExcludeStyles(WrtStyle styles);  // undecided
  virtual void ToggleStyle(int style);
  std::optional<TFontStyles> GetFontStyle() const;
  void SetFontStyle(TFontStyles styles);

  // ---- The character style

  std::optional<int> GetCharStyleSheet() const { return GetIntValue(attr::CharStyleSheet); }
  void SetCharStyleSheet(int styleNr) { SetIntValue(attr::CharStyleSheet, styleNr); }
  void SetCharStyleSheet(const TQXTextStyle& style);  // when it is one of the style sheet
  std::optional<std::u16string> GetCharStyleSheetName() const;
  void SetCharStyleSheetName(std::u16string_view name);
  // Removes font, size, colours and styles that say the same as the style, or as the own character style.
  bool RemoveRedundantProps(const TQXTextStyle* style);
  bool RemoveRedundantProps();

  // ---- All codes at once. Fonts and colours are translated between documents, except by AddTo.

  void Clear(std::u16string_view fontName, float fontSize,
             Colour fontColor);  // then sets those that are not 0
  TQXAbstractCharAttrStore AttrSave() const;
  bool AttrLoad(const TQXAbstractCharAttrStore& store);  // true when it held anything
  void Assign(const TQXAbstractCharAttrInterface* source);
  void Assign(const TQXTextStyle* source);
  virtual void AssignTo(TQXTextStyle* target) const;
  virtual void AssignTo(TFont& font) const;
  void AddTo(TQXAbstractCharAttrInterface& target) const;  // the codes that it lacks
  bool Contains(const TQXCharAttr& other) const;
  bool Contains(const TQXStoredCharAttrInterface& other) const;
  bool ContainedIn(const TQXCharAttr& other) const;
  bool ContainedIn(const TQXStoredCharAttrInterface& other) const;

  // ---- As text (attr_text.cpp)

  struct TextWriting {
    bool onlyUsePTag = false;  // "P3:1200;"
    bool abbreviated = false;
  };
  struct TextReading {
    bool merge = false;  // what the text does not name stays
    bool abbreviated = false;
  };
  std::string AGetQXSS(TextWriting how) const;
  std::string AGetQXSS() const { return AGetQXSS(TextWriting{}); }
  std::string AGetQXSSNoCharSheets(bool abbreviated) const;
  void ASetQXSS(std::string_view text, TextReading how);
  void ASetQXSS(std::u16string_view text, TextReading how);
  virtual std::u16string CSStyle() const;  // CSS declarations; empty while the CSS unit is not started
  virtual void SetCSStyle(std::u16string_view css);

 protected:
  // The style mask or the on-bits that a change starts from.
  virtual int StyleBitsToChange(int code) const { return GetIntValue(code).value_or(0); }

 private:
  void DecideStyles(int bits, bool on);
  void UndecideStyles(int bits);

  std::unique_ptr<AttrHostFace> hostFace_;
};

// BeginUpdate now, EndUpdate at the end of the scope.
class AttrUpdate {
 public:
  explicit AttrUpdate(TQXAbstractCharAttrInterface& attributes) : attributes_(attributes) {
    attributes.BeginUpdate();
  }
  ~AttrUpdate() noexcept(false) {
    end_.Do([&] { attributes_.EndUpdate(); });
  }
  AttrUpdate(const AttrUpdate&) = delete;
  AttrUpdate& operator=(const AttrUpdate&) = delete;

 private:
  TQXAbstractCharAttrInterface& attributes_;
  BlockEnd end_;
};

enum TQXOneActiveNumbering : uint8_t { qxHasNumbers, qxHasOutlines };
using TQXActiveNumbering = Set<TQXOneActiveNumbering>;

// A source that also has a paragraph. The operations mean what those of TQXTextStyle do.
class TQXAbstractCharParAttrInterface : public TQXAbstractCharAttrInterface {
 public:
  bool ModifyCellsOnly() const { return modifyCellsOnly_; }  // the enclosing cell stands for the paragraph
  void SetModifyCellsOnly(bool value) { modifyCellsOnly_ = value; }
  virtual TQXActiveNumbering Numbering() const { return {}; }

  virtual void BindTo(TQXTextStyle* /*source*/) {
  }  // for sources that can be pointed at any paragraph or style
  virtual std::optional<int> AGetBaseStyle() const { return std::nullopt; }
  virtual void ASetBaseStyle(int /*styleNr*/) {}
  virtual void AInc(uint8_t /*code*/, int /*offset*/, int /*minValue*/) {}
  virtual void ASetColor(uint8_t /*code*/, Colour) {}
  virtual void ASetAdd(uint8_t /*code*/, uint32_t /*bits*/) {}
  virtual void ASetDel(uint8_t /*code*/, uint32_t /*bits*/) {}
  virtual void ASetNeutral(uint8_t /*code*/, int /*value*/) {}
  void ADel(uint8_t /*code*/) override {}
  virtual int TabstopCount() const { return 0; }
  virtual TabStop TabstopGet(int /*nr*/) const { return {}; }
  virtual bool TabstopAdd(int /*position*/, TTabKind, TTabFill, int /*colorNr*/) { return false; }
  virtual bool TabstopDelete(int /*position*/) { return false; }
  virtual void TabstopMove(int /*from*/, int /*to*/) {}
  virtual void TabstopClear() {}
  virtual void SetStyle(int /*styleNr*/, StyleClearing = {}) {}
  virtual int GetStyle() const { return 0; }

 private:
  bool modifyCellsOnly_ = false;
};

}  // namespace vexa
