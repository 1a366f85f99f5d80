/* Drawing for host programs: memory blocks, metafiles, bitmaps and device contexts, all named by numbers.
 *
 * A device context is where you draw: the open page of a document (VEXA_DC gives its number), a bitmap, or a
 * metafile that you record. Coordinates are whole numbers in units of the context: on a page those of the
 * document, on a bitmap pixels, in a recording 1/96 inch. y grows downward; rectangles leave out their right
 * and bottom edge. Colours are 0x00BBGGRR. Texts are UTF-16, with their length or -1 for "up to the zero".
 *
 *     intptr_t page = VEXA_DC(environment);
 *     vexa_DcSetFont(page, u"Arial", -12, VEXA_FONT_BOLD);
 *     vexa_DcTextOut(page, 40, 60, u"Invoice", -1);
 *     vexa_DcSetPen(page, VEXA_PEN_SOLID, 0, 0x808080);
 *     vexa_DcMoveTo(page, 40, 80);
 *     vexa_DcLineTo(page, 550, 80);
 *
 * Every number is checked. A function that gets a wrong one, or cannot do its work, answers 0 and changes
 * nothing; unless said otherwise, 1 means done. A number may be used by one thread at a time.
 */
#ifndef VEXA_CANVAS_H
#define VEXA_CANVAS_H

#include <stdint.h>

#ifndef VEXA_API
#define VEXA_API __attribute__((visibility("default")))
#endif

#ifdef __cplusplus
typedef char16_t VEXA_Char;
extern "C" {
#else
typedef uint16_t VEXA_Char; /* what u"..." is made of */
#endif

/* Memory blocks, for functions that take bytes by number. Without bytes the block is filled with zeros. */
VEXA_API intptr_t vexa_MemoryCreate(const void* bytes, int32_t length);
VEXA_API void* vexa_MemoryData(intptr_t memory); /* stays in place until the block is freed */
VEXA_API int32_t vexa_MemorySize(intptr_t memory);
VEXA_API void vexa_MemoryFree(intptr_t memory);

/* Metafiles: recorded drawings, enhanced (.emf) or old-style (.wmf). vexa.h says which of the commands in
 * their comments count. */
VEXA_API intptr_t vexa_MetafileCreate(const void* bytes, int32_t length);
VEXA_API int32_t vexa_MetafileSize(intptr_t metafile, int32_t* width, int32_t* height); /* in 0.01 mm */
VEXA_API intptr_t
vexa_MetafileToMemory(intptr_t metafile); /* the bytes of an .emf file as a new memory block */
VEXA_API void vexa_MetafileFree(intptr_t metafile);

/* Bitmaps. Pixels are blue, green, red and alpha (255 is solid), the top row first; stride is the distance of
 * two rows in bytes, 0 for rows without gaps. Without pixels the bitmap is white. */
VEXA_API intptr_t vexa_BitmapCreate(int32_t width, int32_t height, const void* bgra, int32_t stride);
VEXA_API int32_t vexa_BitmapRead(intptr_t bitmap, void* bgra, int32_t stride);
VEXA_API void vexa_BitmapFree(intptr_t bitmap);

/* Contexts of your own. Ending a recording frees its context and answers the number of a new metafile. What
 * was drawn on a bitmap is in its pixels once the context is freed. Contexts of pages are not yours to free.
 */
VEXA_API intptr_t vexa_DcCreateRecording(int32_t width, int32_t height); /* in 0.01 mm */
VEXA_API intptr_t vexa_DcEndRecording(intptr_t dc);
VEXA_API intptr_t vexa_DcCreateForBitmap(intptr_t bitmap);
VEXA_API int32_t vexa_DcFree(intptr_t dc);

/* Pens. Width 0 is the thinnest line that the device has. */
#define VEXA_PEN_SOLID 0
#define VEXA_PEN_DASH 1
#define VEXA_PEN_DOT 2
#define VEXA_PEN_DASHDOT 3
#define VEXA_PEN_DASHDOTDOT 4
#define VEXA_PEN_CLEAR 5
VEXA_API int32_t vexa_DcSetPen(intptr_t dc, int32_t style, int32_t width, int32_t colour);

/* Brushes fill shapes. */
#define VEXA_BRUSH_SOLID 0
#define VEXA_BRUSH_CLEAR 1
#define VEXA_BRUSH_HORIZONTAL 2
#define VEXA_BRUSH_VERTICAL 3
#define VEXA_BRUSH_FALLING 4
#define VEXA_BRUSH_RISING 5
#define VEXA_BRUSH_CROSS 6
#define VEXA_BRUSH_DIAGONAL_CROSS 7
VEXA_API int32_t vexa_DcSetBrush(intptr_t dc, int32_t style, int32_t colour);

/* Fonts. A negative height is that of the letters as fonts are measured (11 points are -11 where 72 units
 * make an inch), a positive one that of the whole line. A missing font is replaced. */
#define VEXA_FONT_BOLD 1
#define VEXA_FONT_ITALIC 2
#define VEXA_FONT_UNDERLINE 4
#define VEXA_FONT_STRIKEOUT 8
VEXA_API int32_t vexa_DcSetFont(intptr_t dc, const VEXA_Char* name, int32_t height, int32_t style);
VEXA_API int32_t vexa_DcSetFontAngle(intptr_t dc, int32_t angle); /* 0.1 degrees, against the clock */
VEXA_API int32_t vexa_DcSetTextColour(intptr_t dc, int32_t colour);

/* Where texts stand by their point: one of the first three and one of the last three, added. */
#define VEXA_ALIGN_LEFT 0
#define VEXA_ALIGN_RIGHT 2
#define VEXA_ALIGN_CENTRE 6
#define VEXA_ALIGN_TOP 0
#define VEXA_ALIGN_BOTTOM 8
#define VEXA_ALIGN_BASELINE 24
VEXA_API int32_t vexa_DcSetTextAlign(intptr_t dc, int32_t align);

VEXA_API int32_t vexa_DcTextOut(intptr_t dc, int32_t x, int32_t y, const VEXA_Char* text, int32_t length);
VEXA_API int32_t vexa_DcTextWidth(intptr_t dc, const VEXA_Char* text, int32_t length); /* the width */
/* Any of the pointers may be null. The height of a line is ascent + descent + leading. */
VEXA_API int32_t vexa_DcFontMetrics(intptr_t dc, int32_t* ascent, int32_t* descent, int32_t* leading);

/* Lines and shapes. Points are pairs of x and y. */
VEXA_API int32_t vexa_DcMoveTo(intptr_t dc, int32_t x, int32_t y);
VEXA_API int32_t vexa_DcLineTo(intptr_t dc, int32_t x, int32_t y);
VEXA_API int32_t vexa_DcPolyline(intptr_t dc, const int32_t* points, int32_t count);
VEXA_API int32_t vexa_DcPolygon(intptr_t dc, const int32_t* points, int32_t count);
VEXA_API int32_t vexa_DcBezier(intptr_t dc, const int32_t* points, int32_t count); /* 1 + 3 for each curve */
VEXA_API int32_t vexa_DcRectangle(intptr_t dc, int32_t left, int32_t top, int32_t right, int32_t bottom);
VEXA_API int32_t vexa_DcRoundRect(intptr_t dc, int32_t left, int32_t top, int32_t right, int32_t bottom,
                                  int32_t cornerWidth, int32_t cornerHeight);
VEXA_API int32_t vexa_DcEllipse(intptr_t dc, int32_t left, int32_t top, int32_t right, int32_t bottom);
/* Part of an ellipse from the direction of one point to that of another, against the clock. */
VEXA_API int32_t vexa_DcArc(intptr_t dc, int32_t left, int32_t top, int32_t right, int32_t bottom,
                            int32_t startX, int32_t startY, int32_t endX, int32_t endY);
VEXA_API int32_t vexa_DcPie(intptr_t dc, int32_t left, int32_t top, int32_t right, int32_t bottom,
                            int32_t startX, int32_t startY, int32_t endX, int32_t endY);
VEXA_API int32_t vexa_DcFillRect(intptr_t dc, int32_t left, int32_t top, int32_t right, int32_t bottom,
                                 int32_t colour); /* without a pen */

/* Pictures, stretched into a rectangle. A damaged metafile is drawn up to the damage and answers 0. */
VEXA_API int32_t vexa_DcDrawBitmap(intptr_t dc, intptr_t bitmap, int32_t left, int32_t top, int32_t right,
                                   int32_t bottom);
VEXA_API int32_t vexa_DcDrawMetafile(intptr_t dc, intptr_t metafile, int32_t left, int32_t top, int32_t right,
                                     int32_t bottom);

/* Form fields, and what else a PDF has beside its drawing. A command stands among the drawing of a page or a
 * recording, and counts when that is part of a document; bitmaps know none. Fields are as the settings before
 * them say, which hold until they are reset. */
#define VEXA_FIELD 519           /* "@name=value", perhaps with "@@HINT@@" and a hint behind it */
#define VEXA_FIELD_CHECK_BOX 515 /* "name=1" or "name=0" */
/* RESET=1; MULTI=1 several lines; ITEMS= the lines of a list; BUTTON=1, whose value is its caption; BORDER=1;
 * SIZE= points; FONT=Helv, Times or Cour; FONTEX= the name of any font; FIELDFLAGS=8192 for a password;
 * FONTCOLOR=, BGCOLOR=, BORDERCOLOR= and LINECOLOR= as decimal numbers */
#define VEXA_FIELD_SETTING 518
#define VEXA_FIELD_ALIGN 517 /* "0" left, "1" centred, "2" right */
VEXA_API int32_t vexa_DcCommand(intptr_t dc, int32_t command, int32_t left, int32_t top, int32_t right,
                                int32_t bottom, const VEXA_Char* text);

/* Paths: what is drawn after Begin is collected, then painted as one shape or used as a clip. */
VEXA_API int32_t vexa_DcBeginPath(intptr_t dc);
VEXA_API int32_t vexa_DcCloseFigure(intptr_t dc);
VEXA_API int32_t vexa_DcPaintPath(intptr_t dc, int32_t withPen, int32_t withBrush);
VEXA_API int32_t vexa_DcClipPath(intptr_t dc);

/* State: pen, brush, font, clip and transform. Restore brings back what the last Save kept. */
VEXA_API int32_t vexa_DcSave(intptr_t dc);
VEXA_API int32_t vexa_DcRestore(intptr_t dc);
VEXA_API int32_t vexa_DcClipRect(intptr_t dc, int32_t left, int32_t top, int32_t right, int32_t bottom);
VEXA_API int32_t vexa_DcExcludeRect(intptr_t dc, int32_t left, int32_t top, int32_t right, int32_t bottom);
/* x' = x * m11 + y * m21 + dx, y' = x * m12 + y * m22 + dy, before the transform that is set. Texts stay
   readable where y grows upward; a transform that turns left and right round mirrors them. */
VEXA_API int32_t vexa_DcTransform(intptr_t dc, double m11, double m12, double m21, double m22, double dx,
                                  double dy);

#ifdef __cplusplus
}
#endif

#endif
