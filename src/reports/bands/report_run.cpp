// A run of a report from its beginning to its end, and the stack that it works on.
#include "platform/runtime/restored.h"
#include "platform/runtime/scope_exit.h"
#include "reports/bands/expansion.h"
#include "reports/bands/super_merge.h"
#include "wordproc/core/document/block_kinds.h"
#include "wordproc/core/document/joining.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/paragraph/ground.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/text_paragraph.h"
#include "wordproc/core/properties/section_props.h"
#include "wordproc/engine/measure/field_texts.h"

namespace vexa {
namespace {

// Tabs and blanks can make a line to sign on, and a shaded paragraph is a bar.
bool ShowsNothing(const TParagraph& par) {
  // Children, borders and a ground colour show by themselves, whatever the text is, so only a bare
  // text paragraph goes on to the character test.
  if (!IsTextParagraph(par) || par.HasChildren() || BorderFlagsOf(par) != 0 || GroundOf(par) != kNoColour)
    return false;
  // One character without an object, even a blank, keeps the paragraph. Only merge field objects
  // are passed over, so a line of fields that all came out empty counts as showing nothing.
  for (int pos = 0; pos < par.CharCount(); ++pos)
    if (const TQXTextObj* object = par.GetObjectRef(pos); !object || object->ObjType() != qxobjMergeField)
      return false;
  return true;
}

// A document has its lines as high as the program that wrote it, and its lists begin with their first number.
// So it is with what is printed from it, and the lists begin anew behind another text, too.
class LooksOfTemplate {
 public:
  // Before anything is printed.
  LooksOfTemplate(TQXRTFDataCollectionBase& source, TQXRTFDataCollectionBase& result)
      : source_(source), result_(result) {
    // Only an empty result takes over these settings. One with text keeps its own, and its last
    // paragraph is remembered so that Settle can find where the printed part begins.
    if (result.Body()->Empty()) {
      result.state.Lines() = source.state;
      result.state.paper = source.state.paper;
      result.state.language = source.state.language;
    } else {
      before_ = result.Body()->LastPar();
    }
  }

  void Settle() const {
    // The remembered paragraph may have been deleted during the run, so it is verified before it
    // is followed.
    TParagraph* first = result_.VerifyPar(before_) ? before_->NextPar() : nullptr;
    if (!first || &source_ == &result_) return;
    StartListsAnew(result_, *first, ListsToStart::All);
  }

 private:
  TQXRTFDataCollectionBase &source_, &result_;
  TParagraph* before_ = nullptr;
};

}  // namespace

// While it lives, the result records nothing and tells nobody, and the stack lets go of paragraphs that die.
class TQXSuperMerge::RunScope {
 public:
  RunScope(TQXSuperMerge& engine, Document& source, Document& result)
      : engine_(engine),
        result_(result),
        sourceWatcher_(source.OnParagraphDies),
        resultWatcher_(result.OnParagraphDies) {
    // What a former run left in the engine is reset from here on. A second scope inside a running
    // report would wipe out the state of the outer one, so ExportParagraph opens one only when
    // nothing runs.
    ++engine.runNumber_;
    engine.running_ = true;
    engine.aborted_ = engine.templateChanged_ = false;
    engine.currentSectionID_ = 0;
    engine.suspendedFields_.clear();
    engine.unansweredFields_.clear();
    engine.begunBlocks_.clear();
    engine.ownTables_.clear();
    engine.groupRuns_ = 0;
    engine.needANewTable_ = false;
    engine.marginTextsHaveFields_ = engine.MarginTextsHaveFields();
    engine.pageBandsWait_ = engine.BeginsWithRecordsWithPages();
    engine.lastOfTemplate_ = &source == &result ? source.Body()->LastPar() : nullptr;
    Watch(source);
    // A document in both roles is watched once; a second Watch would chain the handler onto itself
    // and handle each death twice.
    if (&source != &result) Watch(result);
    result.state.reportDestination = true;
    result.state.reportRTFDataList.clear();
    result.RTFEngineParams.abortMerge = false;
    result.BeginUpdateData();
    result.UndoDisable();
  }
  RunScope(const RunScope&) = delete;
  RunScope& operator=(const RunScope&) = delete;

  // Destructors are noexcept unless told otherwise, and an exception from the closing steps would
  // then end the program. The stack is emptied while the handlers of Watch are still in place; the
  // members put the former ones back afterwards.
  ~RunScope() noexcept(false) {
    engine_.ClearStack();
    engine_.running_ = engine_.templateChanged_ = false;
    engine_.marginTextsToFill_.clear();
    // Backwards, so that a deletion does not shift the blocks still to be looked at.
    for (int index = result_.Count(); index-- > 0;)
      if (result_.Items(index)->UsedForSectionID() == kSectionOfPageBands)
        result_.DeleteRTFData(result_.Items(index));
    result_.state.reportDestination = false;
    result_.UndoEnable();
    end_.Do([&] { result_.EndUpdateData(); });
  }

 private:
  void Watch(Document& document) {
    // The former handler is captured by value and called last, so whoever listened before still
    // hears of each death.
    document.OnParagraphDies = [&engine = engine_, other = document.OnParagraphDies](TParagraph* par) {
      if (par == engine.lastOfTemplate_) engine.templateChanged_ = true;
      // A new paragraph could get the address of a dead one and then pass for a table of the
      // report.
      engine.ownTables_.erase(par);
      // The operator |= has no short circuit, so each entry forgets the paragraph even after one
      // has reported a change.
      for (const auto& entry : engine.stack_) engine.templateChanged_ |= entry->Forget(par);
      if (other) other(par);
    };
  }

  TQXSuperMerge& engine_;
  Document& result_;
  const Restored<std::function<void(TParagraph*)>> sourceWatcher_, resultWatcher_;
  BlockEnd end_;
};

// While it lives, the calculated fields of the template, and so their copies in the result, are the host's.
class TQXSuperMerge::TemplateFormulas {
 public:
  TemplateFormulas(Document& source, const Document& result) : source_(source), copied_(&source != &result) {
    Mark(true);
  }
  ~TemplateFormulas() {
    if (copied_) Mark(false);
  }
  TemplateFormulas(const TemplateFormulas&) = delete;
  TemplateFormulas& operator=(const TemplateFormulas&) = delete;

 private:
  // Marking notes the running numbers of the fields it changes, and unmarking touches only those.
  // A field that was the host's before is skipped in the first pass, is not in the set, and so
  // stays the host's.
  void Mark(bool fromHost) {
    source_.LoopAllObj([&](TQXRTFDataBlock*, TParagraph*, TQXTextObj* object) {
      if (object->ObjType() != qxobjTextObject || !IsCalculated(*object) || object->IsFromHost() == fromHost)
        return;
      if (fromHost) marked_.insert(object->RunningNr());
      if (marked_.contains(object->RunningNr())) object->SetIsFromHost(fromHost);
    });
  }

  Document& source_;
  const bool copied_;
  std::unordered_set<int> marked_;
};

void TQXSuperMerge::PrepareLayout() {
  if (Document* result = GetDestination())
    result->SetFormatOptions(result->FormatOptions() | TQXFormatOptions{qxfDontBreakTableRows});
}

bool TQXSuperMerge::Execute(bool initPage) {
  Document* source = GetSource();
  Document* result = GetDestination();
  if (!source || !result) throw Error("Source or Destination has not been assigned");
  if (running_) throw Error("The report is running already");
  TQXRTFDataBlock* body = source->FindBody();
  if (!body || body->Empty()) throw Error("Template Source is empty!");
  // Comes before PrepareResultPages, so that the headers and footers copied there are taken from
  // marked fields.
  const TemplateFormulas formulas(*source, *result);
  // Clearing a result that is also the template would delete what is to be printed.
  if (initPage && source != result) PrepareResultPages();
  // A character attribute is a number within one RTFProps, so it has to be translated when the
  // result has other properties.
  paragraph_tools::CharAttrTranslator translator(source->RTFProps(), result->RTFProps());
  const uint32_t plainText = source->ANSITextAttr()->CharAttr();
  // What stands there keeps its look, and what is printed behind it gets its own.
  if (result->Body()->Empty())
    result->ANSITextAttr()->SetCharAttr(translator.Needed() ? translator.Translate(plainText) : plainText);
  AnswerCalculatedFieldsOf(*result);
  const LooksOfTemplate looks(*source, *result);
  {
    // The block closes the run before the lists are settled: by then the stack is gone and the
    // result has ended its update.
    const RunScope run(*this, *source, *result);
    ExportParagraph(body->_FirstPar(), {qxLoopAllParagraphsAndGroups});
    FillMarginTexts();
    DeleteEmptyEnd(nullptr);
  }
  looks.Settle();
  result->SelectBody();
  return !aborted_;
}

void TQXSuperMerge::DeleteEmptyEnd(const TParagraph* first) {
  TQXRTFDataBlock& body = *GetDestination()->Body();
  // The last paragraph is read anew after each deletion. With "A", an empty line and a line of
  // empty fields, the last two go and "A" stops the loop. When first is null, nothing but visible
  // content stops it.
  for (TParagraph* par = body.LastPar(); par && par != first && ShowsNothing(*par); par = body.LastPar())
    par->DeleteParagraph();
}

// Footnotes and text boxes come along with their anchors.
void TQXSuperMerge::PrepareResultPages() {
  Document& source = *GetSource();
  Document& result = *GetDestination();
  // Tells ForgetStoredValues that this clearing belongs to a report, so the values that formulas
  // have stored stay.
  const Restored makesRoom(makesRoom_, true);
  result.Clear({.styles = source.RTFProps() != result.RTFProps() ? StylesFate::AllGo : StylesFate::TextsGo,
                .pageInfo = true});
  result.Header()->Assign(source.Header());
  // Section 0 marks the texts that belong to no particular section; those of single sections are
  // not copied here.
  for (const auto& block : source.Blocks())
    if (IsHeaderOrFooter(block.get()) && block->UsedForSectionID() == 0)
      result.Append(block->Kind(), block->Range(), block->Name())->AppendText(block.get());
  result.Body()->Clear(true);
}

// Inside a run this prints on the stack that is already there, so handlers may call it. Outside
// one it opens a run of its own for the one call.
void TQXSuperMerge::ExportParagraph(TParagraph* start, TQXExportParagraphModes modes) {
  if (!start) return;
  if (!GetSource() || !GetDestination()) throw Error("Source or Destination has not been assigned");
  const auto expand = [&] { BandExpansion(*this, modes).Run(*start); };
  if (running_) return expand();
  const RunScope ownRun(*this, *GetSource(), *GetDestination());
  expand();
}

// Each child is exported without the loop mode. With it, three children would come out as 1, 2, 3,
// 2, 3, 3, because each call would also print the siblings that follow.
void TQXSuperMerge::ExportChildPars(TParagraph* parent) {
  for (int index = 0; parent && index < parent->ChildrenCount(); ++index)
    ExportParagraph(parent->Children(index));
}

// Writes to the block that the top of the stack prints into, and returns null when there is none.
// The paragraph returned is the one with the text, even if qxNewParAfter adds another.
TParagraph* TQXSuperMerge::ExportText(std::u16string_view text, TQXRepExportTextModes modes,
                                      uint32_t charAttr) {
  TQXRTFDataBlock* block = Stack() ? Stack()->DestRTFData() : nullptr;
  if (!block) return nullptr;
  begunBlocks_.insert(block->ID());
  TParagraph* par = block->LastPar();
  // Text cannot go on in a table, so a new paragraph is begun behind one even when the modes do
  // not ask for it.
  if (modes.Has(qxNewParBefore) || !par || par->IsTable()) par = block->AppendPar();
  par->Append(text, charAttr);
  if (modes.Has(qxMarkAsErrorText)) {
    // Red is in the lowest byte of a colour, and font sizes count hundredths of a point.
    constexpr Colour kRed = 0x0000FF, kYellow = 0x00FFFF;
    constexpr int kFourteenPoints = 1400;
    par->ASetColor(attr::BGColor, kRed);
    par->ASetColor(attr::CharColor, kYellow);
    par->ASet(attr::CharFontSize, kFourteenPoints);
  }
  if (modes.Has(qxNewParAfter)) block->AppendPar();
  return par;
}

// Compares right edges, not widths, and moves those of the row to the row above. With a snap value
// of 15, widths of 1000 and 2000 above 1010 and 1995 give edges of 1000 and 1010 first; the cell
// becomes 1000. Then 3000 meets 2995, and the second cell becomes 2000. A difference of exactly 15
// is left alone.
void TQXSuperMerge::SnapTableColumns(TParagraph& row) {
  if (options.Has(qxFixAllColumnWidth)) row.FixAllCellWidths();
  const TParagraph* above = row.PrevPar();
  // Equal counts of cells let the loop below step through both rows while testing only the upper
  // one.
  if (options.Has(qxDontSnapColWidths) || columnWidthSnapValue <= 0 || !above ||
      above->ChildrenCount() != row.ChildrenCount())
    return;
  int64_t upperEdge = 0, lowerEdge = 0;
  for (TParagraph *upper = above->ChildPar(), *lower = row.ChildPar(); upper;
       upper = upper->NextPar(), lower = lower->NextPar()) {
    const bool merged = upper->Has(paprColMerge) || lower->Has(paprColMerge);
    // Without a width the edges further right are unknown, so the work ends here; cells already
    // aligned stay so.
    if (!merged && !(upper->AHasAttrib(attr::COLWIDTH) && lower->AHasAttrib(attr::COLWIDTH))) return;
    const int width = lower->AGetDef(attr::COLWIDTH, 0);
    upperEdge += upper->AGetDef(attr::COLWIDTH, 0);
    lowerEdge += width;
    if (merged || upperEdge == lowerEdge || std::abs(upperEdge - lowerEdge) >= columnWidthSnapValue) continue;
    lower->ASet(attr::COLWIDTH, width + static_cast<int>(upperEdge - lowerEdge));
    // The edge has moved with the cell. Without this the same difference would be corrected again
    // in the next one.
    lowerEdge = upperEdge;
  }
}

// The new entry always takes the target and the abort flag from the one below. Properties, group,
// band and paragraph come along only without cleanNewGroup.
TQXTextCombineStack& TQXSuperMerge::Push(bool cleanNewGroup) {
  TQXTextCombineStack* below = Stack();
  // The entries are held by pointer, so references to them and their links stay valid when the
  // vector grows.
  TQXTextCombineStack& entry = *stack_.emplace_back(std::make_unique<TQXTextCombineStack>(*this, below));
  if (!below) return entry;
  below->next_ = &entry;
  entry.target_ = below->target_;
  entry.abort_ = below->abort_;
  if (cleanNewGroup) return entry;
  entry.parProps_.Assign(&below->parProps_);
  entry.group_ = below->group_;
  entry.band_ = below->band_;
  entry.paragraph_ = below->paragraph_;
  return entry;
}

TQXTextCombineStack* TQXSuperMerge::Pop() {
  if (stack_.empty()) return nullptr;
  if (Stack()->heldByRun_) throw Error("Groups are not balanced");
  Stack()->RemoveStringBuilder();
  // The flag would vanish with the entry, so it is kept for the whole run first.
  aborted_ |= Stack()->abort_;
  stack_.pop_back();
  // Otherwise the new top would point to the entry just destroyed.
  if (Stack()) Stack()->next_ = nullptr;
  return Stack();
}

// From the top down, since an entry is built upon the one below it; clearing the vector at once
// would promise no order.
void TQXSuperMerge::ClearStack() {
  while (!stack_.empty()) stack_.pop_back();
}

// Once true, the answer stays true until the next RunScope resets it.
bool TQXSuperMerge::Aborted() {
  return aborted_ |= (Stack() && Stack()->abort_) || GetDestination()->RTFEngineParams.abortMerge;
}

// Only leaves a flag on the top entry; without a stack the call does nothing.
void TQXSuperMerge::PageBreakAtGroupEnd() {
  if (Stack()) Stack()->pagebreakAtGroupEnd = true;
}

void TQXSuperMerge::PagebreakAfterThisGroup() {
  if (Stack()) Stack()->pagebreakAfterThisGroup = true;
}

}  // namespace vexa
