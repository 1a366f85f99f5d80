#include "formats/css/css_attributes.h"
#include "fuzz/target.h"
#include "platform/text/code_pages.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"

// The input is read as a sheet and as the declarations of one rule.
FUZZ_TARGET(css, std::string_view bytes) {
  using namespace vexa;
  const std::u16string css = FromUtf8(bytes);
  TQXRTFProps props;
  props.ParStyles().SetCSS(css, true);
  props.ParStyles().GetCSS();

  const TQXCSSParserStyle rule(css);
  const TQXCSSParserStyleQX meaning{rule, true};
  TQXTextStyle style(&props);
  TQXCharAttr attributes;
  TStringList lines;
  meaning.ApplyToStyle(style);
  meaning.ApplyToAttr(props, attributes);
  meaning.GetQXValues(lines);
  rule.AsString();
}
