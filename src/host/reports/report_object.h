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
  Status AddGroup(const char16_t* name, const char16_t* alias, const char16_t* title,
                  const char16_t* parentGroup, int32_t mode, const char16_t* dbParams) override;
  Status AddField(const char16_t* name, const char16_t* title, const char16_t* description,
                  const char16_t* group, const char16_t* formula, const char16_t* format,
                  const char16_t* parStyle, int32_t fieldType, int32_t mode, int32_t widthTW) override;
  Status AddVar(const char16_t* name, const char16_t* title, const char16_t* description,
                const char16_t* group, const char16_t* startFormula, const char16_t* format,
                const char16_t* parStyle, int32_t mode, const char16_t* loopFormula,
                const char16_t* getTextFormula, int32_t widthTW) override;
  Status Get_AsXML(char16_t** value) override;
  Status Set_AsXML(const char16_t* value) override;
  Status InitTemplate(const char16_t* fileName, int32_t mode) override;
  Status ShowTemplate() override;
  Status ShowResult() override;
  Status CreateReport(int32_t* result) override;
  Status AddBand(const char16_t* group, const char16_t* title, int32_t kind, int32_t columnCount,
                 const char16_t* fields, const char16_t* parStyle, int32_t radioAndSibling,
                 int32_t mode) override;
  Status SaveToFile(const char16_t* fileName) override;
  Status LoadFromFile(const char16_t* fileName, int32_t unused) override;
  Status InitGroup() override;
  Status ModifyXML(const char16_t* path, const char16_t* tagName, const char16_t* paramName,
                   const char16_t* paramValue) override;
  Status AddSection(const char16_t* name, const char16_t* title, const char16_t* printText,
                    const char16_t* parStyle, const char16_t* pageSize, int32_t mode) override;
  Status SelectSection(const char16_t* name) override;
  Status DefinePageSize(const char16_t* name, int32_t width, int32_t height, int32_t topMargin,
                        int32_t bottomMargin, int32_t leftMargin, int32_t rightMargin, int32_t mode) override;
  Status AddText(const char16_t* html, const char16_t* parStyle) override;
  Status Get_ShowRepository(WordBool* value) override;
  Status Set_ShowRepository(WordBool value) override;
  Status Get_TemplateEditorStyle(int32_t* value) override;
  Status Set_TemplateEditorStyle(int32_t value) override;
  Status Get_RepositoryCaption(char16_t** value) override;
  Status Set_RepositoryCaption(const char16_t* value) override;
  Status SetProp() override;
  Status Get_BandCount(int32_t* count) override;
  Status Band(int32_t index, IQXReportBand** band) override;
  Status FindGroup(const char16_t* alias, IQXReportBand** group) override;
  Status Get_RecordSet(IUnknown** value) override;
  Status Set_RecordSet(IUnknown* value) override;
  Status Get_Database(IUnknown** value) override;
  Status Set_Database(IUnknown* value) override;
  Status Command(int32_t command, int32_t* result) override;
  Status SetAutomatic(int32_t mode, int32_t unused, WordBool* ok) override;
  Status GetError(int32_t index, char16_t** text) override;
  Status GetErrorCount(int32_t* count) override;
  Status ConvertTokens(const char16_t* unused1, const char16_t* unused2, const char16_t* unused3,
                       const char16_t* unused4, int32_t* result) override;

 private:
  TQXDLLEventObj& link_;
  TQXDLLSuperMerge engine_;
  TQXReport definition_;
  HostReference<IUnknown> recordSet_, database_;
  std::u16string repositoryCaption_;
  int templateEditorStyle_ = 0;
};

}  // namespace vexa
