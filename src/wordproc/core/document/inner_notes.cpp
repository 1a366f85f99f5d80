#include "wordproc/core/document/inner_notes.h"

#include "wordproc/core/document/document.h"
#include "wordproc/core/interfaces/stored_attr.h"
#include "wordproc/core/paragraph/field_marks.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

bool IsOwnNumber(const TQXTextObj& object) {
  return object.NameIs(u"SYMBOL") && object.Source() == u"FOOTNR";
}

// The object stays until those of the paragraph are tidied.
void PutSignInPlaceOf(const TQXTextObj& object, TParagraph& par, int pos, FieldMarks& marks) {
  const std::u16string sign = object.Has(qxobjDrawAsText) ? object.Params() : u"*";
  TQXStoredCharAttrInterface look(par.Document());
  look.SetCA(par.RTFProps()->Attributes().GetCharAttr(par.CharAttr(pos)));
  look.IncludeStyle(afsSuper);
  par.SetObjectIndex(pos, 0);
  if (sign.empty()) return marks.Remove(pos, pos + 1);
  par.SetCharItem(pos, sign[0]);
  par.SetCharAttr(pos, look.CharAttr());
  if (sign.size() > 1) par.Insert(pos + 1, sign.substr(1), look.CharAttr());
}

// The walk reaches what it has put behind the text, which may have notes again.
void PutNotesBehind(TQXRTFDataBlock& text, std::unordered_set<int>& emptied) {
  bool hasNotes = false;
  for (TParagraph* par = text._FirstPar(); par; par = par->Next()) {
    if (!hasNotes && !par->HasObjects({qxobjFootnote})) continue;
    FieldMarks marks(*par);
    for (int pos = 0; pos < par->CharCount(); ++pos) {
      const TQXTextObj* object = par->GetObjectRef(pos);
      if (!object) continue;
      if (object->ObjType() == qxobjFootnote) {
        TQXRTFDataBlock* note = text.DataCollection()->Find(qxIsFootnote, qxraOnAllPages, object->Name());
        if (note && note != &text && emptied.insert(note->ID()).second)
          text.AppendParList(note->TakeParagraphs());
        hasNotes = true;
        PutSignInPlaceOf(*object, *par, pos, marks);
      } else if (hasNotes && IsOwnNumber(*object)) {
        PutSignInPlaceOf(*object, *par, pos, marks);
      }
    }
    par->OptimizeObjectRefs();
  }
}

}  // namespace

std::unordered_set<int> PutInnerNotesBehindTexts(const std::vector<TQXRTFDataBlock*>& texts,
                                                 TQXPagePropertyKind kindOfLoaded) {
  std::unordered_set<int> emptied;
  for (TQXRTFDataBlock* text : texts) {
    const TQXPagePropertyKind kind = text->Kind() == qxIsLoadedBody ? kindOfLoaded : text->Kind();
    if (kind != qxIsBody && kind != qxIsDeleted) PutNotesBehind(*text, emptied);
  }
  return emptied;
}

}  // namespace vexa
