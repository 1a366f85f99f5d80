#include "wordproc/core/properties/special_text.h"

#include "platform/graphics/colours.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {
namespace {

constexpr Colour kMarkRed = 0x0000FF, kMarkGreen = 0x008000, kMarkBlue = 0xFF0000, kMarkYellow = 0x00FFFF,
                 kMarkGrey = 0x808080;
constexpr int kMarkerSymbolCharset = 2;

}  // namespace

std::unique_ptr<TCharacterAttr> TCharacterAttr::CreateDefault(TQXSpecialCharacterAttrKind kind,
                                                              TQXRTFDataCollectionBase* document) {
  auto made = std::make_unique<TCharacterAttr>(kind, document);
  TCharacterAttr& look = *made;
  switch (kind) {
    case qxFootnote: look.SetSuperScript(tsTRUE); break;
    case qxInsertpoints:
      look.SetUseTextColor(true);
      look.SetTextColor(kMarkRed);
      look.code = {u"«", u"»", u":"};
      break;
    case qxHyperlink:
      look.SetUnderline(tsTRUE);
      look.SetUseUnderlineColor(true);
      look.SetUnderlineColor(kMarkBlue);
      look.hot.underline = tsTRUE;
      look.SetHotUnderlineColor(kMarkRed);
      look.SetHotTextColor(kMarkRed);
      look.code = {u"[a]", u"[/a]", u"[a/]"};
      look.SetCodeTextColor(kMarkRed);
      break;
    case qxSPANStyle:
      look.code = {u"[s %Y]", u"[/s]", u"[s/]"};
      look.SetCodeTextColor(kMarkGrey);
      break;
    case qxProtectedText:
      look.code = {u"«", u"»", u"Ó", u"Wingdings 2", kMarkerSymbolCharset};
      look.SetCodeTextColor(kMarkRed);
      break;
    case qxBookmarkedText:
      look.code = {u"[b:%N]", u"[/b]", u"[b:%N/]"};
      look.SetCodeTextColor(kMarkGreen);
      break;
    case qxInsertedText: look.SetTextColor(kMarkGreen); break;
    case qxDeletedText:
      look.SetStrikeOut(tsTRUE);
      look.options.strikeOutColor = kMarkRed;
      look.options.useStrikeOutColor = true;
      break;
    case qxWordHighlight:
      look.SetBackgroundColor(kMarkYellow);
      look.SetUseBackgroundColor(true);
      break;
    default: break;
  }
  return made;
}

void TCharacterAttr::Report(Consequence consequence) {
  // A character style can be of this kind too, so paragraphs without an object count as well.
  if (consequence == kReformat && document_)
    for (TParagraph* paragraph = document_->FirstPar(); paragraph; paragraph = paragraph->GlobalNext())
      paragraph->Include(paprMustInit);
  if (OnAttributeChanged) OnAttributeChanged(*this, kind_, consequence == kReformat);
}

bool TCharacterAttr::Hidden() const {
  return document_ && document_->settings.hiddenAttrFlags.Has(kind_);
}

void TCharacterAttr::SetHidden(bool hidden) {
  if (!document_ || hidden == Hidden()) return;
  document_->settings.hiddenAttrFlags.Put(kind_, hidden);
  Report(kReformat);
}

void TCharacterAttr::SetDoubleUnderline(bool on) {
  if (on && !doubleUnderline_) look_.underline = tsTRUE;
  Change(doubleUnderline_, on, kRepaint);
}

void TCharacterAttr::SetUseUnderlineColor(bool use) {
  isPreset_ = false;
  if (std::exchange(look_.useUnderlineColor, use) != use && look_.underline == tsTRUE) Report(kRepaint);
}

bool TCharacterAttr::SharesMarkerColour() const {
  return kind_ == qxFootnote || kind_ == qxInsertpoints || kind_ == qxFieldTextObjects;
}

void TCharacterAttr::SetTextColor(Colour colour) {
  if (SharesMarkerColour()) codeTextColor_ = colour;
  Change(look_.textColor, colour, kRepaint);
}

void TCharacterAttr::SetCodeTextColor(Colour colour) {
  codeTextColor_ = colour;
  if (SharesMarkerColour()) look_.textColor = colour;
}

void TCharacterAttr::SetHotUnderlineColor(Colour colour) {
  hot.underlineColor = colour;
  hot.styleIsActive = true;
}

void TCharacterAttr::SetHotBackgroundColor(Colour colour) {
  hot.backgroundColor = colour;
  hot.styleIsActive = true;
}

void TCharacterAttr::SetHotTextColor(Colour colour) {
  hot.textColor = colour;
  hot.styleIsActive = true;
}

void TCharacterAttr::SetHotEffect(TQXTextEffect effect) {
  hot.effect = effect;
  if (effect == qxeffPopup) hot.effectColor = kButtonFace;
  if (effect == qxeffOutline) hot.effectColor = kMarkYellow;
  if (effect != qxeffNone) hot.styleIsActive = true;
}

void TCharacterAttr::CopyPrintProps(const TCharacterAttr& source) {
  look_ = source.look_;
  isPreset_ = source.isPreset_;
  options.alsoUseForPrintout = source.options.alsoUseForPrintout;
  SetHidden(source.Hidden());
}

void TCharacterAttr::Assign(const TPersistent* source) {
  if (!source) return;
  const auto* other = dynamic_cast<const TCharacterAttr*>(source);
  if (!other) return TPersistent::Assign(source);
  Hot taken = other->hot;
  taken.effect = hot.effect;
  taken.effectColor = hot.effectColor;
  hot = taken;
  CopyPrintProps(*other);
}

}  // namespace vexa
