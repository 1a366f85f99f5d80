/*
 * Fills a TQXStringBuilder through its append calls and reads it back as plain text, as name:value
 * attributes, as words and as text with variables replaced. The builder is buffer and reader in
 * one: InitCSS starts the attribute reading, NextCSSType steps to the next attribute and leaves
 * its result in the F... fields, and the word calls eat the text from the front. So the order of
 * calls decides what a later call sees, and Clear starts a fresh text in the same builder.
 */
#include "wordproc/core/basics/string_builder.h"

#include <gtest/gtest.h>

#include "platform/runtime/error.h"

namespace vexa {
namespace {

using namespace std::string_view_literals;

// The text goes through Append, which drops zero characters, so a text with zeros would not arrive
// unchanged.
TQXStringBuilder Build(std::u16string_view text) {
  TQXStringBuilder builder;
  builder.Append(text);
  return builder;
}

// Append and AppendChar drop code 0, while AppendByte and AppendNoSingleQuotes keep it. That is
// why "a\0b\0" and "\0c" give "abc", but the later zero byte is still there in both the wide and
// the byte string.
TEST(StringBuilder, Code0) {
  TQXStringBuilder builder;
  builder.Append(u"a\0b\0"sv);
  builder.Append("\0c"sv);
  builder.AppendChar(0);
  EXPECT_EQ(builder.GetString(), u"abc");
  builder.AppendByte(0);
  builder.AppendByte(0xE9);
  EXPECT_EQ(builder.GetString(), u"abc\0\u00E9"sv);
  EXPECT_EQ(builder.GetStringA(), "abc\0\xE9"sv);
  // A count beyond the end is cut: from index 1 of five characters four are left. A negative start
  // is not moved to 0 but gives an empty text.
  EXPECT_EQ(builder.Copy(1, 100), "bc\0\xE9"sv);
  EXPECT_EQ(builder.CopyW(-1, 2), u"");

  // The number text of a first level comes back from attribute text.
  builder.Clear();
  builder.Append("NT:'");
  // The single quote is dropped because it would end the '...' value early. The zero, the code 1
  // and the bracket pass through and must be read back unchanged.
  builder.AppendNoSingleQuotes(u"\0'.\x1)"sv);
  builder.Append("';");
  builder.InitCSS();
  EXPECT_EQ(builder.NextCSSType(), QXCSSString);
  EXPECT_EQ(builder.FStdString, u"\0.\x1)"sv);
}

TEST(StringBuilder, Appends) {
  TQXStringBuilder builder(0, 1252);
  EXPECT_FALSE(builder.FModified);
  // The separator is put in front of an item only if text is there already, so "x" gets none and y
  // gets ", ". The flag puts double quotes around the item.
  builder.AppendDelimited(u"x", true, ", ");
  builder.AppendDelimited(u"y", false, ", ");
  builder.AppendInt(-12);
  builder.AppendHexEncoded("");
  // Four hex digits make one character, here U+20AC. An empty string adds nothing, and digits that
  // are not hex throw.
  builder.AppendHexEncoded("20AC");
  EXPECT_EQ(builder.GetString(), u"\"x\", y-12\u20AC");
  EXPECT_TRUE(builder.FModified);
  EXPECT_THROW(builder.AppendHexEncoded("zz"), ConvertError);

  // Clear without an argument keeps the code page, while Clear(65001) further down changes it to
  // UTF-8.
  builder.Clear();
  EXPECT_EQ(builder.FCodePage, 1252);
  builder.AppendHTMLSAVE(u"<b> & c");
  // The two calls drop different quotes: AppendNoQuotes the double one, leaving q', and
  // AppendNoSingleQuotes the single one, leaving "q.
  builder.AppendNoQuotes(u"\"q'");
  builder.AppendNoSingleQuotes(u"\"q'");
  builder.AppendCSSValue("IL", 720);
  EXPECT_EQ(builder.GetString(), u"&lt;b&gt; &amp; cq'\"qIL:720;");
  // The search ignores case: "Il:7" is found in "IL:720;".
  EXPECT_TRUE(builder.HasText("Il:7"));
  EXPECT_FALSE(builder.HasText("IR"));

  TMemoryStream stream("\xC3\xA9\0x"sv);
  // The stream stands at its end, yet its whole content must arrive, so AppendStream may not
  // depend on the position. The bytes C3 A9 become one character and the zero is dropped.
  stream.Seek(0, SeekOrigin::End);
  builder.Clear(65001);
  builder.AppendStream(stream);
  EXPECT_EQ(builder.GetString(), u"\u00E9x");
  TMemoryStream ansi, units;
  builder.SaveToStream(ansi, 1252);
  EXPECT_EQ(ansi.Bytes(), "\xE9x");
  // Write puts out 16-bit units with the low byte first, so two characters make four bytes,
  // whereas code page 1252 needs one byte for each.
  EXPECT_TRUE(builder.Write(units));
  EXPECT_EQ(units.Bytes(), "\xE9\0x\0"sv);
}

TEST(StringBuilder, TextsBetweenBracketsComeBack) {
  for (std::u16string_view text :
       {u"[[", u"]]", u"]", u"[", u"a[[b]]c", u"[[[]]]", u"", u" [ [  a] ] ", u" a "}) {
    TQXStringBuilder builder;
    builder.Append("NTB:[[");
    // AppendNoBracket puts spaces around brackets so that none touches another or the enclosing [[
    // and ]]; the reader takes them out again. Spaces that were in the text before, as in " [ [
    // a] ] ", must survive this.
    builder.AppendNoBracket(text);
    builder.Append("]];AL:1;");
    builder.InitCSS();
    EXPECT_EQ(builder.NextCSSType(), QXCSSString);
    EXPECT_EQ(builder.FStdString, text);
    // Reading AL next proves that the string ended at its own ]] and not earlier or later.
    EXPECT_EQ(builder.NextCSSType(), qxcssValue);
    EXPECT_EQ(builder.FCSSName, "AL");
  }
  TQXStringBuilder builder;
  builder.AppendNoBracket(u"[[a]");
  EXPECT_EQ(builder.GetString(), u" [ [a] ");
}

TEST(StringBuilder, AttributeText) {
  TQXStringBuilder text = Build(
      u"IL:720; cC : red;;IF:-5;bad:12 ;F:\"Times; New\";G:'a:b';C:$0000FF;N:[[x[[y]]z]];E:[[a]]];\n"
      u"U:\"\u0160\";last:3");
  struct Case {
    std::string_view name;
    TQXStringBuilderCSSElement kind;
    std::u16string_view string;
    int64_t value;
  };
  ASSERT_TRUE(text.InitCSS());
  // Leading blanks and empty entries are skipped, but the blank after the name in "cC " stays. "12
  // " is no clean number and gives 0. Quotes hide ; and :, inner [[ ]] pairs are counted, and of
  // three closing brackets the last two end the string, so [[a]]] gives a]. Red is the lowest byte
  // of a colour, so red and $0000FF are equal.
  for (const Case& c : std::initializer_list<Case>{
           {"IL", qxcssValue, u"", 720},
           {"cC ", qxcssColor, u"", 0x0000FF},
           {"IF", qxcssValue, u"", -5},
           {"bad", qxcssValue, u"", 0},
           {"F", QXCSSString, u"Times; New", 0},
           {"G", QXCSSString, u"a:b", 0},
           {"C", qxcssColor, u"", 0x0000FF},
           {"N", QXCSSString, u"x[[y]]z", 0},
           {"E", QXCSSString, u"a]", 0},
           {"U", QXCSSString, u"\u0160", 0},
           {"last", qxcssValue, u"", 3},
           {"", qxcssNone, u"", 0},
       }) {
    EXPECT_EQ(text.NextCSSType(), c.kind) << c.name;
    EXPECT_EQ(text.FCSSName, c.name);
    EXPECT_EQ(text.FStdString, c.string);
    // The value must be 0 for strings and at the end, so a number read earlier, such as -5, may
    // not linger.
    EXPECT_EQ(c.kind == qxcssColor ? int64_t{text.FCSSColor} : text.FCSSValue, c.value) << c.name;
  }
  for (std::u16string_view broken : {u"", u"name", u"name:", u"name: "}) {
    TQXStringBuilder builder = Build(broken);
    builder.InitCSS();
    EXPECT_EQ(builder.NextCSSType(), qxcssNone);
  }
  // Levels without end are no danger.
  TQXStringBuilder deep;
  deep.Append("a:");
  // This makes 1,000,000 brackets. The first two open the string and the rest is its content up to
  // the end of the text, hence 999998. A reader that called itself for each level could run out of
  // stack here.
  for (int i = 0; i < 500000; ++i) deep.Append("[[");
  deep.InitCSS();
  EXPECT_EQ(deep.NextCSSType(), QXCSSString);
  EXPECT_EQ(deep.FCSSString.size(), 999998u);
  EXPECT_EQ(deep.NextCSSType(), qxcssNone);
}

TEST(StringBuilder, Words) {
  TQXStringBuilder text = Build(u"  HYPERLINK \"a b\" \"\"c d\"\" rest of it ");
  EXPECT_EQ(text.GetFirstWord(), u"HYPERLINK");
  // A word may stand in single or doubled double quotes, and the next call goes on behind it.
  // GetRest gives what is left with its trailing blank and empties the builder.
  EXPECT_EQ(text.GetNext(), u"a b");
  EXPECT_EQ(text.GetSecondParam(), u"c d");
  EXPECT_EQ(text.GetSecondParam(), u"rest");
  EXPECT_EQ(text.GetRest(), u"of it ");
  EXPECT_EQ(text.GetRest(), u"");
  EXPECT_EQ(text.GetNext(), u"");

  // Inside a quoted word \" stands for a quote. In "C:\" b the same two characters end the word
  // and the backslash stays, as a folder path needs it.
  EXPECT_EQ(Build(uR"("say \"a\"" b)").GetNext(), uR"(say "a")");
  EXPECT_EQ(Build(uR"("C:\\" "b")").GetNext(), uR"(C:\\)");
  EXPECT_EQ(Build(uR"("C:\" b)").GetNext(), uR"(C:\)");
  TQXStringBuilder open = Build(u"\"no end");
  EXPECT_EQ(open.GetNext(), u"no end");
  EXPECT_EQ(Build(u" \"\"x y\"\" ").GetStringDequoted(), u"x y");
  EXPECT_EQ(Build(u"x\"").GetStringDequoted(), u"x\"");
  EXPECT_EQ(Build(u"  -12a").GetInteger(), -12);
  // A number too large for 32 bits is held at INT32_MAX. Reading stops at the first character that
  // is no digit, and a text that starts with a letter gives no number at all.
  EXPECT_EQ(Build(u"99999999999").GetInteger(), INT32_MAX);
  EXPECT_EQ(Build(u"a12").GetInteger(), std::nullopt);
}

TEST(StringBuilder, Variables) {
  // The two arrays belong together by index: {{ is closed by }} and % by %. Lists of different
  // length throw.
  const std::u16string_view start[] = {u"{{", u"%"}, end[] = {u"}}", u"%"};
  auto resolve = [](TQXStringBuilder&, std::u16string_view name) {
    return name == u"none" ? std::u16string() : std::u16string(u"<").append(name).append(u">");
  };
  struct Case {
    std::u16string_view text, result;
  };
  // The start mark nearest to the end mark counts, so in {{x{{y}} just y is a name and the first
  // {{ stays as text. An empty value removes the variable, and a mark that is not closed, like the
  // % in "5% off", is kept.
  for (const Case& c : std::initializer_list<Case>{{u"a{{b}}c%d%", u"a<b>c<d>"},
                                                   {u"{{x{{y}}", u"{{x<y>"},
                                                   {u"{{none}}5% off", u"5% off"},
                                                   {u"{{open", u"{{open"}}) {
    TQXStringBuilder builder;
    builder.AppendWithVariables(c.text, start, end, resolve);
    EXPECT_EQ(builder.GetString(), c.result);
  }
  TQXStringBuilder builder;
  EXPECT_THROW(builder.AppendWithVariables(u"a", start, {}, resolve), Error);
  // Without a resolver the text is appended as it is, marks included.
  builder.AppendWithVariables(u"{{b}}", start, end, nullptr);
  EXPECT_EQ(builder.GetString(), u"{{b}}");
}

}  // namespace
}  // namespace vexa
