// The top-level paragraphs of a text block as a list of strings.
#pragma once

#include <string>
#include <string_view>

#include "wordproc/core/fwd.h"
#include "wordproc/core/paragraph/paragraph_types.h"

namespace vexa {

class TStringList;

// A wrong index throws "Wrong Index". All changes but Delete and Clear reformat the document: at once, or at
// the end of an update.
class TQXRtfStrings {
 public:
  explicit TQXRtfStrings(TQXRTFDataBlock& block) : block_(block) {}

  // With a page other than 0, lines are read as its bytes, taken for text in the system's page.
  int Codepage() const { return codePage_; }
  void SetCodepage(int codePage) { codePage_ = codePage; }

  int Count() const;
  TParagraph* GetParagraphs(int index) const;
  std::u16string Line(int index) const;
  void SetLine(int index, std::u16string_view text);  // leaves tables and rows alone
  int Add(std::u16string_view text);
  void AddStrings(const TStringList& lines);
  void Insert(int index, std::u16string_view text);  // at the end for an index beyond it
  void Delete(int index);
  void Clear();
  void Assign(const TStringList& lines);

  void BeginUpdate() { ++updates_; }
  void EndUpdate();

 private:
  ParagraphPtr NewLine(std::u16string_view text) const;
  void Changed();

  TQXRTFDataBlock& block_;
  int codePage_ = 0;
  int updates_ = 0;
};

}  // namespace vexa
