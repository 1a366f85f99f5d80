// The languages of texts, by the numbers that word processors have for them.
#pragma once

#include <string_view>

#include "platform/text/locale.h"

namespace vexa {

// The number of a language, as "de" or "de-CH"; 0 when it is not known.
int LanguageNumber(std::u16string_view tag);
std::u16string_view LanguageTag(int number);  // without a country; empty when it is not known

// Gives months and days their names in a language. Nothing changes where it is not known, and where a host
// has chosen another for all texts.
void TakeNamesOfLanguage(int number, FormatSettings& settings);
bool HostHasFormat();

}  // namespace vexa
