// Calls, lists of expressions and whole programs.
#pragma once

#include <unordered_map>
#include <vector>

#include "reports/formula/nodes.h"

namespace vexa {

// The members of a database alias in formulas, as "CUST.EOF".
enum TQXDatabaseCommand : uint8_t {
  qxdNone,
  qxdOpen,
  qxdBOF,
  qxdEOF,
  qxdFindField,
  qxdField,
  qxdIsNullField,
  qxdFirst,
  qxdPrior,
  qxdNext,
  qxdLast,
  qxdSetBookmark,
  qxdGotoLastBookmark,
  qxdFindValue,
  qxdRefresh,
  qxdCancel,
  qxdClose,
  qxdCanModify,
  qxdSetFilter,
  qxdRecordNo,
  qxdRecordCount,
  qxdIsLastRecord,
};

enum TQXFunctOption : uint8_t {
  qxfoReserved,
  qxfoOnlyReads,  // formulas of a loaded document may call it: it stores, opens and asks for nothing
  qxfoSetsRate,
};
using TQXFunctOptions = Set<TQXFunctOption, uint8_t>;

// Reads the arguments from the node and stores the result in it. Sender.ExpectedType tells what is asked for.
using TQXEvalFunctEvaluate = void (*)(TQXEvalFunction& Sender, TQXEvalVarType AsType);

// Stands for an argument that was not given: reading and assigning it raise an error.
TQXEvalVar& QXEvalNoParam();

class TQXEvalFunction : public TQXEvalType {
 public:
  TQXEvalFunction(TQXCustomEvalEngine* engine, TQXEvalFunction* grandParent, std::u16string_view name);

  int ParamCount() const { return static_cast<int>(params_.size()); }
  TQXEvalVar& GetParams(int index);  // from 1
  void AddParam(std::unique_ptr<TQXEvalType> param);

  // Computes for a reader of that type; Undef leaves the type to the formula.
  void EvaluateAs(TQXEvalVarType type);
  TQXEvalVarType ExpectedType() const { return expectedType_; }
  TQXDatabaseCommand DataBaseCommand() const { return command_; }
  TQXFunctOptions Options() const { return options_; }

  TQXEvalVarType LastType() override;
  void SetLastType(TQXEvalVarType) override {}

  // --- of the program
  // The variables that it assigned, and the loops that run, each with its flag to stop.
  TQXEvalType* FindLocal(const std::u16string& key) const;
  void SetLocal(const std::u16string& key, TQXEvalType& node) { locals_[key] = &node; }
  TQXEvalFunction& Program() { return grandParent_ ? *grandParent_ : *this; }
  std::vector<bool*>& LoopStack() { return loops_; }

  TObject* FObject = nullptr;  // free for the host

 protected:
  TQXEvalType& Evaluate(TQXEvalVarType asType) override;
  TQXEvalType& ResolveVariable() override;
  void WriteBack() override {}
  bool ReadsInEveryType() const override { return true; }
  bool TextMayBeNumber() const override;
  TQXEvalVarType ExpectedResult() override;

 private:
  friend class EvalParser;
  enum class Kind : uint8_t { List, Program, BuiltIn, Extern, Database };
  void EvaluateList(TQXEvalVarType type);
  std::u16string Alias() const;

  Kind kind_ = Kind::List;
  std::vector<std::unique_ptr<TQXEvalType>> params_;
  TQXEvalFunctEvaluate evaluate_ = nullptr;
  TQXEvalVarType registeredType_ = qxevUndef;
  TQXFunctOptions options_;
  TQXDatabaseCommand command_ = qxdNone;
  TQXEvalVarType expectedType_ = qxevUndef;
  std::unordered_map<std::u16string, TQXEvalType*> locals_;
  std::vector<bool*> loops_;
};

}  // namespace vexa
