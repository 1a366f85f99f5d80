// A search text with its options, matched against the characters of one paragraph.
#pragma once

#include <optional>
#include <string>

#include "wordproc/core/cursor/finder.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

class TextPattern {
 public:
  TextPattern(std::u16string_view text, const FindOptions& options);

  // The first match that starts at or after `from` and ends by `limit`.
  std::optional<TextMatch> FindForward(const TParagraph& par, int from, int limit) const;
  // The last match that ends by `limit`. Wildcards are plain characters here.
  std::optional<TextMatch> FindBackward(const TParagraph& par, int limit) const;

  bool PassesOver(const TParagraph& par, int pos) const;  // a half of a pair of objects

 private:
  struct Attempt {
    int end = -1;       // of the match; negative without one
    int nextStart = 0;  // no match starts before it
  };

  char16_t Folded(char16_t c) const;
  bool IsWildcard(size_t index) const { return text_[index] == wildCard_; }
  bool StopsWildcard(const TParagraph& par, int pos) const;
  int EndOfTrailingWildcard(const TParagraph& par, int pos, int limit) const;
  int MatchLiteral(const TParagraph& par, int pos, int limit, std::u16string_view literal) const;
  Attempt MatchAt(const TParagraph& par, int start, int limit) const;

  FindOptions options_;
  std::u16string text_;  // folded, as is the wildcard
  char16_t wildCard_;
};

}  // namespace vexa
