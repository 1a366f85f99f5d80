// A paragraph or a style as a host calls it.
//
// It has two targets: methods for text and structure mean ProcessChars, those for attributes Dest. The three
// classes differ in how they find them.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <vector>

#include "host/textobject/object_interface.h"
#include "vexa/host/paragraph.h"
#include "wordproc/core/interfaces/attr_interface.h"
#include "wordproc/core/interfaces/host_object.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

class CharacterAttributes;

class TQXParStyleInterface : public TQXAbstractCharParAttrInterface, public HostObject<IQXParInterface> {
 public:
  explicit TQXParStyleInterface(TQXCustomRtfEdit* editor = nullptr);
  ~TQXParStyleInterface() override;
  const ClassInfo& Class() const override { return kClass; }
  static inline const ClassInfo kClass{"TQXParStyleInterface"};
  Status QueryInterface(const Guid& id, void** object) override;

  // ---- The targets (targets.cpp) ----

  struct Targets {
    Watched<TParagraph> text;
    Watched<TQXTextStyle> attributes;
  };
  void BindTo(TQXTextStyle* paragraphOrStyle) override;
  Targets Bound() const { return bound_; }
  void Rebind(Targets targets) { bound_ = targets; }
  virtual TQXTextStyle* Dest() const;
  virtual TParagraph* ProcessChars() const;
  virtual void SetParagraph(TParagraph* par) { BindTo(par); }
  TQXRTFProps* RTFProps() const override;

  // ---- As an attribute interface (attributes.cpp). Character codes mean the text, where there is one. ----

  uint32_t CharAttr() const override;
  void SetCharAttr(uint32_t word) override;
  std::optional<int> GetIntValue(int code) const override;
  void SetIntValue(int code, int value) override;
  void DelIntValue(int code) override;
  void SetCharStyles(int mask, int on) override;
  using TQXAbstractCharAttrInterface::Clear;
  void Clear() override;
  void IncludeStyle(TOneWrtStyle style) override { IncludeStyles({style}); }
  void IncludeStyles(WrtStyle styles) override;
  void ExcludeStyles(WrtStyle styles) override;
  void ASet(uint8_t code, int value) override;
  void ADel(uint8_t code) override;
  void AInc(uint8_t code, int offset, int minValue) override;
  void ASetColor(uint8_t code, Colour colour) override;
  void ASetAdd(uint8_t code, uint32_t bits) override;
  void ASetDel(uint8_t code, uint32_t bits) override;
  void ASetNeutral(uint8_t code, int value) override;
  std::optional<int> AGetBaseStyle() const override;
  void ASetBaseStyle(int styleNr) override;
  int TabstopCount() const override;
  TabStop TabstopGet(int nr) const override;
  bool TabstopAdd(int position, TTabKind kind, TTabFill fill, int colorNr) override;
  bool TabstopDelete(int position) override;
  void TabstopMove(int from, int to) override;
  void TabstopClear() override;
  void SetStyle(int styleNr, StyleClearing clearing = {}) override;
  int GetStyle() const override;

  // ---- For the host ----

  Status SetText(WideArgument text, int32_t attr) override;
  Status AppendText(WideArgument text, int32_t attr) override;
  Status InsertText(int32_t pos, WideArgument text, int32_t attr) override;
  Status DeleteChar(int32_t pos, int32_t count) override;
  Status ParASet(int32_t code, int32_t value) override;
  Status ParAGet(int32_t code, int32_t* value, WordBool* defined) override;
  Status ParADel(int32_t code) override;
  Status Get_StyleName(char16_t** value) override;
  Status Set_StyleName(WideArgument value) override;
  Status Get_CellName(char16_t** value) override;
  Status Set_CellName(WideArgument value) override;
  Status Get_CellCommand(char16_t** value) override;
  Status Set_CellCommand(WideArgument value) override;
  Status ParAAddBits(int32_t code, int32_t bits) override;
  Status ParADelBits(int32_t code, int32_t bits) override;
  Status TabClear() override;
  Status TabAdd(int32_t pos, int32_t kind, int32_t fill, int32_t color) override;
  Status LoadFromFile(WideArgument fileName, WideArgument format, int32_t mode) override;
  Status ParAInc(int32_t code, int32_t offset, int32_t minValue) override;
  Status TabDelete(int32_t pos) override;
  Status ParAClear(int32_t mode) override;
  Status Duplicate() override;
  Status ParCommand(int32_t command, int32_t value, int32_t value2, int32_t* result) override;
  Status DeleteParEnd() override;
  Status DeleteParagraph() override;
  Status Get_ParQXCSS(char16_t** value) override;
  Status Set_ParQXCSS(WideArgument value) override;
  Status GetText(char16_t** text) override;
  Status Get_CharCount(int32_t* value) override;
  Status GetChar(int32_t index, char16_t* character) override;
  Status GetCharAttr(int32_t index, int32_t* attr) override;
  Status SetCharAttr(int32_t index, int32_t attr) override;
  Status SetChar(int32_t index, char16_t character) override;
  Status ParStrCommand(int32_t command, int32_t param, WideArgument text, int32_t* result) override;
  Status Get_Alignment(int32_t* value) override;
  Status Set_Alignment(int32_t value) override;
  Status Get_IndentFirst(int32_t* value) override;
  Status Set_IndentFirst(int32_t value) override;
  Status Get_IndentLeft(int32_t* value) override;
  Status Set_IndentLeft(int32_t value) override;
  Status Get_IndentRight(int32_t* value) override;
  Status Set_IndentRight(int32_t value) override;
  Status Get_LineHeight(int32_t* value) override;
  Status Set_LineHeight(int32_t value) override;
  Status Get_ParShading(int32_t* value) override;
  Status Set_ParShading(int32_t value) override;
  Status Get_ParColor(int32_t* value) override;
  Status Set_ParColor(int32_t value) override;
  Status Get_SpaceBefore(int32_t* value) override;
  Status Set_SpaceBefore(int32_t value) override;
  Status Get_SpaceBetween(int32_t* value) override;
  Status Set_SpaceBetween(int32_t value) override;
  Status Get_SpaceAfter(int32_t* value) override;
  Status Set_SpaceAfter(int32_t value) override;
  Status Get_Borders(int32_t* value) override;
  Status Set_Borders(int32_t value) override;
  Status Get_AlignmentVert(int32_t* value) override;
  Status Set_AlignmentVert(int32_t value) override;
  Status Get_NumberMode(int32_t* value) override;
  Status Set_NumberMode(int32_t value) override;
  Status Get_NumberLevel(int32_t* value) override;
  Status Set_NumberLevel(int32_t value) override;
  Status Get_TOCOutlineLevel(int32_t* value) override;
  Status Set_TOCOutlineLevel(int32_t value) override;
  Status GetPtr(int64_t* paragraph) override;
  Status SetPtr(int64_t paragraph, WordBool* found) override;
  Status GetPtrChild(int64_t* paragraph) override;
  Status GetPtrParent(int64_t* paragraph) override;
  Status GetPtrNext(int64_t* paragraph) override;
  Status GetPtrPrev(int64_t* paragraph) override;
  Status GetProp(int32_t id, int32_t* value) override;
  Status SetProp(int32_t id, int32_t value) override;
  Status Get_WidthTW(int32_t* value) override;
  Status Get_IsNewPage(WordBool* value) override;
  Status Set_IsNewPage(WordBool value) override;
  Status CharAttr(int32_t index, IQXAttrInterface** attributes) override;
  Status CharObj(int32_t index, IQXTextObj** object) override;
  Status LoadFromString(WideArgument text, WideArgument format, int32_t mode) override;
  Status SaveToString(WideArgument format, WordBool childrenOnly, char16_t** text) override;
  Status ClearCharAttr() override;
  Status AppendChild(int64_t* paragraph) override;
  Status AppendNext(int64_t* paragraph) override;
  Status GetParType(int32_t* type) override;
  Status SetParType(int32_t type) override;
  Status GetAllText(WordBool withNumberText, char16_t** text) override;
  Status GetSubText(int32_t pos, int32_t length, char16_t** text) override;
  Status ReplaceText(int32_t pos, int32_t length, WideArgument text) override;
  Status InsertNewObject(int32_t pos, int32_t type, WordBool pairwise, int64_t openingObject, int32_t attr,
                         WideArgument name, WideArgument source, int32_t* object) override;
  Status HasText(WideArgument text, WordBool matchCase, WordBool* found) override;
  Status Get_IsHidden(WordBool* value) override;
  Status Set_IsHidden(WordBool value) override;
  Status ReplaceCharAttr(int32_t pos, int32_t count, int32_t attr) override;
  Status Get_ParCSS(char16_t** value) override;
  Status Set_ParCSS(WideArgument value) override;
  Status Get_IsProtected(WordBool* value) override;
  Status Set_IsProtected(WordBool value) override;
  Status Get_IsColMerge(WordBool* value) override;
  Status Set_IsColMerge(WordBool value) override;
  Status Get_IsRowMerge(WordBool* value) override;
  Status Set_IsRowMerge(WordBool value) override;
  Status Get_IsHeaderRow(WordBool* value) override;
  Status Set_IsHeaderRow(WordBool value) override;
  Status Get_IsFooterRow(WordBool* value) override;
  Status Set_IsFooterRow(WordBool value) override;
  Status ConvertFontnameToIndex(WideArgument name, int32_t* index) override;
  Status ConvertColorToIndex(int32_t color, int32_t* index) override;
  Status ConvertTextToValue(WideArgument text, int32_t* index) override;
  Status ConvertIndexToFontname(int32_t index, char16_t** name) override;
  Status ConvertIndexToColor(int32_t index, int32_t* color) override;
  Status ConvertIndexToText(int32_t index, char16_t** text) override;
  Status SelectNextPar(WordBool deep, WordBool* found) override;
  Status SelectNextParGlobal(WordBool deep, WordBool* found) override;
  Status SelectPrevPar(WordBool deep, WordBool* found) override;
  Status SelectChildPar(WordBool* found) override;
  Status SelectParentPar(WordBool* found) override;
  Status SelectFirstSibling(WordBool* found) override;
  Status SelectLastSibling(WordBool* found) override;
  Status SelectSiblingNr(int32_t number, WordBool* found) override;
  Status GetSiblingNr(int32_t* number) override;
  Status GetSiblingCount(int32_t* count) override;
  Status TabCount(int32_t* count) override;
  Status TabGet(int32_t index, int32_t* pos, int32_t* kind, int32_t* color, int32_t* fill,
                int32_t* result) override;
  Status TabMove(int32_t fromPos, int32_t toPos) override;
  Status TabFind(int32_t pos, int32_t* index) override;
  Status TabGetNext(int32_t after, int32_t until, int32_t* pos) override;
  Status SelectFirstPar() override;
  Status SelectLastPar() override;
  Status SelectFirstParGlobal() override;
  Status DuplicateEx(int32_t withText, int32_t withChildren, int32_t asPrevious, int32_t flags) override;
  Status SwapWithNextPar() override;
  Status SwapWithPrevPar() override;
  Status StartCPOffset(int32_t* position) override;
  Status WidthTwips(int32_t* width) override;
  Status HeightTwips(int32_t* height) override;
  Status GetCharFontAt(int32_t pos, char16_t** name) override;
  Status GetCharSizeAt(int32_t pos, int32_t* size) override;
  Status GetCharStyleAt(int32_t pos, int32_t* styles) override;
  Status GetCharColorAt(int32_t pos, int32_t* color) override;
  Status GetCharBGColorAt(int32_t pos, int32_t* color) override;

 protected:
  virtual int DoGetProp(int /*id*/) const { return -1; }
  virtual void DoSetProp(int /*id*/, int /*value*/) {}
  virtual void DoDuplicate();
  virtual void DoDuplicateEx(const DuplicateOptions& options, bool moveToCopy);
  virtual void DoDeleteParagraph();
  virtual bool FollowsCursor() const { return false; }
  virtual TParagraph* Remembered() const;
  virtual void Remember(TParagraph* par) { bound_.text = par; }

  TQXCustomRtfEdit* const editor_;
  bool useParList_ = false;
  std::vector<Watched<TParagraph>> parList_;

 private:
  using StyleChange = std::function<void(TQXTextStyle&)>;
  using TextChange = std::function<void(TParagraph&)>;

  // The first two reach all of the list in list mode.
  void ChangeStyles(const StyleChange& change);
  void ChangeStyle(TQXTextStyle* style, const StyleChange& change);
  void ChangeTexts(const TextChange& change);
  void ChangeText(const TextChange& change);
  void ChangeCharacters(const std::function<void(TQXStoredCharAttrInterface&)>& change);
  bool MeansCharacters(int code) const { return IsCharAttrCode(code) && ProcessChars(); }
  void SetOwn(uint8_t code, int value);
  int Own(uint8_t code) const { return AGetDef(Dest(), code, 0); }
  TQXRTFStyleElement* StyleElement() const;
  void DeleteStyle();
  bool Select(TParagraph* par);
  int RunCommand(TParagraph& par, int command, int value, int value2);
  int RunStrCommand(TParagraph& par, int command, int param, std::u16string_view text);

  TQXRTFDataCollectionBase* EditedDocument() const override;
  TQXRTFDataBlock* EditedText() const override {
    const TParagraph* par = ProcessChars();
    return par ? par->RTFData() : nullptr;
  }
  // The handler of an event may change the paragraph that it was given. Styles are no text.
  void RequireEditable() const override;

  // With a value that is answered without a text paragraph.
  using HostObject::Read, HostObject::ReadLaidOut, HostObject::Edit;
  template <class Result, class Value, class Work>
  Status Read(Result* result, Value without, Work work) const {
    return Read(result, [&] { return ForText(without, work); });
  }
  template <class Result, class Value, class Work>
  Status ReadLaidOut(Result* result, Value without, Work work) const {
    return ReadLaidOut(result, [&] { return ForText(without, work); });
  }
  template <class Result, class Value, class Work>
  Status Edit(Result* result, Value without, Work work) const {
    return Edit(result, [&] { return ForText(without, work); });
  }
  template <class Value, class Work>
  auto ForText(Value without, Work work) const {
    TParagraph* par = ProcessChars();
    return par ? work(*par) : static_cast<decltype(work(*par))>(without);
  }

  Targets bound_;
  std::unique_ptr<CharacterAttributes> character_;
  TQXCurrObjInterface object_;
};

// The paragraph at the editor's cursor.
class TQXCurrParStyleInterface final : public TQXParStyleInterface {
 public:
  explicit TQXCurrParStyleInterface(TQXCustomRtfEdit& editor) : TQXParStyleInterface(&editor) {}
  const ClassInfo& Class() const override { return kClass; }
  static inline const ClassInfo kClass{"TQXCurrParStyleInterface"};

  TQXTextStyle* Dest() const override { return ProcessChars(); }
  TParagraph* ProcessChars() const override;
  void SetParagraph(TParagraph* par) override;

 private:
  int DoGetProp(int id) const override;
  void DoSetProp(int id, int value) override;
  void DoDuplicate() override;
  void DoDuplicateEx(const DuplicateOptions& options, bool moveToCopy) override;
  void DoDeleteParagraph() override;
  bool FollowsCursor() const override { return true; }
  TParagraph* Remembered() const override;  // until a move to another paragraph
  void Remember(TParagraph* par) override;
  void GoOnWith(TParagraph* par, bool remembered);

  Watched<TParagraph> cursorThen_;
};

// The style that is selected in the editor's style sheet.
class TQXCurrTextStyleInterface final : public TQXParStyleInterface {
 public:
  explicit TQXCurrTextStyleInterface(TQXCustomRtfEdit& editor) : TQXParStyleInterface(&editor) {}
  const ClassInfo& Class() const override { return kClass; }
  static inline const ClassInfo kClass{"TQXCurrTextStyleInterface"};

  void BindTo(TQXTextStyle* style) override;  // selects it
  TQXTextStyle* Dest() const override;
  TParagraph* ProcessChars() const override { return nullptr; }
  TQXRTFProps* RTFProps() const override;
};

}  // namespace vexa
