// The commands that hand out the host's objects, and those that call one of their methods.
#include "convert/commands.h"
#include "host/memo/memo_interfaces.h"
#include "platform/runtime/blanks.h"
#include "platform/runtime/numbers.h"
#include "vexa/convert.h"

namespace vexa {

namespace {

TQXMemo& MemoOfCall(const CommandCall& call, TCOMEditDataRange which = qxFirstEditor) {
  return MemoInterfaces::Of(call.engine->Edit(which == qxSecondEditor)).memo;
}

template <TCOMEditDataRange which>
intptr_t HandOutEditor(const CommandCall& call) {
  return reinterpret_cast<intptr_t>(static_cast<IQXEditor*>(&MemoOfCall(call, which)));
}

intptr_t HandOutCreator(const CommandCall& call) {
  return reinterpret_cast<intptr_t>(static_cast<IQXPdfCreator*>(&call.engine->pdfCreator));
}

template <class Interface, Status (IQXEditor::*get)(Interface**)>
intptr_t HandOutPart(const CommandCall& call) {
  Interface* object = nullptr;
  (MemoOfCall(call).*get)(&object);
  return reinterpret_cast<intptr_t>(object);
}

intptr_t SaveMetafile(const CommandCall& call) {
  return ToWordBool(SaveImageFile(call.Text(), GetMetafile(call.Editor(), call.Number(), 0)));
}

int SwitchOption(const CommandCall& call, int group, int id, int value) {
  return SetB_Prop(call.Editor(), group, id, value);
}

intptr_t SetWebPage(const CommandCall& call) {
  const bool on = call.value == 1;
  const int before = SwitchOption(call, kGroupWebPage, 0, on ? 1 : -1);
  SwitchDownloads(on);
  return before;
}

intptr_t SetOption(const CommandCall& call) {
  constexpr size_t kLongestNumber = 10;
  const auto [id, value, hasValue] = SplitNameValue(call.Text());
  if (!hasValue) return -1;
  return SwitchOption(call, call.Number(), StrToIntDef(id, 0),
                      StrToIntDef(value.substr(0, kLongestNumber), 0));
}

intptr_t CreatePdf(const CommandCall& call) {
  TQXDllRichText& editor = call.Editor();
  editor.SetActiveText(editor.BodyText());
  editor.SetCPPosition(0);
  return call.engine->pdfCreator.PrintEditor(false) ? editor.PageCount() : -1;
}

intptr_t ConvertTokensOfText(const CommandCall& call) {
  return MemoOfCall(call).CommandStr(kTextConvertTokens, 0, call.Text()).empty();
}

intptr_t ChooseSyntax(const CommandCall& call) {
  return MemoOfCall(call).CommandStr(kTextSyntax, call.Number(), call.Text()) == u"1";
}

intptr_t SetNumber(const CommandCall& call) {
  int32_t result = 0;
  MemoOfCall(call).SetIProp(call.Number(), StrToIntDef(call.Text(), 0), &result);
  return result;
}

template <EditorTextCommand id, TCOMEditDataRange which = qxFirstEditor>
intptr_t AnswerText(const CommandCall& call) {
  if (id == kTextPrint) call.engine->Edit(which == qxSecondEditor).ReformatAll({.initializeAll = true});
  return call.Answer(MemoOfCall(call, which).CommandStr(id, 0, call.Text()));
}

}  // namespace

std::span<const WordCommand> ObjectCommands() {
  using enum EngineUse;
  static constexpr WordCommand kCommands[] = {
      {VEXA_CMD_GET_EDITOR, Needed, HandOutEditor<qxFirstEditor>},
      {VEXA_CMD_GET_SECOND_EDITOR, Needed, HandOutEditor<qxSecondEditor>},
      {VEXA_CMD_GET_PDF_CREATOR, Needed, HandOutCreator},
      {VEXA_CMD_GET_TEXT_CURSOR, Needed, HandOutPart<IQXTextCursor, &IQXEditor::Get_TextCursor>},
      {VEXA_CMD_GET_TEXT_ATTR, Needed, HandOutPart<IQXAttrInterface, &IQXEditor::Get_TextAttr>},
      {VEXA_CMD_GET_CURR_ATTR, Needed, HandOutPart<IQXAttrInterface, &IQXEditor::Get_CurrAttr>},

      {VEXA_CMD_SAVE_METAFILE, Needed, SaveMetafile},
      {VEXA_CMD_WEB_PAGE, Needed, SetWebPage, -1, -1},
      {VEXA_CMD_CREATE_PDF, Needed, CreatePdf, -3, -2},
      {VEXA_CMD_SET_OPTION, Needed, SetOption, -1, -1},
      {VEXA_CMD_CONVERT_TOKENS, Needed, ConvertTokensOfText, 0, -2},
      {VEXA_CMD_SYNTAX, Needed, ChooseSyntax, 0, -2},
      {VEXA_CMD_SET_NUMBER, Needed, SetNumber, -1, -1},

      {VEXA_CMD_SELECT_PRINTER, Needed, AnswerText<kTextSelectPrinter>, -1, -1},
      {VEXA_CMD_PRINT_ON_PRINTER, Needed, AnswerText<kTextPrint>, -3, -1},
      {VEXA_CMD_PRINT_SECOND_ON_PRINTER, Needed, AnswerText<kTextPrint, qxSecondEditor>, -3, -1},
      {VEXA_CMD_BEGIN_PRINT_JOB, Needed, AnswerText<kTextBeginPrint>, -1, -1},
      {VEXA_CMD_END_PRINT_JOB, Needed, AnswerText<kTextEndPrint>, -1, -1},
      {VEXA_CMD_NOT_POSSIBLE, Needed, AnswerText<kTextNotPossible>, -1, -1},
  };
  return kCommands;
}

}  // namespace vexa
