// Fields that the reader of a PDF can fill in. They are made by command records, written while a page is
// painted.
#pragma once

#include "wordproc/core/paragraph/paragraph_types.h"
#include "wordproc/core/textobjects/object.h"

namespace vexa {

enum TQXOEditControlPDFFont : uint8_t { qxecHelvetica, qxecTimes, qxecCourier, qxecZapfDingbats };

enum TQXOEditControlPDFFlag : uint8_t { qxecAutosizeFont, qxecAlignRight, qxecAlignCenter, qxecDrawBorder };
using TQXOEditControlPDF = Set<TQXOEditControlPDFFlag>;

// A text field, named by ObjName. On the screen it is a red frame, or an editor in a paragraph of its own.
class TQXOEditControl : public TQXObject {
 public:
  using TQXObject::TQXObject;
  static const TQXObjectClass kClass;
  const TQXObjectClass& Class() const override { return kClass; }

  TStringList& Text() { return text_; }
  const std::u16string& Hint() const { return hint_; }
  void SetHint(std::u16string_view hint) { hint_ = hint; }
  bool Multiline() const { return multiline_; }
  void SetMultiline(bool multiline) { multiline_ = multiline; }
  int FontSize() const { return fontSize_; }  // points; 0 takes it from the height
  void SetFontSize(int points);               // above 0 it ends qxecAutosizeFont
  TQXOEditControlPDFFont PDFFont() const { return pdfFont_; }
  void SetPDFFont(TQXOEditControlPDFFont font) { pdfFont_ = font; }
  TQXOEditControlPDF PDFOptions() const { return pdfOptions_; }
  void SetPDFOptions(TQXOEditControlPDF options) { pdfOptions_ = options; }

  TQXObjectStates GetState() const override;
  // The one that is there for an empty class, else one of that class; nullptr when none is registered.
  TQuorileInplaceEditorAbstractBase* InplaceEditor(std::u16string_view inplaceClass) override;
  bool Edit() override;
  bool HandleClickEvent(int x, int y, TQXTextObj* textObj) override;
  void Paint(TCanvas& canvas, const TQXRect& bounds, TQXTextObj* textObj,
             TQXTextObjectPaintModes modes) override;

 protected:
  void WriteProps(ComponentWriter& out) const override;
  void ReadProps(const StoredComponent& in) override;

 private:
  TQuorileInplaceEditorAbstractBase* HostedEditor() const;
  void PaintEditor(TCanvas& canvas, const TQXRect& bounds, TQXTextObj* textObj);
  void WriteFieldRecords(DeviceContext& dc, const TQXRect& bounds) const;

  TStringList text_;
  std::u16string hint_;
  int fontSize_ = 0;
  bool multiline_ = false;
  TQXOEditControlPDFFont pdfFont_ = qxecHelvetica;
  TQXOEditControlPDF pdfOptions_{qxecAutosizeFont};
  ParagraphPtr editorParagraph_;
};

// Makes a field of a text object that is named "FORMCHECKBOX" or "FORMEDITFIELD", in the font of the canvas.
// False for any other. The text of an edit field stands on the bottom of the bounds.
bool QXFormFieldPaint(TCanvas& canvas, const TQXTextObj& textObj, const TQXRect& bounds);

}  // namespace vexa
