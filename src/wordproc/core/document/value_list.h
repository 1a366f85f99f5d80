// Lines of name=value, as settings of attributes and styles are kept. Names are compared without the case of
// A to Z.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/properties/string_list.h"

namespace vexa {

class TQXValueList : public TStringList {
 public:
  // For these two a line without "=" is a name. An empty value deletes the line.
  void AddValue(std::u16string_view name, std::u16string_view value);
  void RemoveValue(std::u16string_view name);
  std::u16string GetValue(std::u16string_view name) const;
  std::u16string GetValueStr(int index) const;
  void SetValueStr(int index, std::u16string_view value);
  std::optional<std::u16string> Matching(int index, std::u16string_view name) const;  // the value
  void Merge(const TQXValueList& source);
  bool Empty() const;

  std::u16string SemiColonText() const { return DelimitedText(u';'); }  // a=1;b=2
  void SetSemiColonText(std::u16string_view text) { SetDelimitedText(text, u';'); }
  std::u16string CSSText() const;  // a:1;b:2
  void SetCSSText(std::u16string_view text);
};

}  // namespace vexa
