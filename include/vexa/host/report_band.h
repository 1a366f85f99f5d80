// The groups and bands of a report template, and the variables of its groups. Each ends with its paragraph;
// the band that an event hands over stands for another one each time.
#pragma once

#include "vexa/host/dispatch.h"

namespace vexa {

struct IQXAttrInterface;

// What OnReportState (events.h) is about, and what setting its flag does. Before a run or a band it is set
// already when a condition has failed.
enum ReportState : int32_t {
  kBeforeGroupRun = 0,  // go to the record; the flag says that there is none, and ends the group
  kBeforeDataBand = 1,  // the flag leaves the band out
  kBeforeHeader = 3,    // likewise; in a group it comes for each paragraph or table of the band
  kAfterGroupData = 5,  // the flag starts set; kAfterGroupRun has the last word
  kBeforeFooter = 6,    // as for a header
  kAfterGroupRun = 8,   // the flag says that this run was the last; left alone, another one is offered
};

// Bits of a header or footer inside a group. Outside, the visibility is the pages: 0 all, 1 odd, 2 even, 3
// the first, 4 all but the first, 5 odd ones but the first, 6 none.
enum BandVisibility : int32_t { kBandNotOutsideData = 1, kBandBetweenData = 2, kBandIfSelected = 16 };

enum BandOption : int32_t {
  kBandNewPageBefore = 1,
  kBandNewPageAfter = 2,  // of a group: after each run
  kBandOwnTable = 4,      // the rows that follow start another table
  kBandKeep = 8,          // these two are only stored
  kBandStretchable = 16,
};

enum class BandType : int32_t { Data, Header, Footer, Group, Section };

// A field with its name, in the group or in one inside, shows its text. A formula that starts with "=", "+=",
// "-=", "*=" or "/=" sets or changes the value, as "+=Field('Amount')" does.
struct IQXReportVar : IDispatch {
  static constexpr Guid kId{0xC2, 0x58, 0x1F, 0xA4, 0x77, 0x3D, 0x4E, 0x06,
                            0xB1, 0x9A, 0x48, 0x2C, 0xE5, 0x90, 0x6D, 0x13};

  virtual Status Get_Name(char16_t** value) = 0;
  virtual Status Set_Name(const char16_t* value) = 0;
  virtual Status Get_Value(double* value) = 0;  // 0 again when its group begins
  virtual Status Set_Value(double value) = 0;
  virtual Status Get_Title(char16_t** value) = 0;  // only stored, as is the description
  virtual Status Set_Title(const char16_t* value) = 0;
  virtual Status Get_Description(char16_t** value) = 0;
  virtual Status Set_Description(const char16_t* value) = 0;
  virtual Status Get_StartFormula(char16_t** value) = 0;  // before the first run of the group
  virtual Status Set_StartFormula(const char16_t* value) = 0;
  virtual Status Get_LoopFormula(char16_t** value) = 0;  // before each run
  virtual Status Set_LoopFormula(const char16_t* value) = 0;
  virtual Status Get_GetTextFormula(char16_t** value) = 0;  // only stored
  virtual Status Set_GetTextFormula(const char16_t* value) = 0;
  virtual Status Get_Format(char16_t** value) = 0;  // "CUR=" rounds to cents, and shows money
  virtual Status Set_Format(const char16_t* value) = 0;
  virtual Status Get_Mode(int32_t* value) = 0;  // this, the style and the width are only stored
  virtual Status Set_Mode(int32_t value) = 0;
  virtual Status Get_ParStyle(char16_t** value) = 0;
  virtual Status Set_ParStyle(const char16_t* value) = 0;
  virtual Status Get_WidthTW(int32_t* value) = 0;
  virtual Status Set_WidthTW(int32_t value) = 0;
  virtual Status Get_Text(
      char16_t** value) = 0;  // the one set, else the value; "<ERR>" after a formula failed
  virtual Status Set_Text(const char16_t* value) = 0;
  virtual Status ElementsClear() = 0;                                                  // value and text too
  virtual Status ElementsAdd(const char16_t* text, double value, int32_t colour) = 0;  // adds to the value
  virtual Status ElementsCount(int32_t* count) = 0;
  virtual Status ElementsGet(int32_t index, double* value, int32_t* colour, char16_t** text) = 0;

 protected:
  ~IQXReportVar() = default;
};

struct IQXReportBand : IDispatch {
  static constexpr Guid kId{0x2E, 0x96, 0xB7, 0x50, 0xD3, 0x8C, 0x41, 0x7F,
                            0x85, 0x6B, 0xF0, 0x19, 0x3A, 0xC7, 0x54, 0xE8};

  virtual Status Get_Name(char16_t** value) = 0;
  virtual Status Set_Name(const char16_t* value) = 0;
  virtual Status Get_Alias(char16_t** value) = 0;  // by which FindGroup finds a group
  virtual Status Set_Alias(const char16_t* value) = 0;
  virtual Status Get_State(int32_t* state) = 0;  // the ReportState of the last event
  virtual Status Get_Depth(int32_t* depth) = 0;  // 1 at the top of the template
  virtual Status Get_Count(int32_t* count) = 0;  // the run, from 1, before a run or a data band; else 0 or -1
  virtual Status Get_Typ(int32_t* type) = 0;     // a BandType; -1 for no band
  virtual Status SetProp() = 0;                  // no effect
  virtual Status GetProp(int32_t unused, char16_t** value) = 0;  // always empty
  virtual Status GetParPtr(int64_t* paragraph) = 0;
  virtual Status Clear(WordBool subGroups) = 0;     // deletes its content
  virtual Status CheckSyntax(int32_t* result) = 0;  // always 0
  // Behind this band's paragraphs; below it when it is a data band. The type is a BandType, and the options a
  // visibility. The result is the new paragraph, or 0.
  virtual Status AddBand(int32_t type, int32_t options, int32_t* paragraph) = 0;
  virtual Status Get_Visibility(int32_t* value) = 0;  // see BandVisibility
  virtual Status Set_Visibility(int32_t value) = 0;
  virtual Status SetParPtr() = 0;  // no effect
  // Its content becomes a table of empty cells. The tag has no effect.
  virtual Status AddTable(int32_t colCount, int32_t rowCount, WordBool borders, int32_t tag) = 0;
  virtual Status Get_DBParams(char16_t** value) = 0;  // only stored
  virtual Status Set_DBParams(const char16_t* value) = 0;
  // During an event: attributes for the paragraphs of the band, or those of the group's own paragraph.
  virtual Status Get_ParAttr(IQXAttrInterface** attributes) = 0;
  virtual Status Get_Mode(int32_t* value) = 0;  // always 0
  virtual Status Set_Mode(int32_t value) = 0;   // no effect
  virtual Status VarCount(int32_t* count) = 0;
  virtual Status GetVar(int32_t index, IQXReportVar** variable) = 0;
  // With "+" before the name a missing one is added, and with "-" it is deleted.
  virtual Status FindVar(const char16_t* name, IQXReportVar** variable) = 0;
  // The names of the group around it and of the one around that, and the runs that they are in or -1. For the
  // band of an event the first is the innermost open group, which may be itself.
  virtual Status Get_ParentGroupName(char16_t** name) = 0;
  virtual Status Get_ParentParentGroup(char16_t** name) = 0;
  virtual Status Get_ParentGroupCount(int32_t* count) = 0;
  virtual Status Get_ParentParentGroupCount(int32_t* count) = 0;
  virtual Status Get_GroupRadioNr(int32_t* value) = 0;  // of the bands with one number, one is selected
  virtual Status Set_GroupRadioNr(int32_t value) = 0;
  virtual Status Get_GroupSiblingNr(int32_t* value) = 0;  // bands with one number are selected together
  virtual Status Set_GroupSiblingNr(int32_t value) = 0;
  virtual Status Get_Selected(WordBool* value) = 0;
  virtual Status Set_Selected(WordBool value) = 0;
  virtual Status Get_BandCount(int32_t* count) = 0;  // groups and bands directly inside; -1 for no band
  virtual Status Band(int32_t index, IQXReportBand** band) = 0;
  virtual Status ParentGroup(IQXReportBand** group) = 0;
  virtual Status Get_DisplayName(char16_t** value) = 0;  // its label where a template is shown
  virtual Status Set_DisplayName(const char16_t* value) = 0;
  virtual Status Get_Options(int32_t* value) = 0;  // bits of BandOption
  virtual Status Set_Options(int32_t value) = 0;
  virtual Status Get_RecordSet(IUnknown** value) = 0;  // only held for the host
  virtual Status Set_RecordSet(IUnknown* value) = 0;

 protected:
  ~IQXReportBand() = default;
};

}  // namespace vexa
