// One of an environment's two editors: its document as a whole, and the way to all other objects. Get it with
// VEXA_CMD_GET_EDITOR (convert.h); see examples/letter.cpp. It and the objects that it hands out stay valid
// until the environment is finalized.
//
// Pages count from 0 unless a method says otherwise, and lengths are twips. A format is a name with options,
// such as "RTF-nobinary,"; an empty one and "AUTO" let the content or the extension decide. What goes wrong
// is logged, and the result is then 0, false or empty.
#pragma once

#include "vexa/host/editor_commands.h"
#include "vexa/host/streams.h"

namespace vexa {

struct IQXAttrInterface;
struct IQXCharacterAttr;
struct IQXDataBlock;
struct IQXLabelDef;
struct IQXNumberStyle;
struct IQXPageSize;
struct IQXPageSizeList;
struct IQXParInterface;
struct IQXPrintParameter;
struct IQXTextCursor;
struct IQXTextObj;

// A document as a value of any kind, laid out as the arguments of events are.
struct HostVariant {
  enum Kind : uint16_t {
    kEmpty = 0,
    kNull = 1,
    kInt32 = 3,
    kDouble = 5,
    kText = 8,  // a wide string
    kBool = 11,
    kBytes = 0x2011,      // those that the library hands out are freed with vexa_StringFree
    kReference = 0x400C,  // to another variant
  };
  uint16_t kind;
  uint16_t reserved[3];
  union {
    int32_t integer;
    double real;
    WordBool logical;
    const char16_t* text;
    void* bytes;
    const HostVariant* variant;
  };
  uint64_t size;  // of the bytes
};
static_assert(sizeof(HostVariant) == 24);

// How a page is painted into a metafile, or by TextCommandStr into a picture; bits.
enum PageImageOption : int32_t {
  kImagePageFrame = 0x4,  // and its background
  kImageForPdf = 0x8,
  kImageSelection = 0x10,
  kImageNoHeaderFooter = 0x40,
  kImageNoImages = 0x80,
  kImageGridlines = 0x100,
  kImageMetafilesAsBitmaps = 0x200,
  kImageScreenResolution = 0x400,  // of a metafile; a bitmap is never monochrome with it
};

// For GetPageAsBitmap; bits.
enum PageFileOption : int32_t {
  kPageFileColour = 0x10,  // 0x20 means the same
  kPageFilePng = 0x100,    // without it nothing is written
  kPageFileSelection = 0x1000,
  kPageFileNoHeaderFooter = 0x4000,
  kPageFileNoImages = 0x8000,
  kPageFileGridlines = 0x10000,
};

// What Statistic leaves out; bits.
enum StatisticOption : int32_t {
  kCountNoBody = 0x1,
  kCountNoHeaders = 0x2,
  kCountNoFooters = 0x4,
  kCountNoFootnotes = 0x8,
  kCountNoTextBoxes = 0x10,
  kCountNoRepeatedBlanks = 0x20,
};

// For RTFDataAppendTo; bits.
enum AppendToOption : int32_t {
  kAppendOnNewPage = 0x1,
  kAppendNoFields = 0x2,
  kAppendNoBookmarks = 0x4,
  kAppendNoImages = 0x8,
  kAppendAsSection = 0x40,
  kAppendWithPageSize = 0x80,  // these two make a section, too
  kAppendRestartOutline = 0x100,
};

struct IQXEditor : IDispatch {
  static constexpr Guid kId{0xD2, 0xB3, 0x3F, 0xD6, 0x7A, 0x17, 0x4A, 0x33,
                            0xA5, 0x1E, 0x1F, 0x5E, 0x72, 0xAD, 0x25, 0x2F};

  virtual Status Get_TextCursor(IQXTextCursor** cursor) = 0;  // through which text is written
  // of its text block; 0 for none
  virtual Status FindHeader(int32_t range, const char16_t* name, int32_t* id) = 0;
  virtual Status FindFooter(int32_t range, const char16_t* name, int32_t* id) = 0;
  // Kinds: 0 to 2 the cursor in the view, 3 on its page in twips, 10 the scroll offsets, 11 sets those that
  // are above 0, 12 the size of the desktop, 13 of the text, 14 the print offsets, 15 the resolution. Else
  // -1.
  virtual Status GetXY(int32_t kind, int32_t* x, int32_t* y) = 0;
  // an EMF file; see PageImageOption
  virtual Status SavePageAsMetafile(int32_t page, const char16_t* fileName, int32_t options, int32_t reserved,
                                    WordBool* done) = 0;
  // such as "Title" and "Author"
  virtual Status GetRTFVariable(const char16_t* name, char16_t** value) = 0;
  virtual Status SetRTFVariable(const char16_t* name, const char16_t* value) = 0;
  // made when missing; Get_CurrStyle then means it
  virtual Status SelectStyle(const char16_t* name) = 0;
  virtual Status DeleteStyle(const char16_t* name) = 0;
  virtual Status Get_CurrPar(IQXParInterface** paragraph) = 0;        // it follows the cursor
  virtual Status Get_CurrParAttr(IQXAttrInterface** attributes) = 0;  // of its characters
  virtual Status Get_CurrAttr(IQXAttrInterface** attributes) = 0;     // of what is typed next
  virtual Status Get_CurrSelAttr(IQXAttrInterface** attributes) = 0;  // of the selection
  virtual Status Get_CurrStyle(IQXParInterface** style) = 0;
  virtual Status Get_CurrStyleAttr(IQXAttrInterface** attributes) = 0;
  virtual Status Get_Text(char16_t** value) = 0;  // all of it, plain
  virtual Status Set_Text(const char16_t* value) = 0;
  virtual Status Get_SelText(char16_t** value) = 0;  // setting it types at the cursor
  virtual Status Set_SelText(const char16_t* value) = 0;
  virtual Status Get_TextReadFormat(char16_t** value) = 0;  // for calls that name none
  virtual Status Set_TextReadFormat(const char16_t* value) = 0;
  virtual Status Get_TextWriteFormat(char16_t** value) = 0;
  virtual Status Set_TextWriteFormat(const char16_t* value) = 0;
  // Value 0 reads an option, 1 switches it on, others off. Answers the state before, or -1 for no such
  // option. docs/host-numbers.md lists the groups.
  virtual Status SetBProp(int32_t group, int32_t id, int32_t value, int32_t* before) = 0;

  // ---- Loading and saving. With insert the text goes in at the cursor, else it replaces the document. ----
  virtual Status LoadFromFile(const char16_t* fileName, WordBool insert, const char16_t* format,
                              WordBool* done) = 0;
  virtual Status SaveToFile(const char16_t* fileName, WordBool selectionOnly, const char16_t* format,
                            WordBool* done) = 0;
  // see streams.h
  virtual Status LoadFromStream(IUnknown* stream, WordBool insert, const char16_t* format,
                                WordBool* done) = 0;
  virtual Status SaveToStream(IUnknown* stream, WordBool selectionOnly, const char16_t* format,
                              WordBool* done) = 0;
  // these two: a byte in each character, unless the format is UNICODE
  virtual Status LoadFromString(const char16_t* text, WordBool insert, const char16_t* format,
                                WordBool* done) = 0;
  virtual Status SaveToString(WordBool selectionOnly, const char16_t* format, char16_t** text) = 0;

  virtual Status ReformatAll(WordBool initializeAll, WordBool repaint) = 0;  // lays the text out now
  virtual Status Clear(WordBool bodyOnly, WordBool keepStyles) = 0;
  virtual Status Get_PageSize(IQXPageSize** page) = 0;
  virtual Status Reformat() = 0;                           // when the layout is next needed
  virtual Status Get_CurrObj(IQXTextObj** object) = 0;     // at the cursor
  virtual Status Get_CurrSelObj(IQXTextObj** object) = 0;  // the selected one
  // of links, fields and the like
  virtual Status SpecialTextAttr(int32_t kind, IQXCharacterAttr** look) = 0;
  virtual Status CopyToClipboard() = 0;  // the clipboard is that of the process
  virtual Status CutToClipboard() = 0;
  virtual Status PasteFromClipboard() = 0;
  // the other editor's: 0 as it is, 1 on a new page, 2 also as a section, 3 as a section with its headers; 4
  // takes only its page, headers and footers
  virtual Status AppendOtherText(int32_t mode) = 0;
  virtual Status DeletePage(int32_t page) = 0;
  // paragraphs whose fields are all empty: 0 deletes them, 0x100 hides them and shows the others, 0x300 only
  // hides; 0x101 shows all
  virtual Status DeleteParWithCondition(int32_t mode) = 0;
  virtual Status DeleteTrailingSpaces(WordBool emptyFieldsToo) = 0;  // empty paragraphs at the end
  virtual Status DeleteLeadingSpace(WordBool emptyFieldsToo, WordBool inFirstPar) = 0;
  // raises OnFieldGetText; an empty name means all fields
  virtual Status MergeText(const char16_t* fieldName) = 0;
  virtual Status Get_LastFileName(char16_t** value) = 0;
  virtual Status Set_LastFileName(const char16_t* value) = 0;
  virtual Status Tables_WidthPC(WordBool enable) = 0;  // all column widths become relative, or fixed
  virtual Status Tables_WidthFixed() = 0;
  virtual Status qxaProcess(const char16_t* text) = 0;  // has no effect but a line in the log
  // has no effect, and answers -1
  virtual Status SetIProp(int32_t id, int32_t value, int32_t* result) = 0;
  // see editor_commands.h
  virtual Status TextCommand(int32_t id, int32_t param1, int32_t param2, int32_t* result) = 0;
  virtual Status DebugShowParProps() = 0;  // logs the attributes of the cursor's paragraph

  // ---- Text blocks; data_block.h has the kinds ----
  virtual Status BlockFind(int32_t kind, int32_t range, const char16_t* name, int32_t sectionId,
                           IQXDataBlock** block) = 0;
  // the same, but made when missing
  virtual Status BlockAdd(int32_t kind, int32_t range, const char16_t* name, int32_t sectionId,
                          IQXDataBlock** block) = 0;
  virtual Status BlockAppend(int32_t kind, IQXDataBlock** block) = 0;  // always a new one
  virtual Status Get_PrintParameter(IQXPrintParameter** parameters) = 0;
  virtual Status Get_ActiveText(IQXDataBlock** block) = 0;  // the one with the cursor
  // see editor_commands.h
  virtual Status TextCommandStr(int32_t id, int32_t param, const char16_t* text, char16_t** result) = 0;

  // ---- Walks. Each raises an event of events.h with the param; the handler may change the text. ----
  virtual Status EnumParagraphs(WordBool onlyDisplayedText, int32_t param) = 0;  // OnEnumParOrStyle
  virtual Status EnumSelParagraphs(int32_t reserved, WordBool textOnly, int32_t param, int32_t* count) = 0;
  virtual Status EnumParStyles(int32_t param) = 0;   // from the last to the first
  virtual Status EnumDataBlocks(int32_t param) = 0;  // OnEnumDataBlocks, likewise
  virtual Status EnumTextObj(int32_t type, WordBool onlyActiveText, const char16_t* namePrefix, int32_t param,
                             int32_t* count) = 0;
  // has no effect, and answers 0
  virtual Status PtrCommand(int32_t id, int32_t param, int64_t pointer1, int64_t pointer2,
                            int64_t* result) = 0;
  // the cursor's paragraph and those behind it
  virtual Status EnumParSiblings(WordBool fromFirst, int32_t param) = 0;

  // See StatisticOption. The pages are -1 after an error.
  virtual Status Statistic(int32_t options, int32_t* pages, int32_t* reserved, int32_t* lines,
                           int32_t* tables, int32_t* rows, int32_t* images, int32_t* words, int32_t* letters,
                           int32_t* characters) = 0;
  // Pixels of the desktop on which the pages lie. Type 0 is any.
  virtual Status GetObjAtXY(int32_t x, int32_t y, int32_t type, int32_t reserved, IQXTextObj** object) = 0;
  // the page is -1 without a window
  virtual Status GetMouseXY(int32_t* page, int32_t* x, int32_t* y, int32_t* area) = 0;
  // With mode 0x100 the position is one in its paragraph, which becomes the current one.
  virtual Status GetPosAtXY(int32_t x, int32_t y, int32_t mode, int32_t* position, WordBool* found) = 0;
  virtual Status Print() = 0;  // on a printer; for a PDF see pdf_creator.h
  virtual Status PrintPages(int32_t fromPage, int32_t toPage) = 0;  // from 1
  // An id above 0 finds that style, and deletes it when the style is -1000. Id 0 finds a level of the default
  // outline, or without a level the first of that style. A negative id makes a level of that group, or a
  // style.
  virtual Status GetNumberStyle(int32_t id, int32_t style, int32_t level, IQXNumberStyle** found) = 0;

  // ---- Named documents, which both editors share. Their own are "@@FIRST@@" and "@@SECOND@@". ----
  // the active text; see AppendToOption
  virtual Status RTFDataAppendTo(const char16_t* name, int32_t options) = 0;
  virtual Status RTFDataAdd(const char16_t* name, const char16_t* caption) = 0;
  // this editor works on it from now on
  virtual Status RTFDataSelect(const char16_t* name, WordBool* found) = 0;
  virtual Status RTFDataDelete(const char16_t* name) = 0;  // or "@@ALL@@"

  virtual Status Get_LabelDef(IQXLabelDef** labels) = 0;
  virtual Status LoadFromVar(const HostVariant* data, WordBool insert, const char16_t* format,
                             WordBool* done) = 0;
  // Bytes; empty when nothing is selected, and the number 0 after an error.
  virtual Status SaveToVar(WordBool selectionOnly, const char16_t* format, HostVariant* data) = 0;
  // a metafile of canvas.h, which the host deletes
  virtual Status GetPageAsMetafile(int32_t page, int32_t options, int64_t* handle) = 0;
  virtual Status Get_PageSizeList(IQXPageSizeList** list) = 0;
  // of the selection, or else for typing
  virtual Status Get_TextAttr(IQXAttrInterface** attributes) = 0;
  // puts the cursor at the start of the first text block
  virtual Status SelectFirstParGlobal(WordBool* found) = 0;
  virtual Status Get_DefaultAttr(IQXAttrInterface** attributes) = 0;
  // A PNG file; see PageFileOption. Resolution 0 is 200. Answers 1, or -1.
  virtual Status GetPageAsBitmap(int32_t page, const char16_t* fileName, int32_t dotsPerInch,
                                 int32_t dotsPerInchY, int32_t options, int32_t* result) = 0;
  virtual Status SaveStyleSheet(const char16_t* fileName) = 0;  // as CSS when the extension is ".css"
  // the number of CSS styles, else 1; -1 after an error
  virtual Status LoadStyleSheet(const char16_t* fileName, int32_t* result) = 0;
  // The files that writers make for images: 0 stops listing them, 1 starts, 2 counts, 3 deletes them.
  virtual Status PrepareAttachmentList(int32_t mode, const char16_t* folder, int32_t* count) = 0;
  virtual Status GetAttachment(int32_t index, char16_t** fileName) = 0;
  virtual Status SaveNumberStyles(const char16_t* fileName) = 0;
  virtual Status LoadNumberStyles(const char16_t* fileName) = 0;
  virtual Status SetInitialPath(const char16_t* path) = 0;  // these two have no effect
  virtual Status GetInitialPath(int32_t reserved, char16_t** path) = 0;
  // Modes: 0 "on", "off" or "clear"; 1 and 2 load and save the schema's file; 3 is the schema itself; 4 and 5
  // load and save the document as tags; 6 checks styles, "on" or "off"; 7 is CSS. Answers -2 after an error.
  virtual Status SetXMLSchema(const char16_t* text, int32_t mode, int32_t* result) = 0;
  // the schema's element at the cursor
  virtual Status GetXMLTags(int32_t reserved, char16_t** name) = 0;
  // as kTextSyntax
  virtual Status ActivateSyntaxHighlighter(int32_t mode, const char16_t* text, int32_t* result) = 0;
  virtual Status ShowContextMenu(int32_t reserved, int32_t* handled) = 0;
  // a text allows downloads, an empty one ends them
  virtual Status InitHTMLMode(int32_t reserved, const char16_t* text) = 0;
  // Dialog 1, param 0 chooses those of a preview: mode 0 all, 2 all but printing, else none.
  virtual Status UpdateDialog(int32_t dialog, int32_t param, int32_t mode, int32_t reserved1,
                              int32_t reserved2, int32_t* result) = 0;
  // 0 and 1 measure at 600 dots an inch, 2 and 3 as the screen does, the odd ones with kerning. 4 and -4
  // switch the finer screen resolution of the process, -10 and 10 plain text output, 100 and -100 frames
  // round words.
  virtual Status SetWYSIWYGMode(int32_t mode) = 0;

 protected:
  ~IQXEditor() = default;
};

}  // namespace vexa
