#include "wordproc/engine/layout/layout_text.h"

#include "platform/text/code_pages.h"
#include "wordproc/core/document/text_block.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/paragraph/shown_number.h"

namespace vexa {
namespace {

using PrintedLine = TQXVirtPageImageLineRef;

const char* NameOf(PageBreakReason reason) {
  switch (reason) {
    case PageBreakReason::None:
    case PageBreakReason::Full: return "";
    case PageBreakReason::HardBreak: return ", page break";
    case PageBreakReason::ColumnBreak: return ", column break";
    case PageBreakReason::KeepTogether: return ", paragraph kept whole";
    case PageBreakReason::KeepWithNext: return ", kept with next";
    case PageBreakReason::FirstLineAlone: return ", first line not left alone";
    case PageBreakReason::LastLineAlone: return ", last line not left alone";
    case PageBreakReason::Footnote: return ", footnote";
    case PageBreakReason::FloatingObject: return ", floating object";
    case PageBreakReason::WholeRow: return ", row kept whole";
    case PageBreakReason::WholeTable: return ", table kept whole";
  }
  return "";
}

const char* NameOf(const TQXVirtPageRTFDataFrame& frame) {
  switch (frame.rtfData ? frame.rtfData->Kind() : qxIsDeleted) {
    case qxIsHeader: return "header";
    case qxIsFooter: return "footer";
    case qxIsFootnote: return "footnote";
    default: return "text box";
  }
}

// Null for a line of text.
const char* NameOf(const PrintedLine& line) {
  if (!line.par) return "gone";
  if (line.Has(lineflag::Box)) return line.Has(lineflag::Cell) ? "cell" : "table";
  if (line.Has(lineflag::Band)) return line.Has(lineflag::BandEnd) ? "band end" : "band";
  return line.par->ParagraphType() == qxIsTableRow ? "row" : nullptr;
}

const TLine* LineOf(const PrintedLine& line) {
  return line.lineNr < line.par->LineCount() ? &line.par->Lines()[line.lineNr] : nullptr;
}

std::string TextOf(const PrintedLine& line) {
  const TLine* own = LineOf(line);
  if (!own) return {};
  std::u16string text;
  for (char16_t c : line.par->GetSubText(own->charStart, own->charPLen))
    text += c == u'\t' ? u"\\t" : c == u'\n' ? u"\\n" : c < u' ' ? u"@" : std::u16string(1, c);
  if (line.Has(lineflag::Hyphenated)) text += u'-';
  return ToUtf8(text);
}

std::string PlaceOf(int x, int y) {
  return std::to_string(x) + "," + std::to_string(y);
}

template <class Box>
std::string BoxText(const char* name, const Box& box) {
  return name + (" " + PlaceOf(box.x, box.y)) + " " + std::to_string(box.w) + "x" + std::to_string(box.h);
}

std::string LineText(const PrintedLine& line) {
  if (const char* name = NameOf(line)) return BoxText(name, line);
  const TLine* own = LineOf(line);
  const bool hasText =
      own && own->charPLen > 0 && own->charStart < static_cast<int>(line.par->CharPos().size());
  const int x = line.x + line.txoff + (hasText ? line.par->CharPos()[own->charStart].xoff : 0);
  const bool isNumbered = line.lineNr == 0 && ShowsNumber(*line.par);
  return PlaceOf(x, line.y) + " h" + std::to_string(line.h) + " " +
         (isNumbered ? "#" + std::to_string(line.par->Number()) + " " : "") + '"' + TextOf(line) + '"';
}

}  // namespace

std::string PrintLayout(TQXRTFDataBlock& block) {
  std::string text;
  auto add = [&](const std::string& line) { text += "  " + line + "\n"; };
  for (int index = 0; index < block.PageCount(); ++index) {
    const TQXVirtPage& page = *block.GetPages(index);
    text += "page " + std::to_string(index + 1) + " " + std::to_string(page.Width()) + "x" +
            std::to_string(page.Height()) + NameOf(page.info.startedBy) + "\n";
    for (int nr = 0; nr < page.RTFDataCount(); ++nr)
      add(BoxText(NameOf(*page.GetRTFData(nr)), *page.GetRTFData(nr)));
    for (const PrintedLine& line : page.Lines())
      add(LineText(line) + (line.Has(lineflag::Inactive) ? " repeated" : ""));
    for (int nr = 0; nr < page.ImageRefCount(); ++nr) add(BoxText("image", *page.ImageRef(nr)));
  }
  return text;
}

std::vector<std::vector<std::string>> LayoutLines(TQXRTFDataBlock& block) {
  std::vector<std::vector<std::string>> pages(block.PageCount());
  for (int index = 0; index < block.PageCount(); ++index)
    for (const PrintedLine& line : block.GetPages(index)->Lines())
      if (!NameOf(line) && line.h > 0) pages[index].push_back(TextOf(line));
  return pages;
}

}  // namespace vexa
