#include "wordproc/objects/rtf_shape.h"

#include "wordproc/core/io/writer.h"
#include "wordproc/core/textobjects/text_object.h"

namespace vexa {
namespace {

std::string_view WrapWords(TTextObjWrap wrap) {
  switch (wrap) {
    case qxwrAutomatic: return R"(\shpwr2\shpwrk3)";
    case qxwrLeft: return R"(\shpwr2\shpwrk1)";
    case qxwrRight: return R"(\shpwr2\shpwrk2)";
    case qxwrNone: return R"(\shpwr3)";
    case qxwrBoth: return R"(\shpwr2\shpwrk0)";
    case qxwrUseWholeLine: return R"(\shpwr1)";
    case qxwrUnchanged: break;
  }
  return {};
}

}  // namespace

void WriteRTFShapeStart(TQXCustomTextWriter& writer, const TQXTextObj& textObj) {
  const int64_t x = textObj.RelX(), y = textObj.RelY();
  writer.WriteStringAndValue(R"({\shp{\*\shpinst\shpleft)", x);
  writer.WriteStringAndValue(R"(\shptop)", y);
  writer.WriteStringAndValue(R"(\shpright)", x + textObj.Width());
  writer.WriteStringAndValue(R"(\shpbottom)", y + textObj.Height());
  writer.WriteString(textObj.Has(qxobjRelativeToPage) ? R"(\shpbxpage\shpbypage)"
                                                      : R"(\shpbypara\shpbxpage)");
  writer.WriteString(WrapWords(textObj.Wrap()));
  writer.WriteStringAndValue(R"(\shpfblwtxt)", textObj.Has(qxobjObjectUnderText));
  const int position = textObj.Has(qxobjPositionInMargin)   ? 1
                       : textObj.Has(qxobjPositionAtCenter) ? 2
                       : textObj.Has(qxobjPositionAtRight)  ? 3
                                                            : 0;
  if (position != 0) writer.WriteStringAndValue(R"(\qxshppos)", position);
}

}  // namespace vexa
