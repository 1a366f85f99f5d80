// The groups and bands of a report template.
#include "host/cursor/text_cursor.h"
#include "host/references/host_values.h"
#include "host/reports/report_object.h"

namespace vexa {
namespace {

TQXSuperMerge& ReportEngineOf(TQXDllRichText& editor) {
  TQXSuperMerge& engine = editor.OwnerObj().Reports().Engine();
  if (engine.GetSource() != editor.RTFData()) throw Error("This editor does not show the report template");
  return engine;
}

TParagraph* NamedBand(TParagraph* par, std::u16string_view name) {
  if (TQXBand* band = par ? GetBandObj(par) : nullptr) band->name = name;
  return par;
}

}  // namespace

Status TQXTextCursor::ReportInputBand(int32_t kind, const char16_t* name) {
  return Guard([&] {
    NamedBand(ReportEngineOf(editor_).AddBand(HostEnum(kind & 0xFF, qxmFooter), false), WideView(name));
  });
}

Status TQXTextCursor::ReportInputGroup(const char16_t* name, int32_t options) {
  return Guard([&] {
    TParagraph* group =
        NamedBand(ReportEngineOf(editor_).AddGroup(HostEnum(options & kGroupPlacementBits, qxatInsideEnd)),
                  WideView(name));
    GoTo(group && options & kGroupEnter && group->HasChildren() ? group->ChildPar() : group);
  });
}

Status TQXTextCursor::ReportConvertTable(const char16_t* name) {
  return Guard([&] {
    if (editor_.InTable())
      GoTo(NamedBand(ReportEngineOf(editor_).ConvertTableIntoGroup(editor_.Table()), WideView(name)));
  });
}

Status TQXTextCursor::ReportConvertText(const char16_t* name) {
  return Guard([&] { GoTo(NamedBand(ReportEngineOf(editor_).ConvertLetterIntoTemplate(), WideView(name))); });
}

}  // namespace vexa
