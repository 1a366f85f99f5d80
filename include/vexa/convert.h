/* Turns documents into PDF: RTF, plain text and the other formats that docs/converting.md lists.
 *
 *     vexa_CreatePDFFromFile(u"letter.rtf", 0, u"CidFontMode=1", u"letter.pdf", VEXA_SOURCE_IS_FILE);
 *
 * The examples here are C: in C++ a text that goes into a pointer argument needs a cast to void*.
 *
 * That is all for one document. Any number of threads may convert at the same time. To join several documents
 * in one PDF, to change the page layout or to save in another format, see the commands below.
 */
#ifndef VEXA_CONVERT_H
#define VEXA_CONVERT_H

#include "vexa/vexa.h"

#ifdef __cplusplus
extern "C" {
#endif

/* ---- In one call ---- */

#define VEXA_SOURCE_IS_BYTES 0 /* the source points to the document itself; null gives an empty page */
#define VEXA_SOURCE_IS_FILE 1  /* it is the name of a file, and the length is not used */

/* With the name of a PDF file it answers 1. Without (null) it answers a memory block of canvas.h, which holds
 * the PDF's length in four bytes, least significant first, and then the PDF: free it with vexa_MemoryFree.
 *
 * A source that is a PDF, a picture or a program cannot be read. Fields for a merge keep their texts, unless
 * one environment is used for all (VEXA_I_USE_FOR_ALL): its VEXA_ON_GET_TEXT is then asked for those of a
 * file.
 *
 * It answers 0 when the source cannot be read, the PDF cannot be written or a page has no room for a line.
 * The log says why. No file is made then, and an older one of that name stays as it was.
 *
 * The options may be null. They are entries name=value between commas, or between semicolons if there is one
 * outside quotes. An entry with blanks or separators stands in double quotes, name and all. Names are in any
 * letter case; unknown ones are ignored. A password that is not of the system code page makes the call fail.
 *
 *   FORMAT=RTF                  how to read the source, when its first bytes should not decide
 *   CidFontMode=1               as VEXA_I_CID_FONTS: with 1, text in all scripts can be searched and copied
 *   Fontmode=1                  as VEXA_I_FONT_MODE
 *   PDFAMode=2                  as VEXA_I_PDFA; such a PDF is also tagged, and not encrypted
 *   USERPASS=secret             encrypts; the password opens the PDF
 *   OWNERPASS=secret            encrypts; the password lifts the restrictions:
 *   PER_DisablePrinting=1  PER_DisableChanging=1  PER_DisableCopying=1  PER_DisableForms=1
 *   PER_LowQualityPrintOnly=1   these five and the next count whatever their value
 *   40bitSecurity=1             in place of keys of 128 bits
 *
 * The properties that the thread has set for environment 0 hold too. Title, author, subject and keywords come
 * from the document, and paragraphs with an outline level (in RTF: \toc1 to \toc10) become the outline. */
VEXA_API intptr_t vexa_CreatePDFFromFile(const void* source, int32_t length, const VEXA_Char* options,
                                         const VEXA_Char* pdfFile, int32_t mode);
/* The same with 8-bit texts of the system code page (1252). The last three arguments are not used. */
VEXA_API intptr_t vexa_CreatePDFFromFileA(const void* source, int32_t length, const char* options,
                                          const char* pdfFile, int32_t mode, int32_t reserved1,
                                          const char* reserved2, const char* reserved3);

/* ---- Wide strings, as the methods of host.h take and give them ---- */

/* A copy of so many units; with a negative length, up to a zero. The empty text is null. */
VEXA_API VEXA_Char* vexa_StringCreate(const VEXA_Char* text, int32_t length);
VEXA_API void vexa_StringFree(VEXA_Char* text); /* also for each that a method has handed out */

/* ---- The language of numbers, money and dates ---- */

/* How amounts and dates are written and read in formulas, reports and fields, and where decimal tab stops
 * align: "de-DE" writes and reads 1.234,50. Known are the languages of the European Union but
 * Irish and Maltese, and Norwegian, Russian, Turkish and Ukrainian, as "de", and the countries en-US (also
 * "en"), en-GB, en-IE, en-CA, en-AU, de-AT, de-CH, fr-BE, fr-CA, fr-CH, it-CH, nl-BE, es-MX and pt-BR.
 * Answers 1, or 0 for others, which change nothing.
 *
 * It holds for the whole process: call it before the first document. Without it, or after a call with null,
 * all is as in 1,234.50, whatever the system's own language is. What is in files never depends on it. */
VEXA_API int32_t vexa_SetLanguage(const VEXA_Char* language);

/* ---- The log ---- */

/* From now on the function gets every line that the library logs, in UTF-8, on the thread on which it arises.
 * When a call fails, its last line is the reason. Others tell what is missing or was left out, and the first
 * one after the start ("... Loaded") that the library is there. There is one log for the process; null
 * switches it off. */
typedef void (*VEXA_LogCallback)(void* context, const char* line);
VEXA_API void vexa_SetLog(VEXA_LogCallback callback, void* context);

/* A document that ends too early or is damaged half way is loaded as far as it goes, and the call succeeds. A
 * line that begins so says why; the commands also tell the error callback. */
#define VEXA_LOG_READ_IN_PART "Read only in part: "

/* ---- Commands, for VEXA_ExecCommand ----
 *
 *     int32_t pdf = VEXA_Initialize();
 *     VEXA_ExecCommand(pdf, VEXA_CMD_LOAD_FILE, 0, u"report.rtf", 0);
 *     VEXA_ExecCommand(pdf, VEXA_CMD_PAGES_PER_SHEET, 2, NULL, 0);
 *     VEXA_BeginDoc(pdf, u"report.pdf", VEXA_TO_FILE);
 *     VEXA_ExecCommand(pdf, VEXA_CMD_PRINT, 0, NULL, 0);
 *     VEXA_EndDoc(pdf);
 *     VEXA_Finalize(pdf);
 *
 * An environment has two editors, which the first of these commands makes. Commands mean the first editor
 * unless they say otherwise, and answer 0 unless they say otherwise. Those marked (*) do nothing before the
 * editors are there. Texts are UTF-16 and end with a zero; lengths are twips, 1/1440 inch. */

/* value or pointer: an object with IQXDLLIntEvents (host/events.h). Both 0: no events, and no text either. */
#define VEXA_CMD_SET_EVENTS 20
#define VEXA_CMD_RESET 1000 /* drops all documents, and the settings of sheets; answers 1 */
#define VEXA_CMD_CONVERTER_VERSION 1001

/* Loading and saving. They answer 1, or 0 with the reason in the log. A failed load tells the error callback,
 * too, and leaves the old text, unless the document begins well and breaks off before its first word. Loading
 * replaces the text and sets the PDF's title and the like, so it comes before VEXA_BeginDoc. Appending goes
 * on in the last paragraph: append "\n" first for a new one. The page stays that of the document; to join
 * documents with their own pages, print one after the other. */
#define VEXA_CMD_LOAD_FILE 1002     /* pointer: its name */
#define VEXA_CMD_APPEND_FILE 1003   /* pointer: its name */
#define VEXA_CMD_SAVE_FILE 1006     /* pointer: its name, whose extension chooses the format */
#define VEXA_CMD_STORE_TEXT 1007    /* keeps a copy of the text in the editor, */
#define VEXA_CMD_RESTORE_TEXT 1008  /* and brings it back */
#define VEXA_CMD_CLEAR 1009         /* both editors */
#define VEXA_CMD_LOAD_MEMORY 1030   /* pointer, length: the bytes; length 0: up to a zero byte */
#define VEXA_CMD_APPEND_MEMORY 1031 /* likewise */
#define VEXA_CMD_LOAD_FORMAT 1023   /* pointer: how files, not bytes, are read from now on, as FORMAT above */

/* The page, also of documents that are loaded later and name none. They answer the value before; a negative
 * value only asks. */
#define VEXA_CMD_PAGE_WIDTH 1010
#define VEXA_CMD_PAGE_HEIGHT 1011
#define VEXA_CMD_LEFT_MARGIN 1012
#define VEXA_CMD_RIGHT_MARGIN 1013
#define VEXA_CMD_TOP_MARGIN 1014
#define VEXA_CMD_BOTTOM_MARGIN 1015
#define VEXA_CMD_DECIMAL_TAB 1016 /* the character at which decimal tab stops align; 0: the language's */

/* The text */
#define VEXA_CMD_HEADER 1018                /* (*) pointer: its text for all pages, plain or in any format */
#define VEXA_CMD_FOOTER 1019                /* (*) likewise */
#define VEXA_CMD_TYPE_TEXT 1032             /* pointer: typed at the cursor */
#define VEXA_CMD_TYPE_CHARACTER 1033        /* value: its code */
#define VEXA_CMD_FONT_NAME 1040             /* (*) pointer: the font for all of the text */
#define VEXA_CMD_FONT_SIZE 1041             /* (*) value: points, for all of the text */
#define VEXA_CMD_REMOVE_INDENTS 1042        /* (*) */
#define VEXA_CMD_DEFAULT_FONT_SIZE 1043     /* value: points, of text without a size in all environments */
#define VEXA_CMD_REMOVE_KEEP 1044           /* (*) paragraphs may be split between pages */
#define VEXA_CMD_REMOVE_KEEP_WITH_NEXT 1045 /* (*) and be parted from the next one */

/* Switches of the layout; value: 1 or 0 */
/* Kept for hosts that set it: metafiles are always drawn as they are. */
#define VEXA_CMD_CONVERT_METAFILES 1017
#define VEXA_CMD_KEEP_WITH_NEXT 1026
#define VEXA_CMD_KEEP_TABLES_TOGETHER 1027
#define VEXA_CMD_AVOID_WIDOWS 1028 /* and orphans */
#define VEXA_CMD_FIXED_TABLE_WIDTHS 1029

/* How pages get onto the sheets of the PDF; each takes a value */
#define VEXA_CMD_PAGES_PER_SHEET 1020   /* side by side, on a sheet that is so many times as wide */
#define VEXA_CMD_ROTATION 1021          /* 0, 90, 180 or 270 */
#define VEXA_CMD_ZOOM 1022              /* percent */
#define VEXA_CMD_COLUMNS_PER_SHEET 1025 /* side by side, on pages that are so many times narrower */
#define VEXA_CMD_FOLD_MARK 1050 /* (*) on the first page: how far down; negative: at a third; 0: none */

/* Printing adds the pages to the environment's open PDF. It answers their number, or below 0 with the reason
 * in the log and told to the error callback: -1 when a page has no room for a line. */
#define VEXA_CMD_PRINT 1100        /* -1 for every failure */
#define VEXA_CMD_PRINT_FIRST 1305  /* -2 without editors, -3 for other failures */
#define VEXA_CMD_PRINT_SECOND 1306 /* the same for the second editor */
#define VEXA_CMD_REFORMAT 1200     /* measures and lays out everything anew; answers 1, or -1 */

/* Mail merge and reports. Each field is offered to the text callback of vexa.h, then to OnFieldGetText of
 * host/events.h; those of a report only to the event. */
#define VEXA_CMD_TOKENS_TO_FIELDS 1004 /* each <name> in any text becomes a merge field */
#define VEXA_CMD_MERGE 1005            /* fills all fields, which stay for the next record; -1: failed */
#define VEXA_CMD_GET_REPORT 1304       /* the IQXReport of host/report.h */
/* Prints the first editor's template into the second. value: 0 with its page layout, 1 behind what is there,
 * 2 with its headers and footers. Answers 0; 1 when aborted, -3 after an error. */
#define VEXA_CMD_CREATE_REPORT 1317

/* Objects of host.h, for VEXA_ExecCommandIntPtr. They stay the environment's. */
#define VEXA_CMD_GET_EDITOR 1301 /* IQXEditor */
#define VEXA_CMD_GET_SECOND_EDITOR 1302
#define VEXA_CMD_GET_PDF_CREATOR 1303 /* IQXPdfCreator */
#define VEXA_CMD_GET_TEXT_CURSOR 1308 /* these three as the first editor gives them */
#define VEXA_CMD_GET_TEXT_ATTR 1309
#define VEXA_CMD_GET_CURR_ATTR 1310
#define VEXA_CMD_GET_ATTR_HELPER 1307 /* an IQXAttrInterface with which to make attributes */

/* Methods of those objects, for hosts that cannot call them. */
#define VEXA_CMD_SAVE_METAFILE 1311  /* value: the page; pointer: the file; answers -1 for written */
#define VEXA_CMD_WEB_PAGE 1312       /* value 1: lays out as one, and allows downloads */
#define VEXA_CMD_CREATE_PDF 1313     /* the creator's Print; answers as VEXA_CMD_PRINT_FIRST */
#define VEXA_CMD_SET_OPTION 1314     /* SetBProp; value: the group; pointer: "id=value" */
#define VEXA_CMD_CONVERT_TOKENS 1315 /* kTextConvertTokens; answers 1 when all is well */
#define VEXA_CMD_SYNTAX 1316         /* kTextSyntax; answers 1 when there is such a mode */
#define VEXA_CMD_SET_NUMBER 1318     /* SetIProp */
/* These take a text, and answer the address of one that lasts until the next of them. */
#define VEXA_CMD_SELECT_PRINTER 1320
#define VEXA_CMD_PRINT_ON_PRINTER 1321 /* pointer: the pages */
#define VEXA_CMD_PRINT_SECOND_ON_PRINTER 1322
#define VEXA_CMD_BEGIN_PRINT_JOB 1323 /* pointer: its title */
#define VEXA_CMD_END_PRINT_JOB 1324
#define VEXA_CMD_NOT_POSSIBLE 1325 /* answers "<not possible>" */

/* What the callbacks of vexa.h are told */
#define VEXA_MSG_LOADING 1001       /* buffer: the file's name */
#define VEXA_MSG_PRINTING 1002      /* length: the number of pages */
#define VEXA_MSG_PRINTING_PAGE 1003 /* length: which one, from 1 */
#define VEXA_ERROR_LOAD_FILE 3      /* buffer: its name */
#define VEXA_ERROR_LOAD_MEMORY 15

#ifdef __cplusplus
}
#endif

#endif
