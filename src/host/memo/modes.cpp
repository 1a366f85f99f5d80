// The modes in which an editor measures, shows tags and downloads.
#include "host/link/log.h"
#include "host/memo/memo.h"
#include "platform/files/files.h"
#include "platform/http/download.h"
#include "platform/runtime/numbers.h"
#include "platform/text/code_pages.h"
#include "platform/text/unicode.h"

namespace vexa {

namespace {

enum SchemaMode {
  kSwitchTags,
  kLoadSchema,
  kSaveSchema,
  kParseSchema,
  kLoadTags,
  kSaveTags,
  kCheckTagStyles,
  kTagStyles
};
constexpr std::u16string_view kTagsFormat = u"XMLTAGS-utf8";

void PutFormatOption(TQXDllRichText& editor, TQXFormatOption option, bool on) {
  TQXFormatOptions options = editor.FormatOptions();
  options.Put(option, on);
  editor.SetFormatOptions(options);
}

void PutFormatOption(TQXDllRichText& editor, TQXFormatOptionEx2 option, bool on) {
  TQXFormatOptionsEx2 options = editor.FormatOptionsEx2();
  options.Put(option, on);
  editor.SetFormatOptionsEx2(options);
}

enum MeasuringMode {
  kFine,
  kFineKerned,
  kAsScreen,
  kAsScreenKerned,
  kHighResolution,
  kNoHighResolution = -4,
  kJoinedText = 10,
  kPlainText = -10,
  kWordFrames = 100,
  kNoWordFrames = -100
};

void SetMeasuringMode(TQXDllRichText& editor, int mode) {
  TQXRTFEnginePaint& engine = *editor.Memo();
  if (mode >= kFine && mode <= kHighResolution) {
    PutFormatOption(editor, qxfAlwaysFormatWithScreenRes, mode == kAsScreen || mode == kAsScreenKerned);
    PutFormatOption(editor, qxfUseKerning, mode == kFineKerned || mode == kAsScreenKerned);
  }
  switch (mode) {
    case kFine:
    case kFineKerned:
    case kHighResolution: engine.measuring.vmq5TextOutMethod = false; [[fallthrough]];
    case kNoHighResolution:
      QXLayoutAtScreenResolution = mode == kHighResolution;
      editor.RTFData()->UpdateReformatMode();
      break;
    case kJoinedText:
    case kPlainText: engine.measuring.vmq5TextOutMethod = mode == kPlainText; break;
    case kWordFrames:
    case kNoWordFrames: engine.painting.drawDebugWordRects = mode == kWordFrames; break;
  }
}

// The text is UTF-8 here, whatever its declaration says of the file that it comes from.
void ParseSchema(TQXXMLSchmema& schema, std::u16string_view text) {
  const size_t end = text.starts_with(u"<?xml") ? text.find(u"?>") : text.npos;
  if (end != text.npos) text.remove_prefix(end + 2);
  schema.SetAsString("<?xml version=\"1.0\" encoding=\"UTF-8\"?>" + ToUtf8(text));
}

}  // namespace

std::u16string SwitchDownloads(bool on, std::u16string_view accessText) {
  if (!on)
    UnloadHTTPHelperDLL();
  else if (!FileExists(JoinPath(LibraryFolder(), kDownloadModuleName)))
    return u"cannot find qxhttpget.dll";
  else if (!LoadHTTPHelperDLL(kDownloadModuleName, accessText))
    return u"cannot use qxhttpget.dll";
  return u"1";
}

int TQXMemo::ChangeSchema(std::u16string_view text, int mode) {
  const bool on = SameText(text, u"on"), off = SameText(text, u"off");
  switch (mode) {
    case kSwitchTags:
      if (SameText(text, u"clear"))
        schema_.Clear();
      else if (!on && !off)
        return -1;
      PutFormatOption(editor_, qxShowSPANCodes, on);
      PutFormatOption(editor_, qxfCodeObjectAsXMLTags, on);
      ReformatCompletely();
      return 1;
    case kLoadSchema: schema_.LoadFromFile(text); return 1;
    case kSaveSchema: schema_.SaveToFile(text); return 1;
    case kParseSchema: ParseSchema(schema_, text); return 1;
    case kLoadTags: return ReportLoad(editor_.LoadFromFile(text, true, kTagsFormat));
    case kSaveTags: return editor_.SaveToFile(text, false, kTagsFormat);
    case kCheckTagStyles:
      if (!on && !off) return -1;
      PutFormatOption(editor_, qxfCodeObjectCheckParStyles, on);
      ReformatCompletely();
      return on;
    case kTagStyles: return editor_.LoadCSSheet(text, false);
    default: return -1;
  }
}

Status TQXMemo::SetXMLSchema(WideArgument text, int32_t mode, int32_t* result) {
  return Read(result, [&] {
    int outcome = -2;
    Logged(u"", [&] {
      BusyText::Refuse(&Doc());
      outcome = ChangeSchema(WideView(text), mode);
    });
    return outcome;
  });
}

Status TQXMemo::GetXMLTags(int32_t, char16_t** name) {
  return Read(name, [&] {
    const TextPlace place = editor_.TextCursor()->Place();
    const TQXXMLSchemaTag* declaration = schema_.LocateContext(place.par, place.pos);
    return declaration ? declaration->NameParam() : std::u16string();
  });
}

Status TQXMemo::ActivateSyntaxHighlighter(int32_t mode, WideArgument text, int32_t* result) {
  return Read(result, [&] { return StrToIntDef(CommandStr(kTextSyntax, mode, WideView(text)), -1); });
}

Status TQXMemo::InitHTMLMode(int32_t, WideArgument text) {
  return Read([&] { SwitchDownloads(!WideView(text).empty(), WideView(text)); });
}

Status TQXMemo::UpdateDialog(int32_t dialog, int32_t param, int32_t mode, int32_t, int32_t, int32_t* result) {
  return Read(result, [&] {
    constexpr int kPreview = 1, kAll = 0, kAllButPrinting = 2;
    if (dialog != kPreview || param != 0) return -1;
    TQXCustomRtfEditDialogs& dialogs = editor_.availableDialogs;
    dialogs = {};
    if (mode == kAll || mode == kAllButPrinting) dialogs = {qxdiaCreateNewStyle, qxdiaSpellCheckSetup};
    if (mode == kAll) dialogs = dialogs | TQXCustomRtfEditDialogs{qxStartPrint, qxdiaPrint};
    return 1;
  });
}

Status TQXMemo::SetWYSIWYGMode(int32_t mode) {
  return Read([&] {
    RequireEditable();
    SetMeasuringMode(editor_, mode);
    ReformatCompletely();
  });
}

}  // namespace vexa
