/*
 * Answers for the editor's option sets and carries the document's settings from the time before
 * there is a document into the one that is made. Each getter and setter of a setting first asks
 * whether it is staging, and then works either on an optional in Staged or on the document. A
 * changed format set also marks the paragraphs for measuring and requests a layout.
 * LoadPropertiesFromDFM passes the staged values through these same setters, which works only
 * because it declares the values loaded meanwhile. Loaded ends the staging for good.
 */
#include "editor/base/editor_options.h"

#include <utility>

#include "editor/editor.h"
#include "platform/runtime/scope_exit.h"
#include "wordproc/core/document/contents.h"
#include "wordproc/core/properties/extra_data.h"

namespace vexa {

// An empty optional means that nobody has set the value, which differs from a value set to its
// default: LoadPropertiesFromDFM skips most of the empty ones. The values are copied out and stay
// here, so a document that the editor makes later receives them again.
struct EditorOptions::Staged {
  std::optional<TQXFormatOptions> formatOptions;
  std::optional<TQXFormatOptionsEx> formatOptionsEx;
  std::optional<TQXFormatOptionsEx2> formatOptionsEx2;
  std::optional<TQXFormatOptionsEx3> formatOptionsEx3;
  std::optional<TQXWebPageFormat> asWebpage;
  std::optional<TQXObjectWriteRTFModeGlobal> writeObjectMode;
  decltype(Document::OnRequestStyleEvent) onRequestStyle;
  std::optional<TTextHeader> header;
  std::optional<TQXRTFExtraDataCollection> variables;
  std::optional<TQXPrintParameter> printParameter;
};

EditorOptions::EditorOptions(TComponent* owner) : EditorBase(owner), staged_(std::make_unique<Staged>()) {}

// Defined here because the header only declares Staged and TQXRTFBlobContents, and unique_ptr
// needs the complete types to delete them.
EditorOptions::~EditorOptions() = default;

// ---- How the editor behaves ----

TQXEditOptions EditorOptions::EditOptions() const {
  // These are only masked out of the answer. The engine keeps the full set, so they return as soon
  // as the text is writable again.
  constexpr TQXEditOptions kChanging{
      qxTableResizing,   qxTableOneCellResizing, qxTableColumnResizing,  qxTableRowResizing,
      qxObjectMoving,    qxObjectResizingWidth,  qxObjectResizingHeight, qxObjectResizingKeepRatio,
      qxObjectSelecting, qxObjectDeletion};
  return Readonly() ? Memo()->EditOptions() - kChanging : Memo()->EditOptions();
}

void EditorOptions::SetEditOptionsEx(TQXEditOptionsEx options) {
  // Compared before the engine takes the new set, since Has reads the engine's current one. The
  // focus values are renewed afterwards, when the new option is already in force.
  const bool caretChanges = options.Has(qxDisableCaret) != Has(qxDisableCaret);
  Memo()->SetEditOptionsEx(options);
  if (caretChanges) SetFocusValues(true);
}

// Besides the protection flag this replaces the marks around insert points, whatever they were,
// and therefore lays out the whole document. InsertPointAttr goes through RTFData, so the call
// needs a document and has the engine make one if there is none.
void EditorOptions::SetFormCompletion(bool on) {
  TProtectProp protection = ProtectedProp();
  protection.Put(ppAllExceptForEditFields, on);
  SetProtectedProp(protection);
  InsertPointAttr()->code.openingText = on ? u"[" : u"«";
  InsertPointAttr()->code.closingText = on ? u"]" : u"»";
  ReformatAll({.initializeAll = true}, true);
}

bool EditorOptions::Inserting() const {
  // HasData is asked first because TextCursor would have the engine make a document just to answer
  // a query. Without one the answer is inserting.
  return !Memo()->HasData() || TextCursor()->switches.inserting;
}

void EditorOptions::SetInserting(bool inserting) {
  if (std::exchange(TextCursor()->switches.inserting, inserting) != inserting) Behaviour().UpdateCaretPos();
}

// ---- The document's settings ----

TQXFormatOptions EditorOptions::FormatOptions() const {
  // The default given here is only an answer. LoadPropertiesFromDFM does not write it, so a
  // document keeps its own format options when none were staged.
  return IsStaging() ? staged_->formatOptions.value_or(TQXFormatOptions{qxDisableAutosizeTables})
                     : RTFData()->FormatOptions();
}

TQXFormatOptionsEx EditorOptions::FormatOptionsEx() const {
  return IsStaging() ? staged_->formatOptionsEx.value_or(TQXFormatOptionsEx{}) : RTFData()->FormatOptionsEx();
}

TQXFormatOptionsEx2 EditorOptions::FormatOptionsEx2() const {
  return IsStaging() ? staged_->formatOptionsEx2.value_or(TQXFormatOptionsEx2{})
                     : RTFData()->FormatOptionsEx2();
}

TQXFormatOptionsEx3 EditorOptions::FormatOptionsEx3() const {
  return IsStaging() ? staged_->formatOptionsEx3.value_or(TQXFormatOptionsEx3{})
                     : RTFData()->FormatOptionsEx3();
}

TQXWebPageFormat EditorOptions::AsWebpage() const {
  return IsStaging() ? staged_->asWebpage.value_or(TQXWebPageFormat{}) : RTFData()->AsWebpage();
}

TQXObjectWriteRTFModeGlobal EditorOptions::WriteObjectMode() const {
  return IsStaging() ? staged_->writeObjectMode.value_or(wobRTF) : RTFData()->settings.writeObjectMode;
}

// This only sets the flag on each paragraph. The measuring itself is left to the layout that the
// callers request afterwards.
void EditorOptions::MeasureAllAgain() {
  for (TParagraph* par = RTFData()->FirstPar(); par; par = par->GlobalNext()) par->Include(paprMustInit);
}

void EditorOptions::SetFormatOptions(TQXFormatOptions options) {
  if (IsStaging()) {
    staged_->formatOptions = options;
    return;
  }
  // The old set is needed for three comparisons and must be read before the document takes the new
  // one. Unlike ChangeFormat, an equal set does not end the call here: it skips the marking but
  // still requests a layout.
  const TQXFormatOptions old = FormatOptions();
  if (options != old) MeasureAllAgain();
  // Measuring gave the document's direction to every paragraph.
  if (old.Has(qxWriteRightToLeft) && !options.Has(qxWriteRightToLeft))
    for (TParagraph* par = RTFData()->FirstPar(); par; par = par->GlobalNext()) par->Exclude(paprRightToLeft);
  RTFData()->SetFormatOptions(options);
  // When the screen resolution option flips, the document is told to update its reformat mode in
  // place of the plain layout request.
  if (options.Has(qxfAlwaysFormatWithScreenRes) == old.Has(qxfAlwaysFormatWithScreenRes))
    DelayedReformat(false);
  else
    RTFData()->UpdateReformatMode();
}

// For the settings after whose change all text is measured again.
template <class Options>
void EditorOptions::ChangeFormat(std::optional<Options>& staged, Options current, Options wanted,
                                 void (Document::*set)(Options)) {
  // The callers evaluate the current value before the call, but it matters only outside staging.
  // There an equal value costs nothing: no paragraph is marked and no layout requested.
  if (IsStaging()) {
    staged = wanted;
  } else if (wanted != current) {
    MeasureAllAgain();
    (RTFData()->*set)(wanted);
    DelayedReformat(false);
  }
}

void EditorOptions::SetFormatOptionsEx(TQXFormatOptionsEx options) {
  ChangeFormat(staged_->formatOptionsEx, FormatOptionsEx(), options, &Document::SetFormatOptionsEx);
}

void EditorOptions::SetFormatOptionsEx2(TQXFormatOptionsEx2 options) {
  ChangeFormat(staged_->formatOptionsEx2, FormatOptionsEx2(), options, &Document::SetFormatOptionsEx2);
}

void EditorOptions::SetFormatOptionsEx3(TQXFormatOptionsEx3 options) {
  ChangeFormat(staged_->formatOptionsEx3, FormatOptionsEx3(), options, &Document::SetFormatOptionsEx3);
}

void EditorOptions::SetAsWebpage(TQXWebPageFormat format) {
  ChangeFormat(staged_->asWebpage, AsWebpage(), format, &Document::SetAsWebpage);
}

// Only stored, with no paragraph marked and no layout requested.
void EditorOptions::SetWriteObjectMode(TQXObjectWriteRTFModeGlobal mode) {
  if (IsStaging())
    staged_->writeObjectMode = mode;
  else
    RTFData()->settings.writeObjectMode = mode;
}

void EditorOptions::SetOnRequestStyle(decltype(Document::OnRequestStyleEvent) handler) {
  (IsStaging() ? staged_->onRequestStyle : RTFData()->OnRequestStyleEvent) = std::move(handler);
}

// Asks ValuesLoaded alone, not IsStaging: once the values are loaded, RTFData makes a document if
// need be and its header is returned. Before that the first call creates the staged header, so
// even reading it makes LoadPropertiesFromDFM assign it to the document. A pointer taken while
// staging stays on the staged copy; fetch it again after loading. RTFVariables and PrintParameter
// work alike.
TTextHeader* EditorOptions::Header() {
  if (ValuesLoaded()) return RTFData()->Header();
  return staged_->header ? &*staged_->header : &staged_->header.emplace(nullptr);
}

TQXRTFExtraDataCollection* EditorOptions::RTFVariables() {
  if (ValuesLoaded()) return RTFData()->RTFVariables();
  return staged_->variables ? &*staged_->variables : &staged_->variables.emplace();
}

TQXPrintParameter* EditorOptions::PrintParameter() {
  if (ValuesLoaded()) return RTFData()->PrintParameter();
  return staged_->printParameter ? &*staged_->printParameter : &staged_->printParameter.emplace();
}

TQXRTFBlobContents& EditorOptions::RTFText() {
  // Made on first use, so Loaded can tell from the null pointer that nobody has asked for a text.
  if (!rtfText_) rtfText_ = std::make_unique<TQXRTFBlobContents>(Memo());
  return *rtfText_;
}

void EditorOptions::LoadPropertiesFromDFM() {
  if (!Memo()->HasData()) return;
  // An editor that was staging all along gives the document its own defaults too; a dynamic one only what it
  // was told.
  const bool wasLoaded = ValuesLoaded();
  // Set up before the flag is changed, so that the former state comes back even when a setter
  // throws.
  const ScopeExit restore([&] { SetValuesLoaded(wasLoaded); });
  // With the flag still false the setters below would find themselves staging and write the values
  // back into staged_ instead of into the document.
  SetValuesLoaded(true);
  const Staged& staged = *staged_;
  if (staged.header) Header()->Assign(&*staged.header);
  if (staged.variables) RTFVariables()->Assign(*staged.variables);
  if (staged.printParameter) PrintParameter()->Assign(*staged.printParameter);
  if (staged.formatOptions) SetFormatOptions(*staged.formatOptions);
  if (staged.formatOptionsEx || !wasLoaded)
    SetFormatOptionsEx(staged.formatOptionsEx.value_or(TQXFormatOptionsEx{}));
  if (staged.formatOptionsEx2 || !wasLoaded)
    SetFormatOptionsEx2(staged.formatOptionsEx2.value_or(TQXFormatOptionsEx2{}));
  if (staged.formatOptionsEx3) SetFormatOptionsEx3(*staged.formatOptionsEx3);
  if (staged.asWebpage) SetAsWebpage(*staged.asWebpage);
  if (staged.writeObjectMode) SetWriteObjectMode(*staged.writeObjectMode);
  // An empty handler is not passed on, so one that the document already has stays.
  if (staged.onRequestStyle) SetOnRequestStyle(staged.onRequestStyle);
}

void EditorOptions::Loaded() {
  if (!allowMultiView) CheckHasBody();
  // Tests the pointer itself, since RTFText() would create the object. Without a text the editor
  // starts through DoClear, so OnClear fires here too.
  if (rtfText_ && !rtfText_->Empty()) {
    needInitRTFData_ = true;
    rtfText_->ApplyDontLoadVars();
  } else {
    DoClear();
  }
  // Comes before the state message, so that whoever reacts to it reads and writes the document's
  // settings and not the staged ones.
  SetValuesLoaded(true);
  DoUpdateState(qxAfterLoaded);
}

}  // namespace vexa
