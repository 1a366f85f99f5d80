// Reading the text and its objects, and changes that concern all of it.
#include <algorithm>

#include "editor/editor.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/textobjects/object_lists.h"

namespace vexa {
namespace {

// Each flag is tested on its own, so they can be combined freely.
void NormalizeParagraph(TParagraph& par, TQXNormalizeTextMode mode) {
  if (mode.Has(qxnormParIndents)) par.ADelAllIn({attr::IndentLeft, attr::IndentRight, attr::IndentFirst});
  // Starts behind IndentFirst, because the indents have a flag of their own. This depends on the
  // order of the attribute codes.
  if (mode.Has(qxnormParAttributes)) par.ADelAllFromTo(attr::IndentFirst + 1, attr::kLastPar);
  if (mode.Has(qxnormParCharAttributes)) par.AClearCharAttr();
  if (mode.Has(qxnormParStyles)) par.ASetBaseStyle(0);
  if (mode.Has(qxnormParTabstops)) par.TabstopClear();
}

// One flag may stand in several rows, and NormalizeText removes the code of each row whose flag is
// set.
constexpr std::pair<TQXNormalizeTextModeFlag, uint8_t> kNormalizedCharCodes[] = {
    {qxnormCharStyles, attr::CharStyleMask},     {qxnormCharStyles, attr::CharStyleON},
    {qxnormCharFontSize, attr::CharFontSize},    {qxnormCharFontName, attr::CharFont},
    {qxnormCharColor, attr::CharColor},          {qxnormCharBGColor, attr::CharBGColor},
    {qxnormCharAttrbutes, attr::CharHighlight},  {qxnormCharAttrbutes, attr::UnderlineMode},
    {qxnormCharAttrbutes, attr::UnderlineColor},
};

}  // namespace

int EditorText::GetTextBuf(char* buffer, int size) const {
  std::string text;
  for (const TParagraph* par = ActiveFirstPar(); par; par = par->Next())
    if (!par->IsTable()) text.append(par->ANSIText()).push_back('\r');
  // Keeps one byte for the terminating zero. For "abc" and "def" the text has 8 characters with
  // its CRs. A buffer of 5 gets "abc", a CR and the zero, and the result is still 8.
  if (buffer && size > 0) buffer[text.copy(buffer, size - 1)] = '\0';
  return static_cast<int>(text.size());
}

std::u16string EditorText::GetTextFast() const {
  return ActiveText() ? ActiveText()->AsWidestring(u"\r") : std::u16string();
}

TQXRtfStrings& EditorText::Lines() {
  return CheckActiveText(true)->Lines();
}

void EditorText::TextObjectsGetList(TQXTextObjList& list, TQXTextObjTypes types, bool fromAllBlocks) {
  // Emptied before the early return, so a caller finds no old entries when no text is displayed.
  list.Clear();
  if (!fromAllBlocks && !DisplayedText()) return;
  // A null block stands for all texts, otherwise only the displayed one is searched.
  RTFData()->LoopAllObj(
      [&](TQXRTFDataBlock*, TParagraph*, TQXTextObj* object) {
        if (types.Has(object->ObjType()) && !object->Has(qxobjIsClosing)) list.Add(object);
      },
      fromAllBlocks ? nullptr : DisplayedText());
}

void EditorText::InplaceEditorGetList(TQXInplaceEditorList* list, const InplaceEditorLoop& loop) {
  if (!list) throw Error("List must be initialized");
  RTFData()->LoopAllInplaceEditor(
      [list](TQXRTFDataBlock*, TParagraph* par, TQXTextObj* object, int pos,
             TQuorileInplaceEditorAbstractBase* editor) {
        TQXInplaceEditorListItem& item = list->Add();
        item.editor = editor;
        item.textObject = object;
        item.par = par;
        item.posInPar = pos;
      },
      loop);
}

bool EditorText::RecalcText(bool pars, bool fields) {
  const bool changed = RTFData()->RecalcText(pars, fields);
  // Without a change the layout stays as it is.
  if (changed) DelayedReformat(false);
  return changed;
}

void EditorText::NormalizeText(TQXNormalizeTextMode mode) {
  for (TParagraph* par = RTFData()->FirstPar(); par; par = par->GlobalNext()) NormalizeParagraph(*par, mode);
  // Character attributes are taken out of the records themselves, not from one character after
  // another, so this second pass needs no walk through the text.
  RTFProps()->Attributes().EnumCharAttr([mode](int, TQXCharAttr& record) {
    for (const auto& [flag, code] : kNormalizedCharCodes)
      if (mode.Has(flag)) record.Remove(code);
  });
  // Paragraphs and records have changed without any notice to the layout, so everything is
  // initialized again.
  ReformatAll({.initializeAll = true});
}

}  // namespace vexa
