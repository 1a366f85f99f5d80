// A host that answers merges and reports by its functions.
#pragma once

#include <functional>
#include <string>

#include "convert/conversion.h"
#include "vexa/host.h"

namespace vexa::test {

struct MergingHost : testing::Test, EventHandler {
  MergingHost() { Command(VEXA_CMD_SET_EVENTS, static_cast<IQXDLLIntEvents*>(this)); }
  ~MergingHost() override { VEXA_Finalize(environment); }

  intptr_t Command(int id, void* pointer = nullptr) {
    return VEXA_ExecCommandIntPtr(environment, id, 0, pointer, 0);
  }
  void Load(const std::string& text) { ASSERT_EQ(Command(VEXA_CMD_LOAD_MEMORY, Rtf(text).data()), 1); }

  IQXReport& Template(const std::string& text) {
    Load(text);
    auto& report = *reinterpret_cast<IQXReport*>(Command(VEXA_CMD_GET_REPORT));
    int32_t result = -1;
    report.ConvertTokens(nullptr, nullptr, nullptr, nullptr, &result);
    EXPECT_EQ(result, 0);
    return report;
  }

  std::string Pdf(int printCommand) {
    VEXA_BeginDoc(environment, FromUtf8(folder.Path("a.pdf")).data(), VEXA_TO_FILE);
    EXPECT_GT(Command(printCommand), 0);
    VEXA_EndDoc(environment);
    return ReadFile(folder.Path("a.pdf"));
  }
  static std::string Words(const std::string& pdf) {
    return Ask(pdf, "pdftotext -raw $F - | tr -s '\\n\\f ' ' '");
  }

  void OnFieldGetText(int32_t, std::u16string_view name, IQXFieldContents* field) override {
    onField(name, *field);
  }
  void OnReportState(std::u16string_view, int32_t state, IQXReportBand* band, WordBool& flag) override {
    if (state == kBeforeGroupRun) band->Get_Count(&run);
    states += std::to_string(state);
    flag = ToWordBool(flags(state, *band));
  }
  void OnError(int32_t, std::u16string_view) override { ++errors; }
  void OnCreateNewCell(int32_t, int32_t, IQXParInterface* cell, IQXAttrInterface*, int32_t,
                       WordBool&) override {
    if (!cellText.empty()) cell->AppendText(WideText(cellText), 0);
  }
  void OnReadFormulaVar(std::u16string_view name, IQXReportBand*, int32_t runCount, double& value) override {
    if (name == u"bonus") value = 10 * runCount;
  }

  const int32_t environment = VEXA_Initialize();
  TestFolder folder;
  std::function<void(std::u16string_view, IQXFieldContents&)> onField = [](auto, auto&) {};
  std::function<bool(int state, IQXReportBand&)> flags;
  std::string states;
  int32_t run = 0, errors = 0;
  std::u16string cellText;  // of the tables that fields get
};

}  // namespace vexa::test
