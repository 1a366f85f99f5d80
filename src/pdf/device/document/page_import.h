// What becomes of the pages of an input file: pages of the new document, forms, or texts for the host.
#pragma once

#include <vector>

#include "pdf/fwd.h"
#include "pdf/input/page_tree_walk.h"

namespace vexa {

// All raise an Error before anything of the file has reached the document.
void TakePagesOver(TQXPDFDevice& device, const InputPdf& file, const std::vector<InputPage>& pages,
                   bool atTheEnd);
void ImportPagesAsForms(TQXPDFDevice& device, InputPdf& file, std::vector<InputPage> pages);
// This one as far as the host wants to read.
void HandPagesToHost(TQXPDFDevice& device, const InputPdf& file, const std::vector<InputPage>& pages);

}  // namespace vexa
