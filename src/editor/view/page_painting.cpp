// Painting pages, or the text as one band, on a canvas of the caller's.
#include "editor/editor.h"
#include "editor/objects/editor_change.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/restored.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/basics/units.h"

namespace vexa {

// The layout is brought up to date before counting, so the number fits the text as it stands now.
// PaintPageOnCanvas updates in the same way and so works from the same pages.
int EditorView::PageCount() {
  UpdateLayout();
  return Memo()->PaintPageCount();
}

// A null canvas throws before any layout work is done. False means that the engine found no page
// of that number, and then nothing is painted.
bool EditorView::PaintPageOnCanvas(TCanvas* canvas, const PagePaintRequest& request) {
  if (!canvas) throw Error("Canvas may not be nil!");
  UpdateLayout();
  if (!Memo()->PaintPage(request.paintPageNr)) return false;
  // The flag is raised only after UpdateLayout has run and covers just the painting. Restored puts
  // back the former value on leaving, also when the painting throws.
  const Restored painting(layoutInUse_, true);
  Memo()->PaintRTFPage(*canvas, request);
  return true;
}

// Translates the print modes and the zoom into a request for PaintPageOnCanvas, whose result it
// returns, so false again stands for a page that is not there.
bool EditorView::PrintPageOnCanvas(TCanvas& canvas, const TQXRect& rect, int page, TPrintPageMode mode,
                                   int zoom) {
  TQXPaintModes paintMode;
  // Two modes are turned round on the way: the selection is shown unless ppmIgnoreSelection is
  // given, and watermarks are left out unless ppmUseEvents is given.
  paintMode.Put(qxpShowSelection, !mode.Has(ppmIgnoreSelection));
  paintMode.Put(qxpWhiteIsTransparent, mode.Has(ppmPaintTransparent));
  paintMode.Put(qxpTextAsBlocks, mode.Has(ppmDrawSmallAsBlock));
  paintMode.Put(qxpShowMargins, mode.Has(ppmPrintFrame));
  paintMode.Put(qxpInPaintForVexa, mode.Has(ppmForPDFOutput));
  paintMode.Put(qxpNoWatermarks, !mode.Has(ppmUseEvents));
  // The zoom reaches the engine as a resolution. 0 counts as 100 percent, and 50 gives half the
  // pixels per inch of the screen.
  const int resolution = MulDiv(QXScreenPixelsPerInch, zoom == 0 ? 100 : zoom, 100);
  // The size of the rectangle counts only in the direction that a stretch mode names. Otherwise 0
  // is passed, and only the left and top of the rectangle are used.
  return PaintPageOnCanvas(&canvas, {.paintPageNr = page,
                                     .x = rect.left,
                                     .y = rect.top,
                                     .pw = mode.Has(ppmStretchWidth) ? rect.Width() : 0,
                                     .ph = mode.Has(ppmStretchHeight) ? rect.Height() : 0,
                                     .paintMode = paintMode,
                                     .destXRes = resolution,
                                     .destYRes = resolution,
                                     .pageMode = {qxUseProvidedWidthHeight}});
}

// Keeps the same order as PaintPageOnCanvas: the layout first, then the flag, then the painting.
// The result is the engine's own.
int EditorView::Draw(TCanvas& canvas, const DrawRequest& band) {
  UpdateLayout();
  const Restored painting(layoutInUse_, true);
  return Memo()->Draw(canvas, band);
}

int EditorView::Draw(TCanvas& canvas, const TQXRect& rect, int zoom, int startY, bool handlePageBreaks) {
  const double factor = zoom == 0 ? 1 : zoom / 100.0;
  const TQXPoint device = canvas.Context().DotsPerInch();
  const TQXSize window = canvas.Context().State().windowExtent;
  const TQXSize viewport = canvas.Context().State().viewportExtent;
  // The resolution takes in the zoom and the mapping of the canvas. A device of 600 dots per inch
  // at 50 percent, with a viewport half as large as the window extent, gives 600 * 0.5 / 2 = 150.
  // The factor is a double, so fractions last until Round.
  return Draw(canvas, {.x = rect.left,
                       .y = rect.top,
                       .h = rect.Height(),
                       .xres = Round(device.x * factor * viewport.cx / window.cx),
                       .yres = Round(device.y * factor * viewport.cy / window.cy),
                       .startY = startY,
                       .handlePageBreaks = handlePageBreaks});
}

// Converts the bottom position in paintingState from the engine's pixels to twips: 192 pixels at
// 96 to the inch are 2880 twips. It neither paints nor updates the layout.
int EditorView::PrintBottomPos() const {
  return MulDiv(Memo()->paintingState.paintBottomPos, kTwipsPerInch, Memo()->CurrentYPixelsPerInch());
}

void EditorView::AssignPrintProperties(EditorView* source) {
  if (!source) return;
  // Two views of the same data share these character properties, so copying would put them onto
  // themselves. The format options are skipped along with them.
  if (source->RTFData() != RTFData()) {
    for (const TQXSpecialCharacterAttrKind kind : {qxInsertpoints, qxHyperlink, qxBookmarkedText, qxSPANStyle,
                                                   qxAutomaticText, qxProtectedText, qxFieldTextObjects})
      RTFData()->SpecialTextAttr(kind)->CopyPrintProps(*source->RTFData()->SpecialTextAttr(kind));
    SetFormatOptions(source->FormatOptions());
    SetFormatOptionsEx(source->FormatOptionsEx());
  }
  // From here on the settings belong to the view and not to the data, so they are copied even
  // between two views of one document.
  SetViewOptions(source->ViewOptions());
  const TQXRTFEnginePaint& from = *source->Memo();
  Memo()->painterEvents.OnCustomLinePaintBefore = from.painterEvents.OnCustomLinePaintBefore;
  Memo()->painterEvents.OnCustomLinePaintAfter = from.painterEvents.OnCustomLinePaintAfter;
  Memo()->OnGetAttributeColor = from.OnGetAttributeColor;
  events.OnTextObjGetText = source->events.OnTextObjGetText;
  OnPaintWatermark = source->OnPaintWatermark;
}

void EditorView::SetImageMode(TQXSetImageMode mode) {
  TQXTextObj* object = TextCursor()->SelectedObject();
  if (!object) return;
  // Only opens the dialog: no change is begun here and no undo is saved.
  if (mode == qxImgShowDialog) return void(OpenDialog(qxdiaImageProperties));
  // The undo needs the paragraph that holds the object. Changing is asked last, so it is not
  // called when there is nothing to change.
  if (!object->ParentPar() || !Changing()) return;
  const EditorChange change(*this);
  // Saved before the first setter runs, so that the undo holds the old wrap and anchor.
  if (change.WithUndo())
    RTFData()->UndoBufferSaveTo(object->ParentPar(), qxuSetObjectData, qxutChangeObject,
                                object->ParentPosInPar());
  const auto place = [object](TTextObjType anchor, TTextObjWrap wrap) {
    object->SetWrap(wrap);
    object->SetPositionMode(anchor);
  };
  // Wrapping text round an object needs one that is not placed as a character. Such an object is
  // anchored to its paragraph, while one on the page stays there: qxImgWrapLeft turns qxotChar
  // into qxotPar with qxwrLeft.
  const TTextObjType floating = object->PositionMode() == qxotChar ? qxotPar : object->PositionMode();
  switch (mode) {
    case qxImgShowDialog: break;
    case qxImgAsCharacter: object->SetPositionMode(qxotChar); break;
    case qxImgAutoWrapLeftOrRightPar: place(qxotPar, qxwrAutomatic); break;
    case qxImgAutoWrapLeftAndRightPar: place(qxotPar, qxwrBoth); break;
    case qxImgNoWrapPage: place(qxotPage, qxwrNone); break;
    case qxImgAutoWrapLeftAndRightPage: place(qxotPage, qxwrBoth); break;
    case qxImgWrapLeft: place(floating, qxwrLeft); break;
    case qxImgWrapRight: place(floating, qxwrRight); break;
    case qxImgWrapBoth: place(floating, qxwrBoth); break;
    case qxImgWrapNone: place(floating, qxwrNone); break;
    case qxImgAnchorPar: object->SetPositionMode(qxotPar); break;
    case qxImgAnchorPage: object->SetPositionMode(qxotPage); break;
    case qxImgToggleUnderText:
      object->Has(qxobjObjectUnderText) ? object->Exclude(qxobjObjectUnderText)
                                        : object->Include(qxobjObjectUnderText);
      break;
  }
  ReformatAll({}, true);
  ChangeApplied();
}

}  // namespace vexa
