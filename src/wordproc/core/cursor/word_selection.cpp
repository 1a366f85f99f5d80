// Selecting the word, bracket or field at a place, and growing that to the sentence, paragraph and cell.
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/engine_link.h"
#include "wordproc/core/paragraph/edit_tools.h"

namespace vexa {

namespace {

constexpr std::u16string_view kOpeningBrackets = u"\2(<[{";
constexpr std::u16string_view kClosingBrackets = u"\3)>]}";
constexpr std::u16string_view kWordBounds = u"\1\2\3\t\n ()*-/[]\u00A0";
constexpr std::u16string_view kWordEnds = u",.;";  // they end a word, but none starts behind them
constexpr size_t kNotFound = std::u16string_view::npos;

using paragraph_tools::IsOneOf;

// The offset of the bracket that matches the one at pos; pos itself when there is none.
int MatchingBracket(const TParagraph& par, int pos, char16_t partner, int step) {
  int depth = 0;
  for (int i = pos; par.InText(i); i += step) {
    if (par.CharItem(i) == par.CharItem(pos)) ++depth;
    if (par.CharItem(i) == partner && --depth == 0) return i;
  }
  return pos;
}

TextSpan WordAround(TParagraph& par, int pos) {
  const auto span = [&](int from, int to) { return TextSpan{{&par, from}, {&par, to}}; };
  if (const size_t kind = kOpeningBrackets.find(par.CharItem(pos)); kind != kNotFound)
    return span(pos, MatchingBracket(par, pos, kClosingBrackets[kind], 1) + 1);
  if (const size_t kind = kClosingBrackets.find(par.CharItem(pos)); kind != kNotFound && kind > 0)
    return span(MatchingBracket(par, pos, kOpeningBrackets[kind], -1), pos + 1);
  if (IsOneOf(par.CharItem(pos), kWordBounds)) return span(pos, par.InText(pos) ? pos + 1 : pos);
  int from = pos, to = pos;
  while (from > 0 && !IsOneOf(par.CharItem(from - 1), kWordBounds)) --from;
  while (par.InText(to) && !IsOneOf(par.CharItem(to), kWordBounds) && !IsOneOf(par.CharItem(to), kWordEnds))
    ++to;
  return span(from, to);
}

TextSpan SentenceAround(TParagraph& par, int pos) {
  const auto endsSentence = [&](int i, int digitSide) {
    return IsOneOf(par.CharItem(i), u"!?") || (par.CharAtIs(i, u'.') && !par.IsNum(i + digitSide));
  };
  const auto afterBlanks = [&](int i) {
    while (par.CharAtIs(i, u' ')) ++i;
    return TextPlace{&par, i};
  };
  int from = pos, to = pos;
  while (from > 0 && !endsSentence(from - 1, -1)) --from;
  while (par.InText(to) && !endsSentence(to++, 1)) {
  }
  return {afterBlanks(from), afterBlanks(to)};
}

}  // namespace

bool TQXRTFDataCursor::SelectWord(TParagraph* par, int pos, bool extendSelection) {
  lastSelectMode_ = qxSelectUnknown;
  if (lockSelection_) return false;
  selectText_ = false;
  if (!par) return false;
  pos = InsideText({par, pos}).pos;
  const TextSpan word = WordAround(*par, pos);
  if (extendSelection && Selection()) {
    const TextSpan sentence = SentenceAround(*par, pos), paragraph{{par, 0}, EndOfParagraph(par)};
    const TextSpan wider = Selection() == word && word != sentence ? sentence : paragraph;
    if (Selection() == paragraph && par->Cell()) {
      SelectThisCell();
      return false;
    }
    if (Selection() != paragraph && (Selection() == word || Selection() == sentence)) {
      SpeedSelectFromTo(par, wider.start.pos, par, wider.end.pos);
      if (engine_) engine_->Repaint();
      return true;
    }
  }
  lastSelectMode_ = qxSelectWord;
  if (word.Empty() || !SelectBetween(word.start, word.end, {})) return false;
  hasFieldSelection_ = par->CharAtIs(pos, kOpeningObjectChar) && word.end.pos > pos + 1;
  return true;
}

}  // namespace vexa
