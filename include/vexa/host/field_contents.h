// One field of a mail merge or report, as OnFieldGetText (events.h) hands it over. A field that gets no value
// keeps its text. The object ends with the event. See examples/mail_merge.cpp.
#pragma once

#include "vexa/host/dispatch.h"

namespace vexa {

struct IQXAttrInterface;
struct IQXTextObj;

// How a value is inserted; bits. Most concern formatted text.
enum FieldOption : int32_t {
  kFieldKeepsParAttributes = 1,
  kFieldKeepsCharAttributes = 2,
  kFieldIgnoreFonts = 4,
  kFieldIgnoreFontSizes = 8,
  kFieldIgnoreFontStyles = 16,
  kFieldIgnoreTabs = 32,      // 1024 means the same
  kFieldIgnoreParStyle = 64,  // and 2048
  kFieldTakesFirstPar = 128,  // its paragraph gets the attributes of the value's first one
  kFieldTakesFirstParAtStart = 256,
  kFieldTakesBorders = 512,
  kFieldDelete = 4096,  // as DeleteThisField
};

// For SetProp: what conditions and switches of fields take the value for.
constexpr int32_t kFieldNullState = 1;
enum FieldNullState : int32_t { kFieldUnknown = 1, kFieldNull, kFieldZero, kFieldDefined };

struct IQXFieldContents : IDispatch {
  static constexpr Guid kId{0x93, 0x0C, 0x6A, 0xF1, 0x25, 0xBE, 0x47, 0xD8,
                            0xA3, 0x74, 0x1B, 0x8E, 0x59, 0x02, 0xCF, 0x66};

  // Sizes are twips. Without them a picture fits into the place of the one that the template has in the
  // field, and has its own size where that has none; with one alone the other side follows. One that cannot
  // be read leaves the field empty, as the log tells. So do texts that cannot.
  virtual Status LoadImage(WideArgument fileName, int32_t width, int32_t height) = 0;
  virtual Status LoadTextFromFile(WideArgument fileName) = 0;  // in any format
  virtual Status Get_FieldName(char16_t** value) = 0;
  virtual Status Set_FieldName(WideArgument value) = 0;
  virtual Status Get_Command(char16_t** value) = 0;
  virtual Status Set_Command(WideArgument value) = 0;
  virtual Status Get_EmbeddedText(char16_t** value) = 0;  // the text that it has now
  // Plain, unless it starts with "{\rtf", "<html>" or as the native format does.
  virtual Status Set_StringValue(WideArgument value) = 0;
  virtual Status LoadPicture(IUnknown* picture, int32_t width, int32_t height) = 0;  // see picture.h
  virtual Status Get_EmbeddedObject(IQXTextObj** object) = 0;                        // inside the field
  virtual Status Get_FieldObject(IQXTextObj** object) = 0;                           // the field itself
  virtual Status Get_Attr(IQXAttrInterface** attributes) = 0;            // that the value will get
  virtual Status DeleteThisField() = 0;                                  // only its value stays
  virtual Status SetHyperlink(WideArgument url, WideArgument name) = 0;  // around the value
  // In place of the field's text, as the text cursor's AddTable makes it. For a condition it only tells that
  // there is a value, and a field whose condition does not hold stays as it is.
  virtual Status AddTable(int32_t colCount, int32_t rowCount, WordBool borders, int32_t cellEventTag,
                          WordBool headerRow, WordBool footerRow) = 0;
  virtual Status SetProp(int32_t id, int32_t value) = 0;
  virtual Status Set_Options(int32_t options) = 0;  // all of them; see FieldOption
  virtual Status Reserved1() = 0;                   // these three have no effect
  virtual Status Reserved2() = 0;
  virtual Status Reserved3() = 0;
  virtual Status Get_Param3(char16_t** value) = 0;  // free texts that stay with the field
  virtual Status Set_Param3(WideArgument value) = 0;
  virtual Status Get_IsFieldValid(WordBool* value) = 0;  // false when a formula, condition or link asks
  virtual Status Get_Param1(char16_t** value) = 0;
  virtual Status Set_Param1(WideArgument value) = 0;
  virtual Status Get_Param2(char16_t** value) = 0;
  virtual Status Set_Param2(WideArgument value) = 0;
  virtual Status Get_ReservedObj1(IUnknown** object) = 0;  // always null
  virtual Status Get_ReservedObj2(IUnknown** object) = 0;

 protected:
  ~IQXFieldContents() = default;
};

}  // namespace vexa
