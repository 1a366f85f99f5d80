/* Draws pages of 60 texts, 60 rules and 20 boxes each: sheet PAGES FILE. Prints seconds and bytes. */
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <sys/stat.h>
#include <time.h>

#include "vexa/vexa.h"

/* Times how long it takes to draw a PDF to disk and measures its size. The main function draws the
   pages between VEXA_BeginDoc and VEXA_EndDoc, each one between VEXA_StartPage and VEXA_EndPage,
   and sends its texts through widen into one shared buffer. The size of the file is read only
   after the document is ended and the environment finalized, and the time printed covers all of
   that. */
static double now(void) {
  struct timespec t;
  clock_gettime(CLOCK_MONOTONIC, &t);
  return (double)t.tv_sec + (double)t.tv_nsec * 1e-9;
}

/* Copies the closing zero too, so the target needs one element more than the text has bytes. */
static void widen(VEXA_Char* to, const char* from) {
  while ((*to++ = (VEXA_Char)(unsigned char)*from++)) {
  }
}

int main(int count, char** arguments) {
  int pages = count > 2 ? atoi(arguments[1]) : 0;
  double start = now();
  TVEXA_InitRecord settings = {0};
  struct stat file;
  VEXA_Char text[256];
  char line[256];
  int32_t pdf;
  int p, i;
  /* With too few arguments pages is 0, and the test ends before arguments[2] is read. */
  if (pages < 1 || strlen(arguments[2]) >= sizeof text / sizeof *text) return EXIT_FAILURE;

  /* Ten units a point: lines are 12.5 points apart. */
  settings.RecordSize = sizeof settings;
  settings.Compress = 3;
  settings.FontMode = 5;
  settings.XResolution = settings.YResolution = 720;
  settings.PageWidth = 5950;
  settings.PageHeight = 8420;
  pdf = VEXA_InitializeEx(&settings);
  widen(text, arguments[2]);
  if (!VEXA_BeginDoc(pdf, text, VEXA_TO_FILE)) return EXIT_FAILURE;
  for (p = 0; p < pages; ++p) {
    VEXA_StartPage(pdf);
    VEXA_SetTextDefaultAttr(pdf, NULL, 10);
    VEXA_SetPenAttr(pdf, VEXA_PEN_SOLID, 3, 0);
    /* The last text is at 410 + 59 * 125 = 7785, still on the page of 8420. */
    for (i = 0; i < 60; ++i) {
      snprintf(line, sizeof line, "Page %d, line %d: quick brown foxes jump over %d lazy dogs and back again",
               p, i, p * i);
      widen(text, line);
      VEXA_SetTextAttrEx(pdf, u"Arial", 10, 1, 0, 0, 0, i % 2 ? 0x990000 : 0);
      VEXA_TextOut(pdf, 500, 410 + i * 125, text);
      VEXA_MoveTo(pdf, 500, 520 + i * 125);
      VEXA_LineTo(pdf, 5450, 520 + i * 125);
    }
    for (i = 0; i < 20; ++i) VEXA_Rectangle(pdf, 200 + i * 30, 200 + i * 30, 300, 300);
    VEXA_EndPage(pdf);
  }
  VEXA_EndDoc(pdf);
  VEXA_Finalize(pdf);
  if (stat(arguments[2], &file) != 0) return EXIT_FAILURE;
  printf("vexa %d pages %.3f s %ld bytes\n", pages, now() - start, (long)file.st_size);
  return EXIT_SUCCESS;
}
