// How text of a special kind is shown: hyperlinks, footnote marks, merge fields and so on. A document has
// one such setting for each kind, and the text's own attributes know nothing of it.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>

#include "platform/images/bitmap.h"
#include "platform/runtime/object.h"
#include "wordproc/core/attributes/char_attr.h"
#include "wordproc/core/fwd.h"

namespace vexa {

enum TQXSpecialCharacterAttrKind : uint8_t {
  qxHiddenText,
  qxFootnote,
  qxInsertpoints,
  qxHyperlink,
  qxSPANStyle,
  qxAutomaticText,
  qxProtectedText,
  qxBookmarkedText,
  qxInsertedText,
  qxDeletedText,
  qxWordHighlight,
  qxFieldTextObjects,
  qxTableOfContents,
  qxXMLTag,
  qxLinkWithOwnLook,  // beside qxHyperlink: the text says how it looks. It has no setting of its own
};
constexpr int kSpecialTextKinds = qxXMLTag + 1;  // that have one
using TQXSpecialCharacterAttrKinds = Set<TQXSpecialCharacterAttrKind>;

enum TQXTextEffect : uint8_t { qxeffNone, qxeffPopup, qxeffOutline, qxeffTextColor };

class TCharacterAttr : public TPersistent {
 public:
  explicit TCharacterAttr(TQXSpecialCharacterAttrKind kind, TQXRTFDataCollectionBase* document = nullptr)
      : kind_(kind), document_(document) {}
  // With the look that the kind has in a new document. Which kinds start hidden is up to the document.
  static std::unique_ptr<TCharacterAttr> CreateDefault(TQXSpecialCharacterAttrKind kind,
                                                       TQXRTFDataCollectionBase* document);

  TQXSpecialCharacterAttrKind CharStyle() const { return kind_; }
  void SetCharStyle(TQXSpecialCharacterAttrKind kind) { kind_ = kind; }
  TQXRTFDataCollectionBase* RTFDataCollection() const { return document_; }

  std::function<void(TCharacterAttr& sender, TQXSpecialCharacterAttrKind kind, bool needReformat)>
      OnAttributeChanged;

  // ---- Changes of these are reported. tsIgnore leaves the text as it is.

  bool Hidden() const;  // kept by the document
  TThreeState Bold() const { return look_.bold; }
  TThreeState Italic() const { return look_.italic; }
  TThreeState Underline() const { return look_.underline; }
  bool DoubleUnderline() const { return doubleUnderline_; }
  TThreeState StrikeOut() const { return look_.strikeOut; }
  TThreeState SuperScript() const { return look_.superScript; }
  TThreeState SubScript() const { return look_.subScript; }
  bool UseUnderlineColor() const { return look_.useUnderlineColor; }
  bool UseTextColor() const { return look_.useTextColor; }
  bool UseBackgroundColor() const { return look_.useBackgroundColor; }
  Colour UnderlineColor() const { return look_.underlineColor; }
  Colour TextColor() const { return look_.textColor; }
  Colour BackgroundColor() const { return look_.backgroundColor; }

  // A preset look gives way to what the text says of itself. Any change of the look ends that.
  bool IsPreset() const { return isPreset_; }
  void MarkAsPreset() { isPreset_ = true; }

  void SetHidden(bool hidden);
  void SetBold(TThreeState state) { Change(look_.bold, state, kReformat); }
  void SetItalic(TThreeState state) { Change(look_.italic, state, kReformat); }
  void SetUnderline(TThreeState state) { Change(look_.underline, state, kRepaint); }
  void SetDoubleUnderline(bool on);  // on also underlines
  void SetStrikeOut(TThreeState state) { Change(look_.strikeOut, state, kRepaint); }
  void SetSuperScript(TThreeState state) { Change(look_.superScript, state, kReformat); }
  void SetSubScript(TThreeState state) { Change(look_.subScript, state, kReformat); }
  void SetUseUnderlineColor(bool use);
  void SetUseTextColor(bool use) { Change(look_.useTextColor, use, kRepaint); }
  void SetUseBackgroundColor(bool use) { Change(look_.useBackgroundColor, use, kRepaint); }
  void SetUnderlineColor(Colour colour) { Change(look_.underlineColor, colour, kRepaint); }
  void SetTextColor(Colour colour);
  void SetBackgroundColor(Colour colour) { Change(look_.backgroundColor, colour, kRepaint); }

  // ---- The marker texts. "%N" in them stands for the object's name, "%Y" for its style.

  struct Code {
    std::u16string openingText, closingText, singularText;
    std::u16string textFont;
    int textCharset = 1;
  } code;
  // Footnotes, insert points and fields have one colour for text and markers.
  Colour CodeTextColor() const { return codeTextColor_; }
  void SetCodeTextColor(Colour colour);

  // ---- While the mouse is over the text. The setters also switch the hot style on.

  struct Hot {
    bool styleIsActive = false;
    TThreeState underline = tsIgnore;
    bool useUnderlineColor = false, useBackgroundColor = false, useTextColor = false;
    Colour underlineColor = 0, backgroundColor = 0, textColor = 0;
    TQXTextEffect effect = qxeffNone;
    Colour effectColor = 0;
  } hot;
  void SetHotUnderlineColor(Colour colour);
  void SetHotBackgroundColor(Colour colour);
  void SetHotTextColor(Colour colour);
  void SetHotEffect(TQXTextEffect effect);  // with the colour that suits it

  struct Options {
    bool alsoUseForPrintout = true;
    bool useStrikeOutColor = false;
    Colour strikeOutColor = 0;
    bool notUsedForSpellAsYouGo = false;
    bool useOnGetAttrColorEvent = false;  // the painter asks the host for the colours
    bool onHintEventIsActive = false;
    bool useTextObjGetTextExEvent = false;
  } options;

  void CopyPrintProps(const TCharacterAttr& source);  // styles and colours, and whether it is hidden
  void Assign(const TPersistent* source) override;    // those, and the hot style without its effect

 private:
  enum Consequence : bool { kRepaint, kReformat };
  struct Look {
    TThreeState bold = tsIgnore, italic = tsIgnore, underline = tsIgnore, strikeOut = tsIgnore;
    TThreeState superScript = tsIgnore, subScript = tsIgnore;
    bool useUnderlineColor = false, useTextColor = false, useBackgroundColor = false;
    Colour underlineColor = 0, textColor = 0, backgroundColor = 0;
  };

  template <class T>
  void Change(T& field, T value, Consequence consequence) {
    isPreset_ = false;
    if (field == value) return;
    field = value;
    Report(consequence);
  }
  void Report(Consequence consequence);
  bool SharesMarkerColour() const;

  TQXSpecialCharacterAttrKind kind_;
  TQXRTFDataCollectionBase* document_;
  Look look_;
  bool doubleUnderline_ = false;
  bool isPreset_ = false;
  Colour codeTextColor_ = 0;
};

// The kinds whose marker texts an editor offers.
using TCharacterAttrTags = TCharacterAttr;

}  // namespace vexa
