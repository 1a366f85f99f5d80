/*
 * Splits text into modes such as comment, string or tag and gives each mode its look. StartPar
 * sets the mode for a paragraph, NextChar has to get the characters from left to right, because
 * mode_ and error_ carry over to the next one, and EndPar leaves flags at the paragraph for later
 * steps. With needCalcAttr the text carries only marks, which CalcAttr turns into a look;
 * otherwise the look is written into the text. PostProcess reads the flags that EndPar has set.
 */
#include "editor/commands/highlighters.h"

#include <algorithm>

#include "editor/editor.h"

namespace vexa {
namespace {

// Three flags hold the number of a mode, and a fourth says that there is an error. The others belong to the
// text.
constexpr uint32_t kModeBits[] = {kCharSecondMark, kCharInserted, kCharHot};
constexpr uint32_t kHighlighterMarks = kCharMisspelled | kCharSecondMark | kCharInserted | kCharHot;

// Bit 0 of the mode becomes kCharSecondMark, bit 1 kCharInserted and bit 2 kCharHot. So
// qxsynString, which is 3, sets the first two, and qxsynNormal sets none.
uint32_t MarksOfMode(TQXCustomSyntaxMode mode) {
  uint32_t marks = 0;
  for (int bit = 0; bit < std::ssize(kModeBits); ++bit)
    if (mode >> bit & 1) marks |= kModeBits[bit];
  return marks;
}

// Three flags can also spell 7, which is no mode and lies past the end of modeCA_, so it reads as
// qxsynNormal.
TQXCustomSyntaxMode ModeOfMarks(uint32_t word) {
  int mode = 0;
  for (int bit = 0; bit < std::ssize(kModeBits); ++bit)
    if (word & kModeBits[bit]) mode |= 1 << bit;
  return mode <= qxsynReserved ? static_cast<TQXCustomSyntaxMode>(mode) : qxsynNormal;
}

}  // namespace

// ---- The base

void TQXCustomSyntax::Init(TQXRTFEngineBasis& engine) {
  constexpr Colour kGreen = 0x008000, kDarkRed = 0x1515A3;
  props_ = engine.RTFData()->RTFProps();
  // One object makes all the looks: the font stays, while lookOf replaces colour and styles.
  // reservedColor_ is read here, so a subclass must set it before Init, as the constructors do.
  TQXStoredCharAttrInterface look(props_);
  look.SetFontName(u"Courier New");
  modeCA_[qxsynNormal] = look.CharAttr();
  const auto lookOf = [&](Colour colour, WrtStyle styles) {
    look.SetColor(colour);
    look.SetStyles(styles);
    return look.CharAttr();
  };
  modeCA_[qxsynComment] = modeCA_[qxsynMLComment] = lookOf(kGreen, {afsItalic});
  modeCA_[qxsynString] = modeCA_[qxsynChar] = lookOf(kDarkRed, {});
  modeCA_[qxsynNumber] = lookOf(0, {});
  modeCA_[qxsynReserved] = lookOf(reservedColor_, {afsBold});
}

uint32_t TQXCustomSyntax::Shown(uint32_t word, TQXCustomSyntaxMode mode) const {
  return WithCharAttrIndex(word & ~(kHighlighterMarks ^ kCharMisspelled), modeCA_[mode]);
}

// qxstStartingComment at a paragraph means that a comment is still open at its end, so the one
// after it begins inside the comment.
void TQXCustomSyntax::StartPar(TParagraph& par) {
  mode_ = par.Prev() && par.Prev()->Has(qxstStartingComment) ? qxsynMLComment : qxsynNormal;
  error_ = false;
}

void TQXCustomSyntax::NextChar(TParagraph& par, int pos) {
  if (!props_ || !par.NeedAttr()) return;
  uint32_t& word = par.CharAttr()[pos];
  word &= ~kHighlighterMarks;
  word = (needCalcAttr ? word | MarksOfMode(mode_) : Shown(word, mode_)) | (error_ ? kCharMisspelled : 0);
}

// The next paragraph hands the change on when its turn comes. Tables and rows are not asked, so they get it
// here.
void TQXCustomSyntax::EndPar(TParagraph& par) {
  const bool inComment = mode_ == qxsynMLComment;
  if (!props_ || inComment == par.Has(qxstStartingComment)) return;
  TParagraph* each = &par;
  do {
    inComment ? each->Include(qxstStartingComment) : each->Exclude(qxstStartingComment);
    each = each->Next();
  } while (each && each->IsTable());
  if (each) each->MarkStale();
  needFullReformat = true;
}

// ---- XML

void TQXXMLSyntax::NextChar(TParagraph& par, int pos) {
  const char16_t c = par.CharItem(pos);
  // In <a b> the bracket and the name are qxsynReserved, the space and the b are qxsynString, and
  // the last bracket is qxsynReserved again.
  if (Set<TQXCustomSyntaxMode>{qxsynMLComment, qxsynComment, qxsynString, qxsynReserved}.Has(mode_)) {
    if (mode_ == qxsynReserved && c == u' ') mode_ = qxsynString;
    if (mode_ == qxsynString && c == u'>') mode_ = qxsynReserved;
    error_ = c == u'<';
  } else {
    if (c == u'&') mode_ = qxsynChar;
    if (c == u'<') mode_ = par.CharItem().substr(pos).starts_with(u"<!--") ? qxsynMLComment : qxsynReserved;
    error_ = c == u'>';
  }
  TQXCustomSyntax::NextChar(par, pos);
  // The mode ends only after the base has handled the character, so a closing bracket or semicolon
  // still belongs to what it closes.
  if ((mode_ == qxsynMLComment && c == u'>' && par.CharAtIs(pos - 1, u'-')) ||
      (mode_ == qxsynReserved && c == u'>') || (mode_ == qxsynChar && (c == u';' || c == u' ')))
    mode_ = qxsynNormal;
}

uint32_t TQXXMLRTFSyntax::CalcAttr(uint32_t word, const TParagraph&) {
  const TQXCustomSyntaxMode mode = ModeOfMarks(word);
  return mode == qxsynNormal ? word : Shown(word, mode);
}

// ---- Fields

TQXFieldSyntax::TQXFieldSyntax() {
  needCalcAttr = true;
  reservedColor_ = 0x0000FF;
}

// An early return leaves the mode at qxsynNormal, so the characters count as plain text. This
// happens when fieldEnd is missing in the paragraph, or when a blank, a quotation mark or the end
// of a sentence follows.
void TQXFieldSyntax::StartMarker(const TParagraph& par, int pos) {
  const std::u16string_view text = par.CharItem();
  int name = pos + static_cast<int>(fieldStart.size());
  const size_t end = text.find(fieldEnd, name);
  const auto skip = [&](char16_t c) { return par.CharAtIs(name, c) && ++name; };

  // In <<#/a>> at position 0, skip takes name from 2 to 4, which gives GroupEnd. A slash before
  // the sign of a band or group, or behind that of a band, makes the marker invalid.
  bool valid = !skip(u'/');
  Marker marker = Marker::Field;
  if (useBands_ && skip(bandChar)) {
    marker = Marker::Band;
    valid = !skip(u'/') && valid;
  } else if (useBands_ && skip(groupChar)) {
    marker = !valid ? Marker::Band : skip(u'/') ? Marker::GroupEnd : Marker::GroupStart;
  }
  const char16_t first = par.CharItem(name);
  const bool endsSentence = (first == u'.' || first == u'!' || first == u'?') && par.CharAtIs(name + 1, u' ');
  if (first <= u' ' || first == u'\'' || first == u'"' || endsSentence || end == text.npos) return;

  mode_ = qxsynReserved;
  markerEnd_ = static_cast<int>(end + fieldEnd.size());
  lineMarker_ = marker;
  // Behind visible text or in a table, such a marker is an error. error_ then holds until the next
  // StartPar, so the rest of the paragraph is marked too.
  if (marker != Marker::Field)
    error_ = !valid || par.ParentTable() ||
             std::ranges::any_of(text.substr(0, pos), [](char16_t c) { return c > u' '; });
}

void TQXFieldSyntax::NextChar(TParagraph& par, int pos) {
  if (!RTFProps() || fieldStart.empty() || fieldEnd.empty() || !par.NeedAttr()) return;
  if (mode_ == qxsynNormal && par.CharItem().substr(pos).starts_with(fieldStart)) StartMarker(par, pos);
  uint32_t& word = par.CharAttr()[pos];
  // The flags are used differently here than in MarksOfMode: kCharHot stands for a marker,
  // kCharInserted for the text behind a band or group marker, and kCharSecondMark for an error.
  word &= ~(kCharSecondMark | kCharInserted | kCharHot);
  word |= (mode_ == qxsynReserved  ? kCharHot
           : mode_ == qxsynComment ? kCharInserted
                                   : 0) |
          (error_ ? kCharSecondMark : 0);
  // For <<ab>> at position 0, markerEnd_ is 6 and the mode changes after the character at 5.
  // Behind a band or group marker it stays qxsynComment, so no second marker can start in that
  // paragraph.
  if (mode_ == qxsynReserved && pos + 1 == markerEnd_)
    mode_ = lineMarker_ == Marker::Field ? qxsynNormal : qxsynComment;
}

void TQXFieldSyntax::EndPar(TParagraph& par) {
  TQXCustomSyntax::EndPar(par);
  if (useBands_) {
    // All three flags are written each time, so those of a marker that was deleted since go away.
    TQXTextStyleStates state = par.State();
    state.Put(qxstParIsBand, lineMarker_ == Marker::Band);
    state.Put(qxstLevelBegin, lineMarker_ == Marker::GroupStart);
    state.Put(qxstLevelEnd, lineMarker_ == Marker::GroupEnd);
    par.SetState(state);
  }
  lineMarker_ = Marker::Field;
  mode_ = qxsynNormal;
}

void TQXFieldSyntax::PreProcess(TQXRTFDataBlock& block) {
  for (TParagraph* par = block._FirstPar(); par && useBands_; par = par->NextPar()) par->SetLevel(0);
}

void TQXFieldSyntax::PostProcess(TQXRTFDataBlock& block) {
  int level = 0;
  for (TParagraph* par = block._FirstPar(); par && useBands_; par = par->NextPar()) {
    par->Exclude(qxstParError);
    // An end lowers the depth before its own paragraph gets it, and a start raises it afterwards:
    // a start, a line of text and an end get 0, 1 and 0. An end that takes the count below 0 is
    // flagged.
    if (par->Has(qxstLevelEnd) && --level < 0) par->Include(qxstParError);
    par->SetLevel(level);
    if (par->Has(qxstLevelBegin)) ++level;
  }
}

uint32_t TQXFieldSyntax::CalcAttr(uint32_t word, const TParagraph& par) {
  // Shown also removes kCharSecondMark, so the error mark has to be put back.
  if (word & (kCharHot | kCharInserted))
    word = Shown(word, word & kCharHot ? qxsynReserved : qxsynComment) | (word & kCharSecondMark);
  return par.Has(qxstParError) ? word | kCharMisspelled : word;
}

// ---- The editor's highlighter

void EditorCommands::SetCustomSyntax(std::unique_ptr<TQXAbstractCustomSyntax> syntax) {
  if (!syntax && !customSyntax_) return;
  if (customSyntax_ && customSyntax_->needCalcAttr) CleanTemporaryCharAttr();
  // The memo gets the new pointer first, because the assignment below destroys the old
  // highlighter.
  Memo()->customSyntax = syntax.get();
  customSyntax_ = std::move(syntax);
  ReformatAll({.initializeAll = true}, true);
}

void EditorCommands::CleanTemporaryCharAttr() {
  for (TParagraph* par = RTFData()->FirstPar(); par; par = par->GlobalNext()) {
    par->DelFlagAttr(0, par->CharCount(), kHighlighterMarks);
    par->Include(paprMustInit);
  }
}

}  // namespace vexa
