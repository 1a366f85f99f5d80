#include "platform/runtime/startup.h"

#include <iterator>
#include <mutex>

#include "convert/commands.h"
#include "convert/print_jobs.h"
#include "editor/environment.h"
#include "formats/css/css_attributes.h"
#include "formats/docx/package.h"
#include "formats/docx/read/docx_reader.h"
#include "formats/docx/write/docx_writer.h"
#include "formats/mail/mail.h"
#include "formats/native/native_format.h"
#include "formats/rtf/rtf_reader.h"
#include "formats/rtf/write/rtf_writer.h"
#include "formats/tags/markup_tags.h"
#include "formats/text/plain_text.h"
#include "formats/xmlpaint/table_object.h"
#include "formats/xmltext/xml_text.h"
#include "host/cursor/text_interfaces.h"
#include "host/link/log.h"
#include "host/memo/memo_interfaces.h"
#include "reports/bands/report_functions.h"
#include "reports/definition/placeholders.h"
#include "wordproc/core/basics/localize.h"
#include "wordproc/core/io/registry.h"
#include "wordproc/engine/layout/block_formatter.h"
#include "wordproc/engine/measure/field_texts.h"
#include "wordproc/engine/paint/page_painting.h"
#include "wordproc/objects/objects.h"

namespace vexa {
namespace {

struct Unit {
  void (*start)();
  void (*stop)() = nullptr;
};

// In the order in which they start; they stop in reverse. Among readers and writers the first one that
// accepts a file wins, among object classes the last.
constexpr Unit kUnits[] = {
    // The document model
    {StartLocalizing, StopLocalizing},
    {StartCore, StopCore},
    {StartEnviroment},

    // Embedded objects
    {StartObjects, StopObjects},

    // Engines
    {StartFieldTexts},
    {StartFormatter, StopFormatter},
    {StartPainter, StopPainter},

    // Formats
    {StartCss, StopCss},
    {StartRtfReader, StopRtfReader},
    {StartRtfWriter, StopRtfWriter},
    {StartNativeFormat, StopNativeFormat},
    {StartTableObject, StopTableObject},
    {StartXmlText, StopXmlText},
    {StartDocxPackages, StopDocxPackages},
    {StartDocxReader, StopDocxReader},
    {StartDocxWriter, StopDocxWriter},
    {StartMail, StopMail},
    {StartHtmlReader, StopHtmlReader},
    {StartHtmlWriter, StopHtmlWriter},
    {StartMarkupTags, StopMarkupTags},
    {StartPlainText, StopPlainText},

    // Reports
    {StartReportPlaceholders, StopReportPlaceholders},
    {StartReportFunctions},

    // Editor, host objects and converter
    {[] { LogFileName(); }, StopLog},  // the process may end without memory for the first look at it
    {StartTextInterfaces, StopTextInterfaces},
    {StartMemoInterfaces, StopMemoInterfaces},
    {StartConverter, StopConverter},
    {StartPrintJobs, StopPrintJobs},
};

std::mutex startupLock;
int startupCount = 0;
size_t startedUnits = 0;

}  // namespace

void Startup() {
  std::lock_guard lock(startupLock);
  // A unit that lacked the memory for it is the first to start in the next call.
  for (; startedUnits < std::size(kUnits); ++startedUnits) kUnits[startedUnits].start();
  ++startupCount;
}

void Shutdown() {
  std::lock_guard lock(startupLock);
  if (startupCount == 0 || --startupCount > 0) return;
  for (; startedUnits > 0; --startedUnits)
    if (const auto stop = kUnits[startedUnits - 1].stop) stop();
}

void EnsureStarted() {
  // Made after whatever the units make on first use, and so destroyed before it.
  static const struct Running {
    Running() { Startup(); }
    ~Running() { Shutdown(); }
  } running;
}

}  // namespace vexa
