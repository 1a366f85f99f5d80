// The pages of an editor become pages of an environment's PDF.
#pragma once

#include <climits>

#include "editor/editor.h"
#include "pdf/api/environment.h"

namespace vexa {

// How pages get onto the sheets of the PDF.
struct SheetLayout {
  int pageColumns = 1;        // pages side by side
  bool smallColumns = false;  // they share the width of one page, in place of making the sheet wider
  int zoom = 100;             // percent
  int rotation = 0;
};

struct PrintRequest {
  int firstPage = 0, lastPage = INT_MAX;  // from 0
  SheetLayout sheets = {};
  int foldLine = 0;  // twips from the top of the first page; 0 for none, negative for a third of it
};

// Lays the document out and adds its pages and headings to the open PDF. False, without a page, when the
// margins leave no room. It throws when no PDF is open; whatever it throws, no page stays open.
bool PrintDocument(TQXCustomRtfEdit& editor, TVEXA_Enviroment& environment, const PrintRequest& request);

// Makes the engine's next painting a tagged one, or an untagged one. lastRun keeps the count in between.
void StartPdfRun(TQXRTFEnginePaint& engine, TQXPDFDevice& device, int32_t& lastRun);

}  // namespace vexa
