/*
 * Evaluates formulas by parsing them into a tree and reading the value of its root. The evaluating
 * methods put a Run around that, which lets events start further formulas on the same engine: the
 * inner one sets the outer aside, shares its limits for work and depth, and gives it back at the
 * end. Trees and variables replaced meanwhile go to a retired list until the outermost Run ends,
 * as code further up the stack may still use them. The globals come from the lines of the variable
 * list, which are evaluated again when the list changes. EvalDestination and EvalRights change
 * settings of the engine for their own lifetime.
 */
#include "reports/formula/engine.h"

#include <utility>

#include "platform/runtime/limits.h"
#include "platform/text/unicode.h"
#include "reports/formula/function_table.h"
#include "reports/formula/parser.h"

namespace vexa {

// One evaluation. It sets aside the formula that runs already, and gives it back.
class TQXCustomEvalEngine::Run {
 public:
  Run(TQXCustomEvalEngine& engine, std::u16string_view formula) : engine_(engine), depth_(engine.depth_) {
    std::u16string source(formula);  // may be the text that is set aside
    if (engine_.running_ > 0) {
      outer_ = std::move(engine_.formula_);
      engine_.formula_ = {};
    } else {
      // Only the outermost formula starts afresh. Inner ones add to the same work, so nesting wins
      // no extra allowance, and an abort stays in force for them.
      engine_.aborted_ = false;
      engine_.work_ = 0;
    }
    ++engine_.running_;
    // The destructor does not run for a constructor that throws, so End must be called here to
    // give back the outer formula and the count.
    try {
      engine_.SetSource(source);
      Descend();
    } catch (...) {
      End();
      throw;
    }
  }
  ~Run() { End(); }
  Run(const Run&) = delete;
  Run& operator=(const Run&) = delete;

 private:
  // A formula that leads to its own evaluation must end before the stack does.
  void Descend() {
    constexpr int kCallsBetween = 20;  // what an event and its host may need, as levels of a tree
    if (!engine_.formula_.FFormulaStart) return;
    // Adds up over nested runs: a formula of height 5 costs 25 levels each time it leads to
    // itself. The limit is tested here only for inner runs.
    engine_.depth_ += EvalParser::Height(*engine_.formula_.FFormulaStart) + kCallsBetween;
    if (engine_.running_ > 1 && engine_.depth_ > kMaxFormulaDepth)
      engine_.formula_.FFormulaStart->Error(kEvalSyntax);
  }

  void End() {
    engine_.depth_ = depth_;
    if (--engine_.running_ > 0) {
      // Puts the outer formula back in place of the inner one. After an outermost run, its formula
      // stays in the engine.
      engine_.formula_ = std::move(outer_);
    } else {
      // No formula runs any more, so nothing can point into the retired trees.
      engine_.retired_.clear();
    }
  }

  TQXCustomEvalEngine& engine_;
  int depth_;
  TQXDataStack outer_;
};

TQXCustomEvalEngine::TQXCustomEvalEngine(TComponent* owner) : TComponent(owner), result_(this) {
  // A change to the list declares all variables anew at once, which evaluates its lines.
  variables_.OnChange = [this](TStringList&) { Init(); };
  macros_.OnChange = [this](TStringList&) { macroTexts_ = EvalParser::ReadMacros(macros_); };
}

TQXCustomEvalEngine::~TQXCustomEvalEngine() {
  // Freed here, while the members of the engine still exist.
  aAutoFreeObject.reset();
}

// --- formulas

template <class Result, class Reader>
Result TQXCustomEvalEngine::Evaluate(std::u16string_view formula, Result defaultValue, Reader read) {
  // Must outlive the reading, as its end may replace the tree. An empty formula has no tree and
  // gives the default.
  Run run(*this, formula);
  return formula_.FFormulaStart ? read(*formula_.FFormulaStart) : defaultValue;
}

double TQXCustomEvalEngine::EvaluateAsFloat(std::u16string_view formula) {
  return Evaluate(formula, 0.0, [](TQXEvalType& program) { return program.FloatValue(); });
}

std::u16string TQXCustomEvalEngine::EvaluateAsString(std::u16string_view formula) {
  return Evaluate(formula, std::u16string(), [](TQXEvalType& program) { return program.StringValue(); });
}

bool TQXCustomEvalEngine::EvaluateAsBool(std::u16string_view formula, bool defaultValue) {
  return Evaluate(formula, defaultValue, [](TQXEvalType& program) { return program.BoolValue(); });
}

TQXEvalVar& TQXCustomEvalEngine::Execute(std::u16string_view formula) {
  // The object left by an earlier formula goes first, so that it cannot pass for a result of this
  // one.
  FResultObject.reset();
  Run run(*this, formula);
  if (formula_.FFormulaStart) {
    // Stored in the engine before the Run ends. The reference returned shows this value only until
    // the next Execute.
    result_.SetValue(*formula_.FFormulaStart);
  } else {
    result_.SetLastType(qxevUndef);
  }
  return result_;
}

bool TQXCustomEvalEngine::MayPass() {
  // A pass costs more in a longer formula: one of 99 characters counts 100.
  work_ += 1 + static_cast<int64_t>(formula_.FSource.size());
  return work_ <= kMaxFormulaWork;
}

bool TQXCustomEvalEngine::MayCall(TQXFunctOptions function) const {
  // Setting a rate is allowed as well, because EvalRights restores the rates afterwards.
  return !onlyReads_ || function.Has(qxfoOnlyReads) || function.Has(qxfoSetsRate);
}

void TQXCustomEvalEngine::HasCopied(const std::u16string& text) {
  constexpr int64_t kAtOnce = 8;
  // Charges one unit for eight characters, so a text of 800 costs 100 and one below 8 nothing.
  // Loops draw on the same sum.
  work_ += std::ssize(text) / kAtOnce;
  if (work_ > kMaxFormulaWork) throw Error("The formula takes too much work");
}

std::unique_ptr<TQXEvalType> TQXCustomEvalEngine::Parse(std::u16string_view formula) {
  // An abort is meant for all formulas that run.
  if (running_ == 0) {
    aborted_ = false;
    work_ = 0;
  }
  return EvalParser(*this, formula).ParseProgram();
}

void TQXCustomEvalEngine::SetSource(std::u16string_view formula) {
  if (running_ == 0) aborted_ = false;
  // The text may be the engine's own.
  std::u16string source(formula);
  // The old tree may be running at this moment. The move also leaves the pointer empty, so an
  // empty formula, or one that fails to parse, leaves no tree behind.
  Retire(std::move(formula_.FFormulaStart));
  formula_.FSource = std::move(source);
  if (!formula_.FSource.empty()) formula_.FFormulaStart = EvalParser(*this, formula_.FSource).ParseProgram();
}

void TQXCustomEvalEngine::Push() {
  // The reset gives the engine a defined empty record after the move. Each Push needs its Pop,
  // which throws on an empty stack.
  stack_.push_back(std::move(formula_));
  formula_ = {};
}

void TQXCustomEvalEngine::Pop() {
  if (stack_.empty()) throw Error("No record on stack!");
  Retire(std::move(formula_.FFormulaStart));
  formula_ = std::move(stack_.back());
  stack_.pop_back();
}

void TQXCustomEvalEngine::Retire(std::unique_ptr<TQXEvalType> node) {
  // Outside of a run the node is simply destroyed on return.
  if (node && running_ > 0) retired_.push_back(std::move(node));
}

// --- variables

void TQXCustomEvalEngine::Init() {
  // A running formula may still point to these variables, so they are retired before the map is
  // cleared.
  for (auto& [key, variable] : globals_) Retire(std::move(variable));
  globals_.clear();
  answers_.clear();

  // Clears both flags on each way out. While addsGlobals_ is set, WriteGlobal creates the names it
  // does not know.
  struct Declaring {
    explicit Declaring(TQXCustomEvalEngine& engine) : engine(engine) { engine.addsGlobals_ = true; }
    ~Declaring() { engine.addsGlobals_ = engine.firstEqualAssigns_ = false; }
    TQXCustomEvalEngine& engine;
  } declaring(*this);
  for (int i = 0; i < variables_.Count(); ++i) {
    // Set anew for each line.
    firstEqualAssigns_ = true;
    try {
      EvaluateAsString(std::u16string(variables_.Line(i)));
    } catch (const vexa::Error&) {
      // OnError has told it. The other lines still count.
    }
  }
}

void TQXCustomEvalEngine::Loaded() {
  TComponent::Loaded();
  if (variables_.Count() == 0) {
    variables_.Add(u"// Global variables, one in each line:");
    variables_.Add(u"var_name:=0  // initvalue: \"\" for string, 0 for integer, 0.0 for float");
  }
  if (functions_.Count() == 0) functions_.Add(u"funct_name=description of function");
}

TQXEvalType* TQXCustomEvalEngine::FindGlobal(const std::u16string& key) const {
  // Formulas that may only read do not see the globals at all, so they cannot change them either.
  if (onlyReads_) return nullptr;
  auto found = globals_.find(key);
  return found == globals_.end() ? nullptr : found->second.get();
}

void TQXCustomEvalEngine::AddGlobal(std::u16string_view name, TQXEvalValue value) {
  auto variable = std::make_unique<TQXEvalVar>(this, nullptr, name);
  variable->isGlobal_ = true;
  variable->value_ = std::move(value);
  // Copied, as the variable itself is moved into the map below. A name that is there already keeps
  // its old variable and value.
  std::u16string key = variable->key_;
  if (globals_.contains(key)) return;
  globals_.emplace(std::move(key), std::move(variable));
}

void TQXCustomEvalEngine::RememberAnswer(const std::u16string& key, const std::u16string& answer) {
  answers_[key] = answer;
}

// Tells whether a global took the value. A false result means that the name is unknown and none
// may be added now.
bool TQXCustomEvalEngine::WriteGlobal(const TQXEvalType& source) {
  TQXEvalType* global = FindGlobal(source.key_);
  if (global) {
    global->value_ = source.value_;
    global->answered_ = false;
    // An undefined value is stored, but the host is not told of it.
    if (global->value_.type != qxevUndef) DoWriteVariable(*global);
  } else if (addsGlobals_) {
    AddGlobal(source.name_, source.value_);
  }
  return global || addsGlobals_;
}

bool TQXCustomEvalEngine::IsReservedWord(std::u16string_view word) const {
  // Only what follows the first point is compared with the database members, in any case of
  // letters. A word that matches none is still looked up among the functions.
  if (size_t point = word.find(u'.'); point != word.npos) {
    std::u16string_view member = word.substr(point + 1);
    for (int command = qxdNone; command <= qxdClose; ++command)
      if (SameText(member, QXEvalDBMemberNames[command])) return true;
  }
  return QXEvalFindFunction(UpperAscii(word)) || functions_.IndexOfName(word) >= 0;
}

// --- events

void TQXCustomEvalEngine::DoReadVariable(TQXEvalType& variable) {
  // Formulas that may only read do not ask the host for variables.
  if (onlyReads_) return;
  FSetCount = 0;
  // Both events are called, the host's own last, so it sees what the internal one has set.
  if (InternOnReadVariable) InternOnReadVariable(*this, variable);
  if (OnReadVariable) OnReadVariable(*this, variable);
}

void TQXCustomEvalEngine::DoWriteVariable(TQXEvalType& variable) {
  if (OnWriteVariable) OnWriteVariable(*this, variable);
}

void TQXCustomEvalEngine::DoDBCommand(const std::u16string& alias, TQXDatabaseCommand command,
                                      TQXEvalFunction& function) {
  if (OnDBCommand) {
    OnDBCommand(*this, alias, command, function);
  } else {
    // Without a handler the command counts as failed.
    function.SetBoolValue(false);
  }
}

void TQXCustomEvalEngine::DoFunction(TQXEvalFunction& function) {
  if (OnFunction) OnFunction(*this, function);
}

// --- the destination

EvalDestination::EvalDestination(TQXCustomEvalEngine& engine, TComponent* destination, TObject* object)
    : engine_(engine),
      destination_(std::exchange(engine.FDestination, destination)),
      object_(std::exchange(engine.FDestinationObj, object)),
      result_(std::move(engine.FResultObject)) {}

// Restores all three together, so nested destinations must end in reverse order.
EvalDestination::~EvalDestination() {
  engine_.FDestination = destination_;
  engine_.FDestinationObj = object_;
  engine_.FResultObject = std::move(result_);
}

// --- the rights

EvalRights::EvalRights(TQXCustomEvalEngine& engine, bool onlyRead)
    : engine_(engine), outer_(std::exchange(engine.onlyReads_, onlyRead)), rates_(engine.rates) {}

EvalRights::~EvalRights() {
  // Rates set by a formula that only reads last no longer than these rights. With full rights they
  // stay in the engine. This must come before the next line, which changes the flag it tests.
  if (engine_.onlyReads_) engine_.rates = rates_;
  engine_.onlyReads_ = outer_;
}

}  // namespace vexa
