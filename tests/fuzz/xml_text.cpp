#include "fuzz/markup.h"
#include "fuzz/target.h"

// The length of the input chooses the options.
FUZZ_TARGET(xml_text, std::string_view bytes) {
  constexpr std::pair<std::u16string_view, std::u16string_view> kFormats[] = {
      {u"XML", u"XML"},
      {u"XML-utf8,", u"XML-unicode,-useptag,-writelisttype,"},
      {u"XML-codepage1251,", u"XML-utf8,-notexttag,-onlybody,"}};
  const auto [load, save] = kFormats[bytes.size() % std::size(kFormats)];
  LoadAndSave(bytes, load, save);
}
