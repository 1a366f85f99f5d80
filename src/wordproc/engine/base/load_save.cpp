// Loading and saving with the settings of an engine.
#include "platform/files/stream.h"
#include "platform/text/unicode.h"
#include "wordproc/core/document/document.h"
#include "wordproc/core/properties/special_text.h"
#include "wordproc/engine/base/editor_control.h"
#include "wordproc/engine/base/engine_basis.h"

namespace vexa {
namespace {

// Hosts that can only hand over wide texts send each byte in a code unit of its own.
void KeepSecondBytes(TStream& source, bool keepFirstByte, TMemoryStream& half) {
  half.LoadFromStream(source);
  const int64_t size = half.Size() / 2;
  uint8_t* bytes = half.Memory();
  for (int64_t i = keepFirstByte ? 1 : 0; i < size; ++i) bytes[i] = bytes[2 * i + 1];
  half.SetSize(size);
}

}  // namespace

std::u16string TQXRTFEngineBasis::WithOptions(std::u16string_view format,
                                              std::u16string_view defaultFormat) const {
  std::u16string full(format.empty() ? defaultFormat : format);
  if (files.inClipboardOP || files.textLoadSaveOptions.empty()) return full;
  if (full.find(u'-') != full.npos) full += u',';
  return full + files.textLoadSaveOptions;
}

void TQXRTFEngineBasis::TellEditBox(TQXEditBoxLinkMsg state) const {
  if (editBox_) editBox_->DoUpdateState(state);
}

bool TQXRTFEngineBasis::LoadFromStream(TStream& source, bool insertText, std::u16string_view format) {
  return LoadFromStream(source, format, {.insertText = insertText});
}

bool TQXRTFEngineBasis::LoadFromStream(TStream& source, std::u16string_view format,
                                       const EngineLoadOptions& options) {
  const std::u16string folded = FoldAscii(format);
  const bool zap2 = folded.find(u"-zap2") != folded.npos;
  const bool zapped = zap2 || folded.find(u"-zap1") != folded.npos;
  TMemoryStream half;
  if (zapped) KeepSecondBytes(source, !zap2, half);

  TellEditBox(qxBeforeLoad);
  TQXRTFDataCollectionBase* document = RTFData();
  const bool loaded = document->LoadFromStream(
      zapped ? half : source, LoadRequest{.formatName = WithOptions(format, files.textLoadFormat),
                                          .insertText = options.insertText,
                                          .splitPar = options.splitPar,
                                          .reader = options.reader,
                                          .filenameAndPath = files.fileLoadNameAndPath,
                                          .fileExtension = files.fileExtension,
                                          .textLoadFormat = files.textLoadFormat,
                                          .loadOptions = files.loadOptions,
                                          .loadHTMLOptions = files.loadHTMLOptions,
                                          .customLoadOptions = files.customLoadOptions,
                                          .displayedText = displayedText_,
                                          .afterLoadEvent = options.afterLoadEvent});
  if (loaded && !displayedText_) displayedText_ = Body();
  if (displayedText_ && !document->Verify(displayedText_)) SetDisplayedText(Body());
  TellEditBox(qxAfterLoad);
  return loaded;
}

bool TQXRTFEngineBasis::SaveToStream(TStream& destination, std::u16string_view format) {
  TellEditBox(qxBeforeSave);
  const std::u16string full = WithOptions(format, TextSaveFormat());
  const bool complete = full.find(u"-always_save_complete") != full.npos;
  const bool saved =
      RTFData()->SaveToStream(destination, SaveRequest{.formatName = full,
                                                       .fileExtension = files.fileExtension,
                                                       .storeOptions = StoreOptions(),
                                                       .htmlStoreOptions = files.htmlStoreOptions,
                                                       .displayedText = complete ? Body() : displayedText_});
  TellEditBox(qxAfterSave);
  return saved;
}

bool TQXRTFEngineBasis::SaveSelectionToStream(TStream& destination, std::u16string_view format) {
  return RTFData()->SaveSelectionToStream(
      destination, {.formatName = WithOptions(format, TextSaveFormat()),
                    .fileExtension = files.fileExtension,
                    .storeOptions = StoreOptions(),
                    .htmlStoreOptions = files.htmlStoreOptions | THTMLStoreOptions{soWriteFragmentCode},
                    .displayedText = displayedText_});
}

const TQXReaderClass* TQXRTFEngineBasis::GetReaderClass(TStream& source, std::u16string_view format) {
  return RTFData()->GetReaderClass(source, format, files.fileExtension);
}

const TQXWriterClass* TQXRTFEngineBasis::GetWriterClass(std::u16string_view format) {
  return RTFData()->GetWriterClass(format, files.fileExtension);
}

void TQXRTFEngineBasis::Assign(const TPersistent* source) {
  // Saving may make the source's document and tells its editor, so it cannot be done through a constant.
  auto* changeable = const_cast<TPersistent*>(source);
  auto* editor = dynamic_cast<TQXCustomRTFControl*>(changeable);
  auto* engine = editor ? editor->GetRTFEngine() : dynamic_cast<TQXRTFEngineBasis*>(changeable);
  if (!engine) return EngineLink::Assign(source);
  if (engine == this) return;

  TMemoryStream text;
  if (!engine->SaveToStream(text, u"QUORILE-usenumstyles,")) throw Error("The text could not be copied");
  text.SetPosition(0);
  if (!LoadFromStream(text, {})) throw Error("The text could not be copied");
  for (int number = 0; number < kSpecialTextKinds; ++number) {
    const auto kind = static_cast<TQXSpecialCharacterAttrKind>(number);
    RTFData()->SetSpecialTextAttr(kind, *engine->RTFData()->SpecialTextAttr(kind));
  }
}

void TQXRTFEngineBasis::SetFileLoadPath(std::u16string_view folder) {
  if (folder.ends_with(u'\\') || folder.ends_with(u'/')) folder.remove_suffix(1);
  fileLoadPath_ = folder;
}

}  // namespace vexa
