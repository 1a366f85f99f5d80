#include <gtest/gtest.h>

#include <regex>
#include <thread>

#include "convert/commands.h"
#include "convert/conversion.h"
#include "convert/export/custom_export.h"
#include "convert/printing/print_server.h"
#include "editor/environment.h"
#include "host/memo/memo.h"
#include "platform/printing/printer.h"
#include "support/hosts.h"
#include "wordproc/core/document/print_parameter.h"

namespace vexa {
namespace {

using test::Holds;

constexpr char kA4[] = R"(\paperw11906\paperh16838 )";
const std::string kFivePages = kA4 + std::string(R"(p1\par\page p2\par\page p3\par\page p4\par\page p5\par)");

class Printing : public testing::Test {
 protected:
  Printing() { Printer().Select({}); }

  // The words of the next job that has not been looked at.
  std::string NextJob() {
    const std::string pdf = server.Pdf(jobs + 1);
    if (pdf.empty()) return "none";
    ++jobs;
    return std::regex_replace(test::PdfText(pdf), std::regex(R"(\s+)"), "");
  }

  test::PrintServer server;
  int jobs = 0;
  std::unique_ptr<TQXCustomRtfEdit> editor = EditorWith(kFivePages);
};

// A host with the commands and objects of the library.
struct PrintingHost {
  explicit PrintingHost(const std::string& rtf) {
    memo = reinterpret_cast<IQXEditor*>(VEXA_ExecCommand(environment, VEXA_CMD_GET_EDITOR, 0, nullptr, 0));
    Editor().LoadFromString(rtf, u"RTF");
  }
  ~PrintingHost() { VEXA_Finalize(environment); }
  TQXCustomRtfEdit& Editor() { return ExistingEngine(*VEXA_FindEnvironment(environment))->RichText(); }
  std::string Command(int id, std::string_view text = {}) {
    return Ask(*memo, &IQXEditor::TextCommandStr, id, 0, Wide(text));
  }

  int32_t environment = VEXA_Initialize();
  IQXEditor* memo;
};

TEST_F(Printing, AHostsJobHoldsItsPagesPaperAndTitle) {
  PrintingHost host(test::Report());
  host.Editor().PrintParameter()->printTitle = u"Übersicht 1/2:\nall";
  host.memo->Print();
  const std::string pdf = server.Pdf(1), converted = test::Converted(test::Report());
  if (const char* keep = std::getenv("VEXA_KEEP")) test::WriteFile(keep, pdf);
  EXPECT_EQ(test::CheckPdf(pdf), "");
  EXPECT_TRUE(Holds(test::PdfInfo(pdf), "(A4)"));
  EXPECT_FALSE(Holds(test::Ask(pdf, "pdffonts $F"), " no  no "));
  const std::string ticket = server.Ticket(1);
  for (const char* line : {"job-name=Übersicht 1_2_ all\n", "media=iso_a4_210x297mm\n", "/printers/Office\n"})
    EXPECT_TRUE(Holds(ticket, line));
  const test::RenderedPage ours = test::RenderPdf(pdf), theirs = test::RenderPdf(converted);
  EXPECT_GT(ours.Ink(0, 0, 590, 400), 0.02);
  for (int y = 0; y < 400; y += 100)
    EXPECT_NEAR(ours.Ink(0, y, 590, y + 100), theirs.Ink(0, y, 590, y + 100), 0.03) << y;
}

TEST_F(Printing, CommandsPrintBothEditors) {
  PrintingHost host(RtfFile(kFivePages));
  auto run = [&](int32_t command, std::u16string text = {}) {
    const intptr_t answer = VEXA_ExecCommandIntPtr(host.environment, command, 0, text.data(), 0);
    return ToUtf8(WideView(reinterpret_cast<const char16_t*>(answer)));
  };
  ExistingEngine(*VEXA_FindEnvironment(host.environment))->Edit(true).SetUNICODE(u"second");
  EXPECT_EQ(run(VEXA_CMD_SELECT_PRINTER, u"plotter"), "0");
  EXPECT_EQ(run(VEXA_CMD_SELECT_PRINTER, u"back"), "1");
  EXPECT_EQ(run(VEXA_CMD_BEGIN_PRINT_JOB, u"Both"), "1");
  EXPECT_EQ(run(VEXA_CMD_PRINT_ON_PRINTER, u"2-3"), "1");
  EXPECT_EQ(run(VEXA_CMD_PRINT_SECOND_ON_PRINTER), "1");
  EXPECT_EQ(run(VEXA_CMD_END_PRINT_JOB), "1");
  EXPECT_EQ(NextJob(), "p2p3second");
  for (const char* line : {"job-name=Both\n", "/printers/Back_Office\n"})
    EXPECT_TRUE(Holds(server.Ticket(1), line));
}

TEST_F(Printing, Ranges) {
  const struct {
    const char16_t* range;
    bool answer;
    const char* pages;
  } kCases[] = {{u"", true, "p1p2p3p4p5"},    {u"3-1", true, "p1p2p3"},    {u"1-3,5", true, "p1p2p3p5"},
                {u"@@ODD@@", true, "p1p3p5"}, {u"@@EVEN@@", true, "p2p4"}, {u"0 4-99", true, "p4p5"},
                {u"0", false, "none"},        {u"7", false, "none"},       {u"2,7", false, "p2"}};
  for (const auto& [range, answer, pages] : kCases) {
    EXPECT_EQ(editor->Print(range), answer) << ToUtf8(range);
    EXPECT_EQ(NextJob(), pages) << ToUtf8(range);
  }
  EXPECT_THROW(editor->Print(u"2, x"), ConvertError);
  EXPECT_EQ(NextJob(), "p2");
  editor->PrintParameter()->pageRange = qxrPageList;
  editor->PrintParameter()->pageList = u"5,1";
  EXPECT_TRUE(editor->Print());
  EXPECT_EQ(NextJob(), "p5p1");
  EXPECT_FALSE(EditorWith("one")->Print(u"@@EVEN@@"));
  EXPECT_EQ(NextJob(), "none");

  PrintingHost host(RtfFile(kFivePages));
  for (const auto& [from, to, pages] :
       {std::tuple(3, 1, "p3p2p1"), {0, 0, "p1"}, {4, 999, "p4p5"}, {9, 4, "p5p4"}, {7, 7, "none"}}) {
    host.memo->PrintPages(from, to);
    EXPECT_EQ(NextJob(), pages) << from << "-" << to;
  }
}

TEST_F(Printing, OptionsLeaveThingsOutAndAWrappedViewPrintsOnPaper) {
  editor = EditorWith(kA4 + std::string(R"({\header top}a\par\page b)"));
  const std::pair<TQXPrintOptions, const char*> cases[] = {
      {{}, "topatopb"}, {{qxNoHeaderFooter}, "ab"}, {{qxIgnoreText}, ""}};
  editor->SetWordWrap(true);
  for (const auto& [options, words] : cases) {
    editor->PrintParameter()->printOptions = options;
    EXPECT_TRUE(editor->Print());
    EXPECT_EQ(NextJob(), words);
    EXPECT_TRUE(Holds(test::PdfInfo(server.Pdf(jobs)), "(A4)"));
    EXPECT_TRUE(editor->WordWrap());
  }
}

TEST_F(Printing, EditorsShareAJobAndItsPageNumbers) {
  const auto numbered = EditorWith(kA4 + std::string(R"(n{\field{\*\fldinst PAGE}{\fldrslt 1}})"));
  EXPECT_TRUE(editor->EndPrint()) << "without a job it changes nothing";
  editor->PrintParameter()->printOptions = {qxUsePrintPageNumber};
  EXPECT_TRUE(editor->BeginPrint(u"Both"));
  EXPECT_TRUE(editor->Printing());
  EXPECT_FALSE(numbered->BeginPrint(u"Inner"));
  EXPECT_TRUE(editor->PrintPages(1, 2));
  EXPECT_TRUE(numbered->Print());
  EXPECT_FALSE(numbered->EndPrint());
  EXPECT_FALSE(numbered->EndPrint()) << "the rest is not its own";
  EXPECT_EQ(NextJob(), "none");
  EXPECT_TRUE(editor->EndPrint());
  EXPECT_EQ(NextJob(), "p1p2n3");
  EXPECT_TRUE(Holds(server.Ticket(1), "job-name=Both\n"));

  EditorWith("forgotten")->BeginPrint({});
  EXPECT_TRUE(numbered->Print());
  EXPECT_EQ(NextJob(), "n1");
  EXPECT_TRUE(Holds(server.Ticket(2), "job-name=Printing "));
}

TEST_F(Printing, PapersBinsAndDuplexFollowThePages) {
  editor = EditorWith(kA4 + std::string(R"(a\page b\page c\page d\page e\par\sect)"
                                        R"(\sectd\lndscpsxn\pgwsxn11906\pghsxn8400 wide\par\sect)"
                                        R"(\sectd\pgwsxn5670\pghsxn7000 free\par)"));
  TQXPrintParameter& parameter = *editor->PrintParameter();
  parameter.duplexMode = TQXDuplexMode::qxdVertical;
  parameter.firstPagePaperSource = 4;
  std::string asked;
  editor->OnSetupPrinterEvent = [&](const PrinterSetup& setup) {
    asked += setup.changeFields.Has(qxOrientation) ? 'o' : setup.changeFields.Has(qxPageSize) ? 's' : '-';
  };
  ASSERT_TRUE(editor->Print());
  EXPECT_EQ(asked, "s----oo");
  const std::string sizes = test::PdfInfo(server.Pdf(1), "-f 1 -l 7"), ticket = server.Ticket(1);
  for (const char* size : {"5 size:  595.2", "6 size:  595.2", " x 419.5", "7 size:  283.4"})
    EXPECT_TRUE(Holds(sizes, size));
  for (const char* part :
       {"\nsides=two-sided-long-edge\n", "\nmedia=iso_a4_210x297mm\n", "media-source=manual", "pages=1-2",
        "media=iso_a5_148x210mm pages=6-6", "x-dimension=10000 y-dimension=12350"})
    EXPECT_TRUE(Holds(ticket, part));

  Printer().Select({});
  editor = EditorWith(kFivePages);
  editor->PrintParameter()->printOptions = {qxDoNotChangePrinterDefaults};
  ASSERT_TRUE(editor->PrintPages(1, 1));
  EXPECT_TRUE(Holds(test::PdfInfo(server.Pdf(2)), "(letter)"));
}

TEST_F(Printing, AHostChoosesThePrinter) {
  PrintingHost host(RtfFile(kFivePages));
  EXPECT_EQ(host.Command(kTextPrinters), "Back_Office,Office,Office_Labels");
  EXPECT_EQ(host.Command(kTextPaperBins), "1=top,2=bottom,4=manual");
  for (const auto& [part, name] : {std::pair("OFFICE", u"Office"),
                                   {"off", u"Office"},
                                   {"_", u"Back_Office"},
                                   {"label", u"Office_Labels"}}) {
    EXPECT_EQ(host.Command(kTextSelectPrinter, part), "1");
    EXPECT_TRUE(Printer().Abilities()->name == name) << part;
  }
  EXPECT_EQ(host.Command(kTextSelectPrinter, "plotter"), "0");
  EXPECT_EQ(host.Command(kTextBeginPrint, "Two"), "1");
  EXPECT_EQ(host.Command(kTextPrint, "4"), "1");
  EXPECT_EQ(host.Command(kTextPrint, "2"), "1");
  EXPECT_EQ(host.Command(kTextEndPrint), "1");
  EXPECT_EQ(NextJob(), "p4p2");
  EXPECT_TRUE(Holds(server.Ticket(1), "/printers/Office_Labels\n"));

  EditorEnviroment().UpdatePrinterCanvas(u"Office");
  EXPECT_EQ(EditorEnviroment().GetPrinterReference()->Context().DotsPerInch().x, 300);
  EditorEnviroment().UpdatePrinterCanvas(u"none");
  EXPECT_EQ(EditorEnviroment().GetPrinterReference(), EditorEnviroment().GetScreenReference());
}

TEST_F(Printing, APrinterThatIsGoneIsAFailure) {
  ASSERT_TRUE(editor->BeginPrint(u"Lost"));
  EXPECT_TRUE(editor->PrintPages(1, 1));
  ASSERT_EQ(test::RunCommand("/usr/sbin/lpadmin -x Office").status, 0);
  EXPECT_FALSE(editor->EndPrint());
  EXPECT_FALSE(editor->Printing());

  Printer().Select(u"Back_Office");
  ASSERT_TRUE(Printer().Abilities());
  server.Stop();
  EXPECT_FALSE(editor->Print(u"@@ODD@@"));
  EXPECT_FALSE(editor->PrintPages(1, 2));
  EXPECT_FALSE(editor->BeginPrint({}));
  EXPECT_FALSE(editor->EndPrint());
  EXPECT_TRUE(PrinterNames().empty());
  editor->PaperDefs().Init(false);
  EXPECT_EQ(editor->PaperDefs().Count(), 0);
}

TEST_F(Printing, AHostPaintsPagesAndAnotherThreadWaits) {
  std::jthread other;
  editor->OnPrintPage = [&](TQXPaintModes, int page, int, int, TQXPrintOptions) {
    EXPECT_THROW(editor->PrintPages(1, 1), Error);
    if (page == 1) other = std::jthread([] { EXPECT_TRUE(EditorWith("other")->Print()); });
    Printer().Canvas().TextOut(300, 300, u"own");
    return page != 2;
  };
  EXPECT_FALSE(editor->PrintPages(1, 3));
  other.join();
  EXPECT_EQ(NextJob(), "ownownown");
  EXPECT_EQ(NextJob(), "other");
}

TEST_F(Printing, PaperDefinitions) {
  TQXPaperDefinitionCollection& papers = editor->PaperDefs();
  papers.Init(false);
  EXPECT_EQ(papers.Count(), 9);
  EXPECT_EQ(papers.FindDEF(9), -1);
  EXPECT_EQ(papers.FindWH(12240 + 13, 15840), 1);
  EXPECT_EQ(papers.FindWH(12240 + 14, 15840), -1);
  papers.Items(0).locked = true;
  papers.Init(false);
  EXPECT_EQ(papers.Count(), 1);
  papers.Init(true);
  ASSERT_EQ(papers.Count(), 4);
  const int a4 = papers.FindDEF(9);
  EXPECT_EQ(ToUtf8(papers.Items(a4).DisplayName()), "=A4: 11906 X 16838");
  papers.Add()->Assign(&papers.Items(a4));
  papers.Items(4).defCode = kUserDefinedPaper;
  EXPECT_EQ(papers.FindWH(11906, 16838), a4);
}

TEST_F(Printing, AnExportMeasuresAsThePrinterWhileItsDocumentIsOpen) {
  TQXCustomPDFExport pdf;
  pdf.InMemoryMode = true;
  const auto dotsOfADocument = [&] {
    pdf.BeginDoc();
    const int dots = pdf.ReferenceDC() ? pdf.ReferenceDC()->DotsPerInch().x : 0;
    pdf.EndDoc();
    EXPECT_EQ(pdf.ReferenceDC(), nullptr);
    return dots;
  };
  EXPECT_EQ(dotsOfADocument(), 0) << "the screen needs none";
  pdf.CanvasReference = qxrefPrinter;
  EXPECT_EQ(dotsOfADocument(), 300);
}

}  // namespace
}  // namespace vexa
