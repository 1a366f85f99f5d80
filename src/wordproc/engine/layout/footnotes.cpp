#include "wordproc/engine/layout/footnotes.h"

#include <algorithm>
#include <optional>

#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/core/properties/style_sheet.h"

namespace vexa::layout {
namespace {

// Even a footnote that has a page to itself leaves this much of it, for a line of the text.
constexpr int kLeastTopOffsetTw = 300;

// Of the mark at a position, if one is shown there.
TQXRTFDataBlock* FootnoteText(FormatRun& run, TParagraph& par, int pos) {
  const TQXTextObj* mark = par.GetObjectRef(pos);
  if (!run.settings.isBody || !mark || mark->ObjType() != qxobjFootnote || run.settings.Hides(par, pos))
    return nullptr;
  return TextOfFootnote(run.settings.document, *mark);
}

// One that is drawn as text has a sign of its own, such as "*", and does not count.
int NextNumber(const TQXTextObj& mark, int& count) {
  return mark.Has(qxobjDrawAsText) ? 0 : ++count;
}

bool HoldsOtherObjects(const TParagraph& par) {
  for (int slot = 1; slot <= par.ObjectSlotCount(); ++slot)
    if (const TQXTextObj* object = par.GetQXTextObj(slot); object && object->ObjType() != qxobjFootnote)
      return true;
  return false;
}

// Lays the footnote out with a first part that is shorter than a page by topOffsetTw.
TQXVirtPageRTFDataFrame FirstPart(TQXVirtPage& page, const WaitingFootnote& note, int topOffsetTw) {
  note.text->layout.topOffsets = {std::max(topOffsetTw, kLeastTopOffsetTw), kContinuedFootnoteGap};
  return page.CalculateFootnoteDataRef(*note.text, note.mark, 0);
}

// How much higher the footnotes of the page become with this one. Images can drive them apart.
int RoomNeeded(TQXVirtPage& page, const TQXVirtPageRTFDataFrame& frame) {
  if (frame.h == 0 || !page.HasWrappingImages()) return frame.h;
  const PageMark before = page.Mark();
  const int taken = page.FootnoteRoom() + page.RoomForFootnote(0);
  page.InsertAtBottom(frame);
  KeepFootnotesOffImages(page);
  const int needed = page.FootnoteRoom() - taken;
  page.TakeBack(before);
  KeepFootnotesOffImages(page);
  return needed;
}

// For a page without other footnotes, on which images leave no room for the part that comes next. The parts
// before it stay as they are. Returns none where another page may have room.
std::optional<TQXVirtPageRTFDataFrame> PartOffImages(TQXVirtPage& page, const WaitingFootnote& note) {
  TQXRTFDataBlock& text = *note.text;
  const int roomTw = MulDiv(RoomOffImages(page), kTwipsPerInch, page.YPixelsPerInch());
  if (roomTw >= kLeastTopOffsetTw) {
    std::vector<int>& offsets = text.layout.topOffsets;
    offsets.resize(note.part + 1, offsets.back());
    offsets.back() = std::max(text.layout.laidOutFor.paper.height - roomTw, offsets.back());
    SpecialPageSetup setup = text.layout.laidOutFor;
    setup.paper.top = offsets[0];
    text.layout.needReformat = true;
    text.ReformatSpecial(setup);
  }
  TQXVirtPageRTFDataFrame frame = page.CalculateFootnoteDataRef(text, note.mark, note.part);
  if (RoomNeeded(page, frame) <= page.FreeRects()[0].maxh) return frame;
  // Boxes of the header and footer, which have no object here, may be on all pages.
  if (std::ranges::any_of(page.WrappingImages(), &TQXVirtPageImage::textobj)) return std::nullopt;
  frame.coversImages = true;
  return frame;
}

// Returns whether that was the last part.
bool InsertPart(TQXVirtPage& page, const TQXVirtPageRTFDataFrame& frame, WaitingFootnote& note) {
  if (frame.h > 0) page.InsertAtBottom(frame);
  if (page.HasWrappingImages()) KeepFootnotesOffImages(page);
  page.info.noFurtherFootnote = ++note.part < note.text->PageCount();
  return !page.info.noFurtherFootnote;
}

bool PlaceFootnote(FormatRun& run, WaitingFootnote note, const Position& at, const Area& area,
                   int lineBottom) {
  const Settings& settings = run.settings;
  TQXVirtPage& page = run.pages.Page(at);
  std::vector<WaitingFootnote>& waiting = run.pages.running.waitingFootnotes;
  if (run.pages.Measuring()) {
    page.InsertAtBottom(FirstPart(page, note, 0));
    return true;
  }
  if (page.info.noFurtherFootnote && !at.fresh) return false;

  const bool isFirst = page.BottomLineCount() == 0;
  const int bottom = run.pages.BottomAboveFootnotes(at.slot, area) - page.RoomForFootnote(0) -
                     (isFirst ? GapAboveFootnotes(settings) : 0);
  // Other columns or cells may have filled the page further down than this line.
  const int roomBelowLine = bottom - lineBottom;
  const int room = std::min(roomBelowLine, bottom + area.reserve - page.LastPrintedYPos());

  TQXVirtPageRTFDataFrame frame = FirstPart(page, note, 0);
  const bool isWhole = note.text->PageCount() == 1;
  const bool staysWhole =
      isWhole && (settings.Has(qxfKeepFootnotesOnPage) || frame.h < page.Device().TextHeight() / 4);
  const int needed = RoomNeeded(page, frame);
  const bool othersWish = run.pages.wishes.Open().page == at.slot.page && !waiting.empty();
  if (page.ColumnCount() > 1 && run.pages.wishes.MayWish(at.slot.page) &&
      (othersWish || (waiting.empty() && room < needed))) {
    const int wanted = staysWhole ? needed : std::min(needed, page.Device().TextHeight() / 4);
    if (run.pages.wishes.WishForFootnote(at, wanted, lineBottom)) {
      waiting.push_back(note);
      return true;
    }
    if (!at.fresh) return false;
  }
  if (area.cell && room < roomBelowLine && (room < needed || !waiting.empty()))
    run.pages.wishes.AskForFootnote(at, needed, roomBelowLine);
  if (!waiting.empty()) {
    waiting.push_back(note);
    return true;
  }
  if (isWhole && needed <= room) return InsertPart(page, frame, note);

  const int leastPart = settings.Y(kLeastTopOffsetTw);
  if (!at.fresh && roomBelowLine < (staysWhole ? needed : leastPart)) return false;
  for (int part = staysWhole ? 0 : room; part >= leastPart;) {
    frame = FirstPart(page, note, page.Twips().TextHeight() - settings.YInTwips(part));
    const int missing = RoomNeeded(page, frame) - room;
    if (missing <= 0 || !page.HasWrappingImages()) {
      if (InsertPart(page, frame, note)) return true;
      break;
    }
    part -= std::max(missing, leastPart);
  }
  waiting.push_back(note);
  return true;
}

}  // namespace

TQXRTFDataBlock* TextOfFootnote(TQXRTFDataCollectionBase& document, const TQXTextObj& mark) {
  return document.Find(qxIsFootnote, qxraOnAllPages, mark.Name());
}

void NumberFootnotes(FormatRun& run, TParagraph& par) {
  if (!par.HasObjects({qxobjFootnote})) return;
  bool measuredWithoutNumber = false;
  for (int pos = 0; pos < par.CharCount(); ++pos) {
    TQXTextObj* mark = par.GetObjectRef(pos);
    TQXRTFDataBlock* text = FootnoteText(run, par, pos);
    if (!text) continue;
    const int number = NextNumber(*mark, run.pages.running.footnoteCount);
    const TQXRTFDataCollectionBase& document = run.settings.document;
    const int style = document.RTFProps()->ParStyles().GetID(mark->StyleName(), document.DocumentBit());
    measuredWithoutNumber |= mark->CParam() == 0 && number != 0;
    mark->SetCParam(number);
    // The text shows its number, and takes its font from the style.
    if (text->layout.textNumber != number || text->StyleNr() != style)
      for (TParagraph* inner = text->_FirstPar(); inner; inner = inner->Next()) inner->MarkStale();
    text->SetStyleNr(style);
    text->layout.textNumber = number;
    text->layout.parentTxtObject = mark;
  }
  // Marks of links and fields are as low as the lowest character that shows, which a footnote's now is.
  if (measuredWithoutNumber && HoldsOtherObjects(par)) {
    par.Include(paprMustInit);
    Prepare(run, par);
  }
}

void ForeseeFootnoteNumbers(FormatRun& run, TParagraph& table) {
  int count = run.pages.running.footnoteCount;
  for (TParagraph* par = &table; par; par = par->NextWithin(&table)) {
    if (!par->HasObjects() || par->Hidden()) continue;
    bool changed = false;
    for (int pos = 0; pos < par->CharCount(); ++pos) {
      if (!FootnoteText(run, *par, pos)) continue;
      TQXTextObj& mark = *par->GetObjectRef(pos);
      const int number = NextNumber(mark, count);
      changed |= mark.CParam() != number;
      mark.SetCParam(number);
    }
    if (!changed) continue;
    par->Include(paprMustInit);
    Prepare(run, *par);
  }
}

bool PlaceFootnotes(FormatRun& run, TParagraph& par, int start, int end, const Position& at, const Area& area,
                    int lineBottom) {
  TQXVirtPage& page = run.pages.Page(at);
  std::vector<WaitingFootnote>& waiting = run.pages.running.waitingFootnotes;
  const PageMark before = page.Mark();
  const size_t waitingBefore = waiting.size();
  // Once one footnote of the line has its place, the others wait rather than drive the line from page to
  // page.
  Position asked = at;
  for (int pos = start; pos < end; ++pos) {
    TQXTextObj* mark = par.GetObjectRef(pos);
    TQXRTFDataBlock* text = mark ? FootnoteText(run, par, pos) : nullptr;
    if (!text) continue;
    mark->SetParentRTFPage(at.slot.page);
    if (!PlaceFootnote(run, {text, mark}, asked, area, lineBottom)) {
      TakeBackPage(page, before);
      waiting.resize(waitingBefore);
      return false;
    }
    asked.fresh = asked.fresh || page.info.noFurtherFootnote;
  }
  return true;
}

void PlaceWaitingFootnotes(TQXVirtPage& page, std::vector<WaitingFootnote>& waiting) {
  auto note = waiting.begin();
  for (; note != waiting.end(); ++note) {
    TQXVirtPageRTFDataFrame frame = note->part == 0
                                        ? FirstPart(page, *note, 0)
                                        : page.CalculateFootnoteDataRef(*note->text, note->mark, note->part);
    const int needed = RoomNeeded(page, frame);
    if (needed > page.FreeRects()[0].maxh) {
      if (note != waiting.begin()) break;
      if (needed > frame.h) {
        const std::optional<TQXVirtPageRTFDataFrame> part = PartOffImages(page, *note);
        if (!part) break;
        frame = *part;
      }
    }
    if (!InsertPart(page, frame, *note)) break;
  }
  waiting.erase(waiting.begin(), note);
}

}  // namespace vexa::layout
