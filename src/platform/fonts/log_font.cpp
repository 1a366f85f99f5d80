#include "platform/fonts/log_font.h"

#include <algorithm>
#include <iterator>

namespace vexa {

std::u16string_view LogFont::FaceName() const {
  const char16_t* end = std::find(std::begin(lfFaceName), std::end(lfFaceName), u'\0');
  return {lfFaceName, static_cast<size_t>(end - lfFaceName)};
}

void LogFont::SetFaceName(std::u16string_view name) {
  name = name.substr(0, std::size(lfFaceName) - 1);
  std::fill(std::copy(name.begin(), name.end(), lfFaceName), std::end(lfFaceName), u'\0');
}

}  // namespace vexa
