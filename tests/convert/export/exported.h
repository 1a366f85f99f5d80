// Export components that keep their PDF in memory.
#pragma once

#include <string>

#include "convert/export/custom_export.h"
#include "platform/text/code_pages.h"
#include "support/pdf_readers.h"

namespace vexa::test {

template <class Export>
struct InMemory : Export {
  InMemory() {
    this->InMemoryMode = true;
    this->Stream = &bytes;
    this->FontMode = qxEmbedCIDFonts;
    this->OnError = [this](int, std::u16string_view text) { errors += ToUtf8(text); };
  }
  std::string Pdf() const { return std::string(bytes.Bytes()); }
  TMemoryStream bytes;
  std::string errors;
};

// What a program says of the file "a.pdf".
inline std::string AskReader(const std::string& program, std::string_view pdf) {
  const TestFolder folder;
  WriteFile(folder.Path("a.pdf"), pdf);
  return RunCommand("cd " + folder.Path("") + " && " + program).output;
}

// With one page of 200 by 200 points open.
struct OnePage : InMemory<TQXCustomPDFExport> {
  OnePage() {
    BeginDoc();
    StartPage(200, 200, 72, 72, 0);
  }
  std::string Finished() {
    EndPage();
    EndDoc();
    return Pdf();
  }
};

}  // namespace vexa::test
