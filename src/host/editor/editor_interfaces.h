// What a host editor needs of the objects through which the host sees it: those that events hand over, and
// the list of page sizes. The layer of the host's objects derives from this, and adds all the others. An
// editor makes its set when it is first asked for, so that a plain conversion pays for none.
#pragma once

#include <functional>
#include <memory>

#include "vexa/host/dispatch.h"
#include "wordproc/core/basics/document_kinds.h"
#include "wordproc/core/engine_messages.h"
#include "wordproc/core/fwd.h"

namespace vexa {

class TQXDllRichText;

// One of the editor's event objects, for as long as it stands for something.
struct EventBinding {
  IDispatch* object = nullptr;
  IDispatch* attributes = nullptr;  // of a paragraph
  std::function<void()> unbind = {};

  ~EventBinding() {
    if (unbind) unbind();
  }
};

class EditorInterfaces {
 public:
  virtual ~EditorInterfaces() = default;

  // Events may nest, so unbinding gives an object back what it stood for before.
  virtual EventBinding Bind(TQXTextObj&) { return {}; }
  virtual EventBinding Bind(TParagraph&) { return {}; }
  virtual EventBinding Bind(TQXCustomTextWriter&) { return {}; }
  virtual EventBinding Bind(TQXMeasurePageParam&) { return {}; }

  // The list of page sizes, while it is active. Pages count from 1.
  virtual bool ShapePage(TQXMeasurePageParam&) { return false; }
  virtual bool LeavesNoRoomFor(TQXPagePropertyKind, int /*pageNr*/) const { return false; }
};

// Set at the start of that layer. Without it events hand over no objects.
inline std::unique_ptr<EditorInterfaces> (*QXMakeEditorInterfacesHook)(TQXDllRichText& editor) = nullptr;

}  // namespace vexa
