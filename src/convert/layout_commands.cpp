// The commands that set the page and the sheets, and print.
#include "convert/commands.h"
#include "host/link/log.h"
#include "platform/runtime/reason.h"
#include "platform/text/code_pages.h"
#include "platform/text/locale.h"
#include "vexa/convert.h"

namespace vexa {
namespace {

constexpr intptr_t kNoRoom = -1, kNoEngine = -2, kPrintingFailed = -3;

using Paper = TTextHeader;

// A page has a width and a height above 0; a margin may be 0.
template <auto get, auto set, int Paper::Defaults::*byDefault, int smallest = 0>
intptr_t ExchangeLength(const CommandCall& call) {
  Paper& paper = *call.Editor().Header();
  const int before = (paper.*get)();
  if (call.value >= smallest) {
    paper.defaults.*byDefault = static_cast<int>(std::min<intptr_t>(call.value, kMaxPageLength));
    (paper.*set)(paper.defaults.*byDefault);
    if (byDefault != &Paper::Defaults::pageWidth && byDefault != &Paper::Defaults::pageHeight)
      paper.defaults.marginsOfHost = true;
  }
  return before;
}

intptr_t ExchangeDecimalTab(const CommandCall& call) {
  Paper& paper = *call.Editor().Header();
  const char16_t before = paper.DecimalTabChar();
  if (call.value >= 0) paper.SetDecimalTabChar(static_cast<char16_t>(call.value));
  return before ? before : HostDecimalSeparator();
}

intptr_t SetConvertMetafiles(const CommandCall& call) {
  call.environment.ConvertRTFEmbededMeta = call.value != 0;
  return 0;
}

enum class Switch : uint8_t { Direct, Inverse };

template <Switch sense, TQXFormatOption... options>
intptr_t SwitchOptions(const CommandCall& call) {
  TQXFormatOptions set = call.Editor().FormatOptions();
  (set.Put(options, (call.value != 0) == (sense == Switch::Direct)), ...);
  call.Editor().SetFormatOptions(set);
  return 0;
}

template <bool smallColumns>
intptr_t SetPageColumns(const CommandCall& call) {
  call.engine->sheets.pageColumns = call.Number();
  call.engine->sheets.smallColumns = smallColumns;
  return 0;
}

template <int SheetLayout::*setting>
intptr_t SetSheets(const CommandCall& call) {
  call.engine->sheets.*setting = call.Number();
  return 0;
}

intptr_t SetFoldMark(const CommandCall& call) {
  call.engine->foldLine = call.Number();
  return 0;
}

intptr_t ReformatCompletely(const CommandCall& call) {
  call.Editor().ReformatAll({.initializeAll = true});
  return 1;
}

template <TCOMEditDataRange which, intptr_t failure>
intptr_t PrintEditor(const CommandCall& call) {
  TVEXA_Enviroment& environment = call.environment;
  TQXDllRichText& editor = call.engine->Edit(which == qxSecondEditor);
  auto report = [&](int32_t error, std::string_view reason) {
    environment.Tell(environment.OnError, error, FromUtf8(reason));
    LogAndDebug(FromUtf8(reason));
  };
  try {
    if (call.engine->PrintPages(editor)) return editor.PageCount();
    report(VEXA_ERROR_TEXT, kNoRoomOnPage);
    return kNoRoom;
  } catch (const std::exception& error) {
    report(environment.State == kClosed ? VEXA_ERROR_NO_DOCUMENT : VEXA_ERROR_TEXT, ReasonOf(error));
    return failure;
  }
}

}  // namespace

std::span<const WordCommand> LayoutCommands() {
  using enum EngineUse;
  using enum Switch;
  using Defaults = Paper::Defaults;
  static constexpr WordCommand kCommands[] = {
      {VEXA_CMD_PAGE_WIDTH, Needed,
       ExchangeLength<&Paper::PageWidth, &Paper::SetPageWidth, &Defaults::pageWidth, 1>},
      {VEXA_CMD_PAGE_HEIGHT, Needed,
       ExchangeLength<&Paper::PageHeight, &Paper::SetPageHeight, &Defaults::pageHeight, 1>},
      {VEXA_CMD_LEFT_MARGIN, Needed,
       ExchangeLength<&Paper::LeftMargin, &Paper::SetLeftMargin, &Defaults::leftMargin>},
      {VEXA_CMD_RIGHT_MARGIN, Needed,
       ExchangeLength<&Paper::RightMargin, &Paper::SetRightMargin, &Defaults::rightMargin>},
      {VEXA_CMD_TOP_MARGIN, Needed,
       ExchangeLength<&Paper::TopMargin, &Paper::SetTopMargin, &Defaults::topMargin>},
      {VEXA_CMD_BOTTOM_MARGIN, Needed,
       ExchangeLength<&Paper::BottomMargin, &Paper::SetBottomMargin, &Defaults::bottomMargin>},
      {VEXA_CMD_DECIMAL_TAB, Needed, ExchangeDecimalTab},

      {VEXA_CMD_CONVERT_METAFILES, None, SetConvertMetafiles},
      {VEXA_CMD_KEEP_WITH_NEXT, Needed, SwitchOptions<Inverse, qxfIgnoreKeepN>},
      {VEXA_CMD_KEEP_TABLES_TOGETHER, Needed, SwitchOptions<Direct, qxfDontBreakTables>},
      {VEXA_CMD_AVOID_WIDOWS, Needed, SwitchOptions<Direct, qxfAvoidWidows, qxfAvoidOrphans>},
      {VEXA_CMD_FIXED_TABLE_WIDTHS, Needed, SwitchOptions<Direct, qxDisableAutosizeTables>},

      {VEXA_CMD_PAGES_PER_SHEET, Needed, SetPageColumns<false>},
      {VEXA_CMD_COLUMNS_PER_SHEET, Needed, SetPageColumns<true>},
      {VEXA_CMD_ROTATION, Needed, SetSheets<&SheetLayout::rotation>},
      {VEXA_CMD_ZOOM, Needed, SetSheets<&SheetLayout::zoom>},
      {VEXA_CMD_FOLD_MARK, IfThere, SetFoldMark},

      {VEXA_CMD_REFORMAT, Needed, ReformatCompletely, -1, -1},
      {VEXA_CMD_PRINT, Needed, PrintEditor<qxFirstEditor, -1>, -1, -1},
      {VEXA_CMD_PRINT_FIRST, Needed, PrintEditor<qxFirstEditor, kPrintingFailed>, kPrintingFailed, kNoEngine},
      {VEXA_CMD_PRINT_SECOND, Needed, PrintEditor<qxSecondEditor, kPrintingFailed>, kPrintingFailed,
       kNoEngine},
  };
  return kCommands;
}

}  // namespace vexa
