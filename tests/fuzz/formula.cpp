#include <future>

#include "fuzz/target.h"
#include "platform/text/code_pages.h"
#include "reports/formula/engine.h"

FUZZ_TARGET(formula, std::string_view bytes) {
  vexa::TQXCustomEvalEngine engine;
  // A formula may loop for ever; stopping it is the host's business.
  auto result = std::async(std::launch::async, [&] { engine.EvaluateAsString(vexa::FromUtf8(bytes)); });
  while (result.wait_for(std::chrono::milliseconds(100)) != std::future_status::ready) engine.Abort();
  result.get();
}
