// Lists keep their numbers as text too, for readers that cannot count: {\listtext 1.\tab}. Many programs
// leave it out. A file may come from several of them, so each list is asked for itself.
#pragma once

#include <string_view>
#include <unordered_set>

namespace vexa::rtf {

class NumberTexts {
 public:
  NumberTexts() = default;
  explicit NumberTexts(std::string_view file);

  bool Any() const { return any_; }
  bool Has(int list) const { return lists_.contains(list); }  // the number behind \ls
  // Whether the text that begins at a place of the file is blank, as all those of its list are.
  bool IsBlankAt(size_t position) const {
    return blanks_.contains(position) || (position > 0 && blanks_.contains(position - 1));
  }

 private:
  bool any_ = false;
  std::unordered_set<int> lists_;
  std::unordered_set<size_t> blanks_;  // where the first word of such a text ends; a blank may follow
};

// Whether the text is a report template that repeats some of its paragraphs, from "<<#Orders>>" on. Numbers
// that were text would be the same for each record.
bool HasReportGroups(std::string_view file);

}  // namespace vexa::rtf
