#include "host/editor/host_editor.h"

#include "host/link/log.h"
#include "host/reports/report_object.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/engine/base/engine_document.h"

namespace vexa {
namespace {

void LogUpdateRequest(std::u16string_view stage, int code, int param) {
  if (QXLogging && (QXLogDetails & kLogUpdateRequests))
    WriteLog(u"    <<< " + std::u16string(stage) + u" UPDATE " + IntToStr16(code) + u" + " +
             IntToStr16(param));
}

std::u16string DebugLines(const TParagraph& par) {
  std::u16string text;
  if (par.Has(qxstystateDebugLock)) text += u"LOCKED: ";
  if (par.Has(paprIsHeader)) text += u"HEADER ";
  if (par.Has(paprIsFooter)) text += u"FOOTER ";
  text += par.AClass() + u" " + FromSystem(par.AGetQXSS({.names = true})) + u"\r\n";
  if (par.Style() != 0) text += u"        Style=" + par.ABaseStyleString() + u"\r\n";
  return text;
}

}  // namespace

const ClassInfo TQXDllRichText::kClass{"TQXDllRichText"};

TQXDllRichText::TQXDllRichText(TQXDLLEventObj& link, TCOMEditDataRange which) : link_(link), which_(which) {
  FillEvents();
  SetEditOptionsEx(EditOptionsEx() | TQXEditOptionsEx{qxScrollLineWise, qxZoomWithMouseWheel});
  SetWriteObjectMode(wobRTF);
  input.popupAfterMouseDownWord = true;
  Memo()->spellCheckStrategie = qxspCheckInInitAndPaint;
  Memo()->SetViewOptions(ViewOptions() | TQXViewOptions{qxTraditionalMisspellMarkers});
  Memo()->SetViewOptionsEx({qxDisableColorInTableOfContents, qxPaintPageShade});
  // A document of the link keeps its own format options.
  SetFormatOptionsEx2(FormatOptionsEx2() |
                      TQXFormatOptionsEx2{qxfUseKerning, qxfSectionsWithPagesizeStartNewPage});
  if (Document* document = link.SelectedRTFDataCol(which)) SetRTFData(document);
  _MakeDynamic();
}

TQXDllRichText::~TQXDllRichText() {
  BeforeDestruction();
}

EditorInterfaces& TQXDllRichText::Interfaces() {
  if (!interfaces_)
    interfaces_ =
        QXMakeEditorInterfacesHook ? QXMakeEditorInterfacesHook(*this) : std::make_unique<EditorInterfaces>();
  return *interfaces_;
}

void TQXDllRichText::Clear() {
  ClearEx({.styles = StylesFate::TextsGo});
}

void TQXDllRichText::DoClear() {
  if (link_.HasReports()) link_.Reports().Engine().ForgetStoredValues();
  TQXCustomRtfEdit::DoClear();
}

void TQXDllRichText::SetFocus() {
  Logged(u"Exception SetFocus = ", [&] { TQXCustomRtfEdit::SetFocus(); });
}

bool TQXDllRichText::CopyToClipboard(bool completeText) {
  bool done = false;
  Logged(u"Exception CopyToClipboard  = ", [&] { done = TQXCustomRtfEdit::CopyToClipboard(completeText); });
  return done;
}

bool TQXDllRichText::CutToClipboard() {
  bool done = false;
  Logged(u"Exception CutToClipboard  = ", [&] { done = TQXCustomRtfEdit::CutToClipboard(); });
  return done;
}

bool TQXDllRichText::PasteFromClipboard(TQXPasteTextMode mode) {
  bool done = false;
  Logged(u"Exception PasteFromClipboard  = ", [&] { done = TQXCustomRtfEdit::PasteFromClipboard(mode); });
  return done;
}

int TQXDllRichText::FontListAssign(TStringList& list, TQXFontListAssignMode modes) {
  const int favourites = TQXCustomRtfEdit::FontListAssign(list, modes);
  for (int i = list.Count() - 1; i >= favourites && presetFontList.Count() > 0; --i)
    if (presetFontList.IndexOf(list.Line(i)) < 0) list.Delete(i);
  return favourites;
}

void TQXDllRichText::ProcessUpdate(int code, int param) {
  Logged(u"Exception DoUpdate ", [&] {
    LogUpdateRequest(u"START", code, param);
    TQXCustomRtfEdit::ProcessUpdate(code, param);
    if (code == QXUPD_SYNCRONIZE && !syncronize.empty() && Focused()) CopyTextToOtherEditor();
    LogUpdateRequest(u"END", code, param);
  });
}

void TQXDllRichText::CopyTextToOtherEditor() {
  TQXDllRichText& other = link_.Edit(!IsSecond());
  if (other.RTFData() == RTFData()) return;
  TMemoryStream text;
  if (!SaveToStream(text, syncronize)) return;
  text.SetPosition(0);
  const int position = other.CPPosition();
  other.WritingAttr().Clear();
  other.ClearBody();
  other.LoadFromStream(text, other.syncronize.empty() ? u"ANSI" : other.syncronize);
  other.SetCPPosition(position);
}

void TQXDllRichText::DoChangeScrollPosition(bool horizontal, bool& ignore) {
  TQXCustomRtfEdit::DoChangeScrollPosition(horizontal, ignore);
  if (!horizontal && !ignore) link_.DoScrollEditor(Panel_EditorNo());
}

void TQXDllRichText::DebugShowParProps() {
  std::u16string text;
  for (const TParagraph* par = ActiveParagraph(); par; par = par->ParentPar()) text += DebugLines(*par);
  LogAndDebug(text);
  Invalidate();
}

}  // namespace vexa
