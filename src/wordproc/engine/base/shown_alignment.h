// The alignment that a paragraph is shown with, which depends on its direction too, and where its lines end.
#pragma once

#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

// A value of attr::Alignment. In a document written right to left all paragraphs go to the right; one that
// runs so by itself may still be centred or justified.
inline int ShownAlignment(const TParagraph& par) {
  const int own = par.AGetDefInherited(attr::Alignment, kAlignedLeft);
  const TQXRTFDataCollectionBase* document = par.Has(paprRightToLeft) ? par.Document() : nullptr;
  if (!document || !document->settings.rtlAlwaysRightAligned) return own;
  return own == kAlignedLeft || document->Has(qxWriteRightToLeft) ? kAlignedRight : own;
}

// The formatter lays such a paragraph out as in a mirror, and tells the painter where its characters start.
inline bool RunsRightToLeft(const TParagraph& par) {
  return par.Has(paprRightToLeft) && par.Has(qxstHasArabicText);
}

// At the end of a line such a character takes no room, and hangs over the edge. Tabs can be seen: they make
// the lines to sign on.
inline bool HangsAtLineEnd(const TParagraph& par, int pos) {
  const char16_t c = par.CharItem(pos);
  return par.CharPos()[pos].width == 0 || (c > u'\t' && c <= u' ');
}

}  // namespace vexa
