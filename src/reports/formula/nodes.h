// The nodes of a parsed formula. Reading the value of a node is what computes it.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "platform/runtime/object.h"
#include "reports/formula/errors.h"
#include "reports/formula/fwd.h"
#include "reports/formula/values.h"

namespace vexa {

// In the order of their numbers. The first four are what the parser finds besides operators.
enum TQXEvalOpCode : uint8_t {
  qxeoEnd,
  qxeoNop,
  qxeoConst,
  qxeoFunct,
  qxeoNeg,
  qxeoAssign,
  qxeoAssignAdd,
  qxeoAssignSub,
  qxeoMul,
  qxeoDiv,
  qxeoMod,
  qxeoAdd,
  qxeoSub,
  qxeoNotEqual,
  qxeoEqual,
  qxeoLarger,
  qxeoEqLarger,
  qxeoSmaller,
  qxeoEqSmaller,
  qxeoAnd,
  qxeoOr,
  qxeoXor,
};

// A constant or a variable, and what all nodes share.
//
// A name stands for the engine's global variable of that name, else for the node of the running program that
// was assigned last under it.
class TQXEvalType : public TObject {
 public:
  explicit TQXEvalType(TQXCustomEvalEngine* engine = nullptr, TQXEvalFunction* grandParent = nullptr,
                       std::u16string_view name = {});
  TQXEvalType(const TQXEvalType&) = delete;
  TQXEvalType& operator=(const TQXEvalType&) = delete;

  TQXCustomEvalEngine* Engine() const { return engine_; }
  const std::u16string& Name() const { return name_; }  // as written; empty for constants and operations
  bool Negative() const { return negative_; }           // a unary minus stands in front
  int32_t PosInSource() const { return position_; }
  void Lock() { locked_ = true; }  // cannot be assigned any more
  TObject* ParentObject() const;   // the object that the host gave to the program

  double FloatValue();
  std::u16string StringValue();
  int32_t IntValue();
  bool BoolValue();
  DateTime DateValue();
  TQXEvalValue Value();  // in its own type
  void RunStatement() { Value(); }

  // They raise an error for constants.
  void SetFloatValue(double value) { Store(TQXEvalValue::Float(value)); }
  void SetStringValue(std::u16string_view value) { Store(TQXEvalValue::String(std::u16string(value))); }
  void SetFieldText(std::u16string_view value) { Store(TQXEvalValue::FieldText(std::u16string(value))); }
  void SetIntValue(int32_t value) { Store(TQXEvalValue::Integer(value)); }
  void SetBoolValue(bool value) { Store(TQXEvalValue::Bool(value)); }
  void SetDateValue(DateTime value) { Store(TQXEvalValue::Date(value)); }
  void SetValue(TQXEvalType& source);  // value and type; a date arrives as its number

  // For whoever answers OnReadVariable: a name that a formula has given a value keeps it. An answer does not
  // count as such, so that the next reader asks again.
  bool HasOwnValue() const { return value_.type != qxevUndef && !answered_; }
  void Answer(double value);

  // The type of the value held now, or else of the one to expect.
  virtual TQXEvalVarType LastType();
  virtual void SetLastType(TQXEvalVarType type);  // converts the value

  // Tells the engine's OnError and raises the error. Position 0 and no name stand for the node's own.
  [[noreturn]] void Error(int32_t errorID, int32_t position = 0, std::u16string_view name = {});

 protected:
  // Computes and answers the node that holds the value. The type is what the reader wants, Undef for any.
  virtual TQXEvalType& Evaluate(TQXEvalVarType asType);
  virtual TQXEvalType& ResolveVariable();
  virtual void WriteBack();
  // Results of calls can be read in every type.
  virtual bool ReadsInEveryType() const { return false; }
  // Text from a variable or a call computes as a number if it is one; a literal keeps its own text.
  virtual bool TextMayBeNumber() const { return !name_.empty(); }
  // As LastType, but never runs anything.
  virtual TQXEvalVarType ExpectedResult();

  void Store(TQXEvalValue value);
  [[noreturn]] void FailReading(TQXEvalVarType asType);
  [[noreturn]] void RaiseError(std::u16string text, int32_t errorID, int32_t position,
                               std::u16string_view name);

  TQXCustomEvalEngine* engine_;
  TQXEvalFunction* grandParent_;  // the program
  TQXEvalValue value_;

 private:
  friend class TQXCustomEvalEngine;
  friend class TQXEvalFunction;
  friend class TQXEvalOperation;
  friend class EvalOperand;
  friend class EvalParser;

  template <class Result>
  Result Read(TQXEvalVarType asType, std::optional<Result> (*strict)(const TQXEvalValue&),
              Result (*lenient)(const TQXEvalValue&));

  std::u16string name_;
  std::u16string key_;  // the name in upper case
  int32_t position_ = 0;
  int32_t height_ = 1;  // of the tree below: reading, freeing and asking go down by calls
  bool negative_ = false;
  bool locked_ = false;
  bool isGlobal_ = false;
  bool answered_ = false;
};

// Two operands and what is done with them. The type of the result is found once, from the first operands.
class TQXEvalOperation : public TQXEvalType {
 public:
  TQXEvalOperation(TQXCustomEvalEngine* engine, TQXEvalFunction* grandParent,
                   std::unique_ptr<TQXEvalType> left, TQXEvalOpCode opCode,
                   std::unique_ptr<TQXEvalType> right);

  void SetLastType(TQXEvalVarType) override {}

 protected:
  TQXEvalType& Evaluate(TQXEvalVarType asType) override;
  TQXEvalVarType ExpectedResult() override;

 private:
  void Assign();
  void AssignChanged();
  void Scale();
  void Combine();
  bool IsDecidedByLeft(const TQXEvalValue& left);

  std::unique_ptr<TQXEvalType> left_;
  std::unique_ptr<TQXEvalType> right_;
  TQXEvalOpCode opCode_;
};

}  // namespace vexa
