/*
 * Collects the visible letters of paragraphs, of a field that may span several paragraphs, or of a
 * formatted value. All three ways end in ShownStretch, which drops hidden letters and codes that
 * are not text. A formatted value is first loaded into a temporary document, whose paragraphs are
 * then read like any others.
 */
#include "reports/formula/shown_text.h"

#include "platform/files/stream.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/io/text_bytes.h"
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/textobjects/text_object.h"
#include "wordproc/engine/merge/field_value.h"

namespace vexa {

namespace {

std::u16string ShownStretch(const TParagraph& par, int from, int to) {
  std::u16string text;
  bool isHidden = false;
  for (int pos = from; pos < to; ++pos) {
    // The style is asked anew only where the attribute changes. Testing for the first position
    // beforehand keeps pos - 1 inside the stretch.
    if (pos == from || par.CharAttr(pos) != par.CharAttr(pos - 1))
      isHidden = par.IsCharStyle(pos, {afsHidden});
    if (!isHidden && par.CharItem(pos) >= paragraph_tools::kFirstTextChar) text += par.CharItem(pos);
  }
  return text;
}

}  // namespace

std::u16string ShownText(const TParagraph& par) {
  return ShownStretch(par, 0, par.CharCount());
}

std::u16string ShownText(const TQXTextObj& field) {
  const TextPlace start = PlaceOfObject(&field, 1), end = field.GetEndTag();
  std::u16string text;
  // A field without an end tag gives an empty text. Otherwise the first paragraph is read from the
  // start place and the last one up to the end tag.
  for (const TParagraph* par = end ? start.par : nullptr; par; par = par->Next()) {
    const bool isLast = par == end.par;
    text += ShownStretch(*par, par == start.par ? start.pos : 0, isLast ? end.pos : par->CharCount());
    if (isLast) break;
    text += u'\n';
  }
  return text;
}

// In a document of its own, since the value may be just on its way into another one. It fetches nothing that
// the value links to.
std::optional<std::u16string> ShownTextOfFormatted(std::u16string_view value) {
  constexpr size_t kStart = 20;
  if (!IsFormattedValue(ToSystem(value.substr(0, kStart)))) return std::nullopt;
  // Declared before the document, which holds a pointer to it, so that it is destroyed after it.
  TQXRTFProps props;
  TQXRTFDataCollectionBase document;
  document.SetRTFProps(&props);
  document.OnRequestHTTPImage = [](auto&, auto*, auto, auto, auto*, bool& answered) { answered = true; };
  document.OnRequestHTTPString = [](auto&, auto*, auto, auto, auto&, bool& answered) { answered = true; };
  TMemoryStream source(BytesForReader(value));
  document.LoadFromStream(source, u"AUTO");
  std::u16string text;
  // A line break is added only once there is text, so empty paragraphs at the start leave none.
  for (const TParagraph* par = document.Body()->_FirstPar(); par; par = par->Next())
    text.append(text.empty() ? u"" : u"\n") += ShownText(*par);
  return text;
}

}  // namespace vexa
