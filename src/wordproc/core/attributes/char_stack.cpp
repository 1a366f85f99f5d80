#include "wordproc/core/attributes/char_stack.h"

#include <utility>

#include "wordproc/core/document/document.h"
#include "wordproc/core/io/link_look.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

const TQXTextStyle* NamedStyleOf(const TQXTextObj& object, const TQXRTFStyleCollection& sheet,
                                 uint32_t document, bool namesStyle) {
  const auto find = [&](std::u16string_view name, std::u16string_view cssClass = {}) -> const TQXTextStyle* {
    const TQXRTFStyleElement* element = sheet.FindFor(document, name, cssClass);
    return element ? &element->TextStyle() : nullptr;
  };
  if (namesStyle) return find(object.Name());
  const std::u16string& name = object.StyleName();
  if (name.empty() || !object.ParentPar()) return nullptr;
  if (object.ObjType() == qxobjSPANStyle) return find(name, u"SPAN");
  if (object.ObjType() == qxobjHyperlink || object.ObjType() == qxobjBookmark)
    if (const TQXTextStyle* linkStyle = find(u"A", name)) return linkStyle;
  return find(name);
}

}  // namespace

bool TQXCharAttrStack::Handle(const TQXTextObj* object) {
  if (!object || (document_ && document_->Has(qxfDisableAllNestedObjectStyles))) return false;
  const bool namesStyle =
      object->ObjType() == qxobjCode && document_ && document_->Has(qxfCodeObjectCheckParStyles);
  if (!object->Has(qxobjIsOpening) || (!object->Style() && object->StyleName().empty() && !namesStyle))
    return object->Has(qxobjIsClosing) && saved_ && saved_->tag == object->Tag() && Pop();

  Push(object->Tag());
  const TQXTextStyle* named = nullptr;
  if (const TQXRTFProps* props = document_ ? document_->RTFProps() : nullptr)
    named = NamedStyleOf(*object, props->ParStyles(), document_->DocumentBit(), namesStyle);
  if (document_ && HasColourOfLinks(*object, *document_)) ca.Remove(attr::CharColor);
  if (named) named->AGetCharProps(ca);
  if (object->Style()) object->Style()->AGetCharProps(ca);
  return named || object->Style();
}

// Without recursion, however many there are.
TQXCharAttrStack::Saved::~Saved() {
  while (below && below.use_count() == 1) below = std::exchange(below->below, nullptr);
}

void TQXCharAttrStack::Push(int tag) {
  saved_.reset(new Saved{ca, tag, Count() + 1, saved_});
}

bool TQXCharAttrStack::Pop() {
  if (!saved_) return false;
  ca = saved_->record;
  saved_ = saved_->below;
  return true;
}

void TQXCharAttrStack::Clear() {
  saved_.reset();
  ca = {};
  used_ = false;
}

}  // namespace vexa
