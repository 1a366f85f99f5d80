// A text object as a host calls it. Which one it stands for is decided anew on every call.
#pragma once

#include <concepts>
#include <string>

#include "host/references/references.h"
#include "vexa/host/text_object.h"
#include "wordproc/core/interfaces/host_object.h"

namespace vexa {

class TQXCustomRtfEdit;

class TQXCurrObjInterface final : public HostObject<IQXTextObj> {
 public:
  enum class Binding {
    Dynamic,   // the bound object
    Cursor,    // the bound object, else the one at the editor's cursor
    Selected,  // the one that the editor's selection covers
  };

  explicit TQXCurrObjInterface(TQXCustomRtfEdit* editor = nullptr, Binding binding = Binding::Dynamic)
      : editor_(editor), binding_(binding) {}
  const ClassInfo& Class() const override { return kClass; }
  static inline const ClassInfo kClass{"TQXCurrObjInterface"};

  TQXTextObj* GetObj() const;
  TQXTextObj* ThisObj() const { return thisObj_.Get(); }
  void SetThisObj(TQXTextObj* object);

  Status _SetObjType(int32_t type) override;
  Status MoveCursor(int32_t mode) override;
  Status Get_EmbeddedText(char16_t** value) override;
  Status Set_EmbeddedText(WideArgument value) override;
  Status Get_StyleName(char16_t** value) override;
  Status Set_StyleName(WideArgument value) override;
  Status Get_Name(char16_t** value) override;
  Status Set_Name(WideArgument value) override;
  Status Get_Command(char16_t** value) override;
  Status Set_Command(WideArgument value) override;
  Status LoadFromStream(WideArgument name, IUnknown* stream, WordBool* done) override;
  Status LoadFromFile(WideArgument fileName, WordBool* done) override;
  Status Get_Width(int32_t* value) override;
  Status Set_Width(int32_t value) override;
  Status Get_Height(int32_t* value) override;
  Status Set_Height(int32_t value) override;
  Status Get_RelX(int32_t* value) override;
  Status Set_RelX(int32_t value) override;
  Status Get_RelY(int32_t* value) override;
  Status Set_RelY(int32_t value) override;
  Status Get_PositionMode(int32_t* value) override;
  Status Set_PositionMode(int32_t value) override;
  Status Get_Wrap(int32_t* value) override;
  Status Set_Wrap(int32_t value) override;
  Status Get_Frame(int32_t* value) override;
  Status Set_Frame(int32_t value) override;
  Status Select(int32_t mode) override;
  Status Get_Params(char16_t** value) override;
  Status Set_Params(WideArgument value) override;
  Status Get_Mode(int32_t* value) override;
  Status Set_Mode(int32_t value) override;
  Status Contents_Width(int32_t* width) override;
  Status Contents_Height(int32_t* height) override;
  Status Contents_Edit(WordBool* done) override;
  Status Contents_SaveToFile(WideArgument fileName, char16_t** usedName) override;
  Status Get_Contents_Filename(char16_t** value) override;
  Status Set_Contents_Filename(WideArgument value) override;
  Status SetProp(int32_t id, WideArgument value) override;
  Status GetProp(int32_t id, char16_t** value) override;
  Status ScaleSize(int32_t width, int32_t height, int32_t percent) override;
  Status MoveToPage(int64_t unused1, int64_t unused2, int64_t unused3, WordBool* moved) override;
  Status Clear() override;
  Status GetPtr(int64_t* object) override;
  Status MakeEndTag(int64_t object, WordBool* done) override;
  Status SetPtr(int64_t object, WordBool* done) override;
  Status GetEmbText(WideArgument format, char16_t** text) override;
  Status SetEmbText(WideArgument text, WideArgument format) override;
  Status GetParentParPtr(int64_t* paragraph) override;
  Status GetParentParPos(int32_t* pos) override;
  Status Get_QXCSS(char16_t** value) override;
  Status Set_QXCSS(WideArgument value) override;
  Status Get_ObjType(int32_t* value) override;
  Status ShowHint() override;
  Status Get_IntParam(int32_t* value) override;
  Status Set_IntParam(int32_t value) override;
  Status DeleteObj() override;
  Status GetContentsID(int64_t* contents) override;
  Status SetContentsID(int64_t contents, WordBool* done) override;
  Status SetFieldProp(int32_t id, WideArgument value) override;
  Status GetFieldProp(int32_t id, char16_t** value, WordBool* found) override;
  Status ObjCommand(int32_t id, int32_t number, WideArgument text, WordBool* result) override;
  Status Contents_LoadFromFile(WideArgument fileName, WordBool* done) override;

 private:
  TQXRTFDataCollectionBase* EditedDocument() const override;
  // Handlers of events change the objects that they are given. What else is refused is so where it is
  // changed.
  void RequireEditable() const override {}

  // What takes an object is not called without one, and the answer is then zero.
  using HostObject::Read, HostObject::ReadLaidOut;
  template <std::invocable<TQXTextObj&> Work>
  Status Read(Work&& work) const noexcept {
    return Read([&] {
      if (TQXTextObj* object = GetObj()) work(*object);
    });
  }
  template <class Result, std::invocable<TQXTextObj&> Work>
  Status Read(Result* result, Work&& work) const noexcept {
    return Read(result, [&] { return ForObject(work); });
  }
  template <class Result, std::invocable<TQXTextObj&> Work>
  Status ReadLaidOut(Result* result, Work&& work) const noexcept {
    return ReadLaidOut(result, [&] { return ForObject(work); });
  }
  template <class Work>
  Status Edit(Work&& work) const noexcept {
    return HostObject::Edit([&] {
      RecordText();
      if constexpr (std::invocable<Work, TQXTextObj&>) {
        TQXTextObj* object = GetObj();
        if (object) work(*object);
        return object != nullptr;
      } else {
        return work();
      }
    });
  }
  template <class Result, class Work>
  Status Edit(Result* result, Work&& work) const noexcept {
    return HostObject::Edit(result, [&] {
      RecordText();
      if constexpr (std::invocable<Work, TQXTextObj&>)
        return ForObject(work);
      else
        return work();
    });
  }
  TQXRTFDataBlock* EditedText() const override;
  void RecordText() const;  // for undo, the paragraphs that hold the object and its other half
  template <class Work>
  auto ForObject(Work& work) const {
    TQXTextObj* object = GetObj();
    return object ? work(*object) : decltype(work(*object)){};
  }
  void Remove(bool keepMarkedCharacters);

  TQXCustomRtfEdit* editor_;
  Binding binding_;
  Watched<TQXTextObj> thisObj_;
  const TQXRTFDataCollectionBase* lastDocument_ = nullptr;  // only compared
  std::u16string thisSource_;                               // the command, while there is no object
};

TQXTextObj* OpeningOf(TQXTextObj& object);  // the half of a pair that comes first; null without
// An image that stood in the line and has no place yet begins at the left margin, not at the paper's edge.
void PositionAtParagraph(TQXTextObj& image);

}  // namespace vexa
