#include "host/reports/report_band.h"

#include <algorithm>
#include <utility>

#include "host/paragraph/par_interface.h"
#include "host/paragraph/tree_edits.h"
#include "host/references/references.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"

namespace vexa {
namespace {

// By the number of the host's bit, and by BandType.
constexpr TQXOneMergeOption kBandOptionsOfBits[] = {qxpNewPageBefore, qxpNewPageAfter, qxpDontContinueTable,
                                                    qxpKeepControl, qxpStretchable};
constexpr TQXMrgStyle kStylesOfTypes[] = {qxmData, qxmHeader, qxmFooter, qxmGroup, qxmSection};
constexpr int64_t kMostBandCells = 100'000;

void SetConditions(TQXBand& band, int visibility) {
  band.cond.Put(qxmOutsideData, !(visibility & kBandNotOutsideData));
  band.cond.Put(qxmBetweenData, visibility & kBandBetweenData);
}

bool IsBandContent(const TParagraph* par) {
  return par && !IsReportBand(par);
}

void ClearBand(TParagraph& marker, bool subGroups) {
  if (marker.ParagraphType() != qxIsReportGroup)
    while (IsBandContent(marker.NextPar())) marker.NextPar()->DeleteParagraph();
  for (TParagraph* child = marker.ParagraphType() == qxIsReportGroup ? marker.ChildPar() : nullptr; child;) {
    TParagraph* going = std::exchange(child, child->NextPar());
    if (subGroups || going->ParagraphType() != qxIsReportGroup) going->DeleteParagraph();
  }
  marker.ClearText(subGroups);
}

TParagraph& EmptyTableOf(TParagraph& marker) {
  const bool isGroup = marker.ParagraphType() == qxIsReportGroup;
  TParagraph* table = isGroup ? marker.ChildPar() : marker.NextPar();
  if (table && table->ParagraphType() == qxIsTable) {
    table->ClearText(true);
    return *table;
  }
  if (!isGroup) ClearBand(marker, false);
  ParagraphPtr made = TParagraph::Create(marker.RTFData());
  made->SetParagraphType(qxIsTable);
  return isGroup ? *marker.PrependChildren(std::move(made)) : *marker.SetNextPar(std::move(made));
}

}  // namespace

IQXReportBand* BandInterface(TQXBand* band) {
  if (band && !band->hostWrapper) band->hostWrapper = std::make_unique<TQXDLLReportBand>(band);
  return band ? As<TQXDLLReportBand>(band->hostWrapper.get()) : nullptr;
}

HostReference<IUnknown> HoldForHost(IUnknown* object) {
  if (object) object->AddRef();
  return HostReference<IUnknown>::Adopt(object);
}

IUnknown* HandBackToHost(const HostReference<IUnknown>& held) {
  if (held) held->AddRef();
  return held.Get();
}

TQXDLLReportBand::TQXDLLReportBand(TQXBand* fixed) : fixed_(fixed) {}
TQXDLLReportBand::~TQXDLLReportBand() = default;

TQXDLLReportBand::Subject TQXDLLReportBand::Bind(Subject subject) {
  if (parStyle_) parStyle_->BindTo(nullptr);
  return std::exchange(subject_, std::move(subject));
}

template <class Work>
Status TQXDLLReportBand::Change(Work work) const {
  return Guard([&] {
    if (TQXBand* band = Current()) work(*band);
  });
}

template <class Result, class Work>
Status TQXDLLReportBand::Read(Result* result, Work work, int withoutBand) const {
  TQXBand* band = Current();
  if (band || !result) return Answer(result, [&] { return std::invoke(work, *band); });
  *result = {};
  if constexpr (std::is_integral_v<Result>) *result = static_cast<Result>(withoutBand);
  return kStatusOk;
}

// ---- Names and settings ----

Status TQXDLLReportBand::Get_Name(char16_t** value) {
  return Read(value, &TQXBand::name);
}
Status TQXDLLReportBand::Set_Name(WideArgument value) {
  return Change([&](TQXBand& band) { band.name = WideView(value); });
}
Status TQXDLLReportBand::Get_Alias(char16_t** value) {
  return Read(value, &TQXBand::alias);
}
Status TQXDLLReportBand::Set_Alias(WideArgument value) {
  return Change([&](TQXBand& band) { band.alias = WideView(value); });
}
Status TQXDLLReportBand::Get_DisplayName(char16_t** value) {
  return Read(value, &TQXBand::displayName);
}
Status TQXDLLReportBand::Set_DisplayName(WideArgument value) {
  return Change([&](TQXBand& band) { band.displayName = WideView(value); });
}
Status TQXDLLReportBand::Get_GroupRadioNr(int32_t* value) {
  return Read(value, &TQXBand::groupRadioNr);
}
Status TQXDLLReportBand::Set_GroupRadioNr(int32_t value) {
  return Change([&](TQXBand& band) { band.groupRadioNr = value; });
}
Status TQXDLLReportBand::Get_GroupSiblingNr(int32_t* value) {
  return Read(value, &TQXBand::groupSiblingNr);
}
Status TQXDLLReportBand::Set_GroupSiblingNr(int32_t value) {
  return Change([&](TQXBand& band) { band.groupSiblingNr = value; });
}
Status TQXDLLReportBand::Get_Selected(WordBool* value) {
  return Read(value, &TQXBand::Selected);
}
Status TQXDLLReportBand::Set_Selected(WordBool value) {
  return Change([&](TQXBand& band) { band.SetSelected(value != 0); });
}

Status TQXDLLReportBand::Get_Typ(int32_t* type) {
  return Read(
      type, [](TQXBand& band) { return std::ranges::find(kStylesOfTypes, band.style) - kStylesOfTypes; }, -1);
}

Status TQXDLLReportBand::Get_Visibility(int32_t* value) {
  return Read(value, [](TQXBand& band) -> int {
    if (!band.GetParentGroup()) return band.showOnPage;
    return (band.cond.Has(qxmOutsideData) ? 0 : kBandNotOutsideData) |
           (band.cond.Has(qxmBetweenData) ? kBandBetweenData : 0) |
           (band.cond.Has(qxmUseIfSelected) ? kBandIfSelected : 0);
  });
}

Status TQXDLLReportBand::Set_Visibility(int32_t value) {
  return Change([&](TQXBand& band) {
    if (band.GetParentGroup()) {
      SetConditions(band, value);
      band.cond.Put(qxmUseIfSelected, value & kBandIfSelected);
    } else {
      band.showOnPage = static_cast<TQXMergeShowOptions>(value);
    }
  });
}

Status TQXDLLReportBand::Get_Options(int32_t* value) {
  return Read(value, [](TQXBand& band) {
    int bits = 0;
    for (size_t bit = 0; bit < std::size(kBandOptionsOfBits); ++bit)
      bits |= band.options.Has(kBandOptionsOfBits[bit]) << bit;
    return bits;
  });
}

Status TQXDLLReportBand::Set_Options(int32_t value) {
  return Change([&](TQXBand& band) {
    for (size_t bit = 0; bit < std::size(kBandOptionsOfBits); ++bit)
      band.options.Put(kBandOptionsOfBits[bit], value >> bit & 1);
  });
}

// ---- What is only kept for the host ----

Status TQXDLLReportBand::Get_DBParams(char16_t** value) {
  return Answer(value, [&] { return dbParams_; });
}
Status TQXDLLReportBand::Set_DBParams(WideArgument value) {
  return Guard([&] { dbParams_ = WideView(value); });
}

// It stays with the band, whichever object the host reaches that through.
Status TQXDLLReportBand::Get_RecordSet(IUnknown** value) {
  return Read(value, [](TQXBand& band) {
    return HandBackToHost(static_cast<TQXDLLReportBand*>(BandInterface(&band))->recordSet_);
  });
}

Status TQXDLLReportBand::Set_RecordSet(IUnknown* value) {
  return Change([&](TQXBand& band) {
    static_cast<TQXDLLReportBand*>(BandInterface(&band))->recordSet_ = HoldForHost(value);
  });
}

Status TQXDLLReportBand::SetProp() {
  return kStatusOk;
}
Status TQXDLLReportBand::GetProp(int32_t, char16_t** value) {
  return Answer(value, [] { return u""; });
}
Status TQXDLLReportBand::SetParPtr() {
  return kStatusOk;
}
Status TQXDLLReportBand::CheckSyntax(int32_t* result) {
  return Answer(result, [] { return 0; });
}
Status TQXDLLReportBand::Get_Mode(int32_t* value) {
  return Answer(value, [] { return 0; });
}
Status TQXDLLReportBand::Set_Mode(int32_t) {
  return kStatusOk;
}

// ---- The event ----

Status TQXDLLReportBand::Get_State(int32_t* result) {
  return Answer(result, [&] { return state; });
}
Status TQXDLLReportBand::Get_Count(int32_t* result) {
  return Answer(result, [&] { return fixed_ ? -1 : count; });
}
Status TQXDLLReportBand::Get_ParentGroupCount(int32_t* result) {
  return Answer(result, [&] { return parentGroup.count; });
}
Status TQXDLLReportBand::Get_ParentParentGroupCount(int32_t* result) {
  return Answer(result, [&] { return parentParentGroup.count; });
}
Status TQXDLLReportBand::Get_ParentGroupName(char16_t** name) {
  return Answer(name, [&] { return fixed_ ? GroupName(1) : parentGroup.name; });
}
Status TQXDLLReportBand::Get_ParentParentGroup(char16_t** name) {
  return Answer(name, [&] { return fixed_ ? GroupName(2) : parentParentGroup.name; });
}

std::u16string TQXDLLReportBand::GroupName(int levelsUp) const {
  const TQXBand* group = fixed_;
  while (group && levelsUp-- > 0) group = group->GetParentGroup();
  return group ? group->name : u"";
}

Status TQXDLLReportBand::Get_ParAttr(IQXAttrInterface** attributes) {
  return Answer(attributes, [&]() -> IQXAttrInterface* {
    TQXTextStyle* style = subject_.attributes ? subject_.attributes() : nullptr;
    if (!style) return nullptr;
    if (!parStyle_) parStyle_ = std::make_unique<TQXParStyleInterface>();
    parStyle_->BindTo(style);
    return parStyle_->HostInterface();
  });
}

// ---- The template ----

Status TQXDLLReportBand::Get_Depth(int32_t* depth) {
  return Answer(depth, [&] {
    int paragraphs = 0;
    for (const TParagraph* par = Par(); par; par = par->ParentPar()) ++paragraphs;
    return paragraphs;
  });
}

Status TQXDLLReportBand::GetParPtr(int64_t* paragraph) {
  return Answer(paragraph, [&] { return ReferenceOf(Par()); });
}

std::vector<TParagraph*> TQXDLLReportBand::BandsInside() const {
  std::vector<TParagraph*> bands;
  for (TParagraph* child = Par() ? Par()->ChildPar() : nullptr; child; child = child->NextPar())
    if (IsReportBand(child)) bands.push_back(child);
  return bands;
}

Status TQXDLLReportBand::Get_BandCount(int32_t* result) {
  return Read(
      result, [&](TQXBand&) { return BandsInside().size(); }, -1);
}

Status TQXDLLReportBand::Band(int32_t index, IQXReportBand** band) {
  return Answer(band, [&] {
    const std::vector<TParagraph*> bands = BandsInside();
    return static_cast<size_t>(index) < bands.size() ? BandInterface(GetBandObj(bands[index])) : nullptr;
  });
}

Status TQXDLLReportBand::ParentGroup(IQXReportBand** group) {
  return Read(group, [](TQXBand& band) { return BandInterface(band.GetParentGroup()); });
}

Status TQXDLLReportBand::Clear(WordBool subGroups) {
  return Guard([&] {
    if (Par()) ClearBand(RequireIdle(*Par()), subGroups != 0);
  });
}

Status TQXDLLReportBand::AddBand(int32_t type, int32_t options, int32_t* paragraph) {
  return Answer(paragraph, [&] {
    TParagraph* par = Par();
    if (!par || type < 0 || type > static_cast<int>(BandType::Group)) return 0;
    RequireIdle(*par);
    const bool inGroup = Current()->GetParentGroup();
    if (par->ParagraphType() == qxIsReportDataBand) {
      par = par->AppendChild();
    } else {
      while (IsBandContent(par->NextPar())) par = par->NextPar();
      par = par->SetNextPar(TParagraph::Create(par->RTFData()));
    }
    par->SetParagraphType(BandParagraphType(kStylesOfTypes[type]));
    TQXBand& band = *GetBandObj(par);
    if (!inGroup)
      band.showOnPage = static_cast<TQXMergeShowOptions>(options & 7);
    else if (band.style == qxmHeader || band.style == qxmFooter)
      SetConditions(band, options);
    band.cond.Put(qxmUseIfSelected, options & kBandIfSelected);
    band.SetSelected(options & kBandIfSelected);
    return ReferenceOf(par);
  });
}

Status TQXDLLReportBand::AddTable(int32_t colCount, int32_t rowCount, WordBool borders, int32_t tag) {
  return Guard([&] {
    if (!Par() || !Par()->Document() || colCount < 1 || rowCount < 1) return;
    if (int64_t{colCount} * rowCount > kMostBandCells) throw Error("The table has too many cells");
    TParagraph& table = EmptyTableOf(RequireIdle(*Par()));
    bool abort = false;
    for (int rowNr = 1; rowNr <= rowCount && !abort; ++rowNr) {
      TParagraph* row = table.AppendChild();
      row->SetParagraphType(qxIsTableRow);
      for (int colNr = 1; colNr <= colCount; ++colNr) {
        TParagraph* cell = row->AppendChild();
        cell->Include(paprIsTable);
        if (borders) cell->ASetBorderFlags(IQXParInterface::kAllBorders);
        if (tag != 0) table.Document()->DoCreateNewCell(tag, rowNr, colNr, cell, abort);
      }
    }
  });
}

// ---- Variables ----

Status TQXDLLReportBand::VarCount(int32_t* result) {
  return Read(result, &TQXBand::VarCount);
}

Status TQXDLLReportBand::GetVar(int32_t index, IQXReportVar** variable) {
  return Read(variable, [&](TQXBand& band) {
    return index >= 0 && index < band.VarCount() ? VariableInterface(band.VarGet(index)) : nullptr;
  });
}

Status TQXDLLReportBand::FindVar(WideArgument signedName, IQXReportVar** variable) {
  return Read(variable, [&](TQXBand& band) -> IQXReportVar* {
    std::u16string_view name = WideView(signedName);
    const bool add = name.starts_with(u'+'), remove = name.starts_with(u'-');
    if (add || remove) name.remove_prefix(1);
    const int index = band.VarFind(name);
    if (name.empty() || (index < 0 && !add)) return nullptr;
    TQXBandVar& found = index < 0 ? band.VarAdd() : band.VarGet(index);
    if (index < 0) found.name = name;
    if (!remove) return VariableInterface(found);
    if (found.currentGroup) throw Error("The formula of the variable is running");
    band.VarDel(index);
    return nullptr;
  });
}

}  // namespace vexa
