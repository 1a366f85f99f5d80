#include "wordproc/core/basics/html_entities.h"

#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

struct Entity {
  std::string_view name;
  int32_t code;
};
// In this order: where two names differ only in case, the first one answers for every other spelling.
constexpr Entity kEntities[] = {
    {"quot", 34},     {"amp", 38},     {"apos", 39},    {"lt", 60},      {"gt", 62},      {"8364", 128},
    {"copy", 169},    {"euro", 8364},  {"trade", 153},  {"8260", 47},    {"frasl", 47},   {"ndash", 150},
    {"mdash", 151},   {"nbsp", 160},   {"iexcl", 161},  {"cent", 162},   {"pound", 163},  {"curren", 164},
    {"yen", 165},     {"brvbar", 166}, {"sect", 167},   {"uml", 168},    {"ordf", 170},   {"laquo", 171},
    {"not", 172},     {"shy", 173},    {"reg", 174},    {"macr", 175},   {"deg", 176},    {"plusmn", 177},
    {"sup2", 178},    {"sup3", 179},   {"acute", 180},  {"micro", 181},  {"para", 182},   {"middot", 183},
    {"cedil", 184},   {"sup1", 185},   {"ordm", 186},   {"raquo", 187},  {"frac14", 188}, {"frac12", 189},
    {"frac34", 190},  {"iquest", 191}, {"Agrave", 192}, {"Aacute", 193}, {"Acirc", 194},  {"Atilde", 195},
    {"Auml", 196},    {"Aring", 197},  {"AElig", 198},  {"Ccedil", 199}, {"Egrave", 200}, {"Eacute", 201},
    {"Ecirc", 202},   {"Euml", 203},   {"Igrave", 204}, {"Iacute", 205}, {"Icirc", 206},  {"Iuml", 207},
    {"ETH", 208},     {"Ntilde", 209}, {"Ograve", 210}, {"Oacute", 211}, {"Ocirc", 212},  {"Otilde", 213},
    {"Ouml", 214},    {"times", 215},  {"Oslash", 216}, {"Ugrave", 217}, {"Uacute", 218}, {"Ucirc", 219},
    {"Uuml", 220},    {"Yacute", 221}, {"THORN", 222},  {"szlig", 223},  {"agrave", 224}, {"aacute", 225},
    {"acirc", 226},   {"atilde", 227}, {"auml", 228},   {"aring", 229},  {"aelig", 230},  {"ccedil", 231},
    {"egrave", 232},  {"eacute", 233}, {"ecirc", 234},  {"euml", 235},   {"igrave", 236}, {"iacute", 237},
    {"icirc", 238},   {"iuml", 239},   {"eth", 240},    {"ntilde", 241}, {"ograve", 242}, {"oacute", 243},
    {"ocirc", 244},   {"otilde", 245}, {"ouml", 246},   {"divide", 247}, {"oslash", 248}, {"ugrave", 249},
    {"uacute", 250},  {"ucirc", 251},  {"uuml", 252},   {"yacute", 253}, {"thorn", 254},  {"yuml", 255},
    {"lsquo", 8216},  {"rsquo", 8217}, {"sbquo", 8218}, {"ldquo", 8220}, {"rdquo", 8221}, {"bdquo", 8222},
    {"permil", 8240}, {"Scaron", 352}, {"scaron", 353},
};

// No whole number is longer; what follows belongs to the text.
constexpr size_t kMostDigits = 20;

}  // namespace

int32_t QXHTMLEntityCode(std::string_view name) {
  if (name.size() > 1 && name[0] == '#') return StrToIntDef(name.substr(1, kMostDigits), 0);
  for (const Entity& entity : kEntities)
    if (entity.name == name) return entity.code;
  for (const Entity& entity : kEntities)
    if (SameText(entity.name, name)) return entity.code;
  return -1;
}

}  // namespace vexa
