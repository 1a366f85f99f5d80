#include "fuzz/markup.h"
#include "fuzz/target.h"

// The length of the input chooses the options.
FUZZ_TARGET(html, std::string_view bytes) {
  constexpr std::pair<std::u16string_view, std::u16string_view> kFormats[] = {
      {u"HTML", u"HTML"},
      {u"HTML-divtree,-spanobjects,", u"XHTML"},
      {u"HTML-usebbcodes,-usecr,-utf8,", u"HTML-writefont,-writenumbers,-dontwritestyleparam,"},
      {u"HTML-spanobjects,-waitforfragment,", u"XHTML-utf8,-dontwriteborderasstyle,"},
      {u"HTMLTAGS", u"HTMLTAGS"}};
  const auto [load, save] = kFormats[bytes.size() % std::size(kFormats)];
  LoadAndSave(bytes, load, save);
}
