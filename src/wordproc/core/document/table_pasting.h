// A loaded text that is one table, and lands in a cell.
#pragma once

#include <optional>

#include "wordproc/core/document/document_types.h"

namespace vexa {

// Adds the loaded rows to the table at the place, or fills its cells, where the document's settings or
// dontNest ask for that. Returns where the cursor should stand, or nothing when the text is still to be
// inserted in the usual way. The loaded block may be gone afterwards.
std::optional<TextPlace> PasteTableIntoTable(TQXRTFDataBlock& loaded, TextPlace at, InsertOptions options,
                                             bool dontNest);

// Whether the text can lie in the paragraph, or the cell, within kMaxNesting. Inserting puts it behind the
// outermost table otherwise.
bool FitsInto(const TQXRTFDataBlock& source, const TParagraph& par);

}  // namespace vexa
