#include "pdf/forms/field_appearance.h"

#include "pdf/objects/text_strings.h"
#include "platform/fonts/font.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

constexpr int32_t kWinAnsi = 1252;

// The font of a field: measures, and encodes what is to be shown.
class FieldFont {
 public:
  FieldFont(TQXPDFDeviceEX& device, const TQXFieldLook& look, std::u16string_view text, int32_t size)
      : device(device),
        size(size),
        charset(look.charset > 1 ? look.charset : 1),
        installed(look.installedFont) {
    // The fonts that every reader has know the letters of western Europe alone.
    bool lost = false;
    EncodeText(text, kWinAnsi, &lost);
    if (lost && installed.empty()) installed = u"Arial";
    resourceName = ToUtf8(look.font);
    LogFont request;
    request.lfHeight = -1000;
    request.lfCharSet = static_cast<uint8_t>(charset);
    request.SetFaceName(installed.empty() ? StandardFace(look.font) : std::u16string_view(installed));
    measured = Font::Create(request);
  }

  bool IsInstalled() const { return !installed.empty(); }
  double Width(std::u16string_view text) const { return measured->TextWidth(text) * double(size) / 1000; }

  // The operand that shows the text. An installed font writes it on the page as it would any other, which
  // embeds its letters; the page then forgets it.
  std::string Show(std::u16string_view text) {
    if (!IsInstalled()) return "(" + CleanString(EncodeText(text, kWinAnsi)) + ")Tj ";
    device.PSStartGraphic(false);
    device.PSFlushPending();
    TQXPDFDeviceWorkBuffer& page = *device.FBuffer;
    int32_t end = page.Pos();
    std::string codes;
    device.SaveDC();
    try {
      LogFont request;
      request.lfHeight = -std::max(size, 1);
      request.lfCharSet = static_cast<uint8_t>(charset);
      request.SetFaceName(installed);
      device.SelectObject(device.CreateFontIndirect(request));
      page._LastTJ.clear();
      page._LastPSFontName.clear();
      device.ExtTextOut(0, 0, 0, {}, text, {}, {});
      codes = page._LastTJ;
      if (!page._LastPSFontName.empty()) resourceName = page._LastPSFontName;
    } catch (const std::exception&) {
      codes.clear();  // the field is worth having without its looks
    }
    device.RestoreDC(-1);
    page.SetPos(end);
    return "(" + CleanString(codes) + ")Tj ";
  }

  std::string resourceName;

 private:
  static std::u16string_view StandardFace(std::u16string_view name) {
    if (name == u"Times") return u"Times New Roman";
    if (name == u"Cour") return u"Courier New";
    return u"Arial";
  }

  TQXPDFDeviceEX& device;
  int32_t size, charset;
  std::u16string installed;
  std::shared_ptr<const Font> measured;
};

// Breaks behind blanks and signs; a word wider than the box is cut.
std::vector<std::u16string_view> BreakLines(const FieldFont& font, std::u16string_view text, double width) {
  std::vector<std::u16string_view> lines;
  size_t start = 0, lastBreak = 0;  // behind the last place to break
  double used = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    if (text[i] == u'\n') {
      lines.push_back(text.substr(start, i - start));
      start = lastBreak = i + 1;
      used = 0;
      continue;
    }
    double advance = font.Width(text.substr(i, 1));
    if (used + advance > width && text[i] != u' ' && i > start) {
      size_t end = lastBreak > start ? lastBreak : i;
      lines.push_back(text.substr(start, end - start));
      start = lastBreak = end;
      used = font.Width(text.substr(start, i - start));
    }
    used += advance;
    if (std::u16string_view(u" .-,!?").find(text[i]) != std::u16string_view::npos) lastBreak = i + 1;
  }
  lines.push_back(text.substr(start));
  return lines;
}

int32_t FontSize(const TQXFieldLook& look, int32_t height) {
  constexpr int32_t kUsual = 11;
  if (!look.fontSize.empty() && look.fontSize != u"0") return std::max(StrToIntDef(look.fontSize, kUsual), 1);
  int32_t fitting = std::max(MulDiv(height, 4, 6), 1);
  return look.multiLine && fitting > kUsual ? kUsual : fitting;
}

std::string TextOperators(FieldFont& font, std::u16string_view text, int32_t width, int32_t height,
                          int32_t size, const TQXFieldLook& look) {
  std::u16string plain;
  for (char16_t c : text)
    if (c != u'\r') plain += c;
  auto left = [&](std::u16string_view line) {
    double room = width - font.Width(line);
    return look.align == 0 ? 2.0 : std::max(look.align == 1 ? room / 2 : room - 2, 2.0);
  };
  if (!look.multiLine) {
    std::replace(plain.begin(), plain.end(), u'\n', u' ');
    return PDFFloatToStr(left(plain)) + " " + IntToStr((height - size) / 2) + " Td " + font.Show(plain);
  }
  std::string operators;
  double x = 0;
  int32_t down = height - size - 1;
  for (std::u16string_view line : BreakLines(font, plain, width - 4)) {
    double next = left(line);
    operators += PDFFloatToStr(next - x) + " " + IntToStr(down) + " Td " + font.Show(line);
    x = next;
    down = -size;
  }
  return operators;
}

std::string Write(TQXPDFDeviceEX& device, int32_t width, int32_t height, std::string_view resources,
                  std::string_view content) {
  TQXPDFStream drawing(&device, 'T');
  drawing.AnyStreamParams = "/Type/XObject/Subtype/Form/FormType 1/BBox [0 0 " + IntToStr(width) + " " +
                            IntToStr(height) + "]/Resources " + std::string(resources) + " ";
  drawing.WriteStart();
  drawing.RawWrite(content);
  drawing.WriteEnd();
  return drawing.AsReferenceString();
}

std::string ColourOr(Colour colour, std::string_view otherwise, std::string_view operation) {
  return colour == kNoColour ? std::string(otherwise) : PDFColorToRGBText(colour) + std::string(operation);
}

}  // namespace

std::string DrawTextAppearance(TQXPDFDeviceEX& device, std::u16string_view text, int32_t width,
                               int32_t height, const TQXFieldLook& look) {
  bool fill = look.background != kNoColour, stroke = look.border || look.borderColour != kNoColour;
  std::string content;
  if (fill) content += ColourOr(look.background, "", " rg ");
  if (stroke) content += ColourOr(look.borderColour, "0 G ", " RG ");
  content += "1 1 " + IntToStr(width - 2) + " " + IntToStr(height - 2) + " re ";
  // The box also clips the text, so it is painted first and then drawn again.
  content += fill && stroke ? "B " : fill ? "f " : stroke ? "S " : "n ";
  content += "\r\n/Tx BMC\r\nq 1 1 " + IntToStr(width - 2) + " " + IntToStr(height - 2) + " re W n ";
  int32_t size = FontSize(look, height);
  FieldFont font(device, look, text, size);
  std::string shown = text.empty() ? "" : TextOperators(font, text, width, height, size, look);
  content += ColourOr(look.textColour, "0 g ", " rg ") + " BT /" + font.resourceName + " " + IntToStr(size) +
             " Tf " + shown + " ET\r\nQ\r\nEMC\r\n";
  return Write(
      device, width, height,
      font.IsInstalled() ? device.Resource->AsReferenceString() : device.FieldResource().AsReferenceString(),
      content);
}

std::string DrawCheckAppearances(TQXPDFDeviceEX& device, int32_t width, int32_t height,
                                 const TQXFieldLook& look) {
  std::string w = IntToStr(width), h = IntToStr(height);
  std::string ground, border;
  if (look.background != kNoColour)
    ground = ColourOr(look.background, "", " rg ") + "0 0 " + w + " " + h + " re f ";
  if (look.border)
    border = ColourOr(look.borderColour, "0 0 0 RG ", " RG ") + "0 0 m " + w + " 0 l " + w + " " + h +
             " l 0 " + h + " l 0 0 l S ";
  std::string cross = "2 w " + ColourOr(look.lineColour, "0 0 0 RG ", " RG ") + "3 3 m " +
                      IntToStr(width - 3) + " " + IntToStr(height - 3) + " l S 3 " + IntToStr(height - 3) +
                      " m " + IntToStr(width - 3) + " 3 l S ";
  constexpr std::string_view kNoResources = "<< >>";
  return "/Yes " + Write(device, width, height, kNoResources, "q " + ground + cross + border + "Q\r") +
         " /Off " + Write(device, width, height, kNoResources, "q " + ground + border + "Q\r");
}

}  // namespace vexa
