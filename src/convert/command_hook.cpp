#include <algorithm>
#include <utility>

#include "convert/commands.h"
#include "host/editor/host_document.h"
#include "host/link/log.h"
#include "pdf/api/command_entry.h"
#include "vexa/convert.h"

namespace vexa {
namespace {

VEXA_CommandHandler earlierHook = nullptr;

const WordCommand* FindCommand(int32_t id) {
  for (const auto table : {DocumentCommands, TextCommands, LayoutCommands, MergeCommands, ObjectCommands}) {
    const std::span<const WordCommand> commands = table();
    if (const auto found = std::ranges::find(commands, id, &WordCommand::id); found != commands.end())
      return &*found;
  }
  return nullptr;
}

// A conversion in one call keeps the document's own options, so the two may break pages differently.
void SetCommandDefaults(TQXDllRichText& editor) {
  editor.SetFormatOptions(
      {qxDisableAutosizeTables, qxNoMinimumCellPadding, qxfAvoidWidows, qxUseHyphenation});
  editor.SetFormatOptionsEx(editor.FormatOptionsEx() | TQXFormatOptionsEx{qxfDontIgnoreKeepNInTable});
  editor.Header()->SetPageSize(qx_DinA4);
  if (auto* document = dynamic_cast<HostDocument*>(editor.RTFData())) document->NoteOwnRules();
}

bool LeavesDocumentsAlone(int32_t id, intptr_t value) {
  if (id >= VEXA_CMD_PAGE_WIDTH && id <= VEXA_CMD_DECIMAL_TAB) return value < 0;  // only asks
  constexpr int32_t kCommands[] = {VEXA_CMD_SET_EVENTS,      VEXA_CMD_CONVERTER_VERSION,
                                   VEXA_CMD_GET_EDITOR,      VEXA_CMD_GET_SECOND_EDITOR,
                                   VEXA_CMD_GET_PDF_CREATOR, VEXA_CMD_GET_TEXT_CURSOR,
                                   VEXA_CMD_GET_TEXT_ATTR,   VEXA_CMD_GET_CURR_ATTR,
                                   VEXA_CMD_GET_ATTR_HELPER, VEXA_CMD_GET_REPORT};
  return std::ranges::count(kCommands, id) > 0;
}

bool Refuses(const TVEXARtfEngine& engine) {
  bool refused = true;
  Logged(u"", [&] {
    engine.RefuseWhileBusy();
    refused = false;
  });
  return refused;
}

intptr_t HandleCommand(int32_t number, int32_t id, intptr_t value, void* pointer, int32_t length) {
  if (const intptr_t answer = earlierHook ? earlierHook(number, id, value, pointer, length) : 0)
    return answer;
  const WordCommand* command = FindCommand(id);
  const std::shared_ptr<TVEXA_Enviroment> environment = command ? VEXA_FindEnvironment(number) : nullptr;
  if (!environment) return 0;

  TVEXARtfEngine* engine =
      command->use == EngineUse::Needed ? EngineFor(*environment) : ExistingEngine(*environment);
  if (!engine && command->use != EngineUse::None) return command->withoutEngine;
  intptr_t result = command->afterError;
  Logged(u"", [&] {
    if (engine && !LeavesDocumentsAlone(id, value)) engine->RefuseWhileBusy();
    result = command->run({*environment, engine, value, pointer, length});
  });
  return result;
}

}  // namespace

TVEXARtfEngine* ExistingEngine(const TVEXA_Enviroment& environment) {
  return static_cast<TVEXARtfEngine*>(environment.rtf.get());
}

TVEXARtfEngine* EngineFor(TVEXA_Enviroment& environment) {
  if (!environment.rtf) {
    Logged(u"INIT RTFENGINE: ", [&] {
      auto engine = std::make_shared<TVEXARtfEngine>(environment);
      SetCommandDefaults(engine->RichText());
      environment.RefusesToEnd = [own = engine.get()] { return Refuses(*own); };
      environment.ShowInfoOfText = [own = engine.get()](bool shown) { return own->ShowInfo(shown); };
      environment.rtf = std::move(engine);
    });
  }
  return ExistingEngine(environment);
}

void StartConverter() {
  earlierHook = VEXA_CommandHook.exchange(HandleCommand);
}

}  // namespace vexa
