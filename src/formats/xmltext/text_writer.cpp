/*
 * Turns the walk over a document into nested XML elements. The start calls for tables, rows, cells
 * and paragraphs first close what may not enclose the new element, then push it on open_.
 * Character runs open when text arrives and lie inside the links and fields of pairs_, which are
 * closed at the end of a paragraph and written again when the next text comes. So runs must close
 * before pairs, and pairs before paragraphs.
 */
#include "formats/xmltext/text_writer.h"

#include "formats/xmltext/xml_text.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/characters.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/io/number_format.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/paragraph/shown_number.h"
#include "wordproc/core/paragraph/text_paragraph.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {

using xmltext::StartTag;

namespace {

// The type is u"1" for qx_1 and for each kind not listed, so without types the test for qx_1 is
// what makes plain numbers an ol, while qx_circle becomes a ul.
StartTag ListTag(TQXNumberStyle kind, bool withType) {
  const std::u16string_view type = kind == qx_lg_i   ? u"I"
                                   : kind == qx_i    ? u"i"
                                   : kind == qx_lg_a ? u"A"
                                   : kind == qx_a    ? u"a"
                                                     : u"1";
  if (!withType) return StartTag(kind == qx_1 || type != u"1" ? u"ol" : u"ul");
  if (kind == qx_circle) return StartTag(u"ul").Set(u"style", u"list-style-type:circle;");
  if (kind == qx_bullet) return StartTag(u"ul").Set(u"style", u"list-style-type:bullet;");
  return StartTag(u"ol").Set(u"type", type);
}

}  // namespace

TQXTextWriterXML::TQXTextWriterXML(TQXRTFDataCollectionBase& document) : TQXCustomTextWriter(document) {
  walk_.needWriteCell = walk_.needEndParInSelections = walk_.writeSubTexts = true;
}

void TQXTextWriterXML::SetOptions(std::u16string_view format) {
  const QXOptionWords words(format);
  xmlOpt = {.useFontID = words.Has(u"-usefontid,"),
            .usePTag = words.Has(u"-useptag,"),
            .noTextTag = words.Has(u"-notexttag,"),
            .writeListType = words.Has(u"-writelisttype,")};
  opt.unicode |= words.Has(u"-unicode,");
  TQXCustomTextWriter::SetOptions(format);
}

// ---- Elements

void TQXTextWriterXML::WriteMarkup(std::u16string_view markup) {
  // Takes markup that is already escaped. NextCodePoint moves the position forward and joins
  // surrogate pairs, so a character above U+FFFF reaches WriteHTMLChar as two units. A no-break
  // space becomes the numeric reference 160 unless opt.unicode is set.
  for (size_t at = 0; at < markup.size();) {
    const char32_t c = NextCodePoint(markup, at);
    if (c < 0x80)
      WriteString(static_cast<char>(c));
    else if (!opt.unicode && (c == U'\u00A0' || (c == U'\u00A3' && !opt.utf8)))
      WriteString("&#" + IntToStr(c) + ';');  // XML lacks the names that HTML has for these
    else if (c <= 0xFFFF && (IsHighSurrogate(c) || IsLowSurrogate(c)))
      WriteHTMLChar(u'\uFFFD');  // half of a pair
    else
      for (char16_t unit : QXCodePointToString(c)) WriteHTMLChar(unit);
  }
}

void TQXTextWriterXML::Open(Kind kind, const StartTag& tag, const TObject* source) {
  WriteMarkup(tag.Opening());
  open_.push_back({kind, tag.Name(), source});
}

void TQXTextWriterXML::CloseInnermost() {
  const OpenElement& element = open_.back();
  WriteMarkup(u"</" + element.name + u'>');
  if (element.kind == Kind::List && element.name == u"ul") WriteString("\r\n");
  open_.pop_back();
}

void TQXTextWriterXML::CloseIf(Kind kind) {
  if (InnermostIs(kind)) CloseInnermost();
}

const TQXTextWriterXML::OpenElement* TQXTextWriterXML::FindOpen(Kind kind) const {
  // Searches from the innermost element outwards. The kind is compared before the break, so a
  // search for Text finds the footnote itself, while a table around the footnote stays out of
  // reach of its contents.
  for (auto element = open_.rbegin(); element != open_.rend(); ++element) {
    if (element->kind == kind) return &*element;
    if (element->kind == Kind::Text) break;
  }
  return nullptr;
}

void TQXTextWriterXML::CloseThrough(Kind kind, const TObject* source) {
  const OpenElement* element = FindOpen(kind);
  // An end call whose start opened no element finds another source here and does nothing.
  if (!element || element->source != source) return;
  // This is the element's index, and closing down to that size takes the element too: with body,
  // table, tbody and tr open, the table has index 1 and body remains.
  const size_t depth = element - open_.data();
  // Marks the pairs as unwritten, so that later text opens them again; closed by the loop alone
  // they would still count as written.
  SuspendPairs();
  while (open_.size() > depth) CloseInnermost();
}

bool TQXTextWriterXML::WriteHeader() {
  pairs_.clear();
  // OpenList and StartParagraph read par.Number(), so the numbers must be right before the first
  // paragraph.
  for (const auto& block : RTFDataCollection().Blocks()) block->RenumberText();
  if (opt.onlyBody) return true;
  WriteString(R"(<?xml version="1.0"?>)");
  Open(Kind::Text, StartTag(u"body"));
  return true;
}

// A last list may still be open here, because EndParagraph closes the item but not its list.
bool TQXTextWriterXML::WriteFooter() {
  while (!open_.empty()) CloseInnermost();
  return true;
}

// ---- Paragraphs and lists

void TQXTextWriterXML::EndParagraph() {
  // Runs and pairs lie inside the paragraph; were one still innermost, both CloseIf calls below
  // would find another kind and do nothing.
  SuspendPairs();
  CloseIf(Kind::Paragraph);
  CloseIf(Kind::ListItem);
}

void TQXTextWriterXML::EndBlocks() {
  EndParagraph();
  CloseIf(Kind::List);
}

void TQXTextWriterXML::OpenList(const TQXTextStyle& numbering, int number) {
  const TQXNumberStyle kind = NumberStyleOfMode(numbering.AGetDef(attr::NumberMode, NumberModeOf(qx_bullet)));
  StartTag tag = ListTag(kind, xmlOpt.writeListType);
  if (tag.Name() == u"ol" && number != 1) tag.Set(u"start", IntToStr16(number));
  // The address of the style marks the list, and StartParagraph compares it to see whether the
  // list goes on.
  Open(Kind::List, tag, &numbering);
  open_.back().nextNumber = number;
  if (!xmlOpt.writeListType) WriteString("\r\n");
}

StartTag TQXTextWriterXML::PlainParagraphTag(const TParagraph& par) const {
  const std::u16string ofPage = FoldAscii(par.AClass());
  const bool isHeading = xmltext::HeadingLevel(ofPage) > 0;
  return StartTag(isHeading        ? std::u16string_view(ofPage)
                  : xmlOpt.usePTag ? u"p"
                                   : u"div")
      .SetIfAny(u"class", par.ABaseStyleName());
}

void TQXTextWriterXML::StartParagraph(const TParagraph& par) {
  EndParagraph();
  const TQXTextStyle* numbering = ShownNumbering(par).style;
  if (InnermostIs(Kind::List)) {
    const OpenElement& list = open_.back();
    // A ul goes on with the same style, an ol also needs the next number: after item 3, a
    // paragraph numbered 7 closes the list and opens one that starts at 7. A paragraph without
    // numbering has a null style and closes the list too.
    const bool goesOn = list.source == numbering && (list.name == u"ul" || list.nextNumber == par.Number());
    if (!goesOn) CloseInnermost();
  }
  if (numbering) {
    if (!InnermostIs(Kind::List)) OpenList(*numbering, par.Number());
    // Set while the list is still innermost; after the next line back() is the list item.
    open_.back().nextNumber = par.Number() + 1;
    Open(Kind::ListItem, StartTag(u"li"));
  }

  const std::u16string style = par.ABaseStyleName();
  const auto parts = SplitNameValue(style, u'.');
  const bool namesTag = SameText(parts.name, u"p") || xmltext::HeadingLevel(FoldAscii(parts.name)) > 0;
  Open(Kind::Paragraph,
       namesTag ? StartTag(parts.name).SetIfAny(u"class", parts.value) : PlainParagraphTag(par));
}

void TQXTextWriterXML::StartItem(const TParagraph& par) {
  EndBlocks();
  // A name that ElementOf knows is not used as a tag: a box named "table" is written as an item.
  const bool free =
      xmltext::IsName(par.Name()) && xmltext::ElementOf(FoldAscii(par.Name())) == xmltext::Element::Unknown;
  StartTag tag(free ? par.Name() : u"item");
  tag.SetIfAny(u"Name", par.QXATName())
      .SetIfAny(u"Class", par.ABaseStyleName())
      .SetIfAny(u"text", par.Text());
  Open(Kind::Item, tag, &par);
  // Counts as a paragraph, so EndParagraph closes it, while the item stays open for its children
  // until WriteLevelEnd.
  Open(Kind::Paragraph, StartTag(u"ctrl"));
}

bool TQXTextWriterXML::WriteParagraphStart(TParagraph& par, TQXParagraphType type) {
  if (type == qxIsTextBoxPar && writingCompleteText_)
    StartItem(par);
  else if (IsTextParagraph(par) || (par.CharCount() > 0 && !par.IsTable()))
    StartParagraph(par);
  return true;
}

bool TQXTextWriterXML::WriteParagraphEnd(TParagraph&, TQXParagraphType, bool) {
  EndParagraph();
  return true;
}

bool TQXTextWriterXML::WriteLevelEnd(TParagraph& par) {
  CloseThrough(Kind::Item, &par);
  return true;
}

// ---- Tables

bool TQXTextWriterXML::WriteTable(TParagraph& table, bool start) {
  if (!start) {
    CloseThrough(Kind::Table, &table);
    return true;
  }
  EndBlocks();
  StartTag tag(u"table");
  tag.SetIfAny(u"id", table.Name())
      .SetIfAny(u"caption", table.QXATCaption())
      .SetIfAny(u"name", table.QXATName());
  tag.SetIfAny(u"command", table.AGetDefStringProp(attr::PAR_COMMAND, {}));
  tag.SetIfAny(u"class", table.ABaseStyleName());
  const TParagraph* firstCell = table.ChildPar() ? table.ChildPar()->ChildPar() : nullptr;
  if (AGetDef(firstCell, attr::BorderFlags, 0) != 0) tag.Set(u"border", u"1");
  Open(Kind::Table, tag, &table);
  return true;
}

bool TQXTextWriterXML::WriteRow(TParagraph& row, bool start) {
  if (!start) {
    CloseThrough(Kind::Row, &row);
    // Matches if the row had to open a table itself, as the source of that table is the row.
    CloseThrough(Kind::Table, &row);
    return true;
  }
  EndBlocks();
  const std::u16string_view group = row.Has(paprIsHeader)   ? u"thead"
                                    : row.Has(paprIsFooter) ? u"tfoot"
                                                            : u"tbody";
  // Neighbouring rows of one group share its element; a change from header to body closes thead
  // and opens tbody.
  if (InnermostIs(Kind::RowGroup) && open_.back().name != group) CloseInnermost();
  if (!InnermostIs(Kind::RowGroup)) {
    if (!InnermostIs(Kind::Table)) Open(Kind::Table, StartTag(u"table"), &row);  // as in a report's bands
    Open(Kind::RowGroup, StartTag(group));
  }
  Open(Kind::Row, StartTag(u"tr"), &row);
  return true;
}

bool TQXTextWriterXML::WriteCell(TParagraph& cell, bool start) {
  if (!start) {
    CloseThrough(Kind::Cell, &cell);
    return true;
  }
  const bool inRow = InnermostIs(Kind::Row);  // a selection may start inside one
  if (inRow) Open(Kind::Cell, StartTag(cell.ABaseStyleName() == u"th" ? u"th" : u"td"), &cell);
  // The text of a cell stands directly in its td. A paragraph is added for a numbered cell, which
  // needs its list item, or where no td was opened.
  if (!cell.HasChildren() && (!inRow || ShownNumbering(cell).style)) StartParagraph(cell);
  return true;
}

// ---- Characters

void TQXTextWriterXML::CloseRun() {
  while (InnermostIs(Kind::Run)) CloseInnermost();
  // Makes the next OpenRun write its tags even for the same index.
  runAttr_ = kNoCharAttr;
}

// What the letters don't say, their paragraph does.
void TQXTextWriterXML::OpenRun(uint32_t index, const TParagraph& par) {
  if (index == runAttr_) return;
  CloseRun();
  // Pairs enclose runs, so they are opened after the old run is closed and before the new one.
  ResumePairs();
  runAttr_ = index;
  TQXCharAttr look = RTFProps().Attributes().GetCharAttr(index), ofPar;
  par.AGetStyleCharAttr(ofPar);
  for (const uint8_t code : {attr::CharFont, attr::CharFontSize})
    if (!look.Has(code) && ofPar.Has(code)) look.Set(code, ofPar.Value(code));
  // Adds the styles that the paragraph sets and the letters leave undecided: with bold and italic
  // on in the paragraph and bold off in the letters, italic alone is added.
  look.DecideStyles(ofPar.StyleMask() - look.StyleMask(), ofPar.StylesOn());
  if (IsOutOfSight(par)) look.DecideStyles({afsHidden}, {afsHidden});
  Attr().SetCA(look);
  if (!xmlOpt.noTextTag) {
    StartTag tag(u"text");
    if (!opt.ignoreFonts) {
      const TQXAbstractCharAttrInterface& plain = *RTFDataCollection().ANSITextAttr();
      const std::u16string font =
          Attr().GetFontName().value_or(plain.GetFontName().value_or(QXDefaultFontName()));
      const float size =
          Attr().GetFontSize().value_or(plain.GetFontSize().value_or(QXDefaultFontSize.load()));
      // Without an installed map the font is written by name, even if its number was asked for.
      QXXMLFontMap* map = xmlOpt.useFontID ? QXInstalledXMLFontMap.load() : nullptr;
      map ? tag.Set(u"fontid", IntToStr16(map->FontNameToID(font))) : tag.Set(u"font", font);
      tag.Set(u"size", FromUtf8(QXFloatToStr(size)));
    }
    Open(Kind::Run, tag);
  }
  const WrtStyle styles = Attr().GetStyles().value_or(WrtStyle{});
  for (const xmltext::StyleTag& each : xmltext::kStyleTags)
    if (styles.Has(each.style)) Open(Kind::Run, StartTag(each.name));
}

bool TQXTextWriterXML::WriteParText(TParagraph& par, int first, int last, uint32_t index) {
  OpenRun(index, par);
  std::u16string markup;
  // The last position is included, so 3 to 5 takes three units. The markup is collected before it
  // is written, since the halves of a surrogate pair passed one by one would each become U+FFFD.
  for (char16_t c : par.CharItem().substr(first, last + 1 - first))
    c == u'\n' ? void(markup += u"<br/>") : xmltext::AppendEscaped(markup, c);
  WriteMarkup(markup);
  return true;
}

}  // namespace vexa
