// The formulas of word processors, {=SUM(ABOVE) * 1.19}, worked out with what the cells of their table show.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/runtime/error.h"
#include "reports/formula/engine.h"
#include "wordproc/core/tables/saved_widths.h"

namespace vexa {

class TParagraph;
class TQXTextObj;

// Thrown for a number that cannot be read for sure. The letter that has it keeps the result of the template;
// the other letters may have their own.
class UnreadableValue : public Error {
 public:
  using Error::Error;
};

class CellFormulas {
 public:
  struct Result {
    double value;
    bool countsValues;  // of merge fields
    bool isShare;       // a sum of percentages
  };
  // Throws an Error for what is not known.
  Result ResultOf(const TParagraph& par, std::u16string_view instruction);

  // Notes a formula that shows its result, so that others can count that.
  void Remember(const TQXTextObj& formula, bool countsValues) { results_[&formula] = countsValues; }
  bool CountsValues(const TQXTextObj* formula) const;

 private:
  struct Place {
    int column = 0, row = 0;  // from 0
  };

  std::u16string WithNumbersOfFields(std::u16string_view instruction);
  std::optional<double> FactorIn(std::u16string_view text);
  std::u16string Translated(std::u16string_view text, int depth);
  std::u16string Folded(std::u16string_view arguments, bool isSum, int depth);
  double FoldCells(const std::vector<const TParagraph*>& cells, bool isSum);
  std::optional<std::vector<const TParagraph*>> CellsOf(const std::u16string& name);
  const TParagraph* CellInColumn(const TParagraph& row);
  const TParagraph& CellAt(Place place);
  const TParagraph& Cell() const;
  std::optional<double> NumberOf(const TParagraph& cell, bool inSum);
  static Place PlaceNamed(std::u16string_view name);

  TQXCustomEvalEngine evaluator_;
  std::unordered_map<const TQXTextObj*, bool> results_;  // of the formulas so far: whether they count values
  std::unordered_map<const TParagraph*, SavedWidths> widths_;  // of the tables, by their first rows
  const TParagraph* cell_ = nullptr;                           // of the formula
  bool countsValues_ = false;
  bool takesShares_ = false;
};

}  // namespace vexa
