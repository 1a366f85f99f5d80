/*
 * Checks single nodes of a parsed XML tree: how they are found, moved, changed, merged and turned
 * into numbers, lists or RDF structures. Each test loads a small document through the fixture,
 * works on the first top element and compares either the returned node pointers or the text the
 * node writes. The tree owns the nodes, so the raw pointers serve only as long as their node stays
 * in it. Later expectations in a test build on the changes made before them, so the order of
 * statements matters.
 */
#include <gtest/gtest.h>

#include <limits>

#include "formats/xml/xml_tree.h"

namespace vexa {
namespace {

struct XmlNode : testing::Test {
  // Returns the first top element, which the tree keeps owning. The document must hold at least
  // one element, because front() needs a filled list. Empty attributes are kept, so that e="" can
  // be told from a missing e.
  TQXXMLOneLevel* Load(std::string_view document) {
    tree.SetLoadEmptyParams(true);
    tree.LoadFromString(document);
    return tree.Tree()->SubElements().front().get();
  }
  TQXCustomXMLTree tree;
};

TEST_F(XmlNode, FindsByNameAndPath) {
  TQXXMLOneLevel* a = Load("<a><ns:X/><ITEM k=\"1\"/><b><item k=\"2\"><c/></item></b></a>");
  EXPECT_TRUE(a->Find("Item"));
  EXPECT_TRUE(a->Find("NS", "x"));
  // Find looks at direct children only: the item with k="2" lies inside b, so it takes the
  // recursive searches below to reach it.
  EXPECT_FALSE(a->Find("item", "k", "2"));
  // The argument has to be in lower case already. The element is written ITEM, yet "item" matches
  // and "ITEM" does not.
  EXPECT_TRUE(a->GetSubElement(1)->NameEqual("item"));
  EXPECT_FALSE(a->GetSubElement(1)->NameEqual("ITEM"));
  EXPECT_EQ(a->GetSubElement(0)->NameSpace(), "ns");
  EXPECT_EQ(a->FindPath(""), a);
  // Leading, doubled and trailing slashes are skipped. Path() then names the ancestors only, so c
  // itself is not part of it.
  TQXXMLOneLevel* c = a->FindPath("/b//item/c/");
  ASSERT_TRUE(c);
  EXPECT_EQ(c->Path(), "/a/b/item/");
  EXPECT_TRUE(c->InsideName("b"));
  EXPECT_EQ(a->FindRecursive("item"), a->GetSubElement(1));
  EXPECT_EQ(a->FindParamRecursive("item", "K", "2"), c->Parent());
  EXPECT_EQ(c->FindParamInherited("item", "k", "1"), a->GetSubElement(1));
  std::vector<TQXXMLOneLevel*> hits;
  // Returns the first match and also collects every one: k="1" and k="2" both match "K=", which
  // gives two hits.
  EXPECT_EQ(a->FindText(u"K=", false, true, &hits), a->GetSubElement(1));
  EXPECT_EQ(hits.size(), 2u);
  EXPECT_THROW(a->GetSubElement(3), Error);
}

TEST_F(XmlNode, Moves) {
  TQXXMLOneLevel* a = Load("<a><b/><c/><d/></a>");
  // The order goes from b, c, d to c, b, d. The second call fails because c is already first, and
  // moving b forward gives c, d, b.
  EXPECT_TRUE(a->Find("c")->SwapWithPrev());
  EXPECT_FALSE(a->Find("c")->SwapWithPrev());
  EXPECT_TRUE(a->Find("b")->SwapWithNext());
  EXPECT_EQ(a->CommaText(), "c, d, b");
  // SetPath creates the missing e and f at the end of a and moves d below them.
  a->Find("d")->SetPath("a/e/f");
  a->Find("c")->SetParent(a->Find("b"));
  EXPECT_EQ(a->AsString(), "<a><b><c/></b>\r\n<e><f><d/></f>\r\n</e>\r\n</a>\r\n");
  // A node can't move below its own descendant, as that would cut the whole branch off from the
  // tree.
  EXPECT_THROW(a->SetParent(a->Find("b")), Error);
  // The copy of g lands at the end of the children, not beside the original, so renaming it gives
  // g, b, e, h.
  a->InsertTagAsFirst("g")->Duplicate()->SetName("h");
  EXPECT_EQ(a->ColonText(), "\"g\";\"b\";\"e\";\"h\"");
  a->Find("b")->Free();
  EXPECT_EQ(a->CommaText(), "g, e, h");

  TQXCustomXMLTree other;
  // Add takes over the detached branch, and nodes deep inside it report the new owner too.
  other.Tree()->Add(a->Detach());
  EXPECT_EQ(other.Find("a/e/f/d")->OwnerTree(), &other);
}

TEST_F(XmlNode, ReadsNumbersFromTheStartOfAValue) {
  // Reading stops at the first character that doesn't fit, so "12px" gives 12, while "px12" gives
  // 0 and not the default. A dollar sign starts a hexadecimal number: "$FF" is 255, and "$XY" has
  // no digits and falls back to 5. 99999999999 is too large for an int and gives the default
  // there, but is read in full as a double.
  const struct {
    const char* value;
    int whole;
    double real;
  } cases[] = {{"12px", 12, 12}, {"px12", 0, 0},     {"$FF", 255, 255}, {"$XY", 5, 5},
               {"-1", -1, -1},   {"-2.5", -2, -2.5}, {"2.5cm", 2, 2.5}, {"99999999999", 5, 99999999999.0}};
  TQXXMLOneLevel* a = Load("<a/>");
  EXPECT_EQ(a->ParamValueDef("v", 5), 5);
  for (const auto& c : cases) {
    a->SetParamValue("V", c.value);
    EXPECT_EQ(a->ParamValueDef("v", 5), c.whole) << c.value;
    EXPECT_EQ(a->ParamValueDef("v", 5.0), c.real) << c.value;
  }
}

TEST_F(XmlNode, ChangesAttributes) {
  TQXXMLOneLevel* a = Load("<a x=\"1\" e=\"\" f=\"&quot;A&quot;\"><b/></a>");
  auto lines = [&] { return a->ParamsAsXMLValue(""); };
  EXPECT_EQ(a->GetParamValue("F"), "\"A\"");
  // A missing attribute equals the empty string in ParamvalueIs.
  EXPECT_TRUE(a->ParamvalueIs("none", "") && a->ParamvalueIs("x", "1") && !a->ParamvalueIs("x", ""));
  EXPECT_TRUE(a->ParamvalueUndefinedOr("e", "7") && !a->ParamvalueUndefinedOr("x", "7"));
  // An attribute that is present but empty wins over the default, unlike in ParamvalueUndefinedOr,
  // which treats it as undefined.
  EXPECT_EQ(a->ParamValueDef("e", "d"), "");
  EXPECT_EQ(a->Find("b")->GetInheritedParamValue("x"), "1");
  a->ParamDelete("f");
  // With false an existing value stays, so x is still 1.
  a->AddParam("x", "2", false);
  a->AddParamF("n", 0.1, true);
  // The empty e is not "on", so it becomes "on"'s counterpart only by the rule seen here: the
  // first toggle gives "off", the next "on". The attribute also takes the spelling of the last
  // call, E and then e.
  a->ParamvalueToggle("E", "on", "off");
  EXPECT_EQ(lines(), " x=\"1\" E=\"off\" n=\"0.1\"");
  a->ParamvalueToggle("e", "on", "off");
  // A value equal to the default removes the attribute, so n is gone from the next result.
  a->AddParamDef("n", "0", "0");
  // AppendParam doesn't look for an existing x and makes a second one; ParamDelete("X") below
  // removes both.
  a->AppendParam("x", 3);
  EXPECT_EQ(a->ParamsAsXMLValue("Y,E"), " x=\"1\" x=\"3\"");
  a->ParamDelete("X");
  const std::string more[] = {"E=1", "y=2", "word"};
  // E=1 can't replace the existing value because of the false, y=2 is new, and "word" has no
  // equals sign and adds nothing.
  a->AddParams(more, false);
  EXPECT_EQ(lines(), " e=\"on\" y=\"2\"");

  TQXXMLOneLevel* b = a->Find("b");
  b->ReadParams(*a, true, "*", {});
  a->SetParamValue("y", "3");
  const std::string except[] = {"E"};
  // The first call copied e="on" and y="2". This one compares: y is now 3 in a, so b gets the
  // marker "*" for it, while e is left out by name.
  b->ReadParams(*a, false, "*", except);
  EXPECT_EQ(b->ParamsAsXMLValue(""), " e=\"on\" y=\"*\"");
  b->SetParamValue("e", "new");
  b->SetParamValue("z", "new");
  // The marker is not written back, so y stays 3 in a. The attribute z, which a lacks, is not
  // added either.
  b->WriteParams(*a, "*", {}, true);
  EXPECT_EQ(lines(), " e=\"new\" y=\"3\"");
}

TEST_F(XmlNode, ListsAnAttributeOfItsChildren) {
  TQXXMLOneLevel* a = Load("<a><b k=\"1\"/><c k=\"2\"/><B k=\"X\"/></a>");
  TStringList list;
  list.SetCommaText(u"x,\u00E9");
  // Only values the list lacks are added, without regard to case: "X" counts as the "x" already
  // there, so 1 is the only new entry.
  EXPECT_EQ(a->ElementsAsStringsGet(list, "b", "k"), 1);
  EXPECT_EQ(list.CommaText(), u"x,\u00E9,1");
  EXPECT_EQ(a->ElementsAsStringsSet(list, "b", "k"), 1);
  EXPECT_TRUE(a->Find("b", "k", "\u00E9"));
  a->ElementsAsStringDelete("b", "k", "x");
  EXPECT_EQ(a->Count(), 3);
}

TEST_F(XmlNode, ShowsContentAsTextAndNumbers) {
  TQXXMLOneLevel* a = Load("<a>x<v value=\"7\">8</v><w>9</w></a>");
  // The value attribute comes before the content, so v gives 7 and not 8; w has no such attribute
  // and gives its content.
  EXPECT_EQ(a->GetEValue("v", 0), 7);
  EXPECT_EQ(a->GetEValue("w", 0), 9);
  EXPECT_EQ(a->GetEValue("none", 3), 3);
  // Writes the value attribute and leaves the content alone, which is why ContentText still ends
  // in 9.
  a->SetEValue("w", 1);
  EXPECT_EQ(a->GetSValue("w"), "1");
  EXPECT_EQ(a->ContentText(), u"x89");
  // The new text goes into a child at index 0, and the x stays in the node itself. ContentW joins
  // the two.
  a->SetContentText(u"\u00C4");
  EXPECT_EQ(a->GetSubElement(0)->Content(), "\xC3\x84");
  EXPECT_EQ(a->ContentW(), u"x\u00C4");
  a->SetContentF(1234567.125);
  EXPECT_EQ(a->Content(), "1234567.125");
  // A number with a fraction gives 0 here and is not cut to its whole part.
  EXPECT_EQ(a->ContentI(), 0);
  a->SetContent("$10");
  EXPECT_EQ(a->ContentI(), 16);
}

TEST_F(XmlNode, MakesOnlyWhatIsMissing) {
  TQXXMLOneLevel* a = Load("<a><b k=\"1\"/></a>");
  EXPECT_EQ(a->AppendTagIfNeeded("B", "k", "1"), a->GetSubElement(0));
  EXPECT_EQ(a->AppendTagIfNeeded("b", "k", "2")->GetParamValue("k"), "2");
  bool added = true;
  EXPECT_EQ(a->AddTag("B", &added), a->GetSubElement(0));
  EXPECT_FALSE(added);
  // Follows the first b of the path and creates c there, so the b with k="2" stays empty.
  a->AddTagValue("b/c", 5);
  EXPECT_EQ(a->AsString(), "<a><b k=\"1\"><c>5</c>\r\n</b>\r\n<b k=\"2\"></b>\r\n</a>\r\n");
}

TEST_F(XmlNode, BuildsRdf) {
  TQXXMLOneLevel* root = tree.Tree();
  TQXXMLOneLevel* rdf = root->AddRDF();
  EXPECT_EQ(root->AddRDF(), rdf);
  EXPECT_EQ(root->RDFFind(false), rdf);
  TQXXMLOneLevel* description = rdf->AddRDFDescription("dc", "urn:dc");
  EXPECT_EQ(rdf->RDFDescriptionFind("dc", "URN:DC"), description);
  // Without its attributes the element is found only when the argument is true.
  rdf->ClearParams();
  EXPECT_FALSE(root->RDFFind(false));
  EXPECT_EQ(root->RDFFind(true), rdf);

  TQXXMLOneLevel* title = description->AppendRDFTag("dc", "title");
  const std::u16string texts[] = {u"one", u"\u03B1"};
  title->AppendRDFContainer(qxBag, texts);
  TQXRDFContainer type;
  int count;
  EXPECT_TRUE(title->RDFContainerType(type, count));
  EXPECT_EQ(type, qxBag);
  EXPECT_EQ(count, 2);
  EXPECT_EQ(title->RDFContainerRead(qxBag, 1), u"\u03B1");
  // Asking for another kind of container than the one present gives an empty text, not an error.
  EXPECT_EQ(title->RDFContainerRead(qxSeq, 0), u"");
  TQXXMLOneLevel* sizes = description->AppendRDFTag("DC", "sizes");
  // Infinity has no written form here, so its entry exists but is empty.
  const double numbers[] = {1.5, std::numeric_limits<double>::infinity()};
  EXPECT_EQ(sizes->AppendRDFContainer(qxSeq, numbers)->GetSubElement(1)->Content(), "");
  EXPECT_EQ(sizes->RDFContainerReadF(qxSeq, 0), 1.5);
  // The prefix is compared with case: title goes, DC:sizes stays.
  description->ClearNameSpace("dc");
  EXPECT_EQ(description->CommaText(), "DC:sizes");
}

TEST_F(XmlNode, ParsesAnRdfObjectOnce) {
  TQXXMLOneLevel* r = Load("<r><x:o>&lt;a&gt;1&lt;/a&gt;</x:o><x:p><b/></x:p></r>");
  // The first call turns the escaped text into child nodes. The second finds the same node and
  // must not parse again, so Count stays 1.
  TQXXMLOneLevel* object = r->RDFObjectFind("x", "O");
  ASSERT_TRUE(object);
  EXPECT_EQ(object->Find("a")->Content(), "1");
  EXPECT_EQ(r->RDFObjectFind("x", "o"), object);
  EXPECT_EQ(object->Count(), 1);
  // p already holds a real element instead of escaped text, so it can't be read as an embedded
  // object.
  EXPECT_THROW(r->RDFObjectFind("x", "p"), Error);
}

}  // namespace
}  // namespace vexa
