/*
 * Reads the text of a formula from left to right and builds its tree of nodes. ParseStatements
 * reads lists and ParseExpression weighs operators by level; they call each other for brackets,
 * arguments and macros. ReadToken turns the next characters into an operator or a finished operand
 * node. All of them move the shared position at_ in text_, and ParseMacro swaps both for a while.
 * The first list made becomes program_, through which Fail reports errors.
 */
#include "reports/formula/parser.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "platform/runtime/limits.h"
#include "platform/runtime/numbers.h"
#include "platform/text/unicode.h"
#include "reports/formula/function_table.h"

namespace vexa {

const std::u16string_view QXEvalDBMemberNames[22] = {u"",
                                                     u"Open",
                                                     u"BOF",
                                                     u"EOF",
                                                     u"FindField",
                                                     u"Field",
                                                     u"IsNullField",
                                                     u"First",
                                                     u"Prior",
                                                     u"Next",
                                                     u"Last",
                                                     u"SetBookmark",
                                                     u"GotoLastBookmark",
                                                     u"FindValue",
                                                     u"Refresh",
                                                     u"Cancel",
                                                     u"Close",
                                                     u"CanModify",
                                                     u"SetFilter",
                                                     u"RecordNo",
                                                     u"RecordCount",
                                                     u"IsLastRecord"};

namespace {

constexpr int kAnyLevel = 7;           // of assignments: no operator ends the expression
constexpr size_t kLongestText = 4096;  // of a name or a string; the rest is read over

struct Operator {
  std::u16string_view spelling;
  TQXEvalOpCode opCode;
  int level;
};

// The first that fits wins.
constexpr Operator kOperators[] = {
    {u"<>", qxeoNotEqual, 4}, {u"!=", qxeoNotEqual, 4},  {u"<=", qxeoEqSmaller, 4}, {u">=", qxeoEqLarger, 4},
    {u":=", qxeoAssign, 7},   {u"+=", qxeoAssignAdd, 7}, {u"-=", qxeoAssignSub, 7}, {u"+", qxeoAdd, 3},
    {u"-", qxeoSub, 3},       {u"/", qxeoDiv, 2},        {u"%", qxeoMod, 2},        {u"*", qxeoMul, 2},
    {u"=", qxeoEqual, 4},     {u">", qxeoLarger, 4},     {u"<", qxeoSmaller, 4},    {u"&", qxeoAnd, 5},
    {u"|", qxeoOr, 6}};

bool IsLetter(char16_t c) {
  return (c >= u'A' && c <= u'Z') || (c >= u'a' && c <= u'z');
}
bool IsDigit(char16_t c) {
  return c >= u'0' && c <= u'9';
}
// Zero is left out because Current() gives it at the end of the text, where loops over blanks must
// stop.
bool SeparatesWords(char16_t c) {
  return c >= 1 && c <= u' ';
}

std::u16string_view UpToZero(std::u16string_view text) {
  return text.substr(0, text.find(u'\0'));
}

bool TakesStatements(std::u16string_view name) {
  for (std::u16string_view function : {u"if", u"while", u"for", u"break"})
    if (SameText(name, function)) return true;
  return false;
}

// The order is the preference: a function that may give a String or a Float counts as String.
TQXEvalVarType MainType(TQXPossibleEvalVarTypes types) {
  for (TQXEvalVarType type : {qxevString, qxevFloat, qxevInteger, qxevBool, qxevDate})
    if (types.Has(type)) return type;
  return qxevUndef;
}

}  // namespace

// Counts how deep the parse calls are nested while the object lives. The test stands before the
// increment, so when Fail throws, depth_ is still unchanged and no destructor is needed to lower
// it.
class EvalParser::Level {
 public:
  explicit Level(EvalParser& parser) : parser_(parser) {
    if (parser_.depth_ >= kMaxFormulaDepth) parser_.Fail(kEvalSyntax, parser_.Position());
    ++parser_.depth_;
  }
  ~Level() { --parser_.depth_; }
  Level(const Level&) = delete;
  Level& operator=(const Level&) = delete;

 private:
  EvalParser& parser_;
};

// Keeps only a view of the text and a reference to the engine, so both must outlive the parser.
EvalParser::EvalParser(TQXCustomEvalEngine& engine, std::u16string_view text)
    : engine_(engine), text_(UpToZero(text)) {}

// Needs program_ to be set. Callers may pass Position() - 1, which is -1 at the start of the text
// and becomes 0 here.
void EvalParser::Fail(int32_t error, int32_t position) {
  program_->Error(error, std::max(position, 0));
}

// Level limits nested calls, but "1+1+1+1" grows in the loop of ParseExpression, where each
// operation takes the former one as its left side. The tree gets higher without deeper calls, so
// its height needs its own test.
template <class Node>
Node& EvalParser::Checked(Node& node) {
  if (node.height_ > kMaxFormulaDepth) Fail(kEvalSyntax, Position());
  return node;
}

std::unique_ptr<TQXEvalFunction> EvalParser::ParseProgram() {
  auto program = ParseStatements(u"MAIN", false, true);
  program_ = program.get();
  // The list ends early only at a ")" that closes nothing, as in "1)".
  if (!AtEnd()) Fail(kEvalTooManyBrackets, Position());
  program->name_ = program->key_ = u"RESULT";
  program->kind_ = TQXEvalFunction::Kind::Program;
  return program;
}

// With nested, each item is a statement, read by an inner call that also takes the ";" behind it.
// Without it, the items are expressions and a ";" ends the list. The program "a,b;c" becomes two
// inner lists, one with a and b, one with c.
std::unique_ptr<TQXEvalFunction> EvalParser::ParseStatements(std::u16string_view name, bool inBrackets,
                                                             bool nested) {
  auto list = std::make_unique<TQXEvalFunction>(&engine_, program_, name);
  list->position_ = Position();
  // Must come before Level, whose constructor may call Fail.
  if (!program_) program_ = list.get();
  Level level(*this);
  auto failAtEnd = [&] {
    if (AtEnd() && inBrackets) Fail(kEvalMissingBracket, Position() - 1);
  };

  for (;;) {
    size_t start = at_;
    failAtEnd();
    if (AtEnd() || Current() == u')') break;
    // A statement takes its own ";", so one that a nested list meets here marks an empty place:
    // "if(a;;b)" gets three parameters, the middle one empty.
    if (Current() == u';') {
      if (inBrackets && !nested) Fail(kEvalSyntax, Position());
      ++at_;
      if (!nested) break;
      // An argument may be left empty, the others keep their places.
      if (inBrackets) list->AddParam(std::make_unique<TQXEvalFunction>(&engine_, program_, u""));
      while (SeparatesWords(Current())) ++at_;
      continue;
    }
    std::unique_ptr<TQXEvalType> item;
    if (nested) {
      // Stops at a ")" without reading it, which leaves the bracket to this list.
      item = ParseStatements({}, false, false);
    } else {
      item = ParseExpression(kAnyLevel);
    }
    if (!item) {
      failAtEnd();
      break;
    }
    // Commas and blanks behind an item are read over in one run, so "f(1,,2)" has two parameters.
    list->AddParam(std::move(item));
    Checked(*list);
    while (Current() == u',' || SeparatesWords(Current())) ++at_;
    if (inBrackets && Current() == u')') {
      ++at_;
      break;
    }
    failAtEnd();
    // A round that read nothing would repeat for ever. At "#" the inner list comes back empty with
    // at_ unmoved, and that ends here as a syntax error.
    if (at_ == start) Fail(kEvalSyntax, Position() - 1);
  }
  return list;
}

// Reads operands and operators until an operator comes whose level is not below the given one. In
// "1+2*3" the right side of "+" is read with level 3, so "*" with level 2 is taken there: 1+(2*3).
// In "8-2-1" the second "-" has level 3 too and goes back to the outer call: (8-2)-1. Gives null
// if no operand is found.
std::unique_ptr<TQXEvalType> EvalParser::ParseExpression(int level) {
  Level guard(*this);
  std::unique_ptr<TQXEvalType> left;
  bool isNegative = false, hasOperand = false, maySign = true;
  auto take = [&](std::unique_ptr<TQXEvalType> operand) {
    if (hasOperand) operand->Error(kEvalOperatorExpected, Position());
    // The sign is used up by this operand alone, so "-2+3" is (-2)+3.
    operand->negative_ ^= std::exchange(isNegative, false);
    left = std::move(operand);
    hasOperand = true;
    maySign = false;
  };

  for (;;) {
    SkipBlanks();
    char16_t c = Current();
    if (AtEnd() || c == u';' || c == u')') break;
    size_t start = at_;
    if (c == u'(') {
      ++at_;
      take(ParseStatements({}, true, false));
      continue;
    }
    // A sign can only be the first token of an expression. In "2-3" the "-" follows an operand and
    // is an operator.
    bool isSign = maySign && (c == u'-' || c == u'+') && Next() != u'=';
    maySign = false;
    if (isSign) {
      isNegative = c == u'-';
      ++at_;
      continue;
    }
    Token token = ReadToken();
    if (token.kind == qxeoEnd || token.kind == qxeoNop) break;
    if (token.node) {
      take(std::move(token.node));
      continue;
    }
    // Puts the operator back for the caller. Assignments share the level of kAnyLevel and would
    // never be taken without the second test; with it "a:=b:=5" is a:=(b:=5).
    if (token.level >= level && level != kAnyLevel) {
      at_ = start;
      break;
    }
    hasOperand = false;
    auto right = ParseExpression(token.level);
    left = MakeOperation(std::move(left), token.kind, std::move(right));
  }
  return left;
}

std::unique_ptr<TQXEvalType> EvalParser::MakeOperation(std::unique_ptr<TQXEvalType> left,
                                                       TQXEvalOpCode opCode,
                                                       std::unique_ptr<TQXEvalType> right) {
  // In a declaration such as "x=5".
  if (std::exchange(engine_.firstEqualAssigns_, false) && opCode == qxeoEqual) opCode = qxeoAssign;
  auto operation =
      std::make_unique<TQXEvalOperation>(&engine_, program_, std::move(left), opCode, std::move(right));
  // Both sides are read by now, so this is the place behind the right operand.
  operation->position_ = Position();
  Checked(*operation);
  return operation;
}

// Goes round until a pass moves nothing, since blanks and both kinds of comment may follow each
// other in any order.
void EvalParser::SkipBlanks() {
  for (size_t start = text_.size() + 1; start != at_;) {
    start = at_;
    if (Current() == u'/' && Next() == u'/') at_ = std::min(text_.find_first_of(u"\r\n", at_), text_.size());
    // Without a closing brace the comment takes the rest: npos is cut to the last index, and
    // adding 1 gives the size.
    if (Current() == u'{') at_ = std::min(text_.find(u'}', at_), text_.size() - 1) + 1;
    while (SeparatesWords(Current())) ++at_;
  }
}

EvalParser::Token EvalParser::ReadToken() {
  char16_t c = Current();
  if (IsLetter(c)) return ReadName();
  if (IsDigit(c) || c == u'.') return ReadNumber();
  if (c == u'"' || c == u'\'') return ReadString(c);
  if (c == u',' || c == u';') return {qxeoEnd, 0, {}};
  return ReadOperator();
}

EvalParser::Token EvalParser::ReadOperator() {
  // The longer spellings must stand first in the table: "<" before "<=" would match and leave the
  // "=" unread.
  for (const Operator& entry : kOperators) {
    if (!text_.substr(at_).starts_with(entry.spelling)) continue;
    at_ += entry.spelling.size();
    return {entry.opCode, entry.level, {}};
  }
  return {};
}

EvalParser::Token EvalParser::Constant(TQXEvalValue value) {
  auto node = std::make_unique<TQXEvalVar>(&engine_, program_);
  node->value_ = std::move(value);
  node->Lock();
  return {qxeoConst, 0, std::move(node)};
}

// Only the first point counts. Whole numbers that an Integer cannot hold become a Float.
EvalParser::Token EvalParser::ReadNumber() {
  std::string digits;
  bool hasPoint = false;
  for (; IsDigit(Current()) || Current() == u'.'; ++at_) {
    if (Current() != u'.' || !hasPoint) digits += static_cast<char>(Current());
    hasPoint |= Current() == u'.';
  }
  if (digits == ".") digits = "0";
  std::optional<double> value = ParseFloat(digits);
  if (!value) Fail(kEvalSyntax, Position());
  // Tested before the cast, which would be undefined for a number too large: 2147483647 stays an
  // Integer, 2147483648 becomes a Float.
  if (hasPoint || *value > std::numeric_limits<int32_t>::max()) return Constant(TQXEvalValue::Float(*value));
  return Constant(TQXEvalValue::Integer(static_cast<int32_t>(*value)));
}

// There is no escape character, but the other quote may stand inside, as in "it's". Without a
// closing quote the string runs to the end of the text.
EvalParser::Token EvalParser::ReadString(char16_t quote) {
  size_t start = at_ + 1;
  size_t end = std::min(text_.find(quote, start), text_.size());
  at_ = std::min(end + 1, text_.size());
  return Constant(
      TQXEvalValue::String(std::u16string(text_.substr(start, std::min(end - start, kLongestText)))));
}

// The order of the tests settles what a name means: macro, database member, call, TRUE or FALSE,
// and last a variable. A "(" behind the name, even after blanks or comments, rules out the macro.
EvalParser::Token EvalParser::ReadName() {
  size_t start = at_;
  while (IsLetter(Current()) || IsDigit(Current()) || Current() == u'.' || Current() == u'_') ++at_;
  std::u16string_view name = text_.substr(start, std::min(at_ - start, kLongestText));
  int32_t end = Position();
  SkipBlanks();
  bool isCalled = Current() == u'(';
  if (!isCalled)
    if (auto macro = ParseMacro(name)) return {qxeoFunct, 0, std::move(macro)};

  TQXDatabaseCommand command = qxdNone;
  std::u16string_view field;
  size_t point = name.find(u'.');
  if (point != name.npos) {
    std::u16string_view alias = name.substr(0, point), member = name.substr(point + 1);
    if (SameText(alias, engine_.FDefaultDBAlias) || engine_.aliases_.IndexOf(alias) >= 0) {
      for (int i = qxdClose; i > qxdNone && command == qxdNone; --i)
        if (SameText(member, QXEvalDBMemberNames[i])) command = static_cast<TQXDatabaseCommand>(i);
      // With the alias "db", "db.Price" is the field Price, while "db.Price(1)" gets no command
      // and is looked up as a function by its full name.
      if (command == qxdNone && !isCalled) {
        command = qxdField;
        field = member;
      }
    }
  }
  // "break" needs no brackets.
  if (isCalled || command != qxdNone || SameText(name, u"break"))
    return {qxeoFunct, 0, ParseCall(name, command, field)};

  for (bool value : {false, true})
    if (SameText(name, value ? u"TRUE" : u"FALSE")) return Constant(TQXEvalValue::Bool(value));
  auto variable = std::make_unique<TQXEvalVar>(&engine_, program_, name);
  variable->position_ = end;
  return {qxeoConst, 0, std::move(variable)};
}

// A name without blanks up to the first ":" or "=", and the text behind the first "=". The first of a name
// counts.
std::unordered_map<std::u16string, std::u16string> EvalParser::ReadMacros(const TStringList& lines) {
  std::unordered_map<std::u16string, std::u16string> macros;
  for (int i = 0; i < lines.Count(); ++i) {
    std::u16string_view line = lines.Line(i);
    // "Net Sum:Float = 5" gives the name "NETSUM" and the text " 5". A line without "=" gives an
    // empty text.
    std::u16string name = UpperAscii(line.substr(0, line.find_first_of(u":=")));
    std::erase_if(name, SeparatesWords);
    size_t equal = std::min(line.find(u'='), line.size() - 1);
    if (!name.empty()) macros.try_emplace(name, line.substr(equal + 1));
  }
  return macros;
}

// A macro stands for the first statement of its text, which is read anew at every use.
std::unique_ptr<TQXEvalType> EvalParser::ParseMacro(std::u16string_view name) {
  if (engine_.macroTexts_.empty()) return nullptr;
  auto macro = engine_.macroTexts_.find(UpperAscii(name));
  if (macro == engine_.macroTexts_.end()) return nullptr;
  // Counts uses over the whole formula. Macros that each use the next one twice double the work at
  // every step while the nesting stays shallow, so the depth limit alone would not hold them.
  if (++macrosUsed_ > kMaxMacros) Fail(kEvalSyntax, Position());

  // Comes before at_ changes, since Position() reads it. Inside a macro Position() gives the
  // stored place, so nested macros keep the one in the formula itself.
  auto outerPosition = std::exchange(macroPosition_, Position());
  std::u16string_view outerText = std::exchange(text_, UpToZero(macro->second));
  size_t outerAt = std::exchange(at_, 0);
  auto statement = ParseStatements({}, false, false);
  text_ = outerText;
  at_ = outerAt;
  macroPosition_ = outerPosition;
  return statement;
}

std::unique_ptr<TQXEvalFunction> EvalParser::ParseCall(std::u16string_view name, TQXDatabaseCommand command,
                                                       std::u16string_view field) {
  std::unique_ptr<TQXEvalFunction> call;
  int32_t position = Position();
  if (Current() == u'(') {
    ++at_;
    position = Position();
    // For "()" the list stops at the bracket without reading it, so it is stepped over below.
    bool isClosed = Current() == u')';
    call = ParseStatements(name, true, TakesStatements(name));
    if (isClosed) ++at_;
  } else {
    call = std::make_unique<TQXEvalFunction>(&engine_, program_, name);
    if (!field.empty()) call->AddParam(Constant(TQXEvalValue::String(std::u16string(field))).node);
  }
  call->position_ = position;
  if (command != qxdNone) {
    call->kind_ = TQXEvalFunction::Kind::Database;
    call->command_ = command;
  } else {
    Identify(*call);
  }
  return call;
}

void EvalParser::Identify(TQXEvalFunction& call) {
  // Functions the engine lists itself hide built-in ones of the same name while OnFunction is set,
  // and their parameters are not counted.
  if (engine_.OnFunction && engine_.functions_.IndexOfName(call.Name()) >= 0) {
    call.kind_ = TQXEvalFunction::Kind::Extern;
    return;
  }
  const TQXFunctionDef* definition = QXEvalFindFunction(call.key_);
  if (!definition) call.Error(kEvalUnknownFunction);
  call.kind_ = TQXEvalFunction::Kind::BuiltIn;
  call.evaluate_ = definition->FktPtr;
  call.options_ = definition->options;
  call.registeredType_ = call.value_.type = MainType(definition->typ);
  // Empty places count too, since ParseStatements adds a node for each.
  if (call.ParamCount() < definition->MinParCount || call.ParamCount() > definition->MaxParCount)
    call.Error(kEvalArgumentCount);
}

}  // namespace vexa
