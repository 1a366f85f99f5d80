// What a group or band paragraph of a report template knows: its names, its rules, its formulas and its
// variables. It stands below the formats, which store it, and below the reports, which run it.
//
// AsString is 17 fields between semicolons; texts are their bytes in the system's code page, in hexadecimal:
//
//   style;tag;showOnPage;cond;options;name;alias;startCode;prepareCode;finishCode;displayName;displayAlias;
//   bookmark;groupRadioNr;groupSiblingNr;selected;properties
//
// When the code page lacks one of their characters, the eight texts and the properties follow again, in
// UTF-8.
//
// ExtraAsString is the text forms of the variables, between commas.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "platform/properties/string_list.h"
#include "wordproc/core/basics/document_kinds.h"
#include "wordproc/core/paragraph/paragraph_object.h"
#include "wordproc/objects/band_variable.h"

namespace vexa {

// Members stand in their stored order.
enum TQXMrgStyle : uint8_t { qxmGroup, qxmData, qxmHeader, qxmFooter, qxmSection };

enum TQXMergeShowOptions : uint8_t {
  qxmShowAll,
  qxmShowOdd,
  qxmShowEven,
  qxmShowFirst,
  qxmShowAllNotFirst,
  qxmShowOddNotFirst,
  qxmHide,
};

enum TQXOneMergeOption : uint8_t {
  qxpStretchable,
  qxpKeepControl,
  qxpNewPageAfter,
  qxpNewPageBefore,
  qxpDontContinueTable,
};
using TQXMergeOptions = Set<TQXOneMergeOption, uint8_t>;

// When a header or footer inside a group is printed.
enum TQXOneMergeCondition : uint8_t {
  qxmOutsideData,  // before the first run, or after the last
  qxmBetweenData,  // wherever a page ends
  qxmStretchedData,
  qxmUseIfSelected,
};
using TQXMergeConditions = Set<TQXOneMergeCondition, uint8_t>;

struct BandCode {
  std::u16string formula;
  int suspendedInRun = 0;  // the run of the report in which it failed
};

struct BandSettings {
  std::u16string name, alias;
  std::u16string displayName, displayAlias;
  TQXMrgStyle style = qxmGroup;
  TQXMergeShowOptions showOnPage = qxmShowAll;
  TQXMergeOptions options;
  TQXMergeConditions cond;
  BandCode startCode, prepareCode, finishCode;
  std::u16string bookmark;  // is put around what the band prints
  int tag = 0;
  int groupRadioNr = 0;    // of the bands with one number, one is selected; 0 for none
  int groupSiblingNr = 0;  // bands with one number are selected together; 0 for none
  // The words of its token that mean no option; "?" starts a condition.
  std::vector<std::u16string> bandOptions;
};

class TQXBand : public TCustomParagraphObj, public BandSettings {
 public:
  explicit TQXBand(int type = QXPAROBJ_BAND) : TCustomParagraphObj(type) {}

  std::u16string AsString() const override;
  void SetAsString(std::u16string_view text) override;
  std::u16string ExtraAsString() const override;
  void SetExtraAsString(std::u16string_view text) override;  // adds to the variables that are there
  std::u16string ObjTypeName() const override { return u"TQXBand"; }
  std::unique_ptr<TCustomParagraphObj> CreateNew() const override;
  void Assign(const TCustomParagraphObj& source) override;  // all but what belongs to the host

  TQXBand* GetParentGroup() const;
  std::u16string GetPath() const;  // "Customers/Orders/Data"

  bool Selected() const { return selected_; }
  void SetSelected(bool selected);  // its siblings follow, and the rest of its radio group gives way

  std::u16string GetProp(std::u16string_view key) const { return properties_.Value(key); }
  void SetProp(std::u16string_view key, std::u16string_view value);  // an empty value removes it
  // Of a group: each run is a section, with a title page and page numbers of its own if the first has them.
  static constexpr std::u16string_view kRunsAreSections = u"RunsAreSections";
  bool RunsAreSections() const { return !GetProp(kRunsAreSections).empty(); }

  int VarCount() const { return static_cast<int>(variables_.size()); }
  TQXBandVar& VarGet(int index) const { return *variables_.at(index); }
  TQXBandVar& VarAdd();
  void VarDel(int index);
  void VarClear() { variables_.clear(); }
  void VarClearAllValues();
  int VarFind(std::u16string_view variable) const;  // the last one of that name, or -1

  int runCount = 0;
  std::unique_ptr<TObject> hostWrapper;  // made when a host first asks for the band

 private:
  void SpreadSelection(bool toRadioGroup);

  bool selected_ = false;
  TStringList properties_;
  std::vector<std::unique_ptr<TQXBandVar>> variables_;
};

// Makes it on first use, from the texts that a reader left in BANDPAR_STR and BANDPAR_2. nullptr for nullptr.
TQXBand* GetBandObj(TParagraph* par);
TQXBand* FindBandObj(const TParagraph* par);  // makes none

std::u16string_view BandStyleName(TQXMrgStyle style);
TQXParagraphType BandParagraphType(TQXMrgStyle style);
bool IsHeaderOrFooterBand(const TParagraph& par);

}  // namespace vexa
