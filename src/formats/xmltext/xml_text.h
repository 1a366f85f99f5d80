// Documents as XML text ("XML", "XXML"): structure and fonts, without colours, spacing or pages.
//
//   <?xml version="1.0"?><body>
//   <h1>..</h1>  <p class="note">..</p>  <div class="Normal">..</div>      the styles h1, p.note and Normal
//   <ol start="3"><li><div>..</div></li></ol>                              or ul; lists are written flat
//   <table border="1"><thead><tr><th>..</th></tr></thead><tbody><tr><td>..</td></tr></tbody></table>
//   <item Name="a"><ctrl>..</ctrl><div>..</div></item>                     a paragraph that holds others
//   </body>
//
// Inside a paragraph or cell:
//
//   <text font="Arial" size="11.00"><strong>..<br/>..</strong></text>
//   <a href="target">..</a>  <a name="bookmark">..</a>  <field name="City" format="">..</field>
//   <obj guid="PAGE"/>  <symbol name="65"/>  <hzline/>  <ann text="note"/> <footnote><div>..</div></footnote>
//   <object class="image" src="a.png" width="96" height="48"/>
//
// Every other element is a span of its name. A field over several paragraphs encloses their elements.
#pragma once

#include <atomic>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/runtime/error.h"
#include "wordproc/core/attributes/codes.h"

namespace vexa {

class EXMLError : public Error {
 public:
  using Error::Error;
};

// Numbers for font names, shared by the readers and writers of all threads.
class QXXMLFontMap {
 public:
  int FontNameToID(std::u16string_view name);  // a new name gets the next number
  std::u16string FontIDToName(int id) const;   // throws for a number that no name has
  bool Changed() const;

 private:
  mutable std::mutex lock_;
  std::vector<std::u16string> names_;
  bool changed_ = false;
};

// Whoever installs a map keeps it alive.
inline std::atomic<QXXMLFontMap*> QXInstalledXMLFontMap{nullptr};

void StartXmlText();

namespace xmltext {

struct StyleTag {
  TOneWrtStyle style;
  std::u16string_view name;
};
// In the order in which they nest.
constexpr StyleTag kStyleTags[] = {{afsBold, u"strong"},     {afsItalic, u"em"},
                                   {afsUnderline, u"u"},     {afsStrikeOut, u"s"},
                                   {afsSuper, u"sup"},       {afsSub, u"sub"},
                                   {afsHidden, u"hidden"},   {afsUppercaseStyle, u"upper"},
                                   {afsSmallCaps, u"caps"},  {afsLowercaseStyle, u"lower"},
                                   {afsNoProof, u"noproof"}, {afsProtected, u"prot"}};

enum class Element : uint8_t {
  Unknown,
  Ignored,
  Meta,
  Paragraph,  // headings too
  Item,
  Table,
  Head,
  Foot,
  BodyRows,
  Row,
  Cell,
  Numbers,
  Bullets,
  ListItem,
  Text,
  Style,
  Anchor,
  Field,
  Footnote,
  Object,
  Break,
  Symbol,
  Annotation,
  Rule,
  Image,
};

// All three take names in lower case.
Element ElementOf(std::u16string_view name);
std::optional<TOneWrtStyle> StyleOf(std::u16string_view name);
int HeadingLevel(std::u16string_view name);  // 0 for what is no heading

}  // namespace xmltext
}  // namespace vexa
