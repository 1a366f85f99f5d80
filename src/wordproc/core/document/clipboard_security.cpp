#include "wordproc/core/document/clipboard_security.h"

#include "platform/runtime/rc4.h"
#include "wordproc/core/io/registry.h"

namespace vexa {

bool SecurityModeActive(TQXSecurityModes modes, TQXSecurityMode mode) {
  return (modes.Has(qxSecDontUseGlobalSettings) ? modes : QXDefaultSecurityModes.load()).Has(mode);
}

bool CryptInternalClipboardData(std::string& bytes) {
  RC4(QXInternalClipboardKey(), bytes);
  return !bytes.empty();
}

}  // namespace vexa
