/*
 * Checks an XML schema loaded from text: the notes it logs, the menu it builds from its
 * declarations and the lookup of the declaration that applies at a place in a document. The tests
 * share one schema in which order holds any number of item elements and item holds größe. Each
 * test loads it into its own object, so handlers and lookups don't affect each other.
 */
#include <gtest/gtest.h>

#include "formats/xml/xml_schema.h"
#include "platform/files/debug_output.h"
#include "platform/text/code_pages.h"
#include "support/rtf.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {
namespace {

// The targetNamespace and the xs:attribute are there to provoke the two notes in the log.
constexpr std::string_view kOrderSchema =
    R"(<xs:schema xmlns:xs="urn:xs" targetNamespace="urn:t" elementFormDefault="qualified">)"
    R"(<xs:element name="order"><xs:complexType><xs:sequence>)"
    R"(<xs:element name="item" minOccurs="0" maxOccurs="unbounded"><xs:complexType><xs:choice>)"
    R"(<xs:element name="größe" type="xs:int"/></xs:choice></xs:complexType></xs:element>)"
    R"(</xs:sequence><xs:attribute name="id"/></xs:complexType></xs:element></xs:schema>)";

TEST(XmlSchema, LoadsWithNotesInTheLogAndIsSavedWhole) {
  std::string log;
  SetDebugOutputHook([&](std::u16string_view text) { log += ToUtf8(text) + ';'; });
  TQXXMLSchmema schema;
  schema.LoadFromString(kOrderSchema);
  // The hook refers to the local log, so it must be gone before the test returns.
  SetDebugOutputHook(nullptr);
  EXPECT_EQ(log, "Dont expect Parameter\rtargetnamespace;Dont expect Tag\rxs:attribute;");
  EXPECT_EQ(schema.SchemaTag()->XmlnsXs(), u"urn:xs");
  EXPECT_EQ(schema.SchemaTag()->SchemaOptions(), TQXSchemaOptions{qxschema_elementFormDefault_Qualified});
  const TQXXMLSchemaTag& item = *schema.SchemaTag()->FindElement(u"ORDER")->FindElement(u"item");
  // "unbounded" is stored as -1.
  EXPECT_EQ(std::pair(item.MinOccurs(), item.MaxOccurs()), std::pair(0, -1));
  EXPECT_NE(schema.AsString().find(R"(<xs:element name="größe" type="xs:int"/>)"), std::string::npos);
}

TEST(XmlSchema, OffersTheElementsInsideADeclaration) {
  TQXXMLSchmema schema;
  schema.LoadFromString(kOrderSchema);
  std::u16string clicked;
  schema.OnPopupMenuClick = [&](TXMLMenuItem&, TQXXMLSchmema&, TQXXMLSchemaTag& tag) {
    clicked += tag.NameParam();
  };
  TXMLMenuItem menu;
  ASSERT_TRUE(schema.SchemaTag()->FindElement(u"order")->FillPopupMenu(menu));
  std::u16string captions;
  // Clicking "order" and "[item]" reports nothing; only "item" does. The bracketed entry carries
  // the submenu with the elements inside item.
  for (const auto& item : menu.items) {
    captions += item->caption + u';';
    item->Click();
  }
  EXPECT_EQ(captions, u"order;item;[item];");
  menu.items.at(2)->items.at(0)->Click();
  EXPECT_EQ(clicked, u"itemgröße");
}

TEST(XmlSchema, FindsTheDeclarationAtAPlace) {
  TQXXMLSchmema schema;
  schema.LoadFromString(kOrderSchema);
  const auto document = LoadBytes("<order>\n<item></item><other></other></order>", u"XMLTAGS");
  const TParagraph* par = document->Body()->FirstPar()->Next();
  std::u16string names;
  // Each of the five tags takes one position in the paragraph. Inside item the answer is item,
  // between the elements it is order, and inside the undeclared other, as well as after the end of
  // order, there is none.
  for (int pos = 0; pos <= par->CharCount(); ++pos) {
    const TQXXMLSchemaTag* tag = schema.LocateContext(par, pos);
    names += (tag ? tag->NameParam() : u"-") + u' ';
  }
  EXPECT_EQ(names, u"order item order - order - ");
}

}  // namespace
}  // namespace vexa
