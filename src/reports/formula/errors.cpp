/*
 * Supplies the message texts for the error numbers of formulas and builds the exception that
 * carries them. The exception keeps the position and cuts out the line of the formula around it
 * while the source is at hand, so a handler needs no access to the formula.
 */
#include "reports/formula/errors.h"

#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"

namespace vexa {
namespace {

// From behind the line feed at or before the position to the next line break or tab.
std::u16string LineAt(std::u16string_view source, int32_t position) {
  // A position just behind the last character is accepted, so an error at the end of the formula
  // still gets its line.
  if (position < 0 || source.size() < static_cast<size_t>(position)) return {};
  // With "a:=1\nb+" and position 6 the feed is found at 4, and the line is "b+".
  size_t feed = source.rfind(u'\n', static_cast<size_t>(position));
  std::u16string_view line = source.substr(feed == source.npos ? 0 : feed + 1);
  size_t end = 0;
  while (end < line.size() && line[end] > u'\r') ++end;
  return std::u16string(line.substr(0, end));
}

}  // namespace

std::u16string EvalErrorText(int32_t error) {
  switch (error) {
    case kEvalAssignment: return u"Assignment not possible";
    case kEvalConversion: return u"Conversion not possible";
    case kEvalOperation: return u"Operation not possible with this type";
    case kEvalMissingArguments: return u"Missing arguments";
    case kEvalUnknownFunction: return u"Unknown function %s";
    case kEvalOperatorExpected: return u"Operator expected";
    case kEvalUnknownVariable: return u"Variable \"%s\" not defined";
    case kEvalArgumentCount: return u"Wrong argumentcount for function \"%s\"";
    case kEvalMisplacedSemicolon: return u"Misplaced Semicolon";
    case kEvalSyntax: return u"Syntax Error";
    case kEvalMissingBracket: return u"Missing \")\"";
    case kEvalTooManyBrackets: return u"Too many \")\"";
    case kEvalEndlessLoop: return u"The loop does not end";
    case kEvalOnlyReads: return u"Only formulas of the host and its reports may call %s";
    // kEvalArithmetic ends here as well, because its text comes from the operator that failed.
    default: return {};
  }
}

// The base class gets the bare text in UTF-8, while Msg gets the place added: "Syntax Error" at 6
// becomes "Syntax Error at pos 6".
TQXEvalException::TQXEvalException(const std::u16string& text, int32_t errorID, int32_t position,
                                   std::u16string_view source)
    : Error(ToUtf8(text)),
      PosInSource(position),
      ErrorID(errorID),
      Msg(text + u" at pos " + IntToStr16(position)),
      Line(LineAt(source, position)) {}

}  // namespace vexa
