// Takes text, paragraphs, rows and tables out of the cursor's block, as one undo step that lasts as long as
// this object. Protection is the caller's business.
#pragma once

#include <memory>
#include <vector>

#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {

class RangeDeletion {
 public:
  RangeDeletion(TQXRTFDataCursor& cursor, TQXRTFDataBlock& block, TextClearing how);
  ~RangeDeletion();

  // Any span: cells that it covers are emptied, tables and paragraphs removed, and its two ends joined where
  // they become neighbours. The half of a pair of objects whose other half stays is put back at the gap.
  ClearedText Delete(TextSpan span);
  void DeleteAllText();  // the caret goes into the one paragraph that is left
  // With these three a pair of objects dies as a whole.
  void DeleteTable(TParagraph& table);
  void DeleteRow(TParagraph& row);
  void ClearCell(TParagraph& cell);

 private:
  struct Survivor {
    std::unique_ptr<TQXTextObj> object;
    uint32_t attr;
  };

  void Record(TParagraph& par, TQXUndoType type) const;
  void DeleteCharacter(TextPlace place);
  void DeleteWithPartner(TextPlace place);
  void DeletePartnersOutside(TextSpan span);
  void DeleteAcross(TextSpan span);
  bool HoldsKeptStructure(TextSpan span) const;
  std::vector<TQXTextObj*> ChooseSurvivors(TextSpan span);
  void TakeSurvivors(TParagraph& par, int from, int to);
  int SurvivorsBeforeText() const;
  int PutSurvivorsBack(TextPlace place);
  void Cut(TParagraph& par, int from, int to);
  void EmptyCell(TParagraph& cell);
  void Remove(TParagraph& par);
  void HandOnPlace(TParagraph& par);
  void RemoveBetween(TParagraph* first, const TParagraph& end);
  bool Join(TParagraph& start, TParagraph& end);

  TQXRTFDataCursor& cursor_;
  TQXRTFDataBlock& block_;
  TextClearing how_;
  UndoStep step_;
  BlockRecording paused_;
  std::vector<const TQXTextObj*> chosen_;  // sorted
  std::vector<Survivor> survivors_;
};

}  // namespace vexa
