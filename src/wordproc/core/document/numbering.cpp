// Counting the numbers of list paragraphs without laying them out.
#include "wordproc/core/document/document.h"
#include "wordproc/core/document/list_counters.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

void TQXRTFDataBlock::RenumberText(TParagraph* startPar) {
  ForgetListItems();
  ListCounters counters;
  for (TParagraph* par = startPar ? startPar->FirstLevelPar() : _FirstPar(); par;) {
    if (!par->IsTable()) counters.Count(*document_, *par);
    par = par->IsTable() || par->Has(paprIsTable) ? par->Next() : par->NextAfter();
  }
}

}  // namespace vexa
