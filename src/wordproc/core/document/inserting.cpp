// Moving the paragraphs of a loaded block into another block: whose attributes win where the two texts meet,
// and which paragraphs are split and joined.
#include <algorithm>

#include "platform/runtime/scope_exit.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/cursor/text_walk.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/document/headings.h"
#include "wordproc/core/document/insertion_undo.h"
#include "wordproc/core/document/table_pasting.h"
#include "wordproc/core/paragraph/edit_tools.h"
#include "wordproc/core/paragraph/look.h"
#include "wordproc/core/paragraph/place_edits.h"
#include "wordproc/core/paragraph/text_paragraph.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {
namespace {

constexpr TParProp kBreakProps = {paprNewPage, paprNewSection};

bool SaysItsLook(const TParagraph& par) {
  if (par.Style() != 0) return true;
  for (int code = attr::kLastChar + 1; code <= attr::kLastLayout; ++code)
    if (par.AHasAttrib(code)) return true;
  return false;
}

bool IsNumberedLike(const TParagraph& par, const TParagraph& other) {
  return par.AGetDef(attr::NumberStyle, 0) == other.AGetDef(attr::NumberStyle, 0) &&
         par.AGetDef(attr::NumberLevel, 0) == other.AGetDef(attr::NumberLevel, 0);
}

// An item that joins a line of text is none any more, so its list starts with the next one.
void HandOnStart(const TParagraph& item) {
  const std::optional<int> start = item.AGet(attr::NumberStart);
  TParagraph* next = start ? item.NextPar() : nullptr;
  while (next && !IsNumberedLike(*next, item)) next = next->NextPar();
  if (next && !next->AHasAttrib(attr::NumberStart)) next->ASet(attr::NumberStart, *start);
}

// What goes into the midst of hidden text is hidden with it.
void HideLike(const TParagraph& around, TParagraph& first) {
  for (TParagraph* par = &first; par; par = par->NextPar()) {
    if (around.Has(paprHidden)) par->Include(paprHidden);
    if (around.Has(qxstHidden)) par->Include(qxstHidden);
  }
}

// All of the new text comes to lie in one paragraph, below it, or between it and its next sibling. Undo can
// therefore restore that paragraph and delete what is new around it.
class Insertion {
 public:
  Insertion(TQXRTFDataBlock& source, TextPlace at, InsertOptions options)
      : source_(source), dest_(at.par), pos_(std::clamp(at.pos, 0, at.par->CharCount())), options_(options) {
    const TParagraph* follower = dest_->Next();
    const bool several = source.TopLevel().Count() > 1;
    takeSource_ = dest_->IsEmpty() && !options.useFirstLoadedParProps && !InCell() &&
                  (dest_->Style() == 0 || (several && follower && follower->Style() != dest_->Style()));
    mergeSource_ = options.useFirstLoadedParProps || takeSource_ ||
                   dest_->Empty({.exceptForObjects = {qxobjBookmark, qxobjTextProtection, qxobjSPANStyle}});
  }

  TextPlace Run() {
    TParagraph& first = *source_._FirstPar();
    const bool alone = !first.NextPar();
    for (TParagraph* par = &first; par; par = par->NextPar())
      par->IncludeProps({paprMustInit, paprMustReformat});
    if (options_.splitDestPar && alone) return AsOwnParagraph();
    if (!InCell() && pos_ < dest_->CharCount()) HideLike(*dest_, first);
    if (FillsTextBox()) return AsTextOfBox();
    if (alone && first.ParagraphType() == qxIsTable) return AsTable();
    if (alone && !first.HasChildren()) return AsCharacters(first);
    if (dest_->IsEmpty()) return IntoEmptyParagraph();
    const bool leavesNothingAbove = pos_ == 0 && !InCell() && !dest_->HasChildren();
    return leavesNothingAbove && first.ParagraphType() == qxIsTable ? BeforeText(first) : IntoText();
  }

  bool FillsTextBox() const {
    const TParagraph* box = dest_->ParentPar();
    return box && box->ParagraphType() == qxIsTextBoxPar && box->ChildrenCount() == 1 && dest_->IsEmpty();
  }

 private:
  bool InCell() const { return dest_->Has(paprIsTable); }

  TextPlace AsOwnParagraph() {
    TParagraph* added = source_._FirstPar();
    TParagraph* tail = pos_ < dest_->CharCount() ? dest_->SplitAt(pos_) : nullptr;
    dest_->AppendTree(source_.TakeParagraphs());
    return {tail ? tail : added, 0};
  }

  TextPlace AsTextOfBox() {
    dest_->SetNextPar(source_.TakeParagraphs());
    dest_->DeleteParagraph();
    return {};
  }

  TextPlace AsTable() {
    TParagraph* after = pos_ > 0 || InCell() ? dest_->SplitAt(pos_) : dest_;
    MoveBreaks(*after, HolderOfBreaks(*after->SetPrevPar(source_.TakeParagraphs())));
    return {after, 0};
  }

  // The paragraph stays behind the new table, and takes the last new text.
  TextPlace BeforeText(TParagraph& table) {
    TParagraph* last = source_.LastPar()->LastInnerChild();
    const int count = last->CharCount();
    dest_->SetPrevPar(source_.TakeParagraphs());
    MoveBreaks(*dest_, HolderOfBreaks(table));
    if (last->NextPar() == dest_ && last->Style() == 0) last->SetStyleNr(dest_->Style());
    if (paragraph_tools::JoinablePartner(*last) != dest_) return {last, count};
    if (count > 0) {
      KeepCharacterLook(*dest_, *last, true);
      dest_->TakeLook(*last);
      MeetHidden(*dest_, *last);
      last->MoveChar(0, count, *dest_, 0);
    }
    MoveBreaks(*last, *dest_);
    last->DeleteParagraph();
    return {dest_, count};
  }

  TextPlace AsCharacters(TParagraph& line) {
    const int count = line.CharCount();
    if (takeSource_) {
      dest_->TakeLook(line, LookPart::Borders);
      if (HeadingLevel(line.AClass()) > 0) TakeElementOf(line);
    } else {
      if (mergeSource_) dest_->AMerge(&line, false, 1, attr::kLastLayout);
      if (mergeSource_ && dest_->TabstopCount() == 0) dest_->TabstopAssign(&line);
      KeepCharacterLook(line, *dest_);
      KeepGroundOfLightText(line, *dest_);
    }
    MeetHidden(*dest_, line);
    line.MoveChar(0, count, *dest_, pos_);
    return {dest_, pos_ + count};
  }

  // The text before the place joins the first new paragraph, and the text behind it the last one.
  TextPlace IntoText() {
    TParagraph& first = *source_._FirstPar();
    TParagraph* last = source_.LastPar()->LastInnerChild();
    const TextPlace end{last, last->CharCount()};
    const bool keepsLook = pos_ == 0 && !InCell() && !first.IsTable() && !mergeSource_ && SaysItsLook(first);
    if (!first.IsTable() && mergeSource_) {
      TakeLookOfContent(*dest_, first);
    } else if (!first.IsTable() && !keepsLook) {
      KeepCharacterLook(first, *dest_);
    }
    if (!first.IsTable() && !keepsLook) KeepGroundOfLightText(first, *dest_);
    if (!mergeSource_ && !keepsLook && dest_->AGetDef(attr::NumberStyle, 0) == 0) HandOnStart(first);
    if (StartsEmptyFootnote() && first.Style() != 0) dest_->SetStyleNr(first.Style());
    TParagraph* tail = dest_->SplitAt(pos_);
    if (keepsLook && HeadingLevel(first.AClass()) > 0) TakeElementOf(first);
    dest_->AppendTree(source_.TakeParagraphs());
    // The paragraph looks as it did, also where none of its text stands before the new one. But there
    // headings, items of lists and the like stay what they are.
    TQXTextStyle look(dest_->RTFProps());
    look.TakeLook(*dest_);
    if (InCell() || !dest_->HasChildren()) dest_->DeleteParagraphEnd();
    if (pos_ == 0 && !keepsLook) dest_->TakeLook(look);
    // A band shows no text of its own.
    if (last->NextPar() == tail && (!IsReportBand(last) || HoldsOnlyEndsOfPairs(*tail))) {
      if (last->Style() == 0) last->SetStyleNr(tail->Style());
      const TQXParagraphType type = last->ParagraphType();
      if ((type == qxIsSTDPar || type == qxIsHTML_DIV) && HeadingLevel(*last) == 0) TakeHeading(*last, *tail);
      KeepCharacterLook(*tail, *last, true);
      last->DeleteParagraphEnd();
    }
    return end;
  }

  bool StartsEmptyFootnote() const {
    return dest_->RTFData()->Kind() == qxIsFootnote && !dest_->Prev() &&
           !dest_->IsNonSpace({qxobjTextObject, qxobjReference, qxobjFootnote});
  }

  // The empty paragraph becomes the first new one.
  TextPlace IntoEmptyParagraph() {
    TParagraph* last = source_.LastPar()->LastInnerChild();
    const TextPlace end{last, last->CharCount()};
    ParagraphPtr rest = source_.TakeParagraphs();
    if (InCell() && (rest->HasChildren() || !IsTextParagraph(*rest))) {
      dest_->AppendChildren(std::move(rest));
      return end;
    }
    const ParagraphPtr first = TakeFirstParagraph(rest), breaks = TParagraph::Create(dest_->RTFData());
    MoveBreaks(*dest_, *breaks);
    TakeLookOf(*first);
    KeepGroundOfLightText(*first, *dest_);
    first->MoveChar(0, first->CharCount(), *dest_, 0);
    if (first->HasChildren()) dest_->AppendChildren(first->UnlinkChildren());
    MoveBreaks(*breaks, HolderOfBreaks(*dest_));
    if (rest) dest_->AppendTree(std::move(rest));
    return end;
  }

  // Headings of web pages are known by it.
  void TakeElementOf(const TParagraph& par) {
    dest_->SetParagraphType(par.ParagraphType());
    TQXRTFDataCollectionBase& document = *dest_->Document();
    dest_->SetAClassNr(document.GetAClassNr(source_.DataCollection()->GetAClassName(par.AClassNr())));
  }

  void TakeLookOf(const TParagraph& first) {
    const int numberStyle = dest_->AGetDef(attr::NumberStyle, 0);
    const std::optional<int> numberLevel = dest_->AGet(attr::NumberLevel);
    if (InCell()) {
      TakeLookOfContent(*dest_, first);
    } else {
      dest_->TakeLook(first);
      TakeElementOf(first);
      dest_->SetProp((dest_->Prop() - TParProp{paprHidden}) | (first.Prop() - kBreakProps));
      dest_->Exclude(qxstHidden);
      if (dest_->Name().empty()) dest_->SetName(first.Name());
    }
    if (options_.useFirstLoadedParProps || numberStyle == 0 || dest_->IsTable() ||
        dest_->AGetSaid(attr::NumberStyle))
      return;
    dest_->ASet(attr::NumberStyle, numberStyle);
    if (numberLevel) dest_->ASet(attr::NumberLevel, *numberLevel);
  }

  TQXRTFDataBlock& source_;
  TParagraph* const dest_;
  const int pos_;
  const InsertOptions options_;
  bool takeSource_, mergeSource_;
};

// Where text can go for a place: into a cell and not into its table, and at the top level when it would lie
// too deep.
TextPlace PlaceForText(const TQXRTFDataBlock& source, TQXRTFDataBlock& dest, TextPlace at) {
  if (!at) {
    dest.FirstPar();
    at = {dest.LastPar(), dest.LastPar()->CharCount()};
    if (at.par->IsTable()) return {dest.AppendNewPar(true), 0};
  }
  while (at.par->IsTable() && at.par->HasChildren()) at = {at.par->ChildPar(), 0};
  if (at.par->IsTable() || !FitsInto(source, *at.par))
    return {dest.InsertParEx(at.par->FirstLevelPar(), false), 0};
  return at;
}

}  // namespace

TextPlace TQXRTFDataCollectionBase::InsertRTFData(TQXRTFDataBlock* source, TQXRTFDataBlock* dest,
                                                  TextPlace at, InsertOptions options) {
  if (!source || source == dest) return {};
  const ScopeExit deleteSource([&] { source->DataCollection()->DeleteRTFData(source); });
  if (!dest || !source->_FirstPar()) return {};
  at = PlaceForText(*source, *dest, at);
  Insertion insertion(*source, at, options);
  const InsertionUndo undo(insertion.FillsTextBox() ? *at.par->ParentPar() : *at.par);
  return insertion.Run();
}

TParagraph* TQXRTFDataCollectionBase::AppendRTFData(TQXRTFDataBlock* source, TQXRTFDataBlock* dest) {
  if (!dest) return nullptr;
  if (source && source != dest) dest->AppendParList(source->TakeParagraphs());
  return dest->LastPar();
}

}  // namespace vexa
