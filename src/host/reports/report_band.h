// A group or band as a host calls it: one object for the events of a link, and one for each band that the
// host asks for.
#pragma once

#include <functional>
#include <memory>

#include "host/link/host_reference.h"
#include "vexa/host/report_band.h"
#include "wordproc/core/interfaces/component.h"
#include "wordproc/objects/band.h"

namespace vexa {

class TQXParStyleInterface;

// Always the same one, which ends with its band or variable.
IQXReportBand* BandInterface(TQXBand* band);
IQXReportVar* VariableInterface(TQXBandVar& variable);

HostReference<IUnknown> HoldForHost(IUnknown* object);
IUnknown* HandBackToHost(const HostReference<IUnknown>& held);  // with a reference that the host releases

class TQXDLLReportBand final : public QXDispatch<IQXReportBand> {
 public:
  explicit TQXDLLReportBand(TQXBand* fixed = nullptr);
  ~TQXDLLReportBand() override;
  const ClassInfo& Class() const override { return kClass; }
  static inline const ClassInfo kClass{"TQXDLLReportBand"};

  // Of the last event. Groups are kept by value, since the host may ask when they are gone.
  struct OpenGroup {
    std::u16string name;
    int count = -1;
  };
  int state = 0, count = 0;
  OpenGroup parentGroup, parentParentGroup;

  // During an event. The band is asked for anew on each call, since a handler may delete it.
  struct Subject {
    std::function<TQXBand*()> band = {};
    std::function<TQXTextStyle*()> attributes = {};
  };
  Subject Bind(Subject subject);  // returns the one before

  Status Get_Name(char16_t** value) override;
  Status Set_Name(WideArgument value) override;
  Status Get_Alias(char16_t** value) override;
  Status Set_Alias(WideArgument value) override;
  Status Get_State(int32_t* state) override;
  Status Get_Depth(int32_t* depth) override;
  Status Get_Count(int32_t* count) override;
  Status Get_Typ(int32_t* type) override;
  Status SetProp() override;
  Status GetProp(int32_t unused, char16_t** value) override;
  Status GetParPtr(int64_t* paragraph) override;
  Status Clear(WordBool subGroups) override;
  Status CheckSyntax(int32_t* result) override;
  Status AddBand(int32_t type, int32_t options, int32_t* paragraph) override;
  Status Get_Visibility(int32_t* value) override;
  Status Set_Visibility(int32_t value) override;
  Status SetParPtr() override;
  Status AddTable(int32_t colCount, int32_t rowCount, WordBool borders, int32_t tag) override;
  Status Get_DBParams(char16_t** value) override;
  Status Set_DBParams(WideArgument value) override;
  Status Get_ParAttr(IQXAttrInterface** attributes) override;
  Status Get_Mode(int32_t* value) override;
  Status Set_Mode(int32_t value) override;
  Status VarCount(int32_t* count) override;
  Status GetVar(int32_t index, IQXReportVar** variable) override;
  Status FindVar(WideArgument name, IQXReportVar** variable) override;
  Status Get_ParentGroupName(char16_t** name) override;
  Status Get_ParentParentGroup(char16_t** name) override;
  Status Get_ParentGroupCount(int32_t* count) override;
  Status Get_ParentParentGroupCount(int32_t* count) override;
  Status Get_GroupRadioNr(int32_t* value) override;
  Status Set_GroupRadioNr(int32_t value) override;
  Status Get_GroupSiblingNr(int32_t* value) override;
  Status Set_GroupSiblingNr(int32_t value) override;
  Status Get_Selected(WordBool* value) override;
  Status Set_Selected(WordBool value) override;
  Status Get_BandCount(int32_t* count) override;
  Status Band(int32_t index, IQXReportBand** band) override;
  Status ParentGroup(IQXReportBand** group) override;
  Status Get_DisplayName(char16_t** value) override;
  Status Set_DisplayName(WideArgument value) override;
  Status Get_Options(int32_t* value) override;
  Status Set_Options(int32_t value) override;
  Status Get_RecordSet(IUnknown** value) override;
  Status Set_RecordSet(IUnknown* value) override;

 private:
  TQXBand* Current() const { return fixed_ ? fixed_ : subject_.band ? subject_.band() : nullptr; }
  TParagraph* Par() const { return Current() ? Current()->ParentPar() : nullptr; }
  std::vector<TParagraph*> BandsInside() const;
  std::u16string GroupName(int levelsUp) const;
  template <class Work>
  Status Change(Work work) const;
  template <class Result, class Work>
  Status Read(Result* result, Work work, int withoutBand = 0) const;

  TQXBand* const fixed_;
  Subject subject_;
  std::unique_ptr<TQXParStyleInterface> parStyle_;
  std::u16string dbParams_;
  HostReference<IUnknown> recordSet_;
};

}  // namespace vexa
