#include "host/reports/report_object.h"

#include "host/link/log.h"
#include "platform/text/code_pages.h"
#include "vexa/convert.h"
#include "wordproc/core/interfaces/busy_text.h"

namespace vexa {

ReportObject& TQXDLLEventObj::Reports() {
  if (!reports_) reports_ = std::make_shared<ReportObject>(*this);
  return *reports_;
}

// ---- The definition ----

Status ReportObject::Clear() {
  return Guard([&] { definition_.Clear(); });
}

Status ReportObject::AddGroup(WideArgument name, WideArgument alias, WideArgument title,
                              WideArgument parentGroup, int32_t mode, WideArgument dbParams) {
  return Guard([&] {
    definition_.AddGroup(
        {WideView(name), WideView(alias), WideView(title), WideView(parentGroup), mode, WideView(dbParams)});
  });
}

Status ReportObject::AddField(WideArgument name, WideArgument title, WideArgument description,
                              WideArgument group, WideArgument formula, WideArgument format,
                              WideArgument parStyle, int32_t fieldType, int32_t mode, int32_t widthTW) {
  return Guard([&] {
    definition_.AddField({WideView(name), WideView(title), WideView(description), WideView(group),
                          WideView(formula), WideView(format), WideView(parStyle), fieldType, mode, widthTW});
  });
}

Status ReportObject::AddVar(WideArgument name, WideArgument title, WideArgument description,
                            WideArgument group, WideArgument startFormula, WideArgument format,
                            WideArgument parStyle, int32_t mode, WideArgument loopFormula,
                            WideArgument getTextFormula, int32_t widthTW) {
  return Guard([&] {
    definition_.AddVar({WideView(name), WideView(title), WideView(description), WideView(group),
                        WideView(startFormula), WideView(format), WideView(parStyle), mode,
                        WideView(loopFormula), WideView(getTextFormula), widthTW});
  });
}

Status ReportObject::AddBand(WideArgument group, WideArgument title, int32_t kind, int32_t columnCount,
                             WideArgument fields, WideArgument parStyle, int32_t radioAndSibling,
                             int32_t mode) {
  return Guard([&] {
    definition_.AddBand({WideView(group), WideView(title), kind, columnCount, WideView(fields),
                         WideView(parStyle), radioAndSibling, mode});
  });
}

Status ReportObject::AddSection(WideArgument name, WideArgument title, WideArgument printText,
                                WideArgument parStyle, WideArgument pageSize, int32_t mode) {
  return Guard([&] {
    definition_.AddSection(
        {WideView(name), WideView(title), WideView(printText), WideView(parStyle), WideView(pageSize), mode});
  });
}

Status ReportObject::AddText(WideArgument html, WideArgument parStyle) {
  return Guard([&] { definition_.AddText(WideView(html), WideView(parStyle)); });
}
Status ReportObject::SelectSection(WideArgument name) {
  return Guard([&] { definition_.SelectSection(WideView(name)); });
}

Status ReportObject::DefinePageSize(WideArgument name, int32_t width, int32_t height, int32_t topMargin,
                                    int32_t bottomMargin, int32_t leftMargin, int32_t rightMargin,
                                    int32_t mode) {
  return Guard([&] {
    definition_.DefinePageSize(
        {WideView(name), width, height, topMargin, bottomMargin, leftMargin, rightMargin, mode});
  });
}

Status ReportObject::ModifyXML(WideArgument path, WideArgument tagName, WideArgument paramName,
                               WideArgument paramValue) {
  return Guard([&] {
    definition_.ModifyXML(WideView(path), WideView(tagName), WideView(paramName), WideView(paramValue));
  });
}

Status ReportObject::Get_AsXML(char16_t** value) {
  return Answer(value, [&] { return definition_.AsXML(); });
}
Status ReportObject::Set_AsXML(WideArgument value) {
  return Guard([&] { definition_.SetAsXML(WideView(value)); });
}
Status ReportObject::SaveToFile(WideArgument fileName) {
  return Guard([&] { definition_.SaveToFile(WideView(fileName)); });
}
Status ReportObject::LoadFromFile(WideArgument fileName, int32_t) {
  return Guard([&] { definition_.LoadDefinition(WideView(fileName)); });
}
Status ReportObject::InitGroup() {
  return Guard([&] { definition_.AddError(u"QXReport is not ready yet"); });
}

Status ReportObject::GetError(int32_t index, char16_t** text) {
  return Answer(text, [&] {
    return static_cast<size_t>(index) < definition_.Errors().size() ? definition_.Errors()[index] : u"";
  });
}

Status ReportObject::GetErrorCount(int32_t* count) {
  return Answer(count, [&] { return definition_.Errors().size(); });
}

// ---- The template and the run ----

Status ReportObject::InitTemplate(WideArgument fileName, int32_t mode) {
  return Guard([&] {
    BusyText::Refuse(engine_.GetSource());
    definition_.InitTemplate(WideView(fileName), mode);
  });
}

Status ReportObject::ConvertTokens(WideArgument, WideArgument, WideArgument, WideArgument, int32_t* result) {
  if (!result) return RefuseWithoutResult();
  *result = -1;
  return Guard([&] {
    BusyText::Refuse(engine_.GetSource());
    *result = definition_.ConvertTokens() ? 0 : -1;
  });
}

Status ReportObject::CreateReport(int32_t* result) {
  return Command(kReportCreate, result);
}

Status ReportObject::Command(int32_t command, int32_t* result) {
  if (!result) return RefuseWithoutResult();
  *result = 1;
  return Guard([&] {
    BusyText::Refuse(engine_.GetDestination());
    link_.fieldFailed = false;
    if (command == kReportCreate)
      *result = definition_.CreateReport();
    else if (command == kReportCreateWithHeaders || command == kReportAppend)
      *result = definition_.CreateReportEx(command == kReportAppend);
    else
      *result = -1;
    if (*result == 0 && link_.fieldFailed) *result = 1;
    if (const std::u16string damage = definition_.DamageOfValues(); !damage.empty()) {
      LogAndDebug(FromUtf8(VEXA_LOG_READ_IN_PART) + damage);
      link_.ErrorMsg(errErrFormat, errMessage, {damage});
    }
  });
}

Status ReportObject::Get_BandCount(int32_t* count) {
  return Answer(count, [&] { return definition_.TopLevelBands().size(); });
}

Status ReportObject::Band(int32_t index, IQXReportBand** band) {
  return Answer(band, [&] {
    const std::vector<TParagraph*> bands = definition_.TopLevelBands();
    return static_cast<size_t>(index) < bands.size() ? BandInterface(GetBandObj(bands[index])) : nullptr;
  });
}

Status ReportObject::FindGroup(WideArgument alias, IQXReportBand** group) {
  return Answer(group, [&] { return BandInterface(GetBandObj(engine_.FindGroup(WideView(alias)))); });
}

// ---- A designer's window, and what is only kept for the host ----

Status ReportObject::ShowTemplate() {
  return Guard([&] { definition_.ShowTemplate(); });
}
Status ReportObject::ShowResult() {
  return Guard([&] { definition_.ShowResult(); });
}
Status ReportObject::Get_ShowRepository(WordBool* value) {
  return Answer(value, [&] { return definition_.editorForm != nullptr; });
}
Status ReportObject::Set_ShowRepository(WordBool) {
  return kStatusOk;
}
Status ReportObject::Get_TemplateEditorStyle(int32_t* value) {
  return Answer(value, [&] { return templateEditorStyle_; });
}
Status ReportObject::Set_TemplateEditorStyle(int32_t value) {
  return Guard([&] { templateEditorStyle_ = value; });
}
Status ReportObject::Get_RepositoryCaption(char16_t** value) {
  return Answer(value, [&] { return repositoryCaption_; });
}

Status ReportObject::Set_RepositoryCaption(WideArgument value) {
  return Guard([&] {
    repositoryCaption_ = WideView(value);
    if (definition_.editorForm) definition_.editorForm->SetCaption(repositoryCaption_);
  });
}

Status ReportObject::SetProp() {
  return kStatusOk;
}
Status ReportObject::Get_RecordSet(IUnknown** value) {
  return Answer(value, [&] { return HandBackToHost(recordSet_); });
}
Status ReportObject::Set_RecordSet(IUnknown* value) {
  return Guard([&] { recordSet_ = HoldForHost(value); });
}
Status ReportObject::Get_Database(IUnknown** value) {
  return Answer(value, [&] { return HandBackToHost(database_); });
}
Status ReportObject::Set_Database(IUnknown* value) {
  return Guard([&] { database_ = HoldForHost(value); });
}
Status ReportObject::SetAutomatic(int32_t mode, int32_t, WordBool* ok) {
  return Answer(ok, [&] { return mode == 0; });
}

}  // namespace vexa
