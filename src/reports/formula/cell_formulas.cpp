/*
 * Works out a table formula of a word processor by rewriting it as plain arithmetic for the
 * formula engine. ResultOf first replaces nested merge fields by their numbers and cuts the
 * switches, then Translated turns cell names and the functions SUM and PRODUCT into bracketed
 * numbers, going through Folded and back into itself for nested arguments. The cell of the formula
 * and the two flags for the result are members that each ResultOf starts afresh. Remembered
 * formulas and column widths last from call to call, so a formula must be remembered before
 * another one can count its result.
 */
#include "reports/formula/cell_formulas.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "platform/runtime/blanks.h"
#include "platform/runtime/limits.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/reason.h"
#include "platform/text/code_pages.h"
#include "platform/text/locale.h"
#include "platform/text/number_texts.h"
#include "platform/text/unicode.h"
#include "reports/formula/number_pictures.h"
#include "reports/formula/shown_text.h"
#include "reports/formula/written_numbers.h"
#include "wordproc/core/basics/field_words.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/tables/cell_text.h"
#include "wordproc/core/textobjects/nested_fields.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

constexpr std::u16string_view kFigures = u"0123456789";
constexpr double kPercent = 100;

// The brackets keep a negative number in one piece: 5 less -2 becomes 5-(-2) and not 5--2.
std::u16string Literal(double value) {
  constexpr int kMostDecimals = 10, kPrecision = 15;
  return u'(' + FromUtf8(FormatFixed(value, kMostDecimals, kPrecision)) + u')';
}

std::optional<double> NumberIn(std::u16string_view text) {
  // The outcome of DecimalsOf is dropped. The call is made for the Error it throws, which goes on
  // as an UnreadableValue so that callers can tell it from other failures.
  try {
    DecimalsOf(NumberWithin(text, kFigures));
  } catch (const Error& error) {
    throw UnreadableValue(ReasonOf(error));
  }
  return QXRepExtractNumber(text);
}

// With the host's decimal separator, or a point.
std::u16string Figure(std::u16string number, bool isShare) {
  // With a comma as the host's separator, 1.234,5 becomes 1234.5, while 1.5 holds no comma and
  // stays as it is.
  if (const char16_t separator = HostDecimalSeparator();
      number.find(separator) != number.npos && separator != u'.') {
    // The points must go before the separator turns into one, or both would look the same.
    std::erase(number, u'.');
    std::ranges::replace(number, separator, u'.');
  }
  return isShare ? u'(' + number + u"/100)" : number;
}

// Gives the index after the bracket that closes the one at open: 7 for "(a(b)c)" from 0. If open
// is the end of the text, as for a SUM without brackets, the loop does not run and it throws.
size_t EndOfBrackets(std::u16string_view text, size_t open) {
  int depth = 0;
  for (size_t at = open; at < text.size(); ++at) {
    depth += (text[at] == u'(') - (text[at] == u')');
    if (depth == 0) return at + 1;
  }
  throw Error("A bracket is missing");
}

SavedCell PlaceOf(const SavedWidths& widths, const TParagraph& wanted) {
  const std::vector<SavedCell> cells = widths.CellsOf(*wanted.ParentRow());
  auto cell = std::ranges::find(cells, &wanted, &SavedCell::cell);
  if (cell == cells.end()) throw Error("It stands in no column");
  // A copy, whose right edge moves on over the merged cells that follow directly.
  SavedCell place = *cell;
  while (++cell != cells.end() && cell->cell->Has(paprColMerge)) place.right = cell->right;
  return place;
}

// With a decimal comma, "1,5;2" is two arguments, 1,5 and 2. With a decimal point, the comma
// separates too.
bool IsSeparator(char16_t c) {
  return c == u';' || (c == u',' && HostDecimalSeparator() != u',');
}

}  // namespace

CellFormulas::Result CellFormulas::ResultOf(const TParagraph& par, std::u16string_view instruction) {
  // A formula outside a table is allowed as long as it names no cells. Cell() throws once one is
  // needed.
  cell_ = par.ParentRow() ? par.Cell() : nullptr;
  countsValues_ = takesShares_ = false;
  const std::u16string ours = Translated(WithNumbersOfFields(instruction), 0);
  // Must live until the evaluation is over: meanwhile the engine calls only functions that read or
  // set a rate, and shows no global variables.
  const EvalRights rights(evaluator_, true);
  const double value = evaluator_.EvaluateAsFloat(ours);
  return {.value = value, .countsValues = countsValues_, .isShare = takesShares_};
}

// Also false for a formula that was never remembered.
bool CellFormulas::CountsValues(const TQXTextObj* formula) const {
  const auto result = results_.find(formula);
  return result != results_.end() && result->second;
}

// Without the equals sign and the switches.
std::u16string CellFormulas::WithNumbersOfFields(std::u16string_view instruction) {
  std::u16string text, result;
  int depth = 0;
  // Depth 0 is the formula's own text and depth 1 a field within it. Of such a field the
  // instruction is only checked and the result collected; anything deeper is skipped.
  for (const InstructionPart& part : PartsOfInstruction(instruction)) {
    depth += (part.mark == kNestedFieldStart) - (part.mark == kNestedFieldEnd);
    if (depth == 1 && part.mark == 0 && !part.isResult) {
      if (!CanonicalInstruction(part.text).starts_with(u"MERGEFIELD")) throw Error("It holds other fields");
      countsValues_ = true;
    }
    if (depth == 1 && part.isResult) result += part.text;
    // At the end of the field its collected result becomes a number, or 0 if it has none. The
    // exchange empties the buffer for the next field.
    if (depth == 0 && part.mark == kNestedFieldEnd)
      text += Literal(FactorIn(std::exchange(result, {})).value_or(0));
    if (depth > 0 || part.mark != 0) continue;
    // The first backslash in the formula's own text starts the switches, so "=2*3 \# 0.00" ends
    // after the 3.
    const size_t end = part.text.find(u'\\');
    text += part.text.substr(0, end);
    if (end != part.text.npos) break;
  }
  // Without an equals sign npos + 1 wraps to 0, and the whole text stays.
  return text.substr(text.find(u'=') + 1);
}

// 19% is 0.19, but in a sum of shares.
std::optional<double> CellFormulas::FactorIn(std::u16string_view text) {
  const std::optional<double> number = NumberIn(text);
  text = TrimRight(text);
  if (!number || !text.ends_with(u'%')) return number;
  text.remove_suffix(1);
  // The sign belongs to the number only if the text reads the same without it. Otherwise the
  // number is returned undivided.
  if (NumberIn(text) != number) return number;  // 100.00 + 20%
  takesShares_ = true;
  return *number / kPercent;
}

// ---- One of our own formulas

std::u16string CellFormulas::Translated(std::u16string_view text, int depth) {
  constexpr std::u16string_view kSame = u"+-*/() ";
  // Translated and Folded call each other for each level of brackets after a function, so this
  // bounds the recursion.
  if (depth > kMaxFieldsInFields) throw Error("It has too many brackets");
  std::u16string ours;
  // Each branch moves end behind what it has read, and the next turn starts there.
  for (size_t at = 0, end; at < text.size(); at = end) {
    end = at + 1;
    const char16_t c = text[at];
    if (kSame.find(c) != kSame.npos) {
      ours += c;
    } else if (kFigures.find(c) != kFigures.npos) {
      end = std::min(text.find_first_not_of(std::u16string(kFigures) + u'.' + HostDecimalSeparator(), at),
                     text.size());
      // A percent sign directly after the figures is read with them: 19% becomes (19/100).
      ours += Figure(std::u16string(text.substr(at, end - at)), text.substr(end).starts_with(u'%'));
      end += text.substr(end).starts_with(u'%');
    } else {
      while (end < text.size() && std::u16string_view(u"+-*/() ,;:").find(text[end]) == text.npos) ++end;
      const std::u16string name = ToUpperText(text.substr(at, end - at));
      const bool isSum = name == u"SUM";
      if (!isSum && name != u"PRODUCT") {
        // A single cell counts as a factor, so 19% in it is 0.19. A cell without a number counts
        // as 0.
        ours += Literal(NumberOf(CellAt(PlaceNamed(name)), false).value_or(0));
        continue;
      }
      const size_t open = std::min(text.find(u'(', end), text.size());
      end = EndOfBrackets(text, open);
      // Only what lies between the brackets: for "SUM(A1)", open is 3 and end is 7, which leaves
      // the two characters from 4.
      ours += Folded(text.substr(open + 1, end - open - 2), isSum, depth + 1);
    }
  }
  return ours;
}

std::u16string CellFormulas::Folded(std::u16string_view arguments, bool isSum, int depth) {
  std::u16string ours;
  // The test includes the size so that an empty last argument gets its turn too.
  for (size_t at = 0, end; at <= arguments.size(); at = end + 1) {
    end = at;
    // Separators within brackets do not split: "PRODUCT(2;3);4" has two arguments.
    for (int open = 0; end < arguments.size() && (open > 0 || !IsSeparator(arguments[end])); ++end)
      open += (arguments[end] == u'(') - (arguments[end] == u')');
    const std::u16string_view argument = Trim(arguments.substr(at, end - at));
    const std::optional<std::vector<const TParagraph*>> cells = CellsOf(ToUpperText(argument));
    if (!ours.empty()) ours += isSum ? u'+' : u'*';
    // The brackets keep an argument together: PRODUCT(2+3;4) becomes ((2+3)*(4)), which is 20.
    ours += cells ? Literal(FoldCells(*cells, isSum)) : u'(' + Translated(argument, depth) + u')';
  }
  return u'(' + ours + u')';
}

double CellFormulas::FoldCells(const std::vector<const TParagraph*>& cells, bool isSum) {
  // Empty until the first number, so that cells without one are left out: the product of 4, an
  // empty cell and 5 is 20. Without any number the result is 0, for a product too.
  std::optional<double> result;
  for (const TParagraph* cell : cells)
    if (const std::optional<double> number = NumberOf(*cell, isSum))
      result = !result ? *number : isSum ? *result + *number : *result * *number;
  return result.value_or(0);
}

// ---- Cells

// Nothing for what names no group of them.
std::optional<std::vector<const TParagraph*>> CellFormulas::CellsOf(const std::u16string& name) {
  std::vector<const TParagraph*> cells;
  const size_t colon = name.find(u':');
  if (name == u"ABOVE") {
    // Goes up from the row above the formula to the first row. Rows without a cell in this column
    // are passed over.
    for (const TParagraph* row = Cell().ParentRow()->PrevPar(); row; row = row->PrevPar())
      if (const TParagraph* cell = CellInColumn(*row)) cells.push_back(cell);
    if (cells.empty()) throw Error("No cell stands above it");
  } else if (name == u"LEFT") {
    for (const TParagraph* cell = Cell().PrevPar(); cell; cell = cell->PrevPar()) cells.push_back(cell);
  } else if (colon != name.npos) {
    // The first name must be the upper left corner. If the last lies before it, no cells are
    // collected.
    const Place first = PlaceNamed(name.substr(0, colon)), last = PlaceNamed(name.substr(colon + 1));
    for (int row = first.row; row <= last.row; ++row)
      for (int column = first.column; column <= last.column; ++column)
        cells.push_back(&CellAt({column, row}));
  } else {
    // A single name such as B2 ends here as well, and Folded has it translated like any other
    // expression.
    return std::nullopt;
  }
  return cells;
}

// Of another row. A title or label that spans more than the formula's cell stands in no column.
const TParagraph* CellFormulas::CellInColumn(const TParagraph& row) {
  // Rows with equally many cells are matched by number, which spares the widths.
  if (row.ChildrenCount() == Cell().SiblingCount()) return row.Children(Cell().SiblingNr());
  constexpr int kNear = kTwipsPerInch / 20;
  const TParagraph& first = *row.FirstSibling();
  // Worked out once for each table and kept under the address of its first row, so the tables must
  // stay in place as long as this object is used.
  const SavedWidths& widths = widths_.try_emplace(&first, first).first->second;
  const SavedCell own = PlaceOf(widths, Cell());
  // The right edges must nearly meet, and the cell may not begin clearly further left. For a
  // formula cell from 2000 to 4000, a cell from 3000 to 4000 counts, but a title from 0 to 4000
  // does not.
  for (const SavedCell& cell : widths.CellsOf(row))
    if (std::abs(cell.right - own.right) <= kNear && cell.left >= own.left - kNear) return cell.cell;
  return nullptr;
}

// B2, the second cell of the second row.
CellFormulas::Place CellFormulas::PlaceNamed(std::u16string_view name) {
  const char16_t column = name.empty() ? u'\0' : name[0];
  // Columns are single letters: in AA1 the rest, "A1", is no number, which gives 0 and the error
  // below. Names must come in capitals, which both callers see to.
  const int row = StrToIntDef(name.substr(std::min<size_t>(1, name.size())), 0);
  if (column < u'A' || column > u'Z' || row < 1) throw Error("Not known: " + ToUtf8(name));
  return {column - u'A', row - 1};
}

const TParagraph& CellFormulas::CellAt(Place place) {
  const TParagraph* row = Cell().ParentRow()->FirstSibling();
  // The row is tested before Sibling is asked for it. Places are never negative, as PlaceNamed
  // refuses rows below 1.
  row = place.row < row->SiblingCount() ? row->Sibling(place.row) : nullptr;
  if (!row || place.column >= row->ChildrenCount()) throw Error("It names a cell that is not there");
  return *row->Children(place.column);
}

const TParagraph& CellFormulas::Cell() const {
  if (!cell_) throw Error("It stands in no table");
  return *cell_;
}

// Gives the first number in the cell, paragraph by paragraph. In a sum percentages stay whole, so
// 19% and 7% make 26; elsewhere they are divided by 100.
std::optional<double> CellFormulas::NumberOf(const TParagraph& cell, bool inSum) {
  bool holdsOthers = false;
  for (const TParagraph* par = &cell; par; par = NextTextIn(cell, *par)) {
    for (int pos = 0; par->HasObjects() && pos < par->CharCount(); ++pos) {
      const TQXTextObj* object = par->GetObjectRef(pos);
      if (!object) continue;
      countsValues_ |= object->ObjType() == qxobjMergeField;
      holdsOthers |= object->ObjType() == qxobjTextObject;
      // A remembered formula comes before the paragraph's shown text. Its result is returned even
      // if it holds no number.
      if (const auto result = results_.find(object); result != results_.end()) {
        countsValues_ |= result->second;
        return inSum ? NumberIn(object->Params()) : FactorIn(object->Params());
      }
    }
    const std::u16string text = ShownText(*par);
    if (Trim(text).empty()) continue;
    if (const std::optional<double> number = inSum ? NumberIn(text) : FactorIn(text)) return number;
  }
  // An unknown field matters only if nothing in the cell gave a number.
  if (holdsOthers) throw Error("A cell holds a field that is not known");
  return std::nullopt;
}

}  // namespace vexa
