#include "wordproc/engine/merge/field_text.h"

#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/document.h"

namespace vexa {

void ClearOldFieldText(TQXMMInsertTextContents& contents) {
  TQXRTFDataCursor& cursor = *contents.DataCollection()->Cursor();
  const auto [start, end] = cursor.Selection();
  if (!start || !end) return;
  cursor.HideSelection();
  contents.field.currentTxtObject = nullptr;
  contents.field.currentObject = nullptr;
  cursor.SetPlace(start);
  if (start.par == end.par)
    start.par->DeleteChars(start.pos, end.pos - start.pos);
  else
    cursor.ClearTextInbetween(start.par, start.pos, end.par, end.pos, {.overrideProtection = true});
}

void PutFieldText(TQXMMInsertTextContents& contents, std::u16string_view text) {
  ClearOldFieldText(contents);
  TQXRTFDataCursor& cursor = *contents.DataCollection()->Cursor();
  for (TextPlace at = cursor.Place(); at;) {
    const size_t pageEnd = text.find(u'\f');
    at = at.par->InsertEx(at.pos, text.substr(0, pageEnd), contents.MergeAttr().CharAttr());
    if (pageEnd == text.npos) return cursor.SetPlace(at);
    at = {at.par->SplitAt(at.pos), 0};
    at.par->SetIsNewPage(true);
    text.remove_prefix(pageEnd + 1);
  }
}

TQXTextObj* PutFieldObject(TQXMMInsertTextContents& contents, std::unique_ptr<TQXTextObj> object) {
  ClearOldFieldText(contents);
  TQXRTFDataCursor& cursor = *contents.DataCollection()->Cursor();
  const TextPlace at = cursor.Place();
  if (!at) return nullptr;
  TQXTextObj* put = object.get();
  cursor.SetActivePosInPar(at.par->Insert(at.pos, std::move(object), contents.MergeAttr().CharAttr()));
  return put;
}

}  // namespace vexa
