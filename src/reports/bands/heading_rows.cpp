/*
 * Finds heading rows that hold a year or a rate and writes their digests into the SumAbove calls
 * of the fields near them. One walk over the text collects the digests by column, a second one
 * visits the calculated fields in table cells and asks for the headings around each. Both walks
 * must count paragraphs alike, since their places are compared. One entry point fills calls
 * without arguments, the other renews those that already hold digests.
 */
#include "reports/bands/heading_rows.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <vector>

#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "reports/bands/report_functions.h"
#include "wordproc/core/document/text_block.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/textobjects/text_object.h"
#include "wordproc/engine/measure/field_texts.h"
#include "wordproc/objects/band.h"

namespace vexa {
namespace {

constexpr char16_t kNamesHeading = u'#';

// Letters and digits alone, since files may change blanks and signs. (FNV-1a)
std::u16string DigestOf(const TParagraph& row) {
  // Units below '0' drop out, among them the ordinary blank, '%', '.', ',' and '-', so "19 %" and
  // "19%" give the same digest.
  uint32_t digest = 0x811C9DC5;
  for (const char16_t c : row.GetAllText())
    if (c >= u'0') digest = (digest ^ c) * 0x01000193;
  constexpr int kDigits = 8;
  return kNamesHeading + FromUtf8(IntToHex(digest, kDigits));
}

bool IsHeadingRow(const TParagraph& row) {
  if (row.ParagraphType() != qxIsTableRow || !row.ParentPar()) return false;
  // Only the first row of a table can follow a marker directly, so just for that row the paragraph
  // before the table is looked at.
  const TParagraph* marker = row.PrevPar() ? nullptr : row.ParentPar()->PrevPar();
  if (!row.Has(paprIsHeader) &&
      !(marker && marker->ParagraphType() == qxIsReportHeaderBand && marker->ParentGroup()))
    return false;
  for (const TParagraph* par = row.ChildPar(); par; par = par->NextWithin(&row))
    if (par->HasObjects({qxobjMergeField, qxobjTextObject})) return false;
  return true;
}

// What else stands in a heading, such as a fee that each invoice has, may be an amount.
bool HasYearOrRate(const TParagraph& cell) {
  constexpr int kFirstYear = 1900, kLastYear = 2100;
  const std::optional<double> number = QXRepExtractNumber(cell, {});
  if (!number) return false;
  const std::u16string text = cell.GetAllText();
  if (text.find(u'%') != text.npos) return true;
  // "2025" passes as a year. "2000.00" does not, since a point follows the digits, nor does
  // "2,025", where they do not stand together.
  if (*number != std::trunc(*number) || *number < kFirstYear || *number > kLastYear) return false;
  const std::u16string year = IntToStr16(static_cast<int>(*number));
  const size_t at = text.rfind(year);
  return at != text.npos && text.substr(at + year.size()).find_first_of(u".,") != 0;
}

// The headings with such a number in each column of a text, in their order.
class Headings {
 public:
  explicit Headings(const TQXRTFDataBlock& block) {
    int place = 0;
    for (const TParagraph* row = block._FirstPar(); row; row = row->Next(), ++place)
      if (IsHeadingRow(*row))
        for (const TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar())
          if (HasYearOrRate(*cell)) columns_[ColumnOf(*cell)].emplace_back(place, DigestOf(*row));
  }

  // A table has few of them, so the nearest will do.
  std::u16string Around(int place, const TParagraph& cell) const {
    constexpr ptrdiff_t kMostBefore = 12, kMostBehind = 4;
    std::u16string names;
    const auto column = columns_.find(ColumnOf(cell));
    if (column == columns_.end()) return names;
    const auto& all = column->second;
    // The search needs rising places, which the constructor gives by appending in the order of the
    // text. With 15 headings before the place and 5 behind it, entries 3 to 18 are taken, counted
    // from 0.
    const auto next = std::ranges::lower_bound(all, place, {}, &std::pair<int, std::u16string>::first);
    for (auto at = next - std::min(next - all.begin(), kMostBefore);
         at != next + std::min(all.end() - next, kMostBehind); ++at)
      if (names.find(at->second) == names.npos) names += at->second;
    return names;
  }

 private:
  // How many cells the row has, and which of them it is.
  static std::pair<int, int> ColumnOf(const TParagraph& cell) {
    return {cell.SiblingCount(), cell.SiblingNr()};
  }

  std::map<std::pair<int, int>, std::vector<std::pair<int, std::u16string>>> columns_;
};

enum class Naming { First, Again };

std::u16string WithHeadings(std::u16string formula, const std::u16string& names, Naming naming) {
  constexpr std::u16string_view kNamed = u"'#";
  for (size_t at = 0; (at = UpperAscii(formula).find(kCallOfSumAbove, at)) != formula.npos;) {
    at += kCallOfSumAbove.size();
    const std::u16string_view arguments = std::u16string_view(formula).substr(at);
    const size_t end = arguments.starts_with(kNamed) ? arguments.find(u'\'', kNamed.size()) : arguments.npos;
    // The first naming fills only an empty list, so other arguments stay. A renewal replaces all
    // from the opening quote up to the closing one; without names it leaves '#', by which the next
    // renewal still finds the call.
    if (naming == Naming::First && TrimLeft(arguments).starts_with(u')'))
      formula.insert(at, u"'" + names + u"'");
    else if (naming == Naming::Again && end != arguments.npos)
      formula.replace(at, end, names.empty() ? std::u16string(kNamed) : u"'" + names);
  }
  return formula;
}

void NameHeadings(TQXRTFDataBlock& block, Naming naming) {
  // Collected once, before any formula changes. Heading rows hold no text objects, so the new
  // sources cannot alter their digests.
  const Headings headings(block);
  int place = 0;
  for (TParagraph* par = block._FirstPar(); par; par = par->Next(), ++place)
    for (int pos = 0; par->HasObjects() && par->ParentRow() && pos < par->CharCount(); ++pos) {
      TQXTextObj* field = par->GetObjectRef(pos);
      if (!field || field->ObjType() != qxobjTextObject || !IsCalculated(*field)) continue;
      const std::u16string names = headings.Around(place, *par->Cell());
      // A renewal goes on even without headings nearby, because the digests in the formula may be
      // outdated.
      if (naming == Naming::Again || !names.empty())
        field->SetSource(WithHeadings(field->Source(), names, naming));
    }
}

}  // namespace

void NameHeadingsInSums(TQXRTFDataBlock& block) {
  NameHeadings(block, Naming::First);
}

void RenewHeadingsInSums(TQXRTFDataBlock& block) {
  NameHeadings(block, Naming::Again);
}

bool NamesHeadings(std::u16string_view argument) {
  return argument.starts_with(kNamesHeading);
}

bool IsNamedHeading(const TParagraph& row, std::u16string_view argument) {
  // Several digests can stand joined in one argument. Each begins with '#', so a match cannot
  // start in the middle of one.
  return !argument.empty() && argument.find(DigestOf(row)) != argument.npos;
}

}  // namespace vexa
