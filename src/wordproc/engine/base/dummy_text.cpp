/*
 * Fills paragraphs with sentences of words drawn from a fixed table. One generator is made per
 * call with its default seed and passed by reference from sentence to sentence, so the draws go on
 * from paragraph to paragraph while a repeated call yields the same words. A scope object holds
 * caret and selection in markers for the whole run.
 */
#include "wordproc/engine/base/dummy_text.h"

#include <random>
#include <string>

#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/edit_tools.h"

namespace vexa {
namespace {

constexpr std::u16string_view kDummyWords[] = {
    u"lorem",       u"ipsum",      u"ed",          u"ut",         u"perspiciatis", u"unde",
    u"omnis",       u"iste",       u"natus",       u"error",      u"sit",          u"voluptatem",
    u"accusantium", u"doloremque", u"laudantium,", u"totam",      u"rem",          u"aperiam,",
    u"eaque",       u"ipsa",       u"quae",        u"ab",         u"illo",         u"inventore",
    u"veritatis",   u"et",         u"quasi",       u"architecto", u"beatae",       u"vitae",
    u"dicta",       u"sunt",       u"explicabo",   u"nemo",       u"enim",         u"ipsam",
    u"voluptatem",  u"quia",       u"voluptas",    u"sit",        u"aspernatur",   u"aut",
    u"odit",        u"fugit,",     u"sed",         u"quia",       u"consequuntur", u"magni",
    u"dolores",     u"eos",        u"qui",         u"ratione",    u"voluptatem",   u"sequi"};

std::u16string DummySentence(int wordCount, std::minstd_rand& random) {
  std::u16string text = u"Lorem ipsum ";
  // A count of 3 runs this twice: the first drawn word is followed by a space, the second by the
  // full stop.
  for (int word = 1; word < wordCount; ++word) {
    text += kDummyWords[random() % std::size(kDummyWords)];
    text += word + 1 < wordCount ? u' ' : u'.';
  }
  return text;
}

// Brings caret and selection back at the end of a scope.
class KeptCursor {
 public:
  // Members are initialised in the order of their declaration, so all three markers are dropped
  // before HideSelection takes the selection away.
  explicit KeptCursor(TQXRTFDataCursor& cursor)
      : cursor_(cursor),
        caret_(cursor.DropMarker()),
        start_(cursor.DropMarkerAtSelStart()),
        end_(cursor.DropMarkerAtSelEnd()),
        selected_(cursor.HideSelection()) {}
  KeptCursor(const KeptCursor&) = delete;
  KeptCursor& operator=(const KeptCursor&) = delete;
  ~KeptCursor() {
    if (selected_) cursor_.SelectMarker(start_, end_);
    // The caret goes last, so that its own marker decides where it ends up, whatever SelectMarker
    // did to it.
    cursor_.GotoMarker(true, caret_);
  }

 private:
  TQXRTFDataCursor& cursor_;
  int caret_, start_, end_;
  bool selected_;
};

}  // namespace

TParagraph* QXMakeDummyText(TQXRTFDataCollectionBase& document, std::span<const int> wordCounts,
                            uint32_t charAttr) {
  const KeptCursor kept(*document.Cursor());
  TParagraph* first = document.Cursor()->ActiveParagraph();
  if (!first) first = document.Body()->AppendNewPar(true);
  std::minstd_rand random;
  TParagraph* par = first;
  for (size_t i = 0; i < wordCounts.size(); ++i) {
    if (i > 0) {
      par = par->AppendNewPar(true);
      // Undoing this record deletes the paragraph, and with it the text that is appended next.
      paragraph_tools::SaveUndo(*par, qxuDeletePar, qxutInput);
    }
    par->Append(DummySentence(wordCounts[i], random), charAttr);
  }
  return first;
}

}  // namespace vexa
