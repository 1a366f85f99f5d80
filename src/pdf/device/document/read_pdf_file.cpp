// The start of a document from an existing file.
#include "pdf/device/document/page_import.h"
#include "pdf/device/pdf_device.h"
#include "pdf/objects/page.h"
#include "platform/files/files.h"
#include "platform/runtime/error.h"

namespace vexa {
namespace {

// Files with notes alone often have a form, too, with nothing in it.
bool HasFields(const InputPdf& file, const InputDictionary& catalog) {
  const InputDictionary form(file.Resolve(catalog.Find("AcroForm")));
  const InputValue fields = file.Resolve(form.Find("Fields"));
  const bool some =
      fields.kind == InputValue::Array && InputScanner(fields.Inside()).Value().kind != InputValue::None;
  return some || file.Resolve(form.Find("XFA")).kind != InputValue::None;
}

}  // namespace

void TQXPDFDevice::ReadPDFFile(std::u16string_view fname) {
  if (!IsRegularFile(fname)) throw vexa::Error("There is no such file");
  InputPdf file(ReadWholeFile(fname));
  std::vector<InputPage> pages = ReadPages(file);
  if (ReadPDFMode != 0) return HandPagesToHost(*this, file, pages);
  const InputDictionary catalog(file.Resolve(file.Trailer().Find("Root")));
  if (InputFileMode != kInputOnlyRead && HasFields(file, catalog))
    Error(qxeText,
          u"The form of the input file is not taken over: its fields are gone or cannot be filled in");
  switch (InputFileMode) {
    case kInputPagesFirst:
    case kInputPagesLast: return TakePagesOver(*this, file, pages, InputFileMode == kInputPagesLast);
    case kInputPagesAsForms:
    case kInputPagesBeneath: return ImportPagesAsForms(*this, file, pages);
    default: return;
  }
}

void TQXPDFDevice::AppendAtEnd(std::unique_ptr<TQXPDFPage> page) {
  FToAppendList.push_back(std::move(page));
}

}  // namespace vexa
