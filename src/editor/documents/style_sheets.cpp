// The paragraphs that use a style, and the styles as CSS.
#include "editor/editor.h"
#include "wordproc/core/basics/defaults.h"
#include "wordproc/core/io/text_bytes.h"
#include "wordproc/core/properties/rtf_props.h"
#include "wordproc/core/properties/style_sheet.h"

namespace vexa {
namespace {

const TQXTextStyle* StyleNamed(const TQXRTFStyleCollection* styles, std::u16string_view name) {
  return styles ? styles->GetTextStyle(styles->GetID(name)) : nullptr;
}

template <class Action>
int ForParagraphsOfStyle(const EditorFiles& editor, std::u16string_view name, Action action) {
  const TQXTextStyle* style = StyleNamed(editor.ParStyles(), name);
  if (!style) return 0;
  int count = 0;
  for (TParagraph* par = editor.RTFData()->FirstPar(); par; par = par->GlobalNext()) {
    if (par->ABaseStyle() != style) continue;
    action(*par);
    ++count;
  }
  return count;
}

}  // namespace

TQXRTFStyleCollection* EditorFiles::ParStyles() const {
  return Memo()->HasData() ? &RTFProps()->ParStyles() : nullptr;
}

TQXRTFNumberStyleCollection* EditorFiles::NumberStyles() const {
  return Memo()->HasData() ? &RTFProps()->NumberStyles() : nullptr;
}

int EditorFiles::ParStylePaint(std::u16string_view styleName, TCanvas& canvas, const TQXRect& rect) {
  const int resolution = QXScreenPixelsPerInch;
  if (const TQXTextStyle* style = StyleNamed(ParStyles(), styleName))
    return Memo()->PaintSinglePar(style, canvas,
                                  {.rect = rect, .xres = resolution, .yres = resolution, .text = styleName});
  if (rect.Width() > 0) canvas.TextOut(rect.left + 1, rect.top + 1, styleName);
  return canvas.TextHeight(styleName);
}

int EditorFiles::ParStyleNormalizePar(std::u16string_view styleName) {
  const int count =
      ForParagraphsOfStyle(*this, styleName, [](TParagraph& par) { par.ClearCharAttributes(true); });
  if (count > 0) DelayedReformat(false);
  return count;
}

int EditorFiles::ParStyleMarkForReformat(std::u16string_view styleName) {
  return ForParagraphsOfStyle(*this, styleName, [](TParagraph& par) { par.Include(paprMustInit); });
}

bool EditorFiles::ParStyleLocateFirst(std::u16string_view styleName, TParagraph* startPar) {
  const TQXTextStyle* style = StyleNamed(ParStyles(), styleName);
  if (!style) return false;
  TParagraph* par = startPar ? startPar : FirstPar();
  while (par && par->ABaseStyle() != style) par = par->Next();
  if (!par) return false;
  HideSelection();
  if (TextCursor()->MoveTo(par, 0)) {
    SelectParagraph(par);
    ShowCursor();
  }
  return true;
}

bool EditorFiles::ParStyleCPMoveTo(std::u16string_view styleName) {
  const TParagraph* active = ActiveParagraph();
  return ParStyleLocateFirst(styleName, active ? active->Next() : nullptr) || ParStyleLocateFirst(styleName);
}

int EditorFiles::LoadCSSheet(std::u16string_view css, bool merge) {
  const int count = RTFProps()->ParStyles().SetCSS(css, merge);
  if (count > 0) ReformatAll({.initializeAll = true}, true);
  return count;
}

int EditorFiles::LoadCSSFile(std::u16string_view fileName, bool merge) {
  TStringList lines;
  lines.LoadFromFile(fileName);
  return LoadCSSheet(lines.Text(), merge);
}

std::u16string EditorFiles::SaveCSSheet() {
  return RTFProps()->ParStyles().GetCSS();
}

void EditorFiles::SaveCSSFile(std::u16string_view fileName) {
  TStringList lines;
  RTFProps()->ParStyles().GetCSSStringList(lines);
  TMemoryStream(BytesForTextFile(lines.Text())).SaveToFile(fileName);
}

}  // namespace vexa
