#include "formats/html/html_reader.h"

#include <algorithm>

#include "formats/html/reading.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/reason.h"
#include "platform/runtime/restored.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/io/registry.h"

namespace vexa {
namespace {

constexpr std::string_view kHtmlReaderNames[] = {"HTML", "HTM"};
const TQXReaderClass kHtmlReaderClass{"TQXHTMLReader", CreateReaderOf<TQXHTMLReader>, kHtmlReaderNames,
                                      TQXHTMLReader::UseForContents};

struct StyleCode {
  std::u16string_view name;
  TOneWrtStyle style;
};
constexpr StyleCode kStyleCodes[] = {
    {u"b", afsBold}, {u"k", afsBold}, {u"i", afsItalic}, {u"u", afsUnderline}, {u"s", afsStrikeOut}};

// The parameter of the tag is the value of the code between these two texts.
struct TagCode {
  std::u16string_view name, tag, parameter = {}, before = {}, after = {};
};
constexpr TagCode kTagCodes[] = {{u"color", u"font", u"color"},
                                 {u"size", u"font", u"size", {}, u"pt"},
                                 {u"align", u"div", u"align"},
                                 {u"center", u"div", u"align"},
                                 {u"left", u"div", u"align"},
                                 {u"right", u"div", u"align"},
                                 {u"justify", u"div", u"align"},
                                 {u"list", u"ol", u"type"},
                                 {u"*", u"li"},
                                 {u"url", u"a", u"href"},
                                 {u"email", u"a", u"href", u"mailto:"}};

}  // namespace

void TQXHTMLReader::SetOptions(std::u16string_view format) {
  const QXOptionWords words(format);
  htmlOpt = {.useBBCodes = words.Has(u"-usebbcodes,"),
             .useCR = words.Has(u"-usecr,"),
             .use2CR = words.Has(u"-use2cr,"),
             .ignoreHTML = words.Has(u"-ignorehtml,"),
             .doNotSetHTMLParState = words.Has(u"-donotsethtmlparstate,"),
             .spanObjects = words.Has(u"-spanobjects,"),
             .ignoreSpan = words.Has(u"-ignorespan,"),
             .ignoreEmptySpan = words.Has(u"-ignoreemptyspan,"),
             .onlyInBodyTag = words.Has(u"-onlyinbodytag,")};
  TQXCustomTextReader::SetOptions(format);
}

TQXRTFDataBlock* TQXHTMLReader::Parse(TStream& stream) {
  TQXRTFDataBlock* loaded = TQXCustomTextReader::Parse(stream);
  if (opt.unicode && !Rest().starts_with("\xFF\xFE") && !Rest().starts_with("\xFE\xFF"))
    ReadInstead("\xFF\xFE" + std::string(Rest()));
  TakeUtf16AsUtf8();
  const Restored bytes(opt.unicode, false);
  try {
    html::Reading(*this).Run();
  } catch (const std::bad_alloc&) {
    throw;
  } catch (const std::exception& error) {
    readingError_ = true;
    Problems().Add(FromUtf8(ReasonOf(error)));
  }
  SyncStreamPosition();
  return loaded;
}

bool TQXHTMLReader::ProcessBBCode(std::u16string_view code, std::optional<TQXCustomHTMLTag>& tag) {
  const bool closing = code.starts_with(u'/');
  const auto parts = SplitNameValue(code.substr(closing));
  const std::u16string name = FoldAscii(parts.name);
  if (const auto style = std::ranges::find(kStyleCodes, name, &StyleCode::name);
      style != std::end(kStyleCodes)) {
    closing ? Attr().ExcludeStyle(style->style) : Attr().IncludeStyle(style->style);
    return true;
  }
  const auto known = std::ranges::find(kTagCodes, name, &TagCode::name);
  if (known == std::end(kTagCodes)) return false;
  tag.emplace(known->tag, closing ? qxXMLClosingTag : qxXMLOpeningTag);
  const std::u16string_view value = known->tag == u"div" && name != u"align" ? name : parts.value;
  if (!value.empty())
    tag->AddParam(known->parameter, std::u16string(known->before).append(value).append(known->after));
  if (name == u"email") tag->AddParam(u"class", u"maillink");
  return true;
}

void StartHtmlReader() {
  QuorileGlobalEnviroment->RegisterReader({&kHtmlReaderClass});
}

}  // namespace vexa
