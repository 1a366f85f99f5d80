// Conditions, loops, global variables, and questions to the user.
#include "platform/text/unicode.h"
#include "reports/formula/builtins.h"
#include "reports/formula/engine.h"

namespace vexa {
namespace {

using Call = TQXEvalFunction;

// Only the chosen argument is read, and reading is what runs it, so the other branch has no
// effect. Without a third argument, a failed test sets no value here.
void Choose(Call& call, bool first) {
  if (first) {
    call.SetValue(call.GetParams(2));
  } else if (call.ParamCount() > 2) {
    call.SetValue(call.GetParams(3));
  }
}

void If(Call& call, TQXEvalVarType) {
  Choose(call, call.GetParams(1).BoolValue());
}
void Toggle(Call& call, TQXEvalVarType) {
  // The remainder keeps the sign, so the test is against 0 and not 1: -3 % 2 is -1, which counts
  // as odd.
  Choose(call, call.GetParams(1).IntValue() % 2 != 0);
}
void Cond(Call& call, TQXEvalVarType) {
  call.SetBoolValue(call.GetParams(1).BoolValue());
}

// --- loops

// A loop that runs, with the flag that "break" sets.
class Loop {
 public:
  // The stack holds the address of this object's own flag, which is why a Loop cannot be copied.
  // The destructor takes it off also when an error leaves the loop, so the last entry belongs to
  // the innermost loop.
  explicit Loop(Call& call) : call_(call) { call.Program().LoopStack().push_back(&stopped_); }
  ~Loop() { call_.Program().LoopStack().pop_back(); }
  Loop(const Loop&) = delete;
  Loop& operator=(const Loop&) = delete;

  // Lets the host work before each pass.
  bool Continues(TQXEvalVar& condition) {
    TQXCustomEvalEngine& engine = *call_.Engine();
    // The condition is computed before the flag is looked at: a break inside the condition ends
    // the loop too, and after a break in the body the condition is computed once more.
    if (engine.Aborted() || !condition.BoolValue() || stopped_) return false;
    if (engine.OnProcessMessages) {
      engine.OnProcessMessages(engine);
    } else if (engine.InternOnYield) {
      engine.InternOnYield(engine);
    }
    return true;
  }

 private:
  Call& call_;
  bool stopped_ = false;
};

void While(Call& call, TQXEvalVarType) {
  Loop loop(call);
  // The arguments after the condition are the statements of the body. The result is that of the
  // last statement run; without a pass none is set.
  while (loop.Continues(call.GetParams(1)))
    for (int i = 2; i <= call.ParamCount(); ++i) call.SetValue(call.GetParams(i));
}

void For(Call& call, TQXEvalVarType) {
  Loop loop(call);
  // The first argument runs once and is the result if no pass follows. There is no separate step:
  // with i=0, i<3 and i=i+1 the body itself counts, and the result is 3.
  call.SetValue(call.GetParams(1));
  while (loop.Continues(call.GetParams(2))) call.SetValue(call.GetParams(3));
}

// The pass goes on to its end.
void Break(Call& call, TQXEvalVarType) {
  bool stops = call.ParamCount() == 0 || call.GetParams(1).BoolValue();
  std::vector<bool*>& loops = call.Program().LoopStack();
  // Marks only the innermost loop; outside of one nothing happens.
  if (stops && !loops.empty()) *loops.back() = true;
}

// --- variables

void NewGlobals(Call& call, TQXEvalVarType) {
  std::u16string names;
  for (int i = 1; i <= call.ParamCount(); ++i) {
    std::u16string name = call.GetParams(i).StringValue();
    if (name.empty()) continue;
    if (!names.empty()) names += u',';
    names += name;
    call.Engine()->AddGlobal(name, {});
  }
  call.SetStringValue(names);
}

// --- dialogs

void ShowMessage(Call& call, TQXEvalVarType) {
  std::u16string text;
  for (int i = 1; i <= call.ParamCount(); ++i) text += call.GetParams(i).StringValue();
  TQXCustomEvalEngine& engine = *call.Engine();
  if (engine.OnShowMessage) engine.OnShowMessage(engine, text);
  call.SetStringValue(text);
}

std::u16string Ask(TQXCustomEvalEngine& engine, const std::u16string& caption, const std::u16string& prompt,
                   const std::u16string& defaultText) {
  // The handler works on a copy, so what it wrote is dropped when it answers false.
  std::u16string text = defaultText;
  return engine.OnInputQuery && engine.OnInputQuery(engine, caption, prompt, text) ? text : defaultText;
}

std::u16string TextOf(Call& call, int index) {
  return index <= call.ParamCount() ? call.GetParams(index).StringValue() : std::u16string();
}

void Input(Call& call, TQXEvalVarType) {
  std::u16string prompt = TextOf(call, 1), caption = TextOf(call, 2), defaultText = TextOf(call, 3);
  call.SetStringValue(Ask(*call.Engine(), caption, prompt, defaultText));
}

// Asks once for each key.
void RememberBox(Call& call, TQXEvalVarType) {
  std::u16string key = UpperAscii(TextOf(call, 1));
  if (key.empty()) call.Error(kEvalSyntax);
  TQXCustomEvalEngine& engine = *call.Engine();
  auto found = engine.RememberedAnswers().find(key);
  // A remembered answer returns before the other arguments are computed.
  if (found != engine.RememberedAnswers().end()) {
    call.SetStringValue(found->second);
    return;
  }
  std::u16string prompt = TextOf(call, 2), third = TextOf(call, 3);
  // The third argument is the default text when it is the last, and the caption when a fourth
  // follows.
  std::u16string answer =
      call.ParamCount() > 3 ? Ask(engine, third, prompt, TextOf(call, 4)) : Ask(engine, {}, prompt, third);
  // The default text is kept too when the handler answers false or none is set, so the question is
  // not asked again for that key.
  engine.RememberedAnswers()[key] = answer;
  call.SetStringValue(answer);
}

constexpr BuiltIn kLoopsAndDialogs[] = {
    {u"if", {2, 3, If, kAllEvalTypes, {}}},
    {u"toggle", {2, 3, Toggle, kAllEvalTypes, {}}},
    {u"while", {2, 255, While, kAllEvalTypes, {}}},
    {u"for", {3, 3, For, kAllEvalTypes, {}}},
    {u"break", {0, 1, Break, {}, {}}},
    {u"cond", {1, 1, Cond, {qxevBool}, {}}},
    {u"NewGlobals", {1, 255, NewGlobals, {qxevString}, {}}},
    {u"SetGlobal", {1, 255, NewGlobals, {qxevString}, {}}},
    {u"showmessage", {0, 255, ShowMessage, {qxevString}, {}}},
    {u"input", {1, 3, Input, {qxevString}, {}}},
    {u"RememberBox", {3, 4, RememberBox, {qxevString}, {}}},
};

}  // namespace

std::span<const BuiltIn> LoopBuiltIns() {
  return kLoopsAndDialogs;
}

}  // namespace vexa
