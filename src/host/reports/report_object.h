// The reports of a host link: its engine, its definition, and the interface through which the host has both.
#pragma once

#include "host/reports/report_engine.h"
#include "reports/definition/report.h"
#include "vexa/host/report.h"

namespace vexa {

class ReportObject final : public QXDispatch<IQXReport> {
 public:
  explicit ReportObject(TQXDLLEventObj& link) : link_(link), engine_(link) {
    definition_.SetReport(&engine_);
  }
  const ClassInfo& Class() const override { return kClass; }
  static inline const ClassInfo kClass{"TQXReport"};

  TQXDLLSuperMerge& Engine() { return engine_; }
  TQXReport& Definition() { return definition_; }

  Status Clear() override;
  Status AddGroup(WideArgument name, WideArgument alias, WideArgument title, WideArgument parentGroup,
                  int32_t mode, WideArgument dbParams) override;
  Status AddField(WideArgument name, WideArgument title, WideArgument description, WideArgument group,
                  WideArgument formula, WideArgument format, WideArgument parStyle, int32_t fieldType,
                  int32_t mode, int32_t widthTW) override;
  Status AddVar(WideArgument name, WideArgument title, WideArgument description, WideArgument group,
                WideArgument startFormula, WideArgument format, WideArgument parStyle, int32_t mode,
                WideArgument loopFormula, WideArgument getTextFormula, int32_t widthTW) override;
  Status Get_AsXML(char16_t** value) override;
  Status Set_AsXML(WideArgument value) override;
  Status InitTemplate(WideArgument fileName, int32_t mode) override;
  Status ShowTemplate() override;
  Status ShowResult() override;
  Status CreateReport(int32_t* result) override;
  Status AddBand(WideArgument group, WideArgument title, int32_t kind, int32_t columnCount,
                 WideArgument fields, WideArgument parStyle, int32_t radioAndSibling, int32_t mode) override;
  Status SaveToFile(WideArgument fileName) override;
  Status LoadFromFile(WideArgument fileName, int32_t unused) override;
  Status InitGroup() override;
  Status ModifyXML(WideArgument path, WideArgument tagName, WideArgument paramName,
                   WideArgument paramValue) override;
  Status AddSection(WideArgument name, WideArgument title, WideArgument printText, WideArgument parStyle,
                    WideArgument pageSize, int32_t mode) override;
  Status SelectSection(WideArgument name) override;
  Status DefinePageSize(WideArgument name, int32_t width, int32_t height, int32_t topMargin,
                        int32_t bottomMargin, int32_t leftMargin, int32_t rightMargin, int32_t mode) override;
  Status AddText(WideArgument html, WideArgument parStyle) override;
  Status Get_ShowRepository(WordBool* value) override;
  Status Set_ShowRepository(WordBool value) override;
  Status Get_TemplateEditorStyle(int32_t* value) override;
  Status Set_TemplateEditorStyle(int32_t value) override;
  Status Get_RepositoryCaption(char16_t** value) override;
  Status Set_RepositoryCaption(WideArgument value) override;
  Status SetProp() override;
  Status Get_BandCount(int32_t* count) override;
  Status Band(int32_t index, IQXReportBand** band) override;
  Status FindGroup(WideArgument alias, IQXReportBand** group) override;
  Status Get_RecordSet(IUnknown** value) override;
  Status Set_RecordSet(IUnknown* value) override;
  Status Get_Database(IUnknown** value) override;
  Status Set_Database(IUnknown* value) override;
  Status Command(int32_t command, int32_t* result) override;
  Status SetAutomatic(int32_t mode, int32_t unused, WordBool* ok) override;
  Status GetError(int32_t index, char16_t** text) override;
  Status GetErrorCount(int32_t* count) override;
  Status ConvertTokens(WideArgument unused1, WideArgument unused2, WideArgument unused3, WideArgument unused4,
                       int32_t* result) override;

 private:
  TQXDLLEventObj& link_;
  TQXDLLSuperMerge engine_;
  TQXReport definition_;
  HostReference<IUnknown> recordSet_, database_;
  std::u16string repositoryCaption_;
  int templateEditorStyle_ = 0;
};

}  // namespace vexa
