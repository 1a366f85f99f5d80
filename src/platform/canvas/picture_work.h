// What it costs to bring a picture into a PDF.
#pragma once

#include <cstdint>
#include <span>

namespace vexa {

// In bytes of pixels that are unpacked and packed again. A few bytes of a file can stand for very many; what
// enters a PDF as it is costs next to nothing.
int64_t PictureWork(std::span<const uint8_t> file);

}  // namespace vexa
