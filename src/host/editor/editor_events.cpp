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
#include "wordproc/core/textobjects/field_around_result.h"

namespace vexa {

// What engine and documents raise, as the host gets it.
void TQXDllRichText::FillEvents() {
  events.BeforeInitializePar = [this](TQXRTFDataBlock*, TParagraph& par) {
    Logged(u"Exception BeforeInitializePar = ", [&] {
      const BusyText busy(par.Document(), &par);
      if (const HostEvents host = link_.ParentEvents(EventSelector::InitializePar))
        host.InitializePar(Interfaces().Bind(par).object);
    });
  };
  events.OnMeasureTextPage = [this](TQXMeasurePageParam& page) { DoMeasureTextPage(page); };
  events.OnGetSpecialText = [this](Document& document, TextPlace, int pageNr, TQXPagePropertyKind kind, bool&,
                                   bool& useThis, TQXRTFDataBlock*& specialText) {
    DoGetSpecialText(document, pageNr, kind, useThis, specialText);
  };
  events.OnTextObjGetText = [this](TCanvas*, TQXTextObj& object, std::u16string& text, auto&&...) {
    DoTextObjGetText(object, text);
  };
  events.OnHyperlinkObjGetText = [this](TCanvas* canvas, TQXTextObj& object, std::u16string& text,
                                        auto&&...) { DoHyperlinkObjGetText(canvas, object, text); };
  events.OnRequestHTTPImage = [this](Document&, TQXCustomTextReader*, std::u16string_view loadPath,
                                     std::u16string_view url, TQXTextObj* object,
                                     bool& ok) { AskHostForImage(loadPath, url, object, ok); };
  events.OnRequestHTTPString = [this](Document& document, TQXCustomTextReader*, std::u16string_view loadPath,
                                      std::u16string_view url, std::string& loaded,
                                      bool& ok) { DoRequestHTTPString(document, loadPath, url, loaded, ok); };
  events.OnPrepareImageforSaving = [this](Document& document, TQXCustomTextWriter& writer, TQXTextObj* object,
                                          bool& dontSave) {
    Logged(u"Exception ParpareImageForSaving = ", [&] {
      const BusyText busy(&document);
      if (const HostEvents host = link_.ParentEvents(); host && object)
        host.BeforeSaveImage(Interfaces().Bind(writer).object, Interfaces().Bind(*object).object, dontSave);
    });
  };
  events.AfterImageSaving = [this](Document& document, TQXCustomTextWriter&, TQXTextObj* object) {
    Logged(u"Exception AfterSaveImage = ", [&] {
      const BusyText busy(&document);
      if (const HostEvents host = link_.ParentEvents(); host && object)
        host.AfterSaveImage(Interfaces().Bind(*object).object);
    });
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
  page.paper.left = page.paper.right = (page.paper.left + page.paper.right) / 2;
  page.changed = true;
}

void TQXDllRichText::DoMeasureTextPage(TQXMeasurePageParam& page) {
  Logged(u"Exception MeasurePage = ", [&] {
    const BusyText busy(RTFData());
    FoldFirstPage(page);
    if (interfaces_ && interfaces_->ShapePage(page)) return;
    if (const HostEvents host = link_.ParentEvents(EventSelector::MeasurePage))
      host.MeasurePage(page.pageNr, Interfaces().Bind(page).object);
  });
}

// The host finds the text in the object's parameters. It stays there only if the host has changed it: else a
// page number would be the same on all pages.
void TQXDllRichText::DoTextObjGetText(TQXTextObj& object, std::u16string& text) {
  if (TQXTextObjTypes{qxobjHyperlink, qxobjBookmark, qxobjReference}.Has(object.ObjType())) return;
  const bool aroundResult = IsFieldAroundResult(object);
  if (aroundResult && object.Has(qxobjIsClosing)) return;
  Logged(u"Exception TextObjGetText = ", [&] {
    const BusyText busy(object.DataCollection());
    const HostEvents host = link_.ParentEvents();
    if (!host) return;
    // The saved result of a calculated field must not hide the new one.
    const std::u16string own = object.Params();
    const bool lent = own.empty() || (object.ObjType() == qxobjTextObject && !text.empty() && text != own);
    const std::u16string offered = aroundResult && lent ? object.EmbeddedText() : text;
    if (lent) object.SetParams(offered);
    const ScopeExit takeBack([&] {
      if (lent && object.Params() == offered) object.SetParams(own);
    });
    host.TextObjectGetText(Memo()->CurrPaintedObjPageNumber(), Interfaces().Bind(object).object);
    if (aroundResult && lent && object.Params() == offered) return;
    text = object.Params();
    if (aroundResult && text.empty()) object.SetParams(text = u" ");  // an answer, too
  });
}

void TQXDllRichText::DoHyperlinkObjGetText(TCanvas* canvas, TQXTextObj& object, std::u16string& text) const {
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
}

// ---- Images and linked files ----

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

void TQXDllRichText::DoRequestHTTPString(Document& document, std::u16string_view loadPath,
                                         std::u16string_view url, std::string& loaded, bool& ok) {
  Logged(u"Exception RequestLinkedCSS = ", [&] {
    const BusyText busy(&document);
    const HostEvents host = link_.ParentEvents();
    if (!host) return;
    const HostReference<TIMemoryStream> stream = TIMemoryStream::Create();
    host.LoadExtString(loadPath, url, stream.Get(), ok);
    if (ok) loaded = stream->MemoryStream().Bytes();
  });
}

// ---- Tables ----

void TQXDllRichText::DoCreateNewCell(int rowNr, int colNr, TParagraph& cell, int param, bool& abort) {
  const HostEvents host = link_.ParentEvents();
  if (!host) return;
  const EventBinding bound = Interfaces().Bind(cell);
  host.CreateNewCell(colNr, rowNr, bound.object, bound.attributes, param, abort);
}

}  // namespace vexa
