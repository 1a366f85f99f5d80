// The attributes of one tag, as bytes of the document.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace vexa {

// A line "name=value" for each attribute, in document order. Values stand without quotes and references. A
// line without "=" has neither name nor value: it is written as it stands and never found.
class TQXXMLParams {
 public:
  int Count() const { return static_cast<int>(lines_.size()); }
  const std::string& Line(int index) const { return lines_.at(index); }
  void SetLine(int index, std::string line) { lines_.at(index) = std::move(line); }
  void SetLine(int index, std::string_view name, std::string_view value);
  std::string_view Name(int index) const;
  std::string_view Value(int index) const;

  void Add(std::string line) { lines_.push_back(std::move(line)); }
  void Add(std::string_view name, std::string_view value);
  void Delete(int index) { lines_.erase(lines_.begin() + index); }
  void Clear() { lines_.clear(); }

  int IndexOfName(std::string_view name) const;  // A to Z folded; -1 when absent

 private:
  std::vector<std::string> lines_;
};

// How the text between a tag's name and its ">" is read.
struct XmlParamRules {
  bool utf8 = false;
  bool keepEmpty = false;     // a=""
  bool keepUnvalued = false;  // a word without "=" becomes an attribute with an empty value
};
void ReadParams(std::string_view text, const XmlParamRules& rules, TQXXMLParams& params);

// The same text, with every value between double quotes; each attribute on a line of its own when asked for.
void AppendParams(std::string& out, const TQXXMLParams& params, bool lineBreaks);

}  // namespace vexa
