// Documents for tests: made in a line, and printed as text to compare.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "wordproc/core/document/check.h"
#include "wordproc/core/document/document.h"

namespace vexa {

// A document with properties of its own and a body of one empty paragraph, where the cursor stands.
std::unique_ptr<TQXRTFDataCollectionBase> EmptyDocument();
// The same with a paragraph for each line of the text.
std::unique_ptr<TQXRTFDataCollectionBase> DocumentWithText(std::u16string_view lines);

// In UTF-8, paragraphs separated by "|" and children in brackets after their parent's text: "a|[[b|c]]" is a
// paragraph and a table of one row with two cells. Text objects are <name>, </name> and <name/>.
std::string PrintBlock(const TQXRTFDataBlock& block);
std::string PrintBody(TQXRTFDataCollectionBase& document);
// A line for each block: "header: a|b\nbody: c\n".
std::string PrintDocument(const TQXRTFDataCollectionBase& document);

}  // namespace vexa
