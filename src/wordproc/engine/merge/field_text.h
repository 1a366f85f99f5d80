// Writing into the field that is being merged. Its old text is the selection, and goes with the first thing
// that is written; the cursor stands where the next one will go.
#pragma once

#include "wordproc/core/cursor/text_place.h"
#include "wordproc/engine/merge/merge_contents.h"

namespace vexa {

// Again where a handler may have selected something else. Without the messages of a move or a selection,
// which would cost more than the merge.
void SelectOldText(TQXMMInsertTextContents& contents, TextSpan text);
void ClearOldFieldText(TQXMMInsertTextContents& contents);
// Before something else than words comes into the field.
void KeepTemplate(TQXMMInsertTextContents& contents);
void NoteTemplate(TQXMMInsertTextContents& contents);  // the same for a picture
// Both have the merge attributes. CR starts a paragraph, and FF a page, but in a cell another paragraph.
void PutFieldText(TQXMMInsertTextContents& contents, std::u16string_view text);
TQXTextObj* PutFieldObject(TQXMMInsertTextContents& contents, std::unique_ptr<TQXTextObj> object);

}  // namespace vexa
