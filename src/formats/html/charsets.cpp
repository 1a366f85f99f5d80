/*
 * Turns the charset name that a page declares into the number of a code page. One function finds
 * the name behind a given word in a declaration and hands the rest of the text, from the name on,
 * to the other. That one tests for UTF-8 first and then searches a fixed table for the longest
 * name that begins the text. Both return nothing if they find no known name, so the choice of a
 * fallback lies with the caller. Apart from the constant table they share no state, and they can
 * be called in any order.
 */
#include "formats/html/charsets.h"

#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

// One row of the table. Several names may share a code page, but a name should stand in just one
// row.
struct Charset {
  // A view of a string literal, so it stays valid as long as the program runs.
  std::string_view name;
  int codePage;
};

// The search reads every row, so the alphabetical order only helps the reader. Some names get the
// Windows code page that extends their charset: "iso-8859-1" and "us-ascii" give 1252,
// "iso-8859-9" gives 1254 and "gb2312" gives 936. A new name also matches longer texts that begin
// with it, unless a longer row fits them too, so a short one such as "l2" or "us" reaches far.
constexpr Charset kCharsets[] = {{"ansi_x3.4-1968", 1252},
                                 {"ansi_x3.4-1986", 1252},
                                 {"ascii", 1252},
                                 {"big5", 950},
                                 {"big5-hkscs", 951},
                                 {"chinese", 936},
                                 {"cp1250", 1250},
                                 {"cp1251", 1251},
                                 {"cp1252", 1252},
                                 {"cp1253", 1253},
                                 {"cp1254", 1254},
                                 {"cp1255", 1255},
                                 {"cp1256", 1256},
                                 {"cp1257", 1257},
                                 {"cp1258", 1258},
                                 {"cp367", 1252},
                                 {"cp437", 437},
                                 {"cp819", 1252},
                                 {"cp850", 850},
                                 {"cp852", 852},
                                 {"cp866", 866},
                                 {"cp874", 874},
                                 {"cp932", 932},
                                 {"cp936", 936},
                                 {"cp949", 949},
                                 {"cp950", 950},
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
                                 {"gb18030", 54936},
                                 {"gb2312", 936},
                                 {"gb_2312", 936},
                                 {"gb_2312-80", 936},
                                 {"gbk", 936},
                                 {"hebrew", 1255},
                                 {"hz-gb-2312", 52936},
                                 {"ibm367", 1252},
                                 {"ibm437", 437},
                                 {"ibm819", 1252},
                                 {"ibm850", 850},
                                 {"ibm852", 852},
                                 {"ibm866", 866},
                                 {"iso-2022-jp", 50220},
                                 {"iso-2022-kr", 50225},
                                 {"iso-8859-1", 1252},
                                 {"iso-8859-11", 874},
                                 {"iso-8859-13", 28603},
                                 {"iso-8859-15", 28605},
                                 {"iso-8859-2", 28592},
                                 {"iso-8859-5", 28595},
                                 {"iso-8859-6", 28596},
                                 {"iso-8859-7", 28597},
                                 {"iso-8859-8", 1255},
                                 {"iso-8859-8-i", 1255},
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
                                 {"koi8-ru", 21866},
                                 {"koi8-u", 21866},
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
                                 {"macintosh", 10000},
                                 {"ms_kanji", 932},
                                 {"shift-jis", 932},
                                 {"shift_jis", 932},
                                 {"sjis", 932},
                                 {"tis-620", 874},
                                 {"unicode-1-1-utf-7", 65000},
                                 {"us", 1252},
                                 {"us-ascii", 1252},
                                 {"utf-7", 65000},
                                 {"windows-1250", 1250},
                                 {"windows-1251", 1251},
                                 {"windows-1252", 1252},
                                 {"windows-1253", 1253},
                                 {"windows-1254", 1254},
                                 {"windows-1255", 1255},
                                 {"windows-1256", 1256},
                                 {"windows-1257", 1257},
                                 {"windows-1258", 1258},
                                 {"windows-31j", 932},
                                 {"windows-874", 874},
                                 {"windows-949", 949},
                                 {"x-cp1250", 1250},
                                 {"x-cp1251", 1251},
                                 {"x-gbk", 936},
                                 {"x-mac-ce", 10029},
                                 {"x-mac-cyrillic", 10007},
                                 {"x-mac-roman", 10000},
                                 {"x-sjis", 932},
                                 {"x-x-big5", 950}};

}  // namespace

// Compares beginnings and not whole names, so the caller need not cut off what follows the name,
// such as a closing quote. The price is that a longer name without a row of its own gets the code
// page of a shorter one that begins it.
std::optional<int> CodePageOfCharset(std::string_view charset) {
  // UTF-8 has no row in the table, so without this test it would count as unknown. Here too more
  // text may follow, as in "utf-8' ?>".
  if (StartsWithText(charset, "utf-8") || StartsWithText(charset, "utf8")) return kUtf8CodePage;
  // In pages more may stand behind it. Of the names that begin it the longest is meant.
  const Charset* found = nullptr;
  // The loop can't stop at the first match, since a later row may fit better. "iso-8859-15" begins
  // with "iso-8859-1" (1252) and also with "iso-8859-15" (28605); the second has 11 characters
  // against 10, so 28605 wins whichever row comes first.
  for (const Charset& known : kCharsets)
    if (StartsWithText(charset, known.name) && (!found || known.name.size() > found->name.size()))
      found = &known;
  // A null pointer means that no row matched. That becomes an empty result and not a default code
  // page, so the caller can tell an unknown name from a known one.
  return found ? std::optional(found->codePage) : std::nullopt;
}

// With the word "charset" and the declaration "text/html; charset=windows-1251", the word is found
// at 11 and ends before 18, the equals sign there is skipped, and the text from 19 on gives 1251.
std::optional<int> CodePageBehind(std::string_view word, std::string_view declaration) {
  // Only the declaration is folded, so the word must come in the form that folding yields. The
  // first place where it occurs counts. The position is used below in the text that was not
  // folded, so folding must not change the length.
  const size_t at = FoldAscii(declaration).find(word);
  // A word that was not found has to be passed on as npos. Adding the size of the word to npos
  // would wrap around, for 7 characters to position 6, and the search would start inside unrelated
  // text. The result is also npos if only blanks, equals signs and quotes follow the word.
  const size_t name = at == declaration.npos ? at : declaration.find_first_not_of(" =\"'", at + word.size());
  // Covers both cases, the missing word and the missing name. The test must come before substr,
  // which throws for a position beyond the end.
  return name == declaration.npos ? std::nullopt : CodePageOfCharset(declaration.substr(name));
}

}  // namespace vexa
