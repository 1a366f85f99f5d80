#include "wordproc/core/document/insertion_undo.h"

#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/engine_link.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {
namespace {

bool InsertionRecordsUndo(const TQXRTFDataBlock& dest) {
  const EngineLink* engine = dest.DataCollection()->Cursor()->RTFEngine();
  return dest.ActivateUNDO() || (engine && engine->EditOptions().Has(qxActivateUndo));
}

bool LiesInReportBand(const TParagraph* par) {
  while (par && !IsReportBand(par)) par = par->ParentPar();
  return par != nullptr;
}

}  // namespace

InsertionUndo::InsertionUndo(TParagraph& par)
    : document_(*par.Document()),
      par_(par),
      before_(par.PrevPar()),
      after_(par.NextPar()),
      wanted_(InsertionRecordsUndo(*par.RTFData())) {
  if (!wanted_) return;
  document_.StartUndolevel();
  wholeText_ = LiesInReportBand(&par);
  if (wholeText_)
    document_.UndoStoreComplete(true);
  else
    document_.UndoBufferSaveTo(&par, qxuReplaceParTotal, qxutInput);
  document_.UndoDisable();
}

InsertionUndo::~InsertionUndo() {
  if (!wanted_) return;
  document_.UndoEnable();
  bool recorded = true;
  try {
    TParagraph* par = before_ ? before_->NextPar() : par_.FirstSibling();
    for (; !wholeText_ && par != after_; par = par->NextPar()) {
      if (par != &par_) document_.UndoBufferSaveTo(par, qxuDeletePar, qxutInput);
    }
  } catch (const std::bad_alloc&) {
    recorded = false;
  }
  document_.EndUndolevel();
  if (!recorded) document_.UndoClear();  // it would take back a part
}

ReplacementUndo::ReplacementUndo(TQXRTFDataBlock& text)
    : document_(*text.DataCollection()),
      wanted_(InsertionRecordsUndo(text) && document_.UndoState().Recording()) {
  if (!wanted_) {
    if (document_.UndoState().Recording()) document_.UndoClear();
    return;
  }
  document_.StartUndolevel();
  document_.UndoBufferSaveTo(nullptr, qxuStoreCursorPosAbsoluteIndex, qxutReplace);
  document_.UndoBufferSaveTo(text.FirstPar(), qxuReplaceCompleteText, qxutReplace);
  document_.UndoDisable();
}

ReplacementUndo::~ReplacementUndo() {
  if (!wanted_) return;
  document_.UndoEnable();
  document_.EndUndolevel();
}

AppendUndo::AppendUndo(TQXRTFDataBlock& text) {
  TParagraph* last = text.LastPar();
  if (!last || text.Empty() || last->Has(paprCanRemoveInAppend))
    whole_.emplace(text);
  else
    behindLast_.emplace(*last);
}

}  // namespace vexa
