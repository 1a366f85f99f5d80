/*
 * Turns a one-line notation into a document with a caret or selection, and prints it back in the
 * same notation. BuildText creates the paragraphs and objects and notes where the signs stood; the
 * EditedText constructor then places the cursor and switches undo on, in that order, so that
 * building the text is not recorded. ExpectEdit runs an edit and uses Fingerprint to compare the
 * states around undo and redo.
 */
#include "support/edited_text.h"

#include <gtest/gtest.h>

#include <map>

#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"

namespace vexa {

namespace {

TParagraph* NewChildOf(TParagraph& parent) {
  TParagraph* child = parent.AppendChild();
  if (parent.ParagraphType() == qxIsTable) child->SetParagraphType(qxIsTableRow);
  if (parent.ParagraphType() == qxIsTableRow) child->Include(paprIsTable);
  return child;
}

// A slash in front marks a closing half, one at the end a single object: "/e1" and "e1/" both give
// the name e1. The opening half draws a new tag, and the closing half takes it from the map, so an
// opening must come first; otherwise at() throws.
void AppendObjectOf(TParagraph& par, std::u16string_view tag, std::map<std::u16string, int>& tags) {
  const bool closes = tag.starts_with(u'/'), single = tag.ends_with(u'/');
  const std::u16string name(tag.substr(closes, tag.size() - closes - single));
  TQXTextObj* object = par.AppendNewObject(single ? qxobjTextObject : qxobjMergeField,
                                           single   ? ObjectHalf::Single
                                           : closes ? ObjectHalf::Closing
                                                    : ObjectHalf::Opening,
                                           0);
  object->SetName(name);
  if (!single) par.SetCharItem(par.CharCount() - 1, closes ? kClosingObjectChar : kOpeningObjectChar);
  if (name.starts_with(u'e')) object->Include(qxobjWithinEditable);
  if (closes)
    object->SetTag(tags.at(name));
  else if (!single)
    tags[name] = object->NewTag();
}

// Returns the places of the three signs.
std::map<char16_t, TextPlace> BuildText(TQXRTFDataBlock& block, std::u16string_view notation) {
  std::map<char16_t, TextPlace> places;
  std::map<std::u16string, int> tags;
  TParagraph* par = block.FirstPar();
  for (size_t i = 0; i < notation.size(); ++i) {
    const char16_t c = notation[i];
    if (c == u'^' || c == u'‹' || c == u'›') {
      places[c] = {par, par->CharCount()};
    } else if (c == u'|') {
      par = par->ParentPar() ? NewChildOf(*par->ParentPar()) : block.AppendNewPar(true);
    } else if (c == u'[') {
      // An empty paragraph outside a table becomes a table, so "[[b|c]]" gives a table, a row and
      // two cells. After text, or inside a cell, the bracket adds children without changing the
      // type.
      if (!par->IsTable() && !par->Has(paprIsTable) && par->CharCount() == 0)
        par->SetParagraphType(qxIsTable);
      par = NewChildOf(*par);
    } else if (c == u']') {
      par = par->ParentPar();
    } else if (c == u'<') {
      const size_t start = i + 1;
      // Leaves i on the closing sign, which the loop then steps over. The notation must contain
      // that sign.
      i = notation.find(u'>', i);
      AppendObjectOf(*par, notation.substr(start, i - start), tags);
    } else {
      par->AppendChar(c, 0);
    }
  }
  return places;
}

std::string PrintWithPlaces(const TParagraph* par, const TQXRTFDataCursor& cursor) {
  std::string text;
  for (; par; par = par->NextPar()) {
    // Runs one place past the last character, because a caret or selection end can stand there;
    // substr gives an empty text at that place.
    for (int pos = 0; pos <= par->CharCount(); ++pos) {
      const auto here = [&](TextPlace place) { return place.par == par && place.pos == pos; };
      if (cursor.IsSelected() && here(cursor.BlockS())) text += "‹";
      if (cursor.IsSelected() ? here(cursor.BlockE()) : here(cursor.Place()))
        text += cursor.IsSelected() ? "›" : "^";
      if (const TQXTextObj* object = par->GetObjectRef(pos))
        text += (object->IsEndTag() ? "</" : "<") + ToUtf8(object->Name()) +
                (par->CharAtIs(pos, kObjectChar) ? "/>" : ">");
      else
        text += ToUtf8(par->CharItem().substr(pos, 1));
    }
    if (par->HasChildren()) text += '[' + PrintWithPlaces(par->ChildPar(), cursor) + ']';
    if (par->NextPar()) text += '|';
  }
  return text;
}

}  // namespace

ListeningEngine::ListeningEngine(TQXRTFDataCollectionBase& document) : document_(document) {
  document.SetRTFEngine(this, true);
  document.Cursor()->SetRTFEngine(this);
}

ListeningEngine::~ListeningEngine() {
  document_.Cursor()->SetRTFEngine(nullptr);
  document_.SetRTFEngine(this, false);
}

TQXProtectedMode ListeningEngine::IsProtected(TParagraph* par, int pos, bool) {
  return par->CharAtIs(pos, u'X') ? TQXProtectedMode{qxNoOverwrite, qxNoDeleteChar} : TQXProtectedMode{};
}

EditedText::EditedText(std::u16string_view notation) {
  std::map<char16_t, TextPlace> places = BuildText(*document.Body(), notation);
  // A sign that was not written yields an empty place, which tests as false. With a selection the
  // caret is its far end, and with no sign at all it goes to the start of the text.
  const TextPlace anchor = places[u'‹'], reach = places[u'›'], caret = reach ? reach : places[u'^'];
  cursor.SetPlace({});
  cursor.MoveTo(caret ? caret : TextPlace{cursor.FirstPar(), 0});
  if (anchor) {
    cursor.SelectFromHere(anchor.par, anchor.pos);
    cursor.SelectToHere(reach.par, reach.pos, {.noAutoSelExtension = true});
  }
  engine.SetEditOptions({qxActivateUndo});
  document.Body()->SetActivateUNDO(true);
  document.settings.activateRedo = true;
  // Drops the messages caused by the setup, so that a test finds those of its own edits.
  engine.heard.clear();
}

// Gives null when no paragraph starts with the text.
TParagraph* EditedText::Par(std::u16string_view text) const {
  TParagraph* par = document.FirstBodyPar();
  while (par && !par->Text().starts_with(text)) par = par->Next();
  return par;
}

std::string EditedText::Print() const {
  return PrintWithPlaces(document.FirstBodyPar(), cursor);
}

std::string EditedText::Fingerprint() const {
  // Marks for pending layout and for the selection are left out, since they may differ after undo
  // although the content is the same.
  constexpr TParProp kPassing{paprMustInit, paprMustReformat, paprIsSelected, paprCellIsSelected,
                              paprHasDroppedMarker};
  std::string print = PrintBody(document);
  const auto add = [&](int64_t number) { print += ' ' + IntToStr(number); };
  for (const TParagraph* par = document.FirstBodyPar(); par; par = par->Next()) {
    print += '\n';
    add(par->ParagraphType());
    add(static_cast<int64_t>((par->Prop() - kPassing).ToBits()));
    add(par->Style());
    add(par->LoadedCharAttr());
    for (const uint32_t word : par->Words()) add(word);
    for (const uint32_t word : par->TabWords()) add(word);
    print += ':';
    for (int pos = 0; pos < par->CharCount(); ++pos) {
      add(par->CharAttr(pos));
      if (const TQXTextObj* object = par->GetObjectRef(pos))
        print += object->AGetQXSS() + IntToStr(object->Tag());
    }
  }
  return print;
}

// Undo is called once, so an edit recorded as two steps would not get back to the first
// fingerprint. Clearing the undo list beforehand keeps earlier edits out of the check. The
// structure is checked after the edit, the undo and the redo, because a matching print alone could
// hide damage.
void EditedText::ExpectEdit(const std::function<void()>& edit, std::string_view expected) {
  const std::string before = Fingerprint();
  document.UndoClear();
  edit();
  EXPECT_EQ(Print(), expected);
  EXPECT_EQ(CheckDocument(document, true), "");
  const std::string after = Fingerprint();
  document.Undo();
  EXPECT_EQ(Fingerprint(), before);
  EXPECT_EQ(CheckDocument(document, true), "");
  document.Redo();
  EXPECT_EQ(Fingerprint(), after);
  EXPECT_EQ(CheckDocument(document, true), "");
}

}  // namespace vexa
