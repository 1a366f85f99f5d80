// Clicks, double clicks and requests for a menu. The press has placed the cursor before.
#include "editor/window/mouse.h"
#include "wordproc/core/cursor/text_walk.h"

namespace vexa {

// Refuses clicks while a press is still being handled, over a hovered dynamic object, without
// data, and where a popup paragraph lies.
bool Mouse::TakesClicks() const {
  return !inPress_ && !engine_.desktopMarks.hoverDynamicObject && engine_.HasData() &&
         !engine_.GetPopupParagraphObj(editor_.mousePlace.client);
}

TQXTextObj* Mouse::ClickedObject() {
  TQXTextObj* object = ObjectUnderMouse();
  if (!object) editor_.CodeObjectAtXY(editor_.mousePlace.client, object);
  return object;
}

// True when there was a link under the mouse.
bool Mouse::FollowLink() {
  TextPlace place;
  if (TQXTextObj* link = editor_.CodeInsideOf(editor_.mousePlace.client, qxobjHyperlink, &place)) {
    editor_.DoHyperlinkEvent(link->EmbeddedText(), link->Source(), link);
    return true;
  }
  // The search for a link object has also filled in the place, and an address written in the text
  // is looked for there. It then serves as both text and target.
  const std::u16string address = editor_.GetHotTextAt(place);
  if (!address.empty()) editor_.DoHyperlinkEvent(address, address, nullptr);
  return !address.empty();
}

// ---- One click ----

void Mouse::Click() {
  constexpr uint32_t kTimeOfRepetition = 700;  // milliseconds
  if (!TakesClicks() || press_.gesture == Gesture::None || WasDrag()) return;
  // A click soon after a double click renews the time, so a quick series goes on counting as one,
  // however long it lasts.
  const bool followsDoubleClick = doubleClickTime_ && TimeSince(*doubleClickTime_) <= kTimeOfRepetition;
  if (followsDoubleClick) doubleClickTime_ = window_.Ticks();
  DropSelectionOnClick(followsDoubleClick);
  // The selection is dealt with before the handler for objects runs. If that handler takes the
  // click, the page and click events do not follow.
  if (!ClickOnObject()) return;

  const PagePoint at = editor_.mousePlace.twips;
  editor_.DoClickPage(at.paintPage);
  editor_.ProcessClick(at);
}

void Mouse::ProcessClick(PagePoint twips) {
  bool ignore = false;
  editor_.DoClick(twips, ignore);
  // The handler may call off all that follows. A link is followed only in the one click mode, and
  // then the focus is not taken here.
  if (!ignore && !(editor_.input.oneClickHyperlink && FollowLink()) && !window_.Focused()) editor_.SetFocus();
}

void Mouse::DropSelectionOnClick(bool followsDoubleClick) {
  // The first half of a further double click leaves the selection for the second to grow.
  const bool mayGrow = followsDoubleClick && (Cursor().InsideSelection(true) ||
                                              press_.zone.HasAny({qxClickLeftMargin, qxClickRightMargin}));
  const bool onSelectedObject = ObjectUnderMouse() && ObjectUnderMouse() == Cursor().SelectedObject();
  // The selection also stays while a border is dragged or cells are added to it, and when the
  // click is on the object already selected.
  if (!Has(qxDisableSelection) && !mayGrow && !onSelectedObject && !DragsBorder() && !AddsToCellSelection())
    editor_.HideSelection();
}

// False when a handler has taken the click.
bool Mouse::ClickOnObject() {
  TQXTextObj* object = ClickedObject();
  // In the one click mode an object inside a link is left to FollowLink, unless objects can be
  // selected.
  const bool belongsToLink = editor_.input.oneClickHyperlink && !Has(qxObjectSelecting) &&
                             editor_.CodeInsideOf(editor_.mousePlace.client, qxobjHyperlink);
  if (!object || belongsToLink || (events_.OnTextObjectClick && object->RunningNr() == press_.enteredBox))
    return true;
  ObjectUnderMouse() = object;  // which the cursor forgets if the handler deletes it
  Fire(events_.OnTextObjectClick, *object, press_.answered);
  if (press_.answered) return false;
  // Reads the object under the mouse again instead of using the pointer from above, because the
  // handler may have deleted it.
  if (TQXObject* embedded = ObjRefOf(ObjectUnderMouse())) embedded->HandleClickEvent(0, 0, object);
  return true;
}

// ---- Two clicks ----

void Mouse::DblClick() {
  // Noted before any return, so that the Click that follows knows of the double click even if it
  // was not taken.
  doubleClickTime_ = window_.Ticks();
  if (!TakesClicks()) return;
  const PositionHit hit = HitAt(editor_.mousePlace.client);
  if (!hit.place && !hit.textObject && !Has(qxDisableSelection)) editor_.HideSelection();
  if (TQXTextObj* object = events_.OnTextObjectDblClick ? ClickedObject() : nullptr) {
    events_.OnTextObjectDblClick(*object, press_.answered);
    if (press_.answered) return;
  }
  // After a touch, links are not followed and the double click goes on to select.
  editor_.ProcessDblClick(editor_.mousePlace.twips, {.followLinks = !press_.byTouch});
  if (!Has(qxDisableSelection)) editor_.StartUpdate(QXUPD_SELECTION);
}

void Mouse::ProcessDblClick(PagePoint twips, DoubleClickMode mode) {
  constexpr int kWidthOfGroupButton = 300;  // twips
  // Kept at the start, since the handler and EnterMarginText run before it is needed again.
  const bool besideText = editor_.mousePlace.noParFound;
  bool ignore = false;
  if (mode.fireEvent) Fire(events_.OnDblClick, twips, ignore);
  if (ignore || Has(qxDisableSelection) || !twips) return;
  if (besideText) EnterMarginText();
  if (mode.followLinks && FollowLink()) return;
  // Near the left edge a double click first tries to open or close a report group. If there is
  // none, the selection goes on as usual.
  if (twips.point.x < kWidthOfGroupButton && ToggleReportGroup(Cursor().ActiveParagraph())) return;
  if ((WasDrag() && !mode.evenAfterDrag) || besideText || !Cursor().Place()) return;

  const TextSpan selection = Cursor().Selection();
  const auto [par, pos] = Cursor().Place();
  // Growing needs a selection that lies wholly in the cursor's paragraph. Otherwise a word is
  // selected anew.
  const bool grows =
      mode.growSelection && !selection.Empty() && selection.start.par == par && selection.end.par == par;
  // The margin comes first, then a field or image, then text. In text the first double click takes
  // the word, the next the line and a further one the paragraph, as told by the last mode of
  // selection.
  if (mode.fireEvent && press_.zone.HasAny({qxClickLeftMargin, qxClickRightMargin}))
    SelectFromMargin();
  else if (SelectFieldUnderMouse() || (Cursor().SelectedObject() && press_.onImage))
    return;
  else if (!grows)
    Cursor().SelectWord(par, pos);
  else if (Cursor().LastSelectMode() == qxSelectLine || Cursor().LastSelectMode() == qxSelectParagraph)
    editor_.SelectParagraph();
  else
    editor_.SelectLine();
  if (press_.byTouch) engine_.desktopMarks.selectionBy2FingerTab = true;
}

// The header or footer that the page shows there, or a new one.
void Mouse::EnterMarginText() {
  const MousePlace& place = editor_.mousePlace;
  if (place.marginArea != qxTopMargin && place.marginArea != qxBottomMargin) return;
  if (editor_.LayoutMode() < qxlayLayout) return;  // these show no such margins
  const TQXPagePropertyKind kind = place.marginArea == qxTopMargin ? qxIsHeader : qxIsFooter;
  const bool creates = Has(qxDblClickCreateHeaderFooter);
  TQXRTFDataBlock* block = engine_.GetRTFBlockOnPaintPage(kind, place.twips.paintPage);
  // A missing header is offered to the handler even without the option to create one, a missing
  // footer only with it. Without the option the range starts as qxraIgnored, so the handler has to
  // choose one for anything to be created.
  if (!block && (creates || kind == qxIsHeader)) {
    TQXPagePropertyRange range = creates ? qxraOnAllPages : qxraIgnored;
    editor_.DoClickCreateHeaderFooter(kind, range);
    if (range == qxraIgnored || !editor_.Changing()) return;
    block = editor_.RTFData()->Get(kind, range);
    editor_.DelayedReformat(true);
  }
  if (!block) return;
  editor_.SetActiveText(block);
  editor_.CheckHasBody();
}

bool Mouse::SelectFieldUnderMouse() {
  if (Has(qxDisableDoubleclickSelectsMarker) || editor_.FormCompletion()) return false;
  // Either half of a field leads to its start, and other objects give null.
  const auto fieldOf = [](TQXTextObj* half) -> TQXTextObj* {
    if (!half || half->ObjType() != qxobjMergeField) return nullptr;
    return half->IsEndTag() ? half->StartTag() : half;
  };
  TQXTextObj* field = fieldOf(ObjectUnderMouse());
  // Tries the mouse first, then the field at the cursor. If field names are shown, the end of a
  // field just before the cursor counts too.
  if (!field) field = editor_.FieldAtCP(false);
  if (!field && editor_.ShowMergeFieldNames() && IsEndTag(Cursor().ObjBeforeCP()))
    field = fieldOf(Cursor().ObjBeforeCP());
  if (!field) return false;
  Cursor().SetSelectText(false);
  Cursor().MoveTo(field);
  editor_.SetSelectedObject(field);
  return true;
}

void Mouse::SelectFromMargin() {
  if (Has(qxSelectPageOnDblClick)) return engine_.SetSelectedPage(editor_.mousePlace.twips.paintPage);
  const TParagraph* par = Cursor().ActiveParagraph();
  const TextSpan selection = Cursor().Selection();
  // In a table the first double click takes the cell, and one with a selection takes the row.
  // Elsewhere it is the line, or the paragraph if the selection already lies within it.
  if (par->ParentRow())
    editor_.IsSelected() ? editor_.SelectThisRow() : editor_.SelectThisCell();
  else if (selection.start.par == par && selection.end.par == par)
    editor_.SelectParagraph();
  else
    editor_.SelectLine();
}

// ---- Menus ----

bool Mouse::ContextPopup(TQXPoint point, bool asksImagesAndWords) {
  // A request by key has no place of its own, so the menu opens at the caret. If that cannot be
  // found, the point stays as it is.
  if (point == kPopupByKey)
    if (const auto caret = editor_.GetTextScreenRect(Cursor().ActiveParagraph(), Cursor().ActivePosInPar()))
      point = {caret->left, caret->top};
  bool handled = false;
  if (const PositionHit hit = asksImagesAndWords ? HitAt(point, {}) : PositionHit{}; hit.textObject) {
    handled = events_.GraphicPopupMenu && hit.textObject->IsImage();
    if (handled) events_.GraphicPopupMenu(window_.ClientToScreen(point));
  } else if (hit.place) {
    // The word handler gets a right click made up from the point. A spelling menu ends the matter,
    // and so does an abort, unless popupAfterMouseDownWord is set.
    WordUnderMouse word{.mouse = {mbRight, {}, point}};
    editor_.DoMouseDownWord(hit.place, word);
    handled = word.didSpellPopup || (word.abort && !editor_.input.popupAfterMouseDownWord);
  }
  // The handler is called even if a menu has been shown already. The general menu opens only if
  // the request is still open after it.
  Fire(events_.OnContextPopup, point, handled);
  if (handled || !events_.PopupMenu) return handled;
  events_.PopupMenu(window_.ClientToScreen(point));
  return true;
}

}  // namespace vexa
