// One input at the caret: its undo step, and the edits that keys stand for.
#pragma once

#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/undo/document_undo.h"
#include "wordproc/engine/edit/engine_edit.h"

namespace vexa {

class Typist {
 public:
  // The cursor must stand in a block.
  Typist(TQXRTFEngineEdit& engine, bool handlePaint, TQXUndoKind kind);

  // ---- typing.cpp

  void Key(std::u16string_view key);    // one command, or a run of text
  bool ClearSelection(bool makesRoom);  // true when there was one, also a protected one
  bool Put(std::u16string_view text, const TQXCharAttr& attributes);
  // Text that goes in beside locked text is free, or could not be corrected, unless the host locks it itself.
  void LeaveLockedText();
  bool betweenText = false;  // the key stands between two pieces of text of one input
  bool MendLines();  // of the edited paragraph and the pages around it; false when that takes a whole layout

  // ---- deleting.cpp

  bool DeleteOne(bool& needFullReformat);

 private:
  TParagraph& Par() const { return *cursor_.ActiveParagraph(); }
  int Pos() const { return cursor_.ActivePosInPar(); }
  bool AtEnd() const { return Pos() >= Par().CharCount(); }
  TQXProtectedMode Refused(TParagraph& par, int pos) const { return engine_.IsProtected(&par, pos, false); }
  bool StandsBetweenProtected() const;  // the selection
  void Save(TParagraph& par, TQXUndoType type, TQXUndoKind kind);
  TQXProtectedMode RefusedInput(TQXProtectedModeFlag afterProtectedText) const;
  bool TypeText(std::u16string_view text);

  bool Backspace();
  bool Delete();
  bool RemoveFlag(TParagraph& par, TParOneProp flag);
  bool RemoveAlignment();
  bool TakeFieldAsWhole(TQXTextObj* half, bool back);
  bool DeleteEndOfReportGroup();
  bool DeleteEmptyParagraph();
  bool JoinNextParagraph();
  bool DeleteCharacter();
  bool DeleteObject(TQXTextObj& object);
  void Remove(TParagraph& par);

  // ---- paragraph_breaks.cpp

  bool BreakParagraph(bool pageBreak);
  void EndEmptyNumbering();
  TParagraph* NewParagraph(bool pageBreak);
  TParagraph* ParagraphBesideTable();
  TParagraph* BreakRow(bool pageBreak);
  void TogglePageBreakOfRow(TParagraph& row);
  TParagraph* Inserted(TParagraph* par);

  TQXRTFEngineEdit& engine_;
  TQXRTFDataCollectionBase& document_;
  TQXRTFDataCursor& cursor_;
  TypingState& state_;
  const bool handlePaint_;
  const bool undo_;
  const BlockRecording recording_;
  const UndoStep step_;
  TParagraph* split_ = nullptr;  // the first half of the paragraph that the last key has split
};

}  // namespace vexa
