// What readers that no one here wrote say about a PDF.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vexa::test {

struct CommandResult {
  int status = -1;
  std::string output;  // both channels
};
CommandResult RunCommand(const std::string& command);

// A private folder of the running test, removed with everything in it.
class TestFolder {
 public:
  TestFolder();
  ~TestFolder();
  TestFolder(const TestFolder&) = delete;
  TestFolder& operator=(const TestFolder&) = delete;
  std::string Path(std::string_view name) const;

 private:
  std::string path_;
};

void WriteFile(const std::string& path, std::string_view bytes);
std::string ReadFile(const std::string& path);

// Empty when qpdf finds neither an error nor a warning, else what it says.
std::string CheckPdf(std::string_view pdf, std::string_view password = {});
// Empty when Preflight accepts it as PDF/A-1b, else what it says.
std::string CheckArchive(std::string_view pdf);
// The text as people read it, in UTF-8; page 0 is all pages.
std::string PdfText(std::string_view pdf, int page = 0, std::string_view password = {});
std::string PdfInfo(std::string_view pdf, std::string_view options = {});

struct RenderedPage {
  int width = 0, height = 0;
  std::vector<uint8_t> pixels;  // red, green, blue
  // 0xRRGGBB
  uint32_t At(int x, int y) const;
  // Part of the rectangle that is not white, from 0 to 1.
  double Ink(int left, int top, int right, int bottom) const;
};
// Counts pages from 1. A page of 0 x 0 pixels when it cannot be drawn.
RenderedPage RenderPdf(std::string_view pdf, int page = 1, int dotsPerInch = 72);

}  // namespace vexa::test
