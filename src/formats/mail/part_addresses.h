// How a page names the pictures and style sheets that lie beside it. Both are in the form in which they are
// compared.
#pragma once

#include <string>
#include <string_view>

namespace vexa::mail {

std::u16string WholeAddress(std::u16string_view address, std::u16string_view ofPage);
std::u16string ContentAddress(std::u16string_view id);

}  // namespace vexa::mail
