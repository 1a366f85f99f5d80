// Rewriting the text of a block by its condition objects.
#include <array>

#include "wordproc/core/document/text_block.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {
namespace {

// In the order of ConditionKind.
constexpr std::array<std::u16string_view, 7> kConditionNames = {u"UNDEF",  u"IF",        u"IFNOT", u"ELSE",
                                                                u"ELSEIF", u"ELSEIFNOT", u"END"};

// The walk starts at the first child, so a condition among the characters of root itself does not
// count.
bool HasConditionBelow(const TParagraph& root) {
  for (const TParagraph* par = root.ChildPar(); par; par = par->NextWithin(&root))
    if (par->HasObjects({qxobjCondition})) return true;
  return false;
}

// Unlike the walk above, this one includes root. It relies on the marks that MarkCharacters has
// set so far: text in cells that the run has not reached yet still counts as kept, so their row
// stays for now.
bool KeepsCharacters(const TParagraph& root) {
  for (const TParagraph* par = &root; par; par = par->NextWithin(&root))
    for (int pos = 0; pos < par->CharCount(); ++pos)
      if ((par->CharAttr(pos) & kCharDeleteMark) == 0) return true;
  return false;
}

// What goes with a paragraph that lies wholly in a false branch: itself, its list, row or table, or nothing.
TParagraph* WhatGoesWith(TParagraph& par) {
  if (HasConditionBelow(par)) return nullptr;  // the branch may end in there
  TParagraph* parent = par.ParentPar();
  if (par.ParagraphType() == qxIsHTML_LI)
    return parent && parent->ParagraphType() == qxIsHTML_UOL && parent->ChildrenCount() == 1 ? parent : &par;
  // Inside a parent, a paragraph with a successor stays and merely loses its text. At the top
  // level it goes, but the last one stays unless it is in a row.
  if (par.NextPar()) return parent ? nullptr : &par;
  TParagraph* row = par.ParentRow();
  if (!row || KeepsCharacters(*row)) return nullptr;
  return row->SiblingCount() == 1 && row->ParentPar() ? row->ParentPar() : row;
}

// Walks the paragraphs of one block in order. The open levels and show_ carry over from one
// paragraph to the next, so a branch may begin in one and end in another.
class ConditionRun {
 public:
  ConditionRun(TQXApplyConditionalsMode mode, const TQXApplyConditionalEval& evaluate)
      : mode_(mode), evaluate_(evaluate) {}

  // Returns the paragraph to go on with.
  TParagraph* Process(TParagraph& par) {
    // Comes before the hiding below, which may set the flag again when both modes are on.
    if (mode_.Has(qxCondUnhideText)) par.Exclude(paprHidden);
    if (MarkCharacters(par)) {
      if (!mode_.Has(qxCondDeleteEmptyParagraphs)) {
        if (mode_.Has(qxCondHideText) && mode_.Has(qxCondHideParagraphs)) par.Include(paprHidden);
      } else if (TParagraph* doomed = WhatGoesWith(par)) {
        // Looked up before the deletion, after which doomed can no longer be asked.
        TParagraph* next = doomed->NextAfter();
        doomed->DeleteParagraph();
        return next;
      }
    }
    // Characters are removed after the whole paragraph has been marked, so that positions stay
    // valid during the marking loop.
    if (mode_.Has(qxCondDeleteText) && par.Has(paprHasMarkedChar)) par.DeleteMarkedChar();
    return par.Next();
  }

 private:
  struct Level {
    bool outerShown;
    bool taken = false;  // one of its branches was shown
  };

  // Returns whether the paragraph lies wholly in a false branch.
  bool MarkCharacters(TParagraph& par) {
    // Without attributes to write to, the loop still follows the conditions, so that show_ is
    // right for the paragraphs after this one.
    const bool hasWords = par.CharCount() > 0 && par.NeedAttr();
    bool allTreated = true;
    for (int pos = 0; pos < par.CharCount(); ++pos) {
      TQXTextObj* object = par.CharItem(pos) == kObjectChar ? par.GetObjectRef(pos) : nullptr;
      const bool condition = evaluate_ && object && object->ObjType() == qxobjCondition;
      // Steps first, so an IF that is false is treated as part of its own branch, while its END
      // already belongs to the outer text.
      if (condition) Step(*object, par, pos);
      const uint32_t old = par.CharAttr(pos);
      uint32_t word = mode_.Has(qxCondUnhideText) ? old & ~kCharHidden : old;
      if ((condition && mode_.Has(qxCondDeleteConditionals)) || (!show_ && mode_.Has(qxCondDeleteText))) {
        word |= kCharDeleteMark;
        par.Include(paprHasMarkedChar);
      } else if (mode_.Has(qxCondHideText) && !mode_.Has(qxCondDeleteText)) {
        word = show_ ? word & ~kCharHidden : word | kCharHidden;
        allTreated &= !show_;
      } else {
        allTreated = false;
      }
      if (word == old || !hasWords) continue;
      par.CharAttr()[pos] = word;
      par.MarkStale();
    }
    // An empty paragraph passes without any test and counts as false whenever show_ is false.
    return allTreated && !show_;
  }

  ConditionKind KindOf(const TQXTextObj& object) const {
    if (!mode_.Has(qxCondNameIsType)) return static_cast<ConditionKind>(object.IParam() & 0xFF);
    for (size_t kind = 0; kind < kConditionNames.size(); ++kind)
      if (object.NameIs(kConditionNames[kind])) return static_cast<ConditionKind>(kind);
    return ConditionKind::Undefined;
  }

  void Step(TQXTextObj& object, TParagraph& par, int pos) {
    using enum ConditionKind;
    const ConditionKind kind = KindOf(object);
    if (kind == Undefined || kind > End) return;
    if (kind == If || kind == IfNot) levels_.push_back({.outerShown = show_});
    // Set after the push and before the pop, so an IF and its END get the same depth: 1 for the
    // outermost pair, 2 for one inside it. An ELSE or END without an IF gets -1.
    object.SetCParam(levels_.empty() ? -1 : static_cast<int>(levels_.size()));
    if (levels_.empty()) return;
    Level& level = levels_.back();
    if (kind == End) {
      show_ = level.outerShown;
      levels_.pop_back();
      return;
    }
    const bool negated = kind == IfNot || kind == ElseIfNot;
    // With IF false, ELSEIF true, ELSE, the results are false, true, false, because the second
    // branch sets taken. The callback is not asked within a hidden outer branch or after a taken
    // one.
    show_ = level.outerShown && !level.taken &&
            (kind == Else || evaluate_(object.Source(), &par, pos) != negated);
    level.taken |= show_;
  }

  const TQXApplyConditionalsMode mode_;
  const TQXApplyConditionalEval& evaluate_;
  std::vector<Level> levels_;
  bool show_ = true;
};

}  // namespace

void TQXRTFDataBlock::ApplyConditionals(TQXApplyConditionalsMode mode,
                                        const TQXApplyConditionalEval& callback) {
  ConditionRun run(mode, callback);
  // Process names the next paragraph itself, since it may have deleted the current one.
  for (TParagraph* par = _FirstPar(); par;) par = run.Process(*par);
}

}  // namespace vexa
