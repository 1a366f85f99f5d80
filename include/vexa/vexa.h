/* Makes PDF documents from C: open a document, draw pages, end it.
 *
 *     int32_t pdf = VEXA_Initialize();
 *     VEXA_BeginDoc(pdf, u"hello.pdf", VEXA_TO_FILE);
 *     VEXA_StartPage(pdf);
 *     VEXA_SetTextDefaultAttr(pdf, u"Arial", 24);
 *     VEXA_TextOut(pdf, 72, 72, u"Hello");
 *     VEXA_EndPage(pdf);
 *     VEXA_EndDoc(pdf);
 *     VEXA_Finalize(pdf);
 *
 * Every function takes the number of an environment first. An environment makes one document after the other
 * and is used by one thread at a time; any number of them work side by side. Texts are UTF-16 and end with a
 * zero. Coordinates are 1/72 inch from the top left corner of the page unless the environment was made with
 * other units. Colours are 0x00BBGGRR.
 *
 * What goes wrong is told to the error callback: set one. Functions that answer a number or 1 answer 0 then;
 * commands answer as each of them says.
 *
 * What is drawn by the functions from VEXA_TextOut on, and through canvas.h, lies above the pictures that
 * VEXA_Draw... places on the same page.
 */
#ifndef VEXA_VEXA_H
#define VEXA_VEXA_H

#include "vexa/canvas.h"

/* The version of these headers. The major number is that of libvexa.so.N. */
#define VEXA_VERSION_MAJOR 0
#define VEXA_VERSION_MINOR 2
#define VEXA_VERSION_PATCH 0

#ifdef __cplusplus
extern "C" {
#endif

/* ---- Environments ---- */

/* What a host is told. The buffer holds a text with its length, or bytes for VEXA_ON_STREAM_WRITE. */
typedef void (*VEXA_Callback)(intptr_t environment, int32_t number, const void* buffer, int32_t length);

#define VEXA_ON_STREAM_OPEN 1  /* documents to VEXA_TO_CALLBACK: begins, */
#define VEXA_ON_STREAM_WRITE 2 /* bytes in their order, */
#define VEXA_ON_STREAM_CLOSE 3 /* ends */
#define VEXA_ON_ERROR 4        /* number: the error, buffer: a text that says more */
#define VEXA_ON_MESSAGE 5      /* number: one of VEXA_MSG_... */
/* A document conversion asks for the text of a field: answer with VEXA_SetResult. */
#define VEXA_ON_GET_TEXT 6

#define VEXA_MSG_OUTPUT_CHOSEN 1
#define VEXA_MSG_DOC_ENDED 2
#define VEXA_MSG_FONT_EMBEDDED 3
#define VEXA_MSG_INPUT_READ 4
#define VEXA_MSG_DEVICE_PAGE 20
#define VEXA_MSG_DOC_BEGUN 24
#define VEXA_MSG_DOC_ENDING 25
#define VEXA_MSG_PAGE_STARTED 26
#define VEXA_MSG_PAGE_ENDING 27

#define VEXA_ERROR_BOOKMARK 1 /* a link or outline entry leads to a name that is nowhere */
#define VEXA_ERROR_BITMAP 2   /* a picture that is none */
#define VEXA_ERROR_FILE 3     /* the document cannot be written */
#define VEXA_ERROR_METAFILE 4
#define VEXA_ERROR_TEXT 5             /* what is wrong stands in the buffer */
#define VEXA_ERROR_INPUT_FILE 6       /* the PDF to take pages from cannot be read */
#define VEXA_ERROR_NO_DOCUMENT 10     /* VEXA_BeginDoc comes first */
#define VEXA_ERROR_NO_PAGE 11         /* VEXA_StartPage or VEXA_StartWatermark comes first */
#define VEXA_ERROR_NO_STREAM_WRITE 12 /* VEXA_TO_CALLBACK without VEXA_ON_STREAM_WRITE */
#define VEXA_ERROR_STAMP_FILE 13
#define VEXA_ERROR_STAMP 14

#pragma pack(push, 1)
/* Settings for VEXA_InitializeEx. Fill it with zeros, set RecordSize to sizeof(TVEXA_InitRecord), then what
 * you need. Texts are 8-bit and end with a zero. */
typedef struct TVEXA_InitRecord {
  int32_t RecordSize;
  uint8_t Encode; /* as VEXA_I_ENCODE */
  uint8_t Reserved1[3];
  uint8_t Compress; /* as VEXA_I_COMPRESS */
  uint8_t Reserved2[7];
  int32_t Thumbnails; /* 0 none, 1 in colour, 2 black and white */
  uint8_t FontMode;   /* as VEXA_I_FONT_MODE */
  uint8_t Reserved3[3];
  uint8_t PageMode; /* as VEXA_I_PAGE_MODE */
  uint8_t Reserved4[3];
  int32_t InputFileMode;
  int32_t JPEG;    /* 0 off, 1 to 5 from small to good, -1 to -100 the quality itself */
  int32_t Options; /* 4: web addresses in texts are no links; other bits change how drawings are played */
  int32_t XResolution, YResolution; /* units an inch; 0: 72 */
  int32_t PageWidth, PageHeight;    /* in these units; 0: 576 and 800 */
  char InputFile[128];
  VEXA_Callback OnStreamOpen, OnStreamWrite, OnStreamClose, OnError, OnMessage;
  char MailMergeStart[8];
  VEXA_Callback OnGetText;
  uint16_t Permissions; /* as VEXA_I_PERMISSIONS */
  uint8_t Reserved5[2];
  char UserPassword[20], OwnerPassword[20];
  char Date[256], ModDate[256], Author[256], Producer[256], Title[256], Subject[256], Keywords[256];
  int32_t Reserved6;
} TVEXA_InitRecord;
#pragma pack(pop)

/* Make an environment and answer its number. The record may be null; one of another size gives -1. */
VEXA_API int32_t VEXA_Initialize(void);
VEXA_API int32_t VEXA_InitializeEx(const TVEXA_InitRecord* record);
/* Free one environment, or all of them; never from inside one of its callbacks or events. A document that is
 * still open is lost. */
VEXA_API void VEXA_Finalize(int32_t environment);
VEXA_API void VEXA_FinalizeAll(void);
/* Sets one of the VEXA_ON_... callbacks; null takes it away. */
VEXA_API int32_t VEXA_SetCallback(int32_t environment, int32_t id, VEXA_Callback callback);
/* A pointer of the host's own, kept with the environment. */
VEXA_API void* VEXA_GetPointer(int32_t environment);
VEXA_API void VEXA_SetPointer(int32_t environment, void* pointer);
/* The host's answer to VEXA_ON_GET_TEXT: type 1 and a text, of length characters or -1 for all. */
VEXA_API void VEXA_SetResult(int32_t environment, int32_t type, const void* buffer, int32_t length);
/* 1: all texts are UTF-16. */
VEXA_API int32_t VEXA_IsUnicodeDLL(void);

/* ---- Documents and pages ---- */

#define VEXA_TO_FILE 0     /* the name is that of the file */
#define VEXA_TO_CALLBACK 1 /* VEXA_ON_STREAM_WRITE gets the bytes */
#define VEXA_TO_MEMORY 2   /* read them with VEXA_CMD_RESULT_... after VEXA_EndDoc */

/* Begins a document and answers 1. A document that is still open is ended first. */
VEXA_API int32_t VEXA_BeginDoc(int32_t environment, const VEXA_Char* name, int32_t output);
VEXA_API int32_t VEXA_BeginDocW(int32_t environment, const VEXA_Char* name, int32_t output);
/* Ends it, with a page that is still open, and answers 1; 0 when there is none, or when something is missing
 * in it, because memory was short or the disk is full: then no file stays. */
VEXA_API int32_t VEXA_EndDoc(int32_t environment);
/* Start a page of the environment's size, or of another one. The rotation is 0, 90, 180 or 270. */
VEXA_API void VEXA_StartPage(int32_t environment);
VEXA_API void VEXA_StartPageEx(int32_t environment, int32_t width, int32_t height, int32_t rotation);
VEXA_API void VEXA_EndPage(int32_t environment);

/* Record a drawing once, between pages, and place it on any page after that by its name. */
VEXA_API void VEXA_StartWatermark(int32_t environment, const VEXA_Char* name);
VEXA_API void VEXA_StartWatermarkEx(int32_t environment, const VEXA_Char* name, int32_t width,
                                    int32_t height);
VEXA_API void VEXA_EndWatermark(int32_t environment);
VEXA_API void VEXA_DrawWatermark(int32_t environment, const VEXA_Char* name, int32_t rotation);

/* The device context of the open page, for the drawing functions of canvas.h; 0 without a page. */
VEXA_API intptr_t VEXA_DC(int32_t environment);

/* ---- Pictures ---- */

/* Metafiles (canvas.h makes them), stretched into a rectangle; width and height 0: as large as they are. The
 * resolution is that of the drawing they hold, 0: as they say. The third one takes a memory block.
 *
 * Metafiles can carry commands for the PDF in their comments. In those recorded through canvas.h all of them
 * count. In bytes that a host hands over (also with VEXA_CMD_PLAY_...) only links to addresses and names,
 * bookmarks, outlines, marks and pictures with their bytes do: nothing that names a file, runs something or
 * writes raw syntax. In files loaded by name and in pictures of documents none does. */
VEXA_API void VEXA_DrawMetafile(int32_t environment, intptr_t metafile, int32_t x, int32_t y, int32_t w,
                                int32_t h);
VEXA_API void VEXA_DrawMetafileEx(int32_t environment, intptr_t metafile, int32_t x, int32_t y, int32_t w,
                                  int32_t h, int32_t xResolution, int32_t yResolution);
VEXA_API void VEXA_DrawMetafileBuf(int32_t environment, intptr_t memory, int32_t size, int32_t x, int32_t y,
                                   int32_t w, int32_t h, int32_t xResolution, int32_t yResolution);
/* A device-independent bitmap: its description with the colour table behind it, and its rows. */
VEXA_API int32_t VEXA_DrawDIB(int32_t environment, int32_t x, int32_t y, int32_t w, int32_t h,
                              const void* info, const void* bits);
/* A bitmap of canvas.h, JPEG data, and a file (.bmp, .jpg, .emf, .wmf). They answer the number of the
 * picture; 0 for metafiles, which are drawn and not kept, and 0 or -1 where it failed. */
VEXA_API int32_t VEXA_DrawBMP(int32_t environment, int32_t x, int32_t y, int32_t w, int32_t h,
                              intptr_t bitmap);
VEXA_API int32_t VEXA_DrawJPEG(int32_t environment, int32_t x, int32_t y, int32_t w, int32_t h,
                               int32_t pictureWidth, int32_t pictureHeight, const void* data, int32_t length);
VEXA_API int32_t VEXA_DrawBitmapFile(int32_t environment, int32_t x, int32_t y, int32_t w, int32_t h,
                                     const VEXA_Char* file);
/* Places a picture again by its number. It is in the file once. */
VEXA_API void VEXA_DrawBitmapClone(int32_t environment, int32_t x, int32_t y, int32_t w, int32_t h,
                                   int32_t picture);

/* ---- Texts, lines and boxes ---- */

/* A text with its top left corner at the point. */
VEXA_API int32_t VEXA_TextOut(int32_t environment, int32_t x, int32_t y, const VEXA_Char* text);
VEXA_API int32_t VEXA_TextOutW(int32_t environment, int32_t x, int32_t y, const VEXA_Char* text);
/* Breaks a text into the lines of a box: 0 left, 1 centred, 2 right, 3 justified, but for the last line of a
 * paragraph. Answers where the text that did not fit begins, so that the next box can go on. */
VEXA_API const VEXA_Char* VEXA_TextRect(int32_t environment, int32_t x, int32_t y, int32_t w, int32_t h,
                                        const VEXA_Char* text, int32_t alignment);
VEXA_API void VEXA_MoveTo(int32_t environment, int32_t x, int32_t y);
VEXA_API void VEXA_LineTo(int32_t environment, int32_t x, int32_t y);
VEXA_API void VEXA_Rectangle(int32_t environment, int32_t x, int32_t y, int32_t w, int32_t h);
/* Black text of the font without a background, a black line and an empty brush. Size 0 is 11 points. */
VEXA_API void VEXA_SetTextDefaultAttr(int32_t environment, const VEXA_Char* font, int32_t size);
VEXA_API void VEXA_SetTextAttr(int32_t environment, const VEXA_Char* font, int32_t size, int32_t bold,
                               int32_t italic, int32_t underline);
VEXA_API void VEXA_SetTextAttrEx(int32_t environment, const VEXA_Char* font, int32_t size, int32_t charset,
                                 int32_t bold, int32_t italic, int32_t underline, int32_t colour);
/* Styles are the VEXA_PEN_... and VEXA_BRUSH_... of canvas.h. A brush that gets a colour is solid. */
VEXA_API void VEXA_SetPenAttr(int32_t environment, int32_t style, int32_t width, int32_t colour);
VEXA_API void VEXA_SetBrushAttr(int32_t environment, int32_t style, int32_t colour);

/* A text control of the host that prints itself part by part. */
typedef struct VEXA_RichEdit {
  void* context;
  int32_t (*TextLength)(void* context);
  /* Draws the text from the given character on into the rectangle (1/1440 inch) of the device context, and
   * answers the first character that did not fit. */
  int32_t (*Print)(void* context, intptr_t dc, int32_t left, int32_t top, int32_t right, int32_t bottom,
                   int32_t firstCharacter);
} VEXA_RichEdit;
/* Prints it on as many pages as it needs. Sizes and margins are inches, or centimetres with the flag. */
VEXA_API void VEXA_RichEditPrint(int32_t environment, const VEXA_RichEdit* control, double width,
                                 double height, double left, double top, double right, double bottom,
                                 uint8_t centimetres);

/* ---- Links and outlines ---- */

/* Targets: web and mail addresses, "file://" and a path, else the name of a bookmark anywhere in the
 * document. */
VEXA_API void VEXA_Hyperlink(int32_t environment, int32_t x, int32_t y, int32_t w, int32_t h,
                             const VEXA_Char* target);
VEXA_API void VEXA_Bookmark(int32_t environment, int32_t x, int32_t y, const VEXA_Char* name);
/* An entry of the outline beside the pages: level 0 beside the last one, 1 below it, -1 one level up. With a
 * name the place is a bookmark, too. Without a title only the level changes. */
VEXA_API void VEXA_Outline(int32_t environment, int32_t level, int32_t x, int32_t y, const VEXA_Char* name,
                           const VEXA_Char* title);

/* ---- Properties ---- */

/* They answer 1 for what they accept. Set them before VEXA_BeginDoc: title and the like, passwords,
 * permissions, security, the PDF version and the input file are taken there, and what comes later holds for
 * the next document. The error callback is told of a password, permission or input file that comes too late.
 * With environment 0 a property from 1 to 30 becomes the default of all environments that this thread makes
 * afterwards. */
VEXA_API int32_t VEXA_SetSProp(int32_t environment, int32_t id, const VEXA_Char* value);
VEXA_API int32_t VEXA_SetIProp(int32_t environment, int32_t id, intptr_t value);

/* Texts */
#define VEXA_S_AUTHOR 1
#define VEXA_S_DATE 2 /* kept for hosts that set them: a file always says when it was really made */
#define VEXA_S_MOD_DATE 3
#define VEXA_S_PRODUCER 4 /* the program that draws; readers show it as the creator */
#define VEXA_S_TITLE 5
#define VEXA_S_SUBJECT 6
#define VEXA_S_KEYWORDS 7
#define VEXA_S_EMBEDDED_FONTS 9  /* fonts to embed, between commas */
#define VEXA_S_EXCLUDED_FONTS 10 /* fonts never to embed */
/* Lifts all restrictions; without it the user password does. Both need VEXA_PERMIT_ENCRYPT. */
#define VEXA_S_OWNER_PASSWORD 11
#define VEXA_S_USER_PASSWORD 12    /* opens it; 40 bits unless VEXA_I_SECURITY is set */
#define VEXA_S_INPUT_FILE 13       /* the one PDF that a document takes pages from, see VEXA_I_INPUT_MODE */
#define VEXA_S_MAIL_MERGE_START 14 /* how the fields begin that VEXA_ON_GET_TEXT is asked for */
#define VEXA_S_GET_TEXT_RESULT 15  /* as VEXA_SetResult with type 1 */
#define VEXA_S_METAFILE_DUMPS 16   /* a folder for VEXA_CMD_DUMP_METAFILES */
#define VEXA_S_BACKGROUND_IMAGE 17 /* a picture file behind every page */
#define VEXA_S_XMP_INFO 18         /* XML to add to the document's metadata */
#define VEXA_S_XMP_SCHEMA 19       /* that schema */
#define VEXA_S_LANGUAGE 20         /* of the document, as "en-GB" */
#define VEXA_S_TAG_HEADING_1 21    /* to 27: names of tags in converted documents */
#define VEXA_S_TAG_IMAGE 30        /* the tag of pictures */
#define VEXA_S_TAG_PARENT 31       /* the tag around all others; "Document" */
#define VEXA_S_TAG_BULLETS 32      /* the style of lists with bullets, */
#define VEXA_S_TAG_NUMBERING 33    /* and with numbers */
#define VEXA_S_SIGNER 40           /* of signatures that are added from now on */
#define VEXA_S_SIGNATURE_REASON 41

/* Numbers */
#define VEXA_I_ENCODE 1         /* 0 none, 1 ASCII85, 2 hexadecimal */
#define VEXA_I_COMPRESS 2       /* 0 none, 1 small, 2 run lengths, 3 fast */
#define VEXA_I_PAGE_MODE 3      /* readers show 0 the page, 1 outlines, 2 thumbnails, 3 the full screen */
#define VEXA_I_FONT_MODE 4      /* one of VEXA_FONTS_... */
#define VEXA_I_PERMISSIONS 5    /* a sum of VEXA_PERMIT_... */
#define VEXA_I_INPUT_MODE 6     /* one of VEXA_INPUT_... */
#define VEXA_I_MONO_THUMBNAIL 7 /* 1: the thumbnail in work turns black and white */
#define VEXA_I_JPEG 8    /* pictures as JPEG: 0 off, 1 to 5 from small to good, -1 to -100 the quality */
#define VEXA_I_OPTIONS 9 /* the bits of TVEXA_InitRecord.Options; bits 11 to 24 are modes 13 to 26 */
#define VEXA_I_DEVICE_MODES 10       /* a sum of VEXA_MODE_..., in place of those that are set */
#define VEXA_I_DEVICE_OPTIONS 11     /* a sum of VEXA_OPTION_... */
#define VEXA_I_THUMBNAILS 12         /* 0 none, 1 colour (after VEXA_Initialize; slow), 2 black and white */
#define VEXA_I_SECURITY 13           /* one of VEXA_SECURITY_...; 40 bits unless it is set */
#define VEXA_I_OUTLINE_CODE_PAGE 14  /* of 8-bit outline titles; 65001 is UTF-8 */
#define VEXA_I_USE_FOR_ALL 20        /* 1: VEXA_Initialize answers this environment from now on */
#define VEXA_I_MANAGED_METAFILES 21  /* 1: metafiles have the frames that managed runtimes write */
#define VEXA_I_CID_FONTS 22          /* 0 off, 1 all scripts as text, 2 only symbols, 3 as 1 but smaller */
#define VEXA_I_PDFA 23               /* one of VEXA_PDFA_... */
#define VEXA_I_REPORT_LEAKS 24       /* accepted, without effect */
#define VEXA_I_ABORT 25              /* 1: the metafile in play stops at its next record */
#define VEXA_I_REFERENCE_DC 26       /* a context that the environment frees */
#define VEXA_I_COORDINATE_DIVISOR 28 /* of metafiles that are drawn in finer units; 1 */
#define VEXA_I_CJK 29                /* the character set of ideographs: 128, 129, 134 (the default) or 136 */
#define VEXA_I_SCRIPT_OUTLINES 30    /* drawn as shapes: 0 none, 1 Arabic and Hebrew, 2 all */
#define VEXA_I_BRIGHTNESS 31         /* percent that are added to every colour */
#define VEXA_I_NO_METAFILE_OFFSET 32 /* 1: metafiles keep their own size, whatever size is asked for */
#define VEXA_I_ADD_MODES 33          /* VEXA_MODE_... to switch on, */
#define VEXA_I_REMOVE_MODES 34       /* and off */
#define VEXA_I_CONVERTER_PAGES 35    /* a switch of the converter, for all environments */
#define VEXA_I_MODES_EX 36           /* a sum of VEXA_MODE_EX_..., in place of those that are set; */
#define VEXA_I_ADD_MODES_EX 37       /* to switch on, */
#define VEXA_I_REMOVE_MODES_EX 38    /* and off */
#define VEXA_I_ADD_VIEWER_OPTION 39  /* one of VEXA_VIEWER_... to switch on, */
#define VEXA_I_REMOVE_VIEWER_OPTION 40 /* and off */
#define VEXA_I_KEEP_INFO 41            /* converted documents don't change the title and the like */
#define VEXA_I_P_VALUE 42          /* the permission number of the file itself; -1: from VEXA_I_PERMISSIONS */
#define VEXA_I_ENCRYPT_PDFA 43     /* 1: encrypt all the same, so that the file is no PDF/A any more */
#define VEXA_I_PDF_VERSION 44      /* 7: PDF 1.7; 0: as the document needs */
#define VEXA_I_TEXT_TO_BASELINE 45 /* 1 (default): texts are placed by their baseline; for all */
#define VEXA_I_ALTERNATIVE_HEIGHTS 46 /* 1: a font's height includes its leading; for all */
#define VEXA_I_HEIGHTS_BY_METRICS 47  /* 1: overrules 48; for all */
#define VEXA_I_HEIGHTS_BY_STEPS 48    /* 1: positive font heights give sizes in halves; for all */
#define VEXA_I_LOCK_SECURITY 1013     /* as VEXA_I_SECURITY, and for good */

/* Every script can be searched and copied with VEXA_I_CID_FONTS 1 and VEXA_I_SCRIPT_OUTLINES 0. Without them,
 * East Asian and Arabic letters are drawn as shapes, which only readers that heed ActualText find. */
#define VEXA_FONTS_BY_NAME 0
#define VEXA_FONTS_EMBEDDED 1
#define VEXA_FONTS_SYMBOLS_EMBEDDED 2
#define VEXA_FONTS_STANDARD 3 /* those that every reader has */
#define VEXA_FONTS_SUBSET_BY_CHARSET 4
#define VEXA_FONTS_SUBSET_AS_USED 5
#define VEXA_FONTS_AS_DRAWINGS 6
#define VEXA_FONTS_ALL_SCRIPTS 7

#define VEXA_PERMIT_ENCRYPT 1 /* without it, neither passwords nor the other bits have any effect */
#define VEXA_PERMIT_PRINT 2
#define VEXA_PERMIT_CHANGE 4
#define VEXA_PERMIT_COPY 8
#define VEXA_PERMIT_NOTES 16
#define VEXA_PERMIT_COARSE_PRINT_ONLY 32
#define VEXA_PERMIT_ARRANGE_PAGES 64
#define VEXA_PERMIT_FILL_FORMS 128
#define VEXA_PERMIT_READ_ALOUD 256
#define VEXA_PERMIT_METADATA_IN_CLEAR 512

#define VEXA_SECURITY_40_BITS 0
#define VEXA_SECURITY_128_BITS 1
#define VEXA_SECURITY_AES_256_FIRST 2 /* its first revision */
#define VEXA_SECURITY_AES_256 3

/* The input file may be the output file: it is replaced once the new one is complete. Watermarks have no
 * fields, notes and links, and pages that are taken over keep their notes and links, but no form that can be
 * filled in: the error callback is told when the file has one. */
#define VEXA_INPUT_PAGES_FIRST 1
#define VEXA_INPUT_AS_WATERMARKS 2 /* "inpage1", "inpage2" and so on */
#define VEXA_INPUT_BENEATH 3       /* those, and each new page lies on its own */
#define VEXA_INPUT_PAGES_LAST 4

/* An archive is not encrypted, and only PDF/A-3 takes attachments; the error callback is told of both. */
#define VEXA_PDFA_OFF 0
#define VEXA_PDFA_1A 1
#define VEXA_PDFA_1B 2
#define VEXA_PDFA_3B 3
#define VEXA_PDFA_2B 5

#define VEXA_VIEWER_NO_TOOLBAR 1
#define VEXA_VIEWER_NO_MENU 2
#define VEXA_VIEWER_NO_FRAME 3
#define VEXA_VIEWER_FIT_WINDOW 4
#define VEXA_VIEWER_CENTRE_WINDOW 5
#define VEXA_VIEWER_SHOW_TITLE 6
#define VEXA_VIEWER_TRAY_BY_PAGE 7

/* How drawings are played. */
#define VEXA_MODE_NO_BITBLT_FILL_RECT 0x1u
#define VEXA_MODE_NEVER_FILL 0x2u
#define VEXA_MODE_WHITE_BRUSH_IS_TRANSPARENT 0x4u
#define VEXA_MODE_EXACT_TEXT_POSITIONING 0x8u
#define VEXA_MODE_NO_TEXT_RECT_CLIPPING 0x10u
#define VEXA_MODE_CLIP_RECT_SUPPORT 0x20u
#define VEXA_MODE_DONT_STACK_WORLD_MODIFICATIONS 0x40u
#define VEXA_MODE_DONT_ADJUST_TEXT_SPACING 0x80u
#define VEXA_MODE_DONT_CROP_BITMAPS 0x100u
#define VEXA_MODE_ALLOW_TRANSPARENT_BIT 0x200u
#define VEXA_MODE_ALWAYS_HIGH_RES_PDF 0x400u
#define VEXA_MODE_NEVER_HIGH_RES_PDF 0x800u
#define VEXA_MODE_USE_FONT_WIDTH_ARGUMENT 0x1000u
#define VEXA_MODE_NO_TEXT_SCALING 0x2000u
#define VEXA_MODE_META_IS_MANAGED 0x4000u
#define VEXA_MODE_INPUT_IS_WMF_DATA 0x8000u
#define VEXA_MODE_HATCH_BRUSH_IS_SOLID 0x10000u
#define VEXA_MODE_TEST_IF_WE_HAVE_CID 0x20000u
#define VEXA_MODE_TEXT_AS_GLYPHS 0x40000u
#define VEXA_MODE_DISABLE_AUTO_GLYPHS 0x80000u
#define VEXA_MODE_USE_OLD_FONT_SUBSETTING 0x100000u
#define VEXA_MODE_SIMULATE_BOLD_FONTS 0x200000u
#define VEXA_MODE_CONVERT_COLORS_TO_CMYK 0x400000u
#define VEXA_MODE_WRITE_TO_UNICODE_CMAP 0x800000u
#define VEXA_MODE_DETAILED_GRADIENTS 0x1000000u /* set at first; without it they have one colour */
#define VEXA_MODE_OUTLINE_NUMBER_DETECTION 0x2000000u
#define VEXA_MODE_NO_AUTO_TAGS_FOR_PDFA 0x4000000u
#define VEXA_MODE_ARABIC_ALWAYS_AS_OUTLINE 0x8000000u
#define VEXA_MODE_HEBREW_ALWAYS_AS_OUTLINE 0x10000000u
#define VEXA_MODE_NO_OUTLINES_FOR_ASIAN_IN_PDFA 0x20000000u
#define VEXA_MODE_DONT_SIMULATE_ITALIC_FONTS 0x40000000u
#define VEXA_MODE_PRESERVE_BOOKMARK_NAMES 0x80000000u

/* More of them. */
#define VEXA_MODE_EX_DONT_RECREATE_CLIP_LEVEL 0x1u
#define VEXA_MODE_EX_WRITE_NEED_APPEARANCES 0x2u
#define VEXA_MODE_EX_PROHIBIT_STRETCH_DIBITS_WITH_MASK 0x4u
#define VEXA_MODE_EX_DONT_SEARCH_FOR_IMAGE_DUPLICATES 0x8u
#define VEXA_MODE_EX_DONT_DETECT_HORIZONTAL_DISTORTION 0x10u
#define VEXA_MODE_EX_PRINT_TEXT_WORD_BY_WORD 0x20u
#define VEXA_MODE_EX_THAI_ALWAYS_AS_OUTLINE 0x40u
#define VEXA_MODE_EX_MOVE_TOP_ALIGNED_TEXT_TO_BASELINE 0x80u
#define VEXA_MODE_EX_DISABLE_ROTATION_ALIGN_CORRECTION 0x100u
#define VEXA_MODE_EX_RENDER_TEXT_IN_PATH_AS_GLYPH 0x200u
#define VEXA_MODE_EX_DONT_WRITE_OUTLINE_COUNT_PROPERTY 0x400u
#define VEXA_MODE_EX_CONVERT_COLORS_TO_GRAY 0x800u
#define VEXA_MODE_EX_USE_NEGATIVE_WND_EXT 0x1000u
#define VEXA_MODE_EX_SAVE_PENSTYLE_BEFORE_CLIPRECT 0x2000u

/* Options of the document. */
#define VEXA_OPTION_CREATE_AUTO_LINKS 0x1u
#define VEXA_OPTION_HIDE_TOOLBAR 0x2u
#define VEXA_OPTION_HIDE_MENU_BAR 0x4u
#define VEXA_OPTION_HIDE_WINDOW_UI 0x8u
#define VEXA_OPTION_CMYK_MODE 0x10u
#define VEXA_OPTION_DISABLE_AUTO_BOLD_SIMULATION 0x20u
#define VEXA_OPTION_ALL_SYMBOL_FONTS_AS_GLYPH 0x40u
#define VEXA_OPTION_SCALING_NONE 0x80u
#define VEXA_OPTION_FIT_WINDOW 0x100u
#define VEXA_OPTION_CENTER_WINDOW 0x200u
#define VEXA_OPTION_DISPLAY_DOC_TITLE 0x400u
#define VEXA_OPTION_PICK_TRAY_BY_PDF_SIZE 0x800u

/* ---- Commands ---- */

/* What has no function of its own; see VEXA_CMD_.... A command answers 0 unless its line says otherwise, also
 * when it works or is not known. Failures are told to the error callback, from the first document on. */
VEXA_API intptr_t VEXA_ExecCommandIntPtr(int32_t environment, int32_t command, intptr_t value, void* pointer,
                                         int32_t length);
VEXA_API intptr_t VEXA_ExecCommand(int32_t environment, int32_t command, intptr_t value, void* pointer,
                                   int32_t length);

#define VEXA_CMD_VERSION 1      /* answers 500 */
#define VEXA_CMD_STAMP 2        /* pointer, length: a TPDFAuto_Link for drawn pages, null: none; 1 when set */
#define VEXA_CMD_FIELD 5        /* pointer: a TVEXA_Field */
#define VEXA_CMD_OUTLINE 6      /* pointer: a TVEXA_OutlineEntry; answers its number */
#define VEXA_CMD_SCRIPT 7       /* pointer: 8-bit text "name=script"; answers its number or -1 */
#define VEXA_CMD_SCRIPT_EVENT 8 /* pointer: 8-bit text "OPENACTION=name"; answers -1 */
#define VEXA_CMD_RICH_EDIT 9    /* pointer: a VEXA_RichEdit; printed with margins of half an inch */
/* The next two know nothing of pages that come last, and the second one of pages that come first. */
#define VEXA_CMD_INPUT_PAGES 10       /* answers the pages of the input file */
#define VEXA_CMD_INPUT_SIZE 11        /* value: a page, counted from 0; answers width * 10000 + height */
#define VEXA_CMD_RICH_EDIT_COLUMNS 12 /* value: the columns of VEXA_CMD_RICH_EDIT */
#define VEXA_CMD_PLAY_METAFILE 13  /* pointer, length: the bytes of an .emf file, value: its dots an inch */
#define VEXA_CMD_PLAY_MEMORY 14    /* the same from a memory block, which the pointer names */
#define VEXA_CMD_RESET_DRAWING 15  /* pens, brushes, fonts and transforms as on a new page */
#define VEXA_CMD_PLAY_CANVAS 16    /* what was drawn so far gets below the pictures that follow */
#define VEXA_CMD_METAFILE_PAGE 17  /* value: a metafile, length: dots an inch; a page that is a picture */
#define VEXA_CMD_DUMP_METAFILES 18 /* a help in finding faults: see VEXA_S_METAFILE_DUMPS */
#define VEXA_CMD_RESULT_SIZE 21    /* documents made in memory: their size, -1 for others */
#define VEXA_CMD_RESULT 22 /* pointer: a buffer, value: its size; null: answers the address of the bytes */
#define VEXA_CMD_RESULT_CLEAR 23 /* frees the bytes; answers how many they were */
#define VEXA_CMD_SIGNATURE 101   /* see signing.h; with a pointer it takes signer and reason, and answers 1 */
#define VEXA_CMD_ANNOTATION 102  /* pointer: a TVEXA_Annotation; answers its number */
#define VEXA_CMD_SIGNATURE_FIELD 103 /* pointer: a TVEXA_Annotation, the field of the last signature */
#define VEXA_CMD_MASK 104 /* the next picture is the transparency of the one that VEXA_DrawDIB draws then */
#define VEXA_CMD_ATTACHMENT 105     /* pointer: a TVEXA_Attachment */
#define VEXA_CMD_LAYOUT_ELEMENT 120 /* pointer: 8-bit text that defines a tag, value: its number */

#pragma pack(push, 1)
/* A picture and a link on every page but those of an input file. Its texts stay where they are until the
 * stamp is taken away. */
typedef struct TPDFAuto_Link {
  int32_t BitmapCloneNr; /* the picture's number once it is known */
  int32_t Reserved;
  intptr_t BitmapHandle;
  const VEXA_Char* VarBuf; /* a picture file */
  int32_t VarBufLen;
  int32_t Options; /* 1: below the page's drawings, 2: VarBuf names a file */
  int32_t DrawX, DrawY, DrawW, DrawH;
  int32_t LinkX, LinkY, LinkW, LinkH; /* from DrawX and DrawY; size 0: that of the picture */
  const VEXA_Char* pLinkURL;
  const VEXA_Char* pLinkParam;
} TPDFAuto_Link;

/* A field without a frame, whose name is "Field" and a number. vexa_DcCommand makes all other kinds. */
typedef struct TVEXA_Field {
  int32_t X, Y, W, H;
  int32_t Kind;        /* 0 text, 1 check box */
  int32_t TextOptions; /* 1 several lines, 2 right, 4 centred, added */
  int32_t Checked;
  uint8_t Reserved[20];
  const VEXA_Char *Hint, *Value; /* the hint is also the name that readers show */
} TVEXA_Field;

typedef struct TVEXA_OutlineEntry {
  char Title[256], Destination[256];
  int32_t X, Y, W, H;
  int32_t Mode; /* 0 the place, 1 the whole page, 2 its height, 3 its width */
  int32_t Zoom;
  int32_t Reserved1;
  int32_t LevelMode, Level;
  int32_t Flags; /* 2: the title is WideTitle */
  int32_t Reserved2[2];
  const VEXA_Char* WideTitle;
} TVEXA_OutlineEntry;

typedef struct TVEXA_Annotation {
  int32_t Mode;
  const char* Type;            /* entries of its dictionary, as they stand in a PDF: "/Subtype/Text" */
  const VEXA_Char* Parameters; /* lines of name=value */
  int32_t Popup;               /* the number of another annotation */
  uint8_t Reserved[16];
  int32_t CoordinateCount; /* so many int32_t follow the record: x, y, x, y ... */
} TVEXA_Annotation;

typedef struct TVEXA_Attachment {
  const VEXA_Char *Name, *Description, *File, *MimeType;
  const void* Data; /* null: the file is read */
  int32_t Length;
  double Modified, Created; /* days since 30 December 1899, 0: not known */
} TVEXA_Attachment;
#pragma pack(pop)

#ifdef __cplusplus
}
#endif

#endif
