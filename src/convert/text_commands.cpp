// The commands that write into the first editor's text, or change all of it.
#include <climits>
#include <optional>

#include "convert/commands.h"
#include "vexa/convert.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/cursor/cursor.h"
#include "wordproc/core/document/contents.h"
#include "wordproc/core/document/page_furnishing.h"
#include "wordproc/core/interfaces/host_call.h"
#include "wordproc/core/paragraph/paragraph.h"

namespace vexa {
namespace {

template <TQXPagePropertyKind kind>
intptr_t SetMarginText(const CommandCall& call) {
  TQXRTFDataCollectionBase& document = *call.Editor().RTFData();
  RemoveMarginTexts(document, kind);
  TQXRTFDataBlock& block = *document.Get(kind, qxraOnAllPages);
  if (!call.Text().empty()) block.RtfText().SetHostText(call.Text());
  return 0;
}

intptr_t TypeText(const CommandCall& call) {
  TQXDllRichText& editor = call.Editor();
  const TQXRTFDataCursor& cursor = *editor.TextCursor();
  std::optional<HostInput> behindTable;
  if (cursor.host.endOfTable != 0) behindTable.emplace(editor.RTFData(), cursor.RTFData());
  editor.InputStringW(TypedBehindTable(cursor, call.Text()));
  return 0;
}

intptr_t TypeCharacter(const CommandCall& call) {
  if (const auto c = static_cast<char16_t>(call.value)) call.Editor().InputStringW({&c, 1});
  return 0;
}

// The cursor ends behind the text.
template <class Change>
intptr_t ChangeAllText(TQXDllRichText& editor, Change change) {
  editor.SelectAll();
  change(editor.SelectedTextAttr());
  editor.HideSelection();
  editor.SetCPPosition(INT_MAX);
  return 0;
}

intptr_t SetAllFontNames(const CommandCall& call) {
  return ChangeAllText(call.Editor(), [&](auto& text) { text.SetFontName(call.Text()); });
}

intptr_t SetAllFontSizes(const CommandCall& call) {
  return ChangeAllText(call.Editor(),
                       [&](auto& text) { text.SetFontSize(static_cast<float>(call.Number())); });
}

intptr_t SetDefaultFontSize(const CommandCall& call) {
  if (call.Number() > 0) QXDefaultFontSize = static_cast<float>(call.Number());
  return 0;
}

void RemoveAttributes(TParagraph& par, std::initializer_list<uint8_t> codes) {
  par.ADelAllIn(codes);
  par.Include(paprMustInit);
}

intptr_t RemoveIndents(const CommandCall& call) {
  for (TParagraph* par = call.Editor().FirstPar(); par; par = par->Next())
    RemoveAttributes(*par, {attr::IndentLeft, attr::IndentFirst, attr::IndentRight});
  return 0;
}

template <uint8_t code>
intptr_t RemoveEverywhere(const CommandCall& call) {
  call.Editor().RTFData()->LoopAllPar(
      [](TQXRTFDataBlock*, TParagraph* par) { RemoveAttributes(*par, {code}); });
  return 0;
}

intptr_t GetAttrHelper(const CommandCall& call) {
  return reinterpret_cast<intptr_t>(call.engine->RTFProps().AttrHelper().HostInterface());
}

}  // namespace

std::span<const WordCommand> TextCommands() {
  using enum EngineUse;
  static constexpr WordCommand kCommands[] = {
      {VEXA_CMD_HEADER, IfThere, SetMarginText<qxIsHeader>},
      {VEXA_CMD_FOOTER, IfThere, SetMarginText<qxIsFooter>},
      {VEXA_CMD_TYPE_TEXT, Needed, TypeText},
      {VEXA_CMD_TYPE_CHARACTER, Needed, TypeCharacter},
      {VEXA_CMD_FONT_NAME, IfThere, SetAllFontNames},
      {VEXA_CMD_FONT_SIZE, IfThere, SetAllFontSizes},
      {VEXA_CMD_DEFAULT_FONT_SIZE, None, SetDefaultFontSize},
      {VEXA_CMD_REMOVE_INDENTS, IfThere, RemoveIndents},
      {VEXA_CMD_REMOVE_KEEP, IfThere, RemoveEverywhere<attr::ParKeep>},
      {VEXA_CMD_REMOVE_KEEP_WITH_NEXT, IfThere, RemoveEverywhere<attr::ParKeepN>},
      {VEXA_CMD_GET_ATTR_HELPER, Needed, GetAttrHelper},
  };
  return kCommands;
}

}  // namespace vexa
