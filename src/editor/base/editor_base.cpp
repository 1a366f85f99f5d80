#include "editor/base/editor_base.h"

#include <utility>

#include "editor/editor.h"
#include "platform/runtime/restored.h"
#include "wordproc/core/interfaces/busy_text.h"
#include "wordproc/core/io/abstract_interfaces.h"
#include "wordproc/core/properties/rtf_props.h"

namespace vexa {

// Whoever has the text laid out, the editor knows that it is going on, and afterwards that it is done.
class EditorBase::Engine : public TQXRTFEnginePaint {
 public:
  explicit Engine(EditorBase& editor) : TQXRTFEnginePaint(&editor), editor_(editor) {}

  void ReformatAll(const ReformatOptions& options) override {
    if (BusyText::Holds(RTFData())) return RTFData()->NeedReformat();  // it follows that work
    const Restored busy(editor_.layoutInUse_, true);
    TQXRTFEnginePaint::ReformatAll(options);
    if (RTFData()->LockedInt() > 0) return;
    editor_.unreadLayouts_ = options.onlyChanged ? editor_.unreadLayouts_ + 1 : 0;
    RTFData()->NeedReformat(false);
    editor_.recorded_.reset(QXUPD_REFORMATALL);
    if (options.initializeAll) editor_.recorded_.reset(QXUPD_INITREFORMATALL);
  }
  void UpdateLayout() override { editor_.UpdateLayout(); }

 private:
  EditorBase& editor_;
};

EditorBase::EditorBase(TComponent* owner)
    : TQXCustomRTFControl(owner), memo_(std::make_unique<Engine>(*this)) {
  constexpr int kPageDistance = 144;  // twips
  DesktopSettings& desktop = memo_->desktop;
  desktop.xOffset = desktop.yOffset = desktop.xBetween = desktop.yBetween = kPageDistance;
  memo_->SetEditOptions(memo_->EditOptions() | TQXEditOptions{qxDontSelectCompleteField});
  BindEngineEvents();
}

EditorBase::~EditorBase() = default;

void EditorBase::_MakeDynamic() {
  valuesLoaded_ = isDynamic_ = true;
}

void EditorBase::_MakeEditable() {
  valuesLoaded_ = true;
  isDynamic_ = false;
}

void EditorBase::BeforeDestruction() {
  if (std::exchange(nowDestroy_, true)) return;
  memo_->SetEvents(nullptr);
  SetWindow(nullptr);
  ForgetFocus();
}

void EditorBase::FreeEngine() {
  memo_.reset();
}

void EditorBase::ComponentRemoved(TComponent* component) {
  TQXCustomRTFControl::ComponentRemoved(component);
  if (!memo_) return;
  if (component == sharedProps_) {
    sharedProps_ = nullptr;
    memo_->SetRTFDataOrProps(nullptr, nullptr);
  }
  if (component == dataSetAdapter_) dataSetAdapter_ = nullptr;
}

TQuorileBasicEnviroment* EditorBase::Enviroment() const {
  if (!QuorileGlobalEnviroment) throw Error("No Quorile Enviroment created!");
  return &RTFProps()->Enviroment();
}

void EditorBase::SetRTFDataOrProps(Document* document, TQXRTFProps* props) {
  memo_->SetRTFDataOrProps(document, props);
  if (document && document == memo_->ForeignRTFData()) DocumentAttached(*document);
}

void EditorBase::SetRTFData(Document* document) {
  if (memo_->HasData() && RTFData() != document) {
    memo_->ClearPaintPages();
    if (document && !memo_->ForeignRTFData()) memo_->RemoveRTFData();
  }
  SetRTFDataOrProps(document, nullptr);
  if (document) {
    document->Cursor()->SetRTFEngine(Memo());
    memo_->SetDisplayedText(document->Body());
    document->Cursor()->SetRTFData(DisplayedText());
  } else {
    memo_->SetDisplayedText(nullptr);
  }
  RefreshPreview();
  DelayedReformat(false);
}

void EditorBase::SetQXRTFPropsComponent(TQXRTFProps* props) {
  sharedProps_ = props;
  if (props) props->FreeNotification(this);
  memo_->SetRTFDataOrProps(nullptr, props);
}

void EditorBase::SetQXDataSetAdapter(TQXDataSetAbstractAdapter* adapter) {
  dataSetAdapter_ = adapter;
  if (adapter) adapter->FreeNotification(this);
}

}  // namespace vexa
