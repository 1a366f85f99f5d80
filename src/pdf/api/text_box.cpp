#include "pdf/api/text_box.h"

#include <algorithm>
#include <numeric>
#include <string>
#include <utility>
#include <vector>

#include "platform/fonts/bidi.h"
#include "platform/graphics/command_records.h"
#include "platform/graphics/link_targets.h"
#include "platform/runtime/blanks.h"

namespace vexa {
namespace {

class TextBox {
 public:
  TextBox(TCanvas& canvas, const TQXRect& box, BoxAlign align)
      : canvas(canvas), box(box), align(align), lineHeight(canvas.TextHeight(u"Ag")) {}

  const char16_t* Draw(const char16_t* text) {
    int64_t height = int64_t(box.bottom) - box.top;
    while (*text != 0 && top + lineHeight <= height) {
      Line line = BreakLine(text);
      const bool cutsWord = !line.endsParagraph && line.drawn == line.taken;
      if (cutsWord && !showsPieces) StartPieces(text);
      DrawLine(line);
      if (!cutsWord) EndPieces();
      Forget(line.taken);
      text += line.taken;
      top += lineHeight;
      if (line.endsBox) break;
    }
    EndPieces();
    return text;
  }

 private:
  struct Line {
    size_t drawn;  // characters to draw
    size_t taken;  // characters up to the next line
    bool endsParagraph = false;
    bool endsBox = false;
  };

  // Ends a line behind the last word that fits. A word wider than the box is cut where it reaches the edge,
  // behind one character at least.
  Line BreakLine(const char16_t* text) {
    int64_t room = int64_t(box.right) - box.left, width = 0;
    size_t lastWordEnd = 0;  // behind the last character before the last blank
    size_t nextStart = 0;    // behind that blank
    size_t wordEnd = 0;
    for (size_t n = 0;; ++n) {
      char16_t c = text[n];
      if (c == 0) return {n, n, true};
      if (c == u'\f') return {n, n + 1, true, true};
      if (c == u'\n') return {n, n + 1, true};
      if (n == measured.size()) MeasureMore(text + n);
      if (IsBlank(c)) {
        lastWordEnd = wordEnd;
        nextStart = n + 1;
      } else {
        if (width + advances[n] >= room && !EndsPair(text, n)) {
          if (lastWordEnd > 0) return {lastWordEnd, nextStart};
          size_t cut = n > 0 ? n : EndsPair(text, 1) ? 2 : 1;
          return {cut, cut};
        }
        wordEnd = n + 1;
      }
      width += advances[n];
    }
  }

  static bool EndsPair(const char16_t* text, size_t n) {
    return n > 0 && (text[n - 1] & 0xFC00) == 0xD800 && (text[n] & 0xFC00) == 0xDC00;
  }

  // Measures a piece that ends behind a blank. The whole text would be too much for a host that fills one
  // small box after the other.
  void MeasureMore(const char16_t* text) {
    constexpr size_t kPiece = 256, kLongestPiece = 4096;
    size_t from = measured.size(), n = 0;
    for (; text[n] != 0 && text[n] != u'\n' && text[n] != u'\f'; ++n) {
      if (n >= kPiece && IsBlank(text[n - 1])) break;
      if (n >= kLongestPiece && !EndsPair(text, n)) break;
      measured += IsBlank(text[n]) ? u' ' : text[n];  // tabs and their like have no look of their own
    }
    advances.resize(measured.size());
    canvas.Context().SelectFont(canvas.Font().Request());
    canvas.Context().TextAdvances(std::u16string_view(measured).substr(from), advances.data() + from);
  }

  void Forget(size_t count) {
    count = std::min(count, measured.size());
    measured.erase(0, count);
    advances.erase(advances.begin(), advances.begin() + static_cast<ptrdiff_t>(count));
  }

  // An address that is wider than the box is one link all the same.
  void StartPieces(const char16_t* text) {
    constexpr size_t kLongest = 4096;
    size_t length = 0;
    while (length < kLongest && !IsBlank(text[length])) ++length;
    const std::u16string_view word(text, length);
    if (!BeginsWithAddress(word)) return;
    showsPieces = true;
    std::u16string pieces(1, kAddressInPieces);
    if (length < kLongest) pieces += AddressAtStart(word);
    QXGdiCommentTextW(canvas.Context(), record::Link, {}, pieces);
  }

  void EndPieces() {
    if (std::exchange(showsPieces, false))
      QXGdiCommentTextW(canvas.Context(), record::Link, {}, std::u16string(1, kAfterPieces));
  }

  void DrawLine(const Line& line) {
    std::u16string_view text = std::u16string_view(measured).substr(0, line.drawn);
    while (text.ends_with(u' ')) text.remove_suffix(1);
    if (text.empty()) return;
    uint32_t oldAlign = canvas.Context().State().textAlign;
    int32_t x = box.left;
    if (align == BoxAlign::Centre) {
      canvas.Context().SetTextAlign(kAlignCentre);
      x += box.Width() / 2;
    } else if (align == BoxAlign::Right) {
      canvas.Context().SetTextAlign(kAlignRight);
      x = box.right;
    } else {
      canvas.Context().SetTextAlign(kAlignLeft);
    }
    TQXRect clip{box.left, box.top + top, box.right, box.top + top + lineHeight};
    // The last line of a paragraph would fall apart.
    if (align == BoxAlign::Justified && !line.endsParagraph)
      DrawSpread(text, clip);
    else
      canvas.TextOut(x, clip.top, text, {}, &clip);
    canvas.Context().SetTextAlign(oldAlign);
  }

  // The first blanks take what does not divide evenly. Word by word, so that letters keep the distances of
  // their font.
  void DrawSpread(std::u16string_view text, const TQXRect& clip) {
    auto widthOf = [this](size_t from, size_t to) {
      return std::accumulate(advances.begin() + static_cast<ptrdiff_t>(from),
                             advances.begin() + static_cast<ptrdiff_t>(to), 0);
    };
    auto blanks = static_cast<int32_t>(std::count(text.begin(), text.end(), u' '));
    int32_t room = std::max(box.Width() - widthOf(0, text.size()), 0);
    int32_t x = box.left, done = 0;
    size_t blank = text.find(u' ');
    for (const auto& [from, to, level] : WordsAsSeen(text)) {
      if (from > 0) EndPieces();
      canvas.TextOut(x, clip.top, text.substr(from, to + 1 - from), {}, &clip);  // with its blank
      x += widthOf(from, to);
      if (blank == text.npos) continue;  // behind the last one
      x += widthOf(blank, blank + 1) + room / blanks + (done++ < room % blanks);
      blank = text.find(u' ', blank + 1);
    }
  }

  struct Word {
    size_t from, to;
    int8_t level;
  };
  // One more than there are blanks. Those of Hebrew and Arabic run from the right.
  static std::vector<Word> WordsAsSeen(std::u16string_view text) {
    std::vector<Word> words;
    for (size_t from = 0; from <= text.size(); from = words.back().to + 1)
      words.push_back({from, std::min(text.find(u' ', from), text.size()), 0});
    if (std::ranges::all_of(text, [](char16_t c) { return c < 0x590; })) return words;
    const Characters characters(text);
    const BidiLevels bidi(characters.text, false);
    int highest = 0;
    for (size_t i = 0, word = 0; i < characters.text.size(); ++i) {
      while (word < words.size() && words[word].from < characters.units[i]) ++word;
      if (word == words.size()) break;
      if (words[word].from == characters.units[i]) words[word].level = bidi.levels[i];
    }
    for (const Word& word : words) highest = std::max<int>(highest, word.level);
    OrderByLevels(words, highest, [](const Word& word) { return word.level; });
    return words;
  }

  TCanvas& canvas;
  TQXRect box;
  BoxAlign align;
  int32_t lineHeight;
  int32_t top = 0;
  bool showsPieces = false;  // of an address
  // From the start of the line on, as far as it is measured.
  std::u16string measured;
  std::vector<int32_t> advances;
};

}  // namespace

const char16_t* DrawTextBox(TCanvas& canvas, const TQXRect& box, const char16_t* text, BoxAlign align) {
  return TextBox(canvas, box, align).Draw(text);
}

}  // namespace vexa
