// Moving the attributes of SPAN objects into the characters between them.
#include <optional>
#include <vector>

#include "wordproc/core/document/text_block.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {

bool TQXRTFDataBlock::ApplySPANStyles(bool andRemove, bool ignoreCharAttr) {
  if (!RTFProps()) return false;
  TQXAttrCache& table = RTFProps()->Attributes();
  std::vector<TQXCharAttr> open(1);   // what the spans give at each depth
  std::optional<uint32_t> lastIndex;  // and what it became
  uint32_t merged = 0;
  bool removed = false;
  for (TParagraph* par = _FirstPar(); par; par = par->Next()) {
    const bool hasWords = par->CharCount() > 0 && par->NeedAttr();
    for (int pos = 0; pos < par->CharCount(); ++pos) {
      if (TQXTextObj* span = par->GetObjectRef(pos); span && span->ObjType() == qxobjSPANStyle) {
        if (span->IsStartTag()) {
          open.push_back(open.back());
          if (span->Style()) span->Style()->AGetCharProps(open.back());
        } else if (span->IsEndTag() && open.size() > 1) {
          open.pop_back();
        }
        lastIndex.reset();
        if (andRemove) removed |= span->Unlink() != nullptr;
      }
      if (!hasWords) continue;
      uint32_t& word = par->CharAttr()[pos];
      if (lastIndex != CharAttrIndex(word)) {
        lastIndex = CharAttrIndex(word);
        merged = table.GetIndex(ignoreCharAttr ? open.back() : table.MergeCharAttr(open.back(), word));
      }
      if (merged == CharAttrIndex(word)) continue;
      word = WithCharAttrIndex(word, merged);
      par->MarkStale();
    }
    if (removed && par->Has(paprHasMarkedChar)) par->DeleteMarkedChar();
  }
  return removed;
}

}  // namespace vexa
