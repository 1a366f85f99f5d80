#include "convert/convert_options.h"

#include "platform/runtime/numbers.h"

namespace vexa {

ConvertOptions::ConvertOptions(std::u16string_view text) {
  entries_.SetDelimitedText(text, text.find(u';') != text.npos ? u';' : u',');
}

// What is no mode counts as 0.
template <class Mode>
void ConvertOptions::TakeMode(std::u16string_view name, Mode& mode, Mode last) const {
  if (!Has(name)) return;
  const int number = StrToIntDef(entries_.Value(name), 0);
  mode = static_cast<Mode>(number >= 0 && number <= last ? number : 0);
}

void ConvertOptions::ApplyTo(TQXPDFDevice& device) const {
  TakeMode(u"Fontmode", device.FFontMode, qxEmbedCIDFonts);
  TakeMode(u"CidFontMode", device.FCidFontMode, qxCIDCompressed);
  TakeMode(u"PDFAMode", device.FPDFAMode, vexaaLevel2B);
  ApplySecurity(device);
}

void ConvertOptions::ApplySecurity(TQXPDFDevice& device) const {
  TVEXAPermission& permission = device.Permission;
  if (Has(u"USERPASS")) device.UserPassword = entries_.Value(u"USERPASS");
  if (Has(u"OWNERPASS")) device.OwnerPassword = entries_.Value(u"OWNERPASS");
  if (Has(u"USERPASS") || Has(u"OWNERPASS"))
    permission = {qxpEcryptionEnabled, qxpEnablePrinting, qxpEnableChanging, qxpEnableCopying,
                  qxpEnableForms};
  if (Has(u"PER_DisablePrinting")) permission.Remove(qxpEnablePrinting);
  if (Has(u"PER_DisableChanging")) permission.Remove(qxpEnableChanging);
  if (Has(u"PER_DisableCopying")) permission.Remove(qxpEnableCopying);
  if (Has(u"PER_DisableForms")) permission.Remove(qxpEnableForms);
  if (Has(u"PER_LowQualityPrintOnly")) {
    permission.Add(qxpEnablePrinting);
    permission.Add(qxpLowQualityPrintOnly);
  }
  device.FSecurity = Has(u"40bitSecurity") ? qxp40bit : qxp128bit;
}

}  // namespace vexa
