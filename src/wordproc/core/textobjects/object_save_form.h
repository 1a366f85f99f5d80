// What readers ask of the binary save form of an object before they load it.
#pragma once

#include <string>
#include <string_view>

namespace vexa {

std::u16string ClassNameInSaveForm(std::string_view bytes);  // empty when the bytes are none

}  // namespace vexa
