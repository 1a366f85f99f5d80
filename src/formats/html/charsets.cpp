#include "formats/html/charsets.h"

#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

struct Charset {
  std::string_view name;
  int codePage;
};

// The first that fits is taken.
constexpr Charset kCharsets[] = {{"ansi_x3.4-1968", 1252},
                                 {"ansi_x3.4-1986", 1252},
                                 {"ascii", 1252},
                                 {"big5", 950},
                                 {"chinese", 936},
                                 {"cp367", 1252},
                                 {"cp819", 1252},
                                 {"csascii", 1252},
                                 {"csbig5", 950},
                                 {"cseuckr", 949},
                                 {"csgb2312", 936},
                                 {"csiso2022kr", 50225},
                                 {"csiso58gb231280", 936},
                                 {"csisolatin2", 28592},
                                 {"csisolatinhebrew", 1255},
                                 {"cskoi8r", 20866},
                                 {"csksc56011987", 949},
                                 {"csshiftjis", 932},
                                 {"euc-jp", 51932},
                                 {"euc-kr", 949},
                                 {"gb2312", 936},
                                 {"gb_2312-80", 936},
                                 {"gbk", 936},
                                 {"hebrew", 1255},
                                 {"hz-gb-2312", 936},
                                 {"ibm367", 1252},
                                 {"ibm819", 1252},
                                 {"ibm852", 852},
                                 {"ibm866", 866},
                                 {"iso-2022-jp", 50220},
                                 {"iso-2022-kr", 50225},
                                 {"iso-8859-13", 28603},
                                 {"iso-8859-15", 28605},
                                 {"iso-8859-1", 1252},
                                 {"iso-8859-2", 28592},
                                 {"iso-8859-5", 28595},
                                 {"iso-8859-6", 28596},
                                 {"iso-8859-7", 28597},
                                 {"iso-8859-8", 1255},
                                 {"iso-8859-9", 1254},
                                 {"iso-ir-100", 1252},
                                 {"iso-ir-101", 28592},
                                 {"iso-ir-138", 1255},
                                 {"iso-ir-149", 949},
                                 {"iso-ir-58", 936},
                                 {"iso-ir-6", 1252},
                                 {"iso646-us", 1252},
                                 {"iso8859-1", 1252},
                                 {"iso8859-2", 28592},
                                 {"iso_646.irv:1991", 1252},
                                 {"iso_8859-1", 1252},
                                 {"iso_8859-1:1987", 1252},
                                 {"iso_8859-2", 28592},
                                 {"iso_8859-2:1987", 28592},
                                 {"iso_8859-8", 1255},
                                 {"iso_8859-8:1988", 1255},
                                 {"koi8-r", 20866},
                                 {"korean", 949},
                                 {"ks-c-5601", 949},
                                 {"ks-c-5601-1987", 949},
                                 {"ks_c_5601", 949},
                                 {"ks_c_5601-1987", 949},
                                 {"ks_c_5601-1989", 949},
                                 {"ksc-5601", 949},
                                 {"ksc5601", 949},
                                 {"ksc_5601", 949},
                                 {"l2", 28592},
                                 {"latin1", 1252},
                                 {"latin2", 28592},
                                 {"ms_kanji", 932},
                                 {"shift-jis", 932},
                                 {"shift_jis", 932},
                                 {"us", 1252},
                                 {"us-ascii", 1252},
                                 {"windows-1250", 1250},
                                 {"windows-1251", 1251},
                                 {"windows-1252", 1252},
                                 {"windows-1253", 1253},
                                 {"windows-1254", 1254},
                                 {"windows-1255", 1255},
                                 {"windows-1256", 1256},
                                 {"windows-1257", 1257},
                                 {"windows-1258", 1258},
                                 {"windows-874", 874},
                                 {"x-cp1250", 1250},
                                 {"x-cp1251", 1251},
                                 {"x-sjis", 932},
                                 {"x-x-big5", 950}};

}  // namespace

std::optional<int> CodePageOfCharset(std::string_view charset) {
  if (StartsWithText(charset, "utf-8") || StartsWithText(charset, "utf8")) return kUtf8CodePage;
  for (const Charset& known : kCharsets)
    if (StartsWithText(charset, known.name)) return known.codePage;
  return std::nullopt;
}

}  // namespace vexa
