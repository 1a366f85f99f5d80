// Pages of joined texts go on looking as they did alone: their sections, headers and footers.
#pragma once

#include <functional>
#include <unordered_map>

#include "wordproc/core/document/joining.h"

namespace vexa {

// The sections of this document by those that they are made of.
using JoinedSections = std::unordered_map<int, int>;

// Gives the copies of paragraphs that start a section one of their own. With ownPaper, the section that the
// joined text starts with has the pages of its document.
JoinedSections JoinSections(TQXRTFDataCollectionBase& document, TQXRTFDataCollectionBase& from,
                            TParagraph* original, const JoinedText& joined, bool ownPaper);
void JoinMarginTexts(TQXRTFDataCollectionBase& document, TQXRTFDataCollectionBase& from,
                     const JoinedSections& sections);
// A section without a header shows that of the section before it, which may be another letter's. Only those
// that the host has given the whole document are meant for all.
// The section is the first of the joined ones.
void KeepMarginTextsApart(TQXRTFDataCollectionBase& document, const TQXRTFSectionProps& section,
                          const JoinedSections& sections,
                          const std::function<bool(const TQXRTFDataBlock&)>& isForAll);

}  // namespace vexa
