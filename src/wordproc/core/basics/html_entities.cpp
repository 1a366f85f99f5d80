#include "wordproc/core/basics/html_entities.h"

#include "platform/runtime/numbers.h"
#include "platform/text/latin1_names.h"
#include "platform/text/unicode.h"

namespace vexa {
namespace {

struct Entity {
  std::string_view name;
  int32_t code;
};
// Some numbers are those of code page 1252: whoever asks makes characters of 128 to 159.
// In this order: where two names differ only in case, the first one answers for every other spelling.
constexpr Entity kEntities[] = {
    {"quot", 34},     {"amp", 38},     {"apos", 39},    {"lt", 60},      {"gt", 62},      {"8364", 128},
    {"euro", 8364},   {"trade", 153},  {"8260", 47},    {"frasl", 47},   {"ndash", 150},  {"mdash", 151},
    {"lsquo", 8216},  {"rsquo", 8217}, {"sbquo", 8218}, {"ldquo", 8220}, {"rdquo", 8221}, {"bdquo", 8222},
    {"permil", 8240}, {"Scaron", 352}, {"scaron", 353},
};

// No whole number is longer; what follows belongs to the text.
constexpr size_t kMostDigits = 20;

}  // namespace

int32_t QXHTMLEntityCode(std::string_view name) {
  if (name.size() > 1 && name[0] == '#') return StrToIntDef(name.substr(1, kMostDigits), 0);
  auto find = [](auto equals) {
    for (const Entity& entity : kEntities)
      if (equals(entity.name)) return entity.code;
    return Latin1Character(equals);
  };
  int32_t code = find([&](std::string_view other) { return name == other; });
  return code >= 0 ? code : find([&](std::string_view other) { return SameText(name, other); });
}

}  // namespace vexa
