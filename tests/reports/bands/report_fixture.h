// A template of lines with tokens, an engine, and a result.
#pragma once

#include <gtest/gtest.h>

#include <map>

#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "reports/bands/super_merge.h"
#include "reports/bands/tokens.h"
#include "reports/formula/engine.h"
#include "support/documents.h"
#include "wordproc/core/document/check.h"

namespace vexa {

// A group runs as often as `runs` says for its name, else once. A field gives `values`, else its name and the
// numbers of the open runs: "x2.1".
struct TestReport {
  TQXRTFDataCollection source, result;
  TQXCustomEvalEngine evaluator;
  TQXSuperMerge engine;
  std::map<std::u16string, int> runs;
  std::map<std::u16string, std::u16string, std::less<>> values;
  TokenErrors errors;

  // "|" parts the paragraphs; a text that starts with a backslash is RTF.
  explicit TestReport(std::string_view text) {
    source.MakeRTFProps();
    result.MakeRTFProps();
    std::string rtf = R"({\rtf1 )";
    for (const char c : text) rtf += c == '|' ? "\\par " : std::string(1, c);
    source.SetANSIString(rtf + "}", u"RTF");
    errors = ConvertTokens(source, {kConvertFields, kConvertBands, kConvertGroups});
    engine.SetSourceDest(&source, &result);
    engine.SetEvalEngine(&evaluator);
    engine.options.Add(qxDeleteFieldsInDestination);
    engine.BeforeProcessGroup = [this](TQXBand& band, GroupRun& run) {
      if (!runs.contains(band.name)) return;
      run.processGroup = run.count <= runs[band.name];
      run.isLastRun = run.count >= runs[band.name];
    };
    engine.OnMailMergeGetText = [this](std::u16string_view name, TQXMMInsertTextContents& contents) {
      std::u16string numbers;
      for (auto* level = engine.Stack(); level && level->CurrentGroup(); level = level->Previous())
        numbers.insert(0, IntToStr16(level->Count()) + (numbers.empty() ? u"" : u"."));
      const auto value = values.find(name);
      contents.SetWideStringValue(value != values.end() ? value->second : std::u16string(name) + numbers);
    };
  }

  TQXBand& Group(std::u16string_view path) { return *GetBandObj(engine.FindGroupFromPath(path)); }

  TQXBandVar& AddVariable(std::u16string_view path, std::u16string_view name,
                          std::u16string_view loopFormula) {
    TQXBandVar& variable = Group(path).VarAdd();
    variable.name = name;
    variable.loopFormula = loopFormula;
    return variable;
  }

  // A page break shows as "^".
  std::string Run(bool finishes = true) {
    EXPECT_EQ(engine.Execute(true), finishes);
    EXPECT_EQ(CheckDocument(result), "");
    for (TParagraph* par = result.FirstBodyPar(); par; par = par->Next())
      if (par->Has(paprNewPage) && !par->Has(paprIsTable)) par->Insert(0, u"^", 0);
    return PrintBody(result);
  }
};

// Groups, bands and their names: "G:A[H:HEADER|text]".
inline std::string Outline(TParagraph* par) {
  std::string text;
  for (; par; par = par->NextPar()) {
    const int kind = par->ParagraphType() - qxIsReportGroup;
    text +=
        kind >= 0 && kind < 4 ? "GHDF"[kind] + (":" + ToUtf8(GetBandObj(par)->name)) : ToUtf8(par->Text());
    if (par->HasChildren()) text += "[" + Outline(par->ChildPar()) + "]";
    if (par->NextPar()) text += "|";
  }
  return text;
}

inline std::string RtfRow(std::string_view first, std::string_view second) {
  return R"(\trowd\cellx2000\cellx4000\pard\intbl )" + std::string(first) + R"(\cell )" +
         std::string(second) + R"(\cell\row\pard )";
}

}  // namespace vexa
