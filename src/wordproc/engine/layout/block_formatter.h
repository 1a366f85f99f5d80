// The formatter: lays a text block out into lines and pages. format_run.h tells how.
#pragma once

#include "wordproc/core/document/block_formatter.h"

namespace vexa {

// What it keeps between calls lies in the block, so that one serves all documents and threads.
class TQXSTDRTFBlockFormatter : public TQXAbstractRTFDataBlockFormatter {
 public:
  // Lays out all pages, whatever range is named: paragraphs that have not changed keep their lines, and the
  // block keeps its page objects. Told of the one paragraph that has changed, it starts near it
  // (checkpoints.h). Throws "Page too small [10000]" when not even one line fits
  // on a page, and "Problem in Text" for a tree that is nested too deeply.
  void Format(TQXRTFDataBlock& block, int fromPage, int toPage, TQXReformatOneParProps* changed) override;
};

// Make it the standard formatter, and ReformatParagraph the routine behind TParagraph::Reformat.
void StartFormatter();

}  // namespace vexa
