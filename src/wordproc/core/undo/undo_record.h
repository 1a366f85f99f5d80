// What a document keeps on its undo stack. A record names paragraphs by their address and its block by its
// number, and its copies belong to no block: nothing in it can go stale.
#pragma once

#include <memory>
#include <unordered_map>

#include "wordproc/core/document/text_block.h"
#include "wordproc/core/undo/undo_stack.h"
#include "wordproc/core/undo/undo_types.h"

namespace vexa {

class TQuorileUndoObject : public TQXUndoObject {
 public:
  // Both take the present state. The second gives nullptr where there is nothing to keep.
  static std::unique_ptr<TQuorileUndoObject> OfCursor(const TQXRTFDataCursor& cursor, TQXUndoType type);
  static std::unique_ptr<TQuorileUndoObject> OfParagraph(TParagraph& par, TQXUndoType type, int posInPar = 0);
  // A copy of the block's text, or the text itself.
  static std::unique_ptr<TQuorileUndoObject> OfBlock(TQXRTFDataBlock& block, bool takeText);

  TQuorileUndoObject(TQXRTFDataBlock& block, TQXUndoType type);
  ~TQuorileUndoObject() override;

  // Restores the state. While the document has activateRedo, it saves the opposite record first.
  void Apply() override;
  bool CanCombine(const TQXUndoObject&) const override { return false; }

  TQXUndoType Typ() const { return type_; }
  TQXUndoKind Kind() const { return kind_; }
  void SetKind(TQXUndoKind kind) { kind_ = kind_ == qxutNone ? kind : kind_; }
  bool OnlyPositions() const { return type_ == qxuStoreCursorPos || type_ == qxuStoreCursorPosAbsoluteIndex; }

  // Further changes of this paragraph need no record of their own while this one is the newest.
  void SetDestination(const TParagraph* par);
  bool Covers(const TParagraph& par) const;

 private:
  struct Properties;
  using Twins = std::unordered_map<const TParagraph*, TParagraph*>;  // the copy of each original

  static ParagraphPtr ExactCopy(const TParagraph& root, bool withOwnTemplates, Twins& templates);
  static void RestoreChildren(TParagraph& par, ParagraphPtr children);
  void SaveOpposite(std::unique_ptr<TQuorileUndoObject> opposite) const;
  void KeepCopyOf(const TParagraph& par, bool withChildren);
  void KeepPlaceOf(TParagraph& par);
  ParagraphPtr ReleaseCopy(TQXRTFDataBlock& block);
  void RestoreInPlace(TParagraph& par, TQXRTFDataBlock& block);
  void RemoveFirstOfBox(TParagraph& box);
  void RestoreBlock(TQXRTFDataBlock& block);
  TParagraph* Reinsert(TQXRTFDataBlock& block);

  TQXRTFDataCollectionBase& document_;
  int blockId_;
  TQXUndoType type_;
  TQXUndoKind kind_ = qxutNone;
  ParagraphAddress address_;  // for qxuInsertPar that of the parent; empty on the top level
  int siblingNr_ = 0;         // for qxuInsertPar
  bool wasOnlyRow_ = false;   // the copy is the table around it
  bool wasWholeText_ = false;
  // The next cell was merged into this one. The layout unmerges a cell that comes to stand first in its row.
  bool nextIsMerged_ = false;
  int cpPos_ = -1;            // the caret's offset or position, or the offset of the object
  uint32_t destination_ = 0;  // a paragraph's IDPTR
  std::unique_ptr<Properties> properties_;
  ParagraphPtr copy_;
  std::unique_ptr<TQXTextObj> object_;
};

}  // namespace vexa
