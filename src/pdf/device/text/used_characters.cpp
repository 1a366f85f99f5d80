// Which characters the document used: fonts are cut down to them.
#include <algorithm>

#include "pdf/device/pdf_device.h"
#include "platform/files/debug_output.h"
#include "platform/fonts/log_font.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

// The font that has to know, if any.
TQXPDFFont* CountingFont(const TQXPDFDevice& device) {
  TQXPDFFont* font = device.Fonts ? device.Fonts->FCurrentFont : nullptr;
  if (device.FNoFontSubsets || !font) return nullptr;
  bool wholeCodePage = device.FFontMode == qxEmbedSubsetTrueType_Charsets && font->CharSet != kSymbolCharset;
  return wholeCodePage ? nullptr : font;
}

}  // namespace

void TQXPDFDevice::PSUsedChars(std::string_view text, std::span<const uint16_t>) {
  if (TQXPDFFont* font = CountingFont(*this)) Fonts->UsedChars(*font, text);
}

void TQXPDFDevice::PSUsedCharsW(std::u16string_view text, std::span<const uint16_t>) {
  if (TQXPDFFont* font = CountingFont(*this)) Fonts->UsedCharsW(*font, text);
}

int32_t TQXPDFDevice::PSUsedCharGID(int32_t unicode, int32_t gid, int32_t& width) {
  if (!Fonts || !Fonts->FCurrentFont) return TQXGenericPSDevice::PSUsedCharGID(unicode, gid, width);
  return Fonts->UsedCharGID(*Fonts->FCurrentFont, unicode, gid, width);
}

const LetterCluster* TQXPDFDevice::PSUsedCluster(LetterCluster cluster) {
  const TQXFontDescriptor* descriptor = Fonts->FCurrentFont->FFontDescriptor.get();
  if (!descriptor || descriptor->FIsCIDFont != qxCIDCompressed) return nullptr;
  return descriptor->FFontStream->UseCluster(std::move(cluster));
}

bool TQXPDFDevice::PSKnownAsciiCodes(std::u16string_view text, char* codes, int32_t* widths) {
  return Fonts && Fonts->FCurrentFont && Fonts->KnownAsciiCodes(*Fonts->FCurrentFont, text, codes, widths);
}

void TQXPDFDevice::TellMissingLetters() const {
  if (FMissingLetters.empty()) return;
  constexpr size_t kMostNamed = 50;
  std::u16string line = u"Boxes stand for letters that no installed font has:";
  size_t named = 0;
  for (char32_t letter : FMissingLetters) {
    if (++named > kMostNamed) {
      line += u" and others";
      break;
    }
    line += u" U+" + FromUtf8(IntToHex(letter, 4)) + u" ";
    AppendCodePoint(line, letter);
  }
  DebugOutput(line);
}

// The text is written as any other, and the page then forgets it.
bool TQXPDFDevice::LeavesFontOut(std::u16string_view name) const {
  const auto has = [&](const std::vector<std::u16string>& names) {
    return std::ranges::any_of(names, [&](const std::u16string& each) { return SameText(Trim(each), name); });
  };
  const bool onlySome =
      std::ranges::any_of(IncludedFonts, [](const auto& each) { return !Trim(each).empty(); });
  return onlySome ? !has(IncludedFonts) : has(ExcludedFonts);
}

TQXPDFDevice::ShownText TQXPDFDevice::EmbedText(std::u16string_view text, const LogFont& font) {
  PSCheckOutput();
  PSEndText();
  PSEndGraphic();
  const int32_t end = FBuffer->Pos();
  Restored written(FWrittenData);
  Restored options(FOptions);
  FOptions.Remove(qxCreateAutoLinks);
  const Restored unmarked(FMarksParagraphs, false);
  // An archive holds the font of its fields, whatever becomes of other texts.
  const Restored mode(FFontMode, FPDFAMode != vexaaOff ? qxEmbedSubsetTrueType_UsedChar : FFontMode);
  const Restored modes(FDeviceModes,
                       FPDFAMode != vexaaOff ? FDeviceModes - TQXDevModes{qxTextAsGlyphs} : FDeviceModes);
  ShownText shown;
  SaveDC();
  try {
    SelectObject(CreateFontIndirect(font));
    FBuffer->_LastTJ.clear();
    FBuffer->_LastPSFontName.clear();
    FNextTimeWriteAllTextAttr = true;
    ExtTextOut(0, 0, 0, {}, text, {}, {});
    if (!FBuffer->_LastPSFontName.empty())  // else the letters were drawn
      shown = {FBuffer->_LastPSFontName, FBuffer->_LastTJ, FCurrFontIsCID ? 2u : 1u};
  } catch (const std::exception&) {
    // A form field is worth having without its own letters.
  }
  RestoreDC(-1);
  FBuffer->SetPos(end);
  return shown;
}

}  // namespace vexa
