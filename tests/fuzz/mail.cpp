#include "fuzz/markup.h"
#include "fuzz/target.h"

FUZZ_TARGET(mail, std::string_view bytes) {
  LoadAndSave(bytes, u"MIME", u"MIME");
}
