// A host with an environment, which notes what it is told.
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "support/pdf_readers.h"
#include "vexa/vexa.h"

namespace vexa::test {

struct Told {
  int32_t kind, number, length;
  std::u16string text;
  bool operator==(const Told&) const = default;
};

// What the callbacks of the running test were told.
inline thread_local std::vector<Told> told;
inline thread_local std::string written;

template <int32_t kind>
void OnText(intptr_t, int32_t number, const void* buffer, int32_t length) {
  told.push_back({kind, number, length, static_cast<const char16_t*>(buffer)});
}
inline void OnWrite(intptr_t, int32_t number, const void* buffer, int32_t length) {
  EXPECT_EQ(number, length);
  written.append(static_cast<const char*>(buffer), static_cast<size_t>(length));
}

class DrawingApi : public testing::Test {
 protected:
  DrawingApi() : pdf(VEXA_Initialize()) {
    told.clear();
    written.clear();
    VEXA_SetCallback(pdf, VEXA_ON_ERROR, OnText<VEXA_ON_ERROR>);
  }
  ~DrawingApi() override { VEXA_Finalize(pdf); }

  // A page of 400 x 300 points in memory.
  void Begin() {
    ASSERT_EQ(VEXA_BeginDoc(pdf, u"memory", VEXA_TO_MEMORY), 1);
    VEXA_StartPageEx(pdf, 400, 300, 0);
  }
  // The document, which readers accept.
  std::string End() {
    VEXA_EndDoc(pdf);
    std::string file = Result();
    EXPECT_EQ(CheckPdf(file), "");
    return file;
  }
  std::string Result() {
    intptr_t size = VEXA_ExecCommand(pdf, VEXA_CMD_RESULT_SIZE, 0, nullptr, 0);
    std::string bytes(size > 0 ? static_cast<size_t>(size) : 0, '\0');
    EXPECT_EQ(VEXA_ExecCommand(pdf, VEXA_CMD_RESULT, size, bytes.data(), 0), size);
    return bytes;
  }
  // With every stream and object as text.
  static std::string Plain(const std::string& file) {
    TestFolder folder;
    WriteFile(folder.Path("a.pdf"), file);
    RunCommand("qpdf --qdf --object-streams=disable " + folder.Path("a.pdf") + " " + folder.Path("b.pdf"));
    return ReadFile(folder.Path("b.pdf"));
  }
  std::vector<int32_t> Errors() const {
    std::vector<int32_t> numbers;
    for (const Told& each : told)
      if (each.kind == VEXA_ON_ERROR) numbers.push_back(each.number);
    return numbers;
  }

  int32_t pdf;
};

}  // namespace vexa::test
