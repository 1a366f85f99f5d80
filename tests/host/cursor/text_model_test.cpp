// Random calls of a host, compared with a model of what each does to text, cursor and selection.
#include <random>

#include "support/hosts.h"

namespace vexa {
namespace {

// "|" is between two paragraphs.
struct Model {
  // A "|" takes up one place like a letter, so End() is the place after the last character.
  std::string text;
  // from == to means that nothing is selected, and then only at matters.
  int at = 0, from = 0, to = 0;

  int End() const { return static_cast<int>(text.size()); }
  int StartOfParagraph() const { return at == 0 ? 0 : static_cast<int>(text.rfind('|', at - 1) + 1); }
  // Without a later "|", find gives npos, and the minimum turns it into the end of the text: in
  // "ab|c" the answer is 2 from place 1, and 4 from place 3.
  int EndOfParagraph() const { return static_cast<int>(std::min(text.find('|', at), text.size())); }

  // Going anywhere drops the selection, and a place outside the text is brought to the nearest
  // end, so "next" at the end stays there.
  void GoTo(int position) { at = from = to = std::clamp(position, 0, End()); }
  void Replace(std::string_view by, int start, int end) {
    text.replace(start, end - start, by);
    GoTo(start + static_cast<int>(by.size()));
  }
  void Type(std::string_view typed) { from < to ? Replace(typed, from, to) : Replace(typed, at, at); }
  // Back passes the place before the cursor, delete the cursor's own, and a selection goes instead
  // of either. Back at 0 gives -1, which changes nothing. Delete at place 3 of "ab|" takes the
  // last "|" and leaves the cursor at 2.
  void DeleteFrom(int start) {
    if (from < to)
      Type("");
    else if (start >= 0 && start < End())
      Replace("", start, start + 1);
    else if (start == End() && text.ends_with('|'))
      Replace("", End() - 1, End());  // an empty last paragraph goes
  }
};

struct RandomCall {
  const char* name;
  std::function<void(TestHost&, int, int)> call;
  std::function<void(Model&, int, int)> expected;
};

const RandomCall kCalls[] = {
    {"type", [](TestHost& host, int, int) { host.Cursor().InputText(Wide("ab")); },
     [](Model& model, int, int) { model.Type("ab"); }},
    {"return", [](TestHost& host, int, int) { host.Cursor().InputText(Wide("\r")); },
     [](Model& model, int, int) { model.Type("|"); }},
    {"back", [](TestHost& host, int, int) { host.Cursor().InputText(Wide("\b")); },
     [](Model& model, int, int) { model.DeleteFrom(model.at - 1); }},
    {"delete", [](TestHost& host, int, int) { host.Cursor().Delete(1); },
     [](Model& model, int, int) { model.DeleteFrom(model.at); }},
    {"go to", [](TestHost& host, int to, int) { host.Cursor().Set_CPPosition(to); },
     [](Model& model, int to, int) { model.GoTo(to); }},
    {"end", [](TestHost& host, int, int) { host.Cursor().GotoEnd(); },
     [](Model& model, int, int) { model.GoTo(model.End()); }},
    {"next", [](TestHost& host, int, int) { Ask(host.Cursor(), &IQXTextCursor::CPMoveNext); },
     [](Model& model, int, int) { model.GoTo(model.at + 1); }},
    {"select", [](TestHost& host, int from, int to) { host.Cursor().SelectText(from, to); },
     [](Model& model, int from, int to) {
       // GoTo() has to come first, as it sets from and to as well. Selecting 5 to 2 leaves at = 2,
       // from = 2 and to = 5.
       model.GoTo(to), model.from = std::min(from, to), model.to = std::max(from, to);
     }},
    {"hide", [](TestHost& host, int, int) { host.Cursor().HideSelection(); },
     [](Model& model, int, int) { model.GoTo(model.at); }},
    {"paragraph", [](TestHost& host, int, int) { host.Cursor().InputParagraph(0, nullptr); },
     [](Model& model, int, int) { model.Replace("|", model.EndOfParagraph(), model.EndOfParagraph()); }},
    {"append", [](TestHost& host, int, int) { host.Par().AppendText(Wide("z"), 0); },
     [](Model& model, int, int) { model.text.insert(model.EndOfParagraph(), "z"); }},
};

TEST(TextModel, RandomCallsAreAsItSays) {
  for (int seed = 0; seed < 60; ++seed) {
    std::mt19937 random(seed);
    TestHost host("one");
    Model model{"one"};
    std::string calls = std::to_string(seed) + ":";
    for (int i = 0; i < 25; ++i) {
      // The same seed gives the same numbers, so a failure can be repeated from the seed that
      // calls begins with.
      const auto below = [&](size_t limit) { return static_cast<int>(random() % limit); };
      // The limit is End() + 1, as the place after the last character counts too; for an empty
      // text this also avoids a remainder by 0.
      const int first = below(model.End() + 1), second = below(model.End() + 1);
      // InputParagraph fills a text that is still empty.
      const RandomCall& made = kCalls[below(std::size(kCalls))];
      if (model.from < model.to && made.name == std::string_view("append")) continue;
      if (model.text.empty() && made.name == std::string_view("paragraph")) continue;
      calls += std::string(" ") + made.name + " " + std::to_string(first) + " " + std::to_string(second);
      made.call(host, first, second);
      made.expected(model, first, second);
      ASSERT_EQ(host.Body(), model.text) << calls;
      ASSERT_EQ(host.Editor().SelLength(), model.to - model.from) << calls;
      int32_t at = 0;
      host.Cursor().Get_CPPosition(&at);
      // Which end of a selection the cursor is at, and on which side of text that came in at its place, is
      // free.
      if (model.from == model.to && made.name != std::string_view("append")) {
        ASSERT_EQ(at, model.at) << calls;
      }
      // Where the host was free to choose, the model follows it; otherwise the next call would
      // start from two different places and be reported as a difference.
      model.at = at;
    }
  }
}

}  // namespace
}  // namespace vexa
