// The names that a list of fonts offers: the document's favourites, then what is installed.
#include <set>

#include "editor/editor.h"
#include "platform/fonts/installed_fonts.h"
#include "platform/runtime/scope_exit.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {

int EditorClipboard::FontListAssign(TStringList& list, TQXFontListAssignMode modes) {
  constexpr int kMostFavourites = 10, kSeparatorLength = 6;
  list.BeginUpdate();
  const ScopeExit updated([&] { list.EndUpdate(); });
  if (modes.Has(qxfla_Clear)) list.Clear();
  int added = 0;
  const auto put = [&](std::u16string_view name) {
    if (modes.Has(qxfla_InsertAtStart))
      list.Insert(added, name);
    else
      list.Add(name);
    ++added;
  };
  const auto isUnwanted = [&](std::u16string_view name) {
    return modes.Has(qxfla_No_AT_Fonts) && name.starts_with(u'@');
  };

  TStringList names;
  if (modes.Has(qxfla_Favorites))
    RTFProps()->Attributes().GetFontFavorites(RTFData(), names, kMostFavourites);
  names.Sort();
  for (int i = 0; i < names.Count(); ++i) put(names.Line(i));
  if (added > 0 && modes.Has(qxfla_Seperator)) put(std::u16string(kSeparatorLength, u'\u00A0'));
  const int favourites = added;

  if (modes.Has(qxfla_Screen)) {
    std::set<std::u16string_view> families;
    for (const InstalledFace& face : AllInstalledFaces()) families.insert(face.family);
    for (const std::u16string_view family : families)
      if (!family.empty() && !isUnwanted(family)) put(family);
  } else {
    for (int i = list.Count(); i-- > added;)
      if (isUnwanted(list.Line(i))) list.Delete(i);
  }
  return favourites;
}

}  // namespace vexa
