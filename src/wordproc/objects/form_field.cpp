#include "wordproc/objects/form_field.h"

#include <algorithm>
#include <cmath>

#include "platform/graphics/command_records.h"
#include "platform/graphics/matrix.h"
#include "platform/properties/component_stream.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"
#include "wordproc/core/basics/canvas_tools.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/paragraph/paragraph_object.h"

namespace vexa {
namespace {

// In the order of their enumerations.
constexpr std::string_view kFieldFontNames[] = {"qxecHelvetica", "qxecTimes", "qxecCourier",
                                                "qxecZapfDingbats"};
constexpr std::string_view kFieldFontShortNames[] = {"Helv", "Times", "Cour", "ZaDb"};
constexpr std::string_view kFieldOptionNames[] = {"qxecAutosizeFont", "qxecAlignRight", "qxecAlignCenter",
                                                  "qxecDrawBorder"};

// One without a name gets its number in the PDF.
std::u16string PdfFieldName(std::u16string_view name) {
  return std::u16string(Trim(name));
}

void SetNextField(DeviceContext& dc, record::FieldCommand command, std::string_view text) {
  QXGdiCommentText(dc, command, {}, text);
}

// The value may end with a quote of its own, which the text writers would take off.
void WriteTextField(DeviceContext& dc, const TQXRect& bounds, std::u16string_view name,
                    const std::u16string& value) {
  WriteCommandRecord(dc, record::TextField, bounds, ToUtf8(u'@' + PdfFieldName(name) + u'=' + value),
                     CommandText::Utf8);
}

void WriteCheckBox(DeviceContext& dc, const TQXTextObj& textObj, TQXRect box) {
  if (box.Height() > box.Width()) {
    box.top += (box.Height() - box.Width()) / 2;
    box.bottom = box.top + box.Width();
  }
  const bool on = QXGetFormCheckboxValue(&textObj, true);
  QXGdiCommentTextW(dc, record::CheckBox, box, PdfFieldName(textObj.Source()) + (on ? u"=1" : u"=0"));
}

// The units of the page are finer than those of its device.
int FontPoints(TCanvas& canvas) {
  const DeviceContext& dc = canvas.Context();
  const Matrix& toDevice = dc.ToDevice();
  const double height = std::abs(canvas.Font().Height()) * std::hypot(toDevice.m21, toDevice.m22);
  return std::max(Round(height * 72 / std::max(dc.DotsPerInch().y, 1)), 1);
}

// Viewers write the text of a field about a fifth of its size above the bottom, and centre it in a higher
// one.
TQXRect FieldAround(const TQXRect& text, int size, int points) {
  const int below = (points * 21 + 99) / 100;  // whole points, as the PDF engine has it
  const int bottom = text.bottom + MulDiv(size, below, points);
  return {text.left, bottom - MulDiv(size, points + below, points), text.right, bottom};
}

void WriteEditField(TCanvas& canvas, const TQXTextObj& textObj, const TQXRect& text) {
  DeviceContext& dc = canvas.Context();
  const std::u16string face = FoldAscii(canvas.Font().Name());
  const auto faceHas = [&](std::u16string_view part) { return face.find(part) != std::u16string::npos; };
  SetNextField(dc, record::FieldSetting, "RESET=1");
  SetNextField(dc, record::FieldFont, ToSystem(canvas.Font().Name()));
  if (faceHas(u"courier"))
    SetNextField(dc, record::StandardFieldFont, "Cour");
  else if (faceHas(u"times") || (faceHas(u"serif") && !faceHas(u"sans")))
    SetNextField(dc, record::StandardFieldFont, "Times");
  const int points = FontPoints(canvas);
  SetNextField(dc, record::FieldSetting, "SIZE=" + IntToStr(points));
  SetNextField(dc, record::FieldSetting, "CODEPAGE=" + IntToStr(SystemCodePage()));
  WriteTextField(dc, FieldAround(text, std::abs(canvas.Font().Height()), points), textObj.Source(),
                 textObj.Params());
}

}  // namespace

bool QXFormFieldPaint(TCanvas& canvas, const TQXTextObj& textObj, const TQXRect& bounds) {
  if (textObj.Name() == u"FORMCHECKBOX")
    WriteCheckBox(canvas.Context(), textObj, bounds);
  else if (textObj.Name() == u"FORMEDITFIELD")
    WriteEditField(canvas, textObj, bounds);
  else
    return false;
  return true;
}

const TQXObjectClass TQXOEditControl::kClass{{"TQXOEditControl"}, CreateObjectOf<TQXOEditControl>};

void TQXOEditControl::SetFontSize(int points) {
  fontSize_ = points;
  if (points > 0) pdfOptions_.Remove(qxecAutosizeFont);
}

void TQXOEditControl::WriteProps(ComponentWriter& out) const {
  TQXObject::WriteProps(out);
  out.Lines("Text", text_);
  out.Text("Hint", hint_);
  out.Boolean("Multiline", multiline_);
  out.Integer("FontSize", fontSize_);
  std::vector<std::string_view> options;
  for (size_t i = 0; i < std::size(kFieldOptionNames); ++i)
    if (pdfOptions_.Has(static_cast<TQXOEditControlPDFFlag>(i))) options.push_back(kFieldOptionNames[i]);
  out.SetOf("PDFOptions", options);
  out.Identifier("PDFFont", kFieldFontNames[pdfFont_]);
}

void TQXOEditControl::ReadProps(const StoredComponent& in) {
  TQXObject::ReadProps(in);
  in.Lines("Text", text_);
  hint_ = in.Text("Hint");
  multiline_ = in.Boolean("Multiline");
  SetFontSize(in.Integer("FontSize"));
  pdfFont_ = static_cast<TQXOEditControlPDFFont>(in.Choice("PDFFont", kFieldFontNames));
  const StoredProperty* options = in.Find("PDFOptions");
  for (size_t i = 0; options && i < std::size(kFieldOptionNames); ++i) {
    const bool stored = std::ranges::count(options->items, FromUtf8(kFieldOptionNames[i])) > 0;
    pdfOptions_.Put(static_cast<TQXOEditControlPDFFlag>(i), stored);
  }
}

TQXObjectStates TQXOEditControl::GetState() const {
  TQXObjectStates states{qxobjAdjustToTextHeight};
  states.Put(qxobjIsInplaceEditor, HostedEditor() != nullptr);
  return states;
}

TQuorileInplaceEditorAbstractBase* TQXOEditControl::HostedEditor() const {
  return editorParagraph_ ? editorParagraph_->InplaceEditor() : nullptr;
}

TQuorileInplaceEditorAbstractBase* TQXOEditControl::InplaceEditor(std::u16string_view inplaceClass) {
  TQuorileInplaceEditorAbstractBase* editor = HostedEditor();
  if (inplaceClass.empty() || (editor && editor->InplaceClass() == inplaceClass)) return editor;
  if (!ParentDataCollection()) return nullptr;
  if (!editorParagraph_) editorParagraph_ = TParagraph::Create(ParentDataCollection()->RTFProps(), nullptr);
  if (editor) editorParagraph_->ParagraphObjDel(editor);
  editor = editorParagraph_->CreateInplaceEditor(inplaceClass);
  if (editor) editor->mode = {qxinplaceDontCreatePopups, qxinplaceDontAutoActivate};
  return editor;
}

bool TQXOEditControl::Edit() {
  if (TQuorileInplaceEditorAbstractBase* editor = HostedEditor()) {
    editor->NeedEditor(true);
    editor->SetFocus(true);
  }
  return false;
}

bool TQXOEditControl::HandleClickEvent(int x, int y, TQXTextObj* textObj) {
  if (!HostedEditor() || !HostedEditor()->HandleClick(x, y, textObj)) return false;
  ParentDataCollection()->BroadcastToEngines(EngineMessage::Repaint);
  return true;
}

void TQXOEditControl::PaintEditor(TCanvas& canvas, const TQXRect& bounds, TQXTextObj* textObj) {
  TQuorileInplaceEditorAbstractBase& editor = *HostedEditor();
  if (editor.CanPaintVirtually(PaintingMemo(), canvas, 0, 0, bounds, *editorParagraph_, -1)) return;
  TQXPopupParagraphObjRect area;
  area.x = bounds.left;
  area.y = bounds.top;
  area.w = bounds.Width();
  area.h = bounds.Height();
  area.scRect = bounds;
  area.scXMult = area.scYMult = 1;
  if (const int pos = textObj ? textObj->ParentPosInPar() : -1;
      pos >= 0 && pos < std::ssize(textObj->ParentPar()->CharPos()))
    area.base = textObj->ParentPar()->CharPos()[pos].base;
  area.mode = {qxObjectPainting};
  area.canvasFontHeight = canvas.Font().Height();
  area.canvasFontName = canvas.Font().Name();
  area.canvasFontStyle = canvas.Font().Style();
  editor.Paint(PaintingMemo(), canvas, area);
}

void TQXOEditControl::WriteFieldRecords(DeviceContext& dc, const TQXRect& bounds) const {
  SetNextField(dc, record::FieldSetting, "RESET=1");
  if (pdfFont_ != qxecHelvetica) SetNextField(dc, record::StandardFieldFont, kFieldFontShortNames[pdfFont_]);
  if (pdfOptions_.HasAny({qxecAlignRight, qxecAlignCenter}))
    SetNextField(dc, record::FieldAlignment, pdfOptions_.Has(qxecAlignRight) ? "2" : "1");
  if (pdfOptions_.Has(qxecDrawBorder)) SetNextField(dc, record::FieldSetting, "BORDER=1");
  if (multiline_) SetNextField(dc, record::FieldSetting, "MULTI=1");
  if (!pdfOptions_.Has(qxecAutosizeFont)) {
    const int heightInPoints = HeightTW() / 20;
    SetNextField(dc, record::FieldSetting,
                 "SIZE=" + IntToStr(fontSize_ > 0 ? fontSize_ : MulDiv(heightInPoints, 5, 6)));
  }
  std::u16string value;
  for (int i = 0; i < text_.Count(); ++i) value += (i > 0 ? u"\r\n" : u"") + text_.Line(i);
  WriteTextField(dc, bounds, ObjName(), hint_.empty() ? value : value + u"@@HINT@@" + hint_);
}

void TQXOEditControl::Paint(TCanvas& canvas, const TQXRect& bounds, TQXTextObj* textObj,
                            TQXTextObjectPaintModes modes) {
  if (HostedEditor() && PaintingMemo()) return PaintEditor(canvas, bounds, textObj);
  if (modes.Has(qxPaintObjDestIsPDF)) return WriteFieldRecords(canvas.Context(), bounds);
  QXDrawRectFrame(canvas, bounds.left, bounds.top, bounds.Width(), bounds.Height(), 0, Rgb(255, 0, 0));
}

}  // namespace vexa
