// Takes the paragraphs of a flow through the stages, each in the way of its type.
#include "platform/runtime/error.h"
#include "platform/runtime/limits.h"
#include "platform/runtime/restored.h"
#include "wordproc/engine/base/cell_lines.h"
#include "wordproc/engine/base/engine_basis.h"
#include "wordproc/engine/layout/footnotes.h"
#include "wordproc/engine/layout/format_run.h"
#include "wordproc/engine/layout/page_retries.h"
#include "wordproc/engine/layout/table_layout.h"

namespace vexa::layout {
namespace {

// The deepest tree still has room for a header or a text box below it.
constexpr int kMostLevels = kMaxNesting + 40;
thread_local int levelsInUse = 0;
thread_local const FormatRun* outermostRun = nullptr;

// Hidden paragraphs of text keep a line without height, for the cursor; these get nothing.
bool IsLeftOut(const TParagraph& par) {
  return par.Has(paprHidden) && (par.IsTable() || IsBand(par) || par.ParagraphType() == qxIsTextBoxPar);
}

// Shows the tree by indenting each level.
Area OutlineArea(const Settings& settings, const TParagraph& par) {
  return {.x = MulDiv(settings.xResolution, par.Depth() + 1, 5)};
}

}  // namespace

NestingLevel::NestingLevel(int levels) : levels_(levels) {
  if (levelsInUse + levels > kMostLevels) throw Error("Problem in Text");
  levelsInUse += levels;
}

NestingLevel::~NestingLevel() {
  levelsInUse -= levels_;
}

void LayOutParagraphs(FormatRun& run, TParagraph* first, Position& at, const Area& area) {
  const NestingLevel level(1);
  const Restored outermost(outermostRun, outermostRun ? outermostRun : &run);
  bool inChain = false;
  std::optional<PageRetries> retries;
  if (run.settings.isBody && first && !first->ParentPar() && run.pages.CanBreak()) retries.emplace(run);
  for (TParagraph* par = first;; par = par->NextPar()) {
    TParagraph* again =
        retries && retries->MustGoBack(par, at) ? retries->GoBack(par, at, area, inChain) : nullptr;
    if (again) par = again;
    if (!par || at.stopped) return;
    if (!again && run.checkpoints && !par->ParentPar() && run.checkpoints->Reach(*par, at, inChain)) return;
    if (IsLeftOut(*par)) {
      par->HideInplaceEditors(true);
      if (!StartsNewPage(run.settings, *par)) continue;
    }
    const bool isNew = par->Has(paprMustInit);
    Prepare(run, *par);
    if (!again) {
      const Slot slotBefore = at.slot;
      const int rectanglesBefore = run.pages.Page(at).FreeRectCount();
      StartParagraph(run, *par, at, area);
      if (retries)
        retries->NoteStart(
            *par, at, inChain,
            at.slot.page != slotBefore.page || run.pages.Page(at).FreeRectCount() != rectanglesBefore);
    }
    KeepWithNext(run, *par, at, area, inChain);
    par = LayOutParagraph(run, *par, at, area);
    if (isNew) PackNew(run, *par);
  }
}

void PackNew(const FormatRun& run, TParagraph& par) {
  if (outermostRun == &run) par.Pack();
}

void Prepare(FormatRun& run, TParagraph& par) {
  const Settings& settings = run.settings;
  // A link or a field that began in an earlier paragraph can change how this one looks.
  const TQXSpecialCharacterAttrKinds open = run.pages.running.openKinds;
  if (std::exchange(par.layout.inheritedFlags, open) != open) par.Include(paprMustInit);
  // A table may have come into a cell, or gone from it, since this was measured.
  if (par.CharCount() == 0 && IsCellWithoutLine(par) != (par.layout.defaultHeight == 0))
    par.Include(paprMustInit);
  if (par.Prop().HasAny({paprMustInit, paprMustReformat})) par.layout.lineKey = 0;
  if (par.Has(paprMustInit))
    settings.engine->InitializePar(&settings.block, &par, 0, kMaxTextPosition);
  else
    settings.engine->InitParPadding(&settings.block, &par);
  par.SetProp(par.Prop() - TParProp{paprMustInit, paprMustReformat});
}

bool IsLaidOutAsTable(const Settings& settings, const TParagraph& par) {
  return par.IsTable() && par.HasChildren() && !settings.Has(qxfXMLOutlineMode);
}

TParagraph* LayOutParagraph(FormatRun& run, TParagraph& par, Position& at, const Area& area) {
  if (IsLeftOut(par)) return &par;
  if (IsLaidOutAsTable(run.settings, par)) return LayOutTables(run, par, at, area);
  if (IsBand(par)) {
    LayOutBand(run, par, at, area);
  } else if (run.settings.Has(qxfXMLOutlineMode)) {
    LayOutTextAndChildren(run, par, at, OutlineArea(run.settings, par));
  } else {
    if (par.IsTable()) par.SetParagraphType(qxIsSTDPar);  // a table without rows
    LayOutTextAndChildren(run, par, at, area);
  }
  return &par;
}

void LayOutTextAndChildren(FormatRun& run, TParagraph& par, Position& at, const Area& area) {
  const TQXTextStyle* numberStyle = run.pages.running.lists.Count(run.settings.document, par);
  if (par.HasObjects() && !par.Hidden()) NumberFootnotes(run, par);
  const ParagraphShape shape = ShapeOf(run.settings, par, area, numberStyle);
  PlaceKeptLines(run, par, shape, at, area);
  if (par.HasChildren() && !par.Has(paprIsCollapsed)) LayOutParagraphs(run, par.ChildPar(), at, area);
}

}  // namespace vexa::layout
