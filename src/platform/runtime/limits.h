// The limits of the library, in one table. They end what would have no end or would end the process: endless
// recursion, sizes that lie, packed data that unfold to ever more. No honest job comes near them, and hosts
// cannot set them. Time, memory and disk are limited by the process that converts (docs/converting.md).
#pragma once

#include <cstddef>
#include <cstdint>

namespace vexa {

// ---- What may lie in each other. Readers, layout and destructors recurse, and must fit a stack of 1 MB.

// Ancestors of a paragraph. A nested table takes three levels (table, row, cell), so this allows 40 of them.
// Readers put what lies deeper at this level.
constexpr int kMaxNesting = 120;

// Markup of files, and the values of stored components.
constexpr int kMaxRtfGroups = 2000;
constexpr int kMaxXmlElements = 500;
constexpr int kMaxDocxElements = 300;
constexpr int kMaxMailParts = 100;
constexpr int kMaxStoredValues = 64;

// A footnote in a text box in a header ...
constexpr int kMaxTextsInTexts = 8;
// The same in the native format and XML, whose stored files may go further.
constexpr int kMaxStoredTextsInTexts = 16;

constexpr int kMaxFieldsInFields = 50;  // each reaches around all within
constexpr int kMaxFormulaDepth = 1000;  // brackets, operators and macros, and the tree that they make

// ---- What may lead to itself.

constexpr int kMaxPdfReferences = 20;  // that lead to another reference
constexpr int kMaxMacros = 10'000;     // put into one formula; each may name two others

// ---- Pictures and packed data, whose files state any size.

constexpr int64_t kMaxPictureSide = 1 << 20;   // pixels
constexpr int64_t kMaxPictureBytes = 1 << 30;  // in memory
constexpr int kMaxInflation = 1032;            // bytes that Deflate makes of one
constexpr int64_t kUnfoldedOfAny = 256 << 20;  // bytes of any file, besides so many for each of its own

// ---- Slips of a host's programmer, which would hold its thread for ever.

constexpr int64_t kMaxFormulaWork = 10'000'000;  // passes of loops and letters: a second at most
constexpr int kMaxGroupRuns = 1'000'000;         // of a report's group, within one run of the group around it

// ---- Downloads, since waiting takes no processor time that the process could limit.

constexpr size_t kMaxDownloadBytes = 64 << 20;
constexpr long kMaxDownloadMilliseconds = 30'000;
constexpr long kMaxRedirects = 8;

}  // namespace vexa
