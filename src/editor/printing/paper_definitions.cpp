/*
 * Keeps a list of papers with their sizes in twips and finds an entry by its code or its size.
 * Init fills the list under the printer lock: it drops the papers that are not locked, adds those
 * that the printer reports, and falls back on a built-in table if the list is still empty. Both
 * searches run from the back, so of equal entries the later one wins, and both answer -1 when
 * nothing fits. Their results are indexes, which do not outlast a call of Init.
 */
#include "editor/printing/paper_definitions.h"

#include <cstdlib>

#include "editor/editor.h"
#include "platform/printing/printer.h"
#include "platform/runtime/numbers.h"
#include "wordproc/core/basics/units.h"
#include "wordproc/core/document/print_parameter.h"

namespace vexa {
namespace {

// Sizes are twips, 1440 to the inch: 8 1/2 inches make 12240.
struct UsualPaper {
  int defCode, width, height;
  std::u16string_view displayName;
};

// A4 stands here as "Custom".
constexpr UsualPaper kUsualPapers[] = {
    {-1, 11906, 16838, u"Custom"},
    {1, 12240, 15840, u"Letter 8 1/2 x 11 in"},
    {5, 12240, 20160, u"Legal 8 1/2 x 14 in"},
    {7, 10440, 15120, u"Executive 7.25 x 10.5 in"},
    {-1, 33676, 47622, u"DIN A1 594 x 840 mm"},
    {-1, 23811, 33676, u"DIN A2 420 x 594 mm"},
    {8, 16838, 23811, u"DIN A3 297 x 420 mm"},
    {11, 8391, 11906, u"DIN A5 148 x 210 mm"},
    {70, 5953, 8391, u"DIN A6 105 x 148 mm"},
};

}  // namespace

const ClassInfo TQXPaperDefinition::kClass{"TQXPaperDefinition", []() -> std::unique_ptr<TObject> {
                                             return std::make_unique<TQXPaperDefinition>();
                                           }};

void TQXPaperDefinition::Assign(const TPersistent* source) {
  // Any other kind of source is left to the base class.
  const auto* other = dynamic_cast<const TQXPaperDefinition*>(source);
  if (!other) return TCollectionItem::Assign(source);
  name = other->name;
  displayName = other->displayName;
  width = other->width;
  height = other->height;
  locked = other->locked;
  defCode = other->defCode;
}

std::u16string TQXPaperDefinition::DisplayName() const {
  // Gives for example "P1=DIN A5: 8391 X 11906".
  return name + u"=" + displayName + u": " + IntToStr16(width) + u" X " + IntToStr16(height);
}

int TQXPaperDefinitionCollection::FindDEF(int defCode) const {
  int index = Count() - 1;
  while (index >= 0 && Items(index).defCode != defCode) --index;
  return index;
}

int TQXPaperDefinitionCollection::FindWH(int width, int height) const {
  // Sizes that went through rounding still match if they differ by up to 13 twips, about a quarter
  // of a millimetre: 11906 accepts 11893 to 11919. The 64 bits keep the difference from
  // overflowing. Width and height are not exchanged, so a paper turned sideways is not found.
  const auto near = [](int64_t a, int64_t b) { return std::abs(a - b) < 14; };
  int withoutCode = -1;
  for (int index = Count() - 1; index >= 0; --index) {
    const TQXPaperDefinition& paper = Items(index);
    if (!near(paper.width, width) || !near(paper.height, height)) continue;
    // A paper with a code of its own is preferred. One without is only remembered, and returned if
    // no better match turns up.
    if (paper.defCode != kUserDefinedPaper && paper.defCode != 0) return index;
    if (withoutCode < 0) withoutCode = index;
  }
  return withoutCode;
}

void TQXPaperDefinitionCollection::AddPaper(int defCode, int width, int height,
                                            std::u16string_view displayName) {
  TQXPaperDefinition& paper = *Add();
  paper.defCode = defCode;
  paper.width = width;
  paper.height = height;
  paper.displayName = displayName;
}

void TQXPaperDefinitionCollection::Init(bool fromPrinter) {
  const std::lock_guard lock(PrinterLock());
  const PrinterAbilities* printer = Printer().Abilities();
  // Without a printer the list stays untouched, and the usual papers are not added either.
  if (!printer) return;
  // Runs backwards, because deleting an entry moves those behind it.
  for (int index = Count() - 1; index >= 0; --index)
    if (!Items(index).locked) Delete(index);
  // The printer's sizes are tenths of a millimetre: 2159 becomes 21.59 cm, which is 12240 twips.
  if (fromPrinter && owner_ && !owner_->PrintParameter()->printOptions.Has(qxDontReadPapernamesFromPrinter))
    for (const PrinterPaper& paper : printer->papers)
      AddPaper(paper.code, QXCmToTwips(paper.width / 100.0), QXCmToTwips(paper.length / 100.0), paper.name);
  // Locked papers that were kept count here too, so a single one is enough to leave out the usual
  // papers.
  if (Count() > 0) return;
  for (const UsualPaper& paper : kUsualPapers)
    AddPaper(paper.defCode, paper.width, paper.height, paper.displayName);
}

}  // namespace vexa
