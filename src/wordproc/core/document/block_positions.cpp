// Positions and addresses in a text block, and searching its paragraphs.
#include <algorithm>

#include "platform/runtime/blanks.h"
#include "platform/text/unicode.h"
#include "wordproc/core/document/text_block.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {
namespace {

bool PassesFilter(const TParagraph& par, std::u16string_view name, const ParagraphFilter& filter) {
  if (!filter.types.Has(par.ParagraphType())) return false;
  if (!filter.needProps.Empty() && !par.Prop().HasAny(filter.needProps)) return false;
  if (!filter.useParNameAttribute) return SameText(par.Name(), name);
  const auto own = par.AGetStringProp(attr::PAR_NAME);
  return own && SameText(*own, name);
}

}  // namespace

int TQXRTFDataBlock::GetPosition(const TParagraph* par, int posInPar) const {
  if (!par) return 0;
  int start = 0;
  for (const TParagraph* passed = _FirstPar(); passed; passed = passed->Next()) {
    if (passed == par) return start + posInPar;
    start += passed->CharCount() + 1;
  }
  return -1;
}

TextPlace TQXRTFDataBlock::SetPosition(int position) const {
  if (!_FirstPar()) return {};
  TParagraph* par = position == INT32_MAX ? LastPar()->LastInnerChild() : _FirstPar();
  position = std::max(position, 0);
  for (TParagraph* next; position > par->CharCount() && (next = par->Next()); par = next)
    position -= par->CharCount() + 1;
  return {par, std::min(position, par->CharCount())};
}

bool TQXRTFDataBlock::Validate(const TParagraph* par) const {
  return par && GetPosition(par, 0) >= 0;
}

bool TQXRTFDataBlock::ParagraphFastFind(const TParagraph* par) const {
  for (const TParagraph* top = _FirstPar(); top; top = top->NextPar())
    if (top == par) return true;
  return false;
}

ParagraphAddress TQXRTFDataBlock::GetParagraphNr(const TParagraph* par) const {
  ParagraphAddress address;
  for (; par; par = par->ParentPar()) address.push_back(par->SiblingNr());
  std::ranges::reverse(address);
  return address;
}

TParagraph* TQXRTFDataBlock::ParagraphFind(const ParagraphAddress& address) const {
  TParagraph* par = nullptr;
  for (const int nr : address) {
    par = par ? par->Children(nr) : paragraphs_.At(nr);
    if (!par) break;
  }
  return par;
}

TParagraph* TQXRTFDataBlock::FindParByName(std::u16string_view name, TParagraph* startWith) const {
  return FindParByNameEx(name, {}, startWith);
}

TParagraph* TQXRTFDataBlock::FindParByNameEx(std::u16string_view name, const ParagraphFilter& filter,
                                             TParagraph* startWith) const {
  TParagraph* par = startWith ? startWith : _FirstPar();
  while (par && !PassesFilter(*par, name, filter)) par = par->Next();
  return par;
}

TParagraph* TQXRTFDataBlock::FindParWithText(std::u16string_view text, TParagraph* startWith) const {
  TParagraph* par = startWith ? startWith : _FirstPar();
  while (par && !par->HasTextW(text, false, false)) par = par->Next();
  return par;
}

TQXTextObj* TQXRTFDataBlock::EnumTxtObjects(TextPlace& place, TQXTextObjTypes kinds) const {
  if (!place) place = {_FirstPar(), 0};
  for (; place; place = {place.par->Next(), 0}) {
    while (place.par->HasObjects() && place.pos < place.par->CharCount()) {
      TQXTextObj* object = place.par->GetObjectRef(place.pos++);
      if (object && kinds.Has(object->ObjType())) return object;
    }
  }
  return nullptr;
}

}  // namespace vexa
