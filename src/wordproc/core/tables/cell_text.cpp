#include "wordproc/core/tables/cell_text.h"

#include <utility>

#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {
namespace {

constexpr int kLeastLine = 4;  // twips; a pixel

}  // namespace

void SetTextApart(TParagraph& cell) {
  ParagraphPtr first = TParagraph::Create(cell.RTFData());
  first->TakeLook(cell);
  TParagraph& inner = *cell.PrependChildren(std::move(first));
  cell.MoveChar(0, cell.CharCount(), inner, 0);
  cell.AClear();
  cell.SetStyleNr(0);
  cell.ASet(attr::SpaceBetween, -kLeastLine);  // its own line stays, and must not be seen
}

bool HoldsTable(const TParagraph& cell) {
  const TParagraph* child = cell.ChildPar();
  while (child && !child->IsTable()) child = child->NextPar();
  return child;
}

}  // namespace vexa
