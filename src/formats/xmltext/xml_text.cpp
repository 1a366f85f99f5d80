/*
 * Makes the XML reader and writer known under two format names and gives both their shared
 * vocabulary. StartXmlText registers classes held in constants that last as long as the program.
 * Font names get numbers from a list guarded by a lock, and element names are sorted into kinds,
 * styles and heading levels.
 */
#include "formats/xmltext/xml_text.h"

#include <algorithm>
#include <utility>

#include "formats/xmltext/text_reader.h"
#include "formats/xmltext/text_writer.h"
#include "wordproc/core/io/registry.h"

namespace vexa {
namespace {

constexpr std::string_view kXmlFormatNames[] = {"XML", "XXML"};
const TQXReaderClass kXmlReaderClass{"TQXTextReaderXML", CreateReaderOf<TQXTextReaderXML>, kXmlFormatNames};
const TQXWriterClass kXmlWriterClass{"TQXTextWriterXML", CreateWriterOf<TQXTextWriterXML>, kXmlFormatNames};

}  // namespace

void StartXmlText() {
  QuorileGlobalEnviroment->RegisterReader({&kXmlReaderClass});
  QuorileGlobalEnviroment->RegisterWriter({&kXmlWriterClass});
}

int QXXMLFontMap::FontNameToID(std::u16string_view name) {
  const std::lock_guard lock(lock_);
  // The number is the position in names_, counted from 0. Names are added at the end and not
  // removed, so a number keeps its meaning.
  const auto id = std::ranges::find(names_, name) - names_.begin();
  if (id == std::ssize(names_)) {
    names_.emplace_back(name);
    changed_ = true;
  }
  return static_cast<int>(id);
}

std::u16string QXXMLFontMap::FontIDToName(int id) const {
  const std::lock_guard lock(lock_);
  if (id < 0 || id >= std::ssize(names_)) throw Error("FontID to large");
  return names_[id];
}

bool QXXMLFontMap::Changed() const {
  const std::lock_guard lock(lock_);
  return changed_;
}

namespace xmltext {

Element ElementOf(std::u16string_view name) {
  using enum Element;
  // The writer uses a name as a free tag if ElementOf gives Unknown, so a name added here can no
  // longer serve for its items and spans.
  static constexpr std::pair<std::u16string_view, Element> kElements[] = {
      {u"text", Text},    {u"div", Paragraph},  {u"p", Paragraph},    {u"td", Cell},
      {u"th", Cell},      {u"tr", Row},         {u"table", Table},    {u"thead", Head},
      {u"tfoot", Foot},   {u"tbody", BodyRows}, {u"li", ListItem},    {u"ol", Numbers},
      {u"ul", Bullets},   {u"a", Anchor},       {u"field", Field},    {u"obj", Object},
      {u"br", Break},     {u"symbol", Symbol},  {u"ann", Annotation}, {u"hzline", Rule},
      {u"object", Image}, {u"item", Item},      {u"ctrl", Ignored},   {u"footnote", Footnote},
      {u"body", Ignored}, {u"meta", Meta}};
  for (const auto& [known, element] : kElements)
    if (known == name) return element;
  return StyleOf(name) ? Style : HeadingLevel(name) > 0 ? Paragraph : Unknown;
}

std::optional<TOneWrtStyle> StyleOf(std::u16string_view name) {
  // Short forms accepted beside strong and em, which the writer uses.
  if (name == u"b") return afsBold;
  if (name == u"i") return afsItalic;
  const auto known = std::ranges::find(kStyleTags, name, &StyleTag::name);
  return known == std::end(kStyleTags) ? std::nullopt : std::optional(known->style);
}

int HeadingLevel(std::u16string_view name) {
  // "h3" gives 3, while "h0" and "h10" give 0. The length is tested before the characters are
  // read.
  return name.size() == 2 && name[0] == u'h' && name[1] >= u'1' && name[1] <= u'9' ? name[1] - u'0' : 0;
}

}  // namespace xmltext
}  // namespace vexa
