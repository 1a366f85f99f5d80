// What other programs need to show for a field what our pages show.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/textobjects/field_around_result.h"

namespace vexa {

// These are dates of a file that was saved before this one. A locked field keeps its result.
inline bool ShowsDateOfFile(std::u16string_view instruction) {
  constexpr std::u16string_view kWords[] = {u"SAVEDATE", u"PRINTDATE", u"CREATEDATE"};
  return std::ranges::any_of(kWords, [&](std::u16string_view word) { return instruction.starts_with(word); });
}

// Whether a field's result has room between words, or breaks of its own. Only what word processors fill in by
// themselves breaks there: what pages, forms or hosts fill stays in one piece.
inline bool BreaksIntoLines(std::u16string_view field, std::u16string_view result) {
  constexpr std::u16string_view kFilled[] = {u"TITLE",       u"SUBJECT", u"AUTHOR",  u"COMMENTS", u"FILENAME",
                                             u"DOCPROPERTY", u"REF",     u"NOTEREF", u"STYLEREF", u"IF"};
  if (field == u"REF" && !result.empty()) return true;  // merged letters bring longer ones
  const size_t start = result.find_first_not_of(u' '), end = result.find_last_not_of(u' ');
  const size_t blank = result.find(u' ', std::min(start, result.size()));
  const bool hasBreak = std::ranges::any_of(result, [](char16_t c) { return c < u' '; });
  return (hasBreak || (blank < end && end != result.npos)) &&
         (ShowsDateOfFile(field) || std::ranges::find(kFilled, field) != std::end(kFilled));
}

// Dates name their months and days in the language of their text.
inline void SetLanguageOfDate(TQXTextObj& field, int language) {
  TParagraph* par = field.ParentPar();
  const bool hasNames = field.NameIs(u"DATE") || field.NameIs(u"TIME");
  if (!par || language == 0 || !hasNames) return;
  const int pos = field.ParentPosInPar();
  TQXAttrCache& looks = par->RTFProps()->Attributes();
  TQXCharAttr look = looks.GetCharAttr(par->CharAttr(pos));
  look.Set(attr::TextLanguage, language);
  par->SetCharAttr(pos, WithCharAttrIndex(par->CharAttr(pos), looks.GetIndex(look)));
}

// What is typed into it on a PDF's page is its value, however long. Its IParam is its width.
inline bool IsEntryField(const TQXTextObj& field) {
  return field.ObjType() == qxobjTextObject && field.Name() == u"FORMEDITFIELD";
}

// The field of a list to choose from has the list in its extra lines.
struct DropDown {
  std::vector<std::u16string> entries;
  int chosen = 0;
};

inline void StoreDropDown(TQXTextObj& field, const std::vector<std::u16string>& entries) {
  for (const std::u16string& entry : entries) field.MakeExtra()->Add(entry);
}

// With what the field shows among the entries, since other programs show nothing else.
inline DropDown DropDownOf(const TQXTextObj& field) {
  DropDown list;
  for (int i = 0; field.Extra() && i < field.Extra()->Count(); ++i)
    list.entries.push_back(field.Extra()->Line(i));
  auto shown = std::ranges::find(list.entries, field.Params());
  if (shown == list.entries.end()) shown = list.entries.insert(shown, field.Params());
  list.chosen = static_cast<int>(shown - list.entries.begin());
  return list;
}

}  // namespace vexa
