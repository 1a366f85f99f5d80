// What the work on a document asks whoever holds its editor, and tells them.
//
// An event is declared here and nowhere else. Engines and documents raise it where it arises; they have a
// reference to the record of their editor. The host's editor fills the record
// (host/editor/editor_events.cpp).
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "wordproc/core/basics/document_kinds.h"
#include "wordproc/core/cursor/text_place.h"
#include "wordproc/core/fwd.h"

namespace vexa {

class TCanvas;
struct TQXMeasurePageParam;

struct EngineEvents {
  using Document = TQXRTFDataCollectionBase;

  // ---- Layout and painting ----

  std::function<void(TQXRTFDataBlock* block, TParagraph& par)> BeforeInitializePar;  // before it is measured
  std::function<void(TQXMeasurePageParam& page)> OnMeasureTextPage;
  // The page counts from 1 here. Without useThis, the text serves only when the document has none that fits.
  std::function<void(Document&, TextPlace formatted, int pageNr, TQXPagePropertyKind, bool& isLastPage,
                     bool& useThis, TQXRTFDataBlock*& specialText)>
      OnGetSpecialText;
  // Width and height are pixels, and -1 until the handler gives them.
  using TextOfObject =
      std::function<void(TCanvas* canvas, TQXTextObj& object, std::u16string& text, int& width, int& height,
                         TQXTextObj*& paintObject, int xRes, int yRes)>;
  TextOfObject OnTextObjGetText, OnHyperlinkObjGetText;

  // ---- Loading and saving ----

  std::function<void(Document&, TQXCustomTextReader*, std::u16string_view loadPath, std::u16string_view url,
                     std::string& loaded, bool& ok)>
      OnRequestHTTPString;
  std::function<void(Document&, TQXCustomTextReader*, std::u16string_view loadPath, std::u16string_view url,
                     TQXTextObj*, bool& ok)>
      OnRequestHTTPImage;
  std::function<void(Document&, TQXCustomTextWriter&, TQXTextObj*, bool& dontSave)> OnPrepareImageforSaving;
  std::function<void(Document&, TQXCustomTextWriter&, TQXTextObj*)> AfterImageSaving;
};

}  // namespace vexa
