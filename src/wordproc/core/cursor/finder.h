// Searches the cursor's block and replaces what it found. A match lies in one paragraph.
//
//   finder.ToStart();
//   while (finder.Next(u"<*>")) finder.SetFoundText(ValueOf(finder.FoundText()));
#pragma once

#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include "wordproc/core/cursor/text_place.h"
#include "wordproc/core/fwd.h"
#include "wordproc/core/paragraph/paragraph_types.h"

namespace vexa {

class TextPattern;
class TQXFoundTextAttrInterface;
class TQXOwnedCharAttrInterface;

struct FindOptions {
  bool caseSensitive = false;
  bool wholeWord = false;
  bool dontIgnoreObjects = false;  // the characters of paired objects count as text
  char16_t wildCard = u'*';        // any text; it has no meaning in a backward search
  // What a wildcard does not reach over.
  char16_t endChar = 0;
  bool endAtWord = false;
  bool endAtSpace = false;  // or at an object
};

class TQXTextFinder {
 public:
  explicit TQXTextFinder(TQXRTFDataCursor& cursor);
  ~TQXTextFinder();

  FindOptions options;
  TQXOwnedCharAttrInterface& CharAttr() const { return *filter_; }  // what every found character must have
  TextPlace EndLimit() const { return limit_; }                     // of a forward search; nowhere for none
  void SetEndLimit(TextPlace limit) { limit_ = limit; }

  // ---- Searching. An empty text keeps the last one, and without any nothing is found.

  void ToStart();
  void ToEnd();
  void Clear();
  bool Next(std::u16string_view text);
  bool Prev(std::u16string_view text);
  bool FindAgain();

  // ---- The match

  bool Found() const { return found_; }
  bool Backwards() const { return backwards_; }
  TextSpan Match() const;     // in text order
  int FoundPosition() const;  // in the block; -1 without one
  void SetFoundPosition(int position);
  int Position() const { return FoundPosition(); }
  void SetPosition(int position);  // makes the match empty there
  void SetPlace(TextPlace place) { start_ = end_ = place; }
  TParagraph* FoundParagraph() const;
  void SetFoundParagraph(TParagraph* par) { start_ = {par, 0}; }
  int FoundPosInPar() const { return start_.pos; }
  void SetFoundPosInPar(int pos) { start_.pos = pos; }
  int FoundLength() const;
  std::u16string FoundText() const;
  TQXFoundTextAttrInterface& FoundAttr() const { return *foundAttr_; }
  void SelectText();
  bool MoveToFoundPositionStart();
  bool MoveToFoundPositionEnd();
  int DropMarkerAtFoundPosition(int offset);  // -1 without a match

  // ---- Replacing. Protected text stays, and WasProtected tells.

  void SetFoundText(std::u16string_view text);
  TQXTextObj* SetFoundImage(TQXObject* image);  // which the document holds already
  bool WasProtected() const { return wasProtected_; }
  // Both return the number of places that changed. The second starts at the top of the block.
  int ReplaceAll(std::u16string_view source, std::u16string_view dest);
  int ReplaceAllW(std::u16string_view source, std::u16string_view dest);

 private:
  friend class TQXRTFDataCursor;  // keeps the places from going stale

  void Forget();
  bool PassesFilter(const TParagraph& par, TextMatch match) const;
  std::optional<TextMatch> NextIn(const TParagraph& par, int from, const TextPattern& pattern) const;
  bool Accept(TParagraph& par, TextMatch match);
  bool SearchForward(const TextPattern& pattern);
  bool SearchBackward(const TextPattern& pattern);
  bool IsProtected(TParagraph& par, TextMatch match) const;
  void ReplaceIn(TParagraph& par, std::span<const TextMatch> matches, std::u16string_view text);
  void ReplaceAcrossParagraphs(TextSpan match, std::u16string_view text);

  TQXRTFDataCursor& cursor_;
  std::unique_ptr<TQXOwnedCharAttrInterface> filter_;
  std::unique_ptr<TQXFoundTextAttrInterface> foundAttr_;
  std::u16string pattern_;
  TextPlace start_;  // also where the search goes on
  TextPlace end_;
  TextPlace limit_;
  bool found_ = false;
  bool backwards_ = false;
  bool wasProtected_ = false;
};

}  // namespace vexa
