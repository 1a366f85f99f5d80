#include <algorithm>

#include "formats/html/charsets.h"
#include "formats/tags/markup_tags.h"
#include "formats/xml/html_symbols.h"
#include "platform/runtime/blanks.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/characters.h"
#include "wordproc/core/basics/html_entities.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/io/tag_parser.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {
namespace {

// From: <?xml version="1.0" encoding="windows-1250"?>
std::optional<int> DeclaredCodePage(std::string_view text) {
  if (!text.starts_with("<?xml")) return std::nullopt;
  return CodePageBehind("encoding", text.substr(0, text.find('>')));
}

bool IsEntityName(std::string_view name) {
  const auto begins = [](char c) {
    const char folded = c | 0x20;
    return (folded >= 'a' && folded <= 'z') || c == '_' || c == ':' || (c & 0x80) != 0;
  };
  return !name.empty() && begins(name[0]) && std::ranges::all_of(name, [&](char c) {
    return begins(c) || (c >= '0' && c <= '9') || c == '-' || c == '.';
  });
}

}  // namespace

void TQXHTMLTagReader::SetOptions(std::u16string_view format) {
  isXml_ |= StartsWithText(format, u"XMLTAGS") || StartsWithText(format, u"xsd");
  TQXCustomTextReader::SetOptions(format);
}

TQXRTFDataBlock* TQXHTMLTagReader::Parse(TStream& stream) {
  TQXRTFDataBlock* loaded = TQXCustomTextReader::Parse(stream);
  opt.unicode = false;
  opt.utf8 |= SkipUTF8BOM();
  if (const auto declared = DeclaredCodePage(Rest()); declared && !opt.utf8 && !opt.hasCodePage) {
    opt.utf8 = *declared == kUtf8CodePage;
    if (!opt.utf8) opt.codePage = *declared;
  }
  SetNowUTF8(opt.utf8);
  SelectDestination(qxIsBody);
  NewParagraph();
  while (!Rest().empty() && Rest()[0] != '\0') {
    const char c = Rest()[0];
    if (c == '\r' || c == '\n') {
      SkipBytes(Rest().starts_with("\r\n") ? 2 : 1);
      NewParagraph();
    } else {
      c == '<' ? ReadTag() : c == '&' ? ReadEntity() : ReadText();
    }
  }
  SyncStreamPosition();
  return loaded;
}

std::u16string TQXHTMLTagReader::Decoded(std::string_view bytes) const {
  return opt.utf8 ? FromUtf8(bytes) : QXMultiByteToString(opt.codePage, bytes);
}

void TQXHTMLTagReader::ReadText() {
  const std::string_view bytes = Rest().substr(0, Rest().find_first_of({"<&\r\n", 5}, 1));
  SkipBytes(bytes.size());
  std::u16string text = Decoded(bytes);
  std::erase_if(text, [](char16_t c) { return c < u' ' && c != u'\t'; });
  PrintWideString(text);
}

void TQXHTMLTagReader::ReadEntity() {
  constexpr size_t kLongestName = 32;
  const std::string_view ahead = Rest().substr(1, kLongestName);
  const size_t end = ahead.find(';');
  int code = end == ahead.npos ? -1 : QXNamedEntityLookup(ahead.substr(0, end));
  if (code < 0 && end != ahead.npos) code = HtmlSymbolOf(ahead.substr(0, end));
  if (code < '\t' && (end == ahead.npos || !IsEntityName(ahead.substr(0, end)))) return ReadText();
  SkipBytes(end + 2);
  if (code < '\t') {
    const std::u16string name = Decoded(ahead.substr(0, end));
    PrintTextObj(qxobjTextObject, kEntityFieldName, name)->SetParams(u'&' + name + u';');
    return;
  }
  PrintWideString(QXCodePointToString(code >= 0x80 && code < 0xA0 ? QXAnsiCharacter(code) : code));
}

void TQXHTMLTagReader::ReadTag() {
  SkipBytes(1);
  const std::string_view ahead = Rest();
  const TQXCustomHTMLTag tag = TQXCustomHTMLTag::ReadCreate(*this, isXml_ ? TagsOf::Xml : TagsOf::Page);
  if (tag.Typ() == qxXMLUndefined) return PrintChar(u'<');
  // From the input itself, where names have their case and values their quotes.
  std::u16string written = Decoded(ahead.substr(0, ahead.size() - Rest().size()));
  if (written.ends_with(u'>')) written.pop_back();

  const auto addCode = [&](std::u16string_view name, size_t start, std::u16string_view end) {
    if (written.ends_with(end)) written.resize(written.size() - end.size());
    PrintTextObj(qxobjCode, name, std::u16string_view(written).substr(std::min(start, written.size())));
  };
  if (written.starts_with(u"!--")) return addCode(u"!--", 3, u"--");
  if (written.starts_with(u"![CDATA[")) return addCode(u"![CDATA[", 8, u"]]");
  if (written.starts_with(u'!')) return addCode(u"!", 1, {});
  if (written.starts_with(u'?')) {
    const std::u16string name = written.substr(0, written.find_first_of(u" \t\r\n?", 1));
    return addCode(name == u"?xml" ? u"xml" : name, name.size() + 1, u"?");
  }
  if (tag.NameEqual(u"symbol")) {
    if (tag.Typ() != qxXMLClosingTag)
      PrintTextObj(qxobjTextObject, u"SYMBOL", tag.NormalizedParamString(u"name", {}, true));
  } else if (tag.NameEqual(u"footnote") && !load.bodyOnly) {
    if (tag.Typ() == qxXMLOpeningTag && footnoteDepth_++ == 0) OpenFootnote();
    if (tag.Typ() == qxXMLClosingTag && footnoteDepth_ > 0 && --footnoteDepth_ == 0) CloseFootnote();
  } else {
    AddElement(tag, written);
    if (!isXml_ && tag.Typ() == qxXMLOpeningTag && (tag.NameEqual(u"script") || tag.NameEqual(u"style")))
      ReadRawText(tag);
  }
}

void TQXHTMLTagReader::AddElement(const TQXCustomHTMLTag& tag, std::u16string_view written) {
  if (written.starts_with(u'/')) written.remove_prefix(1);
  if (tag.Typ() == qxXMLClosedTag && written.ends_with(u'/')) written.remove_suffix(1);
  const std::u16string name(written.begin(), std::ranges::find_if(written, IsBlank<char16_t>));
  const bool single =
      tag.Typ() == qxXMLClosedTag || tag.NameEqual(u"hr") || tag.NameEqual(u"br") || tag.NameEqual(u"img");
  const bool closing = tag.Typ() == qxXMLClosingTag;
  TQXTextObj* code = PrintTextObj(qxobjCode, name, Trim(written.substr(name.size())),
                                  single    ? ObjectHalf::Single
                                  : closing ? ObjectHalf::Closing
                                            : ObjectHalf::Opening);
  if (single) return;
  if (std::vector<int>& open = openTags_[tag.LowercaseName()]; !closing) {
    open.push_back(code->NewTag());
  } else if (!open.empty()) {
    code->SetTag(open.back());
    open.pop_back();
  }
  // A line end of the input itself does the same, and the two would add up with every save.
  const bool endsLine = tag.NameEqual(u"table") || (closing && (tag.NameEqual(u"tr") || tag.NameEqual(u"p")));
  if (endsLine && !Rest().starts_with('\r') && !Rest().starts_with('\n')) NewParagraph();
}

void TQXHTMLTagReader::ReadRawText(const TQXCustomHTMLTag& tag) {
  const std::string_view rest = Rest();
  const std::string endTag = "</" + ToUtf8(tag.LowercaseName());
  size_t end = rest.find('<');
  while (end != rest.npos && !StartsWithText(rest.substr(end), endTag)) end = rest.find('<', end + 1);
  const std::string_view text = rest.substr(0, end);
  SkipBytes(text.size());
  if (!text.empty()) PrintTextObj(qxobjCode, kRawTextName, Decoded(text));
}

void TQXHTMLTagReader::OpenFootnote() {
  const std::u16string name = RTFDataCollection().UniqueName(qxIsFootnote, u"FOOT_");
  PrintTextObj(qxobjFootnote, name, {});
  SetDestination(RTFDataCollection().Append(qxIsFootnote, qxraOnAllPages, name));
  NewParagraph();
}

void TQXHTMLTagReader::CloseFootnote() {
  SelectDestination(qxIsBody);
  currentParagraph_ = rtfData_->LastPar();
}

}  // namespace vexa
