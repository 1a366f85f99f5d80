// Building the rows of a data-bound table from its templates and the records of an adapter.
//
//   templates:  headers, data rows, footers | group marker | headers, data rows, footers | group marker ...
//
// The templates before a marker are those of one level. Each record of it is followed by the records of the
// group behind the marker; in two passes, all masters are built first and each detail then finds its own.
#include "wordproc/core/tables/grid_update.h"

#include <map>
#include <mutex>

#include "platform/runtime/blanks.h"
#include "platform/runtime/limits.h"
#include "wordproc/core/basics/texts.h"
#include "wordproc/core/io/abstract_interfaces.h"
#include "wordproc/core/paragraph/edit_tools.h"

namespace vexa {

using namespace paragraph_tools;

namespace {

constexpr int kDefaultRowHeight = 200;
constexpr Colour kErrorColour = 0x0000FF;
constexpr int kErrorShading = 10;
constexpr TQXCopyParModes kTemplateCopy{qxParCopyName, qxParCopyStyles, qxNoParagraphObjects};

struct ErrorTextSetting {
  std::mutex lock;
  std::u16string text{kQXErrorText};
};

ErrorTextSetting& GridErrorSetting() {
  static ErrorTextSetting& setting = *new ErrorTextSetting;
  return setting;
}

struct LevelTemplates {
  std::vector<TParagraph*> headers, data, footers;
  TParagraph* marker = nullptr;
};

LevelTemplates ClassifyTemplates(TParagraph* row, bool dataOnly) {
  LevelTemplates level;
  for (; row && row->ParagraphType() != qxIsTableRowGroup; row = row->NextPar()) {
    if (!row->Prop().HasAny({paprIsHeader, paprIsFooter}))
      level.data.push_back(row);
    else if (!dataOnly)
      (row->Has(paprIsHeader) ? level.headers : level.footers).push_back(row);
  }
  level.marker = row;
  if (level.data.empty()) level.data = std::exchange(level.headers, {});
  return level;
}

template <class Visit>
void ForCellsAndTemplates(const TParagraph& row, const TParagraph& templateRow, Visit visit) {
  TParagraph* model = templateRow.ChildPar();
  for (TParagraph* cell = row.ChildPar(); cell && model; cell = cell->NextPar(), model = model->NextPar())
    visit(*cell, *model);
}

// Runs the work and then the ending, also when the work throws.
template <class Work, class End>
void RunThen(Work work, End end) {
  try {
    work();
  } catch (...) {
    end();
    throw;
  }
  end();
}

// One update, between the adapter's BeginGroupAPI and EndGroupAPI.
class GridBuilder {
 public:
  GridBuilder(TParagraph& grid, TQXGridUpdateModes mode, TQXDataSetAbstractAdapter& adapter, TObject* api)
      : grid_(grid),
        mode_(mode),
        adapter_(adapter),
        api_(api),
        rowHeight_(grid.AGetDef(attr::ROWDefaultHeight, kDefaultRowHeight)) {}

  void BuildTable(const std::u16string& name) {
    const auto build = [&] {
      if (!mode_.Has(qxSimplyAppendRows)) grid_.SetChildPar(nullptr);
      after_ = grid_.LastChild();
      BuildLevel(name, grid_.TemplatePar(), 0);
    };
    adapter_.Options().Has(qxadRequireMasterGroup) ? InGroup(name, {}, build) : build();
  }

  void RefillRow(TParagraph& row) {
    row.SetChildPar(nullptr);
    adapter_.GotoRow(api_, row.Name());
    adapter_.SetRowNr(api_, 1);
    adapter_.PrepareRow(api_, 1);
    row.Exclude(paprGridDataRowNeedData);
    if (MakesCells()) GiveCells(row, *row.SourceTemplate(), true);
    row.MarkStale();
    TellRowOutsideGroups(row);
  }

 private:
  using Group = TQXGridUpdateClientRows;
  // The walk over the records of one level.
  struct Walk {
    std::u16string name;
    LevelTemplates templates;
    int level;
    bool byNumber = false;
    int count = 0;
    int nr = 1;
    std::u16string masterID = {};
    Group* group = nullptr;  // of the present record's master, in the second pass
  };

  bool MakesCells() const { return mode_.HasAny({qxInitDataCells, qxLoadDataCells}); }
  bool TwoPasses() const { return mode_.Has(qxTwoPassCompleteScan); }

  template <class Work>
  void InGroup(std::u16string_view name, std::u16string_view masterID, Work work) {
    TObject* group = adapter_.EnterGroup(api_, name, masterID);
    RunThen(work, [&] { adapter_.ExitGroup(api_, group); });
  }

  // Returns the marker of a following group that belongs to an outer level.
  TParagraph* BuildGroup(const TParagraph& marker, int level, std::u16string_view masterID) {
    TParagraph* pending = nullptr;
    InGroup(marker.Name(), masterID, [&] { pending = BuildLevel(marker.Name(), marker.NextPar(), level); });
    return pending;
  }

  TParagraph* BuildLevel(const std::u16string& name, TParagraph* firstTemplate, int level) {
    Walk walk{name, ClassifyTemplates(firstTemplate, mode_.Has(qxSimplyAppendRows)), level};
    if (walk.templates.data.empty() || level > kMaxNesting) return nullptr;
    if (MakesCells()) LearnFieldIndexes(walk.templates.data);
    const bool sequential = mode_.Has(qxAllowSequentialGroups);
    TParagraph* const marker = walk.templates.marker;
    const bool nested = marker && (!sequential || level < marker->AGetDef(attr::GROUPLEVEL, level + 1));
    TParagraph* following = nested ? nullptr : marker;

    for (bool more = FirstRecord(walk); more;) {
      const bool wanted = BuildRecord(walk);
      if (wanted && nested && !walk.group) {
        if (level == 0 && TwoPasses())
          groups_.try_emplace(adapter_.GetRowID(api_), after_);
        else
          following = BuildGroup(*marker, level + 1, adapter_.GetRowNameAndKey(api_));
      }
      const int nr = walk.nr;
      more = NextRecord(walk);
      const bool footersDue =
          walk.group ? !walk.group->footer : !more || (level == 0 && mode_.Has(qxRepeatMasterFooter));
      if (wanted && footersDue) AddFooters(walk, nr);
    }

    if (level == 0 && !groups_.empty()) BuildDetails(*marker);
    if (!following || following->AGetDef(attr::GROUPLEVEL, level) < level) return following;
    return BuildGroup(*following, level, adapter_.GetRowNameAndKey(api_));
  }

  void BuildDetails(const TParagraph& marker) {
    BuildGroup(marker, 1, {});
    if (grid_.Document() && grid_.Document()->OnGridUpdateProcessRow) {
      InGroup(marker.Name(), {}, [&] {
        for (auto& [id, group] : groups_)
          if (group.last) Tell(qxstGroupFinalize, marker.Name(), id, group);
      });
    }
    groups_.clear();
    after_ = grid_.LastChild();
  }

  int FieldIndexOf(const TParagraph& cell) {
    return cell.Name().empty() ? -1 : adapter_.GetColFieldindex(api_, cell.Name());
  }

  void LearnFieldIndexes(const std::vector<TParagraph*>& rows) {
    for (const TParagraph* row : rows) {
      for (TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar())
        if (!cell->Name().empty() || !cell->Has(paprIsCellLabel))
          cell->SetSourceTemplateIndex(FieldIndexOf(*cell));
    }
  }

  // ---- Records

  bool FirstRecord(Walk& walk) {
    walk.byNumber = !walk.templates.marker && adapter_.NaviMode() != qxadFirstNext;
    const bool any =
        walk.byNumber ? (walk.count = adapter_.GetRowCount(api_)) > 0 : adapter_.GetFirstRow(api_);
    adapter_.SetRowNr(api_, 1);
    adapter_.PrepareRow(api_, 1);
    return any;
  }

  bool NextRecord(Walk& walk) {
    std::u16string error;
    if (!walk.byNumber && !adapter_.GetNextRow(api_, error)) {
      if (!error.empty() && after_) AddErrorRow(error);
      return false;
    }
    const bool accepted = adapter_.SetRowNr(api_, ++walk.nr);
    if (walk.byNumber && (!accepted || walk.nr > walk.count)) return false;
    adapter_.PrepareRow(api_, walk.nr);
    return true;
  }

  // False for a detail record without a master.
  bool BuildRecord(Walk& walk) {
    if (walk.byNumber && mode_.HasAny({qxTwoPassCompleteScan, qxLoadDataCells}))
      adapter_.GetRow(api_, walk.nr);
    if (walk.level == 1 && TwoPasses()) {
      walk.masterID = adapter_.GetMasterID(api_);
      const auto found = groups_.find(walk.masterID);
      if (found == groups_.end() || !found->second.current) return false;
      walk.group = &found->second;
      after_ = walk.group->current;
      if (!walk.group->last) Tell(qxstGroupStart, walk.name, walk.masterID, *walk.group);
    }
    Group* group = walk.group;
    if (group ? !group->hasHeader : walk.nr == 1 || (walk.level == 0 && mode_.Has(qxRepeatMasterHeader)))
      AddHeaders(walk);
    if (group) Tell(qxstDataStart, walk.name, walk.masterID, *group);
    for (TParagraph* templateRow : walk.templates.data) {
      TParagraph& row = AddDataRow(walk, *templateRow);
      if (!group) {
        TellRowOutsideGroups(row);
        continue;
      }
      group->current = &row;
      if (!group->footer) group->last = &row;
      Tell(qxstDataSingleRow, walk.name, walk.masterID, *group);
    }
    return true;
  }

  // ---- Rows

  void Link(ParagraphPtr row) {
    after_ = after_ ? after_->SetNextPar(std::move(row)) : grid_.AppendChild(std::move(row));
  }

  void LabelRow(TParagraph& row, TParagraph& templateRow, int level, int nr) {
    if (!row.AHasAttrib(attr::BoxMaxHeight)) row.ASet(attr::BoxMaxHeight, rowHeight_);
    row.SetName(adapter_.GetRowNameAndKey(api_));
    row.ASet(attr::GROUPLEVEL, level);
    row.SetSourceTemplateIndex(nr);
    row.SetSourceTemplate(&templateRow);
  }

  // A header or footer that stands between the data is not repeated on every page.
  void AddFrameRow(const Walk& walk, TParagraph& templateRow, int nr, TParOneProp kind) {
    const bool header = kind == paprIsHeader;
    ParagraphPtr row = templateRow.CreateCopyList(true, kTemplateCopy);
    LabelRow(*row, templateRow, walk.level, nr);
    adapter_.InitGroupRow(api_, row.get(), header, !header);
    if (walk.level > 0 || mode_.Has(header ? qxRepeatMasterHeader : qxRepeatMasterFooter)) row->Exclude(kind);
    Link(std::move(row));
    ForCellsAndTemplates(*after_, templateRow, [&](TParagraph& cell, TParagraph& model) {
      cell.SetSourceTemplate(&model);
      if (!header) cell.SetSourceTemplateIndex(FieldIndexOf(cell));
      adapter_.InitializeFieldCell(api_, cell.SourceTemplateIndex(), {header ? qxstIsHeader : qxstIsFooter},
                                   &cell, &model);
    });
  }

  void AddHeaders(const Walk& walk) {
    for (TParagraph* templateRow : walk.templates.headers) {
      AddFrameRow(walk, *templateRow, walk.nr, paprIsHeader);
      if (!walk.group) continue;
      walk.group->hasHeader = true;
      walk.group->current = after_;
    }
  }

  void AddFooters(const Walk& walk, int nr) {
    for (TParagraph* templateRow : walk.templates.footers) {
      AddFrameRow(walk, *templateRow, nr, paprIsFooter);
      if (!walk.group) continue;
      if (!walk.group->footer) walk.group->footer = after_;
      walk.group->last = after_;
    }
  }

  TParagraph& AddDataRow(const Walk& walk, TParagraph& templateRow) {
    ParagraphPtr row = NewParagraphFor(grid_, qxIsTableRow);
    row->Assign(&templateRow);
    row->SetProp(templateRow.Prop());
    row->MarkStale();
    rowHeight_ = templateRow.AGetDef(attr::BoxMaxHeight, rowHeight_);
    if (!MakesCells()) row->ASet(attr::BoxMinHeight, rowHeight_);
    row->SetId(walk.nr + 1);
    LabelRow(*row, templateRow, walk.level, walk.nr);
    adapter_.InitGroupRow(api_, row.get(), false, false);
    // The painter asks for the cells of such a row when it first shows it.
    row->Put(paprGridDataRowNeedData, !MakesCells());
    if (!MakesCells()) row->Include(paprGridDataRow);
    Link(std::move(row));
    if (MakesCells()) GiveCells(*after_, templateRow, false);
    return *after_;
  }

  void AddErrorRow(std::u16string_view text) {
    Link(NewParagraphFor(grid_, qxIsTableRow));
    TParagraph& cell = *after_->AppendNewCell(true);
    cell.SetColorProperty(attr::BGColor, kErrorColour).SetColorProperty(attr::FGColor, kErrorColour);
    cell.SetProperty(attr::ShadingValue, kErrorShading).SetText(text);
  }

  // ---- Cells

  void GiveCells(TParagraph& row, const TParagraph& templateRow, bool alone) {
    if (!templateRow.HasChildren()) return;
    row.AppendChild(templateRow.ChildPar()->CreateCopyList(!mode_.Has(qxDontAppendToTemplateText), nullptr,
                                                           kTemplateCopy));
    if (!mode_.Has(qxLoadDataCells)) return;
    ForCellsAndTemplates(row, templateRow, [&](TParagraph& cell, TParagraph& model) {
      if (!mode_.Has(qxSimplyAppendRows)) cell.SetSourceTemplate(&model);
      if (!(cell.AGetDef(attr::CELLFlags, 0) & kIndentCell)) FillCell(cell, model, alone);
      cell.SetSourceTemplate(mode_.Has(qxDisconnectTemplateCell) ? nullptr : &model);
    });
  }

  void FillCell(TParagraph& cell, TParagraph& model, bool alone) {
    if (cell.Prop().HasAny({paprColMerge, paprRowMerge})) return cell.ClearText();
    if (alone) cell.SetSourceTemplateIndex(FieldIndexOf(cell));
    const int field = cell.SourceTemplateIndex();
    const bool adapterFills = mode_.Has(qxSimplyAppendRows) && !alone;
    const bool freeText = field < 0 && !adapterFills && (!alone || cell.Name().empty());
    const TQXAdapterCellStates state =
        freeText ? TQXAdapterCellStates{qxstDataFreeText} : TQXAdapterCellStates{};
    if (adapter_.InitializeFieldCell(api_, field, state, &cell, &model) || freeText || adapterFills) return;

    const bool label = cell.Has(paprIsCellLabel);
    const std::u16string text = field < 0 ? QXGridErrorText()
                                : label   ? adapter_.GetColFieldTitle(api_, field, {qxstIsLabel})
                                          : adapter_.GetColFieldString(api_, field, {});
    if (cell.CharCount() > 0 && !label && !mode_.Has(qxDontAppendToTemplateText))
      cell.AppendRun(text, 0);
    else
      cell.SetText(text);
  }

  // ---- The host's event

  void Tell(TQXGridUpdateProcessRowState state, std::u16string_view dataSet, std::u16string_view master,
            Group& client) {
    TQXRTFDataCollectionBase* document = grid_.Document();
    if (document && document->OnGridUpdateProcessRow)
      document->OnGridUpdateProcessRow(*document, state, mode_, &grid_, dataSet, master, &client);
  }

  void TellRowOutsideGroups(TParagraph& row) {
    const std::u16string name = row.Name();
    const auto parts = SplitNameValue(name);
    client_.current = &row;
    Tell(qxstDataSingleRow, parts.name, parts.value, client_);
  }

  TParagraph& grid_;
  const TQXGridUpdateModes mode_;
  TQXDataSetAbstractAdapter& adapter_;
  TObject* const api_;
  int rowHeight_;
  TParagraph* after_ = nullptr;  // the next row goes behind it
  Group client_;
  std::map<std::u16string, Group> groups_;  // by the master's ID
};

}  // namespace

std::u16string QXGridErrorText() {
  const std::scoped_lock lock(GridErrorSetting().lock);
  return GridErrorSetting().text;
}

void SetQXGridErrorText(std::u16string_view text) {
  const std::scoped_lock lock(GridErrorSetting().lock);
  GridErrorSetting().text = text;
}

void TParagraph::GridUpdate(TQXGridUpdateModes mode, TQXDataSetAbstractAdapter* adapter) {
  const bool oneRow = IsRow(this);
  if (oneRow && !HasSourceTemplate()) return;
  if (!oneRow && (type_ != qxIsTable || !Has(paprGridTable)))
    throw Error("Paragraph is not a dynamic table!");
  if (oneRow) mode.Remove(qxTwoPassCompleteScan);
  const std::u16string name = NameFirstPart();
  TQXRTFDataCollectionBase* document = Document();
  if (!adapter && document && document->OnGridUpdateGetDataAdapter) {
    if (oneRow)
      document->OnGridUpdateGetDataAdapter(*document, name, adapter, ParentTable(), parent_, this,
                                           SourceTemplate(), mode);
    else
      document->OnGridUpdateGetDataAdapter(*document, name, adapter, this, nullptr, nullptr, nullptr, mode);
  }
  if (!adapter) throw Error(oneRow ? "QXDataSetAdapter is required!" : "Need data adapter!");
  if (!oneRow && !TemplatePar()) throw Error("No template defined in this table!");

  const UndoPause pause(*this);
  TObject* api = adapter->BeginGroupAPI();
  GridBuilder builder(*this, mode, *adapter, api);
  RunThen([&] { oneRow ? builder.RefillRow(*this) : builder.BuildTable(name); },
          [&] { adapter->EndGroupAPI(api); });
  MarkStale();
}

}  // namespace vexa
