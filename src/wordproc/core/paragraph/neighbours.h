// In other word processors, paragraphs that follow each other share lines and spaces. Here each has its own,
// so the readers of such files let the paragraphs say less. The walks begin with the first paragraph of a
// text.
#pragma once

namespace vexa {

class TParagraph;

// Lines above and below stand around all paragraphs that say the same ones, not around each. Paragraphs with
// other lines or indents have a frame of their own.
void ShareLines(TParagraph* first);
// Of the spaces after one paragraph and before the next, the larger counts.
void ShareSpaces(TParagraph* first);

}  // namespace vexa
