// The questions that a host editor passes on to the host.
#include <algorithm>
#include <mutex>

#include "host/editor/host_editor.h"
#include "host/link/host_streams.h"
#include "host/link/log.h"
#include "platform/runtime/numbers.h"
#include "platform/runtime/scope_exit.h"
#include "platform/text/unicode.h"
#include "wordproc/core/interfaces/busy_text.h"

namespace vexa {

void TQXDllRichText::DocumentAttached(Document& document) {
  TQXCustomRtfEdit::DocumentAttached(document);
  document.OnGetSpecialText = [](Document& asking, TextPlace, int pageNr, TQXPagePropertyKind kind, bool&,
                                 bool& useThis, TQXRTFDataBlock*& specialText) {
    if (auto* editor = As<TQXDllRichText>(EditorOf(asking)))
      editor->DoGetSpecialText(asking, pageNr, kind, useThis, specialText);
  };
}

// ---- Layout and painting ----

void TQXDllRichText::DoGetSpecialText(Document& document, int pageNr, TQXPagePropertyKind kind, bool& useThis,
                                      TQXRTFDataBlock*& specialText) {
  constexpr int kAsUsual = -1, kNone = 0;
  Logged(u"Exception GetSpecialText = ", [&] {
    const BusyText busy(&document);
    auto use = [&](TQXRTFDataBlock* block) {
      specialText = block;
      useThis = true;
    };
    if (interfaces_ && interfaces_->LeavesNoRoomFor(kind, pageNr)) use(nullptr);
    int id = kAsUsual;
    link_.ParentEvents(EventSelector::SpecialText).GetSpecialText(pageNr, kind, id);
    if (id == kNone) use(nullptr);
    // The body cannot be laid out inside its own page.
    if (TQXRTFDataBlock* block = id > 0 ? document.FindItemID(id) : nullptr;
        block && block->Kind() != qxIsBody)
      use(block);
  });
}

void TQXDllRichText::FoldFirstPage(TQXMeasurePageParam& page) const {
  constexpr double kTwipsPerPixel = 2.4;
  if (page.pageNr != 1 || link_.pixFoldWidth <= 0) return;
  page.colCount = 2;
  page.colMargin = Round((double(link_.pixFoldWidth) + link_.pixFoldMarg) * kTwipsPerPixel);
  page.colMode = 1;
  page.marginLeft = page.marginRight = (page.marginLeft + page.marginRight) / 2;
  page.changed = true;
}

void TQXDllRichText::DoMeasureTextPage(TQXMeasurePageParam& page) {
  TQXCustomRtfEdit::DoMeasureTextPage(page);
  Logged(u"Exception MeasurePage = ", [&] {
    const BusyText busy(RTFData());
    FoldFirstPage(page);
    if (interfaces_ && interfaces_->ShapePage(page)) return;
    if (const HostEvents host = link_.ParentEvents(EventSelector::MeasurePage))
      host.MeasurePage(page.pageNr, Interfaces().Bind(page).object);
  });
}

void TQXDllRichText::DoBeforeInitializePar(TQXRTFDataBlock* block, TParagraph& par) {
  TQXCustomRtfEdit::DoBeforeInitializePar(block, par);
  Logged(u"Exception BeforeInitializePar = ", [&] {
    const BusyText busy(par.Document(), &par);
    if (const HostEvents host = link_.ParentEvents(EventSelector::InitializePar))
      host.InitializePar(Interfaces().Bind(par).object);
  });
}

// The host finds the text in the object's parameters. It stays there only if the host has changed it: else a
// page number would be the same on all pages.
void TQXDllRichText::DoTextObjGetText(TQXTextObj& object, std::u16string& text) {
  if (TQXTextObjTypes{qxobjHyperlink, qxobjBookmark, qxobjReference}.Has(object.ObjType())) return;
  Logged(u"Exception TextObjGetText = ", [&] {
    const BusyText busy(object.DataCollection());
    const HostEvents host = link_.ParentEvents();
    if (!host) return;
    // The saved result of a calculated field must not hide the new one.
    const std::u16string own = object.Params();
    const bool lent = own.empty() || (object.ObjType() == qxobjTextObject && !text.empty() && text != own);
    if (lent) object.SetParams(text);
    const ScopeExit takeBack([&, offered = text] {
      if (lent && object.Params() == offered) object.SetParams(own);
    });
    host.TextObjectGetText(Memo()->CurrPaintedObjPageNumber(), Interfaces().Bind(object).object);
    text = object.Params();
  });
}

void TQXDllRichText::DoHyperlinkObjGetText(TCanvas* canvas, TQXTextObj& object, std::u16string& text,
                                           int& width, int& height, TQXTextObj*& paintObject, int xRes,
                                           int yRes) {
  if (object.IsStartTag()) {
    text.clear();
  } else if (const TQXTextObj* opening = hyperlinkSymbolTags.empty() ? nullptr : object.StartTag()) {
    std::u16string key = opening->GetExtraProp(u"rel");
    if (key.empty()) key = opening->StyleName();
    const auto symbol =
        std::ranges::find_if(hyperlinkSymbolTags, [&](auto& each) { return SameText(each.key, key); });
    if (symbol != hyperlinkSymbolTags.end() && symbol->character != 0) {
      text = symbol->character;
      if (canvas) {
        canvas->Font().SetColour(0);
        canvas->Font().SetName(symbol->fontName);
      }
    }
  }
  TQXCustomRtfEdit::DoHyperlinkObjGetText(canvas, object, text, width, height, paintObject, xRes, yRes);
}

// ---- Images and linked files ----

void TQXDllRichText::DoPrepareImageforSaving(Document& document, TQXCustomTextWriter& writer,
                                             TQXTextObj* object, bool& dontSave) {
  Logged(u"Exception ParpareImageForSaving = ", [&] {
    const BusyText busy(&document);
    if (const HostEvents host = link_.ParentEvents(); host && object)
      host.BeforeSaveImage(Interfaces().Bind(writer).object, Interfaces().Bind(*object).object, dontSave);
  });
  TQXCustomRtfEdit::DoPrepareImageforSaving(document, writer, object, dontSave);
}

void TQXDllRichText::DoAfterImageSaving(Document& document, TQXCustomTextWriter& writer, TQXTextObj* object) {
  Logged(u"Exception AfterSaveImage = ", [&] {
    const BusyText busy(&document);
    if (const HostEvents host = link_.ParentEvents(); host && object)
      host.AfterSaveImage(Interfaces().Bind(*object).object);
  });
  TQXCustomRtfEdit::DoAfterImageSaving(document, writer, object);
}

void TQXDllRichText::DoRequestHTTPImage(Document& document, TQXCustomTextReader* reader,
                                        std::u16string_view loadPath, std::u16string_view url,
                                        TQXTextObj* object, bool& ok) {
  TQXCustomRtfEdit::DoRequestHTTPImage(document, reader, loadPath, url, object, ok);
  AskHostForImage(loadPath, url, object, ok);
}

void TQXDllRichText::AskHostForImage(std::u16string_view loadPath, std::u16string_view url,
                                     TQXTextObj* object, bool& ok) {
  static std::recursive_mutex oneAtATime;
  Logged(u"Exception RequestLinkedImage = ", [&] {
    const BusyText busy(RTFData());
    const HostEvents host = link_.ParentEvents();
    if (!host || !object) return;
    const std::lock_guard lock(oneAtATime);
    host.LoadExtImage(loadPath, url, Interfaces().Bind(*object).object, ok);
  });
}

void TQXDllRichText::DoRequestHTTPString(Document& document, TQXCustomTextReader* reader,
                                         std::u16string_view loadPath, std::u16string_view url,
                                         std::string& loaded, bool& ok) {
  Logged(u"Exception RequestLinkedCSS = ", [&] {
    const BusyText busy(&document);
    const HostEvents host = link_.ParentEvents();
    if (!host) return;
    const HostReference<TIMemoryStream> stream = TIMemoryStream::Create();
    host.LoadExtString(loadPath, url, stream.Get(), ok);
    if (ok) loaded = stream->MemoryStream().Bytes();
  });
  TQXCustomRtfEdit::DoRequestHTTPString(document, reader, loadPath, url, loaded, ok);
}

// ---- Tables ----

void TQXDllRichText::DoCreateNewCell(int rowNr, int colNr, TParagraph& cell, int param, bool& abort) {
  const HostEvents host = link_.ParentEvents();
  if (!host) return;
  const EventBinding bound = Interfaces().Bind(cell);
  host.CreateNewCell(colNr, rowNr, bound.object, bound.attributes, param, abort);
}

}  // namespace vexa
