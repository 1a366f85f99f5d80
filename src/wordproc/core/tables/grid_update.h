// What a host sees while TParagraph::GridUpdate fills a data-bound table.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/runtime/object.h"
#include "wordproc/core/fwd.h"

namespace vexa {

enum TQXGridUpdateProcessRowState : uint8_t {
  qxstGroupStart,
  qxstDataStart,
  qxstDataSingleRow,
  qxstGroupFinalize
};

// The rows of one master record, or the latest row of the whole update.
struct TQXGridUpdateClientRows {
  explicit TQXGridUpdateClientRows(TParagraph* row = nullptr) : current(row), first(row) {}

  TParagraph* current;           // the next data row goes behind it
  TParagraph* first;             // the master's row
  TParagraph* footer = nullptr;  // the first footer row
  TParagraph* last = nullptr;
  bool hasHeader = false;
  std::vector<std::unique_ptr<TObject>> fields;  // these two are the event handler's
  std::vector<double> values;
};

// Stands in a cell whose name is no field of the data.
std::u16string QXGridErrorText();  // "{ERR}"
void SetQXGridErrorText(std::u16string_view text);

}  // namespace vexa
