// A file that is dropped on the window: a text is inserted, and anything else is taken for an image.
#include "editor/window/drop.h"
#include "platform/files/files.h"
#include "platform/text/unicode.h"
#include "wordproc/core/textobjects/object_env.h"
#include "wordproc/core/undo/document_undo.h"

namespace vexa {

void Drop::File(const std::u16string& name, TQXPoint point) {
  if (!editor_.CheckHasBody() || !editor_.Changing()) return;
  editor_.HideSelection();
  // The cursor is placed before the event, so a handler of OnDropFile finds it at the drop point
  // and can insert something of its own, then clear proceed.
  editor_.CPMoveTo(point, editor_.BodyIsActiveAndRestricted());
  bool proceed = true;
  Fire(events_.OnDropFile, name, proceed);
  if (!proceed || !IsRegularFile(name)) return;
  // Folding the case lets ".RTF" count as ".rtf".
  const std::u16string extension = FoldAscii(FileExtension(name));
  const bool isText =
      extension == u".rtf" || extension == u".htm" || extension == u".html" || extension == u".txt";
  editor_.NewUndolevel();
  // A failed load returns before the change is reported.
  if (!(isText ? editor_.LoadFromFile(name, false) : InsertImage(name, point))) return;
  editor_.DelayedReformat(false);
  editor_.ChangeApplied();
}

bool Drop::InsertImage(const std::u16string& name, TQXPoint point) {
  const TQXAcceptFilesOptions options = editor_.input.acceptFilesOptions;
  std::unique_ptr<TQXObject> image =
      CreateImageObjectFromFile(editor_, name, options.Has(qxDropCreatesLinkedImage));
  if (!image || image->IsEmpty()) return false;
  image->SetWriteRTFMode(wobAutomatic);
  TQXObjectEnv& objects = *editor_.TextObjects();
  // Without a movable option the image goes in at the cursor, where File has put it.
  if (!options.HasAny({qxDropCreatesMovableParObject, qxDropCreatesMovablePageObject}))
    return objects.Insert(std::move(image)) != nullptr;

  const UndoStep step(*editor_.RTFData(), Has(qxActivateUndo));
  // The point is converted before the image is inserted, as the insertion can change the layout it
  // is measured against.
  const FormattedPoint at = editor_.ScreenToRTFPage(point, false);
  if (at) Cursor().SetActivePosInPar(0);
  TQXTextObj* object = objects.InsertMovableImage(std::move(image));
  // Without a valid point the image stays where it was inserted, and that still counts as success.
  if (!object || !at) return object != nullptr;
  const TTextObjWrap wrap = options.Has(qxDropCreatesNoWrapImage) ? qxwrNone : qxwrBoth;
  // If both movable options are set, the paragraph wins over the page.
  objects.ChangePositionMode(object, options.Has(qxDropCreatesMovableParObject) ? qxotPar : qxotPage, wrap);
  objects.MoveParObjectTo(object, nullptr, at.rtfPageNr, at.point, wrap);
  return true;
}

}  // namespace vexa
