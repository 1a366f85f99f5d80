// A variable of a report group as a host calls it.
#include "host/reports/report_band.h"

namespace vexa {
namespace {

class ReportVariableObject final : public QXDispatch<IQXReportVar> {
 public:
  explicit ReportVariableObject(TQXBandVar& variable) : variable_(variable) {}
  const ClassInfo& Class() const override { return kClass; }
  static inline const ClassInfo kClass{"TQXBandVar"};

  Status Get_Name(char16_t** value) override { return Read(value, variable_.name); }
  Status Set_Name(WideArgument value) override { return Write(variable_.name, WideView(value)); }
  Status Get_Title(char16_t** value) override { return Read(value, variable_.title); }
  Status Set_Title(WideArgument value) override { return Write(variable_.title, WideView(value)); }
  Status Get_Description(char16_t** value) override { return Read(value, variable_.description); }
  Status Set_Description(WideArgument value) override {
    return Write(variable_.description, WideView(value));
  }
  Status Get_StartFormula(char16_t** value) override { return Read(value, variable_.startFormula); }
  Status Set_StartFormula(WideArgument value) override {
    return Write(variable_.startFormula, WideView(value));
  }
  Status Get_LoopFormula(char16_t** value) override { return Read(value, variable_.loopFormula); }
  Status Set_LoopFormula(WideArgument value) override {
    return Write(variable_.loopFormula, WideView(value));
  }
  Status Get_GetTextFormula(char16_t** value) override { return Read(value, variable_.getTextFormula); }
  Status Set_GetTextFormula(WideArgument value) override {
    return Write(variable_.getTextFormula, WideView(value));
  }
  Status Get_Format(char16_t** value) override { return Read(value, variable_.format); }
  Status Set_Format(WideArgument value) override { return Write(variable_.format, WideView(value)); }
  Status Get_ParStyle(char16_t** value) override { return Read(value, variable_.parStyle); }
  Status Set_ParStyle(WideArgument value) override { return Write(variable_.parStyle, WideView(value)); }
  Status Get_Mode(int32_t* value) override { return Read(value, variable_.mode); }
  Status Set_Mode(int32_t value) override { return Write(variable_.mode, value); }
  Status Get_WidthTW(int32_t* value) override { return Read(value, variable_.widthTW); }
  Status Set_WidthTW(int32_t value) override { return Write(variable_.widthTW, value); }
  Status Get_Value(double* value) override { return Read(value, variable_.Value()); }
  Status Set_Value(double value) override {
    return Guard([&] { variable_.SetValue(value); });
  }
  Status Get_Text(char16_t** value) override {
    return Answer(value, [&] { return variable_.Text(); });
  }
  Status Set_Text(WideArgument value) override {
    return Guard([&] { variable_.SetText(WideView(value)); });
  }

  Status ElementsClear() override {
    return Guard([&] { variable_.ElementsClear(); });
  }
  Status ElementsAdd(WideArgument text, double value, int32_t colour) override {
    return Guard([&] { variable_.ElementsAdd(WideView(text), value, static_cast<Colour>(colour)); });
  }
  Status ElementsCount(int32_t* count) override { return Read(count, variable_.ElementsCount()); }
  Status ElementsGet(int32_t index, double* value, int32_t* colour, char16_t** text) override {
    return Guard([&] {
      const TQXBandVarEle element = variable_.ElementsGet(index);
      Read(value, element.value);
      Read(colour, element.color);
      Read(text, element.text);
    });
  }

 private:
  template <class Result, class Value>
  Status Read(Result* result, const Value& value) const {
    return Answer(result, [&]() -> const Value& { return value; });
  }
  template <class Member, class Value>
  Status Write(Member& member, Value value) const {
    return Guard([&] { member = value; });
  }

  TQXBandVar& variable_;
};

}  // namespace

IQXReportVar* VariableInterface(TQXBandVar& variable) {
  if (!variable.hostWrapper) variable.hostWrapper = std::make_unique<ReportVariableObject>(variable);
  return As<ReportVariableObject>(variable.hostWrapper.get());
}

}  // namespace vexa
