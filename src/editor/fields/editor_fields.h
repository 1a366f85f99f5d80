// The editor's link for merge fields and edit fields, mail merge and tokens.
//
// A merge field is a pair of objects round its text, and is named by the opening one. An edit field is one
// whose text can be changed during form completion.
#pragma once

#include <string>
#include <string_view>

#include "editor/tables/editor_tables.h"
#include "wordproc/engine/merge/text_merge.h"

namespace vexa {

enum TQXFieldLocateOption : uint8_t { qxlocGlobalSearch, qxlocDontMoveCursor, qxlocIgnoreEditFields };
using TQXFieldLocateOptions = Set<TQXFieldLocateOption>;

enum TQXReplaceTokensModeFlag : uint8_t { qxTokenToTextObjects };
using TQXReplaceTokensMode = Set<TQXReplaceTokensModeFlag>;

struct FieldSelection {
  bool includingTags = false;
  bool placeCursorBetweenTags = false;
};

class EditorFields : public EditorTables {
 public:
  // ---- Inserting, reading and deleting (fields.cpp) ----

  // Encloses a selection.
  TQXTextObj* InputMergeField(std::u16string_view fieldName, std::u16string_view displayText = {},
                              std::u16string_view command = {}, int format = 0, char16_t displayChar = 0);
  // Replaces a selection. With placeCaret the cursor stays inside.
  TQXTextObj* InputEditField(std::u16string_view fieldName, std::u16string_view displayText = {},
                             bool placeCaret = false, std::u16string_view command = {}, int format = 0);
  void DeleteField(std::u16string_view name, bool contents) {
    CodeDeletePairs(qxobjMergeField, name, contents);
  }
  void DeleteFields() { DeleteField(kAllCodeNames, false); }
  bool DeleteFieldAtCP();  // with its text
  int FieldRename(std::u16string_view oldName, std::u16string_view newName, CodeRenaming how = {}) {
    return CodeRename(qxobjMergeField, oldName, newName, how);
  }

  std::u16string FieldReadText(std::u16string_view fieldName) const;
  bool FieldExists(std::u16string_view fieldName) const;
  void FieldGetNames(TStringList& list, bool fromAllBlocks) const;
  void FieldGetList(TQXTextObjList& list, bool fromAllBlocks, std::u16string_view nameStartWith = {}) const;
  TQXTextObj* FieldGetInPar(TextPlace place) const;  // either half that stands there, else the field round it
  std::u16string FieldGetNameInPar(TextPlace place) const;
  // Unless onlyInside, also the field whose object is at the cursor; the second means that outside forms.
  TQXTextObj* FieldAtCP(bool onlyInside) const;
  TQXTextObj* FieldAtCP() const { return FieldAtCP(FormCompletion()); }
  std::u16string CurrentEditField() const;
  bool SelectFieldAtCP(FieldSelection how = {});

  // ---- From field to field (field_moves.cpp) ----

  // Empty patterns match all. With qxlocDontMoveCursor the search goes on behind the last find.
  TQXTextObj* FieldLocate(std::u16string_view fieldName, std::u16string_view fieldCommand, bool fromStart,
                          TQXFieldLocateOptions modes = {});
  bool MoveToField(std::u16string_view fieldName, bool fromStart);
  // These return the field's name; an empty one when there is none or OnEditFieldFocus refuses.
  std::u16string MoveToNextField(bool fromStart) override;
  std::u16string MoveToPreviousField(bool fromEnd) override;
  // To the first one that begins at the place or behind it, or going back, before it.
  std::u16string EnterFieldFrom(TextPlace from, bool back, const TQXTextObj* skipped = nullptr);
  void CheckEditFieldFocus() override;

  // ---- Mail merge (merge.cpp). It ends the undo history. Without allTexts, of the displayed text. ----

  virtual void MergeText(std::u16string_view fieldName = {}, bool allTexts = false);
  virtual void MergeText(std::u16string_view fieldName, std::u16string_view fieldCommand, bool allTexts);
  virtual void MergeTextEx(std::u16string_view fieldName, std::u16string_view fieldCommand,
                           TQXTextObjType mergeObjType, TQXMergeTextOptions options);
  void MergeActiveText(std::u16string_view fieldName = {});
  void MergeEnumFields(std::u16string_view fieldName, bool allTexts);  // only raises the events
  bool InMergeText() const override { return inMergeText_ > 0; }
  virtual void MailMergeCallBack(std::u16string_view inspname, TQXMMInsertTextContents& contents);
  TQXMailMergeGetTextEvent InternalOnMailMergeGetText, OnMailMergeGetText;

  // ---- Tokens (tokens.cpp) ----

  // Makes a field of each name between the two marks, and returns their number.
  int ReplaceTokens(std::u16string_view opening, std::u16string_view closing,
                    std::u16string_view fieldPreText = {}, TQXReplaceTokensMode mode = {});
  int ReplaceTokensInAllTexts(std::u16string_view opening, std::u16string_view closing,
                              std::u16string_view fieldPreText = {}, TQXReplaceTokensMode mode = {});

 protected:
  using EditorTables::EditorTables;

  // MergeTextEx with a request of one's own. Without a callback it gets MailMergeCallBack.
  void RunMerge(MergeRequest request, TQXMergeTextOptions options);
  bool doMergeEnumFields_ = false;

 private:
  TQXTextObj* FieldNamed(std::u16string_view name) const;
  void MergeBlocks(const std::vector<int>& ids, MergeRequest request);
  TQXTextObj* PutField(std::u16string_view name, std::u16string_view displayText, std::u16string_view command,
                       TQXInputCodeOptions options);
  bool FieldFocusRefused(TQXTextObj& field, bool enter);
  bool ArriveAtField(TextPlace opening);

  int lastFieldAtCP_ = 0;  // its running number
  std::u16string lastFieldAtCPName_;
  bool inSelectFieldAtCP_ = false;
  int inMergeText_ = 0;
};

}  // namespace vexa
