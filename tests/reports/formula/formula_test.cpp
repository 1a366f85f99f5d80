// Formulas with their values or errors: operators, types, statements, built-in functions.
#include <gtest/gtest.h>

#include "platform/text/code_pages.h"
#include "platform/text/locale.h"
#include "reports/formula/engine.h"
#include "reports/formula/function_table.h"

namespace vexa {
namespace {

struct Case {
  const char* formula;
  const char* result;  // type and value of the last statement, or "error NUMBER at POSITION"
};

// The parsed program is a function whose parameters are the statements, numbered from 1. Parsing
// and evaluation share one try block, so an error of either stage comes back as text. A failed
// conversion to a number carries no position and gets its own wording.
std::string Result(TQXCustomEvalEngine& engine, const char* formula) {
  // Indexed by the value's type, so the names must stay in the order of the engine's type numbers.
  constexpr const char* kTypes[] = {"Undef", "Float", "String", "Integer", "Bool", "Date"};
  try {
    auto program = engine.Parse(FromUtf8(formula));
    auto& statements = Cast<TQXEvalFunction>(program.get());
    TQXEvalValue value;
    for (int i = 1; i <= statements.ParamCount(); ++i) value = statements.GetParams(i).Value();
    return std::string(kTypes[value.type]) + " " + ToUtf8(StringOrEmpty(value));
  } catch (const TQXEvalException& error) {
    return "error " + std::to_string(error.ErrorID) + " at " + std::to_string(error.PosInSource);
  } catch (const ConvertError&) {
    return "no number";
  }
}

// The cases run in order on one engine. Variables assigned by one formula are gone in the next: y
// gets 2 in one case, and a later x := y still expects error 9.
void Check(TQXCustomEvalEngine& engine, std::initializer_list<Case> cases) {
  for (const Case& c : cases) EXPECT_EQ(Result(engine, c.formula), c.result) << c.formula;
}

// The type follows the operator as well as the operands: integers stay Integer under + and -
// unless the sum passes 32 bits, but * and / give Float. % rounds first, so 7.6 % 2 is 8 % 2,
// which is 0. A text literal compares as text, so '10' > 9 is false, while copy('123', 1, 2) > 9
// compares 12 with 9.
TEST(Formula, OperatorsAndTypes) {
  TQXCustomEvalEngine engine;
  // & and | skip the right side once the left decides, so false & 1 / 0 > 1 raises no error. With
  // numbers they work on bits: 6 & 3 | 8 is 2 | 8, which is 10. The smallest 32-bit integer % -1
  // has a case because plain C++ overflows there.
  Check(engine, {
                    {"1 + 2 * 3", "Float 7"},
                    {"(1 + 2) * 3", "Float 9"},
                    {"10 - 4 - 3", "Integer 3"},
                    {"7 / 2", "Float 3.5"},
                    {"7 % 2", "Integer 1"},
                    {"7.6 % 2", "Integer 0"},
                    {"-7 % 4", "Integer -3"},
                    {"1 + 0.5", "Float 1.5"},
                    {"2147483647 + 1", "Float 2147483648"},
                    {"3000000000", "Float 3000000000"},
                    {"12.0 + 0", "Float 12"},
                    {"1.2.3 + 0", "Float 1.23"},
                    {"2 - -3", "Integer 5"},
                    {"-(1 + 2) * 2", "Float -6"},
                    {"-abs(-2) + 5", "Float 3"},
                    {"- - 1", "error 9 at 5"},
                    {"1 +", "error 9 at 3"},
                    {"1 / 0", "error 0 at 5"},
                    {"0 / 0", "error 0 at 5"},
                    {"5 % 0", "error 0 at 5"},
                    {"(0 - 2147483647 - 1) % -1", "Integer 0"},
                    {"'abc' + 1", "String abc1"},
                    {"'1' + '2' + '3' + 4", "String 1234"},
                    {"'abbb' - 'b'", "String a"},
                    {"'abA' - 'a'", "String abA"},
                    {"'ab' * 2", "no number"},
                    {"'a' & 'b'", "error 3 at 9"},
                    {"'abc' = 'ABC'", "Bool TRUE"},
                    {"'10' > 9", "Bool FALSE"},
                    {"copy('123', 1, 2) > 9", "Bool TRUE"},
                    {"copy('12.5', 1, 4) * 2", "Float 25"},
                    {"copy('007', 1, 3) + 'x'", "String 007x"},
                    {"copy('007', 1, 3) = '007'", "Bool TRUE"},
                    {"1 = 1.0", "Bool TRUE"},
                    {"1 <> 2", "Bool TRUE"},
                    {"1 != 1", "Bool FALSE"},
                    {"2 >= 2 & 2 <= 1", "Bool FALSE"},
                    {"1 < 2 & 2 < 3 | 1 > 2", "Bool TRUE"},
                    {"true + false", "Bool TRUE"},
                    {"true & 5", "Integer 1"},
                    {"6 & 3 | 8", "Integer 10"},
                    {"-true", "Bool FALSE"},
                    {"false & 1 / 0 > 1", "Bool FALSE"},
                    {"true | 1 / 0 > 1", "Bool TRUE"},
                });
}

TEST(Formula, StatementsAndAssignments) {
  TQXCustomEvalEngine engine;
  // A macro stands for the value of its text, not for the text itself: m * 2 is 3 * 2 = 6, where
  // pasting 1+2 would give 1 + 2 * 2 = 5. The second line also has a macro refer to another, and a
  // gap inside the := sign.
  engine.Macros().SetText(u"m=1+2\nn : = m * 2\n");
  // Separators matter: if parts its arguments with semicolons and copy with commas, and the wrong
  // one is error 10 or 14. Numeric text in a variable counts as a number for x + 1, yet -x puts a
  // minus sign before the text. A doubled quote is no escape, hence error 8.
  Check(engine, {
                    {"a := b := 2; a + b", "Integer 4"},
                    {"x := 5; x := 'a'; x", "String a"},
                    {"x := 2.5; x += 1; x", "Float 3.5"},
                    {"x := 5, y := 2; x -= y", "Integer 3"},
                    {"x := 'abab'; x -= 'ab'", "String "},
                    {"x := 'abcab'; x -= 'ab'", "String cab"},
                    {"x := 'ab'; x += 1; x", "String ab1"},
                    {"x := '5'; -x", "String -5"},
                    {"x := '5'; x + 1", "Integer 6"},
                    {"x := if(1 = 1; 2 > 1; 0); if(x; 'yes')", "String yes"},
                    {"5 := 1", "error 1 at 0"},
                    {"x := y", "error 9 at 6"},
                    {"y", "error 9 at 1"},
                    {"1 {one} + // two\n 2", "Integer 3"},
                    {"\"it's\"", "String it's"},
                    {"m * 2", "Float 6"},
                    {"n", "Float 6"},
                    {"True", "Bool TRUE"},
                    {"1 2", "error 8 at 3"},
                    {"2 (3)", "error 8 at 5"},
                    {"(1) 2", "error 8 at 5"},
                    {"'It''s'", "error 8 at 7"},
                    {"nofun(1)", "error 5 at 6"},
                    {"m(1)", "error 5 at 2"},
                    {"if(1 > 0, 'a', 'b')", "error 10 at 3"},
                    {"copy('abc'; 2; 1)", "error 14 at 10"},
                    {"1 ? 2", "error 14 at 1"},
                    {"(1 + 2", "error 15 at 5"},
                    {"sin( ", "error 15 at 4"},
                    {"1 + 2)", "error 16 at 5"},
                    {"showmessage( )", "error 16 at 13"},
                });
}

TEST(Formula, BuiltInFunctions) {
  TQXCustomEvalEngine engine;
  // RoundDigits takes an exact half to the even digit: 0.125 becomes 0.12. But 2.345 becomes 2.35,
  // because its nearest double lies slightly above the half. In a for loop, break does not skip
  // the rest of its comma list: after break(i = 3) the step i := i + 1 still runs, leaving 4. The
  // last case rules out whole-number division: 0.5 + 1 + 1.5 is 3, not 0 + 1 + 1.
  Check(engine, {
                    {"if(2 > 1; 'big'; 'small')", "String big"},
                    {"if(2 > 1; ; 'small')", "String "},
                    {"if(1 > 2; 'a')", "String "},
                    {"if('abc'; 1; 2)", "error 2 at 0"},
                    {"toggle(3, 'odd', 'even')", "String odd"},
                    {"toggle(2, 'odd')", "String "},
                    {"cond(3)", "Bool TRUE"},
                    {"copy('abcdef', 0, 2)", "String ab"},
                    {"copy('abc', 5, 1)", "String "},
                    {"copy('abc', 2, -1)", "String "},
                    {"fillstr('ab', 5, 'xy')", "String abxyx"},
                    {"fillstr('ab', 4) + '|'", "String ab  |"},
                    {"fillstr('abcdef', 3)", "String abc"},
                    {"fillstr('ab', 0)", "String "},
                    {"char('a', 66)", "String aB"},
                    {"IntToStr(2.5)", "String 2"},
                    {"IntToStr(3000000000)", "String 3000000000"},
                    {"FloatToStr(1/3)", "String 0.333333333333333"},
                    {"FloatToStr(100000000000000000000 / 8)", "String 1.25E19"},
                    {"FloatToStr(0.00001234)", "String 0.00001234"},
                    {"FloatToCurr(1234567.891)", "String $1,234,567.89"},
                    {"FloatToCurr(-12.5, 15, 3)", "String -$12.500"},
                    {"RoundDigits(0.125, 2)", "Float 0.12"},
                    {"RoundDigits(2.345, 2)", "Float 2.35"},
                    {"RoundDigits(2.25, 1)", "Float 2.2"},
                    {"RoundDigits(2.25, 0)", "Float 2"},
                    {"sin(0) + cos(0)", "Float 1"},
                    {"min(2, 3) + max(2, 3) + abs(-4) + sqr(3)", "Float 18"},
                    {"Euro(195.583)", "Float 100"},
                    {"UnEuro(100)", "Float 195.58"},
                    {"Brutto(100) + Netto(116) + Brut(1) + Net(1.16)", "Float 218.16"},
                    {"SetVATRate(19); Brutto(100)", "Float 119"},
                    {"SetVATRate(16); Brutto(100)", "Float 116"},
                    {"SetEuroRate(0); Euro(1) + 1", "error 0 at 27"},
                    {"SetEuroRate(1.95583); Euro(1.95583)", "Float 1"},
                    {"NewGlobals('g', '', 'h')", "String g,h"},
                    {"g", "error 9 at 0"},
                    {"i := 0; while(i < 3; i := i + 1); i", "Integer 3"},
                    {"while(true; break)", "String "},
                    {"for(i := 0; i < 5; i := i + 1, if(i = 3; break)); i", "Integer 3"},
                    {"for(i := 0; i < 9; break(i = 3), i := i + 1); i", "Integer 4"},
                    {"s := ''; for(i := 0; i < 12; s := s + i, i := i + 1); s", "String 01234567891011"},
                    {"t := 0; for(i := 1; i < 4; t += i / 2 * 1, i += 1); t", "Float 3"},
                });
}

void Two(TQXEvalFunction& call, TQXEvalVarType) {
  call.SetIntValue(2);
}

// The names differ only in case, so the second registration must serve both calls: 2 + 2 is 4. If
// the first still answered the call without arguments, the sum would be 1 + 2 = 3.
TEST(Formula, RegisteredFunctionsReplaceThoseOfTheSameName) {
  QXEvalRegisterFunction(u"Twice", 0, 0, [](TQXEvalFunction& call, TQXEvalVarType) { call.SetIntValue(1); },
                         {});
  QXEvalRegisterFunction(u"TWICE", 0, 1, Two, {qxevInteger});
  TQXCustomEvalEngine engine;
  EXPECT_EQ(Result(engine, "twice() + twice(1)"), "Integer 4");
  EXPECT_TRUE(engine.IsReservedWord(u"twice"));
  EXPECT_TRUE(engine.IsReservedWord(u"cust.eof"));
  EXPECT_FALSE(engine.IsReservedWord(u"cust.RecordCount"));
}

TEST(Formula, NumbersAndDatesFollowTheHost) {
  FormatSettings german;
  german.decimalSeparator = u',';
  german.thousandSeparator = u'.';
  german.currency = u"EUR";
  german.currencyFormat = 3;
  german.dateSeparator = u'.';
  german.shortDate = u"dd/mm/yyyy";
  SetHostFormat(german);
  TQXCustomEvalEngine engine;
  // 45000.75 is 18:00 on 15 March 2023, in days counted from 30 December 1899. As text it shows
  // the day alone, and due + 14 is expected without the fraction, as 45014.
  engine.OnReadVariable = [](TQXCustomEvalEngine&, TQXEvalType& variable) {
    if (variable.Name() == u"due") variable.SetDateValue(45000.75);
  };
  // Number literals in a formula keep the point, whatever the host uses. Numbers turned into text
  // or read from it follow the host's comma.
  Check(engine, {{"2.5 + ''", "String 2,5"},
                 {"copy('2,5', 1, 3) * 2", "Float 5"},
                 {"FloatToCurr(1234.5)", "String 1.234,50 EUR"},
                 {"due + ''", "String 15.03.2023"},
                 {"due + 14", "Integer 45014"},
                 {"due - due", "Float 0"}});
  // The host's format is not held by the engine, so it would outlast this test and change the
  // numbers that later tests print.
  SetHostFormat(FixedFormat());
}

}  // namespace
}  // namespace vexa
