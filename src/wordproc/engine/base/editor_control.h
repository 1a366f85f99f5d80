// What an engine knows of the editor that it works for. The editor derives from it.
#pragma once

#include "platform/runtime/component.h"
#include "platform/runtime/dates.h"
#include "wordproc/core/basics/edit_options.h"
#include "wordproc/core/fwd.h"

namespace vexa {

class TQXRTFEngineBasis;

class TQXCustomRTFControl : public TComponent {
 public:
  using TComponent::TComponent;

  virtual TQXRTFDataCollectionBase* GetRTData() = 0;
  virtual TQXRTFEngineBasis* GetRTFEngine() { return nullptr; }
  virtual void DoUpdateState(TQXEditBoxLinkMsg state) = 0;
  virtual void DelayedReformat(bool keepScrollPosition) = 0;
  virtual uint32_t Ticks() { return TickCount(); }  // the clock of its window
  virtual int GetDragObjectType() { return -1; }
  virtual TObject* GetDragObjectData() { return nullptr; }
  // The content of the window is about to move by so many pixels.
  virtual void BeforeChangeTopLeftOffset(int /*dy*/, int /*dx*/) {}

  bool allowMultiView = false;  // another editor may show the same document
};

}  // namespace vexa
