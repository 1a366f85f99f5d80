#include "pdf/api/text_box.h"

#include <string_view>
#include <vector>

namespace vexa {
namespace {

bool IsBlank(char16_t c) {
  return c <= u' ';
}

class TextBox {
 public:
  TextBox(TCanvas& canvas, const TQXRect& box, BoxAlign align)
      : canvas(canvas), box(box), align(align), lineHeight(canvas.TextHeight(u"Ag")) {}

  const char16_t* Draw(const char16_t* text) {
    while (*text != 0 && top + lineHeight <= box.Height()) {
      Line line = BreakLine(text);
      DrawLine({text, line.drawn}, line.endsParagraph);
      text += line.taken;
      top += lineHeight;
      if (line.endsBox) break;
    }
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
    int32_t width = 0;
    size_t lastWordEnd = 0;  // behind the last character before the last blank
    size_t nextStart = 0;    // behind that blank
    size_t wordEnd = 0;
    for (size_t n = 0;; ++n) {
      char16_t c = text[n];
      if (c == 0) return {n, n, true};
      if (c == u'\f') return {n, n + 1, true, true};
      if (c == u'\n') return {n, n + 1, true};
      int32_t advance = CharacterWidth(text, n);
      if (IsBlank(c)) {
        lastWordEnd = wordEnd;
        nextStart = n + 1;
      } else {
        if (width + advance >= box.Width()) {
          if (lastWordEnd > 0) return {lastWordEnd, nextStart};
          size_t cut = std::max<size_t>(n, 1);
          return {cut, cut};
        }
        wordEnd = n + 1;
      }
      width += advance;
    }
  }

  // The second half of a pair has no width of its own.
  int32_t CharacterWidth(const char16_t* text, size_t n) {
    if (IsBlank(text[n])) return canvas.TextWidth(u" ");
    bool lowHalf = (text[n] & 0xFC00) == 0xDC00, highHalf = (text[n] & 0xFC00) == 0xD800;
    if (lowHalf && n > 0) return 0;
    return canvas.TextWidth({text + n, highHalf && text[n + 1] != 0 ? size_t(2) : size_t(1)});
  }

  void DrawLine(std::u16string_view line, bool endsParagraph) {
    while (!line.empty() && (line.back() < u' ' || (line.back() == u' ' && align != BoxAlign::Left)))
      line.remove_suffix(1);
    if (line.empty()) return;
    advances.resize(line.size());
    canvas.Context().SelectFont(canvas.Font().Request());
    int32_t width = canvas.Context().TextAdvances(line, advances.data());
    // The last line of a paragraph would fall apart.
    if (align == BoxAlign::Justified && !endsParagraph) Spread(line, box.Width() - width);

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
    canvas.TextOut(x, clip.top, line, advances, &clip);
    canvas.Context().SetTextAlign(oldAlign);
  }

  // The first blanks take what does not divide evenly.
  void Spread(std::u16string_view line, int32_t room) {
    auto blanks = static_cast<int32_t>(std::count_if(line.begin(), line.end(), IsBlank));
    if (blanks == 0 || room <= 0) return;
    int32_t more = room % blanks;
    for (size_t i = 0; i < line.size(); ++i)
      if (IsBlank(line[i])) advances[i] += room / blanks + (more-- > 0);
  }

  TCanvas& canvas;
  TQXRect box;
  BoxAlign align;
  int32_t lineHeight;
  int32_t top = 0;
  std::vector<int32_t> advances;
};

}  // namespace

const char16_t* DrawTextBox(TCanvas& canvas, const TQXRect& box, const char16_t* text, BoxAlign align) {
  return TextBox(canvas, box, align).Draw(text);
}

}  // namespace vexa
