// Hyperlinks and style spans.
#include "editor/editor.h"
#include "editor/objects/editor_change.h"
#include "editor/text/pair_text.h"

namespace vexa {

namespace {

// With a selection the pair encloses it; without one the cursor is left between the two halves,
// which is where InputHyperlink then types the link's text.
constexpr TQXInputCodeOptions kRoundSelection{qxinpWrapSelectedText, qxinpPlaceCursorAfterStart};
constexpr int kOldLinkUnderline = 6;

// The text of an old link, and behind it the hidden text of its target.
struct OldLink {
  int start = 0, end = 0, targetEnd = 0;
};

// Looks from pos for the first visible character with the old link underline, takes the run of
// such characters as the link's text and the hidden run directly behind it as the target. Visible
// "Site" at 0 to 3 with hidden "a.htm" at 4 to 8 gives start 0, end 4, targetEnd 9. Without hidden
// text targetEnd equals end, and the target is empty.
std::optional<OldLink> NextOldLink(const TParagraph& par, int pos) {
  TQXStoredCharAttrInterface look(par.RTFProps());
  const auto underlined = [&](int at) {
    look.SetCharAttr(par.CharAttr(at));
    return look.GetUnderlineMode() == kOldLinkUnderline;
  };
  // Tests the paragraph's end itself, so the loop that looks for targetEnd needs no check of its
  // own.
  const auto hidden = [&](int at) { return par.InText(at) && par.IsCharStyle(at, {afsHidden}); };
  while (par.InText(pos) && (!underlined(pos) || hidden(pos))) ++pos;
  if (!par.InText(pos)) return std::nullopt;
  OldLink link{pos, pos};
  while (par.InText(link.end) && underlined(link.end) && !hidden(link.end)) ++link.end;
  for (link.targetEnd = link.end; hidden(link.targetEnd);) ++link.targetEnd;
  return link;
}

void RemoveOldLinkLook(TParagraph& par, int from, int to) {
  TQXStoredCharAttrInterface look(par.RTFProps());
  for (int pos = from; pos < to; ++pos) {
    look.SetCharAttr(par.CharAttr(pos));
    look.ExcludeStyle(afsUnderline);
    look.ExcludeStyle(afsHidden);
    look.SetUnderlineMode(0);
    par.SetCharAttr(pos, look.CharAttr());
  }
}

}  // namespace

// Finds a pair only when its halves touch the selection from outside: for a selection from 5 to 9
// the opening half must stand at 4 and the closing one at 9, both with the same tag. Otherwise the
// callers insert a new pair.
TQXTextObj* EditorObjects::PairRoundSelection(TQXTextObjType type) const {
  const TextSpan span = IsSelected() ? RoundMergeField(TextCursor()->Selection()) : TextSpan{};
  TQXTextObj* before = ObjectAt(span.start, -1);
  const TQXTextObj* behind = ObjectAt(span.end);
  const bool paired = IsStartTag(before) && IsEndTag(behind) && before->Tag() == behind->Tag();
  if (!paired || before->ObjType() != type) return nullptr;
  // The callers change the objects as soon as they have them, so the old state must be saved here.
  // The halves may stand in different paragraphs, hence both ends.
  if (Has(qxActivateUndo)) {
    RTFData()->UndoBufferSaveTo(span.start.par, qxuReplaceParText, qxutChangeObject);
    RTFData()->UndoBufferSaveTo(span.end.par, qxuReplaceParText, qxutChangeObject);
  }
  return before;
}

TQXTextObj* EditorObjects::InputHyperlink(std::u16string_view linkText, std::u16string_view url) {
  return Inserted([&] {
    // Must come before PutPair, which would otherwise enclose the selected text instead of making
    // an empty pair to type into.
    HideSelection();
    TQXTextObj* link = PutPair(qxobjHyperlink, {}, url, kRoundSelection);
    if (!link) return link;
    if (const std::u16string typed = PairText(linkText); !typed.empty()) InputStringW(typed);
    // Steps over the closing half, so that what is typed next does not become part of the link.
    CPMoveNext();
    return link;
  });
}

TQXTextObj* EditorObjects::InputHyperlink(std::u16string_view url) {
  return Inserted([&] {
    TQXTextObj* link = PairRoundSelection(qxobjHyperlink);
    if (!link) return PutPair(qxobjHyperlink, {}, url, kRoundSelection);
    link->SetSource(url);
    // Both halves carry the target, so the closing one has to follow each change of the opening
    // one.
    if (TQXTextObj* closing = link->EndTag()) closing->SetSource(link->StoredSource());
    return link;
  });
}

TQXTextObj* EditorObjects::InputSpanObjects(TQXAbstractCharAttrInterface* attributes) {
  return Inserted([&] {
    TQXTextObj* span = PairRoundSelection(qxobjSPANStyle);
    if (!span) span = PutPair(qxobjSPANStyle, {}, {}, kRoundSelection);
    if (!span || !attributes) return span;
    TQXTextStyle& style = *span->MakeStyle();
    // Cleared first, so that no attribute of an earlier style survives when the new attributes do
    // not set it. Without attributes the function has returned already, and an existing style
    // stays as it was.
    style.AClearCharAttr();
    style.Assign(attributes);
    // The characters themselves do not change, only the style of the pair, so the paragraphs
    // between the halves must be marked here.
    ForEachPiece(SpanOfPair(span, true), [](TParagraph& par, int, int) { par.MarkStale(); });
    return span;
  });
}

std::optional<HyperlinkTexts> EditorObjects::ReadHyperlink() const {
  const TQXTextObj* link = OpenCodeAtCP(qxobjHyperlink);
  if (!link) return std::nullopt;
  return HyperlinkTexts{link->EmbeddedText(), link->Source()};
}

TQXTextObj* EditorObjects::HyperlinkAtCP() const {
  if (!Memo()->HasData()) return nullptr;
  // An opening half at the cursor counts as its link. A closing half does not, and leaves the
  // answer to the search for an enclosing pair.
  TQXTextObj* here = TextCursor()->ObjAtCP();
  return here && here->ObjType() == qxobjHyperlink && !here->IsEndTag() ? here : CodeInsideOf(qxobjHyperlink);
}

bool EditorObjects::HyperlinkSelect(std::u16string_view url, bool onlyText) {
  // Links are inserted without a name, so they are looked up by their source.
  return CodeSelect(url, qxobjHyperlink, {.onlyText = onlyText, .stopAtParEnd = false}, {qxCompareSource});
}

bool EditorObjects::HyperlinkMoveTo(std::u16string_view url) {
  return CodeMoveTo(url, qxobjHyperlink, {qxobjIsOpening}, {qxCompareSource});
}

void EditorObjects::DeleteHyperlink(bool removeText) {
  if (!HyperlinkAtCP() || !Changing()) return;
  const TQXTextObj* link = HyperlinkAtCP();
  const TextPlace start = PlaceOfObject(link);
  if (!start || Memo()->IsProtected(start.par, start.pos, false).Has(qxNoDeleteChar)) return;
  {
    const EditorChange change(*this, Protection::Holds);
    HideSelection();
    TextCursor()->SetPlace(start);
    // When the text is to stay, or there is none, only the two halves are removed.
    if (const TextSpan span = SpanOfPair(link, true); span && removeText) {
      TextCursor()->ClearTextInbetween(span.start.par, span.start.pos, span.end.par, span.end.pos,
                                       {.withUndo = change.WithUndo()});
    } else {
      // The closing half goes first, because it is reached through the opening one.
      change.RemoveObject(link->EndTag());
      change.RemoveObject(link);
    }
  }
  // Called after the block, when the EditorChange has ended.
  FinishChange();
}

int EditorObjects::HyperlinkConvertOldVMQ3Links(bool onlyIfHiddenTextWasFound) {
  if (Readonly() || !CheckHasBody()) return 0;
  int count = 0;
  {
    const EditorChange change(*this);
    TQXRTFDataCursor& cursor = *TextCursor();
    const KeptSelection kept(cursor);
    for (TParagraph* par = cursor.FirstPar(); par; par = par->Next()) {
      // Each search starts at the end of the link before, so one that is skipped for lack of a
      // target is not found again.
      for (auto link = NextOldLink(*par, 0); link; link = NextOldLink(*par, link->end)) {
        const std::u16string target = par->GetSubText(link->end, link->targetEnd - link->end, true);
        if (onlyIfHiddenTextWasFound && target.empty()) continue;
        // The target lies behind the link's text, so deleting it leaves start and end valid for
        // EnclosePair.
        par->DeleteChars(link->end, link->targetEnd - link->end);
        const TextSpan text{{par, link->start}, {par, link->end}};
        EnclosePair(text, qxobjHyperlink, {}, target);
        // Each half takes one position: text from 0 to 4 now reaches from 0 to 6 with them. The
        // old look is then removed from the halves too, and the next search begins behind the
        // closing one.
        link->end += 2;
        RemoveOldLinkLook(*par, link->start, link->end);
        ++count;
      }
    }
  }
  if (count > 0) FinishChange();
  return count;
}

}  // namespace vexa
