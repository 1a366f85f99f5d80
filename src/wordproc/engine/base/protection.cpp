// What may be changed at a place in the text, and the pairs of objects that this depends on.

#include "wordproc/core/basics/known_fields.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/paragraph/paragraph.h"
#include "wordproc/core/paragraph/text_paragraph.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/engine/base/engine_basis.h"

namespace vexa {
namespace {

constexpr TQXProtectedMode kNoChange{qxNoOverwrite, qxNoDeleteChar};
constexpr TQXProtectedMode kNoInsert{qxNoInsertPar, qxNoInsertChar};
constexpr TQXProtectedMode kNothingAllowed = kNoChange | kNoInsert | TQXProtectedMode{qxNoDeletePar};

bool IsParagraphProtected(const TParagraph* par) {
  if (par->IsTable()) return par->ParProtected();
  for (;; par = par->ParentPar()) {
    if (par->AGetDef(attr::ParProtected, 0) != 0 || AGetDef(par->ABaseStyle(), attr::ParProtected, 0) != 0)
      return true;
    const TParagraph* parent = par->ParentPar();
    const bool inherits = IsTextParagraph(*par) || par->ParagraphType() == qxIsTableRow;
    if (!inherits || !parent || (!IsTextParagraph(*parent) && !parent->IsTable())) return false;
  }
}

bool IsProtectedRecord(const TQXCharAttr& record, TProtectProp settings) {
  const WrtStyle styles = record.StyleMask() & record.StylesOn();
  return (settings.Has(ppProtected) && styles.Has(afsProtected)) ||
         (settings.Has(ppHidden) && styles.Has(afsHidden));
}

const TQXCharAttr& RecordOfCharacter(const TParagraph& par, int pos) {
  return par.RTFProps()->Attributes().GetCharAttr(par.CharAttr(pos));
}

// Adds what the fields and protection marks around the place refuse. True when that settles the object there.
bool AddProtectionByPairs(TQXRTFEngineBasis& engine, TParagraph& par, int pos, TQXProtectedMode& mode) {
  const TProtectProp settings = engine.ProtectedProp();
  const TQXTextObj* object = par.GetObjectRef(pos);
  const bool form = settings.HasAny({ppAllExceptForEditFields, ppNoNewParagraphsInEditFields});
  const TQXTextObj* field =
      form || settings.Has(ppIsMergedText) ? engine.OpenCodeAt(&par, pos, {qxobjMergeField}) : nullptr;

  if (field && settings.Has(ppNoNewParagraphsInEditFields))
    mode = mode | TQXProtectedMode{qxNoInsertPar, qxNoDeletePar};
  if (settings.Has(ppAllExceptForEditFields)) {
    if (!field || !field->Has(qxobjWithinEditable) || field->Has(qxobjWithinProtected)) {
      mode = kNothingAllowed;
      return true;
    }
    if (object && object->ObjType() == qxobjMergeField && object->Has(qxobjWithinEditable) &&
        object->Has(qxobjIsClosing)) {
      mode = mode | kNoChange | TQXProtectedMode{qxNoDeletePar};
      return true;
    }
  }
  if (field && !form) {
    mode = kNothingAllowed;
    if (object && !settings.Has(ppIsInsertpoint) && object == field->EndTag()) mode.Remove(qxNoDeleteChar);
    return true;
  }
  if (!settings.Has(ppProtectionTextObjects)) return false;
  const TQXTextObj* mark = engine.OpenCodeAt(
      &par, pos,
      {qxobjCustom, qxobjHyperlink, qxobjBookmark, qxobjTextProtection, qxobjSPANStyle, qxobjCode});
  if (!mark || !mark->Has(qxobjWithinProtected)) return false;
  mode = kNothingAllowed;
  return true;
}

bool IsObjectProtected(TQXRTFEngineBasis& engine, TQXTextObj& object) {
  const TProtectProp settings = engine.ProtectedProp();
  if (object.Events().OnCheckProtection) return object.Events().OnCheckProtection(engine, object);
  if (settings.Has(ppProtectionTextObjects) && object.Has(qxobjWithinProtected)) return true;
  switch (object.ObjType()) {
    case qxobjMergeField: return settings.Has(ppIsInsertpoint);
    case qxobjBookmark: return settings.Has(ppIsBookmark);
    case qxobjHyperlink: return settings.Has(ppIsHyperlink);
    case qxobjImage: return settings.Has(ppIsImageObject);
    case qxobjTextObject:
      if (!settings.Has(ppIsTextObjectCustom)) return settings.Has(ppIsTextObject);
      return !HasTrait(object.Name(), FieldTrait::FreeInProtection);
    default: return false;
  }
}

bool IsInvisibleCharacter(const TParagraph& par, int pos) {
  return par.InText(pos) && std::ssize(par.CharPos()) >= par.CharCount() && par.CharPos()[pos].width == 0 &&
         par.CharItem(pos) != u'\n';
}

bool HoldsProtectedText(TQXRTFEngineBasis& engine, TParagraph& par) {
  if (engine.IsProtected(&par, 0, true).Has(qxNoDeletePar)) return true;
  for (int pos = 0; pos <= par.CharCount(); ++pos)
    if (engine.IsProtected(&par, pos, true).Has(qxNoDeleteChar)) return true;
  return false;
}

// Returns whether the whole paragraph lies within pairs.
bool HideWithinPairs(TParagraph& par, TQXTextObjType type, int& depth) {
  bool hidden = depth > 0;
  if (!par.HasObjects()) return hidden;
  par.NeedAttr();
  const std::span<uint32_t> words = par.CharAttr();
  for (int pos = 0; pos < par.CharCount(); ++pos) {
    const TQXTextObj* object = par.GetObjectRef(pos);
    if (!object) {
      if (pos < std::ssize(words))
        words[pos] = depth > 0 ? words[pos] | kCharHidden : words[pos] & ~kCharHidden;
    } else if (object->ObjType() == type && object->Has(qxobjIsOpening)) {
      ++depth;
    } else if (object->ObjType() == type && object->Has(qxobjIsClosing) && depth > 0) {
      if (--depth == 0 && pos < par.CharCount() - 1) hidden = false;
    }
  }
  return hidden;
}

}  // namespace

TQXProtectedMode TQXRTFEngineBasis::IsProtected(TParagraph* par, int pos, bool checkClearSelection) {
  if (NothingIsProtected() || !par) return {};
  return ProtectionAt(*par, pos, checkClearSelection, true);
}

TQXProtectedMode TQXRTFEngineBasis::ProtectionAt(TParagraph& par, int pos, bool checkClearSelection,
                                                 bool lookBack) {
  const TProtectProp settings = ProtectedProp();
  if (settings.Has(ppParProtected) && IsParagraphProtected(&par)) return kNothingAllowed;
  if (par.ParagraphType() == qxIsHTML_UOL) return {qxNoOverwrite, qxNoInsertChar, qxNoDeleteChar};
  if (pos < 0) return {};

  TQXProtectedMode mode;
  if (settings.HasAny({ppProtected, ppHidden}) &&
      IsProtectedRecord(
          settings.Has(ppNoEditAfterProtection) ? par.GetCharAttrAt(pos) : RecordOfCharacter(par, pos),
          settings)) {
    mode = kNoChange;
    // Nothing may be put between two protected characters.
    if (pos > 0 && pos < par.CharCount()) {
      if (IsProtectedRecord(RecordOfCharacter(par, pos - 1), settings)) mode = mode | kNoInsert;
    } else if (TParagraph* before = pos == 0 && lookBack ? par.Prev() : nullptr;
               before && before->CharCount() > 0) {
      if (!ProtectionAt(*before, before->CharCount() - 1, checkClearSelection, false).Empty())
        mode.Add(qxNoInsertChar);
    }
  }
  if (!AddProtectionByPairs(*this, par, pos, mode)) {
    TQXTextObj* object = par.GetObjectRef(pos);
    if (object && IsObjectProtected(*this, *object)) mode = mode | kNoChange;
  }
  if (settings.Has(ppIsInvisible) && IsInvisibleCharacter(par, pos)) mode = mode | kNoChange;
  if (settings.Has(ppAllowEditAtTextEnd) && pos >= par.CharCount() && !par.Next()) mode = mode - kNoInsert;
  if (settings.Has(ppNoEditBeforeProtection) && pos == 0 && mode.Has(qxNoOverwrite)) mode.Add(qxNoInsertChar);
  if (OnCheckProtection && (settings.Has(ppCheckAllText) || !mode.Empty()))
    OnCheckProtection(par, pos, mode, checkClearSelection);
  return mode;
}

bool TQXRTFEngineBasis::IsProtectedRow(TParagraph* row, bool onlySelectedCells) {
  if (!row || NothingIsProtected()) return false;
  for (TParagraph* cell = row->ChildPar(); cell; cell = cell->NextPar()) {
    if (onlySelectedCells && !cell->Has(paprCellIsSelected)) continue;
    if (HoldsProtectedText(*this, *cell)) return true;
    for (TParagraph* par = cell->ChildPar(); par; par = par->NextPar())
      if (HoldsProtectedText(*this, *par)) return true;
  }
  return false;
}

TQXTextObj* TQXRTFEngineBasis::OpenCodeAt(TParagraph* start, int pos, TQXTextObjTypes kinds) {
  int closed = 0;
  for (TParagraph* par = start; par; par = par->Prev()) {
    if (!par->HasObjects(kinds)) continue;
    for (int i = par == start ? std::min(pos, par->CharCount()) : par->CharCount(); i-- > 0;) {
      TQXTextObj* object = par->GetObjectRef(i);
      if (!object || !object->Has(qxobjUsedPairwise) || !kinds.Has(object->ObjType())) continue;
      if (object->Has(qxobjIsClosing))
        ++closed;
      else if (object->Has(qxobjIsOpening) && closed-- == 0)
        return object;
    }
  }
  return nullptr;
}

TThreeState TQXRTFEngineBasis::ParListedBefore(const TParagraph* par1, const TParagraph* par2, int pos1,
                                               int pos2) {
  if (!par1 || !par2 || par1->RTFData() != par2->RTFData()) return tsIgnore;
  if (par1 == par2) return pos1 <= pos2 ? tsTRUE : tsFALSE;
  for (const TParagraph* par = par1->Next(); par; par = par->Next())
    if (par == par2) return pos2 >= 0 ? tsTRUE : tsFALSE;
  return tsFALSE;
}

void TQXRTFEngineBasis::HideEmbeddedText(bool hide, TQXTextObjType objType, TParOneParState hiddenState) {
  int depth = 0;
  for (TParagraph* par = Body()->FirstPar(); par; par = par->GlobalNext()) {
    par->MarkStale();
    if (!hide)
      for (uint32_t& word : par->CharAttr()) word &= ~kCharHidden;
    if (hide && HideWithinPairs(*par, objType, depth))
      par->Include(hiddenState);
    else
      par->Exclude(hiddenState);
  }
}

}  // namespace vexa
