// Trees of paragraphs for tests, written as PrintBlock prints them.
#pragma once

#include <gtest/gtest.h>

#include <functional>

#include "platform/text/code_pages.h"
#include "support/documents.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {

// "a|b[c]|[[d|e]|[f|g]]" is a paragraph, one with a child, and a table of two rows.
class Tree {
 public:
  // Reads one character at a time, with par as the paragraph being filled: '[' goes down to a new
  // child, '|' starts a sibling under the same parent, ']' returns to the parent, and other
  // characters are appended to par. In "a[b]c" the c therefore joins the a.
  explicit Tree(std::string_view text) {
    TParagraph* par = First();
    for (size_t i = 0; i < text.size(); ++i) {
      if (text[i] == '[') {
        // Two brackets make a table only while par is empty and not a table yet. In
        // "[[d|e]|[f|g]]" the first bracket adds a row and the second a cell; after the first ']'
        // par is that row, so the next '|' adds a second row.
        if (text.substr(i).starts_with("[[") && par->IsEmpty() && !par->IsTable() && !par->Has(paprIsTable))
          par->SetParagraphType(qxIsTable);
        par = AddTo(par);
      } else if (text[i] == '|') {
        // A top-level paragraph has no parent, so AddTo gets null and appends to the body.
        par = AddTo(par->ParentPar());
      } else if (text[i] == ']') {
        par = par->ParentPar();
      } else {
        par->AppendChar(text[i], 0);
      }
    }
  }

  TQXRTFDataCollectionBase& Document() const { return *document_; }
  TQXRTFDataBlock& Body() const { return *document_->Body(); }
  TQXRTFProps& Props() const { return *document_->RTFProps(); }
  TQXRTFDataCursor& Cursor() const { return *document_->Cursor(); }
  TParagraph* First() const { return Body().FirstPar(); }
  // The paragraph with this text.
  TParagraph& operator[](std::u16string_view text) const {
    for (TParagraph* par = First(); par; par = par->Next())
      if (par->Text() == text) return *par;
    throw Error("no paragraph " + ToUtf8(text));
  }
  // The body, or what is wrong with the document.
  std::string Print() const {
    const std::string problem = CheckDocument(*document_);
    return problem.empty() ? PrintBody(*document_) : problem;
  }

 private:
  TParagraph* AddTo(TParagraph* parent) const {
    if (!parent) return Body().AppendNewPar(true);
    if (parent->ParagraphType() == qxIsTable) return parent->AppendNewRow(true);
    return parent->ParagraphType() == qxIsTableRow ? parent->AppendNewCell(true) : parent->AppendChild();
  }

  // Initialised before the constructor body runs, which writes into the first paragraph at once.
  std::unique_ptr<TQXRTFDataCollectionBase> document_ = EmptyDocument();
};

struct TreeEdit {
  const char* before;
  std::function<void(Tree&)> edit;
  const char* after;
};

// Checks the result of each edit, its undo and its redo.
inline void ExpectUndoableEdits(std::initializer_list<TreeEdit> edits) {
  for (const TreeEdit& each : edits) {
    SCOPED_TRACE(std::string(each.before) + " -> " + each.after);
    Tree tree(each.before);
    tree.Document().settings.activateRedo = true;
    tree.Body().SetActivateUNDO(true);
    tree.Document().StartUndolevel();
    each.edit(tree);
    tree.Document().EndUndolevel();
    EXPECT_EQ(tree.Print(), each.after);
    tree.Document().Undo();
    // Undo is compared with the input itself, so before must be spelled exactly as Print writes
    // it.
    EXPECT_EQ(tree.Print(), each.before);
    tree.Document().Redo();
    EXPECT_EQ(tree.Print(), each.after);
  }
}

inline std::string TextOf(const TParagraph* par) {
  return par ? ToUtf8(par->Text()) : "none";
}

}  // namespace vexa
