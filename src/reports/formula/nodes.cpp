/*
 * Reads, converts and stores the values of formula nodes and raises their errors. A read goes
 * through Evaluate, which answers the node that holds the value, then through a strict or lenient
 * conversion, and last applies the reading node's own minus. A write goes through Store, which
 * refuses locked nodes and hands the value to WriteBack, so that a later node of the same name
 * finds it as a global or as a local of the program. Failures end in RaiseError, which lets the
 * host's handlers act before it throws.
 */
#include "reports/formula/nodes.h"

#include "platform/text/unicode.h"
#include "reports/formula/engine.h"
#include "reports/formula/function_node.h"

namespace vexa {

TQXEvalType::TQXEvalType(TQXCustomEvalEngine* engine, TQXEvalFunction* grandParent, std::u16string_view name)
    : engine_(engine), grandParent_(grandParent), name_(name), key_(UpperAscii(name)) {}

TObject* TQXEvalType::ParentObject() const {
  // The program's own node has no program above it and answers with its own object.
  if (grandParent_) return grandParent_->FObject;
  auto* function = dynamic_cast<const TQXEvalFunction*>(this);
  return function ? function->FObject : nullptr;
}

template <class Result>
Result TQXEvalType::Read(TQXEvalVarType asType, std::optional<Result> (*strict)(const TQXEvalValue&),
                         Result (*lenient)(const TQXEvalValue&)) {
  TQXEvalType& holder = Evaluate(asType);
  if (engine_) engine_->HasCopied(holder.value_.text);
  if (ReadsInEveryType()) return lenient(holder.value_);
  if (auto result = strict(holder.value_)) return *std::move(result);
  holder.FailReading(asType);
}

double TQXEvalType::FloatValue() {
  double value = Read(qxevFloat, ToFloat, FloatOrZero);
  // Subtracting from 0 keeps a zero from turning into -0.
  return negative_ ? 0 - value : value;
}

std::u16string TQXEvalType::StringValue() {
  std::u16string value = Read(qxevString, ToString, StringOrEmpty);
  return negative_ ? u'-' + value : value;
}

int32_t TQXEvalType::IntValue() {
  int32_t value = Read(qxevInteger, ToInteger, IntegerOrZero);
  // Negated as unsigned, since -2147483648 has no positive counterpart and would overflow; it
  // stays as it is.
  return negative_ ? static_cast<int32_t>(0u - static_cast<uint32_t>(value)) : value;
}

bool TQXEvalType::BoolValue() {
  // A minus turns a Bool into its opposite.
  return Read(qxevBool, ToBool, BoolOrFalse) != negative_;
}

DateTime TQXEvalType::DateValue() {
  return Read(qxevDate, ToDate, FloatOrZero);
}

TQXEvalValue TQXEvalType::Value() {
  TQXEvalType& holder = Evaluate(qxevUndef);
  if (engine_) engine_->HasCopied(holder.value_.text);
  // A copy, so that the minus below does not reach the stored value.
  TQXEvalValue value = holder.value_;
  if (value.type == qxevUndef) {
    if (!ReadsInEveryType()) holder.FailReading(qxevUndef);
    value = TQXEvalValue::String({});
  }
  if (negative_) Negate(value);
  return value;
}

void TQXEvalType::SetValue(TQXEvalType& source) {
  TQXEvalValue value = source.Value();
  if (value.type == qxevDate) value.type = qxevFloat;
  Store(std::move(value));
}

void TQXEvalType::Store(TQXEvalValue value) {
  if (locked_) Error(kEvalAssignment);
  value_ = std::move(value);
  answered_ = false;
  if (engine_) engine_->HasCopied(value_.text);
  WriteBack();
}

void TQXEvalType::Answer(double value) {
  SetFloatValue(value);
  // Only after SetFloatValue, since Store clears the mark.
  answered_ = true;
}

TQXEvalVarType TQXEvalType::LastType() {
  return ExpectedResult();
}

TQXEvalVarType TQXEvalType::ExpectedResult() {
  return value_.type != qxevUndef ? value_.type : ResolveVariable().value_.type;
}

void TQXEvalType::SetLastType(TQXEvalVarType type) {
  // Unlike in Store, a locked node is passed over without an error.
  if (locked_) return;
  switch (type) {
    case qxevUndef: value_ = {}; break;
    case qxevFloat: value_ = TQXEvalValue::Float(FloatOrZero(value_)); break;
    case qxevString: value_ = TQXEvalValue::String(StringOrEmpty(value_)); break;
    case qxevInteger: value_ = TQXEvalValue::Integer(IntegerOrZero(value_)); break;
    case qxevBool: value_ = TQXEvalValue::Bool(BoolOrFalse(value_)); break;
    case qxevDate: value_ = TQXEvalValue::Date(FloatOrZero(value_)); break;
  }
  WriteBack();
}

TQXEvalType& TQXEvalType::Evaluate(TQXEvalVarType) {
  // The host may set the value, and with it the variable that the name stands for.
  if (engine_ && !name_.empty()) engine_->DoReadVariable(ResolveVariable());
  return ResolveVariable();
}

TQXEvalType& TQXEvalType::ResolveVariable() {
  if (isGlobal_ || name_.empty() || !engine_) return *this;
  if (TQXEvalType* global = engine_->FindGlobal(key_)) return *global;
  TQXEvalType* local = grandParent_ ? grandParent_->FindLocal(key_) : nullptr;
  return local ? *local : *this;
}

void TQXEvalType::WriteBack() {
  if (isGlobal_ || name_.empty() || !engine_) return;
  if (!engine_->WriteGlobal(*this) && grandParent_) grandParent_->SetLocal(key_, *this);
}

void TQXEvalType::FailReading(TQXEvalVarType asType) {
  if (value_.type != qxevUndef) Error(kEvalConversion);
  // The error is raised all the same, but the next reading of this node as text finds an empty
  // one.
  if (asType == qxevString && !locked_) value_ = TQXEvalValue::String({});
  Error(kEvalUnknownVariable);
}

void TQXEvalType::Error(int32_t errorID, int32_t position, std::u16string_view name) {
  // A node without a name gets the text of a failed conversion, while the number stays that of an
  // unknown variable.
  bool nameless = name.empty() && name_.empty();
  int32_t textID = errorID == kEvalUnknownVariable && nameless ? int32_t(kEvalConversion) : errorID;
  RaiseError(EvalErrorText(textID), errorID, position, name);
}

void TQXEvalType::RaiseError(std::u16string text, int32_t errorID, int32_t position,
                             std::u16string_view name) {
  if (name.empty()) name = name_;
  if (position == 0) position = position_;
  // The host may reword the text before the name goes in, so its own text can hold a %s as well.
  if (engine_ && engine_->OnGetErrorMessage) engine_->OnGetErrorMessage(*engine_, errorID, text);
  if (size_t mark = text.find(u"%s"); mark != text.npos) text.replace(mark, 2, name);
  TQXEvalException error(text, errorID, position, engine_ ? engine_->Source() : std::u16string());
  if (engine_ && engine_->OnError) engine_->OnError(*engine_, position, errorID, error.Msg, error.Line);
  throw error;
}

}  // namespace vexa
