// What is done to a pasted or dropped text between reading and inserting it.
#include <utility>

#include "editor/editor.h"
#include "platform/runtime/restored.h"
#include "wordproc/core/paragraph/text_paragraph.h"

namespace vexa {

void EditorFiles::InsertClipboardData(Document& document, TStream& stream, TQXCustomTextReader& reader,
                                      bool onlyBodyText, TQXRTFDataBlock*& loadedText) {
  TQXPasteTextMode mode = currentPasteMode_;
  if (InternalBeforePasteText) InternalBeforePasteText(stream, reader, onlyBodyText, loadedText, mode);
  if (!loadedText) return;
  if (mode == qxPasteAsInputString || mode == qxPasteAsInputStringMultiLine) {
    const TQXRTFDataBlock& block = *std::exchange(loadedText, nullptr);
    const Restored unlocked(TextCursor()->switches.locked, false);
    return InputString(block.AsWidestring(mode == qxPasteAsInputString ? u" " : u"\n"));
  }
  if (mode == qxPasteAsText || mode == qxPasteSimplified) SimplifyPasted(*loadedText, mode);
  if (mode != qxPasteOnlyImage && BeforePasteText)
    BeforePasteText(document, stream, reader, onlyBodyText, loadedText);
  if (loadedText && BeforePasteImage) OfferPastedImages(*loadedText);
}

void EditorFiles::SimplifyPasted(TQXRTFDataBlock& block, TQXPasteTextMode mode) {
  const bool simplified = mode == qxPasteSimplified;
  const uint32_t writing = WritingAttr().CharAttr();
  const auto lookFor = [&](uint32_t word) {
    if (!simplified) return writing;
    TQXStoredCharAttrInterface look(RTFData());
    look.SetCharAttr(word);
    const std::optional<WrtStyle> styles = look.GetStyles();
    if (!styles) return writing;
    look.SetCharAttr(writing);
    look.SetStyles(*styles);
    return look.CharAttr();
  };

  const TParagraph* model = TextCursor()->ActiveParagraph();
  for (TParagraph* par = block._FirstPar(); par; par = par->Next()) {
    for (int pos = par->CharCount() - 1; pos >= 0; --pos) {
      const TQXTextObj* object = par->GetObjectRef(pos);
      if (!object || (simplified && object->ObjType() == qxobjImage))
        par->SetCharAttr(pos, lookFor(par->CharAttr(pos)));
      else
        par->DeleteChar(pos);
    }
    par->ASetBaseStyle(0);
    if (simplified || !model || !IsTextParagraph(*par)) continue;
    for (uint8_t code = 1; code <= attr::kLastPar; ++code) {
      if (const std::optional<int> value = model->AGet(code))
        par->ASet(code, *value);
      else
        par->ADel(code);
    }
    par->SetABaseStyle(model->ABaseStyle());
  }
}

void EditorFiles::OfferPastedImages(TQXRTFDataBlock& block) {
  for (TParagraph* par = block._FirstPar(); par; par = par->Next()) {
    for (int pos = par->CharCount() - 1; pos >= 0 && par->HasObjects(); --pos) {
      TQXTextObj* object = par->GetObjectRef(pos);
      TQXObject* image = ObjRefOf(object);
      if (!image) continue;
      const Restored offered(insertedObj_, object);
      BeforePasteImage(*RTFData(), image);
      if (!image)
        par->DeleteChar(pos);
      else if (image != object->ObjRef())
        object->SetObjRef(image);
    }
  }
}

}  // namespace vexa
