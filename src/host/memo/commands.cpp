// The commands that take two numbers; vexa/host/editor_commands.h describes them.
#include <algorithm>
#include <random>

#include "host/link/log.h"
#include "host/memo/memo_interfaces.h"
#include "host/paragraph/tree_edits.h"
#include "host/references/host_values.h"
#include "platform/files/files.h"
#include "platform/runtime/numbers.h"
#include "platform/text/date_text.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/undo/undo_stack.h"
#include "wordproc/engine/base/dummy_text.h"

namespace vexa {

namespace {

void ResetTableWidths(TQXRTFDataCollectionBase& document, bool allTexts, bool fullWidth) {
  document.LoopAllPar(
      [&](TQXRTFDataBlock*, TParagraph* par) {
        if (par->ParagraphType() != qxIsTable) return;
        RecordChange(*par);
        par->ADel(attr::BoxWidth);
        par->ADel(attr::BoxWidth_PC);
        if (fullWidth) par->ASet(attr::BoxWidth_PC, kWholeWidthPC);
      },
      allTexts ? nullptr : document.Body());
  document.NeedReformat();
}

void BuildTableOfContents(TQXDllRichText& editor, int bits, bool layOut) {
  TQXCreateTableOfContentsMode mode;
  mode.Put(qxtocAlsoProcessTables, bits & 1);
  mode.Put(qxtocCreateHyperlinks, bits & 2);
  mode.Put(qxtocLocateTextAfterBookmark, bits & 4);
  mode.Put(qxtocUseParIsOutline, !(bits & 8));
  mode.Put(qxtocCreateOutlineBookmarks, !(bits & 16));
  mode.Put(qxtocCreateHyperlinkNumbers, !(bits & 32));
  // What a word processor needs to make it anew: all levels, also of paragraphs without its heading styles.
  constexpr std::u16string_view kSwitches = uR"(\o "1-9" \h \z \u)";
  editor.CreateTableOfContents({.name = kSwitches, .bookMarkId = u"_Toc", .mode = mode});
  if (!layOut) return;
  editor.ReformatAll();
  editor.DelayedReformat(false);
}

int ExchangePlainTextAttr(TQXDllRichText& editor, int bits, int word) {
  TQXOwnedCharAttrInterface& plain = editor.DefaultAttr();
  const int before = plain.CharAttrIndex();
  if (bits & 1) plain.SetCharAttr(HostAttrIndex(*editor.RTFProps(), word));
  if (bits & 2) plain.LockChanging();
  if ((bits & 4) && plain.Frozen()) plain.UnlockChanging();
  return before;
}

void DriveSpellCheck(TQXDllRichText& editor, int step) {
  enum { kFromStart = qxShowSpellCheckSetup + 1, kFromCursor, kShowWord };
  if (step >= 0 && step < kFromStart) editor.StartSpellCheck(static_cast<TQXStartSpellcheckMode>(step));
  if (step == kFromStart) editor.Spell_FromStart();
  if (step == kFromCursor) editor.Spell_FromCursorPos();
  if (step == kShowWord) editor.Spell_SelectWord();
}

void MarkAllParagraphs(TQXDllRichText& editor, int bits) {
  editor.RTFData()->LoopAllPar([&](TQXRTFDataBlock*, TParagraph* par) {
    if (bits & 1) par->Include(paprMustReformat);
    if (bits & 2) par->Include(paprMustInit);
    if (!(bits & 4)) return;
    par->Include(paprNeedSpellCheckBeforePaint);
    for (uint32_t& word : par->CharAttr()) word &= ~(kCharSpellChecked | kCharMisspelled);
  });
  editor.DelayedReformat(false);
  editor.Repaint();
}

int TextExtentInTwips(TQXDllRichText& editor, int which) {
  enum { kHeight, kWidth, kAllPages };
  MeasureWidestLine(editor);
  TQXRTFEnginePaint& engine = *editor.Memo();
  switch (which) {
    case kHeight: return engine.TextHeight(kTwipsPerInch);
    case kWidth: return engine.TextWidth(kTwipsPerInch);
    case kAllPages: return MulDiv(engine.PaintPagesHeight(), kTwipsPerInch, engine.screenPixelsPerInch);
    default: return -1;
  }
}

int FeaturesOfText(const TParagraph* par) {
  int bits = 0;
  for (; par; par = par->Next()) {
    if (par->ParagraphType() == qxIsTable) bits |= 1;
    if (par->AGetDef(attr::NumberMode, 0) > 0) bits |= 2;
    if (par->AGetDef(attr::NumberStyle, 0) > 0) bits |= 4;
    if (par->AGetDef(attr::NumberLevel, 0) > 0) bits |= 8;
    if (par->Style() != 0) bits |= 16;
  }
  return bits;
}

void TypeLibraryVersion(TQXDllRichText& editor, bool withFolder) {
  const std::u16string name = u"libvexa.so";
  editor.InputStringW((withFolder ? JoinPath(LibraryFolder(), name) : name) + u", 5.20, 64bit");
}

void TypeDummyText(TQXDllRichText& editor, int sentences, int spread) {
  constexpr int kLeastWords = 5, kUsualSpread = 30, kMostByChance = 10, kMost = 1000;
  std::minstd_rand random(TickCount());
  auto below = [&](int count) { return static_cast<int>(random() % std::clamp(count, 1, kMost)); };
  std::vector<int> words(sentences == 0 ? 1 + below(kMostByChance) : std::clamp(sentences, 0, kMost));
  for (int& count : words) count = kLeastWords + below(spread == 0 ? kUsualSpread : spread);
  editor.CheckHasBody();
  QXMakeDummyText(*editor.RTFData(), words, editor.WritingAttr().CharAttr());
  editor.DelayedReformat(false);
}

// The line is written while the log is on.
void SwitchLogging(bool on, int details) {
  QXLogDetails = details;
  if (on) QXLogging = true;
  WriteLog((on ? u">>> Logging activated " : u"<<< Logging deactivated ") +
           FormatDateTime(u"c", Now(), HostFormat()));
  if (!on) QXLogging = false;
}

// The others are refused while the document is busy.
bool OnlyReads(int command) {
  constexpr int kReading[] = {kCmdZero,       kCmdReformatFailed,    kCmdSelectSpecialText,
                              kCmdIsSelected, kCmdReadSelectionAttr, kCmdIdleTime,
                              kCmdUndoCount,  kCmdBackground,        kCmdTextExtent,
                              kCmdPageNumber, kCmdFeatures,          kCmdLogging};
  return std::ranges::count(kReading, command) > 0;
}

}  // namespace

int TQXMemo::Command(int id, int a, int b) {
  if (OnlyReads(id)) return RunCommand(id, a, b);
  RequireEditable();
  if (id == kCmdTypeVersion || id == kCmdDummyText) {
    const HostInput door(&Doc(), EditedText());
    return RunCommand(id, a, b);
  }
  if (id == kCmdTableOfContents) BringUpToDate(&Doc());  // its entries have the numbers of the headings
  const HostEdit door(&Doc(), EditedText());
  return RunCommand(id, a, b);
}

int TQXMemo::RunCommand(int id, int a, int b) {
  TQXRTFEnginePaint& engine = *editor_.Memo();
  switch (id) {
    case kCmdResetTableWidths: ResetTableWidths(Doc(), a & 1, b & 1); break;
    case kCmdTableOfContents: BuildTableOfContents(editor_, a, !(b & 1)); break;
    case kCmdZero: return 0;
    case kCmdMaxParagraphLength: Doc().settings.maxParLength = a; break;
    case kCmdShowCursor:
      editor_.CheckHasBody();
      editor_.ShowCursor();
      break;
    case kCmdPlainTextAttr: return ExchangePlainTextAttr(editor_, a, b);
    case kCmdSpelling: DriveSpellCheck(editor_, a); break;
    case kCmdSelectCell: editor_.TextCursor()->SelectThisCell(a != 0); break;
    case kCmdReformatFailed: return reformatErr_;
    case kCmdSelectSpecialText: objects_.specialTextAttr.Select(a); break;
    case kCmdIsSelected: return editor_.IsSelected();
    case kCmdSyntax: return StrToIntDef(CommandStr(kTextSyntax, a, {}), -1);
    case kCmdJoinTables:
      editor_.DelayedReformat(false);
      return engine.CombineAdjacentTables(editor_.FirstPar(), false);
    case kCmdMergeMarkedCells:
      editor_.DelayedReformat(false);
      return engine.CreateMergeCells(editor_.FirstPar());
    case kCmdHideFieldTexts:
      engine.HideEmbeddedText(editor_.ShowMergeFieldNames(), qxobjMergeField, qxstHidden);
      if (a == 0) editor_.ReformatAll({.initializeAll = true}, b == 0);
      break;
    case kCmdReadSelectionAttr: editor_.SelectedTextAttr().ReadAttributes(true); break;
    case kCmdIdleTime: return static_cast<int>(editor_.Ticks() - editor_.lastKeyTime);
    case kCmdMarkParagraphs: MarkAllParagraphs(editor_, a); break;
    case kCmdUndoCount: return Doc().UndoStack() ? Doc().UndoStack()->Count() : -1;
    case kCmdDesktopGradient:
      editor_.SetColorDesktopTo(a);
      editor_.SetDeskGradientHorizontal(b != 0);
      break;
    case kCmdAddTab:
      return editor_.TabstopAdd(a, HostEnum(b & 0xFF, tkBarTab), HostEnum(b >> 8 & 0xFF, tkArrow),
                                b >> 16 & 0xFFFF);
    case kCmdDeleteTab: return editor_.TabstopDelete(a);
    case kCmdClearTabs: editor_.TabstopClear(); return 1;
    // Nothing fills the slots of background images, so none can be chosen.
    case kCmdBackground: return a == 0 ? std::max(Doc().state.currentPaintPageNr, 0) : -1;
    case kCmdMergeObjects:
      mergeObjType_ = a < 1 ? qxobjMergeField : HostEnum(a, qxobjCondition);
      mergeOptions_.Put(qxrequireMergeFlag, b >= 1);
      break;
    case kCmdTextExtent: return TextExtentInTwips(editor_, a);
    case kCmdPageNumber: return editor_.ActiveParagraph() ? editor_.CPPagenrAsDisplayed() : -1;
    case kCmdFeatures: return FeaturesOfText(editor_.FirstPar());
    case kCmdTypeVersion: TypeLibraryVersion(editor_, a == 1); break;
    case kCmdDummyText: TypeDummyText(editor_, a, b); break;
    case kCmdLogging: SwitchLogging(a != 0, b); break;
  }
  return -1;
}

Status TQXMemo::TextCommand(int32_t id, int32_t param1, int32_t param2, int32_t* result) {
  if (!result) return RefuseWithoutResult();
  *result = -1;
  return Read([&] { *result = Command(id, param1, param2); });
}

}  // namespace vexa
