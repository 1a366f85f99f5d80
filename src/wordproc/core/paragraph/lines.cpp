// Questions to a paragraph that has been laid out: lines, positions, heights and pages.
#include <algorithm>

#include "platform/runtime/limits.h"
#include "wordproc/core/hooks.h"
#include "wordproc/core/pages/page.h"
#include "wordproc/core/paragraph/character_places.h"
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/paragraph/look.h"

namespace vexa {

using namespace paragraph_tools;

namespace {

int EndOf(const TLine& line) {
  return line.charStart + line.charPLen;
}

int TwipsToY(const TParagraph& par, int twips) {
  return QXMulDiv(twips, YResolution(par), kTwipsPerInch);
}

// The records of the line's characters, as far as text and records reach.
std::span<const TQXCharPos> PositionsOf(const TParagraph& par, const TLine& line) {
  const int count = par.CharPos().empty() ? 0 : par.CharCount();
  const int start = std::clamp(line.charStart, 0, count);
  return par.CharPos().subspan(start, std::clamp(line.charPLen, 0, count - start));
}

std::vector<CharacterPlace> PlacesOf(const TParagraph& par, const TLine& line) {
  const int count = static_cast<int>(PositionsOf(par, line).size());
  std::vector<CharacterPlace> places;
  if (count > 0) PlaceCharacters(par, line.charStart, line.charStart + count, 0, places);
  return places;
}

// The stretch round a character's start in which a click means the position before it.
struct ClickZone {
  int before;
  int behind;
};

ClickZone ClickZoneOf(const TParagraph& par, int pos) {
  const std::span<const TQXCharPos> positions = par.CharPos();
  const int tenthOfInch = XResolution(par) / 10;
  const int before = std::min(positions[pos].xoff / 3, tenthOfInch);
  const int span = par.InText(pos + 1) ? positions[pos + 1].xoff : positions[pos].width;
  if (par.IsCharObject(pos)) return {before, span - 1};
  if (par.CharAtIs(pos, u'\t')) return {before, span - QXMulDiv(span, 3, 4)};
  if (par.CharAtIs(pos - 1, u'\t')) return {positions[pos - 1].width, span};
  return {before, span - std::min(positions[pos].width / 3, tenthOfInch)};
}

int OwnLinesHeight(const TParagraph& par) {
  int height = 0;
  for (const TLine& line : par.Lines()) height += line.height;
  return height;
}

int FirstCharHeight(const TParagraph& par) {
  if (par.CharCount() == 0) return par.layout.defaultHeight;
  for (int pos = 0; !par.CharPos().empty() && pos < par.CharCount(); ++pos)
    if (par.CharPos()[pos].width != 0) return par.CharPos()[pos].height;
  return 0;
}

int WithAnchoredObjects(const TParagraph& par, int height) {
  for (int pos = 0; par.HasObjects() && !par.CharPos().empty() && pos < par.CharCount(); ++pos) {
    const TQXTextObj* object = par.GetObjectRef(pos);
    if (!object || !object->Has(qxobjRelativeToParagraph)) continue;
    const int bottom = TwipsToY(par, object->RelY() + object->Height());
    if (object->Wrap() == qxwrUseWholeLine && TwipsToY(par, object->RelY()) < par.CharPos()[pos].height)
      height += bottom;
    else if (DocumentHas(par, qxfKeepNUsesParImages))
      height = std::max(height, bottom);
  }
  return height;
}

int RowHeight(const TParagraph& row, int depth, bool useSpacing, bool firstCharOnly) {
  if (const auto fixed = row.AGet(attr::BoxHeight)) return TwipsToY(row, *fixed);
  int height = 0;
  for (const TParagraph* cell = row.ChildPar();
       cell && cell->Has(paprIsTable) && cell->ParagraphType() == qxIsSTDPar; cell = cell->NextPar()) {
    if (!cell->Has(paprRowMergeFirst))
      height = std::max(height, cell->HeightEx(depth + 1, useSpacing, firstCharOnly));
    if (firstCharOnly) break;
  }
  if (const auto least = row.AGet(attr::BoxMinHeight)) height = std::max(height, TwipsToY(row, *least));
  if (const int most = row.AGetDef(attr::BoxMaxHeight, 0); most > 0)
    height = std::min(height, TwipsToY(row, most));
  return height;
}

int FrameHeight(const TParagraph& par) {
  const SideValues padding = PaddingOf(par);
  return TwipsToY(par, padding[BlTop]) + TwipsToY(par, padding[BLBottom]) +
         TwipsToY(par, std::max(par.AGetBorderWidth(BlTop), 0)) +
         TwipsToY(par, std::max(par.AGetBorderWidth(BLBottom), 0));
}

int HeightTotalAt(const TParagraph& par, int depth) {
  if (depth > kMaxNesting) return 0;
  int height = IsRow(&par) ? 0 : OwnLinesHeight(par);
  for (const TParagraph* child = par.ChildPar(); child; child = child->NextPar()) {
    const int childHeight = HeightTotalAt(*child, depth + 1);
    height = IsRow(&par) ? std::max(height, childHeight) : height + childHeight;
  }
  return height;
}

// The frame of a cell stands on each page that the cell reaches, with the number of its first line.
const TQXVirtPageImageLineRef* FindLineOnPage(const TParagraph& par, int line, int page) {
  for (const TQXVirtPageImageLineRef& record : par.RTFData()->GetAPage(page)->Lines())
    if (record.par == &par && record.lineNr == line && !(record.Has(lineflag::Box) && par.LineCount() > 0))
      return &record;
  return nullptr;
}

std::optional<int> FindPageBackwards(const TParagraph& par, int line, int from) {
  for (int page = std::min(from, par.RTFData()->_PageListCount() - 1); page >= 0; --page)
    if (FindLineOnPage(par, line, page)) return page;
  return std::nullopt;
}

// A line that ends a page may be printed again on the next one, which then counts.
std::optional<int> FindPageForwards(const TParagraph& par, int line, int from) {
  std::optional<int> found;
  for (int page = from; page < par.RTFData()->_PageListCount(); ++page) {
    const TQXVirtPageImageLineRef* record = FindLineOnPage(par, line, page);
    if (!record && found) break;
    if (!record) continue;
    found = page;
    if (par.LineCount() < 2 || !record->Has(lineflag::LastOnPage)) break;
  }
  return found;
}

}  // namespace

// ---- Lines

std::span<TQXCharPos> TParagraph::NeedCharPos() {
  if (charPos_.empty()) charPos_.Items().resize(text_.size() + 1);
  return charPos_.Items();
}

TLine& TParagraph::MakeLine(int line) {
  if (line >= LineCount()) lines_.resize(static_cast<size_t>(line) + 1);
  return lines_.at(line);
}

bool TParagraph::NextLine(int& line) const {
  if (line >= LineCount()) return false;
  ++line;
  return true;
}

bool TParagraph::PrevLine(int& line) const {
  if (line < 1) return false;
  --line;
  return true;
}

int TParagraph::LimitCPToLineLength(int line, int column) const {
  return HasLine(line) ? std::min(column, lines_[line].charPLen) : 0;
}

int TParagraph::LineAllCount() const {
  int count = 0;
  ForSubtree(*this, [&](const TParagraph& par) { count += par.type_ < qxIsTable ? par.LineCount() : 0; });
  return count;
}

int TParagraph::LineOffset(int line) const {
  line = std::min(line, LastLine());
  if (Has(paprMustReformat) || line < 1) return 0;
  const int start = lines_[line].charStart;
  const bool behindBreak = lines_[line].charPLen == 0 && start == CharCount() - 1 && CharAtIs(start, u'\n');
  return behindBreak ? start + 1 : start;
}

int TParagraph::LineEndOffset(int line) const {
  if (Has(paprMustReformat)) return 0;
  return std::min(lines_.empty() ? 0 : EndOf(lines_[std::clamp(line, 0, LastLine())]) - 1, CharCount() - 1);
}

int TParagraph::Reformat(bool always, int maxWidth, int options) {
  if (!QXReformatParagraphHook) return 1;
  return Hidden() ? -1 : QXReformatParagraphHook(this, always, maxWidth, options);
}

// ---- Positions

int TParagraph::LineOfPos(int pos, bool favourizeEnd) const {
  const bool endsWithEmptyLine = LineCount() >= 2 && lines_.back().charPLen == 0;
  if (endsWithEmptyLine && pos >= 1 && pos == CharCount() - 1 && text_[pos] == u'\n') return LineCount() - 2;
  auto line = std::ranges::partition_point(lines_, [&](const TLine& each) { return EndOf(each) < pos; });
  while (line != lines_.end() && !favourizeEnd && line->charPLen != 0 && EndOf(*line) <= pos) ++line;
  return std::min(static_cast<int>(line - lines_.begin()), LastLine());
}

int TParagraph::CPOfPos(int pos) const {
  if (lines_.empty()) return pos;
  const auto line =
      std::ranges::partition_point(lines_, [&](const TLine& each) { return EndOf(each) <= pos; });
  return pos - (line == lines_.end() ? lines_.back() : *line).charStart;
}

int TParagraph::PosOfCP(int currentPos, int column) const {
  if (lines_.empty()) return column;
  const TLine& line = lines_[LineOfPos(currentPos)];
  return std::clamp(line.charStart + std::max(std::min(column, line.charPLen), 0), 0, CharCount());
}

int TParagraph::LineXFromPos(int lineNr, int column) const {
  if (lines_.empty() || column < 0) return 0;
  const TLine& line = lines_[std::clamp(lineNr, 0, LastLine())];
  if (RunsRightToLeft(*this)) {
    const std::vector<CharacterPlace> places = PlacesOf(*this, line);
    if (places.empty()) return line.rectWidth;
    if (column < std::ssize(places)) return places[column].Start();
    return std::ranges::min(places, {}, &CharacterPlace::x).x;  // where the text would go on
  }
  const std::span<const TQXCharPos> positions = PositionsOf(*this, line);
  // The record of an empty line, or of the paragraph's end, holds where its text would start.
  if (positions.empty())
    return static_cast<size_t>(line.charStart) < charPos_.size() ? charPos_[line.charStart].xoff : 0;
  const bool behindLast = column >= std::ssize(positions);
  int x = behindLast ? positions.back().width : 0;
  for (const TQXCharPos& position : behindLast ? positions : positions.first(column + 1)) x += position.xoff;
  return x;
}

std::optional<RTLCursorGeometry> TParagraph::GetRTLCursorPos(int pos) const {
  if (!RunsRightToLeft(*this) || !InText(pos) || lines_.empty()) return std::nullopt;
  const TLine& line = lines_[LineOfPos(pos)];
  const std::vector<CharacterPlace> places = PlacesOf(*this, line);
  const int index = pos - line.charStart;
  if (index < 0 || index >= std::ssize(places)) return std::nullopt;
  const CharacterPlace& place = places[index];
  return RTLCursorGeometry{
      .x = place.Start(), .h = charPos_[pos].height, .w = place.level & 1 ? -place.advance : place.advance};
}

int TParagraph::LineYFromPos(int line) const {
  int y = 0;
  for (int i = std::min(line, LastLine()); i-- > 0;) y += lines_[i].height;
  return y;
}

int TParagraph::LinePosFromX(int lineNr, int x, bool* found) const {
  const auto answer = [&](int pos, bool hit) {
    if (found) *found = hit;
    return pos;
  };
  if (Has(paprMustReformat) || lines_.empty() || charPos_.empty()) return answer(0, false);
  const TLine& line = lines_[std::clamp(lineNr, 0, LastLine())];
  const int start = std::clamp(line.charStart, 0, CharCount());
  const int end = start + static_cast<int>(PositionsOf(*this, line).size());

  if (RunsRightToLeft(*this)) {
    const std::vector<CharacterPlace> places = PlacesOf(*this, line);
    for (int pos = start; pos < end; ++pos) {
      const CharacterPlace& place = places[pos - start];
      const int distance = place.level & 1 ? place.Start() - x : x - place.Start();
      if (distance >= 0 && distance < place.advance) return answer(pos, true);
    }
    return answer(!places.empty() && x < places.front().x ? end : start, false);
  }

  const int alignment = AGetDefInherited(attr::Alignment, 0);
  if (x > 0 && start < end && (alignment == kAlignedCentre || alignment == kAlignedRight) &&
      x <= charPos_[start].xoff)
    return answer(start, true);
  int pos = start;
  for (int left = 0; x > left && pos < end; ++pos) {
    left += charPos_[pos].xoff;
    const ClickZone zone = ClickZoneOf(*this, pos);
    if (x >= left - zone.before && x <= left + zone.behind) return answer(pos, true);
  }
  return answer(pos, false);
}

int TParagraph::LinePageNr(int line) const {
  if (Has(paprHidden) || (parent_ && parent_->prop_.HasAny({paprHidden, paprIsCollapsed}))) return -1;
  if (!RTFData()) return layout.pageNr;
  const TParagraph* row = IsRow(this) ? this : ParentRow();
  std::optional<int> page;
  if (row && row->Has(paprIsFooter))
    page = FindPageBackwards(*this, line, INT32_MAX);
  else
    page = FindPageForwards(*this, line, row && row->Has(paprIsHeader) ? 0 : std::max(layout.pageNr - 1, 0));
  if (!page) page = FindPageBackwards(*this, line, std::max(layout.pageNr - 2, 0));
  return page.value_or(layout.pageNr);
}

// ---- Heights

int TParagraph::MinCHeight() const {
  if (charPos_.empty() || CharCount() < 2) return layout.defaultHeight;
  return std::ranges::max(CharPos().first(CharCount()), {}, &TQXCharPos::height).height;
}

int TParagraph::HeightEx(int depth, bool useSpacing, bool firstCharOnly) const {
  if (depth > kMaxNesting) return 0;
  int height = 0;
  if (type_ == qxIsTable) {
    for (const TParagraph* row = ChildPar(); IsRow(row); row = row->next_)
      height += row->HeightEx(depth + 1, useSpacing, firstCharOnly);
    return height;
  }
  if (type_ == qxIsTableRow) {
    height = RowHeight(*this, depth, useSpacing, firstCharOnly);
  } else {
    height = WithAnchoredObjects(*this, firstCharOnly ? FirstCharHeight(*this) : OwnLinesHeight(*this));
    for (const TParagraph* child = Has(paprIsTable) && !firstCharOnly ? ChildPar() : nullptr; child;
         child = child->next_)
      height += child->HeightEx(depth + 1, useSpacing, false);
    if (useSpacing) height += TwipsToY(*this, SpaceBefore()) + TwipsToY(*this, SpaceAfter());
  }
  return useSpacing ? height + FrameHeight(*this) : height;
}

int TParagraph::HeightKeepN(bool useSpacing) const {
  int height = 0;
  for (const TParagraph* par = this; par; par = par->AGetDef(attr::ParKeepN, 0) != 0 ? par->next_ : nullptr)
    height += par->Height(useSpacing);
  return height;
}

int TParagraph::HeightFN() const {
  int height = 0;
  for (int pos = 0; objects_ && Document() && pos < CharCount(); ++pos) {
    const TQXTextObj* object = GetObjectRef(pos);
    if (!object || object->ObjType() != qxobjFootnote) continue;
    if (const TQXRTFDataBlock* text = Document()->Find(qxIsFootnote, qxraOnAllPages, object->Name()))
      height += text->Height();
  }
  return height;
}

int TParagraph::HeightTotal() const {
  return HeightTotalAt(*this, 0);
}

}  // namespace vexa
