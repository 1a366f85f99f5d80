// Long runs of edits chosen by a seed. The document stays sound after each, and undo and redo pass through
// exactly the states that the edits did.
#include <gtest/gtest.h>

#include <random>

#include "support/edited_text.h"
#include "wordproc/core/cursor/finder.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/interfaces/cursor_attr.h"
#include "wordproc/core/interfaces/selection_attr.h"
#include "wordproc/core/undo/document_undo.h"
#include "wordproc/core/undo/undo_stack.h"

namespace vexa {
namespace {

class RandomEditor {
 public:
  RandomEditor(EditedText& text, unsigned seed)
      : document_(text.document), cursor_(text.cursor), random_(seed) {}

  // Returns the name of the edit.
  const char* Edit() {
    using Edit = std::pair<const char*, void (RandomEditor::*)()>;
    static constexpr Edit kEdits[] = {
        {"type", &RandomEditor::Type},
        {"type", &RandomEditor::Type},
        {"split", &RandomEditor::Split},
        {"join", &RandomEditor::Join},
        {"delete selection", &RandomEditor::DeleteSelection},
        {"delete range", &RandomEditor::DeleteRange},
        {"attributes", &RandomEditor::ChangeAttributes},
        {"objects", &RandomEditor::InsertObjects},
        {"change object", &RandomEditor::ChangeObject},
        {"table", &RandomEditor::InsertTable},
        {"rows", &RandomEditor::ChangeRows},
        {"replace", &RandomEditor::Replace},
        {"paste", &RandomEditor::Paste},
        {"swap", &RandomEditor::Swap},
        {"move", &RandomEditor::MoveAbout},
    };
    cursor_.HideSelection();
    cursor_.MoveTo(AnyPlace());
    if (Below(8) == 0) cursor_.DropMarker();
    if (Below(3) == 0) document_.NewUndolevel();
    const UndoStep step(document_);
    const auto& [name, edit] = kEdits[Below(std::size(kEdits))];
    (this->*edit)();
    return name;
  }

 private:
  int Below(int count) { return static_cast<int>(random_() % count); }
  TParagraph& Par() const { return *cursor_.ActiveParagraph(); }
  int Pos() const { return cursor_.ActivePosInPar(); }

  TextPlace TextPlaceAt(int position) const {
    const TextPlace place = cursor_.RTFData()->SetPosition(std::max(position, 0));
    return place.par->IsTable() ? TextPlace{TextParagraphFrom(place.par), 0} : place;
  }
  TextPlace AnyPlace() {
    return TextPlaceAt(Below(SpanLength({{cursor_.FirstPar(), 0}, EndOfParagraph(cursor_.LastPar())}) + 1));
  }
  TextPlace OtherPlace() {
    return Below(12) == 0 ? AnyPlace() : TextPlaceAt(cursor_.Position() + Below(25) - 12);
  }

  void Select() {
    const int kind = Below(40);
    if (kind == 0) return cursor_.SelectAll(cursor_.RTFData());
    if ((kind == 1 && cursor_.SelectThisTable()) || (kind < 5 && cursor_.SelectThisColumn()) ||
        (kind < 8 && cursor_.SelectThisCell()))
      return;
    const TextPlace reach = OtherPlace();
    cursor_.SelectToHere(reach.par, reach.pos,
                         {.mouseMove = Below(2) == 0, .noAutoSelExtension = Below(2) == 0});
  }

  void Type() {
    cursor_.MoveTo(&Par(), Par().Insert(Pos(), std::u16string_view(u"ab cab abc").substr(Below(10)),
                                        Par().GetCharAttr(Pos())));
  }
  void Split() { cursor_.MoveTo(Par().SplitAt(Pos()), 0); }
  void Join() { Par().DeleteParagraphEnd(); }

  void DeleteSelection() {
    Select();
    cursor_.ClearSelection({.updateCPPosition = Below(2) == 0});
  }

  void DeleteRange() {
    const auto [start, end] = OrderedSpan(cursor_.Place(), OtherPlace());
    cursor_.MoveTo(OtherPlace());
    cursor_.ClearTextInbetween(start.par, start.pos, end.par, end.pos);
  }

  void ChangeAttributes() {
    if (Below(3) > 0) Select();
    TQXSelectedTextAttrInterface& attributes = cursor_.CurrAttribute();
    switch (Below(9)) {
      case 0: return attributes.ToggleCharstyle({afsBold});
      case 1: return attributes.SetColor(Rgb(static_cast<uint8_t>(Below(4)), 0, 0));
      case 2: return attributes.AInc(attr::CharFontSize, 100, 600);
      case 3: return attributes.ASet(attr::Alignment, Below(4));
      case 4: return attributes.IncIndent();
      case 5: return attributes.ClearAttr(Below(2) == 0, Below(2) == 0);
      case 6: attributes.TabstopAdd(360 * Below(5), tkRight, tkDots, 0); return;
      case 7: return cursor_.CurrentCharAttr().SetFontSize(static_cast<float>(Below(20)));
      default: return cursor_.CurrentCharAttr().ASetBaseStyle(Below(3));
    }
  }

  void InsertObjects() {
    if (Below(3) == 0)
      return Par().InsertNewObject(Pos(), qxobjTextObject, ObjectHalf::Single, 0)->SetName(u"x");
    const auto [start, end] = OrderedSpan(cursor_.Place(), OtherPlace());
    const TQXTextObjType type = Below(2) == 0 ? qxobjMergeField : qxobjBookmark;
    TQXTextObj* closing = end.par->InsertNewObject(end.pos, type, ObjectHalf::Closing, 0);
    closing->SetTag(start.par->InsertNewObject(start.pos, type, ObjectHalf::Opening, 0)->NewTag());
  }

  void ChangeObject() {
    TQXTextObj* object = cursor_.NextObjAtCP();
    if (!object) return;
    document_.UndoBufferSaveTo(&Par(), qxuSetObjectData, qxutChangeObject, Pos());
    object->SetParams(object->Params().empty() ? u"p" : u"");
    object->SetIParam(Below(3));
  }

  void InsertTable() {
    if (Par().TableDepth() > 1) return;
    ParagraphPtr table = TParagraph::Create(cursor_.RTFData());
    table->SetParagraphType(qxIsTable);
    for (int rows = 1 + Below(2); rows > 0; --rows) {
      TParagraph* row = table->AppendChild();
      row->SetParagraphType(qxIsTableRow);
      for (int cells = 1 + Below(3); cells > 0; --cells)
        row->AppendChild()->SetText(u"cab").Include(paprIsTable);
    }
    TParagraph* linked =
        Par().Has(paprIsTable) ? Par().PrependChildren(std::move(table)) : Par().SetNextPar(std::move(table));
    document_.UndoBufferSaveTo(linked, qxuDeletePar, qxutChangeTable);
  }

  void ChangeCells() {
    if (Below(2) == 0) document_.UndoBufferSaveCurrentTable(qxutChangeTable);
    if (Below(2) == 0)
      Par().Cell()->MergeCell(false);
    else
      Par().Cell()->SplitCell(Par().Has(paprIsTable) ? Pos() : 0);
  }

  void ChangeRows() {
    if (!Par().ParentRow()) return;
    switch (Below(4)) {
      case 0:
        return document_.UndoBufferSaveTo(Par().ParentRow()->RowAppend(), qxuDeletePar, qxutChangeTable);
      case 1: return ChangeCells();
      default: cursor_.SelectThisRow(); cursor_.ClearSelection();
    }
  }

  void Replace() {
    constexpr std::u16string_view kTexts[] = {u"ab", u"c", u" c", u"ba", u""};
    TQXTextFinder& finder = cursor_.Finder();
    const std::u16string_view source = kTexts[Below(4)], dest = kTexts[Below(5)];
    if (Below(2) == 0)
      finder.ReplaceAllW(source, dest);
    else if (Below(2) == 0 ? finder.Next(source) : finder.Prev(source))
      finder.SetFoundText(dest);
  }

  void Paste() {
    constexpr std::string_view kTexts[] = {
        R"({\rtf1 a{\b b}})", R"({\rtf1\qc ab\par c\par ab})",
        R"({\rtf1 a\par\trowd\cellx900\cellx1800\intbl b\cell c\cell\row\pard c})"};
    TMemoryStream source(kTexts[Below(Par().TableDepth() > 1 ? 2 : 3)]);
    document_.LoadFromStream(source, u"RTF", true);
  }

  // Halves of pairs must keep their order.
  void Swap() {
    if (ObjectsIn(SubtreeSpan(Par())).empty()) Par().SwapWithNextPar();
  }

  void MoveAbout() {
    cursor_.SetSelectText(Below(2) == 0);
    cursor_.MoveDownLine();
    cursor_.MoveNext(Below(9));
    cursor_.MoveUpLine();
    cursor_.MoveBack(Below(9));
    cursor_.GotoMarker(true, -1);
  }

  TQXRTFDataCollectionBase& document_;
  TQXRTFDataCursor& cursor_;
  std::mt19937 random_;
};

void RunRandomEdits(unsigned seed, int edits) {
  EditedText text(u"one <f>two</f> abc|[[a|b[c|<g>d]|e</g>]|[f|g[[[h|i]]|j]|k]]|cab <x/>ab||[[l]]|last");
  TQXRTFDataCollectionBase& document = text.document;
  const TQXUndoStack& stack = *document.UndoStack();
  RandomEditor editor(text, seed);
  std::vector<std::string> states{text.Fingerprint()};  // by the number of steps that lead to them
  for (int i = 0; i < edits; ++i) {
    const std::string before = text.Print();
    const char* name = editor.Edit();
    ASSERT_EQ(CheckDocument(document, true), "") << name << "\n" << before << "\n" << text.Print();
    ASSERT_TRUE(text.cursor.Place() && !text.cursor.ActiveParagraph()->IsTable()) << name << "\n" << before;
    states.resize(stack.Count() + 1);
    states.back() = text.Fingerprint();
    if (i % 7 != 0 || !stack.CanUndo()) continue;
    document.Undo();
    ASSERT_EQ(text.Fingerprint(), states[stack.Count()]) << "undoing " << name << "\n" << before;
    if (i % 2 == 0) document.Redo();
  }
  const int steps = stack.Count();
  ASSERT_GT(steps, edits / 3);
  for (int step = steps - 1; step >= 0; --step) {
    document.Undo();
    ASSERT_EQ(CheckDocument(document, true), "") << "undo " << step;
    ASSERT_EQ(text.Fingerprint(), states[step]) << "undo " << step;
  }
  for (int step = 1; step <= steps; ++step) {
    document.Redo();
    ASSERT_EQ(CheckDocument(document, true), "") << "redo " << step;
    ASSERT_EQ(text.Fingerprint(), states[step]) << "redo " << step;
  }
}

// VEXA_EDIT_SEEDS asks for more runs.
TEST(RandomEdits, KeepTheDocumentSoundAndCanAllBeUndoneAndRedone) {
  const char* wanted = std::getenv("VEXA_EDIT_SEEDS");
  const unsigned seeds = wanted ? std::atoi(wanted) : 12;
  for (unsigned seed = 1; seed <= seeds && !HasFailure(); ++seed) {
    SCOPED_TRACE(seed);
    RunRandomEdits(seed, 300);
  }
}

}  // namespace
}  // namespace vexa
