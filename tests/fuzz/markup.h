// What the targets of the markup formats share.
#pragma once

#include <cstdio>
#include <cstdlib>

#include "platform/files/stream.h"
#include "wordproc/core/document/check.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/io/reader.h"

// Loads the bytes, checks the document and saves it again. Only what the input itself holds is ever fetched.
inline void LoadAndSave(std::string_view bytes, std::u16string_view loadFormat,
                        std::u16string_view saveFormat) {
  using namespace vexa;
  TQXRTFDataCollectionBase document;
  document.MakeRTFProps();
  document.OnRequestHTTPImage = [](auto&, auto*, auto, auto, auto*, bool& ok) { ok = true; };
  document.OnRequestHTTPString = [](auto&, auto*, auto, auto, auto&, bool& ok) { ok = true; };
  TMemoryStream in(bytes), out;
  document.LoadFromStream(in, loadFormat);
  if (const std::string fault = CheckDocument(document); !fault.empty()) {
    std::fprintf(stderr, "%s\n", fault.c_str());
    std::abort();
  }
  document.SaveToStream(out, saveFormat);
}
