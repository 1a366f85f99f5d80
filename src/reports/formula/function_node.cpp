/*
 * Runs the inner nodes of a formula tree: lists of statements, whole programs, built-in functions,
 * functions answered by the host and database commands. Evaluate passes the type that the reader
 * wants to EvaluateAs, which either walks the list or hands the node to a function or the engine,
 * and the answer ends up in the node's own value. A program then lets a variable named like itself
 * take the place of that value.
 */
#include "reports/formula/function_node.h"

#include "platform/text/unicode.h"
#include "reports/formula/engine.h"

namespace vexa {

// One locked node serves all missing arguments, and being on the heap without an owner it outlives
// the static objects.
TQXEvalVar& QXEvalNoParam() {
  struct Missing : TQXEvalVar {
    Missing() { Lock(); }
  };
  static Missing& missing = *new Missing;
  return missing;
}

TQXEvalFunction::TQXEvalFunction(TQXCustomEvalEngine* engine, TQXEvalFunction* grandParent,
                                 std::u16string_view name)
    : TQXEvalType(engine, grandParent, name) {}

TQXEvalVar& TQXEvalFunction::GetParams(int index) {
  // Functions can ask for optional arguments without testing ParamCount first.
  if (index < 1 || index > ParamCount()) return QXEvalNoParam();
  return *params_[static_cast<size_t>(index) - 1];
}

void TQXEvalFunction::AddParam(std::unique_ptr<TQXEvalType> param) {
  // Keeps the height one above the tallest argument: with arguments of height 1 and 3 it becomes
  // 4. It relies on each argument being complete when it is added.
  height_ = std::max(height_, param->height_ + 1);
  params_.push_back(std::move(param));
}

TQXEvalType* TQXEvalFunction::FindLocal(const std::u16string& key) const {
  auto found = locals_.find(key);
  return found == locals_.end() ? nullptr : found->second;
}

// For "cust.EOF" this is "CUST"; a name without a point gives an empty alias.
std::u16string TQXEvalFunction::Alias() const {
  size_t point = Name().find(u'.');
  return point == std::u16string::npos ? std::u16string() : UpperAscii(Name().substr(0, point));
}

void TQXEvalFunction::EvaluateAs(TQXEvalVarType type) {
  expectedType_ = type;
  if (kind_ == Kind::List || kind_ == Kind::Program) {
    EvaluateList(type);
    return;
  }
  // Asked at each call and before the old value is cleared, so a forbidden function has no effect
  // at all.
  if (!engine_->MayCall(options_)) Error(kEvalOnlyReads);
  // What an earlier pass of a loop left must not stand for a result that fails to come.
  value_ = {};
  value_.type = registeredType_;
  if (kind_ == Kind::BuiltIn) {
    // The type passed here is the same for each call; a function learns what its reader wants from
    // ExpectedType, set above.
    evaluate_(*this, qxevFloat);
  } else if (kind_ == Kind::Extern) {
    engine_->DoFunction(*this);
  } else {
    engine_->DoDBCommand(Alias(), command_, *this);
  }
}

void TQXEvalFunction::EvaluateList(TQXEvalVarType type) {
  // The entries point at nodes that assigned in an earlier run, so each run has to start without
  // them.
  locals_.clear();
  // An empty statement at the end, such as a comment, does not hide the value.
  auto isEmpty = [](TQXEvalType& node) {
    auto* function = dynamic_cast<TQXEvalFunction*>(&node);
    return function && function->kind_ == Kind::List && function->params_.empty();
  };
  size_t count = params_.size();
  while (count > 1 && isEmpty(*params_[count - 1])) --count;
  if (count == 0) return;

  // Statements before the last run for their effects, and their values are dropped.
  for (size_t i = 0; i + 1 < count; ++i) params_[i]->RunStatement();
  TQXEvalType& last = *params_[count - 1];
  switch (type) {
    case qxevUndef:
      // Without a wanted type the value is copied whole, and its text counts towards the engine's
      // limit, which ends loops that keep copying.
      value_ = last.Value();
      engine_->HasCopied(value_.text);
      break;
    case qxevFloat: SetFloatValue(last.FloatValue()); break;
    case qxevString: SetStringValue(last.StringValue()); break;
    case qxevInteger: SetIntValue(last.IntValue()); break;
    case qxevBool: SetBoolValue(last.BoolValue()); break;
    // A date is kept as its number.
    case qxevDate: SetFloatValue(last.DateValue()); break;
  }
}

TQXEvalType& TQXEvalFunction::Evaluate(TQXEvalVarType asType) {
  // A program without a reader's type answers a text.
  EvaluateAs(kind_ == Kind::Program && asType == qxevUndef ? qxevString : asType);
  return ResolveVariable();
}

// The program's answer is the variable "RESULT", where there is one.
TQXEvalType& TQXEvalFunction::ResolveVariable() {
  if (kind_ != Kind::Program || !engine_) return *this;
  // A global variable wins over a local one of the same name.
  if (TQXEvalType* global = engine_->FindGlobal(key_)) return *global;
  TQXEvalType* local = FindLocal(key_);
  return local ? *local : *this;
}

// Brackets change nothing: a list is what its last expression is.
bool TQXEvalFunction::TextMayBeNumber() const {
  if (kind_ != Kind::List) return true;
  return !params_.empty() && params_.back()->TextMayBeNumber();
}

TQXEvalVarType TQXEvalFunction::LastType() {
  // The type of a field is known only after it has been read, so asking for the type runs the
  // command.
  if (kind_ == Kind::Database && command_ == qxdField) EvaluateAs(qxevUndef);
  return ExpectedResult();
}

TQXEvalVarType TQXEvalFunction::ExpectedResult() {
  switch (kind_) {
    case Kind::BuiltIn: return value_.type;
    case Kind::List: return params_.empty() ? qxevUndef : params_.back()->ExpectedResult();
    case Kind::Program:
    case Kind::Extern: return qxevUndef;
    case Kind::Database: break;
  }
  switch (command_) {
    case qxdField: return value_.type;
    case qxdRecordNo:
    case qxdRecordCount: return qxevInteger;
    case qxdNone:
    case qxdRefresh:
    case qxdCancel:
    case qxdClose:
    case qxdSetFilter: return qxevUndef;
    // The remaining commands answer yes or no, such as qxdEOF and qxdFindField. A new command that
    // gives something else needs its own case above.
    default: return qxevBool;
  }
}

}  // namespace vexa
