// What the operators do with each pair of types.
#include <cmath>

#include "platform/runtime/numbers.h"
#include "platform/runtime/reason.h"
#include "platform/text/code_pages.h"
#include "platform/text/number_texts.h"
#include "reports/formula/engine.h"
#include "reports/formula/function_node.h"
#include "reports/formula/nodes.h"
#include "reports/formula/written_numbers.h"

namespace vexa {

// An operand that was computed once, however often an operator looks at it.
class EvalOperand {
 public:
  // The value comes with the node's minus, while number_ is looked for in the text behind it.
  // Integers are tried first, so that "5" becomes an Integer and not a Float. The value stays text
  // until TurnIntoNumber, since the other operand has a say in whether it counts as a number.
  explicit EvalOperand(TQXEvalType& node) : value(node.Value()), node_(node) {
    if (value.type != qxevString || !node.TextMayBeNumber()) return;
    const std::u16string_view text = Text();
    if (auto integer = TextToInteger(text)) {
      number_ = TQXEvalValue::Integer(*integer);
    } else if (auto real = TextToFloat(text)) {
      number_ = TQXEvalValue::Float(*real);
    }
  }

  bool IsText() const { return value.type == qxevString && number_.type == qxevUndef; }
  bool IsNumber() const {
    return value.type == qxevFloat || value.type == qxevInteger || (value.type == qxevString && !IsText());
  }

  // Of a field's text.
  void ReadAmount() {
    if (!value.isFieldText || !IsText()) return;
    if (auto amount = AmountIn(Text())) number_ = TQXEvalValue::Float(*amount);
  }

  void TurnIntoNumber() {
    if (number_.type == qxevUndef) return;
    // The variable itself holds the number from here on, without the minus, which is applied anew
    // at each reading. With -a, where a holds the text 5, a becomes 5 and this operand -5. Results
    // of calls are not stored to.
    if (!node_.ReadsInEveryType()) node_.Store(number_);
    value = std::move(number_);
    if (node_.negative_) Negate(value);
  }

  double Float() const { return Read(ToFloat, FloatOrZero); }
  std::u16string String() const { return Read(ToString, StringOrEmpty); }
  bool Bool() const { return Read(ToBool, BoolOrFalse); }
  // Day 45000.75 gives 45000, where rounding would give 45001.
  int32_t Integer() const {
    // The afternoon belongs to its own day.
    if (value.type == qxevDate) return Round(std::floor(value.number));
    return Read(ToInteger, IntegerOrZero);
  }

  TQXEvalValue As(TQXEvalVarType type) const {
    switch (type) {
      case qxevFloat: return TQXEvalValue::Float(Float());
      // A text is passed on whole, so that one from a field stays marked as such.
      case qxevString: return value.type == qxevString ? value : TQXEvalValue::String(String());
      case qxevInteger: return TQXEvalValue::Integer(Read(ToInteger, IntegerOrZero));
      case qxevBool: return TQXEvalValue::Bool(Bool());
      case qxevDate: return TQXEvalValue::Date(Read(ToDate, FloatOrZero));
      case qxevUndef: break;
    }
    return value;
  }

  TQXEvalValue value;

 private:
  std::u16string_view Text() const { return std::u16string_view(value.text).substr(node_.negative_ ? 1 : 0); }

  template <class Result>
  Result Read(std::optional<Result> (*strict)(const TQXEvalValue&),
              Result (*lenient)(const TQXEvalValue&)) const {
    if (node_.ReadsInEveryType()) return lenient(value);
    if (auto result = strict(value)) return *std::move(result);
    node_.Error(kEvalConversion);
  }

  TQXEvalType& node_;
  TQXEvalValue number_;  // of a text that is one, without the node's minus
};

namespace {

double Checked(double result, double left, double right) {
  // Raises an error only where finite operands give no finite result, as 1e308 * 10 does; an
  // operand that is infinite already passes its result on.
  if (!std::isfinite(result) && std::isfinite(left) && std::isfinite(right))
    throw ArithmeticError("Floating point overflow");
  return result;
}

double Divide(double left, double right) {
  // Tested first, since the division would give infinity or no number, which Checked would call an
  // overflow.
  if (right == 0)
    throw ArithmeticError(left == 0 ? "Invalid floating point operation" : "Floating point division by zero");
  return Checked(left / right, left, right);
}

int32_t Remainder(int32_t left, int32_t right) {
  if (right == 0) throw ArithmeticError("Division by zero");
  // The remainder by -1 is 0 in any case, and -2147483648 % -1 would overflow.
  return right == -1 ? 0 : left % right;
}

// A whole number that an Integer cannot hold goes on as a Float, as it does where it is written.
TQXEvalValue WholeNumber(int64_t value) {
  const auto integer = static_cast<int32_t>(value);
  // 2147483648 comes back from the cast as another number, so it goes on as a Float.
  return integer == value ? TQXEvalValue::Integer(integer) : TQXEvalValue::Float(static_cast<double>(value));
}

int CompareFolded(std::u16string_view left, std::u16string_view right) {
  auto upper = [](char16_t c) { return c >= u'a' && c <= u'z' ? c - 32 : int(c); };
  size_t common = std::min(left.size(), right.size());
  for (size_t i = 0; i < common; ++i)
    if (int difference = upper(left[i]) - upper(right[i])) return difference;
  return left.size() < right.size() ? -1 : left.size() > right.size();
}

// No relation holds with what is not a number, but for "not equal".
template <class Value>
bool Compare(TQXEvalOpCode opCode, Value left, Value right) {
  switch (opCode) {
    case qxeoNotEqual: return left != right;
    case qxeoEqual: return left == right;
    case qxeoLarger: return left > right;
    case qxeoEqLarger: return left >= right;
    case qxeoSmaller: return left < right;
    default: return left <= right;
  }
}

bool IsComparison(TQXEvalOpCode opCode) {
  // Relies on the comparisons standing together in the enum, from qxeoNotEqual to qxeoEqSmaller.
  return opCode >= qxeoNotEqual && opCode <= qxeoEqSmaller;
}

// The text of a field is an amount beside a number, and beside another field that has one too.
void ReadAmounts(TQXEvalOpCode opCode, EvalOperand& left, EvalOperand& right) {
  const bool ofOneUnit = opCode == qxeoEqual || opCode == qxeoNotEqual;
  // Settled for both before either is read, since ReadAmount can make an operand a number and so
  // change the answer.
  const bool counts = left.value.isFieldText && right.value.isFieldText
                          ? AreAmountsAlike(left.value.text, right.value.text, ofOneUnit)
                          : left.IsNumber() || right.IsNumber();
  if (!counts) return;
  left.ReadAmount();
  right.ReadAmount();
}

// A variable with the text of a number becomes that number when it is computed with.
void TurnIntoNumbers(TQXEvalOpCode opCode, EvalOperand& left, EvalOperand& right) {
  ReadAmounts(opCode, left, right);
  // One real text keeps both as they are: variables with the texts 5 and 7 add up to 12, but 5 and
  // "abc" join to "5abc".
  if (left.IsText() || right.IsText()) return;
  left.TurnIntoNumber();
  right.TurnIntoNumber();
}

TQXEvalVarType ResultType(TQXEvalOpCode opCode, TQXEvalVarType left, TQXEvalVarType right) {
  if (opCode == qxeoMul || opCode == qxeoDiv) return qxevFloat;
  if (IsComparison(opCode)) return qxevBool;
  if (left == right) return left;
  // The order is the rank: text before Float before Integer. A date with an Integer thus gives an
  // Integer, and a date with a Bool gives Undef.
  for (TQXEvalVarType type : {qxevString, qxevFloat, qxevInteger})
    if (left == type || right == type) return type;
  return qxevUndef;
}

// A node keeps the type of its first result, in loops too. Only decimals are never lost.
TQXEvalVarType KeptType(TQXEvalVarType kept, TQXEvalVarType found) {
  // An Integer 1 followed by 2.5 goes over to Float, but a Float followed by 2 stays Float, and a
  // text followed by 5 stays text.
  return kept == qxevUndef || (kept == qxevInteger && found == qxevFloat) ? found : kept;
}

// Minus takes the right text off the end as often as it stands there, -= off the start: "abcc" -
// "c" gives "ab", and -= "a" makes "aab" into "b". An empty right text is left out, since any text
// starts and ends with it and the loops would not end.
TQXEvalValue CombineTexts(TQXEvalOpCode opCode, std::u16string left, const std::u16string& right) {
  if (opCode == qxeoAdd || opCode == qxeoAssignAdd) {
    if (left.size() + right.size() > kLongestEvalText) throw ArithmeticError(kTextTooLong);
    left += right;
  } else if (!right.empty() && opCode == qxeoSub) {
    while (left.ends_with(right)) left.erase(left.size() - right.size());
  } else if (!right.empty()) {
    size_t start = 0;
    while (std::u16string_view(left).substr(start).starts_with(right)) start += right.size();
    left.erase(0, start);
  }
  return TQXEvalValue::String(std::move(left));
}

// Undef where the type has no such operation.
TQXEvalValue Calculate(TQXEvalOpCode opCode, TQXEvalVarType type, const EvalOperand& left,
                       const EvalOperand& right) {
  bool adds = opCode == qxeoAdd || opCode == qxeoAssignAdd;
  if (adds || opCode == qxeoSub || opCode == qxeoAssignSub) {
    if (type == qxevString) return CombineTexts(opCode, left.String(), right.String());
    if (type == qxevFloat) {
      double a = left.Float(), b = right.Float();
      return TQXEvalValue::Float(Checked(adds ? a + b : a - b, a, b));
    }
    if (type == qxevInteger || (type == qxevDate && (opCode == qxeoAdd || opCode == qxeoSub))) {
      // In 64 bits no sum or difference of two Integers overflows. One date minus another gives
      // the days between them as a Float.
      const int64_t a = left.Integer(), b = right.Integer(), result = adds ? a + b : a - b;
      return type == qxevDate ? TQXEvalValue::Float(static_cast<double>(result)) : WholeNumber(result);
    }
  }
  if (type == qxevBool) {
    switch (opCode) {
      case qxeoAdd:
      case qxeoOr: return TQXEvalValue::Bool(left.Bool() || right.Bool());
      case qxeoAnd: return TQXEvalValue::Bool(left.Bool() && right.Bool());
      case qxeoXor: return TQXEvalValue::Bool(left.Bool() != right.Bool());
      default: return {};
    }
  }
  if (type == qxevDate) return {};
  if (opCode == qxeoMod) return TQXEvalValue::Integer(Remainder(left.Integer(), right.Integer()));
  if (type == qxevString) return {};
  switch (opCode) {
    case qxeoAnd: return TQXEvalValue::Integer(left.Integer() & right.Integer());
    case qxeoOr: return TQXEvalValue::Integer(left.Integer() | right.Integer());
    case qxeoXor: return TQXEvalValue::Integer(left.Integer() ^ right.Integer());
    default: return {};
  }
}

}  // namespace

TQXEvalOperation::TQXEvalOperation(TQXCustomEvalEngine* engine, TQXEvalFunction* grandParent,
                                   std::unique_ptr<TQXEvalType> left, TQXEvalOpCode opCode,
                                   std::unique_ptr<TQXEvalType> right)
    : TQXEvalType(engine, grandParent), left_(std::move(left)), right_(std::move(right)), opCode_(opCode) {
  for (TQXEvalType* operand : {left_.get(), right_.get()})
    if (operand) height_ = std::max(height_, operand->height_ + 1);
}

TQXEvalVarType TQXEvalOperation::ExpectedResult() {
  if (value_.type != qxevUndef) return value_.type;
  if (!left_ || !right_) return qxevUndef;
  if (opCode_ == qxeoAssign) return right_->ExpectedResult();
  if (opCode_ == qxeoMul || opCode_ == qxeoDiv || IsComparison(opCode_)) return ResultType(opCode_, {}, {});
  return ResultType(opCode_, left_->ExpectedResult(), right_->ExpectedResult());
}

TQXEvalType& TQXEvalOperation::Evaluate(TQXEvalVarType) {
  // Without an operand there is no value, and reading it raises an error.
  if (!left_ || !right_) return *this;
  try {
    switch (opCode_) {
      case qxeoAssign: Assign(); break;
      case qxeoAssignAdd:
      case qxeoAssignSub: AssignChanged(); break;
      case qxeoMul:
      case qxeoDiv: Scale(); break;
      default: Combine(); break;
    }
  } catch (const ArithmeticError& error) {
    // These errors bring their own text, so RaiseError is called directly; Error would look one up
    // by the number.
    RaiseError(FromUtf8(ReasonOf(error)), kEvalArithmetic, 0, {});
  }
  if (engine_) engine_->HasCopied(value_.text);
  return *this;
}

void TQXEvalOperation::Assign() {
  // A name to which neither a formula nor the host gives a value has no type to take.
  bool isName = !right_->name_.empty() && !right_->ReadsInEveryType();
  // Taken from the left node itself and not from the variable it names, so the type lasts for this
  // statement, as in a loop, while another statement may give the variable a new type.
  TQXEvalVarType kept = left_->value_.type;
  // The host is asked last, and only when nothing else knows a type. If it has no answer, the left
  // side keeps what it had and this node is left without a value.
  if (isName && kept == qxevUndef && right_->ExpectedResult() == qxevUndef &&
      right_->Evaluate(qxevUndef).value_.type == qxevUndef) {
    value_ = {};
    return;
  }
  EvalOperand right(*right_);
  TQXEvalValue value = right.As(KeptType(kept, right.value.type));
  value_ = value;
  // The variable gets the date as its number, but the assignment itself still answers a Date.
  if (value.type == qxevDate) value.type = qxevFloat;
  left_->Store(std::move(value));
}

void TQXEvalOperation::AssignChanged() {
  // Read before TurnIntoNumbers, which may store a number in this very node. Once text, it stays
  // text: += goes on joining, also for 5.
  TQXEvalVarType kept = left_->value_.type;
  EvalOperand left(*left_), right(*right_);
  if (kept != qxevString) TurnIntoNumbers(opCode_, left, right);
  TQXEvalVarType type = KeptType(kept, ResultType(opCode_, left.value.type, right.value.type));
  TQXEvalValue value = Calculate(opCode_, type, left, right);
  if (value.type == qxevUndef) Error(kEvalOperation);
  value_ = value;
  left_->Store(std::move(value));
}

void TQXEvalOperation::Scale() {
  // Two statements fix the order, left before right, as either may run calls. The result is a
  // Float even for 4 / 2.
  double left = left_->FloatValue();
  double right = right_->FloatValue();
  value_ = TQXEvalValue::Float(opCode_ == qxeoDiv ? Divide(left, right) : Checked(left * right, left, right));
}

void TQXEvalOperation::Combine() {
  EvalOperand left(*left_);
  // Stands before the right operand is built, because building it runs it.
  if (IsDecidedByLeft(left.value)) {
    value_ = TQXEvalValue::Bool(left.value.integer != 0);
    return;
  }
  EvalOperand right(*right_);
  // A node that gave text before goes on joining, even if both operands now look like numbers.
  if (value_.type != qxevString) TurnIntoNumbers(opCode_, left, right);
  if (IsComparison(opCode_)) {
    // One text makes both compare as text: the literal "10" is smaller than 9, as 1 comes before
    // 9, whereas a variable holding it becomes the number 10 and is larger.
    bool asText = left.value.type == qxevString || right.value.type == qxevString;
    value_ = TQXEvalValue::Bool(asText ? Compare(opCode_, CompareFolded(left.String(), right.String()), 0)
                                       : Compare(opCode_, left.Float(), right.Float()));
    return;
  }
  TQXEvalVarType type = KeptType(value_.type, ResultType(opCode_, left.value.type, right.value.type));
  TQXEvalValue value = Calculate(opCode_, type, left, right);
  // A pair with no common type, such as a date and a Bool, is no error here; the node stays
  // without a value.
  if (value.type == qxevUndef && type != qxevUndef) Error(kEvalOperation);
  value_ = std::move(value);
}

// "a and b", "a or b" of two Bools: b is not asked for when a decides.
bool TQXEvalOperation::IsDecidedByLeft(const TQXEvalValue& left) {
  if (left.type != qxevBool || (value_.type != qxevUndef && value_.type != qxevBool)) return false;
  bool decides =
      opCode_ == qxeoAnd ? left.integer == 0 : (opCode_ == qxeoOr || opCode_ == qxeoAdd) && left.integer != 0;
  // ExpectedResult runs nothing. A right side not known to be a Bool is computed after all,
  // because it could change the type of the result.
  return decides && right_->ExpectedResult() == qxevBool;
}

}  // namespace vexa
