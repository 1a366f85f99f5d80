// Band reports; VEXA_CMD_GET_REPORT (convert.h) gives the IQXReport. The first editor holds the template,
// which is a loaded document with tokens or bands, or is built from a definition made here. CreateReport
// prints it into the second editor. Meanwhile OnReportState (events.h) asks for each run of a group, and
// OnFieldGetText for each field. See examples/report.cpp.
#pragma once

#include "vexa/host/dispatch.h"
#include "vexa/host/report_band.h"

namespace vexa {

// The mode of groups, bands, texts, fields and variables; bits.
enum ReportMode : int32_t {
  kReportModeLocked = 1,         // a designer cannot switch it on or off
  kReportModeOff = 2,            // not in the template; of a field or variable, no column of its own
  kReportModeFieldsAsGiven = 4,  // a band's empty list of fields does not mean all
  kReportModeHtml = 8,           // a band's fields are pieces of HTML
  kReportModeNotShown = 16,      // to a designer
  kReportModeNewPageBefore = 32,
  kReportModeNewPageAfter = 64,
  kReportModeOwnTable = 128,  // the rows that follow start another table
};

// The kind of a band; bits. Without one of the first two it is a data band.
enum ReportBandKind : int32_t {
  kReportHeader = 1,
  kReportFooter = 2,
  kReportNotOutsideData = 4,  // in a group: not before its first run, or after its last
  kReportBetweenData = 8,     // in a group: between its runs
  kReportFirstPage = 32,      // with the next one: odd pages but the first
  kReportOddPages = 128,
  kReportEvenPages = 256,  // with the one before: no page
};

enum TemplateMode : int32_t {
  kTemplateBuild = 1,           // from the definition, behind the file's text; else the file is the template
  kTemplateReadDefinition = 2,  // from the template, where building has stored it
};

enum ReportCommand : int32_t {
  kReportCreate = 1,  // as CreateReport
  // With the template's headers and footers. For its page layout, call AppendOtherText(kOtherPageOnly) of the
  // second editor before.
  kReportCreateWithHeaders,
  kReportAppend,  // behind what the second editor holds
};

// A group is named by its name, by "*" for the one added last, or by nothing for the section itself.
struct IQXReport : IDispatch {
  static constexpr Guid kId{0x7D, 0x41, 0xE8, 0x35, 0x0B, 0xC6, 0x4A, 0x92,
                            0x9E, 0x17, 0x63, 0xD4, 0xA8, 0x5F, 0x20, 0xCB};

  virtual Status Clear() = 0;  // the definition
  // The alias and the parameters are only stored.
  virtual Status AddGroup(WideArgument name, WideArgument alias, WideArgument title, WideArgument parentGroup,
                          int32_t mode, WideArgument dbParams) = 0;
  // The title heads its column, and the formula is the field's command. The rest is only stored.
  virtual Status AddField(WideArgument name, WideArgument title, WideArgument description, WideArgument group,
                          WideArgument formula, WideArgument format, WideArgument parStyle, int32_t fieldType,
                          int32_t mode, int32_t widthTW) = 0;
  // See IQXReportVar.
  virtual Status AddVar(WideArgument name, WideArgument title, WideArgument description, WideArgument group,
                        WideArgument startFormula, WideArgument format, WideArgument parStyle, int32_t mode,
                        WideArgument loopFormula, WideArgument getTextFormula, int32_t widthTW) = 0;
  virtual Status Get_AsXML(char16_t** value) = 0;  // the whole definition
  virtual Status Set_AsXML(WideArgument value) = 0;
  // A TemplateMode. A name that starts with "@" is no file.
  virtual Status InitTemplate(WideArgument fileName, int32_t mode) = 0;
  virtual Status ShowTemplate() = 0;  // these two have no effect without a window
  virtual Status ShowResult() = 0;
  // 0, or 1 when it failed or was aborted. The result gets the template's page layout.
  virtual Status CreateReport(int32_t* result) = 0;
  // A table row with all fields of the group, or with those that are named between commas, a name with blanks
  // in double quotes: then the count of columns says how many cells there are, and with 0 there is no row.
  // Cells of a footer are empty. A negative count makes a paragraph of each line. The low 16 bits of
  // radioAndSibling are the radio number, the high ones the sibling's.
  virtual Status AddBand(WideArgument group, WideArgument title, int32_t kind, int32_t columnCount,
                         WideArgument fields, WideArgument parStyle, int32_t radioAndSibling,
                         int32_t mode) = 0;
  virtual Status SaveToFile(WideArgument fileName) = 0;  // the definition; a failure is only logged
  virtual Status LoadFromFile(WideArgument fileName, int32_t unused) = 0;
  virtual Status InitGroup() = 0;  // only adds an error
  // Sets an attribute of the first element with that tag below the path; the empty path is the current
  // section.
  virtual Status ModifyXML(WideArgument path, WideArgument tagName, WideArgument paramName,
                           WideArgument paramValue) = 0;
  // It becomes the current one, and the group before it ends. The rest is only stored. Without a name, the
  // text is added as AddText does.
  virtual Status AddSection(WideArgument name, WideArgument title, WideArgument printText,
                            WideArgument parStyle, WideArgument pageSize, int32_t mode) = 0;
  virtual Status SelectSection(WideArgument name) = 0;
  // Only stored.
  virtual Status DefinePageSize(WideArgument name, int32_t width, int32_t height, int32_t topMargin,
                                int32_t bottomMargin, int32_t leftMargin, int32_t rightMargin,
                                int32_t mode) = 0;
  // To the group that was added last in this section, else to the section.
  virtual Status AddText(WideArgument html, WideArgument parStyle) = 0;
  virtual Status Get_ShowRepository(WordBool* value) = 0;      // false without a designer's window
  virtual Status Set_ShowRepository(WordBool value) = 0;       // no effect
  virtual Status Get_TemplateEditorStyle(int32_t* value) = 0;  // only stored
  virtual Status Set_TemplateEditorStyle(int32_t value) = 0;
  virtual Status Get_RepositoryCaption(char16_t** value) = 0;  // only stored
  virtual Status Set_RepositoryCaption(WideArgument value) = 0;
  virtual Status SetProp() = 0;                      // no effect
  virtual Status Get_BandCount(int32_t* count) = 0;  // groups and bands at the top of the template
  virtual Status Band(int32_t index, IQXReportBand** band) = 0;
  virtual Status FindGroup(WideArgument alias, IQXReportBand** group) = 0;
  virtual Status Get_RecordSet(IUnknown** value) = 0;  // these two objects are only held for the host
  virtual Status Set_RecordSet(IUnknown* value) = 0;
  virtual Status Get_Database(IUnknown** value) = 0;
  virtual Status Set_Database(IUnknown* value) = 0;
  virtual Status Command(int32_t command, int32_t* result) = 0;  // a ReportCommand; -1 for another number
  // True only for mode 0: the library reads no record sets by itself.
  virtual Status SetAutomatic(int32_t mode, int32_t unused, WordBool* ok) = 0;
  virtual Status GetError(int32_t index, char16_t** text) = 0;  // since the last run began
  virtual Status GetErrorCount(int32_t* count) = 0;
  // Makes fields, bands and groups of <<Field>>, <<:HEADER>>, <<:DATA>>, <<:FOOTER>>, <<#Group>> and
  // <<#/Group>> in the first editor's body. 0, or -1 when a token is wrong; the log says why.
  virtual Status ConvertTokens(WideArgument unused1, WideArgument unused2, WideArgument unused3,
                               WideArgument unused4, int32_t* result) = 0;

 protected:
  ~IQXReport() = default;
};

}  // namespace vexa
