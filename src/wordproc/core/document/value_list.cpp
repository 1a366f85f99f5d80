#include "wordproc/core/document/value_list.h"

#include "platform/runtime/blanks.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/characters.h"

namespace vexa {
namespace {

// Empty for a line without "=".
std::u16string_view NameBeforeValue(std::u16string_view line) {
  return line.find(u'=') == line.npos ? std::u16string_view() : QXNameOfNameValue(line);
}

// Only the first separator is one; later ones belong to the value.
void ExchangeSeparators(TStringList& list, char16_t separator) {
  for (int i = 0; i < list.Count(); ++i) {
    std::u16string line = list.Line(i);
    if (const size_t first = line.find_first_of(separator == u':' ? u"=" : u":="); first != line.npos) {
      line[first] = separator;
      list.SetLine(i, line);
    }
  }
}

}  // namespace

void TQXValueList::AddValue(std::u16string_view name, std::u16string_view value) {
  const std::u16string line = std::u16string(name).append(u"=").append(value);
  for (int i = 0; i < Count(); ++i)
    if (SameText(QXNameOfNameValue(Line(i)), name)) return value.empty() ? Delete(i) : SetLine(i, line);
  if (!value.empty()) Add(line);
}

void TQXValueList::RemoveValue(std::u16string_view name) {
  for (int i = Count() - 1; i >= 0; --i)
    if (SameText(QXNameOfNameValue(Line(i)), name)) Delete(i);
}

std::u16string TQXValueList::GetValue(std::u16string_view name) const {
  const int index = IndexOfName(name);
  return index < 0 ? std::u16string() : GetValueStr(index);
}

std::u16string TQXValueList::GetValueStr(int index) const {
  return ValueAt(index);
}

void TQXValueList::SetValueStr(int index, std::u16string_view value) {
  SetLine(index, std::u16string(NameBeforeValue(Line(index))).append(u"=").append(value));
}

std::optional<std::u16string> TQXValueList::Matching(int index, std::u16string_view name) const {
  return SameText(NameBeforeValue(Line(index)), name) ? std::optional(GetValueStr(index)) : std::nullopt;
}

void TQXValueList::Merge(const TQXValueList& source) {
  if (&source == this) return;
  for (int i = 0; i < source.Count(); ++i) AddValue(NameBeforeValue(source.Line(i)), source.GetValueStr(i));
}

bool TQXValueList::Empty() const {
  return Count() == 0 || (Count() == 1 && Trim(Line(0)).empty());
}

std::u16string TQXValueList::CSSText() const {
  TStringList items;
  items.Append(*this);
  ExchangeSeparators(items, u':');
  return items.DelimitedText(u';');
}

void TQXValueList::SetCSSText(std::u16string_view text) {
  TStringList items;
  items.SetDelimitedText(text, u';');
  ExchangeSeparators(items, u'=');
  SetSemiColonText(items.DelimitedText(u';'));
}

}  // namespace vexa
