// The tab stops of a text style.
#include <algorithm>
#include <limits>

#include "wordproc/core/attributes/text_style.h"
#include "wordproc/core/paragraph/look.h"

namespace vexa {
namespace {

// Keeps the tab stops of a style as packed words and answers where text goes at the next or
// previous stop. Changes look a stop up by its position, so setting a position that is already
// there replaces its word and adds no second one. Searches unpack the words one by one and compare
// positions, so they do not need a sorted list. Set stops come before default ones, which are
// computed from a width and are never stored.
constexpr int kFirstStopLimit = 65535;

// Bars only draw a line.
bool StopsText(const TabStop& stop) {
  // The kind has three bits, so a word can also carry 5 to 7; the comparison leaves these out
  // together with the bars.
  return stop.kind < tkBarTab;
}

TabStopFound NextDefaultStop(int after, int until, int width) {
  // The sum is taken in 64 bits, for a large start plus the width could overflow an int. A result
  // at or behind the limit is cut to the int range below.
  const int64_t position = (int64_t{after} + width + 1) / width * width;
  if (position < until) return {kDefaultTabStop, static_cast<int>(position)};
  return {0, static_cast<int>(std::min<int64_t>(position, std::numeric_limits<int>::max()))};
}

}  // namespace

void TQXTextStyle::SetTabWords(std::vector<uint32_t> words) {
  extras_.Set(&Extras::tabs, std::move(words));
}

TabStop TQXTextStyle::TabstopGet(int index) const {
  return index >= 0 && index < TabstopCount() ? TabStop::FromWord(TabHolder().TabWords()[index]) : TabStop();
}

int TQXTextStyle::TabstopFind(int position) const {
  const std::vector<uint32_t>& tabs = TabWords();
  const auto found =
      std::ranges::find_if(tabs, [=](uint32_t word) { return TabStop::FromWord(word).position == position; });
  return found == tabs.end() ? kNoTabStop : static_cast<int>(found - tabs.begin());
}

bool TQXTextStyle::TabstopSet(int position, uint32_t flags) {
  if (template_) template_->TabstopSet(position, flags);
  // The limits are what 18 bits hold after the shift by 14400: 247743 becomes 262143, the largest
  // such number. A position beyond them would lose its high bits in the word.
  position = std::clamp(position, kMinTabPosition, kMaxTabPosition);
  const uint32_t word =
      static_cast<uint32_t>(position - kMinTabPosition) << kTabFlagBits | (flags & kTabFlagsMask);
  RecordUndo();
  const int index = TabstopFind(position);
  if (index == kNoTabStop)
    extras_.Need().tabs.push_back(word);
  else
    extras_.Need().tabs[index] = word;
  return index == kNoTabStop;
}

bool TQXTextStyle::TabstopAdd(int position, TTabKind kind, TTabFill fill, int colour) {
  return TabstopSet(position, TabStop{position, kind, fill, colour}.Flags());
}

void TQXTextStyle::TabstopAddRightMost(TTabFill fill) {
  TabstopAdd(kRightMostTabPosition, tkRight, fill);
}

bool TQXTextStyle::TabstopDelete(int position) {
  const bool inTemplate = template_ && template_->TabstopDelete(position);
  const int index = TabstopFind(position);
  if (index == kNoTabStop) return inTemplate;
  RecordUndo();
  std::vector<uint32_t>& tabs = extras_.Need().tabs;
  tabs.erase(tabs.begin() + index);
  return true;
}

void TQXTextStyle::TabstopMove(int from, int to) {
  if (template_) return template_->TabstopMove(from, to);
  const int index = TabstopFind(from);
  if (index == kNoTabStop) return;
  // The flags must be read before the deletion, which removes the word. A stop that already stands
  // at the target is replaced.
  const uint32_t flags = TabWords()[index] & kTabFlagsMask;
  TabstopDelete(from);
  TabstopSet(to, flags);
}

void TQXTextStyle::TabstopClear() {
  if (template_) template_->TabstopClear();
  if (!TabWords().empty()) RecordUndo();
  SetTabWords({});
}

int TQXTextStyle::TabStopSort() {
  if (template_) return template_->TabStopSort();
  // The shift by 14400 also makes negative positions sort correctly as unsigned words: -720 is
  // kept as 13680 and 720 as 15120.
  if (extras_) std::ranges::sort(extras_.Need().tabs);  // the position is in the high bits
  return TabstopCount();
}

bool TQXTextStyle::TabstopEqual(const TQXTextStyle* other) const {
  return other ? TabWords() == other->TabWords() : TabWords().empty();
}

void TQXTextStyle::TabstopAssign(const TQXTextStyle* source) {
  if (template_) return template_->TabstopAssign(source);
  RecordUndo();
  SetTabWords(source ? source->TabHolder().TabWords() : std::vector<uint32_t>());
}

int TQXTextStyle::TabstopGetFirstPos() const {
  // A default width of 0 rules out default stops, so 0 means that no stop was found. Stops at 0 or
  // below do not count, for a stop must lie behind the start.
  return TabstopGetNext(0, kFirstStopLimit, 0).position;
}

TabStopFound TQXTextStyle::TabstopGetNext(int after, int until, int defaultWidth) const {
  const TQXTextStyle* giver = TabStopsOf(*this);
  TabStopFound nearest, beyond;
  for (int index = 0; giver && index < giver->TabstopCount(); ++index) {
    const TabStop stop = giver->TabstopGet(index);
    if (!StopsText(stop)) continue;
    // A plain left stop behind the limit is passed over. Of several others there, the last in the
    // list wins, whatever its distance.
    if (stop.position >= until) {
      // Text aligns at the end of the line then, and lines to write on reach it.
      if (stop.kind != tkLeft || stop.fill != tkNoFill)
        beyond = {index, until, stop.kind == tkLeft ? tkLeft : tkRight};
    } else if (stop.position > after && (nearest.index == kNoTabStop || stop.position < nearest.position)) {
      nearest = {index, stop.position, stop.kind};
    }
  }
  // A set stop before the limit wins over one behind it, and default stops are computed only when
  // neither exists.
  if (nearest.index != kNoTabStop) return nearest;
  if (beyond.index != kNoTabStop || defaultWidth < 1) return beyond;
  return NextDefaultStop(after, until, defaultWidth);
}

TabStopFound TQXTextStyle::TabstopGetPrev(int before, int defaultWidth) const {
  TabStopFound nearest;
  bool anyStop = false;
  for (int index = 0; index < TabstopCount(); ++index) {
    const TabStop stop = TabstopGet(index);
    if (!StopsText(stop)) continue;
    anyStop = true;
    // The position to beat starts at 0, so a stop at 0 or below is never the answer.
    if (stop.position > nearest.position && stop.position < before)
      nearest = {index, stop.position, stop.kind};
  }
  // Default stops begin behind the set ones.
  if (defaultWidth < 1 || (anyStop && nearest.index == kNoTabStop)) return nearest;
  // The 1 keeps a default stop at the start itself from being found: from 1440 with a width of 720
  // the answer is 720, from 1441 it is 1440. With a set stop at 1000, a start of 1400 gives the
  // default position 720, which is not behind 1000, so the set stop is returned.
  const auto position = static_cast<int>((int64_t{before} - 1) / defaultWidth * defaultWidth);
  return position > nearest.position ? TabStopFound{kDefaultTabStop, position} : nearest;
}

}  // namespace vexa
