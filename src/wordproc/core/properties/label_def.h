// A sheet of labels: columns and rows of small pages with gaps between them.
//
// As text: the name, "=", and the 40 bytes of the record as hexadecimal digits.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "platform/runtime/object.h"
#include "wordproc/core/fwd.h"

namespace vexa {

class LabelDefObject;
struct IQXLabelDef;

// Stored as it lies in memory, little-endian. The lengths are inches or centimetres.
struct TQXLabelDefRec {
  uint8_t ColumnCount = 3;
  uint8_t RowCount = 6;
  uint8_t UnitIsInch = 0;
  uint8_t Reserved = 0;
  float Left = 0.5f, Right = 0.5f, Top = 1.5f, Bottom = 1.5f;
  float Horizontal = 0, Vertical = 0;  // the gaps
  float SheetWidth = 21.0f, SheetHeight = 29.7f;
  float Padding = 0.4f;  // inside each label
};
static_assert(sizeof(TQXLabelDefRec) == 40);

// Setters ignore what makes no sheet, and reformat the document while the definition is active.
class TQXLabelDef : public TPersistent {
 public:
  explicit TQXLabelDef(TQXRTFDataCollectionBase* document = nullptr);
  ~TQXLabelDef() override;

  TQXRTFDataCollectionBase* Document() const { return document_; }  // may be null
  bool Active() const { return active_; }
  int StartNr() const { return startNr_; }  // how many labels of the first sheet stay empty
  const std::u16string& Name() const { return name_; }
  const std::u16string& Caption() const { return caption_; }  // takes a strip of each label
  int ColumnCount() const { return sheet_.ColumnCount; }
  int RowCount() const { return sheet_.RowCount; }
  bool UnitIsInch() const { return sheet_.UnitIsInch != 0; }
  float Left() const { return sheet_.Left; }
  float Right() const { return sheet_.Right; }
  float Top() const { return sheet_.Top; }
  float Bottom() const { return sheet_.Bottom; }
  float Horizontal() const { return sheet_.Horizontal; }
  float Vertical() const { return sheet_.Vertical; }
  float SheetWidth() const { return sheet_.SheetWidth; }
  float SheetHeight() const { return sheet_.SheetHeight; }
  float Padding() const { return sheet_.Padding; }
  float LabelWidth() const;
  float LabelHeight() const;
  std::u16string AsText() const;

  void SetActive(bool active);
  void SetStartNr(int number);
  void SetName(std::u16string_view name) { name_ = name; }
  void SetCaption(std::u16string_view caption);
  void SetColumnCount(int count);
  void SetRowCount(int count);
  void SetUnitIsInch(bool inch);  // the lengths keep their numbers
  void SetLeft(float length) { SetLength(sheet_.Left, length); }
  void SetRight(float length) { SetLength(sheet_.Right, length); }
  void SetTop(float length) { SetLength(sheet_.Top, length); }
  void SetBottom(float length) { SetLength(sheet_.Bottom, length); }
  void SetHorizontal(float length) { SetLength(sheet_.Horizontal, length); }
  void SetVertical(float length) { SetLength(sheet_.Vertical, length); }
  void SetSheetWidth(float length);
  void SetSheetHeight(float length);
  void SetPadding(float length) { SetLength(sheet_.Padding, length); }
  // As many labels as fit, and the rest as gaps. No reformat follows.
  void SetLabelWidth(float width);
  void SetLabelHeight(float height);
  void SetAsText(std::u16string_view text);  // the unit stays, and lengths are converted to it

  void Assign(const TPersistent* source) override;
  void Clear();  // one label as large as the document's page

  IQXLabelDef* HostInterface();

 private:
  void SetLength(float& field, float length);
  void SetCount(uint8_t& field, int count);
  void ReformatIfActive();

  TQXRTFDataCollectionBase* document_;
  bool active_ = false;
  int startNr_ = 0;
  std::u16string name_ = u"2x6 - Din A4";
  std::u16string caption_;
  TQXLabelDefRec sheet_;
  std::unique_ptr<LabelDefObject> hostObject_;
};

}  // namespace vexa
