// Messages and questions to the user.
#include "platform/text/unicode.h"
#include "reports/formula/builtins.h"
#include "reports/formula/engine.h"

namespace vexa {
namespace {

using Call = TQXEvalFunction;

// The joined text is the result too, whether or not the host shows it.
void ShowMessage(Call& call, TQXEvalVarType) {
  std::u16string text;
  for (int i = 1; i <= call.ParamCount(); ++i) text += call.GetParams(i).StringValue();
  TQXCustomEvalEngine& engine = *call.Engine();
  if (engine.OnShowMessage) engine.OnShowMessage(engine, text);
  call.SetStringValue(text);
}

std::u16string Ask(TQXCustomEvalEngine& engine, const std::u16string& caption, const std::u16string& prompt,
                   const std::u16string& defaultText) {
  // The host writes into a copy. If it returns false, the default counts, whatever it has written,
  // and the same goes for a host without the event.
  std::u16string text = defaultText;
  return engine.OnInputQuery && engine.OnInputQuery(engine, caption, prompt, text) ? text : defaultText;
}

// Empty for a parameter that was left out.
std::u16string TextOf(Call& call, int index) {
  return index <= call.ParamCount() ? call.GetParams(index).StringValue() : std::u16string();
}

void Input(Call& call, TQXEvalVarType) {
  // A formula gives the prompt before the caption, while Ask takes the caption first.
  std::u16string prompt = TextOf(call, 1), caption = TextOf(call, 2), defaultText = TextOf(call, 3);
  call.SetStringValue(Ask(*call.Engine(), caption, prompt, defaultText));
}

// Asks once for each key.
void RememberBox(Call& call, TQXEvalVarType) {
  // Upper case makes "Name" and "NAME" one key.
  std::u16string key = UpperAscii(TextOf(call, 1));
  if (key.empty()) call.Error(kEvalSyntax);
  TQXCustomEvalEngine& engine = *call.Engine();
  auto found = engine.RememberedAnswers().find(key);
  // A known answer returns before the prompt and the default are even read.
  if (found != engine.RememberedAnswers().end()) {
    call.SetStringValue(found->second);
    return;
  }
  // The third parameter is the caption if there are four, and the default if there are three.
  std::u16string prompt = TextOf(call, 2), third = TextOf(call, 3);
  std::u16string answer =
      call.ParamCount() > 3 ? Ask(engine, third, prompt, TextOf(call, 4)) : Ask(engine, {}, prompt, third);
  // A default kept after a cancelled question is remembered as well. Init of the engine forgets
  // all answers.
  engine.RememberAnswer(key, answer);
  call.SetStringValue(answer);
}

constexpr BuiltIn kDialogFunctions[] = {
    {u"showmessage", {0, 255, ShowMessage, {qxevString}, {}}},
    {u"input", {1, 3, Input, {qxevString}, {}}},
    {u"RememberBox", {3, 4, RememberBox, {qxevString}, {}}},
};

}  // namespace

std::span<const BuiltIn> DialogBuiltIns() {
  return kDialogFunctions;
}

}  // namespace vexa
