// A read-only editor that shows the pages of another one, with a zoom and an arrangement of its own.
#pragma once

#include "editor/editor.h"
#include "platform/runtime/component.h"

namespace vexa {

enum TQXPreviewConfiguration : uint8_t { qxPreviewStandard, qxPreviewThumbnails };

class TQXPreview : public TQXCustomRtfEdit {
 public:
  explicit TQXPreview(TComponent* owner = nullptr);
  ~TQXPreview() override;
  const ClassInfo& Class() const override { return kClass; }
  static const ClassInfo kClass;

  TQXCustomRtfEdit* QXRichText() const { return shown_; }  // null once that one is gone
  void SetQXRichText(TQXCustomRtfEdit* editor);            // a preview counts as none
  TQXPreviewConfiguration Configuration() const { return configuration_; }
  void SetConfiguration(TQXPreviewConfiguration configuration);  // leaving thumbnails changes no setting

  void Refresh(bool spellCheck = false) override;
  void DoEngineNotification(EngineMessage& code, EngineParam param) override;
  void DoClickPage(int page) override;  // a thumbnail takes the shown editor to its page
  bool BeforePaint() override;
  TQXCustomRtfEdit* AttachedEditBox() const override { return shown_; }
  bool IsPreview() const override { return true; }

 private:
  friend class EditorInput;

  void Relink();  // to the document and the text that the editor has now
  void ShownEditorChanged();
  void RebuildPages();

  TQXCustomRtfEdit* shown_ = nullptr;
  TQXPreviewConfiguration configuration_ = qxPreviewStandard;
};

}  // namespace vexa
