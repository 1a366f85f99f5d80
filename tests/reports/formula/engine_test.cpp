// The engine between the host and its formulas: variables, events, and what must not bring it down.
#include "reports/formula/engine.h"

#include <gtest/gtest.h>

#include "platform/text/code_pages.h"
#include "wordproc/core/basics/options.h"  // reports include both: their names must not clash

namespace vexa {
namespace {

std::u16string Repeat(std::u16string_view text, size_t count) {
  std::u16string all;
  for (size_t i = 0; i < count; ++i) all += text;
  return all;
}

int ErrorOf(TQXCustomEvalEngine& engine, std::u16string_view formula) {
  try {
    engine.EvaluateAsString(formula);
  } catch (const TQXEvalException& error) {
    return error.ErrorID;
  }
  return -1;
}

TEST(EvalEngine, AnswersOfPrograms) {
  TQXCustomEvalEngine engine;
  EXPECT_EQ(engine.EvaluateAsFloat(u""), 0);
  EXPECT_EQ(engine.EvaluateAsString(u""), u"");
  EXPECT_TRUE(engine.EvaluateAsBool(u"", true));
  EXPECT_EQ(engine.Execute(u"").LastType(), qxevUndef);
  EXPECT_EQ(engine.EvaluateAsString(u" // nothing"), u"");
  EXPECT_EQ(engine.EvaluateAsFloat(u"'text'; 2; 3; // the last one counts"), 3);
  EXPECT_EQ(engine.EvaluateAsFloat(u"a := 5; result := a * 2; 7"), 10);
  EXPECT_EQ(engine.Execute(u"1 + 1").LastType(), qxevString);
  EXPECT_EQ(engine.Execute(u"1 + 1").StringValue(), u"2");
}

TEST(EvalEngine, ATextCannotDoubleForever) {
  TQXCustomEvalEngine engine;
  std::u16string doubling = u"s := 'aa';";
  for (int i = 0; i < 40; ++i) doubling += u"s := s + s;";
  EXPECT_EQ(ErrorOf(engine, doubling), kEvalArithmetic);
}

TEST(EvalEngine, GlobalVariables) {
  TQXCustomEvalEngine engine;
  std::string errors, writes;
  engine.OnError = [&](auto&, int32_t position, int32_t id, const std::u16string&,
                       const std::u16string& line) {
    errors += std::to_string(id) + "@" + std::to_string(position) + " " + ToUtf8(line) + ";";
  };
  engine.OnWriteVariable = [&](auto&, TQXEvalType& variable) {
    writes += ToUtf8(variable.Name()) + "=" + ToUtf8(variable.StringValue()) + ";";
  };
  engine.Variables().SetText(u"// all of them\nx:=0\ny=5\n1 +* )\nz=1+2\nzip='01234'\n");
  EXPECT_EQ(errors, "16@5 1 +* );9@1 z=1+2;");
  EXPECT_EQ(engine.EvaluateAsFloat(u"x := x + 1"), 1);
  EXPECT_EQ(engine.EvaluateAsFloat(u"x := x + 1"), 2);
  EXPECT_EQ(engine.EvaluateAsFloat(u"Y"), 5);
  EXPECT_EQ(ErrorOf(engine, u"z"), 9);
  // A text with the look of a number stays one among texts.
  EXPECT_EQ(engine.EvaluateAsString(u"zip + ' Town'"), u"01234 Town");
  EXPECT_EQ(engine.EvaluateAsString(u"zip = '01234'"), u"TRUE");
  EXPECT_EQ(writes, "x=1;x=2;");
  engine.Variables().Add(u"result:=0");
  EXPECT_EQ(engine.EvaluateAsFloat(u"x + 1"), 0);
}

TEST(EvalEngine, AsksTheHost) {
  TQXCustomEvalEngine engine;
  engine.Functions().Add(u"price=of an article");
  engine.DBAliases().Add(u"CUST");
  int questions = 0;
  std::string commands;
  EXPECT_EQ(engine.EvaluateAsString(u"cust.EOF"), u"FALSE");
  EXPECT_EQ(ErrorOf(engine, u"price(1)"), 5);
  engine.OnReadVariable = [&](auto&, TQXEvalType& variable) {
    if (variable.Name() == u"net") variable.SetFloatValue(2.5);
    if (variable.Name() == u"count") variable.SetStringValue(u"4");
  };
  engine.OnFunction = [](auto&, TQXEvalFunction& call) {
    call.SetFloatValue(call.GetParams(1).FloatValue() + 0.5);
  };
  engine.OnDBCommand = [&](auto&, const std::u16string& alias, TQXDatabaseCommand command,
                           TQXEvalFunction& call) {
    commands += ToUtf8(alias) + std::to_string(command) + ";";
    if (command == qxdField) call.SetStringValue(call.GetParams(1).StringValue() + u"!");
    if (command == qxdBOF) call.SetBoolValue(true);
  };
  engine.OnInputQuery = [&](auto&, const std::u16string& caption, const std::u16string& prompt,
                            std::u16string& text) {
    ++questions;
    text = caption + prompt + text;
    return prompt != u"cancel";
  };
  struct {
    const char16_t* formula;
    const char16_t* text;
  } cases[] = {{u"net + 1", u"3.5"},
               {u"net + count", u"6.5"},
               {u"count + 1", u"5"},
               {u"price(1) + 1", u"2.5"},
               {u"cust.Name + 1", u"Name!1"},
               {u"cust.Field('Town')", u"Town!"},
               {u"Cust.bof & true", u"TRUE"},
               {u"input('Name?') + '!'", u"Name?!"},
               {u"input('cancel', 'c', 'no')", u"no"},
               {u"RememberBox('k', 'p', 'd')", u"pd"},
               {u"RememberBox('K', 'p', 'c', 'other')", u"pd"}};
  for (auto& c : cases) EXPECT_EQ(engine.EvaluateAsString(c.formula), c.text) << ToUtf8(c.formula);
  EXPECT_EQ(questions, 3);
  EXPECT_EQ(commands, "CUST5;CUST5;CUST2;");
  EXPECT_EQ(ErrorOf(engine, u"RememberBox('', 'p', 'd')"), 14);
  engine.Init();
  engine.EvaluateAsString(u"RememberBox('k', 'p', 'd')");
  EXPECT_EQ(questions, 4);
}

TEST(EvalEngine, ErrorsTellTextPlaceAndLine) {
  TQXCustomEvalEngine engine;
  engine.OnGetErrorMessage = [](auto&, int32_t id, std::u16string& text) {
    if (id == 5) text = u"%s fehlt";
  };
  try {
    engine.EvaluateAsFloat(u"1;\r\n  nofun(1)\r\n; 2");
    FAIL();
  } catch (const TQXEvalException& error) {
    EXPECT_STREQ(error.what(), "nofun fehlt");
    EXPECT_EQ(error.Msg, u"nofun fehlt at pos 12");
    EXPECT_EQ(error.Line, u"  nofun(1)");
  }
  EXPECT_EQ(engine.Execute(u"2").StringValue(), u"2");
}

TEST(EvalEngine, LoopsEndWhenTheHostAborts) {
  TQXCustomEvalEngine engine;
  int passes = 0;
  auto yield = [&](TQXCustomEvalEngine& self) {
    // A formula in between does not swallow the abort.
    if (++passes == 3) self.Abort();
    EXPECT_EQ(self.EvaluateAsFloat(u"1 + 1"), 2);
  };
  engine.OnProcessMessages = yield;
  engine.EvaluateAsString(u"while(true; while(true; 1))");
  EXPECT_EQ(passes, 3);
  engine.OnProcessMessages = nullptr;
  engine.InternOnYield = yield;
  passes = 0;
  engine.EvaluateAsString(u"for(1; true; 2)");
  EXPECT_EQ(passes, 3);
}

TEST(EvalEngine, NoLoopRunsForEver) {
  TQXCustomEvalEngine engine;
  for (const char16_t* formula : {u"while(1; 1)", u"for(1; 1; for(i := 0; i < 9; i := i + 1))"})
    EXPECT_EQ(ErrorOf(engine, formula), 17) << ToUtf8(formula);
  EXPECT_EQ(engine.EvaluateAsFloat(u"for(i := 0; i < 10000; i := i + 1); i"), 10000);
}

TEST(EvalEngine, FormulasThatOnlyReadStoreNothing) {
  TQXCustomEvalEngine engine;
  engine.EvaluateAsString(u"NewGlobals('kept'); kept := 5");
  engine.OnReadVariable = [](auto&, auto& variable) { variable.Answer(7); };
  {
    const EvalRights rights(engine, true);
    EXPECT_EQ(engine.EvaluateAsString(u"own := '4'; own + 1"), u"5");
    EXPECT_EQ(engine.EvaluateAsString(u"kept := 6; if(kept > 5; 'yes'; 'no')"), u"yes");
    EXPECT_EQ(ErrorOf(engine, u"kept"), 9);
    for (const char16_t* formula : {u"NewGlobals('x')", u"for(i := 0; i < 3; i := i + 1)", u"while(0; 1)",
                                    u"RememberBox('a', 'b', 'c')", u"LoadObjFromFile('/a')"})
      EXPECT_EQ(ErrorOf(engine, formula), 18) << ToUtf8(formula);
  }
  engine.OnReadVariable = {};
  EXPECT_EQ(engine.EvaluateAsString(u"kept"), u"5");
  EXPECT_EQ(engine.EvaluateAsFloat(u"Brutto(100)"), 116);
}

TEST(EvalEngine, TextsOfAFormulaShareTheMemory) {
  TQXCustomEvalEngine engine;
  std::u16string formula;
  for (int i = 0; i < 200; ++i) formula += u"fillstr('x', 1000000),";
  EXPECT_THROW(engine.EvaluateAsString(formula), Error);
  EXPECT_EQ(engine.EvaluateAsString(formula.substr(0, 22 * 20)).size(), 1'000'000u);

  formula = u"s := fillstr('x', 1000000);";
  for (int i = 0; i < 200; ++i) formula += u"copy(s, 1, 1);";
  EXPECT_THROW(engine.EvaluateAsString(formula), Error);
  EXPECT_EQ(engine.EvaluateAsString(formula.substr(0, 27 + 14 * 20)), u"x");
}

TEST(EvalEngine, FormulasRunInsideFormulas) {
  TQXCustomEvalEngine engine;
  TComponent outer, inner;
  engine.OnReadVariable = [&](TQXCustomEvalEngine& self, TQXEvalType& variable) {
    if (variable.Name() == u"field") {
      EvalDestination destination(self, &inner, nullptr);
      variable.SetStringValue(self.Execute(u"b := 20; b * 2").StringValue());
    } else if (variable.Name() == u"rude") {
      // Takes away the formula that runs, and the globals with it.
      self.SetSource(u"7");
      self.Variables().Add(u"more:=1");
      variable.SetIntValue(1);
    } else if (variable.Name() == u"self") {
      variable.SetFloatValue(self.EvaluateAsFloat(u"self + 1"));
    }
  };
  EvalDestination destination(engine, &outer, nullptr);
  engine.FResultObject = std::make_unique<TObject>();
  TObject* result = engine.FResultObject.get();
  engine.Variables().Add(u"g:=3");
  EXPECT_EQ(engine.EvaluateAsFloat(u"b := 1; x := field + 2; x + b"), 43);
  EXPECT_EQ(engine.Source(), u"b := 1; x := field + 2; x + b");
  EXPECT_EQ(engine.FDestination, &outer);
  EXPECT_EQ(engine.FResultObject.get(), result);
  EXPECT_EQ(engine.EvaluateAsFloat(u"g + rude + g"), 7);
  EXPECT_EQ(ErrorOf(engine, u"self"), 14);

  engine.SetSource(u"1 + 1");
  engine.Push();
  engine.SetSource(u"3");
  engine.Pop();
  EXPECT_EQ(engine.Source(), u"1 + 1");
  EXPECT_THROW(engine.Pop(), Error);
}

TEST(EvalEngine, NoFormulaOverflowsTheStack) {
  TQXCustomEvalEngine engine;
  std::u16string macros = u"me = 1 + me\na = b\nb = (a)\nd0 = 1\n";
  for (int i = 1; i < 60; ++i) {
    std::u16string below = u"d" + FromUtf8(std::to_string(i - 1));
    macros += u"d" + FromUtf8(std::to_string(i)) + u" = " + below + u" + " + below + u"\n";
  }
  engine.Macros().SetText(macros);
  const size_t kMany = 200000;
  for (const std::u16string& formula :
       {Repeat(u"(", kMany), Repeat(u"abs(", kMany), Repeat(u"if(1;", kMany), Repeat(u"a:=", kMany),
        Repeat(u"1+", kMany) + u"1", Repeat(u"1*(2+", kMany), std::u16string(u"me"), std::u16string(u"a"),
        std::u16string(u"d59")})
    EXPECT_EQ(ErrorOf(engine, formula), 14) << ToUtf8(formula.substr(0, 10));
  // What people and programs write is far from the limit.
  EXPECT_EQ(engine.EvaluateAsFloat(Repeat(u"(", 400) + u"7" + Repeat(u")", 400)), 7);
  EXPECT_EQ(engine.EvaluateAsFloat(Repeat(u"1+", 900) + u"1"), 901);
  EXPECT_EQ(engine.EvaluateAsString(Repeat(u"''+", 900) + u"'x'"), u"x");
  EXPECT_EQ(engine.EvaluateAsFloat(Repeat(u"x:=1;", kMany) + u"x"), 1);
}

}  // namespace
}  // namespace vexa
