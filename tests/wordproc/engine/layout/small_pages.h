// Documents on small pages whose numbers can be worked out in the head. At 600 dots an inch a character is 60
// wide and a line 100 high; the text area starts at 60,60 and holds 20 characters and 5 lines. 144 twips are
// one character, 240 one line.
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "support/engines.h"
#include "support/rtf.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/engine/layout/layout_text.h"

namespace vexa {

using PageTexts = std::vector<std::vector<std::string>>;

// Stands at the start of each paragraph that resets its attributes.
inline const std::string kPar = R"(\pard\sl-240\slmult0 )";

class SmallPages : public TestEngine {
 public:
  explicit SmallPages(const std::string& body, int lines = 5, int characters = 20)
      : TestEngine(LoadRtf(
            R"({\rtf1\ansi\deff0{\fonttbl{\f0 Arial;}{\f1 Courier New;}}{\colortbl;\red255\green0\blue0;})"
            R"(\deftab576\margl144\margr144\margt144\margb144\paperw)" +
                std::to_string(288 + 144 * characters) + R"(\paperh)" + std::to_string(288 + 240 * lines) +
                R"(\f1\fs24)" + kPar + body + "}",
            u"RTF-usenumstyles,")) {
    document->SetFormatOptions({qxDisableAutosizeTables, qxNoMinimumCellPadding, qxUseHyphenation});
    document->ANSITextAttr()->SetFontName(u"Courier New");
    TParagraph* last = Body().LastPar();
    if (last->IsEmpty() && last->PrevPar() && last->PrevPar()->IsTable()) last->DeleteParagraph();
  }

  SmallPages& With(TQXFormatOptions options) {
    document->SetFormatOptions(document->FormatOptions() | options);
    return *this;
  }
  SmallPages& With(TQXFormatOptionsEx2 options) {
    document->SetFormatOptionsEx2(document->FormatOptionsEx2() | options);
    return *this;
  }

  PageTexts Lines() {
    Layout();
    return LayoutLines(Body());
  }
  // With a line feed in front, to be compared with a raw string that starts on a line of its own.
  std::string Printed() {
    Layout();
    return "\n" + PrintLayout(Body());
  }
  TQXVirtPage& Page(int index = 0) { return *Body().GetPages(index); }

  // Where a character of a top-level paragraph starts, counted in characters from the left margin.
  double Column(int pos, int par = 0) {
    const TParagraph& own = Par(par);
    const int lineNr = own.LineOfPos(pos);
    const TLine& line = own.Lines()[lineNr];
    const TQXVirtPageImageLineRef& record = Page(line.pageNum).Lines()[line.pageLineNr - 1];
    int x = record.x + record.txoff;
    for (int index = line.charStart; index <= pos; ++index) x += own.CharPos()[index].xoff;
    return (x - 60) / 60.0;
  }

  // Sizes are in characters and lines.
  TQXTextObj& InsertImage(TParagraph& par, int pos, double characters, double lines) {
    TQXTextObj& image = *par.InsertNewObject(pos, qxobjImage, ObjectHalf::Single, par.GetCharAttr(pos));
    image.SetWidth(static_cast<int>(characters * 144));
    image.SetHeight(static_cast<int>(lines * 240));
    return image;
  }
};

// "1\par 2\par ...", and the same as lines of one paragraph.
inline std::string Numbers(int count, const std::string& between = R"(\par )") {
  std::string text;
  for (int number = 1; number <= count; ++number)
    text += (number > 1 ? between : "") + std::to_string(number);
  return text;
}

// A row of cells that are `characters` wide. A cell's text may start with its own control words and a "|".
inline std::string Row(const std::vector<std::string>& cells, const std::string& rowWords = "",
                       int characters = 5) {
  std::string definition = R"(\trowd)" + rowWords, texts;
  int edge = 0;
  for (const std::string& cell : cells) {
    const size_t bar = cell.find('|');
    definition += (bar == cell.npos ? "" : cell.substr(0, bar)) + R"(\cellx)" +
                  std::to_string(edge += 144 * characters);
    texts += kPar + R"(\intbl )" + cell.substr(bar + 1) + R"(\cell)";
  }
  return definition + texts + R"(\row)" + kPar;
}

inline std::vector<size_t> LinesPerPage(SmallPages& test) {
  std::vector<size_t> counts;
  for (const auto& page : test.Lines()) counts.push_back(page.size());
  return counts;
}

inline void StartColumns(TParagraph& par, int count) {
  par.ASet(attr::COLUMNS, count);
  par.ASet(attr::COLUMN_X, 288);
}

inline std::string Footnote(int lines) {
  return R"({\chftn}{\footnote)" + kPar + Numbers(lines, R"(\line )") + "}";
}

}  // namespace vexa
