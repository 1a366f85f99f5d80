// A letter never depends on the letters before it. A formatted value gives its field's paragraph a look, and
// the text behind the field a home in its own last paragraph. So the paragraph first keeps a copy of itself,
// without words, among its templates, and begins with that again when the next merge fills its fields.
//
//   template   Dear <Name>, this is for you: <Offer>.
//   letter     Dear Eve            the paragraph, with its copy
//              Ltd, this is for you: offer
//              more.
#pragma once

#include <functional>
#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "wordproc/core/fwd.h"
#include "wordproc/core/paragraph/paragraph_types.h"

namespace vexa {

// What one merge knows of the paragraph whose fields it fills.
class TemplateParagraph {
 public:
  // The merge will come to fields that `comes` accepts.
  TemplateParagraph(TQXRTFDataBlock& block, std::function<bool(const TQXTextObj*)> comes)
      : block_(block), comes_(std::move(comes)) {}

  // Before the handler is asked about a field: it has the text of the letter before.
  void Visit(TQXTextObj& field);
  // Before and after a field's old text goes. The texts of several paragraphs that letters before have left
  // in the fields beside it go out of the way until their turn comes. True when the old text may have moved.
  bool MakeRoom(const TQXTextObj& field);
  bool StartAnew(const TQXTextObj& field);  // true when the field may have moved
  // Before something else than words comes into a field.
  void Keep(const TQXTextObj& field);
  const TParagraph* Kept() const { return kept_.get(); }  // its look
  void Forget(const TQXTextObj& field);                   // what is there now is the template
  // When a merge ends early, the fields behind have their text again.
  void Leave();

 private:
  void SetAside(TQXTextObj& field);
  void PutBack(const TQXTextObj& field);

  TQXRTFDataBlock& block_;
  const std::function<bool(const TQXTextObj*)> comes_;
  std::unordered_set<int> known_;    // the fields of the paragraph, by their numbers
  std::vector<TQXTextObj*> fields_;  // the same in their order, while one of them is emptied
  std::unordered_map<int, std::vector<ParagraphPtr>> aside_;
  ParagraphPtr kept_;
  ParagraphPtr shown_;  // the paragraph of the visited field before its text was put back
};

}  // namespace vexa
