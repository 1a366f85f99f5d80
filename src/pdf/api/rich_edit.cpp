#include "pdf/api/rich_edit.h"

#include "pdf/api/document_calls.h"
#include "platform/runtime/numbers.h"

namespace vexa {

RichEditPage HalfInchMargins(const TVEXA_Enviroment& e) {
  return {double(e.PDFWidth) / e.PDFXRes, double(e.PDFHeight) / e.PDFYRes, 0.5, 0.5, 0.5, 0.5};
}

void PrintRichEdit(TVEXA_Enviroment& e, const VEXA_RichEdit* control, const RichEditPage& page) {
  if (e.RefusesToEnd() || !VEXA_BeginDocRequired(e) || !control || !control->TextLength || !control->Print)
    return;
  auto twips = [](double inches) { return Round(inches * 1440); };
  int32_t columns = std::max(e.RichEditColumns, 1);
  double columnWidth = page.width / columns;
  int32_t length = control->TextLength(control->context);
  int32_t column = 0;
  int32_t position = 0;
  while (true) {
    if (column == 0) StartPage(e, Round(page.width * e.PDFXRes), Round(page.height * e.PDFYRes), 0);
    if (!VEXA_GetPageCanvas(e)) break;
    int32_t offset = twips(column * columnWidth);
    int32_t next = control->Print(control->context, e.Canvas.DeviceContextHandle(), offset + twips(page.left),
                                  twips(page.top), offset + twips(columnWidth - page.right),
                                  twips(page.height - page.bottom), position);
    // A control that prints nothing in a box too small for it would go on for ever.
    bool ends = next <= position || next >= length;
    position = next;
    if (++column == columns) column = 0;
    if (ends) break;
    if (column == 0) EndPage(e);
  }
  if (e.State >= kPage) EndPage(e);
}

}  // namespace vexa
