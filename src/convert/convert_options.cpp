#include "convert/convert_options.h"

#include <algorithm>

#include "platform/files/debug_output.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/error.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

// A semicolon, if there is one outside the quoted entries.
char16_t SeparatorOfOptions(std::u16string_view text) {
  bool mayOpenQuote = true;
  for (size_t at = 0; at < text.size(); ++at) {
    if (text[at] == u';') return u';';
    const size_t close = mayOpenQuote && text[at] == u'"' ? text.find(u'"', at + 1) : text.npos;
    mayOpenQuote = close != text.npos || text[at] == u',' || IsBlank(text[at]);
    if (close != text.npos) at = close;
  }
  return u',';
}

// Whether a quoted entry goes on behind its closing quote, as "USERPASS=a"b" does, or has quotes and no end.
bool HasBrokenQuotes(std::u16string_view text, char16_t separator) {
  const auto endsEntry = [&](size_t at) {
    return at >= text.size() || text[at] == separator || IsBlank(text[at]);
  };
  for (size_t at = 0; at < text.size(); ++at) {
    if (endsEntry(at)) continue;
    if (text[at] == u'"') {
      bool hasQuotes = false;
      for (at = text.find(u'"', at + 1); at != text.npos && text.substr(at).starts_with(u"\"\"");
           at = text.find(u'"', at + 2))
        hasQuotes = true;
      if (at == text.npos) return hasQuotes;
      if (!endsEntry(++at)) return true;
    }
    while (!endsEntry(at)) ++at;
  }
  return false;
}

}  // namespace

ConvertOptions::ConvertOptions(std::u16string_view text) {
  const char16_t separator = SeparatorOfOptions(text);
  if (const std::u16string folded = FoldAscii(text);
      (folded.find(u"userpass") != folded.npos || folded.find(u"ownerpass") != folded.npos) &&
      HasBrokenQuotes(text, separator))
    throw Error("A double quote within a quoted entry must be doubled");
  entries_.SetDelimitedText(text, separator);
  RefuseMisreadPassword(u"USERPASS");
  RefuseMisreadPassword(u"OWNERPASS");
  TellOfUnknown();
}

// By their places, since they may be pieces of a password.
void ConvertOptions::TellOfUnknown() const {
  constexpr std::u16string_view kKnown[] = {u"FORMAT",
                                            u"CidFontMode",
                                            u"Fontmode",
                                            u"PDFAMode",
                                            u"USERPASS",
                                            u"OWNERPASS",
                                            u"PER_DisablePrinting",
                                            u"PER_DisableChanging",
                                            u"PER_DisableCopying",
                                            u"PER_DisableForms",
                                            u"PER_LowQualityPrintOnly",
                                            u"40bitSecurity"};
  for (int i = 0; i < entries_.Count(); ++i)
    if (const std::u16string name = entries_.Name(i);
        !entries_.Line(i).empty() &&
        std::ranges::none_of(kKnown, [&](std::u16string_view known) { return SameText(name, known); }))
      DebugOutput("Option " + IntToStr(i + 1) + " is not known");
}

// The PDF would be open to all, or have a password that nobody meant. The log must not show any part of it.
void ConvertOptions::RefuseMisreadPassword(const std::u16string& name) const {
  const int own = entries_.IndexOfName(name);
  const std::u16string value = entries_.Value(name), start = FoldAscii(name) + u'=';
  const bool opensQuote = value.starts_with(u'"') && value.find(u'"', 1) == value.npos;
  for (int i = own + 1; i < entries_.Count(); ++i) {
    const std::u16string entry = FoldAscii(entries_.Line(i));
    if (opensQuote && entry.ends_with(u'"') && entry.find(u'"') == entry.size() - 1)
      throw Error("The quotes must stand around the whole entry: \"" + ToUtf8(name) + "=...\"");
    if (own < 0 && (entry.find(u',' + start) != entry.npos || entry.find(u",\"" + start) != entry.npos))
      throw Error(ToUtf8(name) + " follows a comma, but semicolons part these options");
  }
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
    permission = {qxpEcryptionEnabled, qxpEnablePrinting, qxpEnableChanging,
                  qxpEnableCopying,    qxpEnableForms,    qxpEnableAccessibilityOp};
  if (Has(u"PER_DisablePrinting")) permission.Remove(qxpEnablePrinting);
  if (Has(u"PER_DisableChanging")) permission.Remove(qxpEnableChanging);
  if (Has(u"PER_DisableCopying")) permission.Remove(qxpEnableCopying);
  if (Has(u"PER_DisableForms")) permission.Remove(qxpEnableForms);
  if (Has(u"PER_LowQualityPrintOnly")) {
    permission.Add(qxpEnablePrinting);
    permission.Add(qxpLowQualityPrintOnly);
  }
  // AES that was set for all environments stays.
  if (Has(u"40bitSecurity"))
    device.FSecurity = qxp40bit;
  else if (device.FSecurity == qxp40bit)
    device.FSecurity = qxp128bit;
}

}  // namespace vexa
