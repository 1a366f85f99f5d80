// Where the document model reaches up. The upper layers fill these at start-up; from then on
// they are only read. An empty one means that the layer is not there.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "wordproc/core/fwd.h"

namespace vexa {

class TQXAbstractRTFDataBlockFormatter;
class TStringList;

// ---- The formatter ----

// Lays out the blocks of documents that have no formatter of their own.
inline TQXAbstractRTFDataBlockFormatter* QXStandardFormatter = nullptr;
// Lays out one paragraph again: 0 when it did, above 0 when the whole block must be formatted.
inline int (*QXReformatParagraphHook)(TParagraph* par, bool always, int maxWidth, int options) = nullptr;

// ---- An outside evaluator of formulas ----

// Declares variables; each line is a name followed by ":=0.0;".
inline void (*QXCalcDeclareHook)(TQXRTFDataCollectionBase& document, const TStringList& names) = nullptr;
// The text to show for a formula. The position is -1 for the command of a paragraph.
inline std::optional<std::u16string> (*QXCalcEvaluateHook)(TQXRTFDataCollectionBase& document,
                                                           TParagraph* par, int position,
                                                           std::u16string_view formula, int format) = nullptr;
inline std::optional<double> (*QXCalcParValueHook)(TQXRTFDataCollectionBase& document,
                                                   std::u16string_view text, int format) = nullptr;

}  // namespace vexa
