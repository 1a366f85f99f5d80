// The attributes of one character, for as long as its paragraph lives. Changes are written at once.
#pragma once

#include <optional>
#include <utility>

#include "host/references/host_values.h"
#include "host/references/references.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/cursor_attr.h"
#include "wordproc/core/interfaces/host_object.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {

// Holds only a place, no values: each read or write builds a cursor interface for that paragraph
// and position and hands the call on. SetPos has to come first, and the same object can be moved
// to another character later.
class CharacterAttributes final : public TQXAbstractCharAttrInterface {
 public:
  void SetPos(TParagraph& par, int pos) {
    par_ = &par;
    pos_ = pos;
  }

  // Null once the paragraph is gone, whereas the other reads throw then.
  TQXRTFProps* RTFProps() const override { return par_.Get() ? par_.Get()->RTFProps() : nullptr; }
  uint32_t CharAttr() const override { return Source().CharAttr(); }
  void SetCharAttr(uint32_t word) override {
    // RTFProps can be dereferenced here because Change has built the source first, which throws
    // without a paragraph.
    Change([&](auto& source) { source.SetCharAttr(HostAttrIndex(*RTFProps(), static_cast<int32_t>(word))); });
  }
  std::optional<int> GetIntValue(int code) const override { return Source().GetIntValue(code); }
  void SetIntValue(int code, int value) override {
    Change([&](auto& source) { source.SetIntValue(code, value); });
  }
  void DelIntValue(int code) override {
    Change([&](auto& source) { source.DelIntValue(code); });
  }
  void SetCharStyles(int mask, int on) override {
    Change([&](auto& source) { source.SetCharStyles(mask, on); });
  }
  using TQXAbstractCharAttrInterface::Clear;
  void Clear() override {
    Change([](auto& source) { source.Clear(); });
  }
  void BeginUpdate() override { changed_ = false; }
  // Tells whether something was changed since BeginUpdate and resets the mark in the same step.
  bool EndUpdate() override { return std::exchange(changed_, false); }
  std::optional<int> AGet(uint8_t code) const override { return Source().AGet(code); }
  void ASet(uint8_t code, int value) override {
    Change([&](auto& source) { source.ASet(code, value); });
  }
  void ADel(uint8_t code) override {
    Change([&](auto& source) { source.ADel(code); });
  }

 private:
  template <class Edit>
  void Change(Edit edit) {
    // The source comes first: if the character is gone, this throws before anything is marked or
    // noted as edited.
    TQXCursorCharAttrInterface source = Source();
    edit(source);
    changed_ = true;
    NoteEdit(par_.Get()->Document());
  }
  TQXCursorCharAttrInterface Source() const {
    TParagraph* par = par_.Get();
    // Tested at each use and not in SetPos, because the text may have become shorter in between.
    if (!par || !par->InText(pos_)) throw Error("The character is gone");
    return TQXCursorCharAttrInterface(par->Document()->Cursor(), par, pos_);
  }

  Watched<TParagraph> par_;
  int pos_ = 0;
  bool changed_ = false;  // since BeginUpdate
};

}  // namespace vexa
