// Turns the text of a formula into its tree.
//
//   program     statement ; statement ; ...
//   statement   expression , expression , ...     its value is the last one
//   call        name ( expression , ... )         the arguments of if, while, for and break are statements
//
// Comments run from "//" to the end of the line, or stand in braces.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "reports/formula/engine.h"

namespace vexa {

// By TQXDatabaseCommand. Only those up to "Close" are words of the language; the others name fields.
extern const std::u16string_view QXEvalDBMemberNames[22];

class EvalParser {
 public:
  EvalParser(TQXCustomEvalEngine& engine, std::u16string_view text);
  std::unique_ptr<TQXEvalFunction> ParseProgram();
  // By upper-case name.
  static std::unordered_map<std::u16string, std::u16string> ReadMacros(const TStringList& lines);
  static int Height(const TQXEvalType& node) { return node.height_; }

 private:
  struct Token {
    TQXEvalOpCode kind = qxeoNop;
    int level = 0;  // of an operator; a lower one binds tighter
    std::unique_ptr<TQXEvalType> node;
  };
  class Level;

  std::unique_ptr<TQXEvalFunction> ParseStatements(std::u16string_view name, bool inBrackets, bool nested);
  std::unique_ptr<TQXEvalType> ParseExpression(int level);
  std::unique_ptr<TQXEvalType> MakeOperation(std::unique_ptr<TQXEvalType> left, TQXEvalOpCode opCode,
                                             std::unique_ptr<TQXEvalType> right);
  Token ReadToken();
  Token ReadNumber();
  Token ReadString(char16_t quote);
  Token ReadName();
  Token ReadOperator();
  std::unique_ptr<TQXEvalType> ParseMacro(std::u16string_view name);
  std::unique_ptr<TQXEvalFunction> ParseCall(std::u16string_view name, TQXDatabaseCommand command,
                                             std::u16string_view field);
  void Identify(TQXEvalFunction& call);
  Token Constant(TQXEvalValue value);

  bool AtEnd() const { return at_ >= text_.size(); }
  char16_t Current() const { return AtEnd() ? u'\0' : text_[at_]; }
  char16_t Next() const { return at_ + 1 < text_.size() ? text_[at_ + 1] : u'\0'; }
  void SkipBlanks();
  // In the text of the formula; inside a macro it is the place where the macro is used.
  int32_t Position() const { return macroPosition_.value_or(static_cast<int32_t>(at_)); }
  template <class Node>
  Node& Checked(Node& node);
  [[noreturn]] void Fail(int32_t error, int32_t position);

  TQXCustomEvalEngine& engine_;
  std::u16string_view text_;
  size_t at_ = 0;
  std::optional<int32_t> macroPosition_;
  TQXEvalFunction* program_ = nullptr;
  int depth_ = 0;
  int macrosUsed_ = 0;
};

}  // namespace vexa
