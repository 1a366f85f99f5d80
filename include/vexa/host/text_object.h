// A text object: a field, link, bookmark, footnote, image or text box that stands at one character, or as a
// pair round some text. Without an object methods do nothing and answer 0. Lengths are twips, and references
// those of IQXTextCursor.
#pragma once

#include "vexa/host/dispatch.h"

namespace vexa {

struct IQXTextObj : IDispatch {
  static constexpr Guid kId{0x18, 0x6F, 0x3D, 0xA3, 0x66, 0xAD, 0x44, 0xF5,
                            0x8E, 0xBE, 0xF1, 0x6A, 0xAC, 0x67, 0x88, 0xB9};

  enum Kind : int32_t {
    kCustom,
    kMergeField,
    kHyperlink,
    kBookmark,
    kProtection,
    kSpanStyle,
    kCode,
    kField,
    kReference,
    kPageSize,
    kPageProps,
    kFootnote,
    kImage,
    kHorizontalLine,
    kAnnotation,
    kXmlTag,
    kCData,
    kCondition,
    kDataContainer = 100
  };
  enum CursorPlace : int32_t {
    kBeforeObject,
    kBehindObject,
    kBeforeOpening,
    kBehindOpening,
    kBeforeClosing,
    kBehindClosing
  };
  enum Selection : int32_t { kWholeObject, kTextOfPair, kTextWithPair };
  enum Position : int32_t { kAsCharacter, kAtParagraph, kOnPage };
  // The side on which text stands beside the object.
  enum Wrapping : int32_t { kWrapAutomatic, kWrapLeft, kWrapRight, kWrapNone, kWrapBoth, kWrapWholeLine = 6 };
  enum FrameBit : int32_t { kFrameFine = 1, kFrameOnePoint = 2, kFrameTwoPoints = 4, kFrameShadow = 8 };
  enum ModeBit : int32_t {
    kModeExists = 1,  // only read, as are the last two
    kModeEditable = 2,
    kModeLocked = 4,
    kModeKeepsProportions = 8,
    kModeFixedSize = 16,
    kModeAtRight = 32,
    kModeCentered = 64,
    kModeInMargin = 128,
    kModePair = 2048,
    kModeImage = 4096,
  };
  // The first fourteen are switches: "1" or "T" sets one, and they read "1" or "0".
  enum Prop : int32_t {
    kDrawAsRect = 1,
    kDrawAsText,
    kEditable,
    kProtected,
    kAtRight,
    kCentered,
    kInMargin,
    kLocked,
    kNoAutoSize,
    kFixedSize,
    kKeepsProportions,
    kUnderText,
    kCommandIsText,
    kForMailMerge,
    kStyleGroup = 31,  // of a box of markup
    kCParam,
    kIntParam,
    kIntParamAsColor,
    kParagraphChars = 100,  // these four are only read
    kChildrenChars,
    kParagraphLines,
    kChildrenLines,
  };
  enum Command : int32_t {
    kCursorToObject,
    kCursorToOpening,
    kCursorToClosing,
    kCompress,  // text: the format; number: metafiles too
    kSetExtraLines,
    // Its characters keep their places until another object of the paragraph is deleted. No file has them.
    kDeleteLater,
  };

  // Changes the Kind. kDataContainer lets an image carry a file.
  virtual Status _SetObjType(int32_t type) = 0;
  // Moves the cursor to a CursorPlace.
  virtual Status MoveCursor(int32_t mode) = 0;
  // The plain text between a pair, with a line feed for each paragraph end.
  virtual Status Get_EmbeddedText(char16_t** value) = 0;
  virtual Status Set_EmbeddedText(WideArgument value) = 0;
  // The name of its style.
  virtual Status Get_StyleName(char16_t** value) = 0;
  virtual Status Set_StyleName(WideArgument value) = 0;
  // Its name.
  virtual Status Get_Name(char16_t** value) = 0;
  virtual Status Set_Name(WideArgument value) = 0;
  // The target of a link, or the command of a field.
  virtual Status Get_Command(char16_t** value) = 0;
  virtual Status Set_Command(WideArgument value) = 0;
  // Loads an image of the kind that the name's extension tells. A data container takes the bytes as its
  // file.
  virtual Status LoadFromStream(WideArgument name, IUnknown* stream, WordBool* done) = 0;
  // The same from a file. In place of another picture it keeps its proportions, and takes no more room than
  // the first.
  virtual Status LoadFromFile(WideArgument fileName, WordBool* done) = 0;
  // Its width.
  virtual Status Get_Width(int32_t* value) = 0;
  virtual Status Set_Width(int32_t value) = 0;
  // Its height.
  virtual Status Get_Height(int32_t* value) = 0;
  virtual Status Set_Height(int32_t value) = 0;
  // Where a positioned image stands. It counts from the left edge of the paper; at a paragraph, the page's
  // left margin means the start of the text, column or cell. Setting it positions the image.
  virtual Status Get_RelX(int32_t* value) = 0;
  virtual Status Set_RelX(int32_t value) = 0;
  // The same downwards.
  virtual Status Get_RelY(int32_t* value) = 0;
  virtual Status Set_RelY(int32_t value) = 0;
  // A Position; for images only.
  virtual Status Get_PositionMode(int32_t* value) = 0;
  virtual Status Set_PositionMode(int32_t value) = 0;
  // A Wrapping; for images only.
  virtual Status Get_Wrap(int32_t* value) = 0;
  virtual Status Set_Wrap(int32_t value) = 0;
  // Bits of FrameBit.
  virtual Status Get_Frame(int32_t* value) = 0;
  virtual Status Set_Frame(int32_t value) = 0;
  // Selects a Selection.
  virtual Status Select(int32_t mode) = 0;
  // Its parameters; what a field prints.
  virtual Status Get_Params(char16_t** value) = 0;
  virtual Status Set_Params(WideArgument value) = 0;
  // Bits of ModeBit.
  virtual Status Get_Mode(int32_t* value) = 0;
  virtual Status Set_Mode(int32_t value) = 0;
  // The natural width of what is embedded.
  virtual Status Contents_Width(int32_t* width) = 0;
  // Its natural height.
  virtual Status Contents_Height(int32_t* height) = 0;
  // Puts the cursor into a footnote, or lets what is embedded edit itself.
  virtual Status Contents_Edit(WordBool* done) = 0;
  // Saves the embedded data; gives the name that it got, or null when it could not.
  virtual Status Contents_SaveToFile(WideArgument fileName, char16_t** usedName) = 0;
  // The name that its data had in a document, or that the host has set; empty for a file that it loaded.
  virtual Status Get_Contents_Filename(char16_t** value) = 0;
  virtual Status Set_Contents_Filename(WideArgument value) = 0;
  // Sets a Prop. An id of 0 or less is line -id of the object's extra lines.
  virtual Status SetProp(int32_t id, WideArgument value) = 0;
  // Reads it.
  virtual Status GetProp(int32_t id, char16_t** value) = 0;
  // Scales by the percentage, or else until it covers the size; 0 leaves a side open.
  virtual Status ScaleSize(int32_t width, int32_t height, int32_t percent) = 0;
  // Has no effect.
  virtual Status MoveToPage(int64_t unused1, int64_t unused2, int64_t unused3, WordBool* moved) = 0;
  // Empties a field, link, bookmark, footnote or text box.
  virtual Status Clear() = 0;
  // The reference of the object.
  virtual Status GetPtr(int64_t* object) = 0;
  // Makes the object of a reference close this one.
  virtual Status MakeEndTag(int64_t object, WordBool* done) = 0;
  // Stands for the object of a reference. Not for the editor's current and selected object.
  virtual Status SetPtr(int64_t object, WordBool* done) = 0;
  // The text of a pair, footnote or text box, in a format.
  virtual Status GetEmbText(WideArgument format, char16_t** text) = 0;
  // Replaces it. That of a footnote or text box, and any without a format, is read as its content shows.
  virtual Status SetEmbText(WideArgument text, WideArgument format) = 0;
  // The reference of its paragraph.
  virtual Status GetParentParPtr(int64_t* paragraph) = 0;
  // Its offset there.
  virtual Status GetParentParPos(int32_t* pos) = 0;
  // All its settings as text.
  virtual Status Get_QXCSS(char16_t** value) = 0;
  virtual Status Set_QXCSS(WideArgument value) = 0;
  // The Kind; -1 without an object.
  virtual Status Get_ObjType(int32_t* value) = 0;
  // Has no effect but a line in the log.
  virtual Status ShowHint() = 0;
  // A number that is free for the host.
  virtual Status Get_IntParam(int32_t* value) = 0;
  virtual Status Set_IntParam(int32_t value) = 0;
  // Deletes the object; of a pair both halves, and the text stays.
  virtual Status DeleteObj() = 0;
  // The reference of what is embedded.
  virtual Status GetContentsID(int64_t* contents) = 0;
  // Shows what another object of the document embeds; 0 for nothing.
  virtual Status SetContentsID(int64_t contents, WordBool* done) = 0;
  // Keeps a value under a number, among the extra lines.
  virtual Status SetFieldProp(int32_t id, WideArgument value) = 0;
  // Reads it.
  virtual Status GetFieldProp(int32_t id, char16_t** value, WordBool* found) = 0;
  // A Command.
  virtual Status ObjCommand(int32_t id, int32_t number, WideArgument text, WordBool* result) = 0;
  // Lets what is embedded load other data, in all places that show it. Undo does not bring the old data back,
  // as it does after LoadFromFile.
  virtual Status Contents_LoadFromFile(WideArgument fileName, WordBool* done) = 0;

 protected:
  ~IQXTextObj() = default;
};

}  // namespace vexa
