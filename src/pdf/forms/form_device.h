// The PDF device of the drawing API and of document exports: form fields, annotations, signature fields and
// scripts. Most of it is driven by command records inside the pages that are played.
#pragma once

#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "pdf/device/pdf_device.h"
#include "pdf/forms/field_settings.h"

namespace vexa {

struct TQXFieldLook;

class TQXPDFAction : public TQXCustomPDFType {
 public:
  explicit TQXPDFAction(TQXPDFFile* owner) : TQXCustomPDFType(owner) {}
  std::string AsString() override { return {}; }
  void WriteIt() override;
  std::u16string FActionCode;
  std::u16string FActionName;  // in upper case
};

// A field as a host describes it, in points from the top of the page.
struct TQXHostField {
  TQXRect rect;
  bool checkBox = false, pushButton = false;
  bool checked = false;
  bool multiLine = false;
  int32_t align = 0;  // 0 left, 1 centre, 2 right
  std::u16string hint = {}, value = {};
};

// A field with one place on the pages is one object, which has the entries of both.
enum class FieldPart : uint8_t { Both, Field, Place };
using FieldEntries = std::function<std::string(TQXPDFLink& holder, FieldPart part)>;

class TQXPDFDeviceEX : public TQXPDFDevice {
 public:
  TQXPDFDeviceEX();
  ~TQXPDFDeviceEX() override;

  void GDIComment(std::span<const uint8_t> data) override;
  void PSCommand(const TQXRect& R, int32_t command, std::u16string_view s, bool& handled) override;
  void PSBinCommand(const TQXRect& R, int32_t command, std::span<const uint8_t> Data, bool& handled) override;
  void PSNewCommand(TQXPoint first, TQXPoint second, int32_t command, std::u16string_view text,
                    bool& handled);

  // Without an open page they do nothing, answer nothing and report error 11.
  TQXPDFLink* AddHostField(const TQXHostField& field);
  int32_t AddAnnotation(std::string_view Subtype, int32_t LinkedId, std::span<const TQXPoint> Points,
                        int32_t Flags,
                        std::u16string_view Params);  // its id, or 0
  TQXPDFLink* AddSigAnnotation(std::string_view Subtype, int32_t LinkedId, const TQXRect& R, int32_t Flags,
                               std::u16string_view Params);

  int32_t AddJavaAction(std::u16string_view Name, std::u16string_view Script);  // its object number
  void SelectJavaAction(std::u16string_view Event, std::u16string_view Name);   // both in upper case
  bool GetInputSize(int32_t index, int32_t& width, int32_t& height) const;

  std::string DrawWords(const InputWords& words, int32_t width, int32_t height) override;
  void EndDoc() override;
  void WriteFileEndCodeExtra() override;
  void AllFinish() override;

  std::vector<std::unique_ptr<TQXPDFAction>> FAActions;
  TQXFieldSettings FieldSettings;

 private:
  void AddTextField(const TQXRect& R, std::u16string_view text);
  bool JoinTextField(TQXPDFLink& widget, const std::u16string& name, const std::u16string& value,
                     std::u16string& hint, const FieldEntries& entriesOf);
  void AddCheckBox(const TQXRect& R, std::u16string_view text);
  TQXPDFLink* AddFormElement(const TQXRect& R, std::u16string_view text, TQXFieldLook look);
  TQXPDFLink& AddFieldWidget(const TQXRect& R);
  bool HasPageForField();
  std::u16string UnnamedField();
  int32_t FUnnamedFields = 0;
  bool FormCommand(const TQXRect& R, int32_t command, std::u16string_view s);
  void DrawJpegRecord(const TQXRect& R, std::span<const uint8_t> Data);
};

}  // namespace vexa
