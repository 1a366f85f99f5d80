// The texts that people see, and the names that kinds of paragraphs and text blocks have.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "platform/runtime/error.h"
#include "wordproc/core/basics/document_kinds.h"

namespace vexa {

enum TQXVCLString : uint8_t {
  meDefaultUnit_INCH_or_CM,
  meUnitInch,
  meUnitCm,
  meDecimalSeperator,
  meDefaultCharSet,
  meFilterRTF,
  meFilterHTML,
  meFilterTXT,
  meFilterXML,
  meFilterCSS,
  meFilterCustom,
  meFilterALL,
  meFilter,
  meFilterMime,
  meUserCancel,
  meReady,
  meReading,
  meWriting,
  meFormatA,
  meFormatB,
  meClearMemory,
  meNoSelection,
  meRichText,
  mePlainText,
  meSysError,
  meClearTabs,
  meObjGraphicFilter,
  meObjGraphicFilterExt,
  meObjTextFilter,
  meObjNotSupported,
  meObjGraphicNotLinked,
  meObjDelete,
  meObjInsert,
  meSaveChangedText,
  meClearChangedText,
  meCannotRenameFile,
  meErrorWriteToFile,
  meErrorReadingFile,
  meRecursiveToolbarUsage,
  meWrongScreenmode,
  meTextNotFound,
  meUndefinedInsertpoint,
  meNotSupportedProperty,
  meUseOnlyBitmaps,
  meWrongUsageOfFastAppend,
  mePaletteCompletelyUsed,
  meWriterClassNotFound,
  meReaderClassNotFound,
  meWrongArgumentError,
  meIOClassError,
  meNotSupportedError,
  meutNone,
  meutAny,
  meutInput,
  meutDeleteText,
  meutChangeAttributes,
  meutChangeIndent,
  meutChangeSpacing,
  meutChangeAlignment,
  meutChangeTabs,
  meutChangeBorder,
  meutDeleteSelection,
  meutDragAndDrop,
  meutPaste,
  meutChangeTable,
  meutChangeGraphic,
  meutChangeCode,
  meutUpdateStyle,
  meutChangeTemplate,
  meutInsertBookmark,
  meutInsertHyperlink,
  meutInsertField,
  meDiaAlLeft,
  meDiaAlCenter,
  meDiaAlRight,
  meDiaAlJustified,
  meDiaYes,
  meDiaNo,
  meTkLeft,
  meTkCenter,
  meTkRight,
  meTkDecimal,
  meSpacingMultiple,
  meSpacingAtLeast,
  meSpacingExact,
  mePaperCustom,
  meWrongFormat,
  meReportTemplateErr,
  meUnicodeModeNotActivated,
  meUndefinedValue,
  meUndefinedStyle,
  meTransparent,
  meNeutralColor,
  meCreateNewStyle,
  meNewStyleName,
  meEditCurrStyle,
  meTextFoundAndReplaced,
  qxCannotInsObject,
  qxInsertTextField,
  qxInsertTextField_Name,
  qxInsertMailmergeField,
  qxInsertMailmergeField_Name,
  qxInsertBookmark,
  qxInsertBookmark_Name,
  qxInsertEditField,
  qxInsertEditField_Name,
  qxInsertHyperlink,
  qxInsertHyperlink_Name,
  qxInsertHyperlink_URL,
  qxZoomNormal,
  qxZoom100,
  qxZoomPageWidth,
  qxZoomPageHeight,
  qxZoomTwoPages,
  qxThumbnails,
};
constexpr int kQXTextCount = qxThumbnails + 1;

// The text as it was localised, else the English one. The file filter grows with the formats that are there.
std::u16string QXLoadStr(TQXVCLString index);
std::u16string QXPagePropertyKindName(TQXPagePropertyKind kind);
std::u16string QXPagePropertyRangeName(TQXPagePropertyRange range);
void SetQXText(TQXVCLString index, std::u16string_view text);

// Puts the words of another language in place of the built-in ones: lookup gets keys such as
// "QXString/meReady" and answers nothing for a text that stays. The language chooses the unit of
// lengths as well, with meDefaultUnit_INCH_or_CM.
using QXTextLookup = std::function<std::optional<std::u16string>(std::string_view key)>;
void QXLocalizeTexts(const QXTextLookup& lookup);

// The element of the native tagged text that holds a paragraph of this type.
std::string_view QXParagraphTag(TQXParagraphType type);

// Set by the formats at their start. The one for packages also puts its own filter into meFilterCustom.
inline std::atomic<bool> QXMimeAvailable{false};
inline std::atomic<bool> QXDocxAvailable{false};

// Stands in a paragraph where a text could not be made.
constexpr std::u16string_view kQXErrorText = u"{ERR}";

// An embedded object of a class that does not fit or is not there.
class EQXIOClassError : public Error {
 public:
  using Error::Error;
};

}  // namespace vexa
