// Paragraph styles at the cursor, and the attributes for typing as a record or as text.
#include "editor/editor.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {

TQXRTFStyleElement* EditorCommands::SetParStyle(std::u16string_view name) {
  if (Readonly()) return nullptr;
  TQXRTFDataCursor& cursor = *TextCursor();
  NewUndolevel();
  TQXRTFStyleElement* style =
      name.empty() ? nullptr : RTFProps()->ParStyles().AddFor(RTFData()->DocumentBit(), name);
  const int number = style ? style->ID() : 0;
  const bool clears = Has(qxClearAttrOnStyleChange);
  const UndoStep step(*RTFData(), cursor.RecordsUndo());
  if (cursor.IsSelected()) {
    SelectedTextAttr().SetStyle(number, {clears, clears});
  } else {
    if (!style) cursor.GetCharAttr();
    if (style && clears) {
      WritingAttr().ClearAttr(true, true);
      RTFData()->DefaultAttr()->Clear();
    }
    cursor.LockGetCharAttr(true);
    WritingAttr().SetStyle(number, {clears, clears});
  }
  DoUpdateParAttr();
  DoChangeCursorPos();
  return style;
}

std::u16string EditorCommands::ActiveStyleName() {
  if (!IsSelected() && ActiveParagraph()) return ActiveParagraph()->ABaseStyleName();
  const int number = IsSelected() ? SelectedTextAttr().GetStyle() : WritingAttr().GetStyle();
  return number > 0 ? GetStyleNameForNr(number) : std::u16string();
}

TAttr EditorCommands::Attr() const {
  const TQXOwnedCharAttrInterface& typing = *RTFData()->DefaultAttr();
  return {.style = typing.GetStyles().value_or(WrtStyle{}),
          .color = typing.GetColorNr().value_or(0),
          .bgColor = typing.GetBGColorNr().value_or(0),
          .font = typing.GetFont().value_or(0),
          .charSet = typing.GetFontCharset().value_or(0),
          .size = typing.GetFontSize().value_or(0)};
}

void EditorCommands::SetAttr(const TAttr& value) {
  TQXOwnedCharAttrInterface& typing = *RTFData()->DefaultAttr();
  const AttrUpdate update(typing);
  typing.SetFont(value.font);
  typing.SetFontCharSet(value.charSet);
  typing.SetFontSize(value.size);
  typing.SetStyles(value.style);
  typing.SetColorNr(value.color);
  typing.SetBGColorNr(value.bgColor);
}

void EditorCommands::PopAttr() {
  if (!attrStack_.empty()) attrStack_.pop_back();
}

std::string EditorCommands::CopyAttr() {
  return lastCopyAttr_ = WritingAttr().AGetQXSS();
}

void EditorCommands::PasteAttr(std::string_view attributes) {
  if (Readonly()) return;
  TQXSelectedTextAttrInterface& target = IsSelected() ? SelectedTextAttr() : WritingAttr();
  target.ASetQXSS(attributes.empty() ? lastCopyAttr_ : attributes, {});
}

}  // namespace vexa
