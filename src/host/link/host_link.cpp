#include "host/link/host_link.h"

#include "host/link/log.h"
#include "platform/runtime/error.h"

namespace vexa {
namespace {

constexpr char kNotOverridden[] = "TQXDLLEventObj not overriden!";

}  // namespace

int TQXDLLEventObj::ErrorMsg(TQXErrGroup group, TQXErrNr number, ErrorArguments arguments) {
  const std::u16string text = ErrorText(number, arguments);
  if (QXLogging) LogAndDebug(text);
  if (group == errLogging || group == errLoggingX || number == errNoError) return 0;
  ParentEvents().Error(number, text);
  return number;
}

HostEvents TQXDLLEventObj::ParentEvents(EventSelector) {
  throw Error(kNotOverridden);
}

TQXDllRichText& TQXDLLEventObj::Edit(bool) {
  throw Error(kNotOverridden);
}

}  // namespace vexa
