#include <algorithm>
#include <utility>

#include "formats/tags/markup_tags.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/characters.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {
namespace {

constexpr int kUnnamedCodePage = 1250;
constexpr std::string_view kTagFormatNames[] = {"XMLTAGS", "HTMLTAGS", "xsd"};
const TQXReaderClass kTagReaderClass{"TQXHTMLTagReader", CreateReaderOf<TQXHTMLTagReader>, kTagFormatNames};
const TQXWriterClass kTagWriterClass{"TQXHTMLTagWriter", CreateWriterOf<TQXHTMLTagWriter>, kTagFormatNames};

}  // namespace

TQXHTMLTagWriter::TQXHTMLTagWriter(TQXRTFDataCollectionBase& document) : TQXCustomTextWriter(document) {
  walk_.needEndPar = true;
}

bool TQXHTMLTagWriter::WriteHeader() {
  firstCode_ = true;
  if (opt.codePage <= 0) opt.codePage = kUnnamedCodePage;
  if (opt.utf8) opt.codePage = kUtf8CodePage;
  const std::string encoding = opt.codePage == kUtf8CodePage ? "UTF-8" : "windows-" + IntToStr(opt.codePage);
  return WriteString("<?xml version=\"1.0\" encoding=\"" + encoding + "\"?>\r\n");
}

bool TQXHTMLTagWriter::WriteChar(char16_t c) {
  if (c == u'<' || c == u'>' || c == u'&') return WriteHTMLChar(c);
  if (c < u' ' && c != u'\t' && c != u'\n') return true;
  if (c < 0x80) return WriteString(static_cast<char>(c));
  const char16_t high = std::exchange(highHalf_, IsHighSurrogate(c) ? c : u'\0');
  if (IsHighSurrogate(c)) return true;
  return WriteMarkup(QXCodePointToString(
      c < 0xA0 ? QXAnsiCharacter(c) : QXSurrogatesToCodePoint(IsLowSurrogate(c) ? high : 0, c)));
}

// As it is, but for the characters that the code page lacks.
bool TQXHTMLTagWriter::WriteMarkup(std::u16string_view text) {
  for (size_t at = 0; at < text.size();) {
    const size_t start = at;
    const char32_t c = NextCodePoint(text, at);
    bool lost = false;
    const std::string bytes = EncodeText(text.substr(start, at - start), opt.codePage, &lost);
    if (!WriteString(lost || bytes.empty() ? "&#" + IntToStr(c) + ';' : bytes)) return false;
  }
  return true;
}

bool TQXHTMLTagWriter::WriteParagraphEnd(TParagraph& par, TQXParagraphType, bool) {
  return std::exchange(dropParagraphEnd_, false) || !par.Next() || WriteString("\r\n");
}

bool TQXHTMLTagWriter::WriteObject(TQXTextObj& textObj, TParagraph& par, int) {
  if (textObj.ObjType() == qxobjCode) return WriteCode(textObj, par);
  if (textObj.ObjType() == qxobjFootnote && textObj.Source().empty()) return WriteFootnote(textObj);
  if (textObj.ObjType() != qxobjTextObject) return true;
  if (textObj.Name() == kEntityFieldName) return WriteMarkup(u'&' + textObj.Source() + u';');
  if (textObj.Name() != u"SYMBOL") return true;
  WriteString("<symbol name=\"");
  for (char16_t c : textObj.Source()) c == u'"' ? WriteString("&quot;") : WriteChar(c);
  return WriteString("\"/>");
}

bool TQXHTMLTagWriter::WriteCode(const TQXTextObj& code, const TParagraph& par) {
  const std::u16string &name = code.Name(), source = code.Source();
  if (std::exchange(firstCode_, false) && name == u"xml") {
    dropParagraphEnd_ = par.CharCount() == 1;  // the header has written the line
    return true;
  }
  if (name == kRawTextName) return WriteMarkup(source);
  if (name.starts_with(u'!'))
    return WriteMarkup(u'<' + name + source + (name == u"!--" ? u"-->" : name == u"!" ? u">" : u"]]>"));
  if (code.IsEndTag()) return WriteMarkup(u"</" + name + u'>');
  // Behind a value without quotes, the "/" would belong to it.
  const bool endsBare = !source.empty() && std::u16string_view(u"\"' ").find(source.back()) == source.npos;
  const std::u16string_view end = name.starts_with(u'?') ? u"?>"
                                  : code.IsStartTag()    ? u">"
                                  : endsBare             ? u" />"
                                                         : u"/>";
  return WriteMarkup((u'<' + name + (source.empty() ? u"" : u" ") + source).append(end));
}

bool TQXHTMLTagWriter::WriteFootnote(const TQXTextObj& mark) {
  TQXRTFDataBlock* note = FindFootnote(mark.Name());
  if (!note) return false;
  WriteString("<footnote>");
  SelectWholeBlock(*note);
  WriteParagraphs();
  RestoreSelection();
  return WriteString("</footnote>");
}

void StartMarkupTags() {
  QuorileGlobalEnviroment->RegisterReader({&kTagReaderClass});
  QuorileGlobalEnviroment->RegisterWriter({&kTagWriterClass});
}

}  // namespace vexa
