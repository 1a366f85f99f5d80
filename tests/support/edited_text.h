// A document to edit in a test, written as PrintBody prints it, with an engine that only listens.
//
//   EditedText text(u"a‹b|[[c|d]]|e›f");  // selected from ‹ to ›; ^ is the caret
//   text.ExpectEdit([&] { text.cursor.ClearSelection(); }, "a^f");
#pragma once

#include <functional>
#include <vector>

#include "support/documents.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/engine_link.h"

namespace vexa {

// Protects the capital X against everything.
class ListeningEngine : public EngineLink {
 public:
  explicit ListeningEngine(TQXRTFDataCollectionBase& document);
  ~ListeningEngine() override;

  void BroadcastMsg(TQXRTFDataCollectionBase*, EngineMessage code, EngineParam) override {
    heard.push_back(code);
  }
  TQXRTFDataCollectionBase* RTFData() override { return &document_; }
  TQXRTFDataBlock* DisplayedText() override { return Body(); }
  TQXRTFDataBlock* Body() override { return document_.Body(); }
  TQXProtectedMode IsProtected(TParagraph* par, int pos, bool) override;
  bool IsProtectedRow(TParagraph* row, bool) override { return row->HasTextW(u"X", true, false); }
  TQXTextObj* OpenCodeAt(TParagraph* par, int pos, TQXTextObjTypes kinds) override {
    return par->InbetweenObjects(pos, kinds);
  }

  std::vector<EngineMessage> heard;

 private:
  TQXRTFDataCollectionBase& document_;
};

// Objects are merge fields, editable when their name starts with "e". Undo and redo are on.
class EditedText {
 public:
  explicit EditedText(std::u16string_view notation);

  TParagraph* Par(std::u16string_view text) const;  // the first whose text starts so
  std::string Print() const;                        // with the caret, or the ends of the selection
  // Everything that undo has to bring back: text, objects, attributes and structure.
  std::string Fingerprint() const;
  // The edit gives this text as one step, which undo takes back and redo repeats.
  void ExpectEdit(const std::function<void()>& edit, std::string_view expected);

  std::unique_ptr<TQXRTFDataCollectionBase> owned = EmptyDocument();
  TQXRTFDataCollectionBase& document = *owned;
  TQXRTFDataCursor& cursor = *document.Cursor();
  ListeningEngine engine{document};
};

}  // namespace vexa
