// The elements that make paragraphs, lists, tables and footnotes. Each new paragraph is the last child of
// the innermost container.
#include <algorithm>
#include <utility>

#include "formats/xmltext/text_reader.h"
#include "platform/runtime/limits.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/number_styles.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {
namespace {

// A quarter of an inch, at 1440 twips to the inch.
constexpr int kNumberIndent = 360;  // twips
constexpr int kHighestStart = 32767;
// OpenFootnote cuts this off a unique name to get at the number behind it.
constexpr std::u16string_view kFootnotePrefix = u"FOOT_";

// The comparison respects case, as "A" and "a" are different numberings. Any other type, an empty
// one too, gives qx_1.
TQXNumberStyle NumberingOfType(std::u16string_view type) {
  constexpr std::pair<std::u16string_view, TQXNumberStyle> kTypes[] = {
      {u"A", qx_lg_a},        {u"a", qx_a},         {u"I", qx_lg_i},        {u"i", qx_i},
      {u"bullet", qx_bullet}, {u"disk", qx_bullet}, {u"square", qx_bullet}, {u"circle", qx_circle}};
  for (const auto& [name, kind] : kTypes)
    if (name == type) return kind;
  return qx_1;
}

}  // namespace

void TQXTextReaderXML::ApplyNumbering(TParagraph& par) const {
  if (flow_.lists.empty()) return;
  const List& list = flow_.lists.back();
  // The level is 0 however deep the list is nested, since each open list brings its own style.
  par.ASet(attr::NumberLevel, 0);
  par.ASet(attr::NumberStyle, list.style);
  // The number is written only where the layout would not arrive at it by counting on.
  if (list.numbered && list.setsNumber) par.ASet(attr::NumberStart, list.items);
}

// ---- Paragraphs

TParagraph& TQXTextReaderXML::AddParagraph() {
  // Checked before anything is added, so the containers of a flow cannot outgrow the limit.
  if (std::ssize(flow_.containers) >= kMaxNesting) throw EXMLError("Elements are nested too deeply");
  // The paragraph before ends here. Callers that want text in the new one set flow_.text
  // afterwards.
  flow_.text = nullptr;
  if (flow_.containers.empty()) {
    currentParagraph_ = nullptr;
    return *NewParagraph();
  }
  // A cell that has a child can no longer serve as its own first paragraph.
  flow_.containers.back().unused = false;
  currentParagraph_ = flow_.containers.back().par;
  return *NewChildParagraph();
}

// What stands between rows or cells ends their table.
TParagraph& TQXTextReaderXML::AddBlock() {
  while (Inside(Element::Row) || Inside(Element::Table)) CloseInnermostContainer();
  return AddParagraph();
}

// The first paragraph of a cell is the cell itself.
TParagraph& TQXTextReaderXML::AddTextBlock() {
  // The flag is cleared at the first request, so two paragraphs in a cell become the cell itself
  // and a child of it. If characters already stand directly in the cell, it is not empty, and the
  // first paragraph becomes a child too.
  const bool isCell = Inside(Element::Cell) && std::exchange(flow_.containers.back().unused, false) &&
                      flow_.containers.back().par->IsEmpty();
  TParagraph& par = isCell ? *flow_.containers.back().par : AddBlock();
  // Only the first block of a list item gets the number; further paragraphs of the item stay
  // without.
  if (std::exchange(flow_.pendingListItem, false)) ApplyNumbering(par);
  return par;
}

// The usual items of lists, and notes of a few words, have no paragraph in them. Neither has what follows one
// in a cell.
void TQXTextReaderXML::NeedText() {
  if (flow_.text || TextHere() != TextIn::Begins) return;
  // Unlike StartText this keeps the character attributes, because inline elements opened before
  // the first character have set them already.
  flow_.text = flow_.lastText = &AddTextBlock();
  // Lets OpenParagraph take over this paragraph instead of adding another.
  flow_.begunByText = true;
}

void TQXTextReaderXML::StartText(TParagraph& par) {
  flow_.text = flow_.lastText = &par;
  // The paragraph has an element of its own, so a following one must not take it over.
  flow_.begunByText = false;
  // Formatting left open in the paragraph before does not carry over.
  Attr().Clear();
}

void TQXTextReaderXML::SetBaseStyle(TParagraph& par, const std::u16string& name) {
  if (name.empty()) return;
  // Each name is looked up once per run. If no style can be had for it, the 0 stays and is used
  // from then on.
  const auto [known, isNew] = state_.styles.try_emplace(name, 0);
  if (isNew)
    if (const TQXRTFStyleElement* style = RTFProps().ParStyles().Add(name)) known->second = style->ID();
  par.ASetBaseStyle(known->second);
}

void TQXTextReaderXML::ReadNewParProps(TParagraph& par, const Tag& tag) {
  const std::u16string name = Param(tag, u"class");
  if (name.empty()) return;
  // A "p" stands for the style "p.note", and with "-useptag" for any other too.
  const bool bare = tag.NameEqual(u"div") || tag.NameEqual(u"table") ||
                    (tag.NameEqual(u"p") && RTFProps().ParStyles().FindStyle(name));
  // A "note" class on "h1" gives the style "h1.note", on "div" just "note".
  SetBaseStyle(par, bare ? name : tag.Name() + u'.' + name);
}

void TQXTextReaderXML::OpenParagraph(const Tag& tag) {
  // A paragraph directly at the start of a field goes on in the paragraph that holds the field,
  // and its own properties are not read.
  if (flow_.text && state_.lastOpened == Element::Field) return;
  // A link may stand around the paragraph, and has begun it.
  const bool isBegun =
      flow_.text && flow_.begunByText && !flow_.openObjects.empty() && flow_.text->Text().empty();
  // A paragraph begun by text came from AddTextBlock as well, so it has its list number already.
  TParagraph& par = isBegun ? *flow_.text : AddTextBlock();
  if (const int level = xmltext::HeadingLevel(tag.LowercaseName()))
    par.ASet(attr::ParIsOutline, level);
  else
    par.ADel(attr::ParIsOutline);
  // Without a class the tag itself names the style, as "p" or "h1". A "div" then gets none.
  if (tag.HasParam(u"class"))
    ReadNewParProps(par, tag);
  else if (!tag.NameEqual(u"div"))
    SetBaseStyle(par, tag.Name());
  StartText(par);
}

void TQXTextReaderXML::OpenItem(const Tag& tag, std::u16string_view name) {
  TParagraph& item = AddBlock();
  item.ADel(attr::ParIsOutline);
  item.SetParagraphType(qxIsTextBoxPar);
  item.SetName(name);
  item.SetQXATName(Param(tag, u"name"));
  SetBaseStyle(item, Param(tag, u"class"));
  // Pushed after AddBlock, which would otherwise make the item a child of itself.
  flow_.containers.push_back({Element::Item, &item});
  // Characters directly in the item go into its own paragraph, while paragraph elements inside
  // become its children.
  StartText(item);
}

// ---- Lists

void TQXTextReaderXML::OpenList(const Tag& tag, Element element) {
  const std::u16string font = QXBulletFont();
  const NumberStyleRequest bullet{
      .kind = qx_bullet, .textB = {&QXBulletChar, 1}, .font = font, .indent = QXBulletIndent};
  const NumberStyleRequest number{
      .kind = NumberingOfType(tag.ParamString(u"type")), .textA = u".", .indent = kNumberIndent};
  const bool numbered = element != Element::Bullets;
  // Lists of one kind share their style, and would count on from each other.
  if (!flow_.lists.empty()) flow_.lists.back().counts = false;
  // One less than the start, because OpenListItem counts up first: with start="5" this is 4 and
  // the first item gets 5. A negative start is raised to 0.
  flow_.lists.push_back({.style = RTFProps().NumberStyles().AddNumberStyle(numbered ? number : bullet),
                         .numbered = numbered,
                         .items = std::clamp(tag.ParamValue(u"start", 1), 0, kHighestStart) - 1});
}

void TQXTextReaderXML::OpenListItem() {
  // The number waits for the paragraph, which may come from a paragraph element or from bare text.
  flow_.pendingListItem = true;
  flow_.text = nullptr;
  Attr().Clear();
  if (!flow_.lists.empty()) {
    List& list = flow_.lists.back();
    ++list.items;
    // The first item finds "counts" false and states its number; the next ones find it true and do
    // not. A nested list resets it, so after items 1 and 2 and an inner list the third item states
    // 3 again.
    list.setsNumber = !std::exchange(list.counts, true);
  }
  // A free cell is numbered at once, so that an item without any text shows its number too.
  if (Inside(Element::Cell) && flow_.containers.back().unused) ApplyNumbering(*flow_.containers.back().par);
}

// ---- Tables

void TQXTextReaderXML::OpenTable(const Tag& tag) {
  // Must come before AddBlock, which would close the row and its table without a word.
  if (Inside(Element::Row)) throw EXMLError("<table> not allowed in <tr>");
  TParagraph& table = AddBlock();
  table.SetParagraphType(qxIsTable);
  ReadNewParProps(table, tag);
  table.SetName(Param(tag, u"id"));
  table.SetQXATName(Param(tag, u"name"));
  table.SetQXATCaption(Param(tag, u"caption"));
  // Older files have the command in the caption.
  table.ASetStringOrDelete(attr::PAR_COMMAND, Param(tag, tag.HasParam(u"command") ? u"command" : u"caption"));
  // The border travels from the table to its rows, where OpenCell finds it.
  flow_.containers.push_back({Element::Table, &table, tag.ParamEqual(u"border", u"1")});
}

void TQXTextReaderXML::OpenRow(const Tag& tag) {
  if (!Inside(Element::Table)) throw EXMLError("<tr> must be in <table>");
  const Container table = flow_.containers.back();
  // Not AddBlock, as that would close the very table this row belongs to.
  TParagraph& row = AddParagraph();
  row.SetParagraphType(qxIsTableRow);
  ReadNewParProps(row, tag);
  // Header and footer follow from the group the row stands in, as OpeningTag last noted it.
  row.Put(paprIsHeader, table.rowGroup == Element::Head);
  row.Put(paprIsFooter, table.rowGroup == Element::Foot);
  flow_.containers.push_back({Element::Row, &row, table.border});
}

void TQXTextReaderXML::OpenCell(const Tag& tag) {
  if (!Inside(Element::Row)) throw EXMLError("<td> must be in <tr>");
  TParagraph& cell = AddParagraph();
  cell.Include(paprIsTable);
  // The border of the table goes only to cells without a "style" parameter.
  if (tag.HasParam(u"style"))
    ReadNewParProps(cell, tag);
  else if (flow_.containers.back().border)
    cell.ASetBorderFlags(kOuterBorderFlags);
  // A header cell falls back to the style "th" if nothing above has given it one.
  if (tag.NameEqual(u"th") && cell.Style() == 0) SetBaseStyle(cell, u"th");
  flow_.containers.push_back({Element::Cell, &cell});
  // The cell takes characters at once, yet stays marked as unused, so a paragraph element right
  // after it can still claim it.
  StartText(cell);
}

void TQXTextReaderXML::CloseInnermostContainer() {
  TParagraph* par = flow_.containers.back().par;
  flow_.containers.pop_back();
  // What follows must not go on in a paragraph of the closed container.
  flow_.text = currentParagraph_ = nullptr;
  flow_.pendingListItem = false;
  // Tables that got no content are taken out again.
  if (!par->IsTable() || par->HasChildren()) return;
  // Must not go on pointing at a paragraph that is unlinked. ReadAll also reads null here as
  // nothing loaded yet.
  if (par == firstLoadedFirstPar_) firstLoadedFirstPar_ = nullptr;
  par->UnlinkParagraph();
}

// With all that is open inside. The end of a row or cell does not reach out of its table.
void TQXTextReaderXML::CloseContainer(Element element) {
  // Searches from the innermost container outward and stops at the nearest table, so a stray end
  // of a cell in an inner table leaves the outer cell open.
  const auto found = std::find_if(
      flow_.containers.rbegin(), flow_.containers.rend(),
      [&](const Container& open) { return open.element == element || open.element == Element::Table; });
  if (found == flow_.containers.rend() || found->element != element) return;
  // The count is fixed before the first removal, which makes the iterator invalid. With a cell
  // open in the row to be closed, it is 1 + 1 = 2.
  for (auto count = found - flow_.containers.rbegin() + 1; count > 0; --count) CloseInnermostContainer();
}

// ---- Footnotes

void TQXTextReaderXML::OpenFootnote() {
  // The reference needs a paragraph, even when the note is the first thing in a list item or cell.
  NeedText();
  if (state_.outerFlows.size() == kMaxStoredTextsInTexts) throw EXMLError("Elements are nested too deeply");
  TQXRTFDataCollectionBase& document = RTFDataCollection();
  // The document is asked for a free name once; later notes count on from it. If it gives FOOT_4,
  // the next one is FOOT_5.
  state_.lastFootnote =
      state_.lastFootnote > 0
          ? state_.lastFootnote + 1
          : StrToIntDef(document.UniqueName(qxIsFootnote, kFootnotePrefix).substr(kFootnotePrefix.size()), 1);
  const std::u16string name = std::u16string(kFootnotePrefix) + IntToStr16(state_.lastFootnote);
  // Added while flow_ is still the outer flow, since the reference belongs there and not in the
  // note.
  AddObject(qxobjFootnote, name);
  // Saved for CloseFootnote, because the attributes are cleared for the note.
  flow_.charAttr = Attr().CharAttr();
  // The outer flow is put aside whole, with its lists, containers and open objects, so tags inside
  // the note cannot close them.
  state_.outerFlows.push_back(
      std::exchange(flow_, {.block = document.Append(qxIsFootnote, qxraOnAllPages, name)}));
  SetDestination(flow_.block);
  Attr().Clear();
}

void TQXTextReaderXML::CloseFootnote() {
  if (state_.outerFlows.empty()) return;
  // Works on flow_, so it has to run before the outer flow comes back.
  FinishFlow();
  flow_ = std::move(state_.outerFlows.back());
  state_.outerFlows.pop_back();
  SetDestination(flow_.block);
  Attr().SetCharAttr(flow_.charAttr);
}

void TQXTextReaderXML::FinishFlow() {
  // The field gets its closing half first, then the open spans and links, and only after that are
  // the containers closed.
  if (flow_.field) AddClosingHalf(*flow_.field);
  CloseObjects(0);
  while (!flow_.containers.empty()) CloseInnermostContainer();
  // A block keeps at least one paragraph, so an empty note gets an empty one.
  if (!flow_.block->_FirstPar()) AddParagraph();
}

}  // namespace vexa
