// The objects through which a host sees the text of one editor. The set that an editor gets derives from
// this. Paragraph objects give their second interface by HostInterface().
#pragma once

#include "host/attributes/special_text_interface.h"
#include "host/attributes/writing_attributes.h"
#include "host/cursor/text_cursor.h"
#include "host/editor/editor_interfaces.h"
#include "host/paragraph/par_interface.h"
#include "wordproc/core/interfaces/block_interface.h"

namespace vexa {

class TextInterfaces : public EditorInterfaces {
 public:
  explicit TextInterfaces(TQXDllRichText& editor);

  using EditorInterfaces::Bind;
  EventBinding Bind(TQXTextObj& object) override;
  EventBinding Bind(TParagraph& par) override { return BindStyle(par); }
  EventBinding BindStyle(TQXTextStyle& paragraphOrStyle);

  TQXCurrParStyleInterface currPar;
  TQXCurrTextStyleInterface currStyle;
  TQXParStyleInterface eventPar;
  TQXCurrObjInterface currObj, currSelObj;
  TQXCurrObjInterface openObj;  // what methods hand out: SetThisObj first
  TQXCurrObjInterface eventObj;
  TQXSpecialTextAttrInt specialTextAttr;
  TQXExCurrentWritingmodeAttrInterface writingTextAttr;
  TQXTextCursor textCursor;
  TQXDataBlockInt activeText;  // follows the cursor from block to block
};

// Editors get this set, unless a later unit names a larger one, and text blocks can hand out paragraphs.
void StartTextInterfaces();

}  // namespace vexa
