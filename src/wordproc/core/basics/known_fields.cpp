#include "wordproc/core/basics/known_fields.h"

#include <algorithm>
#include <iterator>

#include "platform/text/unicode.h"

namespace vexa {
namespace {

struct KnownField {
  std::u16string_view name;
  FilledBy filledBy = FilledBy::Others;
  Set<FieldTrait> traits = {};
};

using enum FilledBy;
using enum FieldTrait;

constexpr KnownField kFields[] = {
    {u"PAGE", Pages, {InCapitals, BuiltIn, FreeInProtection}},
    {u"NUMPAGES", Pages, {InCapitals, CountsAllPages, BuiltIn, FreeInProtection}},
    {u"SECTIONPAGES", Pages, {InCapitals, CountsAllPages, FreeInProtection}},
    {u"SECTIONPAGE", Pages},
    {u"NEXTPAGE", Pages, {InCapitals, CountsAllPages, BuiltIn, FreeInProtection}},
    {u"PRIORPAGE", Pages, {InCapitals, BuiltIn, FreeInProtection}},
    {u"PARNUM", Pages, {InCapitalsInFiles, BuiltIn}},
    {u"TEXTNR", Pages, {BuiltIn}},
    {u"PAGEREF", Pages, {InCapitalsInFiles, NamesBookmark}},
    {u"DATE", Clock, {InCapitals, BuiltIn, FreeInProtection}},
    {u"TIME", Clock, {InCapitals, BuiltIn, FreeInProtection}},

    {u"FORMCHECKBOX", Form, {InCapitals}},
    {u"FORMTEXT", Form, {InCapitalsInFiles}},
    {u"FORMDROPDOWN", Form, {InCapitalsInFiles}},
    {u"FORMEDITFIELD", Form},

    {u"MERGEFIELD", Letter, {InCapitalsInFiles}},
    {u"ADDRESSBLOCK", Letter, {InCapitalsInFiles}},
    {u"GREETINGLINE", Letter, {InCapitalsInFiles}},

    {u"REF", Others, {InCapitalsInFiles, NamesBookmark}},
    {u"NOTEREF", Others, {NamesBookmark}},
    {u"HYPERLINK", Others, {InCapitalsInFiles}},
    {u"TOC", Others, {InCapitalsInFiles}},
    {u"SYMBOL", Others, {InCapitalsInFiles, BuiltIn}},
    {u"UNICODEC", Others, {BuiltIn}},
    {u"MACROBUTTON", Others, {InCapitalsInFiles}},
    {u"GOTOBUTTON", Others, {InCapitalsInFiles}},
    {u"INCLUDEPICTURE", Others, {InCapitalsInFiles}},
    {u"ERROR", Others, {FreeInProtection}},

    {u"STYLEREF", Others, {OneArgument}},
    {u"DOCVARIABLE", Others, {OneArgument}},
    {u"DOCPROPERTY", Others, {OneArgument}},
    {u"QUOTE", Others, {OneArgument}},
    {u"FILLIN", Others, {OneArgument}},
    {u"AUTOTEXT", Others, {OneArgument}},
    {u"INCLUDETEXT", Others, {OneArgument}},
    {u"TITLE", Others, {OneArgument}},
    {u"SUBJECT", Others, {OneArgument}},
    {u"AUTHOR", Others, {OneArgument}},
    {u"KEYWORDS", Others, {OneArgument}},
    {u"COMMENTS", Others, {OneArgument}},

    {u"SAVEDATE", Others, {DateOfFile}},
    {u"PRINTDATE", Others, {DateOfFile}},
    {u"CREATEDATE", Others, {DateOfFile}},

    {u"FILENAME"},
    {u"INDEX"},
    {u"INFO"},
    {u"SECTION"},
    {u"TEMPLATE"},
    {u"USERNAME"},
};

const KnownField* Find(std::u16string_view name) {
  const auto found =
      std::ranges::find_if(kFields, [&](const KnownField& f) { return SameText(f.name, name); });
  return found != std::end(kFields) ? found : nullptr;
}

}  // namespace

FilledBy FillerOf(std::u16string_view field) {
  const KnownField* known = Find(field);
  return known ? known->filledBy : Others;
}

bool HasTrait(std::u16string_view field, FieldTrait trait) {
  const KnownField* known = Find(field);
  return known && known->traits.Has(trait);
}

bool IsKnownField(std::u16string_view name) {
  return Find(name) != nullptr;
}

std::u16string_view KnownNameOf(std::u16string_view field, Set<FieldTrait> traits) {
  const KnownField* known = Find(field);
  return known && known->traits.HasAny(traits) ? known->name : field;
}

}  // namespace vexa
