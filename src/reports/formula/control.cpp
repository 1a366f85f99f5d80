// Conditions, loops and global variables.
#include "reports/formula/builtins.h"
#include "reports/formula/engine.h"

namespace vexa {
namespace {

using Call = TQXEvalFunction;

// Fetches only the parameter that was chosen. Without a third one, a false condition sets no
// value.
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
  // Compared with 0, as the remainder of a negative odd number is -1.
  Choose(call, call.GetParams(1).IntValue() % 2 != 0);
}
void Cond(Call& call, TQXEvalVarType) {
  call.SetBoolValue(call.GetParams(1).BoolValue());
}

// --- loops

// A loop that runs, with the flag that "break" sets.
class Loop {
 public:
  // The program's stack holds the address of this object's flag, so loops must end in reverse
  // order and a Loop cannot be copied.
  explicit Loop(Call& call) : call_(call) { call.Program().LoopStack().push_back(&stopped_); }
  ~Loop() { call_.Program().LoopStack().pop_back(); }
  Loop(const Loop&) = delete;
  Loop& operator=(const Loop&) = delete;

  // Lets the host work before each pass. A host that does not watch could not end the loop either.
  bool Continues(TQXEvalVar& condition) {
    TQXCustomEvalEngine& engine = *call_.Engine();
    // An abort ends the loop before the condition is read again. The flag comes after the
    // condition, so a "break" within the condition counts at once.
    if (engine.Aborted() || !condition.BoolValue() || stopped_) return false;
    // Only the first handler that is set gets called. Without one, MayPass charges each pass to
    // the work allowed, and the loop fails when that is used up.
    if (engine.OnProcessMessages) {
      engine.OnProcessMessages(engine);
    } else if (engine.InternOnYield) {
      engine.InternOnYield(engine);
    } else if (!engine.MayPass()) {
      call_.Error(kEvalEndlessLoop);
    }
    return true;
  }

 private:
  Call& call_;
  bool stopped_ = false;
};

void While(Call& call, TQXEvalVarType) {
  Loop loop(call);
  // The value of the loop is that of the last parameter in the last pass.
  while (loop.Continues(call.GetParams(1)))
    for (int i = 2; i <= call.ParamCount(); ++i) call.SetValue(call.GetParams(i));
}

void For(Call& call, TQXEvalVarType) {
  Loop loop(call);
  // The start runs once, and its value remains the result if no pass follows.
  call.SetValue(call.GetParams(1));
  while (loop.Continues(call.GetParams(2))) call.SetValue(call.GetParams(3));
}

// The pass goes on to its end.
void Break(Call& call, TQXEvalVarType) {
  bool stops = call.ParamCount() == 0 || call.GetParams(1).BoolValue();
  std::vector<bool*>& loops = call.Program().LoopStack();
  // Reaches only the innermost loop, and does nothing outside of one.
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
    // A global that exists already keeps its value, though its name is still listed in the result.
    call.Engine()->AddGlobal(name, {});
  }
  call.SetStringValue(names);
}

// The loops and the declarations carry no options, so MayCall refuses them while formulas may only
// read.
constexpr BuiltIn kControlFunctions[] = {
    {u"if", {2, 3, If, kAllEvalTypes, kOnlyReads}},
    {u"toggle", {2, 3, Toggle, kAllEvalTypes, kOnlyReads}},
    {u"while", {2, 255, While, kAllEvalTypes, {}}},
    {u"for", {3, 3, For, kAllEvalTypes, {}}},
    {u"break", {0, 1, Break, {}, {}}},
    {u"cond", {1, 1, Cond, {qxevBool}, kOnlyReads}},
    {u"NewGlobals", {1, 255, NewGlobals, {qxevString}, {}}},
    {u"SetGlobal", {1, 255, NewGlobals, {qxevString}, {}}},
};

}  // namespace

std::span<const BuiltIn> ControlBuiltIns() {
  return kControlFunctions;
}

}  // namespace vexa
