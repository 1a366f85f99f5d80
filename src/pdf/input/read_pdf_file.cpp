// The start of a document from an existing file. The input file mode says what becomes of its pages:
//   1 they come first   2, 3 forms named "inpage1", "inpage2" and so on   4 they come last   5 nothing
#include "pdf/device/pdf_device.h"
#include "pdf/input/page_import.h"
#include "platform/files/files.h"

namespace vexa {

void TQXPDFDevice::ReadPDFFile(std::u16string_view fname) {
  inputpagesnum = 0;
  if (!FileExists(fname)) {
    InputFileMode = 0;
    return;
  }
  InputPdf file(ReadWholeFile(fname));
  std::vector<InputPage> pages = ReadPages(file);
  inputpagesnum = InputDictionary(file.Resolve(file.Trailer().Find("Root"))).Find("Pages").object;
  if (ReadPDFMode != 0) return HandPagesToHost(*this, file, pages);
  switch (InputFileMode) {
    case 1:
    case 4: return TakePagesOver(*this, file, pages, InputFileMode == 4);
    case 2:
    case 3: return ImportPagesAsForms(*this, file, pages);
    default: return;
  }
}

}  // namespace vexa
