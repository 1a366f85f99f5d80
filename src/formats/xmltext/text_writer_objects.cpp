// The elements of text objects: links, bookmarks, spans, fields, footnotes and images.
#include <algorithm>
#include <utility>

#include "formats/xmltext/text_writer.h"
#include "formats/xmltext/xml_text.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/basics/scaling.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/io/linked_file.h"
#include "wordproc/core/io/lone_cell.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/paragraph/text_paragraph.h"
#include "wordproc/core/textobjects/text_object.h"
#include "wordproc/objects/annotation.h"

namespace vexa {

using xmltext::StartTag;

namespace {

constexpr size_t kMostReopenedPairs = 16;  // each is written anew in every paragraph
constexpr size_t kMostOpenPairs = 100;     // other parsers refuse what nests a few hundred deep

StartTag AnchorTag(const TQXTextObj& object) {
  StartTag tag(u"a");
  const bool bookmark = object.ObjType() == qxobjBookmark;
  if (bookmark) tag.Set(u"name", object.Name());
  tag.SetPairs(object.Params()).SetIfAny(u"class", object.StyleName());
  if (!bookmark) tag.SetIfAny(u"href", object.Source());  // it would make a link of the bookmark
  tag.SetIfAny(u"rel", object.GetExtraProp(u"rel")).SetIfAny(u"target", object.GetExtraProp(u"target"));
  for (int i = 0; object.Extra() && i < object.Extra()->Count(); ++i)
    if (const auto extra = SplitNameValue(object.Extra()->Line(i)); extra.name.starts_with(u"data-"))
      tag.Set(extra.name, extra.value);
  return tag;
}

StartTag SpanTag(const TQXTextObj& span) {
  // A span named "b" or "table" is written as span, since ElementOf knows these names.
  const bool free =
      xmltext::IsName(span.Name()) && xmltext::ElementOf(FoldAscii(span.Name())) == xmltext::Element::Unknown;
  StartTag tag(free ? span.Name() : u"span");
  if (span.Source().empty()) return tag.Set(u"class", span.StyleName());
  return tag.SetPairs(span.Source()).SetIfAny(u"class", span.StyleName());
}

// Where two pairs overlap, the one that weighs more keeps its end.
int WeightOfPair(const TQXTextObj& object) {
  return object.ObjType() == qxobjMergeField ? 2 : object.ObjType() == qxobjHyperlink ? 1 : 0;
}

// The element of a cell holds its own text beside its children.
const TParagraph* EnclosingElement(const TParagraph& par, const QXWriteRange& range) {
  return IsWrittenAsCell(par, range) ? &par : par.ParentPar();
}

// 720 twips are half an inch, so at 96 pixels per inch they give 48.
std::u16string PixelsOfTwips(int twips) {
  return IntToStr16(QXMulDiv(twips, QXScreenPixelsPerInch, kTwipsPerInch));
}

}  // namespace

bool TQXTextWriterXML::WriteObject(TQXTextObj& textObj, TParagraph& par, int pos) {
  const TQXTextObjType type = textObj.ObjType();
  if (textObj.IsEndTag()) {
    ClosePair(textObj);
  } else if (textObj.IsStartTag() && type != qxobjTextObject) {
    if (type == qxobjMergeField) OpenField(textObj, par, pos);
    if (type == qxobjHyperlink || type == qxobjBookmark) OpenPair(textObj, AnchorTag(textObj));
    if (type == qxobjSPANStyle) OpenPair(textObj, SpanTag(textObj));
  } else if (type == qxobjFootnote) {
    WriteFootnote(textObj);
  } else if (type == qxobjTextObject && textObj.Name() == u"UNICODEC") {
    // A dash or a bullet. An "obj" element has no place for its code.
    std::u16string markup;
    xmltext::AppendEscaped(markup, static_cast<char16_t>(textObj.CParam()));
    OpenRun(CharAttrIndex(par.CharAttr(pos)), par);
    WriteMarkup(markup);
  } else if (const std::optional<StartTag> tag = SingleObjectTag(textObj)) {
    OpenRun(CharAttrIndex(par.CharAttr(pos)), par);
    WriteMarkup(tag->Empty());
  }
  return true;
}

// ---- Pairs

// A field that was opened again would be filled twice, and so ends here.
void TQXTextWriterXML::SuspendPairs() {
  // Runs must go first, or the innermost element would not be a pair and no pair would close.
  CloseRun();
  while (InnermostIs(Kind::Pair)) CloseInnermost();
  // Ended pairs go too: their text is over, and they were kept for the sake of an inner pair that
  // is closed here.
  std::erase_if(pairs_,
                [](const auto& pair) { return pair.ended || pair.startObj->ObjType() == qxobjMergeField; });
  while (pairs_.size() > kMostReopenedPairs) pairs_.pop_back();
  // The remaining pairs are opened again by the next ResumePairs, so a paragraph without text or
  // objects gets no empty links.
  for (auto& pair : pairs_) pair.written = false;
}

void TQXTextWriterXML::ResumePairs() {
  // Goes from the outermost inwards, so that open_ nests the pairs in the order of pairs_, on
  // which ClosePair relies. Each one is marked as written, and a second call does nothing.
  for (auto& pair : pairs_)
    if (!std::exchange(pair.written, true)) Open(Kind::Pair, pair.tag);
}

void TQXTextWriterXML::OpenPair(const TQXTextObj& object, StartTag tag) {
  // At the limit the new pair gets no tag, though its text is still written.
  if (pairs_.size() == kMostOpenPairs) return;
  CloseRun();
  pairs_.push_back({&object, std::move(tag)});
  ResumePairs();
}

void TQXTextWriterXML::ClosePair(const TQXTextObj& closing) {
  CloseRun();
  // A field over several paragraphs is on the stack and not in pairs_; its source is this closing
  // half.
  if (closing.ObjType() == qxobjMergeField) CloseThrough(Kind::LongField, &closing);
  const auto partner = std::find_if(pairs_.rbegin(), pairs_.rend(), [&](const auto& pair) {
    return !pair.ended && pair.startObj->ObjType() == closing.ObjType() &&
           pair.startObj->Tag() == closing.Tag();
  });
  if (partner == pairs_.rend()) return;
  partner->ended = true;
  const auto weighsMore = [&](const auto& inner) {
    return WeightOfPair(*inner.startObj) > WeightOfPair(closing);
  };
  // An inner pair that weighs more keeps this one open: if a link ends while a field inside it
  // goes on, the link waits, and the loop below later closes it together with the field. If a
  // field ends while a link inside it goes on, both close here, and the rest of the link's text
  // stays without a link.
  if (std::any_of(pairs_.rbegin(), partner, weighsMore)) return;

  // Turns the reverse iterator into an index: with three pairs and the middle one as partner, 2 -
  // 1 gives 1.
  const size_t outer = pairs_.rend() - partner - 1;
  while (pairs_.size() > outer || (!pairs_.empty() && pairs_.back().ended)) {
    // A pair that was suspended and not yet resumed has no element to close.
    if (pairs_.back().written) CloseInnermost();
    pairs_.pop_back();
  }
}

void TQXTextWriterXML::OpenField(const TQXTextObj& field, TParagraph& par, int pos) {
  // Fields do not nest: of an inner one only the text stays.
  const auto isField = [](const auto& pair) { return pair.startObj->ObjType() == qxobjMergeField; };
  // Short fields are in pairs_ and long ones on the stack, so both are searched.
  if (FindOpen(Kind::LongField) || std::ranges::any_of(pairs_, isField)) return;
  StartTag tag(u"field");
  tag.SetIfAny(u"name", field.Name()).SetIfAny(u"format", field.Source());

  const TextPlace end = field.GetEndTag({&par, pos});
  // One element can span the paragraphs if both ends have the same enclosing element. A field that
  // runs from one cell into another becomes a pair instead, which ends with its first paragraph.
  const bool encloses = end && end.par != &par &&
                        EnclosingElement(*end.par, range_) == EnclosingElement(par, range_) &&
                        IsTextParagraph(par) && IsTextParagraph(*end.par);
  if (!encloses) return OpenPair(field, std::move(tag));
  // The paragraph open so far stays open around the field, which gets a paragraph of its own
  // inside. Text after the closing half goes on in the outer one.
  SuspendPairs();
  Open(Kind::LongField, tag, end.par->GetObjectRef(end.pos));
  Open(Kind::Paragraph, PlainParagraphTag(par));
}

// ---- Single objects

void TQXTextWriterXML::WriteFootnote(const TQXTextObj& mark) {
  TQXRTFDataBlock* block = FindFootnote(mark.Name());
  if (!block) return;
  CloseRun();
  ResumePairs();
  // The footnote's paragraphs call SuspendPairs, which would mark the outer pairs as unwritten
  // although their elements stay open around the footnote, and would drop a field among them. So
  // the footnote starts with no pairs.
  const Restored outerPairs(pairs_, {});
  Open(Kind::Text, StartTag(u"footnote"), &mark);
  SelectWholeBlock(*block);
  WriteParagraphs();
  RestoreSelection();
  CloseThrough(Kind::Text, &mark);
}

std::optional<StartTag> TQXTextWriterXML::SingleObjectTag(TQXTextObj& object) {
  switch (object.ObjType()) {
    case qxobjTextObject:
      if (object.Name() == u"SYMBOL") return StartTag(u"symbol").Set(u"name", object.Source());
      return StartTag(u"obj").Set(u"guid", object.Name()).SetIfAny(u"text", object.Params());
    case qxobjHorizontalLine: return StartTag(u"hzline").SetIfAny(u"name", object.Name());
    case qxobjImage:
      // Annotations arrive as images too, so they are told apart by their object before ImageTag
      // is tried.
      if (const auto* note = dynamic_cast<const TQXOAnnotation*>(object.ObjRef()))
        return StartTag(u"ann").Set(u"text", note->Caption()).SetIfAny(u"name", object.Name());
      return ImageTag(object);
    default: return std::nullopt;
  }
}

std::optional<StartTag> TQXTextWriterXML::ImageTag(TQXTextObj& image) {
  const TQXObject* picture = image.ObjRef();
  if (!picture || opt.noImages) return std::nullopt;
  std::u16string file = picture->FileName().empty() ? picture->StreamName() : picture->FileName();
  // A picture with no name of its own gets one from PrepareImageFileName, with image.Source() as
  // the last resort; if that is empty too, no tag is written.
  if (file.empty()) {
    const QXImageReference reference = PrepareImageFileName(image);
    if (reference.dontSave) return std::nullopt;
    file = reference.fileName.empty() ? image.Source() : reference.fileName;
  } else {
    file = LinkedFileName(*this, file).value_or(file);
  }
  if (file.empty()) return std::nullopt;
  StartTag tag(u"object");
  tag.Set(u"class", u"image").Set(u"src", file);
  return tag.Set(u"width", PixelsOfTwips(image.Width())).Set(u"height", PixelsOfTwips(image.Height()));
}

}  // namespace vexa
