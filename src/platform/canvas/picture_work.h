// What it costs to unpack pictures and pack them again, as for a PDF.
#pragma once

#include <cstdint>
#include <span>

namespace vexa {

// In bytes of pixels. A few bytes of a file can stand for very many; what enters a PDF as it is costs next to
// nothing.
int64_t PictureWork(std::span<const uint8_t> file);

// What the pictures of one document may cost, with those of the files that are inserted in it.
class PictureBudget {
 public:
  // Deflate makes at most 1032 bytes of one, and a picture that is worth showing shrinks only once: as a
  // file, not again in a package. What is free are the blank pages of a scan and the like.
  explicit PictureBudget(int64_t documentSize = 0) : left_(kWorkOfAny + kWorkPerByte * documentSize) {}
  void Take(int64_t work) { left_ -= work; }
  bool IsSpent() const { return left_ < 0; }
  // Takes the work of a file whose size did not count before. Throws, and takes nothing, when it is too much.
  void PayFor(std::span<const uint8_t> file);

 private:
  static constexpr int64_t kWorkOfAny = int64_t{1} << 30, kWorkPerByte = 1032;
  int64_t left_;
};

}  // namespace vexa
