#include <cstdio>
#include <cstdlib>

#include "fuzz/target.h"
#include "platform/files/stream.h"
#include "wordproc/core/document/check.h"
#include "wordproc/core/document/document.h"

// The length of the input chooses the options. What was read goes through the writers too. Linked pictures
// are never fetched.
FUZZ_TARGET(native, std::string_view bytes) {
  constexpr std::u16string_view kFormats[] = {u"QUORILE", u"QUORILE-usenumstyles,",
                                              u"QUORILE-utf8,-nomergefields,-noimages,"};
  struct Document : vexa::TQXRTFDataCollectionBase {
    bool RequestHTTPImage(vexa::TQXCustomTextReader*, std::u16string_view, std::u16string_view,
                          vexa::TQXTextObj*) override {
      return false;
    }
  } document;
  document.MakeRTFProps();
  vexa::TMemoryStream stream(bytes);
  try {
    document.LoadFromStream(stream, kFormats[bytes.size() % std::size(kFormats)]);
  } catch (const vexa::Error&) {
    // An object outside any paragraph ends the load.
  }
  if (const std::string fault = vexa::CheckDocument(document); !fault.empty()) {
    std::fprintf(stderr, "%s\n", fault.c_str());
    std::abort();
  }
  document.AsANSIString(u"QUORILE-usenumstyles,");
  document.AsANSIString(bytes.size() % 2 != 0 ? u"RTF" : u"RTF-usenumstyles,");
}
