// Random templates are printed twice: by the engine, and from their outline by the rules that people go by.
#include <random>

#include "reports/bands/report_fixture.h"

namespace vexa {
namespace {

struct Part {
  enum Kind { Text, Group, Header, Data, Footer } kind;
  std::string name;
  int runs = 0;                          // of a group
  bool outside = true, between = false;  // where a header or footer is printed
  bool ofOddRuns = false;                // a data band with a condition
  std::vector<Part> inside = {};         // a group's texts, bands and groups, in their order

  bool IsMarker() const { return kind != Text; }
  bool HoldsText() const { return kind == Group || kind == Data; }
};

class Author {
 public:
  explicit Author(int seed) : random_(seed) {}

  std::vector<Part> Write(int depth) {
    std::vector<Part> parts;
    for (int count = 1 + Below(5); count > 0; --count) {
      const int choice = Below(10);
      Part part{choice < 5 ? Part::Text : choice < 7 && depth < 3 ? Part::Group : Part::Text};
      if (choice >= 7 && depth > 0)
        part.kind = std::array{Part::Header, Part::Data, Part::Footer}[choice - 7];
      part.name = "tGhdf"[part.kind] + std::to_string(++names_);
      if (part.kind == Part::Group) {
        part.runs = Below(4);
        part.inside = Write(depth + 1);
      } else if (part.IsMarker() && part.kind != Part::Data) {
        part.between = Below(2);
        part.outside = Below(4) > 0;
      }
      part.ofOddRuns = part.kind == Part::Data && Below(2);
      parts.push_back(std::move(part));
    }
    return parts;
  }

 private:
  int Below(int limit) { return static_cast<int>(random_() % limit); }

  std::mt19937 random_;
  int names_ = 0;
};

std::string Template(const std::vector<Part>& parts, std::map<std::u16string, int>& runs) {
  std::string text;
  for (const Part& part : parts) {
    const std::string where = std::string(part.between ? " +between" : "") + (part.outside ? "" : " -start");
    switch (part.kind) {
      case Part::Text: text += "<<" + part.name + ".>>|"; break;
      case Part::Header: text += "<<:HEADER" + where + ">>|"; break;
      case Part::Footer: text += "<<:FOOTER" + where + ">>|"; break;
      case Part::Data: text += part.ofOddRuns ? "<<:DATA ?odd=\"yes\">>|" : "<<:DATA>>|"; break;
      case Part::Group:
        runs[FromUtf8(part.name)] = part.runs;
        text += "<<#" + part.name + ">>|" + Template(part.inside, runs) + "<<#/" + part.name + ">>|";
    }
  }
  return text;
}

class Reader {
 public:
  std::string printed;

  void PrintAll(const std::vector<Part>& parts) {
    for (const Part& part : parts) part.kind == Part::Group ? PrintGroup(part) : PrintText(part);
  }

 private:
  void PrintText(const Part& text) {
    printed += text.name + ".";
    for (size_t level = 0; level < runs_.size(); ++level)
      printed += (level ? "." : "") + std::to_string(runs_[level]);
    printed += '|';
  }

  void PrintBands(const Part& group, Part::Kind kind, bool outside, bool ofRecord = true) {
    bool open = false;
    for (const Part& part : group.inside)
      if (part.IsMarker())
        open = part.kind == kind && (outside ? part.outside : part.between) && (ofRecord || !part.between);
      else if (open)
        PrintText(part);
  }

  // Headers come before the first record and between the records, above what the group itself prints and the
  // groups inside that stand below them. Footers come between the records and after the last one. A record
  // that has only text which its conditions leave out has neither.
  void PrintGroup(const Part& group) {
    bool inText = true, hasText = false, isFirst = true;
    for (const Part& part : group.inside) {
      if (part.IsMarker()) inText = part.HoldsText();
      hasText |= !part.IsMarker() && inText;
    }
    runs_.push_back(0);
    while (++runs_.back() <= group.runs) {
      bool headed = false, belowHeader = false, isShown = false;
      const auto head = [&] {
        if (!std::exchange(headed, true)) PrintBands(group, Part::Header, std::exchange(isFirst, false));
        isShown = true;
      };
      inText = true;
      for (const Part& part : group.inside) {
        if (part.IsMarker()) inText = part.HoldsText() && (!part.ofOddRuns || runs_.back() % 2);
        belowHeader |= part.kind == Part::Header;
        if (part.kind == Part::Group) {
          if (belowHeader || !hasText) head();
          isShown = true;
          PrintGroup(part);
        }
        if (part.kind != Part::Text || !inText) continue;
        head();
        PrintText(part);
      }
      if (!hasText) head();
      PrintBands(group, Part::Footer, runs_.back() == group.runs, isShown);
    }
    runs_.pop_back();
  }

  std::vector<int> runs_;
};

TEST(RandomTemplates, PrintEachHeadingRowAndSumOnceAndInItsPlace) {
  for (int seed = 1; seed <= 400; ++seed) {
    const std::vector<Part> parts = Author(seed).Write(0);
    std::map<std::u16string, int> runs;
    const std::string text = Template(parts, runs) + "end";
    Reader reader;
    reader.PrintAll(parts);
    TestReport report(text);
    report.runs = runs;
    report.engine.InternalOnMailMergeGetText = [&](std::u16string_view name, TQXMMInsertTextContents&) {
      if (name == u"odd") report.values[u"odd"] = report.engine.Stack()->Count() % 2 ? u"yes" : u"no";
    };
    ASSERT_EQ(report.Run(), reader.printed + "end") << "seed " << seed << ": " << text;
  }
}

}  // namespace
}  // namespace vexa
