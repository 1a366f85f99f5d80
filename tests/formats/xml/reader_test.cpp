/*
 * Checks the event-driven XML reader by turning its callbacks into one line of text and comparing
 * that with the expected line. Most tests are tables of documents run through Events, which makes
 * a new reader for each call, so no state passes from one case to the next. The tests that keep
 * one reader do so to look at its properties after reading: encoding, level data and style sheets.
 * Handlers and options have to be in place before SetAsString, since that call does the reading.
 */
#include <gtest/gtest.h>

#include "formats/xml/xml_interface.h"

namespace vexa {
namespace {

// What the reader says, one word an event: <a x=1> <b/> </a> 'text' [section] !comment E0@5
std::string Events(std::string_view document,
                   const std::function<void(TQXCustomXMLInterface&)>& prepare = {}) {
  TQXCustomXMLInterface xml;
  if (prepare) prepare(xml);
  std::string events;
  auto add = [&](std::string_view open, std::string_view text, std::string_view close) {
    (((events += events.empty() ? "" : " ") += open) += text) += close;
  };
  xml.OnStartTag = [&](auto&, std::string_view name, std::unique_ptr<TQXXMLParams>& params, bool isClosed) {
    std::string tag(name);
    // The pointer can be null, so it is checked before the count.
    for (int i = 0; params && i < params->Count(); ++i) tag += " " + params->Line(i);
    add("<", tag, isClosed ? "/>" : ">");
  };
  xml.OnEndTag = [&](auto&, std::string_view name) { add("</", name, ">"); };
  xml.OnText = [&](auto&, std::string_view text) { add("'", text, "'"); };
  xml.OnReadCDATA = [&](auto&, std::string_view bytes) { add("[", bytes, "]"); };
  xml.OnComment = [&](auto&, std::string_view text) { add("!", text, ""); };
  xml.OnError = [&](auto&, TQXXMLError error, int64_t position) {
    add("E", std::to_string(error) + "@" + std::to_string(position), "");
  };
  xml.SetAsString(document);
  return events;
}

struct Case {
  std::string_view document;
  const char* events;
};

TEST(XmlReader, TellsWhatADocumentHolds) {
  // Attributes with an empty or missing value are dropped by default, so y="" and z vanish in the
  // fourth case. The declaration and the DOCTYPE raise no event, even with quotes and a > inside,
  // and the line break after them comes as an empty text. The case with a null byte gives its
  // length, 11, because a plain literal would end at that byte; the reader stops there, at offset
  // 7, with E2.
  const Case cases[] = {
      {"<a x=\"1\" y='2' z = 3><b/></a>", "<a x=1 y=2 z=3> <b/> </a>"},
      {"<a b='1 \"2' c=\"3>'<\">t</a>", "<a b=1 \"2 c=3>'<> 't' </a>"},
      {"<a f=\"&quot;A&quot; + &quot;B&quot;\"/>", "<a f=\"A\" + \"B\"/>"},
      {"<a x=\"1\n2\" y=\"\" z/>", "<a x=1\n2/>"},
      {"<?xml version=\"1.0\" encoding=\"UTF-8\"?><!DOCTYPE a [<!ENTITY b \"]>\"> <!-- ' -->]>\r\n<a/>",
       "'' <a/>"},
      {"<?page-break after=\"2\"?><a/>", "<?page-break after=2/> <a/>"},
      {"<a><!-- b -> c --><![CDATA[<x>]]></a>", "<a> !b -> c [<x>] </a>"},
      {"<a>x > y < z</a>", "<a> 'x > y < z' </a>"},
      // Line breaks part words, but only words.
      {"<a>\n one\r\n\ttwo \n three\n</a>", "<a> ' one two  three' </a>"},
      {"<a>one\n<b>two</b>\nthree</a>", "<a> 'one ' <b> 'two' </b> ' three' </a>"},
      {{"<a>zero\0<b>", 11}, "<a> 'zero' E2@7 </a>"},
  };
  for (const Case& c : cases) EXPECT_EQ(Events(c.document), c.events) << c.document;
}

TEST(XmlReader, RepairsAndReports) {
  // E0 is an end tag that leaves an inner element open, E1 one that matches nothing open, and E2 a
  // document that ends too early. For an end tag the position is one past its "<": in <a><b></a>
  // the tag begins at 6, so E0@7. For E2 it is the length of the input, as in <a><b> with 6.
  // Elements still open get their end events after the error, so starts and ends stay paired.
  const Case cases[] = {
      {"<a><b></a>", "<a> <b> E0@7 </b> </a>"},
      {"<a></c></a>", "<a> E1@4 </a>"},
      {"<a><b>", "<a> <b> E2@6 </b> </a>"},
      {"<a></></$ALL$></A>", "<a> E1@4 E1@7 </a>"},
      {"<a><b x=\"1", "<a> <b x=1> E2@10 </b> </a>"},
      {"<a><!-- b -></a>", "<a> !b </a>"},
      {"<a><![CDATA[b</a>", "<a> [b</a>] E2@17 </a>"},
      {"<!DOCTYPE a \"><a/>", "<a/>"},
      {"<![if !x]><a/><![endif]>", "![if !x] <a/> ![endif]"},
  };
  for (const Case& c : cases) EXPECT_EQ(Events(c.document), c.events) << c.document;
}

TEST(XmlReader, ReplacesReferencesInTheEncodingOfTheDocument) {
  const std::string windows = "<?xml version='1.0' encoding='windows-1252'?>";
  // A reference that can't be resolved becomes one question mark: &Copy; because names depend on
  // case, then zero, half a surrogate pair and a number beyond Unicode. An ampersand that starts
  // no complete reference stays as it is. In a windows-1252 document the result is one byte of
  // that code page, so &#8364; gives \x80, and &#945;, which it lacks, gives a question mark.
  const struct {
    std::string document;
    const char* events;
  } cases[] = {
      {"&lt;&gt;&quot;&apos;&amp;&#65;&#x41;", "'<>\"'&AA'"},
      {"&eacute;&#233;&#8364;&mdash;", "'\u00E9\u00E9\u20AC\u2014'"},
      {"&ldquo;&zwnj;&Alpha;&hellip;&rdquo; &lang", "'\u201C\u200C\u0391\u2026\u201D &lang'"},
      {"&Copy;&#0;&#xD800;&#99999999;x", "'????x'"},
      {"a & b ?x=1&y=2 AT&T", "'a & b ?x=1&y=2 AT&T'"},
      {"a&#10;b", "'a\nb'"},
      {windows + "&eacute;&#233;\xE9", "'\xE9\xE9\xE9'"},
      {windows + "&#8364;&#945;&hellip;&alpha;", "'\x80?\x85?'"},
  };
  for (const auto& c : cases) EXPECT_EQ(Events(c.document), c.events) << c.document;
}

TEST(XmlReader, FindsTheEncodingOfEachDocumentAnew) {
  TQXCustomXMLInterface xml;
  // One reader takes all the documents in turn, so an encoding left over from the previous one
  // would show. Without a declaration the byte order mark decides; without that, a lone \xE9,
  // which is not valid UTF-8, leads to windows-1252.
  const struct {
    const char* document;
    const char* encoding;
    bool utf8;
  } cases[] = {
      {"<?xml version=\"1.0\" encoding=\"UTF-8\"?><a/>", "utf-8", true},
      {"<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?><a/>", "iso-8859-1", false},
      {"\xEF\xBB\xBF<a>\xC3\xA9</a>", "utf-8", true},
      {"<a>\xE9</a>", "windows-1252", false},
  };
  for (const auto& c : cases) {
    xml.SetAsString(c.document);
    EXPECT_EQ(xml.Encoding(), c.encoding) << c.document;
    EXPECT_EQ(xml.UTF8(), c.utf8) << c.document;
  }
}

TEST(XmlReader, FollowsItsOptions) {
  using Xml = TQXCustomXMLInterface;
  // In HTML mode br needs no end tag, and the first li gets no end event when the second starts.
  // An ignored tag loses its own events but not its text, and a tag listed as closed is reported
  // as such without a slash. Both lists match names without regard to case.
  const struct {
    const char* document;
    std::function<void(Xml&)> prepare;
    const char* events;
  } cases[] = {
      {"<br><ul><li>a<li>b</ul>", [](Xml& xml) { xml.SetHTMLMode(true); },
       "<br/> <ul> <li> 'a' <li> 'b' E0@19 </li> </ul>"},
      {"<a x=\"\"/>", [](Xml& xml) { xml.SetLoadEmptyParams(true); }, "<a x=/>"},
      {"<a><B>t<c></a>",
       [](Xml& xml) {
         xml.IgnoredTags().Add(u"b");
         xml.TagsToReadAsClosed().Add(u"C");
       },
       "<a> 't' <c/> </a>"},
  };
  for (const auto& c : cases) EXPECT_EQ(Events(c.document, c.prepare), c.events) << c.document;
}

TEST(XmlReader, GivesEachLevelBytesOfTheUser) {
  TQXCustomXMLInterface xml;
  xml.SetDataSize(1);
  std::string depths;
  // A new level starts with a copy of its parent's bytes. The byte is 1 in a and 2 in b; c copies
  // the 1 of a again and gets 2, and d gets 3.
  xml.OnStartTag = [&](auto&, auto, auto&, bool) { depths += static_cast<char>('0' + ++*xml.Stack()); };
  xml.SetAsString("<a><b></b><c><d></d></c></a>");
  EXPECT_EQ(depths, "1223");
  xml.PushTag("open");
  // The size can't change while a tag is open, as its level already holds data of the old size.
  EXPECT_THROW(xml.SetDataSize(2), Error);
}

TEST(XmlReader, CollectsStyleSheets) {
  TQXCustomXMLInterface xml;
  xml.SetAsString(
      "<?xml-stylesheet type=\"text/css\" href=\"a.css?b=1&amp;c=2\"?><?xml-stylesheet type=\"text/xsl\" "
      "href=\"a.xsl\"?><a/>");
  // Only the text/css sheet is collected, the text/xsl one is not. The assertion ends the test
  // before the next line could index an empty list.
  ASSERT_EQ(xml.StyleSheets().size(), 1u);
  EXPECT_EQ(xml.StyleSheets()[0].URL, "a.css?b=1&c=2");
}

}  // namespace
}  // namespace vexa
