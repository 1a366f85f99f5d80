// What HTML calls characters beyond Latin-1: quotes, dashes, arrows, Greek letters and signs.
#pragma once

#include <algorithm>
#include <iterator>
#include <string_view>

namespace vexa {

// Maps the name of an HTML character reference to its UTF-16 code at compile time or run time,
// without allocating. The names sit in a constant array in byte order, and the lookup halves that
// array until one candidate is left, then compares it with the wanted name. The order is therefore
// a precondition of the search: an entry put in the wrong place can be missed, and so can its
// neighbours.
struct HtmlSymbol {
  std::string_view name;
  // One UTF-16 unit is enough for each code in the table. Being unsigned, it also stays positive
  // when it becomes an int, so it can't be mistaken for -1.
  char16_t code;
};

// In the order of their names.
constexpr HtmlSymbol kHtmlSymbols[] = {
    {"Alpha", 0x0391},   {"Beta", 0x0392},   {"Chi", 0x03A7},    {"Dagger", 0x2021},   {"Delta", 0x0394},
    {"Epsilon", 0x0395}, {"Eta", 0x0397},    {"Gamma", 0x0393},  {"Iota", 0x0399},     {"Kappa", 0x039A},
    {"Lambda", 0x039B},  {"Mu", 0x039C},     {"Nu", 0x039D},     {"OElig", 0x0152},    {"Omega", 0x03A9},
    {"Omicron", 0x039F}, {"Phi", 0x03A6},    {"Pi", 0x03A0},     {"Prime", 0x2033},    {"Psi", 0x03A8},
    {"Rho", 0x03A1},     {"Scaron", 0x0160}, {"Sigma", 0x03A3},  {"Tau", 0x03A4},      {"Theta", 0x0398},
    {"Upsilon", 0x03A5}, {"Xi", 0x039E},     {"Yuml", 0x0178},   {"Zeta", 0x0396},     {"alefsym", 0x2135},
    {"alpha", 0x03B1},   {"and", 0x2227},    {"ang", 0x2220},    {"asymp", 0x2248},    {"bdquo", 0x201E},
    {"beta", 0x03B2},    {"bull", 0x2022},   {"cap", 0x2229},    {"check", 0x2713},    {"chi", 0x03C7},
    {"circ", 0x02C6},    {"clubs", 0x2663},  {"cong", 0x2245},   {"crarr", 0x21B5},    {"cross", 0x2717},
    {"cup", 0x222A},     {"dArr", 0x21D3},   {"dagger", 0x2020}, {"darr", 0x2193},     {"delta", 0x03B4},
    {"diams", 0x2666},   {"empty", 0x2205},  {"emsp", 0x2003},   {"ensp", 0x2002},     {"epsilon", 0x03B5},
    {"equiv", 0x2261},   {"eta", 0x03B7},    {"euro", 0x20AC},   {"exist", 0x2203},    {"fnof", 0x0192},
    {"forall", 0x2200},  {"gamma", 0x03B3},  {"ge", 0x2265},     {"hArr", 0x21D4},     {"harr", 0x2194},
    {"hearts", 0x2665},  {"hellip", 0x2026}, {"image", 0x2111},  {"infin", 0x221E},    {"int", 0x222B},
    {"iota", 0x03B9},    {"isin", 0x2208},   {"kappa", 0x03BA},  {"lArr", 0x21D0},     {"lambda", 0x03BB},
    {"lang", 0x2329},    {"larr", 0x2190},   {"lceil", 0x2308},  {"ldquo", 0x201C},    {"le", 0x2264},
    {"lfloor", 0x230A},  {"lowast", 0x2217}, {"loz", 0x25CA},    {"lrm", 0x200E},      {"lsaquo", 0x2039},
    {"lsquo", 0x2018},   {"mdash", 0x2014},  {"minus", 0x2212},  {"mu", 0x03BC},       {"nabla", 0x2207},
    {"ndash", 0x2013},   {"ne", 0x2260},     {"ni", 0x220B},     {"notin", 0x2209},    {"nsub", 0x2284},
    {"nu", 0x03BD},      {"oelig", 0x0153},  {"oline", 0x203E},  {"omega", 0x03C9},    {"omicron", 0x03BF},
    {"oplus", 0x2295},   {"or", 0x2228},     {"otimes", 0x2297}, {"part", 0x2202},     {"permil", 0x2030},
    {"perp", 0x22A5},    {"phi", 0x03C6},    {"phone", 0x260E},  {"pi", 0x03C0},       {"piv", 0x03D6},
    {"prime", 0x2032},   {"prod", 0x220F},   {"prop", 0x221D},   {"psi", 0x03C8},      {"rArr", 0x21D2},
    {"radic", 0x221A},   {"rang", 0x232A},   {"rarr", 0x2192},   {"rceil", 0x2309},    {"rdquo", 0x201D},
    {"real", 0x211C},    {"rfloor", 0x230B}, {"rho", 0x03C1},    {"rlm", 0x200F},      {"rsaquo", 0x203A},
    {"rsquo", 0x2019},   {"sbquo", 0x201A},  {"scaron", 0x0161}, {"sdot", 0x22C5},     {"sigma", 0x03C3},
    {"sigmaf", 0x03C2},  {"sim", 0x223C},    {"spades", 0x2660}, {"star", 0x2606},     {"starf", 0x2605},
    {"sub", 0x2282},     {"sube", 0x2286},   {"sum", 0x2211},    {"sup", 0x2283},      {"supe", 0x2287},
    {"tau", 0x03C4},     {"there4", 0x2234}, {"theta", 0x03B8},  {"thetasym", 0x03D1}, {"thinsp", 0x2009},
    {"tilde", 0x02DC},   {"trade", 0x2122},  {"uArr", 0x21D1},   {"uarr", 0x2191},     {"upsih", 0x03D2},
    {"upsilon", 0x03C5}, {"weierp", 0x2118}, {"xi", 0x03BE},     {"zeta", 0x03B6},     {"zwj", 0x200D},
    {"zwnj", 0x200C}};

// -1 for a name that is none.
constexpr int HtmlSymbolOf(std::string_view name) {
  // Names compare byte by byte, so capitals come before small letters: "Zeta" stands before
  // "alefsym", and "Dagger" and "dagger" are two entries with different codes. A new name must go
  // where this comparison expects it, as "sigmaf" does between "sigma" and "sim".
  const auto* symbol =
      std::lower_bound(std::begin(kHtmlSymbols), std::end(kHtmlSymbols), name,
                       [](const HtmlSymbol& entry, std::string_view value) { return entry.name < value; });
  // The search yields the first entry that is not less than the name, which need not be equal.
  // "euros" stops at "exist" and gives -1, "zz" runs to the end, which must not be read, and an
  // empty name stops at "Alpha" and gives -1 as well.
  return symbol != std::end(kHtmlSymbols) && symbol->name == name ? symbol->code : -1;
}

}  // namespace vexa
