// A host that converts documents, and what outside readers say of its PDFs.
#pragma once

#include <gtest/gtest.h>

#include <cstring>
#include <string>
#include <vector>

#include "platform/text/code_pages.h"
#include "support/pdf_readers.h"
#include "vexa/convert.h"

namespace vexa::test {

inline std::string Rtf(const std::string& text) {
  return R"({\rtf1\ansi{\fonttbl{\f0 Arial;}}\paperw12000\paperh16000\margl1440\margr1440\margt1440\margb1440\f0\fs24 )" +
         text + "}";
}

// One that uses most of what a document can have.
inline std::string Report() {
  const std::string data = VEXA_TEST_DATA;
  return ReadFile(data.substr(0, data.rfind("/tests/")) + "/examples/report.rtf");
}

// Empty when the conversion fails.
inline std::string TakePdf(intptr_t block) {
  if (!block) return {};
  const auto* bytes = static_cast<const char*>(vexa_MemoryData(block));
  int32_t length;
  std::memcpy(&length, bytes, sizeof length);
  EXPECT_EQ(length + 4, vexa_MemorySize(block));
  std::string pdf(bytes + 4, length);
  vexa_MemoryFree(block);
  return pdf;
}

inline std::string Converted(const std::string& document, const char16_t* options = u"CidFontMode=1") {
  return TakePdf(vexa_CreatePDFFromFile(document.data(), std::ssize(document), options, nullptr, 0));
}

// What a command says of the PDF, which it finds as $F.
inline std::string Ask(const std::string& pdf, const std::string& command) {
  TestFolder folder;
  WriteFile(folder.Path("a.pdf"), pdf);
  return RunCommand("F=" + folder.Path("a.pdf") + "; " + command).output;
}

// A line for each entry, indented by its depth: "caption @page left,top".
inline std::string Outline(const std::string& pdf) {
  return Ask(pdf, R"(qpdf --json --json-key=outlines $F | python3 -c '
import json, sys
def show(entries, depth):
    for e in entries:
        print(" " * depth + "%s @%d %d,%d" % (e["title"], e["destpageposfrom1"], *e["dest"][2:4]))
        show(e["kids"], depth + 1)
show(json.load(sys.stdin)["outlines"], 0)')");
}

// Where a word starts, in points from the top left corner of its sheet.
struct WordPlace {
  double left = -1, top = -1, height = 0;
};
inline WordPlace PlaceOf(const std::string& pdf, const std::string& word) {
  WordPlace place;
  const std::string line = Ask(pdf, "pdftotext -bbox $F - | grep -m1 '>" + word + "<'");
  double right = 0, bottom = 0;
  EXPECT_EQ(std::sscanf(line.c_str(), R"( <word xMin="%lf" yMin="%lf" xMax="%lf" yMax="%lf")", &place.left,
                        &place.top, &right, &bottom),
            4)
      << word;
  place.height = bottom - place.top;
  return place;
}

inline testing::AssertionResult Holds(const std::string& text, std::string_view part) {
  if (text.find(part) != text.npos) return testing::AssertionSuccess() << text;
  return testing::AssertionFailure() << "no \"" << part << "\" in:\n" << text;
}

// The library's log, while it lives.
struct LogLines {
  LogLines() {
    vexa_SetLog([](void* self, const char* line) { static_cast<LogLines*>(self)->last = line; }, this);
  }
  ~LogLines() { vexa_SetLog(nullptr, nullptr); }
  std::string last;
};

}  // namespace vexa::test
