// Editors for tests, and a window that a test drives by hand.
#pragma once

#include <deque>
#include <memory>
#include <string>
#include <string_view>

#include "editor/editor.h"
#include "support/documents.h"
#include "wordproc/core/document/check.h"

namespace vexa {

inline std::string RtfFile(std::string_view body) {
  return R"({\rtf1\ansi{\fonttbl{\f0 Arial;}})" + std::string(body) + "}";
}

// A dynamic editor with that body of an RTF file, and the cursor at its start.
inline std::unique_ptr<TQXCustomRtfEdit> EditorWith(std::string_view rtfBody) {
  auto editor = TQXCustomRtfEdit::CreateDynamic();
  editor->LoadFromString(RtfFile(rtfBody), u"RTF");
  editor->SetCPPosition(0);
  return editor;
}

// As PrintBody gives it, or what is wrong with the document.
inline std::string BodyOf(TQXCustomRtfEdit& editor) {
  const std::string fault = CheckDocument(*editor.RTFData());
  return fault.empty() ? PrintBody(*editor.RTFData()) : fault;
}

class TestWindow : public Window {
 public:
  bool Exists() const override { return true; }
  void SetClient(WindowClient* windowClient) override { client = windowClient; }
  TQXSize Size() const override { return size; }
  TQXSize ClientSize() const override { return size; }
  void SetSize(TQXSize newSize) override { size = newSize; }
  void Post(int code, int param) override { posted.emplace_back(code, param); }

  void HandleAllPosted() {
    while (!posted.empty()) {
      const auto [code, param] = posted.front();
      posted.pop_front();
      client->HandlePosted(code, param);
    }
  }

  WindowClient* client = nullptr;
  TQXSize size{600, 400};
  std::deque<std::pair<int, int>> posted;
};

}  // namespace vexa
