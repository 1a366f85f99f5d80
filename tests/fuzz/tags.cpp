#include "fuzz/target.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/io/reader.h"
#include "wordproc/core/io/tag_parser.h"

// The length of the input chooses the modes of the reader.
FUZZ_TARGET(tags, std::string_view bytes) {
  vexa::TQXRTFDataCollectionBase document;
  document.MakeRTFProps();
  vexa::TQXCustomTextReader reader(document);
  reader.SetNowUTF8(bytes.size() % 2 == 0);
  reader.opt.xmlExpectPrefix = bytes.size() % 3 == 0;
  reader.opt.unicode = bytes.size() % 7 == 0;
  vexa::TMemoryStream input(bytes);
  reader.SetInputStream(input);
  for (int c; (c = reader.ReadChar()) >= 0;) {
    if (c != '<') continue;
    const int64_t start = reader.GetReadPosition();
    const auto tag = vexa::TQXCustomHTMLTag::ReadCreate(reader);
    const int64_t taken = reader.GetReadPosition() - start;
    if (taken < 0 || (taken > 0 && tag.Typ() == vexa::qxXMLUndefined)) std::abort();
    for (int i = 0; i < std::min(tag.ParamCount(), 8); ++i) {
      tag.ParamValue(tag.ParamName(i), 0);
      tag.ParamValueF(tag.ParamName(i), 0);
      tag.NormalizedParamUTF8String(tag.ParamName(i));
    }
  }
}
