#include "wordproc/engine/paint/engine_paint.h"

#include "platform/runtime/dates.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/basics/characters.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/basics/page_shadow.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

int QXLayoutResolution() {
  constexpr int kLayoutResolution = 600, kStepsOfScreenPixel = 8;
  return QXLayoutAtScreenResolution ? kStepsOfScreenPixel * QXScreenPixelsPerInch : kLayoutResolution;
}

TQXRTFEnginePaint::TQXRTFEnginePaint(TQXCustomRTFControl* editBox)
    : TQXRTFEngineEdit(editBox), startTicks_(TickCount()) {
  ++QXEngineCount;
  SetEditOptions({qxTableResizing, qxTableColumnResizing, qxClearAttrOnStyleChange, qxObjectMoving,
                  qxObjectResizingWidth, qxObjectResizingHeight, qxObjectResizingKeepRatio, qxObjectSelecting,
                  qxObjectDeletion, qxSpreadsheetCursorMovement, qxActivateUndo, qxActivateUndoHotkey,
                  qxMoveCPOnPageUpDown});
  const int resolution = QXLayoutResolution();
  SetCurrentPixelsPerInch(resolution, resolution);
  UpdateCodePage();
}

TQXRTFEnginePaint::~TQXRTFEnginePaint() {
  Unlink();
}

bool TQXRTFEnginePaint::RTLSupport() {
  return HasData() && RTFData()->Has(qxWriteRightToLeft);
}

void TQXRTFEnginePaint::SetRTLSupport(bool rightToLeft) {
  TQXFormatOptions options = RTFData()->FormatOptions();
  if (options.Has(qxWriteRightToLeft) && !rightToLeft)
    for (TParagraph* par = RTFData()->FirstPar(); par; par = par->GlobalNext()) par->Exclude(paprRightToLeft);
  options.Put(qxWriteRightToLeft, rightToLeft);
  RTFData()->SetFormatOptions(options);
}

bool TQXRTFEnginePaint::PageIsSelected(int pageNr) {
  bool selected = false;
  if (OnGetPageIsSelected) OnGetPageIsSelected(pageNr, selected);
  return selected;
}

Colour TQXRTFEnginePaint::DeskColor() const {
  return Has(qxPaintPageShade) ? QXPaintPageShadow(nullptr, {}, false, false) : painting.deskColor;
}

Colour TQXRTFEnginePaint::DeskColorTo() const {
  return Has(qxPaintPageShade) ? kNoColour : painting.deskColorTo;
}

void TQXRTFEnginePaint::ReformatAll(const ReformatOptions& options) {
  desktopMarks.desktopImages.clear();  // they belong to the pages
  TQXRTFEngineEdit::ReformatAll(options);
}

void TQXRTFEnginePaint::RemoveRTFData() {
  desktopMarks.desktopImages.clear();
  desktopMarks.popupRects.clear();
  TQXRTFEngineEdit::RemoveRTFData();
}

// Keys arrive as UTF-16 here, so there is no keyboard layout with a code page of its own.
int TQXRTFEnginePaint::UpdateCodePage() {
  constexpr int kArabicCodePage = 1256;
  codePage = painting.forcedArabicCharset && RTLSupport() ? kArabicCodePage : SystemCodePage();
  const int charset = QXCodePageToCharset(codePage);
  charSet = charset < 0 ? kDefaultFontCharset : charset;
  return codePage;
}

}  // namespace vexa
