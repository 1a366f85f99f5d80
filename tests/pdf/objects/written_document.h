// Documents of the real device, as the bytes of their files.
#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "pdf/device/pdf_device.h"
#include "pdf/objects/page.h"
#include "pdf/objects/stream.h"
#include "platform/files/stream.h"

namespace vexa::test {

inline bool Has(std::string_view text, std::string_view part) {
  return text.find(part) != text.npos;
}

inline size_t CountOf(std::string_view text, std::string_view part) {
  size_t count = 0;
  for (size_t at = text.find(part); at != text.npos; at = text.find(part, at + 1)) ++count;
  return count;
}

inline void AddContent(TQXPDFDevice& pdf, std::string_view content) {
  auto stream = std::make_unique<TQXPDFStream>(&pdf, 'C');
  stream->WriteStart();
  stream->RawWrite(content);
  pdf.CurrentPage->AddContent(std::move(stream));
}

inline std::string FileBytes(TQXPDFDevice& pdf) {
  TMemoryStream file;
  pdf.WriteToStream(file);
  return std::string(file.Bytes());
}

// A document of equal pages; more() is called on the last one.
inline std::string WriteDocument(TQXPDFDevice& pdf, int pages = 1, const std::function<void()>& more = {}) {
  pdf.BeginDoc(595, 842, 72);
  for (int i = 1; i <= pages; ++i) {
    pdf.StartPage(595, 842);
    if (i == pages && more) more();
    pdf.EndPage();
  }
  pdf.EndDoc();
  return FileBytes(pdf);
}

}  // namespace vexa::test
