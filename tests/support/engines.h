// A painting engine with a document, for tests of measuring, layout and painting.
#pragma once

#include <memory>
#include <string_view>

#include "support/documents.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/engine/paint/engine_paint.h"

namespace vexa {

//   TestEngine test(u"first paragraph\nsecond");
//   test.Par(1).Append(u" in bold", test.Attr(u"Arial", 12, {afsBold}));
//   test.Layout();
//
// The document is laid out at 600 dots an inch. Text without attributes is Arial of 12 points, whose em is
// 100 pixels; a character of Courier New at that size is 60 pixels wide.
class TestEngine {
 public:
  static constexpr int kResolution = 600;

  explicit TestEngine(std::u16string_view lines = {}) : TestEngine(DocumentWithText(lines)) {}
  explicit TestEngine(std::unique_ptr<TQXRTFDataCollectionBase> made) : document(std::move(made)) {
    Props().SetXPixelsPerInch(kResolution);
    Props().SetYPixelsPerInch(kResolution);
    document->ANSITextAttr()->SetFontName(u"Arial");
    document->ANSITextAttr()->SetFontSize(12);
    if (Par().IsEmpty())
      Par().SetLoadedCharAttr(0);  // an empty paragraph at the cursor has taken the two above
    engine.SetRTFDataOrProps(document.get(), nullptr);
  }

  TQXRTFProps& Props() const { return *document->RTFProps(); }
  TQXRTFDataBlock& Body() const { return *document->Body(); }
  TParagraph& Par(int index = 0) const { return *Body().FirstPar()->Sibling(index); }  // of the top level

  // An index of the attribute table.
  uint32_t Attr(const TQXCharAttr& record) const { return Props().Attributes().GetIndex(record); }
  uint32_t Attr(std::u16string_view font, double points = 12, WrtStyle styles = {}) const {
    TQXCharAttr record;
    record.Set(attr::CharFont, Props().AddFontName(font));
    record.Set(attr::CharFontSize, static_cast<int>(points * 100));
    if (!styles.Empty()) record.DecideStyles(styles, styles);
    return Attr(record);
  }

  // Measures the characters of one paragraph, without any layout.
  TParagraph& Measure(TParagraph& par) {
    engine.InitializePar(par.RTFData(), &par, 0, par.CharCount());
    return par;
  }

  // Shows the body and lays the whole document out.
  void Layout() {
    engine.SetDisplayedText(&Body());
    engine.ReformatAll();
  }

  const std::unique_ptr<TQXRTFDataCollectionBase> document;
  TQXRTFEnginePaint engine;
};

}  // namespace vexa
