/*
 * Searches a single paragraph for a text, forwards with wildcards or backwards without them. The
 * pattern is folded once when it is built, and the paragraph's characters are folded as they are
 * compared. FindForward picks possible starts and lets MatchAt try each one; a failed attempt also
 * says where to go on. FindBackward compares the whole pattern literally, so a wildcard there
 * stands for itself. Limits are exclusive, and searching changes neither the pattern nor the
 * paragraph.
 */
#include "wordproc/core/cursor/text_pattern.h"

#include <algorithm>

#include "platform/text/unicode.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {

// Folded reads options_, so that member must be initialised before wildCard_. The wildcard is
// folded too, or a letter used as one would not be found in the folded text.
TextPattern::TextPattern(std::u16string_view text, const FindOptions& options)
    : options_(options), text_(text), wildCard_(Folded(options.wildCard)) {
  for (char16_t& c : text_) c = Folded(c);
}

char16_t TextPattern::Folded(char16_t c) const {
  if (options_.caseSensitive) return c;
  if (c >= 0x80) return ToUpperLetter(c);
  return c >= u'a' && c <= u'z' ? static_cast<char16_t>(c - (u'a' - u'A')) : c;
}

// Pairs that a program has inserted have the placeholder of single objects.
bool TextPattern::PassesOver(const TParagraph& par, int pos) const {
  const char16_t c = par.CharItem(pos);
  if (c > kClosingObjectChar || options_.dontIgnoreObjects) return false;
  // Codes above the plain placeholder pass without a look at the object; for the placeholder
  // itself, the object decides.
  return c > kObjectChar || IsStartTag(par.GetObjectRef(pos)) || IsEndTag(par.GetObjectRef(pos));
}

bool TextPattern::StopsWildcard(const TParagraph& par, int pos) const {
  return (options_.endAtWord && par.IsWordDelimiter(pos)) ||
         (options_.endChar != 0 && par.CharAtIs(pos, options_.endChar)) ||
         (options_.endAtSpace && (par.IsSpace(pos) || par.IsCharObject(pos)));
}

// Here only the first of the three rules that is switched on counts.
int TextPattern::EndOfTrailingWildcard(const TParagraph& par, int pos, int limit) const {
  // With no rule switched on, the wildcard runs to the limit.
  const auto stops = [&] {
    if (options_.endChar != 0) return par.CharAtIs(pos, options_.endChar);
    if (options_.endAtSpace) return par.IsSpace(pos) || par.IsCharObject(pos);
    return options_.endAtWord && par.IsWordDelimiter(pos);
  };
  while (pos < limit && !stops()) ++pos;
  return pos;
}

// Returns the offset behind it, or -1. It does not start with a character that is passed over.
int TextPattern::MatchLiteral(const TParagraph& par, int pos, int limit, std::u16string_view literal) const {
  // pos moves on for every character, i only for matching ones. "AB" against "a", a tag, "b" from
  // 4 on gives 7. An empty literal gives its own start back, which lets a pattern begin with a
  // wildcard.
  for (size_t i = 0; i < literal.size(); ++pos) {
    if (pos >= limit) return -1;
    if (Folded(par.CharItem(pos)) == literal[i])
      ++i;
    else if (i == 0 || !PassesOver(par, pos))
      return -1;
  }
  return pos;
}

// The pattern is literals with wildcards between them. Each wildcard takes as little as it can.
TextPattern::Attempt TextPattern::MatchAt(const TParagraph& par, int start, int limit) const {
  const auto endsWord = [&](int end) { return !options_.wholeWord || par.IsWordDelimiter(end); };
  std::u16string_view rest = text_;
  const auto takeLiteral = [&] {
    const std::u16string_view literal = rest.substr(0, rest.find(wildCard_));
    rest.remove_prefix(literal.size());
    return literal;
  };
  int pos = MatchLiteral(par, start, limit, takeLiteral());
  if (pos < 0 || (rest.empty() && !endsWord(pos))) return {.nextStart = start + 1};
  for (bool firstWildcard = true; !rest.empty(); firstWildcard = false) {
    // Several wildcards in a row count as one.
    rest.remove_prefix(std::min(rest.find_first_not_of(wildCard_), rest.size()));
    if (rest.empty()) return {.end = EndOfTrailingWildcard(par, pos, limit), .nextStart = start + 1};
    const std::u16string_view literal = takeLiteral();
    for (;; ++pos) {
      const int end = MatchLiteral(par, pos, limit, literal);
      if (end >= 0 && (!rest.empty() || endsWord(end))) {
        pos = end;
        break;
      }
      // The literal does not occur before the limit, so later starts would fail as well and the
      // search ends.
      if (pos >= limit) return {.nextStart = limit};
      // A stop at the first wildcard lets the search go on from the stop, but at least one further
      // than the start, so that it cannot stand still.
      if (StopsWildcard(par, pos)) return {.nextStart = firstWildcard ? std::max(pos, start + 1) : start + 1};
    }
  }
  return {.end = pos, .nextStart = start + 1};
}

std::optional<TextMatch> TextPattern::FindForward(const TParagraph& par, int from, int limit) const {
  if (text_.empty()) return std::nullopt;
  for (int start = std::max(from, 0); start < limit;) {
    const bool mayStart = IsWildcard(0) || Folded(par.CharItem(start)) == text_[0];
    if (!mayStart || (options_.wholeWord && !par.IsWordDelimiter(start - 1))) {
      ++start;
      continue;
    }
    const Attempt attempt = MatchAt(par, start, limit);
    // An empty match is not accepted, as when a lone wildcard stops at once.
    if (attempt.end > start) return TextMatch{start, attempt.end - start};
    start = attempt.nextStart;
  }
  return std::nullopt;
}

std::optional<TextMatch> TextPattern::FindBackward(const TParagraph& par, int limit) const {
  // Starts run from the back, so the match nearest to the limit wins, and it must end by the
  // limit.
  for (int start = limit - 1; start >= 0 && !text_.empty(); --start) {
    const int end = MatchLiteral(par, start, limit, text_);
    if (end >= 0 && (!options_.wholeWord || (par.IsWordDelimiter(start - 1) && par.IsWordDelimiter(end))))
      return TextMatch{start, end - start};
  }
  return std::nullopt;
}

}  // namespace vexa
