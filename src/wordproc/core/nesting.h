// Bounds that all readers, edits and walks of a document share.
#pragma once

namespace vexa {

// The most ancestors that a paragraph may have. A nested table takes three levels (table, row, cell), so this
// allows 40 of them. Readers put what lies deeper at this level; the formatter, which recurses into nested
// tables, stays within a stack of 1 MB.
constexpr int kMaxNesting = 120;

}  // namespace vexa
