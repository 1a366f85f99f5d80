/* objects [OUT]
 *
 * The host's objects from C, which knows nothing of them but the places of their methods: it writes three
 * paragraphs, has one of them changed in an event, and makes objects.pdf. */
#include <stdio.h>
#include <string.h>

#include "vexa/convert.h"

/* An object starts with the address of its table of methods, whose first seven are those of IDispatch. */
typedef void (*Method)(void);
typedef struct {
  const Method* methods;
} Object;
#define CALL(object, place, ...) ((int32_t(*)(Object*, __VA_ARGS__))(object)->methods[7 + (place)])

enum { EDITOR_GET_TEXT_CURSOR = 0, EDITOR_GET_TEXT = 15, EDITOR_ENUM_PARAGRAPHS = 60 };
enum { CURSOR_INPUT_TEXT = 0, PARAGRAPH_APPEND_TEXT = 1 };
enum { CREATOR_SET_PDF_FILE = 13, CREATOR_PRINT = 14 };
enum { EVENT_PARAGRAPH = 217 };

typedef struct {
  uint16_t kind, reserved[3];
  union {
    int32_t integer;
    Object* object;
  };
  void* unused;
} Value;

typedef struct {
  Value* values; /* the last argument first */
  int32_t* names;
  uint32_t count, nameCount;
} Arguments;

static int paragraphs;

/* The library asks for no other interface than that of the events. */
static int32_t query(Object* self, const void* id, Object** result) {
  (void)id;
  *result = self;
  return 0;
}

static int32_t uncounted(Object* self) {
  (void)self;
  return -1;
}

static int32_t invoke(Object* self, int32_t event, const void* id, int32_t locale, uint16_t flags,
                      Arguments* arguments, void* result, void* failure, uint32_t* wrong) {
  (void)self, (void)id, (void)locale, (void)flags, (void)result, (void)failure, (void)wrong;
  if (event != EVENT_PARAGRAPH) return 0;
  const Value* first = arguments->values + arguments->count - 1;
  Object* paragraph = first[-3].object;
  if (++paragraphs == first[-5].integer) {
    VEXA_Char* text = vexa_StringCreate(u"!", -1);
    CALL(paragraph, PARAGRAPH_APPEND_TEXT, VEXA_Char*, int32_t)(paragraph, text, 0);
    vexa_StringFree(text);
  }
  return 0;
}

int main(int count, char** arguments) {
  const Method methods[7] = {(Method)query, (Method)uncounted, (Method)uncounted, [6] = (Method)invoke};
  Object events = {methods};
  int32_t environment = VEXA_Initialize();
  VEXA_ExecCommandIntPtr(environment, VEXA_CMD_SET_EVENTS, 0, &events, 0);
  Object* editor = (Object*)VEXA_ExecCommandIntPtr(environment, VEXA_CMD_GET_EDITOR, 0, NULL, 0);
  Object* creator = (Object*)VEXA_ExecCommandIntPtr(environment, VEXA_CMD_GET_PDF_CREATOR, 0, NULL, 0);

  Object* cursor = NULL;
  CALL(editor, EDITOR_GET_TEXT_CURSOR, Object**)(editor, &cursor);
  VEXA_Char* text = vexa_StringCreate(u"one\rtwo\rthree", -1);
  CALL(cursor, CURSOR_INPUT_TEXT, VEXA_Char*)(cursor, text);
  vexa_StringFree(text);

  /* The last number comes back in each event: here, which paragraph to change. */
  CALL(editor, EDITOR_ENUM_PARAGRAPHS, int16_t, int32_t)(editor, -1, 2);
  static const VEXA_Char expected[] = u"one\r\ntwo!\r\nthree";
  CALL(editor, EDITOR_GET_TEXT, VEXA_Char**)(editor, &text);
  size_t same = 0;
  while (text && expected[same] && text[same] == expected[same]) ++same;
  vexa_StringFree(text);

  VEXA_Char name[512] = {0};
  const char* file = count > 1 ? arguments[1] : "objects.pdf"; /* in ASCII; convert.c widens any name */
  for (size_t i = 0; i < strlen(file) && i < 511; ++i) name[i] = (VEXA_Char)file[i];
  int16_t printed = 0;
  text = vexa_StringCreate(name, -1);
  CALL(creator, CREATOR_SET_PDF_FILE, VEXA_Char*)(creator, text);
  CALL(creator, CREATOR_PRINT, int16_t*)(creator, &printed);
  vexa_StringFree(text);
  VEXA_Finalize(environment);

  printf("%d paragraphs, the second %s\n", paragraphs, expected[same] ? "unchanged" : "changed");
  return paragraphs == 3 && !expected[same] && printed ? 0 : 1;
}
