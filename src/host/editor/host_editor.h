// The editor that a host link drives. It turns the questions of the document, the formatter, the painter, the
// readers and the writers into host events. What goes wrong in those is logged and goes no further.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "editor/editor.h"
#include "host/editor/editor_interfaces.h"
#include "host/link/host_link.h"
#include "platform/properties/string_list.h"

namespace vexa {

class TQXDllRichText : public TQXCustomRtfEdit {
 public:
  // It has no window, and shows the document that the link has selected for it.
  TQXDllRichText(TQXDLLEventObj& link, TCOMEditDataRange which);
  ~TQXDllRichText() override;
  const ClassInfo& Class() const override { return kClass; }
  static const ClassInfo kClass;

  TQXDLLEventObj& OwnerObj() const { return link_; }
  bool IsSecond() const { return which_ == qxSecondEditor; }
  int Panel_EditorNo() const { return IsSecond() ? 2 : 1; }
  EditorInterfaces& Interfaces();

  // ---- Commands (host_editor.cpp) ----

  void Clear() override;  // keeps the styles that the host has made
  void SetFocus() override;
  bool CopyToClipboard(bool completeText = false) override;
  bool CutToClipboard() override;
  bool PasteFromClipboard(TQXPasteTextMode mode = qxPasteStandard) override;
  int FontListAssign(TStringList& list, TQXFontListAssignMode modes) override;
  void ProcessUpdate(int code, int param = 0) override;
  void DoChangeScrollPosition(bool horizontal, bool& ignore) override;
  void DoClear() override;
  void Suspend(bool suspend) { suspended += suspend ? 1 : -1; }
  void DebugShowParProps();  // logs the attributes of the cursor's paragraph and of those around it

  // ---- Questions to the host (editor_events.cpp) ----

  // Hosts get one such request at a time, from whichever threads.
  void AskHostForImage(std::u16string_view loadPath, std::u16string_view url, TQXTextObj* object, bool& ok);
  // What the host throws here ends the building of the table.
  void DoCreateNewCell(int rowNr, int colNr, TParagraph& cell, int param, bool& abort);

  // ---- Mail merge (reports/editor_merge.cpp). Each field is offered to the editor's events, then to the
  // host. ----

  void MergeTextEx(std::u16string_view fieldName, std::u16string_view fieldCommand,
                   TQXTextObjType mergeObjType, TQXMergeTextOptions options) override;
  void MailMergeCallBack(std::u16string_view name, TQXMMInsertTextContents& contents) override;

  // ---- What the host sets through its objects ----

  std::u16string syncronize;  // a format: while this editor has the focus, the other one follows its text
  // The character that ends the links of a relation or a style, while their codes are shown.
  struct HyperlinkSymbol {
    std::u16string key, fontName;
    char16_t character;
  };
  std::vector<HyperlinkSymbol> hyperlinkSymbolTags;
  TStringList presetFontList;  // unless it is empty, the only fonts that are offered beside the favourites
  bool duplicateWithText = false;  // copies of table rows
  bool disablePopup = false;
  bool ctl3D = true;  // no window has a border that would show it

 private:
  void DoGetSpecialText(Document& document, int pageNr, TQXPagePropertyKind kind, bool& useThis,
                        TQXRTFDataBlock*& specialText);
  void DoTextObjGetText(TQXTextObj& object, std::u16string& text);
  void DoHyperlinkObjGetText(TCanvas* canvas, TQXTextObj& object, std::u16string& text) const;
  void DoMeasureTextPage(TQXMeasurePageParam& page);
  void DoRequestHTTPString(Document& document, std::u16string_view loadPath, std::u16string_view url,
                           std::string& loaded, bool& ok);
  void FillEvents();
  void FoldFirstPage(TQXMeasurePageParam& page) const;
  void CopyTextToOtherEditor();

  TQXDLLEventObj& link_;
  const TCOMEditDataRange which_;
  std::unique_ptr<EditorInterfaces> interfaces_;
};

}  // namespace vexa
