// The commands for mail merge and reports.
#include "convert/commands.h"
#include "convert/partial_load.h"
#include "host/reports/field_contents.h"
#include "host/reports/report_object.h"
#include "platform/runtime/scope_exit.h"
#include "vexa/convert.h"

namespace vexa {
namespace {

intptr_t TokensToFields(const CommandCall& call) {
  call.Editor().ReplaceTokensInAllTexts(u"<", u">");
  call.Editor().RTFData()->SelectBody();
  return 0;
}

intptr_t MergeFields(const CommandCall& call) {
  const ScopeExit select([&] { call.Editor().RTFData()->SelectBody(); });
  call.Editor().RTFData()->state.loadError.clear();
  try {
    call.Editor().MergeText({}, true);
  } catch (const UnansweredField&) {
    throw;
  } catch (...) {
    call.environment.Incomplete = true;  // a letter that is printed now may hold what is another's
    throw;
  }
  if (LogIfReadInPart(*call.Editor().RTFData()))
    call.environment.Tell(call.environment.OnError, VEXA_ERROR_LOAD_MEMORY, u"");
  return 0;
}

intptr_t GetReport(const CommandCall& call) {
  return reinterpret_cast<intptr_t>(static_cast<IQXReport*>(&call.engine->Reports()));
}

intptr_t CreateReport(const CommandCall& call) {
  TQXReport& report = call.engine->Reports().Definition();
  call.engine->fieldFailed = false;
  const int result = call.Number() == 0 ? report.CreateReport() : report.CreateReportEx(call.Number() == 1);
  if (call.engine->fieldFailed) throw Error("The host has failed to fill a field");
  if (LogIfReadInPart(report.DamageOfValues()))
    call.environment.Tell(call.environment.OnError, VEXA_ERROR_LOAD_MEMORY, u"");
  return result;
}

}  // namespace

std::span<const WordCommand> MergeCommands() {
  using enum EngineUse;
  static constexpr WordCommand kCommands[] = {
      {VEXA_CMD_TOKENS_TO_FIELDS, Needed, TokensToFields},
      {VEXA_CMD_MERGE, Needed, MergeFields, -1},
      {VEXA_CMD_GET_REPORT, Needed, GetReport},
      {VEXA_CMD_CREATE_REPORT, Needed, CreateReport, -3, -2},
  };
  return kCommands;
}

}  // namespace vexa
