#include "convert/print_jobs.h"

#include "pdf/forms/form_device.h"
#include "platform/metafile/recorder.h"
#include "platform/printing/printer.h"
#include "platform/runtime/error.h"

namespace vexa {
namespace {

std::string PdfOfPrintJob(std::u16string_view title, std::span<const RecordedPage> pages) {
  constexpr int kUnitsPerInch = 2540, kUnitsPerTenth = 10;
  TQXPDFDeviceEX device;
  device.FFontMode = qxEmbedCIDFonts;  // a printer has no fonts of ours
  device.FCompressStreamMethod = qxCompressFlate;
  device.FDeviceModes = {qxClipRectSupport};
  device.Info.Title = title;
  device.PageXResolution = device.PageYResolution = kUnitsPerInch;
  if (!device.BeginDoc(pages[0].size.cx * kUnitsPerTenth, pages[0].size.cy * kUnitsPerTenth, kUnitsPerInch))
    throw Error("Cannot start PDF Document!");
  for (const RecordedPage& page : pages) {
    const int width = page.size.cx * kUnitsPerTenth, height = page.size.cy * kUnitsPerTenth;
    device.InitDC();
    device.StartPage(static_cast<float>(width), static_cast<float>(height), kUnitsPerInch, kUnitsPerInch);
    device.PlayMetafile(page.records, CommandTrust::Harmless, 0, 0, width, height, kReferenceDotsPerInch,
                        kReferenceDotsPerInch);
    device.EndPage();
  }
  device.EndDoc();
  if (device.OutputFailed()) throw StreamError("Stream write error");
  TMemoryStream pdf;
  device.WriteToStream(pdf);
  return std::string(pdf.Bytes());
}

}  // namespace

void StartPrintJobs() {
  PrintJobToPdf = PdfOfPrintJob;
}

}  // namespace vexa
