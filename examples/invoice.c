/* A two-page invoice: a logo, a table, totals, links, an outline and a watermark.
 *
 *     cc examples/invoice.c -Iinclude -Lbuild -lvexa -o invoice && LD_LIBRARY_PATH=build ./invoice
 */
#include <stdio.h>
#include <stdlib.h>

#include "vexa/vexa.h"

/* Draws an invoice whose figures are all worked out from one list of items. The shared parts are
   recorded by letterhead before the first page, and startPage places them on each page and hands
   back the drawing context that the helpers write to. Positions grow downwards from the top of the
   page; table returns where it ended, and what follows is placed relative to that. Properties and
   the error callback are set before VEXA_BeginDoc, and the pages are drawn in order before
   VEXA_EndDoc. */
enum { PageWidth = 595, PageHeight = 842, Left = 56, Right = 539, RowHeight = 21 };
enum {
  Ink = 0x3A2A1F,
  Accent = 0x8A5A1E,
  Pale = 0xF9F4EE,
  Line = 0xE3D6C6,
  Grey = 0x8C8279,
  White = 0xFFFFFF
};

typedef struct {
  const VEXA_Char* text;
  /* The price is for one piece, in whole cents, so that sums stay exact: 12 at 890 make 10680, or
     106.80. */
  int quantity, cents;
} Item;

static const Item items[] = {
    {u"Letter paper A4, 100 g, 500 sheets", 12, 890},
    {u"Letter paper A4, 160 g, 250 sheets", 4, 1150},
    {u"Envelopes DL with window, box of 500", 3, 2190},
    {u"Envelopes C4, box of 250", 2, 2475},
    {u"Ring binders, blue, 70 mm", 20, 215},
    {u"Ring binders, red, 70 mm", 10, 215},
    {u"Dividers, 12 tabs", 15, 140},
    {u"Pencils HB, dozen", 6, 495},
    {u"Felt pens, four colours", 8, 620},
    {u"Ink cartridges, black, pack of 6", 5, 380},
    {u"Sticky notes 76 \u00D7 76 mm, dozen", 4, 1090},
    {u"Paper clips 32 mm, 1,000", 3, 270},
    {u"Staples 24/6, 5,000", 4, 315},
    {u"Adhesive tape 19 mm \u00D7 33 m", 10, 129},
    {u"Desk calendar 2027", 7, 950},
    {u"Wall planner 2027", 2, 1280},
    {u"Notebooks A5, squared, 80 sheets", 25, 275},
    {u"Notebooks A4, lined, 80 sheets", 15, 390},
    {u"Whiteboard markers, set of 4", 6, 780},
    {u"Whiteboard cleaner, 250 ml", 3, 560},
    {u"Archive boxes, 100 mm, pack of 20", 2, 3190},
    {u"Label sheets, 24 a page, 100 sheets", 4, 1425},
    {u"Rubber stamp \u201Cr\u00E9sum\u00E9\u201D", 1, 1890},
    {u"Delivery and packing", 1, 1450},
};
/* There are 24 items, so 19 rows go on the first page and 5 on the last. A larger first share
   pushes the table towards the footer rule at 792; it now ends at 666. */
enum { ItemCount = sizeof items / sizeof *items, FirstPageItems = 19 };

/* Cents as text: 1,159.38. It stays until the next call. */
static const VEXA_Char* money(int cents) {
  /* One buffer serves all calls, so a result must be drawn before money is called again. */
  static VEXA_Char text[16];
  char digits[16];
  int i;
  if (cents < 100000)
    snprintf(digits, sizeof digits, "%d.%02d", cents / 100, cents % 100);
  else
    snprintf(digits, sizeof digits, "%d,%03d.%02d", cents / 100000, cents / 100 % 1000, cents % 100);
  for (i = 0; digits[i]; ++i) text[i] = (VEXA_Char)digits[i];
  text[i] = 0;
  return text;
}

static const VEXA_Char* quantity(int value) {
  /* Holds two digits and a zero, so values must lie between 0 and 99. The third element is never
     written and stays zero, which ends a text such as 12; for 7 the second element ends it. */
  static VEXA_Char text[3];
  text[0] = (VEXA_Char)(value < 10 ? '0' + value : '0' + value / 10);
  text[1] = (VEXA_Char)(value < 10 ? 0 : '0' + value % 10);
  return text;
}

/* The item at last is not counted. Thus sum(first, first + 1) is the total of one row, and an
   empty range gives 0. */
static int sum(int first, int last) {
  int cents = 0;
  for (; first < last; ++first) cents += items[first].quantity * items[first].cents;
  return cents;
}

/* Font, colour and alignment are set anew for each text, so no call depends on what was written
   before it. Because of the baseline flag, y is the line the letters stand on, not their top. */
static void write(intptr_t page, int x, int y, int align, int size, int style, int colour,
                  const VEXA_Char* text) {
  vexa_DcSetFont(page, u"Arial", -size, style);
  vexa_DcSetTextColour(page, colour);
  vexa_DcSetTextAlign(page, align | VEXA_ALIGN_BASELINE);
  vexa_DcTextOut(page, x, y, text, -1);
}

static void rule(intptr_t page, int left, int right, int y, int colour) {
  vexa_DcSetPen(page, VEXA_PEN_SOLID, 0, colour);
  vexa_DcMoveTo(page, left, y);
  vexa_DcLineTo(page, right, y);
}

/* Three sheets of paper. */
static void sheets(intptr_t page, int x, int y, int size, int back, int middle, int front) {
  int i;
  vexa_DcSetPen(page, VEXA_PEN_CLEAR, 0, 0);
  /* The back sheet is drawn first, and each later one lies 4 sizes further right and 3 higher,
     covering part of it. With size 2 at x 56 the left edges are 56, 64 and 72, and the front sheet
     ends at 94, clear of the company name at 106. */
  for (i = 0; i < 3; ++i) {
    const int left = x + 4 * i * size, top = y + (9 - 3 * i) * size, right = left + 11 * size;
    /* The corners go round the sheet. The left side is 4 sizes lower than the right one, which
       gives the slant. */
    const int32_t corners[] = {left,  top + 4 * size, right, top,
                               right, top + 9 * size, left,  top + 13 * size};
    vexa_DcSetBrush(page, VEXA_BRUSH_SOLID, i == 0 ? back : i == 1 ? middle : front);
    vexa_DcPolygon(page, corners, 4);
  }
}

/* What all pages share is recorded once, and placed below the drawings of each page. */
static void letterhead(int pdf) {
  intptr_t form;
  VEXA_StartWatermarkEx(pdf, u"letterhead", PageWidth, PageHeight);
  /* Asked for after the watermark is started, so that the drawing goes into the recording and not
     onto a page. */
  form = VEXA_DC(pdf);
  /* The large pale sheets come first, so that the rest of the letterhead lies on top of them. */
  sheets(form, 280, 490, 13, 0xFDFBF9, 0xFCF9F6, 0xFBF7F2);

  sheets(form, Left, 36, 2, 0xE3CDB0, 0xBF9458, Accent);
  write(form, Left + 50, 66, VEXA_ALIGN_LEFT, 17, VEXA_FONT_BOLD, Ink, u"Larkfield Paper");
  write(form, Left + 50, 79, VEXA_ALIGN_LEFT, 8, 0, Grey, u"STATIONERY SINCE 1987");
  write(form, Right, 54, VEXA_ALIGN_RIGHT, 8, 0, Grey, u"14 Mill Lane, Larkfield LK3 8QD");
  write(form, Right, 66, VEXA_ALIGN_RIGHT, 8, 0, Grey, u"01632 960 118");
  write(form, Right, 78, VEXA_ALIGN_RIGHT, 8, 0, Accent, u"www.larkfield.example");

  rule(form, Left, Right, 792, Line);
  write(form, Left, 808, VEXA_ALIGN_LEFT, 8, 0, Grey,
        u"Larkfield Paper Ltd \u00B7 Registered in England 00000000 \u00B7 VAT GB 000 0000 00");
  VEXA_EndWatermark(pdf);
}

/* Answers where to draw. */
static intptr_t startPage(int pdf, const VEXA_Char* number) {
  intptr_t page;
  VEXA_StartPageEx(pdf, PageWidth, PageHeight, 0);
  /* Placed before anything else is drawn on the page, so the contents cover the pale sheets. */
  VEXA_DrawWatermark(pdf, u"letterhead", 0);
  /* The letterhead holds only the text of the web address; the link is laid over it on each page.
     Its area runs from 69 to 81, around the baseline at 78. */
  VEXA_Hyperlink(pdf, Right - 90, 69, 90, 12, u"https://www.larkfield.example/");
  page = VEXA_DC(pdf);
  write(page, Right, 808, VEXA_ALIGN_RIGHT, 8, 0, Grey, number);
  return page;
}

static void detail(intptr_t page, int y, const VEXA_Char* name, const VEXA_Char* value) {
  write(page, 392, y, VEXA_ALIGN_LEFT, 9, 0, Grey, name);
  write(page, Right, y, VEXA_ALIGN_RIGHT, 9, 0, Ink, value);
}

static void amount(intptr_t page, int y, int style, const VEXA_Char* name, int cents) {
  write(page, 452, y, VEXA_ALIGN_RIGHT, 9, style, Ink, name);
  /* The right edge is 8 points inside the table, as in the last column of table, so the sums line
     up with the row totals. */
  write(page, Right - 8, y, VEXA_ALIGN_RIGHT, 9, style, Ink, money(cents));
}

/* Draws the rows from first to last and answers where the table ends. */
static int table(intptr_t page, int y, int first, int last) {
  /* On entry y is the top of the heading row, and the heading is repeated on each page that calls
     this. */
  vexa_DcFillRect(page, Left, y, Right, y + RowHeight, Accent);
  write(page, Left + 8, y + 14, VEXA_ALIGN_LEFT, 9, VEXA_FONT_BOLD, White, u"Item");
  write(page, 366, y + 14, VEXA_ALIGN_RIGHT, 9, VEXA_FONT_BOLD, White, u"Quantity");
  write(page, 452, y + 14, VEXA_ALIGN_RIGHT, 9, VEXA_FONT_BOLD, White, u"Price \u00A3");
  write(page, Right - 8, y + 14, VEXA_ALIGN_RIGHT, 9, VEXA_FONT_BOLD, White, u"Total \u00A3");
  /* In the loop y is the top of the current row: its texts stand 14 below and its rule closes it
     at the bottom. After the loop y is the bottom of the last row, for page 1 246 + 21 + 19 * 21 =
     666. */
  for (y += RowHeight; first < last; ++first, y += RowHeight) {
    write(page, Left + 8, y + 14, VEXA_ALIGN_LEFT, 9, 0, Ink, items[first].text);
    write(page, 366, y + 14, VEXA_ALIGN_RIGHT, 9, 0, Ink, quantity(items[first].quantity));
    write(page, 452, y + 14, VEXA_ALIGN_RIGHT, 9, 0, Ink, money(items[first].cents));
    write(page, Right - 8, y + 14, VEXA_ALIGN_RIGHT, 9, 0, Ink, money(sum(first, first + 1)));
    rule(page, Left, Right, y + RowHeight, Line);
  }
  return y;
}

static void firstPage(int pdf) {
  int y;
  const intptr_t page = startPage(pdf, u"Page 1 of 2");
  VEXA_Outline(pdf, 0, 0, 0, u"invoice", u"Invoice 2026-1187");
  /* The table starts at 246, so this position is just above its heading. */
  VEXA_Outline(pdf, 1, 0, 240, u"items", u"Items");

  write(page, Left, 132, VEXA_ALIGN_LEFT, 10, 0, Ink, u"Hollis & Wren Architects");
  write(page, Left, 146, VEXA_ALIGN_LEFT, 10, 0, Ink, u"Ms Zo\u00EB Hollis");
  write(page, Left, 160, VEXA_ALIGN_LEFT, 10, 0, Ink, u"3 Canal Street");
  write(page, Left, 174, VEXA_ALIGN_LEFT, 10, 0, Ink, u"Marlbridge MB1 4TT");
  detail(page, 132, u"Date", u"26 December 2026");
  detail(page, 146, u"Customer", u"40218");
  detail(page, 160, u"Your order", u"HW-553");
  detail(page, 174, u"Payable by", u"25 January 2027");

  write(page, Left, 226, VEXA_ALIGN_LEFT, 20, VEXA_FONT_BOLD, Ink, u"Invoice 2026-1187");
  y = table(page, 246, 0, FirstPageItems);
  amount(page, y + 18, VEXA_FONT_BOLD, u"Carried forward", sum(0, FirstPageItems));
  write(page, Left + 8, y + 18, VEXA_ALIGN_LEFT, 9, 0, Accent, u"Total and payment: page 2");
  /* The target is the bookmark of the same name that lastPage sets, so the two names must stay
     equal. The area surrounds the text written at y + 18. */
  VEXA_Hyperlink(pdf, Left + 8, y + 8, 112, 14, u"payment");
  VEXA_EndPage(pdf);
}

static void lastPage(int pdf) {
  /* The tax is a fifth of the net sum, and the division drops a part of a cent. Here 96615 gives
     exactly 19323, so 115938 is to be paid. */
  const int net = sum(0, ItemCount), vat = net / 5;
  const intptr_t page = startPage(pdf, u"Page 2 of 2");
  int y = table(page, 118, FirstPageItems, ItemCount);
  /* Worked out from the same range as the sum carried forward on page 1, so the two always agree. */
  amount(page, y + 18, 0, u"Brought forward", sum(0, FirstPageItems));
  amount(page, y + 42, 0, u"Net", net);
  amount(page, y + 58, 0, u"VAT 20 %", vat);
  vexa_DcFillRect(page, 366, y + 68, Right, y + 94, Accent);
  write(page, 452, y + 85, VEXA_ALIGN_RIGHT, 11, VEXA_FONT_BOLD, White, u"To pay \u00A3");
  write(page, Right - 8, y + 85, VEXA_ALIGN_RIGHT, 11, VEXA_FONT_BOLD, White, money(net + vat));

  /* The table ends at 244 and the box with the sum to pay 94 below that, so the payment panel
     starts 32 points under the box, at 370. */
  y += 126;
  /* The bookmark lies 20 points above the panel, which leaves some space over it when the link is
     followed. */
  VEXA_Bookmark(pdf, 0, y - 20, u"payment");
  VEXA_Outline(pdf, 0, 0, y - 20, 0, u"Payment");
  vexa_DcFillRect(page, Left, y, Right, y + 76, Pale);
  write(page, Left + 14, y + 22, VEXA_ALIGN_LEFT, 11, VEXA_FONT_BOLD, Ink, u"Payment by bank transfer");
  write(page, Left + 14, y + 42, VEXA_ALIGN_LEFT, 9, 0, Grey, u"Account");
  write(page, Left + 74, y + 42, VEXA_ALIGN_LEFT, 9, 0, Ink, u"GB00 LARK 0000 0000 0000 00");
  write(page, Left + 14, y + 58, VEXA_ALIGN_LEFT, 9, 0, Grey, u"Reference");
  write(page, Left + 74, y + 58, VEXA_ALIGN_LEFT, 9, 0, Ink, u"2026-1187");
  write(page, 320, y + 42, VEXA_ALIGN_LEFT, 9, 0, Grey, u"Payable by");
  write(page, 380, y + 42, VEXA_ALIGN_LEFT, 9, 0, Ink, u"25 January 2027");

  /* A text box breaks the lines itself. */
  VEXA_SetTextDefaultAttr(pdf, 0, 0);
  VEXA_SetTextAttrEx(pdf, u"Arial", 10, 1, 0, 0, 0, Ink);
  VEXA_TextRect(pdf, Left, y + 100, Right - Left, 120,
                u"Thank you for your order. Paper that is still in its wrapping can be returned until the "
                u"end of March; "
                u"we fetch it on our next delivery.\n\n"
                u"Questions? Write to accounts@larkfield.example, or ring us on weekdays from eight to five.",
                0);
  VEXA_EndPage(pdf);
}

/* The text comes with its length in 16-bit units, so the loop counts and does not look for a
   closing zero. */
static void report(intptr_t environment, int32_t error, const void* text, int32_t length) {
  int32_t i;
  (void)environment;
  fprintf(stderr, "Error %d: ", (int)error);
  for (i = 0; i < length; ++i) fputc(((const VEXA_Char*)text)[i], stderr);
  fputc('\n', stderr);
}

int main(void) {
  int32_t pdf = VEXA_Initialize();
  /* Set before the document is begun, so that a failure to open the file is reported as well. */
  VEXA_SetCallback(pdf, VEXA_ON_ERROR, report);
  VEXA_SetSProp(pdf, VEXA_S_TITLE, u"Invoice 2026-1187");
  VEXA_SetSProp(pdf, VEXA_S_AUTHOR, u"Larkfield Paper Ltd");
  VEXA_SetIProp(pdf, VEXA_I_PAGE_MODE, 1);
  VEXA_SetIProp(pdf, VEXA_I_FONT_MODE, 5);
  if (!VEXA_BeginDoc(pdf, u"invoice.pdf", VEXA_TO_FILE)) return EXIT_FAILURE;
  letterhead(pdf);
  firstPage(pdf);
  lastPage(pdf);
  /* The result is kept until the environment is finalized, which must happen whether or not the
     file was completed. */
  const int32_t done = VEXA_EndDoc(pdf);
  VEXA_Finalize(pdf);
  if (!done) return EXIT_FAILURE;
  puts("invoice.pdf is ready.");
  return EXIT_SUCCESS;
}
