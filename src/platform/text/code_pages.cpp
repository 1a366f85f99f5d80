#include "platform/text/code_pages.h"

#include "platform/text/double_byte_pages.h"
#include "platform/text/single_byte_pages.h"

namespace vexa {
namespace {

constexpr int kSystemPage = 1252, kChinese = 936, kShiftedChinese = 52936;

// 0 is the page of the system, 2 the older number of the Macintosh page.
int ResolvePage(int codePage) {
  if (codePage == 0) return kSystemPage;
  return codePage == 2 ? 10000 : codePage;
}

// In old messages the pairs stand between "~{" and "~}" and lack their highest bits. "~~" is a tilde, and one
// at the end of a line joins it with the next.
std::string WithoutShifts(std::string_view bytes) {
  std::string chinese;
  bool inPairs = false;
  for (size_t i = 0; i < bytes.size(); ++i) {
    const char next = i + 1 < bytes.size() ? bytes[i + 1] : '\0';
    if (bytes[i] == '~' && (next == (inPairs ? '}' : '{') || next == '~' || next == '\n')) {
      if (next == '~') chinese += next;
      inPairs = next == '{' || (inPairs && next != '}');
      ++i;
      continue;
    }
    if (bytes[i] == '\n') inPairs = false;
    chinese += inPairs ? static_cast<char>(bytes[i] | '\x80') : bytes[i];
  }
  return chinese;
}

}  // namespace

int SystemCodePage() {
  return kSystemPage;
}

bool IsCodePageKnown(int codePage) {
  codePage = ResolvePage(codePage);
  return codePage == kUtf8CodePage || FindSingleBytePage(codePage) || IsDoubleBytePage(codePage);
}

std::u16string DecodeText(std::string_view bytes, int codePage) {
  codePage = ResolvePage(codePage);
  if (codePage == kUtf8CodePage) return IsValidUtf8(bytes) ? FromUtf8(bytes) : std::u16string();
  if (const SingleBytePage* page = FindSingleBytePage(codePage)) return DecodeSingleByte(bytes, *page);
  if (codePage == kShiftedChinese) return DecodeDoubleByte(WithoutShifts(bytes), kChinese);
  if (IsDoubleBytePage(codePage)) return DecodeDoubleByte(bytes, codePage);
  return {};
}

std::string EncodeText(std::u16string_view text, int codePage, bool* lost) {
  codePage = ResolvePage(codePage);
  bool anyLost = false;
  std::string bytes;
  if (codePage == kUtf8CodePage)
    bytes = ToUtf8(text);
  else if (const SingleBytePage* page = FindSingleBytePage(codePage))
    bytes = EncodeSingleByte(text, *page, anyLost);
  else if (IsDoubleBytePage(codePage))
    bytes = EncodeDoubleByte(text, codePage, anyLost);
  else
    anyLost = !text.empty();
  if (lost) *lost = anyLost;
  return bytes;
}

std::u16string FromSystem(std::string_view bytes) {
  return DecodeText(bytes, 0);
}
std::string ToSystem(std::u16string_view text, bool* lost) {
  return EncodeText(text, 0, lost);
}

int CharsetToCodePageNumber(int charset) {
  switch (charset) {
    case 77: return 2;  // Macintosh
    case 128: return 932;
    case 129: return 949;
    case 134: return 936;
    case 136: return 950;
    case 161: return 1253;
    case 162: return 1254;
    case 163: return 1258;
    case 177: return 1255;
    case 178: return 1256;
    case 186: return 1257;
    case 204: return 1251;
    case 222: return 874;
    case 238: return 1250;
    default: return charset >= 0 && charset <= 256 ? 1252 : SystemCodePage();
  }
}

}  // namespace vexa
