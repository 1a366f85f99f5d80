/* A two-page invoice: a logo, a table, totals, links, an outline and a watermark.
 *
 *     cc examples/invoice.c -Iinclude -Lbuild -lvexa -o invoice && LD_LIBRARY_PATH=build ./invoice
 */
#include <stdio.h>
#include <stdlib.h>

#include "vexa/vexa.h"

enum { PageWidth = 595, PageHeight = 842, Left = 56, Right = 539, RowHeight = 20 };
enum { Ink = 0x3A2A1F, Accent = 0x8A5A1E, Pale = 0xF7F1E9, Grey = 0x8C8279, White = 0xFFFFFF };

typedef struct {
  const VEXA_Char *text;
  int quantity, cents;
} Item;

static const Item items[] = {
    {u"Letter paper A4, 100 g, 500 sheets", 12, 890},  {u"Letter paper A4, 160 g, 250 sheets", 4, 1150},
    {u"Envelopes DL with window, box of 500", 3, 2190}, {u"Envelopes C4, box of 250", 2, 2475},
    {u"Ring binders, blue, 70 mm", 20, 215},            {u"Ring binders, red, 70 mm", 10, 215},
    {u"Dividers, 12 tabs", 15, 140},                    {u"Pencils HB, dozen", 6, 495},
    {u"Felt pens, four colours", 8, 620},               {u"Ink cartridges, black, pack of 6", 5, 380},
    {u"Sticky notes 76 \u00D7 76 mm, dozen", 4, 1090},  {u"Paper clips 32 mm, 1,000", 3, 270},
    {u"Staples 24/6, 5,000", 4, 315},                   {u"Adhesive tape 19 mm \u00D7 33 m", 10, 129},
    {u"Desk calendar 2027", 7, 950},                    {u"Wall planner 2027", 2, 1280},
    {u"Notebooks A5, squared, 80 sheets", 25, 275},     {u"Notebooks A4, lined, 80 sheets", 15, 390},
    {u"Whiteboard markers, set of 4", 6, 780},          {u"Whiteboard cleaner, 250 ml", 3, 560},
    {u"Archive boxes, 100 mm, pack of 20", 2, 3190},    {u"Label sheets, 24 a page, 100 sheets", 4, 1425},
    {u"Rubber stamp \u201Cr\u00E9sum\u00E9\u201D", 1, 1890}, {u"Delivery and packing", 1, 1450},
};
enum { ItemCount = sizeof items / sizeof *items, FirstPageItems = 18 };

/* A number as text, with so many decimals. It stays until the next call. */
static const VEXA_Char *number(int value, int decimals) {
  static VEXA_Char text[16];
  char digits[16];
  int i;
  if (decimals)
    snprintf(digits, sizeof digits, "%d.%02d", value / 100, value % 100);
  else
    snprintf(digits, sizeof digits, "%d", value);
  for (i = 0; digits[i]; ++i) text[i] = (VEXA_Char)digits[i];
  text[i] = 0;
  return text;
}

static void write(intptr_t page, int x, int y, int align, int size, int style, int colour, const VEXA_Char *text) {
  vexa_DcSetFont(page, u"Arial", -size, style);
  vexa_DcSetTextColour(page, colour);
  vexa_DcSetTextAlign(page, align | VEXA_ALIGN_BASELINE);
  vexa_DcTextOut(page, x, y, text, -1);
}

static void logo(intptr_t page, int x, int y) {
  int sheet;
  vexa_DcSetPen(page, VEXA_PEN_CLEAR, 0, 0);
  for (sheet = 0; sheet < 3; ++sheet) {
    const int32_t corners[] = {x + 8 * sheet,      y + 26 - 6 * sheet, x + 22 + 8 * sheet, y + 18 - 6 * sheet,
                               x + 22 + 8 * sheet, y + 36 - 6 * sheet, x + 8 * sheet,      y + 44 - 6 * sheet};
    vexa_DcSetBrush(page, VEXA_BRUSH_SOLID, sheet == 0 ? 0xE3CDB0 : sheet == 1 ? 0xBF9458 : Accent);
    vexa_DcPolygon(page, corners, 4);
  }
  write(page, x + 50, y + 26, VEXA_ALIGN_LEFT, 17, VEXA_FONT_BOLD, Ink, u"Larkfield Paper");
  write(page, x + 50, y + 39, VEXA_ALIGN_LEFT, 8, 0, Grey, u"STATIONERY SINCE 1987");
}

static void letterhead(int pdf, intptr_t page, int pageNumber) {
  logo(page, Left, 40);
  write(page, Right, 58, VEXA_ALIGN_RIGHT, 8, 0, Grey, u"14 Mill Lane, Larkfield LK3 8QD");
  write(page, Right, 70, VEXA_ALIGN_RIGHT, 8, 0, Accent, u"www.larkfield.example");
  VEXA_Hyperlink(pdf, Right - 90, 62, 90, 12, u"https://www.larkfield.example/");

  vexa_DcSetPen(page, VEXA_PEN_SOLID, 1, 0xE3CDB0);
  vexa_DcMoveTo(page, Left, 796);
  vexa_DcLineTo(page, Right, 796);
  write(page, Left, 810, VEXA_ALIGN_LEFT, 8, 0, Grey, u"Larkfield Paper Ltd \u00B7 VAT GB 000 0000 00 \u00B7 IBAN GB00 LARK 0000 0000 0000 00");
  write(page, Right, 810, VEXA_ALIGN_RIGHT, 8, 0, Grey, pageNumber == 1 ? u"Page 1 of 2" : u"Page 2 of 2");
}

/* Draws the rows from first to last and answers where the table ends. */
static int table(intptr_t page, int y, int first, int last) {
  int i;
  vexa_DcFillRect(page, Left, y, Right, y + RowHeight, Accent);
  write(page, Left + 8, y + 13, VEXA_ALIGN_LEFT, 9, VEXA_FONT_BOLD, White, u"Item");
  write(page, 360, y + 13, VEXA_ALIGN_RIGHT, 9, VEXA_FONT_BOLD, White, u"Quantity");
  write(page, 446, y + 13, VEXA_ALIGN_RIGHT, 9, VEXA_FONT_BOLD, White, u"Price \u20AC");
  write(page, Right - 8, y + 13, VEXA_ALIGN_RIGHT, 9, VEXA_FONT_BOLD, White, u"Total \u20AC");
  y += RowHeight;
  for (i = first; i < last; ++i, y += RowHeight) {
    if (i % 2) vexa_DcFillRect(page, Left, y, Right, y + RowHeight, Pale);
    write(page, Left + 8, y + 13, VEXA_ALIGN_LEFT, 9, 0, Ink, items[i].text);
    write(page, 360, y + 13, VEXA_ALIGN_RIGHT, 9, 0, Ink, number(items[i].quantity, 0));
    write(page, 446, y + 13, VEXA_ALIGN_RIGHT, 9, 0, Ink, number(items[i].cents, 2));
    write(page, Right - 8, y + 13, VEXA_ALIGN_RIGHT, 9, 0, Ink, number(items[i].quantity * items[i].cents, 2));
  }
  return y;
}

static void total(intptr_t page, int y, const VEXA_Char *name, int cents, int style) {
  write(page, 446, y, VEXA_ALIGN_RIGHT, 10, style, Ink, name);
  write(page, Right - 8, y, VEXA_ALIGN_RIGHT, 10, style, Ink, number(cents, 2));
}

/* Recorded once, placed on every page below what is drawn there. */
static void watermark(int pdf) {
  intptr_t form;
  VEXA_StartWatermarkEx(pdf, u"copy", PageWidth, PageHeight);
  form = VEXA_DC(pdf);
  vexa_DcSetFontAngle(form, 550);
  vexa_DcSetFont(form, u"Arial", -150, VEXA_FONT_BOLD);
  vexa_DcSetFontAngle(form, 550);
  vexa_DcSetTextColour(form, 0xF3F3F3);
  vexa_DcSetTextAlign(form, VEXA_ALIGN_CENTRE | VEXA_ALIGN_BASELINE);
  vexa_DcTextOut(form, 340, 480, u"COPY", -1);
  VEXA_EndWatermark(pdf);
}

static void firstPage(int pdf) {
  intptr_t page;
  VEXA_StartPageEx(pdf, PageWidth, PageHeight, 0);
  VEXA_DrawWatermark(pdf, u"copy", 0);
  page = VEXA_DC(pdf);
  letterhead(pdf, page, 1);
  VEXA_Outline(pdf, 0, Left, 100, u"invoice", u"Invoice 2026-1187");
  VEXA_Outline(pdf, 1, Left, 260, u"items", u"Items");

  write(page, Left, 138, VEXA_ALIGN_LEFT, 10, 0, Ink, u"Hollis & Wren Architects");
  write(page, Left, 152, VEXA_ALIGN_LEFT, 10, 0, Ink, u"Ms Zo\u00EB Hollis");
  write(page, Left, 166, VEXA_ALIGN_LEFT, 10, 0, Ink, u"3 Canal Street");
  write(page, Left, 180, VEXA_ALIGN_LEFT, 10, 0, Ink, u"Marlbridge MB1 4TT");
  write(page, 400, 138, VEXA_ALIGN_LEFT, 9, 0, Grey, u"Date");
  write(page, Right, 138, VEXA_ALIGN_RIGHT, 9, 0, Ink, u"26 December 2026");
  write(page, 400, 152, VEXA_ALIGN_LEFT, 9, 0, Grey, u"Customer");
  write(page, Right, 152, VEXA_ALIGN_RIGHT, 9, 0, Ink, u"40218");
  write(page, 400, 166, VEXA_ALIGN_LEFT, 9, 0, Grey, u"Due");
  write(page, Right, 166, VEXA_ALIGN_RIGHT, 9, 0, Ink, u"25 January 2027");

  write(page, Left, 232, VEXA_ALIGN_LEFT, 20, VEXA_FONT_BOLD, Ink, u"Invoice 2026-1187");
  table(page, 256, 0, FirstPageItems);
  write(page, Right, 660, VEXA_ALIGN_RIGHT, 9, VEXA_FONT_ITALIC, Grey, u"continued on the next page");
  VEXA_EndPage(pdf);
}

static void lastPage(int pdf) {
  int i, y, net = 0;
  intptr_t page;
  for (i = 0; i < ItemCount; ++i) net += items[i].quantity * items[i].cents;

  VEXA_StartPageEx(pdf, PageWidth, PageHeight, 0);
  VEXA_DrawWatermark(pdf, u"copy", 0);
  page = VEXA_DC(pdf);
  letterhead(pdf, page, 2);
  y = table(page, 120, FirstPageItems, ItemCount);
  VEXA_Outline(pdf, 0, Left, y, u"total", u"Total and payment");
  total(page, y + 24, u"Net", net, 0);
  total(page, y + 40, u"VAT 20 %", net / 5, 0);
  vexa_DcSetPen(page, VEXA_PEN_SOLID, 1, Accent);
  vexa_DcMoveTo(page, 370, y + 48);
  vexa_DcLineTo(page, Right, y + 48);
  total(page, y + 64, u"To pay", net + net / 5, VEXA_FONT_BOLD);

  VEXA_SetTextDefaultAttr(pdf, u"Arial", 10);
  VEXA_TextRect(pdf, Left, y + 110, Right - Left, 90,
                u"Thank you for your order. Please pay within 30 days and name the number of the invoice. Paper that is "
                u"still in its wrapping can be returned until the end of March; we fetch it on our next delivery.\n"
                u"Questions? Write to us, or ring 01632 960 118 on weekdays from eight to five.",
                0);
  VEXA_EndPage(pdf);
}

static void report(intptr_t environment, int32_t error, const void *text, int32_t length) {
  int32_t i;
  (void)environment;
  fprintf(stderr, "Error %d: ", (int)error);
  for (i = 0; i < length; ++i) fputc(((const VEXA_Char *)text)[i], stderr);
  fputc('\n', stderr);
}

int main(void) {
  int32_t pdf = VEXA_Initialize();
  VEXA_SetCallback(pdf, VEXA_ON_ERROR, report);
  VEXA_SetSProp(pdf, VEXA_S_TITLE, u"Invoice 2026-1187");
  VEXA_SetSProp(pdf, VEXA_S_AUTHOR, u"Larkfield Paper Ltd");
  VEXA_SetIProp(pdf, VEXA_I_PAGE_MODE, 1);
  VEXA_SetIProp(pdf, VEXA_I_FONT_MODE, 5);
  if (!VEXA_BeginDoc(pdf, u"invoice.pdf", VEXA_TO_FILE)) return EXIT_FAILURE;
  watermark(pdf);
  firstPage(pdf);
  lastPage(pdf);
  VEXA_EndDoc(pdf);
  VEXA_Finalize(pdf);
  puts("invoice.pdf is ready.");
  return EXIT_SUCCESS;
}
