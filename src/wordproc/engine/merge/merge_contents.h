// One field of a mail merge, as its handler sees it: what the field is, and the handler's answer.
//
//   editor.OnMailMergeGetText = [&](std::u16string_view name, TQXMMInsertTextContents& contents) {
//     contents.SetWideStringValue(record.at(name));
//   };
//
// One object serves all fields of a block.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "platform/files/stream.h"
#include "platform/runtime/object.h"
#include "wordproc/core/fwd.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/textobjects/text_object_types.h"
#include "wordproc/engine/merge/field_template.h"

namespace vexa {

// Hosts hold the numbers of these three.
enum TQXMMInsertTextContentsReplaceMode : uint8_t {
  qxconNoChange,
  qxconStringValue,
  qxconWideStringValue,
  qxconObject,
  qxconStream,
  qxconObjectParams,  // of the check box in the field
  qxconSubGroup,      // the stream becomes a report group in the field's place
  qxconSubReport,     // the same without the group round it
};

enum TQXMMInsertTextContentsNull : uint8_t {
  qxFieldDefault,
  qxFieldIsUnknown,
  qxFieldIsNull,
  qxFieldIsZero,
  qxFieldIsDefined,
};

enum TQXMailMergeContinueOption : uint8_t {
  mmStopNow,
  mmMergeTrim,
  mmUseFirstLoadedParProps,
  mmUseFirstLoadedParPropsAuto,  // only when the field starts its paragraph
  mmUseFirst_AlsoBorders,
  mmIgnoreNewParAttr,
  mmIgnoreNewCharAttr,
  mmIgnoreLoadedFonts,
  mmIgnoreLoadedFontSize,
  mmIgnoreLoadedFontStyles,
  mmMergeAsRTF,
  mmMergeAsHTML,
  mmMergeAsQUORILE,
  mmSkipSpacesBehind,
  mmInsertObject,
  mmDeleteEmptyParagraph,
  mmDeleteUntilFieldEnd,
  mmDeleteThisField,  // its two objects go, and the value stays
  mmDontUseLoadedParTabs,
  mmDontUseLoadedParStyle,
  mmMergeTrimSpaces,
  mmHandleFORMCHECKBOX,
  mmAppendTextBlockAtEnd,
  mmStartNewPageBefore,
};
using TQXMailMergeContinueOptions = Set<TQXMailMergeContinueOption, uint32_t>;

enum TQXMMBooleanConversion : uint8_t { qxcvFormCheckbox };

// Shows where a field starts that has no character of its own.
constexpr char16_t kEditFieldStartChar = u'\u00AB';

class TemplateParagraph;

// What the merge has found of a field.
struct MergedField {
  TQXRTFDataBlock* dataBlock = nullptr;
  TQXTextObj* startInspObject = nullptr;  // the two halves
  TQXTextObj* endInspObject = nullptr;
  TQXTextObj* currentTxtObject = nullptr;  // between them
  TQXObject* currentObject = nullptr;      // embedded in that one
  TParagraph* mergePar = nullptr;          // during the events, and while a formatted value loads
  int mergeParPos = 0;                     // of the opening half
  int lastTextBefore = 0;                  // the ID; texts behind it came with the value
  uint32_t firstCharAttr = 0;
  bool oldIsPlain = true;  // the old text has that attribute throughout
  char16_t c = 0;          // the display character
  FieldTemplate ofTemplate;
  TemplateParagraph* home = nullptr;

  void Forget(const TQXTextObj* object) {
    for (TQXTextObj** known : {&startInspObject, &endInspObject, &currentTxtObject})
      if (*known == object) *known = nullptr;
  }
};

class TQXMMInsertTextContents;

// Called when a formatted value was loaded and is not placed yet. A source of nullptr drops it.
using TQXMMBeforeInsertTextEvent =
    std::function<void(TQXRTFDataCollectionBase& destination, TQXMMInsertTextContents& contents,
                       TQXCustomTextReader& reader, TQXRTFDataBlock*& source)>;

class TQXMMInsertTextContents : public TObject {
 public:
  explicit TQXMMInsertTextContents(TQXRTFDataCollectionBase& document);
  ~TQXMMInsertTextContents() override;
  // Forgets the value, the options, the names and the field's objects.
  virtual void Clear();

  // ---- The field ----
  TQXRTFDataCollectionBase* DataCollection() const { return &document_; }
  MergedField field;
  std::u16string name, displayName, command;
  int format = 0;

  TQXTextObjType ObjType() const;
  void SetObjType(TQXTextObjType type);  // of both halves
  // The name behind and before its first ".", in upper case.
  std::u16string FieldnamePart() const;
  std::u16string DatasetnamePart() const;
  bool DatasetIs(std::u16string_view dataset) const;
  std::u16string OldText() const;
  std::string OldFormattedText() const;  // as RTF

  // ---- The value. The setters choose the mode; without a text, the getters give the old one. ----
  TQXMMInsertTextContentsReplaceMode replaceMode = qxconNoChange;
  TQXMMInsertTextContentsNull isNull = qxFieldDefault;
  bool modified = false;
  int codePage = 0;  // of the 8-bit text; 0 is the system's

  std::u16string StringValue() const;
  void SetStringValue(std::string_view bytes);  // plain, or a formatted text that a reader recognises
  // The same for any characters: a plain text keeps them all.
  void SetStringValue(std::u16string_view text);
  std::u16string WideStringValue() const { return StringValue(); }
  void SetWideStringValue(std::u16string_view text);  // always plain
  void SetCurrencyValue(double value);
  std::string_view Bytes() const { return bytes_; }  // the 8-bit text
  bool HasEmptyText() const;                         // no value, or a text without characters

  TQXObject* Obj() const { return obj_; }
  void SetObj(std::unique_ptr<TQXObject> object);
  void SetObj(TQXObject* object);  // one that the document holds; the field's own means that it has changed
  // Sizes are in twips. A negative side is that of the picture for a file, and counts without its sign for a
  // stream; where an image stands in the field already, it keeps that one's length.
  bool LoadImageFromFile(std::u16string_view fileName, int w = 0, int h = 0);
  // Asks the host first, as for every linked picture.
  bool LoadLinkedImage(std::u16string_view fileName);
  bool LoadImageFromStream(TStream& imageData, std::u16string_view fileExt, int w = 0, int h = 0);
  // Twips. A side that is not above 0 follows from the picture's proportions; without any, the picture fits
  // into the frame of the one that the template has there, and has its own size where that has none.
  void PutPicture(std::unique_ptr<TQXObject> picture, int width, int height);
  void SetEmpty();  // the answer is nothing: no text, no picture, no mark in the check box

  void LoadTextFromStream(TStream& source);
  void LoadTextFromFile(std::u16string_view fileName);
  void LoadLinkedText(std::u16string_view fileName);  // asks, too; a refusal changes nothing
  TMemoryStream* Stream() const { return stream_.get(); }

  // These act at once, on the check box in the field or at the cursor.
  void SetBoolean(bool value, TQXMMBooleanConversion mode = qxcvFormCheckbox);
  bool GetBoolean(TQXMMBooleanConversion mode = qxcvFormCheckbox) const;
  TQXTextObj* InputTextFieldName(std::u16string_view fieldName, std::u16string_view fieldMask = {},
                                 std::u16string_view fieldParams = {});

  // ---- How it is inserted ----
  TQXStoredCharAttrInterface& MergeAttr() { return attr_; }  // starts as the field's own
  TQXMailMergeContinueOptions options;
  std::u16string loadFormatString;                    // option words for the reader
  std::u16string bookmark, hyperlink, hyperlinkName;  // to put round the value
  bool readonly = false;                              // the field stays as it is
  TQXMMBeforeInsertTextEvent BeforeInsertText;
  TObject* superMerge = nullptr;  // the band report that asks

  void Abort();  // the merge ends after this event

 private:
  friend class FieldMerge;
  friend class FieldValue;

  void ClearValue();
  TQXTextObj* ShownImage() const;
  std::u16string GivenText() const;
  bool ReplaceImage(const std::function<bool(TQXTextObj&)>& load, int w, int h, bool fromFile);
  void HasValue(TQXMMInsertTextContentsReplaceMode mode);
  bool LoadImage(const std::function<bool(TQXTextObj&)>& load, int w, int h, bool fromFile);

  TQXRTFDataCollectionBase& document_;
  TQXStoredCharAttrInterface attr_;
  std::string bytes_;
  std::u16string wideText_;
  TQXObject* obj_ = nullptr;
  std::unique_ptr<TQXObject> ownedObj_;  // obj_, until it is inserted
  std::unique_ptr<TMemoryStream> stream_;
};

}  // namespace vexa
