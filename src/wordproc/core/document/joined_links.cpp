#include "wordproc/core/document/joined_links.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "wordproc/core/attributes/attr_cache.h"
#include "wordproc/core/attributes/char_stack.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/io/link_look.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {
namespace {

// A document shows all its links alike, unless their text says how they look. That of joined ones does.
void WriteLookOfLinks(TQXRTFDataCollectionBase& from, TParagraph* first, const TParagraph* end) {
  LinkLook look(from);
  TQXAttrCache& attributes = from.RTFProps()->Attributes();
  int open = 0;
  bool inContents = false, hasOwnColour = false;
  for (TParagraph* par = first; par != end; par = par->Next()) {
    if (open == 0 && !par->HasObjects()) continue;
    TQXCharAttr around = from.ANSITextAttr()->CA();
    par->AGetCharProps(around);
    TQXCharAttrStack spans(&from);
    for (int pos = 0; pos < par->CharCount(); ++pos) {
      const TQXTextObj* object = par->GetObjectRef(pos);
      if (object) spans.Handle(object);
      if (object && object->ObjType() == qxobjHyperlink) {
        open = std::max(open + (object->IsEndTag() ? -1 : 1), 0);
        hasOwnColour = object->IsStartTag() && HasColourOfLinks(*object, from);
      }
      if (object && object->ObjType() == qxobjMergeField &&
          object->Name().find(u"_TOC_") != std::u16string::npos)
        inContents = !object->IsEndTag();
      // A picture that is missing shows its text.
      if ((object && object->Has(qxobjUsedPairwise)) || open == 0 || !par->NeedAttr()) continue;
      const uint32_t word = par->CharAttr(pos);
      TQXCharAttr text = attributes.GetCharAttr(word);
      TQXCharAttr outside = around;
      if (hasOwnColour) outside.Remove(attr::CharColor);
      look.ApplyTo(text, TQXAttrCache::MergeCharAttr(outside, spans.ca), inContents);
      par->SetCharAttr(pos, WithCharAttrIndex(word, attributes.GetIndex(text)));
    }
  }
}

// A document shows its links alike as far as its plain text does not say how they look.
bool ShowsLinksAs(const TQXRTFDataCollectionBase& a, const TQXRTFDataCollectionBase& b) {
  const auto decided = [](const TQXRTFDataCollectionBase& document) {
    const TQXCharAttr& plain = document.ANSITextAttr()->CA();
    return std::tuple(plain.Has(attr::CharColor), plain.Has(attr::CharBGColor),
                      plain.StyleMask().Has(afsUnderline));
  };
  return a.state.linksHaveOwnLook == b.state.linksHaveOwnLook &&
         (a.state.linksHaveOwnLook || decided(a) == decided(b));
}

}  // namespace

void JoinLooksOfLinks(TQXRTFDataCollectionBase& document, TQXRTFDataCollectionBase& from,
                      const TQXRTFDataBlock& target, const JoinedText& joined, int lastBlockBefore) {
  const bool fromDecides = from.state.linksHaveOwnLook;
  if (ShowsLinksAs(document, from)) return;
  const bool decides = std::exchange(document.state.linksHaveOwnLook, false);
  for (const auto& block : document.Blocks()) {
    const bool isNew = block->ID() > lastBlockBefore;
    if (block.get() == &target) {
      if (!decides) WriteLookOfLinks(document, block->_FirstPar(), joined.first);
      if (!fromDecides) WriteLookOfLinks(from, joined.first, nullptr);
    } else if (!(isNew ? fromDecides : decides)) {
      WriteLookOfLinks(isNew ? from : document, block->_FirstPar(), nullptr);
    }
  }
  document.state.linksHaveOwnLook = true;
}

}  // namespace vexa
