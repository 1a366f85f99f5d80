// What keeps text from leaving through the clipboard.
#pragma once

#include <atomic>
#include <string>

#include "wordproc/core/basics/edit_options.h"

namespace vexa {

// The security modes of all editors whose own modes lack qxSecDontUseGlobalSettings.
inline std::atomic<TQXSecurityModes> QXDefaultSecurityModes{TQXSecurityModes{}};
bool SecurityModeActive(TQXSecurityModes modes, TQXSecurityMode mode);

// Keeps other processes from reading the clipboard's text; the same call deciphers. False for no bytes.
bool CryptInternalClipboardData(std::string& bytes);

}  // namespace vexa
