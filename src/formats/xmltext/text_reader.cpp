/*
 * Turns a stream of XML text into paragraphs of a document block. Parse settles the encoding
 * first, since every later step decodes by it, then loops over the input and hands each piece to
 * the reader for characters, entities or tags. Opening tags push onto a stack what becomes of text
 * directly inside them, closing tags pop it, and Print consults its top before adding anything.
 * Where text goes is held in flow_, which is swapped while a footnote is read. Faults are thrown
 * as exceptions and end up in Parse, which closes whatever is still open.
 */
#include "formats/xmltext/text_reader.h"

#include <algorithm>
#include <utility>

#include "formats/html/charsets.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/reason.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/characters.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/basics/html_entities.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

void TQXTextReaderXML::SetOptions(std::u16string_view format) {
  // Or-ed in, so a format without the word does not undo an earlier choice of UTF-16.
  opt.unicode |= QXOptionWords(format).Has(u"-unicode,");
  TQXCustomTextReader::SetOptions(format);
}

TQXRTFDataBlock* TQXTextReaderXML::Parse(TStream& stream) {
  TQXRTFDataBlock* loaded = TQXCustomTextReader::Parse(stream);
  opt.xmlExpectPrefix = true;
  ChooseEncoding();
  SelectDestination(qxIsBody);
  // Both are reset in full, so nothing open or counted in an earlier run reaches this one.
  state_ = {};
  flow_ = {.block = loaded};
  try {
    ReadAll();
  } catch (const Error& error) {
    // The error goes no further: the paragraphs read so far are kept, and the steps below bring
    // them into a complete form.
    readingError_ = true;
    Problems().Add(FromUtf8(ReasonOf(error)));
  }
  while (!state_.outerFlows.empty()) CloseFootnote();
  // The loop above has put the flow of the body back, so this closes the body's own objects and
  // containers.
  FinishFlow();
  SyncStreamPosition();
  return loaded;
}

// XML that names no encoding is UTF-8; older files hold bytes of a code page all the same.
void TQXTextReaderXML::ChooseEncoding() {
  // These two bytes are the mark of little-endian UTF-16. It is skipped so that it does not arrive
  // as text.
  if (Rest().starts_with("\xFF\xFE")) {
    SkipBytes(2);
    opt.unicode = true;
  }
  // UTF-16 without a mark shows by the zero byte after the first "<". The length is given because
  // a plain literal would end at that zero.
  opt.unicode |= Rest().starts_with(std::string_view("<\0", 2));
  if (!opt.unicode) opt.utf8 |= SkipUTF8BOM();
  // Without a stated code page the bytes decide: "é" stored as the single byte E9 before a "<" is
  // not valid UTF-8, so such a text is read by code page.
  SetNowUTF8(!opt.unicode && (opt.utf8 || (!opt.hasCodePage && IsValidUtf8(Rest()))));
}

void TQXTextReaderXML::UseCharset(std::u16string_view charset) {
  // What the options or a byte order mark have settled outweighs a name found in the text.
  if (opt.unicode || opt.utf8) return;
  const bool utf8 = StartsWithText(charset, u"utf-8") || StartsWithText(charset, u"utf8");
  const std::optional<int> page = utf8 ? kUtf8CodePage : CodePageOfCharset(ToUtf8(charset));
  // An unknown name leaves the encoding as it was.
  if (!page) return;
  SetNowUTF8(utf8);
  if (!utf8) opt.codePage = *page;
}

void TQXTextReaderXML::ReadAll() {
  // Each branch consumes its whole piece, so the next character read starts a new one. A negative
  // value is the end of the input.
  for (int c; (c = ReadChar()) >= 0;) c == '<' ? ReadTag() : c == '&' ? ReadEntity() : ReadCharacters(c);
  // XML of another kind must not pass for an empty document.
  if (state_.droppedText && !firstLoadedFirstPar_) throw EXMLError("No paragraph was found in the XML text");
  // An open body means its closing tag was never reached. Without a body, open elements are a
  // fault only as long as no paragraph has been loaded.
  if (state_.inBody || (!firstLoadedFirstPar_ && !state_.open.empty()))
    throw EXMLError("The XML text ends too early");
  // Reported last, when all paragraphs are in, so this error costs none of them.
  if (state_.droppedText) throw EXMLError("Text outside of paragraphs is left out");
}

// ---- Characters

// From units of the input, which are its bytes unless it is UTF-16.
std::u16string TQXTextReaderXML::Decoded(std::u16string_view units) const {
  // Units below 80 hex mean the same in UTF-8 and in the code pages, so plain ASCII needs no
  // conversion.
  if (opt.unicode || std::ranges::all_of(units, [](char16_t c) { return c < 0x80; }))
    return std::u16string(units);
  // Each unit holds one byte here, so narrowing loses nothing.
  const std::string bytes(units.begin(), units.end());
  return NowUTF8() ? FromUtf8(bytes) : QXMultiByteToString(opt.codePage, bytes);
}

std::u16string TQXTextReaderXML::Param(const Tag& tag, std::u16string_view name) const {
  const int index = tag.ParamIndex(name);
  if (index < 0) return {};
  if (NowUTF8() || opt.unicode) return tag.NormalizedParamString(name, {}, true);
  // The parser of tags knows no code pages.
  Tag decoded;
  // The value is decoded first and then normalized by a temporary tag, which sees only Unicode.
  decoded.AddParam(name, Decoded(tag.Params()[index].value));
  return decoded.NormalizedParamString(name, {}, true);
}

void TQXTextReaderXML::Print(std::u16string_view text) {
  // Blanks between elements neither begin a paragraph nor count as lost text.
  const bool isBlank = Trim(text).empty();
  if (!isBlank) NeedText();
  if (!InText()) {
    // Only remembered here. ReadAll turns it into an error at the end of the input.
    state_.droppedText |= !isBlank;
    return;
  }
  // Opening a container or adding a closing half may have left this pointing at another paragraph.
  currentParagraph_ = flow_.text;
  PrintWideString(text);
}

void TQXTextReaderXML::ReadCharacters(int first) {
  std::u16string units;
  // Control characters other than tabs are skipped, line breaks included: "a", a line break and
  // "b" become "ab".
  for (int c = first; c >= 0 && c != '<' && c != '&'; c = ReadChar())
    if (c >= ' ' || c == '\t') units += static_cast<char16_t>(c);
  // The "<" or "&" that ended the run goes back, since ReadAll chooses the next reader by it.
  UnreadChars(1);
  // Blanks that indent the first paragraph of a cell are no text of it.
  if (Inside(Element::Cell) && state_.lastOpened == Element::Cell && (first == '\r' || first == '\n') &&
      Trim(units).empty())
    return;
  Print(Decoded(units));
}

void TQXTextReaderXML::ReadEntity() {
  constexpr size_t kLongestName = 32;
  std::string name;
  int c;
  // The name ends at a blank, a non-ASCII unit, a delimiter or the length limit, so a lone "&"
  // cannot swallow the text behind it. "#" is accepted only as one of the first two characters.
  while ((c = ReadChar()) > ' ' && c < 0x80 && c != ';' && c != '<' && c != '&' &&
         name.size() < kLongestName && (c != '#' || name.size() <= 1))
    name += static_cast<char>(c);
  const int code = name.empty() ? -1 : QXNamedEntityLookup(name);
  // Only the ";" of a known entity is consumed. For "&foo;" the ";" goes back, "&foo" is printed
  // as it stands, and the ";" follows as ordinary text.
  if (c != ';' || code <= 0) UnreadChars(1);
  if (code <= 0)
    Print(FromUtf8('&' + name));
  else if (code >= ' ' || code == '\t' || code == '\n')
    Print(QXCodePointToString(code >= 0x80 && code < 0xA0 ? QXAnsiCharacter(code) : code));
}

// ---- Tags

void TQXTextReaderXML::ReadTag() {
  const Tag tag = Tag::ReadCreate(*this);
  Element element = xmltext::ElementOf(tag.LowercaseName());
  switch (tag.Typ()) {
    case qxXMLClosedTag: return EmptyTag(tag, element);
    case qxXMLOpeningTag:
      // An element of unknown name is an item if "<ctrl>" is the first thing in it.
      if (element == Element::Unknown && ControlFollows()) element = Element::Item;
      state_.inBody |= tag.NameEqual(u"body");
      // OpeningTag runs before the push, so TextHere still answers for the parent inside it.
      state_.open.push_back(OpeningTag(tag, element));
      // Set after OpeningTag, because OpenParagraph needs to know the tag before this one.
      state_.lastOpened = element;
      return;
    case qxXMLClosingTag:
      state_.inBody &= !tag.NameEqual(u"body");
      ClosingTag(tag, element);
      // Popped by depth and not by name, after ClosingTag has done its work.
      if (!state_.open.empty()) state_.open.pop_back();
      state_.lastOpened = Element::Unknown;
      return;
    case qxXMLParams:
      // A declaration with nothing but blanks behind it is a text cut short, not an empty
      // document.
      if (!firstLoadedFirstPar_ && tag.NameEqual(u"xml") &&
          Rest().find_first_not_of(" \t\r\n") == std::string_view::npos)
        throw EXMLError("The XML text ends too early");
      // A code page given from outside outweighs the declaration.
      if (tag.NameEqual(u"xml") && !opt.hasCodePage) UseCharset(tag.ParamString(u"encoding"));
      return;
    // Entities are not resolved in here: "&amp;" stays as five characters.
    case qxXMLCDATA: return Print(Decoded(tag.Text()));
    case qxXMLUndefined: return Print(u"<");
    default: return;
  }
}

bool TQXTextReaderXML::ControlFollows() {
  // Every character read is counted, the one that fails to match too, so that exactly these go
  // back. For a line break and "<ctrl>" that is 1 + 1 + 5 = 7.
  int taken = 1, c = ReadChar();
  for (; c > 0 && c <= ' '; ++taken) c = ReadChar();
  const bool follows = c == '<' && std::ranges::all_of(std::string_view("ctrl>"), [&](char expected) {
                         ++taken;
                         return ReadChar() == expected;
                       });
  UnreadChars(taken);
  return follows;
}

void TQXTextReaderXML::EmptyTag(const Tag& tag, Element element) {
  if (element == Element::Meta) {
    constexpr std::u16string_view kWord = u"charset";
    const std::u16string content = FoldAscii(tag.ParamString(u"content"));
    // From "text/html; charset=utf-8" this takes "utf-8". The std::min keeps substr in range when
    // nothing follows the word.
    if (const size_t at = content.find(kWord); at != content.npos)
      UseCharset(
          content.substr(std::min(content.find_first_not_of(u" =", at + kWord.size()), content.size())));
  } else if (element == Element::Cell) {
    OpenCell(tag);
    CloseInnermostContainer();
  } else if (element == Element::Paragraph) {
    // Other XML tools write an empty one so.
    OpenParagraph(tag);
    // Called directly, because an empty tag pushes nothing onto the stack of open tags and must
    // pop nothing.
    ClosingTag(tag, element);
    state_.lastOpened = Element::Unknown;
  } else {
    // Relies on the order of the enumeration: the elements from Field on are objects that need a
    // paragraph. A break does not begin one.
    if (element >= Element::Field && element != Element::Break) NeedText();
    if (InText()) AddSingleObject(tag, element);
  }
}

void TQXTextReaderXML::SetFont(const Tag& tag) {
  if (tag.HasParam(u"fontid")) {
    const QXXMLFontMap* map = QXInstalledXMLFontMap;
    if (!map) throw Error("Need FontMap!");
    if (const int id = tag.ParamValue(u"fontid", -1); id >= 0) Attr().SetFontName(map->FontIDToName(id));
  }
  // Set after the font of "fontid", so the name wins if a tag has both.
  if (tag.HasParam(u"font")) Attr().SetFontName(Param(tag, u"font"));
  if (tag.HasParam(u"size"))
    Attr().SetFontSize(static_cast<float>(std::min(tag.ParamValueF(u"size", 0).value, 1e4)));
}

TQXTextReaderXML::TextIn TQXTextReaderXML::OpeningTag(const Tag& tag, Element element) {
  switch (element) {
    case Element::Head:
    case Element::Foot:
    case Element::BodyRows:
      // Holds for the rows opened from here on; OpenRow reads it.
      if (Inside(Element::Table)) flow_.containers.back().rowGroup = element;
      return TextIn::Dropped;
    case Element::Ignored: return TextIn::Dropped;
    case Element::Table: OpenTable(tag); return TextIn::Dropped;
    case Element::Row: OpenRow(tag); return TextIn::Dropped;
    case Element::Numbers:
    case Element::Bullets: OpenList(tag, element); return TextIn::Dropped;
    case Element::ListItem: OpenListItem(); return TextIn::Begins;
    case Element::Footnote: OpenFootnote(); return TextIn::Begins;
    case Element::Cell: OpenCell(tag); return TextIn::Begins;
    case Element::Paragraph: OpenParagraph(tag); return TextIn::Begins;
    // The name of the tag is kept as the name of the item, by which CloseObject recognizes its
    // end.
    case Element::Item: OpenItem(tag, tag.NameEqual(u"item") ? u"" : tag.Name()); return TextIn::Taken;
    case Element::Text: SetFont(tag); break;
    case Element::Style: Attr().IncludeStyle(*xmltext::StyleOf(tag.LowercaseName())); break;
    case Element::Anchor: OpenAnchor(tag); break;
    case Element::Object:
      NeedText();
      if (InText()) AddSingleObject(tag, element);
      break;
    case Element::Field:
      // A flow remembers one open field, and a second would overwrite it.
      if (flow_.field) throw EXMLError("field cannot be nested!");
      NeedText();
      if (InText()) flow_.field = AddField(tag, {});
      break;
    default: OpenSpan(tag);
  }
  // Relies on the order Dropped, Taken, Begins. An inline element in a list item passes on Begins,
  // so its text can still start the paragraph; elsewhere it allows text only where a paragraph is
  // open.
  return std::max(TextHere(), TextIn::Taken);
}

void TQXTextReaderXML::ClosingTag(const Tag& tag, Element element) {
  switch (element) {
    case Element::Head:
    case Element::Foot:
    case Element::BodyRows:
      if (Inside(Element::Table)) flow_.containers.back().rowGroup = Element::BodyRows;
      return;
    case Element::Ignored:
    case Element::Object: return;
    case Element::ListItem: flow_.text = nullptr; return;
    // Goes back to the defaults, not to the font of an enclosing element.
    case Element::Text: Attr().SetFontName(QXDefaultFontName()); return Attr().SetFontSize(QXDefaultFontSize);
    case Element::Style: return Attr().ExcludeStyle(*xmltext::StyleOf(tag.LowercaseName()));
    case Element::Paragraph:
      flow_.text = nullptr;
      flow_.pendingListItem = false;
      return;
    case Element::Numbers:
    case Element::Bullets:
      if (!flow_.lists.empty()) flow_.lists.pop_back();
      return;
    case Element::Item:
    case Element::Table:
    case Element::Row:
    case Element::Cell: return CloseContainer(element);
    case Element::Footnote: return CloseFootnote();
    case Element::Field:
      // A field opened outside of text was never added, so it has no half to close.
      if (!flow_.field) return;
      // Cleared in the same step, so that the next field does not count as nested.
      AddClosingHalf(*std::exchange(flow_.field, nullptr));
      flow_.text = currentParagraph_;  // the last paragraph inside a field goes on behind it
      return;
    default: return CloseObject(tag, element);
  }
}

}  // namespace vexa
