// The export component at work on the document of an editor: a PDF page for each of its pages, and an outline
// of its headings.
#pragma once

#include <climits>
#include <functional>
#include <optional>

#include "convert/export/custom_export.h"
#include "convert/outline_levels.h"
#include "editor/editor.h"

namespace vexa {

class TQXPDFExport : public TQXCustomPDFExport {
 public:
  // Pages count from 0. Without an open document they make one of their own.
  void PrintPages(int first, int last);
  void Print() { PrintPages(0, INT_MAX); }
  void Execute() { Print(); }
  void BeginDoc() override;
  void EndDoc() override;

  TQXCustomRtfEdit* Source = nullptr;
  bool CreatePDFTags = true;  // paragraph styles become classes of a tagged document
  std::function<void(int page)> OnBeforePrintPage, OnAfterPrintPage;
  std::function<void(Heading& heading, bool& abort)> OnPrintOutline;  // may change caption and level

  // Only kept: they change nothing in the PDF.
  bool ReplaceBullets = false, ConvertMetafileToBitmaps = false, AutoOutlineLevels = false;
  std::function<void(TQXTextObj& place, TQXObject& object, const TQXRect& rect, bool& abort)> OnPrintObject;

 protected:
  std::optional<PageGeometry> GetFirstPageInfo() override;

 private:
  void PrintOpenPages(int first, int last);
  void PaintPage(int page, bool first);
  void WriteStyleTags();
  void AddHeadings(int page);

  HeadingOutline outline_;
  int32_t lastRun_ = 0;
};

// With the defaults that hosts expect.
class TQXPDFExportCOM : public TQXPDFExport {
 public:
  TQXPDFExportCOM();
};

}  // namespace vexa
