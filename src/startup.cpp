#include "platform/runtime/startup.h"

#include <iterator>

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

// In the order in which they start. Among readers and writers the first one that accepts a file wins, among
// object classes the last.
constexpr void (*kUnits[])() = {
    // The document model
    StartLocalizing,
    StartCore,
    StartEnviroment,

    // Embedded objects
    StartObjects,

    // Engines
    StartFieldTexts,
    StartFormatter,
    StartPainter,

    // Formats
    StartCss,
    StartRtfReader,
    StartRtfWriter,
    StartNativeFormat,
    StartTableObject,
    StartXmlText,
    StartDocxPackages,
    StartDocxReader,
    StartDocxWriter,
    StartMail,
    StartHtmlReader,
    StartHtmlWriter,
    StartMarkupTags,
    StartPlainText,

    // Reports
    StartReportPlaceholders,
    StartReportFunctions,

    // Editor, host objects and converter
    StartTextInterfaces,
    StartMemoInterfaces,
    StartConverter,
    StartPrintJobs,
};

}  // namespace

void EnsureStarted() {
  [[maybe_unused]] static const bool started = [] {
    // A unit that lacked the memory for it is the first to start in the next call.
    static size_t next = 0;
    for (; next < std::size(kUnits); ++next) kUnits[next]();
    return true;
  }();
}

}  // namespace vexa
