#include "formats/css/css_scanner.h"

#include <gtest/gtest.h>

namespace vexa {
namespace {

struct Scan {
  std::u16string calls;  // name{definition} or the comment, one a line
  std::u16string lines;
  bool valid = false;
};

Scan ScanSheet(std::u16string_view sheet, bool addEmptyStyles = false) {
  Scan scan;
  TStringList list;
  list.Add(u"old");
  scan.valid = QXCSS::ParseCSSTable(
      sheet, &list,
      [&](std::u16string_view name, std::u16string_view definition, bool isComment) {
        scan.calls.append(name)
            .append(isComment ? u"" : u"{")
            .append(definition)
            .append(isComment ? u"\n" : u"}\n");
      },
      addEmptyStyles);
  for (int i = 0; i < list.Count(); ++i) scan.lines += list.Line(i) + u"\n";
  return scan;
}

TEST(CssScanner, Sheets) {
  struct Case {
    std::u16string_view sheet, calls;
    bool valid;
  };
  for (const Case& c : std::initializer_list<Case>{
           // Blanks are part of selectors and values.
           {u"div p,h1{margin:1px 2px}", u"div p{margin:1px 2px}\nh1{margin:1px 2px}\n", true},
           {u" p , h1 { color : red } ", u"p { color : red }\n h1 { color : red }\n", true},
           {u"a{font-family:'T } R'}b{x:\"{\"}", u"a{font-family:'T } R'}\nb{x:\"{\"}\n", true},
           {u"<!--\np{a:b}\n-->", u"p{a:b}\n", true},
           {u"<!--/* x */p{a:b}", u"/* x */\np{a:b}\n", true},
           // Comments between rules are kept, those inside are not. There "//" switches a declaration off.
           {u"/* one */ // two\np/*3*/{a:b;c:d/*}*/}", u"/* one */\n// two\np{a:b;c:d}\n", true},
           {u"p{a:b;//c:d;}q{e:f}", u"p{a:b;//c:d;}\nq{e:f}\n", true},
           {u"/* open", u"/* open\n", true},
           // Addresses are no comments.
           {u"p{background:url(http://x.y/z.png)}q{a:b}", u"p{background:url(http://x.y/z.png)}\nq{a:b}\n",
            true},
           {u"p{x:url(data:a/b;base64,//8A)}q{a:b}", u"p{x:url(data:a/b;base64,//8A)}\nq{a:b}\n", true},
           {u"p{src:http://x.y;a:b}", u"p{src:http://x.y;a:b}\n", true},
           // Repaired.
           {u"p{a:'b\n;c:d}q{e:f}", u"p{a:'b\n;c:d}\nq{e:f}\n", false},
           {u"@media print{p{a:b}}q{c:d}", u"@media print{pa:b}\nq{c:d}\n", false},
           {u"p{a:b", u"p{a:b}\n", true},
           {u"p{}q{ }", u"", true},
           {u"", u"", true},
       }) {
    const Scan scan = ScanSheet(c.sheet);
    EXPECT_EQ(scan.calls, c.calls);
    EXPECT_EQ(scan.valid, c.valid) << testing::PrintToString(c.sheet);
  }
  EXPECT_EQ(ScanSheet(u"p{ }-->", true).calls, u"p{}\n");
}

TEST(CssScanner, List) {
  EXPECT_EQ(ScanSheet(u"/*1*/p,q{a:b}//2").lines, u"*/*1*/\n#p,q=a:b\n///2\n");
  EXPECT_TRUE(QXCSS::ParseCSSTable(u"p{a:b}", nullptr, nullptr, false));
}

TEST(CssScanner, Selectors) {
  struct Case {
    std::u16string_view selector, nameSpace, element, name, id;
    bool valid;
  };
  for (const Case& c : std::initializer_list<Case>{
           {u" p.note ", u"", u"p", u"note", u"", true},
           {u"h1#top", u"", u"h1", u"", u"top", true},
           {u"x:td.a.b", u"x", u"td", u"b", u"", true},
           {u"p.x:td", u"p.x", u"td", u"", u"", false},
           {u"p.my-class", u"", u"p", u"my-class", u"", false},
           {u".", u"", u"", u"", u"", true},
           {u"", u"", u"", u"", u"", true},
       }) {
    const QXCSSSelector parts = QXCSS::ParseName(c.selector);
    EXPECT_EQ(parts.aNameSpace, c.nameSpace);
    EXPECT_EQ(parts.aClass, c.element);
    EXPECT_EQ(parts.aName, c.name);
    EXPECT_EQ(parts.aID, c.id);
    EXPECT_EQ(parts.valid, c.valid) << testing::PrintToString(c.selector);
  }
  EXPECT_EQ(QXCSS::SplitName(u"a-b-c"), std::pair(std::u16string(u"a"), std::u16string(u"b-c")));
  EXPECT_EQ(QXCSS::SplitName(u"ab"), std::pair(std::u16string(u"ab"), std::u16string()));
}

}  // namespace
}  // namespace vexa
