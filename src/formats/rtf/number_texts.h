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

 private:
  bool any_ = false;
  std::unordered_set<int> lists_;
};

}  // namespace vexa::rtf
