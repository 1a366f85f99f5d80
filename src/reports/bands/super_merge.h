// The band report engine: it prints a template, which is an ordinary document, into another document.
//
//   group                 its children are printed once for each run
//     header band         a band is a marker; its content is the paragraphs up to the next marker or group
//       ...
//     data band
//       ...
//     footer band
//       ...
//
// Header and footer bands outside any group become the page headers and footers of the result.
//
//   TQXSuperMerge report;
//   report.SetSourceDest(&pattern, &result);
//   report.BeforeProcessGroup = [&](TQXBand&, GroupRun& run) { run.isLastRun = run.count == rows.size(); };
//   report.OnMailMergeGetText = [&](auto name, auto& contents) { contents.SetWideStringValue(...); };
//   report.Execute(true);
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <unordered_set>
#include <vector>

#include "platform/runtime/component.h"
#include "reports/bands/band_manager.h"
#include "reports/bands/export_stack.h"
#include "reports/bands/field_repository.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/engine/base/engine_document.h"
#include "wordproc/engine/merge/text_merge.h"

namespace vexa {

class TQXCustomEvalEngine;

enum TQXMrgGroupCreate : uint8_t { qxatPosition, qxatOutside, qxatInsideStart, qxatInsideEnd };

// The engine makes no use of these modes, and keeps them for the host.
enum TQXSuperMergeMode : uint8_t {
  qxIgnorePageHeightMode,
  qxUseManualPageBreakMode,
  qxUseAutomaticPageBreakMode,
  qxTwoPassCalcFieldMode,
  qxTwoPassStoredFieldMode,
};

enum TQXSuperMergeOption : uint8_t {
  qxDeleteFieldsInDestination,  // only their values stay
  qxDontCreateBookmarks,
  qxDontSnapColWidths,
  qxFixAllColumnWidth,
  qxSplitTablesWithDifferentWidths,
  qxCreateIndividualTables,  // else rows join the table that the result ends with
  qxAllowSectionStartInHeaderFooterBands,
  qxAllUndoOperationAsStream,
  qxProcessGroupHeadersInAutoOrder,  // a group's headers come before a group inside it too
  qxProcessAllBandsInNaturalOrder,   // headers and footers are printed where they stand
  qxIgnoreFormulas,
};
using TQXSuperMergeOptions = Set<TQXSuperMergeOption, uint16_t>;

enum TQXSuperMergeAutoEvalFlag : uint8_t {
  qxeInitCode,
  qxeAllFields,  // the name of a field is a formula
  qxeFieldsWith_AT_Sign,
  qxeFieldsWith_PLUS_Sign,
  qxeBandCode,
  qxeUseBandStartAsCondition,  // a group runs, and a header or footer is printed, while its start code is
                               // true
};
using TQXSuperMergeAutoEval = Set<TQXSuperMergeAutoEvalFlag, uint8_t>;

enum TQXAddReportGroupFlag : uint8_t {
  qxCreateBorders,
  qxCreateDataRow,
  qxCreateSmallHeaderRow,  // one row, without captions
  qxCreateHeaderRow,
  qxCreateSmallFooterRow,
  qxCreateFooterRow,
  qxCreateBottomBorder,
};
using TQXAddReportGroupMode = Set<TQXAddReportGroupFlag, uint8_t>;

enum TQXExportParagraphMode : uint8_t { qxLoopAllParagraphsAndGroups, qxDontEvalMergefields };
using TQXExportParagraphModes = Set<TQXExportParagraphMode, uint8_t>;

enum TQXRepExportTextMode : uint8_t { qxNewParBefore, qxNewParAfter, qxMarkAsErrorText };
using TQXRepExportTextModes = Set<TQXRepExportTextMode, uint8_t>;

constexpr std::u16string_view kFailedFormulaText = u"<ERR>";

// A run of a group that is about to begin.
struct GroupRun {
  int count;  // from 1
  std::unique_ptr<TObject>& customData;
  bool processGroup = true;  // false ends the group without this run
  bool isLastRun = true;
};

// A band that is about to be printed.
struct BandStart {
  bool inFlow;  // at its place in the template, and not as a header or footer of a group
  int count;    // the run of its group; 0 unless in flow
  TParagraphProperty& parProps;
  bool abort = false;  // leaves it out
};

// The editor that shows a template, as far as a report needs it.
class ReportEditor {
 public:
  virtual TQXRTFDataCollectionBase* TemplateDocument() = 0;
  virtual void Changing() = 0;
  virtual void ChangeApplied() = 0;
  virtual void ReformatAll() = 0;
  virtual void LoadFromFile(std::u16string_view fileName) = 0;

 protected:
  ~ReportEditor() = default;
};

// Rows count 1, 2 ... in the data, -1, -3 ... in the header and -2, -4 ... in the footer; columns from 1.
using TQXTableAddCellEvent = std::function<void(int rowNr, int colNr, TParagraph& cell)>;

struct ReportGroupPlan {
  std::u16string alias = {};
  TQXAddReportGroupMode mode = {};
  std::optional<std::vector<std::u16string>> fields = {};  // "name" or "name=caption"; else those of Fields
  TQXTableAddCellEvent callBack = {};
  int rowCount = 1;  // over which the fields are spread
};

class TQXSuperMerge : public TComponent, public TQXAbstractSuperMerge {
 public:
  using Document = TQXRTFDataCollectionBase;

  // ---- Links and lookups (super_merge.cpp) ----

  explicit TQXSuperMerge(TComponent* owner = nullptr);
  ~TQXSuperMerge() override;

  // A derived engine may keep its documents elsewhere, so all code asks these two.
  Document* GetSource() const override { return source_; }
  Document* GetDestination() const override { return destination_; }
  // Both throw for a document that is no TQXRTFDataCollection. The destination must outlive its use.
  void SetSource(Document* source) override;
  void SetDestination(Document* destination) override;
  void SetSourceDest(Document* source, Document* destination);
  void DetachSource() override { source_ = nullptr; }
  void InternalEnterBand(TParagraph* par) override;
  void InternalLeaveBand(TParagraph* par) override;
  virtual ReportEditor* GetEditor() { return editor; }
  virtual void ShowTemplate(bool /*yes*/) {}
  void Invalidate();

  TQXRTFProps* RTFProps() const { return props_.get(); }  // for documents that are to share their styles
  TQXBandManager& Bands() { return bands_; }
  TQXReporterFieldsCollection& Fields() { return fields_; }
  TQXCustomEvalEngine* EvalEngine() const { return evaluator_; }
  void SetEvalEngine(TQXCustomEvalEngine* evaluator);
  // Variables of the template.
  std::u16string InitCode() const;
  void SetInitCode(std::u16string_view code);
  std::u16string DataBases() const;
  void SetDataBases(std::u16string_view names);

  static TQXBand* GetBandForPar(TParagraph* par) { return GetBandObj(par); }
  static std::u16string GetPathStr(TParagraph* par);  // "Customers#Orders"
  bool InsideGroup(std::u16string_view alias) const;  // of the cursor
  TParagraph* FindGroup(std::u16string_view alias) const;
  TParagraph* FindGroupFromPath(std::u16string_view path) const;
  // Among the children of a group, the siblings from another paragraph on, or those at the top of the body.
  TParagraph* FindBand(TQXMrgStyle style, TQXMergeShowOptions pages, TParagraph* start = nullptr) const;

  void PaintBand(EngineLink* engine, TCanvas& canvas, TParagraph* par, TQXRect& rect,
                 TQXPaintBandMode bandMode, TQXPaintModes paintModes);

  TQXSuperMergeMode mode = qxIgnorePageHeightMode;
  TQXSuperMergeOptions options{qxAllUndoOperationAsStream};
  TQXSuperMergeAutoEval useEvalEngine;
  int columnWidthSnapValue = 15;  // twips by which the edges of two rows may differ and are aligned
  // The section of the result for a report that begins with pages of its own behind another one; else 0. The
  // report's page headers and footers go there.
  int sectionOfPages = 0;
  bool takesMarginTexts = false;  // the sections of the template keep headers and footers of their own
  bool suppressAutomaticHeaderFooter = false;  // none between runs; pages still repeat their rows
  ReportEditor* editor = nullptr;

  // ---- Running (report_run.cpp, expansion.cpp, band_printer.cpp, margin_texts.cpp) ----

  // With initPage the result starts as the template's pages without a body; else it is appended to. False
  // when the run was aborted.
  virtual bool Execute(bool initPage);
  virtual void PrepareLayout();  // makes the result keep each row on one page
  bool Running() const { return running_; }
  // Prints the paragraph where the stack stands; with qxLoopAllParagraphsAndGroups also all that follow it.
  void ExportParagraph(TParagraph* start, TQXExportParagraphModes modes = {});
  void ExportChildPars(TParagraph* parent);
  // The headers and footers that a section of the template has, with their fields filled. Those of the first
  // pages are filled when the first record begins, if each record has pages of its own.
  void CopyMarginTexts(int fromSection, int toSection, TQXPagePropertyKinds kinds = {qxIsHeader, qxIsFooter});
  bool BeginsWithRecordsWithPages() const;  // the template
  TParagraph* ExportText(std::u16string_view text, TQXRepExportTextModes modes = {}, uint32_t charAttr = 0);
  virtual void SnapTableColumns(TParagraph& row);

  TQXTextCombineStack* Stack() const { return stack_.empty() ? nullptr : stack_.back().get(); }
  TQXTextCombineStack& Push(bool cleanNewGroup);
  TQXTextCombineStack* Pop();  // returns the new top; throws for an entry of the run itself
  void PageBreakAtGroupEnd();
  void PagebreakAfterThisGroup();

  // ---- Fields, formulas and events (fields_conditions.cpp) ----

  virtual TQXMMInsertTextContentsClass GetContentsClass();
  // Asks the formula that the name is, the variables of the open groups, and then the events.
  virtual void DoMailMergeGetText(std::u16string_view name, TQXMMInsertTextContents& contents);
  virtual std::u16string ReadVariable(std::u16string_view name);  // "[name]" when nobody knows it
  // Finds a variable of the group, or of a group around it.
  const TQXBandVar* FindVariable(const TQXBand* group, std::u16string_view name);
  // The result also becomes the value of the contents. A formula that fails sets error and gives the default.
  virtual bool EvaluateCondition(TQXMMInsertTextContents* contents, std::u16string_view code,
                                 bool defaultValue, bool& error);
  virtual bool CheckBandConditions(TQXBand& band, int count);
  virtual void DoPrepareBand(TQXBand& band, BandStart& start);
  virtual void DoPostProcessBandData(TQXBand& band, PrintedRange range);
  virtual void DoBeforeProcessGroup(TQXBand& band, GroupRun& run);
  virtual void DoAfterProcessGroupData(TQXBand& band, std::unique_ptr<TObject>& customData, bool& abort);
  virtual void DoAfterProcessGroup(TQXBand& band, std::unique_ptr<TObject>& customData, bool& abort);
  // The formulas of a host and of its report templates may do all. Those of other texts only read, and where
  // that is not enough the field keeps its saved result.
  virtual void DoCALCObjectPaintEvent(TQXExTextObjectPaintCalcEventParams& params);
  // Called when the text of one of the documents is deleted: what its formulas have stored goes with it.
  // While a report clears its result, the values stay.
  void ForgetStoredValues();

  // What formulas may change: the attributes of the field that is being filled, and of printed paragraphs.
  TQXStoredCharAttrInterface* MergeAttr() const { return mergeAttr_; }
  TQXTextStyle* MergePar() const { return mergePar_; }

  TQXMailMergeGetTextEvent InternalOnMailMergeGetText, OnMailMergeGetText;
  std::function<void(TQXBand&, GroupRun&)> BeforeProcessGroup;
  // After each run, in this order and before its footers. Abort ends the group, and starts as isLastRun.
  std::function<void(TQXBand&, std::unique_ptr<TObject>&customData, bool&abort)> AfterProcessGroupData,
      AfterProcessGroup;
  std::function<void(TQXBand&, std::unique_ptr<TObject>& customData)> OnFinalizeGroup;
  std::function<void(TQXBand&, BandStart&)> OnPrepareHeader, OnPrepareText, OnPrepareFooter;
  std::function<void(TQXBand&, PrintedRange)> OnPostProcessBandData;  // of bands and of whole groups
  std::function<void(TQXBand*, TQXTextCombineStack&, TParagraph& source, TParagraph& copy)>
      AfterCopyParagraph;
  std::function<void()> InternOnBandChange, OnEnterBand, OnLeaveBand;  // the cursor, in the template
  // IsEscapeDown is asked after each formula, and lets a user break off the report. Without OnUserBreak, that
  // throws an Error.
  std::function<bool()> IsEscapeDown;
  std::function<void()> OnUserBreak;

  // ---- Editing the template at its cursor (template_editing.cpp, template_conversion.cpp) ----

  // Returns the marker, or with plusParagraph the paragraph for its content. A group takes the selection.
  TParagraph* AddBand(TQXMrgStyle style, bool plusParagraph, TThreeState insideGroup = tsIgnore);
  bool AddGroupTest(TQXMrgGroupCreate where) const;
  TParagraph* AddGroup(TQXMrgGroupCreate where);  // an empty one; nullptr when the test fails
  TParagraph* AddReportGroup(const ReportGroupPlan& plan);
  TParagraph* InsertParAtrEndOfGroup();
  bool DeleteActive();  // the band, or the group without its children
  TParagraph* ConvertLetterIntoTemplate();
  TParagraph* ConvertTableIntoGroup(TParagraph* table);
  static void AddMissingHeaderFooter(Document& document);
  // A mail merge over the template itself; returns the number of fields.
  int PrepocessFields(std::u16string_view fieldName, bool withUndo, TQXMailMergeGetTextEvent mergeEvent = {},
                      TQXMailMergeUseFieldCallback checkField = {});

 protected:
  void ComponentRemoved(TComponent* component) override;
  void CheckTemplate() const;  // throws when a handler has deleted what the run stands on
  // Logs a field that nobody gave a value, once for each name: the host may have forgotten it.
  void TellUnanswered(const TQXMMInsertTextContents& contents);

 private:
  friend class BandExpansion;
  friend class BandPrinter;
  class RunScope;
  class TemplateFormulas;

  // One step of undo that holds the whole text, and records nothing else.
  class TemplateChange {
   public:
    TemplateChange(const TQXSuperMerge& engine, Document& document);
    ~TemplateChange();
    TemplateChange(const TemplateChange&) = delete;
    TemplateChange& operator=(const TemplateChange&) = delete;

   private:
    Document& document_;
  };

  void CopyMarginText(const TQXRTFDataBlock& text, int toSection);
  void CopyPageBands(int toSection, TQXPagePropertyKinds kinds);
  void FillMarginTexts();
  bool MarginTextsHaveFields() const;
  // Whether each run of the group begins on a new page, whose header can name it.
  bool RunsHavePages(const TQXBand& group) const { return RunsHavePages(group, marginTextsHaveFields_); }
  bool HoldsRecordsWithPages(TParagraph& group) const;
  bool BeginsPages(TParagraph& group) const;  // by itself, or with the groups inside
  static bool RunsHavePages(const TQXBand& group, bool marginTextsHaveFields) {
    return group.RunsAreSections() || (marginTextsHaveFields && group.options.Has(qxpNewPageAfter));
  }
  void AnswerCalculatedFieldsOf(Document& document);
  void PrepareResultPages();
  void DeleteEmptyEnd(const TParagraph* first);  // up to the paragraph that stays
  void ClearStack();
  bool Aborted();  // through the stack, or through the contents of a field
  // Nothing when the code is not run. One that fails is suspended for this run of the report.
  std::optional<bool> RunBandCode(BandCode& code);
  void RunVariables(TQXBand& group, int count);
  void ApplyFormula(TQXBandVar& variable, std::u16string formula);
  void FillCalculatedField(std::u16string_view name, TQXMMInsertTextContents& contents);
  std::unique_ptr<TQXMMInsertTextContents> NewContents(Document& document);
  Document& SourceForEditing() const;
  TParagraph* ActiveParagraph() const;
  TParagraph* ShowEdited(TParagraph* par);

  std::unique_ptr<TQXRTFProps> props_;
  TQXRTFDataCollection* source_ = nullptr;
  TQXRTFDataCollection* destination_ = nullptr;
  TQXCustomEvalEngine* evaluator_ = nullptr;
  TQXBandManager bands_{this};
  TQXReporterFieldsCollection fields_{this};
  std::u16string initCode_, dataBases_;
  std::shared_ptr<TQXSuperMerge*> self_;  // documents that outlive the engine hold it weakly

  std::optional<std::u16string> ResultOfField(const TQXTextObj& field, TParagraph* par);

  // The state of the run.
  std::vector<std::unique_ptr<TQXTextCombineStack>> stack_;
  int runNumber_ = 0;
  bool makesRoom_ = false;  // the report is clearing its result
  bool running_ = false;
  bool templateChanged_ = false;
  bool aborted_ = false;
  bool needANewTable_ = false;
  int currentSectionID_ = 0;              // the one most recently started in the result
  TParagraph* lastOfTemplate_ = nullptr;  // where the template ends, if it is its own result
  std::unordered_set<int> begunBlocks_;
  std::unordered_set<const TParagraph*> ownTables_;  // that the report has begun itself
  int groupRuns_ = 0;
  std::vector<int> marginTextsToFill_;
  bool marginTextsHaveFields_ = false;
  // A number that no section has. If each record has its own page headers and footers, the bands outside of
  // groups print theirs there, and the sections of the records copy them.
  static constexpr int kSectionOfPageBands = -1;
  bool pageBandsWait_ = false;
  std::unordered_set<std::u16string> suspendedFields_, unansweredFields_;
  TQXStoredCharAttrInterface* mergeAttr_ = nullptr;
  TQXTextStyle* mergePar_ = nullptr;
};

}  // namespace vexa
