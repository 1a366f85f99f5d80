#include "wordproc/core/properties/label_def.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>

#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/hex_data.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/properties/label_interface.h"
#include "wordproc/core/properties/section_props.h"

namespace vexa {
namespace {

static_assert(std::endian::native == std::endian::little);
using SheetBytes = std::array<uint8_t, sizeof(TQXLabelDefRec)>;

constexpr int kMostLabelsInLine = 255;

std::array<float*, 9> LengthsOf(TQXLabelDefRec& sheet) {
  return {&sheet.Left,     &sheet.Right,      &sheet.Top,         &sheet.Bottom, &sheet.Horizontal,
          &sheet.Vertical, &sheet.SheetWidth, &sheet.SheetHeight, &sheet.Padding};
}

float LabelLength(double room, int count, double gap) {
  return static_cast<float>((room - (count - 1) * gap) / count);
}

void FitLabels(double room, float length, uint8_t& count, float& gap) {
  // Single precision must not lose a label that fits exactly.
  constexpr double kTolerance = 1e-5;
  const int fitting = length > 0 ? Trunc(room / length + kTolerance) : 0;
  if (fitting < 1 || fitting > kMostLabelsInLine) return;
  count = static_cast<uint8_t>(fitting);
  gap = fitting == 1 ? 0 : static_cast<float>(std::max(room - fitting * double{length}, 0.0) / (fitting - 1));
}

double RoomAcross(const TQXLabelDefRec& sheet) {
  return double{sheet.SheetWidth} - sheet.Left - sheet.Right;
}
double RoomDown(const TQXLabelDefRec& sheet) {
  return double{sheet.SheetHeight} - sheet.Top - sheet.Bottom;
}

}  // namespace

TQXLabelDef::TQXLabelDef(TQXRTFDataCollectionBase* document) : document_(document) {}

TQXLabelDef::~TQXLabelDef() = default;

float TQXLabelDef::LabelWidth() const {
  return LabelLength(RoomAcross(sheet_), sheet_.ColumnCount, sheet_.Horizontal);
}

float TQXLabelDef::LabelHeight() const {
  return LabelLength(RoomDown(sheet_), sheet_.RowCount, sheet_.Vertical);
}

void TQXLabelDef::SetLabelWidth(float width) {
  FitLabels(RoomAcross(sheet_), width, sheet_.ColumnCount, sheet_.Horizontal);
}

void TQXLabelDef::SetLabelHeight(float height) {
  FitLabels(RoomDown(sheet_), height, sheet_.RowCount, sheet_.Vertical);
}

void TQXLabelDef::ReformatIfActive() {
  if (active_ && document_) document_->ReformatAll(false);
}

void TQXLabelDef::SetActive(bool active) {
  if (std::exchange(active_, active) != active) ReformatIfActive();
}

void TQXLabelDef::SetStartNr(int number) {
  if (number >= 0 && std::exchange(startNr_, number) != number) ReformatIfActive();
}

void TQXLabelDef::SetCaption(std::u16string_view caption) {
  if (caption_ == caption) return;
  caption_ = caption;
  ReformatIfActive();
}

void TQXLabelDef::SetCount(uint8_t& field, int count) {
  if (count >= 1 && count <= kMostLabelsInLine && std::exchange(field, count) != count) ReformatIfActive();
}

void TQXLabelDef::SetColumnCount(int count) {
  SetCount(sheet_.ColumnCount, count);
}

void TQXLabelDef::SetRowCount(int count) {
  SetCount(sheet_.RowCount, count);
}

void TQXLabelDef::SetUnitIsInch(bool inch) {
  sheet_.UnitIsInch = inch;
  ReformatIfActive();
}

void TQXLabelDef::SetLength(float& field, float length) {
  if (std::isfinite(length) && length >= 0 && std::exchange(field, length) != length) ReformatIfActive();
}

void TQXLabelDef::SetSheetWidth(float length) {
  if (length > 0) SetLength(sheet_.SheetWidth, length);
}

void TQXLabelDef::SetSheetHeight(float length) {
  if (length > 0) SetLength(sheet_.SheetHeight, length);
}

std::u16string TQXLabelDef::AsText() const {
  std::string digits;
  for (uint8_t byte : std::bit_cast<SheetBytes>(sheet_)) digits += IntToHex(byte, 2);
  return name_ + u'=' + FromUtf8(FoldAscii(digits));
}

void TQXLabelDef::SetAsText(std::u16string_view text) {
  const auto [name, digits, hasDigits] = SplitNameValue(text);
  if (!hasDigits) return;
  SheetBytes bytes;
  const bool complete = QXHexToBinary(ToUtf8(digits), bytes) == bytes.size();
  name_ = name;
  if (!complete) return;

  auto sheet = std::bit_cast<TQXLabelDefRec>(bytes);
  if ((sheet.UnitIsInch != 0) != UnitIsInch())
    for (float* length : LengthsOf(sheet))
      *length = static_cast<float>(UnitIsInch() ? *length / kCmPerInch : *length * kCmPerInch);
  sheet.UnitIsInch = sheet_.UnitIsInch;
  if (sheet.ColumnCount == 0 || sheet.RowCount == 0) return;
  if (!std::ranges::all_of(LengthsOf(sheet), [](const float* length) { return std::isfinite(*length); }))
    return;
  sheet_ = sheet;
  ReformatIfActive();
}

void TQXLabelDef::Assign(const TPersistent* source) {
  const auto* other = dynamic_cast<const TQXLabelDef*>(source);
  if (!other) return TPersistent::Assign(source);
  SetAsText(other->AsText());
}

void TQXLabelDef::Clear() {
  startNr_ = 0;
  sheet_.ColumnCount = sheet_.RowCount = 1;
  sheet_.Left = sheet_.Right = sheet_.Top = sheet_.Bottom = sheet_.Padding = 0;
  if (!document_) return;
  const double unitsPerTwip = (UnitIsInch() ? 1 : kCmPerInch) / kTwipsPerInch;
  sheet_.SheetWidth = static_cast<float>(document_->Header()->PageWidth() * unitsPerTwip);
  sheet_.SheetHeight = static_cast<float>(document_->Header()->PageHeight() * unitsPerTwip);
}

IQXLabelDef* TQXLabelDef::HostInterface() {
  if (!hostObject_) hostObject_ = std::make_unique<LabelDefObject>(*this);
  return hostObject_.get();
}

}  // namespace vexa
