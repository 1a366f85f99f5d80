// How the halves of a pair find each other, and the text between them.
#include <algorithm>
#include <utility>

#include "platform/runtime/restored.h"
#include "platform/text/locale.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/engine_link.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/special_text.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

// Tagged objects pair by their tag, the others by nesting within their kind.
TextPlace FindPartner(const TQXTextObj& object, TextPlace from, bool forward) {
  const TQXTextObjMode nearHalf = forward ? qxobjIsOpening : qxobjIsClosing;
  const TQXTextObjMode farHalf = forward ? qxobjIsClosing : qxobjIsOpening;
  if (object.Tag() == 0 && !object.Has(nearHalf)) return {};
  if (!from) {
    from = {object.ParentPar(), object.ParentPosInPar()};
    if (from.pos < 0) return {};
    if (object.Has(qxobjUsedPairwise) && object.Has(farHalf)) return from;
  }
  int depth = 1;
  while ((from = NeighbourObject(from, !forward))) {
    const TQXTextObj& other = *ObjectAt(from);
    if (object.Tag() != 0) {
      if (other.Tag() == object.Tag()) return from;
    } else if (other.ObjType() == object.ObjType() && &other != &object) {
      if (other.Has(nearHalf))
        ++depth;
      else if (other.Has(farHalf) && --depth == 0)
        return from;
    }
  }
  return {};
}

// What lies between the two objects; empty for a single object or a missing partner.
TextSpan InnerSpan(const TQXTextObj& object) {
  const bool opening = object.Has(qxobjIsOpening);
  if (!opening && !object.Has(qxobjIsClosing)) return {};
  const TextPlace own{object.ParentPar(), object.ParentPosInPar()};
  const TextPlace partner = opening ? object.GetEndTag() : object.GetStartTag();
  if (!partner || partner == own) return {};
  TextSpan span = opening ? TextSpan{own, partner} : TextSpan{partner, own};
  ++span.start.pos;
  return span;
}

TextSpan WithBothObjects(TextSpan inner) {
  --inner.start.pos;
  ++inner.end.pos;
  return inner;
}

// Calls visit(par, from, to) for the part of each paragraph that lies in the span, while it returns true.
template <class Visit>
void ForEachStretch(const TextSpan& span, Visit visit) {
  for (TParagraph* par = span.start.par; par; par = par->Next()) {
    const bool last = par == span.end.par;
    if (!visit(*par, par == span.start.par ? span.start.pos : 0, last ? span.end.pos : par->CharCount()) ||
        last)
      return;
  }
}

TQXSpecialCharacterAttrKinds SpecialTextMarkedBy(const TQXTextObj& object) {
  switch (object.ObjType()) {
    case qxobjMergeField:
      if (object.Name().find(u"_TOC_") != std::u16string::npos) return {qxTableOfContents};
      return {qxAutomaticText};
    case qxobjHyperlink:
      if (object.Has(qxobjIsOpening) && !object.Has(qxobjTextHasLook)) return {qxHyperlink};
      return {qxHyperlink, qxLinkWithOwnLook};
    case qxobjBookmark: return {qxBookmarkedText};
    case qxobjTextProtection: return {qxProtectedText};
    default: return {};
  }
}

bool OnlyBlanksFrom(const TParagraph& par, int pos) {
  return std::ranges::all_of(par.CharItem().substr(pos), [](char16_t c) { return c <= u' '; });
}

}  // namespace

TextPlace TQXTextObj::GetEndTag(TextPlace from) const {
  return FindPartner(*this, from, true);
}

TextPlace TQXTextObj::GetStartTag(TextPlace from) const {
  return FindPartner(*this, from, false);
}

TQXTextObj* TQXTextObj::EndTag() const {
  return ObjectAt(GetEndTag());
}

TQXTextObj* TQXTextObj::StartTag() const {
  return ObjectAt(GetStartTag());
}

void TQXTextObj::UpdateSpecialTextFlags(Set<TQXSpecialCharacterAttrKind>& kinds, bool useOpening,
                                        bool useClosing) const {
  if (useOpening && Has(qxobjIsOpening))
    kinds = kinds | SpecialTextMarkedBy(*this);
  else if (useClosing && Has(qxobjIsClosing))
    kinds = kinds - SpecialTextMarkedBy(*this);
}

std::u16string TQXTextObj::EmbeddedText() const {
  const TextSpan span = InnerSpan(*this);
  std::u16string text;
  ForEachStretch(span, [&](const TParagraph& par, int from, int to) {
    text += par.GetSubText(from, to - from, true);
    if (&par != span.end.par) text += u'\n';
    return true;
  });
  return text;
}

void TQXTextObj::SetEmbeddedText(std::u16string_view text) {
  if (Has(qxobjLockEmbeddedText)) throw Error("Programming error - text may not be changed!");
  const TextSpan span = InnerSpan(*this);
  if (!span || !span.start.par->Document()) return;
  TQXRTFDataCursor& cursor = *span.start.par->Document()->Cursor();
  const ProtectionOff unprotected(cursor.RTFEngine());
  const Restored inserting(cursor.switches.inserting, true);
  const uint32_t attr = span.start.par->CharAttr(span.start.pos - 1);
  if (!span.Empty())
    cursor.ClearTextInbetween(span.start.par, span.start.pos, span.end.par, span.end.pos,
                              {.withUndo = false, .overrideProtection = true});
  const TextPlace start = InnerSpan(*this).start;  // a pair that reached into the text is gone
  std::u16string characters(text);                 // without the codes of objects, which no text can bring
  std::erase_if(characters, [](char16_t c) { return c <= kClosingObjectChar; });
  start.par->InsertEx(start.pos, characters, attr);
}

void TQXTextObj::EmbeddedTextWidthAndLength(int& width, int& length) const {
  length = 0;
  if (!Has(qxobjIsOpening) && !Has(qxobjIsClosing)) return;
  width = 0;
  const TextSpan span = InnerSpan(*this);
  ForEachStretch(span, [&](const TParagraph& par, int from, int to) {
    length += to - from + (&par != span.end.par ? 1 : 0);
    if (std::ssize(par.CharPos()) >= par.CharCount())
      for (int pos = from; pos < to; ++pos) width += par.CharPos()[pos].width;
    return true;
  });
}

int TQXTextObj::EmbeddedTextLength() const {
  int width = 0, length = 0;
  EmbeddedTextWidthAndLength(width, length);
  return length;
}

double TQXTextObj::EmbeddedTextAsFloat() const {
  const char16_t separator = HostDecimalSeparator();
  double digits = 0, divisor = 1;
  bool inFraction = false, negative = false;
  for (const char16_t c : EmbeddedText()) {
    if (c >= u'0' && c <= u'9') {
      digits = digits * 10 + (c - u'0');
      if (inFraction) divisor *= 10;
    } else if (c == separator) {
      if (std::exchange(inFraction, true)) break;
    } else if (c == u'-') {
      negative = !negative;
    }
  }
  return (negative ? -digits : digits) / divisor;
}

TQXTextObj* TQXTextObj::GetContainedObject(TQXTextObjTypes ofTypes) const {
  TQXTextObj* found = nullptr;
  ForEachStretch(InnerSpan(*this), [&](const TParagraph& par, int from, int to) {
    for (int pos = from; pos < to && !found; ++pos)
      if (TQXTextObj* object = par.GetObjectRef(pos); object && ofTypes.Has(object->ObjType()))
        found = object;
    return !found;
  });
  return found;
}

bool TQXTextObj::EnumEmbeddedText(TQXTextObjEnumEmbeddedText mode,
                                  const TQXTextObjEnumEmbeddedTextCallback& callback) const {
  const TextSpan span = InnerSpan(*this);
  bool abort = false;
  ForEachStretch(span, [&](TParagraph& par, int from, int to) {
    if (mode.Has(qxenMarkParagraphsForInit)) par.Include(paprMustInit);
    for (int pos = from; pos < to && !abort; ++pos) {
      const char16_t c = par.CharItem(pos);
      if (c > kClosingObjectChar)
        callback(c, &par, pos, EmbeddedCharKind::Character, abort);
      else if (mode.Has(qxenTextObjects))
        callback(c, &par, pos, EmbeddedCharKind::Object, abort);
    }
    if (!abort && mode.Has(qxenParBreak) && (&par != span.end.par || OnlyBlanksFrom(par, to)))
      callback(u'\r', &par, 0, EmbeddedCharKind::ParagraphBreak, abort);
    return !abort;
  });
  return static_cast<bool>(span);
}

bool TQXTextObj::SelectEmbeddedText(bool alsoSelectTags) const {
  TextSpan span = InnerSpan(*this);
  if (!span || !DataCollection()) return false;
  if (alsoSelectTags) span = WithBothObjects(span);
  TQXRTFDataCursor& cursor = *DataCollection()->Cursor();
  cursor.SetRTFData(span.start.par->RTFData());
  if (span.Empty()) {  // what is typed next fills the pair
    cursor.HideSelection();
    return cursor.MoveTo(span.start);
  }
  cursor.SelectFromHere(span.start.par, span.start.pos);
  cursor.SelectToHere(span.end.par, span.end.pos, {.noAutoSelExtension = true});
  return true;
}

bool TQXTextObj::SaveEmbeddedTextToStream(TStream& stream, std::u16string_view format,
                                          std::u16string_view fileExtension, bool excludingObjects) const {
  const TextSpan span = InnerSpan(*this);
  return span && DataCollection() &&
         DataCollection()->SaveSectionToStream(excludingObjects ? span : WithBothObjects(span), stream,
                                               format, fileExtension);
}

}  // namespace vexa
