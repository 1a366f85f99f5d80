/*
 * Hands a PDF to command-line programs and turns their answers into something a test can compare.
 * Each check writes the bytes to a.pdf in a fresh TestFolder, runs one program through RunCommand
 * and reads its output, its status or the file it made. The folder is a local variable, so it
 * lasts until the answer has been read and then goes with all its files.
 */
#include "support/pdf_readers.h"

#include <sys/wait.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <stdexcept>

namespace vexa::test {
namespace {

// A single quote cannot stand inside single quotes, so it closes them, adds an escaped one and
// opens them again: it's becomes 'it'\''s'.
std::string Quoted(std::string_view text) {
  std::string quoted = "'";
  for (char c : text) c == '\'' ? quoted += "'\\''" : quoted += c;
  return quoted + "'";
}

}  // namespace

// A program that is missing does not throw: the shell reports it in the output and with status
// 127.
CommandResult RunCommand(const std::string& command) {
  // Leak reports and preloads of a checked test build are not meant for the programs it asks.
  FILE* pipe = popen(("env -u ASAN_OPTIONS -u LD_PRELOAD sh -c " + Quoted(command) + " 2>&1").c_str(), "r");
  if (!pipe) throw std::runtime_error("Cannot run " + command);
  CommandResult result;
  char buffer[4096];
  while (size_t count = fread(buffer, 1, sizeof buffer, pipe)) result.output.append(buffer, count);
  int status = pclose(pipe);
  // -1 when the shell did not exit by itself, for example after a signal.
  result.status = WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  return result;
}

TestFolder::TestFolder() {
  std::string name = (std::filesystem::temp_directory_path() / "vexa-test-XXXXXX").string();
  // mkdtemp writes the unique letters over the X's in place, so name holds the real path
  // afterwards.
  if (!mkdtemp(name.data())) throw std::runtime_error("Cannot make " + name);
  path_ = name;
}

TestFolder::~TestFolder() {
  // With an error code remove_all reports a failure there instead of throwing out of a destructor.
  std::error_code ignored;
  std::filesystem::remove_all(path_, ignored);
}

std::string TestFolder::Path(std::string_view name) const {
  return path_ + "/" + std::string(name);
}

void WriteFile(const std::string& path, std::string_view bytes) {
  std::ofstream file(path, std::ios::binary);
  file.write(bytes.data(), static_cast<std::streamsize>(bytes.size()));
  // Also catches a file that could not be opened, since the stream stays failed.
  if (!file) throw std::runtime_error("Cannot write " + path);
}

std::string ReadFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) throw std::runtime_error("Cannot read " + path);
  return {std::istreambuf_iterator<char>(file), {}};
}

std::string CheckPdf(std::string_view pdf, std::string_view password) {
  TestFolder folder;
  WriteFile(folder.Path("a.pdf"), pdf);
  CommandResult result =
      RunCommand("qpdf --password=" + Quoted(password) + " --check " + folder.Path("a.pdf"));
  // qpdf exits with 3 for mere warnings, so only 0 passes.
  return result.status == 0 ? "" : "qpdf answers " + std::to_string(result.status) + ": " + result.output;
}

std::string CheckArchive(std::string_view pdf) {
  TestFolder folder;
  WriteFile(folder.Path("a.pdf"), pdf);
  std::string classes;
  for (const char* jar :
       {"preflight", "pdfbox2", "xmpbox", "fontbox2", "commons-logging", "javax.activation", "jaxb-api"})
    classes.append("/usr/share/java/").append(jar).append(".jar:");
  const CommandResult result = RunCommand(
      "java -cp " + classes + " org.apache.pdfbox.preflight.Validator_A1b " + folder.Path("a.pdf"));
  // The verdict is read from the printed sentence, so a Java that cannot start also counts as a
  // refusal.
  return result.output.find("is a valid PDF/A-1b") != std::string::npos ? "" : "Preflight: " + result.output;
}

std::string PdfText(std::string_view pdf, int page, std::string_view password) {
  TestFolder folder;
  WriteFile(folder.Path("a.pdf"), pdf);
  // Page 3 gives -f 3 -l 3, the same first and last page.
  std::string pages = page > 0 ? " -f " + std::to_string(page) + " -l " + std::to_string(page) : "";
  std::string login = password.empty() ? "" : " -upw " + Quoted(password);
  return RunCommand("pdftotext -enc UTF-8 -layout" + pages + login + " " + folder.Path("a.pdf") + " -")
      .output;
}

std::string PdfInfo(std::string_view pdf, std::string_view options) {
  TestFolder folder;
  WriteFile(folder.Path("a.pdf"), pdf);
  return RunCommand("pdfinfo " + std::string(options) + " " + folder.Path("a.pdf")).output;
}

uint32_t RenderedPage::At(int x, int y) const {
  if (x < 0 || y < 0 || x >= width || y >= height) throw std::out_of_range("No such pixel on the page");
  // Rows follow each other without padding: with a width of 100, pixel (2, 1) begins at byte (100
  // + 2) * 3 = 306.
  const uint8_t* pixel = &pixels[(size_t(y) * width + x) * 3];
  return uint32_t(pixel[0]) << 16 | uint32_t(pixel[1]) << 8 | pixel[2];
}

// Right and bottom are exclusive. An empty rectangle gives 0, and one that reaches beyond the page
// throws in At.
double RenderedPage::Ink(int left, int top, int right, int bottom) const {
  int marked = 0, all = 0;
  for (int y = top; y < bottom; ++y)
    for (int x = left; x < right; ++x, ++all)
      if (At(x, y) != 0xFFFFFF) ++marked;
  return all ? double(marked) / all : 0;
}

RenderedPage RenderPdf(std::string_view pdf, int page, int dotsPerInch) {
  TestFolder folder;
  WriteFile(folder.Path("a.pdf"), pdf);
  std::string number = std::to_string(page);
  RunCommand("pdftoppm -singlefile -r " + std::to_string(dotsPerInch) + " -f " + number + " -l " + number +
             " " + folder.Path("a.pdf") + " " + folder.Path("page"));
  RenderedPage result;
  if (!std::filesystem::exists(folder.Path("page.ppm"))) return result;
  std::string picture = ReadFile(folder.Path("page.ppm"));
  int width = 0, height = 0, start = 0;
  // %n is not counted among the conversions, so start stays 0 when the 255 is missing. A header of
  // "P6 360 288 255" sets it to 14; one byte of white space follows, and the pixels begin at 15.
  if (sscanf(picture.c_str(), "P6 %d %d 255%n", &width, &height, &start) != 2 || start == 0) return result;
  size_t size = size_t(width) * height * 3;
  if (picture.size() < start + 1 + size) return result;
  result.width = width;
  result.height = height;
  result.pixels.assign(picture.begin() + start + 1, picture.begin() + start + 1 + std::ptrdiff_t(size));
  return result;
}

}  // namespace vexa::test
