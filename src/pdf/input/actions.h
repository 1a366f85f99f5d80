// What an annotation does by itself, as soon as its page is opened or seen.
#pragma once

#include <string>
#include <string_view>

namespace vexa {

std::string TextWithoutActions(std::string_view text);  // of PDF objects; all else stays as it stands

}  // namespace vexa
