// The editor: a document, the engine that lays it out and paints it, and the commands that work on it.
//
//   auto editor = TQXCustomRtfEdit::CreateDynamic();  // without a window
//   editor->LoadFromFile(u"letter.rtf");
//   for (int page = 0; page < editor->PageCount(); ++page)
//     editor->PaintPageOnCanvas(&canvas, {.paintPageNr = page});
//
// It is one object, declared as a chain of classes so that each subject has a header of its own:
//
//   EditorBase       base/editor_base.h            engine, document, change gate, update requests, focus
//   EditorOptions    base/editor_options.h         option sets, attribute interfaces, the document's settings
//   EditorText       text/editor_text.h            positions, selection, input, clearing, headers, layout
//   EditorFiles      documents/editor_files.h      loading, saving, style sheets, the filter for pasted text
//   EditorView       view/editor_view.h            zoom, layout modes, painting pages on a canvas
//   EditorCommands   commands/editor_commands.h    moves, text at the cursor, undo, search, linked editors
//   EditorObjects    objects/editor_objects.h      codes, links, bookmarks, contents, footnotes, text boxes
//   EditorTables     tables/editor_tables.h        building, changing and sorting tables; data-bound grids
//   EditorFields     fields/editor_fields.h        merge fields, edit fields, mail merge
//   EditorClipboard  clipboard/editor_clipboard.h  cut, copy, paste, the format brush
//   EditorPrinting   printing/editor_printing.h    printers and papers
//   EditorInput      window/editor_input.h         the events and settings of keys, mouse and scroll bars
//   TQXCustomRtfEdit
//
// No link is made by itself. What only a window needs is no link: it is a WindowBehaviour, which acts on the
// editor from outside (base/window_behaviour.h). ShowIn gives it the one of window/editor_window.h.
//
// To add a command, declare it, with its state and events, in the link of its subject, and write it in a
// source file of that link's folder, which includes this header. Members of earlier links are called as they
// are, those of later links through Self(). A command that changes text has this form:
//
//   if (!CheckHasBody() || !Changing()) return false;
//   const UndoStep step(*RTFData(), Has(qxActivateUndo));
//   ... the change, through TextCursor() or Memo() ...
//   DelayedReformat(false);  // it never lays the text out itself
//   ChangeApplied();
//
// An editor belongs to one thread at a time and takes no lock. Clipboard, format brush and printer are
// the process's.
#pragma once

#include <memory>
#include <string_view>

#include "editor/window/editor_input.h"
#include "platform/runtime/component.h"

namespace vexa {

class TQXCustomRtfEdit : public EditorInput {
 public:
  explicit TQXCustomRtfEdit(TComponent* owner = nullptr);
  // A descendant with state calls BeforeDestruction first, so that no event reaches it half destroyed.
  ~TQXCustomRtfEdit() override;
  static std::unique_ptr<TQXCustomRtfEdit> CreateDynamic();

  const ClassInfo& Class() const override { return kClass; }
  static const ClassInfo kClass;
};

inline TQXCustomRtfEdit& EditorBase::Self() {
  return static_cast<TQXCustomRtfEdit&>(*this);
}

// The editor that works on a document, else the first that shows it; nullptr when there is none.
TQXCustomRtfEdit* EditorOf(const TQXRTFDataCollectionBase& document);

// An embedded object for the caller to insert, also when the file does not exist. Nothing when no class
// reads such files. A linked one remembers the file's name in place of its data.
std::unique_ptr<TQXObject> CreateImageObjectFromFile(TQXCustomRtfEdit& editor, std::u16string_view fileName,
                                                     bool link);

}  // namespace vexa
