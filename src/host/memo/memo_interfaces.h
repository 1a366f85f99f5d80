// All objects through which a host sees one editor. They live as long as it does.
#pragma once

#include "host/cursor/text_interfaces.h"
#include "host/memo/memo.h"
#include "host/memo/option_groups.h"
#include "host/pages/event_objects.h"
#include "host/pages/page_settings.h"
#include "host/pages/page_size_list.h"
#include "host/pages/print_parameter.h"

namespace vexa {

class MemoInterfaces final : public TextInterfaces {
 public:
  explicit MemoInterfaces(TQXDllRichText& editor);
  static MemoInterfaces& Of(TQXDllRichText& editor) {
    return dynamic_cast<MemoInterfaces&>(editor.Interfaces());
  }

  using TextInterfaces::Bind;
  EventBinding Bind(TQXCustomTextWriter& writer) override;
  EventBinding Bind(TQXMeasurePageParam& page) override;
  bool ShapePage(TQXMeasurePageParam& page) override { return pageSizeList.ShapePage(page); }
  bool LeavesNoRoomFor(TQXPagePropertyKind kind, int pageNr) const override {
    return pageSizeList.LeavesNoRoomFor(kind, pageNr);
  }

  TQXMemo memo;
  TQXPageSizeInt pageSize;
  TQXPageSizeList pageSizeList;
  TQXPrintParameterInt printParameter;
  TQXMeasurePageParamInt eventPage;
  TQXTextWriterInt eventWriter;
};

// From now on host editors get these objects.
void StartMemoInterfaces();

}  // namespace vexa
