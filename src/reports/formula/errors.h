// The errors of formulas, with their place in the text.
#pragma once

#include <cstdint>
#include <string>

#include "platform/runtime/error.h"

namespace vexa {

enum TQXEvalError : int32_t {
  kEvalArithmetic = 0,  // carries the text of what went wrong in an operator
  kEvalAssignment = 1,
  kEvalConversion = 2,
  kEvalOperation = 3,
  kEvalMissingArguments = 4,
  kEvalUnknownFunction = 5,
  kEvalOperatorExpected = 8,
  kEvalUnknownVariable = 9,
  kEvalArgumentCount = 10,
  kEvalMisplacedSemicolon = 13,
  kEvalSyntax = 14,
  kEvalMissingBracket = 15,
  kEvalTooManyBrackets = 16,
  kEvalEndlessLoop = 17,
  kEvalOnlyReads = 18,
};

// Empty for other numbers. "%s" stands for the name of the function or variable.
std::u16string EvalErrorText(int32_t error);

class TQXEvalException : public Error {
 public:
  TQXEvalException(const std::u16string& text, int32_t errorID, int32_t position, std::u16string_view source);

  int32_t PosInSource;  // in characters from 0
  int32_t ErrorID;
  std::u16string Msg;   // the text, " at pos " and the position
  std::u16string Line;  // the line of the formula that holds the position
};

// A formula that doubles a text must not use up the memory.
constexpr size_t kLongestEvalText = 1 << 20;
constexpr char kTextTooLong[] = "The text is too long";

}  // namespace vexa
