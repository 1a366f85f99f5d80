#include "editor/editor.h"

#include "platform/files/files.h"
#include "wordproc/core/textobjects/object.h"
#include "wordproc/core/textobjects/object_of_file.h"

namespace vexa {

const ClassInfo TQXCustomRtfEdit::kClass{"TQXCustomRtfEdit"};

TQXCustomRtfEdit::TQXCustomRtfEdit(TComponent* owner) : EditorInput(owner) {}

TQXCustomRtfEdit::~TQXCustomRtfEdit() {
  BeforeDestruction();
  DetachPreviews();
  FreeEngine();
}

std::unique_ptr<TQXCustomRtfEdit> TQXCustomRtfEdit::CreateDynamic() {
  auto editor = std::make_unique<TQXCustomRtfEdit>();
  editor->_MakeDynamic();
  return editor;
}

TQXCustomRtfEdit* EditorOf(const TQXRTFDataCollectionBase& document) {
  const auto editorOf = [](EngineLink* link) -> TQXCustomRtfEdit* {
    const TQXRTFEngineBasis* engine = AsEngine(link);
    auto* editor = engine ? As<TQXCustomRtfEdit>(engine->GetEditBox()) : nullptr;
    return editor && !editor->NowDestroy() ? editor : nullptr;
  };
  if (TQXCustomRtfEdit* editor = editorOf(document.RTFEngine())) return editor;
  for (EngineLink* link : document.RTFEngines())
    if (TQXCustomRtfEdit* editor = editorOf(link)) return editor;
  return nullptr;
}

std::unique_ptr<TQXObject> CreateImageObjectFromFile(TQXCustomRtfEdit& editor, std::u16string_view fileName,
                                                     bool link) {
  TQXRTFDataCollectionBase* document = editor.RTFData();
  std::unique_ptr<TQXObject> object = QXCreateObjectForFile(document, fileName);
  if (!object && link) object = QXCreateObjectForName(document, u"BMP");
  if (!object) return nullptr;

  object->SetWidthTW(0);
  object->SetHeightTW(0);
  if (link) object->SetStreamName(fileName);
  if (!FileExists(fileName)) return object;
  object->LoadFromFile(fileName);
  if (link) return object;
  if (object->WidthTW() == 0) object->SetWidthTW(object->ContentsWidth());
  if (object->HeightTW() == 0) object->SetHeightTW(object->ContentsHeight());
  return object;
}

}  // namespace vexa
