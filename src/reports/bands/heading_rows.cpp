#include "reports/bands/heading_rows.h"

#include <map>

#include "platform/runtime/blanks.h"
#include "platform/text/unicode.h"
#include "reports/bands/report_functions.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/engine/measure/field_texts.h"
#include "wordproc/objects/band.h"

namespace vexa {
namespace {

constexpr char16_t kNamesHeading = u'#';

// Letters and digits alone, since files may change blanks and signs. (FNV-1a)
std::u16string DigestOf(const TParagraph& row) {
  uint32_t digest = 0x811C9DC5;
  for (const char16_t c : row.GetAllText())
    if (c >= u'0') digest = (digest ^ c) * 0x01000193;
  std::u16string text(1, kNamesHeading);
  for (int shift = 28; shift >= 0; shift -= 4) text += u"0123456789ABCDEF"[digest >> shift & 0xF];
  return text;
}

bool IsHeadingRow(const TParagraph& row) {
  if (row.ParagraphType() != qxIsTableRow || !row.ParentPar()) return false;
  const TParagraph* marker = row.PrevPar() ? nullptr : row.ParentPar()->PrevPar();
  if (!row.Has(paprIsHeader) &&
      !(marker && marker->ParagraphType() == qxIsReportHeaderBand && marker->ParentGroup()))
    return false;
  for (const TParagraph* par = row.ChildPar(); par; par = par->NextWithin(&row))
    if (par->HasObjects({qxobjMergeField, qxobjTextObject})) return false;
  return true;
}

// The headings with a number in a column, by how many cells their rows have and which of them it is.
using HeadingNames = std::map<std::pair<int, int>, std::u16string>;

HeadingNames NamesOfHeadings(const TQXRTFDataBlock& block) {
  constexpr size_t kLongestList = 1000;
  HeadingNames names;
  for (const TParagraph* row = block._FirstPar(); row; row = row->Next()) {
    if (!IsHeadingRow(*row)) continue;
    const std::u16string name = DigestOf(*row);
    for (const TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar())
      if (QXRepExtractNumber(*cell, {}))
        if (std::u16string& list = names[{row->ChildrenCount(), cell->SiblingNr()}];
            list.size() < kLongestList && list.find(name) == list.npos)
          list += name;
  }
  return names;
}

std::u16string WithHeadings(std::u16string formula, const std::u16string& names) {
  constexpr std::u16string_view kCall = u"SUMABOVE(";
  for (size_t at = 0; (at = UpperAscii(formula).find(kCall, at)) != formula.npos;) {
    at += kCall.size();
    if (TrimLeft(std::u16string_view(formula).substr(at)).starts_with(u')'))
      formula.insert(at, u"'" + names + u"'");
  }
  return formula;
}

}  // namespace

void NameHeadingsInSums(TQXRTFDataBlock& block) {
  const HeadingNames headings = NamesOfHeadings(block);
  if (headings.empty()) return;
  for (TParagraph* par = block._FirstPar(); par; par = par->Next()) {
    const TParagraph* cell = par->HasObjects() && par->ParentRow() ? par->Cell() : nullptr;
    const auto names = cell ? headings.find({cell->SiblingCount(), cell->SiblingNr()}) : headings.end();
    if (names == headings.end()) continue;
    for (int pos = 0; pos < par->CharCount(); ++pos)
      if (TQXTextObj* field = par->GetObjectRef(pos);
          field && field->ObjType() == qxobjTextObject && IsCalculated(*field))
        field->SetSource(WithHeadings(field->Source(), names->second));
  }
}

bool NamesHeadings(std::u16string_view argument) {
  return argument.starts_with(kNamesHeading);
}

bool IsNamedHeading(const TParagraph& row, std::u16string_view argument) {
  return !argument.empty() && argument.find(DigestOf(row)) != argument.npos;
}

}  // namespace vexa
