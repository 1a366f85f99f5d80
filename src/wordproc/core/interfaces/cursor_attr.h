// The attributes of one character and of its paragraph: at a cursor's caret, or at a fixed place. Inside an
// update bracket changes are collected and written at its end; until then the old values are read.
#pragma once

#include "wordproc/core/attributes/char_attr.h"
#include "wordproc/core/cursor/text_place.h"
#include "wordproc/core/interfaces/attr_interface.h"
#include "wordproc/core/undo/undo_types.h"

namespace vexa {

class TQXCursorCharAttrInterface : public TQXAbstractCharParAttrInterface {
 public:
  // Without a paragraph it follows the caret, and only then records undo.
  explicit TQXCursorCharAttrInterface(TQXRTFDataCursor* cursor, TParagraph* workPar = nullptr, int pos = 0)
      : cursor_(cursor), fixed_{workPar, pos} {}
  void SetPos(TQXRTFDataCursor* cursor, TParagraph* workPar, int pos);
  TParagraph* WorkParagraph() const { return WorkPlace().par; }
  int WorkPosInPar() const { return WorkPlace().pos; }
  TParagraph* ActiveParagraph() const;  // the same, or under ModifyCellsOnly the caret's cell
  bool IsObject() const;
  TQXTextObj* GetObject() const;

  TQXRTFProps* RTFProps() const override;
  uint32_t CharAttr() const override;
  void SetCharAttr(uint32_t word) override;
  std::optional<int> GetIntValue(int code) const override;
  void SetIntValue(int code, int value) override;
  void DelIntValue(int code) override;
  void SetCharStyles(int mask, int on) override;
  using TQXAbstractCharAttrInterface::Clear;
  void Clear() override;
  void BeginUpdate() override;
  bool EndUpdate() override;

  // These mean the paragraph, also for character codes.
  std::optional<int> AGet(uint8_t code) const override;
  void ASet(uint8_t code, int value) override;
  void ADel(uint8_t code) override;
  std::optional<int> AGetBaseStyle() const override;
  void ASetBaseStyle(int styleNr) override;
  void AInc(uint8_t code, int offset, int minValue) override;
  void ASetColor(uint8_t code, Colour colour) override;
  void ASetAdd(uint8_t code, uint32_t bits) override;
  void ASetDel(uint8_t code, uint32_t bits) override;
  void ASetNeutral(uint8_t code, int value) override;
  int TabstopCount() const override;
  TabStop TabstopGet(int nr) const override;
  bool TabstopAdd(int position, TTabKind kind, TTabFill fill, int colorNr) override;
  bool TabstopDelete(int position) override;
  void TabstopMove(int from, int to) override;
  void TabstopClear() override;
  void SetStyle(int styleNr, StyleClearing clearing = {}) override;
  int GetStyle() const override;

 protected:
  int StyleBitsToChange(int code) const override;

 private:
  friend class TQXRTFDataCursor;  // keeps the fixed place from going stale

  TextPlace WorkPlace() const;
  bool AtCharacter() const;
  TQXCharAttr StoredRecord() const;
  bool Store(const TQXCharAttr& ca);
  template <class Change>
  void ChangeRecord(Change change);
  TParagraph* AboutToChange(TParagraph* par, TQXUndoType type) const;

  TQXRTFDataCursor* cursor_;
  TextPlace fixed_;
  int updates_ = 0;
  std::optional<TQXCharAttr> pending_;
};

}  // namespace vexa
