#include "pdf/api/thread_defaults.h"

namespace vexa {

TVEXA_ThreadDefaults& VEXA_ThreadDefaults() {
  thread_local TVEXA_ThreadDefaults defaults;
  return defaults;
}

}  // namespace vexa
