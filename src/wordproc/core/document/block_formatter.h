// What lays a text block out into its pages.
#pragma once

#include "wordproc/core/fwd.h"

namespace vexa {

struct TQXReformatOneParProps;  // the formatter's own: where to resume within a table

class TQXAbstractRTFDataBlockFormatter {
 public:
  virtual ~TQXAbstractRTFDataBlockFormatter() = default;
  // Pages count from 0; -1 leaves an end open.
  virtual void Format(TQXRTFDataBlock& /*block*/, int /*fromPage*/, int /*toPage*/,
                      TQXReformatOneParProps* /*rowParams*/) {}
  // In device units, as the maximum is.
  virtual int CalcMinimumWidth(TParagraph* /*par*/, int& /*maximum*/) { return 0; }

  bool useForAllBodyKinds = false;  // as a document's formatter, it takes the blocks beside the body too
};

}  // namespace vexa
