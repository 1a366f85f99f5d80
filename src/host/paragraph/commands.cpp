// The numbered commands of a paragraph object.
#include <algorithm>

#include "editor/editor.h"
#include "host/paragraph/par_interface.h"
#include "host/paragraph/tree_edits.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/colours.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"

namespace vexa {
namespace {

using Par = IQXParInterface;
// Answers kWindowPoint when there is no window to ask, apart from the -1 for a place without a
// point.
constexpr int kNoWindowPoint = -1000;

// ---- Heights of rows ----

TParagraph* TableAt(TParagraph& par) {
  // Null for a paragraph that is neither a table nor inside one.
  return par.ParagraphType() == qxIsTable ? &par : par.ParentTable();
}

int RowTwips(const TParagraph& par, int64_t height) {
  // Pixels become twips: 20 pixels at 96 per inch give 20 * 1440 / 96 = 300. The height is capped
  // first, so that the 64-bit sum of a long table fits the int.
  return MulDiv(static_cast<int>(std::min<int64_t>(height, INT32_MAX)), kTwipsPerInch,
                par.RTFProps()->YPixelsPerInch());
}

// One that is as high as a host has set it answers that, without the rounding of the layout.
int RowTwips(const TParagraph& row) {
  const int set = row.AGetDef(attr::BoxMinHeight, 0), height = RowTwips(row, row.Height(false));
  constexpr int kRounding = 2;
  // With 301 set and 300 measured the answer is 301; with 400 set and 300 measured it is 300.
  return std::abs(height - set) <= kRounding ? set : height;
}

int MeasureRows(TParagraph& par, int measure) {
  if (measure == Par::kOwnRow) return RowAt(par) ? RowTwips(*RowAt(par)) : -1;
  const TParagraph* table = TableAt(par);
  // A table without rows ends here, which also keeps the average below from dividing by zero.
  if (!table || !table->HasChildren()) return -1;
  // The rows are collected in pixels and converted once at the end, so rounding does not add up.
  // Unlike kOwnRow, these measures do not look at the height that was set.
  int64_t lowest = INT32_MAX, highest = 0, sum = 0;
  for (const TParagraph* row = table->ChildPar(); row; row = row->NextPar()) {
    const int64_t height = row->Height(false);
    lowest = std::min(lowest, height);
    highest = std::max(highest, height);
    sum += height;
  }
  switch (measure) {
    case Par::kLowestRow: return RowTwips(par, lowest);
    case Par::kHighestRow: return RowTwips(par, highest);
    case Par::kAverageRow: return RowTwips(par, sum / table->ChildrenCount());
    default: return RowTwips(par, sum);
  }
}

int SetHeightOfRow(TParagraph& row, int64_t height, int flags) {
  // The present height has to be read before the new limits are written. With 50 added to a row of
  // 300, both the sum and the stored limits are 350.
  if (flags & Par::kHeightAdded) height += RowTwips(row);
  MarkChanged(row);
  // The exact flag adds an upper limit and the minimum is still set, unless the other flag forbids
  // it. Both flags together set only the maximum.
  if (flags & Par::kHeightExact) row.ASet(attr::BoxMaxHeight, static_cast<int>(height));
  if (!(flags & Par::kHeightNoMinimum)) row.ASet(attr::BoxMinHeight, static_cast<int>(height));
  return static_cast<int>(height);
}

int SetHeightOfRows(TParagraph& par, int height, int flags) {
  // For a single row the answer is its new height, for all rows their number, and -1 if there is
  // no row or table. An added height is added to each row's own.
  if (!(flags & Par::kHeightOfAllRows)) return RowAt(par) ? SetHeightOfRow(*RowAt(par), height, flags) : -1;
  const TParagraph* table = TableAt(par);
  if (!table) return -1;
  for (TParagraph* row = table->ChildPar(); row; row = row->NextPar()) SetHeightOfRow(*row, height, flags);
  return table->ChildrenCount();
}

// ---- Runs of characters ----

// An attribute code with its value, or one of the flags of an attribute word.
struct RunAttribute {
  explicit RunAttribute(int packed) : code(AttrCode(packed)), value(packed & kAttrValueMask) {}

  bool IsStyle() const { return code == attr::CharStyleMask || code == attr::CharStyleON; }
  WrtStyle Style() const {
    // The low byte is the number of a style, used as a bit position: 3 gives the bit 8. Numbers
    // above the last style give an empty set, which matches nothing.
    return (value & 0xFF) <= afsUserdefined ? WrtStyle::FromBits(1u << (value & 0xFF)) : WrtStyle{};
  }
  uint32_t Flag() const {
    // The eight codes from kFirstPar on stand for the flags that follow each other from
    // kCharHyphen; other codes have no flag.
    const int bit = code - attr::kFirstPar;
    return bit >= 0 && bit < 8 ? kCharHyphen << bit : 0;
  }
  bool Matches(const TParagraph& par, int pos) const {
    // A code that has no flag yields 0 here and never matches.
    if (!IsCharAttrCode(code)) return par.CharAttr(pos) & Flag();
    const TQXCharAttr& look = par.RTFProps()->Attributes().GetCharAttr(par.CharAttr(pos));
    // A style has to be both decided and on. For other codes an undefined value matches no number.
    return IsStyle() ? (look.StylesOn() & look.StyleMask() & Style()) != WrtStyle{} : look.Get(code) == value;
  }

  int code, value;
};

int FindRun(const TParagraph& par, RunAttribute wanted, int from) {
  int start = std::max(from, 0);
  while (start < par.CharCount() && !wanted.Matches(par, start)) ++start;
  // The start must fit the upper half of the answer without touching its sign, so a run that
  // begins beyond INT16_MAX counts as not found.
  if (start >= par.CharCount() || start > INT16_MAX) return -1;
  int length = 1;
  while (length < UINT16_MAX && par.InText(start + length) && wanted.Matches(par, start + length)) ++length;
  // A run of 5 characters from position 2 gives 2 * 65536 + 5 = 131077. ChangeRun takes the same
  // packing, so an answer can be passed straight back.
  return start << 16 | length;
}

void ChangeRun(TParagraph& par, RunAttribute change, uint32_t startAndCount) {
  const int start = static_cast<int>(startAndCount >> 16);
  // The count is cut at the end of the text; a start beyond it leaves the loop without a step.
  const int end = std::min(start + static_cast<int>(startAndCount & 0xFFFF), par.CharCount());
  if (!par.NeedAttr()) return;
  // The change has to be recorded before the first word is altered.
  RecordChange(par);
  TQXAttrCache& table = par.RTFProps()->Attributes();
  for (int pos = start; pos < end; ++pos) {
    uint32_t& word = par.CharAttr()[pos];
    // Flags are only ever switched on here. For a code that isn't a character attribute that is
    // the whole change.
    word |= change.Flag();
    if (!IsCharAttrCode(change.code)) continue;
    // A copy is edited, since other words may refer to the same entry of the table. SetCharAttr
    // below then makes this word refer to the edited look.
    TQXCharAttr look = table.GetCharAttr(word);
    // CharStyleON decides the style as on; CharStyleMask decides it as off, which differs from
    // leaving it undecided.
    if (change.IsStyle())
      look.DecideStyles(change.Style(), change.code == attr::CharStyleON ? change.Style() : WrtStyle{});
    else if (change.value <= UINT16_MAX)
      look.Set(change.code, change.value);
    table.SetCharAttr(word, look);
  }
  MarkChanged(par);
}

// ---- The others ----

bool SwitchState(TParagraph& par, int action, int which) {
  constexpr TParOneParState kStates[] = {qxstHidden,     qxstHidden2,    qxstUserState1,       qxstUserState2,
                                         qxstUserState3, qxstUserState4, qxstystateProtectTabs};
  // Numbers 0 to 6 choose from the list, and any other number means the marked state.
  const TParOneParState state = which >= 0 && which < std::ssize(kStates) ? kStates[which] : qxstystateMarked;
  const bool before = par.Has(state);
  // An action other than 0 and 1 only asks. The answer is the state before the call, and the
  // paragraph counts as changed only if the state really turned.
  if (action == 1) par.Include(state);
  if (action == 0) par.Exclude(state);
  if (par.Has(state) != before) MarkChanged(par);
  return before;
}

int WindowCoordinate(TQXCustomRtfEdit& editor, TParagraph& par, int pos, int mode) {
  enum { kVisible, kX, kY, kScreenX, kScreenY };
  const std::optional<TQXPoint> point =
      editor.GetParXYBaselineScreen(&par, std::clamp(pos, 0, par.CharCount()));
  if (!point) return -1;
  const Window& window = editor.GetWindow();
  switch (mode) {
    case kVisible:
      return point->x >= 0 && point->x <= window.Size().cx && point->y >= 0 && point->y <= window.Size().cy;
    case kX: return point->x;
    case kY: return point->y;
    case kScreenX: return window.ClientToScreen(*point).x;
    case kScreenY: return window.ClientToScreen(*point).y;
    // Any other mode packs both coordinates, x in the upper 16 bits: x 3 and y 4 give 196612.
    default: return (point->x & 0xFFFF) << 16 | (point->y & 0xFFFF);
  }
}

bool IsOfLayout(int fact) {
  // A fact that FactOf takes from the layout belongs in this list, or ParCommand would read it
  // without bringing the layout up to date.
  constexpr int kFacts[] = {Par::kFirstPageNr, Par::kLastPageNr, Par::kLastY, Par::kNumber,
                            Par::kLeastCharHeight};
  return std::ranges::count(kFacts, fact) > 0;
}

int FactOf(const TParagraph& par, int fact) {
  switch (fact) {
    case Par::kFirstPageNr: return par.layout.pageNr;
    case Par::kNumber: return par.Number();
    case Par::kNumberGroup: return par.NumGroup();
    // Only the paragraph that begins a section tells its number; the others answer 0.
    case Par::kSectionId: return par.Has(paprNewSection) ? par.SectionID() : 0;
    case Par::kLastPageNr: return par.layout.lastPageNr;
    case Par::kLastY: return par.layout.lastY;
    case Par::kEndAttr: return static_cast<int>(par.LoadedCharAttr());
    case Par::kLevel: return par.Level();
    case Par::kSiblingCount: return par.SiblingCount();
    case Par::kSiblingNr: return par.SiblingNr();
    case Par::kIsFirstText: return par.IsFirstTextPar();
    case Par::kIsLastText: return par.IsLastTextPar();
    case Par::kHasChildren: return par.HasChildren();
    case Par::kLeastCharHeight: return par.MinCHeight();
    case Par::kUniqueId: return static_cast<int>(par.IDPTR());
    case Par::kCharsWithoutObjects:
      // Marks of objects have codes up to kClosingObjectChar, so counting what lies above leaves
      // them out.
      return static_cast<int>(
          std::ranges::count_if(par.CharItem(), [](char16_t c) { return c > kClosingObjectChar; }));
    default: return -1;
  }
}

TParagraph* SearchFrom(TParagraph* start, int command, std::u16string_view text) {
  if (!start) return nullptr;
  const TQXRTFDataBlock& block = *start->RTFData();
  // Row groups and template lists are taken out of the usual types, so their names are not found
  // by kFindName.
  const TQXParagraphTypes named =
      ParagraphFilter{}.types - TQXParagraphTypes{qxIsTableRowGroup, qxIsTableTemplateList};
  switch (command) {
    case Par::kFindNameForText: return block.FindParByName(text, start);
    case Par::kFindName: return block.FindParByNameEx(text, {.types = named}, start);
    case Par::kFindText: return block.FindParWithText(text, start);
    default:
      // What remains is kFindTextBox, which looks at text boxes only and compares the name
      // attribute.
      return block.FindParByNameEx(text, {.types = {qxIsTextBoxPar}, .useParNameAttribute = true}, start);
  }
}

}  // namespace

int TQXParStyleInterface::RunCommand(TParagraph& par, int command, int value, int value2) {
  constexpr uint32_t kKindBits = 0x1FFF;
  // Commands for the window and the cursor need an object that is tied to an editor but does not
  // follow its cursor; kMoveToPosition needs one that does follow it.
  const bool inEvent = editor_ && !FollowsCursor();
  switch (command) {
    case kIsEmpty:
      // The host's bits are moved up by one: bit 0 of value2 stands for the object type with
      // number 1.
      return par.Empty({.exceptForObjects = TQXTextObjTypes::FromBits((value2 & kKindBits) << 1),
                        .exceptForWhiteSpace = value != 0});
    case kRowHeight: return MeasureRows(par, value);
    case kSetRowHeight: return SetHeightOfRows(par, value, value2);
    case kState: return SwitchState(par, value, value2);
    case kMoveToPosition: {
      if (!FollowsCursor() || !editor_->CheckHasBody()) return -1;
      const TextPlace place = editor_->DisplayedText()->SetPosition(value);
      return Select(place.par) ? place.pos : -1;
    }
    // In a table the whole cell is trimmed, not just this paragraph. The answer is -1 here and for
    // kChangeRun even when the work was done.
    case kTrim: RequireIdle(par.Cell() ? *par.Cell() : par).Trim(); return -1;
    case kFindRun: return FindRun(par, RunAttribute(value), value2);
    case kChangeRun: ChangeRun(par, RunAttribute(value), value2); return -1;
    case kWindowPoint: return inEvent ? WindowCoordinate(*editor_, par, value, value2) : kNoWindowPoint;
    case kLineOfOffset: return par.LineOfPos(value, value2 != 0);
    case kLineOffset: return par.LineOffset(value);
    case kLineLength: return par.LineLength(value);
    case kRead: return FactOf(par, value);
    case kPutCursorHere: return inEvent && par.Document()->Cursor()->MoveTo(&par, 0) ? 1 : -1;
    default: return -1;
  }
}

Status TQXParStyleInterface::ParCommand(int32_t command, int32_t value, int32_t value2, int32_t* result) {
  auto run = [&] {
    if (TParagraph* par = ProcessChars()) return RunCommand(*par, command, value, value2);
    // Answers for an object without a paragraph, in the terms of each command.
    return command == kIsEmpty ? 0 : command == kWindowPoint ? kNoWindowPoint : -1;
  };
  if (command == kSetRowHeight || command == kTrim || command == kChangeRun)
    return Edit(result, [&] {
      // An added height builds on the measured one, so the layout must be current before the rows
      // are changed. A plain height needs no layout.
      if (command == kSetRowHeight && value2 & kHeightAdded) BringUpToDate(EditedDocument());
      return run();
    });
  // The comparison relies on the line commands having consecutive numbers from kLineOfOffset to
  // kLineLength.
  const bool readsLayout = command == kRowHeight || (command >= kLineOfOffset && command <= kLineLength) ||
                           (command == kRead && IsOfLayout(value));
  return readsLayout ? ReadLaidOut(result, run) : Read(result, run);
}

int TQXParStyleInterface::RunStrCommand(TParagraph& par, int command, int param, std::u16string_view text) {
  switch (command) {
    case kSetName:
    case kSetParagraphName: par.SetName(text); return 1;
    case kSetCellName:
    case kSetCellCommand:
      if (!par.Cell()) return -1;
      par.Cell()->ASetStringProp(command == kSetCellName ? attr::PAR_NAME : attr::PAR_COMMAND, text);
      return 1;
    case kSetTableName:
      if (!par.ParentTable()) return -1;
      par.ParentTable()->SetName(text);
      return 1;
    case kFindNameForText:
    case kFindName:
    case kFindText:
    case kFindTextBox: {
      // With a param other than 0 the search goes on behind this paragraph; with 0 it starts at
      // the first of the document.
      TParagraph* found = SearchFrom(param != 0 ? par.Next() : par.RTFData()->FirstPar(), command, text);
      // kFindNameForText only remembers what it found. The others select the result, and with no
      // match they pass null to Select.
      if (found && command == kFindNameForText)
        Remember(found);
      else
        Select(found);
      return found != nullptr;
    }
    default: return -1;
  }
}

Status TQXParStyleInterface::ParStrCommand(int32_t command, int32_t param, WideArgument text,
                                           int32_t* result) {
  const auto run = [&]() -> int {
    TQXRTFProps* props = RTFProps();
    // The commands for fonts, texts, colours and styles need only the properties; the rest also
    // need a paragraph and answer -1 without one.
    if (!props) return -1;
    switch (command) {
      case kFontIndex: return props->AddFontName(WideView(text));
      case kTextIndex: return props->AStringToNumber(WideView(text));
      case kColorIndex: {
        if (WideView(text).empty()) return -1;
        const Colour colour = QXStringToColor(WideView(text), kNoColour);
        // Black has an index of its own and is not added to the table like other colours.
        return colour == 0 ? props->BlackColorIndex() : props->AddColor(colour);
      }
      case kApplyStyle: {
        // Adding selects the style, which may be what this object stands for.
        TQXRTFStyleCollection& styles = props->ParStyles();
        const uint32_t document = editor_ ? editor_->RTFData()->DocumentBit() : 0;
        // Has to be read before AddFor, which moves the selection to the style being applied.
        TQXRTFStyleElement* selected = styles.SelectedFor(document);
        const int id = styles.AddFor(document, WideView(text))->ID();
        // Adding the former style by name selects it again, and this must happen before SetStyle,
        // so that the change reaches the style this object stood for.
        if (!ProcessChars() && selected) styles.AddFor(document, selected->Name());
        // Bit 1 clears character attributes and bit 2 those of the paragraph, so 3 clears both.
        SetStyle(id, {.parAttr = (param & 2) != 0, .charAttr = (param & 1) != 0});
        return id;
      }
      default: return ProcessChars() ? RunStrCommand(*ProcessChars(), command, param, WideView(text)) : -1;
    }
  };
  // Whether a command counts as an edit follows from its number alone, so a new one that changes
  // the document must lie between kSetName and kApplyStyle.
  return command >= kSetName && command <= kApplyStyle ? Edit(result, run) : Read(result, run);
}

}  // namespace vexa
