#include "wordproc/core/document/block_lines.h"

#include <algorithm>

#include "platform/text/code_pages.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

int TQXRtfStrings::Count() const {
  return block_.TopLevel().Count();
}

TParagraph* TQXRtfStrings::GetParagraphs(int index) const {
  TParagraph* par = block_.TopLevel().At(index);
  if (!par) throw Error("Wrong Index");
  return par;
}

std::u16string TQXRtfStrings::Line(int index) const {
  const TParagraph& par = *GetParagraphs(index);
  return codePage_ != 0 ? FromSystem(par.GetMultibyteText(codePage_)) : par.Text();
}

void TQXRtfStrings::SetLine(int index, std::u16string_view text) {
  TParagraph& par = *GetParagraphs(index);
  if (!par.IsTable()) par.SetText(text, block_.DataCollection()->DefaultAttr()->CharAttr());
  Changed();
}

ParagraphPtr TQXRtfStrings::NewLine(std::u16string_view text) const {
  ParagraphPtr par = TParagraph::Create(&block_);
  par->SetText(text, block_.DataCollection()->DefaultAttr()->CharAttr());
  return par;
}

int TQXRtfStrings::Add(std::u16string_view text) {
  const int index = Count();
  Insert(index, text);
  return index;
}

void TQXRtfStrings::AddStrings(const TStringList& lines) {
  for (int i = 0; i < lines.Count(); ++i) block_.TopLevel().Append(NewLine(lines.Line(i)));
  if (lines.Count() > 0) Changed();
}

void TQXRtfStrings::Insert(int index, std::u16string_view text) {
  ParagraphChain& chain = block_.TopLevel();
  chain.Insert(index >= Count() ? chain.Last() : index > 0 ? chain.At(index - 1) : nullptr, NewLine(text));
  Changed();
}

void TQXRtfStrings::Delete(int index) {
  if (Count() > 0) GetParagraphs(index)->DeleteParagraph();
}

void TQXRtfStrings::Clear() {
  block_.Clear(true);
}

void TQXRtfStrings::Assign(const TStringList& lines) {
  BeginUpdate();
  Clear();
  AddStrings(lines);
  EndUpdate();
}

void TQXRtfStrings::EndUpdate() {
  if (updates_ > 0) --updates_;
  Changed();
}

void TQXRtfStrings::Changed() {
  if (updates_ == 0) block_.DataCollection()->ReformatAll();
}

}  // namespace vexa
