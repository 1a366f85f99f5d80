#include "platform/text/code_pages.h"

#include "platform/text/double_byte_pages.h"
#include "platform/text/single_byte_pages.h"

namespace vexa {
namespace {

constexpr int kSystemPage = 1252;

// 0 is the page of the system, 2 the older number of the Macintosh page.
int ResolvePage(int codePage) {
  if (codePage == 0) return kSystemPage;
  return codePage == 2 ? 10000 : codePage;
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
