// The recorded pages of a print job become the PDF that is spooled.
#pragma once

namespace vexa {

void StartPrintJobs();

}  // namespace vexa
