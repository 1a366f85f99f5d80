/*
 * Lets callers read and change how one kind of special text looks in the document of an editor.
 * Select stores the kind, and each property then finds its attributes through Look(), inside a
 * function passed to Read or Edit. Callers see -1 for a text, underline, background or hot colour
 * that is not used, whereas the attributes keep a separate flag for it.
 */
#include "host/attributes/special_text_interface.h"

#include <algorithm>

#include "editor/editor.h"

namespace vexa {
namespace {

constexpr int32_t kColourNotUsed = -1;

int32_t ColourIf(bool used, Colour colour) {
  return used ? static_cast<int32_t>(colour) : kColourNotUsed;
}

}  // namespace

IQXCharacterAttr* TQXSpecialTextAttrInt::Select(int32_t kind) {
  // Keeps the low byte and caps it, so that no value goes past qxFieldTextObjects: -1 becomes 255
  // and is then cut to that kind. The object returned is this one, so a new selection also changes
  // what a caller holding it from before reads and edits.
  kind_ = static_cast<TQXSpecialCharacterAttrKind>(std::min<int>(kind & 0xFF, qxFieldTextObjects));
  return this;
}

TQXRTFDataCollectionBase* TQXSpecialTextAttrInt::EditedDocument() const {
  return editor_.RTFData();
}

TCharacterAttr& TQXSpecialTextAttrInt::Look() const {
  // Looked up on each call rather than kept, so it follows a change of kind_ or of the editor's
  // document.
  return *editor_.RTFData()->SpecialTextAttr(kind_);
}

Status TQXSpecialTextAttrInt::Get_Hidden(WordBool* value) {
  return Read(value, [&] { return Look().Hidden(); });
}

Status TQXSpecialTextAttrInt::Set_Hidden(WordBool value) {
  return Edit([&] { Look().SetHidden(value); });
}

Status TQXSpecialTextAttrInt::Get_Bold(uint8_t* value) {
  return Read(value, [&] { return Look().Bold(); });
}

Status TQXSpecialTextAttrInt::Set_Bold(uint8_t value) {
  // The byte is taken over as a TThreeState, as in the other uint8_t properties; Hidden and
  // DoubleUnderline are plain yes or no.
  return Edit([&] { Look().SetBold(TThreeState{value}); });
}

Status TQXSpecialTextAttrInt::Get_Italic(uint8_t* value) {
  return Read(value, [&] { return Look().Italic(); });
}

Status TQXSpecialTextAttrInt::Set_Italic(uint8_t value) {
  return Edit([&] { Look().SetItalic(TThreeState{value}); });
}

Status TQXSpecialTextAttrInt::Get_Underline(uint8_t* value) {
  return Read(value, [&] { return Look().Underline(); });
}

Status TQXSpecialTextAttrInt::Set_Underline(uint8_t value) {
  return Edit([&] { Look().SetUnderline(TThreeState{value}); });
}

Status TQXSpecialTextAttrInt::Get_DoubleUnderline(WordBool* value) {
  return Read(value, [&] { return Look().DoubleUnderline(); });
}

Status TQXSpecialTextAttrInt::Set_DoubleUnderline(WordBool value) {
  return Edit([&] { Look().SetDoubleUnderline(value); });
}

Status TQXSpecialTextAttrInt::Get_StrikeOut(uint8_t* value) {
  return Read(value, [&] { return Look().StrikeOut(); });
}

Status TQXSpecialTextAttrInt::Set_StrikeOut(uint8_t value) {
  return Edit([&] { Look().SetStrikeOut(TThreeState{value}); });
}

Status TQXSpecialTextAttrInt::Get_SuperScript(uint8_t* value) {
  return Read(value, [&] { return Look().SuperScript(); });
}

Status TQXSpecialTextAttrInt::Set_SuperScript(uint8_t value) {
  return Edit([&] { Look().SetSuperScript(TThreeState{value}); });
}

Status TQXSpecialTextAttrInt::Get_SubScript(uint8_t* value) {
  return Read(value, [&] { return Look().SubScript(); });
}

Status TQXSpecialTextAttrInt::Set_SubScript(uint8_t value) {
  return Edit([&] { Look().SetSubScript(TThreeState{value}); });
}

Status TQXSpecialTextAttrInt::Get_CodeTextColor(int32_t* value) {
  return Read(value, [&] { return Look().CodeTextColor(); });
}

Status TQXSpecialTextAttrInt::Set_CodeTextColor(int32_t value) {
  // This colour has no flag beside it: -1 is stored as kNoColour in the colour itself.
  return Edit(
      [&] { Look().SetCodeTextColor(value == kColourNotUsed ? kNoColour : static_cast<Colour>(value)); });
}

Status TQXSpecialTextAttrInt::Get_TextColor(int32_t* value) {
  return Read(value, [&] { return ColourIf(Look().UseTextColor(), Look().TextColor()); });
}

Status TQXSpecialTextAttrInt::Set_TextColor(int32_t value) {
  return Edit([&] {
    // For -1 the flag goes off and no colour is set: after 255 and then -1, the getter returns -1.
    // The underline, background and hot colours work alike.
    if (value != kColourNotUsed) Look().SetTextColor(value);
    Look().SetUseTextColor(value != kColourNotUsed);
  });
}

Status TQXSpecialTextAttrInt::Get_UnderlineColor(int32_t* value) {
  return Read(value, [&] { return ColourIf(Look().UseUnderlineColor(), Look().UnderlineColor()); });
}

Status TQXSpecialTextAttrInt::Set_UnderlineColor(int32_t value) {
  return Edit([&] {
    if (value != kColourNotUsed) Look().SetUnderlineColor(value);
    Look().SetUseUnderlineColor(value != kColourNotUsed);
  });
}

Status TQXSpecialTextAttrInt::Get_BackgroundColor(int32_t* value) {
  return Read(value, [&] { return ColourIf(Look().UseBackgroundColor(), Look().BackgroundColor()); });
}

Status TQXSpecialTextAttrInt::Set_BackgroundColor(int32_t value) {
  return Edit([&] {
    if (value != kColourNotUsed) Look().SetBackgroundColor(value);
    Look().SetUseBackgroundColor(value != kColourNotUsed);
  });
}

Status TQXSpecialTextAttrInt::Get_HotTextColor(int32_t* value) {
  return Read(value, [&] { return ColourIf(Look().hot.useTextColor, Look().hot.textColor); });
}

Status TQXSpecialTextAttrInt::Set_HotTextColor(int32_t value) {
  return Edit([&] {
    if (value != kColourNotUsed) Look().SetHotTextColor(value);
    Look().hot.useTextColor = value != kColourNotUsed;
  });
}

Status TQXSpecialTextAttrInt::Get_HotEffect(int32_t* value) {
  return Read(value, [&] { return Look().hot.effect; });
}

Status TQXSpecialTextAttrInt::Set_HotEffect(int32_t value) {
  // Negative values become 0 before the mask, which would otherwise turn -5 into 251. Above 255
  // the low byte counts: 300 gives 44.
  return Edit([&] { Look().SetHotEffect(static_cast<TQXTextEffect>(std::max(value, 0) & 0xFF)); });
}

Status TQXSpecialTextAttrInt::SetCodeText(int32_t which, WideArgument text) {
  return Edit([&] {
    TCharacterAttr::Code& code = Look().code;
    // Any other value of the first argument changes no text, though the call still goes through
    // Edit.
    if (which == kSingleObject) code.singularText = WideView(text);
    if (which == kOpeningObject) code.openingText = WideView(text);
    if (which == kClosingObject) code.closingText = WideView(text);
  });
}

}  // namespace vexa
