// Bounds what one value adds up to in the many fields of a merge: a short template and a long value would
// fill the memory. What comes only once has no bound.
#pragma once

#include <algorithm>
#include <cstdint>
#include <string_view>
#include <unordered_map>
#include <unordered_set>

#include "wordproc/core/fwd.h"

namespace vexa {

// As many Latin letters as take about the time and memory of this piece of a paragraph, until they are on a
// page.
int64_t SizeInLetters(const TParagraph& par, int from, int to);

// The same for reading a value, whatever it shows.
int64_t ReadingInLetters(std::string_view source);

class RepeatedValues {
 public:
  void BeginField() { placed_ = nullptr; }  // it may keep its text
  // Whether there is room for the value that is to be placed next.
  bool Take(std::string_view source);
  // The same for a text in an address or a formula, also when it comes only there.
  bool TakeInAddress(std::u16string_view text);
  // Tells of a piece of it, as it stands in the text.
  void Add(const TParagraph& par, int from, int to) {
    if (placed_) *placed_ += SizeInLetters(par, from, to);
  }
  void AddListLevels(int count);  // that came with it

 private:
  bool TakeAgain(int64_t letters);
  std::unordered_map<size_t, int64_t> sizes_;  // of the values so far, in letters, by their hashes
  int64_t* placed_ = nullptr;                  // the one that is placed for the first time
  int64_t repeated_ = 0;
};

// Sums up what it takes to read values that have come before, in all merges of a report.
class ReadValues {
 public:
  void Add(std::string_view source, bool calculated = false) {
    if (known_.insert(std::hash<std::string_view>()(source)).second) {
      different_ += calculated ? 0 : 1;
      return;
    }
    const int64_t letters = ReadingInLetters(source);
    again_ += letters;
    longest_ = std::max(longest_, letters);
  }
  // In letters.
  int64_t Again() const { return again_; }
  int64_t LongestAgain() const { return longest_; }
  int64_t Different() const { return different_; }  // that the host has given

 private:
  std::unordered_set<size_t> known_;  // by their hashes
  int64_t again_ = 0, longest_ = 0, different_ = 0;
};

}  // namespace vexa
