#include "wordproc/core/io/link_look.h"

#include "wordproc/core/attributes/text_style.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/special_text.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

constexpr int kDoubleLine = 6;  // of attr::UnderlineMode

}  // namespace

bool TextHasLook(const TQXTextObj& link, const TQXRTFDataCollectionBase& document) {
  return link.Has(qxobjTextHasLook) && document.SpecialTextAttr(qxHyperlink)->IsPreset();
}

bool HasColourOfLinks(const TQXTextObj& link, const TQXRTFDataCollectionBase& document) {
  if ((AGetDef(link.Style(), attr::HTMLSyntax, 0) & kHasColourOfLinks) == 0) return false;
  return document.SpecialTextAttr(qxHyperlink)->UseTextColor() && !TextHasLook(link, document);
}

LinkLook::LinkLook(TQXRTFDataCollectionBase& document) : document_(&document) {
  const TCharacterAttr& links = *document.SpecialTextAttr(qxHyperlink);
  if (!links.options.alsoUseForPrintout) return;
  TQXRTFProps& props = *document.RTFProps();
  if (links.UseTextColor()) shown_.Set(attr::CharColor, props.AddColor(links.TextColor()));
  if (links.UseBackgroundColor()) shown_.Set(attr::CharBGColor, props.AddColor(links.BackgroundColor()));
  for (const auto& [state, style] : {std::pair(links.Underline(), afsUnderline),
                                     std::pair(links.Bold(), afsBold), std::pair(links.Italic(), afsItalic)})
    if (state != tsIgnore) shown_.DecideStyles({style}, state == tsTRUE ? WrtStyle{style} : WrtStyle{});
  if (links.Underline() != tsTRUE) return;
  if (links.DoubleUnderline()) shown_.Set(attr::UnderlineMode, kDoubleLine);
  if (links.UseUnderlineColor()) shown_.Set(attr::UnderlineColor, props.AddColor(links.UnderlineColor()));
}

bool LinkLook::IsOf(const TQXTextObj& link) {
  textDecides_ |= link.Has(qxobjTextHasLook);
  return !TextHasLook(link, *document_);
}

void LinkLook::ApplyTo(TQXCharAttr& text, const TQXCharAttr& around, bool inContents) {
  for (const uint8_t code : {attr::CharColor, attr::CharBGColor})
    if (shown_.Has(code) && around.Value(code) == 0 && !inContents)
      text.Set(code, shown_.Value(code));
    else if (shown_.Has(code) && !inContents)
      textDecides_ |= text.Get(code) != shown_.Get(code);
  WrtStyle decided = shown_.StyleMask();
  if (around.StyleMask().Has(afsUnderline)) {
    textDecides_ |= decided.Has(afsUnderline) &&
                    around.StylesOn().Has(afsUnderline) != shown_.StylesOn().Has(afsUnderline);
    decided.Remove(afsUnderline);
  }
  if (!decided.Empty()) text.DecideStyles(decided, shown_.StylesOn());
  if (!decided.Has(afsUnderline)) return;
  for (const uint8_t code : {attr::UnderlineMode, attr::UnderlineColor}) {
    text.Remove(code);
    const bool goesWithoutSaying =
        code == attr::UnderlineColor && (inContents || text.Get(attr::CharColor) == shown_.Get(code));
    if (shown_.Has(code) && !goesWithoutSaying) text.Set(code, shown_.Value(code));
  }
}

}  // namespace vexa
