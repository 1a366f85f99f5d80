// The starts and ends of bookmarks find each other by their names.
#include "formats/rtf/reading.h"
#include "platform/text/unicode.h"

namespace vexa::rtf {

void Reading::EndBookmarkName() {
  TQXStringBuilder text;
  text.Append(collected_);
  const std::u16string name = text.GetStringDequoted();
  if (bookmarks_.reading == BookmarkPart::Start) return OpenBookmark(name);
  if (bookmarks_.reading == BookmarkPart::Single) {
    PlaceBookmark(name, ObjectHalf::Single);
    return;
  }

  if (const auto named = bookmarks_.byName.find(FoldAscii(name)); named != bookmarks_.byName.end())
    CloseBookmark(named->second.back(), false);
  else if (name.empty() && !bookmarks_.open.empty())
    CloseBookmark(bookmarks_.open.rbegin()->first, false);
}

// The document keeps only whole pairs: a start without an end reaches to the end of its text.
void Reading::CloseBookmarksOfFlow() {
  while (!bookmarks_.open.empty() && bookmarks_.open.rbegin()->first >= flow_.firstBookmark)
    CloseBookmark(bookmarks_.open.rbegin()->first, false);
}

void Reading::OpenBookmark(std::u16string_view name) {
  if (rtfOpt_.singleLevelBookmarks && !bookmarks_.open.empty())
    CloseBookmark(bookmarks_.open.begin()->first, true);
  const size_t key = bookmarks_.count++;
  bookmarks_.open[key] = {std::u16string(name), PlaceBookmark(name, ObjectHalf::Opening)->NewTag(), par_};
  bookmarks_.byName[FoldAscii(name)].push_back(key);
}

// It is always the last open one of its name.
void Reading::CloseBookmark(size_t key, bool inPreviousParagraph) {
  const Bookmarks::Open open = std::move(bookmarks_.open.extract(key).mapped());
  const auto named = bookmarks_.byName.find(FoldAscii(open.name));
  named->second.pop_back();
  if (named->second.empty()) bookmarks_.byName.erase(named);

  inPreviousParagraph &= TextParagraph() && par_ != open.paragraph && flow_.waitingObjects.empty();
  TParagraph* previous = inPreviousParagraph && !par_->Has(paprIsTable) ? par_->PrevPar() : nullptr;
  TQXTextObj* end = previous && previous->ParagraphType() == qxIsSTDPar
                        ? previous->AppendNewObject(qxobjBookmark, ObjectHalf::Closing, attr_.CharAttr())
                        : PlaceBookmark(open.name, ObjectHalf::Closing);
  end->SetName(open.name);
  end->SetTag(open.tag);
}

// Between cells and rows, and before a table, it waits for the next text: it must not make a paragraph.
TQXTextObj* Reading::PlaceBookmark(std::u16string_view name, ObjectHalf part) {
  const bool beforeTable = par_ && !par_->ParentPar() && group_->inTable;
  if (TextParagraph() && !beforeTable) {
    PlaceWaitingObjects(*par_);
    return reader_.PrintTextObj(qxobjBookmark, name, {}, part);
  }
  TQXTextObj* bookmark = flow_.waitingObjects.emplace_back(std::make_unique<TQXTextObj>(qxobjBookmark)).get();
  bookmark->SetName(name);
  if (part != ObjectHalf::Single)
    bookmark->SetMode({qxobjUsedPairwise, part == ObjectHalf::Opening ? qxobjIsOpening : qxobjIsClosing});
  return bookmark;
}

}  // namespace vexa::rtf
