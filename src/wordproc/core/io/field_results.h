// The results of fields: how readers keep them, and what other programs need to show the same.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>
#include <vector>

#include "wordproc/core/basics/known_fields.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {

// Readers print the result of a field as text behind its object. This moves the text into the object, where
// the pages, the clock or a form fill the field, or where it is one word of one look. False where it is to
// stay text, which breaks into lines and may hold signs, links and fields of its own.
//
// The result ends with the last paragraph that was read. In files of ours every short text belongs to the
// object.
bool TakeResult(TQXTextObj& field, int position, const TParagraph* lastPar, bool isOurFile);

// Some files have the switches of a reference before its bookmark, where few programs look for them.
std::u16string WithBookmarkFirst(std::u16string_view field, std::u16string_view arguments);

// The instruction of a field for a file. Other programs take an argument of several words only in quotation
// marks.
std::u16string InstructionOfField(const TQXTextObj& field);

// Whether a field of this name, when it is locked, keeps the result with which the file was saved.
inline bool KeepsResultWhenLocked(std::u16string_view field) {
  const FilledBy filler = FillerOf(field);
  return filler == FilledBy::Pages || filler == FilledBy::Clock;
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

// Whether the field is a box that readers of the PDF type into. All that it shows is its value, however long,
// and its IParam is its width.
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

// The list of such a field. What the field shows is always among the entries, since other programs show
// nothing else.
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
