#include <cstdio>
#include <cstdlib>

#include "fuzz/target.h"
#include "platform/files/stream.h"
#include "wordproc/core/document/check.h"
#include "wordproc/core/document/document.h"

// The length of the input chooses the options. Linked pictures are never fetched.
FUZZ_TARGET(rtf, std::string_view bytes) {
  constexpr std::u16string_view kFormats[] = {
      u"RTF", u"RTF-usenumstyles,", u"RTF",
      u"RTF-applycharstyles,-singlelevelbookmarks,-hieditfields,-readvmq4fields,-dontoverwritestyles,"};
  struct Document : vexa::TQXRTFDataCollectionBase {
    bool RequestHTTPImage(vexa::TQXCustomTextReader*, std::u16string_view, std::u16string_view,
                          vexa::TQXTextObj*) override {
      return false;
    }
  } document;
  document.MakeRTFProps();
  vexa::TMemoryStream stream(bytes);
  document.LoadFromStream(stream, kFormats[bytes.size() % std::size(kFormats)]);
  if (const std::string fault = vexa::CheckDocument(document); !fault.empty()) {
    std::fprintf(stderr, "%s\n", fault.c_str());
    std::abort();
  }
}
