/*
 * Connects the numbers that paragraphs store with the properties that give them meaning.
 * CharAttrTranslator reads a record from one set of properties, has the other set supply the font,
 * colours and style, and keeps the resulting index for the next word that asks. Where a paragraph
 * has no properties, the small functions fall back to the screen's resolution, an empty record or
 * index 0. The undo helpers read the state of the paragraph's block or of the cursor's engine.
 */
#include "wordproc/core/paragraph/edit_tools.h"

#include "wordproc/core/attributes/attr_cache.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/engine_link.h"
#include "wordproc/core/properties/style_sheet.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa::paragraph_tools {

std::unique_ptr<TQXTextObj> NewTextObject(TQXTextObjType type, ObjectHalf half) {
  auto object = std::make_unique<TQXTextObj>(type);
  if (half != ObjectHalf::Single) {
    object->Include(qxobjUsedPairwise);
    object->Include(half == ObjectHalf::Closing ? qxobjIsClosing : qxobjIsOpening);
  }
  return object;
}

int XResolution(const TParagraph& par) {
  return par.RTFProps() ? par.RTFProps()->XPixelsPerInch() : QXScreenPixelsPerInch.load();
}

int YResolution(const TParagraph& par) {
  return par.RTFProps() ? par.RTFProps()->YPixelsPerInch() : QXScreenPixelsPerInch.load();
}

TQXCharAttr RecordOf(const TParagraph& par, uint32_t word) {
  return par.RTFProps() ? par.RTFProps()->Attributes().GetCharAttr(word) : TQXCharAttr{};
}

uint32_t IndexOf(const TParagraph& par, const TQXCharAttr& record) {
  return par.RTFProps() ? par.RTFProps()->Attributes().GetIndex(record) : 0;
}

void SaveUndoOfInserted(TParagraph& first, const TParagraph& last) {
  if (!RecordsUndo(first)) return;
  // last must be first itself or a later sibling; otherwise the walk runs off the end of the
  // chain.
  for (TParagraph *par = &first, *end = last.NextPar(); par != end; par = par->NextPar())
    SaveUndo(*par, qxuDeletePar, qxutDeleteText);
}

bool EngineWantsUndo(const TParagraph& par) {
  const TQXRTFDataCursor* cursor = CursorOf(par);
  return cursor && cursor->RTFEngine() && cursor->RTFEngine()->EditOptions().Has(qxActivateUndo);
}

uint32_t CharAttrTranslator::Translate(uint32_t word) {
  const uint32_t index = CharAttrIndex(word);
  // Index 0 is never translated. Any other is looked up once: a thousand characters with index 7
  // cost one TranslateIndex.
  if (index == 0 || !Needed()) return word;
  const auto [entry, isNew] = known_.try_emplace(index);
  if (isNew) entry->second = TranslateIndex(index);
  return WithCharAttrIndex(word, entry->second);
}

uint32_t CharAttrTranslator::TranslateIndex(uint32_t index) const {
  TQXCharAttr record = from_->Attributes().GetCharAttr(index);
  if (const auto font = record.Get(attr::CharFont)) {
    const int number = to_->AddFontOf(*from_, *font);
    // A negative number means that the font could not be taken over; the record then names none.
    number >= 0 ? record.Set(attr::CharFont, number) : record.Remove(attr::CharFont);
  }
  for (const int code : {attr::CharColor, attr::CharBGColor, attr::UnderlineColor}) {
    // Index 0 is no colour of the table but whatever text is drawn in.
    if (record.Value(code) != 0) record.Set(code, to_->AddVisibleColor(from_->GetColor(record.Value(code))));
  }
  if (const auto style = record.Get(attr::CharStyleSheet))
    record.Set(attr::CharStyleSheet, TranslateStyle(*style, *from_, *to_));
  return to_->Attributes().GetIndex(record);
}

int TranslateStyle(int number, TQXRTFProps& from, TQXRTFProps& to) {
  const TQXRTFStyleElement* element = from.ParStyles().GetStyle(number);
  if (!element || element->Name().empty()) return 0;
  return to.ParStyles().AddCopy(element);
}

}  // namespace vexa::paragraph_tools
