// What some runs of characters and some paragraphs have in common.
#pragma once

#include "wordproc/core/attributes/text_style.h"
#include "wordproc/core/interfaces/attr_interface.h"

namespace vexa {

struct MergedAttributes {
  explicit MergedAttributes(TQXRTFProps* props) : style(props), differentTabs(props) {}

  // A character's values are its own, else its paragraph's, else those of plainText.
  void AddCharacters(const TParagraph& par, int from, int to);
  void AddRun(const TParagraph& par, uint32_t word);
  void AddParagraph(const TParagraph& par);

  TQXCharAttr plainText;
  bool addAllDifferentTabs = false;  // also those that only later paragraphs have

  TQXCharAttr ca;
  TQXTextStyle style;
  TQXTextStyle differentTabs;
  TQXActiveNumbering numbering;
  bool baseStyleDiffers = false;
  bool hasRun = false;
  bool hasParagraph = false;
};

}  // namespace vexa
