// What must happen around a call of a host: one class for each kind of call that host_object.h tells of. They
// live as long as the call, and may be nested.
#pragma once

#include <optional>
#include <vector>

#include "platform/runtime/scope_exit.h"
#include "wordproc/core/cursor/text_place.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {

bool RecordsHostEdits(const TQXRTFDataCollectionBase& document);
// Called before the cursor goes into a header, note or box. The place in the body is kept as a number, since
// its paragraph may be deleted meanwhile.
void RememberBodyPosition(TQXRTFDataCursor& cursor);

// Called when the cursor has gone to the end of a text. If the text ends with a table, it stands in the last
// cell, so that the next call can be about rows and cells. But what is put in next belongs behind the table,
// and gets a paragraph there.
void StandBehindTable(TQXRTFDataCursor& cursor);
bool StandsBehindTable(const TQXRTFDataCursor& cursor);
// Whether the cursor is in the empty line that a file has there, and words are seen in it. Then they look as
// the line does, else as the words before it.
bool StandsInLineForWords(const TQXRTFDataCursor& cursor);
// Moves a cursor that stands there from the cell to the table itself. Returns whether it is at a table then.
bool LeaveTableAtEnd(TQXRTFDataCursor& cursor);
// The text without a return at its start, where the new paragraph behind the table stands for that.
std::u16string_view TypedBehindTable(const TQXRTFDataCursor& cursor, std::u16string_view text);

// What one call changes is one undo step, wherever the editor records any: the paragraphs of the block record
// themselves. Document and block may be missing, and the call may delete the block.
class HostStep {
 public:
  HostStep(TQXRTFDataCollectionBase* document, TQXRTFDataBlock* block);
  ~HostStep();
  HostStep(const HostStep&) = delete;
  HostStep& operator=(const HostStep&) = delete;

 private:
  TQXRTFDataCollectionBase* const document_;
  TQXRTFDataBlock* const block_;
  std::optional<UndoStep> step_;
  bool wasOn_ = false;
};

// The styles that a call names are those of its document.
class HostStyles {
 public:
  explicit HostStyles(const TQXRTFDataCollectionBase* document);
  ~HostStyles();
  HostStyles(const HostStyles&) = delete;
  HostStyles& operator=(const HostStyles&) = delete;

 private:
  TQXRTFStyleCollection* const styles_;
  const uint32_t outer_;
};

// A move: the selection ends. Cells that were selected can be taken up again by SelectCell.
class HostMove {
 public:
  explicit HostMove(TQXRTFDataCollectionBase* document);
};
void RememberSelectedCells(TQXRTFDataCursor& cursor);  // if any are
void SelectPassedCells(TQXRTFDataCursor& cursor);      // those of the table that the cursor is in

// Text or something else at the cursor, or what the delete key does there. A selection is there to be
// replaced, unless it was marked already. On a table there is no room, so the cursor goes behind it.
class HostInput {
 public:
  enum class Needs { Room, Nothing };

  HostInput(TQXRTFDataCollectionBase* document, TQXRTFDataBlock* block, Needs needs = Needs::Room);
  ~HostInput();

 private:
  const HostStep step_;
  TQXRTFDataCursor* const cursor_;
};

// What a new report group holds until the host gives it a text. It is selected, to be replaced.
inline constexpr std::u16string_view kGroupPlaceholder = u"<empty>";
TParagraph* SelectedPlaceholder(const TQXRTFDataCursor& cursor);

// A new paragraph, row, table or section, to which the cursor goes. Nothing is deleted but the placeholder
// that it stands beside.
class HostAddition {
 public:
  HostAddition(TQXRTFDataCollectionBase* document, TQXRTFDataBlock* block);
  ~HostAddition() noexcept(false);

 private:
  void RemovePlaceholder() const;

  const HostStep step_;
  TQXRTFDataCursor* const cursor_;
  uint32_t placeholder_ = 0;
  const BlockEnd end_;
};

// A mark, which deletes nothing. Afterwards attributes still reach the selection, but typing goes on behind
// it.
class HostMark {
 public:
  enum class Selection { Meant, Passed };  // the mark goes round it, or behind it

  HostMark(TQXRTFDataCollectionBase* document, TQXRTFDataBlock* block, Selection selection);
  ~HostMark() noexcept(false);

 private:
  void BringBackSelection() const;

  const HostStep step_;
  TQXRTFDataCursor* const cursor_;
  TextSpan passed_;
  std::vector<TParagraph*> cells_;
  uint32_t from_ = 0;
  const BlockEnd end_;
};

// A change of what the call names. Cursor and selection follow their text meanwhile.
class HostEdit {
 public:
  HostEdit(TQXRTFDataCollectionBase* document, TQXRTFDataBlock* block);
  ~HostEdit();

 private:
  const HostStep step_;
  TQXRTFDataCursor* const cursor_;
  uint32_t inFrontOf_ = 0;
  bool outer_ = false;
};

}  // namespace vexa
