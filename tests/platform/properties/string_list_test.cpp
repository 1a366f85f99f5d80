/*
 * Checks a string list through its text forms: separated and quoted text, lines, files, and
 * name=value pairs. Most tests compare Joined, which renders the whole list in one string, after
 * each change. The later ones cover sorting, where the list picks the position of a line itself,
 * and the objects and change events that accompany lines.
 */
#include "platform/properties/string_list.h"

#include <gtest/gtest.h>

#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "support/pdf_readers.h"

namespace vexa {
namespace {

// The brackets tell an empty list, "", from one empty line, "[]".
std::string Joined(const TStringList& list) {
  std::string text;
  for (int i = 0; i < list.Count(); ++i) text.append("[").append(ToUtf8(list.Line(i))).append("]");
  return text;
}

TEST(StringList, CommaText) {
  struct Case {
    const char16_t* text;
    const char* lines;
    const char16_t* written;
  };
  // The third text is what is written back, which may differ from the input: spaces that separate
  // become commas, and a quote that was never closed is closed.
  const Case cases[] = {
      {u"", "", u""},
      {u"\"\"", "[]", u"\"\""},
      {u"a,b", "[a][b]", u"a,b"},
      {u" a  b , c", "[a][b][c]", u"a,b,c"},
      {u"a,,b,", "[a][][b][]", u"a,,b,"},
      {u"\"Times New Roman\",\"say \"\"x\"\"\"", "[Times New Roman][say \"x\"]",
       u"\"Times New Roman\",\"say \"\"x\"\"\""},
      {u"\"a,b\" c", "[a,b][c]", u"\"a,b\",c"},
      {u"\"never closed", "[never closed]", u"\"never closed\""},
  };
  TStringList list;
  for (const Case& c : cases) {
    list.SetCommaText(c.text);
    EXPECT_EQ(Joined(list), c.lines);
    EXPECT_EQ(list.CommaText(), c.written) << c.lines;
  }
  // With another separator the comma is an ordinary character and needs no quotes.
  list.SetDelimitedText(u"a,b;c", u';');
  EXPECT_EQ(Joined(list), "[a,b][c]");
  EXPECT_EQ(list.DelimitedText(u';'), u"a,b;c");
}

TEST(StringList, LinesOfAText) {
  TStringList list;
  list.SetText(u"a\r\nb\rc\n\nd");
  EXPECT_EQ(Joined(list), "[a][b][c][][d]");
  EXPECT_EQ(list.Text(), u"a\r\nb\r\nc\r\n\r\nd\r\n");
  // The new text comes from the list being replaced, so it must be read before the old lines go.
  list.SetText(list.Line(0));
  EXPECT_EQ(Joined(list), "[a]");
}

TEST(StringList, Files) {
  test::TestFolder folder;
  std::string path = folder.Path("lines.txt");
  TStringList list;
  for (const char* bytes : {"\xEF\xBB\xBF\xC3\xA9", "\xE9\r\n", "\xFF\xFE\xE9\0", "\xFE\xFF\0\xE9"}) {
    // Two of the texts contain zero bytes, so the lengths are given. They are é in UTF-8 with a
    // mark, in an 8-bit code page, and in UTF-16 of both byte orders.
    test::WriteFile(path, std::string_view(bytes, bytes[1] == '\xBB' ? 5 : bytes[0] == '\xE9' ? 3 : 4));
    list.LoadFromFile(FromUtf8(path));
    EXPECT_EQ(Joined(list), "[é]");
  }
}

TEST(StringList, NamesAndValues) {
  TStringList list;
  list.SetText(u"Size=12\nformula=a=b\nplain\n=empty name");
  EXPECT_EQ(list.Value(u"SIZE"), u"12");
  EXPECT_EQ(list.Value(u"formula"), u"a=b");
  EXPECT_EQ(list.Value(u"Siz"), u"");
  EXPECT_EQ(list.Name(2), u"");
  EXPECT_EQ(list.ValueAt(2), u"");
  EXPECT_EQ(list.IndexOfName(u""), 3);

  list.SetValue(u"size", u"14");
  list.SetValue(u"New", u"1");
  // An empty value removes the line.
  list.SetValue(u"formula", u"");
  EXPECT_EQ(Joined(list), "[size=14][plain][=empty name][New=1]");

  list.SetSorted(true);
  list.SetValue(u"new", u"2");
  list.SetValue(u"newer", u"3");
  EXPECT_EQ(list.Value(u"New"), u"2");
  EXPECT_EQ(list.IndexOfName(u"ne"), -1);
  EXPECT_EQ(Joined(list), "[=empty name][new=2][newer=3][plain][size=14]");
}

TEST(StringList, Sorted) {
  TStringList list;
  list.SetCommaText(u"b,_,C,a,B");
  list.SetSorted(true);
  EXPECT_EQ(Joined(list), "[_][a][b][B][C]");
  EXPECT_EQ(list.IndexOf(u"c"), 4);
  EXPECT_EQ(list.IndexOf(u"d"), -1);

  // Returns the place of the equal line already there.
  EXPECT_EQ(list.Add(u"A"), 1);  // ignored
  EXPECT_EQ(list.Count(), 5);
  EXPECT_THROW(list.Insert(0, u"z"), Error);
  EXPECT_THROW(list.SetLine(0, u"z"), Error);

  // Sorts again by character code: capitals, underscore, small letters.
  list.SetCaseSensitive(true);
  EXPECT_EQ(Joined(list), "[B][C][_][a][b]");
  EXPECT_EQ(list.IndexOf(u"c"), -1);
}

TEST(StringList, LargeListsStaySorted) {
  constexpr int kCount = 20000;
  TStringList source, list;
  // 7919 shares no factor with 20000, so each number occurs once, out of order.
  for (int i = 0; i < kCount; ++i) source.Add(IntToStr16(i * 7919 % kCount));
  list.SetSorted(true);
  list.Append(source);
  // All duplicates, so the count must not change.
  list.Append(source);
  ASSERT_EQ(list.Count(), kCount);
  for (int i = 0; i < kCount; ++i) {
    int index = list.IndexOf(IntToStr16(i));
    ASSERT_GE(index, 0);
    ASSERT_EQ(list.Line(index), IntToStr16(i));
  }
}

TEST(StringList, ObjectsAndEvents) {
  TObject first, second;
  TStringList list;
  int changes = 0;
  list.OnChange = [&changes](TStringList&) { ++changes; };
  list.Add(u"b", &first);
  list.Add(u"a", &second);
  EXPECT_EQ(changes, 2);
  list.BeginUpdate();
  list.Sort();
  list.Add(u"c");
  list.EndUpdate();
  // The sort and the addition count as one change.
  EXPECT_EQ(changes, 3);
  EXPECT_EQ(list.Object(0), &second);

  TStringList copy;
  copy.Assign(&list);
  EXPECT_EQ(copy.Object(1), &first);
}

}  // namespace
}  // namespace vexa
