// What lays a text block out into its pages.
#pragma once

#include "wordproc/core/fwd.h"

namespace vexa {

// The caller's word that since the last layout nothing has changed but the characters of this paragraph.
struct TQXReformatOneParProps {
  TParagraph* par = nullptr;
};

struct FormatterMemory;  // what the standard formatter keeps in a block from one layout to the next

class TQXAbstractRTFDataBlockFormatter {
 public:
  virtual ~TQXAbstractRTFDataBlockFormatter() = default;
  // Pages count from 0; -1 leaves an end open.
  virtual void Format(TQXRTFDataBlock& /*block*/, int /*fromPage*/, int /*toPage*/,
                      TQXReformatOneParProps* /*rowParams*/) {}
  // The least width that the paragraph needs, and in `maximum` the most that it can use; device units.
  virtual int CalcMinimumWidth(TParagraph* /*par*/, int& /*maximum*/) { return 0; }

  bool useForAllBodyKinds = false;  // as a document's formatter, it takes the blocks beside the body too
};

}  // namespace vexa
