#include <gtest/gtest.h>

#include "support/rtf.h"

namespace vexa {
namespace {

TEST(MarkupTags, TagsBecomeObjects) {
  EXPECT_EQ(PrintBody(*LoadBytes("<p>a&#8364;&amp;&no; < b</p><br><hr></hr>\xC3\xA4", u"HTMLTAGS-utf8,")),
            "<p>a€&<ENTITY/> < b</p>|<br/><hr/><hr/>ä");
  EXPECT_EQ(PrintBody(*LoadBytes("&rarr;", u"HTMLTAGS")), "→");
  EXPECT_TRUE(LoadBytes("<img src=a.png>", u"HTMLTAGS")->AsANSIString(u"HTMLTAGS").ends_with("src=a.png />"));
}

TEST(MarkupTags, TheDeclarationNamesTheCodePage) {
  auto document = LoadBytes("<?xml version='1.0' encoding='UTF-8'?>\n\xC4\x8D", u"XMLTAGS");
  const std::string saved = document->AsANSIString(u"XMLTAGS-codepage1250,");
  EXPECT_EQ(saved, "<?xml version=\"1.0\" encoding=\"windows-1250\"?>\r\n\xE8");
  EXPECT_EQ(PrintBody(*LoadBytes(saved, u"XMLTAGS")), "<xml/>|č");
}

TEST(MarkupTags, ScriptsAndStyleSheetsStayAsTheyAre) {
  const std::string page = "<style>p > a{}</style><script>if(a<b&&c)x('</p>');\r\n</script>&amp;";
  EXPECT_TRUE(LoadBytes(page, u"HTMLTAGS")->AsANSIString(u"HTMLTAGS").ends_with("\r\n" + page));
}

TEST(MarkupTags, AFileComesBackAsItWas) {
  const std::string xml =
      "<?xml version=\"1.0\" encoding=\"windows-1252\"?>\r\n<!DOCTYPE a><?pi x?><!-- c -->\r\n"
      "<n:A camelCase='1' b=\"&lt;\">\xE4&lt;&#1046;&own;AT&amp;T;<![CDATA[<]]><e x=\"1\"/><p>a</p>\r\n"
      "b<footnote>note</footnote><symbol name=\"65 \\f &quot;S&quot;\"/></n:A>";
  EXPECT_EQ(LoadBytes(xml, u"XMLTAGS")->AsANSIString(u"xsd"), xml);
}

}  // namespace
}  // namespace vexa
