// The exported functions as a host uses them.
#include <gtest/gtest.h>

#include <string>
#include <thread>
#include <vector>

#include "support/pdf_readers.h"
#include "vexa/vexa.h"

namespace {

using vexa::test::CheckPdf;
using vexa::test::PdfText;
using vexa::test::ReadFile;
using vexa::test::RenderedPage;
using vexa::test::RenderPdf;
using vexa::test::TestFolder;

struct Told {
  int32_t kind, number, length;
  std::u16string text;
  bool operator==(const Told&) const = default;
};

// What the callbacks of the running test were told.
thread_local std::vector<Told> told;
thread_local std::string written;

void OnError(intptr_t, int32_t number, const void* buffer, int32_t length) {
  told.push_back({VEXA_ON_ERROR, number, length, static_cast<const char16_t*>(buffer)});
}
void OnMessage(intptr_t, int32_t number, const void* buffer, int32_t length) {
  told.push_back({VEXA_ON_MESSAGE, number, length, static_cast<const char16_t*>(buffer)});
}
void OnOpen(intptr_t, int32_t number, const void* buffer, int32_t length) {
  told.push_back({VEXA_ON_STREAM_OPEN, number, length, static_cast<const char16_t*>(buffer)});
}
void OnClose(intptr_t, int32_t number, const void* buffer, int32_t length) {
  told.push_back({VEXA_ON_STREAM_CLOSE, number, length, static_cast<const char16_t*>(buffer)});
}
void OnWrite(intptr_t, int32_t number, const void* buffer, int32_t length) {
  EXPECT_EQ(number, length);
  written.append(static_cast<const char*>(buffer), static_cast<size_t>(length));
}

class DrawingApi : public testing::Test {
 protected:
  DrawingApi() : pdf(VEXA_Initialize()) {
    told.clear();
    written.clear();
    VEXA_SetCallback(pdf, VEXA_ON_ERROR, OnError);
  }
  ~DrawingApi() override { VEXA_Finalize(pdf); }

  std::string Result() {
    intptr_t size = VEXA_ExecCommand(pdf, VEXA_CMD_RESULT_SIZE, 0, nullptr, 0);
    std::string bytes(size > 0 ? static_cast<size_t>(size) : 0, '\0');
    EXPECT_EQ(VEXA_ExecCommand(pdf, VEXA_CMD_RESULT, size, bytes.data(), 0), size);
    return bytes;
  }
  std::vector<int32_t> Errors() const {
    std::vector<int32_t> numbers;
    for (const Told& each : told)
      if (each.kind == VEXA_ON_ERROR) numbers.push_back(each.number);
    return numbers;
  }

  int32_t pdf;
};

TEST_F(DrawingApi, APageHoldsWhatWasDrawn) {
  ASSERT_EQ(VEXA_BeginDoc(pdf, u"MEMORY", VEXA_TO_FILE), 1);
  VEXA_StartPageEx(pdf, 400, 300, 0);
  VEXA_SetTextDefaultAttr(pdf, u"Arial", 12);
  EXPECT_NE(VEXA_TextOut(pdf, 50, 50, u"Gr\u00FC\u00DFe 100 \u20AC"), 0);
  VEXA_SetBrushAttr(pdf, VEXA_BRUSH_SOLID, 0x0000FF);
  VEXA_SetPenAttr(pdf, VEXA_PEN_CLEAR, 0, 0);
  VEXA_Rectangle(pdf, 200, 100, 100, 50);
  VEXA_EndDoc(pdf);  // ends the page as well

  std::string file = Result();
  EXPECT_EQ(CheckPdf(file), "");
  EXPECT_NE(PdfText(file).find("Gr\u00FC\u00DFe 100 \u20AC"), std::string::npos);
  RenderedPage page = RenderPdf(file);
  EXPECT_EQ(page.width, 400);
  EXPECT_EQ(page.At(250, 125), 0xFF0000U);
  EXPECT_EQ(page.At(190, 125), 0xFFFFFFU);
  EXPECT_GT(page.Ink(50, 50, 120, 64), 0.1);
  EXPECT_TRUE(Errors().empty());
}

TEST_F(DrawingApi, TheHostIsToldInOrder) {
  VEXA_SetCallback(pdf, VEXA_ON_MESSAGE, OnMessage);
  VEXA_SetCallback(pdf, VEXA_ON_STREAM_OPEN, OnOpen);
  VEXA_SetCallback(pdf, VEXA_ON_STREAM_CLOSE, OnClose);
  EXPECT_EQ(VEXA_BeginDoc(pdf, u"report", VEXA_TO_CALLBACK), 0);
  EXPECT_EQ(told, (std::vector<Told>{{VEXA_ON_ERROR, 12, 0, u"OnStreamWrite was not specified!"}}));

  told.clear();
  VEXA_SetCallback(pdf, VEXA_ON_STREAM_WRITE, OnWrite);
  ASSERT_EQ(VEXA_BeginDoc(pdf, u"report", VEXA_TO_CALLBACK), 1);
  VEXA_StartPage(pdf);
  VEXA_StartPage(pdf);
  VEXA_EndPage(pdf);
  VEXA_EndDoc(pdf);

  std::vector<std::pair<int32_t, int32_t>> order;
  for (const Told& each : told) order.emplace_back(each.kind, each.number);
  const int32_t m = VEXA_ON_MESSAGE;
  EXPECT_EQ(order, (std::vector<std::pair<int32_t, int32_t>>{{VEXA_ON_STREAM_OPEN, 0},
                                                             {m, 1},
                                                             {m, 24},
                                                             {m, 20},
                                                             {m, 26},
                                                             {m, 27},
                                                             {m, 20},
                                                             {m, 26},
                                                             {m, 27},
                                                             {m, 25},
                                                             {VEXA_ON_STREAM_CLOSE, 0},
                                                             {m, 2}}));
  EXPECT_EQ(CheckPdf(written), "");
}

TEST_F(DrawingApi, WrongCallsAnswerAndTell) {
  EXPECT_EQ(VEXA_DC(pdf), 0);
  EXPECT_EQ(VEXA_TextOut(pdf, 0, 0, u"x"), 0);
  EXPECT_EQ(Errors(), (std::vector<int32_t>{10, 10}));
  told.clear();
  EXPECT_EQ(VEXA_BeginDoc(pdf, u"/nowhere/at/all.pdf", VEXA_TO_FILE), 0);
  EXPECT_EQ(Errors(), std::vector<int32_t>{3});
  told.clear();

  ASSERT_EQ(VEXA_BeginDoc(pdf, u"memory", VEXA_TO_MEMORY), 1);
  VEXA_LineTo(pdf, 5, 5);
  EXPECT_EQ(Errors(), std::vector<int32_t>{11});
  VEXA_StartPage(pdf);
  EXPECT_EQ(VEXA_TextOut(pdf, 0, 0, nullptr), 0);
  EXPECT_EQ(VEXA_TextRect(pdf, 0, 0, 100, 100, nullptr, 0), nullptr);
  EXPECT_EQ(VEXA_DrawBMP(pdf, 0, 0, 10, 10, 12345), -1);
  VEXA_DrawMetafile(pdf, 12345, 0, 0, 10, 10);
  EXPECT_EQ(VEXA_DrawBitmapFile(pdf, 0, 0, 10, 10, u"/nowhere.bmp"), 0);
  EXPECT_EQ(VEXA_DrawDIB(pdf, 0, 0, 10, 10, nullptr, nullptr), 0);
  intptr_t dc = VEXA_DC(pdf);
  EXPECT_NE(dc, 0);
  EXPECT_EQ(vexa_DcFree(dc), 0);  // the page's own
  VEXA_EndPage(pdf);
  EXPECT_EQ(vexa_DcMoveTo(dc, 1, 1), 0);  // ended with its page
  VEXA_EndDoc(pdf);
  EXPECT_EQ(CheckPdf(Result()), "");

  constexpr int32_t kNobody = 4711;
  EXPECT_EQ(VEXA_BeginDoc(kNobody, u"x", VEXA_TO_MEMORY), 0);
  EXPECT_EQ(VEXA_SetIProp(kNobody, VEXA_I_FONT_MODE, 1), 0);
  EXPECT_EQ(VEXA_ExecCommand(kNobody, VEXA_CMD_VERSION, 0, nullptr, 0), 0);
  VEXA_EndDoc(kNobody);
  VEXA_Finalize(kNobody);
}

TEST_F(DrawingApi, TextBoxesBreakLinesAndSayWhereTheyStopped) {
  VEXA_BeginDoc(pdf, u"memory", VEXA_TO_MEMORY);
  VEXA_StartPageEx(pdf, 300, 300, 0);
  VEXA_SetTextDefaultAttr(pdf, u"Courier New", 10);  // 6 points a letter, lines of 11 or 12
  struct Case {
    const char16_t* text;
    int32_t width, height;
    const char16_t* rest;
    const char* lines;
  };
  const Case cases[] = {
      {u"one two", 30, 50, u"", "one\ntwo\n"},
      {u"one two three four", 60, 25, u"three four", "one two\n"},
      {u"overlongword", 30, 60, u"", "over\nlong\nword\n"},
      {u"a\nb", 100, 50, u"", "a\nb\n"},
      {u"first\fsecond", 100, 50, u"second", "first\n"},
      {u"too high", 100, 5, u"too high", ""},
  };
  int32_t y = 0;
  std::string expected;
  for (const Case& each : cases) {
    SCOPED_TRACE(testing::PrintToString(std::u16string(each.text)));
    const char16_t* rest = VEXA_TextRect(pdf, 10, y, each.width, each.height, each.text, 0);
    ASSERT_NE(rest, nullptr);
    EXPECT_EQ(std::u16string(rest), each.rest);
    expected += each.lines;
    y += 50;
  }
  VEXA_EndDoc(pdf);
  std::string text = PdfText(Result()), lines;
  for (size_t at = 0, end; at < text.size(); at = end + 1) {
    end = std::min(text.find('\n', at), text.size());
    std::string line = text.substr(at, end - at);
    line.erase(0, line.find_first_not_of(" \f"));
    if (!line.empty()) lines += line + "\n";
  }
  EXPECT_EQ(lines, expected);
}

TEST_F(DrawingApi, LinksBookmarksAndOutlinesReachTheFile) {
  VEXA_BeginDoc(pdf, u"memory", VEXA_TO_MEMORY);
  VEXA_StartPage(pdf);
  VEXA_Hyperlink(pdf, 10, 20, 100, 15, u"https://example.org/\u00E9");
  VEXA_Hyperlink(pdf, 10, 40, 100, 15, u"chapter 2");
  VEXA_Outline(pdf, 0, 0, 0, nullptr, u"\u7B2C\u4E00");
  VEXA_Outline(pdf, 1, 0, 50, nullptr, u"Below");
  VEXA_EndPage(pdf);
  VEXA_StartPage(pdf);
  VEXA_Bookmark(pdf, 0, 100, u"chapter 2");
  VEXA_Outline(pdf, -1, 0, 0, nullptr, u"Second");
  VEXA_EndDoc(pdf);
  std::string file = Result();
  EXPECT_EQ(CheckPdf(file), "");
  TestFolder folder;
  vexa::test::WriteFile(folder.Path("a.pdf"), file);
  vexa::test::RunCommand("qpdf --qdf --object-streams=disable " + folder.Path("a.pdf") + " " +
                         folder.Path("b.pdf"));
  std::string plain = ReadFile(folder.Path("b.pdf"));
  EXPECT_NE(plain.find("(https://example.org/%C3%A9)"), std::string::npos);
  std::string outline = vexa::test::RunCommand("pdftohtml -xml -i -stdout " + folder.Path("a.pdf")).output;
  std::string shape;
  for (size_t at = outline.find("<outline>"); at < outline.size(); ++at) {
    if (outline.compare(at, 9, "<outline>") == 0) shape += "(";
    if (outline.compare(at, 10, "</outline>") == 0) shape += ")";
    if (outline.compare(at, 5, "Below") == 0) shape += "b";
    if (outline.compare(at, 6, "Second") == 0) shape += "s";
  }
  EXPECT_EQ(shape, "((b)s)");
  EXPECT_TRUE(Errors().empty());
}

TEST_F(DrawingApi, PropertiesOfAThreadReachItsNextEnvironments) {
  EXPECT_EQ(VEXA_SetSProp(0, VEXA_S_TITLE, u"Monthly report"), 1);
  EXPECT_EQ(VEXA_SetSProp(0, 31, u"x"), 0);
  EXPECT_EQ(VEXA_SetIProp(pdf, 27, 1), 0);
  int32_t mine = VEXA_Initialize();
  int32_t other = 0;
  std::thread([&] { other = VEXA_Initialize(); }).join();
  auto titleOf = [](int32_t environment) {
    VEXA_BeginDoc(environment, u"memory", VEXA_TO_MEMORY);
    VEXA_StartPage(environment);
    VEXA_EndDoc(environment);
    auto size = static_cast<size_t>(VEXA_ExecCommand(environment, VEXA_CMD_RESULT_SIZE, 0, nullptr, 0));
    auto bytes = reinterpret_cast<const char*>(VEXA_ExecCommand(environment, VEXA_CMD_RESULT, 0, nullptr, 0));
    return vexa::test::PdfInfo({bytes, size});
  };
  EXPECT_NE(titleOf(mine).find("Monthly report"), std::string::npos);
  EXPECT_EQ(titleOf(other).find("Monthly report"), std::string::npos);
  EXPECT_EQ(VEXA_SetSProp(0, VEXA_S_TITLE, u""), 1);
  VEXA_Finalize(other);
  VEXA_Finalize(mine);
}

TEST_F(DrawingApi, TheRecordSetsAnEnvironmentUp) {
  TVEXA_InitRecord record = {};
  record.RecordSize = sizeof(record) - 1;
  EXPECT_EQ(VEXA_InitializeEx(&record), -1);
  record.RecordSize = sizeof(record);
  record.XResolution = record.YResolution = 100;
  record.PageWidth = 400;
  record.PageHeight = 200;
  record.FontMode = 5;
  record.Permissions = 1 | 2;
  std::copy_n("secret", 7, record.OwnerPassword);
  std::copy_n("Ledger", 7, record.Title);
  int32_t environment = VEXA_InitializeEx(&record);
  ASSERT_GT(environment, 0);
  std::swap(pdf, environment);
  VEXA_BeginDoc(pdf, u"memory", VEXA_TO_MEMORY);
  VEXA_StartPage(pdf);
  VEXA_EndDoc(pdf);
  std::string info = vexa::test::PdfInfo(Result());
  EXPECT_NE(info.find("288 x 144 pts"), std::string::npos) << info;
  EXPECT_NE(info.find("Ledger"), std::string::npos) << info;
  EXPECT_NE(info.find("print:yes copy:no"), std::string::npos) << info;
  std::swap(pdf, environment);
  VEXA_Finalize(environment);
}

TEST_F(DrawingApi, ManyThreadsDrawTheSame) {
  auto draw = [](std::string& result) {
    int32_t own = VEXA_Initialize();
    VEXA_BeginDoc(own, u"memory", VEXA_TO_MEMORY);
    for (int page = 0; page < 5; ++page) {
      VEXA_StartPage(own);
      VEXA_SetTextDefaultAttr(own, page % 2 ? u"Times New Roman" : u"Arial", 10 + page);
      for (int line = 0; line < 30; ++line) VEXA_TextOut(own, 40, 20 * line, u"All work and no play");
    }
    VEXA_EndDoc(own);
    auto size = static_cast<size_t>(VEXA_ExecCommand(own, VEXA_CMD_RESULT_SIZE, 0, nullptr, 0));
    result.assign(reinterpret_cast<const char*>(VEXA_ExecCommand(own, VEXA_CMD_RESULT, 0, nullptr, 0)), size);
    VEXA_Finalize(own);
  };
  std::vector<std::string> results(8);
  std::vector<std::thread> threads;
  for (std::string& result : results) threads.emplace_back(draw, std::ref(result));
  for (std::thread& thread : threads) thread.join();
  std::string text = PdfText(results[0]);
  EXPECT_EQ(CheckPdf(results[0]), "");
  for (const std::string& result : results) EXPECT_EQ(PdfText(result), text);
}

}  // namespace
