#include "host/memo/memo_interfaces.h"

#include <utility>

namespace vexa {

MemoInterfaces::MemoInterfaces(TQXDllRichText& editor)
    : TextInterfaces(editor),
      memo(editor, *this),
      pageSize(editor),
      pageSizeList(editor),
      printParameter(editor) {}

EventBinding MemoInterfaces::Bind(TQXCustomTextWriter& writer) {
  return {&eventWriter, nullptr,
          [this, before = std::exchange(eventWriter.writer, &writer)] { eventWriter.writer = before; }};
}

EventBinding MemoInterfaces::Bind(TQXMeasurePageParam& page) {
  return {&eventPage, nullptr,
          [this, before = std::exchange(eventPage.page, &page)] { eventPage.page = before; }};
}

void StartMemoInterfaces() {
  QXMakeEditorInterfacesHook = [](TQXDllRichText& editor) -> std::unique_ptr<EditorInterfaces> {
    return std::make_unique<MemoInterfaces>(editor);
  };
}

}  // namespace vexa
