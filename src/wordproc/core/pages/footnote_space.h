#pragma once

namespace vexa {

struct TQXVirtPageRTFDataFrame;

// Above the first footnote of a page, for the rule.
constexpr int FootnoteRuleRoom(int pixelsPerInch) {
  return pixelsPerInch / 30;
}
// What a footnote leaves free if another follows: the space after its last paragraph.
int SpaceBelowFootnote(const TQXVirtPageRTFDataFrame& footnote);

}  // namespace vexa
