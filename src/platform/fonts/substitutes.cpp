#include "platform/fonts/substitutes.h"

#include <algorithm>
#include <iterator>

#include "platform/text/unicode.h"

namespace vexa {
namespace {

constexpr std::u16string_view kSans = u"Liberation Sans";
constexpr std::u16string_view kSerif = u"Liberation Serif";
constexpr std::u16string_view kMono = u"Liberation Mono";

constexpr Substitute kSubstitutes[] = {
    {u"Arial", {kSans, u"Arimo"}, {}},
    {u"ArialMT", {kSans, u"Arimo"}, {}},
    {u"Helvetica", {kSans, u"Arimo"}, {}},
    {u"Helv", {kSans, u"Arimo"}, {}},
    {u"Times New Roman", {kSerif, u"Tinos"}, {}},
    {u"TimesNewRoman", {kSerif, u"Tinos"}, {}},
    {u"TimesNewRomanPSMT", {kSerif, u"Tinos"}, {}},
    {u"Times", {kSerif, u"Tinos"}, {}},
    {u"Tms Rmn", {kSerif, u"Tinos"}, {}},
    {u"Courier New", {kMono, u"Cousine"}, {}},
    {u"CourierNew", {kMono, u"Cousine"}, {}},
    {u"CourierNewPSMT", {kMono, u"Cousine"}, {}},
    {u"Courier", {kMono, u"Cousine"}, {}},
    {u"Cour", {kMono, u"Cousine"}, {}},

    {u"Arial Narrow", {u"Liberation Sans Narrow"}, {kSans}},
    {u"Arial Black", {}, {kSans}, 700},
    {u"Arial Unicode MS", {}, {kSans}},
    {u"Calibri", {u"Carlito"}, {kSans}, 0, true},
    {u"Calibri Light", {}, {u"Carlito", kSans}},
    {u"Cambria", {u"Caladea"}, {kSerif}, 0, true},
    {u"Cambria Math", {}, {u"DejaVu Math TeX Gyre", u"DejaVu Serif"}},
    {u"Candara", {}, {u"Carlito", kSans}},
    {u"Corbel", {}, {u"Carlito", kSans}},
    {u"Consolas", {}, {u"Inconsolata", kMono}},
    {u"Constantia", {}, {kSerif}},
    {u"Garamond", {}, {u"EB Garamond", kSerif}},
    {u"Georgia", {u"Gelasio"}, {kSerif}},
    {u"Impact", {}, {kSans}, 700},
    {u"Lucida Console", {}, {u"DejaVu Sans Mono", kMono}},
    {u"Lucida Sans Unicode", {}, {u"DejaVu Sans", kSans}},
    {u"Microsoft Sans Serif", {}, {kSans}},
    {u"MS Sans Serif", {}, {kSans}},
    {u"MS Serif", {}, {kSerif}},
    {u"MS Shell Dlg", {}, {kSans}},
    {u"MS Shell Dlg 2", {}, {kSans}},
    {u"Segoe UI", {}, {u"Open Sans", kSans}},
    {u"Segoe UI Symbol", {}, {u"DejaVu Sans", u"OpenSymbol"}},
    {u"System", {}, {kSans}},
    {u"Tahoma", {}, {u"DejaVu Sans Condensed", kSans}},
    {u"Trebuchet MS", {}, {kSans}},
    {u"Verdana", {}, {u"DejaVu Sans", kSans}},
};

}  // namespace

const Substitute* FindSubstitute(std::u16string_view family) {
  for (const Substitute& substitute : kSubstitutes)
    if (SameText(substitute.name, family)) return &substitute;
  return nullptr;
}

const NamedScript* ScriptInFontName(std::u16string_view family) {
  constexpr static NamedScript kScripts[] = {
      {u" CE", 238}, {u" CYR", 204}, {u" Greek", 161}, {u" TUR", 162}, {u" Baltic", 186}};
  const auto found = std::ranges::find_if(kScripts, [family](const NamedScript& script) {
    const size_t length = script.ending.size();
    return family.size() > length && SameText(family.substr(family.size() - length), script.ending);
  });
  return found == std::end(kScripts) ? nullptr : found;
}

}  // namespace vexa
