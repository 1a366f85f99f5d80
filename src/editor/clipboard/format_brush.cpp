// Carrying attributes from one text to another, by the brush or through the clipboard.
#include <mutex>

#include "editor/editor.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {
namespace {

constexpr TQXFormatBrushMode kBrushContents{qxBrushStyle, qxBrushCharProp, qxBrushParProp};
constexpr char kPartSeparator = 1;
constexpr const char* kAbsentPart = "##";

struct LoadedBrush {
  TQXFormatBrushMode mode = {};
  CarriedFormat format = {};
};

// Returns the brush of the process, after putting another in its place if one is given.
LoadedBrush SharedBrush(std::optional<LoadedBrush> replacement = std::nullopt) {
  static std::mutex lock;
  static LoadedBrush& brush = *new LoadedBrush;
  const std::lock_guard locked(lock);
  if (replacement) brush = std::move(*replacement);
  return brush;
}

}  // namespace

CarriedFormat EditorClipboard::FormatAtCursor(TQXFormatBrushMode mode, const TParagraph* parWithAttributes) {
  CarriedFormat format;
  if (mode.Has(qxBrushParProp) && parWithAttributes)
    format.parAttr = parWithAttributes->AGetQXSS({.charAttr = false, .tabAttr = mode.Has(qxTabstops)});
  if (mode.Has(qxBrushCharProp)) format.charAttr = WritingAttr().AGetQXSS();
  if (mode.Has(qxBrushStyle) && ActiveParagraph()) format.styleName = ActiveParagraph()->ABaseStyleName();
  return format;
}

void EditorClipboard::ApplyFormat(const CarriedFormat& format) {
  const bool withUndo = TextCursor()->RecordsUndo();
  const UndoStep step(*RTFData(), withUndo);
  if (format.styleName) SetActiveStyleName(*format.styleName);  // first, since it may clear attributes
  TQXSelectedTextAttrInterface& target = IsSelected() ? SelectedTextAttr() : WritingAttr();
  if (format.charAttr) target.ASetQXSS(*format.charAttr, {.merge = true});
  if (format.parAttr && IsSelected()) {
    target.SelParSetQXSS(FromUtf8(*format.parAttr));
  } else if (TParagraph* par = format.parAttr ? ActiveParagraph() : nullptr) {
    if (withUndo) UndoBufferSaveTo(par, qxuReplaceParText, qxutChangeAttributes);
    const int style = par->Style();
    par->ASetQXSS(*format.parAttr);
    par->SetStyleNr(style);
    par->MarkStale();
  }
}

// ---- The brush

bool EditorClipboard::BrushActive() {
  return SharedBrush().mode.HasAny(kBrushContents);
}

void EditorClipboard::BrushStart(TQXFormatBrushMode mode) {
  if (!mode.HasAny(kBrushContents)) return BrushEnd();
  SharedBrush(LoadedBrush{
      mode, FormatAtCursor(mode, IsSelected() ? TextCursor()->Selection().start.par : ActiveParagraph())});
  ShowBrushCursor(true);
}

void EditorClipboard::ShowBrushCursor(bool shown) {
  Window& window = GetWindow();
  if (shown == (window.CursorShape() == kBrushCursorShape)) return;
  if (shown) orgCursorShape_ = window.CursorShape();
  window.SetCursorShape(shown ? kBrushCursorShape : orgCursorShape_);
}

void EditorClipboard::BrushApply() {
  const LoadedBrush brush = SharedBrush();
  if (!IsSelected() || !brush.mode.HasAny(kBrushContents) || Readonly()) return;
  RTFData()->NewUndolevel();
  ApplyFormat(brush.format);
  HideSelection();
  TextCursor()->SetSelectText(false);
  if (!brush.mode.Has(qxBrushContinue)) BrushEnd();
}

void EditorClipboard::BrushEnd() {
  SharedBrush(LoadedBrush{});
  ShowBrushCursor(false);
}

// ---- Through the clipboard

void EditorClipboard::CopyToClipboardAttr(TQXFormatBrushMode mode) {
  const CarriedFormat format = FormatAtCursor(mode, ActiveParagraph());
  SetClipboard({{FormatQXTStyle(), format.parAttr.value_or(kAbsentPart) + kPartSeparator +
                                       format.charAttr.value_or(kAbsentPart) + kPartSeparator +
                                       (format.styleName ? ToUtf8(*format.styleName) : kAbsentPart) + '\0'}});
}

bool EditorClipboard::PasteFormat(std::string_view bytes) {
  bytes = bytes.substr(0, bytes.find('\0'));
  const size_t first = bytes.find(kPartSeparator), second = bytes.find(kPartSeparator, first + 1);
  if (second == bytes.npos) return false;
  const auto part = [&](size_t from, size_t to) {
    const std::string_view text = bytes.substr(from, to - from);
    return text == kAbsentPart ? std::nullopt : std::optional(std::string(text));
  };
  const std::optional<std::string> styleName = part(second + 1, bytes.size());
  ApplyFormat({part(0, first), part(first + 1, second),
               styleName ? std::optional(FromUtf8(*styleName)) : std::nullopt});
  return true;
}

}  // namespace vexa
