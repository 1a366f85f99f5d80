/* Makes a PDF of a document, or saves it in another format. */
#include "vexa/convert.h"

#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <strings.h>

/* Converts one document, by one of two ways that the extension of OUT selects. For a PDF a single
   call does everything; for other formats load_and_save opens an environment, loads and saves.
   Both ways need UTF-16, so main widens the arguments first, and it sets remember as the log
   before converting, so that a failure can be explained by the last line logged. */
static const char usage[] =
    "usage: convert IN OUT [OPTIONS]\n"
    "\n"
    "Makes a PDF of a document. When OUT has another extension than .pdf, the document is saved in that "
    "format.\n"
    "\n"
    "Formats  .rtf .docx .html .eml .xml .vmq .txt (in code page 1252) .txt-utf8 .unicode (UTF-16)\n"
    "Options  for a PDF, with commas between them; without any, CidFontMode=1:\n"
    "  CidFontMode=1               text in all scripts can be searched and copied\n"
    "  PDFAMode=2                  an archive\n"
    "  USERPASS=... OWNERPASS=...  encrypt\n"
    "  PER_DisablePrinting=1 PER_DisableChanging=1 PER_DisableCopying=1 PER_DisableForms=1\n"
    "  PER_LowQualityPrintOnly=1 40bitSecurity=1 Fontmode=1 FORMAT=...   see vexa/convert.h\n";

static char reason[2048] = "the conversion failed";

/* Each line replaces the one before. Only a notice that the document was read in part is shown at
   once, since it can come with a conversion that succeeds. */
static void remember(void* context, const char* line) {
  (void)context;
  if (strstr(line, VEXA_LOG_READ_IN_PART) == line) fprintf(stderr, "convert: %s\n", line);
  snprintf(reason, sizeof reason, "%s", line);
}

/* Arguments are UTF-8, and the library takes UTF-16. The caller frees the result. */
static VEXA_Char* widen(const char* text) {
  /* calloc fills with zeros, so the text is ended without a further step. */
  VEXA_Char* wide = calloc(2 * strlen(text) + 1, sizeof *wide);
  if (!wide) exit(1);
  VEXA_Char* out = wide;
  for (const unsigned char* in = (const unsigned char*)text; *in;) {
    /* The first byte tells how many bytes follow. For C3 A9 one follows: C3 leaves 3, and 3 << 6 |
       0x29 is 0xE9. */
    int more = *in >= 0xF0 ? 3 : *in >= 0xE0 ? 2 : *in >= 0xC0 ? 1 : 0;
    uint32_t code = *in++ & (more ? 0x3Fu >> more : 0xFFu);
    for (; more && (*in & 0xC0) == 0x80; --more) code = code << 6 | (*in++ & 0x3Fu);
    /* Codes above 0xFFFF take two units: 0x1F600 becomes D83D and DE00. */
    if (code >= 0x10000) {
      *out++ = (VEXA_Char)(0xD800 + ((code - 0x10000) >> 10));
      code = 0xDC00 + (code & 0x3FF);
    }
    *out++ = (VEXA_Char)code;
  }
  return wide;
}

/* A name without an extension counts as a PDF. In "out.d/file" the last dot belongs to the folder,
   which the search for a slash finds. */
static int names_pdf(const char* path) {
  const char* dot = strrchr(path, '.');
  return !dot || strchr(dot, '/') || strcasecmp(dot, ".pdf") == 0;
}

static int load_and_save(VEXA_Char* in, VEXA_Char* out) {
  int32_t environment = VEXA_Initialize();
  /* Nothing is saved when loading fails, yet the environment is finalized either way. */
  int done = VEXA_ExecCommand(environment, VEXA_CMD_LOAD_FILE, 0, in, 0) &&
             VEXA_ExecCommand(environment, VEXA_CMD_SAVE_FILE, 0, out, 0);
  VEXA_Finalize(environment);
  return done;
}

int main(int count, char** arguments) {
  if (count < 3 || count > 4) {
    int asked = count == 2 && strcmp(arguments[1], "--help") == 0;
    fputs(usage, asked ? stdout : stderr);
    /* Asking for help is a success; a wrong number of arguments is not. */
    return !asked;
  }
  VEXA_Char* in = widen(arguments[1]);
  VEXA_Char* out = widen(arguments[2]);
  VEXA_Char* options = widen(count > 3 ? arguments[3] : "CidFontMode=1");

  int to_pdf = names_pdf(arguments[2]);
  if (count > 3 && !to_pdf) fprintf(stderr, "convert: the options are for a PDF, and do nothing here\n");
  vexa_SetLog(remember, NULL);
  int done =
      to_pdf ? vexa_CreatePDFFromFile(in, 0, options, out, VEXA_SOURCE_IS_FILE) != 0 : load_and_save(in, out);
  if (!done) fprintf(stderr, "convert: %s\n", reason);

  free(in);
  free(out);
  free(options);
  return done ? 0 : 1;
}
