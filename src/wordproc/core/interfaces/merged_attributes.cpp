#include "wordproc/core/interfaces/merged_attributes.h"

#include <algorithm>

#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {

namespace {

void FillFromParagraph(TQXCharAttr& ca, const TParagraph& par) {
  for (const uint8_t code :
       {attr::CharFont, attr::CharCharset, attr::CharFontSize, attr::CharWidth, attr::CharColor,
        attr::CharBGColor, attr::CharSpacing, attr::CharLevel, attr::UnderlineColor}) {
    if (ca.Has(code)) continue;
    if (const std::optional<int> value = par.AGetInherited(code)) ca.Set(code, std::max(*value, 0));
  }
  const auto on = WrtStyle::FromBits(par.AGetDefInherited(attr::CharStyleON, 0) & UINT16_MAX);
  const auto mask = WrtStyle::FromBits(par.AGetDefInherited(attr::CharStyleMask, 0) & UINT16_MAX) | on;
  if (!mask.Empty()) ca.DecideStyles(mask - ca.StyleMask(), on);
}

void KeepCommon(TQXCharAttr& ca, const TQXCharAttr& other) {
  const WrtStyle differing = (ca.StylesOn() - other.StylesOn()) | (other.StylesOn() - ca.StylesOn());
  const WrtStyle mask = (ca.StyleMask() & other.StyleMask()) - differing;
  for (int code = 1; code <= attr::kLastChar; ++code)
    if (ca.Get(code) != other.Get(code) || code == attr::CharStyleMask || code == attr::CharStyleON)
      ca.Remove(code);
  if (!mask.Empty()) ca.DecideStyles(mask, other.StylesOn());
}

bool HasTabAt(const TQXTextStyle& style, int position) {
  for (int i = 0; i < style.TabstopCount(); ++i)
    if (style.TabstopGet(i).position == position) return true;
  return false;
}

}  // namespace

void MergedAttributes::AddCharacters(const TParagraph& par, int from, int to) {
  for (int pos = from; pos < to; ++pos)
    if (pos == from || CharAttrIndex(par.CharAttr(pos)) != CharAttrIndex(par.CharAttr(pos - 1)))
      AddRun(par, par.CharAttr(pos));
}

void MergedAttributes::AddRun(const TParagraph& par, uint32_t word) {
  TQXCharAttr run = par.RTFProps()->Attributes().GetCharAttr(word);
  FillFromParagraph(run, par);
  for (const int code :
       {attr::CharFont, attr::CharCharset, attr::CharFontSize, attr::CharColor, attr::CharBGColor})
    if (!run.Has(code) && plainText.Has(code)) run.Set(code, plainText.Value(code));
  if (std::exchange(hasRun, true))
    KeepCommon(ca, run);
  else
    ca = run;
}

void MergedAttributes::AddParagraph(const TParagraph& par) {
  if (par.AGetDef(attr::NumberStyle, 0) > 0) {
    numbering.Add(qxHasNumbers);
    if (par.AGetDef(attr::NumberLevel, 0) > 0) numbering.Add(qxHasOutlines);
  }
  if (!std::exchange(hasParagraph, true)) {
    style.TakeLook(par);
    return;
  }
  for (int i = style.TabstopCount(); i-- > 0;) {
    const TabStop stop = style.TabstopGet(i);
    if (HasTabAt(par, stop.position)) continue;
    differentTabs.TabstopSet(stop.position, stop.Flags());
    style.TabstopDelete(stop.position);
  }
  for (int i = 0; addAllDifferentTabs && i < par.TabstopCount(); ++i) {
    const TabStop stop = par.TabstopGet(i);
    if (!HasTabAt(style, stop.position)) differentTabs.TabstopSet(stop.position, stop.Flags());
  }
  if (par.Words().empty()) style.SetWords({});  // which the next call takes for nothing to compare with
  style.ADeleteDifferentSettings(&par);
  if (style.Style() == par.Style()) return;
  style.SetStyleNr(0);
  baseStyleDiffers = true;
}

}  // namespace vexa
