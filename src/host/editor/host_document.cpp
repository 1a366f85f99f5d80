#include "host/editor/host_document.h"

namespace vexa {

IQXDataBlock* TQXComRTFDataBlock::HostInterface() {
  if (!object_) {
    object_ = std::make_unique<TQXDataBlockInt>();
    object_->SetDataBlock(this);
    if (QXPrepareBlockInterfaceHook) QXPrepareBlockInterfaceHook(*object_, *this);
  }
  return object_.get();
}

}  // namespace vexa
