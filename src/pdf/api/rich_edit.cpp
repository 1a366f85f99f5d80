#include "pdf/api/rich_edit.h"

#include "pdf/api/document_calls.h"
#include "platform/runtime/numbers.h"

namespace vexa {
namespace {

constexpr int32_t kTwips = 1440;  // an inch

int32_t Twips(double inches) {
  return Round(inches * kTwips);
}

// Has the control draw on a context of its own, since that of the page counts in the units of the
// environment. Returns where the text goes on.
int32_t PrintPart(TVEXA_Enviroment& e, const VEXA_RichEdit& control, const TQXRect& box, int32_t position) {
  TQXPageCanvas part;
  TCanvas& canvas = part.Open(MulDiv(e.LastWidth, kTwips, e.PDFXRes), MulDiv(e.LastHeight, kTwips, e.PDFYRes),
                              kTwips, kTwips);
  const size_t empty = canvas.Context().RecordedSize();
  const int32_t next = control.Print(control.context, part.DeviceContextHandle(), box.left, box.top,
                                     box.right, box.bottom, position);
  if (canvas.Context().RecordedSize() == empty || e.State < kPage) return next;
  PlayCanvas(e);  // what was drawn before lies beneath
  e.env->PlayMetafile(part.Finish(), CommandTrust::All, 0, 0, e.LastWidth, e.LastHeight,
                      kReferenceDotsPerInch, kReferenceDotsPerInch);
  return next;
}

}  // namespace

RichEditPage HalfInchMargins(const TVEXA_Enviroment& e) {
  return {double(e.PDFWidth) / e.PDFXRes, double(e.PDFHeight) / e.PDFYRes, 0.5, 0.5, 0.5, 0.5};
}

void PrintRichEdit(TVEXA_Enviroment& e, const VEXA_RichEdit* control, const RichEditPage& page) {
  if (e.RefusesToEnd() || !VEXA_BeginDocRequired(e) || !control || !control->TextLength || !control->Print)
    return;
  const int32_t columns = std::max(e.RichEditColumns, 1);
  const double columnWidth = page.width / columns;
  const int32_t length = control->TextLength(control->context);
  int32_t column = 0;
  int32_t position = 0;
  while (true) {
    if (column == 0) StartPage(e, Round(page.width * e.PDFXRes), Round(page.height * e.PDFYRes), 0);
    if (!VEXA_StartPageRequired(e)) break;
    const int32_t offset = Twips(column * columnWidth);
    const int32_t next =
        PrintPart(e, *control,
                  {offset + Twips(page.left), Twips(page.top), offset + Twips(columnWidth - page.right),
                   Twips(page.height - page.bottom)},
                  position);
    if (next < 0 || next >= length) break;
    // A control that prints nothing in a box too small for it would go on for ever.
    if (next <= position) {
      e.env->Error(qxeText, u"The text is not printed from character " + IntToStr16(next) +
                                u" on: the control finds no room for it on a page");
      break;
    }
    position = next;
    if (++column == columns) {
      column = 0;
      EndPage(e);
    }
  }
  if (e.State >= kPage) EndPage(e);
}

}  // namespace vexa
