// Pages of joined texts go on looking as they did alone: their sections, headers and footers.
#pragma once

#include <functional>
#include <unordered_map>

#include "wordproc/core/document/joining.h"

namespace vexa {

// The IDs that the sections of a joined text have in this document, by those that they had in its own.
using JoinedSections = std::unordered_map<int, int>;

// Gives the copies of paragraphs that start a section one of their own. With ownPaper, the section that the
// joined text starts with has the pages of its document.
JoinedSections JoinSections(TQXRTFDataCollectionBase& document, TQXRTFDataCollectionBase& from,
                            TParagraph* original, const JoinedText& joined, bool ownPaper);
void JoinMarginTexts(TQXRTFDataCollectionBase& document, TQXRTFDataCollectionBase& from,
                     const JoinedSections& sections);
// A section without a header shows that of the section before it, which may belong to another letter. So the
// first section of the joined text gets headers and footers where it has none of its own: copies of those
// that are for all texts of the document, as isForAll tells, or empty ones.
void KeepMarginTextsApart(TQXRTFDataCollectionBase& document, const TQXRTFSectionProps& section,
                          const JoinedSections& sections,
                          const std::function<bool(const TQXRTFDataBlock&)>& isForAll);

}  // namespace vexa
