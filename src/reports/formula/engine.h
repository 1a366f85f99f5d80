// Evaluates formulas for reports, calculated fields and hosts, and keeps their global variables.
#pragma once

#include <atomic>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/properties/string_list.h"
#include "platform/runtime/component.h"
#include "reports/formula/function_node.h"

namespace vexa {

class TQXCustomEvalEngine : public TComponent {
 public:
  explicit TQXCustomEvalEngine(TComponent* owner = nullptr);
  ~TQXCustomEvalEngine() override;

  // --- formulas. They may be evaluated while another one runs, from any event or function: that one goes on
  // afterwards. An empty formula gives 0, an empty text or the default.
  double EvaluateAsFloat(std::u16string_view formula);
  std::u16string EvaluateAsString(std::u16string_view formula);
  bool EvaluateAsBool(std::u16string_view formula, bool defaultValue = false);
  // A text, or Undef for an empty formula. Stays the engine's, and changes with the next call.
  TQXEvalVar& Execute(std::u16string_view formula);
  // Stops the loops of all running formulas at their next test. Any thread may call.
  void Abort() { aborted_ = true; }
  bool Aborted() const { return aborted_; }
  // Asked before each pass of a loop that nobody watches. False when the running formulas have had so many
  // passes that they would never end.
  bool MayPass();

  std::unique_ptr<TQXEvalType> Parse(std::u16string_view formula);
  const std::u16string& Source() const { return formula_.FSource; }
  void SetSource(std::u16string_view formula);
  void Push();  // sets the formula aside
  void Pop();

  // --- what formulas know
  // One declaration a line, as "x:=0". A change declares them all anew and forgets remembered answers.
  TStringList& Variables() { return variables_; }
  TStringList& Macros() { return macros_; }        // name=formula
  TStringList& Functions() { return functions_; }  // name=description, answered by OnFunction
  TStringList& DBAliases() { return aliases_; }
  void SetVariables(const TStringList& lines) { variables_.Assign(&lines); }
  void SetMacros(const TStringList& lines) { macros_.Assign(&lines); }
  void SetFunctions(const TStringList& lines) { functions_.Assign(&lines); }
  void SetDBAliases(const TStringList& lines) { aliases_.Assign(&lines); }
  virtual void Init();
  void Clear() { Init(); }
  void Loaded() override;
  bool IsReservedWord(std::u16string_view word) const;
  struct Rates {
    double euro = 1.95583;
    double vat = 16;  // percent
    bool operator==(const Rates&) const = default;
  } rates;  // they stay for as long as the engine

  // --- events
  // Sets the value of a variable that the engine does not know.
  std::function<void(TQXCustomEvalEngine&, TQXEvalType& variable)> OnReadVariable;
  // The same for the engine's owner, who is asked first.
  std::function<void(TQXCustomEvalEngine&, TQXEvalType& variable)> InternOnReadVariable;
  std::function<void(TQXCustomEvalEngine&, TQXEvalType& variable)> OnWriteVariable;  // global ones only
  // Stores the answer in the function node. The name of a field is its first parameter.
  std::function<void(TQXCustomEvalEngine&, const std::u16string& alias, TQXDatabaseCommand, TQXEvalFunction&)>
      OnDBCommand;
  std::function<void(TQXCustomEvalEngine&, TQXEvalFunction&)> OnFunction;
  std::function<void(TQXCustomEvalEngine&, int32_t position, int32_t errorID, const std::u16string& message,
                     const std::u16string& line)>
      OnError;
  std::function<void(TQXCustomEvalEngine&, int32_t errorID, std::u16string& text)> OnGetErrorMessage;
  // Before each pass of a loop.
  std::function<void(TQXCustomEvalEngine&)> OnProcessMessages;
  std::function<void(TQXCustomEvalEngine&)> InternOnYield;  // when OnProcessMessages is not set
  // Without them a message is not shown, and a question is answered with its default text.
  std::function<void(TQXCustomEvalEngine&, const std::u16string& text)> OnShowMessage;
  std::function<bool(TQXCustomEvalEngine&, const std::u16string& caption, const std::u16string& prompt,
                     std::u16string& text)>
      OnInputQuery;  // false when cancelled

  virtual void DoReadVariable(TQXEvalType& variable);
  virtual void DoWriteVariable(TQXEvalType& variable);
  virtual void DoDBCommand(const std::u16string& alias, TQXDatabaseCommand command,
                           TQXEvalFunction& function);
  virtual void DoFunction(TQXEvalFunction& function);

  // --- for the functions and events of the caller; see EvalDestination
  TComponent* FDestination = nullptr;
  TObject* FDestinationObj = nullptr;
  std::unique_ptr<TObject> FResultObject;  // an object that a formula gives besides its value
  int32_t FSetCount = 0;                   // 0 before each read announcement
  std::u16string FDefaultDBAlias;          // known without being in DBAliases
  TObject* ControlledObject = nullptr;
  TObject* aResultObject = nullptr;
  TObject* aRTFEngineObject = nullptr;
  std::unique_ptr<TObject> aAutoFreeObject;

  // --- for the nodes
  TQXEvalType* FindGlobal(const std::u16string& key) const;
  void AddGlobal(std::u16string_view name, TQXEvalValue value);  // keeps one that is there
  bool WriteGlobal(const TQXEvalType& source);                   // false when there is none of that name
  const std::unordered_map<std::u16string, std::u16string>& RememberedAnswers() const { return answers_; }
  void RememberAnswer(const std::u16string& key, const std::u16string& answer);
  bool MayCall(TQXFunctOptions function) const;
  // Throws when the running formulas copy so much text that they would never end.
  void HasCopied(const std::u16string& text);

 private:
  friend class EvalParser;
  friend class EvalRights;
  class Run;

  struct TQXDataStack {
    std::u16string FSource;
    std::unique_ptr<TQXEvalFunction> FFormulaStart;
  };
  template <class Result, class Reader>
  Result Evaluate(std::u16string_view formula, Result defaultValue, Reader read);
  void Retire(std::unique_ptr<TQXEvalType> node);

  TQXDataStack formula_;
  std::vector<TQXDataStack> stack_;
  TQXEvalVar result_;
  TStringList variables_, macros_, functions_, aliases_;
  std::unordered_map<std::u16string, std::u16string> macroTexts_;  // of macros_, by upper-case name
  std::unordered_map<std::u16string, std::unique_ptr<TQXEvalVar>> globals_;
  std::unordered_map<std::u16string, std::u16string> answers_;
  std::vector<std::unique_ptr<TQXEvalType>> retired_;  // a formula that runs may still use them
  std::atomic<bool> aborted_{false};
  int running_ = 0;  // formulas, one inside the other
  int depth_ = 0;    // of their trees together
  bool onlyReads_ = false;
  int64_t work_ = 0;  // of the running formulas: the letters of their loops, and of the texts that they copy
  bool addsGlobals_ = false;
  bool firstEqualAssigns_ = false;
};

// Tells formulas for whom they run, for as long as it lives. What an outer formula saw comes back afterwards,
// its result object too: take FResultObject before.
class EvalDestination {
 public:
  EvalDestination(TQXCustomEvalEngine& engine, TComponent* destination, TObject* object);
  ~EvalDestination();
  EvalDestination(const EvalDestination&) = delete;
  EvalDestination& operator=(const EvalDestination&) = delete;

 private:
  TQXCustomEvalEngine& engine_;
  TComponent* destination_;
  TObject* object_;
  std::unique_ptr<TObject> result_;
};

// What formulas may do for as long as it lives: all, or only read. Then nothing is stored or opened, no loop
// runs, and nobody is asked. Rates can be set, as invoices do in the formula of their total, and go with it.
class EvalRights {
 public:
  EvalRights(TQXCustomEvalEngine& engine, bool onlyRead);
  ~EvalRights();
  EvalRights(const EvalRights&) = delete;
  EvalRights& operator=(const EvalRights&) = delete;

  bool RatesWereSet() const { return engine_.rates != rates_; }

 private:
  TQXCustomEvalEngine& engine_;
  const bool outer_;
  const TQXCustomEvalEngine::Rates rates_;
};

}  // namespace vexa
